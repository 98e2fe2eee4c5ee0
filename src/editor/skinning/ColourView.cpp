/*
 * Shows one colour and edits it, alone or together with sliders on its four listener ports. What
 * the user picks goes through choose, which shows the colour, passes its channels to the sliders
 * and, from a free swatch, announces it to the followers. Slider values come back through
 * listenerValueChanged, which writes them into the colour and announces the change. A control that
 * asks for a colour is kept as requester until another one asks, and take hands it what is picked
 * from the menu.
 */
#include "editor/skinning/ColourView.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/InspectorField.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

namespace {

constexpr int kinds[] = {AM_Param_Continuous};
// The port numbers are the channel numbers of getChannel, so both must keep the same order.
constexpr AM_ControlPortDescriptor listenerTable[] = {
    {0, "Red", kinds}, {1, "Green", kinds}, {2, "Blue", kinds}, {3, "Alpha", kinds}};
constexpr const char* slots[] = {"Background"}; // for a colour and for a graphic

constexpr int numFields = 5, maximumRows = 16;          // fields of a row: the channels and the location
constexpr float fieldHeight = 18;                       // GUI units
constexpr float roomForFields = 156, roomForTitle = 48; // around the main editor
constexpr unsigned shownLayer = 1, hiddenLayer = 4;
// The field for row 1 and field 1 is the pattern that the others are cloned from, so it has to be
// in the skin.
constexpr char fieldName[] = "*i*ColSlider_%d_%d"; // row and field, from 1

// Tells the end of a renaming from that of other text entries.
constexpr int k_RenameTag = 100;

float* getChannel(AM_ColourValue& value, int channel) {
    // The pointer leads into the value passed in. Changing a channel of a copy does nothing to the
    // colour until setValue.
    float* const channels[] = {&value.red, &value.green, &value.blue, &value.alpha};
    return channel >= 0 && channel < 4 ? channels[channel] : nullptr;
}

} // namespace

const AM_ControlTypeInfo AM_View_ColourView::typeInfo = {"ColourView", 100, 100, 0,
                                                         createControlOf<AM_View_ColourView>};

AM_View_ColourView::AM_View_ColourView(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("ColourView");
    setupControl({.listenerPorts = listenerTable, .colours = slots, .graphics = slots});
}

// --- The colour

void AM_View_ColourView::show(AM_Colour* newColour) {
    // Null is allowed and leaves the view without a colour. Nobody else is told.
    colour = newColour;
    setLabelText(newColour ? newColour->getName() : "no colour");
    redraw();
}

void AM_View_ColourView::choose(AM_Colour* newColour) {
    show(newColour);
    // The sliders get the new channels before any follower hears of the choice.
    validateColourChange();
    // Followers don't pass the choice on; the value -1 marks a choice, as opposed to a request for
    // a slot.
    if (newColour && !isFollower())
        announce(AM_Message_ColourViewSelectColour, -1);
}

void AM_View_ColourView::announce(int message, int value) {
    sendMessage(0, message, value, colour.get());
}

void AM_View_ColourView::tellChannels(int state) {
    // Needs a colour: callers check for it first.
    const AM_ColourValue& value = colour->getValue();
    // Cuts off rather than rounds: 0.5 * 255 = 127.5 becomes 7F, so red 1, green 0.5, blue 0 and
    // alpha 1 read FF7F00FF.
    const auto byte = [](float channel) { return static_cast<uint32_t>(channel * 255) & 0xFF; };
    getViewMan()->showInfo(1, state, getName(), colour->getName(),
                           AM_STD::formatText("RGBA: %X", byte(value.red) << 24 | byte(value.green) << 16 |
                                                              byte(value.blue) << 8 | byte(value.alpha)));
}

void AM_View_ColourView::validateColourChange() {
    if (!colour)
        return;
    AM_STD::debugLog("validateColourChange()");
    // A copy, so that each slider gets its channel as it was at the start, even if setting one of
    // them should change the colour on the way.
    AM_ColourValue value = colour->getValue();
    for (int port = 0; port < getNumListenerPorts(); ++port)
        if (AM_ControlPort* const source = getListenerSource(port))
            source->owner->setParameterValue(source->descriptor->index, *getChannel(value, port));
    tellChannels(0);
    announce(AM_Message_ColourChanged, 0);
    if (mainEditor)
        layOutEditor();
}

void AM_View_ColourView::listenerValueChanged(int port, const AM_ParameterValue& newValue) {
    if (!colour)
        return;
    AM_ColourValue value = colour->getValue();
    float* const channel = getChannel(value, port);
    // An equal value ends here. This keeps a value that validateColourChange has just given to a
    // slider from coming back as an edit with its own undo step.
    if (!channel || *channel == newValue.number())
        return;
    *channel = newValue.number();
    AM_STD::debugLog("changing ColourProperty of %s", colour->getName());
    // Has to come before setValue, while the colour still holds what undo is to bring back.
    getViewMan()->addColourUndo(*colour, "colour");
    colour->setValue(value);
    announce(AM_Message_ColourChanged, 0);
    tellChannels(0);
    redraw();
}

// --- The main editor

/// The pane around it gets room for a row of fields for each colour of a gradient.
void AM_View_ColourView::layOutEditor() {
    AM_ViewControl* const around = getParentControl();
    // Each element gets a square as wide as the view: at a width of 100, three elements make it
    // 300 high, and the pane becomes 256 by 348.
    const float row = bounds.width, height = row * static_cast<float>(colour->getElementCount());
    if (around) {
        const AM_Rect box = around->getBounds();
        around->setBounds({box.x, box.y, row + roomForFields, height + roomForTitle});
    }
    if (bounds.height != height)
        setBounds({bounds.x, bounds.y, row, height});
    updateRows(row);
    if (around && around->isVisible())
        around->show();
}

void AM_View_ColourView::updateRows(float spacing) {
    AM_ViewMan& viewMan = *getViewMan();
    // Without the pattern there is nothing to clone, and the skin has no rows to update.
    AM_ViewControl* const pattern = viewMan.findControl(AM_STD::formatText(fieldName, 1, 1));
    if (!pattern)
        return;
    const int numRows = std::min(colour->getElementCount(), maximumRows);
    for (int row = 0; row < maximumRows; ++row) {
        // May be null beyond the last shown row; there it isn't used.
        AM_Colour* const element = colour->getElement(row);
        if (row < numRows && !element) {
            AM_STD::debugLog("no colour for gradient...");
            return;
        }
        for (int channel = 0; channel < numFields; ++channel) {
            // Row 1 and channel 2, both counted from 0, give *i*ColSlider_2_3.
            const std::string name = AM_STD::formatText(fieldName, row + 1, channel + 1);
            AM_ViewControl* field = viewMan.findControl(name);
            // Fields are made in this order, so the first one missing beyond the shown rows ends
            // the search.
            if (!field && row >= numRows)
                return;
            if (!field) {
                // The offset is from the pattern: at a spacing of 100, row 1 and channel 2 come
                // 100 + 2 * 18 = 136 below it.
                field = pattern->cloneControl(
                    false, nullptr, 0, static_cast<float>(row) * spacing + static_cast<float>(channel) * fieldHeight);
                if (!field)
                    return;
                field->setName(name);
                field->setPrototype(nullptr);
            }
            // Spare fields are bound to nothing, so they don't go on editing a colour that has
            // left the gradient.
            if (auto* const bound = dynamic_cast<InspectorField*>(field))
                bound->bindColourChannel(row < numRows ? this : nullptr, row < numRows ? element : nullptr, channel);
            // Spare fields are hidden rather than removed, and are found again by name when the
            // gradient grows.
            field->setLayerMask(row < numRows ? shownLayer : hiddenLayer);
        }
    }
}

// --- What others tell

void AM_View_ColourView::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // Only the colour messages may use this: with others, data is a menu or a text.
    AM_Colour* const newColour = static_cast<AM_Colour*>(data);
    switch (message) {
    case AM_Message_ColourChanged:
        if (newColour && colour == newColour) {
            if (mainEditor && bounds.height != bounds.width * static_cast<float>(colour->getElementCount()))
                layOutEditor(); // a gradient's colours come and go with undo
            redraw();
        }
        break;
    case AM_Message_OfferColour:
        // Elements are left out since they belong to their gradient and aren't chosen by
        // themselves.
        if (auto* const offered = dynamic_cast<AM_Colour*>(sender);
            offered && offered->isNotDisposed() && !offered->isColourElement())
            static_cast<ControlMenu*>(data)->add(
                offered->getName(), [this, chosen = ControlRef<AM_Colour>(offered)] { take(chosen.get()); });
        break;
    case AM_Message_ColourViewSelectColour:
        // A choice made in a swatch concerns followers only; other swatches keep their colour.
        if (value < 0 && !isFollower())
            return;
        // From 0 up the value is a slot of the sender, which wants a colour for it. Both are
        // remembered for take.
        if (value >= 0) {
            requester = dynamic_cast<AM_ViewControl*>(sender);
            requesterSlot = value;
            AM_STD::debugLog("%s AM_Message_ColourViewSelectColour for %s colour %d", getName(), sender->getName(),
                             value);
        }
        if (newColour && mainEditor && getListenerSource(0) && !newColour->isNotDisposed())
            break;
        // Null empties the view only with a request, whose slot may be empty; with a mere choice
        // the present colour stays.
        if (newColour || value >= 0)
            show(newColour);
        if (isFollower()) // a swatch changes nothing by showing a colour
            validateColourChange();
        break;
    case AM_Message_TextInputEnded:
        if (value == k_RenameTag) {
            // Returns early, as the text has been used up here.
            renameColour(static_cast<const char*>(data));
            return;
        }
        break;
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

// --- What the user does

bool AM_View_ColourView::mouseDown(AM_Point point, int modifiers) {
    // The plain press only passes the colour on. The menu is for presses with a modifier, views
    // without a colour, and followers other than the main editor.
    if (modifiers == 0 && colour && (mainEditor || !isFollower())) {
        announce(AM_Message_ColourViewSelectColour, -1);
        return false;
    }
    ControlMenu menu(*this, point);
    menu.add("create new Colour", [this] { createColour(); });
    menu.add("create new Gradient", [this] { createGradient(); });
    menu.addSeparator();
    if (colour) {
        menu.add(AM_STD::formatText("Rename %s", colour->getName()),
                 [this] { getViewMan()->startTextInput(this, 31, colour->getName(), k_RenameTag, false); });
        if (colour->isGradient())
            menu.add("add Gradient Element", [this] {
                AM_Colour& added = addElement(*colour);
                // The undo object refers to the added element, so it can only be made afterwards.
                getViewMan()->addUndoObject(std::make_unique<GradientUndo>(*colour, added, "gradient"));
                validateColourChange();
            });
        menu.addSeparator();
    }
    // Asks the colours to answer with AM_Message_OfferColour. receiveMessage then adds an entry
    // for each, which has to happen before the menu shows.
    sendMessage(AM_Type_Colour, AM_Message_Answer, AM_Message_OfferColour, &menu);
    return menu.show();
}

void AM_View_ColourView::mouseWheel(int steps, int) {
    // A follower doesn't step through the colours; it only brings its sliders and rows up to date.
    if (isFollower()) {
        validateColourChange();
        redraw();
        return;
    }
    AM_Tree* next = colour ? steps > 0 ? colour->getNext() : colour->getPrevious() : getViewMan()->getFirstColour();
    // From no colour, wheeling down starts at the last one and wheeling up at the first. Past
    // either end next is null, so the view shows no colour and the following step comes in from
    // the other end.
    if (!colour && steps < 0)
        while (next && next->getNext())
            next = next->getNext();
    choose(steps == 0 ? colour.get() : static_cast<AM_Colour*>(next));
}

/// Skins know colours by their names, and the numbers of new ones start again with each session.
std::unique_ptr<AM_Colour> AM_View_ColourView::makeColour(const char* name) const {
    std::unique_ptr<AM_Colour> created;
    do
        created = std::make_unique<AM_Colour>(getViewMan(), name);
    while (getViewMan()->findColour(created->getName()));
    return created;
}

void AM_View_ColourView::renameColour(std::string_view name) {
    if (!colour || name.empty() || name == colour->getName() || name == "none") // as skins call an empty slot
        return;
    // A second colour of the same name could not be told apart by findColour.
    if (getViewMan()->findColour(name)) {
        AM_STD::debugLog("A colour called %s already exists", std::string(name));
        return;
    }
    colour->setName(name);
    setLabelText(colour->getName());
}

AM_Colour& AM_View_ColourView::addElement(AM_Colour& gradient) {
    std::unique_ptr<AM_Colour> created = makeColour(nullptr);
    AM_Colour* const element = created.get();
    AM_STD::debugLog("adding colour %s to %s", element->getName(), gradient.getName());
    // New elements go to the end of the gradient.
    element->setLocation(1);
    // Marks it as part of a gradient, which keeps it out of the menu of colours.
    element->setIsElement(true);
    // The gradient owns it from here on; the pointer stays good for the return.
    gradient.addChild(created.release());
    return *element;
}

void AM_View_ColourView::createGradient() {
    std::unique_ptr<AM_Colour> created = makeColour("GRADIENT");
    AM_Colour& gradient = *created;
    // The view manager takes ownership first, so the reference stays valid for the steps below.
    getViewMan()->addColour(std::move(created));
    gradient.setValue({1, 1, 1, 1});
    addElement(gradient);
    // Chosen but not taken: a waiting requester doesn't get the gradient.
    choose(&gradient);
}

void AM_View_ColourView::createColour() {
    std::unique_ptr<AM_Colour> created = makeColour(nullptr);
    AM_Colour* const newColour = created.get();
    getViewMan()->addColour(std::move(created));
    take(newColour);
}

void AM_View_ColourView::take(AM_Colour* newColour) {
    choose(newColour);
    if (!requester)
        return;
    // Undo needs the settings from before the message below, which makes the requester change its
    // slot.
    getViewMan()->addSettingsUndo(*requester, "colour");
    for (const ControlRef<AM_ViewControl>& selected : getViewMan()->getSelection()) // they take it, too
        if (selected)
            getViewMan()->addSettingsUndo(*selected, "colour");
    // The slot goes back with the colour, since one requester can have several.
    requester->receiveMessage(this, AM_Message_TakeColour, requesterSlot, newColour);
}

void AM_View_ColourView::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("MainEditor", mainEditor);
}

// --- Drawing

void AM_View_ColourView::draw(AM_Context& context) {
    const AM_Rect inside{bounds.x + 1, bounds.y + 1, bounds.width - 2, bounds.height - 2};
    // The skin's graphic takes the place of the chequered ground.
    if (getGraphic(0))
        paintGraphic(*this, context, 0, 1);
    else {
        // Two white quarters on black let the transparency of a colour show. A view of 100 by 100
        // has 98 by 98 inside its edge and quarters of 49.
        const float width = inside.width / 2, height = inside.height / 2;
        context.setColour(0x000000FFu);
        context.fillRect(inside);
        context.setColour(0xFFFFFFFFu);
        context.fillRect({inside.x, inside.y, width, height});
        context.fillRect({inside.x + width, inside.y + height, width, height});
    }
    fillWithColour(*this, context, 0, inside);
    if (!colour)
        return;
    context.setPaintColour(colour.get());
    const AM_Vec2 corners[] = {{inside.x, inside.y},
                               {inside.x + inside.width, inside.y},
                               {inside.x + inside.width, inside.y + inside.height},
                               {inside.x, inside.y + inside.height}};
    if (colour->isGradient())
        context.fillPolygon(corners, 4); // rectangles take only its beginning
    else
        context.fillRect(inside);
}

// --- The skin

void AM_View_ColourView::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(),
                {{"editColour", &colour, getViewMan()}, {"MainEditor", &mainEditor, false, {}, {.neverClears = true}}});
}
