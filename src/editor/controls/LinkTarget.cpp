/*
 * Adds a control to a menu of possible links, unless it is disposed; the command carries the
 * menu's number above its low 16 bits.
 */
#include "editor/controls/LinkTarget.h"

#include "editor/core/Menu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"

void offerToLink(AM_ViewControl& control, int menu, const void* linked) {
    if (!control.isDisposed())
        control.getViewMan()->addMenuItem(menu, menu << 16 | AM_EditMenuCmd_AttachPane, control.getName(), {},
                                          &control == linked ? AM_MenuItem_Checked : AM_MenuItem_Checkable, &control);
}
