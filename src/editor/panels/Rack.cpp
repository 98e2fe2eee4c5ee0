/*
 * Stacks its members from top to bottom and scrolls them when they don't fit. A member's layer
 * mask tells which units it belongs to, and shownUnits which units take up room. Commands,
 * scrolling and messages mostly change only shownUnits, scrollOffset and smoothing; the timer then
 * runs layoutMembers(), which moves the members step by step to their places, hides those out of
 * view and updates contentHeight. The order of the children is the order in the rack, so putting a
 * member on top means moving it to the front of that list.
 */
#include "editor/panels/Rack.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/OpenHeight.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/panels/Container.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>

const AM_ControlTypeInfo AM_View_Rack::typeInfo = {"Rack", 200, 400, 0, createControlOf<AM_View_Rack>};

// These slots follow the order of k_Colours, so a new colour needs the same place in both.
enum { Colour_Background, Colour_Border, Colour_ScrollBorder, Colour_ScrollBar };
static constexpr const char* k_Colours[] = {"Background", "Border", "ScrollBorder", "ScrollBar"};
static constexpr const char* k_Graphics[] = {"RackBackground"};

// GUI units
static constexpr float k_Margin = 6; // left of the members while there is no scroll bar
static constexpr float k_ScrollBarWidth = 12;
static constexpr float k_WheelStep = 30;
static constexpr float k_ShortWay = 10; // members go it in one step

// Unit 3 is sent as 0x103. receiveMessage() subtracts the tag again and leaves values outside this
// range to the base class.
static constexpr int k_RenameUnit = 0x100; // tag of a text entry, the unit added

// Units count from 0, but their default names from 1: unit 0 is "RackUnit 1".
AM_View_Rack::AM_View_Rack(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setContainer(true);
    for (int unit = 0; unit < k_MaxUnits; ++unit)
        unitNames[unit] = AM_STD::formatText("RackUnit %d", unit + 1);
    setupControl({.colours = k_Colours, .graphics = k_Graphics, .wantsTimer = true});
    setNumberedName("Rack");
}

// --- Units

int AM_View_Rack::findUnit(std::string_view name) const {
    return findNameIndex(unitNames, name);
}

const char* AM_View_Rack::getLayerName(int unit) const {
    return unit >= 0 && unit < k_MaxUnits ? unitNames[unit].c_str() : nullptr;
}

void AM_View_Rack::createLayer() {
    // With two layers the count goes to 3 and unit 2 is selected. When all units are taken,
    // nothing happens and the current one stays selected.
    if (numLayers < k_MaxUnits)
        selectLayer(++numLayers - 1);
}

void AM_View_Rack::selectLayer(int unit) {
    currentLayer = std::clamp(unit, 0, k_MaxUnits - 1);
    sendMessage(AM_Type_Control, AM_Message_LayerSwitched, currentLayer, nullptr);
    redraw();
}

// A mask with all bits set asks for a unit of its own. If none is free, the child joins the
// current unit, because createLayer() then leaves currentLayer as it is.
AM_ViewControl* AM_View_Rack::addControl(std::unique_ptr<AM_ViewControl> child, unsigned unitMask, bool relative) {
    if (unitMask == ~0u) {
        createLayer();
        unitMask = 1u << currentLayer;
    }
    AM_ViewControl* const added = AM_ViewControl::addControl(std::move(child), unitMask, relative);
    // A member of a hidden unit must not appear before its unit does. For the others,
    // layoutMembers() decides whether they are in view.
    if (visible && (unitMask & shownUnits))
        layoutMembers();
    else
        added->hide();
    return added;
}

void AM_View_Rack::changeVisibility(bool shows, unsigned layers, bool) {
    // The rack's own state changes only if it lies on one of the given layers. Its members follow
    // shownUnits, not those layers.
    if (getLayerMask() & layers) {
        if (visible && !shows)
            redraw();
        deselect();
        visible = shows;
    }
    showChildren(shownUnits);
    redraw();
}

void AM_View_Rack::unitCommand(std::string_view name, int command) {
    // Steps of three quarters of the way, until layoutMembers() finds nothing left to move and
    // goes back to 0.35.
    smoothing = 0.75f;
    const int unit = findUnit(name);
    if (unit < 0)
        return;
    switch (command) {
    case HideUnit:
        // Only the bit changes here: the next layout step hides the members and closes the gap.
        shownUnits &= ~(1u << unit);
        redraw();
        break;
    case ShowUnit:
        shownUnits |= 1u << unit;
        redraw();
        break;
    case SelectUnit:
        select(unitNames[unit]);
        bringIntoView(unit);
    }
}

// At most one unit is highlighted. The old one is switched off before selectedUnit is overwritten,
// since the message carries that string's buffer.
void AM_View_Rack::select(const std::string& unit) {
    if (unit == selectedUnit)
        return;
    if (!selectedUnit.empty())
        sendMessage(AM_Type_Control, AM_Message_Highlight, 0, selectedUnit.data());
    selectedUnit = unit;
    sendMessage(AM_Type_Control, AM_Message_Highlight, 1, selectedUnit.data());
}

void AM_View_Rack::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // Only these three messages have their data read as a unit name, because others use the
    // pointer differently. Null counts as an empty name, and -1 means no unit.
    const int unit =
        message == AM_Message_ModuleSwitched || message == AM_Message_Highlight || message == AM_Message_PlaceInRack
            ? findUnit(data ? static_cast<const char*>(data) : "")
            : -1;
    switch (message) {
    case AM_Message_ModuleSwitched:
        if (unit >= 0)
            unitCommand(unitNames[unit], value);
        break;
    case AM_Message_PaneEmbedToLayerReply:
        embedControl(*this, sender, static_cast<unsigned>(value), "AM_Message_PaneEmbedToLayerReply ");
        break;
    case AM_Message_TextInputEnded:
        if (value >= k_RenameUnit && value < k_RenameUnit + k_MaxUnits) {
            // The undo step has to be taken while the old name is still there.
            if (isInEditMode())
                getViewMan()->addSettingsUndo(*this, "rename unit");
            // The limit of 31 is the one that the text entry was started with.
            unitNames[value - k_RenameUnit] = cutText(static_cast<const char*>(data), 31);
            redraw();
            return;
        }
        break;
    case AM_Message_ViewInitialized:
        if (hideOnInit)
            hide();
        break;
    case AM_Message_Highlight:
        if (value >= 1 && unit >= 0)
            bringIntoView(unit);
        break;
    case AM_Message_PlaceInRack:
        // The sender's mask is replaced, not extended, so it leaves the units it was in.
        if (auto* const member = dynamic_cast<AM_ViewControl*>(sender); member && unit >= 0)
            member->setLayerMask(1u << unit);
        break;
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

// --- Layout

/// The height of the members in front of this one, or of all.
float AM_View_Rack::getHeightBefore(const AM_ViewControl* member) const {
    float height = 0;
    // Members of hidden units add nothing, as they take up no room in the rack.
    for (const AM_ViewControl* child = getFirstChildControl(); child && child != member;
         child = child->getNextControl())
        if (child->getLayerMask() & shownUnits)
            height += child->getBounds().height;
    return height;
}

// Does one step of the movement. The members aim at places that follow from scrollOffset and the
// heights in front of them, so the timer has to call this repeatedly until they arrive.
void AM_View_Rack::layoutMembers() {
    AM_ViewMan& viewMan = *getViewMan();
    // This is judged by the height from the previous pass, so the margin follows one step after
    // the content starts or ceases to fit.
    const bool fitted = contentHeight <= bounds.height;
    const float left = bounds.x + (fitted ? k_Margin : 0);
    const float previousHeight = contentHeight, previousOffset = scrollOffset;
    float height = 0;
    bool hasMoved = false;

    // The limit points to the rack's bounds and applies to the view manager, so it must be taken
    // back after the loop.
    viewMan.setInvalidateLimit(&bounds);
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl()) {
        bool shows = false;
        if (child->getLayerMask() & shownUnits) {
            const AM_Rect& box = child->getBounds();
            const float way = bounds.y + scrollOffset + height - box.y;
            // At a smoothing of 0.35 a member 100 units away moves 35, then 22 of the remaining
            // 65. From 10 units on it goes the rest at once, apart from a fraction of a unit;
            // otherwise the steps would get ever smaller.
            const float step = std::trunc(std::fabs(way) > k_ShortWay ? way * smoothing : way);
            if (left != box.x || step != 0) {
                child->moveBy(left - box.x, step);
                hasMoved = true;
            }
            shows = box.y <= bounds.y + bounds.height && box.y + box.height >= bounds.y;
            height += box.height;
        }
        if (child->isVisible(false) != shows)
            child->show(shows);
    }
    viewMan.setInvalidateLimit(nullptr);

    // A faster pace set by a command or by scrolling lasts until everything has arrived.
    if (!hasMoved)
        smoothing = 0.35f;
    contentHeight = height;
    // If the content has become shorter, the offset is raised so that no empty space stays below
    // it: 500 units in a rack of 300 allow no less than -200.
    scrollOffset = std::max(scrollOffset, std::min(bounds.height - height, 0.f));
    if (height <= bounds.height)
        scrollOffset = 0;
    const bool barChanges = !fitted && (height != previousHeight || scrollOffset != previousOffset);
    if (fitted != (height <= bounds.height) || barChanges)
        redraw(); // the scroll bar comes or goes, and the next step moves the members aside
}

/// Where they stand depends on what shows and has been scrolled: that is no part of the skin.
AM_Point AM_View_Rack::getPlaceInSkin(const AM_ViewControl& member) const {
    AM_Point place{0, 0};
    // Unlike getHeightBefore(), this counts members of hidden units too.
    for (const AM_ViewControl* child = getFirstChildControl(); child && child != &member;
         child = child->getNextControl())
        place.y += getOpenHeight(*child);
    return place;
}

void AM_View_Rack::timer() {
    if (visible)
        layoutMembers();
}

void AM_View_Rack::scrollTo(float offset) {
    // The inner minimum keeps the lower limit at or below 0. Without it, content shorter than the
    // rack would give std::clamp a lower limit above the upper one, which is undefined.
    scrollOffset = std::clamp(std::trunc(offset), std::min(bounds.height - contentHeight, 0.f), 0.f);
    redraw();
}

void AM_View_Rack::bringIntoView(int unit) {
    // Collected beforehand, because moveToFirst() changes the order of the list that the loop
    // walks through.
    std::vector<AM_ViewControl*> members;
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
        if (child->getLayerMask() & 1u << unit)
            members.push_back(child);

    if (autoScroll == ToTop) {
        // Of A and B, B goes to the front first and then A before it.
        for (auto member = members.rbegin(); member != members.rend(); ++member) // they keep their order
            (*member)->moveToFirst();
        scrollTo(0);
    } else if (autoScroll == IntoView) {
        // A unit may have been shown or hidden since the last layout step, and scrollTo() limits
        // the offset by this height.
        contentHeight = getHeightBefore(nullptr);
        for (const AM_ViewControl* const member : members) {
            const float top = getHeightBefore(member), height = member->getBounds().height;
            const bool isInside = top + scrollOffset >= 0 && top + scrollOffset + height <= bounds.height;
            // Centres the member: in a rack of 300 units, one that is 100 high and starts at 400
            // gives (300 - 100) / 2 - 400 = -300, which puts it at 100. scrollTo() still limits
            // this near the ends.
            if (!isInside && contentHeight > bounds.height)
                scrollTo((bounds.height - height) / 2 - top);
        }
    }
}

// --- What the user does

bool AM_View_Rack::mouseDown(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierSecondary) {
        ControlMenu menu(*this, point);
        // The two modes exclude each other, since both are values of autoScroll. Choosing the
        // ticked one turns scrolling off.
        const auto add = [&](const char* text, AutoScroll mode) {
            const bool isOn = autoScroll == mode;
            menu.addCheck(text, isOn, [this, mode, isOn] { autoScroll = isOn ? NoScroll : mode; });
        };
        add("auto scroll", IntoView);
        add("selected on top", ToTop);
        return menu.show();
    }
    pressY = point.y;
    pressOffset = scrollOffset;
    // A press elsewhere, or while there is no scroll bar, is not taken and returns false.
    const bool isOnScrollBar = point.x > bounds.x + bounds.width - k_ScrollBarWidth;
    if (!isOnScrollBar || contentHeight <= bounds.height)
        return false;
    smoothing = 1;
    return true;
}

void AM_View_Rack::mouseDrag(AM_Point point) {
    // With 600 units of content in a rack of 300, dragging down by 10 scrolls by 20. It is
    // reckoned from the press and not from the last move, so overshooting an end leaves no error
    // behind.
    if (bounds.height > 0)
        scrollTo(pressOffset - (point.y - pressY) * (contentHeight / bounds.height));
    // layoutMembers() resets this whenever the pointer rests, so each move has to set it again for
    // the members to follow without delay.
    smoothing = 1;
}

void AM_View_Rack::mouseWheel(int steps, int) {
    if (contentHeight <= bounds.height)
        return;
    scrollTo(scrollOffset + static_cast<float>(steps) * k_WheelStep);
    smoothing = 1;
    getViewMan()->deferCall(this); // what comes under the pointer doesn't get the next step
}

// --- Menus

void AM_View_Rack::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    if (getViewMan()->getSelectedControl()) {
        menu.addSeparator();
        menu.add(
            "embed to Layer", [this] { embedSelection(*this); }, menu.addSubMenu("Selection"));
    }
    menu.addSeparator();
    // The unit is copied into the action, so the entry renames the unit it names even if another
    // becomes current meanwhile.
    menu.add("rename " + unitNames[currentLayer], [this, unit = currentLayer] {
        getViewMan()->startTextInput(this, 31, unitNames[unit], k_RenameUnit + unit, false);
    });
    menu.addSeparator();
    menu.addSwitch("movable", movable);
    menu.addSwitch("hideOnInit", hideOnInit);
}

// --- Drawing. Members are cut off at the rack's edges.

void AM_View_Rack::drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) {
    // The clip lasts as long as this object, so it must be created before the members are drawn.
    // layoutMembers() hides only those wholly outside, and the rest can stick out.
    const BoundsClip clip(*this, context);
    AM_ViewControl::drawWithChildren(context, dirty, drawSelf, drawOverlays);
}

void AM_View_Rack::drawAll(AM_Context& context) {
    const BoundsClip clip(*this, context);
    AM_ViewControl::drawAll(context);
}

void AM_View_Rack::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, Colour_Background, bounds);
    const auto frame = [&](int slot, const AM_Rect& rect) {
        if (const AM_Colour* const colour = getColour(slot)) {
            context.setPaintColour(colour);
            context.drawRect(rect, 0.8f);
        }
    };
    const float x = bounds.x + 0.5f, y = bounds.y + 0.5f;
    frame(Colour_Border, {x, y, bounds.width - 1, bounds.height - 1});
    const float barLeft = x + bounds.width - k_ScrollBarWidth;
    frame(Colour_ScrollBorder, {barLeft, y, k_ScrollBarWidth, bounds.height - 1});
    // The bar shows the visible share: 300 of 600 units make it about half as long as the track.
    // As scrollOffset is negative, subtracting it moves the bar down, here by 75 units at an
    // offset of -150.
    if (bounds.height < contentHeight) {
        const float shown = bounds.height / contentHeight;
        fillWithColour(*this, context, Colour_ScrollBar,
                       {barLeft + 1, y + 1 - shown * scrollOffset, k_ScrollBarWidth - 2, (bounds.height - 3) * shown});
    }
}

void AM_View_Rack::drawEditOverlay(AM_Context& context) {
    AM_ViewControl::drawEditOverlay(context);
    if (isInEditMode())
        drawContainerName(*this, context);
}

// --- Skin text

void AM_View_Rack::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    addLayerRows(rows, unitNames);
    // The rows get the addresses of these fields, so they must not be used after the rack is gone.
    rows.insert(rows.end(), {{"movable", &movable, false}, {"hideOnInit", &hideOnInit, false}});
}
