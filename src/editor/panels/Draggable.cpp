/*
 * Sends the bytes of one parameter out as a drag, writes dropped bytes back into it and offers the
 * values of a second parameter as a menu. A press notes the control behind, the point and the
 * modifiers before anything else, because clickBehind replays them, either at once when no drag
 * starts or from mouseDragDropFinished when the pointer hardly moved. Drags are likewise shared
 * with the control behind that mouseDragEnter found. Chosen commands are reset to 0 through the
 * functor queue, which timer empties.
 */
#include "editor/panels/Draggable.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Text.h"
#include "model/ParamInfo.h"
#include "platform/DragDrop.h"
#include "platform/Input.h"

#include <algorithm>

const AM_ControlTypeInfo AM_View_Draggable::typeInfo = {"Dragable", 26, 12, k_LabelBelow,
                                                        createControlOf<AM_View_Draggable>};

static constexpr int k_DataKinds[] = {AM_Param_Complex, AM_Param_Data, 0x204, 0x304, 0x404, AM_Param_Text};
static constexpr int k_CommandKinds[] = {AM_Param_Integer};
enum { Port_Data, Port_Commands };
static constexpr AM_ControlPortDescriptor k_Ports[] = {{Port_Data, "DragData", k_DataKinds},
                                                       {Port_Commands, "Commands", k_CommandKinds}};
enum { Colour_Background, Colour_Border, Colour_HoverOutline };
static constexpr const char* k_Colours[] = {"Background", "Border", "HoverOutline"};
static constexpr const char* k_Graphics[] = {"DragableBackground", "DragableDragging", "DragableHover"};

static constexpr int k_MaxCommands = 63;       // in the menu
static constexpr uint32_t k_CommandTime = 100; // ms until a command is taken back
static constexpr float k_Click = 5;            // pixels: less is no drag

AM_View_Draggable::AM_View_Draggable(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    // The timer is what runs the queued resets of commands, so the menu depends on it.
    setupControl({.ports = k_Ports, .colours = k_Colours, .graphics = k_Graphics, .wantsTimer = true});
    setNumberedName("Dragable");
}

void AM_View_Draggable::getProperties(PropertyRows& rows) {
    // The row gets the address of these names, so they must outlive the call. The four names match
    // its range from 0 to 3.
    static const ValueNames k_Types{"unknown", "preset paths", "midi file", "text"};
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(),
                {{"DragDrop Type", &dragDropType, 0, 3, 0, 1, &k_Types}, {"clickThrough", &clickThrough, false}});
}

void AM_View_Draggable::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    if (hover)
        frameWithColour(*this, context, Colour_HoverOutline);
}

// --- Presses

bool AM_View_Draggable::mouseDown(AM_Point point, int modifiers) {
    behind = getSiblingBehindInPoint(point);
    pressPoint = point;
    pressModifiers = modifiers;
    const AM_ParamInfo* const commands = getParamInfo(Port_Commands);
    // Without a command parameter a secondary press goes on like any other and can start a drag.
    if (commands && (modifiers & platform::ModifierSecondary))
        return showCommands(point, *commands);
    if (getParamInfo(Port_Data) &&
        getViewMan()->startDrag(this, static_cast<AM_DragDropType>(dragDropType), getDragData())) {
        isDragSource = true;
        return true;
    }
    clickBehind();
    return false;
}

void AM_View_Draggable::mouseDragDropFinished(float distance) {
    isDragSource = false;
    if (distance <= k_Click)
        clickBehind();
}

/// A press that was no drag is one on the control below.
void AM_View_Draggable::clickBehind() {
    if (!clickThrough || !behind)
        return;
    // Lives until the function ends, so the press and the release fall into the same gesture.
    const GestureScope step(getViewMan()->getGesture(), "Change Parameter", behind.get());
    behind->handleMouseDown(pressPoint, pressModifiers);
    // Handling the press may have removed that control, so the reference is tested again.
    if (behind)
        behind->handleMouseUp(pressPoint);
}

void AM_View_Draggable::mouseDoubleClick(AM_Point point, int modifiers) {
    behind = getSiblingBehindInPoint(point);
    if (clickThrough && behind)
        behind->mouseDoubleClick(point, modifiers);
    else
        AM_ViewControl::mouseDoubleClick(point, modifiers);
}

// --- Drag and drop

std::string AM_View_Draggable::getDragData() {
    const std::optional<AM_ParameterValue> value = getPortParameterData(Port_Data);
    return value ? value->bytes() : std::string();
}

bool AM_View_Draggable::mouseDragEnter(AM_Point point, int modifiers, int type) {
    hover = type == dragDropType;
    behind = getSiblingBehindInPoint(point);
    redraw();
    // The control behind is told even when this one takes the drag itself; either of them is
    // enough to accept it.
    const bool isTakenBehind = clickThrough && behind && behind->mouseDragEnter(point, modifiers, type);
    return hover || isTakenBehind;
}

void AM_View_Draggable::mouseDragLeave() {
    hover = false;
    redraw();
    if (clickThrough && behind)
        behind->mouseDragLeave();
}

bool AM_View_Draggable::mouseDragDrop(AM_Point point, int modifiers, int type, int size, const char* data) {
    if (type != dragDropType)
        return clickThrough && behind && behind->mouseDragDrop(point, modifiers, type, size, data);
    const AM_ParamInfo* const parameter = getParamInfo(Port_Data);
    // While its own drag is running, the control refuses it as a drop.
    if (isDragSource || !parameter)
        return false;
    std::string content(data, static_cast<size_t>(std::max(size, 0)));
    // Parameters other than text get exactly their capacity: with 8 bytes, a drop of 5 gains three
    // zeros and one of 12 loses its last four.
    if (parameter->type != AM_Param_Text)
        content.resize(static_cast<size_t>(parameter->capacity())); // a shorter one is filled with zeros
    getViewMan()->setParameter(*parameter, AM_ParameterValue(std::string_view(content)));
    return true;
}

// --- Commands

bool AM_View_Draggable::showCommands(AM_Point point, const AM_ParamInfo& commands) {
    ControlMenu menu(*this, point);
    const int last = std::min(static_cast<int>(commands.maxValue), k_MaxCommands);
    // 0 is the resting value that a command returns to, so it isn't offered. A maximum of 200
    // gives 63 entries, and one of 0 gives none.
    for (int value = 1; value <= last; ++value)
        menu.add(getInterface().getParameterText(commands.ParamID, static_cast<float>(value)), [this, value] {
            sendCommand(static_cast<float>(value));
            functors.push([this] { sendCommand(0); }, AM_STD::getTickCount() + k_CommandTime);
        });
    return menu.show();
}

/// It is taken back by itself, so undo has nothing to do with it.
void AM_View_Draggable::sendCommand(float command) {
    // Looked up anew at each call, because the reset comes later, when the parameter may no longer
    // be assigned.
    if (const AM_ParamInfo* const commands = getParamInfo(Port_Commands)) {
        getViewMan()->getGesture().leaveOut(*commands);
        getViewMan()->setParameter(*commands, command);
    }
}

void AM_View_Draggable::timer() {
    functors.run(AM_STD::getTickCount());
}
