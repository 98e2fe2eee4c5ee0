/*
 * Checks how image files become graphics: which folders count for which theme, how names are cut
 * and found again, in which order frames play, and how links, crowds of files and huge images are
 * coped with. Most cases write empty files, because scanning goes by place and name, and then call
 * scanImages and look at the view manager's list of graphics. That list grows with each scan, so a
 * case that scans twice must tell new entries from old ones.
 */
#include "editor/graphics/MultiFrameGraphic.h"
#include "editor/graphics/PngFile.h"
#include "editor/graphics/PngGraphic.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>
#include <set>

BOOST_AUTO_TEST_SUITE(images)

/// A file's place alone decides what becomes of it.
BOOST_AUTO_TEST_CASE(places) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 100 100' parent='root'\n");
    const std::filesystem::path folder = editor.path / "images";
    for (const char* file :
         {"single.png", "a.png", "capital.PNG", "note.txt", "Knobs/knob.png", "Knobs/Dark/dark.png",
          "Knobs/Dark/Deep/deep.png", "Knobs/Light/light.png", "Animations/loose.png", "Animations/Spinner/02.png",
          "Animations/Spinner/10.png", "Animations/Spinner/01.png", "Stickers/Star_LED/on_.png", "Zebra/last.png"})
        editor.write(folder / file, "");
    // The link leads back into the folder that contains it, so the scan must come to an end in
    // spite of it.
    std::filesystem::create_directory_symlink(folder, folder / "ring");
    // Ties the folder name Dark to theme index 3, which the second scan asks for. No theme is
    // called Light, so light.png turns up in neither scan.
    editor.viewMan().getSkins().add("/themes/Dark.txt", "Dark", 3, false);

    // Lists only what this scan has appended, by remembering the last graphic from before. The set
    // sorts the names, capitals first, so the result doesn't depend on the order of the folder; a
    // star marks graphics with children.
    const auto scan = [&](int themeIndex) {
        const AM_Graphic* last = editor.viewMan().getFirstGraphic();
        while (last && last->getNextGraphic())
            last = last->getNextGraphic();
        editor.viewMan().scanImages(folder.string(), themeIndex);
        std::set<std::string> names;
        for (AM_Graphic* each = last ? last->getNextGraphic() : editor.viewMan().getFirstGraphic(); each;
             each = each->getNextGraphic())
            names.insert(each->getName() + std::string(each->getNumChildren() > 0 ? "*" : ""));
        std::string all;
        for (const std::string& name : names)
            all += name + " ";
        return all;
    };
    // For theme 0 the files under Dark are left out. The scan for theme 3 adds dark and deep, so
    // folders below the theme's own count too. The text file and the ending in capitals are passed
    // over both times.
    BOOST_TEST(scan(0) == "Spinner* Star_LED* a knob last loose single ");
    BOOST_TEST(scan(3) == "Spinner* Star_LED* a dark deep knob last loose single ");

    const auto* const strip = dynamic_cast<AM_MultiFrameGraphic*>(editor.viewMan().findGraphicInTheme("Spinner", 0));
    BOOST_REQUIRE(strip);
    // The frames are sorted by file name, 01, 02, 10, although 02 was written first. Index 1 is
    // therefore 02.
    BOOST_TEST(strip->getNumFrames() == 3);
    BOOST_TEST(strip->getFrameName(1) == "02");
    BOOST_TEST(strip->getPath() == AM_ViewMan::findImageCategory("Animations"));
}

BOOST_AUTO_TEST_CASE(long_names) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 100 100' parent='root'\n");
    // Each file must be found by both names. The first is the file name with its ending, cut after
    // 30 letters; the earlier one drops the ending first and keeps 31. In the last row the 30
    // letters are already taken by "knob 1", so a 31st is kept to tell the two apart.
    const struct {
        const char *file, *name, *earlierName;
    } rows[] = {
        {"Overlay of the middle knobs.png", "Overlay of the middle knobs.pn", "Overlay of the middle knobs"},
        {"Overlay of the largest knob, dark.png", "Overlay of the largest knob, d", "Overlay of the largest knob, da"},
        {"Overlay of the largest knob 01.png", "Overlay of the largest knob 01", "Overlay of the largest knob 01"},
        {"Overlay of the very first dial 1.png", "Overlay of the very first dial", "Overlay of the very first dial "},
        {"Overlays of the smallest knob 1.png", "Overlays of the smallest knob ", "Overlays of the smallest knob 1"},
        {"Overlays of the smallest knob 2.png", "Overlays of the smallest knob 2", "Overlays of the smallest knob 2"},
    };
    for (const auto& row : rows)
        editor.write(editor.path / "images" / row.file, "");
    // Cut after 30 or 31 letters it gives the same names as the dark one, "d" and "da" at the end.
    // Those must go on meaning the dark file.
    editor.write(editor.path / "images/Overlay of the largest knob, day.png", ""); // never had a name of its own
    editor.viewMan().scanImages((editor.path / "images").string(), 0);
    for (const auto& row : rows)
        for (const char* const name : {row.name, row.earlierName}) {
            editor.addSkin("PROPERTY control='P' name='graphics' id='0' value='" + std::string(name) + "'\n");
            const auto* const image = dynamic_cast<AM_PngGraphic*>(editor.find("P").getGraphic(0));
            BOOST_TEST((image && image->getFileName() == row.file), name);
        }
}

BOOST_AUTO_TEST_CASE(frames_with_long_names_stay_in_order) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 100 100' parent='root'\n");
    // The number begins after the 30th letter, so names cut there are all alike. The right order
    // can only come from the full file names.
    const std::string name = "Frame of a long animation, no "; // 30 letters
    for (const char* const number : {"11", "09", "10", "20", "12"})
        editor.write(editor.path / "images/Animations/Spinner" / (name + number + ".png"), "");
    editor.viewMan().scanImages((editor.path / "images").string(), 0);
    std::string order;
    const AM_Graphic* frame = editor.viewMan().findGraphic("Spinner")->getFirstFrame();
    for (; frame; frame = frame->getNextGraphic())
        order += dynamic_cast<const AM_PngGraphic*>(frame)->getFileName().substr(name.size(), 2) + " ";
    BOOST_TEST(order == "09 10 11 12 20 ");
}

/// Nobody has to have chosen the theme that they belong to.
BOOST_AUTO_TEST_CASE(circles) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 100 100' parent='root'\n");
    const std::filesystem::path folder = editor.path / "images";
    editor.write(folder / "one.png", "");
    // Makes 20 links, "Dark", "Darkb", "Darkcc" and so on up to nineteen times "t", and each leads
    // back to the folder that holds them all. Following them in every combination would never end
    // in practice.
    for (char name = 'a'; name < 'u'; ++name)
        std::filesystem::create_directory_symlink(folder, folder / ("Dark" + std::string(name - 'a', name)));
    editor.viewMan().getSkins().add("/themes/Dark.txt", "Dark", 3, false);
    editor.viewMan().scanImages(folder.string(), 3);
    BOOST_TEST(editor.viewMan().findGraphicInTheme("one", 3));
}

BOOST_AUTO_TEST_CASE(many) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 100 100' parent='root'\n");
    const std::filesystem::path theme = editor.data / "Support/Themes/Many";
    // Closed first, so that the theme with its 10000 images is already there when the editor
    // opens. Coming up with its control is all that is asked.
    editor.close();
    editor.write(theme / "Scripts/Quillane.txt", "");
    for (int i = 0; i < 10000; ++i)
        editor.write(theme / "Images" / (std::to_string(i) + ".png"), "");
    editor.open();
    BOOST_TEST(editor.viewMan().findControl("P"));
}

/// A small file can hold very many pixels.
BOOST_AUTO_TEST_CASE(memory) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 100 100' parent='root'\n");
    const std::string large = (editor.path / "large.png").string();
    // One bit per pixel, hence a row of maxImageSide / 8 bytes. At 4 bytes per pixel, as counted
    // below, the image needs 32 times that in memory.
    PngFile{.width = maxImageSide,
            .height = maxImageSide,
            .bitDepth = 1,
            .colourType = PNG_COLOR_TYPE_GRAY,
            .row = std::vector<uint8_t>(maxImageSide / 8)}
        .write(large);
    const auto hasRoom = [&](int themeIndex) {
        const std::unique_ptr<AM_Graphic> graphic = editor.viewMan().createGraphic(large, "large.png", themeIndex);
        return static_cast<AM_PngGraphic&>(*graphic).hasRoom();
    };
    int count = 0;
    // The limit of 12 ends the loop even if room is never refused.
    while (count < 12 && hasRoom(1))
        ++count;
    BOOST_TEST(count > 0);
    // The factor 4.0 makes the whole product a double, so it can't overflow an int.
    BOOST_TEST(count * 4.0 * maxImageSide * maxImageSide <= 1e9); // bytes
    // Whatever the images of theme 1 have used up, those with index 0 must still get room.
    BOOST_TEST(hasRoom(0));                                       // of the product
}

BOOST_AUTO_TEST_SUITE_END()
