/*
 * Handles the parameters, the mouse and the menu of a step graph. The steps live in a StepPattern:
 * a gesture or menu entry changes it, and sendSteps then sends all values as one data block.
 * Values from outside come in through setParameterValue, while timer fetches the played step or,
 * in wave mode, the moving value. A mouse gesture runs from mouseDown, which picks the drag mode
 * and notes press and last, through mouseDrag to mouseUp, which clears the mode. The clipboard and
 * the choice for dragging with Alt are shared by all step views.
 */
#include "editor/editors/GenericStep.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/DataBlock.h"
#include "editor/editors/Limits.h"
#include "foundation/Format.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <functional>
#include <utility>

namespace {

constexpr int blockKinds[] = {AM_Param_Data}, meterKinds[] = {AM_Param_Meter}, numberKinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Steps", blockKinds},     {1, "Meter", meterKinds},
                                                  {2, "NumSteps", numberKinds}, {3, "StepMode", numberKinds},
                                                  {4, "WaveMode", meterKinds},  {5, "WaveVal", meterKinds}};
// Must follow the indices in portTable, as these names are used wherever a port is meant.
enum { k_Steps, k_Meter, k_NumSteps, k_StepMode, k_WaveMode, k_WaveVal };
constexpr const char* colourSlots[] = {"Background", "Border", "Dot", "Line", "Text", "SelectDot", "Meter"};
constexpr const char* graphicSlots[] = {"Background"};

// Of all windows, which can have threads of their own
SharedClipboard<StepPattern::Values> stepClipboard;
std::atomic<StepDraw> altDraw{StepDraw::Erase}; // what a drag with Alt does

} // namespace

const AM_ControlTypeInfo AM_View_GenericStep::typeInfo = {"GenericStep", 132, 68, k_LabelBelow,
                                                          createControlOf<AM_View_GenericStep>};

AM_View_GenericStep::AM_View_GenericStep(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds), tools(viewMan->share<Tools>()) {
    setNumberedName("GenericStep");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
    // The choice is shared, so a new view sets it back to erasing for the others as well.
    altDraw = StepDraw::Erase;
    // Random steps between -1 and 1 fill the graph until a block arrives: 0.75 from the generator
    // becomes 0.5.
    for (float& value : pattern.values)
        value = 2 * tools->random() - 1;
}

// --- Parameters

void AM_View_GenericStep::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // A parameter whose block can't hold the pattern is not connected, and mouseDown then refuses
    // to edit.
    if (port == k_Steps && !canHoldBlock(getName(), parameter, sizeof pattern.values))
        return;
    AM_ViewControl::connectParameterPort(port, parameter);
    // Read after the base class has made the connection, so that the new parameter is seen here.
    const AM_ParamInfo *const steps = getParamInfo(k_Steps), *const number = getParamInfo(k_NumSteps);
    // A maximum between 17 and 31 means that the parameter is an index into a table of counts;
    // otherwise its value is the count itself.
    isCountMapped = number && number->maxValue > 16 && number->maxValue < 32;
    // Fetches the current count at once instead of waiting for a change. Without a count parameter
    // the size of the block decides: 128 bytes / 4 = 32 steps.
    if (number && port == k_NumSteps)
        setParameterValue(k_NumSteps, getInterface().getParameterValue(number->ParamID));
    else if (steps && !number)
        pattern.setCount(steps->capacity() / static_cast<int>(sizeof(float)));
}

void AM_View_GenericStep::setParameterValue(int port, const AM_ParameterValue& value) {
    const int number = truncate(value.number());
    if (port == k_Steps) {
        // Needed to tell new values from those this view has just sent. If they come back
        // unchanged, the backup stays as it was at the press, and a drag keeps its starting point.
        const StepPattern::Values before = pattern.values;
        readBlock(pattern.values, value);
        pattern.limitValues();
        if (pattern.values != before) // a drag under way goes on with the new preset's
            pattern.backUp();
    } else if (port == k_NumSteps)
        pattern.setCount(isCountMapped ? StepPattern::getMappedCount(number) : number);
    else if (port == k_StepMode)
        stepMode = number;
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_GenericStep::sendSteps() {
    setPortValue(k_Steps, makeBlock(pattern.values, getParamInfo(k_Steps)));
}

void AM_View_GenericStep::sendParameterValue(int port, const AM_ParameterValue& value) {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    if (port != k_Steps || !parameter)
        return AM_ViewControl::sendParameterValue(port, value);
    getViewMan()->setParameter(*parameter, value);
    // A drag can leave the graph, so the step is limited before it is used as an index. This needs
    // a count of at least 1.
    const int step = std::clamp(last.step, 0, pattern.getCount() - 1);
    // Shown counting from 1 and in percent: step 4 with a value of 0.25 gives "#5=25.00".
    getViewMan()->showInfo(*parameter, "Step Value",
                           AM_STD::formatText("#%d=%.2f", step + 1, pattern.values[static_cast<size_t>(step)] * 100));
}

void AM_View_GenericStep::timer() {
    if (!isVisible())
        return;
    // Doesn't check for a parameter, so it may be called only for a connected port; the calls
    // below test that first.
    const auto read = [&](int port) { return getInterface().getParameterValue(getParamInfo(port)->ParamID).number(); };
    // Redraws only when something has changed, so that an idle view costs no drawing.
    const auto update = [&](auto& member, auto value) {
        if (member != value) {
            member = value;
            redraw();
        }
    };
    // Without a "WaveMode" parameter the steps are always shown.
    update(showsSteps, !getParamInfo(k_WaveMode) || truncate(read(k_WaveMode)) != 0);
    const AM_ParamInfo* const meter = getParamInfo(k_Meter);
    if (showsSteps) {
        // -1 stands for no played step. A reading above the meter's maximum is replaced by its
        // minimum.
        const float value = meter ? read(k_Meter) : -1;
        update(meterStep, truncate(meter && value > meter->maxValue ? meter->minValue : value));
        if (getParamInfo(k_Steps))
            return;
    }
    // Movements of up to 0.002 of the width are ignored, as they would hardly show: that is one
    // unit in a graph 500 wide.
    if (meter && std::fabs(wave.position - read(k_Meter)) > 0.002f)
        update(wave.position, read(k_Meter));
    // Causes no redraw by itself; the new value is there for the next one.
    if (getParamInfo(k_WaveVal))
        wave.value = read(k_WaveVal);
}

// --- Steps and points

/// Whole units, as long as there is one for each step.
float AM_View_GenericStep::getStepWidth() const {
    // At the default size the graph is 132 - 10 = 122 wide. 16 steps would be 7.625 each and get
    // 7, which leaves 10 units free on the right; 128 steps keep their exact 0.95.
    const float exact = getGraph().width / static_cast<float>(pattern.getCount());
    // The lower limit keeps the width above zero in a view without room, since pointToStep divides
    // by it.
    return exact >= 1 ? std::trunc(exact) : std::max(exact, 0.001f);
}

AM_Point AM_View_GenericStep::stepToPoint(int step) const {
    const AM_Rect graph = getGraph();
    const float value = pattern.values[static_cast<size_t>(std::clamp(step, 0, StepPattern::k_MaxSteps - 1))];
    return {graph.x + static_cast<float>(step) * getStepWidth(), graph.getCentre().y - graph.height / 2 * value};
}

// The reverse of stepToPoint. Results may lie outside the steps and outside -1 to 1, so callers
// have to limit them; the bounds here just prevent a division by zero and huge values.
StepPoint AM_View_GenericStep::pointToStep(AM_Point point) const {
    const AM_Rect graph = getGraph();
    return {truncate((point.x - graph.x) / getStepWidth()),
            limit((graph.getCentre().y - point.y) / std::max(graph.height / 2, 0.5f), -1e6f, 1e6f)};
}

/// Lines have their corners where the steps begin: the nearest one counts.
StepPoint AM_View_GenericStep::findStep(AM_Point point) const {
    // Half a step is added before the fraction is cut off: with steps 8 wide, x = 6 becomes 10 and
    // means step 1 instead of 0.
    return pointToStep(stepMode == Lines ? AM_Point{point.x + getStepWidth() / 2, point.y} : point);
}

// --- The mouse

/// A thin bar that is played can be caught beside it, too.
bool AM_View_GenericStep::isNearMeterStep(StepPoint point) const {
    // Also guards the index below, as meterStep is -1 when nothing is played.
    if (!pattern.isVisible(meterStep))
        return false;
    const float value = pattern.values[static_cast<size_t>(meterStep)];
    // Below a width of 6 the pointer may be up to 4 steps away, but has to be within 0.5 of the
    // bar's value.
    return getStepWidth() < 6 ? std::abs(point.step - meterStep) < 5 && std::fabs(point.value - value) < 0.5f
                              : point.step == meterStep;
}

bool AM_View_GenericStep::mouseDown(AM_Point point, int modifiers) {
    if (!showsSteps || !getParamInfo(k_Steps))
        return false;
    if (modifiers & platform::ModifierSecondary)
        return showMenu(point);
    grabbedStep = -1;
    press = last = findStep(point);

    // Shift is tested before Control and Alt and changes only the selection, so no backup is made.
    // Whether the pressed step is already selected decides if the whole drag adds or removes
    // steps.
    if (modifiers & platform::ModifierShift) {
        dragMode = Drag::Select;
        if (!pattern.isSelectionActive)
            pattern.selectOnly(press.step);
        else if (pattern.isSelected(press.step)) {
            pattern.selectRange(press.step, press.step, false);
            dragMode = Drag::Deselect;
        } else
            pattern.selectRange(press.step, press.step, true);
        redraw();
        return true;
    }
    // Has to come before the first change, since mouseDrag puts unselected steps back from this
    // copy.
    pattern.backUp();
    if (modifiers & (platform::ModifierControl | platform::ModifierAlt)) {
        // Control wins if both keys are held. A line and erasing take effect with the press
        // itself; the other ways to alter wait for the pointer to move.
        dragMode = modifiers & platform::ModifierControl ? Drag::Line : Drag::Alter;
        if (dragMode == Drag::Line || altDraw == StepDraw::Erase)
            mouseDrag(point);
        return true;
    }
    dragMode = Drag::Draw;
    // Holds on to the bar that was played at the press, even when playback has moved on. press
    // keeps the pointer's own step, which the click test in mouseUp needs.
    if (stepMode == Bars && isNearMeterStep(press))
        last.step = grabbedStep = meterStep;
    // A press outside the selection changes no value yet: released on the same step, it drops the
    // selection.
    if (pattern.isSelectionActive && !pattern.isSelected(last.step)) {
        isClickPending = true;
        return true;
    }
    const float value = limit(last.value, -1, 1);
    if (pattern.isVisible(last.step) && pattern.values[static_cast<size_t>(last.step)] != value) {
        pattern.set(last.step, value);
        sendSteps();
    }
    return true;
}

void AM_View_GenericStep::mouseDrag(AM_Point point) {
    StepPoint now = findStep(point);
    // Compared before now.step is replaced by the grabbed bar, so it is the pointer's real
    // movement that ends the click.
    if (now.step != press.step)
        isClickPending = false;
    if (dragMode == Drag::Draw) {
        if (grabbedStep >= 0)
            now.step = grabbedStep;
        // Takes the previous place as well as the new one, so that steps skipped by a fast pointer
        // can be covered.
        pattern.drawTo(last, now);
    } else {
        // These modes span from the press to the pointer, so a pointer beside the graph counts as
        // its first or last step.
        now.step = std::clamp(now.step, 0, pattern.getCount() - 1);
        if (dragMode == Drag::Line)
            pattern.drawLine(press, now);
        else if (dragMode == Drag::Alter)
            pattern.alter(altDraw, press, now);
        else
            pattern.selectRange(press.step, now.step, dragMode == Drag::Select);
    }
    last = now;
    pattern.limitValues();
    // Selecting leaves the values alone, and its press made no backup, so restoring here could
    // bring back older steps.
    if (dragMode != Drag::Select && dragMode != Drag::Deselect)
        pattern.restoreUnselectedSteps();
    sendSteps();
}

void AM_View_GenericStep::mouseUp(AM_Point point) {
    // Once the last step has been deselected the selection has to be switched off; otherwise every
    // step would count as unselected and be locked against drawing.
    if (dragMode == Drag::Deselect)
        pattern.isSelectionActive =
            std::find(pattern.selected.begin(), pattern.selected.end(), true) != pattern.selected.end();
    if (isClickPending && findStep(point).step == press.step)
        pattern.isSelectionActive = false;
    dragMode = Drag::Draw;
    isClickPending = false;
    redraw();
}

// --- Menus

bool AM_View_GenericStep::showMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    // Wraps a change in the order all of them need: back up, change, then send the block. Entries
    // that touch only the selection are added without it.
    const auto addChange = [&](const std::string& text, std::function<void(StepPattern&)> change, int subMenu = 0) {
        menu.add(
            text,
            [this, change = std::move(change)] {
                pattern.backUp();
                change(pattern);
                sendSteps();
            },
            subMenu);
    };

    menu.add("copy", [this] { stepClipboard.store(pattern.getVisible()); });
    // Offered if there is something to paste when the menu opens. The clipboard is read again when
    // the entry is chosen, and the steps stay as they are if it is empty by then.
    if (stepClipboard.load())
        addChange("paste", [](StepPattern& steps) { steps.values = stepClipboard.load().value_or(steps.values); });
    menu.addSeparator();
    const int shapes = menu.addSubMenu("shapes");
    // The position in the list is cast to StepPattern::Shape, so the names must keep the order of
    // that enum. Each entry captures its own copy, as the counter moves on.
    for (int shape = 0; const char* const name : {"ramp", "triangle", "sine", "cosine", "root", "quadric"}) {
        addChange(
            name, [shape](StepPattern& steps) { steps.fill(static_cast<StepPattern::Shape>(shape)); }, shapes);
        ++shape;
    }
    menu.addSeparator();
    const int draws = menu.addSubMenu("alt-draw");
    // The order must match StepDraw in the same way. The check mark shows the choice shared by all
    // views.
    for (int i = 0; const char* const name : {"erase", "scale", "shift", "warp", "fine"}) {
        const auto draw = static_cast<StepDraw>(i++);
        menu.addCheck(
            name, draw == altDraw, [draw] { altDraw = draw; }, draws);
    }
    const int selection = menu.addSubMenu("selection");
    if (pattern.isSelectionActive) {
        menu.add(
            "deselect", [this] { pattern.deselect(); }, selection);
        menu.add(
            "invert", [this] { pattern.invertSelection(); }, selection);
        menu.add(
            "shift left", [this] { pattern.shiftSelection(true); }, selection);
        menu.add(
            "shift right", [this] { pattern.shiftSelection(false); }, selection);
    }
    // The distance starts at 2 and grows with the names, so "select every 3rd" passes 3.
    for (int distance = 2; const char* const name : {"select every 2nd", "select every 3rd", "select every 4th"}) {
        menu.add(
            name, [this, distance] { pattern.selectEvery(distance); }, selection);
        ++distance;
    }

    addChange("reverse", &StepPattern::reverse);
    addChange("invert", &StepPattern::invert);
    addChange("randomize", [this](StepPattern& steps) { steps.randomise([this] { return tools->random(); }); });
    addChange("soften", &StepPattern::soften);
    addChange("normalize", &StepPattern::normalise);
    addChange("make unipolar", &StepPattern::makeUnipolar);
    addChange("straighten", &StepPattern::straighten);
    addChange("reset", &StepPattern::reset);
    menu.addSeparator();
    for (const int levels : {4, 6, 8, 12, 16, 24})
        addChange("Quantise " + std::to_string(levels), [levels](StepPattern& steps) { steps.quantise(levels); });
    if (isCountMapped) {
        menu.addSeparator();
        // Sends the index, not the count it is labelled with; setParameterValue turns it back
        // through getMappedCount.
        for (int i = 0; i < StepPattern::k_NumMappedCounts; ++i)
            menu.add(std::to_string(StepPattern::getMappedCount(i)),
                     [this, i] { setPortValue(k_NumSteps, static_cast<float>(i)); });
    }
    menu.addSeparator();
    collectPortParameters(menu);
    return menu.show();
}
