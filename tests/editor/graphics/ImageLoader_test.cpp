/*
 * Checks that images are read in the background, shared, read again and drawn. Each case builds a
 * Theme, which writes small PNG files and hangs a graphic for each on a list. Acquiring a graphic
 * marks it as used; ticks of the loader then ask for the files and hand over finished images,
 * until none is waiting. Since reading happens outside the test's own steps, cases wait in loops
 * with a limit and don't expect an image after a single tick, unless it can come from the cache.
 */
#include "editor/graphics/ImageLoader.h"

#include "editor/graphics/MultiFrameGraphic.h"
#include "editor/graphics/PngFile.h"
#include "editor/graphics/PngGraphic.h"
#include "editor/graphics/TestOwner.h"
#include "support/CapturedLog.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <thread>

BOOST_AUTO_TEST_SUITE(image_loader)

namespace {

/// Images in files, the list of graphics that shows them, and the editor's
/// ticks.
struct Theme : Sandbox {
    TestOwner owner;
    AM_Graphic first{&owner, 0}; // the others are its siblings
    ImageLoader loader;

    // The file is written before its graphic is made, because the graphic takes its size from the
    // file's header before the image is loaded.
    AM_PngGraphic* add(const std::string& name, uint8_t grey = 100) {
        const std::string file = (path / name).string();
        PngFile{.width = 6, .height = 3, .colourType = PNG_COLOR_TYPE_GRAY, .row = std::vector<uint8_t>(6, grey)}.write(
            file);
        auto* const graphic = new AM_PngGraphic(&owner, file, name, 0);
        first.addSibling(graphic);
        return graphic;
    }
    // Looks at the list's siblings only, not at their children, so a frame inside a strip isn't
    // noticed. The kind is checked first because the list also holds other graphics, for which the
    // cast would be wrong.
    bool isAnyWaiting() {
        for (auto* graphic = first.getNextGraphic(); graphic; graphic = graphic->getNextGraphic())
            if (graphic->getGraphicKind() == GraphicKind::Png && static_cast<AM_PngGraphic*>(graphic)->isWaiting())
                return true;
        return false;
    }
    void tickUntilDone() {
        // A tick that returns true had something new to draw, so the loop goes on until a tick
        // brings nothing and no graphic waits. The limit makes a lost image fail the check after
        // some seconds instead of hanging the test.
        for (int i = 0; i < 5000 && (loader.tick(&first) || isAnyWaiting()); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        BOOST_CHECK(!isAnyWaiting());
    }
};

/// The red of a pixel in the middle when the image is drawn twice as large.
int drawnByte(AM_Graphic& graphic) {
    AM_Context context(12, 6);
    graphic.drawDefault(context, {0, 0, 12, 6}, 0);
    return context.getPixel(5, 3).red;
}

// Gives -1 without an image, which no byte can be.
int firstByte(const AM_PngGraphic& graphic) {
    return graphic.getImage() ? graphic.getImage()->pixels[0] : -1;
}

} // namespace

BOOST_AUTO_TEST_CASE(what_is_used_comes_in_the_background) {
    Theme theme;
    std::vector<AM_PngGraphic*> used;
    for (int i = 0; i < 300; ++i) {
        used.push_back(theme.add(std::to_string(i) + ".png"));
        used.back()->acquire();
    }
    AM_PngGraphic* const unused = theme.add("unused.png");
    BOOST_CHECK_EQUAL(used[0]->getWidth(), 6); // the header says so
    // Acquiring reads no pixels by itself; that takes a tick.
    BOOST_CHECK(!used[0]->isLoaded());

    theme.tickUntilDone();
    for (const auto* graphic : used)
        BOOST_CHECK_EQUAL(firstByte(*graphic), 100);
    BOOST_CHECK(!unused->isLoaded());
    BOOST_CHECK(!theme.loader.tick(&theme.first)); // nothing new to draw

    // A second graphic for a file that is already in memory. One tick is enough, and both then
    // share one image instead of each holding its own.
    auto* const again = new AM_PngGraphic(&theme.owner, (theme.path / "7.png").string(), "7.png", 0);
    theme.first.addSibling(again);
    again->acquire();
    BOOST_CHECK(theme.loader.tick(&theme.first)); // taken from the other one at once
    BOOST_CHECK(again->getImage() == used[7]->getImage());
}

BOOST_AUTO_TEST_CASE(frames_of_strips_come_too) {
    Theme theme;
    auto* const strip = new AM_MultiFrameGraphic(&theme.owner, 0);
    auto* const frame = theme.add("frame.png");
    // add() has put the frame in the list of siblings, so it must leave that before it can become
    // a child of the strip.
    frame->unlink();
    strip->addChild(frame);
    theme.first.addSibling(strip);
    strip->acquire();
    BOOST_CHECK_EQUAL(strip->getWidth(), 6);
    BOOST_CHECK_EQUAL(strip->getHeight(), 3);
    // Waits for the tick that reports something new, since tickUntilDone() would miss a frame
    // inside a strip.
    for (int i = 0; i < 5000 && !theme.loader.tick(&theme.first); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    BOOST_CHECK(frame->isLoaded());
}

// A control that shows a strip must hear when one of its frames changes. The message has to name
// the strip, and to come once for the reload.
BOOST_AUTO_TEST_CASE(controls_hear_of_strips_whose_frames_are_read_again) {
    struct Control : AM_Object {
        explicit Control(AM_ObjectHost& host) {
            typeFlags = AM_Type_Control;
            setHost(&host);
        }
        void receiveMessage(AM_Object*, int message, int, void* data) override {
            if (message == AM_Message_GraphicChanged)
                changed.push_back(data);
        }
        std::vector<void*> changed;
    };
    Theme theme;
    AM_ObjectHost host(10);
    Control control(host);
    auto* const strip = new AM_MultiFrameGraphic(&theme.owner, 0);
    auto* const frame = theme.add("frame.png");
    frame->unlink();
    strip->addChild(frame);
    theme.first.addSibling(strip);
    strip->setHost(&host);
    frame->loadNow();
    theme.owner.gamma = 0;
    theme.first.reload();
    theme.tickUntilDone();
    // The frame is a child, so tickUntilDone() may return before it is read. This loop keeps
    // ticking until the message arrives.
    for (int i = 0; i < 5000 && control.changed.empty(); ++i, theme.loader.tick(&theme.first))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    BOOST_CHECK_EQUAL(std::ranges::count(control.changed, strip), 1);
}

BOOST_AUTO_TEST_CASE(a_damaged_file_is_tried_once) {
    Theme theme;
    AM_PngGraphic* const broken = theme.add("broken.png");
    AM_PngGraphic* const good = theme.add("good.png");
    // Replaces the good file that add() has written, so the failure comes when the loader reads
    // it.
    theme.write("broken.png", "no image");
    CapturedLog log;
    broken->acquire();
    good->acquire();
    theme.tickUntilDone();
    BOOST_CHECK(good->isLoaded());
    BOOST_CHECK(log.take().find("problem reading") != std::string::npos);

    AM_Context context(10, 10);
    // After the one failure, neither drawing nor loadNow() nor more ticks may try again, or the
    // log would get a line each time. The width falls back to the default of 256.
    broken->draw(context, {0, 0, 10, 10}, 0, 0, 1, nullptr, nullptr);
    broken->drawDefault(context, {0, 0, 10, 10}, 0);
    broken->loadNow();
    theme.tickUntilDone();
    BOOST_CHECK_EQUAL(log.take(), "");
    BOOST_CHECK_EQUAL(broken->getWidth(), 256);

    PngFile{.row = {7, 7, 7}}.write((theme.path / "broken.png").string());
    // ensureLoaded() does read the repaired file, at once and without a tick. It answers false
    // here although the image is there afterwards, so its result doesn't tell whether there is an
    // image.
    BOOST_CHECK(!broken->ensureLoaded());
    BOOST_CHECK_EQUAL(firstByte(*broken), 7);
}

BOOST_AUTO_TEST_CASE(another_gamma_reads_every_file_again) {
    Theme theme;
    std::vector<AM_PngGraphic*> images;
    for (const char* const name : {"a.png", "b.png", "c.png"}) {
        images.push_back(theme.add(name));
        images.back()->acquire();
    }
    theme.tickUntilDone();
    for (auto* image : images)
        BOOST_CHECK_EQUAL(drawnByte(*image), 100);
    // The setting changes what the same file decodes to: 100 becomes 115. Until the new image
    // arrives the old one stays, so that nothing vanishes from the screen.
    theme.owner.gamma = 0;
    BOOST_CHECK(theme.first.reload());
    for (const auto* image : images)
        BOOST_CHECK_EQUAL(firstByte(*image),
                          100); // what it had, until the new one is there
    theme.tickUntilDone();
    for (auto* image : images)
        BOOST_CHECK_EQUAL(drawnByte(*image), 115);

    // Path and gamma are the same as before, so an image found in the cache under that key would
    // be the old one. The file must really be read again. Black is used because gamma leaves 0 as
    // it is.
    PngFile{.colourType = PNG_COLOR_TYPE_GRAY, .row = {0}}.write((theme.path / "a.png").string());
    theme.first.reload(); // same gamma, another file
    theme.tickUntilDone();
    BOOST_CHECK_EQUAL(firstByte(*images[0]), 0);
    BOOST_CHECK_EQUAL(images[0]->getWidth(), 1);
}

BOOST_AUTO_TEST_CASE(images_are_drawn_at_any_width) {
    Theme theme;
    AM_PngGraphic* const image = theme.add("image.png");
    image->acquire();
    AM_Context window; // the editor's own leaves out what isn't there yet
    window.setSize(40, 40);
    image->drawDefault(window, {0, 0, 6, 3}, 0);
    image->draw(window, {0, 0, 6, 3}, 0, 0, 1, nullptr, nullptr);
    BOOST_CHECK(!image->isLoaded());
    BOOST_CHECK_EQUAL(window.getPixel(2, 1).alpha, 0);

    theme.tickUntilDone();
    for (int width = 1; width <= 40; ++width) { // more than there are copies
        // Without this the previous, slightly smaller drawing would already have left 100 at the
        // pixel that is checked.
        window.clear();
        image->drawDefault(window, {0, 0, static_cast<float>(width), static_cast<float>(width) / 2}, 0);
        BOOST_CHECK_EQUAL(window.getPixel(width / 2, width / 4).red, 100);
    }
    // Nothing is compared here; the calls only have to return for widths that are empty, negative
    // or too large for an int.
    for (const float width : {0.f, -5.f, 1e9f, 1e30f})
        image->drawDefault(window, {0, 0, width, 40}, 0);
}

// Ends with images still on their way. The check is that Theme's destructor gets through.
BOOST_AUTO_TEST_CASE(closing_waits_for_no_image) {
    Theme theme;
    for (int i = 0; i < 50; ++i)
        theme.add(std::to_string(i) + ".png")->acquire();
    theme.loader.tick(&theme.first);
}

BOOST_AUTO_TEST_CASE(names_and_edit_mode) {
    Theme theme;
    // The name is cut to 30 bytes before the extension is taken off. The third file has 31, so its
    // last letter goes, and the remaining ".pn" is no longer recognised as an extension.
    const struct {
        const char *file, *name;
    } names[] = {{"knob_big.png", "knob_big"},
                 {"abc", "abc"},
                 {"a thirty-one with extension.png", "a thirty-one with extension.pn"},
                 {"a name of more than thirty-one letters.png", "a name of more than thirty-one"}};
    for (const auto& [file, name] : names)
        BOOST_CHECK_EQUAL(AM_PngGraphic(&theme.owner, "", file, 0).getName(), name);

    AM_PngGraphic* const opaque = theme.add("opaque.png");
    BOOST_CHECK(theme.first.getNextGraphic() == opaque && opaque->findByFileName("opaque.png") == opaque);
    opaque->loadNow();
    BOOST_CHECK(!opaque->hasAlpha());
    theme.owner.editMode = true;
    // The mode matters when an image is loaded, so the old one is let go first.
    opaque->releaseImage();
    opaque->loadNow();
    BOOST_CHECK(opaque->hasAlpha());
}

BOOST_AUTO_TEST_SUITE_END()
