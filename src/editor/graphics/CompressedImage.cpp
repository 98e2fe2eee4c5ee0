/*
 * Stores an image as runs of pixels that are not fully transparent, and draws it back at any
 * offset. The pixels of all runs lie in one list in run order, so both drawing methods walk the
 * two lists in step.
 */
#include "editor/graphics/CompressedImage.h"

#include "editor/graphics/Context.h"

void AM_ViewCompressedImageData::clear() {
    runs.clear();
    pixels.clear();
    drawn = false;
}

// Appends to what is there; call clear first to replace an image.
void AM_ViewCompressedImageData::compressFrom(const AM_Context& context) {
    const int width = context.getWidth();
    const AM_Pixel* row = context.getPixels();
    for (int y = 0; y < context.getHeight(); ++y, row += width)
        for (int x = 0; x < width; ++x) {
            // Alphas of 0, 5, 5, 0, 9 give a run of 2 at x = 1 and one of 1 at x = 4.
            const int first = x;
            while (x < width && row[x].alpha > 0)
                ++x;
            if (x == first)
                continue;
            runs.push_back({first, y, x - first});
            pixels.insert(pixels.end(), row + first, row + x);
        }
}

void AM_ViewCompressedImageData::drawInto(AM_Context& context, int x, int y) {
    const AM_Pixel* pixel = pixels.data();
    for (const Run& run : runs)
        for (int i = 0; i < run.length; ++i)
            context.setPixel(x + run.x + i, y + run.row, *pixel++);
    drawn = true;
}

void AM_ViewCompressedImageData::blendInto(AM_Context& context, int x, int y) const {
    const AM_Pixel* pixel = pixels.data();
    for (const Run& run : runs) {
        context.blendPixels(x + run.x, y + run.row, pixel, run.length);
        pixel += run.length;
    }
}
