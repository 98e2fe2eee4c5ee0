/*
 * Tests controls that carry data or act on a press: the draggable, which takes drops, hands its
 * data to the desktop and sends commands, and the hotspot, which writes a web page to the log.
 * `Carriers` builds one skin for all cases and ties the draggable to two parameters of the module
 * "Edit". A drag has two parts here: a press starts it, and `handleDragFinished` ends it with the
 * distance covered.
 */
#include "support/CapturedLog.h"
#include "support/EditorFixture.h"
#include "support/EditorModule.h"

#include <boost/test/unit_test.hpp>

#include <chrono>
#include <thread>

namespace {

struct Carriers : EditorFixture {
    // "D" has the same bounds as "Below" and comes after it, so it covers the button, which a
    // press reaches only if "D" passes it on.
    Carriers()
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root'\n"
                        "CONTROL type='Button On-Off' name='Below' bounds='10 10 60 30' parent='Skin'\n"
                        "PARAMETER control='Below' port='Button Value' module='main' parameter='#Chrs'\n"
                        "CONTROL type='Dragable' name='D' bounds='10 10 60 30' parent='Skin'\n"
                        "PARAMETER control='D' port='DragData' module='Edit' parameter='Block'\n"
                        "PARAMETER control='D' port='Commands' module='Edit' parameter='Cmds'\n"
                        "PROPERTY control='D' name='DragDrop Type' id='0' value='midi file'\n"
                        "CONTROL type='Pane' name='Panel' bounds='100 40 200 150' parent='Skin'\n"
                        "CONTROL type='Hotspot' name='Spot' bounds='10.7 20 24 24' parent='Panel'\n",
                        getEditorTypes(), 0, addEditorModule<0>) {}

    std::string block() { return interface().getParameterValue(parameter("Edit:Block").ParamID).bytes(); }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Draggable, Carriers)

BOOST_AUTO_TEST_CASE(data_is_dropped_and_dragged_away) {
    BOOST_TEST(drop(on("D"), AM_DragDropType_MidiFile, std::string(10, 'm')));
    // The block has 64 bytes: shorter data is filled up with zeros, longer data is cut.
    BOOST_TEST((block() == std::string(10, 'm') + std::string(54, '\0')));
    BOOST_TEST(drop(on("D"), AM_DragDropType_MidiFile, std::string(100, 'n')));
    BOOST_TEST((block() == std::string(64, 'n')));
    // The skin sets the type to "midi file", so other data is turned down.
    BOOST_TEST(!drop(on("D"), AM_DragDropType_Text, "text"));

    press(on("D"));
    BOOST_TEST(desktop.dragType == AM_DragDropType_MidiFile);
    BOOST_TEST((desktop.dragData == block()));
    // The drag that the press began is still going on, so its own source must refuse the drop. The
    // block is checked once more after the end.
    BOOST_TEST(!drop(on("D"), AM_DragDropType_MidiFile, "onto itself"));
    viewMan().handleDragFinished(20);
    BOOST_TEST((block() == std::string(64, 'n')));
}

BOOST_AUTO_TEST_CASE(a_press_that_is_no_drag_reaches_what_lies_below) {
    // The distance tells a click from a drag: 0 means that the pointer stayed where it was, 20
    // that something was dragged.
    const auto clickAt = [&](float distance) {
        press(on("D"));
        viewMan().handleDragFinished(distance);
    };
    const ControlRef<AM_ViewControl> below(&find("Below"));
    CapturedLog log;
    const float before = below->getValue(0);
    // The button changes only if both conditions hold. Here `clickThrough` is missing, next the
    // distance is too large, and only the last click has both.
    clickAt(0);
    BOOST_TEST(below->getValue(0) == before);
    addSkin("PROPERTY control='D' name='clickThrough' id='0' value='YES'\n");
    clickAt(20);
    BOOST_TEST(below->getValue(0) == before);
    clickAt(0);
    BOOST_TEST(below->getValue(0) != before);
}

BOOST_AUTO_TEST_CASE(commands_are_taken_back) {
    // Opens the menu and picks an entry by its number. The parameter keeps the command for a short
    // time and is then set back to 0 by a tick, which is why the wait comes before the second one.
    // Neither change may be undoable.
    click("D", platform::ModifierSecondary);
    type("3\n");
    tick();
    BOOST_TEST(get("Edit:Cmds") == 3);
    std::this_thread::sleep_for(std::chrono::milliseconds(110));
    tick();
    BOOST_TEST(get("Edit:Cmds") == 0);
    BOOST_TEST(countUndoSteps() == 0);
}

BOOST_AUTO_TEST_CASE(hotspots_write_a_page) {
    CapturedLog log;
    click("Spot");
    const std::string page = log.take();
    // The picture has the size of the panel, 200 x 150, and the spot's left edge of 10.7 is cut to
    // 10. Each piece may stand anywhere in the page, as their order isn't checked.
    for (const char* const line :
         {"DIV.image_map {display:block; width:200px; height:150px; background:url(images/Spot.jpg); ",
          "#hotspot_Spot { display:block; left: 10px; top: 20px; width: 24px; height: 24px; ",
          "\t<DIV id=\"hotspot_Spot\"><a class=\"HotSpot\" "
          "rel=\"{content:'tipContainer_Spot',position:-1}\"></a></DIV>",
          "\t\t<H3>Spot</H3>"})
        BOOST_TEST((page.find(line) != std::string::npos), page << " lacks " << line);
}

BOOST_AUTO_TEST_SUITE_END()
