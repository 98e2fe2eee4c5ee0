/*
 * Short forwarding methods of AM_ViewMan that hand messages, commands, undo states and message
 * boxes on to the methods doing the work.
 */
#include "editor/core/MessageBox.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"

void AM_ViewMan::sendToObjects(int typeMask, int message, int value, void* data) {
    sendMessage(typeMask, message, value, data);
}

void AM_ViewMan::passCom(std::string_view name, const char* subject, const char* body) {
    // A name that matches no control drops the command without a report.
    if (AM_ViewControl* const control = findControl(name))
        control->receiveCom(subject, body);
}

void AM_ViewMan::addPresetUndo() {
    addUndoObject(std::make_unique<AM_ViewControl_StateUndo>(this, "preset", nullptr));
}

void AM_ViewMan::showMessageBox(const std::string& title, const std::string& text) {
    queueMessageBox(std::make_unique<AM_View_SimpleMessageBox>(*this, title, text));
}
