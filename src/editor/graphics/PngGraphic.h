#pragma once

#include "editor/graphics/Graphic.h"
#include "editor/graphics/ImageCache.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// A PNG file of the skin, named like the file without ".png". Its pixels come in the background from its first use or
/// drawing on; the editor leaves it out until then. Offscreen surfaces keep what is drawn, so for them it is decoded at
/// once. A file that failed is not tried again before `ensureLoaded` or `reload`.
class AM_PngGraphic : public AM_Graphic {
public:
    AM_PngGraphic(GraphicsOwner* owner, std::string path, std::string_view fileName, int themeIndex);
    ~AM_PngGraphic() override;

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void acquire() override;
    const char* getTypeName() const override { return "png"; }
    bool isCalled(std::string_view name) const override;
    /// In skins of earlier versions, which left the extension away from long names, too, and kept a letter more.
    static std::string getEarlierName(std::string_view fileName);
    bool hasAlpha() const override { return alpha; }
    float getWidth() const override; // of the file, in pixels
    float getHeight() const override;
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;
    /// Keeps copies of itself at the sizes at which it is drawn.
    void drawDefault(AM_Context& context, const AM_Rect& rect, float value) override;
    void writeGraphic(std::string&) override {} // skins find images in their folders

    int getNumFrames() const { return 1; }
    const std::string& getFileName() const { return fileName; }
    /// Searches this image and the later siblings.
    AM_PngGraphic* findByFileName(std::string_view name);

    const Image* getImage() const { return image.get(); }
    bool isLoaded() const { return image != nullptr; }
    bool ensureLoaded(); // also after a failure; true when there is no image
    void loadNow();
    void releaseImage();

    // For the image loader
    bool isWaiting() const { return waiting; }
    bool hasRoom(); // among the images of its theme
    ImageCache::Key getImageKey() const { return {path, getScreenGamma()}; }
    void takeImage(ImagePointer newImage); // null: the file is damaged

private:
    static constexpr size_t maxCopies = 16;

    bool reloadImage() override;
    float getScreenGamma() const;
    const ImageSize* getFileSize() const;
    bool isReadyFor(const AM_Context& context);
    AM_Context* getScaledCopy(float width, float height); // pixels

    std::string path, fileName;
    ImagePointer image;
    bool alpha = false;
    bool waiting = false, failed = false;
    bool counted = false;                      // its pixels are, among those of the theme
    mutable std::optional<ImageSize> fileSize; // (0, 0) when the file has none
    std::vector<std::unique_ptr<AM_Context>> copies;
};
using AM_AGG_Graphic = AM_PngGraphic;
