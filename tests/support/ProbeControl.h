/*
 * Records what the view code does to a control, so that a test can compare the order of calls as
 * one text. The press, drag and drop handlers append words to `calls`, which take joins and
 * empties; drags and the wheel change port 0 through step. getTypesWithProbe lists the probe
 * beside the product's types, so that an editor made with them knows it too.
 */
#pragma once

#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "support/EditorFixture.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

/// A control that does little and remembers what happens to it: "Probe". A drag upwards raises its value by one a unit,
/// and so does a notch of the wheel.
class ProbeControl final : public AM_ViewControl {
public:
    static constexpr int kinds[] = {AM_Param_Integer, AM_Param_Continuous};
    static constexpr AM_ControlPortDescriptor ports[] = {{0, "Value", kinds}, {1, "Second", kinds}};
    static constexpr const char* colourSlots[] = {"Probe"};

    ProbeControl(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
        ControlSetup setup;
        setup.ports = ports;
        setup.colours = colourSlots;
        setupControl(setup);
    }

    // The address serves as the type's identity: getControlType returns the same object that
    // getTypesWithProbe lists.
    inline static const AM_ControlTypeInfo typeInfo{"Probe", 20, 20, 0, createControlOf<ProbeControl>};
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    bool mouseDown(AM_Point point, int) override {
        last = point;
        calls.push_back("down");
        // Both members are copied before the action runs. Once it has deleted the control,
        // takesPress can't be read any more, and without the local copy the running function would
        // be destroyed along with onPress.
        const bool isTaken = takesPress;
        if (const std::function<void()> action = onPress)
            action(); // it may delete this control
        return isTaken;
    }
    void mouseDrag(AM_Point point) override {
        calls.push_back("drag");
        // y grows downwards, so a move from 50 to 47 gives +3. `last` has to follow afterwards, or
        // the next drag would count this distance again.
        step(last.y - point.y);
        last = point;
    }
    void mouseUp(AM_Point) override { calls.push_back("up"); }
    void mouseDoubleClick(AM_Point, int) override {
        calls.push_back("double");
        setPortValue(0, getMinValue(0));
    }
    void mouseWheel(int steps, int) override { step(static_cast<float>(steps)); }
    bool setValueFromText(int key, int) override {
        keys.push_back(key);
        return key == AM_Key_Enter;
    }
    bool mouseDragEnter(AM_Point, int, int) override {
        calls.push_back("enter");
        return true;
    }
    void mouseDragLeave() override { calls.push_back("leave"); }
    bool mouseDragDrop(AM_Point, int, int, int size, const char* data) override {
        calls.push_back("drop " + std::string(data, size));
        return true;
    }
    void mouseDragDropFinished(float) override { calls.push_back("finished"); }
    void draw(AM_Context& context) override {
        ++draws;
        context.setPaintColour(getColour(0));
        context.fillRect(getBounds());
    }

    /// What happened since the last call: "down drag up"
    std::string take() {
        std::string text;
        // The exchange empties the list while handing it over, so a second call right afterwards
        // gives an empty text.
        for (const std::string& call : std::exchange(calls, {}))
            text += (text.empty() ? "" : " ") + call;
        return text;
    }

    bool takesPress = true;
    std::function<void()> onPress;
    AM_Point last{};
    int draws = 0;
    std::vector<int> keys;

private:
    void step(float amount) { setPortValue(0, getValue(0) + amount); }

    std::vector<std::string> calls;
};

/// The product's types and the probe.
inline EditorTypes getTypesWithProbe() {
    // Static, so that the list is built once, on the first call, and outlives the returned
    // EditorTypes.
    static const std::vector<const AM_ControlTypeInfo*> controls = [] {
        const auto product = getEditorTypes().controls;
        std::vector<const AM_ControlTypeInfo*> list(product.begin(), product.end());
        list.push_back(&ProbeControl::typeInfo);
        return list;
    }();
    return {controls, getEditorTypes().graphics};
}
