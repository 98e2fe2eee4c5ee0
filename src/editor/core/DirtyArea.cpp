/*
 * Keeps the rectangles to repaint in a few slots, accepting some needless painting to have fewer
 * of them. add() merges a new one with its neighbours until it is covered or gets a slot, and
 * take() hands all over and starts afresh.
 */
#include "editor/core/DirtyArea.h"

#include <algorithm>
#include <utility>

static constexpr float k_MergeWaste = 500; // square units that the union of two rectangles may cost

static float area(const AM_Rect& rect) {
    return rect.width * rect.height;
}

/// Every merge empties a slot, so this ends.
void DirtyArea::add(AM_Rect added) {
    for (;;) {
        AM_Rect* freeSlot = nullptr;
        AM_Rect* closest = nullptr;
        float smallestGrowth = 0;
        bool isMerged = false;
        for (AM_Rect& slot : rects) {
            const float slotArea = area(slot);
            if (slotArea < 1) {
                if (!freeSlot)
                    freeSlot = &slot;
                continue;
            }
            AM_Rect both = added;
            both.unite(slot);
            const float unionArea = area(both);
            if (unionArea == slotArea)
                return;
            // Two squares of 10 by 10 with a gap of 20 unite to 400, below 100 + 100 + 500, so
            // they merge. The union starts over, as it may now reach other slots.
            if (unionArea == area(added) || unionArea < area(added) + slotArea + k_MergeWaste) {
                slot = {};
                added = both;
                isMerged = true;
                break;
            }
            const float growth = unionArea - slotArea;
            if (!closest || growth < smallestGrowth) {
                closest = &slot;
                smallestGrowth = growth;
            }
        }
        if (isMerged)
            continue;
        // Without a free slot, the one that grows least must take it in.
        if (closest && (smallestGrowth <= area(added) || !freeSlot)) {
            added.unite(*closest);
            *closest = {};
            continue;
        }
        *freeSlot = added;
        return;
    }
}

bool DirtyArea::isEmpty() const {
    return std::none_of(rects.begin(), rects.end(), [](const AM_Rect& slot) { return area(slot) > 1; });
}

std::array<AM_Rect, 8> DirtyArea::take() {
    // Drops what isEmpty() doesn't count.
    for (AM_Rect& slot : rects)
        if (area(slot) <= 1)
            slot = {};
    return std::exchange(rects, {});
}
