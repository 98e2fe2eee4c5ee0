#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

/// Writes a sound file of 24-bit samples. Throws HostError when the file can't be written.
class WavFile {
public:
    WavFile(const std::string& path, int numChannels, int sampleRate);
    ~WavFile(); // a file that was not finished is removed

    /// One buffer per channel; samples beyond ±1 are cut.
    void write(const std::vector<const float*>& channels, int numFrames);
    void finish();

    /// The most seconds that fit into one file.
    static double getLongest(int numChannels, int sampleRate);

private:
    void writeHeader();
    void writeBytes(const void* data, size_t size);

    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::string path;
    std::unique_ptr<std::FILE, Close> file;
    uint32_t numChannels, sampleRate;
    uint32_t dataSize = 0;
    std::vector<uint8_t> bytes;
};
