#pragma once

#include <map>
#include <string>
#include <vector>

/// A small map of texts with a largest number of entries, and a one-line text form: `key>value` in the order of the
/// keys, joined by ":"; both signs carry a backslash inside keys and values.
class AM_SerializableDictionary {
public:
    explicit AM_SerializableDictionary(int maxSize) : maxSize(static_cast<unsigned>(maxSize)) {}

    int size() const { return static_cast<int>(entries.size()); }
    void clear() { entries.clear(); }

    /// A new key beyond the largest number of entries is refused, and the log says so.
    void set(std::string key, std::string value);
    /// Empty when the key is absent.
    std::string get(const std::string& key) const;
    void remove(const std::string& key) { entries.erase(key); }

    bool hasKey(const std::string& key) const { return entries.count(key) != 0; }
    bool hasValue(const std::string& value) const;
    /// The first key with this value, or an empty text.
    std::string getKeyForValue(const std::string& value) const;
    std::vector<std::string> getKeys() const;

    std::string serialize() const;
    /// Replaces all entries by those of the text; what can't be read is logged and skipped.
    void deserialize(const std::string& text);
    /// Sets the entry of one `key>value`.
    void parseEntry(const std::string& item);

    /// Writes the entries to the log.
    void print() const;

private:
    std::map<std::string, std::string> entries;
    unsigned maxSize;
};
