#pragma once

#include "editor/graphics/ControlRef.h"

#include <string>
#include <vector>

class AM_ViewControl;
class AM_ViewMan;
struct AM_ParamInfo;

/// What a user does in one go: a press up to its release, a turn of the wheel, a key, a choice. The host hears of each
/// parameter touched once at its beginning and once at its end, and one undo step takes everything back.
class Gesture {
public:
    explicit Gesture(AM_ViewMan& viewMan) : viewMan(viewMan) {}

    bool isOpen() const { return depth > 0; }
    /// Gestures inside one that is open belong to it. `stepName` names the undo steps of its parameters.
    void begin(const char* stepName, AM_ViewControl* control = nullptr);
    void end();
    void endAll(); // however deep

    /// The first touch of a parameter begins its host edit and records its value.
    void touch(const AM_ParamInfo& parameter);
    void touchPorts(AM_ViewControl& control);

private:
    void addUndo(const AM_ParamInfo& parameter);

    AM_ViewMan& viewMan;
    int depth = 0;
    bool hasStateUndo = false; // it holds everything
    std::string stepName;
    ControlRef<AM_ViewControl> control;
    std::vector<int> touched;   // parameter indexes
    std::vector<int> hostEdits; // those the host hears of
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
