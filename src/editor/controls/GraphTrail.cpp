/*
 * Prepares a graph's last picture for the next one by clearing it, or by dimming and blurring it
 * so that a trail remains. fadeTrail picks the treatment; cool and blow change the pixels in
 * place.
 */
#include "editor/controls/GraphTrail.h"

#include "editor/graphics/Context.h"

#include <cstdint>

/// Light that dies away: red and a little blue go with its strength, green with a factor of its own (in 1/256).
static void cool(AM_Context& image, int alphaFactor, int greenFactor) {
    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x) {
            const AM_Pixel pixel = image.getPixel(x, y);
            // Alpha 200 with factor 225 gives 175, which becomes red and alpha; blue gets an
            // eighth of it, 21.
            const auto strength = static_cast<uint8_t>(pixel.alpha * alphaFactor >> 8);
            image.setPixel(x, y,
                           {strength, static_cast<uint8_t>(pixel.green * greenFactor >> 8),
                            static_cast<uint8_t>(strength >> 3), strength});
        }
}

/// Everything moves two pixels up and to the right, and burns down.
static void blow(AM_Context& image) {
    const auto fade = [](int byte, int factor) { return static_cast<uint8_t>(byte * factor >> 8); };
    const int width = image.getWidth(), height = image.getHeight();
    // Goes from right to left because pixels come from two columns further left, which must still
    // hold the old picture.
    for (int x = width - 2; x >= 1; --x)
        for (int y = 0; y <= height - 3; ++y) {
            const AM_Pixel from = image.getPixel(x - 2, y + 2);
            image.setPixel(x, y, {fade(from.red, 230), fade(from.green, 200), 0, fade(from.alpha, 230)});
        }
    for (int x = 0; x < width; ++x)
        image.setPixel(x, height - 1, {});
    for (int y = 0; y < height; ++y)
        image.setPixel(0, y, {});
}

void fadeTrail(AM_Context& image, GraphMode mode, bool isOscilloscope) {
    if (mode == GraphMode_Eco || mode == GraphMode_Fast) {
        image.clear();
    } else if (!isOscilloscope) {
        // Graphs other than oscilloscopes share this one treatment in the remaining modes, as this
        // test comes before those for glow and fire.
        image.fadeAlpha(0.75f);
        image.blurIIRDirectional(0.5f, 0.5f, 0.5f, 0.5f);
    } else if (mode == GraphMode_Glow) {
        cool(image, 225, 160);
        image.blurIIRGraded(0.2f, 0.2f, 0.8f, 0.8f, 0.2f, 0.2f, 0.1f, 0.1f);
    } else if (mode == GraphMode_Fire) {
        cool(image, 230, 180);
        image.blurIIRGraded(0.1f, 0.1f, 0.2f, 0.2f, 0.2f, 0.2f, 0.8f, 0.8f);
    } else {
        blow(image);
        image.blurIIRGraded(0.4f, 0.4f, 0.4f, 0.4f, 0.4f, 0.4f, 0.4f, 0.4f);
    }
}
