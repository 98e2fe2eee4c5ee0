/*
 * Paints controls and graphics into a picture in memory and looks at its pixels. The gallery
 * builds a skin with one control, fills its slots with a graphic and a colour and waits for images
 * to load. The tests then compare the whole picture with what remains after partial repaints or a
 * drag, or look for traces of an image on a ground of its own colour. They repeat this at several
 * scales or for several types, since errors of clipping and rounding depend on both.
 */
#include "editor/graphics/PngFile.h"
#include "editor/graphics/PngGraphic.h"
#include "support/ControlTables.h"

#include <boost/test/unit_test.hpp>

#include <chrono>
#include <thread>

// What every control, graphic and filter of any skin looks like, at every size of the editor. With
// QUILLANE_LOOK=<folder> the pictures end up there.

namespace {

// Besides the plain sizes 1 and 2, two factors at which edges fall between pixels.
constexpr float k_Scales[] = {0.7f, 1, 1.3f, 2};

/// An editor with images and colours for every slot. What stands in it is wider than high and on no whole pixel.
struct Gallery : EditorFixture {
    Gallery() : EditorFixture(k_EmptySkin) {
        const std::string images = (data / "Data/Images/").string();
        // Nine black pixels of three bytes each make up the 27 bytes of the row.
        PngFile{.width = 9, .height = 7, .row = std::vector<uint8_t>(27, 0)}.write(images + "black.png");
        PngFile soft{.width = 12, .height = 12, .colourType = PNG_COLOR_TYPE_RGBA};
        // White with an alpha that climbs from 0 to 250 in steps of 25. The twelfth pixel starts
        // again at 0, so the image is transparent at both sides and has one hard step.
        for (int i = 0; i < 12; ++i)
            soft.row.insert(soft.row.end(), {255, 255, 255, static_cast<uint8_t>(i % 11 * 25)});
        soft.write(images + "soft.png");
        // The base class has already opened the editor. Opening it again lets it start with the
        // images in place.
        close();
        open();
    }

    /// The control "C" with this in all of its slots, above a star for filters to work on.
    void show(std::string_view type, const std::string& graphic, const std::string& ground = "305060ff") {
        viewMan().clearSetup();
        std::string skin = "COLOUR name='red' rgba='c04020ff'\nCOLOUR name='ground' rgba='" + ground +
                           "'\n"
                           "CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root' layerMask='1'\n"
                           "PROPERTY control='Skin' name='colours' id='0' value='ground'\n";
        // Each type of graphic gets an instance named after itself, so a test can ask for it by
        // the name of its type.
        for (const AM_GraphicTypeInfo& each : getEditorTypes().graphics) {
            skin += "GRAPHIC type='" + std::string(each.typeName) + "' name='" + each.typeName + "' path='1'\n";
            for (int i = 0; i < 3; ++i)
                skin += "GR_PROPERTY graphic='" + std::string(each.typeName) + "' name='colour' id='" +
                        std::to_string(i) + "' value='red'\n";
        }
        skin += "GR_PROPERTY graphic='star shape' name='outlineWidth' id='0' value='3'\n"
                "GR_PROPERTY graphic='lolli rect' name='shadowSize' id='0' value='1'\n"
                "CONTROL type='Pane' name='Star' bounds='80.4 30.3 90.7 50.2' parent='Skin' layerMask='1'\n"
                "PROPERTY control='Star' name='graphics' id='0' value='star shape'\n"
                "CONTROL type='" +
                std::string(type) + "' name='C' bounds='60.3 50.7 90.5 40.2' parent='Skin' layerMask='1'\n";
        // The control has to exist before its ports can be connected and its slots counted, so the
        // skin is added in two parts.
        addSkin(skin);
        std::string lines = connectPorts(*this, find("C"));
        const auto fill = [&](const char* property, int count, const std::string& value) {
            for (int slot = 0; slot < count; ++slot)
                lines += "PROPERTY control='C' name='" + std::string(property) + "' id='" + std::to_string(slot) +
                         "' value='" + value + "'\n";
        };
        fill("colours", find("C").getNumColours(), "red");
        fill("graphics", find("C").getNumGraphics(), graphic);
        addSkin(lines);
        // Images come from another thread.
        const auto* const image = dynamic_cast<const AM_PngGraphic*>(viewMan().findGraphic(graphic));
        // Waits for at most 500 rounds of a millisecond, with ticks so that the editor can take
        // over what was loaded. A graphic that is no image gives a null pointer, and an image that
        // nobody uses isn't waited for.
        for (int i = 0; i < 500 && image && image->getUseCount() > 0 && !image->isLoaded(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            tick();
        }
    }

    // Returns a copy, so the result stays as it is when the desktop is painted again.
    std::vector<uint8_t> paintAll() {
        viewMan().invalidate();
        tick();
        return desktop.picture;
    }

    /// Where the picture differs after parts in and around the control have been painted once more; empty: nowhere.
    std::string repaintParts() {
        const AM_Rect& box = find("C").getBounds();
        const std::vector<uint8_t> whole = paintAll();
        // The first four parts end 5 units short of the control on each side, the fifth crosses it
        // from top to bottom, and the sixth lies inside it. Fractional edges test the rounding of
        // the clip.
        for (const AM_Rect& part : {AM_Rect{box.x - 40, box.y - 60, 250, 55},
                                    {box.x - 40, box.y + box.height + 5, 250, 50},
                                    {box.x - 45, box.y - 20, 40, 80},
                                    {box.x + box.width + 5, box.y - 20, 40, 80},
                                    {box.x + 10.3f, box.y - 20, 20, 80},
                                    {box.x + 30, box.y + 11.7f, 35, 9}}) {
            // Parts are painted over the same picture one after another, without a full repaint in
            // between, so it has to be right after each of them.
            viewMan().draw(&part);
            for (size_t i = 0; i < whole.size(); ++i)
                if (whole[i] != desktop.picture[i])
                    return std::to_string(i / 4 % static_cast<size_t>(desktop.width)) + ", " +
                           std::to_string(i / 4 / static_cast<size_t>(desktop.width)) + " after " +
                           std::to_string(part.x) + ", " + std::to_string(part.y);
        }
        return {};
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Pictures, Gallery)

BOOST_AUTO_TEST_CASE(partial_repaints_leave_every_picture_as_it_was) {
    std::vector<std::string> graphics = {"black", "soft"};
    for (const AM_GraphicTypeInfo& each : getEditorTypes().graphics)
        graphics.push_back(each.typeName);
    const auto check = [&](const char* type, const std::string& graphic, const char* useOffscreen) {
        show(type, graphic);
        // The control is painted both directly and by way of a parent's own buffer, as these take
        // different clips.
        find("Skin").setProperty("useOffscreen", 0, useOffscreen);
        for (const float scale : k_Scales) {
            viewMan().setGuiScale(scale);
            tick(30);
            const std::string difference = repaintParts();
            if (const char* const folder = std::getenv("QUILLANE_LOOK")) {
                // The scale is cut to three characters, such as 0.7 or 1.0. A slash in a name
                // would be taken for a folder, so it becomes a space before the path is put in
                // front.
                std::string name = std::string(type) + " " + graphic + " " + useOffscreen + " " +
                                   std::to_string(scale).substr(0, 3) + ".png";
                std::replace(name.begin(), name.end(), '/', ' ');
                writePicture(std::string(folder) + "/" + name);
            }
            BOOST_TEST(difference == "",
                       type << " with " << graphic << ", " << useOffscreen << " at " << scale << ": " << difference);
        }
    };
    // All graphics are tried on a plain pane and all controls with one soft image. Trying every
    // pair would take far longer.
    for (const std::string& graphic : graphics)
        check("Pane", graphic, "NO");
    for (const AM_ControlTypeInfo* const type : getEditorTypes().controls)
        for (const char* const useOffscreen : {"NO", "YES"})
            check(type->typeName, "soft", useOffscreen);
}

BOOST_AUTO_TEST_CASE(a_drag_leaves_nothing_behind) {
    for (const char* const type : {"MetaXY", "MetaRange", "XY", "Slider", "Knob"}) {
        show(type, "soft");
        find("C").setProperty("displayMode", 0, "2");
        press(on("C"));
        // The control is about 90 by 40, so the second and third steps leave it. What it paints
        // while it is dragged must also vanish out there.
        for (const float way : {10.f, 60.f, 120.f}) {
            move({on("C").x + way, on("C").y + way});
            // Paints between the moves; otherwise the states in between would never reach the
            // picture.
            tick();
        }
        release();
        tick(40);
        const std::vector<uint8_t> picture = desktop.picture;
        // The picture was put together from partial repaints and has to equal a complete one. It
        // is copied first, because paintAll paints over it.
        BOOST_TEST((picture == paintAll()), type);
    }
}

/// Its edges take no colour from what lies around it or can't be seen.
BOOST_AUTO_TEST_CASE(an_image_is_not_seen_on_a_ground_of_its_colour) {
    const struct {
        // The level is the brightness of image and ground alike, so at any alpha the mixture
        // should have it too.
        const char *image, *ground;
        uint8_t level;
    } rows[] = {{"black", "000000ff", 0}, {"soft", "ffffffff", 255}};
    for (const auto& [image, ground, level] : rows)
        for (const char* const type : {"Pane", "Keyboard"}) { // one keeps a scaled copy
            show(type, image, ground);
            // The star and the red of the slots would show on the ground, so both go before the
            // pixels are examined.
            find("Star").hide();
            for (int slot = 0; slot < find("C").getNumColours(); ++slot)
                find("C").setProperty("colours", slot, "none");
            for (const float scale : k_Scales) {
                viewMan().setGuiScale(scale);
                tick(3);
                const auto isVisible = [level = level](uint32_t pixel) {
                    return std::abs(static_cast<int>(pixel & 0xFF) - level) > 1; // a rounding error
                };
                // One step is one pixel of the scaled picture. The area reaches about 5 units or
                // more beyond the control on every side, so its edges are included.
                for (float y = 45; y < 100; y += 1 / scale)
                    for (float x = 55; x < 160; x += 1 / scale)
                        BOOST_REQUIRE_MESSAGE(!isVisible(pixel({x, y})),
                                              type << " shows " << image << " at " << scale << ": " << x << ", " << y);
            }
        }
}

BOOST_AUTO_TEST_SUITE_END()
