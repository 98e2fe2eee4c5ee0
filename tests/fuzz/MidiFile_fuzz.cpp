// Any bytes as a MIDI file for the host program. It may throw a HostError; what it accepts is in order of time.

#include "host/Song.h"
#include "platform/MemoryFile.h"

#include <cmath>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
    const platform::MemoryFile file({reinterpret_cast<const char*>(data), size});
    try {
        const Song song = Song::fromMidiFile(file.getPath());
        double last = 0;
        for (const Song::Event& event : song.getEvents()) {
            if (!(event.seconds >= last && std::isfinite(event.seconds)))
                std::abort();
            last = event.seconds;
        }
        song.getTransport(last / 2);
    } catch (const HostError&) {
    }
    return 0;
}
