/*
 * Reads, checks and writes the knob pages of a hardware controller as MessagePack: one map whose
 * key "ni8" holds an array of pages, each an array of parameter maps. Pages come from addPage(),
 * which makes 8 placeholder slots, or from parseArray(), which appends what it reads;
 * getParameterChunk() hands out single slots for editing. pack() runs the state check before it
 * writes its first byte, so a check that throws leaves the stream untouched.
 */
#include "nks/ControllerAssignmetChunk.h"

#include "foundation/Log.h"
#include "nks/Exception.h"
#include "nks/Packer.h"

#include <msgpack.hpp>

#include <stdexcept>

// Constant initialization, which constinit enforces, has these ready before the constructor of any
// static object runs; the chunk constructors refer to NAME and NI8.
constinit const ParameterAssignmetChunkProperty ParameterAssignmetChunkProperty::ID(kInt, "id", false);
constinit const ParameterAssignmetChunkProperty ParameterAssignmetChunkProperty::NAME(kString, "name", true);
constinit const ParameterAssignmetChunkProperty ParameterAssignmetChunkProperty::SECTION(kString, "section", false);
constinit const ParameterAssignmetChunkProperty ParameterAssignmetChunkProperty::AUTONAME(kBool, "autoname", false);
constinit const ParameterAssignmetChunkProperty ParameterAssignmetChunkProperty::VFLAG(kBool, "vflag", false);

std::span<const SmartEnum* const> ParameterAssignmetChunkProperty::getValues() const {
    static constexpr const SmartEnum* values[] = {&ID, &NAME, &SECTION, &AUTONAME, &VFLAG};
    return values;
}

constinit const ControllerAssignmetChunkProperty ControllerAssignmetChunkProperty::NI8(kArray, "ni8", true);

std::span<const SmartEnum* const> ControllerAssignmetChunkProperty::getValues() const {
    static constexpr const SmartEnum* values[] = {&NI8};
    return values;
}

static constexpr int k_SlotsPerPage = 8;

static ParameterAssignmetChunk createSlot() {
    ParameterAssignmetChunk slot;
    slot.setStringProperty(&ParameterAssignmetChunkProperty::NAME, "unassigned");
    return slot;
}

void ControllerAssignmetChunk::addPage() {
    pages.emplace_back(k_SlotsPerPage, createSlot());
}

ParameterAssignmetChunk* ControllerAssignmetChunk::getParameterChunk(int32_t page, int32_t parameter) {
    const int numPages = static_cast<int>(pages.size());
    // Without pages this check is passed over, and the last one throws std::out_of_range instead,
    // before pages[page] is read.
    if (numPages > 0 && (page < 0 || page >= numPages))
        throw IndexOutOfBoundsException(
            formatString("Error: index %d out of bounds, only %d pages exist", page, numPages));
    if (parameter >= k_SlotsPerPage) {
        AM_STD::debugLog("Too many param on page %d, param %d", page, parameter);
        throw IndexOutOfBoundsException(formatString("Error: index %d out of bounds, only 8 params exist", parameter));
    }
    // Pages that were read can hold fewer than 8 slots, so the real size is tested too: with 5
    // slots, parameter 6 passes the check above and throws here.
    if (numPages == 0 || parameter < 0 || parameter >= static_cast<int>(pages[page].size()))
        throw std::out_of_range("invalid vector<T> subscript");
    return &pages[page][parameter];
}

bool ControllerAssignmetChunk::validateState() const {
    if (pages.empty())
        throw ValueNotSetException("no pages!");
    for (const auto& page : pages) {
        std::string previousSection;
        for (const ParameterAssignmetChunk& slot : page) {
            if (!slot.doValidateState())
                return false;
            const MsgPackKeyValuePair* section = slot.findProperty(&ParameterAssignmetChunkProperty::SECTION);
            if (!section)
                continue;
            // Slots without a section are skipped and leave previousSection as it is, so the
            // sections A, none, A throw as well. An empty name never counts as a repeat, and each
            // page starts afresh.
            if (!previousSection.empty() && section->stringValue == previousSection)
                throw NotStandardConformException(
                    "Two controllers with same section name next to each other, on the same page. NI really doesn't "
                    "like that.. Death by snu snu!!");
            previousSection = section->stringValue;
        }
    }
    return true;
}

int ControllerAssignmetChunk::pack(std::ostream& stream) const {
    doValidateState();
    Packer packer(stream);
    packer.pack_map(1);
    packer.packText("ni8");
    packer.pack_array(pages.size());
    for (const auto& page : pages) {
        // The array header states how many elements follow, so the slots must come straight after
        // it; they write to the same stream.
        packer.pack_array(page.size());
        for (const ParameterAssignmetChunk& slot : page)
            slot.pack(stream);
    }
    return packer.getNumBytes();
}

bool ControllerAssignmetChunk::parseArray(const std::string& key, const msgpack::object& array) {
    if (key != "ni8")
        return true;
    for (const auto& slots : array.as<std::vector<std::vector<msgpack::object>>>()) {
        auto& page = pages.emplace_back();
        // Slots past the eighth are dropped and a shorter page stays short. Each slot starts as
        // "unassigned" before its map is read.
        for (size_t i = 0; i < slots.size() && i < k_SlotsPerPage; ++i) {
            ParameterAssignmetChunk slot = createSlot();
            slot.parseMap(slots[i]);
            page.push_back(std::move(slot));
        }
    }
    return true;
}

std::string ControllerAssignmetChunk::toString() const {
    AM_STD::debugLog("number of pages %d:\n", pages.size());
    std::string text;
    for (size_t i = 0; i < pages.size(); ++i) {
        text += formatString("page %d:\n", i);
        for (size_t j = 0; j < pages[i].size(); ++j)
            text += formatString("param %d:\n", j) + pages[i][j].toString() + "\n";
    }
    return text;
}
