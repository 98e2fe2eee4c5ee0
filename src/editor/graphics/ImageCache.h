#pragma once

#include "editor/graphics/Image.h"

#include <string>

/// The decoded images of the process, so that a file that several graphics or editors show is decoded once. An image
/// lives as long as somebody shows it. Any thread may call.
namespace ImageCache {

/// What an image is found by.
struct Key {
    std::string path;
    float screenGamma;
    auto operator<=>(const Key&) const = default;
};

ImagePointer find(const Key& key);
/// Answers the image to use: another thread may have been faster.
ImagePointer insert(const Key& key, ImagePointer image);
/// Makes the file be read again when nobody but the caller shows the image.
void forgetUnshared(const ImagePointer& image);

} // namespace ImageCache
