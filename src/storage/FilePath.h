#pragma once

#include "foundation/WideString.h"

#include <string>

/// A path inside an AM_Filesystem: segments between '\', the first of which is "\" itself when the path begins with
/// one. Constructors turn '/' into '\' and drop separators at the end; joining does neither.
class AM_FilePath {
public:
    class iterator;

    AM_FilePath() = default;
    AM_FilePath(const char* text);
    AM_FilePath(const std::string& text) : AM_FilePath(text.c_str()) {}
    AM_FilePath(const AM_String& text);

    AM_FilePath& operator/=(const AM_FilePath& other);
    AM_FilePath operator/(const AM_FilePath& other) const;
    bool operator==(const AM_FilePath& other) const { return text == other.text; }

    /// The path as 8-bit text, until the next call.
    const char* c_str(char separator = '\\') const;
    const AM_String& getText() const { return text; }

    iterator begin() const;
    iterator end() const;
    int getNumSegments() const;
    AM_FilePath getSubSegments(int first, int count) const;
    bool has_parent_path() const; // only a path with a root has one
    AM_FilePath parent_path() const;
    AM_FilePath filename() const; // the last segment
    AM_FilePath getExtension() const;
    /// By whole segments. A relative path has no prefix but itself and the empty path.
    bool hasPrefix(const AM_FilePath& other) const;

private:
    AM_String text;
    mutable std::string narrowText;
};

/// Walks through the segments of a path, which must outlive it.
class AM_FilePath::iterator {
public:
    iterator& operator++();
    const AM_FilePath& operator*() const { return segment; }
    bool operator==(const iterator& other) const { return path == other.path && position == other.position; }

private:
    friend class AM_FilePath;
    iterator(const AM_FilePath& path, int position) : path(&path), position(position) {}

    const AM_FilePath* path;
    int position;
    AM_FilePath segment;
};
