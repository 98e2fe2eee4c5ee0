/*
 * Connects a control's ports to parameters, carries values between them and lets other controls
 * follow a port. A value set at the control goes through setPortValue, which bends it to the
 * parameter's curve, sends it on through the view manager and then stores it in the port. A value
 * that comes from the parameter enters at setParameterValue alone and is not sent back. That
 * method also tells followers, but only while the port's listener count is above zero, so
 * setListenerSource has to keep that count right on both the old and the new source.
 */
#include "editor/core/ViewControl.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

static bool accepts(const AM_ControlPortDescriptor& port, int type) {
    return std::find(port.kinds.begin(), port.kinds.end(), type) != port.kinds.end();
}

/// Those whose value a port keeps and whose texts have a common form.
static bool isContinuous(const AM_ParamInfo& parameter) {
    return parameter.kind() == AM_Param_Continuous || parameter.kind() == AM_Param_XYAxis;
}

static bool isWhole(const AM_ParamInfo& parameter) {
    return parameter.kind() == AM_Param_Integer || parameter.kind() == AM_Param_Reference;
}

// --- Looking ports up

AM_ControlPort* AM_ViewControl::getPort(int port) {
    // The pointer leads into the control's own list of ports, so it must not be kept beyond a
    // change of that list.
    return port >= 0 && port < getNumPorts() ? &ports[port] : nullptr;
}

const AM_ControlPortDescriptor* AM_ViewControl::getPortDescriptor(int port) const {
    return port >= 0 && port < getNumPorts() ? ports[port].descriptor : nullptr;
}

AM_ControlPort* AM_ViewControl::findPort(std::string_view name) {
    const auto port =
        std::find_if(ports.begin(), ports.end(), [&](auto& each) { return name == each.descriptor->name; });
    return port == ports.end() ? nullptr : &*port;
}

void AM_ViewControl::addPortListener(int port, bool add) {
    // Each call that adds needs one that takes away again, or the port goes on sending messages
    // that nobody follows, or stops too early.
    if (AM_ControlPort* const followed = getPort(port))
        followed->listenerCount += add ? 1 : -1;
}

float AM_ViewControl::getValue(int port) const {
    if (port >= 0 && port < getNumPorts())
        return ports[port].value;
    AM_STD::debugLog("AM_ViewControl::getValue( %d ) exceeds port in %s", port, getName());
    return 0;
}

float AM_ViewControl::getMinValue(int port) const {
    if (port >= 0 && port < getNumPorts())
        return ports[port].paramInfo ? ports[port].paramInfo->minValue : 0;
    AM_STD::debugLog("AM_ViewControl::getMinValue( %d ) exceeds port in %s", port, getName());
    return 0;
}

float AM_ViewControl::getMaxValue(int port) const {
    // An empty port has the range 0 to 1, whereas a port number that is out of range gives 0 for
    // both ends.
    if (port >= 0 && port < getNumPorts())
        return ports[port].paramInfo ? ports[port].paramInfo->maxValue : 1;
    AM_STD::debugLog("AM_ViewControl::getMaxValue( %d ) exceeds port in %s", port, getName());
    return 0;
}

const AM_ParamInfo* AM_ViewControl::getParamInfo(int port) const {
    if (port >= 0 && port < getNumPorts())
        return ports[port].paramInfo;
    AM_STD::debugLog("AM_ViewControl::getParamInfo( %d ) exceeds port in %s", port, getName());
    return nullptr;
}

std::optional<AM_ParameterValue> AM_ViewControl::getPortParameterData(int port) const {
    if (port < 0 || port >= getNumPorts() || !ports[port].paramInfo)
        return {};
    // Asks the interface and not the port, since a port stores plain numbers and only for some
    // kinds of parameter.
    return getInterface().getParameterValue(ports[port].paramInfo->ParamID);
}

// --- Connecting

void AM_ViewControl::connectParameterPort(int index, const AM_ParamInfo* parameter) {
    AM_ControlPort* const port = getPort(index);
    if (!port)
        return;
    // Checked before anything is touched, so a refused parameter leaves the old connection as it
    // was. A null parameter passes, as it means disconnecting.
    if (parameter && !accepts(*port->descriptor, parameter->type)) {
        AM_STD::debugLog("trying to connect wrong parameter type! %s %d %s\n", getName(), index, parameter->name);
        return;
    }
    // The old parameter lets go of the port by the record that is still in it.
    if (port->paramInfo)
        getInterface().connect(port, -1, false);
    port->paramInfo = parameter;
    if (!parameter)
        return;

    // A meter is not connected at the interface, but it goes on to take its first value and
    // perhaps the label like the others.
    if (parameter->kind() != AM_Param_Meter && !getInterface().connect(port, parameter->ParamID, true)) {
        AM_STD::debugLog(
            "Error: AM_ViewControl::connectParameterPort faild the connect the parameter, will simply return");
        return;
    }
    // A converter that is already in the port stays if it accepts the new parameter. Callers that
    // want a particular one therefore put it in before they connect.
    if (isContinuous(*parameter) && !(port->valueToString && port->valueToString->acceptsParameter(*parameter)))
        port->valueToString = viewMan->getValueToString("generic");
    // Needs the new record in the port, because the parameter's kind decides whether the number is
    // stored.
    setParameterValue(index, getInterface().getParameterValue(parameter->ParamID));
    // The first connected port gives the control its label. Connecting port 1 while port 0 is
    // empty sets it; connecting port 0 afterwards replaces it, but a later change at port 1 does
    // not.
    if (std::none_of(ports.begin(), ports.begin() + index, [](const auto& each) { return each.paramInfo; }))
        setLabelText(parameter->name);
}

// True means that both the port and the parameter were found; a refusal by connectParameterPort is
// only logged. An empty converter name leaves the choice to the port, but the pointer itself must
// not be null.
bool AM_ViewControl::connectParameter(const char* portName, const char* module, const char* parameterName,
                                      const char* converterName) {
    AM_ControlPort* const port = findPort(portName);
    if (!port) {
        AM_STD::debugLog("AM_ViewControl::connectParameter wrong port!\n");
        return false;
    }
    const AM_ParamInfo* const parameter = getInterface().findParameter(module, parameterName);
    if (!parameter) {
        AM_STD::debugLog("AM_ViewControl::connectParameter no target -> '%s' '%s'!!!\n", module, parameterName);
        return false;
    }
    AM_ValueToStringObject* const converter = *converterName ? viewMan->getValueToString(converterName) : nullptr;
    if (converter && converter->acceptsParameter(*parameter))
        port->valueToString = converter;
    connectParameterPort(static_cast<int>(port - ports.data()), parameter);
    return true;
}

// Turns ports to the parameter of the same short name in another module. Ports without such a
// counterpart keep what they have. Children are always taken with their siblings, whatever was
// asked for at the top.
void AM_ViewControl::reconnectPorts(int module, bool withSiblings) {
    for (AM_ViewControl* control = this; control; control = withSiblings ? control->getNextControl() : nullptr) {
        // If there is no such module, the ports are passed over, but the children are still
        // visited.
        const AM_ObjectNameRecord* const target = getInterface().getModule(module);
        for (int port = 0; target && port < control->getNumPorts(); ++port) {
            const AM_ParamInfo* const old = control->ports[port].paramInfo;
            const AM_ParamInfo* const parameter =
                old ? getInterface().findParameter(target->shortId, old->shortName) : nullptr;
            if (!parameter)
                continue;
            AM_STD::debugLog("%s port %d reassigned to %s:%s\n", control->getName(), port, target->shortId,
                             parameter->name);
            // Added while the control still has its old connection, and once for each port that
            // changes.
            if (control->isInEditMode())
                viewMan->addSettingsUndo(*control, "reassign children");
            // Emptied first, so that a port which refuses the new parameter's type ends up empty
            // instead of staying with the old module.
            control->connectParameterPort(port, nullptr);
            control->connectParameterPort(port, parameter);
        }
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->reconnectPorts(module, true);
    }
}

/// Ports that show parameter `base` of one of several like modules turn to the module at another offset.
void AM_ViewControl::shiftParameters(int base, int offset) {
    for (int i = 0; i < getNumPorts(); ++i) {
        AM_ControlPort& port = ports[i];
        // With base 40 and a port at offset 100 showing parameter 140, 140 - 100 = 40 matches, and
        // a new offset of 200 turns it to 240. Ports already at the offset are left alone.
        if (!port.paramInfo || port.paramInfo->ParamID - port.paramOffset != base || port.paramOffset == offset)
            continue;
        const AM_ParamInfo* const parameter = getInterface().getParameterInfo(base + offset, false);
        if (!parameter || !accepts(*port.descriptor, parameter->type))
            continue;
        // Done by hand rather than through connectParameterPort, so that the label and the
        // converter stay. Here too the old parameter is released while its record is still in the
        // port.
        getInterface().connect(&port, -1, false);
        port.paramOffset = offset;
        port.paramInfo = parameter;
        getInterface().connect(&port, parameter->ParamID, true);
        setParameterValue(i, getInterface().getParameterValue(parameter->ParamID));
    }
}

// --- Values

void AM_ViewControl::setPortValue(int port, const AM_ParameterValue& value) {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    // Nothing to bend here, so the value passes unchanged. Without a parameter nothing is sent,
    // but followers are still told and the control is redrawn.
    if (!parameter || parameter->kind() == AM_Param_Complex) {
        sendParameterValue(port, value);
        setParameterValue(port, value);
        return;
    }
    float number = curveValue(port, ToParameter, value.number());
    if (isWhole(*parameter))
        number = std::floor(number + 0.5f);
    sendParameterValue(port, number);
    setParameterValue(port, number);
}

void AM_ViewControl::sendParameterValue(int port, const AM_ParameterValue& value) {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    if (!parameter)
        return;
    viewMan->setParameter(*parameter, value);
    showParameterValue(port, value);
}

void AM_ViewControl::takeHold(int port) {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    if (!parameter)
        return;
    // The view manager answers with the present value, which the port takes over and shows;
    // nothing is sent as a change.
    const AM_ParameterValue present = viewMan->holdParameter(*parameter);
    setParameterValue(port, present);
    showParameterValue(port, present);
}

void AM_ViewControl::setParameterValue(int index, const AM_ParameterValue& value) {
    if (AM_ControlPort* const port = getPort(index)) {
        // Other kinds leave the stored number alone; their value reaches followers only through
        // the message below.
        if (port->paramInfo && (port->paramInfo->kind() == AM_Param_Integer || isContinuous(*port->paramInfo)))
            port->value = value.number();
        // Carries the address of the caller's value, often a temporary. A follower that needs it
        // later has to copy it, and must not write to it.
        if (port->listenerCount > 0)
            sendMessage(AM_Type_Control, AM_Message_PortChanged, index, const_cast<AM_ParameterValue*>(&value));
    }
    redraw();
}

void AM_ViewControl::showParameterValue(int index, const AM_ParameterValue& value) {
    const AM_ControlPort* const port = getPort(index);
    if (!port || !port->paramInfo || !port->valueToString || viewMan->isInterfaceUpdatePending())
        return;
    const AM_ParamInfo& parameter = *port->paramInfo;
    viewMan->showInfo(parameter, parameter.name,
                      port->valueToString->valueToString(viewMan, &parameter, value.number()));
}

/// A value's place in its range, bent so that `middle` comes out half way.
static float bend(float place, float middle) {
    // With middle 0.25, k is -3 and a place of 0.5 gives 0.5 / (1.5 + 0.5) = 0.25. The ends 0 and
    // 1 stay where they are, and a middle of 0.5 changes nothing.
    const float k = 1 - 1 / middle;
    return place / (k * (place - 1) + place);
}

float AM_ViewControl::curveValue(int port, CurveDirection direction, float value) const {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    if (!parameter)
        return value;
    const float range = parameter->maxValue - parameter->minValue;
    float result = parameter->minValue;
    // A parameter with an empty range would divide by zero; it gives its minimum instead.
    if (range != 0) {
        // Keeps middle away from 0, where bend would divide by zero, and from 1, where a place of
        // 0 would give 0 / 0.
        const float curve = std::clamp(std::fabs(parameter->curve), 0.001f, 0.999f);
        // Bending with 1 - curve undoes bending with curve. In a range of 0 to 100 with curve
        // 0.25, 50 becomes 25 on the way to the parameter, and 25 becomes 50 on the way back.
        const float middle = direction == ToParameter ? curve : 1 - curve;
        float place = (value - parameter->minValue) / range;
        // A negative curve bends each half away from the centre, as mirror images. With -0.25
        // towards the parameter, place 0.75 gives 0.5 + 0.5 * 0.25 = 0.625 and place 0.25 gives
        // 0.375, while 0.5 stays.
        if (parameter->curve >= 0)
            place = bend(place, middle);
        else if (place > 0.5f)
            place = 0.5f + 0.5f * bend(2 * place - 1, middle);
        else
            place = 0.5f * (1 - bend(1 - 2 * place, middle));
        result += range * place;
    }
    if (isWhole(*parameter))
        result = std::floor(result + 0.5f);
    // Hundredths, as presets keep them.
    return static_cast<float>(std::copysign(std::floor(std::fabs(double(result)) * 100 + 0.5) * 0.01, result));
}

// --- Following ports of other controls

const AM_ControlPortDescriptor* AM_ViewControl::getListenerPort(int port) const {
    return port >= 0 && port < getNumListenerPorts() ? &listenerPorts[port] : nullptr;
}

int AM_ViewControl::findListenerPort(std::string_view name) const {
    const auto port =
        std::find_if(listenerPorts.begin(), listenerPorts.end(), [&](const auto& each) { return name == each.name; });
    return port == listenerPorts.end() ? -1 : static_cast<int>(port - listenerPorts.begin());
}

AM_ControlPort* AM_ViewControl::getListenerSource(int port) const {
    // Looked up anew on each call from the control and the port number. Null when the port number
    // is out of range or nothing is followed.
    AM_ViewControl* const source = port >= 0 && port < getNumListenerPorts() ? listeners[port].source.get() : nullptr;
    return source ? source->getPort(listeners[port].port) : nullptr;
}

void AM_ViewControl::setListenerSource(int port, AM_ControlPort* source) {
    if (port < 0 || port >= getNumListenerPorts())
        return;
    Listener& listener = listeners[port];
    // The old source has to be told before its record is overwritten, as the record is the only
    // way back to it.
    if (AM_ViewControl* const old = listener.source.get())
        old->addPortListener(listener.port, false);
    listener = {};
    if (!source)
        return;
    AM_ViewControl* const control = static_cast<AM_ViewControl*>(source->owner);
    // The descriptor's index is used as the position in the source's list of ports, so the two
    // must agree.
    listener = {control, source->descriptor->index};
    control->addPortListener(listener.port, true);
}

/// Adds the ports that the asking control's listener port can follow to its menu. Only controls whose name begins with
/// "_" offer theirs.
void AM_ViewControl::offerPorts(AM_ViewControl& asking, const SlotMenu& request) {
    const AM_ControlPortDescriptor* const wanted = asking.getListenerPort(request.slot);
    if (!wanted || isDisposed() || getName()[0] != '_')
        return;
    AM_STD::debugLog("potential PortProvider: %s", getName());
    // The sub-menu is made at the first port that fits, so a control without one leaves no empty
    // entry behind.
    int subMenu = -1;
    for (AM_ControlPort& port : ports) {
        AM_STD::debugLog("testing for Port %d", port.descriptor->index);
        // One kind in common is enough.
        const bool fits = std::any_of(wanted->kinds.begin(), wanted->kinds.end(), [&](const int& kind) {
            AM_STD::debugLog("testing for ListenerParamType %d, being %d", &kind - wanted->kinds.data(), kind);
            return accepts(*port.descriptor, kind);
        });
        AM_STD::debugLog(fits ? "found..." : "fail");
        if (!fits)
            continue;
        if (subMenu < 0)
            subMenu = request.menu.addSubMenu(getName(), request.subMenu);
        // Keeps a reference and the port's index rather than the port's address, and clears the
        // slot if the reference is empty by then. The asking control is held by plain reference,
        // so it has to outlive the menu.
        request.menu.add(
            port.descriptor->name,
            [&asking, slot = request.slot, source = ControlRef<AM_ViewControl>(this), index = port.descriptor->index] {
                asking.setListenerSource(slot, source ? source->getPort(index) : nullptr);
            },
            subMenu);
    }
}
