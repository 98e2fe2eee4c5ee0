/*
 * Stores a preset text in a host's stream and brings it back. writeState puts a length in front of
 * the text; readState checks that length and collects the text, and loadState passes it to
 * HostStates. readAll and writeAll repeat the stream's calls until all bytes are through or the
 * stream gives up.
 */
#include "plugin/vst3/State.h"

#include "foundation/Log.h"
#include "plugin/HostStates.h"
#include "plugin/vst3/SharedEngine.h"

#include <algorithm>

using AM_STD::debugLog;

namespace {

// A text of up to 8 bytes counts as no preset; a length above 64 MiB is refused before anything is
// allocated.
constexpr int32_t smallest = 8, largest = 64 << 20; // bytes
constexpr std::string_view nameHeader = "#pgm=";

/// How many bytes have come. Streams may deliver less at a time.
size_t readAll(vst3::IBStream& stream, char* target, size_t size) {
    size_t done = 0;
    for (int32_t result = vst3::ok; done < size && result == vst3::ok;) {
        int32_t count = 0;
        result = stream.read(target + done, static_cast<int32_t>(size - done), &count);
        if (count <= 0)
            break;
        done += std::min(static_cast<size_t>(count), size - done);
    }
    return done;
}

bool writeAll(vst3::IBStream& stream, const char* source, size_t size) {
    for (size_t done = 0; done < size;) {
        int32_t count = 0;
        std::string part(source + done, size - done); // hosts take it as theirs
        // An ok without progress also ends it, as the loop would otherwise never finish.
        if (stream.write(part.data(), static_cast<int32_t>(part.size()), &count) != vst3::ok || count <= 0)
            return false;
        done += static_cast<size_t>(count);
    }
    return true;
}

} // namespace

bool writeState(vst3::IBStream& stream, const std::string& text) {
    // Four bytes in the machine's own byte order; readState reads them back the same way.
    const int32_t length = static_cast<int32_t>(text.size());
    return writeAll(stream, reinterpret_cast<const char*>(&length), sizeof length) &&
           writeAll(stream, text.data(), text.size());
}

std::optional<std::string> readState(vst3::IBStream& stream) {
    int32_t length = 0;
    if (readAll(stream, reinterpret_cast<char*>(&length), sizeof length) != sizeof length || length < 0 ||
        length > largest)
        return {};
    std::string text;
    while (text.size() < static_cast<size_t>(length)) { // in parts: the length may be wrong
        constexpr size_t longestPart = 1 << 20;
        // A length of 2.5 MiB is read as 1, 1 and 0.5 MiB. Memory thus grows with the data that
        // really comes, not with the number in front of it.
        const size_t before = text.size(), part = std::min(length - before, longestPart);
        text.resize(before + part);
        if (readAll(stream, text.data() + before, part) != part)
            return {};
    }
    return text;
}

int32_t loadState(vst3::IBStream& stream, SharedEngine& engine, HostStates& states) {
    const std::optional<std::string> text = readState(stream);
    if (!text)
        return vst3::isFalse;
    // Too short for a preset, but no failure: the engine keeps what it has.
    if (text->size() <= smallest)
        return vst3::ok;
    constexpr size_t longestName = 28;
    // The name is only logged. Without a line end, find gives the largest size_t, and the minimum
    // falls back to 28 characters.
    if (text->starts_with(nameHeader))
        debugLog("hasProgramName %s",
                 text->substr(nameHeader.size(), std::min(text->find('\n') - nameHeader.size(), longestName)));
    else
        debugLog("hasProgramName false");
    return states.load(engine.getAudioMan(), engine.getMarks(), *text) ? vst3::ok : vst3::isFalse;
}
