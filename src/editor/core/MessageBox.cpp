#include "editor/core/MessageBox.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

static constexpr uint32_t k_AllLayers = 0xFFFFFFFF;

// --- The skin of a box

namespace {

struct BoxButton {
    const char* role; // "Confirm": part of its name
    const char* bounds;
    const char* labelBounds; // inside the button
    const char* label;
    const char* command;
};

struct BoxSkin {
    const char* bounds;
    const char* colour;
    const char* titleBarBounds; // null without one
    const char* headlineBounds;
    const char* messageBounds;
    std::vector<BoxButton> buttons;
};

using Property = std::pair<const char*, const char*>; // name and value

std::string makeControl(const char* type, const std::string& name, const char* bounds, const std::string& parent,
                        const std::vector<const char*>& colours, const std::vector<Property>& properties) {
    std::string text =
        AM_STD::formatText("\nCONTROL type='%s' name='%s' bounds='%s' parent='%s'", type, name, bounds, parent);
    const char* const control = name.c_str();
    for (size_t i = 0; i < colours.size(); i++)
        text += AM_STD::formatText("\nPROPERTY control='%s' name='colours' id='%d' value='%s'", control, i, colours[i]);
    text += AM_STD::formatText("\nPROPERTY control='%s' name='graphics' id='0' value='none'", control);
    for (const auto& [property, value] : properties)
        text += AM_STD::formatText("\nPROPERTY control='%s' name='%s' id='0' value='%s'", control, property, value);
    return text;
}

std::string makeSkin(const BoxSkin& skin) {
    static const std::string box = "ModalMessageBoxPane";
    const std::vector<Property> pane = {{"BlendMode", "normal"}, {"Radius", "12.00"}, {"isAboveOverlays", "NO"}};
    std::string text =
        makeControl("Pane", box, skin.bounds, "*placeholder*", {skin.colour, "none", "none", "none"}, pane);
    if (skin.titleBarBounds)
        text += makeControl("Pane", "Pane 5891", skin.titleBarBounds, box, {"orange", "none", "none", "none"}, pane);
    text += makeControl("Label", "ModalMessageHeadlineLabel", skin.headlineBounds, box, {"none", "white"},
                        {{"labeltext", "headline"}, {"FontSize", "18.00"}, {"clickThrough", "yes"}});
    text += makeControl("Label", "ModalMessageMessageLabel", skin.messageBounds, box, {"none", "white"},
                        {{"labeltext", "this is an important message"},
                         {"fitTextToRect", "yes"},
                         {"FontSize", "12.00"},
                         {"FontAlignment", "0"},
                         {"FontVAlignment", "0"}});
    for (const BoxButton& button : skin.buttons) {
        const std::string name = AM_STD::formatText("ModalMessage%sButton", button.role);
        text += makeControl("Button On-Off", name, button.bounds, box, {"none", "greyA0", "none", "none", "none"},
                            {{"ActionID", button.command}});
        for (const int slot : {1, 2, 3})
            text += AM_STD::formatText("\nPROPERTY control='%s' name='graphics' id='%d' value='none'", name, slot);
        text += makeControl(
            "Label", AM_STD::formatText("ModalMessage%sLabel", button.role), button.labelBounds, name,
            {"none", "trans white"},
            {{"labeltext", button.label}, {"parentLabel", "yes"}, {"clickThrough", "yes"}, {"FontSize", "14.00"}});
    }
    return text;
}

} // namespace

const std::string& AM_ModalMessageBoxLayout::getSkinText() const {
    static const std::string one = makeSkin({"168 98 290 220",
                                             "grey40",
                                             "0 0 290 34",
                                             "10 2 270 30",
                                             "15 56 265 115",
                                             {{"Confirm", "75 180 140 30", "22 5 96 20", "OK", "6D6D4343"}}});
    static const std::string two = makeSkin({"96 77 290 220",
                                             "grey40",
                                             "0 0 290 40",
                                             "10 5 270 30",
                                             "15 56 265 115",
                                             {{"Abort", "10 180 160 30", "5 5 150 20", "Cancel", "6D6D4143"},
                                              {"Confirm", "180 180 100 30", "5 5 90 20", "Yes", "6D6D4343"}}});
    static const std::string three = makeSkin({"342 153 298 226",
                                               "defaultBackground",
                                               nullptr,
                                               "10 5 278 30",
                                               "15 46 268 110",
                                               {{"Abort", "19 164 86 40", "5 10 76 20", "Abort", "6D6D4143"},
                                                {"Disagree", "115 164 78 41", "5 10 68 20", "No", "6D6D4443"},
                                                {"Confirm", "202 163 82 42", "5 11 72 20", "Yes", "6D6D4343"}}});
    return hasDisagreeButton ? three : hasAbortButton ? two : one;
}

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
    part->setProperty("labeltext", 0, text);
    return true;
}

bool AM_View_BaseModalMessageBox::init() {
    viewMan.getModalBlockerPane();
    bool complete = find("ModalMessageBlockerPane", blockerPane);
    if (complete) {
        if (AM_ViewControl* old = viewMan.findControl("ModalMessageBoxPane")) {
            old->unlink();
            delete old;
        }
        viewMan.attachToPlaceholder(getSkinText(), false, "ModalMessageBlockerPane");
    }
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
    return findLabel("ModalMessageMessageLabel", messageLabel, getMessage()) && complete;
}

void AM_View_BaseModalMessageBox::show() {
    viewMan.getModalBlockerPane(); // gets the size that the skin has now
    if (!blockerPane || !boxPane)
        return;
    const AM_Rect blocker = blockerPane->getBounds(), box = boxPane->getBounds();
    boxPane->setVisibleInLayers(true, k_AllLayers, false);
    boxPane->moveTo({blocker.x + (blocker.width - box.width) / 2, blocker.y + (blocker.height - box.height) / 2},
                    false);
    for (const ControlRef<AM_ViewControl>* part : {&confirmButton, &confirmLabel, &headlineLabel, &messageLabel,
                                                   &abortButton, &abortLabel, &disagreeButton, &disagreeLabel})
        if (*part)
            (*part)->setVisibleInLayers(true, k_AllLayers, false);
    blockerPane->setVisibleInLayers(true, k_AllLayers, false);
    if (blockerPane->getOrderLevel() != 0) {
        // On top again, so that it gets the pointer before every other control.
        viewMan.removeFromControlOrder(blockerPane.get());
        viewMan.addToControlOrder(blockerPane.get());
    }
}

void AM_View_BaseModalMessageBox::close() {
    if (!blockerPane)
        return;
    blockerPane->setVisibleInLayers(false, k_AllLayers, false);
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

void AM_View_SimpleMessageBox::onDisagreeButtonClicked() {
    AM_STD::debugLog("onDisagreeButtonClicked");
}

AM_View_BaseLatencyEmergencyMessageBox::AM_View_BaseLatencyEmergencyMessageBox(AM_ViewMan& viewMan)
    : AM_View_SimpleMessageBox(
          viewMan, "Base Latency Reset",
          "'Base Latency' was reset to the default setting of '16 samples' due to your host sending irregular buffer "
          "sizes.\n\nFor more information refer to the manual section Configuration > Audio > Base Latency\n") {}
