/*
 * Moves values between members in memory, numbers and the text of a skin, guided by rows that say
 * where each member is and what kind it has. Reading goes from `readProperty` through
 * `findProperty` and `readLine` to `setText`; writing goes from `PropertyWriter::write` through
 * `isWritten` and `getText` to `writeText`. `skinValue` encodes signs that would upset a skin
 * line, and `readSkinValue` decodes them.
 */
#include "editor/graphics/Properties.h"

#include "foundation/Format.h"
#include "foundation/Unicode.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

const std::string& ValueNames::operator[](float value) const {
    static const std::string none;
    // With a minimum of 1, the value 3 gives the third name. Values outside the names, and those
    // that are not numbers, give an empty string.
    const float index = value - static_cast<float>(minimum);
    return index >= 0 && index < static_cast<float>(names.size()) ? names[static_cast<size_t>(index)] : none;
}

std::optional<int> ValueNames::find(std::string_view name) const {
    for (size_t i = 0; i < names.size(); ++i)
        if (names[i] == name)
            return minimum + static_cast<int>(i);
    return std::nullopt;
}

namespace {

/// Members are also enums, so they are read and written by their bytes.
template <class Value> Value load(const void* member) {
    // The type follows from the row's kind, so the member must be as large as that: an enum
    // described as Integer needs the size of an int.
    Value value;
    std::memcpy(&value, member, sizeof value);
    return value;
}
template <class Value> void store(void* member, Value value) {
    std::memcpy(member, &value, sizeof value);
}

int toInt(float value) {
    // 2 to the 31st is the first float too large for an int. Converting it, or what is not a
    // number, would be undefined, so these give 0.
    constexpr float limit = 2147483648.f;
    return value >= -limit && value < limit ? static_cast<int>(value) : 0;
}

/// With so many decimals, or more where it takes them to read the same number back.
std::string formatNumber(float value, size_t decimals) {
    // These have no decimal point, so the padding below would make "inf.00" of them.
    if (!std::isfinite(value))
        return AM_STD::formatText("%f", value);
    char digits[64];
    // Without a precision this gives the fewest digits that read back as the same float: 0.125
    // stays "0.125" even where two decimals are asked for.
    std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed).ptr);
    size_t point = text.find('.');
    // Whole numbers come without a point: "5" becomes "5." and then "5.00".
    if (point == text.npos) {
        point = text.size();
        text += '.';
    }
    const size_t length = point + 1 + decimals;
    if (text.size() < length)
        text.append(length - text.size(), '0');
    return text;
}

} // namespace

std::optional<bool> SwitchWords::find(std::string_view text) const {
    return text == on ? std::optional(true) : text == off ? std::optional(false) : std::nullopt;
}

float AM_ControlPropertyDesc::getValue() const {
    switch (kind) {
    case Float:
        return load<float>(member);
    case Integer:
        return static_cast<float>(load<int>(member));
    case Boolean:
        return load<bool>(member);
    case Text:
    case Reference:
        break;
    }
    return 0;
}

// Doesn't keep to minimum and maximum; `adjust` does. Text and references are left as they are.
void AM_ControlPropertyDesc::setValue(float value) const {
    switch (kind) {
    case Float:
        return store(member, value);
    case Integer:
        return store(member, toInt(value));
    case Boolean:
        return store(member, value != 0);
    case Text:
    case Reference:
        break;
    }
}

void AM_ControlPropertyDesc::adjust(float steps) const {
    if (kind == Float)
        setValue(std::max(std::min(getValue() + steps * step, maximum), minimum));
}

std::string AM_ControlPropertyDesc::getText() const {
    switch (kind) {
    case Float:
        // Rows with steps finer than 0.01 get five decimals, so that a step shows.
        return formatNumber(load<float>(member), step < 0.01f ? 5 : 2);
    case Integer:
        return choices ? (*choices)[getValue()] : AM_STD::formatText("%d", load<int>(member));
    case Boolean:
        return load<bool>(member) ? words.on : words.off;
    case Text:
    case Reference:
        return access ? access->getText() : *static_cast<std::string*>(member);
    }
    return {};
}

void AM_ControlPropertyDesc::setText(std::string_view value) const {
    // A copy, because the scanning functions need a terminated string and a view needn't have one.
    const std::string text(value);
    switch (kind) {
    case Float: {
        float number;
        AM_STD::scanFloat(text.c_str(), &number);
        return store(member, number);
    }
    case Integer: {
        int number = load<int>(member);
        if (choices) {
            // A name that is unknown, or whose number is outside the row's range, gives the
            // default instead of keeping the old value.
            const auto choice = choices->find(value);
            number = choice && *choice >= minimum && *choice <= maximum ? *choice : toInt(defaultValue);
        } else {
            AM_STD::scanInt(text.c_str(), &number);
        }
        return store(member, number);
    }
    case Boolean:
        // Text that is neither of the two words sets what the row holds in `others`.
        return store(member, words.find(value).value_or(words.others));
    case Text:
    case Reference:
        if (access)
            access->setText(value);
        else
            *static_cast<std::string*>(member) = cutText(value, static_cast<size_t>(maximum));
    }
}

void AM_ControlPropertyDesc::readLine(std::string_view text) const {
    // Taken before `setText` overwrites it. In a row that never clears, an Integer of 3 that reads
    // "0" goes back to 3, while a Boolean becomes true.
    const float before = getValue();
    setText(text);
    if (line.neverClears && getValue() <= 0)
        setValue(kind == Boolean ? 1 : before);
}

bool AM_ControlPropertyDesc::isDefault() const {
    switch (kind) {
    case Float:
        return load<float>(member) == defaultValue;
    case Integer:
        // The default is a float and goes through the same conversion as in `setValue`, so that
        // both sides are cut alike.
        return load<int>(member) == toInt(defaultValue);
    case Boolean:
        return load<bool>(member) == (defaultValue == 1);
    case Text:
    case Reference:
        break;
    }
    // Text and references have no default of their own: empty counts as unchanged.
    return getText().empty();
}

bool AM_ControlPropertyDesc::isWritten() const {
    return line.written == SkinLine::Always || (line.written == SkinLine::IfChanged && !isDefault());
}

// Rows may share a name. Among Boolean ones the first whose words include the value wins: with
// "a"/"b" and "c"/"d", "c" picks the second row. If none knows the word, the first match is
// returned and takes its `others`. The id matters just for rows that are entries. The result
// points into `rows` and lasts no longer than they do.
const AM_ControlPropertyDesc* findProperty(const PropertyRows& rows, std::string_view name, int id,
                                           std::string_view value) {
    const AM_ControlPropertyDesc* found = nullptr;
    for (const auto& row : rows)
        if (name == row.name && (!row.line.isEntry || id == row.line.id)) {
            if (row.kind != AM_ControlPropertyDesc::Boolean || row.words.find(value))
                return &row;
            if (!found)
                found = &row;
        }
    return found;
}

bool readProperty(const PropertyRows& rows, std::string_view name, std::string_view value, int id) {
    const auto* const row = findProperty(rows, name, id, value);
    if (row)
        row->readLine(value);
    // True when a row was found, even if the value was no use to it.
    return row;
}

// Rows are paired by position and the kind is taken from `from`, so both lists must describe the
// same members in the same order. Surplus rows of the longer list are skipped.
void copyProperties(const PropertyRows& from, const PropertyRows& to) {
    for (size_t i = 0; i < from.size() && i < to.size(); ++i) {
        if (from[i].kind == AM_ControlPropertyDesc::Text)
            to[i].setText(from[i].getText());
        else if (from[i].kind == AM_ControlPropertyDesc::Reference)
            to[i].setObject(from[i].getObject());
        else if (from[i].kind == AM_ControlPropertyDesc::Integer)
            store(to[i].member, load<int>(from[i].member)); // large ones don't fit a float
        else
            to[i].setValue(from[i].getValue());
    }
}

/// What would end the text, come back as a blank or begin a comment, and what the others are written with.
static constexpr std::string_view k_Signs = "'\n\r\t=/*&";

static std::string writeSign(char sign) {
    return "&#" + std::to_string(sign) + ";";
}

std::string skinValue(std::string_view text) {
    std::string value;
    value.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i], next = i + 1 < text.size() ? text[i + 1] : 0;
        if ((c == '/' || c == '*') && i > 0 && text[i - 1] == '/')
            value += "''"; // closed and opened again, the quotes keep a comment from beginning
        // An ampersand is encoded just before "#", where it could be taken for a sign: "a & b"
        // stays, while a typed "&#39;" becomes "&#38;#39;".
        const bool isHarmless = c == '/' || c == '*' || (c == '&' ? next != '#' : k_Signs.find(c) == k_Signs.npos);
        value += isHarmless ? std::string(1, c ? c : ' ') : writeSign(c);
    }
    return value;
}

std::string readSkinValue(std::string_view value) {
    std::string text;
    text.reserve(value.size());
    while (!value.empty()) {
        // Signs outside the list stay as they are. The text is passed over once, so "&#38;#39;"
        // gives "&#39;" and is not decoded a second time.
        const auto sign = std::find_if(k_Signs.begin(), k_Signs.end(), [&](char each) {
            return value.starts_with("&#") && value.starts_with(writeSign(each));
        });
        const bool isWritten = sign != k_Signs.end();
        text += isWritten ? *sign : value[0];
        value.remove_prefix(isWritten ? writeSign(*sign).size() : 1);
    }
    return text;
}

// One call writes either the layer rows or the others, in the order of the rows; writing both
// takes two calls.
void PropertyWriter::write(const PropertyRows& rows, bool layers) {
    for (const auto& row : rows)
        if (row.line.isLayer == layers && row.isWritten())
            writeText(row.name, row.getText(), row.line.id);
}

void PropertyWriter::writeText(const char* name, std::string_view value, int id) {
    skin += AM_STD::formatText("\n%s='%s' name='%s' id='%d' value='%s'", kind, owner, name, id, skinValue(value));
}

void PropertyWriter::writeNumber(const char* name, float value, int id) {
    writeText(name, formatNumber(value, 2), id);
}

// Whole numbers don't pass through a float, so they get no decimals and large ones keep all their
// digits.
void PropertyWriter::writeNumber(const char* name, int value, int id) {
    writeText(name, AM_STD::formatText("%d", value), id);
}
