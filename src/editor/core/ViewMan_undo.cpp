/*
 * Collects undo objects in the open step of the history, closes that step and walks the history
 * for undo and redo. The add methods for settings, bounds, colours and graphics first look for an
 * object of the same kind in the open step, so repeated calls during one change record it once.
 * Undo and redo differ only in the two functions they hand to walkHistory, which closes the open
 * step before it searches.
 */
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"

void AM_ViewMan::addUndoObject(std::unique_ptr<AM_UndoObject> step) {
    AM_STD::debugLog("AM_ViewMan::addUndoObject inUndoObject == 0: %d", step == nullptr);
    if (step)
        history.add(std::move(step));
}

/// Whether the open step holds one of this kind for the object.
template <class Step> static bool hasStepFor(const AM_UndoObject* first, const AM_GuiObject& object) {
    // Looks at the open step itself, then at its children: from first the loop goes down with
    // getFirstStep, from there along with getNextStep. Children of children aren't searched, and
    // without an open step the answer is false.
    for (const AM_UndoObject* step = first; step; step = step == first ? step->getFirstStep() : step->getNextStep())
        if (const auto* const found = dynamic_cast<const Step*>(step); found && found->isFor(object))
            return true;
    return false;
}

void AM_ViewMan::addSettingsUndo(AM_ViewControl& control, const char* name) {
    if (!hasStepFor<SettingsUndo>(history.getOpen(), control))
        addUndoObject(std::make_unique<SettingsUndo>(control, name));
}

void AM_ViewMan::addResizeUndo(AM_ViewControl& control, const char* name) {
    if (!hasStepFor<AM_ViewControl_BoundsUndo>(history.getOpen(), control))
        addUndoObject(std::make_unique<AM_ViewControl_BoundsUndo>(control, name, true));
}

void AM_ViewMan::addColourUndo(AM_Colour& colour, const char* name) {
    if (!hasStepFor<ColourUndo>(history.getOpen(), colour))
        addUndoObject(std::make_unique<ColourUndo>(colour, name));
}

void AM_ViewMan::addGraphicUndo(AM_Graphic& graphic, const char* name) {
    if (!hasStepFor<GraphicUndo>(history.getOpen(), graphic))
        addUndoObject(std::make_unique<GraphicUndo>(*this, graphic, name));
}

void AM_ViewMan::validateUndo() {
    AM_STD::debugLog("validateUndo");
    // Reset before the early return, so the flag is also cleared when nothing was recorded.
    undoStepOpen = false;
    if (!history.getOpen()) {
        AM_STD::debugLog("currentUndoObject == NULL");
        return;
    }
    history.close();
    updateUndoButtons();
    redrawOutline();
}

void AM_ViewMan::walkHistory(AM_UndoObject* (*find)(AM_UndoObject*), void (*walk)(AM_UndoObject&, bool)) {
    if (mouseTracking) // the rest of the drag belongs to its step, too
        return;
    // What is under way belongs to the last step, or becomes one.
    gesture.endAll();
    if (history.getOpen())
        validateUndo();
    // The search runs after the open step has been closed, so that step can be the one that undo
    // takes back.
    if (AM_UndoObject* step = find(history.getFirst())) {
        const ScopedValue quiet(constructionHistory, false); // clones have steps of their own
        walk(*step, true);
    }
    if (editorEnabled) { // controls have come or gone
        collectSelection();
        refreshTools();
    }
    draw();
    updateUndoButtons();
}

void AM_ViewMan::undo() {
    AM_STD::debugLog("undo!\n");
    walkHistory(lastDone, undoAll);
}

void AM_ViewMan::redo() {
    AM_STD::debugLog("redo!\n");
    walkHistory(firstUndone, redoAll);
}

void AM_ViewMan::flushUndoHistory() {
    AM_STD::debugLog("flushing Undo History");
    gesture.dropUndo();
    history.dropOpen();
    history.clear();
    updateUndoButtons();
}

void AM_ViewMan::updateUndoButtons() {
    const auto update = [this](const char* buttonName, const char* graphicName, bool isPossible) {
        AM_ViewControl* const button = findControl(buttonName);
        if (!button)
            return;
        AM_Graphic* const highlight = isPossible ? findGraphic(graphicName) : nullptr;
        // Where a walk is possible but the highlight graphic is missing, the property keeps its
        // value. The button is redrawn in either case.
        if (highlight || !isPossible) // no author's change: neither the selection nor clones take it
            button->setProperty("graphics", 0, isPossible ? graphicName : "none");
        button->redraw();
    };
    update("UndoButton", "UndoHighlight", lastDone(history.getFirst()));
    update("RedoButton", "RedoHighlight", firstUndone(history.getFirst()));
}
