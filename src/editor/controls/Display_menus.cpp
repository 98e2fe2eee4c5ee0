/*
 * Builds the menus for picking a value or a modulation target, and adds this control's entries to
 * the context menu. showValueMenu lists the entries of valueMenu or else the names, and
 * showTargetMenu arranges the parameters by group and module. A value or target picked there ends
 * in chooseValue, which sets port 0 and the attached pane.
 */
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

bool isModTarget(const AM_ParamInfo& parameter) {
    return parameter.kind() == AM_Param_Continuous && parameter.has(AM_ParamFlag_ModTarget);
}

} // namespace

void AM_View_Display::chooseValue(int value) {
    const AM_ParamInfo* const parameter = getParamInfo(0);
    if (!parameter)
        return;
    // A list-style parameter is set again even when the same value is picked. Its menu marks no
    // item as current either.
    if (static_cast<float>(value) != currentValue || parameter->has(AM_ParamFlag_ListStyle)) {
        AM_STD::debugLog("ParameterValueSet ( 0, &inValue ); %f", static_cast<float>(value));
        setPortValue(0, static_cast<float>(value));
    }
    // Runs even when the value stayed the same, which brings back a pane that shows another layer.
    // With a minimum of 1 the value 3 asks for layer 2. A layer out of range, such as -1 for
    // "none" with a minimum of 0, is ignored there.
    switchClientPane(value - static_cast<int>(minValue));
}

bool AM_View_Display::showValueMenu(AM_Point point, bool withValues, bool withParameterItems) {
    ControlMenu menu(*this, point);
    const int current = static_cast<int>(std::floor(currentValue + 0.5f));
    // Port 0 must have a parameter by now, which mouseDown checks before it calls.
    const bool showsCurrent = !getParamInfo(0)->has(AM_ParamFlag_ListStyle);
    const auto add = [&](int value, const std::string& name) {
        if (name != "#hidden")
            menu.addCheck(name, showsCurrent && value == current, [this, value] { chooseValue(value); });
    };
    if (withValues && valueMenu) {
        // A name of "-" makes a separator, and "default" takes defaultValue in place of the
        // entry's own value: with a default of 5 it sets 5.
        for (const AM_ValueMenuEntry& entry : valueMenu->entries)
            if (entry.name == "-")
                menu.addSeparator();
            else
                add(entry.name == "default" ? static_cast<int>(defaultValue) : entry.value, entry.name);
    } else if (withValues) {
        for (int i = 0; i < valueNames.getCount(); i++) {
            // With names for 0 to 3, i = 0 gives 3 when upside down and 0 otherwise.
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
    const auto add = [&](std::string_view name, int target, int subMenu) {
        menu.addCheck(
            name, static_cast<float>(target) == currentValue, [this, target] { chooseValue(target); }, subMenu);
    };
    if (const AM_ParamInfo* const last = getViewMan()->getLastTouchedParameter(); last && isModTarget(*last)) {
        const AM_ObjectNameRecord* const module = interface.getModule(last->moduleIndex);
        add(AM_STD::formatText("%s: %s", module ? module->longName : "", last->name), last->ParamID, 0);
    }
    add("none", -1, 0);

    int groups = -1;
    for (int i = 0; i < interface.getNumModules(); i++)
        if (const AM_ObjectNameRecord* const module = interface.getModule(i); module && module->groupIndex > groups)
            ++groups;
    for (int group = 0; group <= groups; group++) {
        int module = 0, subMenu = 0; // the parameters of the first module aren't offered
        bool isFirst = true, isListed = false;
        // Each pass goes through all parameters but lists those of one group. The index i becomes
        // the value, which getValueText hands back to getParameterInfo.
        for (int i = 0; i < interface.getNumParameters(false); i++) {
            const AM_ParamInfo* const parameter = interface.getParameterInfo(i, false);
            if (!parameter || !isModTarget(*parameter))
                continue;
            // A submenu begins where moduleIndex changes, so the targets of one module have to lie
            // together, or it would get a second submenu. isListed and subMenu then hold for the
            // parameters that follow.
            if (parameter->moduleIndex != module) {
                module = parameter->moduleIndex;
                const AM_ObjectNameRecord* const record = interface.getModule(module);
                isListed = record && record->groupIndex == group && interface.hasConnectionFlag(module);
                if (isListed && isFirst)
                    menu.addSeparator();
                if (isListed)
                    subMenu = menu.addSubMenu(record->longName);
                isFirst &= !isListed;
            }
            if (isListed)
                add(parameter->name, i, subMenu);
        }
    }
    if (sortMenu)
        getViewMan()->sortMenus();
    menu.addSeparator();
    collectPortParameters(menu);
    addAssignMenu(menu);
    return menu.show();
}

// The entries added here work on the same fields that getProperties offers to the skin.
void AM_View_Display::buildContextMenu(ControlMenu& menu) {
    AM_FontControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Attach Pane", AM_Message_ListLayerPanes, clientPane);
    menu.addSeparator();
    menu.addSwitch("iterate", iterate);
    menu.addSwitch("invisible Default", invisibleDefault);
}
