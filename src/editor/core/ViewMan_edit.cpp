/*
 * Runs the edit mode of the editor: selecting controls by press, drag and key, moving, cloning and
 * deleting them, and opening the tool panes. Whether a control is selected is a flag on the
 * control itself; the selection list is rebuilt from the tree by collectSelection, which has to
 * follow a change of flags. A press stores in selectDragValue whether the following drag selects
 * or deselects, and paintSelection applies that to the controls passed. Arrow keys keep one undo
 * step open across calls of handleEditorKey, until a different key ends it.
 */
#include "editor/core/ViewMan.h"

#include "editor/core/RootView.h"
#include "editor/core/ViewControl.h"
#include "foundation/Log.h"

static constexpr int k_ToolLevel = 100; // order level of the editor's own panes

// --- Options

void AM_ViewMan::setEditMode(bool on) {
    if (!editorEnabled || editMode == on)
        return;
    editMode = on;
    preferences.setPreference("AllViews", "Edit Mode", on ? "YES" : "NO", 0, 1, true);
    // Edit mode is switched on the first child of the root view, not on the root view itself.
    if (AM_ViewControl* const skin = rootView ? rootView->getFirstChildControl() : nullptr)
        skin->setEditMode(on);
    updateTimerChain();
    if (rootView)
        rootView->redraw();
}

bool AM_ViewMan::isConstructionHistoryOn() const {
    return constructionHistory && !hasMultipleSelection();
}

// --- The selection

AM_ViewControl* AM_ViewMan::getSelectedControl() const {
    // Entries become null when their control is gone, so the first one that still exists counts.
    for (const ControlRef<AM_ViewControl>& control : selection)
        if (control)
            return control.get();
    return nullptr;
}

void AM_ViewMan::collectSelection(AM_ViewControl* only, bool clearFirst) {
    selection.clear();
    if (rootView)
        rootView->select(selection, only, false, clearFirst);
}

void AM_ViewMan::refreshTools() {
    AM_ViewControl* const selected = getSelectedControl();
    // With nothing selected, the inspector shows the root view.
    if (AM_ViewControl* const shown = selected ? selected : rootView)
        shown->updateInspector();
    redrawOutline();
}

void AM_ViewMan::redrawOutline() {
    if (AM_ViewControl* const outline = editorEnabled ? findControl("*i*TreeView") : nullptr)
        outline->redraw();
}

void AM_ViewMan::selectControlForEdit(AM_ViewControl* control, bool select) {
    if (control && !control->isNotDisposed()) {
        AM_STD::debugLog("Can't select immutable control");
        return;
    }
    if (control && control->isSelectable()) {
        const unsigned flags = control->getControlFlags();
        control->setControlFlags(select ? flags | AM_Control_Selected : flags & ~AM_Control_Selected);
        control->redraw();
    }
    // A null control changes no flag above and instead asks for the old selection to be cleared.
    collectSelection(nullptr, !control);
}

/// What a press does to the selection. False: the control itself gets the press.
bool AM_ViewMan::pressInEditMode(AM_Point point, int modifiers, bool& answer) {
    // activeControl must be set before this call, as it is used without a check. The answer is
    // meant for the caller only when the method returns true.
    AM_ViewControl* const control = activeControl.get();
    const unsigned flags = control->getControlFlags();
    const bool wasSelected = flags & AM_Control_Selected;
    answer = true;

    if (modifiers & platform::ModifierShift) {
        if (!control->isSelectable()) {
            answer = mouseTracking;
            return true;
        }
        control->setControlFlags(flags ^ AM_Control_Selected);
        control->redraw();
        collectSelection();
        if (!wasSelected)
            control->updateInspector();
        // The drag repeats what the press did: if it selected the control, the drag selects
        // others, and if it deselected the control, the drag deselects them.
        selectDragValue = !wasSelected;
        selectDragMode = mouseTracking = true;
        return true;
    }
    bool isNewSelection = false;
    if (!wasSelected) {
        isNewSelection = control->isSelectable(); // beside the others, the root view isn't
        // Replaces the old selection with this control, or with nothing when the control can't be
        // selected.
        collectSelection(isNewSelection ? control : nullptr, true);
        // The outline lists the control with its neighbours.
        if (AM_ViewControl* outline = control->getParentControl() ? findControl("*i*TreeView") : nullptr)
            outline->receiveMessage(control->getParentControl(), AM_Message_Reveal, 0, nullptr);
    } else if (flags & AM_Control_GroupMember) {
        // A press on a selected member of a group acts on the group: this climbs to the first
        // ancestor that isn't itself a member, or to the top.
        AM_ViewControl* group = control;
        while (group->getParentControl() && (group->getControlFlags() & AM_Control_GroupMember))
            group = group->getParentControl();
        activeControl = group;
    }
    if ((modifiers & platform::ModifierControl) && getSelectedControl()) {
        // cloneLinked is set only while cloneControl runs, so Alt affects this one clone and no
        // later one.
        cloneLinked = modifiers & platform::ModifierAlt;
        AM_ViewControl* const clone = getSelectedControl()->cloneControl(false, nullptr, 0, 0);
        cloneLinked = false;
        collectSelection();
        if (clone) {
            // The press goes on with the clone, so that a following drag moves the copy and leaves
            // the original in place.
            activeControl = clone;
            clone->updateInspector();
        }
    } else if (isNewSelection && firstClick) {
        // While firstClick is on, the first press only selects and starts a selecting drag; the
        // control gets a press only once it is selected. The key 'f' switches this.
        selectDragMode = selectDragValue = mouseTracking = true;
        return true;
    }
    return false;
}

/// Adds siblings of the control that was pressed to the selection, or takes them out, as the pointer passes over them.
void AM_ViewMan::paintSelection(AM_Point point) {
    AM_ViewControl* const control = getControlAt(point);
    if (!control) {
        AM_STD::debugLog("nControl = NULL");
        return;
    }
    const unsigned flags = control->getControlFlags();
    const bool isSelected = flags & AM_Control_Selected;
    // Skips controls that already have the wanted state. After a press that selected one control,
    // passing over an unselected sibling selects it, and passing over it again changes nothing, so
    // moving back and forth doesn't flicker.
    if (control == rootView || control == activeControl.get() || !activeControl || isSelected == selectDragValue ||
        control->getParentControl() != activeControl->getParentControl())
        return;
    control->setControlFlags(flags ^ AM_Control_Selected);
    control->redraw();
    collectSelection();
}

// --- Keys

/// Opens one of the editor's panes in front of everything, or closes it. False when the edit skin doesn't have it.
bool AM_ViewMan::togglePane(const char* name, bool initialises) {
    AM_ViewControl* const pane = findControl(name);
    if (!pane)
        return false;
    const bool opens = !pane->isVisible(false);
    // Moved while still hidden, so that the pane is already the last of its siblings when it
    // appears.
    if (opens)
        pane->moveToLast();
    pane->show(opens);
    if (opens) {
        // The level has to be set before addToControlOrder, which reads it to find the place in
        // the list.
        pane->setOrderLevel(k_ToolLevel);
        addToControlOrder(pane); // before the others of this level
        if (initialises && rootView)
            rootView->receiveMessage(this, AM_Message_ViewInitialized, 0, &uiOpenCount);
    }
    pane->redraw();
    return true;
}

static void selectNextSibling(AM_ViewMan& viewMan) {
    AM_ViewControl* const selected = viewMan.getSelectedControl();
    if (!selected || viewMan.hasMultipleSelection() || !selected->getParentControl())
        return;
    AM_ViewControl* next = selected;
    do {
        // After the last sibling the search goes on with the first and ends when it is back at the
        // start. With siblings A, B (hidden) and C, Tab leads from A to C and from C to A.
        next = next->getNextControl() ? next->getNextControl() : selected->getParentControl()->getFirstChildControl();
    } while (next != selected && !(next->isVisible(false) && next->isSelectable()));
    if (next == selected)
        return;
    // Deselecting comes first; otherwise both controls would be selected for a moment.
    viewMan.selectControlForEdit(selected, false);
    viewMan.selectControlForEdit(next, true);
    next->updateInspector();
}

bool AM_ViewMan::handleEditorKey(int key, int modifiers) {
    static constexpr struct {
        int key;
        const char* pane;
        bool initialises; // its controls are bound anew
        const char* opening;
        const char* missing;
    } k_Panes[] = {
        {'C', "*i*Colours", false, "opening Colours Panel!", "no ColoursPane detected!\n"},
        {'L', "*i*CompLayerPane", false, "opening Composite Layer!", "no CompositeLab detected!\n"},
        {'c', "*i*GradientLab", false, "opening ColourLab!", "no colourlab detected!\n"},
        {'i', "*i*Inspector", true, "opening Inspector!", "no Inspector detected!\n"},
        {'l', "*i*CompLayerMan", false, "opening Layers!", "no CompositeLayers detected!\n"},
        {'s', "editShapeLabPane", false, "opening ShapeLab!", "no ShapeLab detected!\n"},
        {'t', "*i*TreeViewPane", false, "opening Tree View!", "no TreeViewPane detected!\n"},
        {'x', "*i*XFormTools", true, "opening XForms!", "no XForms tool available"},
    };
    AM_ViewControl* const selected = getSelectedControl();
    const auto moveSelection = [&](float dx, float dy) {
        if (!selected)
            return;
        // Only the first arrow of a row stores the old bounds, so five presses are undone
        // together.
        if (!undoStepOpen)
            selected->pushBoundsUndo("move", 1, false, false);
        selected->moveBy(dx, dy, false, true);
        undoStepOpen = true; // until another key or a press: one step for a row of arrows
    };
    const auto passToControl = [&] {
        const GestureScope step(gesture, "Change Parameter", activeControl.get());
        return activeControl && activeControl->setValueFromText(key, modifiers);
    };
    // Relies on the codes of the four arrow keys being consecutive, with Left first and Down last.
    const bool isArrow = key >= AM_Key_Left && key <= AM_Key_Down;
    if (!isArrow && undoStepOpen)
        validateUndo();
    // Outside edit mode the active control gets Escape first. Only if it has no use for the key
    // does Escape switch the edit mode below.
    if (key == AM_Key_Escape && !editMode && passToControl()) // ends what is typed for a value
        return true;

    bool isUsed = true;
    // Upper and lower case are different keys: 'C' opens the colours, 'c' the gradient pane. These
    // keys work in both modes and count as used even when the pane is missing.
    const auto* const row = std::find_if(std::begin(k_Panes), std::end(k_Panes), [&](auto& r) { return r.key == key; });
    if (row != std::end(k_Panes)) {
        AM_STD::debugLog(row->opening);
        if (!togglePane(row->pane, row->initialises))
            AM_STD::debugLog(row->missing);
    } else if (editMode && (key == AM_Key_Left || key == AM_Key_Right))
        moveSelection(key == AM_Key_Left ? -1 : 1, 0);
    else if (editMode && (key == AM_Key_Up || key == AM_Key_Down))
        moveSelection(0, key == AM_Key_Up ? -1 : 1);
    else if (editMode && key == AM_Key_Back) {
        if (selected) {
            selected->deleteControl();
            // Ends the undo step of the deletion at once, so that a later change doesn't become
            // part of it.
            validateUndo();
            collectSelection();
        }
    } else if (editMode && key == AM_Key_Tab)
        selectNextSibling(*this);
    else if (key == AM_Key_Escape)
        setEditMode(!editMode);
    else if (key == 'f')
        firstClick = !firstClick;
    else if (key == 'g' && rootView)
        rootView->receiveMessage(this, AM_Message_ToggleGrid, 0, nullptr);
    else if (key == 'h')
        constructionHistory = !constructionHistory;
    else
        isUsed = passToControl();
    // Ends what this key left open for undo, except the step that a row of arrows still extends.
    if (isUndoOpen() && !undoStepOpen)
        validateUndo();
    return isUsed;
}
