#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class AM_ViewMan;

/// The files of skins as one author's editor knows them. Other editors and his own hand write them, too: whatever this
/// editor hasn't read stays beside what replaces it, and the author is told.
class SkinFiles {
public:
    explicit SkinFiles(AM_ViewMan& viewMan) : viewMan(viewMan) {}

    /// What the author has left without saving, or else the file.
    bool read(const std::string& path, std::string& text);
    bool save(const std::string& path, const std::string& skin);
    /// Hosts close the editor whenever another track is selected, so what isn't saved waits beside the file, or in the
    /// user's own folder where he can't write there.
    void keepUnsaved(const std::string& path, const std::string& skin);

    /// The text from `start` to `end` has no effect, so saving leaves it out. It stands in the last one of the files,
    /// which the others ask for.
    void addLostLine(const std::vector<std::string>& paths, std::string_view text, size_t start, size_t end);
    void tellLostLines();

private:
    struct Version {
        uint32_t hash = 0; // of its text
        bool isWhole = true; // everything in it was understood
    };

    bool isKnown(const std::string& path, const std::string& content) const;
    std::string getUnsavedMark(const std::string& path) const;
    std::array<std::string, 2> getUnsavedPaths(const std::string& path) const;
    bool keepCopy(const std::string& path, const std::string& explanation);

    AM_ViewMan& viewMan;
    std::map<std::string, Version> versions; // as this editor last read or wrote them, by their paths
    std::vector<std::string> lostLines;      // the first ones, to be told
    int numLostLines = 0;
};
