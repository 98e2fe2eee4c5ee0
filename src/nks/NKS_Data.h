/*
 * Holds the three chunks of a preset beside the plug-in's state, and passes each virtual call on
 * to the member that keeps the value. NKS_File uses the chunks directly and hands over only the
 * state through setPluginState.
 */
#pragma once

#include "nks/ControllerAssignmetChunk.h"
#include "nks/PluginInfoChunk.h"
#include "nks/SoundInfoChunk.h"

/// One NKS preset in memory. The virtual operations are all that the preset converter calls.
class NKS_Data {
public:
    virtual void setSoundInfoString(const MsgPackKeyValuePairDefinition* definition, std::string text) {
        soundInfo.setStringProperty(definition, std::move(text));
    }
    virtual void addBankChainEntry(std::string name) { soundInfo.addBankChainEntry(std::move(name)); }
    virtual void setBankChainEntry(std::string name, int32_t index) {
        soundInfo.setBankChainEntry(std::move(name), index);
    }
    virtual void addMode(std::string mode) { soundInfo.addMode(std::move(mode)); }
    virtual void addType(std::string type) { soundInfo.addType(std::move(type)); }
    virtual void addTypeWithSubtype(std::string type, std::string subtype) {
        soundInfo.addType(std::move(type), std::move(subtype));
    }
    // Copies the bytes and replaces an earlier state. The size is explicit, so zero bytes inside
    // are kept.
    virtual void setPluginState(const void* bytes, uint32_t size) {
        pluginState.assign(static_cast<const char*>(bytes), size);
    }

    // Leaves out the plug-in's state.
    std::string toString() const {
        return soundInfo.toString() + controllerAssignment.toString() + pluginInfo.toString();
    }

    SoundInfoChunk soundInfo;
    ControllerAssignmetChunk controllerAssignment;
    PluginInfoChunk pluginInfo;
    std::string pluginState; // a preset text
};
