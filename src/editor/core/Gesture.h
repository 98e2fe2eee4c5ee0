#pragma once

#include "bridge/ParameterValue.h"
#include "editor/graphics/ControlRef.h"

#include <string>
#include <vector>

class AM_ViewControl;
class AM_ViewMan;
struct AM_ParamInfo;

/// What a user does in one go: a press up to its release, a turn of the wheel, a key, a choice. The first value that it
/// sends for a parameter begins the host's edit, which ends with the gesture. One undo step takes everything back.
class Gesture {
public:
    explicit Gesture(AM_ViewMan& viewMan) : viewMan(viewMan) {}

    bool isOpen() const { return depth > 0; }
    /// Gestures inside one that is open belong to it. `stepName` names the undo steps of its parameters.
    void begin(const char* stepName, AM_ViewControl* control = nullptr);
    void end();
    void endAll(); // however deep

    bool hasChanges() const { return !changes.empty(); }
    bool hasHostEdits() const;

    // Before a value is sent, while the gesture is open
    void change(const AM_ParamInfo& parameter, const AM_ParameterValue& value);
    void hold(const AM_ParamInfo& parameter, const AM_ParameterValue& present); // takes hold of it where it stands
    /// The parameter goes back by itself: undo has nothing to do with it.
    void leaveOut(const AM_ParamInfo& parameter);
    void dropUndo(); // what has been changed up to now

private:
    struct Change {
        const AM_ParamInfo* parameter;
        bool hasUndo;
        AM_ParameterValue before, after; // `after` is the last one that the gesture has sent
    };
    Change& getChange(const AM_ParamInfo& parameter);
    bool beginUndo(const AM_ParamInfo& parameter);

    AM_ViewMan& viewMan;
    int depth = 0;
    bool hasStateUndo = false; // it holds everything that follows
    std::string stepName;
    ControlRef<AM_ViewControl> control;
    std::vector<Change> changes;
};

/// A gesture that begins and ends within a block.
class GestureScope {
public:
    GestureScope(Gesture& gesture, const char* stepName, AM_ViewControl* control = nullptr) : gesture(gesture) {
        gesture.begin(stepName, control);
    }
    ~GestureScope() { gesture.end(); }
    GestureScope(const GestureScope&) = delete;
    GestureScope& operator=(const GestureScope&) = delete;

private:
    Gesture& gesture;
};
