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
    const AM_ObjectNameRecord* const record = viewInterface.getModule(module);
    return record ? record->longName : "";
}

void addModules(AM_View_Interface& viewInterface, ControlMenu& menu, int subMenu, int command) {
    for (int module = 0; module < viewInterface.getNumModules(); ++module)
        menu.add(getModuleName(viewInterface, module), module, subMenu, command);
}

void addNewControls(AM_ViewControl& control, ControlMenu& menu) {
    const int types = menu.addSubMenu("create control");
    for (const AM_ControlTypeInfo* const type : control.getViewMan()->getControlTypeList())
        menu.add(type->typeName, 0, types, AM_EditMenuCmd_CreateControl, const_cast<AM_ControlTypeInfo*>(type));
    menu.addSeparator(types);
    addModules(control.getInterface(), menu, menu.addSubMenu("module", types), AM_EditMenuCmd_CreateForModule);
    menu.addSeparator(types);
    addModules(control.getInterface(), menu, menu.addSubMenu("reassign children", types),
               AM_EditMenuCmd_ReassignChildren);
}

void addParameters(AM_ViewControl& control, ControlMenu& menu) {
    AM_View_Interface& viewInterface = control.getInterface();
    const int numModules = viewInterface.getNumModules();
    const int all = menu.addSubMenu("Parameters");
    const bool isFiltered = numModules * control.getNumPorts() > k_MostParameterMenus;
    const int chosen = AM_ViewControl::getMenuModule();
    const int current = chosen >= 0 && chosen < numModules ? chosen : 0;
    if (isFiltered)
        menu.add("Module: " + getModuleName(viewInterface, current), 0, all, 0);
    for (int port = 0; port < control.getNumPorts(); ++port) {
        const int ofPort = menu.addSubMenu(control.getPortDescriptor(port)->name, all);
        if (isFiltered)
            control.addParameterItems(menu, ofPort, port, current);
        else
            for (int module = 0; module < numModules; ++module)
                control.addParameterItems(menu, menu.addSubMenu(getModuleName(viewInterface, module), ofPort), port,
                                          module);
    }
    if (!isFiltered)
        return;
    const int modules = menu.addSubMenu("Select Module", all);
    for (int module = 0; module < numModules; ++module)
        menu.addCheck(getModuleName(viewInterface, module), module, module == current, modules,
                      AM_EditMenuCmd_SelectModule);
}

void addLayers(const AM_ViewControl& control, ControlMenu& menu) {
    const AM_ViewControl* const around = control.getParentControl();
    const int mask = menu.addSubMenu("LayerMask");
    for (int layer = 0; layer < k_MaxLayers; ++layer) {
        const char* const name = around ? around->getLayerName(layer) : nullptr;
        menu.addCheck(name ? name : AM_STD::formatText("Layer %d", layer + 1), layer,
                      control.getLayerMask() & 1u << layer, mask, AM_EditMenuCmd_LayerMask);
    }
    menu.addSeparator(mask);
    menu.add("all layers", k_MaxLayers, mask, AM_EditMenuCmd_LayerMask);
    if (control.getNumLayers() == 0)
        return;
    menu.addSeparator();
    const int own = menu.addSubMenu("Layers");
    menu.add("Create New", 0, own, AM_EditMenuCmd_CreateLayer);
    menu.addSeparator(own);
    for (int layer = 0; layer < control.getNumLayers(); ++layer)
        if (const char* const name = control.getLayerName(layer))
            menu.add(name, layer, own, AM_EditMenuCmd_SelectLayer);
}

} // namespace

void AM_ViewControl::offerColour(const AM_Colour& colour, const SlotMenu& request) {
    if (colour.isColourElement())
        return;
    const bool isDefault = std::string_view(colour.getName()).starts_with(k_DefaultPrefix);
    const int behind = !colour.isNotDisposed() ? 1 : isDefault ? 2 : 0;
    request.menu.addCheck(colour.getName(), request.slot, getColour(request.slot) == &colour, request.subMenu + behind,
                          AM_EditMenuCmd_SetColour, const_cast<AM_Colour*>(&colour));
}

void AM_ViewControl::addParameterItems(ControlMenu& menu, int subMenu, int port, int module) {
    const std::span<const int> kinds = getPortDescriptor(port)->kinds;
    for (int i = 0; i < getInterface().getNumParameters(); ++i) {
        AM_ParamInfo* const parameter = getInterface().getParameterInfo(i, false);
        if (parameter && parameter->moduleIndex == module &&
            std::find(kinds.begin(), kinds.end(), parameter->type) != kinds.end())
            menu.addCheck(parameter->name, port, getParamInfo(port) == parameter, subMenu,
                          AM_EditMenuCmd_ConnectParameter, parameter);
    }
}

void AM_ViewControl::addColourItems(ControlMenu& menu, int subMenu, int slot) {
    menu.addSubMenu("standard", subMenu);
    menu.addSubMenu("default", subMenu);
    menu.add("none", slot, subMenu, AM_EditMenuCmd_SetColour);
    SlotMenu request{menu, subMenu, slot};
    sendMessage(AM_Type_Colour, AM_Message_Answer, AM_Message_ListColours, &request);
}

void AM_ViewControl::buildContextMenu(ControlMenu& menu) {
    if (!viewMan->isEditorEnabled())
        return;
    if (container)
        addNewControls(*this, menu);
    if (getNumPorts() > 0)
        addParameters(*this, menu);
    if (getNumListenerPorts() > 0) {
        const int all = menu.addSubMenu("Listeners");
        for (int port = 0; port < getNumListenerPorts(); ++port) {
            SlotMenu request{menu, menu.addSubMenu(listenerPorts[port].name, all), port};
            sendMessage(AM_Type_Control, AM_Message_ListPorts, port, &request);
        }
    }
    if (getNumGraphics() > 0) {
        const int all = menu.addSubMenu("Graphics");
        for (int slot = 0; slot < getNumGraphics(); ++slot) {
            const int ofSlot = menu.addSubMenu(graphicNames[slot], all);
            menu.add("none", slot, ofSlot, AM_EditMenuCmd_SetGraphic);
            viewMan->addImageMenuItems(menu, ofSlot, slot);
        }
    }
    if (getNumColours() > 0) {
        const int all = menu.addSubMenu("Colours");
        for (int slot = 0; slot < getNumColours(); ++slot)
            addColourItems(menu, menu.addSubMenu(colourNames[slot], all), slot);
    }
    addLayers(*this, menu);
    if (std::any_of(graphics.begin(), graphics.end(), [](const auto& graphic) { return bool(graphic); })) {
        const int sizes = menu.addSubMenu("size to fit");
        for (const ControlRef<AM_Graphic>& graphic : graphics)
            if (graphic)
                menu.add(graphic->getName(), 0, sizes, AM_EditMenuCmd_SizeToFit, graphic.get());
    }
    menu.addSeparator();
    menu.add("bring to front", 0, 0, AM_EditMenuCmd_Order);
    menu.add("send to back", 1, 0, AM_EditMenuCmd_Order);
    if (!(controlFlags & AM_Control_NoLockEntry))
        menu.addCheck("locked", 0, controlFlags & AM_Control_Locked, 0, AM_EditMenuCmd_Lock);
    menu.add("Rename Control", 0, 0, AM_EditMenuCmd_RenameControl);
    if (getFirstChild())
        menu.add("Select Children", 0, 0, AM_EditMenuCmd_SelectChildren);
}

// --- Commands

void AM_ViewControl::createChild(const AM_ControlTypeInfo& type, AM_Point point) {
    const AM_Rect place{point.x - bounds.x, point.y - bounds.y, type.defaultWidth, type.defaultHeight};
    std::unique_ptr<AM_ViewControl> created = viewMan->createControl(type.typeName, &place);
    if (!created)
        return;
    created->makeNameUnique();
    AM_ViewControl* const child = addControl(std::move(created), ~0u, true);
    child->setEditMode(true);
    child->setVisibleInLayers(true, ~0u, false);
    if (type.labelFlags & 0x3F00)
        child->addLabel(type.labelFlags);
    redraw();
    viewMan->addUndoObject(std::make_unique<CreateUndo>(*child, "create control"));
    viewMan->collectSelection(child, true);
}

void AM_ViewControl::toggleLayer(int layer) {
    if (layer >= k_MaxLayers - 1)
        layerMask = k_AllLayers;
    else if (layerMask != 1u << layer) // it stays in one at least
        layerMask ^= 1u << layer;
    updateLayerVisibility();
}

void AM_ViewControl::sizeToFit(const AM_Graphic& graphic) {
    viewMan->addUndoObject(std::make_unique<AM_ViewControl_BoundsUndo>(*this, "size to fit", true));
    setBounds({bounds.x, bounds.y, graphic.getWidth(), graphic.getHeight()});
    viewMan->validateUndo();
}

/// Skins know controls by their names, so no two have the same.
void AM_ViewControl::rename(std::string_view newName) {
    const std::string name = cutText(newName, 31);
    if (name == getName() || name.size() < k_ShortestName || isRootView()) // skins put their controls into "root"
        return;
    if (viewMan->findControl(name)) {
        AM_STD::debugLog("A Control called %s already exists!\n", name);
        return;
    }
    viewMan->addSettingsUndo(*this, "rename");
    setName(name);
    redraw();
}

bool AM_ViewControl::handleEditCommand(AM_Point point, const AM_MenuItem& item) {
    const int index = ControlMenu::getIndex(item);
    switch (ControlMenu::getKind(item)) {
    case AM_EditMenuCmd_CreateControl:
        if (item.data)
            createChild(*static_cast<const AM_ControlTypeInfo*>(item.data), point);
        return true;
    case AM_EditMenuCmd_RenameControl:
        AM_STD::debugLog("AM_EditMenuCmd_RenameControl, ok\n");
        viewMan->startTextInput(this, 31, getName(), AM_EditMenuCmd_RenameControl, false);
        return true;
    case AM_EditMenuCmd_CreateForModule:
        viewMan->createGenericControls(this, index);
        return true;
    case AM_EditMenuCmd_SetGraphic:
        setGraphic(static_cast<AM_Graphic*>(item.data), index);
        return true;
    case AM_EditMenuCmd_ConnectParameter:
        if (item.data)
            connectParameterPort(index, static_cast<const AM_ParamInfo*>(item.data));
        return true;
    case AM_EditMenuCmd_SelectModule:
        setMenuModule(index);
        return true;
    case AM_EditMenuCmd_SelectChildren:
        viewMan->selectControlForEdit(nullptr, false); // children of a selected control only go along with it
        for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
            if (child->isVisible(false))
                viewMan->selectControlForEdit(child, true);
        return true;
    case AM_EditMenuCmd_Lock:
        controlFlags ^= AM_Control_Locked;
        viewMan->collectSelection();
        redraw();
        return true;
    case AM_EditMenuCmd_Order:
        index == 0 ? moveToLast() : moveToFirst();
        redraw();
        return true;
    case AM_EditMenuCmd_SelectLayer:
        selectLayer(index);
        return true;
    case AM_EditMenuCmd_CreateLayer:
        createLayer();
        return true;
    case AM_EditMenuCmd_LayerMask:
        toggleLayer(index);
        return true;
    case AM_EditMenuCmd_SetColour:
        setColour(static_cast<AM_Colour*>(item.data), index);
        updateInspector();
        return true;
    case AM_EditMenuCmd_SetListener:
        setListenerSource(index, static_cast<AM_ControlPort*>(item.data));
        return true;
    case AM_EditMenuCmd_SizeToFit:
        if (item.data)
            sizeToFit(*static_cast<const AM_Graphic*>(item.data));
        return false;
    case AM_EditMenuCmd_ReassignChildren:
        if (AM_ViewControl* const child = getFirstChildControl())
            child->reconnectPorts(index, true);
        return true;
    }
    return false;
}
