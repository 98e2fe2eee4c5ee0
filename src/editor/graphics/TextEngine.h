#pragma once

#include "editor/graphics/Context.h"
#include "editor/graphics/PixelMath.h"
#include "editor/graphics/Rasteriser.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

/// How letters look.
struct TextStyle {
    std::string font;  // path of its file
    int pixelSize = 0; // at which the font is loaded
    float weight = 0;  // how many pixels wider strokes become
    bool smooth = false;

    bool operator==(const TextStyle&) const = default;
};

/// One font in one size. It keeps the pictures of the letters that it has drawn.
class SizedFont {
public:
    SizedFont(FT_Library library, TextStyle style);
    ~SizedFont();
    SizedFont(const SizedFont&) = delete;
    SizedFont& operator=(const SizedFont&) = delete;

    const TextStyle& getStyle() const { return style; }
    bool isUsable() const { return face != nullptr; }

    /// How much of each pixel around the pen a letter covers.
    struct Picture {
        int left = 0, top = 0, width = 0, height = 0;
        std::vector<uint8_t> covers;
    };
    struct Letter {
        unsigned index = 0; // in the font
        float advance = 0;
        bool isThere = false;
        std::array<std::unique_ptr<Picture>, 4> pictures; // by the quarter of a pixel at which the pen stands
    };
    Letter& getLetter(char32_t character);
    float getKerning(const Letter& first, const Letter& second) const;
    const Picture& getPicture(Letter& letter, int quarter);

    /// Smooth letters are loaded four times as large as they are drawn: their widths are whole quarters of a pixel.
    static constexpr int oversampling = 4;

private:
    void drawOutline(Picture& picture, float offset);
    void copyBitmap(Picture& picture) const;

    TextStyle style;
    FT_Face face = nullptr;
    std::unordered_map<char32_t, Letter> letters;
    Rasteriser rasteriser;
};

/// The fonts of all contexts that draw text. It lives as long as one of them.
class TextEngine {
public:
    /// Held by whoever uses an engine or a font: the contexts of several editors can be on different threads.
    static inline std::recursive_mutex lock;

    static std::shared_ptr<TextEngine> get();
    TextEngine();
    ~TextEngine();
    TextEngine(const TextEngine&) = delete;
    TextEngine& operator=(const TextEngine&) = delete;

    /// The font, or the one in the fonts folder, or one of the system's, or null.
    SizedFont* findFont(const TextStyle& style);

    static void setFontFolder(std::string_view path);

private:
    SizedFont& open(const TextStyle& style);

    static constexpr size_t maxFonts = 32;

    FT_Library library = nullptr;
    std::vector<std::unique_ptr<SizedFont>> fonts; // the last used one first
    bool usesDefault = false;
    std::optional<std::string> systemFont; // once it was looked for; empty when there is none
};
