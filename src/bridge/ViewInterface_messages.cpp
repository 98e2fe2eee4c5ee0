// Short texts between the editor and the engine, and whatever else has come from outside since the last tick.

#include "bridge/ChangeMarks.h"
#include "bridge/EditorClient.h"
#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"
#include "engine/InterCom.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "storage/ModulePresetList.h"

#include <cstring>
#include <utility>

using AM_STD::debugLog;

// Packs outgoing texts into one engine parameter, unpacks incoming ones from another, and brings
// the editor up to date. An outgoing text reads \@addressees\#subject\+body, so lockParameter on
// parameter 12 yields \@PCore,GC1\#lock Parameter\+12. In the other direction pumpMessages needs
// viewMan; it shows outside changes, errors and reports first, and deliverMessages then reads the
// queue. From there deliverMessage splits each text and hands it to viewMan, to objects by type,
// or on by name.
void AM_View_Interface::sendMessage(const char* addressees, const char* subject, const char* body) {
    constexpr size_t longest = 32;
    if (std::strlen(subject) > longest) {
        debugLog("this subject string will explode in your face (32 chars max). will return instead.. it's for your "
                 "own good. trust me.");
        return;
    }
    if (std::strlen(addressees) > longest) {
        debugLog("this addressee string will explode in your face (32 chars max). will return instead.. it's for your "
                 "own good. trust me.");
        return;
    }
    const AM_ParamInfo* const parameter = findParameter("iCom", "iMSG");
    if (!parameter) {
        debugLog("CAN'T FIND iCom:iMSG");
        return;
    }
    const std::string message = AM_STD::formatText("\\@%s\\#%s\\+%s", addressees, subject, body);
    // The terminating zero needs a place too: with a capacity of 64, 63 characters pass and 64 are
    // refused.
    if (static_cast<int>(message.size()) >= parameter->capacity()) // half a message could say something else
        debugLog("message too long: %s", message);
    else
        view_setParameter(parameter->ParamID, AM_ParameterValue(message));
}

void AM_View_Interface::pumpMessages() {
    if (!viewMan)
        return;
    showOutsideChanges();
    errorBoxes.showIn(*viewMan);
    showReports(*this);
    continueConversion();
    deliverMessages();
}

void AM_View_Interface::showReports(AM_View_Interface& work) {
    const auto show = [this](SaveReport& report, const char* title, const char* action) {
        // The exchange empties the report before the box opens, so it is shown once, even if this
        // method is entered again while the box is up.
        if (!report.isEmpty())
            viewMan->showMessageBox(title, std::exchange(report, {}).getText(action));
    };
    show(work.loadReport, "Not loaded", "read from");
    show(work.saveReport, "Not saved", "written to");
    for (ModulePresetList* list = work.presetLists.get(); list; list = list->getNext())
        show(list->saveReport, "Not saved", "written to");
}

void AM_View_Interface::showOutsideChanges() {
    ChangeMarks* const marks = host.getChangeMarks();
    if (!marks)
        return;
    if (marks->takeState()) {
        viewMan->flushUndoHistory();
        soundReplaced();
    }
    if (marks->takePreset())
        presentPresetChanged();
    if (marks->takeProgramName())
        externSetPresetName(host.getProgramName().c_str());
    // These values are only shown. Setting them with view_setParameter would send them back to the
    // engine and to the host.
    marks->takeParameters([this](int parameter) {
        if (const AM_ParamInfo* const info = getParameterInfo(parameter, false))
            showPresentValue(*info);
    });
}

/// No lock is held: receivers may send, and the engine may answer within the call.
void AM_View_Interface::deliverMessages() {
    const AM_ParamInfo* const queued = findParameter("iCom", "MSGqd");
    const AM_ParamInfo* const next = findParameter("iCom", "iMSGt");
    if (!queued || !next) {
        debugLog("can't find InterCom message queue parameter");
        return;
    }
    // The count is read once, before the loop, and the loop reads just that many texts. Messages
    // that receivers add meanwhile wait for a later call.
    const float value = getParameterValue(queued->ParamID).number();
    const int count = static_cast<int>(value);
    if (count != 0)
        debugLog("%d messages Queued (%f)", count, value);
    for (int i = 0; i < count; ++i)
        deliverMessage(getParameterValue(next->ParamID).text());
}

void AM_View_Interface::deliverMessage(const std::string& text) {
    const AM_InterComMessage message = AM_InterComObject::parseMessage(text);
    const char* const subject = message.subject.c_str();
    const char* const body = message.body.c_str();
    // sendToObjects below gets neither subject nor body, so both are held in members during this
    // call. They point into message; the guards are declared after it and are therefore destroyed
    // before it.
    const ScopedValue<const char*> subjectGuard(messageSubject, subject);
    const ScopedValue<const char*> bodyGuard(messageBody, body);

    int kinds = 0;
    bool isForViewMan = false;
    for (const std::string& addressee : message.addressees) {
        const int kind = AM_InterComObject::getTypeFlag(addressee);
        kinds |= kind < AM_Type_ViewMan / 2 ? kind : kind * 2; // of the editor's types the flags lie one bit higher
        isForViewMan |= addressee == "ViewMan";
    }
    // Naming ViewMan rules out the sending by type, whatever other types are addressed. Addressees
    // without a type flag are passed on by name in either case.
    if (isForViewMan)
        viewMan->receiveCom(subject, body);
    else if (kinds)
        viewMan->sendToObjects(kinds, AM_Message_InterCom, 0, nullptr);
    for (const std::string& addressee : message.addressees)
        if (!AM_InterComObject::getTypeFlag(addressee))
            viewMan->passCom(addressee, subject, body);
}
