/*
 * Holds the steps that parts of the preset browser share: loading with undo, naming, telling the
 * save format and switching the browser to another list. The functions keep nothing between calls;
 * they work through the view manager and the interface and leave the file work to the latter.
 * Browser parts are looked up by name, and one that isn't found is passed over.
 */
#include "editor/browser/PresetActions.h"

#include "bridge/ViewInterface.h"
#include "editor/browser/PresetSelector.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "model/ParamInfo.h"
#include "storage/PresetListItem.h"

bool loadPreset(AM_ViewControl& control, const PresetListItem& item, const char* listName) {
    AM_ViewMan& viewMan = *control.getViewMan();
    const AM_ParameterValue name(item.getName()); // the list may be read anew meanwhile
    // Made before the load but handed over only once that has succeeded, so a failure leaves no
    // undo step behind.
    auto step = std::make_unique<AM_ViewControl_StateUndo>(&viewMan, "preset", &control);
    if (!viewMan.getInterface()->loadPresetFile(item, listName))
        return false;
    viewMan.addUndoObject(std::move(step));
    control.setPortValue(0, name);
    return true;
}

const std::string& getPresetLabel(const PresetListItem& item) {
    // Static, as the function returns a reference.
    static const std::string none = "none";
    return item.getFileObject() ? item.getName() : none;
}

bool hasNksFolder(AM_View_Interface& viewInterface) {
    const AM_ProcessDescription product = viewInterface.copyPluginDescription();
    return AM_Directory().setToSpecialFolder(AM_Folder_NKS, 0, product.makerName, product.fileBaseName) == 0;
}

std::string getSaveFormatName(AM_View_Interface& viewInterface) {
    const int format = viewInterface.getSaveFormat();
    const AM_ParamInfo* const parameter = viewInterface.findParameter("PCore", "PForm");
    // NKS needs no parameter; for the other formats a missing one gives an empty text.
    if (format == AM_Save_NKS || !parameter)
        return format == AM_Save_NKS ? k_NksFormatName : "";
    return viewInterface.getParameterText(parameter->ParamID, static_cast<float>(format));
}

bool pointBrowserAt(AM_ViewMan& viewMan, std::string_view listName, AM_ViewControl* presetBar, std::string_view title) {
    if (auto* const folders = dynamic_cast<PresetPane*>(viewMan.findControl("_PresetFolders")))
        folders->setListName(listName);
    if (AM_ViewControl* const caption = viewMan.findControl("_PresetType"))
        caption->showText(title);
    auto* const presets = dynamic_cast<AM_View_PresetSelector*>(viewMan.findControl("_ModulePresets"));
    return presets && presets->showListOf(listName, presetBar);
}
