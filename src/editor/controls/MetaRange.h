#pragma once

#include "editor/core/ViewControl.h"

#include <atomic>

/// Edits one target of an XY pad's axis: where the target stands, and how far each half of the axis moves it.
class AM_View_MetaRange final : public AM_ViewControl {
public:
    AM_View_MetaRange(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void timer() override;

    void draw(AM_Context& context) override;

private:
    enum Port { k_Upper, k_Lower, k_Target };
    enum class Grab { None, Upper, Lower, Target };

    void connectSlot(int number);
    void setTarget(int parameter);
    void fitOffsets();
    float getHandleX(Port port) const;
    AM_Graphic* getMarker() const;
    AM_Rect getMarkerRect(const AM_Graphic& marker) const;
    void drawMetaLine(AM_Context& context);

    struct Offset {
        float minimum = -100, maximum = 100, defaultValue = 0, value = 0;
    } offsets[2]; // of the upper and the lower handle
    const AM_ParamInfo* axis = nullptr;
    const AM_ParamInfo* target = nullptr;
    float axisValue = 0, targetValue = 0;
    Grab grab = Grab::None;
    AM_Point pressPoint{};
    float pressValue = 0; // of the target

    static inline std::atomic<int> cycle = 0; // what the next double click on any of them sets
};
