/*
 * Plays an author who edits, saves, closes and reopens skins, and then looks at the files that are
 * left. The fixture writes two skins and a theme; tests change controls by mouse, key or menu and
 * compare the skin file with its companions: .original, .bak0 and onwards, and .unsaved. Work that
 * was not saved has to come back from such a file after close() and open(). Messages are collected
 * with takeMessage(), and an empty one is often the actual result. The last two tests run without
 * the fixture, on the skins that SkinAuthor brings along.
 */
#include "editor/graphics/Colour.h"

#include "SkinAuthor.h"

#include <boost/test/unit_test.hpp>

namespace {

// Tests count on these numbers: First stands at x = 40 and one press of the right key makes it 41.
// The five lines also count, since later tests append to them and expect certain line numbers in
// messages.
constexpr char k_Skin[] = "DEFAULT type='Font' property='FontSize' id='0' value='11'\n"
                          "GRAPHIC type='rounded rect' name='plate'\n"
                          "GR_PROPERTY graphic='plate' name='radius' id='0' value='0.0417'\n"
                          "CONTROL type='Pane' name='Skin' bounds='0 0 500 400' parent='root' layerMask='1'\n"
                          "CONTROL type='Knob' name='First' bounds='40 40 40 40' parent='Skin' layerMask='1'\n";
// Right of and below the 500 by 400 pane, so the menu opened here belongs to no control of the
// skin.
constexpr AM_Point k_Beside{560, 450};

/// Two skins of the product to choose from, and a theme of the author's own.
struct Author : SkinAuthor {
    // The editor is closed while its files are exchanged, and the final open() reads the new ones.
    // Quillanedefault.txt leads to One.txt, which is therefore the skin that is open when a test
    // begins.
    Author() : SkinAuthor(k_Skin) {
        close();
        write(scripts / "Quillane.txt", "ALTERNATIVE filename='One.txt' name='One'\n"
                                        "ALTERNATIVE filename='Two.txt' name='Two'\nINCLUDE filename='default'\n");
        write(scripts / "Quillanedefault.txt", "INCLUDE filename='One.txt'\n");
        write(scripts / "One.txt", k_Skin);
        write(scripts / "Two.txt", k_Skin);
        write(theme, k_Skin);
        open();
    }

    // Both paths build on the base's data, which is ready by then, and are themselves ready before
    // the constructor's body writes to them.
    const std::filesystem::path scripts = data / "Data/Scripts";
    const std::filesystem::path theme = data / "Support/Themes/Anna's/Scripts/Quillane.txt";
};

bool contains(const std::string& text, std::string_view part) {
    return text.find(part) != text.npos;
}

} // namespace

BOOST_FIXTURE_TEST_SUITE(Saving, Author)

BOOST_AUTO_TEST_CASE(what_was_read_while_playing_is_saved) {
    // Two is loaded while the editor is out of edit mode. If reading a skin then kept less than in
    // edit mode, the later save would lose its default, its graphic's property or its controls.
    choose(k_Beside, "check out");
    chooseSkin("Two");
    choose(k_Beside, "back to edit"); // there is still room for the menu
    viewMan().addColour(std::make_unique<AM_Colour>(&viewMan(), "own", 0x123456FF));
    find("Skin").setColour(viewMan().findColour("own"), 0);
    choose(k_Beside, "save changes");
    const std::string saved = read(scripts / "Two.txt");
    BOOST_TEST(contains(saved, "name='First'"));
    BOOST_TEST(contains(saved, "DEFAULT type='Font' property='FontSize' id='0' value='11'"));
    BOOST_TEST(contains(saved, "value='0.0417'"));
    BOOST_TEST(contains(saved, "COLOUR name='own'"));
    // The first save puts the text it replaces aside, byte for byte.
    BOOST_TEST(read(scripts / "Two.txt.original") == k_Skin);

    // A skin without anything is a mistake.
    find("First").setPrototype(&find("Skin"));
    // Deleting the pane takes First with it, which leaves nothing to save. The save must refuse
    // and leave the file as it was.
    click("Skin");
    key(platform::KeyBack);
    choose(k_Beside, "save changes");
    BOOST_TEST(contains(takeMessage(), "Not saved"));
    BOOST_TEST(contains(read(scripts / "Two.txt"), "name='First'"));
    viewMan().undo();
    BOOST_REQUIRE(viewMan().findControl("First"));
    // Undo has to bring back the link between the two controls as well. Skin is looked up anew
    // because the restored control need not be the object from before.
    BOOST_TEST(find("First").getPrototype() == &find("Skin"));
}

BOOST_AUTO_TEST_CASE(a_skin_holds_what_is_its_own) {
    close();
    // One adds a default and a colour, and gives new values to the palette's own names. The
    // element 'end' comes before the line that sets its parent 'red', so the order of reading is
    // tested too.
    write(scripts / "One.txt", std::string(k_Skin) + "DEFAULT type='Font' property='FontVOffset' id='0' value='-1'\n"
                                                     "COLOUR name='warm' rgba='ff8040ff'\n"
                                                     "COL_ELEMENT name='end' parent='red' rgba='123456ff'\n"
                                                     "COLOUR name='red' rgba='aa0000ff'\n"
                                                     "COLOUR name='WireC1' rgba='00aa00ff'\n");
    // Two uses the name 'plate' for another type of graphic, and its 'dial' is used by nobody. The
    // first must not inherit from One's plate, the second must not be dropped when saving.
    write(scripts / "Two.txt", "GRAPHIC type='circ' name='plate'\nGR_PROPERTY graphic='plate' name='radius' id='0' "
                               "value='0.25'\nGRAPHIC type='circ' name='dial'\n"
                               "CONTROL type='Pane' name='Skin' bounds='0 0 500 400' parent='root' layerMask='1'\n"
                               "PROPERTY control='Skin' name='graphics' id='0' value='plate'\n");
    // The menu saves whichever skin is open; the name only says which file to read back. The
    // caller has to keep the two in step.
    const auto save = [&](const char* name) {
        choose(k_Beside, "save changes");
        return read(scripts / name);
    };
    open();
    const std::string one = save("One.txt");
    BOOST_TEST(contains(one, "COLOUR name='red' rgba='aa0000ff'"));
    BOOST_TEST(contains(one, "name='end' parent='red'"));
    chooseSkin("Two");
    const std::string two = save("Two.txt");
    for (const char* const foreign : {"'warm'", "'red'", "'end'", "00aa00ff", "rounded rect", "DEFAULT"})
        BOOST_TEST(!contains(two, foreign), foreign);
    // The value is left without its closing quote so that further digits may follow.
    for (const char* const own : {"name='plate' path='0' type='circ'", "value='0.25", "'dial'"})
        BOOST_TEST(contains(two, own), own);
    // A look at another one changes nothing, whoever looks.
    viewMan().showMessageBox("Hello", "It stays while the skins change");
    tick(2);
    chooseSkin("One");
    // The message box is on the screen while the skin beneath is replaced, and it must keep its
    // graphic and its text.
    BOOST_TEST(find("ModalMessageBoxPane").getGraphic(0));
    BOOST_TEST(contains(takeMessage(), "Hello"));
    // Comparing whole files shows that nothing has come from the other skin and nothing was lost,
    // not even the order of lines.
    BOOST_TEST(save("One.txt") == one);
    chooseSkin("Two");
    BOOST_TEST(save("Two.txt") == two);
    close();
    open();
    BOOST_TEST(save("One.txt") == one);
    // Also when a colour of the palette gets another name
    viewMan().findColour("red")->setName("rouge");
    save("One.txt");
    close();
    open();
    BOOST_TEST(takeMessage() == "");
    BOOST_REQUIRE(viewMan().findColour("rouge"));
    BOOST_TEST(viewMan().findColour("rouge")->isGradient());
}

BOOST_AUTO_TEST_CASE(unsaved_work_waits_for_its_author) {
    const auto getPlace = [&] { return find("First").getBounds().x; };
    const auto move = [&] {
        click("First");
        key(platform::KeyRight);
    };
    viewMan().showMessageBox("Hello", "Nothing has changed");
    takeMessage();
    close();
    BOOST_TEST(!std::filesystem::exists(scripts / "One.txt.unsaved"));
    open();
    move();
    // One stands at 41 now, and Two opens at its own 40. Each skin's change has to be kept apart
    // from the other's.
    chooseSkin("Two");
    BOOST_TEST(getPlace() == 40);
    move();
    close();
    // Closing writes the work to a file beside the skin and never to the skin itself.
    BOOST_TEST(read(scripts / "One.txt") == k_Skin);

    open();
    BOOST_TEST(contains(takeMessage(), "One.txt.unsaved"));
    BOOST_TEST(getPlace() == 41);
    close();
    // From here on the editor counts as a player's. It shows the saved skin with First at 40, yet
    // the waiting work must survive for openForAuthors() to find it.
    engine.setAudioPreference(k_Pref_Editor, 0);
    engine.getPluginDescription()->editorAvailable = false;
    open();
    BOOST_TEST(getPlace() == 40); // it isn't for players yet
    openForAuthors();
    takeMessage();
    choose(k_Beside, "save changes");
    // Saving settles the waiting work. If its file stayed, the next opening would offer the same
    // change again.
    BOOST_TEST(!std::filesystem::exists(scripts / "One.txt.unsaved"));
    close();
    open();
    BOOST_TEST(takeMessage() == "");
    BOOST_TEST(getPlace() == 41);
}

BOOST_AUTO_TEST_CASE(what_is_changed_while_playing_waits_too) {
    for (const char* const colour : {"red", "black"}) {
        // Escape switches between the modes, and reopening keeps the last one. The second round
        // thus starts out of edit mode already, and an unconditional key would lead back into it.
        if (viewMan().isEditMode())
            key(platform::KeyEscape);
        find("Skin").setColour(viewMan().findColour(colour), 0);
        if (colour == std::string_view("black"))
            key(platform::KeyEscape); // back to editing
        close();
        open();
        takeMessage();
        // The first round closes while playing, the second after returning to edit mode. In both
        // the colour can only come from the unsaved work, since nothing was saved.
        BOOST_TEST(find("Skin").getColour(0) == viewMan().findColour(colour));
    }
}

/// Labels grow, racks place and scroll what they hold, panes are dragged and change places, a menu finds its parameter.
BOOST_AUTO_TEST_CASE(what_playing_moves_is_no_work) {
    close();
    write(scripts / "One.txt",
          std::string(k_Skin) + "CONTROL type='Label' name='About' bounds='10 100 60 15' parent='Skin' layerMask='1'\n"
                                "PROPERTY control='About' name='metaDisplay' value='yes'\n"
                                "CONTROL type='PresetSaver' name='Save' bounds='10 10 20 20' parent='Skin'\n"
                                "CONTROL type='Pane' name='Free' bounds='100 10 90 90' parent='Skin'\n"
                                "PROPERTY control='Free' name='movable' value='YES'\n"
                                "CONTROL type='Rack' name='Rack' bounds='200 10 90 90' parent='Skin'\n"
                                "CONTROL type='Pane' name='M1' bounds='9 9 70 60' parent='Rack' layerMask='1'\n"
                                "PROPERTY control='M1' name='RackMember' value='YES'\n"
                                "CONTROL type='Pane' name='M2' bounds='9 9 70 60' parent='Rack' layerMask='1'\n");
    open();
    key(platform::KeyEscape);
    tick(20);
    // These checks make sure that things really moved: the label was 15 high and the pane 400.
    // Without them a missing .unsaved file would prove little.
    BOOST_TEST(find("About").getBounds().height > 15);
    BOOST_TEST(find("Skin").getBounds().height > 400);
    click("Save", platform::ModifierSecondary);
    viewMan().getOverlays().closeAll();
    drag("Free", 30, 20);
    BOOST_TEST(find("Free").getBounds().x == 130);
    // The click falls at half the width and 98 percent of the height, at M1's lower edge.
    // Afterwards M1 follows M2, so the order of the children has changed and not just their
    // bounds.
    click(on("M1", 0.5f, 0.98f)); // to its neighbour's place
    wheel("Rack", -1);
    tick(20);
    BOOST_TEST(find("M1").getPreviousControl() == &find("M2"));
    BOOST_TEST(find("M2").getBounds().y < 10);
    close();
    BOOST_TEST(!std::filesystem::exists(scripts / "One.txt.unsaved"));

    // But work is, whatever is played with afterwards.
    open();
    // The editor is still out of edit mode, as it was left before closing. The colour is set first
    // and the drag follows, so playing must not wipe out the mark that there is work.
    find("Skin").setColour(viewMan().findColour("red"), 0);
    drag("Free", 30, 20);
    close();
    BOOST_TEST(contains(read(scripts / "One.txt.unsaved"), "control='Skin' name='colours' id='0' value='red'"));
}

BOOST_AUTO_TEST_CASE(what_others_write_meanwhile_is_kept) {
    const std::string others = std::string(k_Skin) + "\n// Somebody else's";
    const auto move = [&] {
        click("First");
        key(platform::KeyRight);
    };
    move();
    choose(k_Beside, "save changes");
    // The file on disk is no longer what the editor wrote last. The next save must notice this and
    // put the other text aside before replacing it.
    write(scripts / "One.txt", others);
    move();
    choose(k_Beside, "save changes");
    BOOST_TEST(contains(takeMessage(), "One.txt.bak0"));
    BOOST_TEST(read(scripts / "One.txt.bak0") == others);
    // Now the file is the editor's own again, so a further save has nothing to keep and nothing to
    // tell.
    choose(k_Beside, "save changes");
    BOOST_TEST(takeMessage() == "");

    // Two editors are closed without saving: the last one's work opens, the other's lies beside it.
    move();
    // Stands for a second editor that was closed earlier. Closing this one moves that text to
    // .unsaved.bak0 and leaves its own work in .unsaved; the three moves so far give 40 + 3 = 43.
    write(scripts / "One.txt.unsaved", others);
    close();
    open();
    BOOST_TEST(contains(takeMessage(), "lies beside it"));
    BOOST_TEST(find("First").getBounds().x == 43);
    BOOST_TEST(read(scripts / "One.txt.unsaved.bak0") == others);

    // The file was edited by hand since.
    const std::string left = read(scripts / "One.txt.unsaved");
    // The waiting work was made from an older text than the one now in the skin file. The file
    // wins, so First is back at 40, and the work goes to bak1 because bak0 is taken.
    write(scripts / "One.txt", others);
    close();
    open();
    BOOST_TEST(contains(takeMessage(), "One.txt.unsaved.bak1"));
    BOOST_TEST(find("First").getBounds().x == 40);
    BOOST_TEST(read(scripts / "One.txt.unsaved.bak1") == left);
    close();
    open();
    BOOST_TEST(takeMessage() == "");
}

BOOST_AUTO_TEST_CASE(unsaved_work_waits_elsewhere_when_the_folder_takes_nothing) {
    const std::filesystem::path beside = scripts / "One.txt.unsaved";
    const auto move = [&] {
        click("First");
        key(platform::KeyRight);
        close();
    };
    move();
    const std::string older = read(beside);
    std::filesystem::remove(beside);
    // A directory of that name keeps the file from being written on any platform, without touching
    // permissions. The work then goes to the Support folder.
    std::filesystem::create_directory(beside);
    open();
    move();
    open();
    BOOST_TEST(contains(takeMessage(), "Support/One.txt."));
    move();
    std::filesystem::remove(beside);
    // Two versions are waiting now: the older one beside the skin with First at 41, and the newer
    // one in Support at 42. The newer must win although the usual place has something to offer.
    write(beside, older); // that couldn't be replaced
    open();
    BOOST_TEST(contains(takeMessage(), "Support/One.txt."));
    BOOST_TEST(find("First").getBounds().x == 42);
    choose(k_Beside, "save changes");
    close();
    open();
    // The leftover beside the skin is still there after saving. It is put aside under another name
    // instead of covering the saved skin, and First stays at 42.
    BOOST_TEST(contains(takeMessage(), "One.txt.unsaved.bak0"));
    BOOST_TEST(find("First").getBounds().x == 42);
}

BOOST_AUTO_TEST_CASE(lines_without_effect_are_told_and_kept) {
    const std::string misspelt = std::string(k_Skin) + "/* two\nlines */\n"
                                                       "GRAPHIK type='rounded rect' name='mine'\n"
                                                       "PROPERTY control='First' name='graphics' id='0' value='gone'\n"
                                                       "PROPERTY control='First' name='pointerSise' value='3'\n";
    choose(k_Beside, "save changes"); // the first one keeps everything
    close();
    write(scripts / "One.txt", misspelt);
    open();
    const std::string message = takeMessage();
    for (const char* const line : {"One.txt, line 8: GRAPHIK", "line 9: PROPERTY", "line 10: PROPERTY"})
        BOOST_TEST(contains(message, line), message);
    BOOST_TEST(!contains(message, "\n\n"), message); // the last ones would find no room
    // It makes no difference when the author saves.
    click("First");
    key(platform::KeyRight);
    close();
    open();
    takeMessage();
    choose(k_Beside, "save changes");
    BOOST_TEST(contains(takeMessage(), "One.txt.bak0"));
    BOOST_TEST(read(scripts / "One.txt.bak0") == misspelt);
    close();
    open();
    BOOST_TEST(takeMessage() == "");

    close();
    write(scripts / "One.txt", misspelt);
    engine.setAudioPreference(k_Pref_Editor, 0);
    engine.getPluginDescription()->editorAvailable = false;
    open();
    BOOST_TEST(takeMessage() == ""); // players can't mend it
}

BOOST_AUTO_TEST_CASE(a_skin_that_is_read_in_part_is_kept_whole) {
    choose(k_Beside, "save changes");
    close();
    const std::string whole = std::string(k_Skin) + "INCLUDE filename='Part.txt'\n";
    write(scripts / "One.txt", whole);
    // The two files include each other. Reading has to stop at the second inclusion of One.txt and
    // report it, and a save afterwards must keep the full text because only a part was read.
    write(scripts / "Part.txt", "INCLUDE filename='One.txt'\n"); // this would never end
    open();
    BOOST_TEST(contains(takeMessage(), "Part.txt, line 1: INCLUDE"));
    choose(k_Beside, "save changes");
    BOOST_TEST(read(scripts / "One.txt.bak0") == whole);

    close();
    // One byte above 64 MiB, or 67108865 bytes; the file is padded with zeros.
    std::filesystem::resize_file(scripts / "One.txt", (64 << 20) + 1); // too large to be read
    open();
    viewMan().parseSetup("CONTROL type='Knob' name='New' bounds='9 9 40 40' parent='root' layerMask='1'\n", true);
    viewMan().saveSetup();
    // The shift binds tighter than the comparison, so this asks for more than 67108864 bytes. It
    // is the file that could not be read, kept as bak1 since bak0 came from the step before.
    BOOST_TEST(std::filesystem::file_size(scripts / "One.txt.bak1") > 64 << 20);
}

BOOST_AUTO_TEST_CASE(menus_offer_the_images_that_the_skin_will_find) {
    close();
    // The images belong to the theme alone. 'moon' exists twice there, once as a picture and once
    // as a frame of an animation.
    for (const char* const image : {"star.png", "moon.png", "Animations/Night/moon.png"})
        write(theme.parent_path().parent_path() / "Images" / image, "");
    open();
    // The first round runs with One, where 'star' must be missing from the menu. The theme is
    // chosen at the end of that round, so the second one finds it.
    for (const bool isItsTheme : {false, true}) {
        click(on("Skin", 0.9f, 0.9f), platform::ModifierSecondary);
        BOOST_TEST((findEntry("Graphics/PaneBackground/star") > 0) == isItsTheme);
        BOOST_TEST(findEntry("Graphics/PaneBackground/moon") < 0); // the skin would find the frame of that name
        chooseSkin("Anna’s");
    }
}

BOOST_AUTO_TEST_CASE(who_has_left_the_edit_mode_stays_out) {
    // Each round presses Escape once, so the mode must alternate, and every reopening has to bring
    // back the mode that was left.
    for (const bool isEditing : {true, false, true}) {
        BOOST_TEST(viewMan().isEditMode() == isEditing);
        key(platform::KeyEscape);
        close();
        open();
    }
}

BOOST_AUTO_TEST_CASE(a_default_skin_loads_nothing_that_is_there) {
    chooseSkin("Anna’s");
    click("First");
    drag("First", 1, 0);
    viewMan().saveDefaultTheme();
    tick(2);
    // Making the open skin the default one must not read it again. That would put First back to 40
    // and lose the history of undo.
    BOOST_TEST(find("First").getBounds().x == 41);
    BOOST_TEST(viewMan().getUndoHistory());
    // Another editor's choice
    viewMan().getPreferencesStorage().setPreference("AllViews", "DefaultSkin", "Two", 0, 1, true);
    tick(2);
    BOOST_TEST(find("First").getBounds().x == 41);
    viewMan().saveDefaultTheme();
    choose(k_Beside, "save changes");
    close();
    open();
    BOOST_TEST(viewMan().getSkinName() == theme.string());
}

BOOST_AUTO_TEST_CASE(a_file_that_is_missing_leaves_the_skin_alone) {
    addSkin("COLOUR name='defaultBackground' rgba='123456ff'\n");
    choose(AM_Point{300, 300}, "inject file");
    BOOST_TEST(contains(takeMessage(), "Inject.txt"));
    BOOST_TEST(!viewMan().findControl("MsgPane"));
}

/// Skins know controls by their names, and the file has the same ones.
BOOST_AUTO_TEST_CASE(a_pane_can_be_saved_and_injected) {
    viewMan().parseSetup("CONTROL type='Pane' name='Other' bounds='200 0 90 90' parent='Skin' layerMask='1'\n"
                         "CONTROL type='Pane' name='Box' bounds='100 0 90 90' parent='Skin' layerMask='1'\n"
                         "CONTROL type='Pane' name='Inner' bounds='0 0 80 80' parent='Box' layerMask='1'\n"
                         "CONTROL type='Button On-Off' name='A' bounds='0 0 20 20' parent='Inner' layerMask='1'\n"
                         "CONTROL type='Button On-Off' name='B' bounds='0 40 20 20' parent='Inner' layerMask='1'\n"
                         "CONTROL type='Knob' name='Beside' bounds='50 40 20 20' parent='Box' layerMask='1'\n"
                         "PROPERTY control='B' name='prototype' id='0' value='A'\n"
                         "PROPERTY control='B' name='master' id='1' value='A'\n"
                         "PROPERTY control='B' name='clientpane' id='1' value='Inner'\n",
                         true);
    // The file is named after the open skin and the pane, so Box goes to OneBox.txt. A file that
    // is already there is kept as .original like any skin.
    const auto save = [&](const std::string& pane) {
        viewMan().saveSetupAs(&find(pane));
        return read(scripts / ("One" + pane + ".txt"));
    };
    write(scripts / "OneBox.txt", "another skin");
    const std::string original = save("Box");
    BOOST_TEST(read(scripts / "OneBox.txt.original") == "another skin");
    write(scripts / "Inject.txt", original);
    // The first round meets the names of the saved pane, the second also those of the first copy.
    // The third puts the copy into a pane that is itself part of the original.
    for (const char* const target : {"Other", "Other", "Inner"}) {
        BOOST_TEST_CONTEXT("into " << target) {
            // Remembers the last child before injecting, since new controls are appended after it.
            // It is null while the pane is empty, and then the first child is the first new one.
            AM_ViewControl* last = find(target).getFirstChildControl();
            while (last && last->getNextControl())
                last = last->getNextControl();
            viewMan().loadInjectScript(true, target);
            AM_ViewControl* const inner = last ? last->getNextControl() : find(target).getFirstChildControl();
            BOOST_REQUIRE(inner);
            BOOST_REQUIRE(inner->getNextControl());
            // Exactly two controls arrive, Inner and Beside. The saved pane gives its contents and
            // not itself.
            BOOST_TEST(!inner->getNextControl()->getNextControl());
            AM_ViewControl* const a = inner->getFirstChildControl();
            BOOST_REQUIRE(a);
            AM_ViewControl* const b = a->getNextControl();
            BOOST_REQUIRE(b);
            // The file refers to 'A' and 'Inner' by name, and both names already belong to the
            // originals. The links of the copy must lead to the copy's own controls, whatever
            // these are called now.
            BOOST_TEST(b->getPrototype() == a);
            PropertyRows rows;
            b->getProperties(rows);
            BOOST_TEST(findProperty(rows, "master")->getObject() == a);
            BOOST_TEST(findProperty(rows, "clientpane")->getObject() == inner);
            // Finding a control by its name gives the first match, so each new one needs a name
            // that nobody else has.
            for (const AM_ViewControl* const added : {inner, a, b, inner->getNextControl()})
                BOOST_TEST(viewMan().findControl(added->getName()) == added);
            // Copies elsewhere must leave the saved pane as it was, without renamed controls.
            // Injecting into Inner does change Box, so that round is left out.
            if (target == std::string("Other"))
                BOOST_TEST(save("Box") == original);
        }
    }
}

BOOST_AUTO_TEST_CASE(enumerated_children_keep_off_the_names_of_others) {
    viewMan().parseSetup("CONTROL type='Pane' name='Box' bounds='100 0 90 90' parent='Skin' layerMask='1'\n"
                         "CONTROL type='Knob' name='BoxKn0' bounds='0 0 20 20' parent='Skin' layerMask='1'\n"
                         "CONTROL type='Knob' name='In' bounds='0 0 20 20' parent='Box' layerMask='1'\n",
                         true);
    find("Skin").show();
    const AM_ViewControl* const outside = &find("BoxKn0");
    // The knob in the box would become BoxKn0, but a control outside has that name. It must get
    // BoxKn1, and the outer one must remain the one that is found.
    choose(on("Box", 0.9f, 0.9f), "enumerate children");
    BOOST_TEST(&find("BoxKn0") == outside);
    BOOST_TEST(find("BoxKn1").getParentControl() == &find("Box"));
}

BOOST_AUTO_TEST_CASE(who_only_plays_gets_no_skin_editor) {
    close();
    engine.setAudioPreference(k_Pref_Editor, 0);
    engine.getPluginDescription()->editorAvailable = false;
    // The second pane widens the window beyond the first, leaving a gap from 500 to 600 where no
    // pane lies. This is where an author would get the skin's menu.
    write(scripts / "One.txt", std::string(k_Skin) + "CONTROL type='Pane' name='Far' bounds='600 0 50 50' "
                                                     "parent='root' layerMask='1'\n");
    open();
    const AM_Point gap{550, 100};
    click(gap, platform::ModifierSecondary);
    BOOST_TEST(!viewMan().getOverlays().isMenuOpen());
    viewMan().setEditMode(true);
    BOOST_TEST(!viewMan().isEditMode());
    const std::string before = read(scripts / "One.txt");
    // Called directly, past the missing menu: saving itself has to refuse as well.
    viewMan().saveSetup();
    BOOST_TEST(read(scripts / "One.txt") == before);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_CASE(another_sound_changes_no_skin) {
    SkinAuthor author;
    const std::string source = author.find("WarpSource").getText();
    author.set("OSC1:WPSrc", author.get("OSC1:WPSrc") + 1);
    author.tick(2);
    // The label must really have changed, or the missing .unsaved file below would show nothing.
    BOOST_TEST(author.find("WarpSource").getText() != source);
    author.close();
    BOOST_TEST(!std::filesystem::exists(author.data / "Data/Scripts/QuillaneDark.txt.unsaved"));
}

BOOST_AUTO_TEST_CASE(playing_changes_no_skin) {
    SkinAuthor author;
    AM_ViewMan& viewMan = author.viewMan();
    author.choose({1100, 500}, "check out");
    const float before = author.get("OSC1:Sym1");
    author.drag("Warp", 0, -20);
    BOOST_TEST(author.get("OSC1:Sym1") != before);
    const std::string source = author.find("WarpSource").getText(); // a label that the sound changes
    author.set("OSC1:WPSrc", author.get("OSC1:WPSrc") + 1);
    author.tick(2);
    BOOST_TEST(author.find("WarpSource").getText() != source);
    // Runs on across the pages. A page has 17 rows of 57 points, 969 in all, and 969 % 4 = 1, so
    // the next page begins with the next action. The second visit to Setup therefore treats the
    // same points differently.
    int number = 0;
    for (const char* const page : {"Browse", "Midi", "Setup", "Setup", "Tuning"}) {
        author.click(page);
        for (float y = 50; y < 340; y += 18) // on whatever is there
            for (float x = 20; x < 1030; x += 18) {
                const AM_Point point{x, y};
                switch (number++ % 4) {
                case 0:
                    author.wheel(point, 1);
                    break;
                case 1:
                    author.doubleClick(point);
                    author.type("7\n");
                    break;
                case 2:
                    author.click(point, platform::ModifierSecondary);
                }
                // A click may have opened a menu, which would catch the drag meant for the control
                // beneath. The drag can open one too, hence the second call.
                viewMan.getOverlays().closeAll();
                author.drag(point, 3, 4);
                viewMan.getOverlays().closeAll();
            }
    }
    author.choose("Save", "v2o extended");
    author.click("Save");
    author.type("Mine\n");
    viewMan.showMessageBox("Hello", "Nothing has changed");
    author.takeMessage();
    viewMan.setGuiScale(1.3f);
    author.tick(40);
    author.chooseSkin("Light");
    author.close();
    // extension() gives what follows the last dot, so a name like Dark.txt.unsaved is caught
    // whichever skin it belongs to.
    for (const auto& file : std::filesystem::directory_iterator(author.data / "Data/Scripts"))
        BOOST_TEST(file.path().extension() != ".unsaved", file.path());
    author.open();
    BOOST_TEST(author.interface().getSaveFormat() == 2); // as chosen
}
