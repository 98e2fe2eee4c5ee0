#pragma once

#include "editor/core/ViewControl.h"
#include "editor/editors/WaveSet.h"

class AM_View_MultiOrder;

/// Edits 16 waves, one at a time: curves through points, or drawn samples. A strip of thumbnails can show and order
/// them.
class AM_View_Multipoint final : public AM_ViewControl {
public:
    AM_View_Multipoint(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int, int) override {}
    void draw(AM_Context& context) override;

    // --- For the client view
    int getCurrentWave() const { return waves.current; }
    void selectWave(int wave);
    void moveWave(int from, int to);
    void copyWave(int from, int to);
    void interpolateWaves(int a, int b);
    void setClientView(AM_View_MultiOrder* view); // null detaches it
    std::vector<float> getWaveOverview(int wave, int count) const { return waves.getWaveOverview(wave, count); }
    const WaveSet& getWaves() const { return waves; }

private:
    AM_Rect getInner() const { return {bounds.x + 5, bounds.y + 5, bounds.width - 10, bounds.height - 10}; }
    AM_Point toScreen(float position, float level) const;
    AM_Vec2 toPlace(AM_Point point) const; // position and level
    AM_Point getHandle(int index) const;   // behind the last point stands the closing one
    int getNumHandles() const { return waves.points.numPoints + (waves.mode == WaveMode_ToBottom ? 0 : 1); }
    void followPosition();
    void sendPoints();
    void sendSamples();
    void sendWaves() { waves.mode == WaveMode_Samples ? sendSamples() : sendPoints(); }
    void tellChanged(); // the current wave
    void tellAllChanged();

    int hitTest(AM_Point point) const;
    bool pressPoints(AM_Point point, int modifiers);
    bool pressHandle(AM_Point point, int index, int modifiers);
    void beginMove(AM_Point point);
    void dragPoints(AM_Point point);
    void dragRubberBand(AM_Point point);
    void selectInRubberBand();
    void removePoint(int index);
    void insertPoint(AM_Vec2 place);
    bool pressSamples(AM_Point point, int modifiers);
    void dragSamples(AM_Point point);
    void drawSample(int index, AM_Point point);

    bool showPointMenu(AM_Point point, int handle);
    bool showSampleMenu(AM_Point point);
    void addClipboardItems(ControlMenu& menu, const char* paste);

    void drawBlend(AM_Context& context);
    void drawCurrentWave(AM_Context& context);
    void drawHandles(AM_Context& context);
    void drawSampleBlend(AM_Context& context);
    void drawStems(AM_Context& context);

    WaveSet waves;
    float wavePosition = 0;
    ControlRef<AM_View_MultiOrder> clientView;
    bool isSending = false; // what comes back meanwhile is known

    // The gesture under way
    enum DragMode { k_BendIn = 1, k_BendOut = 2 };               // of points, bits
    enum SampleDrag { k_DrawSamples, k_LineFromStart, k_Erase }; // of samples
    int dragMode = 0;
    AM_Point lastMouse{};
    AM_Rect dragRect; // the rubber band, or where the pointer can take the points
    bool rubberBand = false;
    bool isHeld = false; // its wave stays until the release
    int lastSample = -1;
};
