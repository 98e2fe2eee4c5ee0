#pragma once

#include "editor/controls/FontControl.h"
#include "editor/controls/GraphTrace.h"
#include "editor/controls/GraphTrail.h"

#include <memory>
#include <vector>

/// Shows what streams from the engine: curves, an oscilloscope or a spectrum with its scale. What was drawn before can
/// glow, burn or drift away behind it.
class AM_View_DataGraph : public AM_FontControl {
public:
    AM_View_DataGraph(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_View_DataGraph(viewMan, bounds, "DataGraph") {}
    ~AM_View_DataGraph() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    std::optional<AM_ParameterValue> getPortParameterData(int) const override { return 0.f; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseWheel(int, int) override {}
    void timer() override;

    void draw(AM_Context& context) override;
    void boundsChanged() override;

    void getProperties(PropertyRows& rows) override;
    void collectPreferences(std::vector<AM_PreferenceDescription>& list) override;
    void notifyPreferenceChanged(const char* key, const char* value) override;
    bool listensToPreference(const char*) override { return true; }

    /// Draws the connected source into the trace: the oscilloscope, the spectrum or the curves.
    virtual void computePoints();
    const GraphTrace& getTrace() const { return trace; }

protected:
    AM_View_DataGraph(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind);

    AM_ParameterValue readPort(int port) const; // an empty one when it isn't connected
    enum Port { k_CurvePort, k_SamplePort, k_UpdatePort, k_SpectrumPort, k_BlurPort, k_MeterPort };

private:
    virtual std::vector<uint8_t> readSamples() const; // from left to right
    virtual void renderGraph();
    virtual void drawBackground(AM_Context& context);
    virtual void drawScale(AM_Context& context);

    GraphSize getSize() const;
    float getSplit() const;
    int findSource();
    void readMode();
    void prepareImage(std::unique_ptr<AM_Context>& picture, GraphSize size) const;
    void drawTrace();
    void maskImage();
    void drawDirectly(AM_Context& context);
    void drawFrequencies(AM_Context& context, const AM_Colour* lines);
    void drawDecibels(AM_Context& context, const AM_Colour* lines);
    float getMinDb() const; // whatever the skin says
    float getRangeDb() const;
    int getNumModes() const { return getParamInfo(k_SamplePort) ? Num_GraphModes : k_NumPlainGraphModes; }

    float minDb = -24, rangeDb = 48;
    float lineWidth = 1, thickLineWidth = 1;
    float meterLevel = -24; // dB, splits curves into two colours
    int source = 0;         // where the search for a connected one begins
    GraphMode mode = GraphMode_Glow;
    int renderCountdown = 0; // ticks

    GraphTrace trace;
    SpectrumAnalyser analyser;
    std::unique_ptr<AM_Context> image; // the trace, and what is left of the ones before
    std::unique_ptr<AM_Context> mask, glow;
    ControlRef<AM_Graphic> maskGraphic; // what the mask shows
};
