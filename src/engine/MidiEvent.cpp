/*
 * Stores an event as six fields of four bytes, a marker first, and reads them in the same order,
 * so write, read and the size of 24 must change together.
 */
#include "engine/MidiEvent.h"

using namespace AM_Serialization;

static constexpr int32_t streamMarker = 999;

int AM_MidiEvent::getSerializedSize() const {
    return 24;
}

std::ostream& AM_MidiEvent::write(std::ostream& stream) const {
    writeInt(stream, streamMarker);
    writeInt(stream, type);
    writeInt(stream, id);
    writeFloat(stream, field1);
    writeFloat(stream, field2);
    return writeInt(stream, timestamp);
}

std::istream& AM_MidiEvent::read(std::istream& stream) {
    int32_t marker;
    readInt(stream, marker);
    // The marker's bytes stay consumed here; nothing rewinds the stream.
    if (marker != streamMarker)
        return stream;
    AM_MidiEvent event;
    readInt(stream, event.type);
    readInt(stream, event.id);
    readFloat(stream, event.field1);
    readFloat(stream, event.field2);
    readInt(stream, event.timestamp);
    *this = event;
    return stream;
}
