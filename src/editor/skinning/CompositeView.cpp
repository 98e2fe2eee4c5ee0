#include "editor/skinning/CompositeView.h"

#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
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

constexpr int k_RenameLayer = 0x100;                                         // tag of a text entry, the layer added
constexpr int k_NameGraphic = k_RenameLayer + AM_CompositeView::k_MaxLayers; // another one
constexpr size_t k_MaxName = 31;                                             // bytes
enum { Menu_RenameLayer = 4, Menu_HasShadow = 6, Menu_AddGraphic = 7 };

/// Nothing that a skin says makes an image larger than any editor.
AM_Rect getImageSize(const AM_Rect& bounds) {
    static constexpr float largest = 2048;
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
    for (int i = 0; i < k_MaxLayers; ++i)
        layers[i].name = AM_STD::formatText("Layer %d", i + 1);

    const AM_Rect size = getImageSize(bounds);
    for (std::unique_ptr<AM_Context>* const context : {&result, &composed, &layerImage, &scratch, &mask})
        *context = viewMan->createOffscreenContext(size);
}

AM_CompositeView::~AM_CompositeView() = default;

// --- Layers

AM_ViewControl* AM_CompositeView::addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) {
    if (layerMask == ~0u)
        layerMask = 1u << currentLayer;
    return AM_ViewControl::addControl(std::move(child), layerMask, relative);
}

void AM_CompositeView::selectLayer(int layer) {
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
    layers[layer].name = cutText(name, k_MaxName);
    updateInspector();
}

// --- The graphic

void AM_CompositeView::attachCompositeGraphic() {
    if (graphicName.empty())
        return;
    if (!graphic) {
        AM_Graphic* const found = getViewMan()->findGraphic(graphicName);
        graphic = found;
        if (found && !graphic) {
            AM_STD::debugLog("%s is no composite graphic", graphicName);
            return;
        }
    }
    if (!graphic) {
        auto created = std::make_unique<AM_CompositeGraphic>(getViewMan(), 0);
        created->setStateFlags(true, false, false);
        graphic = created.get();
        getViewMan()->addGraphic(std::move(created));
    }
    graphic->setName(graphicName);
    graphic->setView(this);
    graphic->setWidth(bounds.width);
    graphic->setHeight(bounds.height);
    imageChanged = true;
    if (!visible)
        changeVisibility(false, ~0u, false);
}

/// Others show the image also while the view itself doesn't show.
void AM_CompositeView::changeVisibility(bool shows, unsigned changedLayers, bool withSiblings) {
    AM_ViewControl::changeVisibility(shows, changedLayers, withSiblings);
    if (!visible && graphic)
        for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
            child->setVisibleInLayers(true, ~0u, false);
}

/// Who shows the graphic can stand in this view, too: its redraw must not make another image.
void AM_CompositeView::timer() {
    if (graphic)
        renderAll();
    if (std::exchange(imageChanged, false) && graphic) {
        const ScopedValue ignoresChildren(isBusy, true);
        sendMessage(AM_Type_Control, AM_Message_GraphicChanged, 0, graphic.get());
    }
}

void AM_CompositeView::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_FieldEdited) {
        prepareChosenEffects();
        selectLayer(currentLayer);
    } else if (message == AM_Message_TextInputEnded && value >= k_RenameLayer && value <= k_NameGraphic) {
        const char* const text = static_cast<const char*>(data);
        if (value < k_NameGraphic) {
            getViewMan()->addSettingsUndo(*this, "rename layer");
            renameLayer(value - k_RenameLayer, text);
        } else if (!graphic) {
            AM_STD::debugLog("we gotta create a CompositeGrphic!");
            graphicName = cutText(text, k_MaxName);
            attachCompositeGraphic();
        }
        return;
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

// --- What the user does

bool AM_CompositeView::mouseDown(AM_Point point, int modifiers) {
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

void AM_CompositeView::mouseDoubleClick(AM_Point, int) {
    AM_STD::debugLog("YEAH... doubleclick!!!\n");
}

void AM_CompositeView::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.add("rename " + layers[currentLayer].name, Menu_RenameLayer);
    menu.addSeparator();
    menu.addCheck("hasShadow", Menu_HasShadow, hasShadow);
    if (!graphic)
        menu.add("add Composite Graphic", Menu_AddGraphic);
}

bool AM_CompositeView::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    if (code != k_EditMenu || ControlMenu::getKind(*item) != ControlMenu::own)
        return AM_ViewControl::handleMenuCommand(point, code, chosen, item);
    switch (ControlMenu::getIndex(*item)) {
    case Menu_RenameLayer:
        getViewMan()->startTextInput(this, k_MaxName, layers[currentLayer].name, k_RenameLayer + currentLayer, false);
        break;
    case Menu_HasShadow:
        hasShadow = !hasShadow;
        break;
    case Menu_AddGraphic:
        getViewMan()->startTextInput(this, k_MaxName, graphicName, k_NameGraphic, false);
        break;
    }
    return true;
}

// --- Painting

void AM_CompositeView::redraw() {
    if (!isBusy)
        imageValid = false;
    AM_ViewControl::redraw();
}

/// Effects reach further than the child that has changed.
void AM_CompositeView::contentChanged(const AM_ViewControl&) {
    if (isBusy)
        return;
    imageValid = false;
    if (visible)
        getViewMan()->addDirtyRect(&bounds);
}

void AM_CompositeView::boundsChanged() {
    const AM_Rect size = getImageSize(bounds);
    const int width = static_cast<int>(size.width), height = static_cast<int>(size.height);
    if (width == result->getWidth() && height == result->getHeight())
        return;
    for (AM_Context* const context : {result.get(), composed.get(), layerImage.get(), scratch.get(), mask.get()})
        context->setSize(width, height);
    imageValid = false;
    if (graphic)
        attachCompositeGraphic();
}

void AM_CompositeView::draw(AM_Context& context) {
    result->drawContext(context, getImagePlace(), 0);
}

/// The children's marks; the children themselves are in the image.
static void drawMarkers(AM_ViewControl& around, AM_Context& context) {
    for (AM_ViewControl* child = around.getFirstChildControl(); child; child = child->getNextControl()) {
        if (!child->isVisible())
            continue;
        child->drawEditOverlay(context);
        drawMarkers(*child, context);
        child->drawLockMarker(context);
    }
}

void AM_CompositeView::drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) {
    if (!isVisible())
        return;
    if (bounds.touches(dirty)) {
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

void AM_CompositeView::copyPropertiesTo(AM_ViewControl& clone) {
    auto& view = static_cast<AM_CompositeView&>(clone);
    view.layers = layers;
    view.numLayers = numLayers;
}

/// What the layers hold beside the controls in them.
class LayersUndo final : public AM_UndoObject {
public:
    LayersUndo(AM_CompositeView& view, const char* name) : AM_UndoObject(name), view(&view), before(view.layers) {}

    bool end() override {
        if (view)
            after = view->layers;
        return view && after != before;
    }
    void undo() override { apply(before); }
    void redo() override { apply(after); }

private:
    using Layers = decltype(AM_CompositeView::layers);
    void apply(const Layers& layers) const {
        if (!view)
            return;
        view->layers = layers;
        view->updateInspector();
        view->redraw();
    }

    ControlRef<AM_CompositeView> view;
    Layers before, after;
};

void AM_CompositeView::addPartsUndo(const char* name) {
    getViewMan()->addUndoObject(std::make_unique<LayersUndo>(*this, name));
}

void AM_CompositeView::writeLayer(std::string& skin, int id) const {
    const Layer& layer = layers[id];
    PropertyWriter writer(skin, PropertyWriter::control, getName());
    const auto writeChoice = [&](const char* name, const ValueNames& names, int value) {
        if (value > 0 && value <= names.getMaximum())
            writer.write(name, names[static_cast<float>(value)], id);
    };
    const auto writeNumber = [&](const char* name, int value, int standard) {
        if (value != standard)
            writer.write(name, value, id);
    };
    writer.write("layer", layer.name, id);
    writeChoice("BlendMode", k_BlendModeNames, layer.blendMode);
    writeChoice("MaskMode", k_MaskModeNames, layer.maskMode);
    writeNumber("opacity", layer.opacity, 100);
    for (int slot = 0; slot < k_NumEffects; ++slot) {
        const Effect& effect = layer.effects[slot];
        if (effect.type == 0)
            continue;
        writeChoice(AM_STD::formatText("FX_%d_type", slot).c_str(), k_EffectNames, effect.type);
        for (int i = 0; i < k_NumParameters; ++i)
            writer.write(AM_STD::formatText("FX_%d_param_%d", slot, i + 1).c_str(), effect.parameters[i], id);
    }
    writeNumber("rayDepth", layer.rayDepth, 0);
    writeNumber("oversampling", layer.oversampling, 0);
    for (int i = 0; i < k_NumFlags; ++i)
        if (layer.flags[i])
            writer.write(k_LayerFlagNames[i], true, id);
}

void AM_CompositeView::writeControl(std::string& skin) {
    AM_ViewControl::writeControl(skin);
    for (int id = 0; id < numLayers; ++id)
        writeLayer(skin, id);
    if (graphic)
        PropertyWriter(skin, PropertyWriter::control, getName()).write("CompositeGraphic", graphic->getName());
}

void AM_CompositeView::setLayerProperty(Layer& layer, std::string_view name, const std::string& value) {
    const auto readChoice = [&](const ValueNames& names, int& member) {
        if (const int found = names.find(value).value_or(0); found > 0)
            member = found;
    };
    const auto readNumber = [&](int& member) {
        int number = 0;
        if (AM_STD::scanInt(value.c_str(), &number) && number > 0)
            member = number;
    };
    if (name == "BlendMode")
        readChoice(k_BlendModeNames, layer.blendMode);
    else if (name == "MaskMode")
        readChoice(k_MaskModeNames, layer.maskMode);
    else if (name == "rayDepth")
        readNumber(layer.rayDepth);
    else if (name == "oversampling")
        readNumber(layer.oversampling);
    else if (name == "opacity") {
        int percent = 0;
        if (AM_STD::scanInt(value.c_str(), &percent))
            layer.opacity = std::clamp(percent, 0, 100);
    } else if (const int flag = findNameIndex(k_LayerFlagNames, name); flag >= 0)
        layer.flags[flag] = true;
    else if (name.starts_with("FX"))
        for (int slot = 0; slot < k_NumEffects; ++slot) {
            Effect& effect = layer.effects[slot];
            if (name == AM_STD::formatText("FX_%d_type", slot))
                readChoice(k_EffectNames, effect.type);
            for (int i = 0; i < k_NumParameters; ++i)
                if (name == AM_STD::formatText("FX_%d_param_%d", slot, i + 1))
                    readNumber(effect.parameters[i]);
        }
}

void AM_CompositeView::setProperty(std::string_view name, int id, std::string_view value) {
    AM_ViewControl::setProperty(name, id, value);
    if (name == "CompositeGraphic") {
        graphicName = cutText(value, k_MaxName);
        attachCompositeGraphic();
    } else if (id < 0 || id >= k_MaxLayers) {
        return;
    } else if (name == "layer") {
        numLayers = std::max(numLayers, id + 1);
        layers[id].name = cutText(value, k_MaxName);
    } else {
        setLayerProperty(layers[id], name, std::string(value));
    }
}
