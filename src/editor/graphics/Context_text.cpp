/*
 * Measures, shortens and draws text for AM_Context, as a single line or wrapped into a rectangle.
 * findFont turns the current font, size and scale into a SizedFont, and walkText places its
 * letters for measuring and drawing alike, so both agree. Widths come out in pixels and are
 * divided by scale to get GUI units. TextEngine::lock is held while a font is in use; renderText
 * holds it while getTextWidth takes it again, so it has to be recursive.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/TextEngine.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"

#include <algorithm>
#include <atomic>
#include <cmath>

// Of the texts that any context draws next
static thread_local float currentTextSize = 9; // GUI units; hosts can give each editor a thread of its own
static std::atomic<bool> textOversampling = false;

void AM_Context::setFontFolder(std::string_view path) {
    TextEngine::setFontFolder(path);
}

void AM_Context::setFont(const char* path) {
    font = path ? path : "";
}

// The size is kept as given, but text is set in one between 1 and 200; NaN becomes 1, too.
// getScaledFontSize goes by the size as given: 300 at scale 2 answers 600.
void AM_Context::setFontSize(float size) {
    fontSize = size;
    currentTextSize = size >= 1 ? std::min(size, 200.f) : 1;
}

void AM_Context::setTextOversampling(bool on) {
    textOversampling = on;
}

float AM_Context::getScaledFontSize() const {
    return std::floor(scale * fontSize);
}

SizedFont* AM_Context::findFont() {
    if (!textEngine)
        textEngine = TextEngine::get();
    constexpr float weight = 0.009f; // of the text size: letters of this size are thin
    const float pixelSize = currentTextSize * scale * (textOversampling ? SizedFont::oversampling : 1);
    SizedFont* const found = textEngine->findFont(
        {font, std::clamp(static_cast<int>(pixelSize), 1, 8000), currentTextSize * 4 * weight, textOversampling});
    if (!found)
        AM_STD::debugLog("No load font, arrrgh!");
    return found;
}

/// Calls `visit` (letter, x) for every letter of a line that begins at x. Answers where it ends.
template <class Visit> static float walkText(SizedFont& font, std::string_view text, float x, Visit&& visit) {
    const std::u16string characters = AM_STD::toWide(text);
    const SizedFont::Letter* previous = nullptr;
    for (size_t i = 0; i < characters.size(); ++i) {
        char32_t character = characters[i];
        // A unit from 0xDC80 to 0xDCFF stands for a single byte: 0xDCE9 becomes 0xE9. A high
        // surrogate takes in the unit behind it: 0xD83D and 0xDE00 give 0x10000 + 0xF400 + 0x200 =
        // 0x1F600.
        if ((character & 0xFF80) == 0xDC80) // no UTF-8, but an old text
            character &= 0xFF;
        else if ((character & 0xFC00) == 0xD800 && i + 1 < characters.size())
            character = 0x10000 + ((character & 0x3FF) << 10) + (characters[++i] & 0x3FF);
        SizedFont::Letter& letter = font.getLetter(character);
        // A letter the font lacks takes no room and leaves `previous` alone, so its neighbours are
        // kerned with each other.
        if (!letter.isThere)
            continue;
        if (previous)
            x += font.getKerning(*previous, letter);
        visit(letter, x);
        x += letter.advance;
        previous = &letter;
    }
    return x;
}

float AM_Context::getTextWidth(std::string_view text) {
    if (text.empty())
        return 0;
    const std::lock_guard guard(TextEngine::lock);
    SizedFont* const found = findFont();
    return found ? walkText(*found, text, 0, [](const SizedFont::Letter&, float) {}) : 0;
}

static constexpr float k_TextOverrun = 8; // pixels

float AM_Context::getTextOverrun() const {
    return k_TextOverrun / scale;
}

std::string AM_Context::fitText(std::string_view text, float maximumWidth) {
    // The text may stick out by 8 pixels before it is shortened. Past both checks, needed >
    // maximumWidth > 0, so the share is below 1: 40 bytes of 208 pixels in a room of 100 give 40 *
    // 100 / 200 = 20.
    const float needed = getTextWidth(text) - k_TextOverrun;
    if (maximumWidth >= needed)
        return std::string(text);
    if (!(maximumWidth > 0))
        return {};
    return AM_STD::shortenString(std::string(text),
                                 static_cast<int>(static_cast<float>(text.size()) * maximumWidth / needed));
}

void AM_Context::renderText(std::string_view text, const AM_Rect& rect, int alignment, bool centredVertically) {
    // Letters can rise above a low rectangle or hang below it, so one text size is added on both
    // sides before the clip test.
    const AM_Rect reach{rect.x, rect.y - currentTextSize, rect.width, rect.height + 2 * currentTextSize};
    if (!pixels || text.empty() || isClippedAway(reach))
        return;
    const std::lock_guard guard(TextEngine::lock);
    SizedFont* const found = findFont();
    if (!found)
        return;
    const std::string fitted = fitText(text, rect.width * scale);
    // Can be negative, as fitText lets a text overrun: centred text then sticks out on both sides,
    // right-aligned text on the left.
    const float free = rect.width - std::trunc(getTextWidth(fitted) / scale);
    const float left = alignment == AM_Text_Centre ? free * 0.5f : alignment == AM_Text_Right ? free : 0;
    const float baseline = centredVertically ? (currentTextSize + rect.height) * 0.5f : currentTextSize;
    const AM_Vec2 pen = toPixels(AM_Vec2{rect.x + left, rect.y + baseline});
    const int penY = toPixelIndex(pen.y);

    const ColourBytes bytes(colour);
    walkText(*found, fitted, static_cast<float>(toPixelIndex(pen.x)), [&](SizedFont::Letter& letter, float x) {
        // Counts quarters of a pixel: x = 10.3 gives 41, which is pixel 10 and picture 1. Shift
        // and mask also agree left of 0: -1 is pixel -1 and picture 3.
        const int quarters = toPixelIndex(x * 4 + 0.5);
        const SizedFont::Picture& picture = found->getPicture(letter, quarters & 3);
        const int pictureX = (quarters >> 2) + picture.left, pictureY = penY + picture.top;
        const PixelBox seen =
            clip.intersection({pictureX, pictureY, pictureX + picture.width, pictureY + picture.height});
        for (int y = seen.top; y < seen.bottom; ++y) {
            const uint8_t* const covers = &picture.covers[static_cast<size_t>(y - pictureY) * picture.width];
            AM_Pixel* const row = &pixels[index(0, y)];
            for (int column = seen.left; column < seen.right; ++column)
                if (const uint8_t cover = covers[column - pictureX])
                    blendColour(row[column], bytes, cover);
        }
    });
}

float AM_Context::drawTextWrapped(std::string_view text, const AM_Rect& rect, int alignment, float lineHeight) {
    constexpr size_t maxLineBytes = 127;
    constexpr int maxLines = 2000;

    struct Line {
        std::string_view text;
        size_t consumed; // with the blank or line end behind it
    };
    // Measures the text up to each blank or line end. Once that is too wide, the line ends at the
    // blank before; a first word that is too wide by itself is taken whole and left to renderText
    // to shorten. A zero byte ends the text, and what follows it is dropped.
    const auto takeLine = [&]() -> Line {
        size_t lastBlank = std::string_view::npos;
        for (size_t i = 0; i < maxLineBytes; ++i) {
            const char c = i < text.size() ? text[i] : '\0';
            if (c && c != '\n' && c != '\r' && c != ' ')
                continue;
            if (getTextWidth(text.substr(0, i)) / scale > rect.width) {
                if (lastBlank != std::string_view::npos)
                    return {text.substr(0, lastBlank), lastBlank + 1};
                return {text.substr(0, i), i};
            }
            if (!c)
                return {text.substr(0, i), text.size()};
            if (c != ' ') {
                const char partner = c == '\r' ? '\n' : '\r';
                // CR LF and LF CR are one line end, but two LF are two.
                const bool isPair = i + 1 < text.size() && text[i + 1] == partner;
                return {text.substr(0, i), i + (isPair ? 2 : 1)};
            }
            lastBlank = i;
        }
        const size_t cut = AM_STD::wholeCharacters(text, maxLineBytes);
        return {text.substr(0, cut), cut};
    };

    AM_Rect line{rect.x, rect.y, rect.width, lineHeight};
    // A line is drawn if more than half of it fits. With a height of 45 and lines of 20 the limit
    // is 35 below the top: lines at 0 and 20 are drawn, 40 is past it, and the answer is 40.
    const float lowest = rect.y + rect.height - lineHeight * 0.5f;
    float total = 0;
    pushClip();
    clipTo(rect);
    for (int count = 0; !text.empty(); ++count) {
        if (count == maxLines) {
            AM_STD::debugLog("lots of iterations...");
            break;
        }
        const Line taken = takeLine();
        if (taken.consumed == 0)
            break;
        text.remove_prefix(taken.consumed);
        if (line.y < lowest)
            renderText(taken.text, line, alignment, false);
        line.y += lineHeight;
        total += lineHeight;
        if (line.y > lowest)
            break;
    }
    popClip();
    return total;
}
