#include "editor/core/UndoHistory.h"

#include "editor/core/Undo.h"
#include "foundation/Log.h"

#include <utility>

static constexpr int k_MaxSteps = 10;

UndoHistory::UndoHistory() = default;
UndoHistory::~UndoHistory() = default;
UndoHistory::UndoHistory(UndoHistory&&) noexcept = default;
UndoHistory& UndoHistory::operator=(UndoHistory&&) noexcept = default;

/// Deletes a step and all that follow it. Destroying a step destroys those behind it, but not the link to it.
static void deleteFrom(std::unique_ptr<AM_UndoObject>& first, AM_UndoObject* step) {
    if (step == first.get()) {
        first.reset();
        return;
    }
    while (step) {
        AM_UndoObject* const next = step->getNextStep();
        step->unlink();
        delete step;
        step = next;
    }
}

static void deleteFirst(std::unique_ptr<AM_UndoObject>& first) {
    AM_UndoObject* const next = first->getNextStep();
    first->unlink();
    first.reset(next);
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
    std::unique_ptr<AM_UndoObject> step = std::move(open);
    if (!endAll(*step, true)) {
        AM_STD::debugLog("currentUndoObject->__end( true ) == false");
        AM_STD::debugLog("undoObject %s reports invalid!\n", step->getName());
        return;
    }
    if (AM_UndoObject* undone = firstUndone(first.get()))
        deleteFrom(first, undone);
    if (first)
        first->addSibling(step.release());
    else
        first = std::move(step);
    int count = 0;
    for (AM_UndoObject* entry = first.get(); entry; entry = entry->getNextStep())
        ++count;
    for (; count > k_MaxSteps; --count)
        deleteFirst(first);
}

void UndoHistory::clear() {
    first.reset();
}

void UndoHistory::forgetSkin() {
    for (AM_UndoObject* step = first.get(); step;) {
        AM_UndoObject* const next = step->getNextStep();
        if (isAnyOfSkin(*step)) {
            if (step == first.get()) {
                deleteFirst(first);
            } else {
                step->unlink();
                delete step;
            }
        }
        step = next;
    }
}

void UndoHistory::dropOpen() {
    open.reset();
}
