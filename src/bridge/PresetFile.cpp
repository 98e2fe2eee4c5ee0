/*
 * Takes the preset text out of preset files, and wraps such a text as an .fxp program.
 * readPresetFile picks the wrapper by extension, then skips a header of fixed length, looks a
 * chunk up in a list or leaves the work to the NKS reader. What it answers is a copy, so the
 * file's bytes may go afterwards. Nothing here checks the text itself; that is left to whoever
 * loads it.
 */
#include "bridge/PresetFile.h"

#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "nks/NKS_Data.h"
#include "nks/NKS_File.h"

#include <cstdio>
#include <cstring>
#include <exception>

using AM_STD::debugLog;

namespace {

// As formatHostProgram builds it: seven fields of 4 bytes, 28 for the name and 4 for the text's
// size make 60.
constexpr size_t k_HostProgramHeader = 60;
constexpr size_t k_WrappedBankHeader = 176; // of a VST 2 plug-in's state inside a VST 3 one

// Copies the bytes because the position needn't be aligned for the type. The caller has to check
// first that the whole number lies inside.
template <class Number> Number readNumber(std::string_view bytes, size_t position) {
    Number number;
    std::memcpy(&number, bytes.data() + position, sizeof number);
    return number;
}

std::optional<std::string> textBehind(std::string_view bytes, size_t header) {
    // A file that ends with its header counts as no preset, so an empty .v2o gives nothing, not an
    // empty text.
    if (bytes.size() <= header)
        return {};
    return std::string(bytes.substr(header));
}

/// A VST 3 preset: "VST3", version, class id, the position of a list at its end. The list names the chunks.
std::string_view findVst3Chunk(std::string_view file, std::string_view id) {
    // A list begins with "List" and a count, 8 bytes. An entry has 4 bytes of id, 8 of position
    // and 8 of size: 20.
    constexpr size_t listPosition = 40, listHeader = 8, entrySize = 20;
    if (!file.starts_with("VST3") || file.size() < listPosition + sizeof(uint64_t))
        return {};
    const uint64_t start = readNumber<uint64_t>(file, listPosition);
    // The start is compared first, so that the subtraction can't wrap below zero.
    if (start > file.size() || file.size() - start < listHeader || !file.substr(start).starts_with("List"))
        return {};
    std::string_view list = file.substr(start);
    const uint32_t count = readNumber<uint32_t>(list, 4);
    list.remove_prefix(listHeader);
    // The count comes from the file and may be too high; the loop also ends when less than one
    // entry is left.
    for (uint32_t i = 0; i < count && list.size() >= entrySize; ++i, list.remove_prefix(entrySize)) {
        const uint64_t position = readNumber<uint64_t>(list, 4), size = readNumber<uint64_t>(list, 12);
        // Position and size are 64 bits wide and their sum could overflow, so the size is compared
        // with what is left behind the position.
        if (list.starts_with(id) && position <= file.size() && size <= file.size() - position)
            return file.substr(position, size);
    }
    return {};
}

std::optional<std::string> readVst3Preset(std::string_view file) {
    debugLog("loading .vstpreset...");
    // The controller's state is only logged. The sound comes from the component's, without which
    // loading fails.
    if (const std::string_view controller = findVst3Chunk(file, "Cont"); !controller.empty()) {
        debugLog("loading Steinberg::Vst::kControllerState...");
        debugLog("size: %d", controller.size());
    }
    const std::string_view component = findVst3Chunk(file, "Comp");
    if (component.empty()) {
        debugLog("loading failed obviously.");
        return {};
    }
    debugLog("loading Steinberg::Vst::kComponentState...");
    debugLog("size: %d", component.size());
    // Without the wrapper, 4 bytes stand before the text.
    return textBehind(component, component.starts_with("VstW") ? k_WrappedBankHeader : sizeof(int32_t));
}

std::optional<std::string> readNksPreset(std::string_view file) {
    std::printf("loading .nksf\n");
    try {
        NKS_Data data;
        NKS_File::load(file, data);
        return std::move(data.pluginState);
    } catch (const std::exception& exception) {
        debugLog("exception while trying to load nksf: %s", exception.what());
        return {};
    }
}

} // namespace

// Extensions are compared exactly, so they must come in lower case and without a dot.
std::optional<std::string> readPresetFile(std::string_view content, std::string_view extension) {
    if (extension == "v2o")
        return textBehind(content, 0);
    if (extension == "fxp")
        return textBehind(content, k_HostProgramHeader);
    if (extension == "nksf")
        return readNksPreset(content);
    if (extension == "vstpreset")
        return readVst3Preset(content);
    return {};
}

std::string formatHostProgram(std::string_view presetText, int32_t productCode, int numParameters,
                              std::string_view programName) {
    constexpr size_t nameField = 28, behindSize = 8;
    std::string image;
    image.reserve(k_HostProgramHeader + presetText.size());
    const auto add = [&](size_t number) { // the highest byte first
        for (int shift = 24; shift >= 0; shift -= 8)
            image += static_cast<char>(number >> shift);
    };
    image += "CcnK";
    // This size leaves out the first 8 bytes, itself among them: a text of 100 bytes gives 152
    // here, and 100 in the last field.
    add(k_HostProgramHeader - behindSize + presetText.size());
    image += "FPCh";
    add(1);
    add(productCode);
    add(1);
    add(numParameters);
    // Cut to 27 bytes and filled up with zeros to 28, so at least one zero ends the name.
    std::string name = cutText(programName, nameField - 1);
    name.resize(nameField);
    image += name;
    add(presetText.size());
    return image.append(presetText);
}
