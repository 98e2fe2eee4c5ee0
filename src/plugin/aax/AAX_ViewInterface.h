#pragma once

#include "bridge/ChangeMarks.h"
#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"
#include "model/Object.h"
#include "platform/aax/abi.h"

#include <vector>

/// The host's side of an editor that can't reach the engine: gestures and size go to the host.
class AAX_EditorHost : public EditorHost {
public:
    explicit AAX_EditorHost(aax::AAX_CEffectGUI& gui, int numParameters) : marks(numParameters), gui(gui) {}

    AM_AudioMan* getAudioMan() override { return nullptr; }
    ChangeMarks* getChangeMarks() override { return &marks; }
    std::unique_ptr<AM_AudioMan> createEngine() override;
    void beginEdit(int parameter) override;
    void setParameterAutomated(int parameter, float value) override;
    void endEdit(int parameter) override;
    void resize(int width, int height) override;

protected:
    ChangeMarks marks; // set by the data model, on any thread
    aax::AAX_CEffectGUI& gui;
};

/// The view interface of AAX: what others ask the engine, it asks the data model, through the host.
class AM_AAX_ViewInterface final : private AAX_EditorHost, public AM_View_Interface {
public:
    explicit AM_AAX_ViewInterface(aax::AAX_CEffectGUI& gui);
    ~AM_AAX_ViewInterface() override;

    ChangeMarks& getMarks() { return marks; }

    void setupPageParameters(EditorClient& viewMan) override;
    AM_ProcessDescription copyPluginDescription() override;

    AM_ParamInfo* getParameterInfo(int index, bool mapped) override;
    int getNumParameters(bool mapped) override;
    int getNumModules() override { return static_cast<int>(modules.size()); }
    AM_ObjectNameRecord* getModule(int index) override;

    AM_ParameterValue getParameterValue(int parameter) override;
    std::string getParameterText(int parameter, std::optional<float> value = {}) override;
    bool handleHostParameterEvent(int parameter, int modifiers) override;

    void presentPresetChanged() override;
    void nativePresetChanged(const char*) override { presentPresetChanged(); }
    std::string getStateInfo(const char* listName = nullptr, bool withInstanceSettings = true) override;
    bool setStateInfo(std::string_view text, const char* listName = nullptr,
                      AM_LockedParameters locked = AM_LockedParameters::Stay) override;
    std::string getFxpProgram() override { return {}; }

protected:
    void sendToEngine(const AM_ParamInfo& info, const AM_ParameterValue& value) override;

private:
    std::string ask(uint32_t id);
    bool tell(uint32_t id, const void* data, size_t size);
    template <class Record> void readRecords(uint32_t id, std::vector<Record>& records);
    void sendScope(const char* listName, AM_StateScope scope);

    aax::AAX_IEffectParameters& effectParameters;
    std::vector<AM_ParamInfo> paramInfos; // stays where it is: controls hold pointers into it
    std::vector<AM_ObjectNameRecord> modules;
    std::vector<int> automationMap;
};
