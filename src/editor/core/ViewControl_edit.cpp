/*
 * Changes controls in the editor: colours and graphics in their slots, the link from a clone to
 * its prototype, the selection and the undo steps. A setter called on a selected control in edit
 * mode hands over to the head of the selection, which passes the change along by slot name.
 * Otherwise it stores the value, redraws and calls tellClones(), and a clone answers in
 * followPrototype(). select() writes the flags that this routing reads and builds the list of
 * selected controls. Undo steps are recorded before the change they belong to.
 */
#include "editor/core/ViewControl.h"

#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"

#include <algorithm>

// --- Colours and graphics

template <class Slots> static auto* getSlot(const Slots& slots, int slot) {
    // A slot out of range reads as null, the same as an empty one, so callers can't tell the two
    // apart.
    return slot >= 0 && slot < static_cast<int>(slots.size()) ? slots[slot].get() : nullptr;
}

static const char* getSlotName(std::span<const char* const> names, int slot) {
    return slot >= 0 && slot < static_cast<int>(names.size()) ? names[slot] : nullptr;
}

const char* AM_ViewControl::getColourSlotName(int slot) const {
    return getSlotName(colourNames, slot);
}

const char* AM_ViewControl::getGraphicSlotName(int slot) const {
    return getSlotName(graphicNames, slot);
}

AM_Colour* AM_ViewControl::getColour(int slot) const {
    return getSlot(colours, slot);
}

AM_Graphic* AM_ViewControl::getGraphic(int slot) const {
    return getSlot(graphics, slot);
}

void AM_ViewControl::setColour(AM_Colour* colour, int slot) {
    // The range is checked against the names, while the write below goes to colours, so both lists
    // must have the same length.
    if (!getColourSlotName(slot)) {
        AM_STD::debugLog("Error! Index out of bounds in AM_ViewControl::setColour(colour*, index). Call will be "
                         "ignored. Still, please fix this!");
        return;
    }
    // Goes by name and not by number, as the same name can sit in another slot of another control.
    // The head writes its slot directly and doesn't come back here, so this can't loop.
    if (AM_ViewControl* const head = isSelected() && isInEditMode() ? viewMan->getSelectedControl() : nullptr) {
        head->setColourByName(colour, getColourSlotName(slot));
        return;
    }
    colours[slot] = colour;
    redraw();
    tellClones(AM_Message_PrototypeColour, slot, colour);
}

void AM_ViewControl::setGraphic(AM_Graphic* graphic, int slot) {
    if (!getGraphicSlotName(slot))
        return;
    if (AM_ViewControl* const head = isSelected() && isInEditMode() ? viewMan->getSelectedControl() : nullptr) {
        head->setGraphicByName(graphic, getGraphicSlotName(slot));
        return;
    }
    storeGraphic(graphic, slot);
    redraw();
    tellClones(AM_Message_PrototypeGraphic, slot, graphic);
}

// Null empties the slot and acquires nothing. The slot must be checked by the caller.
void AM_ViewControl::storeGraphic(AM_Graphic* graphic, int slot) {
    if (graphic)
        graphic->acquire();
    graphics[slot] = graphic;
}

void AM_ViewControl::setColourByName(AM_Colour* colour, std::string_view slotName) {
    // Goes on after a match, so several slots with the same name all take the colour.
    for (size_t slot = 0; slot < colours.size(); ++slot)
        if (slotName == colourNames[slot]) {
            colours[slot] = colour;
            redraw();
        }
    // Hands on to the next selected control, which does the same for its own slots and calls the
    // one behind it, until none is left. A control without such a slot still passes the call on.
    if (!getSelectionBehind().empty())
        getSelectionBehind().front()->setColourByName(colour, slotName);
}

void AM_ViewControl::setGraphicByName(AM_Graphic* graphic, std::string_view slotName) {
    // Only the first slot with this name is set.
    const auto name = std::find(graphicNames.begin(), graphicNames.end(), slotName);
    if (name != graphicNames.end()) {
        const int slot = static_cast<int>(name - graphicNames.begin());
        storeGraphic(graphic, slot);
        redraw();
        tellClones(AM_Message_PrototypeGraphic, slot, graphic);
    }
    if (!getSelectionBehind().empty())
        getSelectionBehind().front()->setGraphicByName(graphic, slotName);
}

// --- Prototypes

void AM_ViewControl::setPrototype(AM_ViewControl* control) {
    // The walk begins at the control itself, so it can't become its own prototype either. If A
    // already follows B, then B.setPrototype(A) goes from A to B, finds itself and leaves the old
    // link as it was. Null skips the loop and removes the link.
    for (const AM_ViewControl* ancestor = control; ancestor; ancestor = ancestor->getPrototype())
        if (ancestor == this)
            return; // a ring would pass changes on for ever
    prototype = control;
}

/// Clones follow what an author does in edit mode, never undo, redo or play.
void AM_ViewControl::tellClones(int message, int value, void* data) {
    if (isInEditMode() && viewMan->isConstructionHistoryOn())
        sendMessage(AM_Type_Control, message, value, data);
}

// The message decides what data points to: four floats for a resize, otherwise the colour or
// graphic itself, with value as its slot. A sender that mixes these up breaks the casts.
void AM_ViewControl::followPrototype(int message, int value, void* data) {
    if (message == AM_Message_PrototypeResized) {
        if (isSelected())
            return;
        // Recorded before the move, while the control still has its old bounds.
        viewMan->addResizeUndo(*this, "resize");
        const float* const edges = static_cast<const float*>(data);
        moveAndResizeBy(edges[0], edges[1], edges[2], edges[3], false);
        return;
    }
    // The setters below reach tellClones() again, so a change runs down from clone to clone. It
    // comes to an end because setPrototype() refuses rings.
    viewMan->addSettingsUndo(*this, "edit");
    // The others that are selected with it don't follow. One of them can be its prototype, and would begin again.
    const ScopedValue alone(controlFlags, controlFlags & ~AM_Control_Selected);
    if (message == AM_Message_PrototypeColour)
        setColour(static_cast<AM_Colour*>(data), value);
    else
        setGraphic(static_cast<AM_Graphic*>(data), value);
}

// --- The selection

void AM_ViewControl::setEditMode(bool on) {
    // Takes in the siblings that follow as well as the children, so a call on one control in the
    // middle of a list also switches those after it.
    for (AM_ViewControl* control = this; control; control = control->getNextControl()) {
        control->controlFlags =
            on ? control->controlFlags | AM_Control_EditMode : control->controlFlags & ~AM_Control_EditMode;
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->setEditMode(on);
        // The flag has to be changed first, because redraw() takes another area in edit mode than
        // in play.
        control->redraw();
    }
}

// Walks this control, its later siblings and all below them. group is true when something above is
// selected. The list is only added to, so the caller decides what it holds at the start.
void AM_ViewControl::select(ControlList& selection, AM_ViewControl* clicked, bool group, bool clearFirst) {
    constexpr unsigned both = AM_Control_Selected | AM_Control_GroupMember;
    for (AM_ViewControl* control = this; control; control = control->getNextControl()) {
        unsigned flags = control->controlFlags;
        if (clearFirst)
            flags &= ~both;
        if (control == clicked)
            flags |= AM_Control_Selected;
        if (!control->isSelectable()) // it may have been locked just now
            flags &= ~AM_Control_Selected;
        flags = group ? flags | AM_Control_GroupMember : flags & ~AM_Control_GroupMember;
        // Only a change in one of the two flags costs a redraw. The clicked control gets one in
        // any case.
        if ((flags ^ control->controlFlags) & both || control == clicked) {
            control->controlFlags = flags;
            control->redraw();
        }
        if (control == clicked)
            control->updateInspector();
        // A selected control inside a selected one has both flags and stays off the list. If P is
        // selected and its child C is clicked without clearing, C is marked but only P is listed,
        // so a step over the list doesn't reach C a second time through its parent.
        if ((flags & both) == AM_Control_Selected)
            selection.emplace_back(control);
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->select(selection, clicked, group || (flags & both), clearFirst);
    }
}

void AM_ViewControl::logSelected() const {
    AM_STD::debugLog("selected: %s\n", getName());
    for (const AM_ViewControl* const other : getSelectionBehind())
        AM_STD::debugLog("selected: %s\n", other->getName());
}

void AM_ViewControl::sendToSelection(AM_Object* target, int message, int value, void* data) {
    // Taken before the first message, so a receiver that changes the selection doesn't change who
    // is still to be sent. The controls themselves have to live until the end.
    const std::vector<AM_ViewControl*> others = getSelectionBehind();
    target->receiveMessage(this, message, value, data);
    for (AM_ViewControl* const other : others)
        target->receiveMessage(other, message, value, data);
}

// --- Undo steps

static void addBoundsUndo(AM_ViewControl& control, const char* name, int kind, bool withChildren, bool withSiblings) {
    // Without siblings the loop ends after one round. A parent is recorded before its children,
    // and below the top level the siblings always count, so withChildren covers the whole subtree.
    for (AM_ViewControl* each = &control; each; each = withSiblings ? each->getNextControl() : nullptr) {
        AM_ViewMan& viewMan = *each->getViewMan();
        if (kind == AM_ViewControl::UndoDelete)
            viewMan.addUndoObject(std::make_unique<AM_ViewControl_DeleteUndo>(*each, name));
        else
            viewMan.addUndoObject(
                std::make_unique<AM_ViewControl_BoundsUndo>(*each, name, kind == AM_ViewControl::UndoResize));
        if (withChildren && each->getFirstChildControl())
            addBoundsUndo(*each->getFirstChildControl(), name, kind, true, true);
    }
}

void AM_ViewControl::pushBoundsUndo(const char* name, int kind, bool withChildren, bool withSiblings) {
    const std::vector<AM_ViewControl*> others = getSelectionBehind();
    addBoundsUndo(*this, name, kind, withChildren, withSiblings);
    for (AM_ViewControl* const other : others)
        addBoundsUndo(*other, name, kind, withChildren, withSiblings);
}

// Makes one step for this control and one for each of the others selected with it, none for their
// children.
void AM_ViewControl::deleteControl() {
    pushBoundsUndo("delete control", UndoDelete, false, false);
}

// withSiblings matters for the top level only: children are always taken with their siblings, so
// the whole subtree changes together.
void AM_ViewControl::setDisposed(bool on, bool withSiblings) {
    for (AM_ViewControl* control = this; control; control = withSiblings ? control->getNextControl() : nullptr) {
        const unsigned flags = control->controlFlags & ~AM_Control_Selected; // nor is it when it comes back
        control->controlFlags = on ? flags | AM_Control_Disposed : flags & ~AM_Control_Disposed;
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->setDisposed(on, true);
    }
}
