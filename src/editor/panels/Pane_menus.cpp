#include "editor/panels/Pane.h"

#include "bridge/ViewInterface.h"
#include "editor/core/AppearanceMenu.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>

static constexpr float k_RackEdge = 7; // GUI units at which a press moves the pane

// --- Presses

bool AM_View_Pane::mouseDown(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierSecondary) {
        if (disableStandardMenu)
            return false;
        ControlMenu menu(*this, point);
        addAppearanceItems(menu, *getViewMan(), true);
        return menu.show();
    }
    static constexpr std::string_view k_Page = "#page"; // a layer called "#page3" is page 3
    const std::string& layerName = layerNames[currentLayer];
    int page = 0;
    if (layerName.starts_with(k_Page))
        AM_STD::scanInt(layerName.c_str() + k_Page.size(), &page);
    if (page != 0)
        if (const AM_ParamInfo* const parameter = getInterface().findParameter("PCore", "PAGE"))
            getViewMan()->setParameter(*parameter, static_cast<float>(page));

    if (movable) {
        dragPoint = point;
        dragBounds = bounds;
        // To the front, where it is painted and gets presses
        if (orderLevel > 0)
            getViewMan()->addToControlOrder(this);
        else
            moveToLast();
        redraw();
        return true;
    }
    if (rackMember) {
        reorderInRack(point);
        return false;
    }
    AM_ViewControl* const around = getParentControl();
    pressForwarded = around && around->mouseDown(point, modifiers);
    return pressForwarded;
}

void AM_View_Pane::mouseDrag(AM_Point point) {
    if (movable && getParentControl()) {
        const AM_Rect& around = getParentControl()->getBounds();
        const auto place = [](float moved, float start, float size, float first, float length) {
            const float wanted = std::max(std::floor(moved + 0.5f) + start, first);
            return std::min(wanted, first + length - size);
        };
        moveTo({place(point.x - dragPoint.x, dragBounds.x, dragBounds.width, around.x, around.width),
                place(point.y - dragPoint.y, dragBounds.y, dragBounds.height, around.y, around.height)});
    }
    if (pressForwarded && getParentControl())
        getParentControl()->mouseDrag(point);
}

void AM_View_Pane::mouseUp(AM_Point point) {
    if (pressForwarded && getParentControl())
        getParentControl()->mouseUp(point);
    pressForwarded = false;
}

void AM_View_Pane::mouseDoubleClick(AM_Point, int) {
    if (isInEditMode())
        getViewMan()->startTextInput(this, 31, getName(), AM_EditMenuCmd_RenameControl, false);
}

/// A press at the upper or lower edge of a rack's member swaps it with its visible neighbour.
void AM_View_Pane::reorderInRack(AM_Point point) {
    const float fromTop = point.y - bounds.y;
    const bool isUp = fromTop < k_RackEdge;
    if (!isUp && fromTop - bounds.height <= -k_RackEdge)
        return;
    const auto step = [&](AM_ViewControl* control) {
        return isUp ? control->getPreviousControl() : control->getNextControl();
    };
    AM_ViewControl* neighbour = step(this);
    while (neighbour && !neighbour->isVisible(false))
        neighbour = step(neighbour);
    if (neighbour)
        isUp ? moveBefore(neighbour) : moveAfter(neighbour);
}

AM_ViewControl* AM_View_Pane::getControlInPoint(AM_Point point) {
    AM_ViewControl* const found = AM_ViewControl::getControlInPoint(point);
    return found == this && clickThrough && !isInEditMode() ? nullptr : found;
}

// --- The menu of edit mode

// Commands of a kind of their own. The index is in the upper half.
enum PaneCommand {
    Pane_Movable = 1,
    Pane_Embed,
    Pane_HideOnInit,
    Pane_RenameLayer,
    Pane_RackMember,
    Pane_Collapsible,
    Pane_SaveToFile,
    Pane_EditScript,
    Pane_Enumerate,
    Pane_KeepCached,
    Pane_Integerize,
    Pane_FiltersOnBackground,
    Pane_Resize,
    Pane_UnCache,
    Pane_Inject = 16,
    Pane_BlendMode = 100
};

void AM_View_Pane::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    if (getViewMan()->getSelectedControl()) {
        menu.addSeparator();
        menu.add("embed to Layer", Pane_Embed, menu.addSubMenu("Selection"));
    }
    menu.addSeparator();
    menu.add("rename " + layerNames[currentLayer], Pane_RenameLayer);
    menu.addSeparator();
    menu.addCheck("movable", Pane_Movable, movable);
    menu.addCheck("hideOnInit", Pane_HideOnInit, hideOnInit);
    menu.addCheck("RackMember", Pane_RackMember, rackMember);
    menu.addCheck("collapsible", Pane_Collapsible, collapsible);
    menu.addCheck("keepOffscreenCached", Pane_KeepCached, keepOffscreenCached);
    menu.addCheck("filtersOnBackground", Pane_FiltersOnBackground, filtersOnBackground);
    const int modes = menu.addSubMenu("Blendmode");
    for (int mode = 0; mode < k_BlendModeNames.getCount(); ++mode)
        menu.addCheck(k_BlendModeNames[static_cast<float>(mode)], Pane_BlendMode + mode, mode == blendMode, modes);
    menu.addSeparator();
    menu.add("save to file", Pane_SaveToFile);
    menu.add("edit script", Pane_EditScript);
    menu.add("enumerate children", Pane_Enumerate);
    menu.add("integerize children", Pane_Integerize);
    menu.add("resize", Pane_Resize);
    menu.add("un-cache", Pane_UnCache);
    menu.add("inject file", Pane_Inject);
}

bool AM_View_Pane::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    const int kind = ControlMenu::getKind(*item), index = ControlMenu::getIndex(*item);
    if (code == k_EditMenu && kind == ControlMenu::own)
        return handleEditCommand(index);
    if (code == k_EditMenu && kind == AM_EditMenuCmd_ReassignChildren && rackMember)
        joinModule(index);
    if (code == k_PlayMenu) {
        if (kind == ControlMenu::own && index == 15) {
            getViewMan()->showPreferencesPane();
            return false;
        }
        if (handleAppearanceCommand(*getViewMan(), *item))
            return true;
    }
    return AM_ViewControl::handleMenuCommand(point, code, chosen, item);
}

/// Every control below, a control before its later siblings and those before its children.
template <class Action> static void forEachBelow(AM_ViewControl* first, const Action& action) {
    std::vector<AM_ViewControl*> siblings;
    for (AM_ViewControl* control = first; control; control = control->getNextControl()) {
        action(*control);
        siblings.push_back(control);
    }
    for (auto control = siblings.rbegin(); control != siblings.rend(); ++control)
        forEachBelow((*control)->getFirstChildControl(), action);
}

/// "MainKn0": the pane's name, two letters of the type, a number.
static void enumerateChildren(AM_ViewControl& pane) {
    int count = 0;
    forEachBelow(pane.getFirstChildControl(), [&](AM_ViewControl& control) {
        const char* const type = control.getControlType() ? control.getControlType()->typeName : "";
        const std::string kind = std::string(type).substr(0, 2);
        std::string name = pane.getName() + kind + std::to_string(count);
        if (name.size() >= 32)
            name = kind + std::to_string(count) + pane.getName();
        pane.getViewMan()->addSettingsUndo(control, "enumerate children");
        control.setName(name);
        ++count;
    });
}

static void integerizeChildren(AM_ViewControl& pane) {
    // All of them first: a control takes its children along.
    forEachBelow(pane.getFirstChildControl(), [&](AM_ViewControl& control) {
        pane.getViewMan()->addUndoObject(
            std::make_unique<AM_ViewControl_BoundsUndo>(control, "integerize children", true));
    });
    forEachBelow(pane.getFirstChildControl(), [](AM_ViewControl& control) {
        AM_Rect box = control.getBounds();
        control.moveTo({std::trunc(box.x), std::trunc(box.y)});
        box = control.getBounds();
        box.width = std::trunc(box.width);
        box.height = std::trunc(box.height);
        if (std::fabs(box.width - box.height) <= 1)
            box.width = box.height;
        control.setBounds(box);
    });
}

bool AM_View_Pane::handleEditCommand(int index) {
    AM_ViewMan& viewMan = *getViewMan();
    switch (index) {
    case Pane_Movable:
        movable = !movable;
        break;
    case Pane_Embed:
        if (AM_ViewControl* const selected = viewMan.getSelectedControl())
            selected->sendToSelection(this, AM_Message_PaneEmbedToLayerReply, static_cast<int>(1u << currentLayer),
                                      nullptr);
        break;
    case Pane_HideOnInit:
        hideOnInit = !hideOnInit;
        break;
    case Pane_RenameLayer:
        viewMan.startTextInput(this, 31, layerNames[currentLayer], k_RenameLayer + currentLayer, false);
        break;
    case Pane_RackMember:
        rackMember = !rackMember;
        break;
    case Pane_Collapsible:
        collapsible = !collapsible;
        break;
    case Pane_SaveToFile:
        viewMan.saveSetupAs(this);
        break;
    case Pane_Enumerate:
        enumerateChildren(*this);
        break;
    case Pane_KeepCached:
        keepOffscreenCached = !keepOffscreenCached;
        break;
    case Pane_Integerize:
        integerizeChildren(*this);
        break;
    case Pane_FiltersOnBackground:
        filtersOnBackground = !filtersOnBackground;
        break;
    case Pane_Resize:
        boundsChanged();
        if (!offscreen)
            AM_STD::debugLog("getOffScreenContext() == NULL");
        break;
    case Pane_UnCache:
        offscreenValid = false;
        break;
    case Pane_Inject:
        viewMan.loadInjectScript(true, getName());
        break;
    default:
        if (index >= Pane_BlendMode && index < Pane_BlendMode + k_BlendModeNames.getCount()) {
            blendMode = index - Pane_BlendMode;
            redraw();
        }
    }
    return true;
}

/// The rack gives the pane a place in the unit of this module.
void AM_View_Pane::joinModule(int index) {
    AM_STD::debugLog("reassigning Rackmember!");
    const AM_ObjectNameRecord* const module = getInterface().getModule(index);
    if (!module || !getParentControl())
        return;
    std::string name = module->longName;
    AM_STD::debugLog("setting first layer name to %s", name.c_str());
    setLayerName(0, name);
    AM_STD::debugLog("asking parent to set us straight from %X", getLayerMask());
    getParentControl()->receiveMessage(this, AM_Message_PlaceInRack, 0, name.data());
    AM_STD::debugLog("to %X", getLayerMask());
}
