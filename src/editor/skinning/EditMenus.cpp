/*
 * A small field that shows and edits one thing of another control: a number, a text, a property, a
 * name, a colour, graphic or parameter slot, a layer or a colour channel. The bind functions
 * choose the mode and the target, and getText(), the mouse handlers and draw() branch on that
 * mode. Whole numbers and channels are changed through setValue(), which records undo and ends in
 * changed(), so that the target hears of it. Typed text comes back later as a message, and timer()
 * picks up changes made elsewhere.
 */
#include "editor/skinning/EditMenus.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

// The enumerators below are positions in this list, so both must keep the same order.
constexpr const char* colourSlots[] = {"Background", "Border", "Text", "HiLite"};
enum { k_Background, k_Border, k_Text };

constexpr float fontSize = 9, textOffset = -2;
constexpr float unitsPerStep = 5;   // of a drag
constexpr int maximumChannel = 255; // a colour's channels go from 0 to 1
constexpr size_t maximumShown = 62; // bytes of a text
constexpr char nothing[] = " . ";

std::string nameOf(const AM_GuiObject* object) {
    return object ? object->getName() : nothing;
}

} // namespace

const AM_ControlTypeInfo AM_View_EditMenus::typeInfo = {"EditMenus", 64, 12, k_LabelBelowLeft,
                                                        createControlOf<AM_View_EditMenus>};

AM_View_EditMenus::AM_View_EditMenus(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("EditMenu");
    setupControl({.colours = colourSlots, .wantsTimer = true});
}

// --- What it edits

void AM_View_EditMenus::bind(Mode newMode, AM_ViewControl* owner, int slot, std::string_view label) {
    // The other bind functions come through here. It drops the property and colour of the previous
    // target, so they must set their own afterwards. The text noted here is therefore still
    // without them, and the next timer() sees the difference and redraws.
    mode = newMode;
    target = owner;
    slotIndex = slot;
    property.reset();
    colour = nullptr;
    // An empty label leaves the present one in place.
    if (!label.empty())
        setLabelText(label);
    shownText = getText();
    redraw();
}

void AM_View_EditMenus::unbind() {
    // Without a target the field shows the placeholder, and mouse and text input change nothing.
    bind(Mode::Value, nullptr, 0, {});
}

void AM_View_EditMenus::bindValue(AM_ViewControl* owner, std::string_view label, int* number, const ValueNames* names,
                                  int minimum, int maximum) {
    bind(Mode::Value, owner, 0, label);
    // Without a number there is no property, and getText() falls back to the placeholder.
    if (number)
        property.emplace("", number, static_cast<float>(minimum), static_cast<float>(maximum), 0.f, 1.f, names);
}

void AM_View_EditMenus::bindText(AM_ViewControl* owner, std::string* text, int maxBytes, std::string_view label) {
    bind(Mode::Text, owner, 0, label);
    if (text)
        property.emplace("", text, maxBytes);
}

void AM_View_EditMenus::bindProperty(AM_ViewControl* owner, const AM_ControlPropertyDesc& row) {
    // Integers and texts reuse the modes of bindValue() and bindText(), and with them dragging,
    // menus and typing. The other kinds are handled as Property, where mouseDown(), mouseWheel()
    // and mouseDoubleClick() look at the kind again.
    const Mode kind = row.kind == AM_ControlPropertyDesc::Integer ? Mode::Value
                      : row.kind == AM_ControlPropertyDesc::Text  ? Mode::Text
                                                                  : Mode::Property;
    bind(kind, owner, 0, row.name);
    property = row;
}

void AM_View_EditMenus::bindName(AM_ViewControl* control) {
    bind(Mode::Name, control, 0, "Control");
}

void AM_View_EditMenus::bindColourSlot(AM_ViewControl* control, int slot) {
    // The label tells a missing control from a control without such a slot.
    const char* const name = control ? control->getColourSlotName(slot) : "no colour object";
    bind(Mode::ColourSlot, control, slot, name ? name : "n/a");
}

void AM_View_EditMenus::bindGraphicSlot(AM_ViewControl* control, int slot) {
    const char* const name = control ? control->getGraphicSlotName(slot) : "no graphic object";
    bind(Mode::GraphicSlot, control, slot, name ? name : "n/a");
}

void AM_View_EditMenus::bindParameterPort(AM_ViewControl* control, int port) {
    // The descriptor names the port for the label; which parameter is attached to it is asked in
    // getText() each time.
    const AM_ControlPortDescriptor* const descriptor = control ? control->getPortDescriptor(port) : nullptr;
    bind(Mode::ParameterPort, control, port, !control ? "no parameters" : descriptor ? descriptor->name : "n/a");
}

void AM_View_EditMenus::bindLayerSelector(AM_ViewControl* layered, int layer) {
    bind(Mode::LayerSelector, layered, layer, {});
}

void AM_View_EditMenus::bindColourChannel(AM_ViewControl* owner, AM_Colour* newColour, int channel) {
    static constexpr const char* k_TextColours[] = {"trans red", "trans green", "trans blue", "trans black",
                                                    "trans white"};
    // Keeps the channel from 0 to 4, because slotIndex serves as an index into the list above and
    // into the one in getChannelOf() without another check.
    bind(Mode::Channel, owner, channel >= 0 && channel < 5 ? channel : 0, {});
    colour = newColour;
    AM_Colour* const text = newColour ? getViewMan()->findColour(k_TextColours[slotIndex]) : nullptr;
    // draw() paints the bar in the colour of this slot, so the bar takes the colour that belongs
    // to its channel.
    if (text && text != getColour(k_Text))
        setColour(text, k_Text);
}

// --- Its value

static float getChannelOf(const AM_Colour& colour, int channel) {
    const float channels[] = {colour.getRed(), colour.getGreen(), colour.getBlue(), colour.getAlpha(),
                              colour.getLocation()};
    return channels[channel];
}

static void setChannelOf(AM_Colour& colour, int channel, float share) {
    AM_ColourValue value = colour.getValue();
    float* const channels[] = {&value.red, &value.green, &value.blue, &value.alpha};
    // Channel 4 is the location, which isn't part of the colour's value and has to be set on the
    // colour itself.
    if (channel < 4)
        *channels[channel] = share;
    else
        colour.setLocation(share);
    colour.setValue(value);
}

float AM_View_EditMenus::getChannel() const {
    return colour ? std::clamp(getChannelOf(*colour, slotIndex), 0.f, 1.f) : 0;
}

bool AM_View_EditMenus::isSwitch() const {
    // Such a value flips on a click instead of opening a menu or starting a drag.
    return mode == Mode::Value && property && property->minimum == 0 && property->maximum == 1;
}

int AM_View_EditMenus::getValue() const {
    // Rounds, so that a channel reads back as it was set: 128 is stored as about 0.502 and gives
    // 128 again. Without the half it could come back as 127, and setValue() would take it for a
    // change.
    if (mode == Mode::Channel)
        return static_cast<int>(getChannel() * maximumChannel + 0.5f);
    return property && target ? static_cast<int>(property->getValue()) : 0;
}

void AM_View_EditMenus::setValue(int value) {
    // An unchanged value ends here, so holding the mouse still during a drag adds no undo steps.
    if (!target || value == getValue())
        return;
    if (mode == Mode::Channel) {
        if (!colour)
            return;
        // Undo has to be recorded before the change, while the old state is still there. The same
        // order is kept wherever this control edits something.
        getViewMan()->addColourUndo(*colour, "colour");
        setChannelOf(*colour, slotIndex, static_cast<float>(std::clamp(value, 0, maximumChannel)) / maximumChannel);
        target->mouseWheel(0, 0); // it looks at its colour again
    } else if (property) {
        getViewMan()->addSettingsUndo(*target, "property");
        // Drags and the wheel may ask for values beyond the range; they are cut to it here.
        property->setValue(std::clamp(static_cast<float>(value), property->minimum, property->maximum));
    }
    changed();
}

void AM_View_EditMenus::changed() {
    // The target is redrawn and also gets a message, so it can update what depends on the value.
    if (target) {
        target->redraw();
        target->receiveMessage(this, AM_Message_FieldEdited, 0, nullptr);
    }
    redraw();
}

std::string AM_View_EditMenus::getText() const {
    AM_ViewControl* const control = target.get();
    if (!control)
        return nothing;
    switch (mode) {
    case Mode::ColourSlot:
        return nameOf(control->getColour(slotIndex));
    case Mode::GraphicSlot:
        return nameOf(control->getGraphic(slotIndex));
    case Mode::ParameterPort: {
        // A port may have no parameter, and a parameter's module may not be found. In both cases
        // the placeholder is shown.
        const AM_ControlPort* const port = control->getPort(slotIndex);
        const AM_ParamInfo* const parameter = port ? port->paramInfo : nullptr;
        const AM_ObjectNameRecord* const module =
            parameter ? getInterface().getModule(parameter->moduleIndex) : nullptr;
        return module ? AM_STD::formatText("%s: %s", module->shortId, parameter->name) : nothing;
    }
    case Mode::Name:
        return control->getName();
    case Mode::Channel:
        return AM_STD::formatText("%d", getValue());
    case Mode::LayerSelector: {
        const char* const name = control->getLayerName(slotIndex);
        if (!name) {
            AM_STD::debugLog("eeek, layername is NULL");
            return {};
        }
        // The star marks the current layer and is no part of the name.
        return std::string(control->getCurrentLayer() == slotIndex ? "* " : "") + name;
    }
    case Mode::Value:
    case Mode::Text:
        return property ? std::string(cutText(property->getText(), maximumShown)) : nothing;
    case Mode::Property:
        if (!property)
            return nothing;
        if (property->kind == AM_ControlPropertyDesc::Float)
            return AM_STD::formatText(property->step < 0.01f ? "%.4f" : "%.2f", property->getValue());
        if (property->kind == AM_ControlPropertyDesc::Boolean)
            return property->getValue() != 0 ? "YES" : "NO"; // skins have other words for some
        return property->getText();
    }
    return {};
}

void AM_View_EditMenus::timer() {
    // A hidden field leaves shownText as it is, so a change made meanwhile is noticed on the first
    // tick after it shows again.
    if (!isVisible())
        return;
    std::string text = getText();
    // What is bound can change without a word to this field, so the text is compared on each tick.
    // This also serves a channel, whose bar isn't text: its number from 0 to 255 changes along
    // with it.
    if (text != shownText) {
        shownText = std::move(text);
        redraw();
    }
}

void AM_View_EditMenus::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    // The end of an input started in mouseDoubleClick(). In edit mode it belongs to the base
    // class, as do all other messages.
    if (message != AM_Message_TextInputEnded || isInEditMode()) {
        AM_ViewControl::receiveMessage(sender, message, number, data);
        return;
    }
    const char* const typed = static_cast<const char*>(data);
    if (!target)
        return;
    // A new name is left to the target, which gets the typed text with the rename command. A text
    // is written here, and only if it differs, so that confirming the old one adds no undo step.
    if (mode == Mode::Name)
        target->receiveMessage(this, message, AM_EditMenuCmd_RenameControl, data);
    else if (mode == Mode::Text && property && property->getText() != typed) {
        getViewMan()->addSettingsUndo(*target, "property");
        property->setText(typed);
        changed();
    }
}

// --- What the user does

bool AM_View_EditMenus::mouseDown(AM_Point point, int) {
    // What is finished with the press returns false. True is for values and channels that go on
    // with mouseDrag().
    if (!target)
        return false;
    switch (mode) {
    case Mode::Value:
        if (isSwitch()) {
            // With a range of 0 to 1, this turns 0 into 1 and 1 into 0.
            setValue(1 - getValue());
            return false;
        }
        if (property && property->choices)
            return showMenu(point);
        break;
    case Mode::Channel:
        break;
    case Mode::LayerSelector:
        target->selectLayer(slotIndex);
        redraw();
        return false;
    case Mode::Property:
        if (property && property->kind == AM_ControlPropertyDesc::Boolean) {
            // Booleans of this mode don't pass through setValue(), so undo and the notice to the
            // target are done here.
            getViewMan()->addSettingsUndo(*target, "property");
            property->setValue(1 - property->getValue());
            changed();
        }
        return false;
    // These wait for the double click, which opens the text input.
    case Mode::Text:
    case Mode::Name:
        return false;
    default:
        return showMenu(point);
    }
    pressPoint = point;
    // A channel jumps to the pressed place at once, while a value changes only when the mouse
    // moves from pressPoint.
    if (mode == Mode::Channel)
        mouseDrag(point);
    return true;
}

void AM_View_EditMenus::mouseDrag(AM_Point point) {
    if (mode == Mode::Channel) {
        // The position across the field is the value: 20 units into a field 51 wide give 20 * 255
        // / 51 = 100. Places outside the field are cut to the range in setValue(), and the lower
        // limit of the width avoids a division by zero.
        setValue(static_cast<int>((point.x - bounds.x) * maximumChannel / std::max(bounds.width, 1.f)));
        return;
    }
    // Upwards raises the value. Less than 5 units give 0 steps and leave pressPoint alone, so slow
    // movements add up: 3 units change nothing, and 3 more make 6 and one step.
    const int steps = static_cast<int>((pressPoint.y - point.y) / unitsPerStep);
    if (mode == Mode::Value && steps != 0) {
        pressPoint = point;
        setValue(getValue() + steps);
    }
}

void AM_View_EditMenus::mouseWheel(int steps, int modifiers) {
    const bool isFloat = mode == Mode::Property && property && property->kind == AM_ControlPropertyDesc::Float;
    if (!target || !(isFloat || isNumber())) {
        AM_ViewControl::mouseWheel(steps, modifiers);
        return;
    }
    // Whole numbers take the usual way. A float can't, because setValue() works with integers, so
    // it is adjusted directly with its own undo and notice.
    if (!isFloat) {
        setValue(getValue() + steps);
        return;
    }
    getViewMan()->addSettingsUndo(*target, "property");
    property->adjust(static_cast<float>(steps));
    changed();
}

void AM_View_EditMenus::mouseDoubleClick(AM_Point point, int modifiers) {
    if (!target)
        return;
    // Only opens the input; the result arrives in receiveMessage(). A name may have 31, and a text
    // as many as its property's maximum says.
    if (mode == Mode::Name)
        getViewMan()->startTextInput(this, 31, target->getName(), 0, false);
    else if (mode == Mode::Text && property)
        getViewMan()->startTextInput(this, static_cast<int>(property->maximum), property->getText(), 0, false);
    else if (mode == Mode::Property && property && property->kind == AM_ControlPropertyDesc::Float) {
        getViewMan()->addSettingsUndo(*target, "property");
        property->reset();
        changed();
    } else
        AM_ViewControl::mouseDoubleClick(point, modifiers);
}

// --- Menus

/// The commands of slots and ports are the target's own.
bool AM_View_EditMenus::showMenu(AM_Point point) {
    // mouseDown() has made sure that there are a property and choices before it comes here with a
    // value.
    if (mode == Mode::Value) {
        ControlMenu menu(*this, point);
        for (int value = static_cast<int>(property->minimum); value <= static_cast<int>(property->maximum); ++value)
            menu.addCheck((*property->choices)[static_cast<float>(value)], value == getValue(), [this, value] {
                setValue(value);
                if (target)
                    target->updateInspector();
            });
        return menu.show();
    }
    // Belongs to the target and not to this field, unlike the menu above. If the slot or port
    // doesn't exist, no items are added here.
    ControlMenu menu(*target, point, k_EditMenu);
    if (mode == Mode::ColourSlot && target->getColourSlotName(slotIndex))
        target->addColourItems(menu, 0, slotIndex);
    else if (mode == Mode::GraphicSlot && target->getGraphicSlotName(slotIndex))
        target->addGraphicItems(menu, 0, slotIndex);
    else if (mode == Mode::ParameterPort && target->getPort(slotIndex))
        addParameterItems(menu);
    return menu.show();
}

void AM_View_EditMenus::addParameterItems(ControlMenu& menu) {
    // The target remembers which module is listed. The submenu lets the user pick another, and the
    // items below it are asked for with that module.
    const int listed = target->getListedModule();
    const AM_ObjectNameRecord* const module = getInterface().getModule(listed);
    target->addModuleFilter(menu, menu.addSubMenu(AM_STD::formatText("Module: %s", module ? module->longName : "")));
    AM_STD::debugLog("index %d", slotIndex);
    target->addParameterItems(menu, 0, slotIndex, listed);
}

void AM_View_EditMenus::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("iterate", iterate);
}

// --- Drawing

void AM_View_EditMenus::draw(AM_Context& context) {
    context.setFontSize(fontSize);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    setTextColour(*this, context, k_Text);
    if (mode == Mode::Channel) {
        // The bar is inset by one unit on each side, so a full channel fills width - 2: a field 52
        // wide with a channel at 0.5 gets a bar of 25.
        if (target && colour)
            context.fillRect({bounds.x + 1, bounds.y + 1, (bounds.width - 2) * getChannel(), bounds.height - 2});
        return;
    }
    // Layer names and floats begin at the left edge; other texts are centred.
    const bool isLeft = mode == Mode::LayerSelector ||
                        (mode == Mode::Property && property && property->kind == AM_ControlPropertyDesc::Float);
    context.renderText(getText(), {bounds.x, bounds.y + textOffset, bounds.width, bounds.height},
                       isLeft ? AM_Text_Left : AM_Text_Centre, true);
}

// --- The skin

void AM_View_EditMenus::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // The row holds the address of the same member that the switch in the context menu shows, so
    // both edit one setting.
    rows.push_back({"iterate", &iterate, false, {"no", "yes"}, {.id = 1, .neverClears = true}});
}
