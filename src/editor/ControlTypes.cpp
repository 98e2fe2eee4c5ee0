/*
 * Lists the kinds of control and the shapes that the editor can build, and hands both lists out as
 * one object. A control is listed by the address of a description that its class defines, a shape
 * by its name and a function that makes it. Both tables are constants, so they are complete before
 * any start-up code runs. A kind without a line in its table isn't found through getEditorTypes(),
 * even when its class is linked in. One class may stand in several lines, as AM_View_Pane does
 * with three descriptions.
 */
#include "editor/ControlTypes.h"

#include "editor/browser/PresetManager.h"
#include "editor/browser/PresetSaver.h"
#include "editor/browser/PresetSelector.h"
#include "editor/browser/PresetTagger.h"
#include "editor/controls/Button.h"
#include "editor/controls/ControlLink.h"
#include "editor/controls/DataGraph.h"
#include "editor/controls/Display.h"
#include "editor/controls/FaderBox.h"
#include "editor/controls/GSwitch.h"
#include "editor/controls/InfoDisplay.h"
#include "editor/controls/Keyboard.h"
#include "editor/controls/KeyboardV2.h"
#include "editor/controls/Knob.h"
#include "editor/controls/Label.h"
#include "editor/controls/LayerSelector.h"
#include "editor/controls/MetaRange.h"
#include "editor/controls/MetaXY.h"
#include "editor/controls/Meter.h"
#include "editor/controls/MultiDataGraph.h"
#include "editor/controls/MultiKnob.h"
#include "editor/controls/Radio.h"
#include "editor/controls/RadiusDial.h"
#include "editor/controls/RecKnob.h"
#include "editor/controls/Scale4.h"
#include "editor/controls/Slider.h"
#include "editor/controls/SnapshotDial.h"
#include "editor/controls/XY.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/EQView.h"
#include "editor/editors/GenericEQ_View.h"
#include "editor/editors/GenericStep.h"
#include "editor/editors/MultiOrder.h"
#include "editor/editors/MultiStage.h"
#include "editor/editors/Multipoint.h"
#include "editor/graphics/DialShapes.h"
#include "editor/graphics/PanelShapes.h"
#include "editor/panels/Draggable.h"
#include "editor/panels/Grid.h"
#include "editor/panels/Hotspot.h"
#include "editor/panels/MidiAssignMenu.h"
#include "editor/panels/MidiLearnPane.h"
#include "editor/panels/Pane.h"
#include "editor/panels/PreferencesMenu.h"
#include "editor/panels/Rack.h"
#include "editor/panels/Surface.h"
#include "editor/skinning/BumpFilter.h"
#include "editor/skinning/ColourView.h"
#include "editor/skinning/CompositeGraphic.h"
#include "editor/skinning/CompositeView.h"
#include "editor/skinning/EditMenus.h"
#include "editor/skinning/GraphicControl.h"
#include "editor/skinning/Light.h"
#include "editor/skinning/PNoise.h"
#include "editor/skinning/Primitive.h"
#include "editor/skinning/Shadow.h"
#include "editor/skinning/ShapeView.h"
#include "editor/skinning/StandardFilter.h"
#include "editor/skinning/TreeGraph.h"
#include "editor/wires/WireIn.h"
#include "editor/wires/WireOut.h"

// clang-format off
// One a line, in the order of the skin editor's menu.
static constexpr const AM_ControlTypeInfo* k_Controls[] = {
    &AM_View_Knob::typeInfo,
    &AM_View_Pane::typeInfo,
    &AM_View_Pane::roundedTypeInfo,
    &AM_View_Display::typeInfo,
    &AM_View_Label::typeInfo,
    &AM_View_EditMenus::typeInfo,
    &AM_View_LayerSelector::typeInfo,
    &AM_View_Meter::typeInfo,
    &AM_View_Button::typeInfo,
    &AM_View_Radio::typeInfo,
    &AM_View_WireOut::typeInfo,
    &AM_View_WireIn::typeInfo,
    &AM_View_Draggable::typeInfo,
    &AM_View_DataGraph::typeInfo,
    &AM_View_MultiDataGraph::typeInfo,
    &AM_View_Slider::typeInfo,
    &AM_View_PresetManager::typeInfo,
    &AM_View_PresetSelector::typeInfo,
    &AM_View_PresetSaver::typeInfo,
    &AM_View_PresetTagger::typeInfo,
    &AM_View_Keyboard::typeInfo,
    &AM_View_KeyboardV2::typeInfo,
    &AM_View_MetaXY::typeInfo,
    &AM_CompositeView::typeInfo,
    &AM_View_Surface::typeInfo,
    &AM_ViewPrimitive::typeInfo,
    &AM_ViewLight::typeInfo,
    &AM_View_StandardFilter::typeInfo,
    &AM_View_Shadow::typeInfo,
    &AM_View_PNoise::typeInfo,
    &AM_View_BumpFilter::typeInfo,
    &AM_View_RadiusDial::typeInfo,
    &AM_View_EQView::typeInfo,
    &AM_View_EQ6_View::typeInfo,
    &AM_View_GenericEQ_View::typeInfo,
    &AM_View_SnapshotDial::typeInfo,
    &AM_View_Multipoint::typeInfo,
    &AM_View_MultiOrder::typeInfo,
    &AM_View_Grid::typeInfo,
    &AM_View_Rack::typeInfo,
    &AM_View_Scale4::typeInfo,
    &AM_View_Pane::collapsibleTypeInfo,
    &AM_View_MultiStage::typeInfo,
    &AM_View_XY::typeInfo,
    &AM_View_MetaRange::typeInfo,
    &AM_View_Rec_Knob::typeInfo,
    &AM_View_GenericStep::typeInfo,
    &AM_View_FaderBox::typeInfo,
    &AM_View_InfoDisplay::typeInfo,
    &AM_View_GSwitch::typeInfo,
    &AM_View_ColourView::typeInfo,
    &AM_View_ShapeView::typeInfo,
    &AM_View_Hotspot::typeInfo,
    &AM_View_ControlLink::typeInfo,
    &AM_View_MidiLearnPane::typeInfo,
    &AM_View_MidiAssignMenu::typeInfo,
    &AM_View_PreferencesMenu::typeInfo,
    &AM_ViewGraphicControl::typeInfo,
    &AM_View_TreeGraph::typeInfo,
    &AM_View_MultiKnob::typeInfo,
};
// clang-format on

template <class Shape> static std::unique_ptr<AM_Graphic> create(AM_ViewMan* viewMan, int themeIndex) {
    // Each shape gets a function of its own from this template, all with one signature, so that
    // they fit the same pointer in the table. The shape must derive from AM_Graphic and take the
    // view manager and the theme index in its constructor; otherwise its table line doesn't
    // compile. The caller owns the result.
    return std::make_unique<Shape>(viewMan, themeIndex);
}

// Skins name shapes by these texts, so changing one cuts off the skins that use it, while the
// class behind it can be renamed freely. A new shape needs its header above and one line here.
static constexpr AM_GraphicTypeInfo k_Graphics[] = {
    {"circ", create<AM_ShapeCirc>},
    {"rotate tri", create<AM_ShapeRotateTri>},
    {"rounded rect", create<AM_RoundRect>},
    {"lolli rect", create<AM_LolliRect>},
    {"captioned rect", create<AM_CaptionRect>},
    {"star shape", create<AM_ShapeStar>},
    {"tick ring", create<AM_ShapeTickRing>},
    {"comp", create<AM_CompositeGraphic>},
};

// The object is a static constant, so callers may keep the reference to the end of the program,
// and several threads may call this at once. The constructor of a static object elsewhere can
// already fetch the lists, but the control descriptions are reached through pointers and may not
// be initialised at that moment.
const EditorTypes& getEditorTypes() {
    static constexpr EditorTypes types{k_Controls, k_Graphics};
    return types;
}
