/*
 * Keeps calls until their tick count has come; each run takes out those that are due and makes
 * them in the order of their pushes.
 */
#include "editor/panels/FunctorQueue.h"

#include <algorithm>

void AM_FunctorQueue::push(std::function<void()> call, uint32_t dueTime) {
    functors.push_back({std::move(call), dueTime});
}

void AM_FunctorQueue::run(uint32_t now) {
    // The tick count wraps, so only distances count.
    const auto isWaiting = [now](const Functor& functor) { return static_cast<int32_t>(functor.dueTime - now) > 0; };
    // Waiting calls move to the front. With now at 0xFFFFFFFB, a due time of 5 is 10 ahead and
    // waits.
    const auto firstDue = std::stable_partition(functors.begin(), functors.end(), isWaiting);
    std::vector<Functor> due(std::make_move_iterator(firstDue), std::make_move_iterator(functors.end()));
    functors.erase(firstDue, functors.end()); // calls may push new ones
    for (const Functor& functor : due)
        functor.call();
}
