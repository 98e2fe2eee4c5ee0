#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace RIFF {
class Chunk;
class File;
} // namespace RIFF

class MsgPackChunk;
class NKS_Data;

/// Moves a preset between a RIFF file and memory. Both stay the caller's.
///
/// Throws the exceptions of this folder, msgpack's unpack_error and type_error, and RIFF::Exception, which is no
/// std::exception.
class NKS_File {
public:
    NKS_File(RIFF::File* file, NKS_Data* data);
    virtual ~NKS_File() = default;

    /// Prepares a file for writing: a new one gets all chunks. Returns the one of the plug-in's state.
    static RIFF::Chunk* addMissingChunks(RIFF::File* file);

    void read();
    /// After a failure the old file at that path is untouched; what the system says comes as std::system_error.
    void write(const std::string& path);

    /// Reads a whole file's content, from whatever source. Throws nothing but std::exceptions.
    static void load(std::string_view content, NKS_Data& data);

private:
    RIFF::Chunk& getChunk(const char* name) const;
    std::string_view readBody(const char* name, uint32_t& version) const;

    void readChunk(const char* name, uint32_t& version, MsgPackChunk& content) const;
    void writeChunk(const char* name, uint32_t version, const MsgPackChunk& content) const;

    RIFF::File* file;
    NKS_Data* data;
    uint32_t nisiVersion = 1, nicaVersion = 1, plidVersion = 1, pchkVersion = 1;
};
