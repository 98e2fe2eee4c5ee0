#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// A TrueType font of the skins.
struct AM_Font {
    std::string name; // of its file, without the extension
    std::string path;
};

/// The fonts below the skins' fonts folder, by name. All controls that draw text share one list while there are any.
class FontList {
public:
    explicit FontList(const std::string& folder);
    static std::shared_ptr<const FontList> share(const std::string& folder);

    const AM_Font* find(std::string_view name) const; // null when there is none
    const AM_Font* getFirst() const { return fonts.empty() ? nullptr : &fonts.front(); }
    const std::vector<AM_Font>& getFonts() const { return fonts; }

private:
    std::vector<AM_Font> fonts;
};
