#include "plugin/HostStates.h"

#include "bridge/ChangeMarks.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "parameters/ParaMan.h"

using namespace std::chrono_literals;

bool HostStates::load(AM_AudioMan& engine, ChangeMarks& marks, std::string_view state) {
    const auto now = std::chrono::steady_clock::now();
    std::unique_lock guard(engine.getInstanceLock()); // hosts may call on several threads
    const auto countEditorOpenings = [&] { return engine.getParaMan()->getCoreInteger(k_GuiOpens); };
    if (!first)
        wasEditorOpen |= countEditorOpenings() > openingsInState;
    const bool inSong = !wasEditorOpen && (!first || now - *first < 2s);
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
    openingsInState = countEditorOpenings(); // those of whoever saved it
    if (inSong) {
        AM_STD::debugLog("IN SONG!");
        engine.getPluginDescription()->inSong = true;
    }
    return true;
}
