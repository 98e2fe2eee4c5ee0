/*
 * Opens fonts with FreeType and turns their letters into coverage pictures, which are kept for
 * reuse. findFont picks a font for a style, falling back to the default font and then to one of
 * the system; getLetter supplies glyph index and advance, and getPicture draws the letter at one
 * of four quarter-pixel offsets. Smooth outlines go through AGG, other glyphs through FreeType's
 * own renderer. A face has a single glyph slot, so whatever reads it must follow its own
 * FT_Load_Glyph directly.
 */
#include "editor/graphics/TextEngine.h"

#include "foundation/Log.h"
#include "platform/Folders.h"

#include FT_OUTLINE_H

#include <agg_conv_contour.h>
#include <agg_conv_curve.h>
#include <agg_path_storage.h>

#include <algorithm>
#include <filesystem>
#include <utility>

static std::string& defaultFont() {
    static std::string path;
    return path;
}

// --- One font

SizedFont::SizedFont(FT_Library library, TextStyle newStyle) : style(std::move(newStyle)) {
    if (!library || FT_New_Face(library, style.font.c_str(), 0, &face) != 0) {
        face = nullptr;
        return;
    }
    const auto size = static_cast<FT_UInt>(style.pixelSize);
    // A face that cannot take the size is closed again, so a face that is not null always has its
    // size set.
    if (FT_Set_Pixel_Sizes(face, size, size) != 0) {
        FT_Done_Face(face);
        face = nullptr;
    }
}

SizedFont::~SizedFont() {
    if (face)
        FT_Done_Face(face);
}

SizedFont::Letter& SizedFont::getLetter(char32_t character) {
    const auto [place, isNew] = letters.try_emplace(character);
    Letter& letter = place->second;
    // A failed load is remembered as well, so it is logged once per character. A character that
    // the font lacks gets index 0, the font's own sign for missing glyphs.
    if (isNew) {
        letter.index = FT_Get_Char_Index(face, character);
        letter.isThere = FT_Load_Glyph(face, letter.index, FT_LOAD_DEFAULT) == 0;
        // FreeType counts advances in 64ths of a pixel, and smooth fonts are loaded larger by the
        // oversampling: 1536 means 24 pixels, or 24 / oversampling when smooth.
        if (letter.isThere)
            letter.advance = static_cast<float>(face->glyph->advance.x) / (style.smooth ? 64 * oversampling : 64);
        else
            AM_STD::debugLog("no glyph...");
    }
    return letter;
}

float SizedFont::getKerning(const Letter& first, const Letter& second) const {
    FT_Vector distance;
    // Both letters need the glyph indices of this font, as getLetter fills them in.
    if (!FT_HAS_KERNING(face) || FT_Get_Kerning(face, first.index, second.index, FT_KERNING_DEFAULT, &distance) != 0)
        return 0;
    return static_cast<float>(distance.x) / (style.smooth ? 64 * oversampling : 64);
}

const SizedFont::Picture& SizedFont::getPicture(Letter& letter, int quarter) {
    std::unique_ptr<Picture>& picture = letter.pictures[static_cast<size_t>(quarter)];
    if (picture)
        return *picture;
    // Stored before anything can fail: a glyph that cannot be drawn keeps an empty picture and is
    // not tried again.
    picture = std::make_unique<Picture>();
    // The slot may hold another letter by now, so the glyph is loaded again.
    if (FT_Load_Glyph(face, letter.index, FT_LOAD_DEFAULT) != 0)
        return *picture;
    // Only outlines are shifted by the quarter; a glyph that FreeType renders looks the same at
    // all four.
    if (style.smooth && face->glyph->format == FT_GLYPH_FORMAT_OUTLINE)
        drawOutline(*picture, static_cast<float>(quarter) / 4);
    else if (FT_Render_Glyph(face->glyph, style.smooth ? FT_RENDER_MODE_NORMAL : FT_RENDER_MODE_MONO) == 0)
        copyBitmap(*picture);
    return *picture;
}

void SizedFont::copyBitmap(Picture& picture) const {
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    picture.left = face->glyph->bitmap_left;
    // FreeType measures upwards from the baseline, pictures go downwards.
    picture.top = -face->glyph->bitmap_top;
    picture.width = static_cast<int>(bitmap.width);
    picture.height = static_cast<int>(bitmap.rows);
    picture.covers.reserve(size_t{bitmap.width} * bitmap.rows);
    for (unsigned y = 0; y < bitmap.rows; ++y) {
        // The pitch is the distance between rows in bytes and can be more than the width needs.
        const uint8_t* const row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        // Monochrome rows hold 8 pixels per byte, the leftmost in the highest bit: x = 10 is read
        // from row[1] with the mask 0x20.
        for (unsigned x = 0; x < bitmap.width; ++x)
            if (bitmap.pixel_mode == FT_PIXEL_MODE_MONO)
                picture.covers.push_back(row[x / 8] & (0x80 >> x % 8) ? 255 : 0);
            else
                picture.covers.push_back(row[x]);
    }
}

namespace {

/// A letter's outline in pixels, with y growing downwards.
struct OutlinePath {
    agg::path_storage path;
    double x, y; // of the pen

    static constexpr double unit = 1 / 256.0; // 64ths of a quarter of a pixel

    static OutlinePath& of(void* user) { return *static_cast<OutlinePath*>(user); }
    double toX(const FT_Vector* point) const { return x + static_cast<double>(point->x) * unit; }
    double toY(const FT_Vector* point) const { return y - static_cast<double>(point->y) * unit; }

    void read(FT_Outline& outline) {
        static const FT_Outline_Funcs calls = {
            [](const FT_Vector* to, void* user) {
                OutlinePath& self = of(user);
                // FreeType reports where an outline begins but not where it ends, so each
                // beginning closes the one before, and the last is closed after the decomposition.
                self.path.close_polygon();
                self.path.move_to(self.toX(to), self.toY(to));
                // Any result but 0 would stop the decomposition.
                return 0;
            },
            [](const FT_Vector* to, void* user) {
                OutlinePath& self = of(user);
                self.path.line_to(self.toX(to), self.toY(to));
                return 0;
            },
            [](const FT_Vector* by, const FT_Vector* to, void* user) {
                OutlinePath& self = of(user);
                self.path.curve3(self.toX(by), self.toY(by), self.toX(to), self.toY(to));
                return 0;
            },
            [](const FT_Vector* by1, const FT_Vector* by2, const FT_Vector* to, void* user) {
                OutlinePath& self = of(user);
                self.path.curve4(self.toX(by1), self.toY(by1), self.toX(by2), self.toY(by2), self.toX(to),
                                 self.toY(to));
                return 0;
            },
            0,
            0};
        FT_Outline_Decompose(&outline, &calls, this);
        path.close_polygon();
    }
};

} // namespace

void SizedFont::drawOutline(Picture& picture, float offset) {
    FT_Outline& outline = face->glyph->outline;
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    // A weight of 0.5 gives a margin of 4. The box is measured without the offset, so the margin
    // also has to take up a shift of up to 0.75 pixels.
    const int margin = 2 + static_cast<int>(4 * style.weight); // sharp corners grow further than strokes
    const auto toPixel = [](FT_Pos position) {
        return toPixelIndex(static_cast<double>(position) * OutlinePath::unit);
    };
    picture.left = toPixel(box.xMin) - margin;
    picture.top = toPixel(-box.yMax) - margin;
    // Both end pixels count, hence the 1: from pixel 1 to pixel 6 with a margin of 2, left is -1
    // and the width 10.
    picture.width = toPixel(box.xMax) + margin + 1 - picture.left;
    picture.height = toPixel(-box.yMin) + margin + 1 - picture.top;
    // The new bytes are 0, and sweep only delivers covered runs, so the rest stays empty.
    picture.covers.resize(static_cast<size_t>(picture.width) * static_cast<size_t>(picture.height));

    // Puts the letter's origin inside the picture: with left at -1 and an offset of 0.5 the pen
    // stands at x = 1.5.
    OutlinePath letter{{}, double{offset} - picture.left, -double(picture.top)};
    letter.read(outline);
    agg::conv_curve curves(letter.path);
    curves.approximation_scale(4);
    agg::conv_contour contour(curves);
    // Holes run against the outer outline. With detection on, they would grow along with it
    // instead of closing in.
    contour.auto_detect_orientation(false);
    contour.width(style.weight);
    rasteriser.begin(picture.width, picture.height);
    rasteriser.addPath(contour);
    rasteriser.sweep({0, 0, picture.width, picture.height}, [&](int x, int y, int length, const uint8_t* covers) {
        std::copy_n(covers, length, picture.covers.begin() + static_cast<ptrdiff_t>(y) * picture.width + x);
    });
}

// --- All fonts

std::shared_ptr<TextEngine> TextEngine::get() {
    // Held weakly, so the engine goes with its last user and the next call makes a new one.
    static std::weak_ptr<TextEngine> shared;
    std::shared_ptr<TextEngine> engine = shared.lock();
    if (!engine)
        shared = engine = std::make_shared<TextEngine>();
    return engine;
}

TextEngine::TextEngine() {
    if (FT_Init_FreeType(&library) != 0)
        library = nullptr;
}

TextEngine::~TextEngine() {
    // The faces must be closed before the library, which would otherwise take them along and leave
    // the fonts with dead pointers.
    fonts.clear();
    if (library)
        FT_Done_FreeType(library);
}

/// Any font with letters, for who has no data folder: he must be able to read that. Empty when there is none.
static std::string findSystemFont(FT_Library library) {
    using namespace std::filesystem;
    for (const std::string& folder : platform::getFontFolders()) {
        // With an error code a folder that cannot be read ends its own search instead of throwing.
        std::error_code error;
        recursive_directory_iterator entry(folder, directory_options::skip_permission_denied, error);
        for (; !error && entry != recursive_directory_iterator(); entry.increment(error)) {
            const std::string path = entry->path().string();
            FT_Face face;
            if (!path.ends_with(".ttf") || FT_New_Face(library, path.c_str(), 0, &face) != 0)
                continue;
            // Leaves out bitmap fonts and those without a Latin "a", such as symbol fonts.
            const bool hasLetters = FT_IS_SCALABLE(face) && FT_Get_Char_Index(face, 'a') != 0;
            FT_Done_Face(face);
            if (hasLetters)
                return path;
        }
    }
    return {};
}

void TextEngine::setFontFolder(std::string_view path) {
    const std::lock_guard guard(lock);
    // The name is simply appended, so the path has to end with a separator.
    defaultFont() = std::string(path) + "Vera.ttf";
}

SizedFont& TextEngine::open(const TextStyle& style) {
    const auto found =
        std::find_if(fonts.begin(), fonts.end(), [&](const auto& font) { return font->getStyle() == style; });
    if (found != fonts.end()) {
        // The list runs from the latest used to the oldest: [A, B, C] becomes [C, A, B] when C is
        // asked for. Only the pointers move, so references to fonts stay valid.
        std::rotate(fonts.begin(), found, found + 1);
    } else {
        // The font unused for longest is destroyed with its pictures, so a reference from open or
        // findFont lasts only until later calls push that font out.
        if (fonts.size() == maxFonts)
            fonts.pop_back();
        // Fonts that failed to open are kept too, which saves trying the file again at each call.
        fonts.insert(fonts.begin(), std::make_unique<SizedFont>(library, style));
    }
    return *fonts.front();
}

SizedFont* TextEngine::findFont(const TextStyle& style) {
    if (!style.font.empty())
        if (SizedFont& font = open(style); font.isUsable())
            return &font;
    // Size, weight and smoothing stay as asked for; only the file is replaced.
    TextStyle substitute = style;
    substitute.font = defaultFont();
    SizedFont& font = open(substitute);
    if (!std::exchange(usesDefault, true))
        AM_STD::debugLog("using VERA!");
    if (font.isUsable())
        return &font;
    // Searched once per stored result: an empty path is kept too, so a fruitless walk through the
    // folders is not repeated.
    if (!systemFont)
        systemFont = findSystemFont(library);
    substitute.font = *systemFont;
    SizedFont& other = open(substitute);
    return other.isUsable() ? &other : nullptr;
}
