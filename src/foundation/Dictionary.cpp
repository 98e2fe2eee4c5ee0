/*
 * Keeps texts by key in a sorted map of limited size and turns them into one line and back.
 * serialize() escapes the two signs and joins the entries; deserialize() cuts the line at
 * unescaped colons and passes each piece to parseEntry(), which splits it, removes the backslashes
 * and stores it through set(), so the size limit holds there too.
 */
#include "foundation/Dictionary.h"

#include "foundation/Log.h"

#include <algorithm>
#include <utility>

namespace {

std::string replaceAll(std::string text, const std::string& search, const std::string& replacement) {
    // Goes on behind the replacement, or the colon inside a fresh "\:" would be found again
    // without end.
    for (std::size_t at = text.find(search); at != std::string::npos; at = text.find(search, at + replacement.size()))
        text.replace(at, search.size(), replacement);
    return text;
}

std::string escaped(const std::string& text) {
    return replaceAll(replaceAll(text, ">", "\\>"), ":", "\\:");
}
std::string unescaped(const std::string& text) {
    return replaceAll(replaceAll(text, "\\>", ">"), "\\:", ":");
}

/// Finds a sign from `start` on that neither stands at `start` nor follows a backslash.
std::size_t findUnescaped(const std::string& text, char sign, std::size_t start = 0) {
    // Starting one further keeps text[at - 1] inside the text and makes a key at least one
    // character long: in ">b" no separator is found.
    std::size_t at = text.find(sign, start + 1);
    while (at != std::string::npos && text[at - 1] == '\\')
        at = text.find(sign, at + 1);
    return at;
}

} // namespace

void AM_SerializableDictionary::set(std::string key, std::string value) {
    // A known key gets its new value even when the map is full.
    if (const auto known = entries.find(key); known != entries.end())
        known->second = std::move(value);
    else if (entries.size() < maxSize)
        entries.emplace(std::move(key), std::move(value));
    else
        AM_STD::debugLog("can't add new entry. max size of %d entries reached.", maxSize);
}

std::string AM_SerializableDictionary::get(const std::string& key) const {
    const auto entry = entries.find(key);
    return entry == entries.end() ? std::string() : entry->second;
}

bool AM_SerializableDictionary::hasValue(const std::string& value) const {
    return std::any_of(entries.begin(), entries.end(), [&](const auto& entry) { return entry.second == value; });
}

std::string AM_SerializableDictionary::getKeyForValue(const std::string& value) const {
    for (const auto& [key, entryValue] : entries)
        if (entryValue == value)
            return key;
    return {};
}

std::vector<std::string> AM_SerializableDictionary::getKeys() const {
    std::vector<std::string> keys;
    for (const auto& entry : entries)
        keys.push_back(entry.first);
    return keys;
}

std::string AM_SerializableDictionary::serialize() const {
    std::string text;
    for (const auto& [key, value] : entries) {
        // Empty only before the first entry, since each one writes at least a '>'.
        if (!text.empty())
            text += ':';
        text += escaped(key) + '>' + escaped(value);
    }
    return text;
}

void AM_SerializableDictionary::deserialize(const std::string& text) {
    clear();
    std::size_t start = 0;
    while (start < text.size()) {
        const std::size_t end = findUnescaped(text, ':', start);
        // Without a further colon, end is npos and the huge length makes substr() take the rest.
        parseEntry(text.substr(start, end - start));
        if (end == std::string::npos)
            break;
        start = end + 1;
    }
}

void AM_SerializableDictionary::parseEntry(const std::string& item) {
    const std::size_t separator = findUnescaped(item, '>');
    if (separator == std::string::npos) {
        AM_STD::debugLog("parser error: can't find '>' in string %s", item);
        return;
    }
    // Splits before unescaping, as an escaped '>' would otherwise look like the separator. An
    // empty value is refused: "a>" sets nothing.
    const std::string key = item.substr(0, separator), value = item.substr(separator + 1);
    if (key.empty() || value.empty()) {
        AM_STD::debugLog("error: key or value is empty!");
        return;
    }
    set(unescaped(key), unescaped(value));
}

void AM_SerializableDictionary::print() const {
    for (const auto& [key, value] : entries)
        AM_STD::debugLog("\"%s\" -> \"%s\"", key, value);
}
