#include "editor/core/AppearanceMenu.h"

#include "bridge/ViewInterface.h"
#include "editor/core/Menu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"

#include <string_view>

static constexpr const char* k_GammaNames[] = {"brighter", "bright", "neutral", "dark", "darker"};
static constexpr char k_Group[] = "AllViews", k_Antialiasing[] = "Text Antialiasing";

enum { Command_Size = 5, Command_Skin = 23, Command_Antialiasing = 30, Command_Gamma = 31, Index_MakeDefault = 999 };

static bool isAntialiased(AM_ViewMan& viewMan) {
    return viewMan.getStringPreference(k_Group, k_Antialiasing, 0, "YES", 1) == "YES";
}

void addAppearanceItems(AM_ViewMan& viewMan, bool brief) {
    const bool hasSettings = !brief || !viewMan.hasMidiLearnPane();
    const auto addChoice = [&](int menu, int command, int index, std::string_view text, bool isChosen) {
        viewMan.addMenuItem(menu, command | index << 16, text, {},
                            isChosen ? AM_MenuItem_Checked : AM_MenuItem_Checkable);
    };
    const auto addSeparator = [&] { viewMan.addMenuItem(0, 0, "-", {}, AM_MenuItem_Separator); };

    const std::vector<AM_SkinScript>& skins = viewMan.getScripts();
    if (skins.size() > (brief ? 1 : 0)) {
        for (size_t i = 0; i < skins.size(); ++i)
            addChoice(0, Command_Skin, static_cast<int>(i), skins[i].name, &skins[i] == viewMan.findCurrentScript());
        if (hasSettings) {
            addSeparator();
            viewMan.addMenuItem(0, Command_Skin | Index_MakeDefault << 16, "make default");
        }
        addSeparator();
    }

    const AM_Rect editor = viewMan.getBounds();
    for (int i = 0; const GuiScale& scale : k_GuiScales)
        addChoice(0, Command_Size, ++i,
                  AM_STD::formatText("%s - %d x %d", scale.name, static_cast<int>(editor.width * scale.factor),
                                     static_cast<int>(editor.height * scale.factor)),
                  viewMan.getGuiScale() == scale.factor);
    if (!hasSettings)
        return;
    addSeparator();
    addChoice(0, Command_Antialiasing, 0, k_Antialiasing, isAntialiased(viewMan));
    const int gammas = viewMan.addSubMenu(0, "Gamma");
    for (int i = 0; const char* const name : k_GammaNames) {
        addChoice(gammas, Command_Gamma, i, name, viewMan.getGraphicsGamma() == i);
        ++i;
    }
}

static void setCoreParameter(AM_ViewMan& viewMan, const char* name, const AM_ParameterValue& value) {
    if (const AM_ParamInfo* const parameter = viewMan.getInterface()->findParameter("PCore", name))
        viewMan.setParameter(*parameter, value);
}

bool handleAppearanceCommand(AM_ViewMan& viewMan, const AM_MenuItem& item) {
    const int index = item.command >> 16;
    switch (item.command & 0xFFFF) {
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
        viewMan.invalidate();
        return true;
    case Command_Gamma:
        viewMan.setGraphicsGamma(index);
        return true;
    }
    return false;
}
