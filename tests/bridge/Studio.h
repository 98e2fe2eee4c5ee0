/*
 * Sets up the instrument without a plug-in host or a window, so that a test can drive it and read
 * back what it reported. Studio owns an engine, a host, an editor and a view and builds them in
 * that order: the host initialises the engine, the view is made on the host, and the view is then
 * set up with the editor. Parameter calls from the engine end up in the change marks, while host
 * edits and editor calls become text, flags or counters to compare. TestControl stands apart and
 * records what its port's owner is given.
 */
#pragma once

#include "bridge/ChangeMarks.h"
#include "bridge/ControlPort.h"
#include "bridge/EditorClient.h"
#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"
#include "foundation/Format.h"
#include "instrument/Quillane.h"
#include "model/Object.h"
#include "model/ParamInfo.h"
#include "support/CapturedLog.h"
#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

#include <string>
#include <vector>

using Strings = std::vector<std::string>;

/// A host that starts the engine and keeps what the plug-in tells it.
class TestHost final : public EditorHost {
public:
    // The name engine means the constructor's argument here, so it can be used although marks is
    // declared, and thus built, before the member reference. The comma operator runs init first
    // and then passes the parameter count to marks. The callback is registered last, when marks
    // already exists.
    explicit TestHost(AM_AudioMan& engine) : marks((engine.init(), engine.getNumParameters())), engine(engine) {
        engine.setHostCallback(
            [](int type, int value, void* self) {
                auto& host = *static_cast<TestHost*>(self);
                if (type == k_HostCall_Parameter)
                    host.marks.markParameter(value);
            },
            this);
    }
    // The engine holds a raw pointer to this host. In Studio the engine outlives the host, so
    // without this call it would keep a dangling pointer.
    ~TestHost() { engine.setHostCallback(nullptr, nullptr); }

    AM_AudioMan* getAudioMan() override { return &engine; }
    ChangeMarks* getChangeMarks() override { return &marks; }
    // The caller owns the result, which is separate from the engine this host was given and has
    // not had init called on it.
    std::unique_ptr<AM_AudioMan> createEngine() override { return std::make_unique<Quillane_AudioMan>(k_QuillaneCode); }
    void beginEdit(int parameter) override { edits.push_back("begin " + std::to_string(parameter)); }
    // The text is stored before onEdit runs, so the hook already finds it in edits. Parameter 3 at
    // 0.5 gives "3 to 0.50".
    void setParameterAutomated(int parameter, float value) override {
        edits.push_back(AM_STD::formatText("%d to %.2f", parameter, value));
        if (onEdit)
            onEdit();
    }
    void endEdit(int parameter) override { edits.push_back("end " + std::to_string(parameter)); }
    void resize(int width, int height) override { size = std::to_string(width) + "x" + std::to_string(height); }
    std::string getProgramName() override { return programName; }
    void storeProgramName(const char* name) override { programName = name; }

    ChangeMarks marks;
    Strings edits;
    std::function<void()> onEdit;
    std::string size, programName;

private:
    AM_AudioMan& engine;
};

/// An editor without a window. It keeps what it is told to show.
class TestEditor final : public EditorClient {
public:
    void requestInterfaceUpdate() override { ++updates; }
    void scheduleModulatorActivityUpdate(bool) override {}
    void announcePresetName() override { ++announcements; }
    void soundReplaced() override {}
    void setHighlightedName(std::string_view name) override { page = name; }
    void setGraphicsValue(float value) override { led = value; }
    void showInfo(int, int, std::string_view owner, std::string_view title, std::string_view text) override {
        info = std::string(owner).append("|").append(title).append("|").append(text);
    }
    void clearMidiLearnTargets() override {}
    // The message decides what data points to: a bool to fill in for AM_Message_AskShowJunk,
    // otherwise null or zero-terminated text. The question is answered but not recorded. Mask 16,
    // message 3, value 0 and null data give "10 3 0 -", as the mask is written in hex. onMessage
    // runs in both cases, after the recording.
    void sendToObjects(int typeMask, int message, int value, void* data) override {
        if (message == AM_Message_AskShowJunk)
            *static_cast<bool*>(data) = showsJunk;
        else
            messages.push_back(AM_STD::formatText("%x %d %d %s", typeMask, message, value,
                                                  data ? static_cast<const char*>(data) : "-"));
        if (onMessage)
            onMessage(message);
    }
    void receiveCom(const char* subject, const char* body) override { passCom("ViewMan", subject, body); }
    void passCom(std::string_view name, const char* subject, const char* body) override {
        messages.push_back(std::string(name) + ": " + subject + " " + body);
    }
    bool isUndoOpen() const override { return undoOpen; }
    void addPresetUndo() override { undoOpen = true; }
    // Closing a step is what counts it; addPresetUndo only opens one. Flushing clears the count
    // but leaves undoOpen as it is.
    void validateUndo() override {
        undoOpen = false;
        ++undoSteps;
    }
    void flushUndoHistory() override { undoSteps = 0; }
    // Nothing is answered here. The test calls reply when it wants to, and a second question
    // replaces the first reply although both names stay in questions.
    void askOverwritePreset(std::string_view name, std::function<void(int)> answer) override {
        questions.emplace_back(name);
        reply = std::move(answer);
    }
    void showMessageBox(const std::string& title, const std::string& text) override {
        boxes.push_back(title + ": " + text);
    }

    /// What came since the last call.
    Strings take() { return std::exchange(messages, {}); }

    int updates = 0, announcements = 0, undoSteps = 0;
    std::string page, info;
    float led = -1;
    bool showsJunk = false, undoOpen = false;
    Strings messages, questions, boxes;
    std::function<void(int)> reply;
    std::function<void(int)> onMessage;
};

/// A control with one port.
class TestControl final : public PortOwner {
public:
    static constexpr int kinds[] = {AM_Param_Integer, AM_Param_Continuous};
    static constexpr AM_ControlPortDescriptor descriptor{0, "Value", kinds};

    // The port points back at this object, so the control has to stay where it was built. The
    // descriptor is static and outlives every port.
    TestControl() {
        port.descriptor = &descriptor;
        port.owner = this;
    }
    void setParameterValue(int, const AM_ParameterValue& newValue) override {
        value = newValue;
        ++deliveries;
    }
    void showParameterValue(int, const AM_ParameterValue& newValue) override { shown = newValue.number(); }

    AM_ControlPort port;
    AM_ParameterValue value;
    float shown = -1000;
    int deliveries = 0;
};

/// The instrument in folders of its own, with a host and an editor.
struct Studio {
    // Messages sent during setup and preset loading are thrown away at the end, so a test's first
    // take returns only what it caused itself. The other records of the editor are not reset. The
    // argument must not be null, as its first character is read.
    explicit Studio(const char* presets = "") {
        editor.take();
        view.setupPageParameters(editor);
        if (*presets)
            view.getPatchLocation(presets, 0);
        editor.take();
    }

    // An unknown name ends the test case at the REQUIRE, so info is never null below it.
    int find(const char* module, const char* parameter) {
        const AM_ParamInfo* const info = view.findParameter(module, parameter);
        BOOST_REQUIRE_MESSAGE(info, module << ':' << parameter);
        return info->ParamID;
    }
    float get(const char* module, const char* parameter) {
        return engine.getParameterValue(find(module, parameter), false);
    }
    void set(const char* module, const char* parameter, float value) {
        engine.setParameterValue(find(module, parameter), value, false);
    }
    // Takes the text from the view, while get reads the number straight from the engine.
    std::string getText(const char* parameter) { return view.getParameterValue(find("PCore", parameter)).text(); }

    // The order of these four matters: each is built from ones above it, and destruction runs from
    // the view back to the engine.
    Quillane_AudioMan engine{k_QuillaneCode};
    TestHost host{engine};
    TestEditor editor;
    AM_View_Interface view{host};
};
