/*
 * Walks a folder of PNG images and registers a graphic for each one found, for the product itself
 * or for one theme. scanImages starts an ImageScan, whose scan and enter call each other for
 * nested folders while add creates the graphics and settles name clashes. Folders directly inside
 * "Animations" or "Stickers" become one multi-frame graphic, with their images as frames. Depth
 * and entry limits end the walk where links lead in circles.
 */
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/MultiFrameGraphic.h"
#include "editor/graphics/PngGraphic.h"
#include "foundation/Log.h"
#include "storage/FileObject.h"

#include <set>

namespace {

constexpr int k_MaxDepth = 8;       // links can form a ring
constexpr int k_MaxEntries = 20000; // more only come from links that lead in circles

constexpr int64_t k_MaxPixels = 128 << 20; // 512 MB

/// What the images of a folder become.
struct ImageFolder {
    AM_Directory folder;
    int depth; // 1 is the images folder itself
    std::string name;
    AM_MultiFrameGraphic* strip; // takes them as its frames
};

bool isStripFolder(const ImageFolder& parent) {
    return parent.depth == 2 && (parent.name == "Animations" || parent.name == "Stickers");
}

bool isImage(const std::string& name) {
    // Needs at least one character before the ending, and the ending is case-sensitive: "a.PNG" is
    // no image here.
    return name.size() >= 5 && name.ends_with(".png");
}

class ImageScan {
public:
    ImageScan(AM_ViewMan& viewMan, int themeIndex) : viewMan(viewMan), themeIndex(themeIndex) {
        if (themeIndex != 0)
            for (const AM_SkinScript& script : viewMan.getScripts())
                if (script.themeIndex == themeIndex)
                    themeName = script.name;
    }
    ~ImageScan() {
        if (left == 0)
            AM_STD::debugLog("too many images and folders of theme %d", themeIndex);
    }

    void scan(const ImageFolder& place) {
        AM_DirectoryIterator entries(place.folder);
        // The count is shared by all levels, so once it reaches 0 the outer folders stop as well.
        while (const std::unique_ptr<AM_FileObject> entry = left > 0 ? entries.next() : nullptr) {
            --left;
            const std::string name = entry->getName().toUtf8();
            // Leaves out "." and "..", which would lead back into the same folders, along with
            // other names this short.
            if (name.size() <= 2)
                continue;
            if (entry->getType() == 2)
                enter(place, *entry, name);
            else if (isImage(name))
                add(place, toDiskPath(entry->getPath()), name);
        }
    }

private:
    void enter(const ImageFolder& parent, const AM_FileObject& entry, const std::string& name) {
        if (parent.depth >= k_MaxDepth)
            return;
        // The strip isn't inherited: images in a folder inside a strip's folder become graphics of
        // their own.
        ImageFolder inner{AM_Directory(entry.getPath()), parent.depth + 1, name, nullptr};
        // For theme 0 themeName is empty and matches no folder, so at this depth only strip
        // folders are entered.
        if (isStripFolder(parent)) {
            auto strip = std::make_unique<AM_MultiFrameGraphic>(&viewMan, themeIndex);
            // The plain pointer is taken before ownership moves to addGraphic, because the scan
            // below still adds the frames.
            inner.strip = strip.get();
            strip->setName(name);
            strip->setPath(AM_ViewMan::findImageCategory(parent.name));
            viewMan.addGraphic(std::move(strip));
        } else if (parent.depth == 2 && name != themeName) {
            return; // of another theme
        }
        scan(inner);
    }

    void add(const ImageFolder& place, const std::string& path, const std::string& name) {
        std::unique_ptr<AM_Graphic> graphic = viewMan.createGraphic(path, name, themeIndex);
        if (place.strip) {
            // The strip takes over the frame, whose name isn't checked against the others.
            place.strip->addChild(graphic.release());
            return;
        }
        // If two images get the same name, the first keeps it and the second takes its earlier
        // name, if that is free. If both are taken, the graphic is still added under the shared
        // name.
        const bool isTaken = !names.insert(graphic->getName()).second;
        const std::string earlierName = AM_PngGraphic::getEarlierName(name); // can differ where long ones begin alike
        if (names.insert(earlierName).second && isTaken)
            graphic->setName(earlierName);
        viewMan.addGraphic(std::move(graphic));
    }

    AM_ViewMan& viewMan;
    const int themeIndex;
    std::string themeName; // empty for the product's own images
    std::set<std::string> names;
    int left = k_MaxEntries;
};

} // namespace

void AM_ViewMan::scanImages(const std::string& folder, int themeIndex) {
    const std::string& path = folder.empty() ? getPath(AM_ViewPath_Images) : folder;
    // The walk starts at depth 1 with no name and no strip. An empty folder argument selects the
    // product's images path, and nothing happens if that is empty too.
    if (!path.empty())
        ImageScan(*this, themeIndex).scan({AM_Directory(fromDiskPath(path)), 1, {}, nullptr});
}

std::unique_ptr<AM_Graphic> AM_ViewMan::createGraphic(const std::string& path, std::string_view name, int themeIndex) {
    return std::make_unique<AM_PngGraphic>(this, path, name, themeIndex);
}

bool AM_ViewMan::addImagePixels(int themeIndex, int64_t count) {
    int64_t& sum = imagePixels[themeIndex];
    // A count that doesn't fit leaves the theme's sum unchanged, so a smaller image can still be
    // accepted later.
    const bool fits = sum + count <= k_MaxPixels;
    if (fits)
        sum += count;
    return fits;
}
