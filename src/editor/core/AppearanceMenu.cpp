/*
 * Fills a menu with the choices for the editor's looks, in the order skin, size, then antialiasing
 * and gamma. Each entry carries an action that calls the view manager when chosen, so the loop
 * counters are captured by value.
 */
#include "editor/core/AppearanceMenu.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"

static constexpr char k_Group[] = "AllViews", k_Antialiasing[] = "Text Antialiasing";

// Only the exact text "YES" counts as on.
static bool isAntialiased(AM_ViewMan& viewMan) {
    return viewMan.getStringPreference(k_Group, k_Antialiasing, 0, "YES", 1) == "YES";
}

void addAppearanceItems(ControlMenu& menu, AM_ViewMan& viewMan, bool brief) {
    const bool hasSettings = !brief || !viewMan.hasMidiLearnPane();
    const std::vector<AM_SkinScript>& skins = viewMan.getScripts();
    // A full menu lists even a single skin, a brief one needs at least two.
    if (skins.size() > (brief ? 1 : 0)) {
        for (int i = 0; const AM_SkinScript& skin : skins) {
            // The script's place in the list is used as the index into getSkins, so both lists
            // must have the same order.
            menu.addCheck(skin.name, &skin == viewMan.findCurrentScript(),
                          [&viewMan, i] { viewMan.chooseSkin(viewMan.getSkins().get(i)); });
            ++i;
        }
        if (hasSettings) {
            menu.addSeparator();
            menu.add("make default", [&viewMan] { viewMan.saveDefaultTheme(); });
        }
        menu.addSeparator();
    }

    const AM_Rect editor = viewMan.getBounds();
    // Counting from -3 makes "70%" -3, "100%" 0 and "200%" 10, the numbers that GScale holds.
    for (int i = -k_GuiScaleOffset; const auto& [name, factor] : k_GuiScales) {
        // A size is offered only if fitToScreen returns it unchanged. The count goes on for those
        // left out, so the others keep their numbers.
        if (viewMan.fitToScreen(factor) == factor)
            menu.addCheck(AM_STD::formatText("%s - %d x %d", name, static_cast<int>(editor.width * factor),
                                             static_cast<int>(editor.height * factor)),
                          viewMan.getGuiScale() == factor, [&viewMan, i, factor = factor] {
                              // Without such a parameter the scale is still set, just not stored
                              // in one.
                              if (const AM_ParamInfo* const own =
                                      viewMan.getInterface()->findParameter("PCore", "GScale"))
                                  viewMan.setParameter(*own, static_cast<float>(i));
                              viewMan.setGuiScale(factor);
                          });
        ++i;
    }
    if (!hasSettings)
        return;
    menu.addSeparator();
    menu.addCheck(k_Antialiasing, isAntialiased(viewMan), [&viewMan] {
        // The state is read again when the entry is chosen, not taken from when the menu was
        // filled.
        const char* const value = isAntialiased(viewMan) ? "NO" : "YES";
        viewMan.getPreferencesStorage().setPreference(k_Group, k_Antialiasing, value, 0, 1, true);
    });
    const int gammas = menu.addSubMenu("Gamma");
    for (int i = 0; const char* const name : k_GammaNames) {
        menu.addCheck(
            name, viewMan.getGraphicsGamma() == i, [&viewMan, i] { viewMan.setGraphicsGamma(i); }, gammas);
        ++i;
    }
}
