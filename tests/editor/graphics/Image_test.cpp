/*
 * Checks the decoding of PNG files and the cache that shares the results. The decoding cases write
 * a file, valid or damaged on purpose, and read it back as rows of four bytes per pixel, or expect
 * no image and a line in the log. Size and memory limits are checked as well, since a file's
 * header can claim far more than the file holds. The cache case needs no files and only follows
 * who still holds an image.
 */
#include "editor/graphics/ImageCache.h"

#include "editor/graphics/PngFile.h"
#include "support/CapturedLog.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

#include <sstream>
#include <sys/resource.h>

BOOST_AUTO_TEST_SUITE(images)

namespace {

// The screen gamma at which a file without a gamma of its own keeps its bytes unchanged.
constexpr float neutral = 2.2f;

/// "200 100 50 255 | ..." for each pixel of a row.
std::string rowText(const Image& image, int y) {
    std::ostringstream text;
    for (int i = 0; i < 4 * image.width; ++i)
        text << (i == 0 ? "" : i % 4 == 0 ? " | " : " ") << int{image.pixels[size_t{4} * image.width * y + i]};
    return text.str();
}

// Linux gives this in units of 1024 bytes. It is the highest use so far and never falls, so a
// later value minus an earlier one can't wrap below zero.
size_t getPeakMemory() { // bytes
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<size_t>(usage.ru_maxrss) * 1024;
}

struct Files : Sandbox {
    std::string name(const char* file) const { return (path / file).string(); }
};

} // namespace

BOOST_AUTO_TEST_CASE(every_kind_becomes_rgba) {
    // Rows are the raw bytes of a line, and each line of the file gets the same ones. The one-bit
    // case packs its pixels from the top: 0x40 is 01 followed by zeros, so black and then white.
    // In the 16 bit cases both bytes of a sample are equal, so it comes down to exactly that byte.
    // The interlaced image is 9 high because the pattern repeats after 8 lines.
    const struct {
        const char* what;
        PngFile file;
        const char* row;
        bool hasAlpha;
    } cases[] = {
        {"colour", {.row = {200, 100, 50}}, "200 100 50 255", false},
        {"colour and alpha", {.colourType = PNG_COLOR_TYPE_RGBA, .row = {200, 100, 50, 7}}, "200 100 50 7", true},
        {"grey",
         {.width = 2, .colourType = PNG_COLOR_TYPE_GRAY, .row = {9, 250}},
         "9 9 9 255 | 250 250 250 255",
         false},
        {"grey of one bit",
         {.width = 2, .bitDepth = 1, .colourType = PNG_COLOR_TYPE_GRAY, .row = {0x40}},
         "0 0 0 255 | 255 255 255 255",
         false},
        {"grey and alpha", {.colourType = PNG_COLOR_TYPE_GRAY_ALPHA, .row = {9, 128}}, "9 9 9 128", true},
        {"16 bit colour", {.bitDepth = 16, .row = {200, 200, 100, 100, 50, 50}}, "200 100 50 255", false},
        {"16 bit grey and alpha",
         {.bitDepth = 16, .colourType = PNG_COLOR_TYPE_GRAY_ALPHA, .row = {9, 9, 128, 128}},
         "9 9 9 128",
         true},
        {"palette",
         {.width = 2,
          .colourType = PNG_COLOR_TYPE_PALETTE,
          .palette = {{1, 2, 3}, {200, 100, 50}},
          .paletteAlpha = {255, 60},
          .row = {0, 1}},
         "1 2 3 255 | 200 100 50 60",
         true},
        {"interlaced",
         {.width = 3, .height = 9, .isInterlaced = true, .row = {1, 2, 3, 4, 5, 6, 7, 8, 9}},
         "1 2 3 255 | 4 5 6 255 | 7 8 9 255",
         false},
    };
    const Files files;
    for (const auto& [what, file, row, hasAlpha] : cases) {
        BOOST_TEST_CONTEXT(what) {
            file.write(files.name("image.png"));
            const auto size = readPngSize(files.name("image.png"));
            // Stops this case here, as the result is dereferenced below.
            BOOST_REQUIRE(size);
            const auto image = decodePng(files.name("image.png"), neutral);
            BOOST_REQUIRE(image);
            BOOST_CHECK_EQUAL(image->width, file.width);
            BOOST_CHECK_EQUAL(image->height, file.height);
            BOOST_CHECK(size->width == file.width && size->height == file.height);
            BOOST_CHECK_EQUAL(image->hasAlpha, hasAlpha);
            BOOST_CHECK_EQUAL(rowText(*image, 0), row);
            // The last row too, so that a decoder that fills only the top, or mixes up interlaced
            // lines, is noticed.
            BOOST_CHECK_EQUAL(rowText(*image, file.height - 1), row);
        }
    }
}

BOOST_AUTO_TEST_CASE(screen_gamma) {
    const Files files;
    PngFile{.row = {200, 100, 50}}.write(files.name("plain.png"));
    PngFile{.gamma = 1 / 2.6, .row = {200, 100, 50}}.write(files.name("own.png"));
    // The exponent is 1 / (file gamma * screen gamma), and a file without its own counts as 1 /
    // 2.2. For 100 at 2.6 that is 2.2 / 2.6 = 0.846, and 255 * (100 / 255) ^ 0.846 is about 115.
    // In own.png both cancel out, so the bytes stay.
    const struct {
        const char* file;
        float gamma;
        const char* row;
    } cases[] = {{"plain.png", 2.2f, "200 100 50 255"},
                 {"plain.png", 2.6f, "208 115 64 255"},
                 {"plain.png", 2.05f, "196 93 44 255"},
                 {"own.png", 2.6f, "200 100 50 255"}};
    for (const auto& [file, gamma, row] : cases)
        BOOST_CHECK_EQUAL(rowText(*decodePng(files.name(file), gamma), 0), row);
}

BOOST_AUTO_TEST_CASE(damaged_files_cost_one_line_of_the_log) {
    const Files files;
    PngFile{.width = 40, .height = 40, .row = std::vector<uint8_t>(120, 77)}.write(files.name("good.png"));
    const std::string good = files.read("good.png");
    std::string huge = good, wrongSum = good;
    // The width is stored in bytes 16 to 19, highest first, so 0x40 in byte 18 adds 64 * 256 =
    // 16384 to the 40.
    huge[18] = 0x40; // 16384 and more pixels wide; the sum of the header is wrong as well
    wrongSum[good.size() / 2] ^= 1;
    files.write("empty.png", "");
    files.write("text.png", "no image at all");
    files.write("cut.png", good.substr(0, good.size() / 2));
    // The last 12 bytes are the end chunk: length, type and sum, without data. All pixels are
    // there, yet the file is refused.
    files.write("without end.png", good.substr(0, good.size() - 12));
    files.write("huge.png", huge);
    files.write("sum.png", wrongSum);
    // The file itself is intact and just one pixel wider than allowed, so only the limit can
    // refuse it.
    PngFile{.width = maxImageSide + 1, .row = std::vector<uint8_t>(3 * (maxImageSide + 1))}.write(
        files.name("wide.png"));

    CapturedLog log;
    for (const char* const name :
         {"empty.png", "text.png", "cut.png", "without end.png", "huge.png", "sum.png", "wide.png"}) {
        BOOST_CHECK(!decodePng(files.name(name), neutral));
        // Taking the log also empties it, so each file has to produce exactly this one line.
        BOOST_CHECK_EQUAL(log.take(), "problem reading '" + files.name(name) + "'\n");
    }
    for (const char* const name : {"missing.png", "home"}) {
        BOOST_CHECK(!decodePng(files.name(name), neutral));
        // The beginning of the message may differ for these, so only the end with the name is
        // compared.
        BOOST_CHECK_MESSAGE(log.take().ends_with("'" + files.name(name) + "'\n"), name);
    }
    // Asking for the size applies the same limit but says nothing in the log.
    BOOST_CHECK(!readPngSize(files.name("wide.png")));
    BOOST_CHECK_EQUAL(log.take(), "");
}

/// A few bytes that claim to hold two gigabytes in a chunk that no picture needs.
BOOST_AUTO_TEST_CASE(what_nobody_reads_takes_no_memory) {
    const Files files;
    PngFile{.row = {200, 100, 50}}.write(files.name("good.png"));
    const std::string good = files.read("good.png");
    // 8 bytes of signature and the header chunk of 4 + 4 + 13 + 4 bytes. The false chunk goes
    // right behind it.
    const size_t headerEnd = 33;
    for (const std::string type : {"iTXt", "tEXt", "zTXt", "iCCP", "sPLT", "eXIf", "pCAL", "sCAL"}) {
        // The length 0x7FFFFFFE is just within what PNG allows. None of its bytes is zero, which
        // would end the literal early.
        files.write("bomb.png", good.substr(0, headerEnd) + "\x7F\xFF\xFF\xFE" + type + good.substr(headerEnd));
        const size_t before = getPeakMemory();
        BOOST_CHECK(!decodePng(files.name("bomb.png"), neutral));
        BOOST_CHECK(!readPngSize(files.name("bomb.png")));
        // The limit of 100 MiB leaves room for ordinary use but not for a buffer of the claimed
        // size.
        BOOST_TEST(getPeakMemory() - before < size_t{100} << 20, type);
    }
}

BOOST_AUTO_TEST_CASE(an_image_is_shared_while_somebody_shows_it) {
    const ImageCache::Key key{"a.png", neutral}, brighter{"a.png", 2.6f};
    auto image = ImageCache::insert(key, std::make_shared<Image>());
    // The key is taken, so the image already there is returned and the new one is dropped. Callers
    // must go on with the result, not with what they passed in.
    BOOST_CHECK(ImageCache::insert(key, std::make_shared<Image>()) == image);
    BOOST_CHECK(ImageCache::find(key) == image);
    // The gamma is part of the key, since the same file decodes to other bytes.
    BOOST_CHECK(!ImageCache::find(brighter));

    auto second = image;
    // The entry goes only if the caller's pointer is the last one; here the copy in second keeps
    // it. The image itself stays with the caller in either case.
    ImageCache::forgetUnshared(image); // somebody else shows it
    BOOST_CHECK(ImageCache::find(key) == image);
    second.reset();
    ImageCache::forgetUnshared(image);
    BOOST_CHECK(!ImageCache::find(key));

    // Put back, then let go without telling the cache. The entry is gone all the same, so the
    // cache doesn't keep images alive by itself.
    ImageCache::insert(key, image);
    image.reset();
    BOOST_CHECK(!ImageCache::find(key));
}

BOOST_AUTO_TEST_SUITE_END()
