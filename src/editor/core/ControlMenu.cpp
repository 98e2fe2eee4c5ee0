#include "editor/core/ControlMenu.h"

#include "bridge/ControlPort.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "parameters/ValueToString.h"

ControlMenu::ControlMenu(AM_ViewControl& owner, AM_Point point, bool open) : viewMan(*owner.getViewMan()), open(open) {
    if (!open)
        return;
    viewMan.beginMenu(&owner, point, k_EditMenu);
    viewMan.addMenuItem(0, 0, owner.getName());
}

ControlMenu::ControlMenu(AM_ViewControl& owner, AM_Point point) : viewMan(*owner.getViewMan()), open(true) {
    viewMan.beginMenu(&owner, point, k_PlayMenu);
}

int ControlMenu::add(std::string_view text, int index, int menu, int kind, void* data) {
    return viewMan.addMenuItem(menu, kind | index << 16, text, {}, 0, data);
}

int ControlMenu::addCheck(std::string_view text, int index, bool isChecked, int menu, int kind, void* data) {
    return viewMan.addMenuItem(menu, kind | index << 16, text, {},
                               isChecked ? AM_MenuItem_Checked : AM_MenuItem_Checkable, data);
}

void ControlMenu::addSeparator(int menu) {
    viewMan.addMenuItem(menu, 0, "-", {}, AM_MenuItem_Separator);
}

int ControlMenu::addSubMenu(std::string_view text, int menu) {
    return viewMan.addSubMenu(menu, text);
}

void ControlMenu::addValueToString(AM_ControlPort& port, int index, std::string_view title) {
    if (!port.valueToString)
        port.valueToString = viewMan.getValueToString("generic");
    const int menu = addSubMenu(title);
    for (AM_ValueToStringObject* converter = viewMan.getFirstValueToString(); converter;
         converter = static_cast<AM_ValueToStringObject*>(converter->getNext()))
        addCheck(converter->getName(), index, converter == port.valueToString, menu, AM_EditMenuCmd_AttachPane,
                 converter);
}

bool ControlMenu::show() {
    return !open || viewMan.showPopupMenu();
}
