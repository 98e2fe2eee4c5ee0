/*
 * Collects the TrueType files below a folder into a list sorted by name without regard to case.
 * Controls get it through share, which scans the disk only when no earlier list is still held.
 */
#include "editor/controls/Font.h"

#include "foundation/Text.h"
#include "storage/FileObject.h"

#include <algorithm>
#include <mutex>
#include <strings.h>

static constexpr int maximumDepth = 8; // folders can lead back to themselves by links

static void collectFonts(const AM_Directory& folder, int depth, std::vector<AM_Font>& fonts) {
    AM_DirectoryIterator entries(folder);
    while (const auto entry = entries.next()) {
        // Folders are searched down to maximumDepth and are not themselves tested for the
        // extension.
        if (entry->getType() == 2) {
            if (depth < maximumDepth)
                collectFonts(AM_Directory(entry->getPath()), depth + 1, fonts);
            continue;
        }
        const std::string file = entry->getName().toUtf8();
        const size_t dot = file.rfind('.');
        // The last dot counts, in either case of letters: "Sans.Bold.TTF" is listed as
        // "Sans.Bold".
        if (dot != std::string::npos && !strcasecmp(file.c_str() + dot, ".ttf"))
            fonts.push_back({file.substr(0, dot), toDiskPath(entry->getPath())});
    }
}

FontList::FontList(const std::string& folder) {
    collectFonts(AM_Directory(fromDiskPath(folder)), 0, fonts);
    std::stable_sort(fonts.begin(), fonts.end(),
                     [](const AM_Font& a, const AM_Font& b) { return strcasecmp(a.name.c_str(), b.name.c_str()) < 0; });
}

std::shared_ptr<const FontList> FontList::share(const std::string& folder) {
    static std::mutex lock;
    // Weak, so the list goes with its last holder and the next call scans again. The folder
    // matters only when a list is built.
    static std::weak_ptr<const FontList> shared;
    const std::lock_guard guard(lock);
    std::shared_ptr<const FontList> list = shared.lock();
    if (!list)
        shared = list = std::make_shared<const FontList>(folder);
    return list;
}

const AM_Font* FontList::find(std::string_view name) const {
    // Unlike the sorting, this comparison heeds case.
    const auto font = std::find_if(fonts.begin(), fonts.end(), [&](const AM_Font& each) { return each.name == name; });
    return font == fonts.end() ? nullptr : &*font;
}
