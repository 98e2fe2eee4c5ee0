/*
 * Paints a bar with the name of a preset and turns presses on it into saving, menus or the preset
 * browser. Whether a parameter is connected to the preset port decides which: without one the bar
 * serves the instrument, and a press saves or offers the formats. With one, connecting it sets
 * listName, and the browser, the module menu and the clipboard then work on that list. Values that
 * arrive at the port become the name shown. Copied sounds lie in one clipboard for the whole
 * process, which is emptied when the last bar goes.
 */
#include "editor/browser/PresetSaver.h"

#include "bridge/ViewInterface.h"
#include "editor/browser/PresetActions.h"
#include "editor/browser/PresetPorts.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/DataBlock.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "platform/Input.h"
#include "storage/ModulePresetList.h"

#include <atomic>
#include <bit>
#include <cstdint>
#include <utility>

using AM_STD::debugLog;

namespace {

enum { Colour_Background, Colour_Border, Colour_Text };
constexpr const char* k_Colours[] = {"Background", "Border", "Text", "BackgroundHilite", "TextHilite"};
constexpr const char* k_Graphics[] = {"PresetSaverBackground", "PresetSaverForeGround"};

constexpr size_t k_MaxShownName = 62; // bytes
constexpr float k_TextSize = 11, k_TextOffset = -1.5f;
constexpr float k_TextIndent = 7;
constexpr float k_ArrowWidth = 24; // the skin paints the arrow; texts may reach up to 8 units over their edge

constexpr char k_TagPane[] = "TagPane", k_Tuning[] = "Tuning";

// The state and the name belong together, and moduleKind is what canPaste compares with the bar
// that is to receive them.
struct CopiedPreset {
    std::string state, name, moduleKind;
};
/// One for all bars of this process; the last one takes it along.
SharedClipboard<CopiedPreset> clipboard;
std::atomic<int> numBars = 0;

} // namespace

const AM_ControlTypeInfo AM_View_PresetSaver::typeInfo = {"PresetSaver", 26, 12, k_LabelBelow,
                                                          createControlOf<AM_View_PresetSaver>};

// The initial name stands until setParameterValue brings one; an empty name would be drawn as
// "none".
AM_View_PresetSaver::AM_View_PresetSaver(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds), shownName(".!.") {
    ++numBars;
    setNumberedName("PresetSaver");
    setupControl({.ports = k_PresetPorts, .colours = k_Colours, .graphics = k_Graphics});
}

AM_View_PresetSaver::~AM_View_PresetSaver() {
    // Counting down and testing are one atomic operation, so of several bars that go at once
    // exactly one sees 0.
    if (--numBars == 0)
        clipboard.store({});
}

AM_View_PresetSaver::PresetKind AM_View_PresetSaver::getPresetKind() const {
    const AM_ParamInfo* const parameter = getParamInfo(Port_Preset);
    if (!parameter || listName == ModulePresetList::mainListName)
        return InstrumentPresets;
    // Asks the parameter and not listName, because connectParameterPort replaces the name of a
    // tuning list by its location.
    return std::string_view(parameter->name) == k_Tuning ? TuningPresets : ModulePresets;
}

// --- Ports

void AM_View_PresetSaver::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // Connecting the format port clears the flag, so mouseDown can set it only after its own call.
    if (port == Port_Format)
        hasFoundFormat = false;
    // Disconnecting leaves listName as it was. getPresetKind looks at the parameter first, so the
    // old name doesn't decide the kind.
    if (port == Port_Preset && parameter && parameter->type == AM_Param_Text) {
        listName = parameter->name;
        if (listName != k_Tuning) {
            getInterface().getPatchLocation(parameter->name, AM_Presets_Module);
        } else {
            // Tunings are listed by their location, not by the name of the parameter. The lockable
            // port is then tied to MTunT of the same module, if it has one, which adds a section
            // to the end of the module menu.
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
    if (port == Port_Preset && value.isComplex()) {
        shownName = cutText(value.text(), k_MaxShownName);
        // Songs and undo bring a tuning by its parameters alone; its row is to be lit as after a click.
        if (getPresetKind() == TuningPresets) {
            // The name has to be set before the message goes out: the list of presets answers by
            // looking up its current preset and selecting it. The message carries the name of the
            // list as a C string.
            getInterface().setPresetDisplayName(shownName, "tun", getListName());
            getViewMan()->sendToObjects(0, AM_Message_PresetChanged, 0, listName.data());
        }
    }
    // The parameter doesn't know the format of NKS hosts: it comes again with every preset and would end it.
    if (port == Port_Format && getInterface().getSaveFormat() != AM_Save_NKS)
        getInterface().setSaveFormat(static_cast<int>(value.number()));
    AM_ViewControl::setParameterValue(port, value);
}

// --- Presses

bool AM_View_PresetSaver::mouseDown(AM_Point point, int modifiers) {
    const bool isMenu = modifiers & platform::ModifierSecondary;
    if (getParamInfo(Port_Preset)) {
        // Without the folders there is no browser to open, so a plain press brings the menu too.
        if (isMenu || !getViewMan()->findControl("_PresetFolders"))
            return showModuleMenu(point);
        openBrowser();
        return false;
    }
    // Connects the format on the first menu press if the skin has not done so. The flag then keeps
    // the connection out of the skin, see isPortInSkin.
    if (isMenu && !getParamInfo(Port_Format))
        if (const AM_ParamInfo* const format = getInterface().findParameter("PCore", "PForm")) {
            connectParameterPort(Port_Format, format);
            hasFoundFormat = true;
        }
    // Asked for again, as the port may just have been connected. If there is no format parameter,
    // a menu press goes on to saving below.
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
    // A sound without a name can't be saved at once, so the dialog asks for one. Null stands for
    // the instrument's own presets in these calls.
    if (!viewInterface.isPresetNamed(nullptr)) {
        getViewMan()->openSavePresetDialog(nullptr);
        return;
    }
    // True when this name leads to the very file the sound belongs to, so saving would replace
    // that file and no other.
    const bool isOwnFile = viewInterface.getSavePath(name, nullptr) == viewInterface.getFileOfSound();
    // The function holds the interface and the modifiers but not the bar, so the bar need not
    // exist when it runs; the interface must. Control goes to the preset before and wins over
    // Shift, which goes to the next.
    viewInterface.savePresetFile(name, nullptr, isOwnFile, false, [&viewInterface, modifiers] {
        if (modifiers & platform::ModifierControl)
            viewInterface.stepPreset(nullptr);
        else if (modifiers & platform::ModifierShift)
            viewInterface.goNextPreset(nullptr);
    });
}

// Needs a connected preset port unless the presets are tunings, so both callers check it first.
// For a module, one name serves as list and as title.
bool AM_View_PresetSaver::showInBrowser() {
    const bool areTunings = getPresetKind() == TuningPresets;
    const std::string name = areTunings ? listName : getParamInfo(Port_Preset)->name;
    return pointBrowserAt(*getViewMan(), name, this, areTunings ? "Tunings" : name);
}

/// Lets the browser show the module's presets. A second press closes it.
void AM_View_PresetSaver::openBrowser() {
    AM_ViewControl* const pane = clientPane.get();
    // A page is turned first: the list belongs to the instrument again whenever its page closes.
    AM_ViewControl* const book = pane ? pane->getParentControl() : nullptr;
    // The layer mask has one bit per page. With mask 4 and current page 1, 4 & 2 is 0, so the page
    // is turned, to countr_zero(4) = 2.
    const bool turns = book && !(pane->getLayerMask() & 1u << book->getCurrentLayer());
    if (turns)
        book->selectLayer(std::countr_zero(pane->getLayerMask()));
    const bool wasShown = showInBrowser();
    // A hidden pane opens. A visible one closes only if it already showed this bar's presets and
    // no page had to be turned; otherwise it stays and just shows the other list.
    if (pane && ((wasShown && !turns) || !pane->isVisible()))
        pane->show(!pane->isVisible());
}

/// A pane beside the browser tells of this bar's presets, so they show with it, whoever has turned to its page.
void AM_View_PresetSaver::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (const AM_ViewControl* const pane = clientPane.get();
        message == AM_Message_LayerSwitched && pane && pane->isVisible() && sender == pane->getParentControl()) {
        const AM_ViewControl* holder = getViewMan()->findControl("_ModulePresets");
        // Climbs from the list of presets to its holders. If the pane is among them, the browser
        // lies inside it and openBrowser takes care of the list; if the climb ends in null, the
        // pane is beside it.
        while (holder && holder != pane)
            holder = holder->getParentControl();
        if (!holder && getParamInfo(Port_Preset))
            showInBrowser();
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

// --- Menus

bool AM_View_PresetSaver::showFormatMenu(AM_Point point, const AM_ParamInfo& format) {
    ControlMenu menu(*this, point);
    const int current = getInterface().getSaveFormat();
    // The formats are the whole numbers from the parameter's least to its greatest value, both
    // included.
    for (int value = static_cast<int>(format.minValue); value <= static_cast<int>(format.maxValue); ++value)
        menu.addCheck(getInterface().getParameterText(format.ParamID, static_cast<float>(value)), value == current,
                      [this, value] { chooseFormat(value); });
    // This choice goes to the interface alone, since the parameter has no value for it.
    if (hasNksFolder(getInterface()))
        menu.addCheck(k_NksFormatName, current == AM_Save_NKS, [this] { getInterface().setSaveFormat(AM_Save_NKS); });
    if (const ControlRef<AM_ViewControl> tags = getViewMan()->findControl(k_TagPane)) {
        menu.addSeparator();
        const bool shows = !tags->isVisible();
        // Label and action use the state from when the menu was built, so they agree. The pane is
        // tested again when the entry is chosen, as it may be gone by then.
        menu.add(shows ? "Tag this patch" : "close Tags", [tags, shows] {
            if (tags)
                tags->show(shows);
        });
    }
    return menu.show();
}

void AM_View_PresetSaver::chooseFormat(int value) {
    debugLog("menuCommand_FirstFormat -> %d", value);
    setPortValue(Port_Format, static_cast<float>(value));
    // The port alone is not enough: while the NKS format is set, setParameterValue ignores what
    // comes from the parameter, and only this call leads out of it.
    getInterface().setSaveFormat(value);
}

bool AM_View_PresetSaver::showModuleMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    menu.add("copy", [this] { copy(); });
    if (canPaste())
        menu.add("paste", [this] { paste(); });
    if (getPresetKind() != TuningPresets)
        menu.add(AM_STD::formatText("save %s settings", getParamInfo(Port_Preset)->name), [this] {
            // Looked up again, because the port may have been disconnected while the menu was
            // open.
            if (const AM_ParamInfo* const parameter = getParamInfo(Port_Preset))
                getViewMan()->openSavePresetDialog(parameter->name);
        });
    menu.addSeparator();
    int number = 0;
    // The number counts junk presets as well, though they get no entry, because loadFromMenu
    // counts through the full list. With A, a junk B and C, the entry for C carries 2. The name is
    // copied, so it outlasts the item.
    for (const PresetListItem* item = getInterface().getPresetItems(getListName()); item;
         item = item->getNext(true), ++number)
        if (!item->isJunk())
            menu.add(getPresetLabel(*item),
                     [this, number, name = std::string(item->getName())] { loadFromMenu(number, name); });
    if (getParamInfo(Port_Lockable)) {
        menu.addSeparator();
        collectPortParameters(menu);
    }
    return menu.show();
}

/// The list may be another one by now, so the preset must still stand there under its name.
void AM_View_PresetSaver::loadFromMenu(int number, const std::string& name) {
    const PresetListItem* item = getInterface().getPresetItems(getListName());
    // If the list has become shorter, the walk ends in null and nothing is loaded.
    for (; item && number > 0; --number)
        item = item->getNext(true);
    if (item && item->getName() == name)
        loadPreset(*this, *item, getListName());
}

void AM_View_PresetSaver::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    // The pane chosen here is the one that openBrowser opens and closes and that receiveMessage
    // watches.
    menu.addControls("Attach Pane", AM_Message_ListPanes, clientPane);
}

// --- The clipboard

void AM_View_PresetSaver::copy() {
    debugLog("void AM_View_PresetSaver::copy()");
    if (!getListName()) {
        debugLog("can't copy NULL for ModuleName");
        return;
    }
    const std::string moduleKind = AM_View_Interface::getModuleKind(getListName());
    // The name is stored as shown, so at most 62 bytes of it.
    clipboard.store({getInterface().getStateInfo(getListName()), shownName, moduleKind});
    debugLog("%s is %s", getListName(), moduleKind);
}

// Modules of one kind can exchange their sounds even if their names differ, because the kinds are
// compared and not the lists.
bool AM_View_PresetSaver::canPaste() const {
    const auto copied = clipboard.load();
    return copied && getListName() && AM_View_Interface::getModuleKind(getListName()) == copied->moduleKind;
}

void AM_View_PresetSaver::paste() {
    const auto copied = clipboard.load();
    if (!copied || !canPaste())
        return;
    // The undo step is made before the state changes, so that it can hold the old one. It is
    // handed over only when the new state was accepted, and is dropped otherwise.
    auto step = std::make_unique<AM_ViewControl_StateUndo>(getViewMan(), "preset", this);
    if (!getInterface().setStateInfo(copied->state, getListName()))
        return;
    getViewMan()->addUndoObject(std::move(step));
    setPortValue(Port_Preset, AM_ParameterValue(std::string_view(copied->name)));
    getInterface().resendAllParameters();
}

// --- Drawing and the skin

void AM_View_PresetSaver::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, Colour_Background, bounds);
    frameWithColour(*this, context, Colour_Border);
    // A bar without a text colour or a connected preset shows background and border only, so the
    // instrument's bar paints no name.
    if (!getColour(Colour_Text) || !getParamInfo(Port_Preset))
        return;
    context.setFontSize(k_TextSize);
    setTextColour(*this, context, Colour_Text);
    // The text keeps clear of the arrow: a bar 120 units wide leaves 120 - 7 - 24 = 89 for it.
    context.renderText(
        shownName.empty() ? "none" : shownName,
        {bounds.x + k_TextIndent, bounds.y + k_TextOffset, bounds.width - k_TextIndent - k_ArrowWidth, bounds.height},
        AM_Text_Left, true);
}

bool AM_View_PresetSaver::isPortInSkin(int port) const {
    return port != Port_Format || !hasFoundFormat;
}

void AM_View_PresetSaver::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.push_back({"clientpane", &clientPane, getViewMan(), {.id = 1}});
}
