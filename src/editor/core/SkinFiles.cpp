/*
 * Reads and writes the files of skins without losing what someone else put there. `versions`
 * remembers a hash for each text, and isKnown compares it with what is on disk now: what matches
 * can be replaced or removed, anything else is copied first. read prefers unsaved changes to the
 * skin's file, save replaces the file and then clears such changes, and keepUnsaved stores them.
 * Lines that the reader didn't understand come in through addLostLine, which makes the next save
 * keep a copy, and tellLostLines reports them.
 */
#include "editor/core/SkinFiles.h"

#include "bridge/ViewInterface.h"
#include "editor/core/SkinList.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "platform/Files.h"
#include "storage/FileObject.h"

#include <algorithm>
#include <functional>

static constexpr char k_UnsavedEnding[] = ".unsaved";
static constexpr int k_MaxToldLines = 5; // a message has room for them
static constexpr size_t k_MaxToldLength = 60;

static uint32_t hashOf(std::string_view text) {
    return static_cast<uint32_t>(std::hash<std::string_view>()(text));
}

// False for a path that hasn't been read, for a text that has changed since, and for one with
// lines that weren't understood. Callers then keep a copy before they replace it.
bool SkinFiles::isKnown(const std::string& path, const std::string& content) const {
    const auto version = versions.find(path);
    return version != versions.end() && version->second.isWhole && version->second.hash == hashOf(content);
}

/// The beginning of unsaved changes: they belong to the file that they were made of.
std::string SkinFiles::getUnsavedMark(const std::string& path) const {
    const auto version = versions.find(path);
    // The semicolon ends the hash, so that a comparison of beginnings can't take 1a for the start
    // of 1ab.
    return AM_STD::formatText("// Unsaved changes of %x;", version != versions.end() ? version->second.hash : 0);
}

std::array<std::string, 2> SkinFiles::getUnsavedPaths(const std::string& path) const {
    const AM_ProcessDescription& product = viewMan.getProcessDescription();
    AM_Directory own;
    own.setToSpecialFolder(AM_Folder_Support, 0, product.makerName, product.fileBaseName);
    // The hash of the whole path tells skins with the same file name in different folders apart.
    const std::string name = AM_STD::formatText("%s.%x", SkinList::getFileName(path), hashOf(path));
    return {path + k_UnsavedEnding, toDiskPath(own.getPath()) + name + k_UnsavedEnding};
}

// False means that there is no copy, so callers must leave the file alone.
bool SkinFiles::keepCopy(const std::string& path, const std::string& explanation) {
    const std::optional<std::string> copy = viewMan.getInterface()->keepCopy(AM_File(fromDiskPath(path)));
    if (copy)
        viewMan.showMessageBox("Another version", explanation + " It is kept in this file:\n" + *copy);
    return copy.has_value();
}

bool SkinFiles::read(const std::string& path, std::string& text) {
    std::string saved;
    const bool exists = AM_ViewMan::readScript(path, saved);
    // Has to come before the mark, which is made from this hash. It also resets isWhole to true,
    // until addLostLine says otherwise.
    versions[path] = {hashOf(saved)};
    const std::string mark = getUnsavedMark(path);
    const auto& [beside, own] = getUnsavedPaths(path);
    for (const std::string& place : {own, beside}) { // what couldn't be written beside it is newer
        if (!AM_ViewMan::readScript(place, text) || text.empty())
            continue;
        // The mark names another version of the skin, so these changes were made from an older
        // text. They are removed only once a copy exists, and the search goes on.
        if (!text.starts_with(mark)) {
            if (keepCopy(place, "The skin was changed after you left it without saving. What you see is the newer "
                                "one; what you left can take the place of the skin's file."))
                platform::removeFile(place);
            continue;
        }
        // keepUnsaved puts a line break right after the mark if everything was understood, and a
        // remark otherwise. Should the text end with the mark, the index gives the string's
        // closing zero, which counts as not whole.
        versions[path].isWhole = text[mark.size()] == '\n';
        // Lets save remove this file later, and keepUnsaved overwrite it, without another copy.
        versions[place] = {hashOf(text)};
        const bool hasOthers = platform::getFileKind(place + ".bak0") != platform::FileKind::Missing;
        viewMan.showMessageBox(
            "Unsaved changes",
            AM_STD::formatText("This skin opens as you left it. \"save changes\" keeps it. To go back to the saved "
                               "one, delete this file while the editor is closed:\n%s%s",
                               place, hasOthers ? "\nWhat other editors have left lies beside it." : ""));
        return true;
    }
    text = std::move(saved);
    return exists;
}

bool SkinFiles::save(const std::string& path, const std::string& skin) {
    AM_View_Interface& view = *viewMan.getInterface();
    std::string present;
    if (platform::getFileKind(path) != platform::FileKind::Missing) {
        const bool isRead = AM_ViewMan::readScript(path, present); // else it is too large
        // The first save always keeps what it replaces.
        const std::string original = path + ".original";
        // An existing ".original" is left as it is, so it goes on holding what the first save
        // found. That first time no other copy is needed, even if the file had changed.
        if (isRead && platform::getFileKind(original) == platform::FileKind::Missing) {
            if (!view.replaceFile(original, present))
                return false;
        } else if (!(isRead && isKnown(path, present)) &&
                   !keepCopy(path, "The skin's file held something that isn't in this editor."))
            return false;
    }
    // Comes after the copies: if one of them fails, the skin's file is still untouched.
    if (!view.replaceFile(path, skin))
        return false;
    // The file now holds just what the editor wrote, so it counts as whole again.
    versions[path] = {hashOf(skin)};
    // Only after the skin is written do the unsaved changes go, and only where the text is still
    // the one that read opened.
    for (const std::string& place : getUnsavedPaths(path))
        if (AM_ViewMan::readScript(place, present) && isKnown(place, present))
            platform::removeFile(place);
    return true;
}

void SkinFiles::keepUnsaved(const std::string& path, const std::string& skin) {
    const std::string text =
        getUnsavedMark(path) + (versions[path].isWhole ? "\n" : " not all of it was understood\n") + skin;
    // The place beside the skin comes first, the user's folder second. Once one is written, a
    // known file in the other is removed, or read would find two.
    bool isKept = false;
    for (const std::string& place : getUnsavedPaths(path)) {
        std::string present;
        const bool exists = AM_ViewMan::readScript(place, present), isOurs = isKnown(place, present);
        if (isKept) {
            if (exists && isOurs)
                platform::removeFile(place);
        } else if (!exists || isOurs || keepCopy(place, "Another editor has left this skin without saving, too.")) {
            const int error = platform::replaceFile(place, text);
            isKept = error == 0;
            if (!isKept)
                AM_STD::debugLog("couldn't write: '%s' %d", place, error);
        }
    }
}

// All files on the way to the line count as not whole, not just the last one that contains it.
void SkinFiles::addLostLine(const std::vector<std::string>& paths, std::string_view text, size_t start, size_t end) {
    for (const std::string& path : paths)
        versions[path].isWhole = false;
    if (++numLostLines > k_MaxToldLines)
        return;
    const auto number = 1 + std::count(text.begin(), text.begin() + static_cast<ptrdiff_t>(start), '\n');
    lostLines.push_back(AM_STD::formatText(
        "%s, line %d: %s", SkinList::getFileName(paths.back()), static_cast<int>(number),
        AM_STD::stdString_trimWhitespaces(cutText(text.substr(start, end - start), k_MaxToldLength))));
}

void SkinFiles::tellLostLines() {
    if (numLostLines == 0)
        return;
    std::string message = "These lines have no effect, and saving leaves them out. The file as it is now will then be "
                          "kept beside the saved one.";
    for (const std::string& line : lostLines)
        message += "\n" + line;
    // numLostLines goes on counting when the list is full: of 8 lines, 5 are shown and "and 3
    // more" follows.
    if (numLostLines > k_MaxToldLines)
        message += AM_STD::formatText("\nand %d more", numLostLines - k_MaxToldLines);
    lostLines.clear();
    numLostLines = 0;
    viewMan.showMessageBox("Not understood", message);
}
