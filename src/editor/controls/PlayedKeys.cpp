/*
 * Plays notes from an on-screen keyboard through a key and a velocity parameter, and follows what
 * sounds in the engine. A press first fetches the held keys, then ends the keyboard's own note if
 * need be and sends the new one. The note begun here is remembered until it is released, replaced
 * or cut off by a velocity from elsewhere, and the destructor ends one that is left. Meters and
 * held keys are polled on the timer, and a change in them leads to a redraw.
 */
#include "editor/controls/PlayedKeys.h"

#include "bridge/ViewInterface.h"
#include "engine/AudioMan.h"
#include "model/ParamInfo.h"

#include <utility>

static constexpr int meterKinds[] = {AM_Param_Meter}, valueKinds[] = {AM_Param_Integer}, blockKinds[] = {AM_Param_Data};
static constexpr AM_ControlPortDescriptor portTable[] = {{0, "KeyMeter", meterKinds},
                                                         {1, "VelMeter", meterKinds},
                                                         {2, "InternalKey", valueKinds},
                                                         {3, "InternalVel", valueKinds},
                                                         {4, "KeyPressed", blockKinds}};
static constexpr const char* colourSlots[] = {"Background", "Border", "Value"};
static constexpr const char* graphicSlots[] = {"KeyboardBackground",
                                               "KeyboardValue",
                                               "KeyboardHandle",
                                               "key_wp",
                                               "key_cp",
                                               "key_csp",
                                               "key_dp",
                                               "key_dsp",
                                               "key_ep",
                                               "key_fp",
                                               "key_fsp",
                                               "key_gp",
                                               "key_gsp",
                                               "key_ap",
                                               "key_asp",
                                               "key_hp"};

PlayedKeys::PlayedKeys(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind) : AM_ViewControl(viewMan, bounds) {
    setNumberedName(kind);
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

/// Controls around it may be half gone, so only the engine hears of it.
PlayedKeys::~PlayedKeys() {
    // Without a note of its own the engine stays null here, and the loop below sends nothing.
    AM_AudioMan* const engine = ownNote >= 0 ? getInterface().getAudioMan() : nullptr;
    for (const auto& [port, value] :
         {std::pair(k_InternalKey, static_cast<float>(ownNote)), std::pair(k_InternalVel, 0.f)})
        if (const AM_ParamInfo* const parameter = getParamInfo(port); engine && parameter)
            engine->setParameterValue(parameter->ParamID, value, false);
}

// --- Notes go straight to the instrument: it must hear each of them, in order

void PlayedKeys::send(Port port, float value) {
    if (const AM_ParamInfo* const parameter = getParamInfo(port))
        getInterface().view_setParameter(parameter->ParamID, value);
}

void PlayedKeys::play(int note, float velocity) {
    // All state is set before anything is sent. Should the sending lead back to
    // setParameterValue(), the velocity there already matches and the new note isn't taken for a
    // forgotten one.
    currentKey = static_cast<float>(note);
    currentVelocity = velocity;
    ownNote = velocity > 0 ? note : -1;
    // The key goes first, so that the velocity after it applies to this note. A velocity of 0 ends
    // it.
    send(k_InternalKey, currentKey);
    send(k_InternalVel, velocity);
}

void PlayedKeys::release() {
    // The key parameter may have changed since the note began, so ownNote comes first. currentKey
    // serves only when a velocity is set without a note begun here.
    if (currentVelocity != 0)
        play(ownNote >= 0 ? ownNote : static_cast<int>(currentKey), 0);
}

void PlayedKeys::press(int note, float velocity) {
    readHeldKeys(); // fast players are back before the next tick
    const bool wasHeld = isHeld(note);
    // With 60 sounding as the own note, a press on 64 sends 60 with velocity 0, then 64 with its
    // velocity. A second press on 60 skips this release, as play() below ends that same note.
    if (!wasHeld || static_cast<float>(note) != currentKey)
        release();
    play(note, wasHeld ? 0 : velocity);
}

/// A preset has brought another velocity. If that is none, the parameters can't end the note any more.
void PlayedKeys::endForgottenNote() {
    // Cleared before the event goes out, and also when there is no engine, so the note is ended
    // once at most.
    const int note = std::exchange(ownNote, -1);
    if (AM_AudioMan* const engine = getInterface().getAudioMan())
        engine->getMidiInput()->handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(note), 0, 0);
}

// --- What sounds

void PlayedKeys::setParameterValue(int port, const AM_ParameterValue& newValue) {
    // Must come before the assignment below, which overwrites the velocity it compares with.
    if (port == k_InternalVel && ownNote >= 0 && newValue.number() != currentVelocity)
        endForgottenNote();
    // In the order of the Port enum, which serves as the index. The block of held keys has no
    // cell.
    float* const cells[] = {&meterKey, &meterVelocity, &currentKey, &currentVelocity};
    if (port >= k_KeyMeter && port < k_KeyPressed)
        *cells[port] = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

/// True when they have changed.
bool PlayedKeys::readHeldKeys() {
    const AM_ParamInfo* const parameter = getParamInfo(k_KeyPressed);
    const auto keys =
        parameter ? getInterface().getParameterValue(parameter->ParamID).record<HeldKeys>() : std::nullopt;
    // With no parameter or no such record, the last known keys stay.
    if (!keys || *keys == heldKeys)
        return false;
    // Note 60 is bit 4 of byte 7: 60 / 8 and 60 % 8.
    heldKeys = *keys;
    return true;
}

void PlayedKeys::timer() {
    if (!isVisible())
        return;
    for (const Port port : {k_KeyMeter, k_VelMeter}) {
        const AM_ParamInfo* const meter = getParamInfo(port);
        const float shown = port == k_KeyMeter ? meterKey : meterVelocity;
        // A meter that isn't connected yields the shown value itself, so it never counts as a
        // change.
        const float now = meter ? getInterface().getParameterValue(meter->ParamID).number() : shown;
        if (now != shown)
            setParameterValue(port, now); // redraws
    }
    if (readHeldKeys())
        redraw();
}
