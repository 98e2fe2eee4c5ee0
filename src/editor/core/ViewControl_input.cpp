/*
 * Turns mouse, wheel and key input into calls on a control. Presses, drags and releases go to the
 * control's own handlers or, in edit mode, to code that moves and resizes the selection from the
 * bounds saved at the press. Keys change the parameter at port 0: setValueFromText either collects
 * text that Enter turns into a value, or steps the value directly. The typed text is one record
 * per thread, shared by the controls, so a press ends it before the next keys arrive. The last
 * method switches a control's timer.
 */
#include "editor/core/ViewControl.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/RootView.h"
#include "editor/core/ValueMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr uint32_t k_SignTime = 1500; // ms

/// What has been typed for a value so far. A press begins anew, and so does a key after one that wasn't part of it.
static thread_local struct {
    // Ending the typing only changes lastKey. The old text stays until the next call here drops
    // it.
    void begin() {
        if (lastKey != Typed)
            text.clear();
    }
    // Characters beyond the tenth are dropped, but the key still counts as typed, so Enter and
    // BackSpace go on working on the text.
    void add(int character) {
        lastKey = Typed;
        if (text.size() < 10)
            text += static_cast<char>(character);
    }
    void erase(bool all) {
        if (all)
            text.clear();
        else if (!text.empty())
            text.pop_back();
        lastKey = all ? Other : Typed; // with nothing left BackSpace has nothing to delete elsewhere
    }
    std::string text;
    enum LastKey { Other, Typed, Minus } lastKey = Other;
    float beforeMinus = 0; // the value before a "-" made it smaller, which becomes a sign if a digit follows soon
    uint32_t minusTime = 0;
} typedText;

// --- Presses

bool AM_ViewControl::handleMouseDown(AM_Point point, int modifiers) {
    endTyping();
    pressPoint = point;
    mouseButtons = modifiers;
    if (isInEditMode())
        return pressInEditMode(point, modifiers);

    const ControlRef<AM_ViewControl> self(this); // the press may delete it
    // Set before the handler runs, so that mouseDown already sees an active press. One that isn't
    // taken clears it again, a taken one keeps it until handleMouseUp.
    pressActive = true;
    const bool isTaken = mouseDown(point, modifiers);
    if (self && !isTaken)
        pressActive = false;
    return isTaken;
}

void AM_ViewControl::handleMouseDrag(AM_Point point) {
    if (isInEditMode())
        dragInEditMode(point);
    else
        mouseDrag(point);
}

void AM_ViewControl::handleMouseUp(AM_Point point) {
    if (isInEditMode()) {
        // Without a drag flag dragInEditMode does nothing, so this ends the drag.
        controlFlags &= ~AM_Control_DragMask;
        return;
    }
    const ControlRef<AM_ViewControl> self(this);
    mouseUp(point);
    if (self)
        pressActive = false;
}

// Returns true only when a drag begins. After the menu or on a locked control no drag flag is set,
// and later drags change nothing.
bool AM_ViewControl::pressInEditMode(AM_Point point, int modifiers) {
    // Clockwise from the top left
    static constexpr unsigned k_HandleEdges[] = {
        AM_Control_DragLeft | AM_Control_DragTop,     AM_Control_DragTop,
        AM_Control_DragTop | AM_Control_DragRight,    AM_Control_DragRight,
        AM_Control_DragRight | AM_Control_DragBottom, AM_Control_DragBottom,
        AM_Control_DragBottom | AM_Control_DragLeft,  AM_Control_DragLeft,
    };
    controlFlags &= ~AM_Control_DragMask;
    if (modifiers & platform::ModifierSecondary) {
        ControlMenu menu(*this, point, k_EditMenu);
        menu.add({.text = getName()});
        buildContextMenu(menu);
        menu.show();
        return false;
    }
    if (controlFlags & AM_Control_PressInEdit)
        mouseDown(point, modifiers);
    showBoundsInfo();
    if (controlFlags & AM_Control_Locked)
        return false;

    // Drags are measured from these bounds and pressPoint, not from one event to the next, so
    // rounding to the grid doesn't add up.
    savedBounds = bounds;
    const bool canResize = !(controlFlags & AM_Control_MoveOnly) && viewMan->isLiveScale();
    const int handle = canResize ? bounds.findHandle(point) : -1;
    AM_ViewControl* const head = viewMan->getSelectedControl();
    // The undo state is pushed once per press, before the first move; the drag itself pushes none.
    if (head)
        head->pushBoundsUndo(handle < 0 ? "move" : "resize", handle < 0 ? UndoMove : UndoResize, false, false);
    // No handle under the point means a move. Handle 0 drags the left and top edges, handle 3 only
    // the right one.
    controlFlags |= handle < 0 ? AM_Control_DragMove : k_HandleEdges[handle];
    return true;
}

static void tellBounds(const AM_ViewControl& control, int state) {
    const AM_Rect& bounds = control.getBounds();
    control.getViewMan()->showInfo(
        1, state, control.getName(), "Bounds",
        AM_STD::formatText("x/y %.0f/%.0f h/w %.0fx%.0f", bounds.x, bounds.y, bounds.width, bounds.height));
}

// The pressed control supplies the distances. The head of the selection applies them and passes
// them on to the selected controls after it.
void AM_ViewControl::dragInEditMode(AM_Point point) {
    AM_ViewControl* const head = viewMan->getSelectedControl();
    if (!head || !(controlFlags & AM_Control_DragMask))
        return;
    const auto snap = [&](float x, float y) {
        AM_Point offset = {};
        if (const AM_RootView* const root = viewMan->getRootView())
            root->snapToGrid({x, y}, offset);
        return AM_Point{x + offset.x, y + offset.y};
    };
    const float dx = point.x - pressPoint.x, dy = point.y - pressPoint.y;
    const AM_Point topLeft = snap(savedBounds.x + dx, savedBounds.y + dy);
    const AM_Point bottomRight = snap(savedBounds.x + savedBounds.width + dx, savedBounds.y + savedBounds.height + dy);

    // Earlier drag events are already in bounds, so only the rest is applied: saved x 100, pressed
    // at 110 and now at 125 gives 115 without snapping; if bounds.x is 112 by then, the step is 3.
    if (controlFlags & AM_Control_DragMove)
        head->moveBy(topLeft.x - bounds.x, topLeft.y - bounds.y, false, true);
    else {
        // Distances count outwards, as moveAndResizeBy expects: a left edge going from 100 to 90
        // gives 10, a right edge going from 200 to 190 gives -10.
        const auto ifDragged = [&](unsigned edge, float distance) { return controlFlags & edge ? distance : 0; };
        head->moveAndResizeBy(ifDragged(AM_Control_DragLeft, bounds.x - topLeft.x),
                              ifDragged(AM_Control_DragTop, bounds.y - topLeft.y),
                              ifDragged(AM_Control_DragRight, bottomRight.x - (bounds.x + bounds.width)),
                              ifDragged(AM_Control_DragBottom, bottomRight.y - (bounds.y + bounds.height)), true);
    }
    tellBounds(*this, 1);
}

void AM_ViewControl::showBoundsInfo() {
    if (isInEditMode())
        tellBounds(*this, 0);
}

void AM_ViewControl::mouseDoubleClick(AM_Point, int) {
    viewMan->takeDoubleClickAsPress();
}

// --- The wheel

void AM_ViewControl::mouseWheel(int steps, int modifiers) {
    if (AM_ViewControl* const around = getParentControl())
        around->mouseWheel(steps, modifiers);
}

// --- Keys

static const AM_ParamInfo* getKeyParameter(const AM_ViewControl& control, AM_ViewMan& viewMan) {
    // Only port 0 counts, and only with a saved integer or continuous parameter while key control
    // is enabled. Otherwise the result is null.
    const AM_ParamInfo* const parameter = control.getNumPorts() > 0 ? control.getParamInfo(0) : nullptr;
    const bool isSuitable = parameter && !parameter->has(AM_ParamFlag_NotSaved) &&
                            (parameter->kind() == AM_Param_Integer || parameter->kind() == AM_Param_Continuous);
    return isSuitable && viewMan.isKeyControlEnabled() ? parameter : nullptr;
}

void AM_ViewControl::endTyping() {
    typedText.lastKey = typedText.Other;
}

bool AM_ViewControl::acceptsKeyControl() {
    // More than a query: it also drops the text of typing that has ended.
    typedText.begin();
    return !container && getKeyParameter(*this, *viewMan);
}

void AM_ViewControl::keyControlStep() {
    if (!acceptsKeyControl())
        return;
    const std::optional<AM_ParameterValue> value = getPortParameterData(0);
    if (!value)
        return;
    showParameterValue(0, *value);
    // The parameter can't be null here, because acceptsKeyControl() has checked it.
    if (const AM_ParamInfo& parameter = *getParamInfo(0); !getPort(0)->valueToString) // as menus have none
        viewMan->showInfo(parameter, parameter.name,
                          getInterface().getParameterText(parameter.ParamID, value->number()));
}

static bool isEnter(int key) {
    return key == 3 || key == AM_Key_Enter;
}

/// A value in the parameter's own range, within its limits.
static void setFromKeys(AM_ViewControl& control, const AM_ParamInfo& parameter, float value) {
    // Typed numbers, names and steps all come through here, so a step stops at the limit: 9.5 + 1
    // with a maximum of 10 gives 10.
    value = std::max(std::min(value, parameter.maxValue), parameter.minValue);
    control.sendParameterValue(0, value);
    control.setParameterValue(0, value);
}

/// Says what the typed text stands for; without one the value again.
static void showTypedText(AM_ViewControl& control, const AM_ValueMenu* names) {
    const char* const text = typedText.text.c_str();
    const AM_ValueMenuEntry* const entry = names ? findMenuEntryByName(*names, text) : nullptr;
    if (!*text)
        control.keyControlStep();
    else
        control.getViewMan()->showInfo(0, 1, {}, names ? "Value" : "Number", !names ? text : entry ? entry->name : "?");
    control.redraw();
}

static bool typeName(AM_ViewControl& control, const AM_ValueMenu& names, int key) {
    if (isEnter(key)) {
        // Enter is refused only when there is no text. With text it is taken even if no entry is
        // found, and then the value stays.
        if (typedText.text.empty())
            return false;
        const AM_ValueMenuEntry* const entry = findMenuEntryByName(names, typedText.text.c_str());
        if (entry)
            setFromKeys(control, *control.getParamInfo(0), static_cast<float>(entry->value));
        return true;
    }
    // A space (32) is outside this range, so it can't be part of a typed name.
    if (key < 33 || key > 127)
        return false;
    const bool isFirst = typedText.text.empty();
    typedText.add(key);
    AM_STD::debugLog("oh the char! %s", typedText.text.c_str());
    // If the longer text finds no entry, the key starts a new one: "a", then 'b' with no entry for
    // "ab", leaves "b". The inner call finds the text empty, so it can't recurse again. A first
    // character is kept even without an entry.
    if (!isFirst && !findMenuEntryByName(names, typedText.text.c_str())) {
        typedText.text.clear();
        return typeName(control, names, key);
    }
    showTypedText(control, &names);
    return true;
}

static bool typeNumber(AM_ViewControl& control, const AM_ParamInfo& parameter, int key, int lastKey) {
    const std::string& text = typedText.text;
    if (isEnter(key) && lastKey == typedText.Typed) {
        float value = 0;
        // Text without a digit, such as ".", changes nothing, though Enter is still taken.
        // Integers lose their fraction before the limits apply: 2.7 becomes 2, -2.7 becomes -2.
        if (text.find_first_of("0123456789") != text.npos && AM_STD::SScanf(text.c_str(), "%f", &value) == 1)
            setFromKeys(control, parameter, parameter.kind() == AM_Param_Integer ? std::trunc(value) : value);
        return true;
    }
    if (key != '.' && key != ',' && (key < '0' || key > '9'))
        return false;
    // A digit soon after '-' takes that step back and makes it a sign: from 5, '-' gives 4, then
    // '3' restores 5 and the text is "-3". After a longer wait the 4 stays and the text is "3". Of
    // several '-' only the last is taken back.
    if (lastKey == typedText.Minus && control.getViewMan()->getKeyTime() - typedText.minusTime <= k_SignTime) {
        control.getViewMan()->getGesture().leaveOut(parameter);
        setFromKeys(control, parameter, typedText.beforeMinus);
        typedText.add('-');
    }
    typedText.add(key == ',' ? '.' : key);
    showTypedText(control, nullptr);
    return true;
}

static bool stepByKey(AM_ViewControl& control, const AM_ParamInfo& parameter, int key, int modifiers) {
    enum { Fine = 1, Coarse = 4 };
    static constexpr struct {
        int key, direction, added;
    } k_Steps[] = {{'+', 1, 0},
                   {'s', 1, 0},
                   {'-', -1, 0},
                   {'a', -1, 0},
                   {'w', 1, Coarse},
                   {'q', -1, Coarse},
                   {'x', 1, Fine | Coarse},
                   {'y', -1, Fine | Coarse}};
    const auto step = std::find_if(std::begin(k_Steps), std::end(k_Steps), [&](auto& each) { return each.key == key; });
    if (step == std::end(k_Steps))
        return false;
    const std::optional<AM_ParameterValue> value = control.getPortParameterData(0);
    if (!value) {
        AM_STD::debugLog("value is NULL");
        return true;
    }
    // The modifiers held and the bits added by the key are joined. Fine wins over Coarse, but only
    // for continuous parameters: 'x' adds 0.01 to those and 10 to an integer.
    const bool isSign = key == '+' || key == '-'; // many keyboards have them behind Shift
    const int size = (isSign ? modifiers & ~Fine : modifiers) | step->added;
    const bool isFine = (size & Fine) && parameter.kind() == AM_Param_Continuous;
    const float distance = isFine ? 0.01f : size & Coarse ? 10.f : 1.f;
    // Has to be noted before the step changes the value, and only where negative numbers are
    // possible.
    if (key == '-' && parameter.minValue < 0) {
        typedText.lastKey = typedText.Minus;
        typedText.beforeMinus = value->number();
        typedText.minusTime = control.getViewMan()->getKeyTime();
    }
    setFromKeys(control, parameter, value->number() + static_cast<float>(step->direction) * distance);
    return true;
}

bool AM_ViewControl::setValueFromText(int key, int modifiers) {
    const AM_ParamInfo* const parameter = getKeyParameter(*this, *viewMan);
    if (!parameter)
        return false;
    typedText.begin();
    // begin() must see lastKey before this resets it. The reset ends the typing with each key,
    // unless add(), a BackSpace in erase() or a '-' step sets it anew.
    const int lastKey = std::exchange(typedText.lastKey, typedText.Other);
    const AM_ValueMenu* const names = parameter->kind() == AM_Param_Integer ? getValueMenu(0) : nullptr;
    if (modifiers & platform::ModifierControl) // nothing is typed with it
        return !names && stepByKey(*this, *parameter, key, modifiers);
    // Has to come before the general BackSpace case below, which takes the key without changing
    // the text.
    if (lastKey == typedText.Typed && (key == AM_Key_Back || key == AM_Key_Escape)) {
        typedText.erase(key == AM_Key_Escape);
        showTypedText(*this, names);
        return true;
    }
    if (key == AM_Key_Back) // some hosts would delete the plug-in
        return true;
    if (names)
        return typeName(*this, *names, key);
    // typeNumber refuses '-', so it always steps first and can only become a sign with the next
    // key.
    return typeNumber(*this, *parameter, key, lastKey) || stepByKey(*this, *parameter, key, modifiers);
}

// --- The timer

void AM_ViewControl::setTimerEnabled(bool on) {
    // If onTimerEnable answers with the requested state, the flag and the timer chain are left
    // alone.
    if (onTimerEnable(on) == on)
        return;
    typeFlags = on ? typeFlags | AM_Type_TimerChain : typeFlags & ~AM_Type_TimerChain;
    viewMan->requestTimerChainUpdate();
}
