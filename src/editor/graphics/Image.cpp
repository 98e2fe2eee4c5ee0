/*
 * Reads PNG files through libpng, either just the header for the size or the whole picture as
 * 8-bit R, G, B, A. PngFile needs the order open, readHeader, convert, readPixels, since each step
 * builds on the one before, and getSize needs the header. A libpng error or a short read jumps
 * back into the step that is running, which then answers false.
 */
#include "editor/graphics/Image.h"

#include "foundation/Log.h"
#include "platform/Files.h"

#include <png.h>

namespace {

/// One PNG file being read. libpng leaves a function by a jump when something is wrong, which skips destructors: the
/// functions that call it hold nothing that needs one.
class PngFile {
public:
    explicit PngFile(const std::string& path) : path(path) {}
    // Runs after a failed open as well; libpng accepts pointers that are still null.
    ~PngFile() { png_destroy_read_struct(&png, &info, nullptr); }
    PngFile(const PngFile&) = delete;
    PngFile& operator=(const PngFile&) = delete;

    bool open(bool logs) {
        if (file.open(path, platform::FileAccess::Read) != 0) {
            if (logs)
                AM_STD::debugLog("Can't open '%s'", path);
            return false;
        }
        png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, onError, onWarning);
        if (!png) {
            AM_STD::debugLog("png_ptr == NULL");
            return false;
        }
        info = png_create_info_struct(png);
        if (!info)
            AM_STD::debugLog("info_ptr == NULL");
        return info;
    }

    bool readHeader() {
        // Each step sets its own jump target, because a jump into a function that has already
        // returned is undefined.
        if (setjmp(png_jmpbuf(png)))
            return false;
        png_set_user_limits(png, maxImageSide, maxImageSide);
        // Nobody reads these, and libpng makes room for whatever length they claim.
        static constexpr png_byte unused[] = "eXIf\0iCCP\0iTXt\0pCAL\0sCAL\0sPLT\0tEXt\0zTXt";
        // Each name takes five bytes with its terminating zero: 40 / 5 = 8 chunks.
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, unused, sizeof unused / 5);
        png_set_read_fn(png, &file, onRead);
        png_read_info(png, info);
        return true;
    }

    /// Asks for 8-bit R, G, B, A whatever the file holds.
    bool convert(double screenGamma) {
        if (setjmp(png_jmpbuf(png)))
            return false;
        png_set_expand(png); // palettes, grey of less than 8 bits, the transparency chunk
        png_set_scale_16(png);
        png_set_gray_to_rgb(png);
        // Adds an opaque alpha only where the file has none, so that each pixel takes four bytes.
        png_set_add_alpha(png, 0xFF, PNG_FILLER_AFTER);

        constexpr double usualGamma = 0.45455;
        double fileGamma = usualGamma;
        // An sRGB chunk outranks gAMA; without either the usual gamma is assumed.
        if (png_get_valid(png, info, PNG_INFO_sRGB) || !png_get_gAMA(png, info, &fileGamma))
            fileGamma = usualGamma;
        png_set_gamma(png, screenGamma, fileGamma);

        numPasses = png_set_interlace_handling(png);
        png_read_update_info(png, info);
        // decodePng allocates four bytes a pixel and readPixels spaces the rows by this size, so
        // larger rows would run past the buffer.
        return png_get_rowbytes(png, info) == size_t{4} * png_get_image_width(png, info);
    }

    bool readPixels(uint8_t* pixels, const std::stop_token& stop) {
        if (setjmp(png_jmpbuf(png)))
            return false;
        const size_t rowSize = png_get_rowbytes(png, info);
        const png_uint_32 height = png_get_image_height(png, info);
        // An interlaced file takes seven passes, each over all rows of the same buffer, as later
        // ones complete what earlier ones left; other files take one.
        for (int pass = 0; pass < numPasses; ++pass)
            for (png_uint_32 y = 0; y < height; ++y) {
                if (stop.stop_requested())
                    return false;
                png_read_row(png, pixels + y * rowSize, nullptr);
            }
        png_read_end(png, nullptr);
        return true;
    }

    ImageSize getSize() const {
        return {static_cast<int>(png_get_image_width(png, info)), static_cast<int>(png_get_image_height(png, info))};
    }

private:
    [[noreturn]] static void onError(png_structp png, png_const_charp) { png_longjmp(png, 1); }
    static void onWarning(png_structp, png_const_charp) {}
    static void onRead(png_structp png, png_bytep target, size_t count) {
        size_t done = 0;
        if (static_cast<platform::File*>(png_get_io_ptr(png))->read(target, count, done) != 0 || done != count)
            png_error(png, "");
    }

    // Only a reference: the string must outlive this object.
    const std::string& path;
    platform::File file;
    png_structp png = nullptr;
    png_infop info = nullptr;
    int numPasses = 1;
};

bool isAnyTransparent(const std::vector<uint8_t>& pixels) {
    // Alpha is the fourth byte of a pixel: 3, 7, 11 and so on.
    for (size_t i = 3; i < pixels.size(); i += 4)
        if (pixels[i] != 255)
            return true;
    return false;
}

} // namespace

std::optional<ImageSize> readPngSize(const std::string& path) {
    PngFile png(path);
    if (!png.open(false) || !png.readHeader())
        return std::nullopt;
    return png.getSize();
}

ImagePointer decodePng(const std::string& path, float screenGamma, const std::stop_token& stop) {
    PngFile png(path);
    if (!png.open(true))
        return nullptr;
    if (png.readHeader() && png.convert(screenGamma)) {
        const auto [width, height] = png.getSize();
        auto image = std::make_shared<Image>();
        image->width = width;
        image->height = height;
        // At the largest allowed size this is 4 * 8192 * 8192 = 268435456 bytes.
        image->pixels.resize(size_t{4} * width * height);
        if (png.readPixels(image->pixels.data(), stop)) {
            image->hasAlpha = isAnyTransparent(image->pixels);
            return image;
        }
    }
    // A stop makes readPixels fail, too, but says nothing about the file, so it isn't logged.
    if (!stop.stop_requested())
        AM_STD::debugLog("problem reading '%s'", path);
    return nullptr;
}
