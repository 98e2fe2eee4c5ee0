#pragma once

#include "editor/core/ViewControl.h"
#include "editor/editors/StageEnvelope.h"

#include <array>
#include <functional>

class ControlMenu;

/// Up to four envelopes of many stages, of which one is edited. The others show through behind it.
class AM_View_MultiStage final : public AM_ViewControl {
public:
    AM_View_MultiStage(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void getProperties(PropertyRows& rows) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int, int) override {}
    void timer() override;
    void draw(AM_Context& context) override;

    const StageEnvelope& getEnvelope() const { return envelopes[static_cast<size_t>(current)]; }
    int getCurrentEnvelope() const { return current; }
    /// Where a time and level lie on the screen, and back.
    AM_Point toScreen(float time, float level) const;
    float toTime(float x) const;
    float toLevel(float y) const;

private:
    static constexpr int k_NumEnvelopes = 4;
    enum class Drag { None, Point, View, Curve, Levels, Remove, LoopStart, LoopEnd };
    enum EditMode { Single, PushLater, DrawLevels };

    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;
    StageEnvelope& edited() { return envelopes[static_cast<size_t>(current)]; }
    AM_Rect getGraph() const { return {bounds.x + 5, bounds.y + 12, bounds.width - 10, bounds.height - 28}; }
    AM_Rect getModeButton(int mode) const; // empty without its graphic
    void chooseEnvelope(int index);
    void readModeWord();
    void storeModeWord();
    void sendEnvelope();
    void setViewRange(float length, float start);

    int hitTestPoint(AM_Point point);
    int hitTestCurve(AM_Point point) const;
    bool pressModeButton(AM_Point point);
    bool pressLoop(AM_Point point);
    bool pressPoint(AM_Point point, int modifiers);
    void dragPoint(AM_Point point);
    void dragView(AM_Point point);
    void dragCurve(AM_Point point);
    void dragLevels(AM_Point point);
    void setCurves(float curveA, float curveB);
    bool showPointMenu(AM_Point point);
    bool showEnvelopeMenu(AM_Point point);
    std::function<void()> changeEnvelope(std::function<void(StageEnvelope&)> change);

    void drawHeader(AM_Context& context);
    void drawLoop(AM_Context& context);
    void drawModeButton(AM_Context& context, int mode);
    void drawGrid(AM_Context& context);
    void drawSegment(AM_Context& context, const StageEnvelope& envelope, int segment);
    void drawPoint(AM_Context& context, int index);

    std::array<StageEnvelope, k_NumEnvelopes> envelopes;
    std::array<bool, k_NumEnvelopes> isActive{}; // its module is switched on
    int current = 0;
    int editMode = PushLater;
    int unitSnap = 0, valueSnap = 0;                // parts of a unit and of the level; 0 off
    int pointerMode = 1;                            // 0 off, 1 coarse, 2 fine
    float lastPhase = -1;                           // drawn
    float viewLength = 16, viewStart = 0;           // in units, fitted to whole pixels
    float requestedLength = 16, requestedStart = 0; // as the user has set them
    int layerOffset = 0;
    bool isSending = false; // what comes back meanwhile is known

    // The gesture under way
    Drag dragTarget = Drag::None;
    AM_Point lastPoint{}, grabOffset{};
    int selectedPoint = -1, selectedSegment = -1;
    AM_Vec2 curveValues{}; // as dragged, not limited
    bool isSnapOff = false, allCurves = false, hasMoved = false;
};
