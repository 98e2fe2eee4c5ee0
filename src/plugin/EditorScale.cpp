/*
 * Works out the editor's scale in whole tenths, so that steps and limits compare as integers. A
 * GScale parameter other than 0 wins; else the stored preference is read through UsualScale, and
 * what comes out shrinks until the editor has room on the screen. scaleToEditor makes the whole
 * choice anew for each length.
 */
#include "plugin/EditorScale.h"

#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "platform/Input.h"
#include "storage/Preferences.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace {

constexpr int smallest = 7, largest = 20; // tenths

/// Looks for the preference "DefaultUISize", such as "150%".
struct UsualScale final : AM_IPreferencesStorage {
    int tenths = 10;

    void setPreference(const char* group, const char* key, const char* value, int, int, bool) override {
        if (std::string_view(group) != "AllViews" || std::string_view(key) != "DefaultUISize")
            return;
        const int percent = std::atoi(value);
        // "150%" gives 15. "125%" is no whole tenth and "250%" is too large, so both leave the 10.
        if (percent % 10 == 0 && percent / 10 >= smallest && percent / 10 <= largest)
            tenths = percent / 10;
    }
    const char* getPreference(const char*, const char*, int) override { return nullptr; }
    void setAuthor(const char*) override {}
};

} // namespace

float getEditorScale(AM_AudioMan& engine) {
    const AM_ParamInfo* const info = engine.findParameterInfo("PCore", "GScale");
    if (!info)
        return 1;
    UsualScale chosen;
    if (const int step = static_cast<int>(engine.getParameterValue(info->ParamID, false)); step != 0)
        chosen.tenths = std::clamp(10 + step, smallest, largest);
    else
        AM_Preferences::loadPreferences(*engine.getPluginDescription(), chosen);
    int width = 0, height = 0;
    platform::getScreenSize(width, height);
    // On a screen 1280 wide, 15 gives 1563 and goes down to 12, which gives 1250. A width of 0
    // skips this, and 7 stays even where it is too large.
    while (width > 0 && chosen.tenths > smallest &&
           (k_EditorWidth * chosen.tenths / 10 > width || k_EditorHeight * chosen.tenths / 10 > height))
        --chosen.tenths;
    return static_cast<float>(chosen.tenths) / 10;
}

int scaleToEditor(AM_AudioMan* engine, int length) {
    const float scale = engine ? getEditorScale(*engine) : 1;
    const int scaled = static_cast<int>(static_cast<float>(length) * scale);
    AM_STD::debugLog("GUIScale %f: %d -> %d", scale, length, scaled);
    return scaled;
}
