/*
 * Puts every type of control through two trials. The first gives it senseless properties and
 * bounds, uses it as a user would and checks that its parameter stays within its range. The second
 * changes its settings, writes the skin, reads it back and expects the same text again. Both take
 * the names of the properties from the control itself, so a new type or property is covered
 * without a change here.
 */
#include "support/ControlTables.h"
#include "support/EditorModule.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// Every type of control in skins that mean no good, and in skins that are written and read again.

namespace {

/// What classes read beside the rows of their properties.
constexpr const char* k_NotInRows[] = {
    "colours",
    "graphics",
    "prototype",
    "clientpane",
    "labeltext",
    "labelTextAlignment",
    "displayTextSize",
    "quantize",
    "modulo",
    "AddToGroup",
    "PreferenceDisplayName",
    "ValueDisplayName",
    "AddToGroupIgnoreList",
    "AddToPreferenceIgnoreList",
    "showExpandButtons",
    "WireUp!",
    "WireColor",
};

// Opens the editor with an empty skin; the tests then put in the control they need.
struct AnySkin : EditorFixture {
    AnySkin() : EditorFixture(k_EmptySkin, getEditorTypes(), 0, addEditorModule<3>) {}

    /// Everything that a user can do to the control "C".
    void useControl() {
        // Painting comes first and last, so that a bad property also meets the drawing code,
        // before and after the gestures have changed something.
        viewMan().invalidate();
        tick(2);
        for (const char* const gesture :
             {"drag 7 -30", "fine 3000 5", "wheel 2", "wheel -9", "double", "click", "menu", "type 1.5", "type sa"}) {
            // Looked up before each gesture, because the one before may have replaced the skin and
            // with it the control.
            if (!viewMan().findControl("C"))
                return; // it has offered another skin
            makeGesture(*this, gesture);
            // A menu or dialog left open would take the next gesture in place of the control.
            viewMan().endInput(); // menus and dialogs
        }
        viewMan().invalidate();
        tick();
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(any_skin, AnySkin)

BOOST_AUTO_TEST_CASE(is_survived) {
    const std::string letters(2000, 'x');
    // Numbers out of range, a number that isn't one, a long text, the control's own name, the name
    // of its neighbour, and nothing at all. "C" and "P" matter where a property names another
    // control, as a control may then refer to itself.
    const std::string values[] = {"0", "-1", "1000000000", "nan", letters, "C", "P", "none", ""};
    for (const AM_ControlTypeInfo* const info : getEditorTypes().controls) {
        const std::string type = info->typeName;
        AM_ViewControl& control = showControl(*this, type);
        const std::string connections = connectPorts(*this, control);
        PropertyRows rows;
        // The rows are taken from a control with its usual settings. Names that the rows lack are
        // added by hand from the list above.
        control.getProperties(rows);
        std::vector<std::string> names(std::begin(k_NotInRows), std::end(k_NotInRows));
        for (const AM_ControlPropertyDesc& row : rows)
            names.push_back(row.name);

        const auto check = [&](const std::string& lines) {
            // The second control, "P", is of the same type, so that properties that name a control
            // find a partner of their own kind.
            showControl(*this, type,
                        "CONTROL type='" + type + "' name='P' bounds='0 0 9 9' parent='Skin'\n" + connections + lines);
            useControl();
            // Found again after use, since the gestures may have removed it. Without a control or
            // a port there is no value to check.
            AM_ViewControl* const used = viewMan().findControl("C");
            const AM_ParamInfo* const parameter = used && used->getNumPorts() > 0 ? used->getParamInfo(0) : nullptr;
            if (parameter && parameter->kind() != AM_Param_Complex) {
                const float value = interface().getParameterValue(parameter->ParamID).number();
                // A comparison with nan is false, so this fails for nan as well as for values
                // outside the range.
                BOOST_TEST((value >= parameter->minValue && value <= parameter->maxValue),
                           parameter->name << " is " << value);
            }
        };
        for (const std::string& value : values) {
            BOOST_TEST_CONTEXT(type << " with every property '" << value.substr(0, 20) << "'") {
                std::string lines;
                for (const std::string& name : names)
                    for (const char* const id : {"0", "-1", "5000"})
                        lines += "PROPERTY control='C' name='" + name + "' id='" + id + "' value='" + value + "'\n";
                check(lines);
            }
        }
        for (const char* const bounds : {"0 0 0 0", "-50 -50 -10 -10", "nan nan nan nan", "0 0 1e9 1e9"}) {
            BOOST_TEST_CONTEXT(type << " with bounds " << bounds) {
                // Adds another control with these bounds beside the usable "C", so that the
                // gestures still have something to hit while the odd one is laid out and painted.
                check("CONTROL type='" + type + "' name='C2' parent='Skin' bounds='" + bounds + "'\n");
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(comes_back_as_it_was_written) {
    // Controls are written before the properties, which refer to them by name. "Skin" is looked up
    // on every call, because reading replaces it.
    const auto write = [&] {
        std::string skin;
        find("Skin").writeControls(skin);
        find("Skin").writeAllProperties(skin);
        return skin;
    };
    // Skins hold what edit mode has made.
    const auto read = [&](const std::string& skin) {
        viewMan().clearSetup();
        viewMan().createControl("RoundedPane"); // makes the shape that stands elsewhere in a skin
        viewMan().parseSetup(skin, true);
    };
    for (const AM_ControlTypeInfo* const info : getEditorTypes().controls) {
        const std::string type = info->typeName;
        BOOST_TEST_CONTEXT(type) {
            // The argument is complete before read clears the setup, so the port lines can still
            // be taken from the control on show.
            read(getSkinWith(type) + connectPorts(*this, showControl(*this, type)));
            PropertyRows rows;
            find("C").getProperties(rows);
            for (const AM_ControlPropertyDesc& row : rows) {
                if (row.kind == AM_ControlPropertyDesc::Text)
                    row.setText("some text");
                else {
                    // Looks for a value that differs from the default, because defaults may be
                    // left out of a skin. A default of 0 with a maximum of 10 becomes 1; 0.5 with
                    // a maximum of 1 would become 1.5, so the minimum is used. Booleans are turned
                    // over.
                    const float other = row.defaultValue + std::max(1.f, row.step);
                    row.setValue(row.kind == AM_ControlPropertyDesc::Boolean ? 1 - row.defaultValue
                                 : other <= row.maximum                      ? other
                                                                             : row.minimum);
                }
            }
            const std::string first = write();
            // Comparing two written skins wouldn't notice a property that is missing from both, so
            // each row is looked for by name first.
            for (const AM_ControlPropertyDesc& row : rows)
                BOOST_TEST(
                    (!row.isWritten() || first.find("name='" + std::string(row.name) + "'") != std::string::npos),
                    row.name << " isn't written");
            read(first);
            // What was read must give the same text once more; a value lost, rounded or moved to
            // another slot would change it.
            BOOST_TEST(write() == first);
        }
    }
}

BOOST_AUTO_TEST_SUITE_END()
