/*
 * Keeps the skins on offer in the order in which they were added and looks them up by position,
 * name, path or theme. Names are stored in the form that toStoredName gives them, and findByName
 * brings its argument into that form before it compares. The lookups return pointers into the
 * vector, which a later add can make invalid.
 */
#include "editor/core/SkinList.h"

#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "storage/Preferences.h"
#include "storage/ScriptLine.h"

#include <algorithm>

/// A skin's name as preferences, scripts and songs bring it back: no quotes, no '=', and not too long.
static std::string toStoredName(std::string_view name) {
    std::string text = AM_ScriptLine::toQuotedText(std::string(name));
    AM_STD::replaceChars(text, "=\t", ' ');
    return cutText(text, AM_PreferenceRecord::maxTextLength);
}

template <class Condition>
static const AM_SkinScript* find(const std::vector<AM_SkinScript>& scripts, const Condition& condition) {
    const auto found = std::find_if(scripts.begin(), scripts.end(), condition);
    return found != scripts.end() ? &*found : nullptr;
}

// A path that is already listed keeps its first name and theme; the new ones are dropped.
void SkinList::add(std::string_view path, std::string_view name, int themeIndex, bool hasEditorSetup) {
    if (!findByPath(path))
        scripts.push_back({std::string(path), toStoredName(name), themeIndex, hasEditorSetup});
}

const AM_SkinScript* SkinList::get(int position) const {
    return position >= 0 && position < static_cast<int>(scripts.size()) ? &scripts[position] : nullptr;
}

const AM_SkinScript* SkinList::findOwn() const {
    return find(scripts, [](const AM_SkinScript& script) { return script.themeIndex == 0; });
}

const AM_SkinScript* SkinList::findByName(std::string_view name) const {
    return find(scripts, [stored = toStoredName(name)](const AM_SkinScript& script) { return script.name == stored; });
}

const AM_SkinScript* SkinList::findByPath(std::string_view path) const {
    return find(scripts, [&](const AM_SkinScript& script) { return script.path == path; });
}

// A theme is recognized by its index alone. The product's own skins share index 0, so the file
// name has to match, too; folders are ignored, as one path may be relative and the other full.
const AM_SkinScript* SkinList::findOpen(int themeIndex, std::string_view path) const {
    return find(scripts, [&](const AM_SkinScript& script) {
        return script.themeIndex == themeIndex && (themeIndex != 0 || getFileName(script.path) == getFileName(path));
    });
}

std::string SkinList::getFileName(std::string_view path) {
    // Without a slash the search gives npos, and npos + 1 is 0, so the whole path is returned.
    return std::string(path.substr(path.find_last_of("/\\") + 1));
}
