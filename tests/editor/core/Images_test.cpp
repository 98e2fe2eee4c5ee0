#include "editor/graphics/MultiFrameGraphic.h"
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
    std::filesystem::create_directory_symlink(folder, folder / "ring");
    editor.viewMan().getSkins().add("/themes/Dark.txt", "Dark", 3, false);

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
    BOOST_TEST(scan(0) == "Spinner* Star_LED* a knob last loose single ");
    BOOST_TEST(scan(3) == "Spinner* Star_LED* a dark deep knob last loose single ");

    const auto* const strip = dynamic_cast<AM_MultiFrameGraphic*>(editor.viewMan().findGraphicInTheme("Spinner", 0));
    BOOST_REQUIRE(strip);
    BOOST_TEST(strip->getNumFrames() == 3);
    BOOST_TEST(strip->getFrameName(1) == "02");
    BOOST_TEST(strip->getPath() == AM_ViewMan::findImageCategory("Animations"));
}

BOOST_AUTO_TEST_SUITE_END()
