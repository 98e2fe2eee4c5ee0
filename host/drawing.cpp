/// drawing-speed: measures what the editor's painting costs, in milliseconds on one core.
#include "editor/graphics/Context.h"
#include "editor/graphics/Image.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <iterator>

// Runs each row's painting 50 times and prints the fastest run. A row over its limit is only
// marked in the output; the exit status stays 0.
int main() {
    constexpr int width = 1042, height = 460; // of the editor
    constexpr AM_Rect all{0, 0, width, height};
    AM_Context::setFontFolder(FONT_FOLDER);

    AM_Context context(width, height), other(width, height);
    context.setTextOversampling(true);
    context.setFontSize(11);
    // The last component alternates between 100 at even and 255 at odd indices. As the width is
    // even, index and column have the same parity, so these are vertical stripes.
    for (int i = 0; i < width * height; ++i)
        other.getPixels()[i] = {20, 10, 5, static_cast<uint8_t>(i % 2 ? 255 : 100)};
    // Exactly half the editor's width and height, so drawing it into the whole area doubles it
    // both ways. Four bytes per pixel make 479320 bytes.
    Image image{521, 230, true, {}};
    image.pixels.assign(size_t{4} * 521 * 230, 200);

    // The limits are milliseconds for one call of draw; 0 stands for a row without a limit.
    const struct {
        const char* what;
        double limit;
        std::function<void()> draw;
    } rows[] = {
        {"opaque fill", 0.2, [&] { context.fillRect(all); }},
        {"unscaled copy", 1, [&] { other.drawContext(context, all, 1); }},
        {"scaled copy", 0,
         [&] {
             other.drawContext(context, {0, 0, 2 * width, 2 * height}, 1);
         }},
        {"scaled image", 8, [&] { context.drawGraphicScaled(&image, all); }},
        {"100 arcs", 2,
         [&] {
             for (int i = 0; i < 100; ++i)
                 context.fillArc({30.5f + 9 * static_cast<float>(i), 99.3f}, 12, 20, -150, 140);
         }},
        {"1000 letters", 1,
         [&] {
             // The text has ten characters, so 100 calls make the 1000 letters.
             for (int i = 0; i < 100; ++i)
                 context.renderText("Resonance!", {9 * static_cast<float>(i), 40, 200, 14}, AM_Text_Centre, true);
         }},
        {"border", 0,
         [&] {
             context.drawRect({0.5f, 0.5f, width - 1, height - 1}, 1);
         }},
        {"100 circles", 0,
         [&] {
             for (int i = 0; i < 100; ++i)
                 context.drawCircle({30.5f + 9 * static_cast<float>(i), 99.3f}, 20, 1.5f);
         }},
    };
    for (const auto& [what, limit, draw] : rows) {
        double best = 1e9;
        for (int i = 0; i < 50; ++i) {
            const auto start = std::chrono::steady_clock::now();
            draw();
            const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
            // The minimum is kept because interruptions by other processes can only lengthen a
            // run.
            best = std::min(best, time.count());
        }
        std::printf("%-22s %7.3f ms", what, best);
        if (limit > 0)
            std::printf("   limit %.1f%s", limit, best > limit ? "   TOO SLOW" : "");
        std::puts("");
    }
}
