/*
 * Tests how wires between "Wire Out" and "Wire In" controls are drawn, chained, coloured, saved
 * and undone. A generated skin text is loaded into an editor, simulated mouse and key input
 * changes it, and a short string of sources and leaders is compared with what is expected. The
 * parameters S0 to S3 hold the source of each input, while the texts WSeq and WCol hold who
 * follows whom and the colours. The host side can change these too, so most steps end with a tick
 * that lets the editor catch up before it is read.
 */
#include "editor/wires/WireIn.h"
#include "support/CapturedLog.h"
#include "support/EditorFixture.h"
#include "support/EditorModule.h"

#include <boost/test/unit_test.hpp>

#include <chrono>
#include <thread>

namespace {

// Builds six wire colours, two outputs and numWires inputs in rows of ten. W12, for example, lies
// at x = 100 + 2 * 45 = 190 and y = 20 + 1 * 32 = 52. Each input Wn is bound to the parameter Sn.
std::string getSkin(int numWires) {
    static constexpr const char* k_WireColours[] = {"FF6040FF", "FFB030FF", "60C060FF",
                                                    "40B0D0FF", "6070FFFF", "D060D0FF"};
    std::string skin = "COLOUR name='Back' rgba='202428FF'\n";
    for (int colour = 1; colour <= 6; ++colour)
        skin += "COLOUR name='WireC" + std::to_string(colour) + "' rgba='" + k_WireColours[colour - 1] + "'\n";
    skin += "CONTROL type='Pane' name='Skin' bounds='0 0 600 400' parent='root'\n"
            "PROPERTY control='Skin' name='colours' id='0' value='Back'\n"
            "CONTROL type='Wire Out' name='Wire@LFO' bounds='10 10 24 24' parent='Skin'\n"
            "CONTROL type='Wire Out' name='Wire@ENV' bounds='10 60 24 24' parent='Skin'\n";
    for (int i = 0; i < numWires; ++i) {
        const std::string name = "W" + std::to_string(i);
        skin += "CONTROL type='Wire In' name='" + name + "' bounds='" + std::to_string(100 + i % 10 * 45) + " " +
                std::to_string(20 + i / 10 * 32) + " 24 24' parent='Skin'\nPARAMETER control='" + name +
                "' port='Wire Param' module='Edit' parameter='S" + std::to_string(i) + "'\n";
    }
    return skin;
}

// Appended to a skin to bind the two texts to W0. Tests that need a skin without a boss leave it
// out.
constexpr char k_BossPorts[] = "PARAMETER control='W0' port='WireSeqText' module='Edit' parameter='WSeq'\n"
                               "PARAMETER control='W0' port='WireColourText' module='Edit' parameter='WCol'\n";

/// Four inputs, two sources. "W0" is the boss.
struct Wires : EditorFixture {
    // The suite builds one with the defaults for each test. Tests that need another skin or
    // instrument make a second one and work on that.
    explicit Wires(const std::string& skin = getSkin(4) + k_BossPorts,
                   void (*addModules)(Quillane_AudioMan&) = addEditorModule<4>)
        : EditorFixture(skin, getEditorTypes(), 0, addModules) {}

    AM_View_WireIn& wire(int number) { return find<AM_View_WireIn>("W" + std::to_string(number)); }
    void drag(std::string_view from, std::string_view to, int modifiers = 0) {
        const AM_Point start = on(from), end = on(to);
        EditorFixture::drag(start, end.x - start.x, end.y - start.y, modifiers);
        tick();
    }
    /// "1 1<0 0 0": the source of each wire and whom it follows.
    std::string wires() {
        // Reads W0 to W3 by name, so it is meant for skins that hold all four. The first letter of
        // a leader's name is skipped, which turns "W0" into "0".
        std::string text;
        for (int i = 0; i < 4; ++i) {
            text += (i ? " " : "") + std::to_string(static_cast<int>(get("Edit:S" + std::to_string(i))));
            if (const AM_View_WireIn* const proxy = wire(i).getProxy())
                text += "<" + std::string(proxy->getName() + 1);
        }
        return text;
    }
    void setText(std::string_view path, const std::string& text) {
        interface().view_setParameter(parameter(path).ParamID, AM_ParameterValue(std::string_view(text)));
        tick();
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(WirePlugs, Wires)

BOOST_AUTO_TEST_CASE(wires_are_drawn_moved_chained_cut_and_undone) {
    // The rows build on each other: each starts from the wires that the one before has left. The
    // copy with Shift, for example, finds "0 2<3 2<1 2", gives W0 the source of W3 and leaves W3
    // connected. The row after it moves whatever hangs on source 2 over to source 1, with the
    // chain intact.
    struct {
        const char *from, *to;
        int modifiers;
        const char* wires;
    } static const k_Drags[] = {
        {"Wire@LFO", "W0", 0, "1 0 0 0"},
        {"W1", "W0", 0, "1 1<0 0 0"}, // pulled out of an input onto another one: it follows that
        {"W2", "W1", 0, "1 1<0 1<1 0"},
        {"Wire@ENV", "W0", 0, "2 2<0 2<1 0"},                 // the whole chain goes along
        {"W3", "Wire@LFO", 0, "2 2<0 2<1 1"},                 // and the other way round
        {"W0", "W3", 0, "0 2<3 2<1 2"},                       // an end that is put elsewhere takes the chain with it
        {"W3", "W0", platform::ModifierShift, "2 2<3 2<1 2"}, // a copy
        {"Wire@ENV", "Wire@LFO", platform::ModifierSecondary, "1 1<3 1<1 1"},
        {"W3", "Skin", 0, "1 0 0 0"}, // cut, with all that hangs on it
        {"W1", "W0", 0, "1 1<0 0 0"},
        {"W2", "W1", 0, "1 1<0 1<1 0"},
        {"Wire@ENV", "W1", 0, "1 2 2<1 0"}, // it goes its own way, and what follows it goes along
        {"W0", "W0", 0, "1 2 2<1 0"},       // a click
        {"W0", "Skin", 0, "0 2 2<1 0"},
    };
    for (const auto& row : k_Drags) {
        const std::string before = wires();
        // Emptied before each drag, so that the count below covers this drag alone. The click on
        // W0 also makes one step, though the wires stay, because a click changes the colour.
        viewMan().flushUndoHistory();
        takeHostLog();
        drag(row.from, row.to, row.modifiers);
        BOOST_TEST_CONTEXT(row.from << " to " << row.to) {
            BOOST_TEST(wires() == row.wires);
            BOOST_TEST(countUndoSteps() == 1);
            viewMan().undo();
            tick(2);
            BOOST_TEST(wires() == before);
            // Redone last, because the next row needs this state.
            viewMan().redo();
            tick(2);
            BOOST_TEST(wires() == row.wires);
        }
    }
}

BOOST_AUTO_TEST_CASE(wires_that_come_to_lie_above_are_painted) {
    for (const auto& [input, source] :
         {std::pair("Edit:S1", 2.f), std::pair("Edit:S2", 1.f), std::pair("Edit:S3", 1.f)}) {
        set(input, source);
        tick();
    }
    drag("Wire@LFO", "W0");
    tick(3);
    // This picture is the sum of the repaints that the changes have caused so far. Repainting the
    // whole view must give the same pixels, or a wire was left out or painted in the wrong order.
    const std::vector<uint8_t> picture = desktop.picture;
    viewMan().invalidate();
    tick();
    BOOST_TEST((picture == desktop.picture));
}

BOOST_AUTO_TEST_CASE(presets_say_who_follows_whom) {
    // Ids are written into the saved texts, so the same names must give the same id for good.
    // Otherwise stored chains and colours would no longer find their wires.
    BOOST_TEST(AM_View_WireIn::makeWireId("Cutoff", "VCF0") == "Alo");
    // One entry of the text, as "follower>leader:".
    const auto item = [&](int follower, int leader) {
        return wire(follower).getWireId() + ">" + wire(leader).getWireId() + ":";
    };
    for (const char* const source : {"Edit:S0", "Edit:S1", "Edit:S2"})
        set(source, 1);
    set("Edit:S3", 2);
    tick(2);
    // One entry and this padding make exactly 9999 characters, the longest text that is still
    // read. One character more, and even the valid entry at its start is ignored.
    const std::string padding(9999 - item(1, 0).size(), 'x');
    // W0 to W2 share source 1 and W3 has source 2, so a link to W3 can't hold. In the ring, the
    // first two links are taken and the third, which would close it, is dropped. Unknown ids and
    // empty entries are skipped without harm to the valid entry after them, but "x>" spoils the
    // entry that it is glued to.
    const std::pair<std::string, const char*> k_Texts[] = {
        {item(1, 0) + item(2, 1), "1 1<0 1<1 2"},
        {item(0, 1) + item(1, 2) + item(2, 0), "1<1 1<2 1 2"}, // no ring
        {item(3, 0) + item(0, 0), "1 1 1 2"},                  // another source, itself
        {"a>b:>:::" + item(1, 0) + "x>" + item(2, 1), "1 1<0 1 2"},
        {item(1, 0) + padding, "1 1<0 1 2"},
        {item(1, 0) + padding + "x", "1 1 1 2"}, // too long
        {"", "1 1 1 2"},
    };
    for (const auto& [text, expected] : k_Texts) {
        BOOST_TEST_CONTEXT(text.substr(0, 40)) {
            setText("Edit:WSeq", text);
            BOOST_TEST(wires() == expected);
        }
    }
    // Who gets another source goes alone, until it is back.
    setText("Edit:WSeq", item(1, 0));
    set("Edit:S0", 2);
    tick(2);
    BOOST_TEST(wires() == "2 1 1 2");
    set("Edit:S0", 1);
    tick(2);
    BOOST_TEST(wires() == "1 1<0 1 2");
    // A source without a plug in this skin
    for (const char* const source : {"Edit:S0", "Edit:S1", "Edit:S2"})
        set(source, 3);
    // The skin has plugs for the sources 1 and 2 only. Inputs with source 3 must keep their chain
    // all the same, and neither a new wire to W3 nor a new colour for W1 may rewrite the text.
    const std::string chain = item(1, 0) + item(2, 1);
    setText("Edit:WSeq", chain);
    set("Edit:S1", 3); // once more
    drag("Wire@LFO", "W3");
    click("W1");
    tick(2);
    BOOST_TEST(wires() == "3 3<0 3<1 1");
    BOOST_TEST(getText("Edit:WSeq") == chain);
}

/// The wire that is copied can have lost its source by the time of the release.
BOOST_AUTO_TEST_CASE(presets_come_while_a_wire_is_copied) {
    drag("Wire@LFO", "W0");
    // The button stays down until the release below, and meanwhile the values change as if a
    // preset were loaded.
    press(on("W0"), platform::ModifierShift);
    move({300, 200});
    for (const auto& [source, value] : {std::pair("Edit:S0", 0.f), {"Edit:S1", 2.f}, {"Edit:S2", 2.f}})
        set(source, value);
    setText("Edit:WSeq", wire(2).getWireId() + ">" + wire(1).getWireId() + ":");
    // The output's display bounds differ from its bounds as long as the wire is held, and must go
    // back after the release.
    BOOST_TEST((find("Wire@LFO").getDisplayBounds() != find("Wire@LFO").getBounds()));
    move({300, 300});
    release();
    tick(2);
    BOOST_TEST((find("Wire@LFO").getDisplayBounds() == find("Wire@LFO").getBounds()));
    // The release over an empty place adds nothing: W0 stays without a source, and the link from
    // the text stands.
    BOOST_TEST(wires() == "0 2 2<1 0");
}

BOOST_AUTO_TEST_CASE(authors_name_and_colour_plugs) {
    AM_ViewControl& plug = find("Wire@LFO");
    plug.setEditMode(true);
    // Sends what the end of a text input for the rename command would send, so no input field has
    // to be opened.
    plug.receiveMessage(nullptr, AM_Message_TextInputEnded, AM_EditMenuCmd_RenameControl,
                        const_cast<char*>("Wire@Wheel"));
    BOOST_TEST(plug.getName() == "Wire@Wheel");
}

BOOST_AUTO_TEST_CASE(wires_keep_their_colours) {
    // Entries are "id>index". The indices run from 0 to 5 for the six colours of the skin, and -1
    // comes out as 5, the last one.
    setText("Edit:WCol", wire(1).getWireId() + ">4:" + wire(2).getWireId() + ">-1");
    BOOST_TEST(wire(1).getColourIndex() == 4);
    BOOST_TEST(wire(2).getColourIndex() == 5);
    // A click changes the colour, a long press doesn't
    drag("Wire@LFO", "W0");
    const int before = wire(0).getColourIndex();
    press(on("W0"));
    // Long enough that the release no longer counts as a click.
    std::this_thread::sleep_for(std::chrono::milliseconds(260));
    release();
    BOOST_TEST(wire(0).getColourIndex() == before);
    click("W0");
    const int chosen = wire(0).getColourIndex();
    BOOST_TEST(chosen != before);
    BOOST_TEST(!find("Wire@LFO").getColour(2)); // the skin's stays
    BOOST_TEST(getText("Edit:WCol").find(wire(0).getWireId() + ">" + std::to_string(chosen)) != std::string::npos);
    tick(2);
    BOOST_TEST(wire(0).getColourIndex() == chosen);
    // The colour must come back from the text that the instrument keeps, since the editor is
    // closed in between.
    close();
    open();
    tick();
    BOOST_TEST(wire(0).getColourIndex() == chosen);
}

BOOST_AUTO_TEST_CASE(other_skins_leave_the_wires_as_they_are) {
    for (const auto& [from, to] : {std::pair("Wire@LFO", "W1"), {"W2", "W1"}, {"W3", "W2"}, {"Wire@ENV", "W0"}})
        drag(from, to);
    // The drags have made W2 follow W1 and W3 follow W2. Giving each wire its own index shows
    // whether opening a skin replaces a follower's colour with its leader's.
    std::string colours; // another one than whom it follows
    for (int i = 0; i < 4; ++i)
        colours += wire(i).getWireId() + ">" + std::to_string(i) + ":";
    setText("Edit:WCol", colours);
    const std::string before = wires(), order = getText("Edit:WSeq");
    colours = getText("Edit:WCol");
    std::string withoutLfo = getSkin(4) + k_BossPorts;
    // Source 1 loses its plug here. The new name is as long as the old one, so the rest of the
    // skin stays the same.
    withoutLfo.replace(withoutLfo.find("Wire@LFO"), 8, "Wire@off");
    // One skin without the output, one with half of the inputs, one with neither inputs nor boss,
    // and at last the full one. The texts must survive those that can't show what they describe.
    for (const std::string& skin : {withoutLfo, getSkin(2) + k_BossPorts, getSkin(0), getSkin(4) + k_BossPorts}) {
        close();
        write(data / "Data/Scripts/Quillane.txt", skin);
        open();
        tick();
        BOOST_TEST(getText("Edit:WSeq") == order);
        BOOST_TEST(getText("Edit:WCol") == colours);
    }
    // Checked after the loop, as only the last skin has both the output and the four inputs.
    BOOST_TEST(wires() == before);
}

BOOST_AUTO_TEST_CASE(a_click_on_the_secondary_button_and_a_double_click) {
    drag("Wire@LFO", "W0");
    drag("W1", "W0");
    click("Wire@LFO", platform::ModifierSecondary);
    // The click alone leaves the wires as they are.
    BOOST_TEST(wires() == "1 1<0 0 0");
    doubleClick("W0");
    tick();
    // A double click cuts W0 alone. W1 keeps source 1 and merely loses its leader, unlike a drag
    // to an empty place, which takes the chain along.
    BOOST_TEST(wires() == "0 1 0 0");
    doubleClick("W0"); // one that isn't connected
    drag("W0", "W1");
    BOOST_TEST(wires() == "1<1 1 0 0");
    click("W2");
    // Comes soon after the click on W2 and could be the second half of a double click. Because the
    // mouse moves before the release, W2 gets source 1.
    press(on("W2"), 0, 100); // quick, but a drag
    move(on("Wire@LFO"));
    release();
    BOOST_TEST(wires() == "1<1 1 1 0");
}

BOOST_AUTO_TEST_CASE(the_menu_chooses_source_and_look) {
    click("W0", platform::ModifierSecondary);
    // Typed letters select the menu entry that begins with them, and the line break confirms it.
    type("E\n"); // "ENV"
    tick(2);
    BOOST_TEST(wires() == "2 0 0 0");
    BOOST_TEST(countUndoSteps() == 1);
    // A point between the ENV output and W0 where the heavier look of the wire changes the pixel.
    const AM_Point middle = {60, 90};
    const uint32_t slim = pixel(middle);
    click("W0", platform::ModifierSecondary);
    type("nn\n"); // "natural"
    tick(2);
    BOOST_TEST(viewMan().getPreferencesStorage().getPreference("Wire In", "WireWeight", 1) == "natural");
    BOOST_TEST(pixel(middle) != slim);

    // The well lit picture comes from beside the editor. Then everything rests.
    const std::vector<uint8_t> quick = desktop.picture;
    // Waits up to about two seconds. The ticks are needed, since the editor takes over the
    // finished picture in them.
    for (int i = 0; i < 2000 && desktop.picture == quick; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        tick();
    }
    BOOST_TEST((desktop.picture != quick));
    tick(2);
    // Discards what has been counted so far, so that the check covers the 20 quiet ticks alone. A
    // count above zero would mean that the editor keeps repainting without a change.
    takePaintedPixels();
    tick(20);
    BOOST_TEST(takePaintedPixels() == 0);
}

/// A skin that doesn't name a boss, and an instrument that can keep the texts.
BOOST_AUTO_TEST_CASE(a_wire_that_gets_a_colour_becomes_the_boss) {
    Wires other(getSkin(4));
    other.drag("Wire@LFO", "W0");
    other.drag("W1", "W0");
    BOOST_TEST(other.wires() == "1 1<0 0 0");
    // The link is stored although no line of this skin binds a control to the text.
    BOOST_TEST(other.getText("Edit:WSeq") == other.wire(1).getWireId() + ">" + other.wire(0).getWireId() + ":");
}

/// An instrument that doesn't keep who follows whom.
BOOST_AUTO_TEST_CASE(a_wire_of_another_source_lets_go_and_undo_restores_the_chain) {
    Wires other(getSkin(4), addEditorModule<4, false>);
    // Brings the wires back to "1 1<0 0 0" for each row. The sources are cleared and seen by a
    // tick first, so that the links of the row before are gone.
    const auto begin = [&] {
        for (const char* const wire : {"Edit:S0", "Edit:S1", "Edit:S2"})
            other.set(wire, 0);
        other.tick();
        other.drag("Wire@LFO", "W0");
        other.drag("W1", "W0");
        BOOST_TEST(other.wires() == "1 1<0 0 0");
    };
    // Where W1 has been freed, it stays on source 2 whatever happens to W0. Otherwise it goes
    // along when W0's end is moved or cut, but not when W0 gets a new source: the last row gives
    // "2 1 0 0", while an instrument with the texts would move both.
    struct {
        bool isFreed; // the host gives W1 another source
        const char *from, *to, *wires;
    } static const k_Drags[] = {
        {true, "W0", "Skin", "0 2 0 0"},  {true, "W0", "W2", "0 2 1 0"},        {false, "W0", "Skin", "0 0 0 0"},
        {false, "W0", "W2", "0 1<2 1 0"}, {false, "Wire@ENV", "W1", "1 2 0 0"}, {false, "W1", "Skin", "1 0 0 0"},
        {false, "W1", "W2", "1 0 1<0 0"}, {false, "Wire@ENV", "W0", "2 1 0 0"},
    };
    for (const auto& row : k_Drags) {
        begin();
        if (row.isFreed)
            other.set("Edit:S1", 2);
        other.tick();
        const std::string before = other.wires();
        BOOST_TEST_CONTEXT(row.from << " to " << row.to) {
            other.drag(row.from, row.to);
            BOOST_TEST(other.wires() == row.wires);
            // Twice, because the second undo starts from a state that redo has made and not the
            // drag.
            for (int i = 0; i < 2; ++i) {
                other.viewMan().undo();
                other.tick(2);
                BOOST_TEST(other.wires() == before);
                other.viewMan().redo();
                other.tick(2);
                BOOST_TEST(other.wires() == row.wires);
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(texts_that_are_too_long_lose_their_last_items) {
    Wires other(getSkin(4) + "PARAMETER control='W0' port='WireSeqText' module='Edit' parameter='Small'\n");
    other.drag("Wire@LFO", "W0");
    for (const char* const follower : {"W1", "W2", "W3"})
        other.drag(follower, "W0");
    // With ids of three characters, such as "Alo", an entry takes 3 + 1 + 3 + 1 = 8. Three
    // followers would need 24, so one whole entry is left and no part of another.
    BOOST_TEST(other.getText("Edit:Small").size() == 8);
}

BOOST_AUTO_TEST_SUITE_END()
