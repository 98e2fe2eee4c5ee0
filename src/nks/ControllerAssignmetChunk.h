#pragma once

#include "nks/MsgPackChunk.h"

class ParameterAssignmetChunkProperty final : public MsgPackKeyValuePairDefinition {
public:
    using MsgPackKeyValuePairDefinition::MsgPackKeyValuePairDefinition;
    static const ParameterAssignmetChunkProperty ID, NAME, SECTION, AUTONAME, VFLAG;
    std::span<const SmartEnum* const> getValues() const override;
};

class ControllerAssignmetChunkProperty final : public MsgPackKeyValuePairDefinition {
public:
    using MsgPackKeyValuePairDefinition::MsgPackKeyValuePairDefinition;
    static const ControllerAssignmetChunkProperty NI8;
    std::span<const SmartEnum* const> getValues() const override;
};

/// One knob of a hardware controller and the parameter that it turns.
class ParameterAssignmetChunk final : public MsgPackChunk {
public:
    ParameterAssignmetChunk() : MsgPackChunk(ParameterAssignmetChunkProperty::NAME) {}

    int pack(std::ostream& stream) const override { return packProperties(stream); }

protected:
    bool validateState() const override { return true; }
    bool parseArray(const std::string& key, const msgpack::object& array) override { return true; }
};

/// The pages of a hardware controller, each with up to 8 knobs.
class ControllerAssignmetChunk final : public MsgPackChunk {
public:
    ControllerAssignmetChunk() : MsgPackChunk(ControllerAssignmetChunkProperty::NI8) {}

    void addPage(); // of 8 unassigned knobs
    /// Never null, and valid until pages are added.
    ParameterAssignmetChunk* getParameterChunk(int32_t page, int32_t parameter);

    int pack(std::ostream& stream) const override;
    std::string toString() const;

protected:
    /// Throws NotStandardConformException when knobs next to each other begin the same section.
    bool validateState() const override;
    bool parseArray(const std::string& key, const msgpack::object& array) override;

private:
    std::vector<std::vector<ParameterAssignmetChunk>> pages;
};
