#include "plugin/HostStates.h"

#include "bridge/ChangeMarks.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "parameters/ParaMan.h"

using namespace std::chrono_literals;

bool HostStates::load(AM_AudioMan& engine, ChangeMarks& marks, std::string_view state) {
    const auto now = std::chrono::steady_clock::now();
    if (!first)
        wasEditorOpen = engine.getParaMan()->getCoreInteger(k_GuiOpens) > 0;
    const bool inSong = !wasEditorOpen && (!first || now - *first < 2s);

    const AM_StateScope sound{.instanceSettings = false};
    const std::string before = engine.getStateInfo(nullptr, sound);
    if (!engine.setStateInfo(state.data(), static_cast<int>(state.size()), inSong,
                             {.locked = AM_LockedParameters::FollowLocked}))
        return false;
    if (!first)
        first = now;
    if (engine.getStateInfo(nullptr, sound) != before)
        marks.markState();
    if (inSong) {
        AM_STD::debugLog("IN SONG!");
        const std::lock_guard guard(engine.getInstanceLock());
        engine.getPluginDescription()->inSong = true;
    }
    return true;
}
