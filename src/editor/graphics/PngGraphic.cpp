/*
 * Holds one image of a skin: its names, its pixels and the scaled copies it is drawn from. Pixels
 * come by two ways that both end in `takeImage`: `loadNow` decodes on the spot, while `acquire`
 * and drawing on screen just set `waiting` for the image loader to see. A failure sets `failed`,
 * which stops further requests until it is reset. The copies belong to the present image and
 * scale, so they are dropped when either changes.
 */
#include "editor/graphics/PngGraphic.h"

#include "editor/graphics/Context.h"
#include "editor/graphics/GraphicsOwner.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"

#include <algorithm>
#include <cmath>

static constexpr size_t k_LongestName = 30; // of a file, by which skins call it

static std::string_view withoutExtension(std::string_view fileName) {
    constexpr size_t extension = 4;
    return fileName.substr(0, fileName.size() > extension ? fileName.size() - extension : fileName.size());
}

AM_PngGraphic::AM_PngGraphic(GraphicsOwner* owner, std::string path, std::string_view fileName, int themeIndex)
    : AM_Graphic(owner, themeIndex), path(std::move(path)), fileName(fileName) {
    kind = GraphicKind::Png;
    // A file name of more than 30 bytes is cut with its extension still on: 31 bytes ending in
    // ".png" become 30 ending in ".pn", whereas "knob.png" becomes "knob".
    setName(fileName.size() > k_LongestName ? cutText(fileName, k_LongestName) : withoutExtension(fileName));
}

AM_PngGraphic::~AM_PngGraphic() = default;

std::string AM_PngGraphic::getEarlierName(std::string_view fileName) {
    return cutText(withoutExtension(fileName), k_LongestName + 1);
}

bool AM_PngGraphic::isCalled(std::string_view name) const {
    // A file name of 40 bytes had 36 left without its extension and was then cut to 31. The prefix
    // test goes first because it builds no string.
    return AM_Graphic::isCalled(name) ||
           (fileName.size() > k_LongestName && fileName.starts_with(name) && name == getEarlierName(fileName));
}

void AM_PngGraphic::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // The base class doesn't get to see the message, so an image without users takes no part in
    // writing the skin.
    if (message == AM_Message_WriteSkin && getUseCount() == 0)
        return;
    // The copies are as large as the old scale made them; the next drawing makes new ones.
    if (message == AM_Message_ViewInitialized || message == AM_Message_ScaleChanged)
        copies.clear();
    AM_Graphic::receiveMessage(sender, message, value, data);
}

AM_PngGraphic* AM_PngGraphic::findByFileName(std::string_view name) {
    for (AM_Graphic* graphic = this; graphic; graphic = graphic->getNextGraphic())
        if (graphic->getGraphicKind() == GraphicKind::Png)
            if (auto* const png = static_cast<AM_PngGraphic*>(graphic); png->fileName == name)
                return png;
    return nullptr;
}

// --- Loading

void AM_PngGraphic::acquire() {
    AM_Graphic::acquire();
    // Stays set until `takeImage` clears it, however many users are added meanwhile.
    waiting = waiting || (!image && !failed);
}

float AM_PngGraphic::getScreenGamma() const {
    constexpr float gammas[] = {2.6f, 2.4f, 2.2f, 2.05f, 1.9f}; // brighter to darker
    const int index = getViewMan() ? getViewMan()->getGraphicsGamma() : 2;
    // Without a view manager, or with a setting outside the table, it is 2.2.
    return gammas[index >= 0 && index < std::ssize(gammas) ? index : 2];
}

void AM_PngGraphic::takeImage(ImagePointer newImage) {
    const bool isReplaced = image != nullptr;
    // Null is a valid argument and marks the file as failed. A change is announced just when an
    // image was held before, not on the first arrival.
    image = std::move(newImage);
    waiting = false;
    failed = !image;
    copies.clear();
    if (image) {
        fileSize = {image->width, image->height};
        alpha = image->hasAlpha;
        // In edit mode an opaque image also counts as having alpha. The flag is set anew from each
        // image that arrives.
        if (!alpha && getViewMan() && getViewMan()->isEditMode()) {
            alpha = true;
            AM_STD::debugLog("overriding Alpha - %s\n", fileName);
        }
    }
    if (isReplaced)
        announceChange();
}

bool AM_PngGraphic::hasRoom() {
    // True without counting when the pixels are counted already, or when the file has no readable
    // size; decoding then goes ahead and its failure is noted in `takeImage`.
    const ImageSize* const size = counted || !getViewMan() ? nullptr : getFileSize();
    if (!size)
        return true;
    // Widened before multiplying: 65536 x 65536 doesn't fit an int. A refusal leaves `counted`
    // false, so the next call asks again.
    counted = getViewMan()->addImagePixels(getThemeIndex(), int64_t{size->width} * size->height);
    if (!counted)
        AM_STD::debugLog("the images of the theme are too large together: no room for '%s'", path);
    return counted;
}

void AM_PngGraphic::loadNow() {
    if (image || failed)
        return;
    const auto key = getImageKey();
    // An image found in the cache is taken without asking for room. If there is no room or
    // decoding fails, `found` stays null and `takeImage` sets `failed`.
    auto found = ImageCache::find(key);
    if (!found && hasRoom())
        if (auto decoded = decodePng(key.path, key.screenGamma))
            found = ImageCache::insert(key, std::move(decoded));
    takeImage(std::move(found));
}

bool AM_PngGraphic::ensureLoaded() {
    failed = false;
    loadNow();
    return failed;
}

void AM_PngGraphic::releaseImage() {
    // `counted` stays, so loading it again takes no further room from the theme.
    image.reset();
    copies.clear();
}

bool AM_PngGraphic::reloadImage() {
    if (!image && !failed && !waiting)
        return false;
    // The cache is searched by path and gamma alone, so an entry left there would be found again
    // in place of the file's new content.
    ImageCache::forgetUnshared(image);
    failed = false;
    waiting = true;
    fileSize.reset();
    return true;
}

/// Whether it can be drawn now.
bool AM_PngGraphic::isReadyFor(const AM_Context& context) {
    if (!image && context.isOffscreen())
        loadNow();
    // After a failed `loadNow` this stays false, so a damaged file isn't requested at every
    // drawing.
    waiting = waiting || (!image && !failed);
    return image != nullptr;
}

// --- Size

const ImageSize* AM_PngGraphic::getFileSize() const {
    // A failed reading is kept as (0, 0), so the file isn't opened for every question about its
    // size. `reloadImage` resets it.
    if (!fileSize)
        fileSize = readPngSize(path).value_or(ImageSize{});
    return fileSize->width ? &*fileSize : nullptr;
}

float AM_PngGraphic::getWidth() const {
    const auto* const size = getFileSize();
    return size ? static_cast<float>(size->width) : AM_Graphic::getWidth();
}

float AM_PngGraphic::getHeight() const {
    const auto* const size = getFileSize();
    return size ? static_cast<float>(size->height) : AM_Graphic::getHeight();
}

// --- Drawing

void AM_PngGraphic::draw(AM_Context& context, const AM_Rect& rect, float, float angle, float opacity, AM_Colour*,
                         AM_Colour*) {
    if (isReadyFor(context))
        context.drawGraphicRotated(image.get(), rect, angle, opacity);
}

void AM_PngGraphic::drawDefault(AM_Context& context, const AM_Rect& rect, float) {
    if (!isReadyFor(context))
        return;
    // In pixels, like the copies: a width of 50 at scale 1.5 is 75. An image 75 wide is drawn
    // directly.
    const AM_Rect place{rect.x * context.getScale(), rect.y * context.getScale(), rect.width * context.getScale(),
                        rect.height * context.getScale()};
    AM_Context* const copy =
        place.width == static_cast<float>(image->width) ? nullptr : getScaledCopy(place.width, place.height);
    if (copy)
        copy->blendContext(
            context, {place.x, place.y, static_cast<float>(copy->getWidth()), static_cast<float>(copy->getHeight())},
            0);
    else
        context.drawGraphicScaled(image.get(), rect);
}

/// Null when there is no room for another size.
AM_Context* AM_PngGraphic::getScaledCopy(float width, float height) {
    constexpr float maxPixels = 4 << 20, roundingError = 0.01f;
    // Takes off rounding errors before rounding up: 75.005 gives 75, not 76.
    const AM_Rect whole{0, 0, std::ceil(width - roundingError), std::ceil(height - roundingError)};
    // Written as a negated whole so that a size that is not a number is refused too.
    if (!(whole.width >= 1 && whole.height >= 1 && whole.width * whole.height <= maxPixels &&
          whole.width <= maxImageSide && whole.height <= maxImageSide))
        return nullptr;
    for (const auto& copy : copies)
        if (copy->getWidth() == static_cast<int>(whole.width) && copy->getHeight() == static_cast<int>(whole.height))
            return copy.get();
    // With 16 sizes kept, others are drawn from the image itself until the copies are cleared.
    if (copies.size() == maxCopies || !getViewMan())
        return nullptr;
    auto copy = getViewMan()->createOffscreenContext(whole);
    if (!copy)
        return nullptr;
    copy->drawGraphicScaled(image.get(), whole);
    return copies.emplace_back(std::move(copy)).get();
}
