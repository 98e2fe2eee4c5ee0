#include "editor/core/AppearanceMenu.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"

static constexpr char k_Group[] = "AllViews", k_Antialiasing[] = "Text Antialiasing";

enum {
    Command_Size = ControlMenu::own,
    Command_Skin = 23,
    Command_Antialiasing = 30,
    Command_Gamma = 31,
    Index_MakeDefault = 999
};

static bool isAntialiased(AM_ViewMan& viewMan) {
    return viewMan.getStringPreference(k_Group, k_Antialiasing, 0, "YES", 1) == "YES";
}

void addAppearanceItems(ControlMenu& menu, AM_ViewMan& viewMan, bool brief) {
    const bool hasSettings = !brief || !viewMan.hasMidiLearnPane();
    const std::vector<AM_SkinScript>& skins = viewMan.getScripts();
    if (skins.size() > (brief ? 1 : 0)) {
        for (int i = 0; const AM_SkinScript& skin : skins)
            menu.addCheck(skin.name, i++, &skin == viewMan.findCurrentScript(), 0, Command_Skin);
        if (hasSettings) {
            menu.addSeparator();
            menu.add("make default", Index_MakeDefault, 0, Command_Skin);
        }
        menu.addSeparator();
    }

    const AM_Rect editor = viewMan.getBounds();
    for (int i = 0; const GuiScale& scale : k_GuiScales) {
        ++i;
        if (viewMan.fitToScreen(scale.factor) == scale.factor)
            menu.addCheck(AM_STD::formatText("%s - %d x %d", scale.name, static_cast<int>(editor.width * scale.factor),
                                             static_cast<int>(editor.height * scale.factor)),
                          i, viewMan.getGuiScale() == scale.factor, 0, Command_Size);
    }
    if (!hasSettings)
        return;
    menu.addSeparator();
    menu.addCheck(k_Antialiasing, 0, isAntialiased(viewMan), 0, Command_Antialiasing);
    const int gammas = menu.addSubMenu("Gamma");
    for (int i = 0; const char* const name : k_GammaNames) {
        menu.addCheck(name, i, viewMan.getGraphicsGamma() == i, gammas, Command_Gamma);
        ++i;
    }
}

static void setCoreParameter(AM_ViewMan& viewMan, const char* name, const AM_ParameterValue& value) {
    if (const AM_ParamInfo* const parameter = viewMan.getInterface()->findParameter("PCore", name))
        viewMan.setParameter(*parameter, value);
}

bool handleAppearanceCommand(AM_ViewMan& viewMan, const AM_MenuItem& item) {
    const int index = ControlMenu::getIndex(item);
    switch (ControlMenu::getKind(item)) {
    case Command_Size:
        if (index < 1 || index > static_cast<int>(std::size(k_GuiScales)))
            return false;
        setCoreParameter(viewMan, "GScale", static_cast<float>(index - 1 - k_GuiScaleOffset));
        viewMan.setGuiScale(k_GuiScales[index - 1].factor);
        return true;
    case Command_Skin:
        if (index == Index_MakeDefault) {
            viewMan.saveDefaultTheme();
            return true;
        }
        viewMan.scheduleThemeLoad(index);
        if (const AM_SkinScript* const skin = viewMan.getScript(index))
            setCoreParameter(viewMan, "GFile", AM_ParameterValue(skin->name));
        return true;
    case Command_Antialiasing:
        viewMan.getPreferencesStorage().setPreference(k_Group, k_Antialiasing, isAntialiased(viewMan) ? "NO" : "YES", 0,
                                                      1, true);
        return true;
    case Command_Gamma:
        viewMan.setGraphicsGamma(index);
        return true;
    }
    return false;
}
