/*
 * Holds one plug-in instance for an AAX host and owns its engine. The host's calls for parameters,
 * chunks and custom data come in here, and the editor sends its questions through the same custom
 * data calls, since it has no pointer to the engine. Reports can come on any thread, so the way
 * back to the editor is a pointer under its own lock.
 */
#pragma once

#include "circuit/SampleDelay.h"
#include "parameters/StateScope.h"
#include "platform/aax/abi.h"
#include "plugin/HostStates.h"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

class AM_AAX_ViewInterface;
class AM_AudioMan;
struct AM_PlugDef;

/// The data of one instance in an AAX host: the engine, and what the host and the editor ask of it.
class AM_AAX_Parameters final : public aax::AAX_CEffectParameters {
public:
    static constexpr const char* k_BypassId = "MasterBypassID";
    static constexpr uint32_t k_ManufacturerCode = aax::code("Orvi"), k_ChunkId = aax::code("orvi");
    // The description sizes the Field_BypassDelays block from this: 16 pointers, which is 128
    // bytes where a pointer has 8.
    static constexpr int k_NumBypassDelays = 16;

    explicit AM_AAX_Parameters(const AM_PlugDef& definition);
    ~AM_AAX_Parameters() override;

    aax::Result EffectInit() override;
    aax::Result Uninitialize() override;
    aax::Result UpdateParameterNormalizedValue(const char* id, double value, int source) override;
    aax::Result GenerateCoefficients() override;
    aax::Result ResetFieldData(int field, void* data, uint32_t size) override;
    aax::Result GetChunkIDFromIndex(int index, uint32_t& id) const override;
    aax::Result GetChunkSize(uint32_t id, uint32_t& size) override;
    aax::Result GetChunk(uint32_t id, aax::AAX_SPlugInChunk* chunk) override;
    aax::Result SetChunk(uint32_t id, const aax::AAX_SPlugInChunk* chunk) override;
    aax::Result CompareActiveChunk(const aax::AAX_SPlugInChunk* chunk, bool& isEqual) override;
    aax::Result GetCustomData(uint32_t id, uint32_t size, void* data, uint32_t& written) override;
    aax::Result SetCustomData(uint32_t id, uint32_t size, const void* data) override;

    AM_AudioMan* getAudioMan() { return audioMan.get(); }

private:
    void addParameters();
    void updateHostParameter(int automationIndex);
    void UpdateParametersInHost();
    uint32_t getPropertySize(uint32_t id);
    bool hasParameter(uint32_t id) const;
    void receiveReport(int type, int value); // on any thread
    void reportLatency();

    const int32_t productCode;
    std::unique_ptr<AM_AudioMan> audioMan; // from EffectInit to Uninitialize
    std::array<std::unique_ptr<sampleDelay>, k_NumBypassDelays> bypassDelays;
    HostStates hostStates;
    std::atomic<bool> bypassChanged = false;
    std::atomic<int> hostChangeCount = 0; // since the last chunk

    // The editor asks in two calls, first for the size and then for the bytes. The text stays here
    // between them, so that both speak of the same state.
    std::string preparedState; // for the next k_State
    bool hasPreparedState = false;
    AM_StateScope stateScope; // of it

    std::mutex guiLock; // reports come on any thread
    // Registered by the editor through k_GuiInterface; its destructor sends null.
    AM_AAX_ViewInterface* guiInterface = nullptr;
};
