#pragma once

#include <string>
#include <string_view>
#include <vector>

struct AM_ParamInfo;

/// The data of complex parameters, from the binary section of a preset.
class PresetChunks {
public:
    /// text: the state up to its first zero byte
    PresetChunks(std::string_view text, std::string_view state);
    PresetChunks(const PresetChunks&) = delete;
    PresetChunks& operator=(const PresetChunks&) = delete;

    bool find(int number, const AM_ParamInfo& info, std::string& data) const;

private:
    struct Chunk {
        std::string_view data;
        bool isReversed; // written by a host of the other byte order
    };

    void index(std::string_view bytes);

    std::string binary;
    std::vector<Chunk> chunks;
};
