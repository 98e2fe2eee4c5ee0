/*
 * Sends MIDI learn requests to the engine as values of one command parameter and keeps the list of
 * parameters that wait for a controller. start, add and cancel change that list only once the
 * request could be sent. watch then runs on every tick, compares the list with the engine's state,
 * reports the outcome and empties it.
 */
#include "editor/core/MidiLearnRequests.h"

#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/ViewMan.h"
#include "model/ParamInfo.h"
#include "storage/PreferencesView.h"

#include <algorithm>
#include <cstdint>

static constexpr size_t k_MaxTargets = 8;
static constexpr int k_InfoInterval = 80; // ticks, before the info line forgets

static void showInfo(AM_ViewMan& viewMan, int target, const char* what, const char* hint) {
    if (const AM_ParamInfo* const parameter = viewMan.getInterface()->getParameterInfo(target, false))
        viewMan.showInfo(*parameter, std::string(parameter->name) + ": " + what, hint);
}

// The request travels as a block of 32 bytes: the parameter, the request, then zeros. It is cut to
// what the command parameter can hold.
bool MidiLearnRequests::send(int parameter, Request request) {
    AM_View_Interface& viewInterface = *viewMan.getInterface();
    const AM_ParamInfo* const command = viewInterface.findParameter("PCore", "MidiC");
    if (!command)
        return false;
    const int32_t block[8] = {parameter, static_cast<int32_t>(request)};
    const size_t size = std::min(sizeof(block), static_cast<size_t>(command->capacity()));
    viewInterface.view_setParameter(command->ParamID, AM_ParameterValue(block, size));
    return true;
}

bool MidiLearnRequests::isTarget(int parameter) const {
    return std::find(targets.begin(), targets.end(), parameter) != targets.end();
}

void MidiLearnRequests::start(int parameter) {
    if (!send(parameter, Request::Learn))
        return;
    targets = {parameter};
    showWaiting();
}

void MidiLearnRequests::add(int parameter) {
    if (send(parameter, Request::Add) && targets.size() < k_MaxTargets)
        targets.push_back(parameter);
}

// The index -1 stands for no parameter.
void MidiLearnRequests::cancel() {
    if (send(-1, Request::Learn))
        targets.clear();
}

void MidiLearnRequests::abandon() {
    if (targets.empty())
        return;
    cancel();
    viewMan.showInfo(0, 0, {}, {}, {});
    viewMan.sendMessage(0, AM_Message_MidiAssignChanged, 0, nullptr);
}

void MidiLearnRequests::unlearn(int parameter) {
    abandon(); // the next controller would be learned after all
    // Looked up before Remove goes out, because the message tells what was there until then. The
    // map has to be loaded before it is read.
    const bool hasController =
        viewMan.loadMidiAssignMap() &&
        viewMan.getPreferencesView()->getMidiAssignMap().findAssignByParameter(parameter).has_value();
    if (send(parameter, Request::Remove))
        showInfo(viewMan, parameter, hasController ? "controller forgotten" : "no controller", "");
}

void MidiLearnRequests::unlearnAll() {
    abandon();
    send(0, Request::RemoveAll);
}

// Names the first target only, so the list must not be empty.
void MidiLearnRequests::showWaiting() {
    showInfo(viewMan, targets[0], "move a controller", "Esc ends it");
}

void MidiLearnRequests::watch() {
    if (targets.empty())
        return;
    AM_View_Interface& viewInterface = *viewMan.getInterface();
    if (!viewInterface.isLearningMidi()) {
        const AM_ParamInfo* const mode = viewInterface.findParameter("PCore", "MidiL"); // the user can choose "none"
        // A mode of 0 means that learning was ended without a controller. An instrument without
        // this parameter counts as having learned.
        const bool hasLearned = !mode || viewInterface.getParameterValue(mode->ParamID).number() != 0;
        // Has to come before clearTargets, as it reads targets[0].
        showInfo(viewMan, targets[0], hasLearned ? "controller learned" : "no controller", "");
        return clearTargets();
    }
    // The count goes up on every waiting tick, and infoShown is what sets it back to 0.
    if (++ticksSinceInfo >= k_InfoInterval && viewInterface.getAudioMan()) // out of reach it may have learned
        showWaiting();
}
