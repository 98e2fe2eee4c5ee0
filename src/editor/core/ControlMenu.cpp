/*
 * Builds a popup menu for one control and hands it to the view manager to show. The add methods
 * all end in popup, each entry with its action, and show gives the filled menu away. Entries that
 * lead to other controls are gathered by a message: addControls sends a request and the controls
 * that answer add themselves through offer.
 */
#include "editor/core/ControlMenu.h"

#include "bridge/ControlPort.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "parameters/ValueToString.h"

// An unchecked entry is still marked as checkable, which tells it from a plain one.
static unsigned getFlags(bool isChecked) {
    return isChecked ? AM_MenuItem_Checked : AM_MenuItem_Checkable;
}

ControlMenu::ControlMenu(AM_ViewControl& owner, AM_Point point, int code) : owner(owner), popup{&owner, point, code} {}

void ControlMenu::add(std::string_view text, std::function<void()> action, int menu, unsigned flags) {
    add({.text = std::string(text), .flags = flags, .menu = menu, .action = std::move(action)});
}

void ControlMenu::addCheck(std::string_view text, bool isChecked, std::function<void()> action, int menu) {
    add(text, std::move(action), menu, getFlags(isChecked));
}

// The action keeps a reference to the setting, so it must outlive the menu; the same goes for
// addChoices.
void ControlMenu::addSwitch(std::string_view text, bool& setting, int menu) {
    addCheck(
        text, setting, [&setting] { setting = !setting; }, menu);
}

// Both ends of the range count: names from 0 to 2 give three entries.
void ControlMenu::addChoices(std::string_view title, int& setting, const ValueNames& names, int menu) {
    const int choices = addSubMenu(title, menu);
    for (int value = names.getMinimum(); value <= names.getMaximum(); ++value)
        addCheck(
            names[static_cast<float>(value)], value == setting, [&setting, value] { setting = value; }, choices);
}

void ControlMenu::addValue(std::string_view text, const AM_ParamInfo& parameter, int value, bool isCurrent, int menu) {
    addCheck(
        text, isCurrent,
        [viewMan = owner.getViewMan(), &parameter, value] {
            AM_STD::debugLog("setting Param %d to %d", parameter.ParamID, value);
            viewMan->setParameter(parameter, static_cast<float>(value));
        },
        menu);
}

void ControlMenu::addSeparator(int menu) {
    add({.text = "-", .menu = menu});
}

int ControlMenu::addSubMenu(std::string_view text, int menu) {
    return popup.addSubMenu(text, menu);
}

void ControlMenu::addValueToString(AM_ControlPort& port, std::string_view title) {
    AM_ViewMan& viewMan = *owner.getViewMan();
    // A port without a converter of its own shows "generic" as the checked one.
    const AM_ValueToStringObject* const current =
        port.valueToString ? port.valueToString : viewMan.getValueToString("generic");
    const int menu = addSubMenu(title);
    for (AM_ValueToStringObject* converter = viewMan.getFirstValueToString(); converter;
         converter = static_cast<AM_ValueToStringObject*>(converter->getNext()))
        addCheck(
            converter->getName(), converter == current, [&port, converter] { port.valueToString = converter; }, menu);
}

void ControlMenu::addControls(std::string_view title, int message, const AM_ViewControl* current,
                              std::function<void(AM_ViewControl*)> attach, const char* typeName) {
    // The request lives on the stack, so whoever receives it must call offer before sendMessage
    // returns.
    AM_AttachRequest request{*this, addSubMenu(title), current, std::move(attach), typeName};
    owner.sendMessage(AM_Type_Control, message, 0, &request);
}

void AM_AttachRequest::offer(AM_ViewControl& control) const {
    if (!control.isDisposed())
        menu.addCheck(
            control.getName(), current == &control,
            [attach = attach, chosen = ControlRef<AM_ViewControl>(&control)] { attach(chosen.get()); }, subMenu);
}

// Moves the popup out, so all entries must be added before and the menu can't be shown twice.
bool ControlMenu::show() {
    return owner.getViewMan()->showPopupMenu(std::move(popup));
}

bool showParameterMenu(AM_ViewControl& control, AM_Point point) {
    ControlMenu menu(control, point);
    control.collectPortParameters(menu);
    control.addAssignMenu(menu);
    return menu.show();
}
