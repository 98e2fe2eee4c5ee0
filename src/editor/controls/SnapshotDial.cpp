/*
 * Switches a group of parameters between steps, and copies, pastes or interpolates their values
 * from step to step. Each entry names a parameter and an alias, and the distance between them
 * leads from one step's parameter to the next one's. The outer ring selects steps, by which the
 * other controls are told to shift to that step's parameters. The inner part turns a continuous
 * position, and this selects steps too when `autoSelect` is on. Values are read through the
 * interface and set through the view manager; only the copied ones are kept here, in the entries.
 */
#include "editor/controls/SnapshotDial.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous}, meterKinds[] = {AM_Param_Meter};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "SnapshotDial Value", valueKinds},
                                                  {1, "Snapshot Meter", meterKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Value"};
enum { k_Background, k_Border };
constexpr const char* graphicSlots[] = {"SnapshotDialBackground", "SnapshotDialValue", "SelectCirc", "DialCirc",
                                        "DialHighlite",           "DialDownlite",      "DialMeter"};
// These index `graphicSlots`, so both lists must keep the same order.
enum { k_BackGraphic, k_ValueGraphic, k_SelectCirc, k_DialCirc, k_Highlite, k_Downlite, k_Meter };

// At 8 steps, 42 units of vertical movement make one step.
constexpr float fullTurn = 336;    // units of the pointer's way
constexpr float innerPart = 0.65f; // of the radius; the ring lies outside
constexpr float defaultSteps = 8;
constexpr int aliasChoices = 32;

// Refuses null as well, so callers can hand on a failed search.
bool counts(const AM_ParamInfo* parameter) {
    return parameter && parameter->kind() < AM_Param_Complex;
}

} // namespace

const AM_ControlTypeInfo AM_View_SnapshotDial::typeInfo = {"SnapshotDial", 129, 129, 0,
                                                           createControlOf<AM_View_SnapshotDial>};

AM_View_SnapshotDial::AM_View_SnapshotDial(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds) {
    setNumberedName("SnapshotDial");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

// --- Values

void AM_View_SnapshotDial::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // A maximum below 1 can't divide the circle, so 8 steps are used. A null parameter leaves the
    // number as it was.
    if (port == 0 && parameter)
        numSnapSots = parameter->maxValue >= 1 ? parameter->maxValue : defaultSteps;
    AM_ViewControl::connectParameterPort(port, parameter);
}

std::optional<AM_ParameterValue> AM_View_SnapshotDial::getPortParameterData(int port) const {
    return port == 0 ? position : meterValue;
}

void AM_View_SnapshotDial::setParameterValue(int port, const AM_ParameterValue& newValue) {
    (port == 0 ? position : meterValue) = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

void AM_View_SnapshotDial::timer() {
    const AM_ParamInfo* const meter = getParamInfo(1);
    if (!meter)
        return;
    const AM_ParameterValue now = getInterface().getParameterValue(meter->ParamID);
    // Differences up to a hundredth are ignored, so a trembling meter doesn't set the value on
    // each tick.
    if (std::fabs(now.number() - meterValue) > 0.01f)
        setParameterValue(1, now);
}

// With parameter 40 and alias 52, step 0 gives 40, step 1 gives 52 and step 2 gives 64. An entry
// without a parameter gives 0, which stands for none.
int AM_View_SnapshotDial::getStepParameter(int entry, int step) const {
    const Entry& each = entries[entry];
    return each.parameter > 0 ? each.parameter + (each.alias - each.parameter) * step : 0;
}

const AM_ParamInfo* AM_View_SnapshotDial::findStepParameter(const Entry& entry, int step) const {
    // The index comes from the address, so `entry` must be a reference into `entries`; a copy
    // would give a meaningless one.
    const int index = getStepParameter(static_cast<int>(&entry - entries.data()), step);
    // Step 0 is the parameter itself and needs no alias; without one the other steps have no
    // parameter.
    const bool exists = index > 0 && (step == 0 || entry.alias > 0);
    const AM_ParamInfo* const parameter = exists ? getInterface().getParameterInfo(index, false) : nullptr;
    return counts(parameter) ? parameter : nullptr;
}

/// Every control that shows a parameter of the group turns to the step's copy of it.
void AM_View_SnapshotDial::selectStep(int step) {
    currentStep = step;
    for (const Entry& entry : entries) {
        // Parameter 40 with alias 52 gives 36 at step 3. Step 0 gives 0 and so brings the controls
        // back to the parameter itself. Negative distances, as from a missing alias, are not sent.
        int offset = (entry.alias - entry.parameter) * step;
        if (entry.parameter >= 0 && offset >= 0)
            sendMessage(AM_Type_Control, AM_Message_ParameterOffset, entry.parameter, &offset);
    }
    redraw();
}

// --- What the user does

bool AM_View_SnapshotDial::isOnRing(AM_Point point) const {
    // On a dial 129 wide, the ring begins about 42 units from the centre. It has no outer limit,
    // so the corners belong to it.
    return (point - bounds.getCentre()).length() / (bounds.width / 2) > innerPart;
}

/// Step 0 is at the top, the others follow clockwise.
int AM_View_SnapshotDial::getStepAt(AM_Point point) const {
    // Swapping the arguments of atan2 measures the angle from the vertical, and adding pi brings
    // it to 0 to 1 turns. A point straight to the right gives 0.25, which is step 2 of 8. Just
    // left of the top, 0.97 * 8 + 0.5 is cut to 8, and the remainder makes it step 0.
    const AM_Vec2 toCentre = bounds.getCentre() - point;
    const float turn =
        (std::atan2(toCentre.x, -toCentre.y) + std::numbers::pi_v<float>) / (2 * std::numbers::pi_v<float>);
    return static_cast<int>(turn * numSnapSots + 0.5f) % getNumSteps();
}

bool AM_View_SnapshotDial::mouseDown(AM_Point point, int modifiers) {
    const bool isSecondary = modifiers & platform::ModifierSecondary;
    // The ring is settled completely in this branch: a plain press selects a step without turning
    // the position, and no drag follows.
    if (isOnRing(point)) {
        const int step = getStepAt(point);
        if (isSecondary) {
            ControlMenu menu(*this, point);
            menu.add("copy", [this, step] { copy(step); });
            if (hasScrapBook)
                menu.add("paste", [this, step] { paste(step); });
            // Two different steps split the circle into two arcs, and each item fills one. With
            // step 2 current and step 5 pressed, the first fills 3 and 4, the second 6, 7, 0 and
            // 1.
            if (step != currentStep) {
                menu.add("interpolate <-", [this, step] {
                    AM_STD::debugLog("interpolate Snapshotdial counter clockwise %d - %d", currentStep, step);
                    interpolate(currentStep, step);
                });
                menu.add("interpolate ->", [this, step] {
                    AM_STD::debugLog("interpolate Snapshotdial clockwise %d - %d", currentStep, step);
                    interpolate(step, currentStep);
                });
            }
            return menu.show();
        }
        if (step != currentStep)
            selectStep(step);
        return false;
    }
    if (isSecondary) {
        ControlMenu menu(*this, point);
        menu.addSwitch("AutoSelect", autoSelect);
        collectPortParameters(menu);
        addAssignMenu(menu);
        return menu.show();
    }
    // Only a plain press on the inner part gets here and begins a drag.
    takeHold(0);
    beginDrag(point.y);
    return true;
}

/// The way counts from here: the parameter keeps only hundredths, and steps by the pixel would lose the rest.
void AM_View_SnapshotDial::beginDrag(float y) {
    pressY = lastDragY = y;
    pressPosition = position;
}

void AM_View_SnapshotDial::turnTo(float place) {
    // Turning past either end goes round: with 8 steps, -0.5 becomes 7.5. Exactly 8 is left as it
    // is, and the remainder below counts it as step 0.
    if (place < 0 || place > numSnapSots)
        place -= std::floor(place / numSnapSots) * numSnapSots;
    // The nearest step is selected, so the change comes halfway between two: 2.5 already belongs
    // to step 3.
    if (const int step = static_cast<int>(place + 0.5f) % getNumSteps(); autoSelect && step != currentStep)
        selectStep(step);
    setPortValue(0, place);
}

void AM_View_SnapshotDial::mouseDrag(AM_Point point) {
    // Only the height counts, so sideways movement sends nothing. Upwards raises the position.
    if (std::exchange(lastDragY, point.y) != point.y)
        turnTo(pressPosition + (pressY - point.y) * numSnapSots / fullTurn);
}

void AM_View_SnapshotDial::mouseWheel(int steps, int modifiers) {
    const bool isFine = modifiers & platform::ModifierShift;
    // One whole step for each wheel step; with Shift, as much as one unit of a drag.
    turnTo(position + static_cast<float>(steps) * (isFine ? numSnapSots / fullTurn : 1));
    // Moves the start of the count, so that a drag under way goes on from the new position instead
    // of jumping back.
    beginDrag(lastDragY);
}

void AM_View_SnapshotDial::mouseDoubleClick(AM_Point point, int modifiers) {
    // Turns the position to the pressed step. On the inner part, the usual double click applies.
    if (isOnRing(point))
        setPortValue(0, static_cast<float>(getStepAt(point)));
    else
        AM_ViewControl::mouseDoubleClick(point, modifiers);
}

// --- The scrap book

void AM_View_SnapshotDial::copy(int step) {
    AM_STD::debugLog("copy Snapshotdial");
    for (Entry& entry : entries) {
        const AM_ParamInfo* const parameter = findStepParameter(entry, step);
        // Entries without a parameter at this step are marked, so that paste passes them over and
        // a value from an earlier copy isn't used.
        entry.isCopied = parameter;
        if (parameter)
            entry.copied = getInterface().getParameterValue(parameter->ParamID).number();
    }
    hasScrapBook = true;
}

// Writes into the target step's own parameters, so values copied from one step arrive at another.
// Entries that lack either the copy or the parameter there are left alone.
void AM_View_SnapshotDial::paste(int step) {
    AM_STD::debugLog("paste Snapshotdial");
    for (const Entry& entry : entries)
        if (const AM_ParamInfo* const parameter = findStepParameter(entry, step); parameter && entry.isCopied)
            getViewMan()->setParameter(*parameter, entry.copied);
}

/// The steps between two others get what lies between these, clockwise.
void AM_View_SnapshotDial::interpolate(int start, int end) {
    const int count = static_cast<int>(numSnapSots + 0.5f);
    // Puts the end after the start on an unrolled circle. From 6 to 1 of 8, the end becomes 9, and
    // the steps between are 7 and 8, which the remainder turns into 7 and 0.
    if (end < start)
        end += count;
    // Also catches equal steps, where the division below would be by zero.
    if (end - start <= 1) {
        AM_STD::debugLog("two adjacent steps, nothing to interpolate");
        return;
    }
    const auto getStepValue = [&](const Entry& entry, int step) -> std::optional<float> {
        const AM_ParamInfo* const parameter = findStepParameter(entry, step % count);
        return parameter ? std::optional(getInterface().getParameterValue(parameter->ParamID).number()) : std::nullopt;
    };
    for (int k = 1; k < end - start; k++) {
        // From step 6 to 1 the factors are 1/3 and 2/3, so values 0 and 30 at the ends give 10 and
        // 20 between them.
        const float factor = static_cast<float>(k) / static_cast<float>(end - start);
        AM_STD::debugLog("interpolating for step %d with factor %f", (start + k) % count, factor);
        for (const Entry& entry : entries) {
            const AM_ParamInfo* const parameter = findStepParameter(entry, (start + k) % count);
            const std::optional<float> from = getStepValue(entry, start), to = getStepValue(entry, end);
            // An entry is changed only if it has a parameter at both ends and at the step between.
            if (parameter && from && to)
                getViewMan()->setParameter(*parameter, *from + (*to - *from) * factor);
        }
    }
}

// --- Menus

void AM_View_SnapshotDial::buildContextMenu(ControlMenu& menu) {
    AM_View_Interface& interface = getInterface();
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    // A full list offers no more parameters, but its entries can still be removed or changed.
    if (entries.size() < k_MaxEntries) {
        const int addMenu = menu.addSubMenu("add SnapShotParam");
        int module = -1, moduleMenu = 0;
        for (int i = 0; i < interface.getNumParameters(false); i++) {
            const AM_ParamInfo* const parameter = interface.getParameterInfo(i, false);
            if (!parameter || parameter->has(AM_ParamFlag_Hidden))
                continue;
            // A submenu begins wherever the module changes, so a module gets a single one only if
            // its parameters follow one another.
            if (parameter->moduleIndex != module) {
                module = parameter->moduleIndex;
                const AM_ObjectNameRecord* const record = interface.getModule(module);
                moduleMenu = menu.addSubMenu(record ? record->longName : "", addMenu);
            }
            menu.add(
                parameter->name, [this, i] { entries.push_back({i}); }, moduleMenu);
        }
    }
    if (entries.empty())
        return;

    const int removeMenu = menu.addSubMenu("remove SnapShotParam"), aliasMenu = menu.addSubMenu("set AliasParam");
    for (int e = 0; e < std::ssize(entries); e++) {
        const AM_ParamInfo* const base = interface.getParameterInfo(entries[e].parameter, false);
        if (!base)
            continue;
        // The entry is searched again by this number when the item is chosen, instead of holding a
        // reference into the vector.
        const int first = base->ParamID;
        menu.add(
            base->name,
            [this, first] {
                // The last entry takes the place of the removed one, which is quick but changes
                // the order, and with it the ids under which the properties list them. If a
                // parameter was added twice, the first goes.
                const auto removed = std::find_if(entries.begin(), entries.end(),
                                                  [&](const Entry& entry) { return entry.parameter == first; });
                if (removed == entries.end())
                    return;
                *removed = entries.back();
                entries.pop_back();
            },
            removeMenu);
        const int subMenu = menu.addSubMenu(base->name, aliasMenu);
        // The choices begin with the parameter itself, which makes the distance 0 and lets all
        // steps share it. Numbers without a parameter are left out.
        for (int i = first; i < first + aliasChoices; i++)
            if (const AM_ParamInfo* const parameter = interface.getParameterInfo(i, false))
                menu.addCheck(
                    parameter->name, i == entries[e].alias, [this, e, i] { getEntry(e).alias = i; }, subMenu);
    }
}

// --- Drawing and the skin

void AM_View_SnapshotDial::draw(AM_Context& context) {
    paintGraphic(*this, context, k_BackGraphic, 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    for (int i = 0; i < getNumSteps(); i++)
        paintGraphic(*this, context, k_SelectCirc, static_cast<float>(i) / numSnapSots);
    // The current step is left out here and gets its own graphic below.
    for (int i = 0; i < getNumSteps(); i++)
        if (i != currentStep)
            paintGraphic(*this, context, k_Highlite, static_cast<float>(i) / numSnapSots);
    paintGraphic(*this, context, k_Meter, meterValue / numSnapSots);
    // Divided by one less than the circles are, so the last step reaches the full 1: step 7 of 8
    // gives 7 / 7. With a single step the division would be by zero.
    paintGraphic(*this, context, k_Downlite, numSnapSots > 1 ? static_cast<float>(currentStep) / (numSnapSots - 1) : 0);
    paintGraphic(*this, context, k_DialCirc, position / numSnapSots);
}

AM_View_SnapshotDial::Entry& AM_View_SnapshotDial::getEntry(int id) {
    // Grows the list up to the wanted id, with default entries in any gap. This may move the
    // entries, so references taken earlier no longer hold.
    if (id >= std::ssize(entries))
        entries.resize(id + 1);
    return entries[id];
}

void AM_View_SnapshotDial::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // Parameters are said like "VCF0:Cut".
    const auto add = [&](const char* name, int id, int Entry::*member) {
        const auto getText = [this, id, member]() -> std::string {
            // Reads without getEntry, so listing the rows for unused ids doesn't create entries.
            const int index = id < std::ssize(entries) ? entries[id].*member : 0;
            const AM_ParamInfo* const info = index > 0 ? getInterface().getParameterInfo(index, false) : nullptr;
            const AM_ObjectNameRecord* const module = info ? getInterface().getModule(info->moduleIndex) : nullptr;
            return module ? AM_STD::formatText("%s:%s", module->shortId, info->shortName) : "";
        };
        const auto setText = [this, id, member](std::string_view text) {
            // Without a colon the whole text is the module and the parameter stays empty. The
            // limits keep `substr` from starting beyond the end, which would throw. Either name is
            // cut after 15 characters.
            const size_t colon = std::min(text.find(':'), text.size());
            const std::string module(text.substr(0, std::min(colon, size_t{15})));
            const std::string parameter(text.substr(std::min(colon + 1, text.size()), 15));
            const AM_ParamInfo* const info = getInterface().findParameter(module.c_str(), parameter.c_str());
            // An unknown or empty name gives -1, but the entry is created all the same;
            // settingsChanged clears such ones from the end.
            getEntry(id).*member = info ? info->ParamID : -1;
        };
        rows.push_back({name, getText, setText, {.id = id, .isEntry = true}});
    };
    // There are rows for every possible id, so that skin lines can fill entries that don't exist
    // yet.
    for (int id = 0; id < k_MaxEntries; id++) {
        add("s_parameter", id, &Entry::parameter);
        add("s_offset", id, &Entry::alias);
    }
}

void AM_View_SnapshotDial::settingsChanged() {
    // Only empty entries at the end go. One in the middle stays, because removing it would shift
    // the ids of those after it.
    while (!entries.empty() && entries.back().parameter < 0 && entries.back().alias < 0)
        entries.pop_back();
}
