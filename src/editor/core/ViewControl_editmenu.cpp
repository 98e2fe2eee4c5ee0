/*
 * Fills the context menu of a control in the editor and carries out some of its commands.
 * buildContextMenu() adds the parts in turn, and each entry holds a small function that runs when
 * it is chosen, so whatever it captures must still be valid then. Colours and listener ports are
 * gathered by sending a SlotMenu around, and whoever answers adds entries to it, as offerColour()
 * does. Commands that alter the control record an undo step or go through the setters, and those
 * that change what can be selected have the selection collected again.
 */
#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>

namespace {

constexpr int k_MaxLayers = 32;
constexpr int k_AllLayers = 0x7FFFFFFF;   // the last one stands for all
constexpr int k_MostParameterMenus = 100; // above: the parameters of one module at a time
constexpr size_t k_ShortestName = 3;      // bytes
constexpr char k_DefaultPrefix[] = "default";

std::string getModuleName(AM_View_Interface& viewInterface, int module) {
    // A module without a record gets an empty name, but keeps its entry, so the numbering stays
    // the same.
    const AM_ObjectNameRecord* const record = viewInterface.getModule(module);
    return record ? record->longName : "";
}

/// An entry for each module.
template <class Choose>
void addModules(AM_View_Interface& viewInterface, ControlMenu& menu, int subMenu, const Choose& choose,
                int current = -1) {
    for (int module = 0; module < viewInterface.getNumModules(); ++module)
        menu.addCheck(
            getModuleName(viewInterface, module), module == current, [choose, module] { choose(module); }, subMenu);
}

} // namespace

void AM_ViewControl::addNewControls(ControlMenu& menu) {
    const int types = menu.addSubMenu("create control");
    // The point is read while the menu is built and kept in the entry, so the control appears
    // where the menu was opened.
    for (const AM_ControlTypeInfo* const type : viewMan->getControlTypeList())
        menu.add(
            type->typeName, [this, type, point = menu.getPoint()] { createChild(*type, point); }, types);
    menu.addSeparator(types);
    addModules(getInterface(), menu, menu.addSubMenu("module", types),
               [this](int module) { viewMan->createGenericControls(this, module); });
    menu.addSeparator(types);
    addModules(getInterface(), menu, menu.addSubMenu("reassign children", types),
               [this](int module) { reassignChildren(module); });
}

int AM_ViewControl::getListedModule() const {
    // menuModule is shared by all controls, so the number may come from an interface with more
    // modules. Out of range falls back to 0, which is also the answer when there are no modules:
    // callers still have to cope with a missing record.
    const int module = menuModule;
    return module >= 0 && module < getInterface().getNumModules() ? module : 0;
}

void AM_ViewControl::addModuleFilter(ControlMenu& menu, int subMenu) {
    // Choosing only stores the number. The parameters listed change when a menu is next built.
    addModules(
        getInterface(), menu, subMenu, [](int module) { menuModule = module; }, getListedModule());
}

static void addParameters(AM_ViewControl& control, ControlMenu& menu) {
    AM_View_Interface& viewInterface = control.getInterface();
    const int numModules = viewInterface.getNumModules(), listed = control.getListedModule();
    const int all = menu.addSubMenu("Parameters");
    // One submenu for each module under each port adds up quickly. With 5 ports, 20 modules make
    // 100 and are still shown in full; 21 make 105, and then just the listed module appears.
    const bool isFiltered = numModules * control.getNumPorts() > k_MostParameterMenus;
    if (isFiltered)
        menu.add(
            "Module: " + getModuleName(viewInterface, listed), [] {}, all);
    for (int port = 0; port < control.getNumPorts(); ++port) {
        const int ofPort = menu.addSubMenu(control.getPortDescriptor(port)->name, all);
        if (isFiltered)
            control.addParameterItems(menu, ofPort, port, listed);
        else
            for (int module = 0; module < numModules; ++module)
                control.addParameterItems(menu, menu.addSubMenu(getModuleName(viewInterface, module), ofPort), port,
                                          module);
    }
    if (isFiltered)
        control.addModuleFilter(menu, menu.addSubMenu("Select Module", all));
}

static void toggleLayer(AM_ViewControl& control, int layer) {
    if (layer >= k_MaxLayers - 1)
        control.setLayerMask(k_AllLayers);
    else if (control.getLayerMask() != 1u << layer) // it stays in one at least
        control.setLayerMask(control.getLayerMask() ^ 1u << layer);
    control.updateLayerVisibility();
}

static void addLayers(AM_ViewControl& control, ControlMenu& menu) {
    const AM_ViewControl* const around = control.getParentControl();
    const int mask = menu.addSubMenu("LayerMask");
    for (int layer = 0; layer < k_MaxLayers; ++layer) {
        // The names belong to the parent, whose layers this control lies in. Without a parent or a
        // name, layer 0 is shown as "Layer 1".
        const char* const name = around ? around->getLayerName(layer) : nullptr;
        menu.addCheck(
            name ? name : AM_STD::formatText("Layer %d", layer + 1), control.getLayerMask() & 1u << layer,
            [&control, layer] { toggleLayer(control, layer); }, mask);
    }
    menu.addSeparator(mask);
    // k_MaxLayers is past the last layer, which toggleLayer() takes as all of them.
    menu.add(
        "all layers", [&control] { toggleLayer(control, k_MaxLayers); }, mask);
    if (control.getNumLayers() == 0)
        return;
    menu.addSeparator();
    const int own = menu.addSubMenu("Layers");
    menu.add(
        "Create New", [&control] { control.createLayer(); }, own);
    menu.addSeparator(own);
    // Layers without a name are left out, but the entry keeps the real layer number.
    for (int layer = 0; layer < control.getNumLayers(); ++layer)
        if (const char* const name = control.getLayerName(layer))
            menu.add(
                name, [&control, layer] { control.selectLayer(layer); }, own);
}

void AM_ViewControl::offerColour(AM_Colour& colour, const SlotMenu& request) {
    const bool isDefault = std::string_view(colour.getName()).starts_with(k_DefaultPrefix);
    // Added to the number of the submenu: 1 is "standard", 2 is "default", 0 the slot's own menu.
    // So addColourItems() must create those two right after it, in that order and with nothing
    // between. The first test wins, so a colour with the default prefix can still land in
    // "standard".
    const int behind = !colour.isNotDisposed() ? 1 : isDefault ? 2 : 0;
    request.menu.addCheck(
        colour.getName(), getColour(request.slot) == &colour,
        [this, slot = request.slot, chosen = ControlRef<AM_Colour>(&colour)] { takeColour(chosen.get(), slot); },
        request.subMenu + behind);
}

void AM_ViewControl::addParameterItems(ControlMenu& menu, int subMenu, int port, int module) {
    const std::span<const int> kinds = getPortDescriptor(port)->kinds;
    for (int i = 0; i < getInterface().getNumParameters(); ++i) {
        const AM_ParamInfo* const parameter = getInterface().getParameterInfo(i, false);
        // A port accepts certain kinds of parameter, and others of the same module are not
        // offered.
        if (parameter && parameter->moduleIndex == module &&
            std::find(kinds.begin(), kinds.end(), parameter->type) != kinds.end())
            menu.addCheck(
                parameter->name, getParamInfo(port) == parameter,
                [this, port, parameter] { connectParameterPort(port, parameter); }, subMenu);
    }
}

void AM_ViewControl::addColourItems(ControlMenu& menu, int subMenu, int slot) {
    // Must come before anything else is added here, because offerColour() finds both by counting
    // on from subMenu.
    menu.addSubMenu("standard", subMenu);
    menu.addSubMenu("default", subMenu);
    menu.add(
        "none", [this, slot] { takeColour(nullptr, slot); }, subMenu);
    // Lives on the stack, so the colours have to answer before sendMessage() returns and must not
    // keep the pointer.
    SlotMenu request{menu, subMenu, slot};
    sendMessage(AM_Type_Colour, AM_Message_Answer, AM_Message_ListColours, &request);
}

void AM_ViewControl::addGraphicItems(ControlMenu& menu, int subMenu, int slot) {
    menu.add(
        "none", [this, slot] { setGraphic(nullptr, slot); }, subMenu);
    viewMan->addImageMenuItems(menu, subMenu, [this, slot](AM_Graphic* graphic) { setGraphic(graphic, slot); });
}

static void sizeToFit(AM_ViewControl& control, const AM_Graphic& graphic) {
    const AM_Rect& bounds = control.getBounds();
    // The undo step is made first, while the control still has its old size. Only the size follows
    // the graphic; the position stays.
    control.getViewMan()->addUndoObject(std::make_unique<AM_ViewControl_BoundsUndo>(control, "size to fit", true));
    control.setBounds({bounds.x, bounds.y, graphic.getWidth(), graphic.getHeight()});
    control.getViewMan()->validateUndo();
}

static void selectChildren(AM_ViewControl& control) {
    AM_ViewMan& viewMan = *control.getViewMan();
    viewMan.selectControlForEdit(nullptr, false); // children of a selected control only go along with it
    // Hidden children are passed over, so a later command doesn't move something that can't be
    // seen.
    for (AM_ViewControl* child = control.getFirstChildControl(); child; child = child->getNextControl())
        if (child->isVisible(false))
            viewMan.selectControlForEdit(child, true);
}

void AM_ViewControl::buildContextMenu(ControlMenu& menu) {
    if (!viewMan->isEditorEnabled())
        return;
    if (container)
        addNewControls(menu);
    if (getNumPorts() > 0)
        addParameters(*this, menu);
    // Each port sends its own request, with the port number in place of a slot, and the answers go
    // into the submenu of that port.
    if (getNumListenerPorts() > 0) {
        const int all = menu.addSubMenu("Listeners");
        for (int port = 0; port < getNumListenerPorts(); ++port) {
            SlotMenu request{menu, menu.addSubMenu(listenerPorts[port].name, all), port};
            sendMessage(AM_Type_Control, AM_Message_ListPorts, port, &request);
        }
    }
    if (getNumGraphics() > 0) {
        const int all = menu.addSubMenu("Graphics");
        for (int slot = 0; slot < getNumGraphics(); ++slot)
            addGraphicItems(menu, menu.addSubMenu(graphicNames[slot], all), slot);
    }
    if (getNumColours() > 0) {
        const int all = menu.addSubMenu("Colours");
        for (int slot = 0; slot < getNumColours(); ++slot)
            addColourItems(menu, menu.addSubMenu(colourNames[slot], all), slot);
    }
    addLayers(*this, menu);
    // Without a single graphic set, the submenu would be empty, so it isn't made.
    if (std::any_of(graphics.begin(), graphics.end(), [](const auto& graphic) { return bool(graphic); })) {
        const int sizes = menu.addSubMenu("size to fit");
        for (const ControlRef<AM_Graphic>& graphic : graphics)
            if (graphic)
                menu.add(
                    graphic->getName(),
                    [this, graphic] {
                        // Tested once when the menu is built, to leave out empty slots, and again
                        // when the entry is chosen, just before it is used.
                        if (graphic)
                            sizeToFit(*this, *graphic);
                    },
                    sizes);
    }
    menu.addSeparator();
    menu.add("bring to front", [this] { moveToLast(); });
    menu.add("send to back", [this] { moveToFirst(); });
    if (!(controlFlags & AM_Control_NoLockEntry))
        menu.addCheck("locked", controlFlags & AM_Control_Locked, [this] {
            controlFlags ^= AM_Control_Locked;
            // select() drops controls that can't be selected, so the selection is built anew once
            // the lock has changed.
            viewMan->collectSelection();
        });
    menu.add("Rename Control", [this] {
        AM_STD::debugLog("AM_EditMenuCmd_RenameControl, ok\n");
        // 31 is also the length to which rename() cuts the name.
        viewMan->startTextInput(this, 31, getName(), AM_EditMenuCmd_RenameControl, false);
    });
    if (getFirstChild())
        menu.add("Select Children", [this] { selectChildren(*this); });
}

// --- Commands

void AM_ViewControl::createChild(const AM_ControlTypeInfo& type, AM_Point point) {
    // The point and the bounds share one origin, while the place is relative to this control: a
    // click at 130, 70 in a control at 100, 50 gives 30, 20.
    const AM_Rect place{point.x - bounds.x, point.y - bounds.y, type.defaultWidth, type.defaultHeight};
    std::unique_ptr<AM_ViewControl> created = viewMan->createControl(type.typeName, &place);
    if (!created)
        return;
    created->setFreeName(created->getName());
    // The tree owns the control from here on and created is empty, so the steps below use the
    // pointer that comes back.
    AM_ViewControl* const child = addControl(std::move(created), ~0u, true);
    child->setEditMode(viewMan->isEditMode());
    child->show();
    if (type.labelFlags & k_LabelPlaces)
        child->addLabel(type.labelFlags);
    redraw();
    // Recorded once the child is in the tree and set up, then the child becomes the selection.
    viewMan->addUndoObject(std::make_unique<CreateUndo>(*child, "create control"));
    viewMan->collectSelection(child, true);
}

/// Skins know controls by their names, so no two have the same.
void AM_ViewControl::rename(std::string_view newName) {
    // Cut first, so that the tests below see the name that would really be stored. Two long names
    // that differ only after the cut count as the same.
    const std::string name = cutText(newName, 31);
    if (name == getName() || name.size() < k_ShortestName || isRootView()) // skins put their controls into "root"
        return;
    if (viewMan->findControl(name)) {
        AM_STD::debugLog("A Control called %s already exists!\n", name);
        return;
    }
    // Comes after all the refusals, so a rename that is turned down leaves no step behind.
    viewMan->addSettingsUndo(*this, "rename");
    setName(name);
    redraw();
}

void AM_ViewControl::reassignChildren(int module) {
    // Starts from the first child; a control without children is left as it is.
    if (AM_ViewControl* const child = getFirstChildControl())
        child->reconnectPorts(module, true);
}

void AM_ViewControl::takeColour(AM_Colour* colour, int slot) {
    setColour(colour, slot);
    // Comes after the change, so that the inspector reads the new colour. Null is allowed and
    // empties the slot.
    updateInspector();
}
