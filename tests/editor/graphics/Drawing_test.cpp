/*
 * Draws shapes, images and whole contexts onto small AM_Context canvases and compares the
 * resulting pixels with exact expected values. The shape, colour, blend and image checks are
 * driven by tables: each entry gets a fresh context, so no entry depends on another, and a row or
 * a pixel is turned into text so that a mismatch prints readable numbers. Expected colours are
 * already multiplied by their alpha, as the contexts store them. The later tests check properties
 * instead, using random numbers from fixed seeds: channels stay within alpha, a clipped repaint
 * leaves the picture unchanged, and extreme numbers still let the drawing finish.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/Image.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <cmath>
#include <functional>
#include <limits>
#include <random>
#include <sstream>
#include <vector>

BOOST_AUTO_TEST_SUITE(drawing)

namespace {

using Draw = std::function<void(AM_Context&)>;

std::string text(AM_Pixel pixel) {
    std::ostringstream out;
    // The braces widen the 8-bit channels to int; streamed directly they would be written as
    // characters, not numbers.
    out << int{pixel.red} << ' ' << int{pixel.green} << ' ' << int{pixel.blue} << ' ' << int{pixel.alpha};
    return out.str();
}

/// "1 2 3 4 | ..." for each pixel of a row.
std::string rowText(const AM_Context& context, int y) {
    std::string all;
    for (int x = 0; x < context.getWidth(); ++x)
        all += (x ? " | " : "") + text(context.getPixel(x, y));
    return all;
}

/// The alphas of a row.
std::string covers(const AM_Context& context, int y) {
    std::string all;
    for (int x = 0; x < context.getWidth(); ++x)
        all += (x ? " " : "") + std::to_string(context.getPixel(x, y).alpha);
    return all;
}

std::vector<AM_Pixel> copyPixels(const AM_Context& context) {
    // Takes a snapshot that later drawing can't change. It relies on the rows lying directly
    // behind one another, so that width times height pixels are the whole picture.
    return {context.getPixels(), context.getPixels() + context.getWidth() * context.getHeight()};
}

void fillAll(AM_Context& context, AM_Pixel pixel) {
    // Writes to the pixels directly, so neither clip, scale nor blending has a part in it; the
    // pixel must already be multiplied by its alpha.
    std::fill_n(context.getPixels(), context.getWidth() * context.getHeight(), pixel);
}

Image makeImage(int width, int height, const std::function<AM_Pixel(int, int)>& pixelAt) {
    Image image{width, height, true, {}};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const AM_Pixel pixel = pixelAt(x, y);
            // Four bytes for each pixel, row by row from the top. The loops must keep y outside
            // and x inside, since the position in the vector is the only record of where a pixel
            // belongs.
            image.pixels.insert(image.pixels.end(), {pixel.red, pixel.green, pixel.blue, pixel.alpha});
        }
    return image;
}

} // namespace

BOOST_AUTO_TEST_CASE(shapes_cover_the_pixels_they_should) {
    const struct {
        const char* what;
        Draw draw;
        int row;
        const char* covers;
    } cases[] = {
        {"whole pixels",
         [](AM_Context& c) {
             c.fillRect({1, 0, 3, 1});
         },
         0, "0 255 255 255 0 0 0 0"},
        {"a fill begins and ends in whole pixels",
         [](AM_Context& c) {
             // The span runs from 1.6 to 4.6, yet columns 1 to 3 are covered fully and column 4
             // not at all: rectangle fills have no partly covered edges, unlike the polygons
             // below.
             c.fillRect({1.6f, 0, 3, 1});
         },
         0, "0 255 255 255 0 0 0 0"},
        {"a narrow fill has a pixel",
         [](AM_Context& c) {
             c.fillRect({2, 0, 0.2f, 1});
         },
         0, "0 0 255 0 0 0 0 0"},
        {"an empty one has none",
         [](AM_Context& c) {
             c.fillRect({2, 0, 0, 1});
         },
         0, "0 0 0 0 0 0 0 0"},
        {"scale and origin",
         [](AM_Context& c) {
             c.setScale(2);
             // The origin counts in pixels and isn't scaled: the left edge comes to 1 + 2 * 1 = 3
             // and the width to 2, so columns 3 and 4 are covered. A scaled origin would have
             // given 4 and 5. The height also doubles, which is why row 1 is the one examined.
             c.setOrigin(1, 0);
             c.fillRect({1, 0, 1, 1});
         },
         1, "0 0 0 255 255 0 0 0"},
        {"a frame",
         [](AM_Context& c) {
             // The right side is drawn at x + width = 5, so the frame spans one column more than a
             // fill of the same rectangle, which would end with column 4.
             c.frameRect({1, 0, 4, 3});
         },
         1, "0 255 0 0 0 255 0 0"},
        {"a polygon with half a pixel",
         [](AM_Context& c) {
             // The left edge at 0.5 leaves half of column 0 covered, hence 127 of 255.
             const AM_Vec2 points[] = {{0.5f, 0}, {3, 0}, {3, 4}, {0.5f, 4}};
             c.fillPolygon(points, 4);
         },
         0, "127 255 255 0 0 0 0 0"},
        {"a hole, and an overlap counted once",
         [](AM_Context& c) {
             // Three outlines in one call. The second runs the opposite way round to the first and
             // cuts out columns 2 and 3. The third runs the same way as the first and changes
             // nothing; a fill that merely toggled at each edge would empty columns 5 and 6. The
             // count of 14 includes the two separators.
             const AM_Vec2 points[] = {{0, 0}, {8, 0}, {8, 4},          {0, 4}, k_PathSeparator, {2, 0}, {2, 4},
                                       {4, 4}, {4, 0}, k_PathSeparator, {5, 0}, {7, 0},          {7, 4}, {5, 4}};
             c.fillPolygon(points, 14);
         },
         2, "255 255 0 0 255 255 255 255"},
        {"an edge that begins where a line of the fill runs",
         [](AM_Context& c) {
             // The left outline changes from one edge to the next at y 2.125, inside row 2.
             // Exactly one of the two edges may count at that height: with both or neither, the
             // fill would start at the wrong side and columns that should be full would change.
             const AM_Vec2 points[] = {{4, 0}, {7, 0}, {7, 4}, {2, 4}, {1, 2.125f}};
             c.fillPolygon(points, 5);
         },
         2, "0 203 255 255 255 255 255 0"},
        {"a line",
         [](AM_Context& c) {
             // A line of thickness 1 around y = 1 reaches from 0.5 to 1.5 and so covers half of
             // row 1. The polyline below describes the same shape but is expected to give 127
             // instead of 128, because the two round differently.
             c.drawLine({0, 1}, {4, 1}, 1);
         },
         1, "128 128 128 128 0 0 0 0"},
        {"a polyline",
         [](AM_Context& c) {
             const AM_Vec2 points[] = {{0, 1}, {4, 1}};
             c.drawPolyline(points, 2, 1, false);
         },
         1, "127 127 127 127 0 0 0 0"},
        {"the clip's far edge",
         [](AM_Context& c) {
             // Leaves columns 1 to 3. The fill, the arc and the thick outline each reach far past
             // the clip, so one that went a column too far would show in column 4.
             c.clipTo({1, 0, 3, 4});
             c.fillRect({0, 0, 8, 4});
             c.fillArc({4, 2}, 0, 20, 0, 360);
             c.drawRect({0, 0, 8, 4}, 8);
         },
         2, "0 255 255 255 0 0 0 0"},
        {"an empty clip",
         [](AM_Context& c) {
             c.clipTo({1, 0, 1, 4});
             // A second clip narrows the first instead of replacing it. Columns 1 and 5 have
             // nothing in common, so nothing may be drawn.
             c.clipTo({5, 0, 1, 4});
             c.fillRect({0, 0, 8, 4});
             c.fillArc({4, 2}, 0, 20, 0, 180);
         },
         2, "0 0 0 0 0 0 0 0"},
        {"a disc",
         [](AM_Context& c) {
             // Distances are taken from whole pixel coordinates: columns 2 and 6 both lie 2 from
             // the centre at column 4 and both count, which makes the disc five columns wide.
             c.fillArc({4, 2}, 0, 2, 0, 360);
         },
         2, "0 0 255 255 255 255 255 0"},
        {"a quarter of a ring",
         [](AM_Context& c) {
             // The centre is the lower left corner of the canvas, so only the quarter above and to
             // the right of it can be seen. In row 3, column 0 lies inside the inner radius and
             // column 6, at about 6.08, beyond the outer one.
             c.fillArc({0, 4}, 2, 6, 0, 90);
         },
         3, "0 23 255 255 255 249 0 0"},
    };
    for (const auto& [what, draw, row, expected] : cases) {
        AM_Context context(8, 4);
        draw(context);
        BOOST_TEST(covers(context, row) == expected, what << ": " << covers(context, row));
    }
}

BOOST_AUTO_TEST_CASE(colours_mix_by_their_alpha) {
    const struct {
        AM_Pixel below;
        AM_ColourValue colour;
        // Half red is stored as 127 0 0 128. Over opaque grey 100, the grey keeps 127/255 of
        // itself, about 50, and red becomes 127 + 50 = 177. An alpha of 0 must leave even odd
        // pixels as they were.
        const char* after;
    } cases[] = {
        {{100, 100, 100, 255}, {1, 0, 0, 0.5f}, "177 50 50 255"},
        {{}, {1, 0, 0, 0.5f}, "127 0 0 128"},
        {{1, 2, 3, 4}, {0, 1, 0, 1}, "0 255 0 255"},
        {{1, 2, 3, 4}, {0, 1, 0, 0}, "1 2 3 4"},
    };
    for (const auto& [below, colour, after] : cases) {
        AM_Context context(1, 1);
        context.setPixel(0, 0, below);
        context.setColour(colour);
        context.fillRect({0, 0, 1, 1});
        BOOST_TEST(text(context.getPixel(0, 0)) == after);
    }
}

BOOST_AUTO_TEST_CASE(a_gradient_runs_down_the_shape) {
    AM_Colour gradient(nullptr, "g", 0x000000FF);
    auto end = std::make_unique<AM_Colour>(nullptr, "end", 0xFF0000FF);
    // The child's location is its place along the gradient, from 0 at the top of the shape to 1 at
    // the bottom.
    end->setLocation(1);
    gradient.addChild(end.release());
    AM_Context context(2, 6);
    context.setPaintColour(&gradient);
    const AM_Vec2 square[] = {{0, 1}, {1, 1}, {1, 5}, {0, 5}};
    context.fillPolygon(square, 4);
    context.fillRect({1, 0, 1, 6});
    // The polygon covers rows 1 to 4, and each row takes its colour from its distance to the top:
    // row 2 is a quarter of the way down, and 255 / 4 is cut to 63. The full red of the end would
    // belong to row 5, which is outside.
    const char* const rows[] = {"0 0 0 0", "0 0 0 255", "63 0 0 255", "127 0 0 255", "191 0 0 255", "0 0 0 0"};
    for (int y = 0; y < 6; ++y) {
        BOOST_TEST(text(context.getPixel(0, y)) == rows[y]);
        BOOST_TEST(text(context.getPixel(1, y)) == "0 0 0 255"); // plain rectangles are flat
    }
}

BOOST_AUTO_TEST_CASE(blend_modes) {
    const AM_Pixel grey{128, 128, 128, 255};
    const struct {
        int mode;
        AM_Pixel below, above;
        // For mode 1 the second entry gives 50 + 200 * 155 / 255 = 172. Mode 3 gives 128 + 128 -
        // 64 = 192. Mode 8 gives 255 - 55 * 255 / 128 = 145 for the green, and its black entry
        // covers the division by zero that this formula would meet. Mode 11 leaves the destination
        // as it was.
        const char* after;
    } cases[] = {
        {1, {9, 8, 7, 255}, {100, 50, 0, 255}, "100 50 0 255"},
        {1, {200, 200, 200, 255}, {50, 0, 0, 100}, "172 122 122 255"},
        {1, {9, 8, 7, 6}, {}, "9 8 7 6"},
        {2, {200, 100, 0, 255}, {255, 255, 255, 255}, "200 100 0 255"},
        {2, {1, 1, 1, 1}, {1, 1, 1, 1}, "1 1 1 1"},
        {3, grey, grey, "192 192 192 255"},
        {4, {50, 200, 0, 255}, grey, "50 200 0 255"},
        {5, {50, 200, 0, 255}, grey, "50 128 0 255"},
        {6, {50, 200, 0, 255}, grey, "128 200 128 255"},
        {7, {50, 200, 0, 255}, grey, "100 255 0 255"},
        {8, {50, 200, 0, 255}, grey, "0 145 0 255"},
        {8, {200, 200, 200, 255}, {0, 0, 0, 255}, "0 0 0 255"},
        {9, {50, 200, 0, 255}, grey, "78 73 128 255"},
        {10, grey, {200, 100, 0, 255}, "100 50 0 255"},
        {10, grey, {50, 25, 0, 128}, "88 76 63 255"},
        {11, grey, {200, 100, 0, 255}, "128 128 128 255"},
    };
    for (const auto& [mode, below, above, after] : cases) {
        AM_Context source(1, 1), destination(1, 1);
        source.setPixel(0, 0, above);
        destination.setPixel(0, 0, below);
        source.drawContext(destination, {0, 0, 1, 1}, mode);
        BOOST_TEST(text(destination.getPixel(0, 0)) == after,
                   "mode " << mode << ": " << text(destination.getPixel(0, 0)));
    }
}

BOOST_AUTO_TEST_CASE(no_mode_stores_a_colour_above_its_alpha) {
    AM_Context source(16, 16), destination(16, 16);
    std::mt19937 random(1);
    for (int mode = 1; mode <= 10; ++mode)
        for (int round = 0; round < 50; ++round) {
            for (AM_Context* context : {&source, &destination})
                for (AM_Pixel* pixel = context->getPixels(); pixel < context->getPixels() + 256; ++pixel) {
                    // A quarter of the pixels get an alpha from 0 to 3, where a rounding error of
                    // one is enough to push a channel above its alpha.
                    const unsigned alpha = random() % 4 ? random() % 256 : random() % 4;
                    // The remainder by alpha + 1 keeps each channel at or below alpha, so the
                    // input obeys the rule that the output is tested for.
                    const auto channel = [&] { return static_cast<uint8_t>(random() % (alpha + 1)); };
                    *pixel = {channel(), channel(), channel(), static_cast<uint8_t>(alpha)};
                }
            source.drawContext(destination, {0, 0, 16, 16}, mode);
            for (const AM_Pixel& pixel : copyPixels(destination))
                BOOST_REQUIRE_MESSAGE(std::max({pixel.red, pixel.green, pixel.blue}) <= pixel.alpha,
                                      "mode " << mode << " gives " << text(pixel));
        }
}

BOOST_AUTO_TEST_CASE(copies_of_contexts) {
    AM_Context source(2, 2);
    fillAll(source, {255, 255, 255, 255});
    AM_Context twice(4, 4);
    source.drawContext(twice, {0, 0, 4, 4}, 1);
    BOOST_TEST(covers(twice, 0) == "255 255 255 255");
    BOOST_TEST(text(twice.getPixel(3, 3)) == "255 255 255 255");

    AM_Context smooth(4, 4);
    // The filter is set on the context drawn into, not on the source. Destination columns 0 to 3
    // read the source at 0, 0.5, 1 and 1.5; the last lies halfway between the white edge and the
    // transparent outside, hence 127.
    smooth.setResampleFilter(3);
    source.drawContext(smooth, {0, 0, 4, 4}, 1);
    BOOST_TEST(covers(smooth, 0) == "255 255 255 127");

    source.setPixel(1, 1, {1, 2, 3, 255});
    AM_Context scaled(6, 3);
    scaled.setScale(2);
    scaled.setOrigin(1, 0);
    scaled.clipTo({0, 0, 1, 1}); // columns 1 and 2
    // The left edge lands on 1 + 2 * 0.5 = 2 and the size is 2 by 2 pixels, so the copy is
    // unscaled. Its second column, with the pixel 1 2 3, falls on column 3 and is clipped away.
    source.drawContext(scaled, {0.5f, 0, 1, 1}, 0);
    BOOST_TEST(rowText(scaled, 1) == "0 0 0 0 | 0 0 0 0 | 255 255 255 255 | 0 0 0 0 | 0 0 0 0 | 0 0 0 0");
    BOOST_TEST(covers(scaled, 2) == "0 0 0 0 0 0");
}

BOOST_AUTO_TEST_CASE(images) {
    // Red tells the source column and green the source row, so the expected text shows where each
    // pixel came from.
    const Image image = makeImage(4, 2, [](int x, int y) {
        return AM_Pixel{static_cast<uint8_t>(10 * x + 1), static_cast<uint8_t>(y), 0, 255};
    });
    const struct {
        const char* what;
        Draw draw;
        const char* row;
    } cases[] = {
        {"unscaled",
         [&](AM_Context& c) {
             // Only the position counts here; the size of 9 by 9 doesn't stretch the image.
             c.drawGraphicUnscaled(&image, {1, 0, 9, 9});
         },
         "0 0 0 0 | 1 1 0 255 | 11 1 0 255 | 21 1 0 255"},
        {"scaled by 1",
         [&](AM_Context& c) {
             c.drawGraphicScaled(&image, {0.3f, 0.2f, 4, 2});
         },
         "1 1 0 255 | 11 1 0 255 | 21 1 0 255 | 31 1 0 255"},
        {"copied",
         [&](AM_Context& c) {
             // Here the size does limit the copy: three columns starting at -1 leave source
             // columns 1 and 2 visible.
             c.copyGraphicPixels(&image, {-1, 0, 3, 2});
         },
         "11 1 0 255 | 21 1 0 255 | 0 0 0 0 | 0 0 0 0"},
        {"turned half round",
         [&](AM_Context& c) {
             // Row 1 shows source row 0 from right to left. The rotation costs one step in
             // rounding, so 31 becomes 30 and 255 becomes 254.
             c.drawGraphicRotated(&image, {0, 0, 4, 2}, 180, 1);
         },
         "30 0 0 254 | 20 0 0 254 | 10 0 0 254 | 0 0 0 254"},
        {"invisible",
         [&](AM_Context& c) {
             c.drawGraphicRotated(&image, {0, 0, 4, 2}, 0, 0);
         },
         "0 0 0 0 | 0 0 0 0 | 0 0 0 0 | 0 0 0 0"},
        {"none",
         [](AM_Context& c) {
             c.drawGraphicScaled(nullptr, {0, 0, 4, 2});
         },
         "0 0 0 0 | 0 0 0 0 | 0 0 0 0 | 0 0 0 0"},
    };
    for (const auto& [what, draw, row] : cases) {
        AM_Context context(4, 2);
        draw(context);
        BOOST_TEST(rowText(context, 1) == row, what << ": " << rowText(context, 1));
    }

    // 90 degrees turn it counter-clockwise: the upper right corner comes to the upper left.
    const Image square = makeImage(3, 3, [](int x, int y) {
        return x == 2 && y == 0 ? AM_Pixel{255, 0, 0, 255} : AM_Pixel{0, 0, 0, 255};
    });
    AM_Context context(3, 3);
    context.drawGraphicRotated(&square, {0, 0, 3, 3}, 90, 1);
    BOOST_TEST(context.getPixel(0, 0).red > 250);
    BOOST_TEST(context.getPixel(2, 0).red < 5);
}

/// Everything that a control can paint.
static void paintAll(AM_Context& c, const Image& image) {
    c.setColour(0x203040FFu);
    // This opaque fill has to come first and cover the whole picture. It removes what the last
    // painting left; without it the translucent shapes would build up with each repaint.
    c.fillRect({0, 0, 200, 100});
    c.setColour(0xFFE0A080u);
    c.drawLine({3.3f, 90.7f}, {180.2f, 7.1f}, 2.5f);
    c.fillArc({50.5f, 40.25f}, 12.1f, 20.3f, -140, 120);
    c.fillArc({90.5f, 40.25f}, 0, 11.3f, 0, 360);
    c.drawCircle({120, 60}, 22.7f, 1.5f);
    c.drawRect({20.3f, 10.2f, 151.7f, 70.1f}, 1);
    c.frameRect({30.3f, 20.2f, 51.7f, 30.1f});
    const AM_Vec2 star[] = {{150, 10}, {165, 60}, {122, 28}, {178, 28}, {135, 60}};
    c.fillPolygon(star, 5);
    c.drawGraphicScaled(&image, {110.3f, 55.1f, 61.2f, 33.3f});
    c.drawGraphicRotated(&image, {10.3f, 55.1f, 61.2f, 33.3f}, 33, 0.7f);
    c.drawGraphicUnscaled(&image, {70.4f, 70.7f, 60, 30});
    AM_Context inner(40, 30);
    fillAll(inner, {50, 20, 10, 60});
    inner.drawContext(c, {140.2f, 5.3f, 50.5f, 30.2f}, 0);
    c.renderText("Cutoff 440 Hz", {12.2f, 30.7f, 150, 20}, AM_Text_Centre, true);
}

BOOST_AUTO_TEST_CASE(partial_repaints_leave_the_picture_as_it_was) {
    AM_Context::setFontFolder(std::string(TEST_DATA) + "/../../../data/Quillane.data/Data/Fonts/");
    const Image image = makeImage(17, 13, [](int x, int y) {
        return AM_Pixel{static_cast<uint8_t>(x * 15), static_cast<uint8_t>(y * 19), 99,
                        static_cast<uint8_t>(x * y + 63)};
    });
    std::mt19937 random(7);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    for (const float scale : {0.7f, 0.8f, 0.9f, 1.f, 1.1f, 1.2f, 1.3f, 1.4f, 1.5f, 1.6f, 1.7f, 1.8f, 1.9f, 2.f}) {
        AM_Context context;
        context.setTextOversampling(true);
        context.setFontSize(11);
        // Scale and pixel size are set together; rounding up keeps the partly used last column and
        // row of the 200 by 100 picture.
        context.setScale(scale, std::ceil(200 * scale), std::ceil(100 * scale));
        paintAll(context, image);
        const std::vector<AM_Pixel> whole = copyPixels(context);
        for (int i = 0; i < 20; ++i) {
            context.pushClip();
            // The clip may begin outside the picture or be almost empty, and its edges cut through
            // shapes at fractional places. A shape whose cover depended on where the clip starts
            // would differ here.
            context.clipTo({between(-20, 190), between(-20, 90), between(0, 90), between(0, 60)});
            paintAll(context, image);
            context.popClip();
            const std::vector<AM_Pixel> after = copyPixels(context);
            // The index of the first differing pixel, or the size of the picture if there is none;
            // the message turns it back into column and row.
            const auto different = std::mismatch(whole.begin(), whole.end(), after.begin()).first - whole.begin();
            BOOST_REQUIRE_MESSAGE(different == static_cast<ptrdiff_t>(whole.size()),
                                  "scale " << scale << ": pixel " << different % context.getWidth() << ", "
                                           << different / context.getWidth() << " differs");
        }
    }
}

BOOST_AUTO_TEST_CASE(sizes) {
    AM_Context context(10, 10);
    fillAll(context, {1, 1, 1, 1});
    context.setSize(10, 10);
    BOOST_TEST(text(context.getPixel(9, 9)) == "1 1 1 1");
    // Both sizes hold 100 pixels, so a buffer that was merely reinterpreted would still have its
    // old ones in the last pixel. The expected zeros show that a change of size clears, while
    // setting the same size above keeps the content.
    context.setSize(5, 20);
    BOOST_TEST(text(context.getPixel(4, 19)) == "0 0 0 0");
    BOOST_TEST(text(context.getPixelClamped(-5, 23)) == "0 0 0 0");
    // A negative width counts as 0, and filling and blurring an empty context must simply do
    // nothing.
    context.setSize(-3, 4);
    context.fillRect({0, 0, 9, 9});
    context.blur(3);
    BOOST_TEST(context.getWidth() == 0);
    context.setSize(1 << 30, 1);
    BOOST_TEST(context.getWidth() == 8192);
}

BOOST_AUTO_TEST_CASE(nonsense_is_drawn_as_far_as_it_can_be) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN(), inf = std::numeric_limits<float>::infinity();
    const Image image = makeImage(3, 3, [](int, int) { return AM_Pixel{1, 2, 3, 255}; });
    AM_Context context(64, 32), other(8, 8);
    for (const float odd : {0.f, -1.f, 1e-20f, 5000.f, 1e9f, -1e9f, 1e30f, inf, -inf, nan})
        for (const float second : {5.f, odd}) {
            context.fillRect({odd, second, odd, second});
            context.fillRect({0, 0, odd, 4});
            context.frameRect({odd, 0, second, odd});
            context.drawRect({0, odd, odd, second}, second);
            context.drawLine({second, odd}, {odd, 3}, odd);
            context.drawLine({1, 1}, {odd, 3}, 1);
            context.fillArc({odd, second}, 0, odd, 0, 360);
            context.fillArc({30, 10}, second, odd, odd, second);
            context.fillArc({30, 10}, 0, 5, 0, odd);
            context.drawCircle({odd, 4}, second, odd);
            for (const Image* const picture : {&image}) {
                context.drawGraphicScaled(picture, {odd, 0, odd, second});
                // Runs from -odd to odd, so for large values the picture is stretched far past
                // both sides of the context and only a tiny part of it is visible.
                context.drawGraphicScaled(picture, {-odd, 0, 2 * odd, 9});
                context.drawGraphicUnscaled(picture, {odd, second, odd, odd});
                context.drawGraphicRotated(picture, {second, odd, odd, 9}, odd, odd);
                context.copyGraphicPixels(picture, {odd, odd, second, odd});
            }
            other.drawContext(context, {odd, 0, odd, second}, 1);
            other.drawContext(context, {-odd, 0, 2 * odd, 9}, 1);
            context.setResampleFilter(2);
            other.drawContext(context, {odd, 0, odd, second}, 1);
            other.drawContext(context, {-odd, 0, 2 * odd, 9}, 1);
            context.setResampleFilter(0);
            const AM_Vec2 points[] = {{1, 1}, {odd, 7}, {9, second}, {3, odd}};
            context.fillPolygon(points, 4);
            context.drawPolyline(points, 4, odd, true);
            context.pushClip();
            context.clipTo({odd, odd, second, odd});
            context.fillRect({0, 0, 64, 32});
            // Restores the clip, so that an empty or odd one doesn't hide the drawing of the
            // following rounds.
            context.popClip();
            context.fadeAlpha(odd);
            context.blur(odd);
            context.blurIIRGraded(odd, odd, odd, odd, 1, 1, 1, 1);
            context.blurIIR(odd, odd);
            context.sharpenIIR(odd);
            context.applyGamma(odd);
            context.addNoise(odd, odd);
            context.addGrain(odd);
            context.adjustHSV(odd, odd, odd);
            context.colourize(odd, odd);
            context.adjustBrightnessContrast(odd, odd);
            context.applyMask(other, odd, false);
        }

    std::mt19937 random(3);
    std::vector<AM_Vec2> many(100000);
    for (AM_Vec2& point : many)
        point = {static_cast<float>(random() % 900) - 400, static_cast<float>(random() % 900) - 400};
    context.fillPolygon(many.data(), static_cast<int>(many.size()));
    many.resize(3000);
    context.drawPolyline(many.data(), static_cast<int>(many.size()), 3, true);
    // The calls above are checked only by returning. This single check shows that the context
    // still takes drawing afterwards.
    BOOST_TEST(context.getPixel(30, 15).alpha > 0);
}

BOOST_AUTO_TEST_SUITE_END()
