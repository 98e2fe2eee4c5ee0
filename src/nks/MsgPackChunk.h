#pragma once

#include "storage/SmartEnum.h"

#include <msgpack/object_fwd.hpp>

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

/// A key that chunks of one family can hold. Its address is its identity: two families can use the same text.
class MsgPackKeyValuePairDefinition : public SmartEnum {
public:
    enum ValueType : int32_t {
        kInt,
        kBool,
        kFloat,
        kString,
        kArray, // never a property: the chunk keeps lists of its own
    };

    constexpr MsgPackKeyValuePairDefinition(ValueType valueType, const char* key, bool required)
        : SmartEnum(key), valueType(valueType), required(required) {}

    const MsgPackKeyValuePairDefinition* findByName(std::string_view key) const override;

    const ValueType valueType;
    const bool required;

protected:
    ~MsgPackKeyValuePairDefinition() = default;
};

/// A key with its value, which stands in the field of the key's type. Asking for another type throws
/// ValueTypeException.
struct MsgPackKeyValuePair {
    const MsgPackKeyValuePairDefinition* definition;
    float floatValue = 0;
    int32_t intValue = 0;
    bool boolValue = false;
    std::string stringValue{};

    void setIntValue(int32_t value);
    void setFloatValue(float value);
    void setBoolValue(bool value);
    void setStringValue(std::string value);
    int32_t getIntValue() const;
    const std::string& getStringValue() const;
    std::string toString() const;

private:
    void checkType(MsgPackKeyValuePairDefinition::ValueType type, const char* access, const char* typeName) const;
};

/// A record that is stored as one msgpack map. Its family of keys says what it can hold.
class MsgPackChunk {
public:
    using Definition = MsgPackKeyValuePairDefinition;

    virtual ~MsgPackChunk() = default;

    // These throw ValueTypeException for a key of another type or family, and then change nothing.
    void setIntProperty(const Definition* definition, int32_t value);
    void setFloatProperty(const Definition* definition, float value);
    void setBoolProperty(const Definition* definition, bool value);
    void setStringProperty(const Definition* definition, std::string value);
    // These throw ValueNotSetException when the chunk has no such property.
    int32_t getIntProperty(const Definition* definition) const;
    std::string getStringProperty(const Definition* definition) const;
    const MsgPackKeyValuePair* findProperty(const Definition* definition) const; // null when there is none

    /// Takes over what one map within the stream's content says, and validates the whole. Beside the exceptions of this
    /// folder it throws msgpack's unpack_error and type_error; what was read until then stays.
    bool parse(const std::stringstream& stream, uint32_t offset, uint32_t length);
    /// False when a map inside the map ended the reading early.
    bool parseMap(const msgpack::object& map);

    /// Validates, writes the chunk as one map and returns the number of bytes.
    virtual int pack(std::ostream& stream) const = 0;
    /// Throws ValueNotSetException when a required value is missing.
    bool doValidateState() const;

    std::string toString() const;

protected:
    /// Any key will do: it stands for its family.
    explicit MsgPackChunk(const Definition& definition) : definitions(&definition) {}
    MsgPackChunk(const MsgPackChunk&) = default;
    MsgPackChunk& operator=(const MsgPackChunk&) = default;

    virtual bool validateState() const = 0;
    /// Takes an array in; false when the chunk has no use for it.
    virtual bool parseArray(const std::string& key, const msgpack::object& array) = 0;
    /// The chunk that a map under this key belongs to.
    virtual MsgPackChunk* hasSubChunk(const std::string& key) { return nullptr; }

    int packScalars(std::ostream& stream) const;    // keys and values in the family's order
    int packProperties(std::ostream& stream) const; // the same as a whole map
    int getNumProperties() const { return static_cast<int>(properties.size()); }

private:
    template <class SetValue> void setProperty(const Definition* definition, SetValue setValue);
    const MsgPackKeyValuePair& getProperty(const Definition* definition, const char* operation) const;

    const Definition* definitions;
    std::vector<MsgPackKeyValuePair> properties; // in the order in which they were first set
};
