/*
 * Turns presses into parameter values, commands, menus or the showing of a pane. The member value
 * is what the rest works from: it changes by a press, the connected parameter, the group's master
 * or the pane's visibility, and the drawing compares it with onValue. A press sends its value to
 * the mirror and the value port. A push-only button then needs the release and the timer together
 * to go back to minValue. The timer also watches an attached pane, so that the button goes dark
 * when the pane is closed elsewhere.
 */
#include "editor/controls/Button.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ProductLinks.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "storage/FileObject.h"

#include <cstdlib>

namespace {

constexpr int kinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Button Value", kinds}, {1, "Mirror Value", kinds}};
// The enumerators of this and the next two enums index the table above them, so a new entry must
// go to the same place in both.
enum { k_ValuePort, k_MirrorPort };
constexpr const char* colourSlots[] = {"Background", "Border", "Text", "BackgroundHilite", "TextHilite"};
enum { k_Background, k_Border, k_Text, k_BackgroundHilite, k_TextHilite };
constexpr const char* graphicSlots[] = {"ButtonBackground", "ButtonForeGround", "ButtonONGraphic", "ButtonOFFGraphic"};
enum { k_BackGraphic, k_ForeGraphic, k_OnGraphic, k_OffGraphic };

constexpr int minimumPushTicks = 3;
constexpr float textSize = 9, textOffset = -2;

// mouseDown() treats these two codes apart: web opens the help menu, linkAction hands onText over
// with the command. Any other code but 0 goes to the view manager as it is.
constexpr int web = fourCharacters("_web"), linkAction = fourCharacters("_lnk");
// An entry with an empty address gets no menu item, see addPage in showHelpMenu().
constexpr struct {
    const char *name, *address;
} helpLinks[] = {{"support forum", k_SupportForum},
                 {"Twitter", k_TwitterPage},
                 {"Facebook", k_FacebookPage},
                 {"YouTube", k_YouTubePage}};

} // namespace

const AM_ControlTypeInfo AM_View_Button::typeInfo = {"Button On-Off", 26, 12, k_LabelBelow,
                                                     createControlOf<AM_View_Button>};

AM_View_Button::AM_View_Button(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Button");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

// A command run by the press can load another skin and end the button before the release arrives.
// Without this the parameter would stay at onValue. The mirror goes first, as in setBothValues(),
// and ports without a parameter are skipped.
AM_View_Button::~AM_View_Button() {
    if (pushOnly && (isPressed() || pushTicks != 0)) // held, or let go a moment ago
        for (const int port : {k_MirrorPort, k_ValuePort})
            if (getParamInfo(port))
                sendParameterValue(port, minValue);
}

// --- Values

void AM_View_Button::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    AM_ControlPort& first = *getPort(k_ValuePort);
    // The mirror takes over the converter that the value port has at this moment, so the value
    // port's must be set before the mirror is connected.
    if (port == k_MirrorPort && first.valueToString)
        getPort(k_MirrorPort)->valueToString = first.valueToString;
    if (port == k_ValuePort && parameter) {
        // minValue is what the button falls back to when it is switched off or let go. A
        // disconnect (null) keeps the last range.
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        defaultValue = parameter->defaultValue;
        // Names are made from the parameter unless a converter other than the generic one is set.
        // With such a converter valueNames can stay empty, which showInfo() checks.
        if (!first.valueToString || first.valueToString == getViewMan()->getValueToString("generic"))
            valueNames = nameValues(*this, *parameter);
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_Button::sendParameterValue(int port, const AM_ParameterValue& newValue) {
    // The gesture hears of the exception before the base class sends the value.
    if (const AM_ParamInfo* const parameter = getParamInfo(port); pushOnly && parameter)
        getViewMan()->getGesture().leaveOut(*parameter);
    AM_ViewControl::sendParameterValue(port, newValue);
}

void AM_View_Button::setParameterValue(int port, const AM_ParameterValue& newValue) {
    // Values that arrive at the mirror are ignored: the button follows the value port alone.
    if (port != k_ValuePort)
        return;
    // Stored first, because tellGroup() and updateClientPane() below work from the new value.
    value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
    if (isMaster)
        tellGroup(value);
    updateClientPane();
}

/// The mirror gets the same.
void AM_View_Button::setBothValues(float newValue) {
    if (getParamInfo(k_MirrorPort))
        setPortValue(k_MirrorPort, newValue);
    setPortValue(k_ValuePort, newValue);
}

/// All members light by what the master sends.
void AM_View_Button::tellGroup(float newValue) {
    // The number travels as an int, so fractions are cut off: 2.7 arrives as 2. Values of a group
    // should be whole numbers to match a member's onValue.
    sendMessage(AM_Type_Control, AM_Message_ButtonGroupValue, static_cast<int>(newValue), nullptr);
}

void AM_View_Button::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    AM_ViewControl::receiveMessage(sender, message, number, data);
    // Buttons of other groups can get this message too; the comparison of the sender with the own
    // master sorts them out. The value is just shown, not sent on, so no message goes round in
    // circles.
    if (message == AM_Message_ButtonGroupValue && sender && sender == master.get()) {
        value = static_cast<float>(number);
        redraw();
    } else if (message == AM_Message_ViewInitialized && getParamInfo(k_ValuePort)) {
        updateClientPane();
    }
}

// Brings the pane in line with value: 0 hides it, anything else shows it. Without a pane nothing
// happens.
void AM_View_Button::updateClientPane() {
    AM_ViewControl* const pane = clientPane.get();
    if (!pane)
        return;
    pane->redraw();
    pane->show(value != 0);
    if (value != 0 && pane->getOrderLevel() > 0) { // to the front of its level
        getViewMan()->removeFromControlOrder(pane);
        getViewMan()->addToControlOrder(pane);
    }
}

void AM_View_Button::setAction(int action, std::string_view text) {
    // Both texts are the same, so the caption does not change while the button is held. The text
    // is also what linkAction hands over.
    offText = onText = text;
    pushOnly = true;
    actionId = action;
}

void AM_View_Button::setClientPane(AM_ViewControl* pane) {
    clientPane = pane;
    if (pane)
        pane->redraw();
    // The timer is started and paneShown set even for a null or hidden pane. The next tick then
    // finds no visible pane, sets value to 0 and clears paneShown again.
    setTimerEnabled(true);
    paneShown = true;
    redraw();
}

void AM_View_Button::showInfo() {
    const AM_ParamInfo* const parameter = getParamInfo(k_ValuePort);
    if (!parameter)
        return;
    if (getPort(k_ValuePort)->valueToString && valueNames.isEmpty()) {
        AM_STD::debugLog("still nothing here! %s", getName());
        return;
    }
    showValueText(*this, k_ValuePort, valueNames[value]);
}

// --- What the user does

bool AM_View_Button::mouseDown(AM_Point point, int modifiers) {
    AM_ViewMan& viewMan = *getViewMan();
    // Without a parameter there is nothing to put in the menu, and a secondary press goes on like
    // an ordinary one.
    if ((modifiers & platform::ModifierSecondary) && getParamInfo(k_ValuePort))
        return showParameterMenu(*this, point);
    if (isMaster)
        tellGroup(onValue);
    // A member does not toggle; it sets the master's parameter to its own onValue. With members at
    // 1, 2 and 3, a press on the second sends 2, and a second press on it leaves 2. The message
    // has to come from the master, as receiveMessage() accepts no other sender.
    if (AM_View_Button* const first = master.get()) {
        first->tellGroup(onValue);
        first->setPortValue(k_ValuePort, onValue);
        first->showInfo();
        redraw();
        return false;
    }

    setBothValues(value == onValue ? minValue : onValue);
    showInfo();
    if (AM_ViewControl* const pane = clientPane.get()) {
        // The pane's real state replaces the result of the toggle: visible gives onValue, hidden
        // gives 0.
        value = pane->isVisible() ? onValue : 0;
        updateClientPane();
    }

    if (actionId == web)
        return showHelpMenu(point);
    if (actionId == linkAction) {
        viewMan.handleCommand(linkAction, onText);
        return false;
    }
    if (pushOnly) {
        AM_STD::debugLog("AM_View_Button::mouseDown PushOnly");
        pushTicks = minimumPushTicks;
    }
    // The timer counts the push down and notices when the pane disappears; it stops itself when
    // both are done.
    if (pushOnly || clientPane)
        setTimerEnabled(true);
    // Copied because no member may be read once the command has run.
    const bool keepsPress = pushOnly;
    if (actionId != 0)
        viewMan.handleCommand(actionId); // can load another skin, and with it end this button
    return keepsPress;
}

// A release within the minimum time is put off by turning the sign. Let go after one tick,
// pushTicks goes from 2 to -2, and two more ticks bring it to 0 and the value to minValue, three
// ticks in all. Held for three ticks or longer, pushTicks is 0 and the value falls back at once.
void AM_View_Button::mouseUp(AM_Point) {
    if (!pushOnly)
        return;
    if (pushTicks <= 0)
        setBothValues(minValue);
    else
        pushTicks = -pushTicks; // the timer lets go
}

void AM_View_Button::timer() {
    if (pushTicks > 0)
        --pushTicks;
    else if (pushTicks < 0 && ++pushTicks == 0)
        setBothValues(minValue);
    // paneShown remembers that the pane was open, so the reset happens once and not on each tick.
    // It changes the display alone; no parameter value is sent.
    if (paneShown && !(clientPane && clientPane->isVisible())) {
        AM_STD::debugLog("resetting button state because client pane is null / not visible");
        value = 0;
        paneShown = false;
        redraw();
    }
    // The timer has to run on while the button is held, while a release is pending or while a pane
    // is open.
    if (pushTicks == 0 && !paneShown && !isPressed())
        setTimerEnabled(false);
}

// --- Menus

bool AM_View_Button::showHelpMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    const auto addPage = [&](std::string_view name, std::string_view address) {
        // The entry holds its own copy of the address, so it does not depend on the text behind
        // the string_view.
        if (!address.empty())
            menu.add(name, [this, page = std::string(address)] { getViewMan()->handleCommand(web, page); });
    };
    const std::string_view name = getName();
    // A name that starts with "http" replaces the home page, both as the entry's text and as its
    // address.
    const std::string_view home = name.starts_with("http") ? name : k_HomePage; // a button can be named like one
    addPage(home, home);
    menu.add("user guide", [this] { showUserGuide(); });
    for (const auto& link : helpLinks)
        addPage(link.name, link.address);
    return menu.show();
}

void AM_View_Button::showUserGuide() {
    const AM_ProcessDescription& product = getViewMan()->getProcessDescription();
    AM_Directory support;
    // 0 means that the folder was found; otherwise nothing is opened.
    if (support.setToSpecialFolder(AM_Folder_Support, 0, product.makerName, product.fileBaseName) == 0)
        getInterface().revealFile(support);
}

void AM_View_Button::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("Push Only", pushOnly);
    menu.addSeparator();
    menu.addControls("Attach Pane", AM_Message_ListPanes, clientPane);
    menu.addSeparator();
    getViewMan()->addCommandMenuItems(menu, actionId);
    menu.addSeparator();
    menu.addValueToString(*getPort(k_ValuePort));
}

// --- Drawing

void AM_View_Button::draw(AM_Context& context) {
    // Drawing takes over the pane's state, as a pane can be opened without this button. The timer
    // then starts, to catch its closing.
    if (const AM_ViewControl* const pane = clientPane.get()) {
        value = pane->isVisible() ? onValue : 0;
        paneShown |= value != 0;
        if (paneShown && !hasTimer())
            setTimerEnabled(true);
    }
    // The master's value comes last and so wins over the pane's. isOn must be worked out after
    // both.
    if (const AM_View_Button* const first = master.get())
        value = first->value;
    const bool isOn = value == onValue;

    paintGraphic(*this, context, k_BackGraphic, 1);
    paintGraphic(*this, context, k_ForeGraphic, isOn ? 1 : 0);
    paintGraphic(*this, context, isOn ? k_OnGraphic : k_OffGraphic, 1);
    // The highlight colours are optional: a button without them keeps its normal colours when on.
    if (getColour(k_Background))
        fillWithColour(*this, context, isOn && getColour(k_BackgroundHilite) ? k_BackgroundHilite : k_Background,
                       bounds);
    frameWithColour(*this, context, k_Border);
    if (getColour(k_Text)) {
        context.setFontSize(textSize);
        context.setPaintColour(getColour(isOn && getColour(k_TextHilite) ? k_TextHilite : k_Text));
        context.renderText(isOn ? onText : offText, {bounds.x, bounds.y + textOffset, bounds.width, bounds.height}, 1,
                           1);
    }
}

const AM_Colour* AM_View_Button::getCaptionColour() const {
    // A button with a "Text" colour gives null, because draw() writes its own text then.
    const bool isLit = value == onValue || getGraphic(k_BackGraphic);
    return isLit && !getColour(k_Text) ? getColour(k_TextHilite) : nullptr;
}

// --- The skin

AM_ViewControl* AM_View_Button::cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy) {
    AM_ViewControl* const clone = AM_ViewControl::cloneControl(withSiblings, newParent, dx, dy);
    // A copy of the master joins the group as a member. It must not be a master too, or it would
    // send group messages of its own.
    if (auto* const member = dynamic_cast<AM_View_Button*>(clone); member && isMaster) {
        member->isMaster = false;
        member->master = this;
    }
    return clone;
}

void AM_View_Button::getProperties(PropertyRows& rows) {
    const AM_View_Button* const first = master.get();
    const auto getAction = [this] { return actionId == 0 ? "" : AM_STD::formatText("%X", actionId); };
    const auto setAction = [this](std::string_view text) {
        // Cleared first, so that the old code does not survive a text from which scanHex() stores
        // nothing.
        actionId = 0;
        AM_STD::scanHex(std::string(text).c_str(), &actionId);
    };
    rows.insert(rows.end(), {{"isMaster", &isMaster, false},
                             {"onValue", &onValue, first ? first->minValue : 0, first ? first->maxValue : 1, 1, 1},
                             {"clientpane", &clientPane, getViewMan(), {.id = 1}},
                             {"master", &master, getViewMan(), {.id = 1}},
                             {"ActionID", getAction, setAction, {.id = 1}},
                             {"PushOnly", &pushOnly, false, {"No", "Yes"}, {.id = 1}}});
}
