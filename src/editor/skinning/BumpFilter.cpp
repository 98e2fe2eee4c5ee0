/*
 * Lights an image as if its alpha were a relief. applyBump copies the alpha into a height map,
 * getLight turns the 3 by 3 heights around a pixel into a signed light, and white or black is laid
 * over the pixel by that amount.
 */
#include "editor/skinning/BumpFilter.h"

#include "editor/graphics/Context.h"
#include "editor/graphics/PixelMath.h"
#include "editor/graphics/VectorMath.h"

#include <numbers>
#include <vector>

const AM_ControlTypeInfo AM_View_BumpFilter::typeInfo = {"BumpFilter", 128, 32, 0, createControlOf<AM_View_BumpFilter>};

AM_View_BumpFilter::AM_View_BumpFilter(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_View_ImageFilter(viewMan, bounds, "Bump") {}

void AM_View_BumpFilter::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"highLight", &highLight, 0, 10, 1, 0.01f}, {"shade", &shade, 0, 10, 1, 0.01f}});
}

/// How much of the light a pixel gets: 0 where the heights around it are even, below 0 on the far side of a slope.
static float getLight(const uint8_t* middle, ptrdiff_t row) {
    using namespace AM_VectorMath;
    // Corners index the 3 by 3 points, counted row by row, with 4 in the middle. All triangles
    // turn the same way, so their normals all point up and cannot cancel out.
    static constexpr uint8_t triangles[8][3] = {{0, 3, 4}, {0, 4, 1}, {1, 4, 5}, {1, 5, 2},
                                                {3, 6, 7}, {3, 7, 4}, {4, 7, 8}, {4, 8, 5}};
    AM_Vec3 points[9];
    bool isEven = true;
    for (int i = 0; i < 9; ++i) {
        const int dx = i % 3 - 1, dy = i / 3 - 1;
        const float height = static_cast<float>(middle[dy * row + dx]) / 255;
        points[i] = {static_cast<float>(dx), static_cast<float>(dy), height};
        isEven &= height == points[0].z;
    }
    // Even heights give a normal straight up, which has no part along the level light.
    if (isEven)
        return 0;
    AM_Vec3 sum;
    for (const auto& [a, b, c] : triangles)
        sum = sum + normalize(cross(points[b] - points[c], points[a] - points[b]));
    constexpr float side = 1 / std::numbers::sqrt2_v<float>;
    // With 0 in the left column and 1 in the others, the normal leans left by 0.38 and the light
    // is 0.38 * 0.71 = 0.27.
    return dot(normalize(sum), {-side, -side, 0});
}

void AM_View_BumpFilter::applyBump(AM_Context& image) const {
    // The alpha as it is before, with one transparent pixel around it.
    const ptrdiff_t row = image.getWidth() + 2;
    // The copy is needed because setPixel changes alpha that later neighbours still have to read.
    // The border lets getLight read past the edges without checks.
    std::vector<uint8_t> heights(static_cast<size_t>(row * (image.getHeight() + 2)));
    const auto heightAt = [&](int x, int y) -> uint8_t& { return heights[static_cast<size_t>((y + 1) * row + x + 1)]; };
    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x)
            heightAt(x, y) = image.getPixel(x, y).alpha;

    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x) {
            const float light = getLight(&heightAt(x, y), row);
            const float strength = light >= 0 ? light * highLight : -light * shade;
            const int cover = toByte(strength * 255);
            if (cover == 0)
                continue;
            const auto laidOver = [cover](uint8_t channel, int colour) {
                // Adding 255 before the shift keeps full channels full: with cover 69, a channel
                // of 255 gives 186, and white adds 69 to make 255 again. The sum can't pass 255.
                return static_cast<uint8_t>(colour + (((255 - cover) * channel + 255) >> 8));
            };
            const int colour = light >= 0 ? cover : 0; // white or black
            const AM_Pixel pixel = image.getPixel(x, y);
            image.setPixel(x, y,
                           {laidOver(pixel.red, colour), laidOver(pixel.green, colour), laidOver(pixel.blue, colour),
                            laidOver(pixel.alpha, cover)});
        }
}
