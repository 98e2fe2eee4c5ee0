/*
 * Builds the editor's dialogs as Dialog::Content values and opens them on the overlays, each with
 * a callback that acts on the answer. Text entry alone keeps state between the calls:
 * startTextInput stores textInput, the dialog's callback puts the confirmed text into it, and
 * endTextInput moves it out and sends it to the control. Closing the overlays can therefore run
 * code of this class, which makes the order of closing and of setting or resetting textInput
 * matter.
 */
#include "bridge/ViewInterface.h"
#include "editor/core/Desktop.h"
#include "editor/core/Dialog.h"
#include "editor/core/MessageBox.h"
#include "editor/core/Overlay.h"
#include "editor/core/TextEntry.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"

static constexpr int k_Ok = 1;
static constexpr size_t k_MaxPresetName = 255;

static std::vector<Dialog::Button> okAndCancel() {
    return {{"Cancel", Dialog::cancelled}, {"OK", k_Ok}};
}

void AM_ViewMan::openDialog(std::unique_ptr<Dialog> dialog) {
    overlays->openDialog(std::move(dialog));
    // The focus moves after the dialog is open, so that typed keys reach it; without a desktop
    // there is no focus to take.
    if (desktop)
        desktop->takeKeyboardFocus();
}

void AM_ViewMan::startTextInput(AM_ViewControl* control, int maxBytes, std::string_view text, int tag,
                                bool severalLines, std::string_view explanation, bool isKept) {
    if (!control)
        return;
    overlays->closeAll(); // what is open answers first
    // Set only after closeAll, because the answer of an earlier entry runs endTextInput, which
    // would move this new input away.
    textInput = std::make_unique<AM_TextInput>(AM_TextInput{control, maxBytes, std::string(text), tag, severalLines});

    Dialog::Content content;
    content.title = "Enter Text";
    if (!explanation.empty())
        content.lines.emplace_back(explanation);
    content.field.emplace(std::string(text), maxBytes, severalLines);
    content.fieldLines = severalLines ? 6 : 1;
    content.buttons = okAndCancel();
    content.defaultButton = 1;
    // Leaving the dialog without pressing a button counts as OK for isKept and as "Cancel"
    // otherwise.
    content.answerWhenLeft = isKept ? k_Ok : Dialog::cancelled;
    const AM_Rect bounds = control->getBounds();
    openDialog(std::make_unique<Dialog>(*this, std::move(content), AM_Point{bounds.x, bounds.y},
                                        [this](int answer, const std::string& entered) {
                                            textConfirmed = answer == k_Ok;
                                            // soundReplaced may already have reset textInput when
                                            // this answer arrives.
                                            if (textConfirmed && textInput)
                                                textInput->text = entered;
                                            // Runs after "Cancel" too: the control then receives
                                            // the text it started with, and textConfirmed tells
                                            // the two cases apart.
                                            endTextInput();
                                        }));
}

void AM_ViewMan::endTextInput() {
    // Moving the input out first leaves the member free in case the control starts another entry
    // while it handles the message, and makes a second call return early.
    const std::unique_ptr<AM_TextInput> input = std::move(textInput);
    if (!input || !input->control)
        return;
    gesture.endAll();
    const GestureScope typing(gesture, "Change Parameter", input->control.get());
    // The undo state has to be taken before the message below, which lets the control change its
    // text.
    if (input->control->isInEditMode())
        addSettingsUndo(*input->control, "text");
    // The text belongs to the local input, so the pointer is valid only during this call.
    input->control->receiveMessage(this, AM_Message_TextInputEnded, input->tag, input->text.data());
}

void AM_ViewMan::abortTextInput() {
    AM_STD::debugLog("AM_ViewMan::abortTextInput called");
    if (textInput)
        overlays->closeAll();
}

/// A control would store its text with the new sound, also the old one after "Cancel", so it hears of no end.
void AM_ViewMan::soundReplaced() {
    // With textInput gone before the dialog closes, its callback still runs, but endTextInput
    // finds nothing and returns before it reaches the control.
    textInput.reset();
    overlays->closeAll();
}

void AM_ViewMan::openSavePresetDialog(const char* module) {
    viewInterface.selectModule(module);
    AM_STD::debugLog("NO META DATA");

    Dialog::Content content;
    content.title = "Save Preset";
    // The dialog outlives this call, so the module name is copied into the lambda. A null module
    // is held as an empty string and turned back into null for the call.
    content.liveLine = [this, list = std::string(module ? module : "")](const std::string& typed) {
        return "Folder: " + viewInterface.getSaveFolderName(typed, list.empty() ? nullptr : list.c_str());
    };
    content.lines = {"Enter Presetname"};
    content.field.emplace(viewInterface.isPresetNamed(module) ? viewInterface.getPresetDisplayName(module) : "untitled",
                          k_MaxPresetName, false);
    content.buttons = okAndCancel();
    content.defaultButton = 1;
    openDialog(std::make_unique<Dialog>(*this, std::move(content), std::nullopt,
                                        [this](int answer, const std::string& entered) {
                                            // OK with an empty name saves nothing, just like
                                            // "Cancel".
                                            if (answer == k_Ok && !entered.empty())
                                                viewInterface.saveCurrentPreset(entered, false);
                                        }));
}

void AM_ViewMan::askOverwritePreset(std::string_view, std::function<void(int)> answer) {
    Dialog::Content content;
    content.title = "Preset exists";
    content.lines = {"A preset with that filename already exists!", "What do you want me to do?"};
    // The callback gets these numbers unchanged: 1 for a backup, 2 for overwriting,
    // Dialog::cancelled for neither.
    content.buttons = {{"Backup + Save", 1}, {"Cancel", Dialog::cancelled}, {"Overwrite", 2}};
    content.isModal = true;
    openDialog(
        std::make_unique<Dialog>(*this, std::move(content), std::nullopt,
                                 [answer = std::move(answer)](int chosen, const std::string&) { answer(chosen); }));
}

void AM_ViewMan::askDeleteMidiAssignments() {
    Dialog::Content content;
    content.title = "Delete all MIDI assignments?";
    content.buttons = {{"Cancel", Dialog::cancelled}, {"Delete", k_Ok}};
    content.defaultButton = 1;
    content.isModal = true;
    openDialog(
        std::make_unique<Dialog>(*this, std::move(content), std::nullopt, [this](int answer, const std::string&) {
            if (answer == k_Ok)
                clearAllMidiAssignments();
        }));
}

void AM_ViewMan::queueMessageBox(std::unique_ptr<AM_View_IModalMessageBox> box) {
    // A null box is dropped here, so the queue holds none.
    if (box)
        messageBoxQueue.push_back(std::move(box));
}
