/*
 * Shows the preset's name at rest and, for a while after a change, the record of that change, and
 * opens the menus that load presets and set modes, MIDI learning and channels. Messages set
 * messageText, infoIndex and showTicks; timer() counts showTicks down, and draw() picks
 * drawRecord() while it is above 0 and drawIdle() otherwise. A preset change also starts holdOff,
 * which keeps back records that would cover the new name. mouseDown() puts its menu together from
 * the button pressed, the connected ports and the skin's settings.
 */
#include "editor/controls/InfoDisplay.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"
#include "storage/PresetFolder.h"
#include "storage/PresetListItem.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int kinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "integer", kinds}, {1, "MIDILearnMode", kinds}, {2, "MIDILearnType", kinds}, {3, "Display PAGES", kinds}};
// These number the entries of portTable, and changeVisibility() looks into coreParameters with the
// same numbers, so a new port needs an entry at the same position in both.
enum { k_VersionPort, k_LearnModePort, k_LearnTypePort, k_PagesPort };
// The version is that of a module which this product doesn't have.
constexpr const char* coreParameters[] = {nullptr, "MidiL", "MidiT", "PagesOn"};

constexpr const char* colourSlots[] = {"Background", "Border", "Text"};
enum { k_Background, k_Border, k_Text };
constexpr const char* graphicSlots[] = {"Background"};

// All three count calls of timer(): a record stays for 100, a preset change holds records back for
// 10, and 50 is the pause between two looks at the mode.
constexpr int shownTicks = 100, holdTicks = 10, pollInterval = 50;
constexpr size_t statusLength1 = 31, statusLength2 = 255;
constexpr int channelMargin = 12; // units below the control that belong to it, too

const std::string initialFile = "default"; // of the sound that a new instance begins with

// The position in the list is the value given to the parameter, so "stereo 1+2" stands for 2.
// Another order would change what the items do; the same holds for surroundOptions.
constexpr const char* channelLayouts[] = {"auto/surround", "multichannel",    "stereo 1+2",
                                          "stereo 3+4",    "stereo 5+6",      "stereo 7+8",
                                          "mono",          "stereo-surround", "mono-surround"};
constexpr const char* surroundOptions[] = {"all channels", "no lfe", "dry c + lfe"};

} // namespace

const AM_ControlTypeInfo AM_View_InfoDisplay::typeInfo = {"InfoDisplay", 200, 24, 0,
                                                          createControlOf<AM_View_InfoDisplay>};

AM_View_InfoDisplay::AM_View_InfoDisplay(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_FontControl(viewMan, bounds) {
    setNumberedName("InfoDisplay");
    // The timer is needed for showTicks to run down; without it a record would stay until a
    // message ended it.
    setupControl({.typeFlags = AM_Type_DisplayChain,
                  .ports = portTable,
                  .colours = colourSlots,
                  .graphics = graphicSlots,
                  .wantsTimer = true});
    refreshStatusLines();
}

// --- What it hears

void AM_View_InfoDisplay::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    switch (message) {
    case AM_Message_InfoChanged:
        // Record 1 passes even during the hold-off, the others wait until holdOff is 0. The shift
        // binds before the &, so record 1 is tested against the mask's bit of value 2.
        if ((holdOff == 0 || number == 1) && (infoMask & 1 << number)) {
            const AM_InfoRecord& record = getViewMan()->getInfo(number);
            infoIndex = number;
            // A record with neither title nor info ends the showing at once and brings the name
            // back.
            showTicks = record.title.empty() && record.info.empty() ? 0 : shownTicks;
            redraw();
        }
        return;
    case AM_Message_PresetNameChanged:
        // Null counts as an empty name, which drawIdle() takes for the initial sound.
        messageText = data ? static_cast<const char*>(data) : "";
        // A record still running would hide the new name, so it ends here, and holdOff keeps those
        // that follow the load from taking its place.
        showTicks = 0;
        holdOff = holdTicks;
        refreshMode();
        redraw();
        return;
    case AM_Message_PresetChanged:
        // Unlike the two cases above, this one goes on to the base class.
        holdOff = holdTicks;
        break;
    }
    AM_FontControl::receiveMessage(sender, message, number, data);
}

void AM_View_InfoDisplay::changeVisibility(bool show, unsigned layers, bool withSiblings) {
    AM_FontControl::changeVisibility(show, layers, withSiblings);
    // Begins after the version port, which has no name to look for. Connected ports are left
    // alone, so a parameter that wasn't found is tried again the next time the control is shown.
    for (int port = k_LearnModePort; show && port < getNumPorts(); port++)
        if (!getParamInfo(port))
            connectParameterPort(port, getInterface().findParameter("PCore", coreParameters[port]));
}

void AM_View_InfoDisplay::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // Reads the parameter without a test, so it may be called only where the parameter isn't null.
    // With a suffix, the entry of the highest value is marked as native, too.
    const auto namesOf = [&](const char* suffix) {
        return ValueNames(parameter->minValue, parameter->maxValue, [&](float entry) {
            const bool isNative = *suffix && entry == parameter->maxValue;
            return getInterface().getParameterText(parameter->ParamID, entry) + suffix + (isNative ? " (native)" : "");
        });
    };
    if (parameter && port == k_VersionPort) {
        // This is the highest value and not a count: with modes 0 to 5 it is 5, so drawIdle()
        // shows 0 to 4 and leaves out the native one.
        numModes = static_cast<int>(parameter->maxValue);
        modeNames = namesOf(" mode");
    } else if (parameter && port != k_PagesPort) {
        (port == k_LearnModePort ? learnModeNames : learnTypeNames) = namesOf("");
    }
    // Null arrives here as well; the lists of names then stay as they were.
    AM_FontControl::connectParameterPort(port, parameter);
}

void AM_View_InfoDisplay::refreshMode() {
    // While the port is unconnected or the control hidden, the mode read last is kept.
    if (const AM_ParamInfo* const version = getParamInfo(k_VersionPort); version && isVisible())
        currentMode = static_cast<int>(getInterface().getParameterValue(version->ParamID).number());
}

void AM_View_InfoDisplay::refreshStatusLines() {
    // The constructor alone calls this, so a later change of the description doesn't reach the two
    // lines.
    const AM_ProcessDescription& product = getViewMan()->getProcessDescription();
    const auto cut = [](std::string_view text, size_t length) {
        return std::string(text.substr(0, AM_STD::wholeCharacters(text, length)));
    };
    statusLine1 = cut(product.productName, statusLength1);
    statusLine2 = cut(product.makerName, statusLength2);
}

void AM_View_InfoDisplay::timer() {
    if (holdOff > 0)
        --holdOff;
    // Redraws on the tick that reaches 0, when the name has to replace the record; the ticks
    // before change nothing visible.
    if (showTicks != 0 && --showTicks == 0)
        redraw();
    // pollTicks begins at 0, so the first tick with a version port reads the mode. After that 50
    // has to fall below 0, which happens on the 51st tick.
    if (--pollTicks < 0 && getParamInfo(k_VersionPort)) {
        const int previous = currentMode;
        refreshMode();
        if (currentMode != previous)
            redraw();
        pollTicks = pollInterval;
    }
}

// --- Drawing

AM_Rect AM_View_InfoDisplay::getLine(const AM_Rect& from, float offset) const {
    // An offset of 0.5 in a control 24 high moves the line down by 12. The height stays the same,
    // so a line can reach past the lower edge, where the clip in draw() cuts it.
    return {from.x, from.y + offset * bounds.height, from.width, from.height};
}

void AM_View_InfoDisplay::draw(AM_Context& context) {
    // Leaves before the background is painted, so a quiet control is invisible until a record
    // arrives.
    if (quiet && showTicks < 1)
        return;
    const BoundsClip clip(*this, context);
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    useFont(context);
    setTextColour(*this, context, k_Text);
    const AM_Rect area{bounds.x + 2, bounds.y + 1, bounds.width - 4, bounds.height};
    if (showTicks >= 1)
        drawRecord(context, area);
    else
        drawIdle(context, area);
}

void AM_View_InfoDisplay::drawIdle(AM_Context& context, const AM_Rect& area) const {
    if (numModes > 0 && currentMode < numModes) { // faintly, behind the rest
        const AM_Colour* const text = getColour(k_Text);
        if (text) {
            AM_ColourValue faint = text->getValue();
            faint.alpha *= 0.1f;
            context.setColour(faint);
        }
        const std::string& mode = modeNames[static_cast<float>(currentMode)];
        context.setFontSize(bigFontScale * fontSize);
        // Keeps the first word: "Solo mode" becomes "Solo". The search begins at 1 so that a
        // leading blank can't give an empty word, and without a blank the whole name is drawn.
        context.renderText(mode.substr(0, mode.find(' ', 1)), area, AM_Text_Right, false);
        context.setFontSize(fontSize);
        // Takes back the faint colour, which would otherwise apply to the name as well.
        context.setPaintColour(text);
    }
    const bool isInitial = messageText.empty() || messageText == "initialize" || messageText == "-- INIT --";
    // With oneSize the initial sound isn't shown by these two lines but by the name in
    // initialFile, drawn like that of a preset.
    if (isInitial && !oneSize) {
        context.renderText(statusLine1, getLine(bounds, topOffset), AM_Text_Left, false);
        context.renderText(statusLine2, getLine(bounds, bottomOffset), AM_Text_Left, false);
        return;
    }
    const std::string& name = isInitial ? initialFile : messageText;
    // Counted in wide characters, since a letter can take several bytes in UTF-8. With
    // bigFontScale at 2.4, up to 15 letters are drawn at 2.4 times the font size, 16 to 26 at 1.6
    // times and longer names at 1.25 times.
    const size_t letters = AM_STD::toWide(name).size();
    const bool isSmaller = letters > 15 && !oneSize;
    const float scale = !isSmaller ? bigFontScale : letters <= 26 ? bigFontScale * 2 / 3 : 1.25f;
    context.setFontSize(scale * fontSize);
    AM_Rect line = getLine(bounds, bigOffset);
    if (oneSize) // the end of a long name would be cut off
        line.width -= context.getTextOverrun();
    context.renderText(name, line, alignment, isSmaller);
    context.setFontSize(fontSize);
}

void AM_View_InfoDisplay::drawRecord(AM_Context& context, const AM_Rect& area) const {
    // Fetched again at each drawing, so what appears is the record's present content and not that
    // of the moment when the message came.
    const AM_InfoRecord& record = getViewMan()->getInfo(infoIndex);
    context.renderText(record.owner, getLine(area, topOffset), AM_Text_Left, false);
    context.renderText(record.title, getLine(area, bottomOffset), AM_Text_Left, false);
    // An info of up to 13 units is drawn big; a longer one goes in the normal size to the right
    // end of the title's line.
    if (record.info.size() < 14) {
        context.setFontSize(bigFontScale * fontSize);
        context.renderText(record.info, getLine(area, bigOffset), AM_Text_Right, false);
        context.setFontSize(fontSize);
    } else {
        context.renderText(record.info, getLine(area, bottomOffset), AM_Text_Right, false);
    }
}

// --- Menus

AM_ViewControl* AM_View_InfoDisplay::getControlInPoint(AM_Point point) {
    const AM_Rect larger{bounds.x, bounds.y, bounds.width, bounds.height + channelMargin};
    // Comes before the test of quiet, so with channelInfo even a quiet control takes presses,
    // including those in the strip of 12 units below it.
    if (!isInEditMode() && isVisible() && channelInfo && larger.contains(point))
        return this;
    AM_ViewControl* const found = AM_FontControl::getControlInPoint(point);
    // Outside the edit mode a quiet control reports nothing at this point; in edit mode it can
    // still be found and selected.
    return found == this && quiet && !isInEditMode() ? nullptr : found;
}

// Dereferences the parameters of both learn ports, so the caller must have checked that they are
// connected, as mouseDown() does.
void AM_View_InfoDisplay::addLearnMenu(ControlMenu& menu) const {
    const int subMenu = menu.addSubMenu("MIDI Controllers");
    for (const auto& [port, names] :
         {std::pair(k_LearnModePort, &learnModeNames), std::pair(k_LearnTypePort, &learnTypeNames)}) {
        for (int i = names->getMinimum(); i <= names->getMaximum(); i++)
            menu.addValue((*names)[static_cast<float>(i)], *getParamInfo(port), i,
                          static_cast<float>(i) == getValue(port), subMenu);
        menu.addSeparator(subMenu);
    }
    if (const AM_ParamInfo* const pages = getParamInfo(k_PagesPort)) {
        const bool isOn = getValue(k_PagesPort) == 1;
        // The item carries the opposite of the present state, 0 while the pages are on and 1
        // otherwise, so choosing it switches them over.
        menu.addValue("Show Midi pages", *pages, !isOn, isOn, subMenu);
    }
    menu.addSeparator();
}

void AM_View_InfoDisplay::addChannelItems(ControlMenu& menu) const {
    const auto addChoices = [&](const char* name, std::span<const char* const> choices) {
        const AM_ParamInfo* const parameter = getInterface().findParameter("PCore", name);
        // A missing parameter adds nothing, not even the separator.
        if (!parameter)
            return;
        const float current = getInterface().getParameterValue(parameter->ParamID).number();
        menu.addSeparator();
        for (int i = 0; i < static_cast<int>(choices.size()); i++)
            menu.addValue(choices[i], *parameter, i, static_cast<float>(i) == current);
    };
    addChoices("ChLay", channelLayouts);
    addChoices("SurrO", surroundOptions);
}

/// The presets beside the present one, or those that the browser shows. Their list can be another one when the user
/// chooses, so the menu knows files.
void AM_View_InfoDisplay::addPresets(ControlMenu& menu) {
    AM_View_Interface& interface = getInterface();
    if (!getViewMan()->isBrowserOpen()) // it may have looked elsewhere
        interface.showFolderOfPreset();
    const PresetListItem* const current = interface.getCurrentPreset(nullptr);
    const PresetFolder* const folder = interface.getCurrentPresetFolder(nullptr);
    if (!folder)
        return;
    PresetListItem* item = interface.getPresetItems(nullptr);
    // Whoever answers the message writes through the pointer; without an answer it stays false and
    // junk is left out.
    bool showsJunk = false;
    sendMessage(AM_Type_Control, AM_Message_AskShowJunk, 0, &showsJunk);
    // getNext() can pass over junk only from the second item on, so the first one is tested here.
    if (item && item->isJunk() && !showsJunk)
        item = item->getNext(false);
    const PresetFolder* const root = interface.getModulePresetRoot(nullptr);
    // The initial sound lies alone, and stands above those of any other folder: the way back to the beginning.
    if (folder != root && root->getFolderObject().exists(initialFile + ".v2o")) {
        // Ticked when no preset of the list is current and the sound either has no name of its own
        // or bears that of the initial file.
        const bool plays =
            !current && (!interface.isPresetNamed(nullptr) || interface.getPresetDisplayName(nullptr) == initialFile);
        menu.addCheck(initialFile, plays, [this] {
            // The folder changes first because loadFromMenu() searches the list that the interface
            // has at that moment; in the old folder's list the initial file wouldn't be found.
            getInterface().setModulePresetFolder(nullptr, nullptr);
            if (const PresetListItem* const initial = getInterface().doesPresetExist(initialFile, "v2o", nullptr))
                loadFromMenu(initial->getFileObject()->getPath());
        });
        menu.addSeparator();
    }
    menu.add({.text = folder->getDisplayName(), .flags = AM_MenuItem_Heading});
    for (; item; item = item->getNext(showsJunk)) {
        menu.addCheck(item->getName(), item == current,
                      [this, path = item->getFileObject()->getPath()] { loadFromMenu(path); });
    }
    if (getViewMan()->findControl("_PresetFolders") && !getViewMan()->isBrowserOpen()) {
        menu.addSeparator();
        menu.add("more in Browse", [this] { showBrowser(); });
    }
}

/// Turns the pages around the browser to the first that has it.
void AM_View_InfoDisplay::showBrowser() {
    AM_ViewControl* page = getViewMan()->findControl("_PresetFolders");
    // Climbs from the browser to the outermost parent and at each level selects the lowest layer
    // that the child lies on: a mask of binary 100 gives layer 2. A child on layer 0 needs no
    // turning, and an empty mask gives the mask's full bit width, which the comparison with
    // getNumLayers() is there to reject.
    for (AM_ViewControl* book = page; page && (book = page->getParentControl()); page = book)
        if (const int first = std::countr_zero(page->getLayerMask()); first > 0 && first < book->getNumLayers())
            book->selectLayer(first);
}

void AM_View_InfoDisplay::loadFromMenu(const AM_String& path) {
    // Looks the file up by its path, junk included, since the list may have been rebuilt while the
    // menu was open. If the file is gone from it, nothing happens.
    PresetListItem* item = getInterface().getPresetItems(nullptr);
    while (item && !(item->getFileObject()->getPath() == path))
        item = item->getNext(true);
    if (!item)
        return;
    // Made before the load, because afterwards the new preset would already be in place. It is
    // handed over only if the load succeeds; otherwise it is destroyed on return.
    auto step = std::make_unique<AM_ViewControl_StateUndo>(getViewMan(), "preset", this);
    if (getInterface().loadPresetFile(*item, nullptr))
        getViewMan()->addUndoObject(std::move(step));
}

void AM_View_InfoDisplay::addModes(ControlMenu& menu) {
    menu.addSeparator();
    // The timer's last reading can be some 50 ticks old, and the tick in the menu has to fit the
    // present mode.
    refreshMode();
    for (int i = 0; i < modeNames.getCount(); i++) {
        const int mode = modeNames.getMinimum() + i;
        menu.addCheck(modeNames[static_cast<float>(mode)], mode == currentMode, [this, mode] {
            setPortValue(k_VersionPort, static_cast<float>(mode));
            // Brings the next look at the mode forward to the 11th tick at the latest, so that the
            // display soon follows the choice; one that is due earlier stays.
            pollTicks = std::min(pollTicks, 10);
        });
    }
}

bool AM_View_InfoDisplay::mouseDown(AM_Point point, int modifiers) {
    if (isInEditMode())
        return false;
    const bool isSecondary = modifiers & platform::ModifierSecondary, hasModes = getParamInfo(k_VersionPort);
    ControlMenu menu(*this, point);
    // The learn menu is left out where the editor has a pane for it, and it needs both ports.
    if (isSecondary && !getViewMan()->hasMidiLearnPane() && getParamInfo(k_LearnModePort) &&
        getParamInfo(k_LearnTypePort))
        addLearnMenu(menu);
    // The first button gives the presets alone. The second gives channel items if channelInfo is
    // set and modes if there is a version port, and falls back to the presets when it has neither.
    if (isSecondary && channelInfo)
        addChannelItems(menu);
    else if (!(isSecondary && hasModes))
        addPresets(menu);
    if (isSecondary && hasModes)
        addModes(menu);
    return menu.show();
}

void AM_View_InfoDisplay::buildContextMenu(ControlMenu& menu) {
    AM_FontControl::buildContextMenu(menu);
    menu.addSeparator();
    // Each of these two items flips the bit of one record, 0 or 1, and leaves the rest of infoMask
    // alone.
    menu.addCheck("parameter info", infoMask & 1, [this] { infoMask ^= 1; });
    menu.addCheck("edit info", infoMask & 2, [this] { infoMask ^= 2; });
    menu.addSeparator();
    menu.addSwitch("channel info", channelInfo);
}

// --- The skin

void AM_View_InfoDisplay::getProperties(PropertyRows& rows) {
    AM_FontControl::getProperties(rows);
    const auto setMask = [this](std::string_view text) {
        // The text is hexadecimal, as the row writes it: "2" lets record 1 alone through. If
        // record 0 is on show at that moment, it ends.
        AM_STD::scanHex(std::string(text).c_str(), &infoMask);
        if (!(infoMask & 1 << infoIndex)) // it would hear no more of what it shows
            showTicks = 0;
    };
    // In the rows with four numbers, the third repeats the member's initial value in the header,
    // so the two have to be changed together.
    rows.insert(rows.end(), {{"infodisplaytype", [this] { return AM_STD::formatText("%X", infoMask); }, setMask},
                             {"channel", &channelInfo, false, {}, {.neverClears = true}},
                             {"bigFontScale", &bigFontScale, 1, 5, 2.4f, 0.1f},
                             {"topOffset", &topOffset, -1, 1, 0.05f, 0.01f},
                             {"bottomOffset", &bottomOffset, -1, 1, 0.5f, 0.01f},
                             {"bigOffset", &bigOffset, -1, 1, -0.1f, 0.01f},
                             {"quiet", &quiet, false},
                             {"oneSize", &oneSize, false}});
}
