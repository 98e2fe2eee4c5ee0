/*
 * Composes its children, sorted into layers, into an offscreen image, which it draws itself and
 * lends to other controls through a named graphic. Changes only clear imageValid; renderAll is
 * called when the view is drawn and, as long as there is a graphic, on each timer step. The timer
 * also tells other controls when the image has changed. isBusy keeps redraws that come out of this
 * work from making the image stale again.
 */
#include "editor/skinning/CompositeView.h"

#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/skinning/CompositeGraphic.h"
#include "editor/skinning/CompositeNames.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int kinds[] = {AM_Param_Continuous};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Anim", kinds}};
enum { k_Background, k_Text, k_Highlight };
constexpr const char* colourSlots[] = {"CompositeViewBackground", "Text", "Highlight"};
constexpr const char* graphicSlots[] = {"Alpha", "Shape"};

// The tags form one range: 0x102 renames layer 2, and the tag after the last layer names the
// graphic.
constexpr int k_RenameLayer = 0x100;                                         // tag of a text entry, the layer added
constexpr int k_NameGraphic = k_RenameLayer + AM_CompositeView::k_MaxLayers; // another one
constexpr size_t k_MaxName = 31;                                             // bytes

/// Nothing that a skin says makes an image larger than any editor.
AM_Rect getImageSize(const AM_Rect& bounds) {
    static constexpr float largest = 2048;
    // Sides that are negative or not a number become 0: the comparison fails for both. A side of
    // 3000 becomes 2048.
    const auto limit = [](float side) { return side > 0 ? std::min(side, largest) : 0.f; };
    return {0, 0, limit(bounds.width), limit(bounds.height)};
}

} // namespace

const AM_ControlTypeInfo AM_CompositeView::typeInfo = {"CompositeView", 128, 128, 0, createControlOf<AM_CompositeView>};

AM_CompositeView::AM_CompositeView(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("CompositeView");
    setContainer(true);
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
    if (!getColour(k_Text))
        setColour(viewMan->findColour("black"), k_Text);
    numLayers = 1;
    // All layers get names at once, as the property rows refer to them before they are in use.
    for (int i = 0; i < k_MaxLayers; ++i)
        layers[i].name = AM_STD::formatText("Layer %d", i + 1);

    const AM_Rect size = getImageSize(bounds);
    // All five share one size, so that layers can be combined pixel by pixel; boundsChanged has to
    // keep it that way.
    for (std::unique_ptr<AM_Context>* const context : {&result, &composed, &layerImage, &scratch, &mask})
        *context = viewMan->createOffscreenContext(size);
}

AM_CompositeView::~AM_CompositeView() = default;

// --- Layers

AM_ViewControl* AM_CompositeView::addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) {
    // The mask of all layers means that none was chosen: with layer 2 current, the child gets mask
    // 4.
    if (layerMask == ~0u)
        layerMask = 1u << currentLayer;
    return AM_ViewControl::addControl(std::move(child), layerMask, relative);
}

void AM_CompositeView::selectLayer(int layer) {
    // Keeps currentLayer on an existing layer, which is possible since numLayers starts at 1.
    currentLayer = std::clamp(layer, 0, numLayers - 1);
    sendMessage(AM_Type_Control, AM_Message_LayerSwitched, currentLayer, nullptr);
    updateInspector();
    redraw();
}

void AM_CompositeView::createLayer() {
    if (numLayers < k_MaxLayers)
        selectLayer(numLayers++);
}

const char* AM_CompositeView::getLayerName(int layer) const {
    return layer >= 0 && layer < k_MaxLayers ? layers[layer].name.c_str() : nullptr;
}

void AM_CompositeView::renameLayer(int layer, std::string_view name) {
    // The layer isn't checked here and has to be below k_MaxLayers. The tag range in
    // receiveMessage sees to that.
    layers[layer].name = cutText(name, k_MaxName);
    updateInspector();
}

// --- The graphic

void AM_CompositeView::setGraphicName(std::string_view name) {
    graphicName = cutText(name, k_MaxName);
    // An empty name gives the graphic up, and the attaching below then does nothing.
    if (graphicName.empty() && graphic)
        graphic->setView(nullptr);
    attachCompositeGraphic();
}

void AM_CompositeView::attachCompositeGraphic() {
    if (graphicName.empty())
        return;
    if (!graphic) {
        AM_Graphic* const found = getViewMan()->findGraphic(graphicName);
        // The reference takes composite graphics only. If it stays empty although something was
        // found, the name belongs to another kind of graphic, which is left alone.
        graphic = found;
        if (found && !graphic) {
            AM_STD::debugLog("%s is no composite graphic", graphicName);
            return;
        }
    }
    if (!graphic) {
        auto created = std::make_unique<AM_CompositeGraphic>(getViewMan(), 0);
        created->markAsAuthors();
        // The pointer is taken before the move hands the graphic to the view manager.
        graphic = created.get();
        getViewMan()->addGraphic(std::move(created));
    }
    graphic->setName(graphicName);
    // Takes the graphic away from the view that had it before, if that was another one.
    graphic->setView(this);
    graphic->setWidth(bounds.width);
    graphic->setHeight(bounds.height);
    // Makes the next timer step tell those who show the graphic.
    imageChanged = true;
    // A view that is already hidden has hidden children; this brings them back for the image.
    if (!visible)
        changeVisibility(false, ~0u, false);
}

/// Others show the image also while the view itself doesn't show.
void AM_CompositeView::changeVisibility(bool shows, unsigned changedLayers, bool withSiblings) {
    AM_ViewControl::changeVisibility(shows, changedLayers, withSiblings);
    // Has to follow the call above, which would otherwise hide the children again.
    if (!visible && graphic)
        for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
            child->show();
}

/// Who shows the graphic can stand in this view, too: its redraw must not make another image.
void AM_CompositeView::timer() {
    if (graphic)
        renderAll();
    // The flag is cleared even without a graphic. Nothing is lost by that, as attaching one sets
    // it again.
    if (std::exchange(imageChanged, false) && graphic) {
        const ScopedValue ignoresChildren(isBusy, true);
        sendMessage(AM_Type_Control, AM_Message_GraphicChanged, 0, graphic.get());
    }
}

void AM_CompositeView::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_FieldEdited) {
        // Edited fields can have changed an effect or the layer itself; selecting the layer again
        // refreshes the inspector and the image. The message still goes on to the base class.
        prepareChosenEffects();
        selectLayer(currentLayer);
    } else if (message == AM_Message_TextInputEnded && value >= k_RenameLayer && value <= k_NameGraphic) {
        const char* const text = static_cast<const char*>(data);
        // The last tag is for the graphic, all below it are layers: 0x102 - 0x100 is layer 2.
        if (value < k_NameGraphic) {
            renameLayer(value - k_RenameLayer, text);
        } else if (!graphic) {
            AM_STD::debugLog("we gotta create a CompositeGrphic!");
            setGraphicName(text);
        }
        return;
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

// --- What the user does

bool AM_CompositeView::mouseDown(AM_Point point, int modifiers) {
    // The press belongs to the parent. Drag and release follow only if the parent took it, so it
    // never gets the end of a press that it refused.
    pressForwarded = getParentControl() && getParentControl()->mouseDown(point, modifiers);
    return pressForwarded;
}

void AM_CompositeView::mouseDrag(AM_Point point) {
    if (pressForwarded && getParentControl())
        getParentControl()->mouseDrag(point);
}

void AM_CompositeView::mouseUp(AM_Point point) {
    if (pressForwarded && getParentControl())
        getParentControl()->mouseUp(point);
    pressForwarded = false;
}

void AM_CompositeView::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    const std::string& name = layers[currentLayer].name;
    menu.add("rename " + name, [this, &name] {
        getViewMan()->startTextInput(this, k_MaxName, name, k_RenameLayer + currentLayer, false);
    });
    menu.addSeparator();
    menu.addSwitch("hasShadow", hasShadow);
    // Once there is a graphic, this entry is gone, and receiveMessage ignores a name that arrives
    // late.
    if (!graphic)
        menu.add("add Composite Graphic",
                 [this] { getViewMan()->startTextInput(this, k_MaxName, graphicName, k_NameGraphic, false); });
}

// --- Painting

void AM_CompositeView::redraw() {
    // While busy, the redraw comes from the composing or its announcement and says nothing new
    // about the image.
    if (!isBusy)
        imageValid = false;
    AM_ViewControl::redraw();
}

/// Effects reach further than the child that has changed.
void AM_CompositeView::contentChanged(const AM_ViewControl&) {
    if (isBusy)
        return;
    imageValid = false;
    // The whole view is marked, not just the child's area, because of that reach.
    if (visible)
        getViewMan()->addDirtyRect(&bounds);
}

void AM_CompositeView::boundsChanged() {
    const AM_Rect size = getImageSize(bounds);
    const int width = static_cast<int>(size.width), height = static_cast<int>(size.height);
    // The result stands for all five. Only whole pixels within the limit count: going from 3000 to
    // 3500 keeps 2048 and the image.
    if (width == result->getWidth() && height == result->getHeight())
        return;
    for (AM_Context* const context : {result.get(), composed.get(), layerImage.get(), scratch.get(), mask.get()})
        context->setSize(width, height);
    imageValid = false;
    // Gives the graphic the new width and height and has the change announced.
    if (graphic)
        attachCompositeGraphic();
}

void AM_CompositeView::draw(AM_Context& context) {
    result->drawContext(context, getImagePlace(), 0);
}

/// The children's marks; the children themselves are in the image.
static void drawMarkers(AM_ViewControl& around, AM_Context& context) {
    for (AM_ViewControl* child = around.getFirstChildControl(); child; child = child->getNextControl()) {
        // A hidden child hides the marks of everything inside it, too.
        if (!child->isVisible())
            continue;
        child->drawEditOverlay(context);
        drawMarkers(*child, context);
        // Comes after the children's marks, so that it lies on top of them.
        child->drawLockMarker(context);
    }
}

void AM_CompositeView::drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) {
    if (!isVisible())
        return;
    if (bounds.touches(dirty)) {
        // Must come before draw, which only copies the finished result.
        renderAll();
        if (drawSelf)
            draw(context);
    } else if (!isInEditMode())
        return;
    if (drawOverlays) {
        drawEditOverlay(context);
        drawMarkers(*this, context);
        drawLockMarker(context);
    }
}

// --- The skin

/// A graphic shows one view: the clone leaves it to its pattern.
void AM_CompositeView::copyPropertiesTo(AM_ViewControl& clone) {
    // The clone has to be a composite view as well; the cast doesn't check it.
    auto& view = static_cast<AM_CompositeView&>(clone);
    if (!view.graphic)
        return;
    // The clone got the graphic along with the copied name. It lets go first, then this view
    // attaches itself again.
    view.setGraphicName({});
    attachCompositeGraphic();
}

void AM_CompositeView::addRowsOfLayer(PropertyRows& rows, int id) {
    const auto line = [&](SkinLine::When when, bool neverClears = true) {
        // Layers not in use have rows, but are never written, whatever the row asks for.
        return SkinLine{
            .id = id, .written = id < numLayers ? when : SkinLine::Never, .isEntry = true, .neverClears = neverClears};
    };
    const SkinLine ifChanged = line(SkinLine::IfChanged);
    // Written even when nothing in it has changed, since this row begins the layer that the
    // following rows belong to.
    SkinLine first = line(SkinLine::Always);
    first.isLayer = true;
    Layer& layer = layers[id];
    const auto getMaximum = [](const ValueNames& names) { return static_cast<float>(names.getMaximum()); };
    rows.insert(rows.end(),
                {{"layer", &layer.name, k_MaxName, first},
                 {"BlendMode", &layer.blendMode, 0, getMaximum(k_BlendModeNames), 0, 1, &k_BlendModeNames, ifChanged},
                 {"MaskMode", &layer.maskMode, 0, getMaximum(k_MaskModeNames), 0, 1, &k_MaskModeNames, ifChanged},
                 {"opacity", &layer.opacity, 0, 100, 100, 1, nullptr, line(SkinLine::IfChanged, false)},
                 {"hidden", &layer.hidden, 0, 1, 0, 1, nullptr, line(SkinLine::Never)},
                 {"rayDepth", &layer.rayDepth, 0, 100, 0, 1, nullptr, ifChanged},
                 {"oversampling", &layer.oversampling, 0, 100, 0, 1, nullptr, ifChanged}});
    for (int slot = 0; slot < k_NumEffects; ++slot) {
        Effect& effect = layer.effects[slot];
        rows.push_back(
            {k_EffectRows[slot][0], &effect.type, 0, getMaximum(k_EffectNames), 0, 1, &k_EffectNames, ifChanged});
        // Parameters depend on the type at the time of the call: those of an effect in use are
        // written even at 0, those of an empty slot never.
        for (int i = 0; i < k_NumParameters; ++i)
            rows.push_back({k_EffectRows[slot][i + 1], &effect.parameters[i], 0, 100, 0, 1, nullptr,
                            line(effect.type == FX_None ? SkinLine::Never : SkinLine::Always)});
    }
    for (int i = 0; i < k_NumFlags; ++i)
        rows.push_back({k_LayerFlagNames[i], &layer.flags[i], false, {}, ifChanged});
}

void AM_CompositeView::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // Without a graphic the name reads as empty, even if graphicName still holds one that could
    // not be attached.
    rows.insert(rows.end(), {{"CompositeGraphic", [this] { return graphic ? graphicName : std::string(); },
                              [this](std::string_view name) { setGraphicName(name); }},
                             {"hasShadow", &hasShadow, false, {}, {.written = SkinLine::Never}}});
    for (int id = 0; id < k_MaxLayers; ++id)
        addRowsOfLayer(rows, id);
}
