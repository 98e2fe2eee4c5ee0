#pragma once

#include <functional>
#include <string>
#include <string_view>

/// What the view interface asks of the open editor, always on the editor's thread.
class EditorClient {
public:
    virtual void requestInterfaceUpdate() = 0; // every parameter is sent again on the next tick
    virtual void scheduleModulatorActivityUpdate(bool all) = 0;
    virtual void announcePresetName() = 0;
    virtual void soundReplaced() = 0; // what the user was asked about the former one ends as "Cancel" does
    virtual void setHighlightedName(std::string_view name) = 0; // of a page: "#page2"
    virtual void setGraphicsValue(float value) = 0;             // of the LED
    virtual void showInfo(int index, int state, std::string_view owner, std::string_view title,
                          std::string_view info) = 0;
    virtual void clearMidiLearnTargets() = 0;

    /// To all objects of the editor that the mask reaches (AM_TypeFlag, AM_Message).
    virtual void sendToObjects(int typeMask, int message, int value, void* data) = 0;
    /// A message of the engine for the editor itself.
    virtual void receiveCom(const char* subject, const char* body) = 0;
    /// The same for the object of that name, if there is one.
    virtual void passCom(std::string_view name, const char* subject, const char* body) = 0;

    virtual bool isUndoOpen() const = 0;
    virtual void addPresetUndo() = 0; // the whole sound and the preset's name, as the step "preset"
    virtual void validateUndo() = 0;  // closes the open step
    virtual void flushUndoHistory() = 0;

    /// Answers 0 to leave the file alone, 1 to keep a copy of it, 2 to overwrite it.
    virtual void askOverwritePreset(std::string_view name, std::function<void(int)> answer) = 0;
    virtual void showMessageBox(const std::string& title, const std::string& text) = 0;

protected:
    ~EditorClient() = default;
};
