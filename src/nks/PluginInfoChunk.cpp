/*
 * A family with one optional integer key, and a chunk that has it set from the start; parsing a
 * map with that key overwrites the value.
 */
#include "nks/PluginInfoChunk.h"

// Initialized at compile time, so chunks built during static initialization can already use it.
constinit const PluginInfoChunkProperty PluginInfoChunkProperty::VST_MAGIC(kInt, "VST.magic", false);

std::span<const SmartEnum* const> PluginInfoChunkProperty::getValues() const {
    static constexpr const SmartEnum* values[] = {&VST_MAGIC};
    return values;
}

PluginInfoChunk::PluginInfoChunk() : MsgPackChunk(PluginInfoChunkProperty::VST_MAGIC) {
    setIntProperty(&PluginInfoChunkProperty::VST_MAGIC, 0x5175696c); // "Quil"
}
