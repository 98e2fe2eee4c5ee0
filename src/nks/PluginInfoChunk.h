/*
 * Describes which plug-in a preset belongs to: packing is left to the base class's properties, and
 * the state counts as valid once the VST magic is found among them.
 */
#pragma once

#include "nks/MsgPackChunk.h"

class PluginInfoChunkProperty final : public MsgPackKeyValuePairDefinition {
public:
    using MsgPackKeyValuePairDefinition::MsgPackKeyValuePairDefinition;
    static const PluginInfoChunkProperty VST_MAGIC;
    std::span<const SmartEnum* const> getValues() const override;
};

/// Which plug-in plays the preset: a new chunk names this one.
class PluginInfoChunk final : public MsgPackChunk {
public:
    PluginInfoChunk();

    int pack(std::ostream& stream) const override { return packProperties(stream); }

protected:
    bool validateState() const override { return findProperty(&PluginInfoChunkProperty::VST_MAGIC); }
    // No array belongs in this chunk, so each one is refused whatever its key.
    bool parseArray(const std::string& key, const msgpack::object& array) override { return false; }
};
