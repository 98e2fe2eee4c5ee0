#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

class AM_AudioMan;
class ChangeMarks;

/// The states that a host gives to one instance. The first one is its song's, however late it comes, and so is one that
/// follows at once, as the first can be a default. Then locks and the instance's own settings come with it. Later ones
/// are presets or steps of the host's undo, and what the user has locked and set since stays.
class HostStates {
public:
    HostStates() = default;
    explicit HostStates(AM_AudioMan& newEngine);

    /// Marks the state as new unless it is the one that is there. False when the text is none: nothing has changed
    /// then.
    bool load(AM_AudioMan& engine, ChangeMarks& marks, std::string_view state);

private:
    std::optional<std::chrono::steady_clock::time_point> first;
    std::string ownSettings;     // and locks, as they were before the user could change them
    bool hasUserChanges = false; // of those, before the first state
};
