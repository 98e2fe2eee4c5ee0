#pragma once

#include "plugin/HostStates.h"
#include "plugin/vst3/HostTies.h"

#include <limits>
#include <memory>
#include <mutex>
#include <vector>

class AM_AudioMan;
struct AM_ParamInfo;
class AM_VST3_ViewInterface;
class SharedEngine;

/// The half of a VST 3 plug-in that hosts ask about parameters, and for the editor. It works on the processor's engine;
/// until it knows that, on one of its own.
class AM_VST3_Controller : public vst3::Object<vst3::IEditController, vst3::IEditController2, vst3::IConnectionPoint,
                                               vst3::IUnitInfo, vst3::IMidiMapping> {
public:
    explicit AM_VST3_Controller(int32_t productCode);
    ~AM_VST3_Controller() override;

    // --- IPluginBase and IEditController
    int32_t initialize(vst3::FUnknown* context) override;
    int32_t terminate() override;
    int32_t setComponentState(vst3::IBStream* stream) override;
    int32_t setState(vst3::IBStream* stream) override;
    int32_t getState(vst3::IBStream* stream) override;
    int32_t setComponentHandler(vst3::IComponentHandler* newHandler) override;
    vst3::IPlugView* createView(const char* name) override;

    // Parameters (VST3_Controller_parameters.cpp)
    int32_t getParameterCount() override;
    int32_t getParameterInfo(int32_t index, vst3::ParameterInfo* info) override;
    int32_t getParamStringByValue(uint32_t id, double value, char16_t* text) override;
    int32_t getParamValueByString(uint32_t id, char16_t* text, double* value) override;
    double normalizedParamToPlain(uint32_t id, double value) override;
    double plainParamToNormalized(uint32_t id, double value) override;
    double getParamNormalized(uint32_t id) override;
    int32_t setParamNormalized(uint32_t id, double value) override;

    // --- IEditController2
    int32_t setKnobMode(int32_t) override { return vst3::isFalse; }
    int32_t openHelp(uint8_t) override { return vst3::isFalse; }
    int32_t openAboutBox(uint8_t) override { return vst3::isFalse; }

    // --- IConnectionPoint
    int32_t connect(vst3::IConnectionPoint* other) override { return ties.connect(other); }
    int32_t disconnect(vst3::IConnectionPoint* other) override { return ties.disconnect(other); }
    int32_t notify(vst3::IMessage* message) override;

    // --- IUnitInfo and IMidiMapping (VST3_Controller_units.cpp)
    int32_t getUnitCount() override;
    int32_t getUnitInfo(int32_t index, vst3::UnitInfo* info) override;
    int32_t getProgramListCount() override;
    int32_t getProgramListInfo(int32_t, vst3::ProgramListInfo*) override { return vst3::isFalse; }
    int32_t getProgramName(int32_t, int32_t, char16_t*) override { return vst3::isFalse; }
    int32_t getProgramInfo(int32_t, int32_t, const char*, char16_t*) override { return vst3::isFalse; }
    int32_t hasProgramPitchNames(int32_t, int32_t) override { return vst3::isFalse; }
    int32_t getProgramPitchName(int32_t, int32_t, int16_t, char16_t*) override { return vst3::isFalse; }
    int32_t getSelectedUnit() override { return selectedUnit; }
    int32_t selectUnit(int32_t unit) override;
    int32_t getUnitByBus(int32_t, int32_t, int32_t, int32_t, int32_t*) override { return vst3::isFalse; }
    int32_t setUnitProgramData(int32_t, int32_t, vst3::IBStream*) override { return vst3::isFalse; }
    int32_t getMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller, uint32_t* id) override;

    // --- For the editor. No lock is held: hosts answer with calls of their own.
    std::shared_ptr<SharedEngine> getEngine() const; // null before initialize and after terminate
    void beginEdit(uint32_t id);
    void performEdit(uint32_t id, double value);
    void endEdit(uint32_t id);
    void presetLoaded();  // the host reads all values anew
    void passOnLatency(); // when there is a new one

private:
    void setEngine(std::shared_ptr<SharedEngine> newEngine);
    void forgetHostValues();
    int findIndex(uint32_t id) const; // -1 for none
    vst3::Reference<vst3::IComponentHandler> getHandler() const;
    vst3::Reference<AM_VST3_ViewInterface> getView() const; // null until the host has asked for one
    void showHostValue(SharedEngine& current, const AM_ParamInfo& parameter, double value);
    void endView();

    const int32_t productCode;
    HostTies ties{this};
    bool isInitialised = false;
    bool ownsAudioMan = false; // the engine is the temporary one
    HostStates hostStates;     // of that one
    int32_t selectedUnit = 0;

    mutable std::mutex lock; // of what follows; never held during calls to anybody else
    std::shared_ptr<SharedEngine> engine;
    vst3::Reference<vst3::IComponentHandler> handler;
    vst3::Reference<AM_VST3_ViewInterface> view;
    std::vector<double> values; // as the host has set them: the engine's parameters, then the others
    static constexpr double ofEngine = std::numeric_limits<double>::quiet_NaN(); // in place of one of these
};
