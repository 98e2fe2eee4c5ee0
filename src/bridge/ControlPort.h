#pragma once

#include <span>

class AM_ParameterValue;
class AM_ValueToStringObject;
struct AM_ParamInfo;

/// Whoever has ports: a control.
class PortOwner {
public:
    /// The parameter behind the port has this value now, whoever changed it.
    virtual void setParameterValue(int port, const AM_ParameterValue& value) = 0;
    /// It shows the value in the info display.
    virtual void showParameterValue(int port, const AM_ParameterValue& value) = 0;

protected:
    ~PortOwner() = default;
};

/// What a class of controls says of a port: one row of a static table.
struct AM_ControlPortDescriptor {
    int index; // of the row
    const char* name;
    std::span<const int> kinds; // AM_ParamKind: which parameters can be connected
};

/// A control's tie to a parameter. The view interface knows it by its address.
struct AM_ControlPort {
    const AM_ControlPortDescriptor* descriptor = nullptr;
    PortOwner* owner = nullptr;
    const AM_ParamInfo* paramInfo = nullptr; // null while it isn't connected
    int paramOffset = 0;                     // to the parameter that skins name
    int listenerCount = 0;                   // ports of other controls that follow this one
    AM_ValueToStringObject* valueToString = nullptr;
    float value = 0;
};
