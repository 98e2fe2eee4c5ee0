/*
 * Builds modal message boxes out of skin text generated here and runs them as controls of the view
 * manager. The layout picks one of three skins; init attaches it to the blocker pane, looks up the
 * parts by name, fills in the texts and grows the box to fit its message. init has to succeed
 * before show, which centres the box and puts the blocker on top. close takes the blocker away
 * again, while done is the separate sign that the box has been answered.
 */
#include "editor/core/MessageBox.h"

#include "editor/core/OverlayStyle.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

#include <algorithm>

// --- The skin of a box

namespace {

struct BoxButton {
    const char* role; // "Confirm": part of its name
    const char* label;
    const char* command;
};

using Property = std::pair<const char*, const char*>; // name and value

// Writes one CONTROL line, then a PROPERTY line for each colour and for each name and value. A
// colour's place in the list becomes its id: {"none", "defaultText"} puts defaultText at id 1, the
// index that adoptSkin changes later.
std::string makeControl(const char* type, const std::string& name, const std::string& bounds, const std::string& parent,
                        const std::vector<const char*>& colours, const std::vector<Property>& properties) {
    std::string text =
        AM_STD::formatText("\nCONTROL type='%s' name='%s' bounds='%s' parent='%s'", type, name, bounds, parent);
    const char* const control = name.c_str();
    for (size_t i = 0; i < colours.size(); i++)
        text += AM_STD::formatText("\nPROPERTY control='%s' name='colours' id='%d' value='%s'", control, i, colours[i]);
    for (const auto& [property, value] : properties)
        text += AM_STD::formatText("\nPROPERTY control='%s' name='%s' id='0' value='%s'", control, property, value);
    return text;
}

constexpr float k_TextWidth = 266, k_LineHeight = 16; // as in the dialogs

/// For skins that have no face for it; they don't save this one.
constexpr char k_Face[] = "GRAPHIC type='rounded rect' name='*i*MessageBox'\n"
                          "GR_PROPERTY graphic='*i*MessageBox' name='colour' id='0' value='defaultBackground'\n"
                          "GR_PROPERTY graphic='*i*MessageBox' name='colour' id='1' value='defaultBorder'";

/// Looks like the dialogs: a panel in the skin's colours, its buttons in a row that ends at the lower right corner.
std::string makeSkin(const std::vector<BoxButton>& buttons) {
    static const std::string box = "ModalMessageBoxPane";
    std::string text =
        k_Face + makeControl("Pane", box, "168 98 290 84", "*placeholder*", {}, {{"graphics", "*i*MessageBox"}});
    text += makeControl("Label", "ModalMessageHeadlineLabel", "12 2 266 22", box, {"none", "defaultText"},
                        {{"labeltext", "headline"}, {"FontSize", "11.00"}, {"FontAlignment", "0"}});
    text += makeControl("Label", "ModalMessageMessageLabel", "12 27 266 16", box, {"none", "defaultText"},
                        {{"labeltext", "this is an important message"},
                         {"fitTextToRect", "yes"},
                         {"FontSize", "11.00"},
                         {"FontAlignment", "0"},
                         {"FontVAlignment", "0"}});
    // Buttons are 64 wide with gaps of 8, in a pane 290 wide. Three of them start at 286 - 216 =
    // 70, then 142 and 214, so the last ends at 278, 12 short of the pane's edge. A single button
    // starts at 214 too.
    int x = 286 - 72 * static_cast<int>(buttons.size());
    for (const BoxButton& button : buttons) {
        const std::string name = AM_STD::formatText("ModalMessage%sButton", button.role);
        text += makeControl("Button On-Off", name, std::to_string(x) + " 52 64 20", box,
                            {"none", "none", "none", "none", "none"},
                            {{"graphics", "*i*MessageBox"}, {"ActionID", button.command}});
        text += makeControl("Label", AM_STD::formatText("ModalMessage%sLabel", button.role), "0 0 64 20", name,
                            {"none", "defaultText"},
                            {{"labeltext", button.label}, {"parentLabel", "yes"}, {"clickThrough", "yes"}});
        x += 72;
    }
    return text;
}

/// Labels break lines at blanks, and long paths have none.
std::string breakPaths(AM_Context* context, std::string text) {
    static constexpr float k_LineWidth = 250; // less than the label has
    // A slash is a place to break only if it lies beyond start. One that begins a word, or is left
    // over from an earlier word, doesn't count.
    size_t start = 0, slash = 0;              // of the line; where it can end
    // Goes one past the last character, so that the last word is measured as if a blank followed
    // it.
    for (size_t i = 0; i <= text.size(); ++i) {
        const bool isEnd = i == text.size() || text[i] == ' ';
        if (!isEnd && text[i] != '/')
            continue;
        // Once the piece from start to here is too wide, the line ends at the slash before. A
        // piece without such a slash stays whole, however wide it is.
        if (slash > start && OverlayStyle::measure(context, text.substr(start, i + 1 - start)) > k_LineWidth) {
            // In "ab/cd/ef", if "ab/cd/" is too wide at i = 5, the break goes in at 3, behind the
            // slash at 2. The next line then starts at 4 and the current slash has moved to 6,
            // which is why i goes up as well.
            text.insert(slash + 1, 1, '\n');
            start = slash + 2;
            ++i;
        }
        (isEnd ? start : slash) = isEnd ? i + 1 : i;
    }
    return text;
}

// Has the context really wrap the text, under an empty clip so that nothing is painted, and takes
// the height that comes back.
float getTextHeight(AM_Context* context, const std::string& text) {
    if (!context)
        return k_LineHeight;
    OverlayStyle::measure(context, text); // chooses the font
    context->pushClip();
    context->clipTo({});
    static constexpr float k_Most = 300;
    const float height = context->drawTextWrapped(text, {0, 0, k_TextWidth, k_Most}, 0, k_LineHeight);
    context->popClip();
    // At least one line, so that init never hands makeRoom a negative height.
    return std::max(height, k_LineHeight);
}

// Shared by the skins with two and three buttons. The label holds only until init writes
// getConfirmButtonText() over it.
constexpr BoxButton k_Confirm = {"Confirm", "Yes", "6D6D4343"};

} // namespace

// Each skin is made on first use and then kept, so the returned reference stays valid.
// hasDisagreeButton is tested first because its skin contains the abort button as well.
const std::string& AM_ModalMessageBoxLayout::getSkinText() const {
    static const std::string one = makeSkin({{"Confirm", "OK", "6D6D4343"}});
    static const std::string two = makeSkin({{"Abort", "Cancel", "6D6D4143"}, k_Confirm});
    static const std::string three =
        makeSkin({{"Abort", "Abort", "6D6D4143"}, {"Disagree", "No", "6D6D4443"}, k_Confirm});
    return hasDisagreeButton ? three : hasAbortButton ? two : one;
}

// The flags are abort, then disagree. A box keeps a reference to its layout, not a copy, so a
// layout has to outlive its boxes, as these static ones do.
const AM_ModalMessageBoxLayout AM_ModalMessageBoxLayout::confirm = {false, false};
const AM_ModalMessageBoxLayout AM_ModalMessageBoxLayout::confirmAndAbort = {true, false};
const AM_ModalMessageBoxLayout AM_ModalMessageBoxLayout::confirmAbortAndDisagree = {true, true};

// --- The box

AM_View_BaseModalMessageBox::AM_View_BaseModalMessageBox(std::string title, std::string message,
                                                         std::string confirmText,
                                                         const AM_ModalMessageBoxLayout& layout, AM_ViewMan& viewMan)
    : layout(layout), title(std::move(title)), message(std::move(message)), confirmText(std::move(confirmText)),
      viewMan(viewMan) {}

bool AM_View_BaseModalMessageBox::find(const char* name, ControlRef<AM_ViewControl>& part) {
    part = viewMan.findControl(name);
    if (!part)
        AM_STD::debugLog("Error! AM_View_BaseModalMessageBox::init can't find %s", name);
    return static_cast<bool>(part);
}

bool AM_View_BaseModalMessageBox::findLabel(const char* name, ControlRef<AM_ViewControl>& part,
                                            const std::string& text) {
    if (!find(name, part))
        return false;
    part->setText(text);
    return true;
}

// Builds the box anew on each call, so the room made for an earlier message doesn't add up.
bool AM_View_BaseModalMessageBox::init() {
    viewMan.getModalBlockerPane();
    bool complete = find("ModalMessageBlockerPane", blockerPane);
    if (complete) {
        // The new skin uses the same names. The old box has to go first, or the lookups below
        // could find its parts instead of the new ones.
        if (AM_ViewControl* old = viewMan.findControl("ModalMessageBoxPane")) {
            old->unlink();
            delete old;
        }
        viewMan.attachToPlaceholder(getSkinText(), false, "ModalMessageBlockerPane");
    }
    // &= doesn't stop at the first failure, so every missing part gets its own line in the log.
    complete &= find("ModalMessageBoxPane", boxPane);
    if (layout.hasAbortButton) {
        complete &= find("ModalMessageAbortButton", abortButton);
        complete &= findLabel("ModalMessageAbortLabel", abortLabel, getAbortButtonText());
    }
    complete &= find("ModalMessageConfirmButton", confirmButton);
    if (layout.hasDisagreeButton) {
        complete &= find("ModalMessageDisagreeButton", disagreeButton);
        complete &= findLabel("ModalMessageDisagreeLabel", disagreeLabel, getDisagreeButtonText());
    }
    complete &= findLabel("ModalMessageConfirmLabel", confirmLabel, getConfirmButtonText());
    complete &= findLabel("ModalMessageHeadlineLabel", headlineLabel, getTitle());
    const std::string text = breakPaths(viewMan.getContext(), getMessage());
    // Leaving here matters for the two calls below: they use the pane and some of the labels
    // without a null check.
    if (!findLabel("ModalMessageMessageLabel", messageLabel, text) || !complete)
        return false;
    // The skin has room for one line. For a text 48 high, 32 are added and the pane grows from 84
    // to 116.
    makeRoom(getTextHeight(viewMan.getContext(), text) - k_LineHeight);
    adoptSkin();
    return true;
}

/// For more lines than one.
void AM_View_BaseModalMessageBox::makeRoom(float height) {
    for (AM_ViewControl* const part : {boxPane.get(), messageLabel.get()}) {
        AM_Rect bounds = part->getBounds();
        bounds.height += height;
        part->setBounds(bounds);
    }
    // Buttons that the layout lacks are null. The button labels need no move of their own, since
    // the skin places them inside the buttons at 0 0.
    for (AM_ViewControl* const button : {abortButton.get(), disagreeButton.get(), confirmButton.get()})
        if (button)
            button->moveBy(0, height);
}

/// Colours and faces that not every skin has.
void AM_View_BaseModalMessageBox::adoptSkin() {
    // Without the button or the face nothing happens, and the face set before stays.
    const auto setFace = [this](AM_ViewControl* button, const char* name) {
        if (AM_Graphic* const face = viewMan.findGraphic(name); button && face)
            button->setGraphic(face, 0);
    };
    const auto setTextColour = [this](AM_ViewControl& label, const char* name) {
        if (AM_Colour* const colour = viewMan.findColour(name))
            label.setColour(colour, 1);
    };
    // The common face goes on first, and "raised" and "chosen" replace it where the skin has them.
    // In the other order it would cover them.
    for (AM_ViewControl* const part : {boxPane.get(), abortButton.get(), disagreeButton.get(), confirmButton.get()})
        setFace(part, "defaultRoundRect");
    setFace(abortButton.get(), "raised");
    setFace(disagreeButton.get(), "raised");
    setFace(confirmButton.get(), "chosen");
    setTextColour(*confirmLabel, "value");
    setTextColour(*messageLabel, "soft");
}

void AM_View_BaseModalMessageBox::show() {
    viewMan.getModalBlockerPane(); // gets the size that the skin has now
    if (!blockerPane || !boxPane)
        return;
    // Read only now that the blocker has its current size. In a blocker of 800 by 600 at 0 0, a
    // box of 290 by 84 goes to 255, 258.
    const AM_Rect blocker = blockerPane->getBounds(), box = boxPane->getBounds();
    boxPane->show();
    boxPane->moveTo({blocker.x + (blocker.width - box.width) / 2, blocker.y + (blocker.height - box.height) / 2},
                    false);
    for (const ControlRef<AM_ViewControl>* part : {&confirmButton, &confirmLabel, &headlineLabel, &messageLabel,
                                                   &abortButton, &abortLabel, &disagreeButton, &disagreeLabel})
        if (*part)
            (*part)->show();
    blockerPane->show();
    if (blockerPane->getOrderLevel() != 0) {
        // On top again, so that it gets the pointer before every other control.
        viewMan.removeFromControlOrder(blockerPane.get());
        viewMan.addToControlOrder(blockerPane.get());
    }
}

// Hides just the blocker, to which the box is attached, and leaves done as it is; dismiss sets
// that too.
void AM_View_BaseModalMessageBox::close() {
    if (!blockerPane)
        return;
    blockerPane->hide();
    if (blockerPane->getOrderLevel() != 0)
        viewMan.removeFromControlOrder(blockerPane.get());
}

void AM_View_BaseModalMessageBox::dismiss() {
    close();
    done = true;
}

// --- The boxes with one button

AM_View_SimpleMessageBox::AM_View_SimpleMessageBox(AM_ViewMan& viewMan, std::string title, std::string message)
    : AM_View_BaseModalMessageBox(std::move(title), std::move(message), "OK", AM_ModalMessageBoxLayout::confirm,
                                  viewMan) {}

void AM_View_SimpleMessageBox::onConfirmButtonClicked() {
    done = true;
    AM_STD::debugLog("onConfirmButtonClicked");
}

void AM_View_SimpleMessageBox::onAbortButtonClicked() {
    done = true;
    AM_STD::debugLog("onAbortButtonClicked");
}

// Unlike the other two this leaves done unset. The confirm layout has no such button.
void AM_View_SimpleMessageBox::onDisagreeButtonClicked() {
    AM_STD::debugLog("onDisagreeButtonClicked");
}

// The text has no slash, so breakPaths leaves it unchanged and the label wraps it at its blanks
// and line ends.
AM_View_BaseLatencyEmergencyMessageBox::AM_View_BaseLatencyEmergencyMessageBox(AM_ViewMan& viewMan)
    : AM_View_SimpleMessageBox(
          viewMan, "Base Latency Reset",
          "'Base Latency' was reset to the default setting of '16 samples' due to your host sending irregular buffer "
          "sizes.\n\nFor more information refer to the manual section Configuration > Audio > Base Latency\n") {}
