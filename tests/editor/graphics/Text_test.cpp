/*
 * Tests how text is measured, cut, wrapped and painted, with real fonts from the data folder. Each
 * case runs inside a new `Paper`, a context of 300 x 100 pixels, and so calls the context's
 * methods directly. Positions are judged by the box around the painted pixels; where two ways of
 * drawing must agree, their pixels are compared as a whole. Scale, font and size stay set within a
 * case, so the order of its steps matters.
 */
#include "editor/graphics/Context.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <cmath>

BOOST_AUTO_TEST_SUITE(texts)

namespace {

const std::string fontFolder = std::string(TEST_DATA) + "/../../../data/Quillane.data/Data/Fonts/";

struct Paper : AM_Context {
    Paper() : AM_Context(300, 100) {
        setFontFolder(fontFolder);
        setFontSize(20);
        setTextOversampling(true);
    }

    /// The box around everything that was drawn.
    PixelBox getInk() const {
        // Starts inside out, so that the first painted pixel sets all four sides; a blank sheet
        // keeps left and top beyond right and bottom. Right and bottom are one past the ink: a
        // single pixel at 4, 7 gives 4, 7, 5, 8.
        PixelBox ink{getWidth(), getHeight(), 0, 0};
        for (int y = 0; y < getHeight(); ++y)
            for (int x = 0; x < getWidth(); ++x)
                if (getPixel(x, y).alpha > 0)
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), y + 1};
        return ink;
    }
    // Wipes the sheet after copying it, so that the next text is drawn on a blank one and can be
    // compared.
    std::vector<AM_Pixel> takePixels() {
        std::vector<AM_Pixel> all(getPixels(), getPixels() + getWidth() * getHeight());
        clear();
        return all;
    }
};

} // namespace

BOOST_FIXTURE_TEST_CASE(ink_lies_where_the_alignment_says, Paper) {
    const float width = getTextWidth("Hollow");
    BOOST_TEST((width > 45 && width < 70));
    BOOST_TEST(getTextWidth("") == 0);
    const struct {
        int alignment;
        bool centred;
        float left, bottom;
    } cases[] = {{AM_Text_Left, false, 10, 30},
                 {AM_Text_Centre, false, 10 + (200 - width) / 2, 30},
                 {AM_Text_Right, true, 210 - width, 50}};
    for (const auto& [alignment, centred, left, bottom] : cases) {
        clear();
        renderText("Hollow", {10, 10, 200, 60}, alignment, centred);
        const PixelBox ink = getInk();
        BOOST_TEST(std::fabs(static_cast<float>(ink.left) - left - 1) < 3);
        BOOST_TEST(std::fabs(static_cast<float>(ink.right) - left - width) < 3);
        BOOST_TEST(std::fabs(static_cast<float>(ink.bottom) - bottom) < 2);
    }
}

BOOST_FIXTURE_TEST_CASE(letters_of_old_texts, Paper) {
    // The same word in UTF-8 and with the single byte of Latin-1 must give the same pixels. The
    // plain "cafe" makes sure that the accent is painted at all.
    renderText("caf\xC3\xA9", {0, 0, 200, 30}, 0, false);
    const std::vector<AM_Pixel> utf8 = takePixels();
    renderText("caf\xE9", {0, 0, 200, 30}, 0, false);
    BOOST_TEST((utf8 == takePixels()));
    renderText("cafe", {0, 0, 200, 30}, 0, false);
    BOOST_TEST((utf8 != takePixels()));
}

BOOST_FIXTURE_TEST_CASE(sizes, Paper) {
    const float width = getTextWidth("Resonance");
    setScale(2);
    // Only nearly twice as wide, as letters are not simply stretched.
    BOOST_TEST(std::fabs(getTextWidth("Resonance") - 2 * width) < 5);
    setScale(1.5f);
    setFontSize(9);
    const float smooth = getTextWidth("Resonance"); // 13.5 pixels high, not 13
    setScale(1);
    setFontSize(13.5f);
    // 9 at a scale of 1.5 and 13.5 at a scale of 1 are the same size in pixels, so the widths must
    // be equal, not just close.
    BOOST_TEST(getTextWidth("Resonance") == smooth);
    setScale(1.5f);
    setFontSize(9);
    BOOST_TEST(getScaledFontSize() == 13);
    // Without oversampling the widths are whole pixels, and each of the 300 * 100 pixels is either
    // fully painted or empty: an alpha of 0 or 255 leaves no remainder.
    setTextOversampling(false);
    BOOST_TEST(getTextWidth("Resonance") == std::floor(getTextWidth("Resonance")));
    renderText("Resonance", {0, 0, 100, 30}, 0, false);
    BOOST_TEST(std::all_of(getPixels(), getPixels() + 30000, [](AM_Pixel p) { return p.alpha % 255 == 0; }));
    // A size beyond all reason only has to be survived.
    setFontSize(1e9f);
    renderText("W", {0, 0, 100, 30}, 0, false);
}

BOOST_FIXTURE_TEST_CASE(what_does_not_fit_is_cut, Paper) {
    const std::string text = "A rather long preset name";
    const float width = getTextWidth(text);
    // A text may be up to 8 pixels wider than its room before it is cut; 9 are too many, as shown
    // below.
    BOOST_TEST(fitText(text, width - 8) == text);
    const std::string cut = fitText(text, width / 2);
    BOOST_TEST(cut.find("...") != std::string::npos);
    // Half the room holds about half the text: at most 14 of the 25 characters, dots included.
    BOOST_TEST(cut.size() <= text.size() / 2 + 2);
    setScale(0.5f); // the same number of pixels may reach over the edge
    const float half = getTextWidth(text);
    BOOST_TEST(fitText(text, half - 8) == text);
    BOOST_TEST(fitText(text, half - 9) != text);
    // Without any room not even the dots are left.
    BOOST_TEST(fitText(text, 0) == "");
    BOOST_TEST(fitText(text, -5) == "");
}

BOOST_FIXTURE_TEST_CASE(wrapped_lines, Paper) {
    const float word = getTextWidth("wonder ");
    // Lines are 10 high, so the height tells their number. With "no room" the 7 words would need
    // 70, but the box ends at 50.
    const struct {
        const char* what;
        std::string text;
        float width;
        float height;
    } cases[] = {
        {"one line", "wonder", 200, 10},
        {"no empty last line", "wonder\n", 200, 10},
        {"a line end of two characters", "wonder\r\nwonder", 200, 20},
        {"an empty line", "wonder\n\nwonder", 200, 30},
        {"broken at blanks", "wonder wonder wonder", 2 * word, 20},
        {"a word too long", "wonderwonderwonder", word, 10},
        {"no room", "wonder wonder wonder wonder wonder wonder wonder", word, 50},
        {"no text", "", 200, 0},
    };
    for (const auto& [what, text, width, height] : cases)
        BOOST_TEST(drawTextWrapped(text, {0, 0, width, 50}, 0, 10) == height, what);

    // A long word is cut between letters, not inside one.
    std::string longUtf8;
    // Each letter is 2 bytes long, 200 in all. The first line takes 126 bytes, which is 63
    // letters; a cut at an odd number would split one.
    for (int i = 0; i < 100; ++i)
        longUtf8 += "\xC3\xA9";
    // The cases above have painted on this sheet.
    clear();
    drawTextWrapped(longUtf8, {0, 0, 2000, 50}, 0, 25);
    const std::vector<AM_Pixel> wrapped = takePixels();
    renderText(longUtf8.substr(0, 126), {0, 0, 2000, 25}, 0, false);
    renderText(longUtf8.substr(126), {0, 25, 2000, 25}, 0, false);
    BOOST_TEST((wrapped == takePixels()));
}

BOOST_FIXTURE_TEST_CASE(fonts, Paper) {
    const float normal = getTextWidth("Bold");
    setFont((fontFolder + "Roboto-Bold.ttf").c_str());
    BOOST_TEST(getTextWidth("Bold") != normal);
    // A font file that can't be opened brings back the normal font, not the bold one set before.
    setFont("/no/such/font.ttf");
    BOOST_TEST(getTextWidth("Bold") == normal);

    // Without the fonts folder, any font of the system or the user is better than none.
    const Sandbox sandbox;
    // Provides a font to be found, so that the check doesn't rest on what the system has
    // installed.
    std::filesystem::create_directory(sandbox.path / "share/fonts");
    std::filesystem::copy(fontFolder + "Vera.ttf", sandbox.path / "share/fonts");
    setFontFolder("/nowhere/");
    BOOST_TEST(getTextWidth("Bold") > 20);
}

BOOST_AUTO_TEST_SUITE_END()
