/*
 * Holds a path as one text with '\' and cuts it into segments on demand. The iterator is the base:
 * counting, `getSubSegments` and, through these, parent and file name all walk with it, so they
 * agree on what a segment is.
 */
#include "storage/FilePath.h"

#include "foundation/Text.h"

static constexpr char16_t separator = u'\\';

AM_FilePath::AM_FilePath(const char* text) : AM_FilePath(AM_String(text)) {}

AM_FilePath::AM_FilePath(const AM_String& source) {
    if (source.isEmpty())
        return;
    int length = source.length();
    // Stops at one character, so "/" remains as the root while "a/b//" becomes "a\b".
    while (length > 1 && AM_STD::isSeparator(source[length - 1]))
        --length;
    text.appendPart(source, 0, length);
    for (int i = 0; i < length; ++i)
        if (text[i] == u'/')
            text[i] = separator;
}

// A separator is added only if neither side brings one: "\" and "a" give "\a", "a" and "\b" give
// "a\b". A right side with a root doesn't replace the left one.
AM_FilePath& AM_FilePath::operator/=(const AM_FilePath& other) {
    if (!text.isEmpty() && !other.text.isEmpty() && text[text.length() - 1] != separator && other.text[0] != separator)
        text.appendChar(separator);
    text.append(other.text);
    return *this;
}

AM_FilePath AM_FilePath::operator/(const AM_FilePath& other) const {
    AM_FilePath result = *this;
    result /= other;
    return result;
}

const char* AM_FilePath::c_str(char shownSeparator) const {
    narrowText = text.toUtf8();
    for (char& character : narrowText)
        if (character == '\\')
            character = shownSeparator;
    return narrowText.c_str();
}

AM_FilePath::iterator AM_FilePath::begin() const {
    iterator result(*this, 0);
    while (result.position < text.length() && text[result.position] == separator)
        ++result.position;
    // The constructor turns this into "\".
    if (result.position > 0)
        result.segment = "/";
    else
        ++result;
    return result;
}

AM_FilePath::iterator AM_FilePath::end() const {
    // One past the length, because on the last segment the position already equals the length.
    return iterator(*this, text.length() + 1);
}

AM_FilePath::iterator& AM_FilePath::iterator::operator++() {
    const AM_String& text = path->text;
    const int length = text.length();
    while (position < length && text[position] == separator)
        ++position;
    segment = AM_FilePath();
    if (position >= length) {
        position = length + 1;
        return *this;
    }
    const int start = position;
    while (position < length && text[position] != separator)
        ++position;
    segment.text.appendPart(text, start, position - start);
    return *this;
}

int AM_FilePath::getNumSegments() const {
    int count = 0;
    for (iterator it = begin(); it != end(); ++it)
        ++count;
    return count;
}

// Ranges beyond the path are cut off: from "\a\b", 1 and 9 give "a\b". A negative count gives an
// empty path, which `parent_path` relies on for an empty one.
AM_FilePath AM_FilePath::getSubSegments(int first, int count) const {
    AM_FilePath result;
    int index = 0;
    for (iterator it = begin(); it != end() && index < first + count; ++it, ++index)
        if (index >= first)
            result /= *it;
    return result;
}

bool AM_FilePath::has_parent_path() const {
    return text.length() > 1 && text[0] == separator;
}

AM_FilePath AM_FilePath::parent_path() const {
    return getSubSegments(0, getNumSegments() - 1);
}

AM_FilePath AM_FilePath::filename() const {
    return getSubSegments(getNumSegments() - 1, 1);
}

AM_FilePath AM_FilePath::getExtension() const {
    AM_String extension;
    text.getExtension(extension);
    return extension;
}

// Goes up parent by parent until one equals `other`. "\a\b" reaches "\a"; "\ab" reaches "\" and
// fails, though its text begins with "\a".
bool AM_FilePath::hasPrefix(const AM_FilePath& other) const {
    if (other.text.isEmpty() || other == *this)
        return true;
    return has_parent_path() && parent_path().hasPrefix(other);
}
