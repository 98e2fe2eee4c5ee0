/*
 * Drives the editor's tools through clicks, drags, keys and menus, then checks the skin's objects,
 * the undo history or the drawn pixels. Cases that need the author's panes run on the fixture
 * below: a key brings up a tool, a menu entry or a drag changes something, and the result is read
 * back from the view manager. Boost builds a new fixture for each such case, so changes don't
 * carry over. The last cases need less: two use a bare editor with a small skin of their own, and
 * one calls the noise functions directly.
 */
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "editor/skinning/Noise.h"
#include "editor/skinning/TreeGraph.h"

#include "SkinAuthor.h"

#include <boost/test/unit_test.hpp>

namespace {

// The pane comes before the controls that name it as their parent. One, Two and Three stand 50
// apart and are 40 high, and their order here is the order that the outline case expects in its
// rows.
constexpr char k_Skin[] = "COLOUR name='warm' rgba='ff8040ff'\n"
                          "GRAPHIC type='rounded rect' name='plate'\n"
                          "COLOUR name='cold' rgba='4080ffff'\n"
                          "CONTROL type='Pane' name='Skin' bounds='300 0 500 400' parent='root' layerMask='1'\n"
                          "CONTROL type='Slider' name='One' bounds='400 40 40 40' parent='Skin' layerMask='1'\n"
                          "CONTROL type='Slider' name='Two' bounds='400 90 40 40' parent='Skin' layerMask='1'\n"
                          "CONTROL type='Knob' name='Three' bounds='400 140 40 40' parent='Skin' layerMask='1'\n";

struct Author : SkinAuthor {
    Author() : SkinAuthor(k_Skin) {}

    // The key code is the capital in either case and only the text keeps the letter as given, so
    // open('c') and open('C') send the same key with different text.
    void open(char letter) {
        key(std::toupper(letter), 0, std::string(1, letter));
        tick(30);
    }
    /// The field of the inspector that has this caption.
    std::string fieldOf(std::string_view caption) {
        // Fields are numbered from 1 within a kind, and the first missing number ends that kind. A
        // hidden field is passed over without ending the search, so a caption that is found only
        // on hidden fields still leads to the exception.
        for (const char* const kind : {"Property", "Colour", "Graphic", "Param"})
            for (int i = 1;
                 AM_ViewControl* field = viewMan().findControl("*i*Ctrl" + std::string(kind) + std::to_string(i)); ++i)
                if (field->getLabelText() == caption && field->isVisible())
                    return field->getName();
        throw std::runtime_error("no such field: " + std::string(caption));
    }
};

} // namespace

BOOST_AUTO_TEST_SUITE(SkinTools)

BOOST_FIXTURE_TEST_CASE(the_inspector_shows_and_changes_what_is_selected, Author) {
    open('i');
    click("Three");
    tick(30);
    PropertyRows rows;
    find("Three").getProperties(rows);
    // Refers into rows, which therefore has to outlive it. The value is asked for anew after the
    // click and after the undo.
    const AM_ControlPropertyDesc& modulo = *findProperty(rows, "use modulo");
    BOOST_TEST(modulo.getValue() == 0);
    click(fieldOf("use modulo"));
    BOOST_TEST(modulo.getValue() == 1);
    viewMan().undo();
    BOOST_TEST(modulo.getValue() == 0);

    click("One");
    tick(30);
    click(fieldOf("Border"));
    choose("warm");
    // Stops the case if no colour was set, because the name is read through this pointer below.
    BOOST_REQUIRE(find("One").getColour(1));
    click("*i*Ctrl_Co2", platform::ModifierShift);
    choose("create new Gradient"); // still has to get its colours
    BOOST_TEST(find("One").getColour(1)->getName() == "warm");
    doubleClick("*i*CtrlName");
    // Selects the old name, so that the typed one replaces it; the line break at the end confirms
    // it.
    key('A', platform::ModifierControl, "");
    type("cutoff\n");
    BOOST_TEST(viewMan().findControl("cutoff"));
    viewMan().undo();
    BOOST_TEST(viewMan().findControl("One"));

    click(AM_Point{320, 380}); // the pane
    tick(30);
    BOOST_TEST(find(fieldOf("keepOffscreenCached")).isVisible());
    BOOST_CHECK_THROW(fieldOf("OScache"), std::runtime_error); // the old name for it
    // Empties the history first, so that the count of 0 shows that folding is no undo step.
    viewMan().flushUndoHistory();
    click("Fold Control");
    BOOST_TEST(countUndoSteps() == 0);
    click("One"); // with other rows
    tick(30);
    click("Fold Control");
    // The selection changed between the two clicks on the fold button. A height kept from the
    // pane's rows would leave these two bottom edges apart.
    const AM_Rect &section = find("*i*CtrlRider").getBounds(), &content = find("*i*CtrlProps").getBounds();
    BOOST_TEST(section.y + section.height == content.y + content.height);
}

BOOST_FIXTURE_TEST_CASE(the_inspector_shows_a_member_once, Author) {
    viewMan().parseSetup("CONTROL type='Label' name='Text' bounds='400 190 40 40' parent='Skin' layerMask='1'\n", true);
    find("Text").show();
    open('i');
    click("Text");
    tick(30);
    int count = 0; // skins have two ways to say it
    // Adds 1 for a visible field with this caption and 0 for others. The check for exactly 1 fails
    // both when the member is missing and when it is listed twice.
    for (int i = 1; AM_ViewControl* field = viewMan().findControl("*i*CtrlProperty" + std::to_string(i)); ++i)
        count += field->isVisible() && field->getLabelText() == "clickThrough";
    BOOST_TEST(count == 1);
}

BOOST_FIXTURE_TEST_CASE(channels_of_a_colour, Author) {
    open('c');
    open('C');
    click("Palette 7");
    AM_Colour& red = *viewMan().findColour("red");
    // A drag over no distance is a press and a release, which sets green to about one half. The
    // undo has to bring back exactly 0.
    drag("*i*ColSlider_1_2", 0, 0);
    BOOST_TEST(std::fabs(red.getGreen() - 0.5f) < 0.02f);
    viewMan().undo();
    BOOST_TEST(red.getGreen() == 0);
}

BOOST_FIXTURE_TEST_CASE(texts_that_mean_nothing, Author) {
    open('c');
    click("*i*ColourEditor", platform::ModifierShift);
    choose("warm");
    click("*i*ColourEditor", platform::ModifierShift);
    choose("Rename warm");
    key('A', platform::ModifierControl, "");
    type("none\n"); // a skin's word for an empty slot
    BOOST_TEST(viewMan().findColour("warm"));

    viewMan().parseSetup("CONTROL type='Label' name='Text' bounds='400 190 40 40' parent='Skin' layerMask='1'\n", true);
    find("Text").show();
    find("Text").setText("");
    doubleClick("Text");
    // Without the dialog, Return would go elsewhere and the text would stay empty anyway, so the
    // last check would prove nothing.
    BOOST_REQUIRE(viewMan().getOverlays().isDialogOpen());
    key(platform::KeyReturn); // the field shows "..."
    BOOST_TEST(find("Text").getText() == "");
}

BOOST_FIXTURE_TEST_CASE(work_on_a_shape_has_steps_of_its_own, Author) {
    open('s');
    const std::string lab = "*i*ShapeEditor";
    // The shape as the skin would hold it, written into a fresh string, so that two states can be
    // compared as text.
    const auto write = [&] {
        std::string text;
        viewMan().findGraphic("plate")->writeGraphic(text);
        return text;
    };
    choose(lab, "select shape/plate");
    const std::string before = write();
    // Grabs the tool near its lower left corner and pulls 7 up. However many moves that takes, it
    // has to be one step.
    drag(on(lab, 0.1f, 0.95f), 0, -7);
    const std::string after = write();
    BOOST_TEST(after != before);
    BOOST_TEST(countUndoSteps() == 1);
    viewMan().undo();
    BOOST_TEST(write() == before);
    viewMan().redo();
    BOOST_TEST(write() == after);

    // Another name for one of its colours is no change of the shape.
    choose(lab, "plate/colour 1/warm");
    drag(on(lab, 0.1f, 0.95f), 0, -7);
    // The undo has to take back the drag alone. The restored shape must name its colour as it is
    // called now, "hot", not as it was called when the step was recorded.
    viewMan().findColour("warm")->setName("hot");
    viewMan().undo();
    BOOST_TEST(write().find("value='hot'") != std::string::npos);

    // A gradient's own colours can be chosen, too.
    viewMan().parseSetup("COL_ELEMENT name='end' parent='cold' rgba='ffffffff' location='1'\n", true);
    choose(lab, "plate/colour 2/end");
    BOOST_TEST(write().find("value='end'") != std::string::npos);
}

/// Also before a control gets it
BOOST_FIXTURE_TEST_CASE(new_shapes_and_colours_are_saved, Author) {
    // The starting node is fetched before the entry is chosen, and the walk to the end of the list
    // afterwards arrives at the new object. The list must not be empty at the start. The result
    // has the form in which a saved skin gives a name.
    const auto make = [&](const std::string& tool, const char* entry, AM_Tree* last) {
        click(tool, platform::ModifierShift);
        choose(entry);
        while (last->getNext())
            last = last->getNext();
        return "name='" + std::string(last->getName()) + "'";
    };
    open('s');
    const std::string shape = make("*i*ShapeEditor", "create new/Circ Shape", viewMan().getFirstGraphic());
    open('s');
    open('c');
    const std::string colour = make("*i*ColourEditor", "create new Colour", viewMan().getFirstColour());
    viewMan().saveSetup();
    const std::string saved = read(viewMan().getSkinName());
    BOOST_TEST(saved.find(shape) != saved.npos);
    open('s');
    click("*i*ShapeEditor", platform::ModifierShift);
    // findEntry returns -1 for a missing entry where choose would throw, so it can test for
    // absence.
    BOOST_TEST(findEntry("select shape/eye") < 0); // it is in no skin
    BOOST_TEST(saved.find(colour) != saved.npos);
}

BOOST_FIXTURE_TEST_CASE(gradients_get_rows_of_fields, Author) {
    open('c');
    click("*i*ColourEditor", platform::ModifierShift);
    choose("create new Gradient");
    BOOST_TEST(find("*i*ColSlider_2_5").isVisible());
    const float height = find("*i*GradientLab").getBounds().height;
    // Two rows of 90 and 48 besides make 228; a third row makes it 318.
    BOOST_TEST(height == 2 * 90 + 48);
    click("*i*ColourEditor", platform::ModifierShift);
    choose("add Gradient Element");
    BOOST_TEST(find("*i*GradientLab").getBounds().height == height + 90);
    AM_Tree* gradient = viewMan().getFirstColour();
    while (gradient->getNext())
        gradient = gradient->getNext();
    // The gradient is the last colour, and the element just added is its second child. The name is
    // copied before the undo takes the element away.
    const std::string added = gradient->getFirstChild()->getNext()->getName();
    viewMan().undo();
    BOOST_TEST(find("*i*GradientLab").getBounds().height == height);
    BOOST_TEST(!find("*i*ColSlider_3_5").isVisible());
    click("One", platform::ModifierSecondary);
    BOOST_TEST(findEntry("Colours/Border/" + added) < 0);
    // findEntry leaves the menu open, unlike choose, so it is closed by hand.
    viewMan().getOverlays().closeMenu();
    viewMan().redo();
    BOOST_TEST(find("*i*GradientLab").getBounds().height == height + 90);
    click("*i*ColourEditor", platform::ModifierShift);
    choose("warm");
    BOOST_TEST(!find("*i*ColSlider_2_5").isVisible());
}

BOOST_FIXTURE_TEST_CASE(the_outline_selects_hides_and_sorts, Author) {
    open('t');
    auto& tree = find<AM_View_TreeGraph>("*i*TreeView");
    const AM_Rect& box = tree.getBounds();
    // Rows start 24 below the top and are 40 high; the point lies 10 into the row. Row 2, for
    // instance, is hit at 114.
    const auto row = [&](int index, float x) { return AM_Point{box.x + x, box.y + 24 + 40 * index + 10}; };
    click(row(0, box.width - 10)); // into the pane
    BOOST_TEST(tree.getRowControl(0)->getName() == "One");
    click(row(2, 150));
    BOOST_TEST(selected() == &find("Three"));
    // Starts at the left edge of row 0 and ends on row 1, which hides both controls passed over.
    // Further right, at 150, the same gesture moves a row instead.
    drag(row(0, 10), 0, 40);
    BOOST_TEST(!find("One").isVisible());
    BOOST_TEST(!find("Two").isVisible());
    BOOST_TEST(find("Three").isVisible());
    drag(row(2, 150), 0, -80); // before the first
    BOOST_TEST(tree.getRowControl(0)->getName() == "Three");
    viewMan().undo();
    BOOST_TEST(tree.getRowControl(0)->getName() == "One");
    // A height of 10 is above the first row, in the strip that leads back to the parent.
    click({box.x + 50, box.y + 10}); // out again, and no further
    click({box.x + 50, box.y + 10});
    BOOST_TEST(tree.getRowControl(0)->getName() == "Skin");
}

BOOST_AUTO_TEST_CASE(an_image_is_scaled_over_its_background) {
    EditorFixture editor("COLOUR name='warm' rgba='ff8040ff'\n"
                         "COLOUR name='cold' rgba='4080ffff'\n"
                         "GRAPHIC type='rounded rect' name='plate' path='1'\n"
                         "GR_PROPERTY graphic='plate' name='width' id='0' value='20'\n"
                         "GR_PROPERTY graphic='plate' name='height' id='0' value='20'\n"
                         "GR_PROPERTY graphic='plate' name='border' id='0' value='0'\n"
                         "GR_PROPERTY graphic='plate' name='radius' id='0' value='0'\n"
                         "GR_PROPERTY graphic='plate' name='colour' id='0' value='warm'\n"
                         "CONTROL type='GraphicControl' name='G' bounds='0 0 100 100' parent='root' layerMask='1'\n"
                         "PROPERTY control='G' name='colours' id='0' value='cold'\n"
                         "PROPERTY control='G' name='graphics' id='1' value='plate'\n");
    editor.tick();
    // Warm has a red part of ff and cold one of 40, so red alone tells the image from its
    // background.
    const auto isWarm = [&](float x) { return editor.pixel({x, 50}) >> 16 == 0xFF; };
    BOOST_TEST(isWarm(50));
    BOOST_TEST(!isWarm(35));
    // The image is centred and 20 wide, so it covers 40 to 60. Ten steps take the scale from 1 to
    // 2 and it covers 30 to 70, which takes in 35 but not 25.
    editor.wheel("G", 10); // the scale, in steps of 0.1
    editor.tick();
    BOOST_TEST(isWarm(35));
    BOOST_TEST(!isWarm(25));
}

BOOST_AUTO_TEST_CASE(an_image_takes_every_blend_mode_that_there_is) {
    EditorFixture editor("CONTROL type='GraphicControl' name='G' bounds='0 0 100 100' parent='root' layerMask='1'\n");
    // The order matters, as all three modes go to the same control: "unknown" has to leave the
    // "multiply" set before it. An empty second text means that no blend mode is written at all.
    for (const auto& [mode, written] :
         {std::pair("multiply", "'multiply'"), std::pair("unknown", "'multiply'"), std::pair("selected", "")}) {
        editor.find("G").setProperty("blendMode", 0, mode);
        std::string skin;
        editor.find("G").writeProperties(skin);
        const size_t line = skin.find("name='blendMode'");
        // Without a blendMode entry the expected text must be empty; with one, it must be found
        // from that entry onwards. The extra parentheses hand Boost a single value.
        BOOST_TEST((line == skin.npos ? *written == '\0' : *written && skin.find(written, line) != skin.npos), mode);
    }
}

BOOST_AUTO_TEST_CASE(noise) {
    // The wave t - 3t² + 2t³ of each coordinate, over the root of 2
    BOOST_TEST(std::fabs(perlinNoise2D(0.25, 0.5, 2, 2, 1) + 0.09375 / std::sqrt(2.0)) < 1e-12);
    BOOST_TEST(perlinNoise2D(0.3, 0.7, 2, 2, 0) == 0);
    // Coordinates this large fit no integer type, yet the result must stay finite.
    BOOST_TEST(std::isfinite(perlinNoise2D(1e300, -1e300, 0, 9, 99)));
    for (int i = 0; i < 100; ++i) {
        // The points run from 0 to about 36.6 and from 0 down to about -189, so negative
        // coordinates are covered too.
        const float distance = cellNoise({static_cast<float>(i) * 0.37f, static_cast<float>(i) * -1.91f}, 1);
        BOOST_TEST((distance >= 0 && distance <= 1));
    }
}

BOOST_AUTO_TEST_SUITE_END()
