#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

/// Where a value stands in its range, 0 to 1; 0 in an empty range.
inline float normalise(float value, float minimum, float maximum) {
    return maximum == minimum ? 0.f : (value - minimum) / (maximum - minimum);
}

/// The texts of a stepped value, one for each whole number from its minimum on.
class ValueNames {
public:
    ValueNames() = default;
    ValueNames(std::initializer_list<const char*> names, int minimum = 0)
        : minimum(minimum), names(names.begin(), names.end()) {}
    /// Asks `textOf` (float to text) once for every whole step from minimum to maximum.
    template <class TextOf>
    ValueNames(float minimum, float maximum, TextOf&& textOf) : minimum(static_cast<int>(minimum)) {
        for (float value = minimum; value <= maximum && names.size() < maximumCount; ++value)
            names.emplace_back(textOf(value));
    }

    /// The text of the step that the value has reached, empty outside the range.
    const std::string& operator[](float value) const;
    /// The value with this text.
    std::optional<int> find(std::string_view name) const;

    bool isEmpty() const { return names.empty(); }
    int getCount() const { return static_cast<int>(names.size()); }
    int getMinimum() const { return minimum; }
    int getMaximum() const { return minimum + getCount() - 1; }

private:
    static constexpr size_t maximumCount = 65536; // a menu that nobody reads to its end

    int minimum = 0;
    std::vector<std::string> names;
};

/// One property that a skin can set: a row of the table in which a class lists its own.
///     rows.insert(rows.end(), {{"customSnap", &customSnap, 0, 10, 0, 0.01f},
///                              {"BlendMode", &blendMode, 0, 10, 0, 1, &blendModeNames},
///                              {"use modulo", &useModulo, false}});
/// The default is what a fresh object holds: only what differs from it is written.
struct AM_ControlPropertyDesc {
    enum Kind : int { Float, Integer, Text, Boolean };

    AM_ControlPropertyDesc(const char* name, float* member, float minimum, float maximum, float defaultValue,
                           float step)
        : AM_ControlPropertyDesc(Float, name, member, minimum, maximum, defaultValue, step, nullptr) {}
    /// With choices it is written and read by name. They outlive the row.
    AM_ControlPropertyDesc(const char* name, int* member, float minimum, float maximum, float defaultValue,
                           float step = 1, const ValueNames* choices = nullptr)
        : AM_ControlPropertyDesc(Integer, name, member, minimum, maximum, defaultValue, step, choices) {}
    template <class Enum>
    requires(std::is_enum_v<Enum> && sizeof(Enum) == sizeof(int))
        AM_ControlPropertyDesc(const char* name, Enum* member, float minimum, float maximum, Enum defaultValue,
                               float step, const ValueNames* choices)
        : AM_ControlPropertyDesc(Integer, name, member, minimum, maximum, static_cast<float>(defaultValue), step,
                                 choices) {}
    AM_ControlPropertyDesc(const char* name, bool* member, bool defaultValue)
        : AM_ControlPropertyDesc(Boolean, name, member, 0, 1, defaultValue, 1, nullptr) {}
    /// Always written; cut to the greatest length in bytes.
    AM_ControlPropertyDesc(const char* name, std::string* member, int maximumLength)
        : AM_ControlPropertyDesc(Text, name, member, 0, static_cast<float>(maximumLength), 0, 0, nullptr) {}

    /// The member as a number; 0 for a text.
    float getValue() const;
    /// Stores a number as it is, without looking at the limits; texts stay.
    void setValue(float value) const;
    /// Moves a float by steps and stays inside the limits; other kinds stay.
    void adjust(float steps) const;
    /// The value as the skin says it: "-150.00", "multiply", "YES".
    std::string getText() const;
    /// Takes what a skin says. A choice outside the list or the limits gives the default, "yes" is no "YES".
    void setText(std::string_view text) const;

    bool isDefault() const;
    void reset() const { kind == Text ? setText({}) : setValue(defaultValue); }

    Kind kind;
    const char* name;
    const ValueNames* choices;
    void* member;
    float minimum, maximum, defaultValue, step;

private:
    AM_ControlPropertyDesc(Kind kind, const char* name, void* member, float minimum, float maximum, float defaultValue,
                           float step, const ValueNames* choices)
        : kind(kind), name(name), choices(choices), member(member), minimum(minimum), maximum(maximum),
          defaultValue(defaultValue), step(step) {}
};

using PropertyRows = std::vector<AM_ControlPropertyDesc>;

/// The row of this name, or null.
const AM_ControlPropertyDesc* findProperty(const PropertyRows& rows, std::string_view name);
/// Applies a property line; false when no row has its name.
bool readProperty(const PropertyRows& rows, std::string_view name, std::string_view value);
/// Gives an object the values of another one of its class.
void copyProperties(const PropertyRows& from, const PropertyRows& to);

/// A text as it can stand between the quotes of a skin line, which know no escape: without quotes, line ends and the
/// beginnings of comments.
std::string skinValue(std::string_view text);

/// Adds the property lines of one control or graphic to a skin text.
class PropertyWriter {
public:
    static constexpr const char* control = "PROPERTY control";
    static constexpr const char* graphic = "GR_PROPERTY graphic";

    PropertyWriter(std::string& skin, const char* kind, std::string_view owner)
        : skin(skin), kind(kind), owner(skinValue(owner)) {}

    /// "\nPROPERTY control='Knob 1' name='pointerSize' id='0' value='12.00'": floats get two decimals, truths are
    /// "YES" and "NO".
    template <class Value> void write(const char* name, const Value& value, int id = 0) {
        if constexpr (std::is_same_v<Value, bool>)
            writeText(name, value ? "YES" : "NO", id);
        else if constexpr (std::is_arithmetic_v<Value>)
            writeNumber(name, value, id);
        else
            writeText(name, value, id);
    }
    /// Every row whose member differs from its default.
    void write(const PropertyRows& rows);

private:
    void writeText(const char* name, std::string_view value, int id);
    void writeNumber(const char* name, float value, int id);
    void writeNumber(const char* name, int value, int id);

    std::string& skin;
    const char* kind;
    std::string owner;
};
