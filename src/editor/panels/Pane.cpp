/*
 * Holds child controls in layers and shows those of one layer at a time. A chosen layer goes
 * through setParameterValue to switchLayer, which swaps the children, collapses a collapsible pane
 * if the layer's name is "-", and sends a message. When a pane collapses or opens, takeHeights
 * works out its parent's height anew from what is open and from the controls that open panes
 * again. Backgrounds belong to layers too and fall back to that of layer 0. Skin properties arrive
 * one by one, so setProperty settles the collapse and the layer again as names come in.
 */
#include "editor/panels/Pane.h"

#include "bridge/ViewInterface.h"
#include "editor/core/OpenHeight.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "editor/graphics/PanelShapes.h"
#include "editor/panels/Container.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <set>
#include <utility>

static std::unique_ptr<AM_ViewControl> createCollapsiblePane(AM_ViewMan* viewMan, const AM_Rect& bounds) {
    auto pane = std::make_unique<AM_View_Pane>(viewMan, bounds);
    pane->makeCollapsible();
    return pane;
}

static std::unique_ptr<AM_ViewControl> createRoundedPane(AM_ViewMan* viewMan, const AM_Rect& bounds) {
    static constexpr char k_Name[] = "defaultRoundRect";
    if (!viewMan->findGraphic(k_Name)) {
        auto shape = std::make_unique<AM_RoundRect>(viewMan, viewMan->getCurrentThemeIndex());
        shape->setName(k_Name);
        for (int i = 0; const char* const colour : {"defaultBackground", "defaultBorder"}) {
            if (AM_Colour* const found = viewMan->findColour(colour))
                shape->setColour(i, found);
            // Counts on even if a colour is missing, so the border colour keeps slot 1.
            ++i;
        }
        viewMan->addGraphic(std::move(shape));
    }
    auto pane = std::make_unique<AM_View_Pane>(viewMan, bounds);
    pane->setGraphic(viewMan->findGraphic(k_Name), 0);
    return pane;
}

const AM_ControlTypeInfo AM_View_Pane::typeInfo = {"Pane", 200, 200, 0, createControlOf<AM_View_Pane>};
const AM_ControlTypeInfo AM_View_Pane::collapsibleTypeInfo = {"CollPane", 200, 200, 0, createCollapsiblePane};
const AM_ControlTypeInfo AM_View_Pane::roundedTypeInfo = {"RoundedPane", 200, 200, 0, createRoundedPane};

static constexpr int k_LayerKinds[] = {AM_Param_Integer};
static const AM_ControlPortDescriptor k_Ports[] = {{0, "LayerMem", k_LayerKinds}};
enum { Colour_Background, Colour_Border, Colour_Highlight, Colour_Tint };
static constexpr const char* k_Colours[] = {"Background", "Border", "BackHighlight", "Tint"};
static constexpr const char* k_Graphics[] = {"PaneBackground"};

AM_View_Pane::AM_View_Pane(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setContainer(true);
    numLayers = 1;
    for (int layer = 0; layer < k_MaxLayers; ++layer)
        layerNames[layer] = AM_STD::formatText("Layer %d", layer + 1);
    setupControl({.ports = k_Ports, .colours = k_Colours, .graphics = k_Graphics});
    setNumberedName("Pane");
}

AM_View_Pane::~AM_View_Pane() {
    // Takes back the suspension that updateAboveOverlays asked for, which the view manager would
    // otherwise keep.
    if (countsAsAbove)
        getViewMan()->suspendOrderedControls(false);
}

// --- Layers

const char* AM_View_Pane::getLayerName(int layer) const {
    return layer >= 0 && layer < k_MaxLayers ? layerNames[layer].c_str() : nullptr;
}

void AM_View_Pane::setLayerName(int layer, std::string_view name) {
    if (layer < 0 || layer >= k_MaxLayers)
        return;
    layerNames[layer] = cutText(name, 31);
    isNamed |= layer == currentLayer;
    // Switching to the same layer again is what lets a new name of "-" collapse the pane, or
    // another one open it.
    if (layer == currentLayer)
        selectLayer(layer);
}

void AM_View_Pane::createLayer() {
    // The number goes up first, because switchLayer takes a layer beyond it for layer 0.
    if (numLayers < k_MaxLayers)
        selectLayer(++numLayers - 1);
}

void AM_View_Pane::selectLayer(int layer) {
    if (const AM_ParamInfo* const parameter = getParamInfo(0))
        getViewMan()->setParameter(*parameter, static_cast<float>(layer));
    setParameterValue(0, static_cast<float>(layer));
}

void AM_View_Pane::setParameterValue(int port, const AM_ParameterValue& value) {
    AM_ViewControl::setParameterValue(port, value);
    if (port == 0)
        switchLayer(value.number());
}

void AM_View_Pane::switchLayer(float value) {
    // Cuts off the fraction: with three layers 2.7 gives 2, while -1, 3 and NaN give 0.
    const int layer = value >= 0 && value < static_cast<float>(numLayers) ? static_cast<int>(value) : 0;
    AM_ViewControl* const child = getFirstChildControl();
    // The old layer is hidden before the new one is shown, so a child that lies in both ends up
    // visible.
    if (child)
        child->setVisibleInLayers(false, 1u << currentLayer, true);
    currentLayer = layer;
    if (child)
        child->setVisibleInLayers(visible, 1u << layer, true);
    if (collapsible)
        updateCollapse(layerNames[layer]);
    sendMessage(AM_Type_Control, AM_Message_LayerSwitched, layer, nullptr);
    redraw();
}

void AM_View_Pane::makeCollapsible() {
    collapsible = true;
    typeFlags |= AM_Type_TimerChain;
}

static constexpr float k_Tolerance = 5; // GUI units that a pane can reach below its parent

float AM_View_Pane::getTakenHeight() const {
    // What the parent is shorter by because of this pane: an open height of 120 with 30 kept gives
    // 90.
    return std::max(getOpenHeight(*this) - keptHeight, 0.f);
}

float AM_View_Pane::getOpenBottom() const {
    return bounds.y + getOpenHeight(*this) - k_Tolerance;
}

/// How far it reaches below its parent while nothing there is collapsed.
float AM_View_Pane::getReach() const {
    const AM_ViewControl* const around = getParentControl();
    return around ? getOpenBottom() - (around->getBounds().y + getOpenHeight(*around)) : 0;
}

/// Skins that were saved while a pane was collapsed hold its parent without it. So a pane that reaches below its parent
/// by itself is written as one that has become collapsible later.
const AM_ControlTypeInfo* AM_View_Pane::getControlType() const {
    return collapsible && getReach() <= 0 ? &collapsibleTypeInfo : &typeInfo;
}

/// Whether the control opens a collapsed pane that stands around there, directly or by the parameter of its layer.
static bool opensPane(const AM_ViewControl& control, const AM_ViewControl& around, const std::set<int>& parameters) {
    const auto clients = control.getClientPanes();
    if (std::any_of(clients.begin(), clients.end(), [&](const ControlRef<AM_ViewControl>& client) {
            const auto* const pane = dynamic_cast<const AM_View_Pane*>(client.get());
            return pane && pane->isCollapsed() && pane->getParentControl() == &around;
        }))
        return true;
    // The second way goes by the parameter. Containers are left out, since a pane's own layer port
    // would match the set and a collapsed pane would count as its own switch.
    for (int port = 0; !parameters.empty() && !control.isContainer() && port < control.getNumPorts(); ++port)
        if (const AM_ParamInfo* const parameter = control.getParamInfo(port);
            parameter && parameters.contains(parameter->ParamID))
            return true;
    return false;
}

/// Lowers the edge to what opens collapsed panes around there, as far as it shows while they are.
static void reachSwitches(const AM_ViewControl& inside, const AM_ViewControl& around, const std::set<int>& parameters,
                          float& lowest) {
    const auto* const pane = dynamic_cast<const AM_View_Pane*>(&inside);
    // Inside another collapsed pane only the children of its current layer count; everywhere else,
    // and in the starting control itself, those of all layers do.
    const unsigned shown = pane && pane->isCollapsed() && pane != &around ? 1u << pane->getCurrentLayer() : ~0u;
    for (const AM_ViewControl* child = inside.getFirstChildControl(); child; child = child->getNextControl()) {
        if (!(child->getLayerMask() & shown))
            continue;
        // Bounds of parents and children share one coordinate system, so the edges are compared
        // without an offset.
        if (opensPane(*child, around, parameters))
            lowest = std::max(lowest, child->getBounds().y + child->getBounds().height);
        reachSwitches(*child, around, parameters, lowest);
    }
}

void AM_View_Pane::updateCollapse(std::string_view layerName, bool isRead) {
    // A layer named "-" is the collapsed one. The parent is worked out anew only if that has
    // changed or the name comes from a skin.
    const bool wasCollapsed = std::exchange(collapsed, layerName == "-");
    if (getParentControl() && (collapsed != wasCollapsed || isRead)) {
        // The parent was saved without this pane, so its whole open height counts as taken and
        // takeHeights gives it back. Example: the parent lies at 0 with an open height of 100, the
        // pane at 80 with 60. It reaches to 140, less the tolerance 135, which is 35 below the
        // parent.
        if (isRead && getReach() > 0)
            keptHeight = 0;
        takeHeights(*getParentControl());
    }
}

/// Takes the height of its collapsed panes from a control, as long as nothing that is open or opens one gets out of it.
void AM_View_Pane::takeHeights(AM_ViewControl& around) {
    // First gives back what the collapsible children had taken, so the result starts from the full
    // height, whatever earlier calls did. needed becomes the lowest edge that has to stay inside,
    // of open panes and then of switches.
    AM_Rect box = around.getBounds();
    float needed = box.y;
    std::vector<AM_View_Pane*> folded;
    std::set<int> parameters; // of their layers
    for (AM_ViewControl* child = around.getFirstChildControl(); child; child = child->getNextControl()) {
        auto* const pane = dynamic_cast<AM_View_Pane*>(child);
        if (!pane || !pane->collapsible)
            continue;
        box.height += pane->getTakenHeight();
        pane->keptHeight = k_All;
        if (pane->collapsed) {
            folded.push_back(pane);
            if (const AM_ParamInfo* const layer = pane->getParamInfo(0))
                parameters.insert(layer->ParamID);
        } else
            needed = std::max(needed, pane->bounds.y + getOpenHeight(*pane));
    }
    // Has to wait for the loop above, since a switch can only be recognised with the parameters of
    // all collapsed panes.
    if (!folded.empty())
        reachSwitches(around, around, parameters, needed);
    const float bottom = box.y + box.height;
    for (AM_View_Pane* const pane : folded) {
        // Each pane takes from the room that the ones before it have left. With a box of 300 from
        // 0, needed at 150 and two folded panes of 100, the first takes 100 and keeps 0; the
        // second finds 200 - 150 = 50, takes that and keeps 50. The box ends at 150, exactly at
        // needed.
        const float height = getOpenHeight(*pane), room = box.y + box.height - needed;
        // bottom is the edge before anything was taken, so this test does not depend on the order
        // of the panes. One that reaches below it is passed over.
        if (pane->getOpenBottom() >= bottom || room <= 0)
            continue;
        pane->keptHeight = std::max(height - room, 0.f);
        box.height -= pane->getTakenHeight();
    }
    if (box != around.getBounds())
        around.setBounds(box);
}

AM_ViewControl* AM_View_Pane::addControl(std::unique_ptr<AM_ViewControl> child, unsigned layers, bool relative) {
    const unsigned current = 1u << currentLayer;
    // A mask of all bits stands for the current layer, not for all layers.
    const unsigned mask = layers == ~0u ? current : layers;
    AM_ViewControl* const added = AM_ViewControl::addControl(std::move(child), mask, relative);
    // A child added to a hidden pane or to another layer has to start hidden; switchLayer or
    // changeVisibility can show it later.
    if (!(visible && (mask & current)))
        added->hide();
    return added;
}

void AM_View_Pane::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    if (isAboveOverlays)
        AM_STD::debugLog("Above Overlays setVisible");
    // A call that covers siblings cannot show such a pane; one for the pane alone can.
    if (hideOnInit && withSiblings)
        shows = false;
    // A call for other layers leaves the pane's own state as it is, but still reaches
    // showChildren.
    if (getLayerMask() & layers) {
        if (visible && !shows)
            redraw();
        deselect();
        visible = shows;
        updateAboveOverlays();
    }
    showChildren(1u << currentLayer);
    redraw();
}

void AM_View_Pane::updateAboveOverlays() {
    const bool shouldCount = isAboveOverlays && visible;
    // Only a change is passed on, so each suspension is matched by one release; the destructor
    // relies on countsAsAbove for the last one.
    if (shouldCount != countsAsAbove)
        getViewMan()->suspendOrderedControls(shouldCount);
    countsAsAbove = shouldCount;
}

// --- Messages

void AM_View_Pane::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    switch (message) {
    case AM_Message_PaneEmbedToLayerReply:
        embedControl(*this, sender, static_cast<unsigned>(value));
        break;
    case AM_Message_TextInputEnded:
        if (value >= k_RenameLayer && value < k_RenameLayer + k_MaxLayers) {
            if (isInEditMode())
                getViewMan()->addSettingsUndo(*this, "rename layer");
            setLayerName(value - k_RenameLayer, static_cast<const char*>(data));
            redraw();
            return;
        }
        break;
    case AM_Message_ViewInitialized:
        if (hideOnInit)
            hide();
        takeHeights(*this); // what opens its panes is there now
        break;
    case AM_Message_Highlight:
        if (data)
            highlight(static_cast<const char*>(data), value != 0);
        break;
    case AM_Message_Reveal:
        if (const auto* const child = dynamic_cast<AM_ViewControl*>(sender))
            reveal(*child);
        break;
    case AM_Message_GraphicChanged:
        for (const ControlRef<AM_Graphic>& background : backgrounds)
            if (background && background.get() == data)
                redraw();
        break;
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_View_Pane::highlight(const char* name, bool on) {
    const bool hasColour = getColour(Colour_Highlight);
    bool isMeant = false;
    for (int layer = 0; layer < numLayers; ++layer) {
        if (layerNames[layer] != name)
            continue;
        if (hasColour) {
            isMeant = on;
            // k_MaxLayers means no highlight. Layer 0 is stored as 1, which makes no difference to
            // draw, as that only tests for less than k_MaxLayers.
            highlightIndex = !on ? k_MaxLayers : layer == 0 ? 1 : layer;
            if (on && layer != 0 && layer != currentLayer)
                selectLayer(layer);
            redraw();
        } else if (on && numLayers > 1) {
            // Without a highlight colour, showing the layer is the highlight, so switching it off
            // does nothing.
            isMeant = true;
            if (layer != currentLayer)
                selectLayer(layer);
        }
    }
    // A hidden pane asks its parent to show the layer it lies in, which a parent pane does in
    // reveal.
    if (isMeant && !visible && getParentControl())
        getParentControl()->receiveMessage(this, AM_Message_Reveal, 0, nullptr);
}

/// Shows a layer with this child, unless the control that the user works on would vanish.
void AM_View_Pane::reveal(const AM_ViewControl& child) {
    const unsigned layers = child.getLayerMask();
    if (layers & 1u << currentLayer)
        return;
    int layer = 0;
    // Takes the lowest layer that holds the child: a mask of 1100 in binary gives layer 2. A child
    // in none of them falls back to layer 0.
    while (layer < numLayers && !(layers & 1u << layer))
        ++layer;
    if (layer == numLayers)
        layer = 0;

    const AM_ViewControl* active = getViewMan()->getActiveControl();
    // Climbs to the direct child of this pane that holds the active control, because its mask
    // refers to the layers here. Null, when the active control is elsewhere, permits the switch.
    while (active && active->getParentControl() != this)
        active = active->getParentControl();
    if (active && !(active->getLayerMask() & 1u << layer))
        AM_STD::debugLog("Can not switch layer because current control would become invisible");
    else
        selectLayer(layer);
}

// --- Background

AM_Graphic* AM_View_Pane::getBackground(int layer) const {
    if (layer == 0)
        return AM_ViewControl::getGraphic(0);
    return layer > 0 && layer < k_MaxLayers ? backgrounds[layer].get() : nullptr;
}

void AM_View_Pane::setGraphic(AM_Graphic* graphic, int) {
    // The slot is ignored: the current layer decides which background is set.
    if (currentLayer == 0) {
        AM_ViewControl::setGraphic(graphic, 0);
        return;
    }
    if (graphic)
        graphic->acquire();
    backgrounds[currentLayer] = graphic;
    redraw();
}

void AM_View_Pane::collectGraphics(std::vector<ControlRef<AM_Graphic>*>& places) {
    AM_ViewControl::collectGraphics(places);
    for (ControlRef<AM_Graphic>& background : backgrounds)
        places.push_back(&background);
}

void AM_View_Pane::draw(AM_Context& context) {
    if (collapsed)
        return;
    AM_Rect box = bounds;
    if (inset > 0)
        box = {bounds.x + inset, bounds.y + inset, bounds.width - 2 * inset, bounds.height - 2 * inset};
    AM_Graphic* const ownGraphic = getBackground(currentLayer);
    AM_Graphic* const graphic = ownGraphic ? ownGraphic : getBackground(0);
    AM_Colour* const background = getColour(Colour_Background);
    AM_Colour* const border = getColour(Colour_Border);
    AM_Colour* const glow = highlightIndex < k_MaxLayers ? getColour(Colour_Highlight) : nullptr;

    // A highlight with radius 0 replaces the fill, even under a graphic; with a larger radius it
    // becomes the outline at the end. Otherwise a graphic is handed the background colour itself,
    // and only without one is the box filled.
    AM_Colour* const fill = glow && radius == 0 ? glow : graphic ? nullptr : background;
    if (fill) {
        context.setPaintColour(fill);
        context.fillRect(box);
    }
    if (graphic)
        graphic->draw(context, box, 1, 0, 1, background, border);
    else if (border) {
        context.setPaintColour(border);
        context.drawRect({box.x + 0.5f, box.y + 0.5f, box.width - 1, box.height - 1}, 0.8f);
    }
    if (glow && radius > 0) {
        const std::vector<AM_Vec2> outline =
            AM_Shape::buildRoundRectOutline({box.x + 1, box.y + 1, box.width - 2, box.height - 2}, radius);
        context.setPaintColour(glow);
        context.drawPolyline(outline.data(), static_cast<int>(outline.size()), 2, true);
    }
}

void AM_View_Pane::drawEditOverlay(AM_Context& context) {
    AM_ViewControl::drawEditOverlay(context);
    if (isInEditMode())
        drawContainerName(*this, context);
}

// --- Skin text

void AM_View_Pane::getProperties(PropertyRows& rows) {
    // Rows with isRead are taken from a skin but not written. That keeps the shorter names OScache
    // and FxOnback readable, which set the same fields as the longer ones.
    constexpr SkinLine always{.written = SkinLine::Always}, isRead{.written = SkinLine::Never};
    AM_ViewControl::getProperties(rows);
    addLayerRows(rows, layerNames);
    rows.insert(rows.end(),
                {{"BlendMode", &blendMode, 0, 10, 1, 1, &k_BlendModeNames, always},
                 {"Inset", &inset, 0, 10, 0, 1},
                 {"Radius", &radius, 0, 30, 12, 0.1f, always},
                 {"useOffscreen", &useOffscreen, false},
                 {"keepOffscreenCached", &keepOffscreenCached, true},
                 {"filtersOnBackground", &filtersOnBackground, true},
                 {"isAboveOverlays", &isAboveOverlays, false, {}, always},
                 {"Z Layer", &orderLevel, 0, 127, 0, 1},
                 {"clickThrough", &clickThrough, false},
                 {"disableStandardMenu", &disableStandardMenu, false},
                 {"movable", &movable, false},
                 {"hideOnInit", &hideOnInit, false},
                 {"RackMember", &rackMember, false},
                 {"collapsible", &collapsible, false, {}, getReach() > 0 ? SkinLine{} : isRead}, // see its type
                 {"OScache", &keepOffscreenCached, true, {.others = true}, isRead},
                 {"FxOnback", &filtersOnBackground, true, {.others = true}, isRead}});
}

bool AM_View_Pane::setProperty(std::string_view name, int id, std::string_view value) {
    // Number 0 goes to the base class, which holds the background of layer 0. An unknown name
    // clears the layer's background and answers false; "none" clears it and answers true.
    if (name == "graphics" && id > 0) {
        if (id < k_MaxLayers) {
            AM_Graphic* const graphic = value == "none" ? nullptr : getViewMan()->findGraphic(value);
            if (graphic)
                graphic->acquire();
            backgrounds[id] = graphic;
            redraw();
            return graphic || value == "none";
        }
        return false;
    }
    const bool isKnown = AM_ViewControl::setProperty(name, id, value);
    if (name == "collapsible")
        collapsed = collapsible && layerNames[currentLayer] == "-";
    if (name != "layer" || id < 0 || id >= k_MaxLayers)
        return isKnown;
    // Only the first name of the current layer counts as read from a skin; later ones matter only
    // if they change the collapse.
    if (collapsible && id == currentLayer)
        updateCollapse(layerNames[id], !std::exchange(isNamed, true));
    const std::optional<AM_ParameterValue> chosen = getPortParameterData(0);
    // Applies the parameter anew once its layer is named: 2.4 belongs to layer 2. Before that,
    // switchLayer would have sent it to layer 0 if numLayers was still too low.
    if (chosen && chosen->number() >= static_cast<float>(id) && chosen->number() < static_cast<float>(id + 1))
        setParameterValue(0, *chosen);
    return isKnown;
}

void AM_View_Pane::writeControl(std::string& skin) {
    AM_ViewControl::writeControl(skin);
    PropertyWriter writer(skin, PropertyWriter::control, getName());
    // Layer 0 is left out, as setProperty leaves it to the base class. A layer without a graphic
    // of its own gets no line and so goes on using that of layer 0.
    for (int layer = 1; layer < numLayers; ++layer)
        if (const AM_Graphic* const graphic = getBackground(layer))
            writer.write("graphics", graphic->getName(), layer);
}
