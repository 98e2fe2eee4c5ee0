/*
 * Plays an author at work: mouse, menus and keys change a small skin, and the skin written as text
 * before and after shows whether undo, redo, saving and opening again keep it intact. Many cases
 * take skinText() once the scene is set up, make a change and expect the same text after undo.
 * Where the screen matters, the picture left by partial painting is compared with one painted in
 * full. The last cases run over the skin that ships instead of the small one.
 */
#include "editor/core/RootView.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "support/CapturedLog.h"

#include "SkinAuthor.h"

#include <boost/test/unit_test.hpp>
#include <fstream>
#include <random>
#include <sstream>

namespace {

// The places used below follow from these bounds: {300, 120}, {300, 300} and {480, 380} are free
// parts of the skin, and {560, 300} lies beside it, where clicks reach the root. The knob covers
// 40 to 80 both ways.
constexpr char k_Skin[] = "COLOUR name='warm' rgba='ff8040ff'\n"
                          "GRAPHIC type='rounded rect' name='plate' path='1'\n"
                          "CONTROL type='Pane' name='Skin' bounds='0 0 500 400' parent='root' layerMask='1'\n"
                          "CONTROL type='Knob' name='First' bounds='40 40 40 40' parent='Skin' layerMask='1'\n"
                          "PARAMETER control='First' port='Knob Value' module='VCF0' parameter='Cut'\n"
                          "CONTROL type='Slider' name='Fader' bounds='40 200 40 40' parent='Skin' layerMask='1'\n";

struct Author : SkinAuthor {
    Author() : SkinAuthor(k_Skin) {}

    // Holds the controls and their properties, but not the definitions of colours and graphics; a
    // case that changes those has to add them to its text.
    std::string skinText() {
        std::string skin;
        find("Skin").writeControls(skin);
        find("Skin").writeAllProperties(skin);
        return skin;
    }
    std::string nameOf(const AM_GuiObject* object) { return object ? object->getName() : "none"; }
};

// A file that can't be opened gives an empty text, so a check for something in it fails.
std::string readFile(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

} // namespace

BOOST_FIXTURE_TEST_SUITE(EditMode, Author)

// A whole session of an author, from the first control to the saved skin.
BOOST_AUTO_TEST_CASE(a_skin_is_made_undone_redone_and_saved) {
    std::vector<std::string> states = {skinText()};
    const auto done = [&](const char* what) {
        BOOST_TEST_CONTEXT(what) {
            BOOST_TEST(viewMan().getUndoHistory() != nullptr);
            // The list starts with the untouched skin, so its size before the new entry is the
            // number of steps made: 1 after the first. Clicks that merely select must not add any.
            BOOST_TEST(countUndoSteps() == static_cast<int>(states.size()));
            states.push_back(skinText());
            // A step that changes nothing would let the walk through the history below pass
            // without proving anything.
            BOOST_TEST(states.back() != states[states.size() - 2]);
        }
    };
    choose(AM_Point{300, 120}, "create control/Slider");
    BOOST_REQUIRE(selected());
    const std::string name = selected()->getName();
    done("create");
    choose(name, "Graphics/SliderBackground/Shapes/plate");
    done("graphic");
    choose(name, "Colours/Background/warm");
    done("colour");
    const AM_ParamInfo& cutoff = parameter("VCF0:Cut");
    const std::string module = interface().getModule(cutoff.moduleIndex)->longName;
    choose(name, "Parameters/Slider Value/" + module + "/" + cutoff.name);
    BOOST_TEST(find(name).getParamInfo(0) == &cutoff);
    done("parameter");
    drag(name, 30, 20);
    done("move");
    click(name);
    click("First", platform::ModifierShift);
    viewMan().handleCommand(fourCharacters("alnl"));
    BOOST_TEST(find("First").getBounds().x == find(name).getBounds().x);
    done("align");
    // A click on the free skin drops the double selection, so that the next drag clones one
    // control alone.
    click(AM_Point{480, 380});
    click(name);
    drag(name, 0, 110, platform::ModifierControl);
    done("clone");
    BOOST_REQUIRE(selected());
    const std::string clone = selected()->getName();
    BOOST_TEST(clone != name);
    BOOST_TEST(selected()->getPrototype() == &find(name));
    BOOST_TEST(nameOf(selected()->getColour(0)) == "warm");
    key(platform::KeyBack);
    BOOST_TEST(!viewMan().findControl(clone));
    done("delete");

    // The eight steps leave nine states. The index is lowered before it is used, so the first undo
    // is compared with state 7 and the last with state 0.
    for (size_t i = states.size() - 1; i-- > 0;) {
        viewMan().undo();
        BOOST_TEST(skinText() == states[i]);
    }
    for (size_t i = 1; i < states.size(); ++i) {
        viewMan().redo();
        BOOST_TEST(skinText() == states[i]);
    }

    choose(AM_Point{560, 300}, "save changes"); // beside the pane
    const std::string saved = readFile(viewMan().getSkinName());
    BOOST_TEST(saved.find("name='" + name + "'") != saved.npos);
    BOOST_TEST(saved.find("*i*") == saved.npos); // nothing of the editor's own
    // Opens the editor anew from the saved file; the text must be that of the last state, after
    // all steps were redone.
    close();
    open();
    BOOST_TEST(skinText() == states.back());
}

BOOST_AUTO_TEST_CASE(clones_follow_the_cloning_mode) {
    const AM_ParamInfo& cutoff = parameter("VCF0:Cut");
    std::string clonesName, clonesCaption;
    // Clones the knob under the given mode and returns the id of the clone's parameter, or -1 if
    // it has none. Undo then removes the clone, so the calls don't build on each other.
    const auto getCloned = [&](int mode, int modifiers) {
        viewMan().setGlobalEditOption(mode);
        click(AM_Point{480, 380});
        click("First");
        drag("First", 50, 0, platform::ModifierControl | modifiers);
        const AM_ParamInfo* const parameter = selected()->getParamInfo(0);
        // Name and caption are copied as strings before undo takes the clone away. The parameter's
        // record belongs to the interface and can still be read afterwards.
        clonesName = selected()->getName();
        clonesCaption = selected()->getLabelText();
        viewMan().undo();
        return parameter ? parameter->ParamID : -1;
    };
    BOOST_TEST(getCloned(0, 0) == -1);
    // The mode is the distance to the parameter of the original knob: 1 gives the next id, 3 would
    // give the third after it. With 0 the clone stays unconnected, unless Alt asks for the same
    // parameter.
    BOOST_TEST(getCloned(1, 0) == cutoff.ParamID + 1);
    BOOST_TEST(getCloned(0, platform::ModifierAlt) == cutoff.ParamID);
    // Only within the module, and only what the port accepts. Who gets none says its own name.
    const std::span<const int> kinds = find("First").getPortDescriptor(0)->kinds;
    // The clone needs a caption for the checks below, so the knob gets its label first.
    find("First").addLabel(k_LabelBelowLeft);
    int numConnected = 0;
    for (int step = 1; step <= 16; ++step) {
        const int cloned = getCloned(step, 0);
        const AM_ParamInfo* const info = cloned < 0 ? nullptr : interface().getParameterInfo(cloned, false);
        numConnected += info != nullptr;
        BOOST_TEST((!info || info->moduleIndex == cutoff.moduleIndex));
        BOOST_TEST((!info || std::find(kinds.begin(), kinds.end(), info->type) != kinds.end()));
        BOOST_TEST(clonesCaption == (info ? info->name : clonesName));
    }
    // Some steps must find a parameter and some must not, or one half of the checks in the loop
    // would never have been put to the test.
    BOOST_TEST(numConnected > 1);
    BOOST_TEST(numConnected < 16);
}

BOOST_AUTO_TEST_CASE(a_label_in_a_pane_keeps_its_text) {
    choose(AM_Point{300, 300}, "create control/Pane");
    const std::string pane = selected()->getName();
    choose(pane, "create control/Label");
    AM_ViewControl& label = *selected();
    // The text is set without a step of its own. Undo therefore takes back the label itself, and
    // redo has to return the same control with the text it had, as the reference from before is
    // still used.
    label.setProperty("labeltext", 0, "Title");
    viewMan().undo();
    viewMan().redo();
    BOOST_TEST(label.getText() == "Title");
}

BOOST_AUTO_TEST_CASE(clones_follow_the_author_and_have_steps_of_their_own) {
    click("Fader");
    drag("Fader", 60, 0, platform::ModifierControl);
    const std::string clone = selected()->getName();
    // A size unlike that of the fader shows whether clones follow by the same difference or in
    // proportion.
    find(clone).setBounds({100, 200, 100, 20});
    click(AM_Point{480, 380});
    const std::string before = skinText();
    const auto undoAndRedo = [&](const char* what) {
        // Expects one step since the shared starting text and leaves the skin at that text again,
        // so the changes below can follow one another in one case.
        BOOST_TEST_CONTEXT(what) {
            const std::string after = skinText();
            viewMan().undo();
            BOOST_TEST(skinText() == before);
            viewMan().redo();
            BOOST_TEST(skinText() == after);
            viewMan().undo();
            BOOST_TEST(skinText() == before);
        }
    };
    click("Fader");
    // The fader covers 40 to 80, so 79 is still on its right edge. Both controls lose 10: 40
    // becomes 30 and 100 becomes 90, where scaling would have given 75.
    drag(AM_Point{79, 220}, -10, 0); // the handle on the right, in several moves
    BOOST_TEST(find("Fader").getBounds().width == 30);
    BOOST_TEST(find(clone).getBounds().width == 90);
    undoAndRedo("resize");
    drag(AM_Point{79, 220}, -70, 0); // until there is hardly anything left
    // 70 pixels would take more than the 40 there are, so the width stops at 6. The clone loses
    // the 34 that were really taken, not 70: 100 - 34 = 66.
    BOOST_TEST(find("Fader").getBounds().width == 6);
    BOOST_TEST(find(clone).getBounds().width == 66);
    undoAndRedo("shrink");
    choose("Fader", "Graphics/SliderBackground/Shapes/plate");
    BOOST_TEST(nameOf(find(clone).getGraphic(0)) == "plate");
    undoAndRedo("graphic");
    choose("Fader", "Colours/Background/warm"); // stays with what is selected
    BOOST_TEST(nameOf(find("Fader").getColour(0)) == "warm");
    BOOST_TEST(nameOf(find(clone).getColour(0)) != "warm");
    undoAndRedo("colour from the menu");

    click(AM_Point{480, 380});
    AM_Colour* const warm = viewMan().findColour("warm");
    {
        // The scope ties what happens in it into one step, which is complete when the block ends.
        // The undo that follows has to come after the closing brace.
        const GestureScope step(viewMan().getGesture(), "colour");
        viewMan().addSettingsUndo(find("Fader"), "colour");
        // Nothing is selected now. The colour arrives as a message to the fader, and this time its
        // clone takes it over.
        find("Fader").receiveMessage(&viewMan(), AM_Message_TakeColour, 0, warm);
    }
    BOOST_TEST(nameOf(find(clone).getColour(0)) == "warm");
    undoAndRedo("colour");

    // What is done in play is no author's work.
    click("Fader");
    click(clone, platform::ModifierShift);
    viewMan().setEditMode(false);
    find("Fader").setColour(warm, 0);
    find("Fader").setGraphic(viewMan().findGraphic("plate"), 0);
    BOOST_TEST(nameOf(find("Fader").getColour(0)) == "warm");
    BOOST_TEST(nameOf(find(clone).getColour(0)) != "warm");
    BOOST_TEST(nameOf(find(clone).getGraphic(0)) != "plate");
}

BOOST_AUTO_TEST_CASE(a_clone_inside_its_prototype_follows_once) {
    choose(AM_Point{300, 120}, "create control/Pane");
    const std::string pane = selected()->getName();
    drag(pane, 60, 60, platform::ModifierControl);
    const std::string clone = selected()->getName();
    // Near its corner the pane itself is hit and not the clone, which is the selected control that
    // goes into it.
    choose(on(pane, 0.05f, 0.05f), "Selection/embed to Layer");
    click(clone);
    click(on(pane, 0.05f, 0.05f), platform::ModifierShift); // around the one that is selected already
    // The clone is now a child, a clone and a fellow in the selection of the pane, so one change
    // can reach it in several ways. Both must be selected for the check to mean that.
    BOOST_REQUIRE(selected() == &find(pane));
    BOOST_REQUIRE(find(clone).isSelected());
    choose(on(pane, 0.05f, 0.05f), "Graphics/PaneBackground/Shapes/plate");
    BOOST_TEST(nameOf(find(clone).getGraphic(0)) == "plate");
}

BOOST_AUTO_TEST_CASE(a_row_of_clones) {
    click("First");
    drag("First", 50, 0, platform::ModifierControl);
    // The count includes the two knobs that are there already; their distance of 50 is carried on,
    // to 40, 90, 140, 190 and 240.
    viewMan().getRootView()->cloneArrayCount = 5;
    viewMan().handleCommand(fourCharacters("xarr"));
    std::vector<AM_ViewControl*> knobs;
    find("Skin").collectControlsOfType("Knob", knobs);
    BOOST_REQUIRE(knobs.size() == 5u);
    for (int i = 0; i < 5; ++i)
        BOOST_TEST(knobs[i]->getBounds().x == 40 + 50 * i);
    viewMan().undo(); // the row goes at once
    viewMan().undo();
    // Collecting adds to the list, which still points to knobs that undo has removed.
    knobs.clear();
    find("Skin").collectControlsOfType("Knob", knobs);
    BOOST_TEST(knobs.size() == 1u);
}

BOOST_AUTO_TEST_CASE(controls_for_a_whole_module) {
    const std::string module = interface().getModule(parameter("VCF0:Cut").moduleIndex)->longName;
    const std::string before = skinText();
    choose(AM_Point{300, 200}, "create control/module/" + module);
    std::vector<AM_ViewControl*> knobs;
    find("Skin").collectControlsOfType("Knob", knobs);
    // The knob of the skin is one of them, so more than two means that the module brought at least
    // two.
    BOOST_REQUIRE(knobs.size() > 2u);
    for (AM_ViewControl* const knob : knobs)
        if (knob->getName() != std::string("First"))
            BOOST_TEST(knob->getLabelText() == knob->getParamInfo(0)->name);
    // However many controls the module brought, they came as one step.
    viewMan().undo();
    BOOST_TEST(skinText() == before);
}

BOOST_AUTO_TEST_CASE(children_turn_to_another_module) {
    // Connected directly and not by the author, so the state to return to is taken after it.
    find("First").connectParameter("Knob Value", "LFO1", "Phse", "");
    const std::string before = skinText();
    const std::string module = interface().getModule(parameter("LFOG:Phse").moduleIndex)->longName;
    choose(AM_Point{300, 200}, "create control/reassign children/" + module);
    // The knob keeps the name of its parameter and changes the module. The addresses are compared
    // because the interface has one record for each parameter.
    BOOST_TEST(find("First").getParamInfo(0) == &parameter("LFOG:Phse"));
    viewMan().undo();
    BOOST_TEST(skinText() == before);
}

BOOST_AUTO_TEST_CASE(names_stay_unique) {
    const auto rename = [&](const char* name, const char* text) {
        find(name).receiveMessage(nullptr, AM_Message_TextInputEnded, AM_EditMenuCmd_RenameControl,
                                  const_cast<char*>(text));
    };
    // Neither a name in use nor this two-letter one is taken; the knob goes on under its old name.
    rename("First", "Skin");
    rename("First", "ab");
    BOOST_TEST(viewMan().findControl("First"));
    rename("First", "Cutoff");
    BOOST_TEST(viewMan().findControl("Cutoff"));
    BOOST_TEST(!viewMan().findControl("First"));

    // Numbers start again with each session.
    const int next = viewMan().nextObjectId();
    std::string labels;
    // Occupies a block of a hundred numbers ahead of the current one, so that the name made for
    // the new label is likely to run into one that is taken.
    for (int i = 100; i < 200; ++i)
        labels += "CONTROL type='Label' name='Label " + std::to_string(next + i) + "' parent='Skin'\n";
    addSkin(labels);
    AM_ViewControl* const added = find("Fader").addLabel(k_LabelBelowLeft);
    // Looking the name up must lead back to the new label. If an older one had the same name, the
    // search could end there.
    BOOST_TEST(viewMan().findControl(added->getName()) == added);
}

BOOST_AUTO_TEST_CASE(a_pane_puts_its_children_in_order) {
    find("First").setBounds({40.6f, 40.2f, 41.5f, 40.9f});
    const std::string before = skinText();
    choose(AM_Point{300, 200}, "integerize children");
    // More happens than the loss of the fraction: a width of 41.5 comes down to 40, not to 41.
    BOOST_TEST((find("First").getBounds() == AM_Rect{40, 40, 40, 40}));
    choose(AM_Point{300, 200}, "enumerate children");
    // The new name is made from that of the pane and a number that starts at 0.
    BOOST_TEST(find("SkinKn0").getParentControl() == &find("Skin"));
    viewMan().undo();
    viewMan().undo();
    BOOST_TEST(skinText() == before);
}

BOOST_AUTO_TEST_CASE(layer_masks_and_locks) {
    choose("First", "LayerMask/Layer 1"); // it stays in one
    // Choosing the one layer it is in would take the knob out of it and leave it in none, so the
    // mask keeps its bit.
    BOOST_TEST(find("First").getLayerMask() == 1u);
    choose("First", "LayerMask/all layers");
    BOOST_TEST(find("First").getLayerMask() == 0x7FFFFFFFu);
    choose("First", "locked");
    const float x = find("First").getBounds().x;
    for (const int modifier : {0, platform::ModifierShift + 0}) {
        click("First", modifier);
        drag("First", 20, 0, modifier);
        key(platform::KeyRight);
        key(platform::KeyBack);
        BOOST_REQUIRE(viewMan().findControl("First"));
        BOOST_TEST(find("First").getBounds().x == x);
    }
    // Clicks, drags and keys on the locked knob have left no steps, so a single undo reaches the
    // lock itself.
    viewMan().undo();
    drag("First", 20, 0);
    drag("First", 20, 0);
    BOOST_TEST(find("First").getBounds().x > x);
}

BOOST_AUTO_TEST_CASE(a_selected_pane_takes_in_what_is_selected_with_it) {
    choose(AM_Point{300, 120}, "create control/Pane"); // behind the fader
    const std::string pane = selected()->getName();
    const std::string before = skinText();
    click("Fader", platform::ModifierShift);
    // With both selected, the pane whose menu is used takes in the other one. It must not try to
    // take in itself.
    choose(pane, "Selection/embed to Layer");
    BOOST_TEST(find("Fader").getParentControl() == &find(pane));
    const std::string after = skinText();
    viewMan().undo();
    BOOST_TEST(skinText() == before);
    viewMan().redo();
    BOOST_TEST(skinText() == after);
}

BOOST_AUTO_TEST_CASE(what_a_layer_hides_is_safe) {
    choose(AM_Point{300, 300}, "Layers/Create New");
    choose(AM_Point{300, 300}, "Layers/Layer 1");
    click("Fader");
    choose(AM_Point{300, 300}, "Layers/Layer 2");
    // The fader was selected on layer 1, which is no longer in front. A key must not delete what
    // the author can't see.
    key(platform::KeyBack);
    BOOST_TEST(viewMan().findControl("Fader"));
    choose(AM_Point{300, 300}, "Layers/Layer 1");
    click("Fader");
    key(platform::KeyBack);
    choose(AM_Point{300, 300}, "Layers/Layer 2");
    viewMan().undo();
    // Undo brings the fader back to layer 1 while layer 2 is in front, so it exists but stays out
    // of sight until its layer is chosen.
    BOOST_TEST(!find("Fader").isVisible());
    choose(AM_Point{300, 300}, "Layers/Layer 1");
    BOOST_TEST(find("Fader").isVisible());
}

BOOST_AUTO_TEST_CASE(a_menu_that_is_only_opened_changes_nothing) {
    choose(AM_Point{300, 120}, "create control/Button On-Off");
    selected()->connectParameter("Button Value", "VCF0", "Typ", "");
    const std::string name = selected()->getName(), before = skinText();
    click(name, platform::ModifierSecondary);
    viewMan().getOverlays().closeAll();
    BOOST_TEST(skinText() == before);
}

BOOST_AUTO_TEST_CASE(a_control_beside_its_pane_vanishes_when_deleted) {
    // The skin ends at 500, so the fader now stands outside its parent. Repainting the area of the
    // parent alone would leave it on the screen.
    find("Fader").moveTo({540, 300});
    click("Fader");
    tick();
    key(platform::KeyBack);
    tick();
    const std::vector<uint8_t> shown = desktop.picture;
    // Paints everything anew. If the picture then equals the one before, the partial painting had
    // left no remains. The comparison has parentheses of its own so that the test doesn't print
    // whole pictures.
    viewMan().invalidate();
    tick();
    BOOST_TEST((desktop.picture == shown));
}

BOOST_AUTO_TEST_CASE(a_large_text_is_moved_whole) {
    choose(AM_Point{300, 120}, "create control/Label");
    // Letters that reach below the line, in a size set by hand, show whether the moved area holds
    // the whole text and not just part of it.
    selected()->setText("gypsy");
    selected()->setProperty("FontSize", 0, "16");
    const std::string name = selected()->getName();
    viewMan().invalidate();
    tick();
    drag(name, -60, 40);
    tick();
    const std::vector<uint8_t> shown = desktop.picture;
    viewMan().invalidate();
    tick();
    BOOST_TEST((desktop.picture == shown));
}

BOOST_AUTO_TEST_CASE(undo_knows_what_has_collapsed_since) {
    addSkin("CONTROL type='Pane' name='Frame' bounds='100 200 100 100' parent='Skin'\n"
            "CONTROL type='CollPane' name='Fold' bounds='0 40 100 40' parent='Frame'\n"
            "PROPERTY control='Fold' name='layer' id='1' value='-'\n");
    const auto height = [&] { return find("Frame").getBounds().height; };
    const float edge = find("Frame").getBounds().y;
    find("Frame").setEditMode(true);
    click(on("Frame", 0.5f, 0.1f));
    // Pulls the upper edge down by 20, from a height of 100 to 80.
    drag(AM_Point{150, edge + 1}, 0, 20);
    BOOST_TEST(height() == 80);
    find("Fold").selectLayer(1); // no step: it is what the skin does while it plays
    // The folded pane gives up its 40 units, and the frame around it shrinks with it, from 80 to
    // 40.
    BOOST_TEST(height() == 40);
    viewMan().undo();
    // Undo takes back the 20 of the drag, not the folding: 100 - 40 = 60. Restoring the recorded
    // height of 100 as it is would leave a gap where the pane has folded.
    BOOST_TEST(height() == 60);
    viewMan().redo();
    BOOST_TEST(height() == 40);
    find("Fold").selectLayer(0);
    BOOST_TEST(height() == 80);
}

BOOST_AUTO_TEST_CASE(thin_lines_stay_thin) {
    find("Fader").setBounds({40, 200, 96, 2});
    const std::string before = skinText();
    viewMan().getRootView()->transformWidth = 50;
    click("Skin");
    viewMan().handleCommand(fourCharacters("xfrm"));
    // The width counts in percent: half of 96 is 48.
    BOOST_TEST(find("Fader").getBounds().width == 48);
    viewMan().undo();
    BOOST_TEST(skinText() == before);
    find("Fader").moveAndResizeBy(0, 0, 10, 0);
    // The least width of 6 that ends a drag must not make a line thicker that was 2 high from the
    // start.
    BOOST_TEST(find("Fader").getBounds().height == 2);
}

BOOST_AUTO_TEST_CASE(the_root_of_a_skin_stays) {
    const AM_Point beside{560, 300};
    click(beside, platform::ModifierSecondary);
    // The menu of the root has no entry to lock it, which findEntry() reports with a negative
    // number.
    BOOST_TEST(findEntry("locked") < 0);
    viewMan().getOverlays().closeMenu();
    click(beside);
    key(platform::KeyBack);
    BOOST_TEST(viewMan().findControl("root"));
}

BOOST_AUTO_TEST_CASE(keys_change_no_skin_that_plays) {
    const std::string before = skinText();
    click("Fader");
    // Leaves the edit mode with the fader still selected. From here on the keys that would move or
    // delete it must not touch the skin.
    key(platform::KeyEscape);
    for (const int pressed : {platform::KeyRight, platform::KeyDown, platform::KeyTab, platform::KeyBack})
        key(pressed);
    BOOST_TEST(skinText() == before);
}

BOOST_AUTO_TEST_CASE(what_comes_back_is_not_selected) {
    click("Fader");
    drag("Fader", 60, 0, platform::ModifierControl);
    const std::string clone = selected()->getName();
    viewMan().undo();
    click("First");
    viewMan().redo();
    // Redo brings the clone back but leaves the selection with the knob, so the next key deletes
    // the knob and not the clone.
    BOOST_TEST(selected() == &find("First"));
    key(platform::KeyBack);
    BOOST_TEST(viewMan().findControl(clone));
    BOOST_TEST(!viewMan().findControl("First"));
    click(clone);
    viewMan().undo();
    BOOST_TEST(selected() == &find(clone));
    BOOST_TEST(!viewMan().hasMultipleSelection());
}

BOOST_AUTO_TEST_CASE(undo_and_redo_wait_for_the_release) {
    click("Fader");
    // Gives undo a step that it could take back in the middle of the drag.
    key(platform::KeyRight);
    const std::string before = skinText();
    // In the second round redo has something to work on as well, namely the drag that the first
    // round has undone.
    for (void (AM_ViewMan::*const walk)() : {&AM_ViewMan::undo, &AM_ViewMan::redo}) {
        press(on("Fader"));
        move({100, 240});
        (viewMan().*walk)();
        move({140, 260});
        release();
        BOOST_TEST(skinText() != before);
        viewMan().undo();
        // One undo has to lead back to the start of the drag, whatever was called while the button
        // was down.
        BOOST_TEST(skinText() == before);
    }
}

BOOST_AUTO_TEST_CASE(undo_takes_all_back_that_a_file_has_brought) {
    // Mixes new things with changes to what is there: warm gets another value and an element, and
    // plate gets a radius. Undo has to remove the former and restore the latter.
    write(data / "Data/Scripts/Inject.txt",
          "COLOUR name='warm' rgba='112233ff'\nCOLOUR name='cold' rgba='4080ffff'\n"
          "COL_ELEMENT name='colder' parent='cold' rgba='2040ffff' location='1'\n"
          "COL_ELEMENT name='hot' parent='warm' rgba='ff0000ff' location='1'\n"
          "GR_PROPERTY graphic='plate' name='radius' id='0' value='0.25'\n"
          "GRAPHIC type='star shape' name='star' path='1'\n"
          "CONTROL type='Knob' name='Brought' bounds='200 100 40 40' parent='*placeholder*'\n");
    // Adds all elements of the colours and all graphics to the text of the controls, as the file
    // brings those, too.
    const auto getState = [&] {
        std::string skin = skinText();
        for (AM_Colour* colour = viewMan().getFirstColour(); colour;
             colour = static_cast<AM_Colour*>(colour->getNext()))
            for (int i = 0; i < colour->getElementCount(); ++i)
                colour->getElement(i)->writeColour(skin);
        for (AM_Graphic* graphic = viewMan().getFirstGraphic(); graphic; graphic = graphic->getNextGraphic())
            graphic->writeGraphic(skin);
        return skin;
    };
    const std::string before = getState();
    choose(AM_Point{300, 300}, "inject file");
    const std::string after = getState();
    for (const char* const name : {"'cold'", "'colder'", "'hot'", "'star'", "'Brought'"})
        BOOST_TEST(after.find(name) != after.npos, name);
    // The second round shows that undo and redo leave the step itself intact.
    for (int i = 0; i < 2; ++i) {
        viewMan().undo();
        BOOST_TEST((getState() == before));
        viewMan().redo();
        BOOST_TEST((getState() == after));
    }
}

BOOST_AUTO_TEST_CASE(a_menu_that_undoes_leaves_no_trace) {
    click("First");
    drag("First", 30, 0);
    tick();
    const std::vector<uint8_t> before = desktop.picture;
    viewMan().redo();
    choose(AM_Point{560, 300}, "Redo"); // it repaints at once
    tick(2);
    BOOST_TEST((desktop.picture == before));
}

BOOST_AUTO_TEST_CASE(the_menu_of_the_root_works) {
    const AM_Point beside{560, 300};
    choose(beside, "Grid Spacing/12px");
    choose(beside, "show Grid");
    BOOST_TEST(viewMan().getRootView()->gridSize == 12);
    BOOST_TEST(viewMan().getRootView()->showGrid == 1);
    choose(beside, "Cloning/Param +3");
    BOOST_TEST(viewMan().getGlobalEditOption() == 3);
    choose(beside, "Inspector");
    BOOST_TEST(find("*i*Inspector").isVisible());
    choose(beside, "check out"); // the skin plays
    const float cutoff = get("VCF0:Cut");
    drag("First", 0, 20);
    // In play the same drag turns the knob instead of moving it, so the parameter changes.
    BOOST_TEST(get("VCF0:Cut") != cutoff);
    choose(beside, "back to edit");
    BOOST_TEST(find("First").isInEditMode());
}

// Whatever an author does, undo takes it back and redo brings it again. It is there after a look at another skin, and
// when the editor is opened again.
BOOST_AUTO_TEST_CASE(a_storm_of_menus_moves_clones_and_deletions) {
    write(data / "Support/Themes/Other/Scripts/Quillane.txt",
          "COLOUR name='warm' rgba='205080ff'\nCOLOUR name='red' rgba='801010ff'\n"
          "GRAPHIC type='star shape' name='star' path='1'\nGRAPHIC type='rounded rect' name='plate' path='1'\n"
          "GR_PROPERTY graphic='plate' name='radius' id='0' value='3.00'\n"
          "CONTROL type='Pane' name='Skin' bounds='0 0 300 200' parent='root' layerMask='1'\n"
          "PROPERTY control='Skin' name='graphics' id='0' value='plate'\n");
    // The entry for the first skin has to be added again after each opening, or there would be no
    // "Mine" to come back to.
    const auto openAgain = [&] {
        close();
        open();
        addSkin("ALTERNATIVE filename='Quillane.txt' name='Mine'\n");
    };
    openAgain();
    // The fixed seed gives the same session with each run, so a failure comes back at the same
    // round.
    std::mt19937 random(1);
    // Returns 0 to count - 1. A count of 0 is taken as 1, since the remainder of a division by
    // zero is undefined.
    const auto pick = [&](size_t count) { return random() % std::max<size_t>(count, 1); };
    const auto withoutValues = [](const std::string& text) {
        std::istringstream skin(text);
        std::string lines;
        for (std::string line; std::getline(skin, line);)
            if (line.find("name='labeltext'") == line.npos) // labels show values, too, which come when they like
                lines += line + '\n';
        return lines;
    };
    const auto getState = [&] { return withoutValues(skinText()); };
    const auto save = [&] {
        viewMan().saveSetup();
        return withoutValues(readFile(viewMan().getSkinName()));
    };
    /// What is seen of the skin at any size of the editor, which opens as large as the skin needs it.
    const auto look = [&] {
        viewMan().setActiveControl(nullptr);
        std::vector<uint8_t> rows, last;
        // Two passes at least, as the first has nothing to compare with, and ten at most, in case
        // something keeps moving.
        for (int i = 0; i < 10 && (i < 2 || rows != last); ++i) { // until nothing moves
            viewMan().invalidate();
            tick(10);
            // Hands the rows to the variable for the last pass and leaves an empty list to fill.
            last = std::exchange(rows, {});
            for (int y = 0; y < 525; ++y) { // below, the editor says how to leave the edit mode
                const uint8_t* const row = &desktop.picture[static_cast<size_t>(y) * desktop.width * 4];
                rows.insert(rows.end(), row, row + 1130 * 4);
            }
        }
        return rows;
    };
    /// As an editor opens: no messages and tools, the first layers in front.
    const auto tidyUp = [&] {
        while (!takeMessage().empty()) {
        }
        for (AM_ViewControl* tool = viewMan().getRootView()->getNextControl(); tool; tool = tool->getNextControl())
            tool->hide();
        std::vector<AM_ViewControl*> panes;
        find("Skin").collectControlsOfType("Pane", panes);
        for (AM_ViewControl* const pane : panes)
            pane->selectLayer(0);
        viewMan().sendMessage(AM_Type_Control, AM_Message_ViewInitialized, 0, nullptr);
        viewMan().requestInterfaceUpdate(); // labels say what their knobs stand on
        viewMan().collectSelection(nullptr, true);
    };
    // Compares the saved text and the look of the skin before and after leaving it. Tidying up
    // comes first, so that things which a newly opened editor doesn't show can't count as
    // differences.
    const auto checkThatItStays = [&](const char* when, const auto& leave) {
        tidyUp();
        const std::string skin = save();
        const std::vector<uint8_t> picture = look();
        leave();
        const std::string now = save();
        // The place of the first difference. The excerpts below step back by no more than that
        // many characters, as the unsigned index would wrap below 0.
        const size_t same = std::mismatch(skin.begin(), skin.end(), now.begin(), now.end()).first - skin.begin();
        BOOST_REQUIRE_MESSAGE(skin == now, when << " it differs behind "
                                                << skin.substr(same - std::min<size_t>(same, 200), 400) << "\nnow "
                                                << now.substr(same - std::min<size_t>(same, 50), 200));
        BOOST_REQUIRE_MESSAGE((look() == picture), when << " it looks different");
    };
    const auto chooseAnything = [&](AM_Point point) {
        click(point, platform::ModifierSecondary);
        if (!viewMan().getOverlays().isMenuOpen()) // one of the editor's own panes lies there
            return std::string();
        std::vector<int> entries;
        const PopupMenu& open = menu();
        for (int i = 1; i < std::ssize(open.items); ++i)
            if (open.items[i].action)
                entries.push_back(i);
        const int entry = entries[pick(entries.size())];
        // A copy, because the entry belongs to a menu that is closed before the name is returned.
        const std::string name = open.items[entry].text;
        // Racks move their members all the time, info displays and MIDI pages show what was done last, and the last two
        // leave nothing to work on.
        if (name != "Rack" && name != "InfoDisplay" && name != "MidiLearnPane" && name != "check out" &&
            name != "Delete Selection")
            dynamic_cast<MenuView&>(*viewMan().getOverlays().getMenu()).choose(entry);
        viewMan().getOverlays().closeAll();
        return name;
    };
    for (int i = 0; i < 300; ++i) {
        // Empties the history, so that undo and redo can reach nothing but this round. If the
        // round makes no step, both texts are equal anyway.
        viewMan().flushUndoHistory();
        const std::string before = getState();
        // Between 5 and 494 across and 5 and 394 down, so within the skin. Braces fix the order of
        // the two draws, which keeps the session the same with other compilers.
        const AM_Point point{5.f + pick(490), 5.f + pick(390)};
        std::string what = viewMan().getRootControl()->getControlInPoint(point)->getName() + std::string(" ");
        const float dx = static_cast<float>(pick(80)) - 40, dy = static_cast<float>(pick(80)) - 40;
        // Eight numbers for five cases: half of the rounds, 4 to 7, take an entry from a menu.
        switch (pick(8)) {
        case 0:
            click(point, platform::ModifierShift);
            what += "selected, too";
            break;
        case 1:
            drag(point, dx, dy);
            what += "moved";
            break;
        case 2:
            drag(point, dx, dy, platform::ModifierControl);
            what += "cloned";
            break;
        case 3:
            // Without the skin itself there would be nothing left for the later rounds.
            if (!find("Skin").isSelected())
                key(platform::KeyBack);
            what = "deletion";
            break;
        default:
            what += chooseAnything(point);
        }
        const std::string after = getState();
        viewMan().undo();
        BOOST_REQUIRE_MESSAGE(getState() == before, i << ", undone: " << what);
        // The change is brought back and kept, so the rounds build on each other and the skin
        // grows more tangled.
        viewMan().redo();
        BOOST_REQUIRE_MESSAGE(getState() == after, i << ", redone: " << what);
        // Leaving and coming back takes long, so it is checked in the rounds 49, 99 and so on up
        // to 299, six times in all.
        if (i % 50 < 49)
            continue;
        checkThatItStays("after another skin", [&] {
            chooseSkin("Other");
            chooseSkin("Mine");
        });
        checkThatItStays("opened again", openAgain);
    }
}

BOOST_AUTO_TEST_SUITE_END()

// With QUILLANE_LOOK=<folder> there is a picture of every pane.
BOOST_AUTO_TEST_CASE(the_panes_open_over_the_skin_that_ships) {
    static constexpr std::pair<const char*, const char*> panes[] = {
        {"i", "*i*Inspector"}, {"x", "*i*XFormTools"},    {"t", "*i*TreeViewPane"}, {"c", "*i*GradientLab"},
        {"C", "*i*Colours"},   {"s", "editShapeLabPane"}, {"l", "*i*CompLayerMan"}, {"L", "*i*CompLayerPane"}};
    SkinAuthor author;
    author.click("Warp");
    BOOST_REQUIRE(author.selected());
    for (const auto& [letter, pane] : panes) {
        // The key code is the same for small and capital letters, so the text tells them apart:
        // "c" and "C" open different panes.
        author.key(std::toupper(*letter), 0, letter);
        author.tick(20);
        BOOST_TEST(author.find(pane).isVisible(), pane);
        if (const char* const folder = std::getenv("QUILLANE_LOOK"))
            author.writePicture(std::string(folder) + "/pane-" + letter + ".png");
        // The same key closes the pane again, which also clears the view for the next one.
        author.key(std::toupper(*letter), 0, letter);
        BOOST_TEST(!author.find(pane).isVisible(), pane);
    }
}

BOOST_AUTO_TEST_CASE(a_cloned_header_shows_nothing_old) {
    SkinAuthor author;
    author.click("MainPane");
    // Moved by less than its own size, the clone overlaps the pane it came from, so that a part
    // painted too late or not at all would show.
    author.drag(AM_Point{840, 77}, 37, 30, platform::ModifierControl); // with the header in it
    for (const char* const name : {"Warp", "Cutoff"}) {
        author.click(name);
        author.tick(3);
        const std::vector<uint8_t> shown = author.desktop.picture;
        author.viewMan().invalidate();
        author.tick();
        BOOST_TEST((author.desktop.picture == shown));
    }
}

BOOST_AUTO_TEST_CASE(the_skin_that_ships_is_saved_whole) {
    SkinAuthor author;
    const auto write = [&] {
        std::string skin;
        // The first child below the root of the edited skin is the skin itself; the editor's own
        // panes stay out of the text.
        AM_ViewControl& first = *author.viewMan().getEditRootControl()->getFirstChildControl();
        first.writeControls(skin);
        first.writeAllProperties(skin);
        return skin;
    };
    const std::string before = write();
    author.choose({1100, 500}, "save changes");
    author.close();
    author.open();
    const std::string after = write();
    // Points to the first difference, which the message then shows with some text around it; with
    // none, it is the length of the first text.
    const size_t same = std::mismatch(before.begin(), before.end(), after.begin(), after.end()).first - before.begin();
    BOOST_TEST(same == before.size(), "it differs behind " << before.substr(same > 200 ? same - 200 : 0, 400)
                                                           << "\nnow " << after.substr(same > 50 ? same - 50 : 0, 200));
}
