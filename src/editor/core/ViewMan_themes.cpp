#include "editor/core/ViewMan.h"

#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/MessageBox.h"
#include "editor/core/RootView.h"
#include "editor/core/SkinReader.h"
#include "editor/core/ViewControl.h"
#include "editor/graphics/Properties.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "platform/Files.h"
#include "storage/FileObject.h"
#include "storage/Preferences.h"
#include "storage/PreferencesView.h"
#include "storage/ScriptLine.h"

#include <algorithm>
#include <list>
#include <set>

static constexpr size_t k_MaxSkinDepth = 16;         // scripts inside scripts
static constexpr int k_MaxSkinScripts = 200;         // in all
static constexpr int64_t k_MaxScriptSize = 64 << 20; // bytes, also of all together
static constexpr const char k_Placeholder[] = "*placeholder*";

bool AM_ViewMan::readScript(const std::string& path, std::string& content) {
    // Of a missing one the editor itself tells: a box would cover that.
    return platform::getFileKind(path) == platform::FileKind::File &&
           AM_File(fromDiskPath(path)).readContent(content, k_MaxScriptSize) == 0;
}

// --- The list of skins

/// Folders of the user with a skin of their own: Support/Themes/NAME with Scripts and Images.
void AM_ViewMan::scanThemes() {
    AM_Directory folder;
    if (folder.setToSpecialFolder(AM_Folder_Support, 0, pluginDescription.makerName, pluginDescription.fileBaseName) ||
        folder.enterSubDirectory("Themes", false))
        return;
    const AM_String scriptName = fromDiskPath(getSkinBaseName() + ".txt");
    int themeIndex = 0;
    AM_DirectoryIterator entries(folder);
    while (const std::unique_ptr<AM_FileObject> entry = entries.nextFolder()) {
        AM_Directory scriptFolder(entry->getPath());
        if (scriptFolder.enterSubDirectory("Scripts", false) || !scriptFolder.exists(scriptName))
            continue;
        const std::string theme = toDiskPath(entry->getPath());
        skins.add(toDiskPath(scriptFolder.getPath()) + getSkinBaseName() + ".txt", entry->getName().toUtf8(),
                  ++themeIndex, scriptFolder.exists("EditorSetup.txt"));
        AM_STD::debugLog("ImagePath: %s", theme + "Images/");
        scanImages(theme + "Images/", themeIndex);
    }
}

// --- Which skin

std::string AM_ViewMan::getSkinBaseName() const {
    return pluginDescription.pluginName;
}

std::string AM_ViewMan::getDefaultSkinFile() const {
    return paths[AM_ViewPath_Scripts] + getSkinBaseName() + "default.txt";
}

int AM_ViewMan::getDefaultSkinName(std::string& path) {
    // What the song holds counts more than the user's preference.
    if (const AM_ParamInfo* parameter = viewInterface.findParameter("PCore", "GFile"))
        if (const AM_SkinScript* script =
                skins.findByName(viewInterface.getParameterValue(parameter->ParamID).text())) {
            AM_STD::debugLog("!AM_STD::Strcmp( G_File, AScript->name ) %s", script->name);
            path = script->path;
            return script->themeIndex;
        }
    const char* const preference = preferences.getPreference("AllViews", "DefaultSkin", 0);
    if (const AM_SkinScript* script = preference ? skins.findByName(preference) : nullptr) {
        AM_STD::debugLog("will load %s, because it's set as user preference default skin", script->path);
        path = script->path;
        return script->themeIndex;
    }
    path = getSkinBaseName() + "default.txt";
    return 0;
}

bool AM_ViewMan::readDefaultSetupName(std::string& name) {
    std::string content;
    if (!readScript(getDefaultSkinFile(), content)) {
        AM_STD::debugLog("Can't open defaultSkinFile for reading: %s", getDefaultSkinFile());
        return false;
    }
    name.clear();
    char firstLine[256];
    AM_LineReader(content.c_str()).readLine(firstLine);
    const bool isTheme = std::string_view(firstLine).starts_with("THEME");
    std::string chosen;
    AM_STD::SScanf(firstLine, isTheme ? "THEME name='%s'" : "INCLUDE filename='%s'", &chosen);
    for (const AM_SkinScript& script : skins.getAll())
        if (script.path == chosen || (isTheme && script.name == chosen)) {
            name = script.name;
            return true;
        }
    return false;
}

void AM_ViewMan::saveDefaultTheme() {
    const std::string defaultFile = getDefaultSkinFile();
    std::string line;
    const AM_SkinScript* const chosen = findCurrentScript();
    if (currentThemeIndex != 0) {
        if (!chosen) {
            AM_STD::debugLog("No scripts, can't make default");
            return;
        }
        line = AM_STD::formatText("THEME name='%s'\n", chosen->name);
        AM_STD::debugLog("new default theme: '%s'", chosen->name);
    } else {
        if (skinName == paths[AM_ViewPath_Scripts] + getSkinBaseName() + ".txt") {
            AM_STD::debugLog("Couldn't make default: Editor opened on default theme...");
            return;
        }
        if (skinName == defaultFile)
            return;
        const std::string fileName = SkinList::getFileName(skinName);
        line = AM_STD::formatText("INCLUDE filename='%s'\n", fileName);
        AM_STD::debugLog("new default: '%s'", fileName);
    }
    if (platform::replaceFile(defaultFile, line) != 0)
        AM_STD::debugLog("couldn't write: '%s'", defaultFile);
    if (chosen) // other songs that are open keep theirs
        preferences.setQuietly("AllViews", "DefaultSkin", chosen->name.c_str(), 0, 1, true);
}

// --- Loading

bool AM_ViewMan::loadSetup(std::string_view fileName, bool editable) {
    AM_STD::debugLog("filename %s", std::string(fileName));
    std::string path(fileName);
    if (fileName == "default") {
        const int themeIndex = getDefaultSkinName(path);
        if (themeIndex != 0)
            currentThemeIndex = themeIndex;
        else
            path = paths[AM_ViewPath_Scripts] + path;
    } else
        path = paths[AM_ViewPath_Scripts] + path;
    AM_STD::debugLog("loadSetup %s", path);
    return loadSetupFile(path, editable);
}

/// A line that asks for another script. What it loads is the current skin only where it was the user's choice.
bool AM_ViewMan::includeSetup(std::string_view fileName, bool editable) {
    const std::string including = skinName;
    // A theme that began as a copy of the product's own scripts asks for the user's choice: that is itself.
    const bool isOfTheme = currentThemeIndex != 0 && fileName == "default";
    const AM_SkinScript* const own = isOfTheme ? skins.findOwn() : nullptr;
    const bool isLoaded = loadSetup(own ? std::string(own->path) : std::string(fileName), editable);
    if (own || (fileName != "default" && including != getDefaultSkinFile()))
        skinName = including;
    return isLoaded;
}

bool AM_ViewMan::includeTheme(std::string_view name, bool editable) {
    const AM_SkinScript* script = skins.findByName(name);
    if (!script) {
        AM_STD::debugLog("Script doesn't exist, can't load Theme");
        if (skinName == getDefaultSkinFile()) // the user has deleted the theme of his choice
            script = skins.findOwn();
        if (!script)
            return false;
    }
    currentThemeIndex = script->themeIndex;
    if (script->themeIndex == 0)
        return loadSetup(std::string(script->path), editable);
    return loadSetupFile(std::string(script->path), editable);
}

bool AM_ViewMan::loadSetupFile(const std::string& path, bool editable, std::string_view placeholder) {
    AM_STD::debugLog("LOADING %s", path);
    const std::shared_ptr<SkinLoad> load = joinSkinLoad();
    const bool isFirst = load->files.empty();
    const int numControls = rootControl->getNumChildren();
    // A script that asks for itself would never end, nor would one that does so by other spellings of its name.
    if (load->files.size() >= k_MaxSkinDepth || ++load->numFiles > k_MaxSkinScripts || load->size > k_MaxScriptSize ||
        std::find(load->files.begin(), load->files.end(), path) != load->files.end()) {
        AM_STD::debugLog("%s is asked for by scripts inside itself, or by too many", path);
        return false;
    }
    std::string text;
    const bool isOfAuthor = editorEnabled && editable && placeholder.empty();
    const bool isRead = isOfAuthor ? skinFiles.read(path, text) : readScript(path, text);
    load->size += text.size();
    if (placeholder.empty())
        skinName = path;
    else if (text.empty()) { // the skin around it is all right
        showMessageBox(isRead ? "The file is empty" : "No such file", path);
        return false;
    }
    if (!isRead) {
        showBuiltInMessagePane("Installation Issue: No GUI resources", true);
        return false;
    }
    if (text.empty()) {
        showBuiltInMessagePane("Installation Issue: GUI Script empty", true);
        return false;
    }
    load->files.push_back(path);
    attachToPlaceholder(text, editable, placeholder);
    load->files.pop_back();
    if (isFirst && rootView && !rootView->getFirstChild() && rootControl->getNumChildren() == numControls) {
        skinLoad.reset(); // however much that was, the message has room
        showBuiltInMessagePane("Installation Issue: GUI Script empty", true); // it would be black, and without any menu
    }
    if (isFirst)
        skinFiles.tellLostLines();
    if (rootView)
        rootView->show();
    return true;
}

static std::string fillPlaceholder(std::string_view text, std::string_view controlName) {
    const std::string name = skinValue(controlName);
    std::string filled;
    size_t position = 0;
    for (size_t found; (found = text.find(k_Placeholder, position)) != text.npos;) {
        filled.append(text, position, found - position).append(name);
        position = found + sizeof(k_Placeholder) - 1;
    }
    return filled.append(text, position);
}

void AM_ViewMan::attachToPlaceholder(std::string_view text, bool editable, std::string_view name) {
    if (name.empty())
        parseSetup(text, editable);
    else if (text.find(k_Placeholder) == text.npos)
        AM_STD::debugLog("'*placeholder*' not found but parent set in loadSetup!");
    else if (editable)
        injectSetup(text, name);
    else
        parseSetup(fillPlaceholder(text, name), false);
}

/// The names that a text gives to its controls.
static std::set<std::string> getControlNames(std::string_view text) {
    std::set<std::string> names;
    AM_ScriptLine line;
    const int length = static_cast<int>(text.size());
    for (int position = 0, count = 0; position < length;) {
        line.parse(text.data(), length, position);
        const char* const name = line.getValue({"name", AM_ScriptAttribute::Text}, count);
        if (name && line.getWord(0) == std::string_view("CONTROL"))
            names.insert(cutText(readSkinValue(name), 31));
    }
    return names;
}

namespace {

/// Another one can have the control's name for a while.
struct LentName {
    explicit LentName(AM_ViewControl& control) : control(control), name(control.getName()) {
        control.setFreeName(name);
    }
    ~LentName() { control.setName(name); }
    LentName(const LentName&) = delete;
    LentName& operator=(const LentName&) = delete;

    AM_ViewControl& control;
    const std::string name;
};

} // namespace

/// Skins know controls by their names, and an author can inject a file twice, or one that was saved from this skin. So
/// whatever the text says of a name means its own control. Then these get names that are free.
void AM_ViewMan::injectSetup(std::string_view text, std::string_view placeholder) {
    const AM_ViewControl* const pane = findControl(placeholder);
    std::list<LentName> lent;
    for (const std::string& name : getControlNames(fillPlaceholder(text, placeholder)))
        if (AM_ViewControl* const owner = findControl(name))
            lent.emplace_back(*owner);
    parseSetup(fillPlaceholder(text, pane ? pane->getName() : placeholder), true);

    std::vector<std::pair<AM_ViewControl*, std::string>> added;
    for (const LentName& own : lent)
        while (AM_ViewControl* const control = findControl(own.name)) {
            control->setName("");
            added.emplace_back(control, own.name);
        }
    lent.clear();
    for (const auto& [control, name] : added)
        control->setFreeName(name);
}

void AM_ViewMan::loadInjectScript(bool editable, std::string_view placeholder) {
    loadSetupFile(paths[AM_ViewPath_Inject], editable, placeholder);
}

bool AM_ViewMan::chooseSkin(const AM_SkinScript* skin) {
    if (!skin)
        return false;
    if (const AM_ParamInfo* const own = viewInterface.findParameter("PCore", "GFile"))
        setParameter(*own, AM_ParameterValue(skin->name));
    const bool isOther = skin != findCurrentScript();
    // Reading the present one anew helps only its author, and ends what can be undone.
    scheduleThemeLoad(isOther || editorEnabled ? static_cast<int>(skin - getScripts().data()) : -1);
    return isOther;
}

void AM_ViewMan::scheduleThemeLoad(int position) {
    pendingThemeIndex = position;
}

/// The pages that the user has turned to, from the outside in. Those of parameters follow their values.
static void collectLayers(AM_ViewControl* control, std::vector<std::pair<std::string, int>>& layers) {
    for (; control; control = control->getNextControl()) {
        if (control->getCurrentLayer() > 0 && !(control->getNumPorts() > 0 && control->getParamInfo(0)))
            layers.emplace_back(control->getName(), control->getCurrentLayer());
        collectLayers(control->getFirstChildControl(), layers);
    }
}

void AM_ViewMan::loadDefaultTheme(int position) {
    const AM_SkinScript* const found = skins.get(position);
    if (!found)
        return;
    const AM_SkinScript script = *found; // reading scripts lengthens the list
    std::vector<std::pair<std::string, int>> layers;
    collectLayers(rootControl.get(), layers);
    PresetFolder* const folder = viewInterface.getCurrentPresetFolder(nullptr);
    endInput();
    keepUnsavedSkin();
    rootControl->unregisterPreferences(true);
    clearSetup();
    currentThemeIndex = script.themeIndex;
    loadSetupFile(script.themeIndex != 0 ? script.path : paths[AM_ViewPath_Scripts] + script.path, editorEnabled);
    layOutSkin();
    rootControl->show();
    rootControl->registerPreferences(true);
    startSkin();
    for (const auto& [name, layer] : layers)
        if (AM_ViewControl* const control = findControl(name))
            control->selectLayer(layer);
    viewInterface.setModulePresetFolder(folder, nullptr); // a new browser begins where the sound comes from
    AM_STD::debugLog("done loading '%s'\n", skinName);
    updateDisplayChain();
    updateTimerChain();
    updateUndoButtons();
    announcePresetName();
    if (currentMessageBox && currentMessageBox->init()) // in the colours and shapes of the new skin
        currentMessageBox->show();
    setGuiScale(guiScale);
    scheduleModulatorActivityUpdate(true);
    requestInterfaceUpdate();
    rememberSkin();
    // A skin that brings the editor down isn't the user's choice at the next start.
    if (AM_PreferencesView* const view = getPreferencesView())
        view->storePreferences(pluginDescription);
}
