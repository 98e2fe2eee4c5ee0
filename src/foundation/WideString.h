#pragma once

#include <optional>
#include <string>

/// A text of 16-bit characters, for paths and file names. It holds a text, maybe an empty one, or nothing at all: it is
/// then not valid, and whoever needs its text gets the assertion "string not valid".
/// 8-bit texts are UTF-8.
class AM_String {
public:
    AM_String();
    AM_String(const char* text);     // null gives an empty text
    AM_String(const char16_t* text); // null is an error
    AM_String(const std::string& text);
    AM_String(const AM_String&) = default;
    AM_String& operator=(const AM_String&);
    virtual const char* toString() const; // for debugging: one text per thread, overwritten by the next call
    virtual ~AM_String() = default;

    /// Leaves the string not valid.
    void clear();
    const char16_t* chars() const; // null when not valid
    int length() const;
    int byteSize() const;
    bool isEmpty() const;
    char16_t& operator[](int position);
    const char16_t& operator[](int position) const;

    /// Fills `maximumBytes` + 1 bytes with the 8-bit text from `start` on and zeros. Returns the bytes written with the
    /// terminator, or 0 when the text had to be cut; for a maximum of 0 what the whole text needs.
    int copyToBuffer(char* target, int maximumBytes, int start) const;
    /// The whole 8-bit text; empty when not valid.
    std::string toUtf8() const;

    bool operator==(const AM_String& other) const;
    bool equalsIgnoreCase(const AM_String& other) const;
    bool endsWith(const AM_String& other) const; // ignores case

    void assign(const char16_t* text);
    void append(const char16_t* text);
    void append(const AM_String& other);
    const char16_t* appendChars(const char16_t* text, int count);
    void appendPart(const AM_String& other, int start, int count);
    void appendChar(char16_t unit);
    void appendCString(const char* text);
    const char16_t* appendMultiByte(const char* text, int count);

    /// The last place of the unit, or -1.
    int findLast(char16_t unit) const;
    int findLastFrom(char16_t unit, int start) const;

    // All three go by the last dot. False when there is none, or nothing before it (getExtension takes ".wav").
    bool removeExtension();
    bool getWithoutExtension(AM_String& target) const;
    bool getExtension(AM_String& target) const;

private:
    std::optional<std::u16string> text;
};
