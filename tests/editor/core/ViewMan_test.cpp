/*
 * Opens and closes whole editors to see what outlives them: size and skin kept in parameters of
 * the song, and preferences that apply where the song has no choice of its own. The fixture stays
 * the same across close and open, so a reopened editor finds the same parameters. The last two
 * tests stay within one open editor and check the layout of generated controls and the path of
 * info texts to a display.
 */
#include "support/CapturedLog.h"
#include "support/ProbeControl.h"

#include <boost/test/unit_test.hpp>

static constexpr const char k_Pane[] = "CONTROL type='Pane' name='Back' bounds='0 0 400 300' parent='root'\n";

BOOST_AUTO_TEST_CASE(TheSongHoldsTheEditorsSize) {
    EditorFixture editor(k_Pane);
    editor.set("PCore:GScale", 2);
    editor.close();
    editor.open();
    // The parameter is no plain factor: 2 gives 1.2 times the pane's 400.
    BOOST_TEST(editor.desktop.width == 480);
    editor.set("PCore:GScale", 1000);
    editor.close();
    editor.open();
    // A value far out of range ends at twice the size.
    BOOST_TEST(editor.desktop.width == 800);

    // With 0 the song makes no choice, and the preference decides: 150% of 400 is 600.
    editor.set("PCore:GScale", 0);
    editor.viewMan().getPreferencesStorage().setPreference("AllViews", "DefaultUISize", "150%", 0, 1, true);
    editor.close();
    editor.open();
    BOOST_TEST(editor.desktop.width == 600);
}

BOOST_AUTO_TEST_CASE(AllEditorsOfTheProductFollowThePreferences) {
    const std::string skin = std::string(k_Pane) + "ALTERNATIVE filename='One.txt' name='One'\n"
                                                   "ALTERNATIVE filename='Two.txt' name='Two'\n";
    // Declared before the editors and so destroyed after them.
    CapturedLog log;
    EditorFixture first(skin, getTypesWithProbe()), second(skin, getTypesWithProbe());
    for (EditorFixture* editor : {&first, &second})
        editor->write(editor->data / "Data/Scripts/Two.txt",
                      std::string(k_Pane) + "CONTROL type='Probe' name='OfTwo' parent='Back'\n");
    first.viewMan().getPreferencesStorage().setPreference("AllViews", "DefaultSkin", "Two", 0, 1, false);
    for (EditorFixture* editor : {&first, &second}) {
        // The preference was set through the first editor only; each of them picks it up in its
        // own tick and writes the skin's name to its own parameter.
        editor->tick();
        BOOST_TEST(editor->viewMan().findControl("OfTwo"));
        BOOST_TEST(editor->getText("PCore:GFile") == "Two");
    }
    log.take();
    first.close();
    // The editors share a record that counts them. Closing the first leaves one, and closing the
    // second destroys the record.
    BOOST_TEST(log.take().find("Records Still existing: 1") != std::string::npos);
    second.close();
    BOOST_TEST(log.take().find("~AM_ViewInstanceRecord for Quillane") != std::string::npos);
}

BOOST_AUTO_TEST_CASE(ASongKeepsTheSkinChosenForIt) {
    EditorFixture editor(std::string(k_Pane) + "ALTERNATIVE filename='One.txt' name='One'\n"
                                               "ALTERNATIVE filename='Two.txt' name='Two'\n"
                                               "INCLUDE filename='default'\n",
                         getTypesWithProbe());
    for (const char* name : {"One", "Two"})
        editor.write(editor.data / "Data/Scripts" / (std::string(name) + ".txt"),
                     "CONTROL type='Probe' name='" + std::string(name) + "' parent='Back'\n");
    editor.viewMan().getPreferencesStorage().setPreference("AllViews", "DefaultSkin", "Two", 0, 1, true);
    // Set from the view's side, as a choice by the user would be. It must win over the preference
    // for Two when the editor opens again.
    editor.interface().view_setParameter(editor.parameter("PCore:GFile").ParamID, AM_ParameterValue("One"));
    editor.close();
    editor.open();
    BOOST_TEST(editor.viewMan().findControl("One"));
    BOOST_TEST(!editor.viewMan().findControl("Two"));
    BOOST_TEST(editor.getText("PCore:GFile") == "One");
}

BOOST_AUTO_TEST_CASE(ParametersWithoutAPlaceGetControlsInRows) {
    EditorFixture editor(std::string(k_Pane) +
                         "CONTROL type='Pane' name='Generic' bounds='10 20 200 200' parent='Back'\n");
    AM_ViewControl& pane = editor.find("Generic");
    editor.viewMan().createGenericControls(&pane, editor.parameter("VCF0:Cut").moduleIndex);
    int knobs = 0;
    // No control can lie at 0, as the pane starts at 20, so the first one is checked as the start
    // of a row.
    float right = 0, row = 0;
    for (AM_ViewControl* control = pane.getFirstChildControl(); control; control = control->getNextControl()) {
        const AM_Rect bounds = control->getBounds();
        BOOST_TEST(control->getParamInfo(0));
        // Rows keep 12 free at both edges of the pane: controls start at 22 and end at 198 or
        // before.
        BOOST_TEST(bounds.x + bounds.width <= 10 + 200 - 12);
        if (bounds.y == row)
            BOOST_TEST(bounds.x == right + 12);
        else
            BOOST_TEST(bounds.x == 10 + 12);
        right = bounds.x + bounds.width;
        row = bounds.y;
        knobs += control->hasType("Knob");
    }
    // Makes sure that the loop had controls to check.
    BOOST_TEST(knobs > 1);
}

BOOST_AUTO_TEST_CASE(InfoReachesTheDisplays) {
    struct Display final : AM_ViewControl {
        Display(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
            ControlSetup setup;
            // Marks the control as one that is sent the info messages.
            setup.typeFlags = AM_Type_DisplayChain;
            setupControl(setup);
        }
        void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
            // The data is an info record for this message only, so the cast has to stay behind the
            // test.
            if (message == AM_Message_InfoChanged)
                text += static_cast<AM_InfoRecord*>(data)->title + "=" + static_cast<AM_InfoRecord*>(data)->info + ";";
            AM_ViewControl::receiveMessage(sender, message, value, data);
        }
        std::string text;
    };
    EditorFixture editor(std::string(k_Pane) + "CONTROL type='Probe' name='A' bounds='10 10 40 40' parent='Back'\n"
                                               "PARAMETER control='A' port='Value' module='VCF0' parameter='Cut' "
                                               "valuestring='percent'\n",
                         getTypesWithProbe());
    // The type is not in the list given to the fixture, so it is added by hand. The pane owns it,
    // and the pointer holds while the editor is open.
    auto* const display = static_cast<Display*>(
        editor.find("Back").addControl(std::make_unique<Display>(&editor.viewMan(), AM_Rect{0, 0, 5, 5}), ~0u, true));
    editor.set("VCF0:Cut", 50);
    editor.tick(2);
    BOOST_TEST(display->text == ""); // what the host does is no news for the user
    editor.drag("A", 0, -10);
    // Dragging ten up raises 50 to 60. The text may hold several infos from one drag, so it is
    // searched and not compared.
    BOOST_TEST(display->text.find("Cutoff=60") != std::string::npos);
}
