#pragma once

#include "nks/MsgPackChunk.h"

class SoundInfoChunkProperty final : public MsgPackKeyValuePairDefinition {
public:
    using MsgPackKeyValuePairDefinition::MsgPackKeyValuePairDefinition;
    static const SoundInfoChunkProperty AUTHOR, NAME, COMMENT, VENDOR, DEVICE_TYPE, UUID, UUID_LOWER, BANKCHAIN, TYPES,
        MODES;
    std::span<const SmartEnum* const> getValues() const override;
};

/// What a browser shows of a preset, and what it finds it by.
class SoundInfoChunk final : public MsgPackChunk {
public:
    SoundInfoChunk() : MsgPackChunk(SoundInfoChunkProperty::NAME) {}

    /// The bank chain says where the preset stands: product, bank, subbank. A fourth name is ignored.
    void addBankChainEntry(std::string name);
    /// Replaces a name, or appends one when there is none at the index.
    void setBankChainEntry(std::string name, int32_t index);
    void addMode(std::string mode) { modes.push_back(std::move(mode)); }
    void addType(std::string type) { types.push_back({std::move(type)}); }
    void addType(std::string type, std::string subtype) { types.push_back({std::move(type), std::move(subtype)}); }

    const std::vector<std::string>* getBankChain() const { return &bankChain; }
    const std::vector<std::vector<std::string>>* getTypes() const { return &types; } // each with its subtype, if any
    const std::vector<std::string>* getModes() const { return &modes; }

    int pack(std::ostream& stream) const override;
    std::string toString() const; // the lists; the properties go to the log

protected:
    bool validateState() const override;
    bool parseArray(const std::string& key, const msgpack::object& array) override;

private:
    std::vector<std::string> bankChain;
    std::vector<std::vector<std::string>> types;
    std::vector<std::string> modes;
};
