/*
 * Places, sizes, shows and finds controls in a tree whose bounds share one coordinate system, so
 * moving a control has to move everything below it. Moves, resizes, scalings and alignments can be
 * repeated on the selected controls that come after the one that was asked. Visibility is passed
 * down through layer masks, and setting it deselects the control. The point search goes backwards
 * through the siblings, after the root has asked controls with a raised order level. In edit mode
 * children may reach beyond their parents, and the searches allow for that.
 */
#include "editor/core/ViewControl.h"

#include "editor/core/OpenHeight.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"

#include <algorithm>

static constexpr float k_SmallestSize = 6; // GUI units: it can still be grabbed

// --- Place and size

float AM_ViewControl::getRelativeX() const {
    return getParentControl() ? bounds.x - getParentControl()->bounds.x : bounds.x;
}

float AM_ViewControl::getRelativeY() const {
    return getParentControl() ? bounds.y - getParentControl()->bounds.y : bounds.y;
}

AM_Point AM_ViewControl::getPlaceInSkin(const AM_ViewControl& child) const {
    return {child.getRelativeX(), child.getRelativeY()};
}

AM_Rect AM_ViewControl::getBoundsWithChildren(bool withSiblings) const {
    AM_Rect box = bounds;
    // One call on the first child covers its siblings, too, and each of them adds its own
    // children.
    if (isInEditMode() && getFirstChildControl())
        box.unite(getFirstChildControl()->getBoundsWithChildren(true));
    for (const AM_ViewControl* next = withSiblings ? getNextControl() : nullptr; next; next = next->getNextControl())
        box.unite(next->getBoundsWithChildren(false));
    return box;
}

float getOpenHeight(const AM_ViewControl& control) {
    float height = control.getBounds().height;
    if (control.isLabel())
        height += control.getTakenHeight();
    // Each direct child adds its taken height, whether it is visible or not.
    for (const AM_ViewControl* child = control.getFirstChildControl(); child; child = child->getNextControl())
        height += child->getTakenHeight();
    return height;
}

void AM_ViewControl::setBounds(const AM_Rect& newBounds) {
    // Redrawn before and after the change, for the old area and the new one. Children stay where
    // they are, unlike in moveBy.
    redraw();
    bounds = newBounds;
    boundsChanged();
    redraw();
}

// Turns bounds relative to the parent into absolute ones, all the way down: below a parent at 100,
// a child at 10 gets 110 and its own child at 5 gets 115. A second call would add the offsets
// again.
void AM_ViewControl::offsetBy(AM_Point offset) {
    bounds.x += offset.x;
    bounds.y += offset.y;
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
        child->offsetBy({bounds.x, bounds.y});
    boundsChanged();
}

/// The selected controls that come after this one: what is done to it with the selection is done to them, too.
std::vector<AM_ViewControl*> AM_ViewControl::getSelectionBehind() const {
    std::vector<AM_ViewControl*> others;
    // Stays false if this control isn't selected, and the list is then empty. It changes only
    // after the test, which keeps this control out of its own list.
    bool isBehind = false;
    for (const ControlRef<AM_ViewControl>& control : viewMan->getSelection()) {
        if (isBehind && control)
            others.push_back(control.get());
        isBehind |= control.get() == this;
    }
    return others;
}

void AM_ViewControl::moveBy(float dx, float dy, bool withSiblings, bool withSelection) {
    const AM_Rect before = bounds;
    bounds.x += dx;
    bounds.y += dy;
    // The first child takes its siblings along. The selection is left out here, so that only the
    // control that was asked passes the move on to it.
    if (AM_ViewControl* const child = getFirstChildControl())
        child->moveBy(dx, dy, true, false);
    boundsChanged();
    if (visible) {
        // bounds is already the new place, so the old area has to be reported separately.
        if (before.width > 0 && before.height > 0)
            viewMan->addDirtyRect(&before);
        redraw();
    }
    for (AM_ViewControl* next = withSiblings ? getNextControl() : nullptr; next; next = next->getNextControl())
        next->moveBy(dx, dy, false, false);
    if (withSelection)
        for (AM_ViewControl* const other : getSelectionBehind())
            other->moveBy(dx, dy, withSiblings, false);
}

void AM_ViewControl::moveTo(AM_Point point, bool withSelection) {
    moveBy(point.x - bounds.x, point.y - bounds.y, false, withSelection);
}

void AM_ViewControl::moveAndResizeBy(float left, float top, float right, float bottom, bool withSelection) {
    const AM_Rect before = bounds;
    const auto resized = [](float size, float growth) {
        return std::max(size + growth, std::min(size, k_SmallestSize)); // thin lines stay thin
    };
    setBounds(
        {bounds.x - left, bounds.y - top, resized(bounds.width, left + right), resized(bounds.height, top + bottom)});
    // Clones are told what really happened, not what was asked. With a width of 50 and left at
    // -60, x moves by 60 and the width stops at 6, so the right edge is reported as 6 - 50 + 60 =
    // 16.
    float edges[] = {left, top, bounds.width - before.width - left, bounds.height - before.height - top};
    tellClones(AM_Message_PrototypeResized, 0, edges);
    if (withSelection)
        for (AM_ViewControl* const other : getSelectionBehind())
            other->moveAndResizeBy(left, top, right, bottom, false);
}

void AM_ViewControl::scaleBy(float factorX, float factorY, bool withSiblings, bool withSelection) {
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl()) {
        child->scaleBy(factorX, factorY, false, false);
        // Scaling keeps the child's top left corner, so its distance from this control has to be
        // scaled as well: with factor 2, a child at 110 in a parent at 100 moves by 10 to 120.
        child->moveBy((factorX - 1) * (child->bounds.x - bounds.x), (factorY - 1) * (child->bounds.y - bounds.y));
    }
    setBounds({bounds.x, bounds.y, bounds.width * factorX, bounds.height * factorY});
    for (AM_ViewControl* next = withSiblings ? getNextControl() : nullptr; next; next = next->getNextControl())
        next->scaleBy(factorX, factorY, false, false);
    if (withSelection)
        for (AM_ViewControl* const other : getSelectionBehind())
            other->scaleBy(factorX, factorY, withSiblings, false);
}

void AM_ViewControl::alignBounds(int code, const AM_Rect& to, bool withSelection) {
    const AM_Rect target = to; // it can be the bounds of a control that moves
    AM_Rect aligned = bounds;
    aligned.alignTo(target, code);
    // Only the place is taken from the aligned box, not its size. moveBy brings the children
    // along.
    moveBy(aligned.x - bounds.x, aligned.y - bounds.y);
    if (withSelection)
        for (AM_ViewControl* const other : getSelectionBehind())
            other->alignBounds(code, target, false);
}

// --- Visibility

bool AM_ViewControl::isVisible(bool honourHidden) const {
    return visible && !(honourHidden && isInEditMode() && (controlFlags & AM_Control_HiddenInEdit));
}

void AM_ViewControl::setVisibleInLayers(bool shows, unsigned layers, bool withSiblings) {
    changeVisibility(shows, layers, withSiblings);
    for (AM_ViewControl* next = withSiblings ? getNextControl() : nullptr; next; next = next->getNextControl())
        next->changeVisibility(shows, layers, true);
}

void AM_ViewControl::deselect() {
    if (!isSelected())
        return;
    controlFlags &= ~AM_Control_Selected;
    viewMan->collectSelection();
}

void AM_ViewControl::changeVisibility(bool shows, unsigned layers, bool) {
    if (layerMask & layers) {
        // Has to happen while the control still counts as visible.
        if (visible && !shows)
            redraw();
        deselect();
        visible = shows;
        showChildren(~0u);
    }
    redraw();
}

void AM_ViewControl::showChildren(unsigned layers) {
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl()) {
        const bool shows = visible && (child->layerMask & layers);
        // A child on none of the layers is hidden with all bits set, because changeVisibility
        // skips controls that share no bit with its layers: mask 4 would be missed with layers 1.
        child->changeVisibility(shows, shows ? layers : ~0u, true); // some show something else on each layer
    }
}

// --- Who is there

AM_ViewControl* AM_ViewControl::getControlInPoint(AM_Point point) {
    // The root asks those that are painted above the tree. The tree passes them over.
    if (!getParent()) {
        // Searched from the end, so the last one in the order wins. Entries can be empty.
        const std::span<const ControlRef<AM_ViewControl>> ordered = viewMan->getOrderedControls();
        for (auto control = ordered.rbegin(); control != ordered.rend(); ++control)
            if (*control && (*control)->getOrderLevel() > 0)
                if (AM_ViewControl* const found = (*control)->getControlInPoint(point))
                    return found;
    }
    const bool isInside = bounds.contains(point);
    // In edit mode the children are asked even if the point misses this control, as they can lie
    // outside it. The control itself is still found only inside its bounds.
    if (!isVisible() || !(isInside || (isInEditMode() && getFirstChild())))
        return nullptr;
    AM_ViewControl* child = getFirstChildControl();
    while (child && child->getNextControl())
        child = child->getNextControl();
    for (; child; child = child->getPreviousControl())
        if (child->getOrderLevel() <= 0 || viewMan->getControlOrder(child) < 0)
            if (AM_ViewControl* const found = child->getControlInPoint(point))
                return found;
    return isInside ? this : nullptr;
}

// Finds the nearest earlier sibling at the point, without looking into its children.
AM_ViewControl* AM_ViewControl::getSiblingBehindInPoint(AM_Point point) const {
    AM_ViewControl* control = getPreviousControl();
    while (control && !(control->isVisible() && control->bounds.contains(point)))
        control = control->getPreviousControl();
    return control;
}

AM_ViewControl* AM_ViewControl::getControlInRect(const AM_Rect& rect) {
    // The first match in sibling order wins, not the last as in getControlInPoint. Testing the
    // visible member directly means that AM_Control_HiddenInEdit plays no part.
    for (AM_ViewControl* control = this; control; control = control->getNextControl()) {
        const AM_Rect box = control->isInEditMode() ? control->getBoundsWithChildren(false) : control->bounds;
        if (!control->visible || !box.touches(rect))
            continue;
        AM_ViewControl* const child = control->getFirstChildControl();
        AM_ViewControl* const deeper = child ? child->getControlInRect(rect) : nullptr;
        return deeper ? deeper : control;
    }
    return nullptr;
}

void AM_ViewControl::collectHitTestableControls(std::vector<AM_ViewControl*>& list, int level) {
    if (!isVisible())
        return;
    // The centre must lead to this very control. One that is covered there, even by its own child,
    // isn't listed, but its children are still asked.
    if (orderLevel <= level && viewMan->getRootControl()->getControlInPoint(bounds.getCentre()) == this)
        list.push_back(this);
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
        child->collectHitTestableControls(list, level);
}
