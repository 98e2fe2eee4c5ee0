/*
 * Gathers the changes of a gesture under one open step and files it, once closed, behind the
 * earlier steps in a chain of siblings. The first change becomes the step itself, later ones its
 * children. close needs an open step.
 */
#include "editor/core/UndoHistory.h"

#include "editor/core/Undo.h"
#include "foundation/Log.h"

#include <utility>

static constexpr int k_MaxSteps = 10;

UndoHistory::UndoHistory() = default;
UndoHistory::~UndoHistory() = default;
UndoHistory::UndoHistory(UndoHistory&&) noexcept = default;
UndoHistory& UndoHistory::operator=(UndoHistory&&) noexcept = default;

/// Destroying a step destroys those behind it, so it is taken out first.
static void deleteStep(std::unique_ptr<AM_UndoObject>& first, AM_UndoObject* step) {
    // Read before unlink, which cuts the step's tie to its neighbours.
    AM_UndoObject* const next = step->getNextStep();
    step->unlink();
    if (step == first.get())
        first.reset(next);
    else
        delete step;
}

void UndoHistory::add(std::unique_ptr<AM_UndoObject> change) {
    AM_UndoObject& added = *change;
    if (open)
        open->addChild(change.release());
    else
        open = std::move(change);
    beginAll(added, true);
}

void UndoHistory::close() {
    // Moving it out leaves nothing open, so the next add begins a new step, and a rejected one is
    // destroyed on return.
    std::unique_ptr<AM_UndoObject> step = std::move(open);
    if (!endAll(*step, true)) {
        AM_STD::debugLog("currentUndoObject->__end( true ) == false");
        AM_STD::debugLog("undoObject %s reports invalid!\n", step->getName());
        return;
    }
    // Redo can't go past a new change, so what was taken back goes first.
    while (AM_UndoObject* const undone = firstUndone(first.get()))
        deleteStep(first, undone);
    if (first)
        first->addSibling(step.release());
    else
        first = std::move(step);
    int count = 0;
    for (AM_UndoObject* entry = first.get(); entry; entry = entry->getNextStep())
        ++count;
    // With eleven steps the oldest goes and the second becomes the first.
    for (; count > k_MaxSteps; --count)
        deleteStep(first, first.get());
}

void UndoHistory::clear() {
    first.reset();
}

void UndoHistory::dropOpen() {
    open.reset();
}
