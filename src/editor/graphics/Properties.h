#pragma once

#include "editor/graphics/ControlRef.h"

#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class AM_Colour;
class AM_Graphic;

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

/// How a skin says a truth. Any text but these two means `others`.
struct SwitchWords {
    const char* off = "NO";
    const char* on = "YES";
    bool others = false;

    std::optional<bool> find(std::string_view text) const;
};

/// How a property stands in a skin.
struct SkinLine {
    enum When { IfChanged, Always, Never };

    int id = 0; // as it is written; read with any
    When written = IfChanged;
    bool isEntry = false;     // of a list: read with its own id only
    bool isLayer = false;     // stands directly behind the control's own lines
    bool neverClears = false; // any text switches it on, and only a number above 0 counts
};

/// One property that a skin can set: a row of the table in which a class lists its own. Skins, clones, undo and the
/// inspector all go by these rows.
///     rows.insert(rows.end(), {{"customSnap", &customSnap, 0, 10, 0, 0.01f},
///                              {"BlendMode", &blendMode, 0, 10, 0, 1, &k_BlendModeNames},
///                              {"use modulo", &useModulo, false},
///                              {"direction", &vertical, false, k_Directions, {.written = SkinLine::Always}},
///                              {"clientpane", &clientPane, getViewMan(), {.id = 1}}});
/// The default is what a fresh object holds: only what differs from it is written.
/// Two rows can have the same name or the same member; the first row that knows the text reads it.
struct AM_ControlPropertyDesc {
    enum Kind : int { Float, Integer, Text, Boolean, Reference };

    AM_ControlPropertyDesc(const char* name, float* member, float minimum, float maximum, float defaultValue,
                           float step, SkinLine line = {})
        : AM_ControlPropertyDesc(Float, name, member, minimum, maximum, defaultValue, step, line) {}
    /// With choices it is written and read by name. They outlive the row.
    AM_ControlPropertyDesc(const char* name, int* member, float minimum, float maximum, float defaultValue,
                           float step = 1, const ValueNames* choices = nullptr, SkinLine line = {})
        : AM_ControlPropertyDesc(Integer, name, member, minimum, maximum, defaultValue, step, line) {
        this->choices = choices;
    }
    template <class Enum>
    requires(std::is_enum_v<Enum> && sizeof(Enum) == sizeof(int))
        AM_ControlPropertyDesc(const char* name, Enum* member, float minimum, float maximum, Enum defaultValue,
                               float step, const ValueNames* choices)
        : AM_ControlPropertyDesc(Integer, name, member, minimum, maximum, static_cast<float>(defaultValue), step) {
        this->choices = choices;
    }
    AM_ControlPropertyDesc(const char* name, bool* member, bool defaultValue, const SwitchWords& words = {},
                           SkinLine line = {})
        : AM_ControlPropertyDesc(Boolean, name, member, 0, 1, defaultValue, 1, line) {
        this->words = words;
    }
    /// Cut to the greatest length in bytes.
    AM_ControlPropertyDesc(const char* name, std::string* member, int maximumLength,
                           SkinLine line = {.written = SkinLine::Always})
        : AM_ControlPropertyDesc(Text, name, member, 0, static_cast<float>(maximumLength), 0, 0, line) {}
    /// A text that the class makes itself of what it holds. The default is the empty one.
    AM_ControlPropertyDesc(const char* name, std::function<std::string()> getText,
                           std::function<void(std::string_view)> setText, SkinLine line = {})
        : AM_ControlPropertyDesc(Text, name, nullptr, 0, 255, 0, 0, line) {
        access = std::make_shared<Access>(Access{std::move(getText), std::move(setText), {}, {}});
    }
    /// Another control, colour or graphic, said by its name. The view manager finds it.
    template <class Object, class Finder>
    AM_ControlPropertyDesc(const char* name, ControlRef<Object>* member, Finder* viewMan, SkinLine line = {})
        : AM_ControlPropertyDesc(Reference, name, member, 0, 31, 0, 0, line) {
        access =
            std::make_shared<Access>(Access{[member]() -> std::string { return *member ? (*member)->getName() : ""; },
                                            [member, viewMan](std::string_view wanted) {
                                                if constexpr (std::is_same_v<Object, AM_Colour>)
                                                    *member = viewMan->findColour(wanted);
                                                else if constexpr (std::is_base_of_v<AM_Graphic, Object>)
                                                    *member = viewMan->findGraphic(wanted);
                                                else
                                                    *member = viewMan->findControl(wanted);
                                            },
                                            [member]() -> AM_GuiObject* { return member->get(); },
                                            [member](AM_GuiObject* object) { *member = object; }});
    }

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
    /// The same from a line of a skin, where `neverClears` counts.
    void readLine(std::string_view text) const;
    /// What a reference leads to.
    AM_GuiObject* getObject() const { return kind == Reference ? access->getObject() : nullptr; }
    void setObject(AM_GuiObject* object) const { access->setObject(object); }

    bool isDefault() const;
    bool isWritten() const;
    void reset() const { kind == Text ? setText({}) : setValue(defaultValue); }

    Kind kind;
    const char* name;
    void* member;
    float minimum, maximum, defaultValue, step;
    const ValueNames* choices = nullptr; // of an integer
    SwitchWords words = {};              // of a truth
    SkinLine line;

private:
    /// What is neither a number nor a plain text.
    struct Access {
        std::function<std::string()> getText;
        std::function<void(std::string_view)> setText;
        std::function<AM_GuiObject*()> getObject;
        std::function<void(AM_GuiObject*)> setObject;
    };

    AM_ControlPropertyDesc(Kind kind, const char* name, void* member, float minimum, float maximum, float defaultValue,
                           float step, SkinLine line = {})
        : kind(kind), name(name), member(member), minimum(minimum), maximum(maximum), defaultValue(defaultValue),
          step(step), line(line) {}

    std::shared_ptr<const Access> access;
};

using PropertyRows = std::vector<AM_ControlPropertyDesc>;

/// The row that a property line means, or null.
const AM_ControlPropertyDesc* findProperty(const PropertyRows& rows, std::string_view name, int id = 0,
                                           std::string_view value = {});
/// Applies a property line; false when no row has its name.
bool readProperty(const PropertyRows& rows, std::string_view name, std::string_view value, int id = 0);
/// Gives an object the values of another one of its class.
void copyProperties(const PropertyRows& from, const PropertyRows& to);

/// A text as it can stand between the quotes of a skin line: a quote, a line end, '=' or a comment's beginning is
/// written as "&#39;".
std::string skinValue(std::string_view text);
std::string readSkinValue(std::string_view value);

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
    /// Every row that has to be, and of these only layers or only others.
    void write(const PropertyRows& rows, bool layers = false);

private:
    void writeText(const char* name, std::string_view value, int id);
    void writeNumber(const char* name, float value, int id);
    void writeNumber(const char* name, int value, int id);

    std::string& skin;
    const char* kind;
    std::string owner;
};
