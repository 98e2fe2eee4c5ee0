/*
 * Decides whether a state from the host is the song's or a later one, and loads it accordingly. A
 * text of the locks and instance settings, compared with the one kept since the start or the last
 * load, shows whether the user has changed any of them. Such a change before the first new state
 * rules out the song for as long as this object lives.
 */
#include "plugin/HostStates.h"

#include "bridge/ChangeMarks.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cstring>
#include <iterator>

using namespace std::chrono_literals;

/// What is locked, and what belongs to the instance alone, but for what any open editor or block of sound changes.
static std::string describeOwnSettings(AM_AudioMan& engine) {
    const std::lock_guard guard(engine.getInstanceLock()); // hosts may call on several threads
    const AM_ParamInfo* const changing[] = {engine.findParameterInfo("PCore", "UI_op"),
                                            engine.findParameterInfo("PCore", "PAGE"),
                                            engine.findParameterInfo("PCore", "Slice")};
    std::string text;
    for (int i = 0; i < engine.getNumParameters(false); ++i) {
        const AM_ParamInfo* const info = engine.getParameterInfo(i, false);
        if (info->has(AM_ParamFlag_Locked))
            text += "lock " + std::to_string(i) + "\n";
        if (!info->has(AM_ParamFlag_Instance) || info->has(AM_ParamFlag_NotSaved) ||
            std::find(std::begin(changing), std::end(changing), info) != std::end(changing))
            continue;
        // A text that fills its capacity may have no closing zero, so the search for its end stops
        // there.
        if (const auto* const bytes = static_cast<const char*>(engine.getParameterText(i)))
            text.append(bytes, strnlen(bytes, static_cast<size_t>(info->capacity()))) += '\n';
        else
            text += std::to_string(engine.getParameterValue(i, false)) + "\n";
    }
    return text;
}

HostStates::HostStates(AM_AudioMan& newEngine) : ownSettings(describeOwnSettings(newEngine)) {}

bool HostStates::load(AM_AudioMan& engine, ChangeMarks& marks, std::string_view state) {
    const auto now = std::chrono::steady_clock::now();
    std::unique_lock guard(engine.getInstanceLock());
    if (!first)
        hasUserChanges |= describeOwnSettings(engine) != ownSettings;
    // With the first new state at 0 s, one at 1.5 s still counts as the song's, one at 2.5 s
    // doesn't.
    const bool inSong = !hasUserChanges && (!first || now - *first < 2s);
    guard.unlock(); // reading the state makes calls to the host

    const AM_StateScope sound{.instanceSettings = false};
    const std::string before = engine.getStateInfo(nullptr, sound);
    if (!engine.setStateInfo(state.data(), static_cast<int>(state.size()), inSong,
                             {.locked = AM_LockedParameters::FollowLocked}))
        return false;
    const bool isNew = engine.getStateInfo(nullptr, sound) != before;
    if (isNew)
        marks.markState();
    guard.lock();
    if (!first && isNew) // some hosts give a new instance its own state back, long before the song's
        first = now;
    // Taken anew after each load, so that what the state itself has set isn't held for the user's
    // change next time.
    ownSettings = describeOwnSettings(engine);
    if (inSong) {
        AM_STD::debugLog("IN SONG!");
        engine.getPluginDescription()->inSong = true;
    }
    return true;
}
