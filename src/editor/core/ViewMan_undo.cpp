#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"

static constexpr int k_MaxUndoSteps = 10;

/// Deletes a step and all that follow it. Destroying a step destroys those behind it, but not the link to it.
static void deleteFrom(std::unique_ptr<AM_UndoObject>& history, AM_UndoObject* step) {
    if (step == history.get()) {
        history.reset();
        return;
    }
    while (step) {
        AM_UndoObject* const next = step->getNextStep();
        step->unlink();
        delete step;
        step = next;
    }
}

static void deleteFirst(std::unique_ptr<AM_UndoObject>& history) {
    AM_UndoObject* const next = history->getNextStep();
    history->unlink();
    history.reset(next);
}

void AM_ViewMan::addUndoObject(std::unique_ptr<AM_UndoObject> step) {
    AM_STD::debugLog("AM_ViewMan::addUndoObject inUndoObject == 0: %d", step == nullptr);
    if (!step)
        return;
    AM_UndoObject& added = *step;
    if (currentUndo)
        currentUndo->addChild(step.release());
    else
        currentUndo = std::move(step);
    beginAll(added, true);
}

/// Whether the open step holds one of this kind for the object.
template <class Step> static bool hasStepFor(const AM_UndoObject* first, const AM_GuiObject& object) {
    for (const AM_UndoObject* step = first; step; step = step == first ? step->getFirstStep() : step->getNextStep())
        if (const auto* const found = dynamic_cast<const Step*>(step); found && found->isFor(object))
            return true;
    return false;
}

void AM_ViewMan::addSettingsUndo(AM_ViewControl& control, const char* name) {
    if (hasStepFor<SettingsUndo>(currentUndo.get(), control))
        return;
    addUndoObject(std::make_unique<SettingsUndo>(control, name));
    control.addPartsUndo(name);
}

void AM_ViewMan::addResizeUndo(AM_ViewControl& control, const char* name) {
    if (!hasStepFor<AM_ViewControl_BoundsUndo>(currentUndo.get(), control))
        addUndoObject(std::make_unique<AM_ViewControl_BoundsUndo>(control, name, true));
}

void AM_ViewMan::addColourUndo(AM_Colour& colour, const char* name) {
    if (!hasStepFor<ColourUndo>(currentUndo.get(), colour))
        addUndoObject(std::make_unique<ColourUndo>(colour, name));
}

void AM_ViewMan::addGraphicUndo(AM_Graphic& graphic, const char* name) {
    if (!hasStepFor<GraphicUndo>(currentUndo.get(), graphic))
        addUndoObject(std::make_unique<GraphicUndo>(*this, graphic, name));
}

void AM_ViewMan::validateUndo() {
    AM_STD::debugLog("validateUndo");
    undoStepOpen = false;
    if (!currentUndo) {
        AM_STD::debugLog("currentUndoObject == NULL");
        return;
    }
    std::unique_ptr<AM_UndoObject> step = std::move(currentUndo);
    if (!endAll(*step, true)) {
        AM_STD::debugLog("currentUndoObject->__end( true ) == false");
        AM_STD::debugLog("undoObject %s reports invalid!\n", step->getName());
    } else {
        if (AM_UndoObject* undone = firstUndone(undoHistory.get()))
            deleteFrom(undoHistory, undone);
        if (undoHistory)
            undoHistory->addSibling(step.release());
        else
            undoHistory = std::move(step);
        int count = 0;
        for (AM_UndoObject* entry = undoHistory.get(); entry; entry = entry->getNextStep())
            ++count;
        for (; count > k_MaxUndoSteps; --count)
            deleteFirst(undoHistory);
    }
    updateUndoButtons();
}

void AM_ViewMan::walkHistory(AM_UndoObject* (*find)(AM_UndoObject*), void (*walk)(AM_UndoObject&, bool)) {
    // What is under way belongs to the last step, or becomes one.
    gesture.endAll();
    if (currentUndo)
        validateUndo();
    if (AM_UndoObject* step = find(undoHistory.get())) {
        const ScopedValue history(constructionHistory, false); // clones have steps of their own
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
    currentUndo.reset();
    undoHistory.reset();
    updateUndoButtons();
}

void AM_ViewMan::updateUndoButtons() {
    const auto update = [this](const char* buttonName, const char* graphicName, bool isPossible) {
        AM_ViewControl* const button = findControl(buttonName);
        if (!button)
            return;
        AM_Graphic* const highlight = isPossible ? findGraphic(graphicName) : nullptr;
        if (highlight || !isPossible) // no author's change: neither the selection nor clones take it
            button->setProperty("graphics", 0, isPossible ? graphicName : "none");
        button->redraw();
    };
    update("UndoButton", "UndoHighlight", lastDone(undoHistory.get()));
    update("RedoButton", "RedoHighlight", firstUndone(undoHistory.get()));
}
