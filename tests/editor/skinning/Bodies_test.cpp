/*
 * Renders one primitive into a context of 200 x 200 pixels and checks single pixels for its
 * outline, shading and shadows. Properties are set as a skin would set them, then getWidth()
 * prepares and draws the body and leaves the picture in the shared image for the checks that
 * follow. Lights and primitives take part in this direct rendering once they are registered with
 * that image. The shadow cases skip the drawing and ask the light or the body about single rays.
 */
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/skinning/Light.h"
#include "editor/skinning/Primitive.h"
#include "support/ControlTables.h"

#include <boost/test/unit_test.hpp>

namespace {

/// A body 100 pixels wide with its centre at (100, 100), and a light above it.
struct Bodies : EditorFixture {
    Bodies() : EditorFixture(k_EmptySkin) {
        addSkin("COLOUR name='full' rgba='ffffffff'\n"
                "CONTROL type='ViewPrimitive' name='Body' bounds='50 50 100 100' parent='Skin' layerMask='1'\n"
                "PROPERTY control='Body' name='colours' id='0' value='full'\n"
                "CONTROL type='ViewLight' name='Light' bounds='95 95 10 10' parent='Skin' layerMask='1'\n");
    }
    void set(const char* control, const char* name, const char* value) { find(control).setProperty(name, 0, value); }
    AM_ViewPrimitive& body() { return find<AM_ViewPrimitive>("Body"); }
    AM_ViewLight& light() { return find<AM_ViewLight>("Light"); }

    /// How many pixels the body covers on the line through its centre.
    int getWidth() {
        // The order matters: the image is cleared of the last shape, and the body is prepared anew
        // because its properties may have changed since the last call.
        image.clear();
        body().preparePrimitive();
        body().render(image);
        int width = 0;
        for (int x = 0; x < 200; ++x)
            width += image.getPixel(x, 100).alpha == 255;
        return width;
    }

    AM_Context image{200, 200};
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(LitBodies, Bodies)

BOOST_AUTO_TEST_CASE(what_bodies_cover) {
    BOOST_TEST(getWidth() == 79); // a cylinder of radius 40, its edge excluded
    const AM_Pixel dark = image.getPixel(100, 100);
    // No light is registered here, so a tenth of 255 is left: 25.5, rounded to 26.
    BOOST_TEST(dark.red == 26); // a tenth of white
    set("Body", "baseShape", "2");
    BOOST_TEST(getWidth() == 99); // a box, its edges excluded
    set("Body", "baseShape", "0");
    BOOST_TEST(getWidth() == 101); // a sphere of radius 50
    // Moves the picture 50 pixels to the left: the sphere that covered 50 to 150 now covers 0 to
    // 100, so 101 is the first empty pixel.
    image.setOrigin(-50, 0);
    BOOST_TEST(getWidth() == 101);
    BOOST_TEST(image.getPixel(0, 100).alpha == 255);
    BOOST_TEST(image.getPixel(101, 100).alpha == 0);
}

BOOST_AUTO_TEST_CASE(ripples_are_even_in_the_middle) {
    set("Body", "capStyle", "2");
    set("Light", "z", "10");
    image.registerLight(light());
    getWidth();
    BOOST_TEST(image.getPixel(99, 100).red > 100);
    BOOST_TEST(std::abs(image.getPixel(100, 100).red - image.getPixel(99, 100).red) < 3);
}

BOOST_AUTO_TEST_CASE(a_light_that_does_not_show_is_out) {
    set("Skin", "useOffscreen", "YES");
    set("Light", "z", "10");
    const auto getBrightness = [this](bool isShown) {
        light().show(isShown);
        find("Skin").redraw();
        tick(2);
        // The body is white, so its blue byte stands for the brightness.
        return pixel({100, 100}) & 0xFF;
    };
    // The two calls may be evaluated in either order. That does no harm, as each one sets the
    // light and repaints before it reads.
    BOOST_TEST(getBrightness(true) > getBrightness(false) + 30);
}

BOOST_AUTO_TEST_CASE(light_from_one_side) {
    set("Body", "baseShape", "0");
    set("Light", "x", "-10"); // 100 pixels to the left
    set("Light", "z", "10");
    image.registerLight(light());
    getWidth();
    BOOST_TEST(image.getPixel(70, 100).red > image.getPixel(100, 100).red + 20);
    // At 145 the surface of the sphere is turned away from the light on the left, which leaves the
    // ambient 26.
    BOOST_TEST(image.getPixel(145, 100).red == 26); // only ambient light
    set("Light", "brightness", "100");
    getWidth();
    // The light stays registered and is drawn with its new brightness; the sum is far above 255
    // and has to stop there rather than wrap.
    BOOST_TEST(image.getPixel(70, 100).red == 255);
}

BOOST_AUTO_TEST_CASE(shadows) {
    set("Light", "z", "10"); // 100 above the screen
    set("Light", "brightness", "0.5");
    light().prepareLight();
    const auto reaches = [this](auto illuminate, const ContextPrimitive* shaded, float& attenuation) {
        AM_Vec3 direction;
        // The point lies straight below the light, which makes the direction exactly (0, 0, -1)
        // and allows a comparison without tolerance.
        const bool isLit = (light().*illuminate)(image, shaded, {100, 100, -50}, direction, attenuation);
        return isLit && direction == AM_Vec3{0, 0, -1};
    };
    for (const char* const shape : {"0", "1", "2"}) {
        set("Body", "baseShape", shape);
        for (const auto& [illuminate, size] :
             {std::pair{&AM_ViewLight::illuminate, "1"}, std::pair{&AM_ViewLight::illuminate, "4"},
              std::pair{&AM_ViewLight::illuminateArea, "2"}}) {
            BOOST_TEST_CONTEXT("shape " << shape << ", size " << size) {
                float attenuation = 0;
                set("Light", "size", size);
                BOOST_TEST(reaches(illuminate, nullptr, attenuation));
                // Nothing is lost on the way: the attenuation is the brightness of 0.5 itself.
                BOOST_TEST(attenuation == 0.5f);
                image.registerPrimitive(body());
                BOOST_TEST(!reaches(illuminate, nullptr, attenuation));
                BOOST_TEST(reaches(illuminate, &body(), attenuation)); // no body shades itself
                // Without this the body would still throw its shadow in the next round, where the
                // first check expects an open path.
                image.clearPrimitives();
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(the_side_of_a_cylinder_throws_a_shadow_wherever_it_stands) {
    set("Body", "extrusion", "100");
    image.registerPrimitive(body());
    for (const float from : {-1.f, 1.f}) {
        AM_Vec3 normal, hit;
        float distance = 0;
        // The ray starts 90 pixels beside the axis and sinks by one for every ten across, so it
        // passes the axis at z = 51. The hit is expected there, where the ray is deepest inside,
        // and a negative distance means inside.
        BOOST_TEST(body().intersect({100 + from * 90, 100, 60}, {-from * 0.9950372f, 0, -0.0995037f}, normal, hit,
                                    distance, false));
        BOOST_TEST(std::fabs(hit.x - 100) < 1);
        BOOST_TEST(distance < 0);
    }
    // In by the rim of the top, through the axis: as deep as can be, so that soft shadows have no bright ring.
    AM_Vec3 normal, hit;
    float distance = 0;
    // The ray sinks by one for each pixel across: it is at x = 62 when z = 100, just within the
    // rim at 60, and meets the axis at z = 62. There it is a full radius of 40 deep.
    BOOST_TEST(body().intersect({12, 100, 150}, {0.70710678f, 0, -0.70710678f}, normal, hit, distance, false));
    BOOST_TEST(std::fabs(distance + 40) < 0.1f);
}

BOOST_AUTO_TEST_CASE(a_sphere_with_smooth_edges) {
    body().renderSphere(image, {100, 100}, 20);
    BOOST_TEST(image.getPixel(100, 100).red == 26);
    BOOST_TEST(image.getPixel(100, 100).alpha == 255);
    BOOST_TEST(image.getPixel(122, 100).alpha == 0);
    bool hasSoftEdge = false;
    // In this row, 12 below the centre, a circle of radius 20 ends 16 pixels out, as 20² - 12² =
    // 16². The scan therefore looks around x = 116 for a half covered pixel.
    for (int x = 110; x < 125; ++x)
        hasSoftEdge |= image.getPixel(x, 112).alpha > 0 && image.getPixel(x, 112).alpha < 255;
    BOOST_TEST(hasSoftEdge);
}

BOOST_AUTO_TEST_SUITE_END()
