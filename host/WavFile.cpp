/*
 * Writes sound as a WAV file with 24-bit samples. The constructor writes a preliminary header,
 * write() appends blocks and counts their bytes, and finish() goes back to enter the final sizes.
 * An object destroyed without finish() deletes its file, so that no half-written one stays behind.
 */
#include "host/WavFile.h"

#include "host/PluginHost.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace {
constexpr uint32_t bytesPerSample = 3;
constexpr uint32_t headerSize = 44;

/// A name given by mistake must not cost anybody a song or a preset. Pipes and devices hold nothing.
bool holdsSomethingElse(const std::string& path) {
    std::error_code error;
    // A missing file isn't a regular one either, so a new name passes.
    if (!std::filesystem::is_regular_file(path, error))
        return false;
    char start[4];
    std::ifstream file(path, std::ios::binary);
    file.read(start, sizeof start);
    // An empty file may be overwritten, but one of fewer than four bytes can't match and is kept.
    return file.gcount() > 0 && std::string_view(start, size_t(file.gcount())) != "RIFF";
}
} // namespace

WavFile::WavFile(const std::string& path, int numChannels, int sampleRate)
    : path(path), numChannels(uint32_t(numChannels)), sampleRate(uint32_t(sampleRate)) {
    // Has to come before fopen(), which empties an existing file.
    if (holdsSomethingElse(path))
        throw HostError(path + " is no sound file and stays as it is: choose another name");
    file.reset(std::fopen(path.c_str(), "wb"));
    if (!file)
        throw HostError("can't write " + path + ": " + std::strerror(errno));
    writeHeader();
}

WavFile::~WavFile() {
    if (!file)
        return;
    // Still open here means that finish() didn't get to closing it. It is closed before it is
    // removed.
    file.reset();
    std::error_code error;
    // symlink_status() doesn't follow links, so a link stays too.
    if (std::filesystem::is_regular_file(std::filesystem::symlink_status(path, error))) // not a pipe or device
        std::filesystem::remove(path, error);
}

double WavFile::getLongest(int numChannels, int sampleRate) {
    // In seconds, limited by the 32-bit sizes in the header. Example: stereo at 48000 Hz takes
    // 288000 bytes a second, which allows about 14913 seconds.
    return (UINT32_MAX - headerSize) / (double(bytesPerSample) * numChannels * sampleRate);
}

void WavFile::writeBytes(const void* data, size_t size) {
    if (size > 0 && std::fwrite(data, 1, size, file.get()) != size)
        throw HostError("can't write " + path + ": " + std::strerror(errno));
}

void WavFile::writeHeader() {
    const uint32_t frameSize = numChannels * bytesPerSample;
    // Laid out exactly as in the file. The size field leaves out the first 8 bytes, so it is 36
    // plus the data.
    const struct {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t size;
        char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        uint32_t formatSize = 16;
        uint16_t format = 1; // whole numbers
        uint16_t numChannels;
        uint32_t sampleRate, bytesPerSecond;
        uint16_t frameSize, bitsPerSample = bytesPerSample * 8;
        char data[4] = {'d', 'a', 't', 'a'};
        uint32_t dataSize;
    } header{.size = headerSize - 8 + dataSize,
             .numChannels = uint16_t(numChannels),
             .sampleRate = sampleRate,
             .bytesPerSecond = sampleRate * frameSize,
             .frameSize = uint16_t(frameSize),
             .dataSize = dataSize};
    // Padding between the fields would shift everything after it.
    static_assert(sizeof header == headerSize);
    writeBytes(&header, sizeof header);
}

void WavFile::write(const std::vector<const float*>& channels, int numFrames) {
    bytes.clear();
    for (int frame = 0; frame < numFrames; ++frame)
        for (const float* channel : channels) {
            const float sample = channel[frame];
            // Full scale is 8388607 in both directions, louder samples are clipped, and NaN or
            // infinity becomes silence.
            const int32_t value =
                std::isfinite(sample) ? int32_t(std::lround(std::clamp(sample, -1.0f, 1.0f) * 8388607.0)) : 0;
            // Lowest byte first. Example: 0.5 rounds to 0x400000 and is stored as 00 00 40.
            for (int shift = 0; shift < 24; shift += 8)
                bytes.push_back(uint8_t(value >> shift));
        }
    // Checked before anything of the block is written, and by subtraction, because a 32-bit sum
    // could wrap around.
    if (bytes.size() > UINT32_MAX - headerSize - dataSize)
        throw HostError(path + " would grow too large");
    writeBytes(bytes.data(), bytes.size());
    dataSize += uint32_t(bytes.size());
}

void WavFile::finish() {
    // Chunks have an even length. The extra byte isn't counted in dataSize.
    if (dataSize % 2)
        writeBytes("", 1);
    if (std::fseek(file.get(), 0, SEEK_SET) == 0) // a pipe keeps the first header
        writeHeader();
    // Buffered data may fail to be written as late as here, so the result counts. release() keeps
    // the destructor from closing the file again and deleting it.
    if (std::fclose(file.release()) != 0)
        throw HostError("can't write " + path + ": " + std::strerror(errno));
}
