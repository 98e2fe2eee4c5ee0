/*
 * Turns msgpack maps into typed properties and back. Reading runs from parse through holdsObject
 * and the library's unpacker to parseMap, which gives scalars to the same setters that callers
 * use, and arrays and nested maps to the hooks of the derived chunk. Writing goes through
 * packScalars, in the family's order. Both directions find a property by the address of its key,
 * so a key has to come from the chunk's own family. parse validates at the end; parseMap alone
 * doesn't.
 */
#include "nks/MsgPackChunk.h"

#include "foundation/Log.h"
#include "nks/Exception.h"
#include "nks/Packer.h"

#include <msgpack.hpp>

#include <algorithm>
#include <map>
#include <sstream>

using AM_STD::debugLog;

// The cast isn't checked at run time: what getValues of a family lists must all be definitions of
// this type. Null stays null.
const MsgPackKeyValuePairDefinition* MsgPackKeyValuePairDefinition::findByName(std::string_view key) const {
    return static_cast<const MsgPackKeyValuePairDefinition*>(SmartEnum::findByName(key));
}

// The setters call this before they assign, so a refused value leaves the old one in place. The
// two texts only go into the message.
void MsgPackKeyValuePair::checkType(MsgPackKeyValuePairDefinition::ValueType type, const char* access,
                                    const char* typeName) const {
    if (definition->valueType != type)
        throw ValueTypeException(
            formatString("Error: %s \"%s\" is not a %s property ", access, definition->getName(), typeName));
}

void MsgPackKeyValuePair::setIntValue(int32_t value) {
    checkType(definition->kInt, "setIntValue", "int");
    intValue = value;
}

void MsgPackKeyValuePair::setFloatValue(float value) {
    checkType(definition->kFloat, "setFloatValue", "float");
    floatValue = value;
}

void MsgPackKeyValuePair::setBoolValue(bool value) {
    checkType(definition->kBool, "setBoolValue", "bool");
    boolValue = value;
}

void MsgPackKeyValuePair::setStringValue(std::string value) {
    checkType(definition->kString, "setStringValue", "string");
    stringValue = std::move(value);
}

int32_t MsgPackKeyValuePair::getIntValue() const {
    checkType(definition->kInt, "getIntValue", "int");
    return intValue;
}

const std::string& MsgPackKeyValuePair::getStringValue() const {
    checkType(definition->kString, "getStringValue", "string");
    return stringValue;
}

std::string MsgPackKeyValuePair::toString() const {
    std::ostringstream text;
    text << "property: name=\"" << definition->getName() << "\" value=";
    switch (definition->valueType) {
    case MsgPackKeyValuePairDefinition::kInt:
        text << intValue << " type: int";
        break;
    case MsgPackKeyValuePairDefinition::kBool:
        text << (boolValue ? "true" : "false") << " type: bool";
        break;
    case MsgPackKeyValuePairDefinition::kFloat:
        text << floatValue << " type: float";
        break;
    case MsgPackKeyValuePairDefinition::kString:
        text << '"' << stringValue << "\" type: string";
        break;
    default:
        text << "unknown type: unknown";
    }
    return text.str();
}

// Compares addresses, not texts. A null key finds nothing, since setProperty never stores one. The
// result points into the vector, so adding another property can make it invalid.
const MsgPackKeyValuePair* MsgPackChunk::findProperty(const Definition* definition) const {
    const auto property = std::find_if(properties.begin(), properties.end(),
                                       [=](const auto& property) { return property.definition == definition; });
    return property == properties.end() ? nullptr : &*property;
}

// Sets a value in place if the key already has one, so the list never holds a key twice and
// getNumProperties is also the number of map entries.
template <class SetValue> void MsgPackChunk::setProperty(const Definition* definition, SetValue setValue) {
    if (!definition)
        throw ValueTypeException("def = NULL");
    if (const MsgPackKeyValuePair* property = findProperty(definition))
        return setValue(const_cast<MsgPackKeyValuePair&>(*property));
    // Only a new key needs this check: whatever is in the list has passed it before.
    const auto family = definitions->getValues();
    if (std::find(family.begin(), family.end(), definition) == family.end())
        throw ValueTypeException(formatString("def key \"%s\" not known", definition->getName()));
    // The value is set before the property joins the list. If the setter throws because of the
    // type, no empty entry stays behind.
    MsgPackKeyValuePair property{definition};
    setValue(property);
    properties.push_back(std::move(property));
}

void MsgPackChunk::setIntProperty(const Definition* definition, int32_t value) {
    setProperty(definition, [=](MsgPackKeyValuePair& property) { property.setIntValue(value); });
}

void MsgPackChunk::setFloatProperty(const Definition* definition, float value) {
    setProperty(definition, [=](MsgPackKeyValuePair& property) { property.setFloatValue(value); });
}

void MsgPackChunk::setBoolProperty(const Definition* definition, bool value) {
    setProperty(definition, [=](MsgPackKeyValuePair& property) { property.setBoolValue(value); });
}

void MsgPackChunk::setStringProperty(const Definition* definition, std::string value) {
    // Captured by reference so that the text can be moved; setProperty calls the function at most
    // once.
    setProperty(definition, [&](MsgPackKeyValuePair& property) { property.setStringValue(std::move(value)); });
}

const MsgPackKeyValuePair& MsgPackChunk::getProperty(const Definition* definition, const char* operation) const {
    if (const MsgPackKeyValuePair* property = findProperty(definition))
        return *property;
    throw ValueNotSetException(
        formatString("Error! %s key \"%s\" not set\n", operation, definition ? definition->getName() : ""));
}

int32_t MsgPackChunk::getIntProperty(const Definition* definition) const {
    return getProperty(definition, "getIntProperty").getIntValue();
}

std::string MsgPackChunk::getStringProperty(const Definition* definition) const {
    return getProperty(definition, "getStringProperty").getStringValue();
}

/// Whether the bytes begin with a whole msgpack object. The library alone would also take types that NKS files can't
/// have, and reserve memory for as many elements as an array claims.
static bool holdsObject(std::string_view bytes) {
    static constexpr uint8_t numberSizes[] = {4, 8, 1, 2, 4, 8, 1, 2, 4, 8}; // from 0xca on
    // Counts the objects still to come, without recursion. A map of two pairs takes itself off and
    // adds four: 1 + 2 * 2 - 1 = 4. A count can reach 2^32 - 1 and doubles for a map, hence the 64
    // bits.
    uint64_t numMissing = 1;
    while (numMissing > 0) {
        if (bytes.empty())
            return false;
        const auto type = static_cast<uint8_t>(bytes[0]);
        uint64_t numBytes = 1, numElements = 0;
        // Small maps and arrays have their count in the low four bits: 0x83 is a map of 3 pairs.
        if (type >= 0x80 && type < 0xa0) {
            numElements = type & 15;
        } else if (type >= 0xa0 && type < 0xc0) {
            // Short texts have their length in the low five bits: 0xa5 and 5 characters make 6
            // bytes.
            numBytes += type & 31;
        } else if (type >= 0xca && type < 0xd4) {
            // Numbers of fixed size: 0xca is a float, so 1 + 4 = 5 bytes.
            numBytes += numberSizes[type - 0xca];
        } else if (type >= 0xda && type < 0xe0) {
            // The length or count follows, in 2 bytes or in 4
            numBytes += type % 2 ? 4 : 2;
            // The length bytes themselves must be there before they are read.
            if (bytes.size() < numBytes)
                return false;
            uint32_t count = 0;
            // The highest byte comes first: 01 02 gives 258. Below 0xdc it is the length of a
            // text, from there on the count of an array or map.
            for (const char byte : bytes.substr(1, numBytes - 1))
                count = count << 8 | static_cast<uint8_t>(byte);
            (type < 0xdc ? numBytes : numElements) += count;
        } else if (type > 0xc0 && type < 0xe0 && type != 0xc2 && type != 0xc3) {
            // Refuses binary data, extensions, texts with a one-byte length and the unassigned
            // 0xc1. Nil, booleans and small integers match no branch and pass as single bytes.
            throw msgpack::parse_error("parse error");
        }
        if (bytes.size() < numBytes)
            return false;
        const bool isMap = (type >= 0x80 && type < 0x90) || type == 0xde || type == 0xdf;
        // For an object without elements the unsigned 0 - 1 wraps around, and adding it takes
        // exactly one off.
        numMissing += (isMap ? 2 : 1) * numElements - 1;
        bytes.remove_prefix(numBytes);
    }
    return true;
}

bool MsgPackChunk::parse(const std::stringstream& stream, uint32_t offset, uint32_t length) {
    std::string_view bytes = stream.view();
    // substr throws for a start behind the end, so the offset is limited: 12 in a stream of 10
    // bytes gives an empty view. A length that reaches too far is cut by substr itself.
    bytes = bytes.substr(std::min<size_t>(offset, bytes.size()), length);
    msgpack::object_handle object; // nil
    // Incomplete bytes leave the object nil, which is no map, so that parseMap's conversion throws
    // type_error. The handle owns the memory of the unpacked entries and must outlive parseMap.
    if (holdsObject(bytes))
        object = msgpack::unpack(bytes.data(), bytes.size());
    parseMap(object.get());
    return doValidateState();
}

// The entries are visited in the order of their key texts, not of the stream. If "b" holds a map
// that no sub-chunk takes, "a" has been set by then and "c" is not read any more.
bool MsgPackChunk::parseMap(const msgpack::object& map) {
    std::map<std::string, msgpack::object> entries;
    map.convert(entries); // of equal keys this keeps the last one, which map.as<...>() doesn't
    for (const auto& [key, value] : entries) {
        const Definition* definition = definitions->findByName(key);
        // This comes before the hooks: an array or a nested map also needs a key in the family, or
        // parseArray and hasSubChunk aren't asked.
        if (!definition) {
            debugLog("Error! MsgPackChunk::parseMap couldn't find definition for key \"%s\"\n", key);
            continue;
        }
        // A scalar whose type differs from that of its key is skipped without a message, not
        // converted: an integer under a float key leaves the property as it was.
        switch (value.type) {
        case msgpack::type::BOOLEAN:
            if (definition->valueType == Definition::kBool)
                setBoolProperty(definition, value.as<bool>());
            break;
        case msgpack::type::POSITIVE_INTEGER:
        case msgpack::type::NEGATIVE_INTEGER: {
            const int32_t number = value.as<int32_t>(); // refuses larger ones under any key
            if (definition->valueType == Definition::kInt)
                setIntProperty(definition, number);
            break;
        }
        case msgpack::type::FLOAT32:
        case msgpack::type::FLOAT64:
            // The library keeps both widths as a double, so one field serves for both.
            if (definition->valueType == Definition::kFloat)
                setFloatProperty(definition, static_cast<float>(value.via.f64));
            break;
        case msgpack::type::STR:
            if (definition->valueType == Definition::kString)
                setStringProperty(definition, value.as<std::string>());
            break;
        case msgpack::type::ARRAY:
            parseArray(key, value);
            break;
        case msgpack::type::MAP:
            // The sub-chunk looks keys up in its own family. It isn't validated here, and an early
            // end inside it stops only its own reading.
            if (MsgPackChunk* subChunk = hasSubChunk(key)) {
                subChunk->parseMap(value);
                break;
            }
            debugLog("Error! no subchunk defined for key %s", key);
            return false;
        default:
            debugLog("can't find property with matching type for name %s\n", key);
        }
    }
    return true;
}

// Array keys are left out because no property ever stands for one. The derived chunk's
// validateState runs only when all required scalars are there.
bool MsgPackChunk::doValidateState() const {
    for (const SmartEnum* value : definitions->getValues()) {
        const auto* definition = static_cast<const Definition*>(value);
        if (definition->required && definition->valueType != Definition::kArray && !findProperty(definition))
            throw ValueNotSetException(
                formatString("Error! doValidateState missing required property \"%s\"\n\n", definition->getName()));
    }
    return validateState();
}

// Writes no map header, so the caller must announce the right number of entries. Keys without a
// value are left out.
int MsgPackChunk::packScalars(std::ostream& stream) const {
    Packer packer(stream);
    for (const SmartEnum* definition : definitions->getValues()) {
        const MsgPackKeyValuePair* property = findProperty(static_cast<const Definition*>(definition));
        if (!property)
            continue;
        packer.packText(definition->getName());
        switch (property->definition->valueType) {
        case Definition::kInt:
            packer.pack_int32(property->intValue);
            break;
        case Definition::kBool:
            packer.pack(property->boolValue);
            break;
        case Definition::kFloat:
            packer.packFloat(property->floatValue);
            break;
        // Only texts get here: no setter accepts an array key.
        default:
            packer.packText(property->stringValue);
        }
    }
    return packer.getNumBytes();
}

int MsgPackChunk::packProperties(std::ostream& stream) const {
    Packer packer(stream);
    packer.pack_map(getNumProperties());
    // This uses a packer of its own on the same stream. The outer one noted its start before the
    // header, so its number of bytes covers both.
    packScalars(stream);
    return packer.getNumBytes();
}

// Lists the properties in the order in which they were first set, unlike the packed form.
std::string MsgPackChunk::toString() const {
    std::string text;
    for (const MsgPackKeyValuePair& property : properties)
        text += property.toString() + "\n";
    return text;
}
