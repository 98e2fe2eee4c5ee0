/*
 * Turns mouse, wheel, drop and key events into calls on the controls they are meant for, with
 * points converted from window pixels to GUI units. Overlays get presses, moves, releases, wheel
 * steps and keys first, and what they take goes no further. A press makes its control active and
 * opens a gesture that lasts through the drags until release() ends it; wheel steps on one control
 * share a gesture that deferCall() prolongs. inputBusy keeps one press, wheel step or key from
 * being handled inside another. Handlers may delete their control, so a ControlRef is tested again
 * after such calls.
 */
#include "editor/core/ViewMan.h"

#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/Desktop.h"
#include "editor/core/MessageBox.h"
#include "editor/core/Overlay.h"
#include "editor/core/ViewControl.h"
#include "editor/graphics/Context.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"

#include <cctype>
#include <cmath>
#include <utility>

static constexpr uint32_t k_DoubleClickTime = 500; // ms
static constexpr float k_ClickDistance = 5;        // pixels that a hand moves between two quick presses
static constexpr int k_WheelPause = 20;            // ticks until a wheel gesture ends by itself

// A drag that comes while one is handled is dropped, whichever editor it is for.
static thread_local bool dragInProgress = false;

// --- Points

AM_Point AM_ViewMan::toGui(AM_Point point) const {
    // Rounds to the nearest whole unit, halves upward. With an origin of 1 and an inverse scale of
    // 0.5, position 301 gives 150 and position 302 gives 151, since 150.5 + 0.5 is exactly 151.
    const auto convert = [&](float position, float origin) {
        return std::floor((position - origin) * inverseGuiScale + 0.5f);
    };
    return {convert(point.x, originX), convert(point.y, originY)};
}

// At a scale of 1, toGui() then maps (x, y) to the root's top left corner. Without a root there
// are no bounds to go by and the earlier origin stays.
void AM_ViewMan::setViewOrigin(float x, float y) {
    if (!rootControl)
        return;
    originX = x - rootControl->getBounds().x;
    originY = y - rootControl->getBounds().y;
    context->setOrigin(originX, originY);
}

bool AM_ViewMan::isExcluded(AM_Point point) const {
    return excludedRect.width > 0 && excludedRect.contains(point);
}

AM_ViewControl* AM_ViewMan::unscalePoint(AM_Point& point) {
    // Changes the caller's point in place. Unlike toGui() it doesn't subtract the view's origin,
    // so the point has to be relative to that already.
    point.x = std::floor(point.x * inverseGuiScale + 0.5f);
    point.y = std::floor(point.y * inverseGuiScale + 0.5f);
    return isExcluded(point) ? nullptr : getControlAt(point);
}

AM_ViewControl* AM_ViewMan::getControlAt(AM_Point point) const {
    return rootControl ? rootControl->getControlInPoint(point) : nullptr;
}

// --- Presses

bool AM_ViewMan::handleMouseDown(AM_Point point, int modifiers, uint32_t milliseconds) {
    const AM_Point guiPoint = toGui(point);
    const ControlRef<AM_ViewControl> pressed(getControlAt(guiPoint));
    // A secondary click soon after another one asks for a menu.
    const bool canBeDouble = !(modifiers & platform::ModifierSecondary) && !(pressed && pressed->isInstrument());
    Click click = {point, milliseconds, pressed, overlays->getNumChanges(), canBeDouble};
    const bool isQuick = lastClick && milliseconds - lastClick->milliseconds <= k_DoubleClickTime;
    // A double click needs exactly the same point, while the check below also drops presses that
    // lie up to 5 pixels off on each axis. Example: after a press at (100, 100) has opened a menu,
    // one at (104, 97) within 500 ms is dropped.
    const bool isSecond = isQuick && lastClick->point == point;
    // What the first press has opened there, or uncovered, isn't meant by the second.
    const bool hasOpened = lastClick && lastClick->overlayChanges != click.overlayChanges;
    if (isQuick && std::abs(lastClick->point.x - point.x) <= k_ClickDistance &&
        std::abs(lastClick->point.y - point.y) <= k_ClickDistance &&
        (hasOpened || lastClick->control.get() != getControlAt(toGui(lastClick->point)))) {
        // The time moves on with a dropped press, so the pause is measured from the latest one:
        // with presses at 0, 400 and 800 ms the third is dropped too, though it comes 800 ms after
        // the first.
        if (hasOpened) // a question isn't meant by a third one either
            lastClick->milliseconds = milliseconds;
        return false;
    }
    if (overlays->mouseDown(guiPoint, modifiers)) {
        lastClick = click;
        if (overlays->getNumChanges() != click.overlayChanges) // a press beside a menu, to reach what lies there
            lastClick.reset();
        return true;
    }
    // The count can change although the press goes on to the control. With the old number, the
    // next quick press would be dropped and no double click could come about there.
    click.overlayChanges = overlays->getNumChanges(); // a text entry that was left
    if (isSecond && canBeDouble && lastClick->canBeDouble) {
        const bool answer = handleDoubleClick(point, modifiers);
        // Code that runs during the double click can set doubleClickIsPress to have it treated as
        // an ordinary press. Reading the flag clears it, so it holds for one double click.
        if (!std::exchange(doubleClickIsPress, false))
            return answer;
    }
    lastClick = click;
    return press(guiPoint, modifiers);
}

bool AM_ViewMan::press(AM_Point point, int modifiers) {
    if (inputBusy) {
        AM_STD::debugLog("not taking handleMouseDown Event");
        return false;
    }
    const ScopedValue busy(inputBusy, true);
    AM_STD::debugLog("AM_ViewMan::handleMouseDown");
    lastModifiers = modifiers;
    endWheelGesture();
    if (isExcluded(point))
        return false;
    if (pendingThemeIndex >= 0 || drawingOff) {
        AM_STD::debugLog(drawingOff ? "omg... handleMouseDown during absolutelyNoDrawing"
                                    : "omg... handleMouseDown during timed setup");
        return false;
    }
    // Gives the previous control its missing release before lastPoint and activeControl are
    // overwritten, since release() needs both.
    endPress();
    lastPoint = point;
    selectDragMode = false;
    navigationDirection = 0;
    setActiveControl(getControlAt(point));
    if (!activeControl)
        return false;

    AM_ViewControl& control = *activeControl;
    const bool inEditMode = control.getControlFlags() & AM_Control_EditMode;
    const AM_ParamInfo* const parameter = control.getNumPorts() > 0 ? control.getParamInfo(0) : nullptr;
    // The host is asked first about an automatable parameter: when it takes the event, the control
    // doesn't see the press and no gesture is begun. In edit mode the host isn't asked.
    if (!inEditMode && parameter && parameter->has(AM_ParamFlag_Automatable) &&
        viewInterface.handleHostParameterEvent(parameter->ParamID, modifiers))
        return false;

    bool answer = false;
    if (inEditMode && !(modifiers & platform::ModifierSecondary) && pressInEditMode(point, modifiers, answer))
        return answer;

    if (parameter && parameter->kind() != AM_Param_Reference) // whose menu offers the last one
        lastTouchedParameter = parameter;
    gesture.begin("Change Parameter", activeControl.get());
    // Cleared so that a value found after the call means that the handler went through
    // startDrag(). The desktop then has the mouse, and this press must not wait for a release.
    dragControl = nullptr;
    const bool isTaken = activeControl->handleMouseDown(point, modifiers);
    // The press may have deleted the control, or gone on as a drag out of the editor.
    return trackPress(isTaken && activeControl && !dragControl);
}

/// What a press has begun for the host ends at its release, also when the control doesn't ask for drags.
bool AM_ViewMan::trackPress(bool isTaken) {
    // Two flags, as a release may be awaited although the control declined the press: isPressTaken
    // decides whether the control gets drags and the release, mouseTracking whether the gesture
    // stays open until then. A declined press that has begun host edits sets only the second.
    isPressTaken = isTaken;
    mouseTracking = isTaken || gesture.hasHostEdits();
    if (!mouseTracking)
        gesture.end();
    return mouseTracking;
}

/// The release got lost.
void AM_ViewMan::endPress() {
    if (!mouseTracking)
        return;
    AM_STD::debugLog("dragging was interrupted. sending mouse up");
    release(lastPoint);
}

void AM_ViewMan::handleMouseDrag(AM_Point point, bool isButtonHeld) {
    const AM_Point guiPoint = toGui(point);
    if (overlays->mouseMove(guiPoint, isButtonHeld) || !mouseTracking)
        return;
    if (dragInProgress) {
        AM_STD::debugLog("MOUSE DRAGS TWICE");
        return;
    }
    const ScopedValue busy(dragInProgress, true);
    lastPoint = guiPoint;
    if (selectDragMode)
        paintSelection(guiPoint);
    else if (activeControl && isPressTaken)
        activeControl->handleMouseDrag(guiPoint);
}

void AM_ViewMan::handleMouseUp(AM_Point point) {
    const AM_Point guiPoint = toGui(point);
    if (overlays->mouseUp(guiPoint))
        return;
    inputBusy = false;
    if (!mouseTracking) {
        AM_STD::debugLog("MouseUp Without Tracking\n");
        return;
    }
    // Passed on unconverted, because handleMouseDrag() converts it itself. The drag can end the
    // tracking, for instance through startDrag(), so mouseTracking is tested again before the
    // release.
    if (guiPoint != lastPoint) // so that controls needn't look for a last move
        handleMouseDrag(point);
    if (mouseTracking)
        release(guiPoint);
}

void AM_ViewMan::release(AM_Point point) {
    // Cleared first, so that a handler that leads to endPress() or endInput() doesn't cause a
    // second release. The gesture ends after the handler, which may still change values.
    mouseTracking = false;
    if (activeControl && isPressTaken && !selectDragMode)
        activeControl->handleMouseUp(point);
    gesture.end();
    if (!gesture.isOpen() && isUndoOpen()) // of edit mode
        validateUndo();
}

// Takes window pixels, unlike press(), and doesn't itself make the control active. After
// mouseDoubleClick() the control gets neither drags nor a release, as trackPress(false) notes that
// the press wasn't taken; the gesture lasts until the release only if host edits are open.
bool AM_ViewMan::handleDoubleClick(AM_Point point, int modifiers) {
    if (inputBusy) {
        AM_STD::debugLog("not taking handleDoubleClick Event");
        return false;
    }
    const ScopedValue busy(inputBusy, true);
    AM_STD::debugLog("AM_ViewMan::handleDoubleClick");
    lastModifiers = modifiers;
    endWheelGesture();
    endPress();
    const AM_Point guiPoint = toGui(point);
    AM_ViewControl* const control = isExcluded(guiPoint) || drawingOff ? nullptr : getControlAt(guiPoint);
    if (!control)
        return false;
    const bool asksForText = control->hasType("Label") || control->hasType("MetaRange"); // of its own
    if ((control->getControlFlags() & AM_Control_EditMode) && !asksForText) {
        startTextInput(control, 31, control->getName(), AM_EditMenuCmd_RenameControl, false);
        return false;
    }
    lastPoint = guiPoint;
    gesture.begin("Change Parameter", control);
    control->mouseDoubleClick(guiPoint, modifiers);
    return trackPress(false);
}

// --- The wheel

void AM_ViewMan::handleMouseWheel(AM_Point point, int modifiers, float steps) {
    const AM_Point guiPoint = toGui(point);
    if (overlays->mouseWheel(guiPoint, steps) || inputBusy || drawingOff)
        return;
    const ScopedValue busy(inputBusy, true);
    lastModifiers = modifiers;
    if (isExcluded(guiPoint))
        return;
    if (wheelControl && !wheelControl->getBounds().contains(guiPoint))
        endWheelGesture();
    // While a wheel gesture lasts and the pointer stays within its control's bounds, that control
    // gets the wheel, even if another one lies on top of it there.
    const ControlRef<AM_ViewControl> control(wheelControl ? wheelControl.get() : getControlAt(guiPoint));
    if (!control)
        return;
    // While the wheel turns, the gesture that deferCall has begun lasts on. With a button held it is part of the press.
    const GestureScope step(gesture, "Wheel Parameter", control.get());
    // The control gets whole steps, cut toward zero: 2.7 becomes 2 and -0.4 becomes 0. The
    // overlays were given the exact figure.
    control->mouseWheel(static_cast<int>(steps), modifiers);
    if (!mouseTracking && (gesture.hasChanges() || history.getOpen()))
        deferCall(wheelControl ? wheelControl.get() : control.get());
}

void AM_ViewMan::deferCall(AM_ViewControl* control) {
    // Later turns on the same control skip this and only start the countdown anew, so that they
    // form one gesture. A null control, left when the turn has deleted it, begins none.
    if (wheelControl.get() != control) {
        endWheelGesture();
        gesture.begin("Wheel Parameter", control);
        wheelGestureOpen = true;
    }
    wheelControl = control;
    wheelCountdown = k_WheelPause;
}

void AM_ViewMan::endWheelGesture() {
    wheelControl = nullptr;
    if (std::exchange(wheelGestureOpen, false))
        gesture.end();
}

// --- Drag and drop

bool AM_ViewMan::handleDragOver(AM_Point point, int modifiers, int type) {
    const AM_Point guiPoint = toGui(point);
    const bool isOver = type != AM_DragDropType_None && !overlays->isDialogOpen() && !isExcluded(guiPoint);
    const ControlRef<AM_ViewControl> previous = dropControl;
    dropControl = isOver ? getControlAt(guiPoint) : nullptr;
    if (previous && previous.get() != dropControl.get())
        previous->mouseDragLeave();
    if (!dropControl)
        return false;
    if (previous.get() != dropControl.get()) {
        AM_STD::debugLog("handle drag over type %d (%f;%f)", type, guiPoint.x, guiPoint.y);
        if (!mouseTracking)
            setActiveControl(dropControl.get());
    }
    // setActiveControl() runs code of the control, which may delete it, so the reference is tested
    // again. mouseDragEnter() is called for every move over the control, not only for the first.
    return dropControl && dropControl->mouseDragEnter(guiPoint, modifiers, type);
}

bool AM_ViewMan::handleDrop(AM_Point point, int modifiers, int type, std::string_view data) {
    const AM_Point guiPoint = toGui(point);
    endWheelGesture();
    const ControlRef<AM_ViewControl> control(overlays->isDialogOpen() || isExcluded(guiPoint) ? nullptr
                                                                                              : getControlAt(guiPoint));
    // Cleared before the control acts, as its leave is sent from here and a later handleDragOver()
    // must not send it again.
    dropControl = nullptr;
    if (!control)
        return false;
    const GestureScope step(gesture, "Drop", control.get());
    const bool taken = control->mouseDragDrop(guiPoint, modifiers, type, static_cast<int>(data.size()), data.data());
    if (control)
        control->mouseDragLeave();
    return taken;
}

bool AM_ViewMan::startDrag(AM_ViewControl* control, AM_DragDropType type, std::string_view data) {
    AM_STD::debugLog("init DragDrop");
    if (!desktop) {
        AM_STD::debugLog("NO DRAG AND DROP HANDLER! (vst3?)");
        return false;
    }
    if (!desktop->startDrag(type, data))
        return false;
    // The desktop now has the mouse. With tracking off no release goes to the control, so the open
    // gestures are ended here instead of in release(). Back in press(), dragControl keeps the
    // press from being tracked.
    dragControl = control;
    mouseTracking = false;
    gesture.endAll();
    return true;
}

void AM_ViewMan::handleDragFinished(float distance) {
    const ControlRef<AM_ViewControl> control = std::exchange(dragControl, {});
    if (control)
        control->mouseDragDropFinished(distance);
}

void AM_ViewMan::handleClipboardText(std::string_view text) {
    overlays->clipboardText(text);
}

void AM_ViewMan::endInput() {
    overlays->closeAll();
    if (mouseTracking)
        release(lastPoint);
    endWheelGesture();
    if (dragControl) {
        // Cleared before cancelDrag(), so that handleDragFinished() finds no control if the
        // desktop reports back.
        dragControl = nullptr;
        if (desktop)
            desktop->cancelDrag();
    }
    dropControl = nullptr;
    gesture.endAll();
    if (isUndoOpen())
        validateUndo();
}

AM_ViewControl* AM_ViewMan::getActiveControl() const {
    return activeControl.get();
}

void AM_ViewMan::setActiveControl(AM_ViewControl* control) {
    const ControlRef<AM_ViewControl> previous = activeControl;
    // Stays null while an open undo step is closed, and also afterwards if there is no root
    // control. A step that belongs to an open gesture is left to that gesture.
    activeControl = nullptr;
    if (history.getOpen() && !gesture.isOpen())
        validateUndo();
    if (rootControl)
        activeControl = control;
    if (previous && previous.get() != control && previous->isMidiAssignMarked())
        previous->redraw();
    if (!activeControl)
        return;
    if (isKeyControlEnabled() && !(activeControl->getControlFlags() & AM_Control_EditMode)) {
        activeControl->keyControlStep();
        activeControl->redraw(); // it gets a frame
    }
    activeControl->showBoundsInfo();
}

// --- Keys

/// What controls get of a key; 0 when it means nothing to them. Digits and signs lie on other keys on every keyboard,
/// so there the character counts that is typed.
static int getCharcode(const platform::KeyPress& press, bool withEditorKeys) {
    static constexpr struct {
        int key, code;
        bool onlyForEditor;
    } k_Keys[] = {
        {platform::KeyReturn, AM_Key_Enter, false}, {platform::KeyEscape, AM_Key_Escape, false},
        {platform::KeyLeft, AM_Key_Left, false},    {platform::KeyRight, AM_Key_Right, false},
        {platform::KeyUp, AM_Key_Up, false},        {platform::KeyDown, AM_Key_Down, false},
        {platform::KeyBack, AM_Key_Back, false},    {platform::KeyDelete, AM_Key_Back, false},
        {platform::KeyTab, AM_Key_Tab, true},       {platform::KeyF1, 'g', true},
        {platform::KeyF1 + 1, 'c', true},           {platform::KeyF1 + 2, 's', true},
        {platform::KeyF1 + 3, 'i', true},           {platform::KeyF1 + 4, 'h', true},
    };
    for (const auto& row : k_Keys)
        if (row.key == press.key)
            return row.onlyForEditor && !withEditorKeys ? 0 : row.code;
    const auto typed = static_cast<unsigned char>(press.text.size() == 1 ? press.text[0] : 0);
    // The skin editor's commands are letters, small and large.
    if (std::isalpha(typed) ? withEditorKeys : std::isgraph(typed))
        return typed;
    // Reached by letters while the editor is off, so a typed 'q' arrives as the key 'Q', whereas
    // with the editor on it stays 'q'. A typed '5' has been returned above in both cases.
    return press.key >= 'A' && press.key <= 'Z' ? press.key : 0;
}

bool AM_ViewMan::handleKeyPress(const platform::KeyPress& press) {
    if (press.key == 0 && press.text.empty()) // Shift and its like
        return overlays->keyDown(press);
    const bool isSecondReturn = press.key == platform::KeyReturn && press.key == lastKey.key &&
                                press.milliseconds - lastKey.milliseconds <= k_DoubleClickTime;
    const int numOpened = overlays->getNumChanges() + numMessageBoxes;
    // What a key has opened hasn't been read yet: neither its repeats nor a quick second Return are meant for it.
    const bool isForOpened = (press.isRepeat || isSecondReturn) && numOpened != lastKey.numOpened;
    // The count is from before the key acts, so that its repeats can tell whether it has opened
    // something. Example: Return at 1000 ms opens a box; a Return at 1300 is ignored, and one at
    // 1700 as well, since the time moves on below, but one at 2300 acts.
    if (!press.isRepeat && !isForOpened)
        lastKey = {press.key, press.milliseconds, numOpened, false};
    lastKey.milliseconds = press.milliseconds;
    if (!isForOpened && useKey(press))
        lastKey.isUsed = true;
    // An ignored key gets the answer of the press before it, so that a held key isn't used at
    // first and then handed back to the caller.
    return lastKey.isUsed;
}

bool AM_ViewMan::useKey(const platform::KeyPress& press) {
    return overlays->keyDown(press) || handleKeyEvent(getCharcode(press, editorEnabled), press.modifiers);
}

bool AM_ViewMan::handleKeyEvent(int characterCode, int modifiers) {
    if (inputBusy) {
        AM_STD::debugLog("not taking Key Event");
        return false;
    }
    const ScopedValue busy(inputBusy, true);
    AM_STD::debugLog("AM_ViewMan::handleKeyEvent");
    lastModifiers = modifiers;
    if (excludedRect.width > 0 || drawingOff)
        return false;
    if (mouseTracking) {
        AM_STD::debugLog("no key events while mousing please!\n");
        return false;
    }
    endWheelGesture();
    if (currentMessageBox && !currentMessageBox->isDone()) { // nothing behind it hears a key
        const bool isAnswer = characterCode == AM_Key_Enter || characterCode == AM_Key_Escape;
        // Goes through the command table, whose entries answer and dismiss the current box. Other
        // keys return false and reach neither the controls nor the editor.
        if (isAnswer)
            handleCommand(fourCharacters(characterCode == AM_Key_Enter ? "mmCC" : "mmAC"));
        return isAnswer;
    }
    if (characterCode == AM_Key_Escape && midiLearn.isWaiting()) {
        // The active control is asked first: if it uses the Escape, learning goes on, and only a
        // later one abandons it.
        if (!(activeControl && activeControl->setValueFromText(characterCode, modifiers))) // a number half typed
            midiLearn.abandon();
        return true;
    }
    if (modifiers & platform::ModifierAlt) {
        AM_ViewControl::endTyping(); // undo takes back what a "-" has done
        // Both cases are tested because getCharcode() gives letters as typed with the editor on
        // and capitals otherwise. Other keys with Alt end here.
        if (characterCode == 'r' || characterCode == 'R')
            redo();
        else if (characterCode == 'u' || characterCode == 'U')
            undo();
        else
            return false;
        return true;
    }
    if (editorEnabled)
        return handleEditorKey(characterCode, modifiers);

    const GestureScope step(gesture, "Change Parameter", activeControl.get());
    if (activeControl && activeControl->setValueFromText(characterCode, modifiers))
        return true;
    if (activeControl && characterCode >= AM_Key_Left && characterCode <= AM_Key_Down && navigate(characterCode))
        return true;
    // A key that gets this far ends the walk, so that the next arrow takes a new anchor.
    navigationDirection = 0;
    return sendKeyToKeyControl(characterCode, modifiers);
}

bool AM_ViewMan::sendKeyToKeyControl(int key, int modifiers) {
    return keyControl && keyControl->setValueFromText(key, modifiers);
}

bool AM_ViewMan::isKeyControlEnabled() {
    const char* const value = preferences.getPreference("AllViews", "KeyControl", 0);
    return value && std::string_view(value) == "YES";
}

void AM_ViewMan::setKeyControlEnabled(bool on) {
    preferences.setPreference("AllViews", "KeyControl", on ? "YES" : "NO", 0, 1, true);
}

/// Of this control, those behind it, and their children.
static void findNearest(AM_ViewControl* control, const AM_ViewControl& from, const AM_Rect& area,
                        AM_ViewControl*& nearest, float& smallest) {
    // Distances run from centre to centre: 30 across and 40 down make 50. At equal distance the
    // first one found stays.
    const AM_Point start = from.getBounds().getCentre();
    for (; control; control = control->getNextControl()) {
        // A hidden control is skipped with all its children. The starting control is ruled out
        // only itself; its children are still searched.
        if (!control->isVisible(false))
            continue;
        const AM_Point centre = control->getBounds().getCentre();
        if (control != &from && area.contains(centre) && control->acceptsKeyControl()) {
            const float distance = std::hypot(centre.x - start.x, centre.y - start.y);
            if (!nearest || distance < smallest) {
                nearest = control;
                smallest = distance;
            }
        }
        findNearest(control->getFirstChildControl(), from, area, nearest, smallest);
    }
}

/// Moves the keyboard's focus to the nearest control in the arrow's direction.
bool AM_ViewMan::navigate(int characterCode) {
    static constexpr float k_Reach = 1000;
    static constexpr int k_Directions[] = {1, 3, 2, 4}; // left, right, up, down
    // The table relies on the four arrow codes following one another in this order. Odd numbers
    // are horizontal and even ones vertical, which the tests of the lowest bit use.
    const int direction = k_Directions[characterCode - AM_Key_Left];
    const bool isHorizontal = direction & 1;
    // Going left and then right keeps the anchor (1 & 1 equals 3 & 1), while a change from left to
    // up takes the active control as the new one.
    if (!navigationAnchor || navigationDirection == 0 || (navigationDirection & 1) != (direction & 1))
        navigationAnchor = activeControl;
    navigationDirection = direction;

    // A band as wide as the control where the walk began, so that it stays in its row or column.
    const AM_Rect from = activeControl->getBounds();
    // The band reaches a quarter of the anchor's size beyond it on both sides: an anchor at y 100
    // with a height of 40 gives 90 to 150 for a horizontal walk. It begins at the edge of the
    // active control, not of the anchor.
    const AM_Rect anchor = navigationAnchor->getBounds();
    AM_Rect area;
    if (isHorizontal)
        area = {direction == 1 ? from.x - k_Reach : from.x + from.width, anchor.y - anchor.height * 0.25f, k_Reach,
                anchor.height * 1.5f};
    else
        area = {anchor.x - anchor.width * 0.25f, direction == 2 ? from.y - k_Reach : from.y + from.height,
                anchor.width * 1.5f, k_Reach};

    AM_ViewControl* nearest = nullptr;
    float smallest = 0;
    findNearest(rootControl.get(), *activeControl, area, nearest, smallest);
    // Looked up by its centre, as a press there would do, since another control may lie on top of
    // the nearest one. That one then becomes active.
    AM_ViewControl* const found = nearest ? getControlAt(nearest->getBounds().getCentre()) : nullptr;
    if (!found)
        return isKeyControlEnabled(); // the arrows steer the editor, also where they lead nowhere
    AM_STD::debugLog("nearest is %s", found->getName());
    // Sent again so that the host shows it.
    if (const AM_ParamInfo* parameter = found->getNumPorts() > 0 ? found->getParamInfo(0) : nullptr)
        holdParameter(*parameter);
    setActiveControl(found);
    found->redraw();
    return true;
}
