#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

/// A decoded picture: R, G, B, A bytes, rows from the top, alpha not multiplied into the colours. It never changes, so
/// graphics and threads share it.
struct Image {
    int width = 0, height = 0;
    bool hasAlpha = false; // any pixel isn't opaque
    std::vector<uint8_t> pixels;
};
using ImagePointer = std::shared_ptr<const Image>;

struct ImageSize {
    int width, height;
};

constexpr int maxImageSide = 8192; // pixels; larger images count as damaged

/// Reads only the beginning of the file. Fails silently: whoever decodes the file says what is wrong with it.
std::optional<ImageSize> readPngSize(const std::string& path);

/// Null when the file can't be read, which the log explains, or when it was asked to stop.
ImagePointer decodePng(const std::string& path, float screenGamma, const std::stop_token& stop = {});
