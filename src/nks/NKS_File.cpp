/*
 * Moves the four chunks of an NKS file to and from NKS_Data. Each payload starts with a version,
 * which read stores in the object and write puts back. A chunk must exist before it is written, so
 * a new file has to go through addMissingChunks first. load does the whole reading for content
 * that is only in memory.
 */
#include "nks/NKS_File.h"

#include "nks/Exception.h"
#include "nks/NKS_Data.h"
#include "platform/Files.h"
#include "platform/MemoryFile.h"

#include <libgig/RIFF.h>

#include <cstring>
#include <sstream>
#include <system_error>

namespace {

constexpr size_t k_VersionSize = sizeof(uint32_t); // in front of every chunk's payload

// Takes the first four bytes as they lie in memory, so a name needs at least four characters.
uint32_t getId(const char* name) {
    uint32_t id;
    std::memcpy(&id, name, sizeof(id));
    return id;
}

/// The first chunk with the name, or null. The library's own look-up finds the last.
RIFF::Chunk* findChunk(RIFF::File& file, const char* name) {
    // The file object itself remembers how far the walk has come, so two searches in one file
    // can't be interleaved.
    RIFF::Chunk* chunk = file.GetFirstSubChunk();
    while (chunk && chunk->GetChunkID() != getId(name))
        chunk = file.GetNextSubChunk();
    return chunk;
}

void checkFile(RIFF::File* file) {
    if (!file)
        throw NullPointerException("NULL pointer reference to RIFF::File object");
    if (file->GetListType() != getId("NIKS"))
        throw FormatException("Not a NKS file");
    // The library would find chunks behind the end, as many as fit into the size that the file claims.
    if (file->GetSize() > file->GetCurrentFileSize())
        throw FormatException("Broken NKS file (cut off)");
}

FormatException missingChunk(const char* name) {
    return FormatException(formatString("Broken NKS file (missing %s chunk)", name));
}

} // namespace

NKS_File::NKS_File(RIFF::File* file, NKS_Data* data) : file(file), data(data) {
    if (!data)
        throw NullPointerException("NULL pointer reference to NKS_Data object");
    checkFile(file);
}

RIFF::Chunk* NKS_File::addMissingChunks(RIFF::File* file) {
    checkFile(file);
    RIFF::Chunk* chunk = nullptr;
    // The plug-in's state has to stay last, because the chunk of the last round is returned. The
    // size of 1 is a placeholder until writeBody resizes; until then readBody refuses the chunk as
    // too short for a version.
    for (const char* name : {"NISI", "NICA", "PLID", "PCHK"}) {
        chunk = findChunk(*file, name);
        if (!chunk)
            chunk = file->AddSubChunk(getId(name), 1);
    }
    return chunk;
}

RIFF::Chunk& NKS_File::getChunk(const char* name) const {
    if (RIFF::Chunk* chunk = findChunk(*file, name))
        return *chunk;
    throw missingChunk(name);
}

/// What follows the version. Valid as long as the file.
std::string_view NKS_File::readBody(const char* name, uint32_t& version) const {
    RIFF::Chunk& chunk = getChunk(name);
    const size_t size = chunk.GetSize();
    const void* body = nullptr;
    // A chunk can't be larger than its file. Checking this first keeps a false size from making
    // the library reserve that much memory. A size of exactly 4 is a version with an empty body.
    if (size >= k_VersionSize && size <= file->GetCurrentFileSize())
        body = chunk.LoadChunkData(); // null when the file ends too early
    if (!body)
        throw missingChunk(name);
    std::memcpy(&version, body, k_VersionSize);
    return {static_cast<const char*>(body) + k_VersionSize, size - k_VersionSize};
}

void NKS_File::readChunk(const char* name, uint32_t& version, MsgPackChunk& content) const {
    const std::string_view payload = readBody(name, version);
    content.parse(std::stringstream(std::string(payload)), 0, payload.size());
}

// Fills the data chunk by chunk: when PLID fails, what NISI and NICA brought stays in it.
void NKS_File::read() {
    readChunk("NISI", nisiVersion, data->soundInfo);
    readChunk("NICA", nicaVersion, data->controllerAssignment);
    readChunk("PLID", plidVersion, data->pluginInfo);
    const std::string_view state = readBody("PCHK", pchkVersion);
    data->setPluginState(state.data(), state.size());
}

static void writeBody(RIFF::Chunk& chunk, uint32_t version, std::string_view payload) {
    // Resizing comes first, so that the loaded buffer has room for the version and the whole
    // payload.
    chunk.Resize(k_VersionSize + payload.size());
    const auto body = static_cast<char*>(chunk.LoadChunkData());
    if (!body)
        throw missingChunk(chunk.GetChunkIDString().c_str());
    std::memcpy(body, &version, k_VersionSize);
    payload.copy(body + k_VersionSize, payload.size());
}

void NKS_File::writeChunk(const char* name, uint32_t version, const MsgPackChunk& content) const {
    RIFF::Chunk& chunk = getChunk(name);
    std::ostringstream stream;
    // Packing into memory first gives the size, and leaves the chunk as it was if the content
    // fails its validation.
    content.pack(stream);
    writeBody(chunk, version, stream.view());
}

void NKS_File::write(const std::string& path) {
    writeChunk("NISI", nisiVersion, data->soundInfo);
    writeChunk("NICA", nicaVersion, data->controllerAssignment);
    writeChunk("PLID", plidVersion, data->pluginInfo);
    writeBody(getChunk("PCHK"), pchkVersion, data->pluginState);
    // The library would write into the old file, and leave a piece of the new one when the disk is full.
    const platform::MemoryFile memory;
    // Saving ties the file object to the path it saved to, so the real path is set afterwards.
    file->Save(memory.getPath());
    file->SetFileName(path);
    std::string content;
    int error = memory.read(content);
    // The target is replaced only after the new content could be read back completely. Either step
    // gives a system error number, or 0.
    if (!error)
        error = platform::replaceFile(path, content);
    if (error)
        throw std::system_error(error, std::system_category(), "Can't write " + path);
}

void NKS_File::load(std::string_view content, NKS_Data& data) {
    // Declared outside the try block so that it outlives the RIFF file that reads from it.
    const platform::MemoryFile memory(content);
    try {
        RIFF::File file(memory.getPath());
        NKS_File(&file, &data).read();
    } catch (const RIFF::Exception& exception) {
        throw FormatException(exception.Message);
    }
}
