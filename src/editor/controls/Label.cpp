/*
 * Shows a piece of text that comes from the skin, a text parameter, the list of the control around
 * it or the information about a preset, and lets the user edit it. draw() chooses between the
 * short and the long text, and shortens or wraps it. For preset information it also measures the
 * wrapped height and starts a timer, which resizes the label and its parent step by step until
 * both heights agree. Presses go to the parent control, and later drags follow only if it took the
 * press. While something else takes the place of the skin's text, skinText keeps the original for
 * saving.
 */
#include "editor/controls/Label.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Button.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int textKinds[] = {AM_Param_Text};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Text", textKinds}};
constexpr const char* colourSlots[] = {"LabelBackground", "Text"};
constexpr const char* graphicSlots[] = {"LabelBackground"};
enum { k_BackgroundColour, k_TextColour };

// The first limit holds for text from a skin, the second for text set by the program and for
// preset information.
constexpr size_t maximumText = 254, maximumLongText = 4095; // bytes
constexpr float growthPerTick = 16;                         // units

// The limit counts bytes; wholeCharacters() turns it into the length that is kept.
std::string cut(std::string_view text, size_t bytes) {
    return std::string(text.substr(0, AM_STD::wholeCharacters(text, bytes)));
}

} // namespace

const AM_ControlTypeInfo AM_View_Label::typeInfo = {"Label", 64, 12, 0, createControlOf<AM_View_Label>};

AM_View_Label::AM_View_Label(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_FontControl(viewMan, bounds) {
    setNumberedName("Label");
    // A new label shows its own name until a text is set.
    text = getName();
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
    // Has to follow setupControl(), and only fills in a colour if none is there.
    if (!getColour(k_TextColour))
        setColour(viewMan->findColour("black"), k_TextColour);
}

// --- The text

void AM_View_Label::setText(std::string_view newText) {
    // A really new text replaces the skin's one for good; setting the same text again keeps what
    // showText() put aside.
    if (newText != text)
        skinText.reset();
    text = cut(newText, maximumLongText); // skins hold less: this is how the editor tells something
    redraw();
}

void AM_View_Label::showText(std::string_view newText) {
    // Copied first, because setText() may drop skinText. If a text is already kept, it stays:
    // after "Gain", showing "3 dB" and then "4 dB" still leaves "Gain" to be saved.
    std::string kept = skinText.value_or(text);
    setText(newText);
    skinText = std::move(kept);
}

void AM_View_Label::showIn(AM_ViewControl& control, const ValueNames& texts, std::string_view text) {
    // Only the first child is looked at; if it is no label, nothing is shown.
    auto* const label = dynamic_cast<AM_View_Label*>(control.getFirstChildControl());
    if (!label)
        return;
    // The lock keeps the list's text out of the skin: setProperty() then ignores "labeltext" and
    // writeControl() leaves it out. An empty list lifts the lock and leaves the text as it stands.
    label->setTextLocked(!texts.isEmpty());
    if (!texts.isEmpty())
        label->setText(text);
}

void AM_View_Label::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == 0 && parameter && parameter->type == AM_Param_Text)
        capacity = parameter->capacity();
    AM_FontControl::connectParameterPort(port, parameter);
}

void AM_View_Label::setParameterValue(int port, const AM_ParameterValue& value) {
    AM_FontControl::setParameterValue(port, value);
    // Assigned directly and not through setText(), so skinText is not dropped.
    if (port == 0 && value.isComplex())
        getShownText() = value.text();
}

void AM_View_Label::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // A rename also arrives as ended text input, but is left to the base class below.
    if (message == AM_Message_TextInputEnded && value != AM_EditMenuCmd_RenameControl) {
        const char* const typed = static_cast<const char*>(data);
        // In edit mode the typed text becomes the label's own; otherwise it goes to the parameter,
        // and without one it is dropped.
        if (isInEditMode())
            setText(typed);
        else if (getParamInfo(0) && getViewMan()->isTextConfirmed()) // the old one can have been undone meanwhile
            setPortValue(0, AM_ParameterValue(std::string_view(typed)));
        return;
    }
    if (message == AM_Message_PresetChanged && metaDisplay)
        refreshMetaText();
    AM_FontControl::receiveMessage(sender, message, value, data);
}

void AM_View_Label::refreshMetaText() {
    // One more than the text can hold, because mouseDoubleClick() takes one off again for the
    // input.
    capacity = maximumLongText + 1;
    longText.clear();
    AM_View_Interface& interface = getInterface();
    const AM_ParamInfo* const author = interface.findParameter("PCore", "MetaA");
    const AM_ParamInfo* const categories = interface.findParameter("PCore", "MetaCat");
    // Without both parameters longText stays empty, as it was cleared above.
    if (!author || !categories)
        return;
    const int first = author->ParamID, second = categories->ParamID;
    // Relies on each of the two being followed by its neighbours in the numbering. The order is
    // that of display, so the one after the author comes first.
    for (const int parameter : {first + 1, first + 2, first, second, second + 1, second + 2}) {
        std::string part = interface.getParameterValue(parameter).text();
        // The text is unescaped inside the string's own buffer, which leaves the string's size as
        // it was; the resize brings it down to the new length.
        part.resize(AM_STD::Strlen(AM_STD::unescape(part.data())));
        // The blank line goes only between parts that have text, so an empty one leaves no double
        // gap.
        if (!part.empty())
            longText += (longText.empty() ? "" : "\n\n") + part;
    }
    longText = longText.empty() ? "- no information available -" : cut(longText, maximumLongText);
    redraw();
}

// --- Drawing

/// The text without as much of its end as a narrow label has no room for.
std::string AM_View_Label::shorten(AM_Context& context) const {
    // Text widths come in scaled units, so the label's width is scaled before the comparison. A
    // tenth of it stays free.
    const float limit = context.getScale() * bounds.width * 0.9f;
    if (context.getTextWidth(text) <= limit)
        return text;
    // The first cut makes room for the three dots: "Resonance" becomes "Resona...". Texts under
    // three bytes would make the subtraction wrap around, so they are cut to nothing.
    std::string kept = cut(text, text.size() < 3 ? 0 : text.size() - 3);
    // Ends at the latest with nothing kept; a very narrow label then gets the bare dots, even if
    // they do not fit.
    while (!kept.empty() && context.getTextWidth(kept + "...") > limit)
        kept = cut(kept, kept.size() - 1);
    return kept + "...";
}

float AM_View_Label::drawWrapped(AM_Context& context, const std::string& what) const {
    // The result has 10 units added to what the text takes, and timer() uses it as the label's
    // height.
    return context.drawTextWrapped(what, getTextRect(), alignment, std::trunc(1.5f * fontSize)) + 10;
}

/// Letters such as "g" may reach below the label.
AM_Rect AM_View_Label::getDrawBounds() const {
    return {bounds.x, bounds.y, bounds.width, 1.5f * bounds.height};
}

void AM_View_Label::draw(AM_Context& context) {
    // Comes first, because the widths measured below depend on the font.
    useFont(context);
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, k_BackgroundColour, bounds);
    // Inside a button its caption colour wins, if it has one; otherwise the label's own colour is
    // used.
    const auto* const button = dynamic_cast<const AM_View_Button*>(getParentControl());
    if (const AM_Colour* const lit = button ? button->getCaptionColour() : nullptr)
        context.setPaintColour(lit);
    else
        setTextColour(*this, context, k_TextColour);

    context.pushClip();
    context.clipTo(getDrawBounds());
    // A caption that ends beside its control, and is wider than its place, would lose its beginning.
    const bool isShortened = getParamInfo(0) || (parentLabel && alignment == AM_Text_Right &&
                                                 context.getTextWidth(text) > context.getScale() * bounds.width);
    // Long text is never shortened, as it is wrapped instead. Other text loses its end only if it
    // comes from a parameter or is a right-aligned caption too wide for its place.
    const std::string shown = isLong() ? longText : isShortened ? shorten(context) : text;
    if (withoutRoot) {
        // Shows what follows the first slash: "Bass/Deep/One" becomes "Deep/One". A text without a
        // slash shows nothing.
        const size_t slash = shown.find('/');
        AM_Rect area = getTextRect();
        // The start moves in and the width shrinks by the same amount, so the right edge stays
        // where it was.
        area.x += context.getTextOverrun(); // its beginning would be cut off
        area.width -= context.getTextOverrun();
        context.renderText(slash == shown.npos ? "" : shown.substr(slash + 1), area, alignment, verticalAlignment);
    } else if (isLong() || fitTextToRect)
        wrappedHeight = drawWrapped(context, shown);
    else
        context.renderText(shown, getTextRect(), alignment, verticalAlignment);
    context.popClip();

    // Drawing only measures; the bounds change later in timer(). The exact comparison works
    // because the last step there copies wrappedHeight itself.
    if (metaDisplay && isLong() && bounds.height != wrappedHeight)
        setTimerEnabled(true);
}

/// The label and the control around it grow or shrink until the text fits.
void AM_View_Label::timer() {
    const float missing = wrappedHeight - bounds.height;
    if (!metaDisplay || missing == 0)
        return;
    // From 20 to 60 the heights are 36, 52 and 60: two full steps, then the rest of 8. A negative
    // difference shrinks the label in the same way.
    const bool isLast = std::fabs(missing) <= growthPerTick;
    const float step = isLast ? missing : std::copysign(growthPerTick, missing);
    // Copied before the parent changes size and set after it, so the label ends at this box
    // whatever the parent does with its children.
    AM_Rect box = bounds;
    box.height = isLast ? wrappedHeight : box.height + step;
    grownHeight += step;
    if (AM_ViewControl* const parent = getParentControl()) {
        // Redrawn before and after the change, so that both the old and the new area are covered,
        // also when it shrinks.
        parent->redraw();
        AM_Rect around = parent->getBounds();
        around.height += step;
        parent->setBounds(around);
        parent->redraw();
    }
    setBounds(box);
    if (isLast)
        setTimerEnabled(false);
}

// --- What the user does

void AM_View_Label::mouseDoubleClick(AM_Point point, int modifiers) {
    if (isInEditMode()) {
        // The limit is at least the length of the present text, which may be longer than the short
        // capacity.
        getViewMan()->startTextInput(this, std::max<int>(k_ShortCapacity - 1, static_cast<int>(text.size())), text, 0,
                                     false);
    } else if (getParamInfo(0)) {
        const int room = isLong() ? capacity : k_ShortCapacity;
        // Several lines can be typed only where at least two of them fit into the label.
        const bool hasLines = isLong() && bounds.height >= 2 * fontSize;
        getViewMan()->startTextInput(this, room - 1, getShownText(), 0, hasLines, {}, true);
    } else if (getParentControl()) {
        getParentControl()->mouseDoubleClick(point, modifiers);
    }
}

bool AM_View_Label::mouseDown(AM_Point point, int modifiers) {
    const ControlRef<AM_ViewControl> self(this); // a button can end the whole skin
    const bool isTaken = getParentControl() && getParentControl()->handleMouseDown(point, modifiers);
    // The parent's handler may have deleted this label, so the member is written only if it still
    // exists; the result is returned from a local variable.
    if (self)
        forwardToParent = isTaken;
    return isTaken;
}

void AM_View_Label::mouseDrag(AM_Point point) {
    // A parent that refused the press gets no drags from it either.
    if (forwardToParent && getParentControl())
        getParentControl()->handleMouseDrag(point);
}

void AM_View_Label::mouseUp(AM_Point point) {
    if (forwardToParent && getParentControl())
        getParentControl()->handleMouseUp(point);
    forwardToParent = false;
}

bool AM_View_Label::setValueFromText(int keyCode, int) {
    // Only in edit mode, where plus and minus change the size of the font.
    if (!isInEditMode() || (keyCode != '+' && keyCode != '-'))
        return false;
    if (keyCode == '+')
        fontSize += 1;
    else if (fontSize > 3)
        fontSize -= 1;
    redraw();
    // Counts as handled even at the smallest size, where minus changes nothing.
    return true;
}

AM_ViewControl* AM_View_Label::getControlInPoint(AM_Point point) {
    AM_ViewControl* const found = AM_FontControl::getControlInPoint(point);
    // Clicks fall through to what lies below, but children are still found, and in edit mode the
    // label can still be picked.
    return found == this && clickThrough && !isInEditMode() ? nullptr : found;
}

void AM_View_Label::buildContextMenu(ControlMenu& menu) {
    AM_FontControl::buildContextMenu(menu);
    menu.addSwitch("parentClickThrough", forwardToParent);
    menu.addSwitch("metaDisplay", metaDisplay);
    menu.addSeparator();
    constexpr const char* alignments[] = {"align left", "align center", "align right"};
    // The index doubles as the alignment's value, so the order of the names matters. It is
    // captured by value because the loop is over when an entry is clicked.
    for (int i = 0; i < 3; ++i)
        menu.addCheck(alignments[i], alignment == i, [this, i] { alignment = i; });
    menu.addSwitch("hasShadow", hasShadow);
}

// --- The skin

AM_ViewControl* AM_View_Label::cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy) {
    AM_ViewControl* const clone = AM_FontControl::cloneControl(withSiblings, newParent, dx, dy);
    // The mark is passed on only if the copy gets a new parent that it can be the caption of.
    if (clone && parentLabel && newParent)
        clone->setParentLabel(true);
    return clone;
}

void AM_View_Label::copyPropertiesTo(AM_ViewControl& clone) {
    clone.setText(text);
}

void AM_View_Label::writeControl(std::string& skin) {
    AM_FontControl::writeControl(skin);
    // Text that comes from a parameter or a list is not the skin's and is left out. If showText()
    // has put another text in front, the one kept aside is written.
    if (!getParamInfo(0) && !textLocked)
        PropertyWriter(skin, PropertyWriter::control, getName()).write("labeltext", skinText.value_or(text));
}

void AM_View_Label::getProperties(PropertyRows& rows) {
    AM_FontControl::getProperties(rows);
    constexpr SwitchWords words = {"no", "yes"};
    rows.insert(rows.end(), {{"clickThrough", &clickThrough, false},
                             {"clickThrough", &clickThrough, false, words},
                             {"parentLabel", &parentLabel, false, words},
                             {"metaDisplay", &metaDisplay, false, words},
                             {"hasShadow", &hasShadow, false, words},
                             {"fitTextToRect", &fitTextToRect, false, words},
                             {"withoutRoot", &withoutRoot, false, words}});
}

bool AM_View_Label::setProperty(std::string_view name, int id, std::string_view value) {
    // Runs first, so that metaDisplay already has its new value when it is tested below.
    const bool isKnown = AM_FontControl::setProperty(name, id, value);
    if (name == "labeltext") {
        // A locked label ignores the text, but the name still counts as known.
        if (!textLocked)
            text = cut(value, maximumText);
        return true;
    }
    // Switching it on fills the text at once, without waiting for the next change of preset.
    if (name == "metaDisplay" && metaDisplay)
        refreshMetaText();
    return isKnown;
}
