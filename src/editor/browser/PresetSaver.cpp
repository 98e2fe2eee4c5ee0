#include "editor/browser/PresetSaver.h"

#include "bridge/ViewInterface.h"
#include "editor/browser/PresetActions.h"
#include "editor/browser/PresetPorts.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "platform/Input.h"
#include "storage/ModulePresetList.h"

#include <bit>
#include <cstdint>
#include <utility>

using AM_STD::debugLog;

namespace {

enum { Colour_Background, Colour_Border, Colour_Text };
constexpr const char* k_Colours[] = {"Background", "Border", "Text", "BackgroundHilite", "TextHilite"};
constexpr const char* k_Graphics[] = {"PresetSaverBackground", "PresetSaverForeGround"};

constexpr size_t k_MaxShownName = 62; // bytes
constexpr float k_TextSize = 11, k_TextOffset = -1;

enum Command {
    Command_Save = 1,
    Command_Load,
    Command_Copy,
    Command_Paste,
    Command_ShowTags,
    Command_HideTags,
    Command_Format = 20,
    Command_NksFormat = 23,
};

constexpr char k_TagPane[] = "TagPane", k_Tuning[] = "Tuning";

/// One for all bars of this process; the last one takes it along.
struct Clipboard {
    std::string state, presetName, moduleKind;
};
Clipboard clipboard;
int numBars = 0;

/// Whether saving under this name replaces the file that the sound came from, and no other.
bool isOwnFile(AM_View_Interface& viewInterface, const std::string& name) {
    PresetFolder* const root = viewInterface.getModulePresetRoot(nullptr);
    const AM_ParamInfo* const parameter = viewInterface.findParameter("PCore", "PFold");
    const PresetFolder* const folder =
        root && parameter ? root->findByPath(viewInterface.getParameterValue(parameter->ParamID).text()) : nullptr;
    return folder && viewInterface.getSavePath(name, nullptr) == toDiskPath(folder->getFolderObject().getPath()) +
                                                                     name + "." +
                                                                     viewInterface.getPresetSuffix(nullptr);
}

} // namespace

const AM_ControlTypeInfo AM_View_PresetSaver::typeInfo = {"PresetSaver", 26, 12, 0x1700,
                                                          createControlOf<AM_View_PresetSaver>};

AM_View_PresetSaver::AM_View_PresetSaver(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds), shownName(".!.") {
    ++numBars;
    setNumberedName("PresetSaver");
    setupControl({.ports = k_PresetPorts, .colours = k_Colours, .graphics = k_Graphics});
}

AM_View_PresetSaver::~AM_View_PresetSaver() {
    if (--numBars == 0)
        clipboard = {};
}

AM_View_PresetSaver::PresetKind AM_View_PresetSaver::getPresetKind() const {
    const AM_ParamInfo* const parameter = getParamInfo(Port_Preset);
    if (!parameter || listName == ModulePresetList::mainListName)
        return InstrumentPresets;
    return std::string_view(parameter->name) == k_Tuning ? TuningPresets : ModulePresets;
}

// --- Ports

void AM_View_PresetSaver::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == Port_Preset && parameter && parameter->type == AM_Param_Text) {
        listName = parameter->name;
        if (listName != k_Tuning) {
            getInterface().getPatchLocation(parameter->name, AM_Presets_Module);
        } else {
            listName = getInterface().getTuningLocation(parameter);
            const AM_ObjectNameRecord* const module = getInterface().getModule(parameter->moduleIndex);
            if (module && getInterface().findParameter(module->shortId, "MTunT"))
                connectParameter(k_PresetPorts[Port_Lockable].name, module->shortId, "MTunT", "");
            else
                debugLog("NO TUNINGTBALE FOUND - %s", module ? module->shortId : "");
        }
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_PresetSaver::setParameterValue(int port, const AM_ParameterValue& value) {
    if (port == Port_Preset && value.isComplex())
        shownName = cutText(value.text(), k_MaxShownName);
    // The parameter doesn't know the format of NKS hosts: it comes again with every preset and would end it.
    if (port == Port_Format && getInterface().getSaveFormat() != AM_Save_NKS)
        getInterface().setSaveFormat(static_cast<int>(value.number()));
    AM_ViewControl::setParameterValue(port, value);
}

// --- Presses

bool AM_View_PresetSaver::mouseDown(AM_Point point, int modifiers) {
    const bool isMenu = modifiers & platform::ModifierSecondary;
    if (getParamInfo(Port_Preset)) {
        if (isMenu || !getViewMan()->findControl("_PresetFolders"))
            return showModuleMenu(point);
        openBrowser();
        return false;
    }
    if (isMenu && !getParamInfo(Port_Format))
        if (const AM_ParamInfo* const format = getInterface().findParameter("PCore", "PForm"))
            connectParameterPort(Port_Format, format);
    if (const AM_ParamInfo* const format = getParamInfo(Port_Format); isMenu && format)
        return showFormatMenu(point, *format);
    if (modifiers & platform::ModifierAlt)
        saveAtOnce(modifiers);
    else
        getViewMan()->openSavePresetDialog(nullptr);
    return false;
}

/// Saves under the present name and goes on to a neighbour, when that is asked for and nothing would be lost.
void AM_View_PresetSaver::saveAtOnce(int modifiers) {
    AM_View_Interface& viewInterface = getInterface();
    const std::string name = viewInterface.getPresetDisplayName(nullptr);
    if (name.empty() || name == "..." || name == "initialize") { // it has none yet
        getViewMan()->openSavePresetDialog(nullptr);
        return;
    }
    viewInterface.savePresetFile(name, nullptr, isOwnFile(viewInterface, name), false, [&viewInterface, modifiers] {
        if (modifiers & platform::ModifierControl)
            viewInterface.stepPreset(nullptr);
        else if (modifiers & platform::ModifierShift)
            viewInterface.goNextPreset(nullptr);
    });
}

/// Lets the browser show the module's presets. A second press closes it.
void AM_View_PresetSaver::openBrowser() {
    const bool areTunings = getPresetKind() == TuningPresets;
    const std::string name = areTunings ? listName : getParamInfo(Port_Preset)->name;
    AM_ViewControl* const pane = clientPane.get();
    // A page is turned first: the list belongs to the instrument again whenever its page closes.
    if (AM_ViewControl* const book = pane ? pane->getParentControl() : nullptr;
        book && !(pane->getLayerMask() & 1u << book->getCurrentLayer()))
        book->selectLayer(std::countr_zero(pane->getLayerMask()));
    const bool wasShown = pointBrowserAt(*getViewMan(), name, this, areTunings ? "Tunings" : name);
    if (pane && (wasShown || !pane->isVisible()))
        pane->setVisibleInLayers(!pane->isVisible(), ~0u, false);
}

// --- Menus

bool AM_View_PresetSaver::showFormatMenu(AM_Point point, const AM_ParamInfo& format) {
    ControlMenu menu(*this, point);
    const int current = getInterface().getSaveFormat();
    const int first = static_cast<int>(format.minValue), last = static_cast<int>(format.maxValue);
    for (int value = first; value <= last; ++value)
        menu.addCheck(getInterface().getParameterText(format.ParamID, static_cast<float>(value)),
                      Command_Format + value - first, value == current);
    if (hasNksFolder(getInterface()))
        menu.addCheck(k_NksFormatName, Command_NksFormat, current == AM_Save_NKS);
    if (const AM_ViewControl* const tags = getViewMan()->findControl(k_TagPane)) {
        menu.addSeparator();
        if (tags->isVisible())
            menu.add("close Tags", Command_HideTags);
        else
            menu.add("Tag this patch", Command_ShowTags);
    }
    return menu.show();
}

void AM_View_PresetSaver::chooseFormat(int index) {
    debugLog("menuCommand_FirstFormat -> %d", index);
    int value = index;
    if (const AM_ParamInfo* const format = getParamInfo(Port_Format)) {
        value += static_cast<int>(format->minValue);
        setPortValue(Port_Format, static_cast<float>(value));
    }
    getInterface().setSaveFormat(value);
}

bool AM_View_PresetSaver::showModuleMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    menu.add("copy", Command_Copy);
    if (canPaste())
        menu.add("paste", Command_Paste);
    if (getPresetKind() != TuningPresets)
        menu.add(AM_STD::formatText("save %s settings", getParamInfo(Port_Preset)->name), Command_Save);
    menu.addSeparator();
    intptr_t number = 0;
    for (const PresetListItem* item = getInterface().getPresetItems(getListName()); item;
         item = item->getNext(true), ++number)
        if (!item->isJunk())
            menu.add(item->getName(), Command_Load, 0, ControlMenu::own, reinterpret_cast<void*>(number));
    if (getParamInfo(Port_Lockable)) {
        menu.addSeparator();
        collectPortParameters(menu);
    }
    return menu.show();
}

/// The list may be another one by now, so the preset must still stand there under its name.
void AM_View_PresetSaver::loadFromMenu(const AM_MenuItem& chosen) {
    const PresetListItem* item = getInterface().getPresetItems(getListName());
    for (auto number = reinterpret_cast<intptr_t>(chosen.data); item && number > 0; --number)
        item = item->getNext(true);
    if (item && item->getName() == chosen.text)
        loadPreset(*this, *item, getListName());
}

void AM_View_PresetSaver::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Attach Pane", AM_Message_ListPanes, clientPane);
}

bool AM_View_PresetSaver::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    const int kind = ControlMenu::getKind(*item), command = ControlMenu::getIndex(*item);
    if (code != k_PlayMenu || kind != ControlMenu::own)
        return AM_ViewControl::handleMenuCommand(point, code, chosen, item);

    switch (command) {
    case Command_Save:
        if (const AM_ParamInfo* const parameter = getParamInfo(Port_Preset))
            getViewMan()->openSavePresetDialog(parameter->name);
        break;
    case Command_Load:
        loadFromMenu(*item);
        break;
    case Command_Copy:
        copy();
        break;
    case Command_Paste:
        paste();
        break;
    case Command_ShowTags:
    case Command_HideTags:
        if (AM_ViewControl* const tags = getViewMan()->findControl(k_TagPane))
            tags->setVisibleInLayers(command == Command_ShowTags, ~0u, false);
        break;
    case Command_NksFormat:
        getInterface().setSaveFormat(AM_Save_NKS);
        break;
    default:
        if (command >= Command_Format)
            chooseFormat(command - Command_Format);
    }
    return true;
}

// --- The clipboard

void AM_View_PresetSaver::copy() {
    debugLog("void AM_View_PresetSaver::copy()");
    clipboard.state = getInterface().getStateInfo(getListName());
    clipboard.presetName = shownName;
    if (!getListName()) {
        debugLog("can't copy NULL for ModuleName");
        return;
    }
    clipboard.moduleKind = AM_View_Interface::getModuleKind(getListName());
    debugLog("%s is %s", getListName(), clipboard.moduleKind);
}

bool AM_View_PresetSaver::canPaste() const {
    return getListName() && !clipboard.state.empty() &&
           AM_View_Interface::getModuleKind(getListName()) == clipboard.moduleKind;
}

void AM_View_PresetSaver::paste() {
    if (!canPaste())
        return;
    auto step = std::make_unique<AM_ViewControl_StateUndo>(getViewMan(), "preset", this);
    if (!getInterface().setStateInfo(clipboard.state, getListName()))
        return;
    getViewMan()->addUndoObject(std::move(step));
    setPortValue(Port_Preset, AM_ParameterValue(std::string_view(clipboard.presetName)));
    getInterface().resendAllParameters();
}

// --- Drawing and the skin

void AM_View_PresetSaver::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, Colour_Background, bounds);
    frameWithColour(*this, context, Colour_Border);
    if (!getColour(Colour_Text) || !getParamInfo(Port_Preset))
        return;
    context.setFontSize(k_TextSize);
    setTextColour(*this, context, Colour_Text);
    context.renderText(shownName.empty() ? "none" : shownName,
                       {bounds.x, bounds.y + k_TextOffset, bounds.width, bounds.height}, AM_Text_Centre, true);
}

void AM_View_PresetSaver::writeProperties(std::string& skin) {
    AM_ViewControl::writeProperties(skin);
    if (const AM_ViewControl* const pane = clientPane.get())
        PropertyWriter(skin, PropertyWriter::control, getName()).write("clientpane", pane->getName(), 1);
}

void AM_View_PresetSaver::setProperty(std::string_view name, int id, std::string_view value) {
    AM_ViewControl::setProperty(name, id, value);
    if (name == "clientpane")
        clientPane = getViewMan()->findControl(value);
}
