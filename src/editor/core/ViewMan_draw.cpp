/*
 * Collects the areas that need painting, paints them into the context and hands the pixels to the
 * desktop; it also keeps the GUI scale, the gamma preference and the list of controls drawn above
 * the others. Areas are in GUI units until present turns them into window pixels. For each area
 * paint draws the tree under rootControl, then the ordered controls, then the overlays, so later
 * ones cover earlier ones. guiScale and inverseGuiScale must change together, since the way to
 * pixels uses one and the way back the other.
 */
#include "editor/core/ViewMan.h"

#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/AppearanceMenu.h"
#include "editor/core/Desktop.h"
#include "editor/core/Overlay.h"
#include "editor/core/ViewControl.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr int k_MaxOrderedControls = 128;

// Index into k_GammaNames, used for an index out of range and for a stored name that is missing or
// unknown.
static constexpr int k_NeutralGamma = 2;

// --- What is to be painted

void AM_ViewMan::addDirtyRect(const AM_Rect* rect) {
    if (!rootControl)
        return;
    const AM_Rect whole = rootControl->getBounds();
    // A null rectangle stands for the whole root control.
    AM_Rect added = rect ? *rect : whole;
    added.intersect(whole);
    // Anything thinner than one GUI unit is dropped, for example a strip 0.5 wide. The negated
    // comparison also turns away sizes that are not a number.
    if (!(added.width >= 1 && added.height >= 1))
        return;
    // A width of 0 means that no limit is set. Inside a limit any positive size is enough, so a
    // strip cut down to 0.5 still counts.
    if (invalidateLimit.width > 0) {
        added.intersect(invalidateLimit);
        if (!(added.width > 0 && added.height > 0))
            return;
    }
    dirtyArea.add(added);
}

void AM_ViewMan::setInvalidateLimit(const AM_Rect* rect) {
    invalidateLimit = rect ? *rect : AM_Rect{};
}

void AM_ViewMan::setExcludedRect(const AM_Rect* rect) {
    excludedRect = rect ? *rect : AM_Rect{};
}

AM_Rect AM_ViewMan::getBounds() const {
    return rootControl ? rootControl->getBounds() : AM_Rect{};
}

void AM_ViewMan::invalidate() {
    addDirtyRect();
}

// --- Painting

void AM_ViewMan::draw(const AM_Rect* rect) {
    if (!rootControl || drawingOff)
        return;
    const auto secondsOpen = [&] {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - startTime).count();
    };
    // Returning here leaves firstDrawPending set, so the times logged below belong to the first
    // call that really has something to paint.
    if (!rect && dirtyArea.isEmpty())
        return;
    if (firstDrawPending)
        AM_STD::debugLog("time since ViewMan started %f", secondsOpen());

    // Parts around the excluded rectangle are not widened to whole pixels, as the extra pixel on
    // each side would reach into the area that has to stay untouched.
    const auto paintAround = [&](const AM_Rect& dirty) {
        if (excludedRect.width > 0 && !excludedRect.intersection(dirty).isEmpty())
            paintAroundExcluded(dirty);
        else
            paint(toWholePixels(dirty));
    };
    // A rectangle passed in is painted at once and leaves the collected dirty area as it is.
    if (rect)
        paintAround(*rect);
    else
        for (const AM_Rect& dirty : dirtyArea.take())
            if (!dirty.isEmpty())
                paintAround(dirty);

    if (std::exchange(firstDrawPending, false))
        AM_STD::debugLog("first draw time since ViewMan started %f", secondsOpen());
}

/// The pixels that a rectangle touches and one more on each side, where soft edges end, in GUI units.
AM_Rect AM_ViewMan::toWholePixels(const AM_Rect& rect) const {
    const AM_Rect whole = rootControl->getBounds();
    // At scale 1.5, a rectangle from 10 to 15 covers pixels 15 to 22.5. The low end becomes 15 - 1
    // = 14, the high end 23 + 1 = 24, which gives 9.33 to 16 in GUI units. Both ends stay within
    // the root control's pixels.
    const auto low = [&](float position) { return std::max(std::floor(position * guiScale) - 1, 0.0f); };
    const auto high = [&](float position, float end) {
        return std::min(std::ceil(position * guiScale) + 1, std::ceil(end * guiScale));
    };
    return AM_Rect::fromCorners(low(rect.x) * inverseGuiScale, low(rect.y) * inverseGuiScale,
                                high(rect.x + rect.width, whole.x + whole.width) * inverseGuiScale,
                                high(rect.y + rect.height, whole.y + whole.height) * inverseGuiScale);
}

void AM_ViewMan::paint(const AM_Rect& rect) {
    context->pushClip();
    context->clipTo(rect);
    rootControl->drawWithChildren(*context, rect, true, true);
    if (orderedSuspendCount == 0) {
        // A copy, because drawing could add or remove ordered controls and so invalidate the
        // iterators of the member. Entries whose control is gone are null and skipped.
        const ControlList ordered = controlOrder;
        for (const ControlRef<AM_ViewControl>& control : ordered)
            if (control && !control->getDisplayBounds().intersection(rect).isEmpty()) {
                // Clips again for each control, so that its pass doesn't depend on the clip that
                // earlier drawing left behind.
                context->clipTo(rect);
                control->drawDisplayPass(*context, rect);
            }
    }
    context->clipTo(rect);
    overlays->draw(*context, rect);
    context->popClip();
    present(rect);
}

/// Paints the up to four parts of a rectangle that lie around the excluded one.
void AM_ViewMan::paintAroundExcluded(const AM_Rect& rect) {
    const AM_Rect& excluded = excludedRect;
    const float right = rect.x + rect.width, bottom = rect.y + rect.height;
    // Clamping handles an excluded rectangle that reaches beyond this one. For a rectangle from 0
    // to 100 in both directions and an excluded one at 20, 30 of size 40 x 50, top is 30 and low
    // 80: two full-width bands above and below, and between them a left part from 0 to 20 and a
    // right part from 60 to 100. Parts without size are skipped below.
    const float top = std::clamp(excluded.y, rect.y, bottom);
    const float low = std::clamp(excluded.y + excluded.height, rect.y, bottom);
    const AM_Rect parts[] = {
        AM_Rect::fromCorners(rect.x, rect.y, right, top),
        AM_Rect::fromCorners(rect.x, low, right, bottom),
        AM_Rect::fromCorners(rect.x, top, std::min(excluded.x, right), low),
        AM_Rect::fromCorners(std::max(excluded.x + excluded.width, rect.x), top, right, low),
    };
    for (const AM_Rect& part : parts)
        if (part.width > 0 && part.height > 0)
            paint(part);
}

void AM_ViewMan::present(const AM_Rect& rect) {
    // A hundredth of a pixel is what the conversion to GUI units and back can have added.
    const auto first = [&](float position, float origin) {
        // An edge meant to be 10 that comes out as 9.995 would floor to 9 and present one pixel
        // too many; with the hundredth added it stays 10. The far edge subtracts it for the same
        // reason.
        return static_cast<int>(std::floor(position * guiScale + origin + 0.01f));
    };
    const auto last = [&](float position, float origin) {
        return static_cast<int>(std::ceil(position * guiScale + origin - 0.01f));
    };
    const int left = first(rect.x, originX), top = first(rect.y, originY);
    presentArea({left, top, last(rect.x + rect.width, originX) - left, last(rect.y + rect.height, originY) - top});
}

void AM_ViewMan::presentArea(const WindowArea& area) {
    if (!desktop)
        return;
    // Cut to the size of the context, so that the desktop is never asked to read pixels outside
    // the buffer.
    const int left = std::max(area.x, 0), top = std::max(area.y, 0);
    const int right = std::min(area.x + area.width, context->getWidth());
    const int bottom = std::min(area.y + area.height, context->getHeight());
    if (left < right && top < bottom)
        desktop->present(context->getBytes(), context->getBytesPerRow(), {left, top, right - left, bottom - top});
}

std::unique_ptr<AM_Context> AM_ViewMan::createOffscreenContext(const AM_Rect& bounds) const {
    // Fractions are cut off: bounds 10.7 wide give a context of 10 pixels.
    return std::make_unique<AM_Context>(static_cast<int>(bounds.width), static_cast<int>(bounds.height));
}

// --- Size

void AM_ViewMan::readGuiScale() {
    // Only stores the scale and its inverse. Unlike setGuiScale it resizes nothing and sends no
    // message.
    const auto choose = [&](int index, const char* message) {
        guiScale = k_GuiScales[index].factor;
        inverseGuiScale = 1 / guiScale;
        AM_STD::debugLog(message, index, guiScale);
    };
    const AM_ParamInfo* const parameter = viewInterface.findParameter("PCore", "GScale");
    if (!parameter) {
        AM_STD::debugLog("NO GUIScale on init");
        return;
    }
    const float chosen = viewInterface.getParameterValue(parameter->ParamID).number();
    // Zero means that no scale was chosen, and the stored default decides. Other values are
    // shifted by k_GuiScaleOffset and clamped to a valid index of the table.
    if (chosen != 0) {
        const float last = std::size(k_GuiScales) - 1;
        choose(static_cast<int>(std::clamp(chosen + k_GuiScaleOffset, 0.0f, last)), "GUIScale on init %d -> %f");
        return;
    }
    AM_STD::debugLog("NO INITIAL SCALE, try to load default scale");
    const char* const stored = preferences.getPreference("AllViews", "DefaultUISize", 0);
    // A missing or unknown name matches no entry and leaves the scale unchanged.
    for (int i = 0; i < static_cast<int>(std::size(k_GuiScales)); ++i)
        if (stored && std::string_view(stored) == k_GuiScales[i].name)
            choose(i, "GUIScale on init by default ui scalse from prefs %d -> %f");
}

void AM_ViewMan::setScreenSize(int width, int height) {
    screenWidth = width;
    screenHeight = height;
}

float AM_ViewMan::fitToScreen(float scale) const {
    const AM_Rect bounds = getBounds();
    const auto fits = [&] {
        // A screen width of 0 means the size isn't known, and any scale then counts as fitting.
        return screenWidth == 0 || (static_cast<int>(scale * bounds.width) <= screenWidth &&
                                    static_cast<int>(scale * bounds.height) <= screenHeight);
    };
    // Tries the table from its end until the scaled bounds fit. The minimum keeps the scale from
    // growing, and a scale that fits at once is returned untouched even when it isn't in the
    // table. If nothing fits, the smallest factor remains.
    for (auto smaller = std::rbegin(k_GuiScales); smaller != std::rend(k_GuiScales) && !fits(); ++smaller)
        scale = std::min(scale, smaller->factor);
    return scale;
}

void AM_ViewMan::setGuiScale(float scale) {
    if (!(scale > 0) || !rootControl)
        return;
    guiScale = fitToScreen(scale);
    inverseGuiScale = 1 / guiScale;
    const AM_Rect bounds = getBounds();
    // The same whole-pixel size goes to the context, the desktop and the surrounding editor
    // window. The context has its new scale before the controls hear of the change and the repaint
    // is requested.
    const float width = std::floor(guiScale * bounds.width), height = std::floor(guiScale * bounds.height);
    context->setScale(guiScale, width, height);
    if (desktop)
        desktop->setSize(static_cast<int>(width), static_cast<int>(height));
    viewInterface.resizeEditor(static_cast<int>(width), static_cast<int>(height));
    sendMessage(0, AM_Message_ScaleChanged, 0, nullptr);
    invalidate();
}

// --- Gamma

void AM_ViewMan::setGraphicsGamma(int index) {
    if (index < 0 || index >= static_cast<int>(std::size(k_GammaNames))) {
        AM_STD::debugLog("inGamma %d", index);
        // An index out of range selects the neutral gamma instead of being ignored.
        index = k_NeutralGamma;
    }
    const char* const stored = preferences.getPreference("AllViews", "Graphics Gamma", 0);
    // An unchanged value isn't written again, since writing makes the editors reload their images.
    if (stored && std::string_view(stored) == k_GammaNames[index]) {
        AM_STD::debugLog("inGamma == graphicsGamma - %d", index);
        return;
    }
    // Every editor of the product hears of it and loads its images again.
    preferences.setPreference("AllViews", "Graphics Gamma", k_GammaNames[index], 0, 1, true);
    AM_STD::debugLog("graphics Gamma %s", k_GammaNames[index]);
}

int AM_ViewMan::getGraphicsGamma() {
    const char* const stored = preferences.getPreference("AllViews", "Graphics Gamma", 0);
    if (!stored) {
        AM_STD::debugLog("ALERT! int\tAM_ViewMan::getGraphicsGamma() value undefined");
        return k_NeutralGamma;
    }
    const auto name = std::find(std::begin(k_GammaNames), std::end(k_GammaNames), std::string_view(stored));
    if (name != std::end(k_GammaNames))
        return static_cast<int>(name - std::begin(k_GammaNames));
    AM_STD::debugLog("ALERT! int\tAM_ViewMan::getGraphicsGamma() undefined value");
    return k_NeutralGamma;
}

void AM_ViewMan::setGraphicsValue(float value) {
    if (graphics)
        graphics->setValue(value);
}

// --- Controls above the others

void AM_ViewMan::addToControlOrder(AM_ViewControl* control, bool insert, bool extra) {
    // Taking the control out first keeps it from being listed twice, and also clears entries whose
    // control is gone before the size is checked.
    removeFromControlOrder(control);
    if (insert) {
        // Finds the first control of a higher level, so the new one comes after those of its own
        // level and is drawn over them. With levels 1, 5, 5, 9 a new 5 goes between the last 5 and
        // the 9.
        const auto place = std::find_if(controlOrder.begin(), controlOrder.end(), [&](auto& other) {
            return other && other->getOrderLevel() > control->getOrderLevel();
        });
        // When the list is full, a control that would go to the end is left out and
        // updateControlOrder isn't called. One that goes further down is inserted, and the last
        // entry drops out instead.
        if (place == controlOrder.end() && controlOrder.size() >= k_MaxOrderedControls)
            return;
        controlOrder.emplace(place, control);
        if (controlOrder.size() > k_MaxOrderedControls)
            controlOrder.pop_back();
    }
    control->updateControlOrder(controlOrder, insert, extra);
}

bool AM_ViewMan::removeFromControlOrder(AM_ViewControl* control) {
    const size_t before = controlOrder.size();
    std::erase_if(controlOrder, [&](auto& entry) { return entry.get() == control; });
    // Measured before the empty entries are erased, so the result tells only whether this control
    // was listed.
    const bool found = controlOrder.size() < before;
    std::erase_if(controlOrder, [](auto& entry) { return !entry; });
    return found;
}

int AM_ViewMan::getControlOrder(const AM_ViewControl* control) const {
    int position = 0;
    for (const ControlRef<AM_ViewControl>& entry : controlOrder) {
        if (entry.get() == control)
            return position;
        // Empty entries don't count, so the position is the one among the controls that still
        // exist.
        position += entry ? 1 : 0;
    }
    return -1;
}

void AM_ViewMan::suspendOrderedControls(bool on) {
    const int before = orderedSuspendCount;
    // Calls can be nested; the controls return when the count is back at 0. A surplus "off" stays
    // at 0.
    orderedSuspendCount = std::max(0, before + (on ? 1 : -1));
    // Only the step from or to 0 changes what is visible, so nested calls cause no repaint.
    if ((before == 0) != (orderedSuspendCount == 0))
        invalidate();
}
