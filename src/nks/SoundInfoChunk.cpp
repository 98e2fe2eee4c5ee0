/*
 * Keeps the searchable description of a preset and turns it into a MessagePack map. Single values
 * live in the base class as properties, while bank chain, types and modes are lists of this class.
 * pack() validates, announces the number of pairs, then writes the properties and the lists that
 * aren't empty; parseArray() fills the same lists from arrays that are read.
 */
#include "nks/SoundInfoChunk.h"

#include "foundation/Log.h"
#include "nks/Exception.h"
#include "nks/Packer.h"

#include <msgpack.hpp>

// constinit makes the compiler refuse a definition that would need code at start-up, so other
// static objects can use these constants whatever the order of initialisation.
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::AUTHOR(kString, "author", false);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::NAME(kString, "name", true);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::COMMENT(kString, "comment", false);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::VENDOR(kString, "vendor", true);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::DEVICE_TYPE(kString, "deviceType", true);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::UUID(kString, "UUID", false);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::UUID_LOWER(kString, "uuid", false);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::BANKCHAIN(kArray, "bankchain", true);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::TYPES(kArray, "types", false);
constinit const SoundInfoChunkProperty SoundInfoChunkProperty::MODES(kArray, "modes", false);

std::span<const SmartEnum* const> SoundInfoChunkProperty::getValues() const {
    // A property added above has to be listed here too, or getValues() won't yield it. The array
    // is static because the returned span only points to it.
    static constexpr const SmartEnum* values[] = {&AUTHOR, &NAME,       &COMMENT,   &VENDOR, &DEVICE_TYPE,
                                                  &UUID,   &UUID_LOWER, &BANKCHAIN, &TYPES,  &MODES};
    return values;
}

static constexpr int k_MaxBankChainLength = 3;

void SoundInfoChunk::addBankChainEntry(std::string name) {
    if (bankChain.size() < k_MaxBankChainLength)
        bankChain.push_back(std::move(name));
}

void SoundInfoChunk::setBankChainEntry(std::string name, int32_t index) {
    if (index >= k_MaxBankChainLength)
        throw IndexOutOfBoundsException("max index is 2");
    // An index behind the end appends at the next free place: with one name stored, index 2 puts
    // the new one at index 1.
    if (index >= 0 && index < static_cast<int>(bankChain.size()))
        bankChain[index] = std::move(name);
    else
        bankChain.push_back(std::move(name));
}

// Reports a failure by throwing, so the result is true whenever it returns.
bool SoundInfoChunk::validateState() const {
    if (bankChain.empty() || bankChain[0].empty())
        throw ValueNotSetException("bankChain has to have at least one entry\n");
    return true;
}

int SoundInfoChunk::pack(std::ostream& stream) const {
    // Comes before the first write, so that a refused chunk leaves no partial map in the stream.
    doValidateState();
    Packer packer(stream);
    const auto packNames = [&packer](const std::vector<std::string>& names) {
        packer.pack_array(names.size());
        for (const std::string& name : names)
            packer.packText(name);
    };
    // A MessagePack map starts with its number of pairs, so this sum has to match what follows.
    // Each list that isn't empty adds one: five properties with a bank chain and types but no
    // modes give 7.
    packer.pack_map(getNumProperties() + !bankChain.empty() + !types.empty() + !modes.empty());
    packScalars(stream);
    if (!bankChain.empty()) {
        packer.packText("bankchain");
        packNames(bankChain);
    }
    if (!types.empty()) {
        packer.packText("types");
        // An array of arrays: {"Bass", "Sub Bass"} and {"Organ"} are announced as 2 entries, then
        // as 2 names and 1 name.
        packer.pack_array(types.size());
        for (const std::vector<std::string>& type : types)
            packNames(type);
    }
    if (!modes.empty()) {
        packer.packText("modes");
        packNames(modes);
    }
    return packer.getNumBytes();
}

bool SoundInfoChunk::parseArray(const std::string& key, const msgpack::object& array) {
    // Names are added to those already held, not put in their place. An element of the wrong type
    // makes as() throw, so false stands for an unknown key alone.
    if (key == "bankchain" || key == "modes") {
        std::vector<std::string>& names = key == "modes" ? modes : bankChain;
        for (std::string& name : array.as<std::vector<std::string>>())
            names.push_back(std::move(name));
    } else if (key == "types") {
        // The inner elements stay msgpack objects until the loop converts the first two, so a
        // third one of another type does no harm.
        for (const auto& names : array.as<std::vector<std::vector<msgpack::object>>>()) {
            std::vector<std::string>& type = types.emplace_back();
            for (size_t i = 0; i < names.size() && i < 2; ++i)
                type.push_back(names[i].as<std::string>());
        }
    } else {
        AM_STD::debugLog("Error: unexpected array, key %s", key);
        return false;
    }
    return true;
}

std::string SoundInfoChunk::toString() const {
    AM_STD::debugLog("%s", MsgPackChunk::toString());
    std::string text;
    for (int i = 0; i < static_cast<int>(bankChain.size()) && i < k_MaxBankChainLength; ++i)
        text += formatString("bankChain: %d %s\n", i, bankChain[i]);
    // A subtype gets a line of its own under the same label as its type.
    for (const std::vector<std::string>& type : types)
        for (const std::string& name : type)
            text += "types: " + name + "\n";
    for (const std::string& mode : modes)
        text += "modes: " + mode + "\n";
    return text;
}
