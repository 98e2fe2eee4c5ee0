/*
 * Plays tables of gestures on a control and checks what each one leaves behind. For every row
 * checkGestures sets the parameter, builds a new skin with showControl, lets makeGesture act on
 * "C", then compares parameter, undo history and host log with the row. connectPorts stands apart
 * and writes connection lines for a control that is already shown. The editor is shared by all
 * rows, so its history and log are emptied before a gesture is counted.
 */
#pragma once

#include "support/EditorFixture.h"

#include <algorithm>
#include <boost/test/unit_test.hpp>
#include <cmath>
#include <string>
#include <string_view>

// A control in an empty skin, and what a user does with it: a table of gestures and what comes of them.

inline constexpr std::string_view k_EmptySkin =
    "CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root' layerMask='1'\n";

// --- What a user does, and what comes of it

struct GestureRow {
    const char* type;
    const char* port;
    const char* parameter;  // "VCF0:Cut"
    const char* properties; // lines of the skin for the control "C"
    float before;
    const char* gesture; // "drag 0 -20", "fine 0 -20", "wheel 3", "click", "menu", "double", "type 12.5"
    float after;
    int undoSteps, hostGestures;
};

// A gesture starts in the middle of the 40 x 40 units, so "drag 0 -20" ends on the edge.
inline std::string getSkinWith(std::string_view type) {
    return std::string(k_EmptySkin) + "CONTROL type='" + std::string(type) +
           "' name='C' bounds='100 100 40 40' parent='Skin' layerMask='1'\n";
}

/// Shows one control "C" of 40 x 40 units in an empty skin, its ports connected by the lines.
inline AM_ViewControl& showControl(EditorFixture& editor, std::string_view type, const std::string& lines = {}) {
    editor.viewMan().clearSetup();
    editor.viewMan().flushUndoHistory();
    editor.addSkin(getSkinWith(type) + lines);
    // An unknown type leaves no "C" behind; this message names the type, which the one from find()
    // would not.
    if (!editor.viewMan().findControl("C"))
        throw std::runtime_error("skins can't name a " + std::string(type));
    return editor.find("C");
}

/// Connects every port to a parameter that it accepts.
inline std::string connectPorts(EditorFixture& editor, AM_ViewControl& control) {
    // The lines are only returned, and the caller has to add them to the skin. A port that no
    // parameter fits gets no line.
    std::string lines;
    for (int port = 0; port < control.getNumPorts(); ++port) {
        const std::span<const int> kinds = control.getPortDescriptor(port)->kinds;
        for (int i = 0; i < editor.engine.getNumParameters(); ++i) {
            const AM_ParamInfo& parameter = *editor.engine.getParameterInfo(i, false);
            const char* const module = editor.engine.getModule(parameter.moduleIndex)->shortId;
            const bool isData = parameter.kind() == AM_Param_Complex; // only the core has any
            // Both sides must agree: from PCore only complex parameters are taken, from other
            // modules only the rest.
            if ((std::string_view(module) == "PCore") == isData &&
                std::find(kinds.begin(), kinds.end(), parameter.type) != kinds.end()) {
                lines += "PARAMETER control='" + std::string(control.getName()) + "' port='" +
                         control.getPortDescriptor(port)->name + "' module='" + module + "' parameter='" +
                         parameter.shortName + "'\n";
                break;
            }
        }
    }
    return lines;
}

inline void makeGesture(EditorFixture& editor, std::string_view gesture) {
    // "drag 0 -20" splits into "drag" and "0 -20". "click" has no space, so both limits fall back
    // to its length and the rest is empty.
    const size_t space = std::min(gesture.find(' '), gesture.size());
    const std::string_view name = gesture.substr(0, space);
    const std::string rest(gesture.substr(std::min(space + 1, gesture.size())));
    float x = 0, y = 0;
    std::sscanf(rest.c_str(), "%f %f", &x, &y);
    if (name == "drag" || name == "fine")
        editor.drag("C", x, y, name == "fine" ? platform::ModifierShift : 0);
    else if (name == "wheel")
        editor.wheel("C", static_cast<int>(x));
    else if (name == "click")
        editor.click("C");
    else if (name == "menu")
        editor.click("C", platform::ModifierSecondary);
    else if (name == "double")
        editor.doubleClick("C");
    else if (name == "type") {
        // The click only selects the control. Its traces in log and history are dropped before
        // typing, so that the row counts the typed value alone.
        editor.viewMan().setKeyControlEnabled(true);
        editor.click("C");
        editor.viewMan().endInput(); // a menu would take the keys
        editor.tick();
        editor.takeHostLog();
        editor.viewMan().flushUndoHistory();
        editor.type(rest + "\n");
        editor.viewMan().setKeyControlEnabled(false);
    } else
        throw std::runtime_error("no such gesture: " + std::string(gesture));
    // 25 ticks of 25 ms make 625 ms. The caller reads the log right afterwards and would miss a
    // later "end".
    editor.tick(25); // a turn of the wheel ends by itself
}

template <class Rows> void checkGestures(EditorFixture& editor, const Rows& rows) {
    const auto count = [](const std::string& text, std::string_view word) {
        int found = 0;
        for (size_t at = text.find(word); at != std::string::npos; at = text.find(word, at + 1))
            ++found;
        return found;
    };
    for (const GestureRow& row : rows) {
        BOOST_TEST_CONTEXT(row.type << ", " << row.parameter << " " << row.before << ", " << row.gesture) {
            const std::string parameter = row.parameter;
            const size_t colon = parameter.find(':');
            // Set in the engine before the skin is built, so it adds no undo step and the control
            // starts from this value.
            editor.set(parameter, row.before);
            showControl(editor, row.type,
                        "PARAMETER control='C' port='" + std::string(row.port) + "' module='" +
                            parameter.substr(0, colon) + "' parameter='" + parameter.substr(colon + 1) + "'\n" +
                            row.properties);
            editor.tick();
            editor.takeHostLog();
            makeGesture(editor, row.gesture);
            const std::string host = editor.takeHostLog();
            // The margin lets 12.51 pass for 12.5, but not 12.52.
            BOOST_TEST(std::fabs(editor.get(parameter) - row.after) < 0.011f,
                       "the parameter is " << editor.get(parameter) << ", not " << row.after);
            // Counted before the undo below, since a step that is taken back no longer counts as
            // done.
            BOOST_TEST(editor.countUndoSteps() == row.undoSteps);
            BOOST_TEST(count(host, "begin ") == row.hostGestures, host);
            BOOST_TEST(count(host, "end ") == count(host, "begin "), host);
            // One undo must bring back the old value, even in a row that expects several steps.
            editor.viewMan().undo();
            if (row.undoSteps > 0)
                BOOST_TEST(std::fabs(editor.get(parameter) - row.before) < 0.011f,
                           "undo leaves the parameter at " << editor.get(parameter));
        }
    }
}
