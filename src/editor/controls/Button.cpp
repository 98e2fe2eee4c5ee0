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
enum { k_ValuePort, k_MirrorPort };
constexpr const char* colourSlots[] = {"Background", "Border", "Text", "BackgroundHilite", "TextHilite"};
enum { k_Background, k_Border, k_Text, k_BackgroundHilite, k_TextHilite };
constexpr const char* graphicSlots[] = {"ButtonBackground", "ButtonForeGround", "ButtonONGraphic", "ButtonOFFGraphic"};
enum { k_BackGraphic, k_ForeGraphic, k_OnGraphic, k_OffGraphic };

constexpr int minimumPushTicks = 3;
constexpr float textSize = 9, textOffset = -2;
constexpr int k_PushOnly = 100; // of the menu of edit mode; commands lie below

constexpr int web = fourCharacters("_web"), linkAction = fourCharacters("_lnk");
enum { k_HomeItem = 616, k_UserGuide = 621 }; // of the help menu, and between them:
constexpr struct HelpLink {
    int index;
    const char *name, *address;
} helpLinks[] = {{617, "support forum", k_SupportForum},
                 {618, "Twitter", k_TwitterPage},
                 {619, "Facebook", k_FacebookPage},
                 {620, "YouTube", k_YouTubePage}};

} // namespace

const AM_ControlTypeInfo AM_View_Button::typeInfo = {"Button On-Off", 26, 12, 0x1700, createControlOf<AM_View_Button>};

AM_View_Button::AM_View_Button(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Button");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

AM_View_Button::~AM_View_Button() {
    if (pushOnly && (isPressed() || pushTicks != 0) && getParamInfo(k_ValuePort)) // held, or let go a moment ago
        sendParameterValue(k_ValuePort, minValue);
}

// --- Values

void AM_View_Button::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    AM_ControlPort& first = *getPort(k_ValuePort);
    if (port == k_MirrorPort && first.valueToString)
        getPort(k_MirrorPort)->valueToString = first.valueToString;
    if (port == k_ValuePort && parameter) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        defaultValue = parameter->defaultValue;
        if (!first.valueToString || first.valueToString == getViewMan()->getValueToString("generic"))
            valueNames = ValueNames(minValue, maxValue, [&](float entry) {
                return getInterface().getParameterText(parameter->ParamID, entry);
            });
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_Button::setParameterValue(int port, const AM_ParameterValue& newValue) {
    if (port != k_ValuePort)
        return;
    value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
    if (isMaster)
        tellGroup(value);
    updateClientPane();
}

/// All members light by what the master sends.
void AM_View_Button::tellGroup(float newValue) {
    sendMessage(AM_Type_Control, AM_Message_ButtonGroupValue, static_cast<int>(newValue), nullptr);
}

void AM_View_Button::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    AM_ViewControl::receiveMessage(sender, message, number, data);
    if (message == AM_Message_ButtonGroupValue && sender && sender == master.get()) {
        value = static_cast<float>(number);
        redraw();
    } else if (message == AM_Message_ViewInitialized && getParamInfo(k_ValuePort)) {
        updateClientPane();
    }
}

void AM_View_Button::updateClientPane() {
    AM_ViewControl* const pane = clientPane.get();
    if (!pane)
        return;
    pane->redraw();
    pane->setVisibleInLayers(value != 0, ~0u, false);
    if (value != 0 && pane->getOrderLevel() > 0) { // to the front of its level
        getViewMan()->removeFromControlOrder(pane);
        getViewMan()->addToControlOrder(pane);
    }
}

void AM_View_Button::setAction(int action, std::string_view text) {
    offText = onText = text;
    pushOnly = true;
    actionId = action;
}

void AM_View_Button::setClientPane(AM_ViewControl* pane) {
    clientPane = pane;
    if (pane)
        pane->redraw();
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
    if ((modifiers & platform::ModifierSecondary) && getParamInfo(k_ValuePort)) {
        ControlMenu menu(*this, point);
        collectPortParameters(0);
        addAssignMenu(0);
        return menu.show();
    }
    if (isMaster)
        tellGroup(onValue);
    if (AM_View_Button* const first = master.get()) {
        first->tellGroup(onValue);
        first->setPortValue(k_ValuePort, onValue);
        first->showInfo();
        redraw();
        return false;
    }

    const float newValue = value == onValue ? minValue : onValue;
    if (getParamInfo(k_MirrorPort))
        setPortValue(k_MirrorPort, newValue);
    setPortValue(k_ValuePort, newValue);
    showInfo();
    if (AM_ViewControl* const pane = clientPane.get()) {
        value = pane->isVisible() ? 1 : 0;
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
    if (pushOnly || clientPane)
        setTimerEnabled(true);
    const bool keepsPress = pushOnly;
    if (actionId != 0)
        viewMan.handleCommand(actionId); // can load another skin, and with it end this button
    return keepsPress;
}

void AM_View_Button::mouseUp(AM_Point) {
    if (!pushOnly)
        return;
    if (pushTicks <= 0)
        setPortValue(k_ValuePort, minValue);
    else
        pushTicks = -pushTicks; // the timer lets go
}

void AM_View_Button::mouseDoubleClick(AM_Point point, int modifiers) {
    if (mouseDown(point, modifiers) && pushOnly)
        mouseUp(point);
}

void AM_View_Button::timer() {
    if (pushTicks > 0)
        --pushTicks;
    else if (pushTicks < 0 && ++pushTicks == 0)
        setPortValue(k_ValuePort, minValue);
    if (paneShown && !(clientPane && clientPane->isVisible())) {
        AM_STD::debugLog("resetting button state because client pane is null / not visible");
        value = 0;
        paneShown = false;
        redraw();
    }
    if (pushTicks == 0 && !paneShown && !isPressed())
        setTimerEnabled(false);
}

// --- Menus

std::string_view AM_View_Button::getHomePage() const {
    const std::string_view name = getName();
    return name.starts_with("http") ? name : k_HomePage;
}

bool AM_View_Button::showHelpMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    if (const std::string_view page = getHomePage(); !page.empty())
        menu.add(page, k_HomeItem);
    menu.add("user guide", k_UserGuide);
    for (const auto& [index, name, address] : helpLinks)
        if (*address)
            menu.add(name, index);
    return menu.show();
}

bool AM_View_Button::handleHelpCommand(int index) {
    if (index == k_UserGuide) {
        const AM_ProcessDescription& product = getViewMan()->getProcessDescription();
        AM_Directory support;
        if (support.setToSpecialFolder(AM_Folder_Support, 0, product.makerName, product.fileBaseName) == 0)
            getInterface().revealFile(support);
        return true;
    }
    std::string_view address = index == k_HomeItem ? getHomePage() : std::string_view();
    for (const HelpLink& link : helpLinks)
        if (link.index == index)
            address = link.address;
    if (!address.empty())
        getViewMan()->handleCommand(web, address);
    return !address.empty();
}

bool AM_View_Button::buildContextMenu(AM_Point point, bool open) {
    AM_ViewMan& viewMan = *getViewMan();
    ControlMenu menu(*this, point, open);
    AM_ViewControl::buildContextMenu(point, false);
    menu.addSeparator();
    menu.addCheck("Push Only", k_PushOnly, pushOnly);
    menu.addSeparator();
    sendMessage(AM_Type_Control, AM_Message_ListPanes, menu.addSubMenu("Attach Pane"), clientPane.get());
    menu.addSeparator();
    viewMan.addCommandMenuItems(0, ControlMenu::own | 1 << 16);
    menu.addSeparator();
    menu.addValueToString(*getPort(k_ValuePort), 1);
    return menu.show();
}

bool AM_View_Button::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    const int kind = ControlMenu::getKind(*item), index = ControlMenu::getIndex(*item);
    if (code == k_PlayMenu && kind == ControlMenu::own && handleHelpCommand(index))
        return true;
    if (code == k_EditMenu && kind == ControlMenu::own && item->data && index < k_PushOnly) {
        actionId = *static_cast<const int*>(item->data);
        return true;
    }
    if (code == k_EditMenu && kind == ControlMenu::own && index == k_PushOnly) {
        pushOnly = !pushOnly;
        return true;
    }
    if (code == k_EditMenu && kind == AM_EditMenuCmd_AttachPane) {
        if (index > 0)
            getPort(k_ValuePort)->valueToString = static_cast<AM_ValueToStringObject*>(item->data);
        else
            clientPane = static_cast<AM_ViewControl*>(item->data);
        redraw();
        return true;
    }
    return AM_ViewControl::handleMenuCommand(point, code, chosen, item);
}

// --- Drawing

void AM_View_Button::draw(AM_Context& context) {
    if (const AM_ViewControl* const pane = clientPane.get()) {
        value = pane->isVisible() ? 1 : 0;
        paneShown |= value != 0;
        if (paneShown && !hasTimer())
            setTimerEnabled(true);
    }
    if (const AM_View_Button* const first = master.get())
        value = first->value;
    const bool isOn = value == onValue;

    paintGraphic(*this, context, k_BackGraphic, 1);
    paintGraphic(*this, context, k_ForeGraphic, isOn ? 1 : 0);
    paintGraphic(*this, context, isOn ? k_OnGraphic : k_OffGraphic, 1);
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

// --- The skin

AM_ViewControl* AM_View_Button::cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy) {
    AM_ViewControl* const clone = AM_ViewControl::cloneControl(withSiblings, newParent, dx, dy);
    if (auto* const member = dynamic_cast<AM_View_Button*>(clone); member && isMaster) {
        member->isMaster = false;
        member->master = this;
    }
    return clone;
}

void AM_View_Button::writeProperties(std::string& skin) {
    AM_ViewControl::writeProperties(skin);
    PropertyWriter writer(skin, PropertyWriter::control, getName());
    if (const AM_ViewControl* const pane = clientPane.get())
        writer.write("clientpane", pane->getName(), 1);
    if (const AM_View_Button* const first = master.get())
        writer.write("master", first->getName(), 1);
    if (actionId != 0)
        writer.write("ActionID", AM_STD::formatText("%X", actionId), 1);
    if (pushOnly)
        writer.write("PushOnly", "Yes", 1);
}

void AM_View_Button::getProperties(PropertyRows& rows) {
    const AM_View_Button* const first = master.get();
    rows.insert(rows.end(), {{"isMaster", &isMaster, false},
                             {"onValue", &onValue, first ? first->minValue : 0, first ? first->maxValue : 1, 1, 1}});
}

void AM_View_Button::setProperty(std::string_view name, int id, std::string_view text) {
    AM_ViewControl::setProperty(name, id, text);
    const std::string what(text);
    if (name == "clientpane") {
        clientPane = getViewMan()->findControl(text);
        if (!clientPane)
            AM_STD::debugLog("WOOOPS... %s wants clientpane %s, but it doesn't exist...\n", getName(), what.c_str());
    } else if (name == "master") {
        master = dynamic_cast<AM_View_Button*>(getViewMan()->findControl(text));
        if (!master)
            AM_STD::debugLog("WOOOPS... %s wants master %s, but it doesn't exist...\n", getName(), what.c_str());
    } else if (name == "ActionID") {
        AM_STD::scanHex(what.c_str(), &actionId);
    } else if (name == "PushOnly") {
        pushOnly = text == "Yes";
    }
}
