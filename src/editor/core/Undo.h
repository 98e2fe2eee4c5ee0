#pragma once

#include "bridge/ParameterValue.h"
#include "editor/core/ControlSettings.h"
#include "editor/graphics/ColourValue.h"
#include "editor/graphics/ControlRef.h"
#include "editor/graphics/GuiObject.h"
#include "editor/graphics/Rect.h"

#include <memory>
#include <string>
#include <vector>

class AM_Colour;
class AM_Graphic;
class AM_ViewControl;
class AM_ViewMan;
struct AM_ParamInfo;

/// One change that can be taken back and brought again. The further changes of the same gesture are its children.
class AM_UndoObject : public AM_GuiObject {
public:
    explicit AM_UndoObject(const char* name);

    virtual void begin() {}
    virtual bool end() { return false; } // records the state after the change; true when something has changed
    virtual void undo() {}
    virtual void redo() {}

    AM_UndoObject* getFirstStep() const { return static_cast<AM_UndoObject*>(getFirstChild()); }
    AM_UndoObject* getNextStep() const { return static_cast<AM_UndoObject*>(getNext()); }

    bool done = true; // false while it is taken back
};

/// Walks over a step and its children; with `alone` false over its later siblings too.
void beginAll(AM_UndoObject& step, bool alone);
bool endAll(AM_UndoObject& step, bool alone); // true when any of them has changed something
void undoAll(AM_UndoObject& step, bool alone);
void redoAll(AM_UndoObject& step, bool alone);

AM_UndoObject* lastDone(AM_UndoObject* first);    // what undo takes back
AM_UndoObject* firstUndone(AM_UndoObject* first); // what redo brings again

/// The whole state of the plug-in with the preset's name.
class AM_ViewControl_StateUndo final : public AM_UndoObject {
public:
    AM_ViewControl_StateUndo(AM_ViewMan* viewMan, const char* name, AM_ViewControl* control);

    bool end() override;
    void undo() override { apply(before); }
    void redo() override { apply(after); }

private:
    struct State {
        std::string text, displayName, extension;
    };
    void captureState(State& state) const;
    void apply(const State& state) const;

    AM_ViewMan* viewMan;
    ControlRef<AM_ViewControl> control;
    State before, after;
};

/// The value of one parameter.
class AM_ViewControl_ParameterUndo final : public AM_UndoObject {
public:
    AM_ViewControl_ParameterUndo(AM_ViewMan* viewMan, const char* name, const AM_ParamInfo& parameter,
                                 AM_ViewControl* control, AM_ParameterValue oldValue, AM_ParameterValue newValue);

    bool end() override { return newValue != oldValue; }
    void undo() override { send(oldValue); }
    void redo() override { send(newValue); }

private:
    void send(const AM_ParameterValue& value) const;

    AM_ViewMan* viewMan;
    const AM_ParamInfo& parameter;
    ControlRef<AM_ViewControl> control;
    AM_ParameterValue oldValue, newValue;
};

/// Where a control stands and how large it is.
class AM_ViewControl_BoundsUndo final : public AM_UndoObject {
public:
    AM_ViewControl_BoundsUndo(AM_ViewControl& control, const char* name, bool resize);

    bool isFor(const AM_GuiObject& other) const { return control.refersTo(&other); }
    bool end() override;
    void undo() override { apply(before); }
    void redo() override { apply(after); }

private:
    static AM_Rect getState(const AM_ViewControl& control);
    void apply(AM_Rect bounds) const;

    ControlRef<AM_ViewControl> control;
    AM_Rect before, after = {};
    bool resize; // false: only the place is restored, and the children go along
};

/// A control that comes or goes. The step owns it while it is out of the tree.
class PresenceUndo : public AM_UndoObject {
public:
    ~PresenceUndo() override;

protected:
    PresenceUndo(AM_ViewControl& control, const char* name);
    bool remove(); // false when it is gone already
    void restore();

private:
    ControlRef<AM_ViewControl> control, parent;
    ControlList siblingsBefore; // the nearest one first
    std::unique_ptr<AM_ViewControl> removed;
};

/// A deleted control. It leaves the tree when the step is closed.
class AM_ViewControl_DeleteUndo final : public PresenceUndo {
public:
    AM_ViewControl_DeleteUndo(AM_ViewControl& control, const char* name) : PresenceUndo(control, name) {}

    bool end() override { return remove(); }
    void undo() override { restore(); }
    void redo() override { remove(); }
};

/// A new control that stands in the tree.
class CreateUndo final : public PresenceUndo {
public:
    CreateUndo(AM_ViewControl& control, const char* name) : PresenceUndo(control, name) {}

    bool end() override { return true; }
    void undo() override { remove(); }
    void redo() override { restore(); }
};

/// What edit mode has changed of a control beside its bounds.
class SettingsUndo final : public AM_UndoObject {
public:
    SettingsUndo(AM_ViewControl& control, const char* name);

    bool isFor(const AM_GuiObject& other) const { return control.refersTo(&other); }
    bool end() override;
    void undo() override { apply(before, layerBefore); }
    void redo() override { apply(after, layerAfter); }

private:
    void apply(const ControlSettings& settings, int layer) const;

    ControlRef<AM_ViewControl> control;
    ControlSettings before, after;
    int layerBefore, layerAfter = 0; // that it showed
};

/// The numbers and colours of a shape, as the skin has them.
class GraphicUndo final : public AM_UndoObject {
public:
    GraphicUndo(AM_ViewMan& viewMan, AM_Graphic& graphic, const char* name);

    bool isFor(const AM_GuiObject& other) const { return graphic.refersTo(&other); }
    bool end() override;
    void undo() override { apply(before); }
    void redo() override { apply(after); }

private:
    struct State {
        std::string skin;
        std::vector<ControlRef<AM_Colour>> colours; // their names can change
        bool operator==(const State&) const = default;
    };
    static State getState(AM_Graphic& graphic);
    void apply(const State& state) const;

    AM_ViewMan& viewMan;
    ControlRef<AM_Graphic> graphic;
    State before, after;
};

/// The channels of a colour, and its place in a gradient.
class ColourUndo final : public AM_UndoObject {
public:
    ColourUndo(AM_Colour& colour, const char* name);

    bool isFor(const AM_GuiObject& other) const { return colour.refersTo(&other); }
    bool end() override;
    void undo() override { apply(before); }
    void redo() override { apply(after); }

private:
    struct State {
        AM_ColourValue value;
        float location = 0;
        bool operator==(const State&) const = default;
    };
    static State getState(const AM_Colour& colour);
    void apply(const State& state) const;

    ControlRef<AM_Colour> colour;
    State before, after;
};

/// A colour that a gradient gets.
class GradientUndo final : public AM_UndoObject {
public:
    GradientUndo(AM_Colour& gradient, AM_Colour& added, const char* name);
    ~GradientUndo() override;

    bool end() override { return true; }
    void undo() override;
    void redo() override;

private:
    ControlRef<AM_Colour> gradient, added;
    std::unique_ptr<AM_Colour> removed;
};
