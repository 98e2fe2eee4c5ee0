/*
 * Builds small pictures for tests with libpng: a test sets the header values and one row of bytes,
 * and `write` repeats that row over the full height. The header and optional chunks have to go out
 * before the first row.
 */
#pragma once

#include <png.h>

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

/// A PNG file to be written: every row of pixels is `row`, laid out as their kind wants it.
struct PngFile {
    int width = 1, height = 1;
    int bitDepth = 8;
    int colourType = PNG_COLOR_TYPE_RGB;
    bool isInterlaced = false;
    std::vector<png_color> palette = {};
    std::vector<uint8_t> paletteAlpha = {};
    double gamma = 0; // 0: says nothing
    // Has to hold a full row, as libpng reads as much as width, depth and colour type ask for: 3
    // RGB pixels of 8 bits take 9 bytes.
    std::vector<uint8_t> row = {};

    void write(const std::string& path) const {
        FILE* const file = std::fopen(path.c_str(), "wb");
        png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_init_io(png, file);
        png_set_IHDR(png, info, width, height, bitDepth, colourType,
                     isInterlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                     PNG_FILTER_TYPE_DEFAULT);
        if (!palette.empty())
            png_set_PLTE(png, info, palette.data(), static_cast<int>(palette.size()));
        if (!paletteAlpha.empty())
            png_set_tRNS(png, info, paletteAlpha.data(), static_cast<int>(paletteAlpha.size()), nullptr);
        if (gamma != 0)
            png_set_gAMA(png, info, gamma);
        png_write_info(png, info);
        // Adam7 takes 7 passes, each fed with all rows: a height of 8 means 56 calls. Otherwise
        // there is 1 pass.
        const int passes = png_set_interlace_handling(png);
        for (int i = 0; i < passes * height; ++i)
            png_write_row(png, row.data());
        png_write_end(png, info);
        png_destroy_write_struct(&png, &info);
        std::fclose(file);
    }
};
