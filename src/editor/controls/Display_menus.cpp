#include "bridge/ViewInterface.h"
#include "editor/controls/Display.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ValueMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <cmath>

namespace {

constexpr int k_ValueCommand = 23; // its index is the value, counted from the minimum
constexpr int k_NoTarget = 0xFFFF;
enum DisplayCommand { k_Iterate = 1, k_InvisibleDefault };

bool isModTarget(const AM_ParamInfo& parameter) {
    return parameter.kind() == AM_Param_Continuous && parameter.has(AM_ParamFlag_ModTarget);
}

} // namespace

bool AM_View_Display::showValueMenu(AM_Point point, bool withValues, bool withParameterItems) {
    ControlMenu menu(*this, point);
    const int current = static_cast<int>(std::floor(currentValue + 0.5f)), minimum = static_cast<int>(minValue);
    const bool showsCurrent = !getParamInfo(0)->has(AM_ParamFlag_ListStyle);
    const auto add = [&](int value, const std::string& name) {
        if (name != "#hidden")
            menu.addCheck(name, value - minimum, showsCurrent && value == current, 0, k_ValueCommand);
    };
    if (withValues && valueMenu) {
        for (const AM_ValueMenuEntry& entry : valueMenu->entries)
            if (entry.name == "-")
                menu.addSeparator();
            else
                add(entry.name == "default" ? static_cast<int>(defaultValue) : entry.value, entry.name);
    } else if (withValues) {
        for (int i = 0; i < valueNames.getCount(); i++) {
            const int value = menuUpsideDown ? valueNames.getMaximum() - i : valueNames.getMinimum() + i;
            add(value, valueNames[static_cast<float>(value)]);
        }
    }
    if (sortMenu)
        getViewMan()->sortMenus();
    if (withParameterItems) {
        menu.addSeparator();
        collectPortParameters(menu);
        addAssignMenu(menu);
    }
    return menu.show();
}

/// All parameters that can be modulated, in groups of modules.
bool AM_View_Display::showTargetMenu(AM_Point point) {
    AM_View_Interface& interface = getInterface();
    ControlMenu menu(*this, point);
    if (const AM_ParamInfo* const last = getViewMan()->getLastTouchedParameter(); last && isModTarget(*last)) {
        const AM_ObjectNameRecord* const module = interface.getModule(last->moduleIndex);
        menu.addCheck(AM_STD::formatText("%s: %s", module ? module->longName : "", last->name), last->ParamID,
                      static_cast<float>(last->ParamID) == currentValue, 0, k_ValueCommand);
    }
    menu.addCheck("none", k_NoTarget, currentValue == -1, 0, k_ValueCommand);

    int groups = -1;
    for (int i = 0; i < interface.getNumModules(); i++)
        if (const AM_ObjectNameRecord* const module = interface.getModule(i); module && module->groupIndex > groups)
            ++groups;
    for (int group = 0; group <= groups; group++) {
        int shownModule = -1, subMenu = 0;
        bool isFirst = true;
        for (int i = 0; i < interface.getNumParameters(false); i++) {
            const AM_ParamInfo* const parameter = interface.getParameterInfo(i, false);
            if (!parameter || !isModTarget(*parameter))
                continue;
            const AM_ObjectNameRecord* const module = interface.getModule(parameter->moduleIndex);
            if (!module || module->groupIndex != group)
                continue;
            if (parameter->moduleIndex != shownModule) {
                shownModule = parameter->moduleIndex;
                if (isFirst)
                    menu.addSeparator();
                isFirst = false;
                subMenu = menu.addSubMenu(module->longName);
            }
            menu.addCheck(parameter->name, i, static_cast<float>(i) == currentValue, subMenu, k_ValueCommand);
        }
    }
    if (sortMenu)
        getViewMan()->sortMenus();
    menu.addSeparator();
    collectPortParameters(menu);
    addAssignMenu(menu);
    return menu.show();
}

void AM_View_Display::buildContextMenu(ControlMenu& menu) {
    AM_FontControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Attach Pane", AM_Message_ListLayerPanes, clientPane);
    menu.addSeparator();
    menu.addSwitch("iterate", iterate);
    menu.addSwitch("invisible Default", invisibleDefault);
}

bool AM_View_Display::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    const int kind = ControlMenu::getKind(*item), index = ControlMenu::getIndex(*item);
    const AM_ParamInfo* const parameter = getParamInfo(0);
    if (code == k_PlayMenu && kind == k_ValueCommand && parameter) {
        const bool isTarget = parameter->kind() == AM_Param_Reference;
        const float value = isTarget ? (index == k_NoTarget ? -1.f : static_cast<float>(index))
                                     : std::floor(static_cast<float>(index) + minValue + 0.5f);
        if (value != currentValue || parameter->has(AM_ParamFlag_ListStyle)) {
            AM_STD::debugLog("ParameterValueSet ( 0, &inValue ); %f", value);
            setPortValue(0, value);
        }
        switchClientPane(index);
        return true;
    }
    return AM_FontControl::handleMenuCommand(point, code, chosen, item);
}
