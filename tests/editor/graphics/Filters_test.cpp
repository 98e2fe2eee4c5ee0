/*
 * Runs the filters of AM_Context on tiny pictures, mostly a single row, and compares one channel
 * at a time with values that can be worked out by hand. Masks, blur and noise have tests of their
 * own, as does the compressed image, which must give back what it was made from. The last test
 * draws the same picture on two threads at once and expects identical pixels. Each test builds its
 * own contexts, so their order doesn't matter.
 */
#include "editor/graphics/CompressedImage.h"
#include "editor/graphics/Context.h"

#include <boost/test/unit_test.hpp>

#include <functional>
#include <sstream>
#include <thread>

BOOST_AUTO_TEST_SUITE(filters)

/// One channel of a row.
static std::string channel(const AM_Context& context, uint8_t AM_Pixel::*which, int y = 0) {
    std::ostringstream out;
    for (int x = 0; x < context.getWidth(); ++x)
        out << (x ? " " : "") << int{context.getPixel(x, y).*which};
    return out.str();
}

BOOST_AUTO_TEST_CASE(a_row_of_pixels) {
    // All three have channels no greater than their alpha; faint is the half-transparent one, for
    // filters that must respect that limit.
    const AM_Pixel dot{200, 100, 0, 255}, black{0, 0, 0, 255}, faint{60, 30, 0, 120};
    const struct {
        const char* what;
        std::vector<AM_Pixel> row;
        std::function<void(AM_Context&)> change;
        // The smears keep half of the running value and add half of the next pixel, starting from
        // nothing: 200 gives 100, 50, 25. The horizontal blur does this to the right and then
        // back: 100 50 becomes 25 at the right, then (100 + 25) / 2, cut to 62. Gamma 2 takes the
        // root: 255 * sqrt(200 / 255) is about 226.
        const char* red;
        // Checked beside red because colours are stored multiplied by alpha: fades and blurs must
        // change both, while sharpening, gamma and the colour changes must leave alpha alone.
        const char* alpha;
    } cases[] = {
        {"fade", {dot}, [](AM_Context& c) { c.fadeAlpha(0.5f); }, "99", "126"},
        {"no fade", {dot}, [](AM_Context& c) { c.fadeAlpha(1); }, "200", "255"},
        {"away", {dot}, [](AM_Context& c) { c.fadeAlpha(-1); }, "0", "0"},
        {"grey", {dot, {255, 255, 255, 255}}, [](AM_Context& c) { c.toGrey(); }, "129 255", "255 255"},
        {"alpha from red", {dot, {}}, [](AM_Context& c) { c.alphaFromFirstChannel(); }, "200 0", "200 0"},
        {"smear right",
         {dot, {}, {}},
         [](AM_Context& c) { c.blurIIRDirectional(0.5f, 0, 0, 0); },
         "100 50 25",
         "127 63 31"},
        {"smear left",
         {{}, {}, dot},
         [](AM_Context& c) { c.blurIIRDirectional(0, 0.5f, 0, 0); },
         "25 50 100",
         "31 63 127"},
        {"smear down", {dot, {}}, [](AM_Context& c) { c.blurIIRDirectional(0, 0, 0.5f, 0); }, "100 0", "127 0"},
        {"graded", {dot, dot}, [](AM_Context& c) { c.blurIIRGraded(0, 0, 0, 0, 1, 0, 0, 0); }, "200 200", "255 255"},
        {"vertical only", {dot, {}}, [](AM_Context& c) { c.blurIIR(0.5f, 0.5f); }, "50 0", "63 0"},
        {"horizontal only", {dot, {}}, [](AM_Context& c) { c.blurIIR(0.5f, 1); }, "62 25", "79 31"},
        {"sharpen", {dot, black, black}, [](AM_Context& c) { c.sharpenIIR(0.5f); }, "240 0 0", "255 255 255"},
        {"sharpen what is even", {faint, faint, {}}, [](AM_Context& c) { c.sharpenIIR(1); }, "60 60 0", "120 120 0"},
        {"gamma", {dot, faint}, [](AM_Context& c) { c.applyGamma(1); }, "200 60", "255 120"},
        {"brighter gamma", {dot}, [](AM_Context& c) { c.applyGamma(2); }, "226", "255"},
        {"darker", {dot, {}}, [](AM_Context& c) { c.adjustBrightnessContrast(-0.5f, 0); }, "72 0", "255 0"},
        {"half a turn", {dot}, [](AM_Context& c) { c.adjustHSV(180, 1, 1); }, "0", "255"},
        {"one colour", {dot, {}}, [](AM_Context& c) { c.colourize(0, 1); }, "200 0", "255 0"},
    };
    for (const auto& [what, row, change, red, alpha] : cases) {
        AM_Context context(static_cast<int>(row.size()), 1);
        std::copy(row.begin(), row.end(), context.getPixels());
        change(context);
        BOOST_TEST(channel(context, &AM_Pixel::red) == red, what << ": " << channel(context, &AM_Pixel::red));
        BOOST_TEST(channel(context, &AM_Pixel::alpha) == alpha, what << ": " << channel(context, &AM_Pixel::alpha));
    }
}

BOOST_AUTO_TEST_CASE(masks) {
    // The mask is one column narrower than the context; column 2 lies beyond it and keeps its
    // values throughout.
    AM_Context context(3, 1), mask(2, 1);
    std::fill_n(context.getPixels(), 3, AM_Pixel{255, 0, 0, 255});
    mask.setPixel(0, 0, {0, 0, 0, 255});
    context.applyMask(mask, 1, false);
    BOOST_TEST(channel(context, &AM_Pixel::alpha) == "254 0 255");
    // With the mask inverted, its opaque pixel now removes column 0. Column 1 was already at 0 and
    // stays there.
    context.applyMask(mask, 0, true);
    BOOST_TEST(channel(context, &AM_Pixel::alpha) == "0 0 255");
    context.copyAlphaFrom(mask);
    BOOST_TEST(channel(context, &AM_Pixel::red) == "255 0 255");
}

BOOST_AUTO_TEST_CASE(a_blurred_dot_is_symmetric_and_keeps_its_amount) {
    AM_Context context(21, 21);
    context.setPixel(10, 10, {255, 255, 255, 255});
    context.blur(4);
    int sum = 0;
    for (int y = 0; y < 21; ++y)
        for (int x = 0; x < 21; ++x) {
            BOOST_TEST(context.getPixel(x, y).alpha == context.getPixel(y, x).alpha);
            // Together with the swap of x and y above, this mirror also implies the one from top
            // to bottom.
            BOOST_TEST(context.getPixel(x, y).alpha == context.getPixel(20 - x, y).alpha);
            sum += context.getPixel(x, y).alpha;
        }
    // Rounding may lose some of the dot's 255 but must not add to it. The extra parentheses are
    // needed because BOOST_TEST can't take apart an expression with &&.
    BOOST_TEST((sum > 200 && sum <= 255));
    BOOST_TEST(context.getPixel(14, 10).alpha <= context.getPixel(12, 10).alpha);
}

BOOST_AUTO_TEST_CASE(noise_repeats_with_its_seed_and_stays_below_alpha) {
    const auto draw = [](const std::function<void(AM_Context&)>& add) {
        AM_Context context(64, 1);
        std::fill_n(context.getPixels(), 64, AM_Pixel{50, 50, 50, 100});
        add(context);
        for (int x = 0; x < 64; ++x)
            BOOST_TEST(context.getPixel(x, 0).red <= 100);
        return channel(context, &AM_Pixel::red);
    };
    const std::string noise = draw([](AM_Context& c) { c.addNoise(3, 5); });
    BOOST_TEST(noise == draw([](AM_Context& c) { c.addNoise(3, 5); }));
    // The second argument is the seed: 5 repeats the same row, 6 must give another.
    BOOST_TEST(noise != draw([](AM_Context& c) { c.addNoise(3, 6); }));
    BOOST_TEST(noise != draw([](AM_Context& c) { c.addGrain(2); }));
}

BOOST_AUTO_TEST_CASE(compressed_drawings_come_back) {
    AM_Context context(5, 2), copy(5, 2);
    for (const int x : {0, 1, 3, 4})
        context.setPixel(x, 1, {static_cast<uint8_t>(x), 0, 0, 9});
    // Alpha 0 with colour in it: the compressed image must skip this pixel, so the 5 already in
    // the copy survives.
    context.setPixel(2, 1, {7, 7, 7, 0});
    AM_ViewCompressedImageData image;
    image.compressFrom(context);
    copy.setPixel(2, 1, {5, 5, 5, 5});
    image.drawInto(copy, 0, 0);
    BOOST_TEST(channel(copy, &AM_Pixel::red, 1) == "0 1 5 3 4");
    // Row 1 moves to row 0 and everything shifts right by 2. Source columns 0 and 1 land on 2 and
    // 3, the transparent one on 4, and the last two fall outside and must be dropped.
    image.drawInto(copy, 2, -1);
    BOOST_TEST(channel(copy, &AM_Pixel::alpha, 0) == "0 0 9 9 0");
    image.clear();
    BOOST_TEST(!image.isDrawn());
}

BOOST_AUTO_TEST_CASE(threads_draw_into_contexts_of_their_own) {
    AM_Context contexts[] = {{50, 50}, {50, 50}};
    const auto draw = [](AM_Context& context) {
        const AM_Vec2 star[] = {{25, 2}, {40, 48}, {2, 18}, {48, 18}, {10, 48}};
        for (int i = 0; i < 300; ++i) {
            context.setColour(0xFF804010u);
            context.fillPolygon(star, 5);
            context.drawPolyline(star, 5, 2, true);
            context.fillArc({20, 20}, 4, 9, 0, 200);
        }
    };
    // std::ref is needed because std::thread copies its arguments, and the drawing would otherwise
    // go into a copy.
    std::thread other(draw, std::ref(contexts[0]));
    draw(contexts[1]);
    // The join must come before the comparison, or the pixels would be read while the other thread
    // still writes them. Scratch data shared between contexts could show up as a difference.
    other.join();
    BOOST_TEST(std::equal(contexts[0].getPixels(), contexts[0].getPixels() + 2500, contexts[1].getPixels()));
}

BOOST_AUTO_TEST_SUITE_END()
