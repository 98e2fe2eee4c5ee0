/*
 * Checks how panes show, hide, collapse, move and paint their children, by building small skins as
 * text, working on them with the mouse or direct calls, and looking at visibility, bounds or
 * pixels. The first suite shares a skin with three layers and adds to it where a test needs more.
 * Its tests of collapsible panes follow one rule from several sides: the parent shrinks and grows
 * with the pane, but the text that is saved stays that of the open state. The second suite paints
 * coloured spots, filters and surfaces into a pane with an image of its own and reads the result
 * back from single pixels.
 */
#include "editor/panels/Pane.h"

#include "editor/graphics/Context.h"
#include "editor/panels/Surface.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

#include <map>
#include <random>

namespace {

/// "Pages" has three layers with a pane on each.
struct Pages : EditorFixture {
    // The bits of a layerMask stand for the layers: 1, 2 and 4 put P1, P2 and P3 on the layers 0,
    // 1 and 2. Help lies outside of "Pages" and begins hidden.
    Pages()
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root'\n"
                        "CONTROL type='Pane' name='Pages' bounds='10 10 200 100' parent='Skin'\n"
                        "PROPERTY control='Pages' name='layer' id='0' value='one'\n"
                        "PROPERTY control='Pages' name='layer' id='1' value='two'\n"
                        "PROPERTY control='Pages' name='layer' id='2' value='three'\n"
                        "CONTROL type='Pane' name='P1' bounds='10 10 50 50' parent='Pages' layerMask='1'\n"
                        "CONTROL type='Pane' name='P2' bounds='10 10 50 50' parent='Pages' layerMask='2'\n"
                        "CONTROL type='Pane' name='P3' bounds='10 10 50 50' parent='Pages' layerMask='4'\n"
                        "CONTROL type='Pane' name='Help' bounds='220 10 50 50' parent='Skin'\n"
                        "PROPERTY control='Help' name='hideOnInit' id='0' value='YES'\n") {}

    AM_View_Pane& pane(const char* name) { return find<AM_View_Pane>(name); }
    // The names of the visible panes in a fixed order, joined without a separator, so that one
    // comparison also tells which panes are hidden.
    std::string shown() {
        std::string names;
        for (const char* const name : {"P1", "P2", "P3", "Help"})
            if (find(name).isVisible())
                names += name;
        return names;
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Pane, Pages)

BOOST_AUTO_TEST_CASE(one_layer_shows) {
    BOOST_TEST(shown() == "P1");
    // The fraction is cut off: 2.7 gives layer 2, where rounding would give 3, which doesn't
    // exist. Values outside of 0 to 2, and NAN, end on the first layer.
    for (const auto& [value, expected] : std::initializer_list<std::pair<float, const char*>>{
             {2.7f, "P3"}, {1, "P2"}, {3, "P1"}, {-1, "P1"}, {NAN, "P1"}}) {
        pane("Pages").setParameterValue(0, value);
        BOOST_TEST(shown() == expected);
    }
    // Hidden along with its pane, and back on its layer only
    pane("Pages").selectLayer(1);
    pane("Pages").hide();
    BOOST_TEST(shown() == "");
    // Showing the outer pane passes through to the children, but must bring back just the layer
    // that was selected. P1 and P3 stay hidden, and so does Help.
    pane("Skin").show();
    BOOST_TEST(shown() == "P2");
}

BOOST_AUTO_TEST_CASE(hidden_panes_show_only_when_they_are_meant) {
    // Help is hidden by its own property, so showing its parent isn't enough; it takes a call for
    // Help itself.
    pane("Skin").show();
    BOOST_TEST(!find("Help").isVisible());
    find("Help").show();
    BOOST_TEST(find("Help").isVisible());
}

BOOST_AUTO_TEST_CASE(a_skin_never_opens_as_an_empty_window) {
    for (const std::string type : {"Pane", "Rack"}) {
        const std::string skin = "CONTROL type='" + type + "' name='Skin' bounds='0 0 400 300' parent='root'\n";
        // Both large panes ask to be hidden, and Stray is a small one beside them. Skin must open
        // in spite of its property, while Help stays hidden although it comes first and is larger.
        EditorFixture editor("CONTROL type='Pane' name='Help' bounds='0 0 500 400' parent='root'\n"
                             "PROPERTY control='Help' name='hideOnInit' id='0' value='YES'\n" +
                             skin +
                             "PROPERTY control='Skin' name='hideOnInit' id='0' value='YES'\n"
                             "CONTROL type='Pane' name='Inner' bounds='10 10 50 50' parent='Skin'\n"
                             "CONTROL type='Pane' name='Stray' bounds='410 0 28 28' parent='root'\n");
        BOOST_TEST(editor.find("Inner").isVisible());
        BOOST_TEST(!editor.find("Help").isVisible());
    }
}

BOOST_AUTO_TEST_CASE(panes_can_stand_in_each_other) {
    std::string skin, around = "Skin";
    // Each level would double the work: 2 to the power of 40 is about a million million visits.
    for (int i = 0; i < 40; ++i) { // with two visits of each pane's children this would take days
        const std::string name = "N" + std::to_string(i);
        skin += "CONTROL type='Pane' name='" + name + "' bounds='0 0 50 50' parent='" + around + "'\n";
        around = name;
    }
    addSkin(skin);
    pane("Skin").hide();
    pane("Skin").show();
    BOOST_TEST(find("N39").isVisible());
}

BOOST_AUTO_TEST_CASE(names_and_children_turn_the_page) {
    // A layer can be selected by its name as well as by its number.
    viewMan().setHighlightedName("two");
    BOOST_TEST(shown() == "P2");
    // The sender is the child that wants to be seen, and the pane turns to the layer it is on.
    pane("Pages").receiveMessage(&find("P3"), AM_Message_Reveal, 0, nullptr);
    BOOST_TEST(shown() == "P3");
    // Not while the user works on a control that would vanish
    viewMan().setActiveControl(&find("P3"));
    pane("Pages").receiveMessage(&find("P1"), AM_Message_Reveal, 0, nullptr);
    BOOST_TEST(shown() == "P3");
}

BOOST_AUTO_TEST_CASE(a_layer_called_minus_collapses_the_pane) {
    addSkin("CONTROL type='Pane' name='Frame' bounds='0 200 100 80' parent='Skin'\n"
            "CONTROL type='CollPane' name='Fold' bounds='0 40 100 40' parent='Frame'\n"
            "PROPERTY control='Fold' name='layer' id='1' value='-'\n");
    // The pane fills the lower 40 of the frame's 80 units, so collapsing leaves 40. Selecting the
    // same layer again must not take the height off, or add it, a second time.
    for (int i = 0; i < 2; ++i) { // once more changes nothing
        pane("Fold").selectLayer(1);
        BOOST_TEST(find("Frame").getBounds().height == 40);
    }
    for (int i = 0; i < 2; ++i) {
        pane("Fold").selectLayer(0);
        BOOST_TEST(find("Frame").getBounds().height == 80);
    }
    // With free space below it, too
    find("Frame").setBounds({0, 200, 100, 200});
    for (int i = 0; i < 2; ++i) {
        pane("Fold").selectLayer(1);
        BOOST_TEST(find("Frame").getBounds().height == 160);
        pane("Fold").selectLayer(0);
        BOOST_TEST(find("Frame").getBounds().height == 200);
    }
    // One in another one, whichever opens first
    addSkin("CONTROL type='CollPane' name='Inner' bounds='0 20 100 20' parent='Fold'\n"
            "PROPERTY control='Inner' name='layer' id='1' value='-'\n");
    // Inner takes 20 from Fold, then Fold takes the remaining 20, which makes 200 - 40 = 160 for
    // the frame. When Inner opens first, Fold is still collapsed and has to remember the 20 units,
    // or it would come back too low.
    for (const bool outwards : {false, true}) {
        pane("Inner").selectLayer(1);
        pane("Fold").selectLayer(1);
        BOOST_TEST(find("Frame").getBounds().height == 160);
        pane(outwards ? "Inner" : "Fold").selectLayer(0);
        pane(outwards ? "Fold" : "Inner").selectLayer(0);
        BOOST_TEST(find("Frame").getBounds().height == 200);
        BOOST_TEST(find("Fold").getBounds().height == 40);
    }
}

BOOST_AUTO_TEST_CASE(open_panes_between_collapsed_ones_can_be_pressed) {
    static constexpr const char* k_Folds[] = {"Upper", "Middle", "Lower"};
    std::string skin = "CONTROL type='Pane' name='Folds' bounds='100 100 100 120' parent='Skin'\n";
    // The heights 44, 36 and 40 fill the parent's 120 without a gap. The strings leave out the
    // outer quotes, which the surrounding text supplies; the same goes for the layers below.
    for (int i = 0; const char* const place : {"0 0 100 44", "0 44 100 36", "0 80 100 40"}) {
        const std::string name = k_Folds[i++];
        skin += "CONTROL type='CollPane' name='" + name + "' bounds='" + place + "' parent='Folds'\n";
        for (const char* const layer : {"0' value='Open", "1' value='-"})
            skin += "PROPERTY control='" + name + "' name='layer' id='" + layer + "'\n";
    }
    viewMan().parseSetup(skin, true);
    find("Folds").show();
    const auto write = [&] {
        std::string text;
        find("Folds").writeControls(text);
        return text;
    };
    // The text of the open state. It is compared after each step, since collapsing must not leak
    // into what is saved.
    const std::string saved = write();
    BOOST_TEST(saved.find("name='Lower' bounds='0.00 80.00 100.00 40.00'") != saved.npos);
    std::map<int, float> heights; // by the panes that are collapsed, whichever went first
    // Without a seed of its own the generator gives the same sequence in each run, so a failure
    // can be repeated.
    std::minstd_rand random;
    for (int step = 0, collapsed = 0; step < 200; ++step) {
        const int changed = static_cast<int>(random() % 3);
        // One bit for each pane, set while it is collapsed: 5 means that Upper and Lower are
        // collapsed and Middle is open. The bit is also the number of the layer to select.
        collapsed ^= 1 << changed;
        pane(k_Folds[changed]).selectLayer(collapsed >> changed & 1);
        BOOST_TEST_CONTEXT(collapsed) {
            for (int i = 0; i < 3; ++i) {
                const AM_Rect& box = find(k_Folds[i]).getBounds();
                // One unit inside the upper and the lower edge, where a neighbour that was moved
                // wrongly would cover the pane first. The x of 150 is the middle of the parent, as
                // getBounds() and the point both count from the root, unlike the bounds in a skin.
                for (const float y : {box.y + 1, box.y + box.height - 1})
                    if (!(collapsed >> i & 1))
                        BOOST_TEST(viewMan().getRootControl()->getControlInPoint({150, y}) == &find(k_Folds[i]));
            }
            const float height = find("Folds").getBounds().height;
            // The first visit of a combination stores its height. On later visits try_emplace()
            // leaves that entry alone and returns it, so the height must not depend on the way
            // that led there.
            BOOST_TEST(heights.try_emplace(collapsed, height).first->second == height);
            BOOST_TEST(write() == saved);
        }
    }
    // The 200 steps have to reach all eight combinations, or the checks below would read entries
    // that were never measured. Collapsing Lower alone leaves 120 - 40 = 80.
    BOOST_TEST(heights.size() == 8u);
    BOOST_TEST(heights[0] == 120);
    BOOST_TEST(heights[4] == 80);
    BOOST_TEST(heights[7] == 0);
}

BOOST_AUTO_TEST_CASE(who_collapses_a_pane_can_open_it_again) {
    // The selector text also closes the quote of the bounds and names the parent. The height is
    // what the parent needs to keep the selector in view: below the pane it ends at 60 + 16 = 76,
    // so the parent gives up 4 units instead of 60. A selector outside of the parent lets it
    // shrink to 0.
    struct {
        const char *selector, *pane;
        float height; // of the parent while the pane is collapsed
    } static const k_Skins[] = {
        {"0 4 40 16' parent='Frame", "0 20 100 60", 20},             // above the pane
        {"0 60 40 16' parent='Frame", "0 0 100 60", 76},             // below it
        {"0 2 40 16' parent='Frame", "0 0 100 80", 18},              // on it
        {"0 2 40 16' layerMask='3' parent='Fold", "0 0 100 80", 18}, // in it
        {"0 140 40 16' parent='Skin", "0 0 100 80", 0},
    };
    for (const auto& row : k_Skins) {
        // The selector and the button share the pane's page: the selector names the pane as its
        // client, the button has the same parameter. Adding 1 to the selector text skips its
        // leading 0, so "60" and " 4 40 16" put the button at x = 60, beside the selector with the
        // same y, size and parent.
        EditorFixture editor(std::string("CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root'\n"
                                         "CONTROL type='Pane' name='Frame' bounds='0 0 100 80' parent='Skin'\n"
                                         "CONTROL type='CollPane' name='Fold' bounds='") +
                             row.pane +
                             "' parent='Frame'\n"
                             "PROPERTY control='Fold' name='layer' id='0' value='Open'\n"
                             "PROPERTY control='Fold' name='layer' id='1' value='-'\n"
                             "PARAMETER control='Fold' port='LayerMem' module='PCore' parameter='PAGE'\n"
                             "CONTROL type='LayerSelector' name='Tabs' bounds='" +
                             row.selector +
                             "'\nPROPERTY control='Tabs' name='clientpane' id='0' value='Fold'\n"
                             "CONTROL type='Button On-Off' name='Button' bounds='60" +
                             (row.selector + 1) +
                             "'\nPARAMETER control='Button' port='Button Value' module='PCore' parameter='PAGE'\n");
        const auto getHeight = [&] { return editor.find("Frame").getBounds().height; };
        BOOST_TEST_CONTEXT(row.selector) {
            // With two layers, the right half of the selector stands for the second one, which
            // collapses the pane; the left half opens it.
            editor.click(editor.on("Tabs", 0.75f));
            BOOST_TEST(getHeight() == row.height);
            // The page is a parameter of the song, so it outlives the editor and the pane must
            // come up collapsed.
            editor.close(); // it is collapsed in the song
            editor.open();
            BOOST_TEST(getHeight() == row.height);
            // Both points are taken before the first turn, while the pane is collapsed, so they
            // are where the user would find the controls then. Each turn ends with the pane
            // collapsed again for the next one.
            for (const AM_Point opens : {editor.on("Tabs", 0.25f), editor.on("Button")}) {
                editor.click(opens);
                BOOST_TEST(getHeight() == 80);
                editor.click("Button");
                BOOST_TEST(getHeight() == row.height);
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(collapsible_panes_leave_their_parent_as_it_was_saved) {
    constexpr char k_Fold[] = "CONTROL type='CollPane' name='Fold' bounds='0 40 100 40' parent='Frame'\n"
                              "PROPERTY control='Fold' name='layer' id='0' value='Open'\n"
                              "PROPERTY control='Fold' name='layer' id='1' value='-'\n";
    const auto getHeight = [&] { return find("Frame").getBounds().height; };
    // Reads a skin into the running editor and shows the frame. Since this makes new controls, the
    // helpers look the frame up by name each time instead of keeping a reference.
    const auto read = [&](const std::string& skin) {
        viewMan().parseSetup(skin, true);
        find("Frame").show();
    };
    // One that was saved without the height of the collapsed pane gets it back.
    read(std::string("CONTROL type='Pane' name='Frame' bounds='0 200 100 40' parent='Skin'\n") + k_Fold);
    // The pane ends at 40 + 40 = 80, beyond the 40 that the text gives the frame, so the frame
    // grows to hold it.
    BOOST_TEST(getHeight() == 80);
    const auto write = [&] {
        std::string skin;
        find("Frame").writeControls(skin);
        find("Frame").writeAllProperties(skin);
        return skin;
    };
    // The pane is opened before it is moved, so that its full height counts. Placed at 240 + reach
    // it ends that far below the frame, whose lower end is at 280.
    for (const float reach : {0.f, 4.f, 30.f, 100.f}) // below its parent
        for (const int layer : {0, 1}) {
            pane("Fold").selectLayer(0);
            find("Fold").moveTo({find("Fold").getBounds().x, 240 + reach});
            pane("Fold").selectLayer(layer);
            BOOST_TEST_CONTEXT(reach << " below, layer " << layer)
            for (int i = 0; i < 2; ++i) {
                const std::string saved = write();
                AM_ViewControl& frame = find("Frame");
                // Taken out of its parent before it is deleted; the frame that is read next then
                // has no namesake.
                frame.unlink();
                delete &frame;
                read(saved);
                BOOST_TEST(getHeight() == 80);
                BOOST_TEST(write() == saved);
                pane("Fold").selectLayer(1);
                // A pane that sticks out by 0 or 4 units still takes its 40 off the frame. With 30
                // or 100 it counts as lying elsewhere, and the frame keeps its height.
                BOOST_TEST(getHeight() == (reach < 5 ? 40 : 80));
                BOOST_TEST(write() == saved);
                pane("Fold").selectLayer(0);
                BOOST_TEST(getHeight() == 80);
            }
        }
}

BOOST_AUTO_TEST_CASE(a_pane_takes_no_control_that_contains_it) {
    // Taking in its own ancestor, or itself, would close a ring of parents. Both requests leave P1
    // where it was, whereas Help, which doesn't contain P1, is accepted.
    pane("P1").receiveMessage(&find("Skin"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    pane("P1").receiveMessage(&find("P1"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    BOOST_TEST(find("P1").getParentControl() == &find("Pages"));
    pane("P1").receiveMessage(&find("Help"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    BOOST_TEST(find("Help").getParentControl() == &find("P1"));
}

BOOST_AUTO_TEST_CASE(panes_above_overlays_are_counted_once) {
    // An empty list is the sign of suspension, so P1 has to be put in the order first; otherwise
    // the list would be empty from the start.
    const auto suspended = [&] { return viewMan().getOrderedControls().empty(); };
    find("P1").setOrderLevel(1);
    viewMan().addToControlOrder(&find("P1"));
    find("Help").show();
    BOOST_TEST(!suspended());
    // The property comes while Help already shows, and then it is shown once more. If that counted
    // twice, a single removal below would leave the order suspended.
    find("Help").setProperty("isAboveOverlays", 0, "YES"); // while it shows
    find("Help").show();
    BOOST_TEST(suspended());
    AM_ViewControl& help = find("Help");
    help.unlink();
    delete &help; // while it shows
    BOOST_TEST(!suspended());
}

BOOST_AUTO_TEST_CASE(a_movable_pane_stays_inside_its_parent) {
    addSkin("CONTROL type='Pane' name='Note' bounds='300 100 60 40' parent='Skin'\n"
            "PROPERTY control='Note' name='movable' id='0' value='YES'\n");
    drag("Note", -20, 10);
    BOOST_TEST((find("Note").getBounds() == AM_Rect{280, 110, 60, 40}));
    // Held back at the parent's edge: 400 - 60 = 340 and 300 - 40 = 260.
    drag("Note", 900, 900);
    BOOST_TEST((find("Note").getBounds() == AM_Rect{340, 260, 60, 40}));
    // It comes to the front, and isn't painted twice there
    addSkin("CONTROL type='Pane' name='Wall' bounds='330 250 40 40' parent='Skin'\n");
    // The point lies on Note but to the right of Wall, which ends at 370. The next point lies on
    // both, and Wall was added later, so finding Note there proves that the click brought it
    // forward. The empty order shows that it isn't painted as an overlay as well.
    click({385, 290});
    BOOST_TEST(viewMan().getRootControl()->getControlInPoint({345, 265}) == &find("Note"));
    BOOST_TEST(viewMan().getOrderedControls().empty());
}

BOOST_AUTO_TEST_CASE(a_cached_image_follows_its_children) {
    addSkin("COLOUR name='dark' rgba='102030ff'\nCOLOUR name='light' rgba='a0b0c0ff'\n"
            "CONTROL type='Pane' name='Cached' bounds='220 100 80 80' parent='Skin'\n"
            "PROPERTY control='Cached' name='useOffscreen' id='0' value='YES'\n"
            "CONTROL type='Pane' name='Spot' bounds='10 10 40 40' parent='Cached'\n"
            "PROPERTY control='Spot' name='colours' id='0' value='dark'\n");
    tick();
    // The middle of Spot, which covers 230 to 270 and 110 to 150 on the screen.
    BOOST_TEST(pixel({250, 130}) == 0x102030u);
    // Changing a child must renew the image its parent keeps; an outdated image would still give
    // the dark colour.
    find("Spot").setColour(viewMan().findColour("light"), 0);
    tick();
    BOOST_TEST(pixel({250, 130}) == 0xa0b0c0u);
    viewMan().invalidate(); // painted from the image
    BOOST_TEST(pixel({250, 130}) == 0xa0b0c0u);
}

BOOST_AUTO_TEST_SUITE_END()

namespace {

/// A filter that takes the colours out of what has been painted before it.
class Grey final : public AM_ViewControl {
public:
    Grey(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
        setupControl({.typeFlags = AM_Type_ImageFilter});
    }
    void draw(AM_Context& context) override {
        ++count;
        context.toGrey();
    }
    // How often the filter has run, which tells a test whether the image was painted anew or
    // reused.
    int count = 0;
};
constexpr AM_ControlTypeInfo k_Grey = {"Grey", 20, 20, 0, createControlOf<Grey>};
constexpr const AM_ControlTypeInfo* k_Compositing[] = {&AM_View_Pane::typeInfo, &AM_View_Surface::typeInfo, &k_Grey};

/// Red spots from left to right, with a filter or surface between them, in a pane with an image of its own.
struct Compositing : EditorFixture {
    Compositing() : EditorFixture("COLOUR name='red' rgba='c00000ff'\n", {k_Compositing, {}}) {}

    // Builds the pane from a list of children. Only spots move the position on, so a filter or
    // surface shares the place of the next spot: "spot", "Grey", "spot" become spot0, Grey20 and
    // spot20. For a surface the first word is the type and the rest its compositing mode.
    void show(std::initializer_list<const char*> children) {
        viewMan().clearSetup();
        std::string skin = "COLOUR name='red' rgba='c00000ff'\nCOLOUR name='white' rgba='ffffffff'\n"
                           "CONTROL type='Pane' name='Image' bounds='0 0 200 50' parent='root'\n"
                           "PROPERTY control='Image' name='useOffscreen' id='0' value='YES'\n"
                           "PROPERTY control='Image' name='colours' id='0' value='white'\n";
        int x = 0;
        for (const std::string child : children) {
            const bool isSpot = child == "spot";
            const std::string name = child + std::to_string(x);
            skin += "CONTROL type='" + (isSpot ? "Pane" : child.substr(0, child.find(' '))) + "' name='" + name +
                    "' bounds='" + std::to_string(x) + " 0 20 50' parent='Image'\n";
            if (isSpot) {
                skin += "PROPERTY control='" + name + "' name='colours' id='0' value='red'\n";
                x += 20;
            } else if (child != "Grey")
                skin += "PROPERTY control='" + name + "' name='compositing' id='0' value='" +
                        child.substr(child.find(' ') + 1) + "'\n";
        }
        addSkin(skin);
        viewMan().invalidate();
    }
    /// What a spot looks like: Red, Grey or none.
    std::string look() {
        std::string spots;
        // The middles of the first three places, at 10, 30 and 50. White must be tested first, as
        // its red and green are equal like those of a grey; a red spot has 0xC0 and 0.
        for (float x = 10; x < 60; x += 20) {
            const uint32_t colour = pixel({x, 25});
            const uint32_t red = colour >> 16, green = colour >> 8 & 0xFF;
            spots += red == 0xFF ? '-' : red == green ? 'G' : 'R';
        }
        return spots;
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(PaneCompositing, Compositing)

BOOST_AUTO_TEST_CASE(filters_work_on_what_stands_before_them) {
    // A filter reaches back over its predecessors, not just over its own bounds. An offscreen
    // surface limits that: in the fifth row the first spot stands before the buffer and stays red,
    // the second is in it and turns grey, and the third comes after the filter.
    const struct {
        std::initializer_list<const char*> children;
        const char* look;
    } rows[] = {
        {{"spot", "spot"}, "RR-"},
        {{"spot", "Grey", "spot"}, "GR-"},
        {{"spot", "Grey", "spot", "Grey", "spot"}, "GGR"},
        {{"Surface offscreen buffer", "spot", "Grey", "spot"}, "GR-"},
        {{"spot", "Surface offscreen buffer", "spot", "Grey", "Surface switch blendmode", "spot"}, "RGR"},
        {{"spot", "Surface live drawing", "spot"}, "RR-"},
    };
    for (const auto& row : rows) {
        show(row.children);
        BOOST_TEST(look() == row.look);
        viewMan().invalidate(); // from the image that has been kept
        BOOST_TEST(look() == row.look);
    }
}

BOOST_AUTO_TEST_CASE(a_control_behind_the_last_filter_leaves_the_image_alone) {
    show({"spot", "Grey", "spot"});
    const int painted = find<Grey>("Grey20").count;
    // This spot comes after the filter, so redrawing it needn't run the filter again. The one
    // before the filter is part of what gets filtered, and costs exactly one more run.
    find("spot20").redraw();
    tick();
    BOOST_TEST(find<Grey>("Grey20").count == painted);
    find("spot0").redraw();
    tick();
    BOOST_TEST(find<Grey>("Grey20").count == painted + 1);
}

BOOST_AUTO_TEST_SUITE_END()
