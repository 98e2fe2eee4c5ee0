#pragma once

#include "storage/Serialization.h"

#include <cstdint>

/// A MIDI event on its way into the engine; the fields as in AM_MidiEventType.
class AM_MidiEvent : public AM_Serializable {
public:
    AM_MidiEvent() = default;
    AM_MidiEvent(int type, int id, float field1, float field2, int timestamp)
        : type(type), id(id), field1(field1), field2(field2), timestamp(timestamp) {}

    int getSerializedSize() const override;
    std::ostream& write(std::ostream& stream) const override;
    std::istream& read(std::istream& stream) override; // leaves the event alone when the stream holds something else

    int32_t type = 0;
    int32_t id = 0;
    float field1 = 0;
    float field2 = 0;
    int32_t timestamp = 0; // frames from the start of the host's block
};
