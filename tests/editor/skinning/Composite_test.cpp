/*
 * Composes a view from a red and a blue layer and compares the resulting pixels after changes to
 * masks, blending, opacity and effects. Properties go in through set(), which ticks so that the
 * view can compose again, and getImage() reads three places that show red alone, the overlap and
 * blue alone. Further cases follow the image to panes that show it as a graphic, write the layers
 * out and read them back, and work the editor's panes for layers and shapes as an author would.
 */
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Shape.h"
#include "editor/skinning/CompositeView.h"
#include "editor/skinning/ShapeView.h"

#include "SkinAuthor.h"

#include <boost/test/unit_test.hpp>

namespace {

/// A view of 60 x 50 units with a red pane in its first layer and a blue one in the second; they overlap in the middle.
constexpr char k_Skin[] = "COLOUR name='r' rgba='ff0000ff'\nCOLOUR name='b' rgba='0000ffff'\n"
                          "CONTROL type='Pane' name='Skin' bounds='450 0 400 300' parent='root' layerMask='1'\n"
                          "CONTROL type='CompositeView' name='V' bounds='100 100 60 50' parent='Skin' layerMask='1'\n"
                          "PROPERTY control='V' name='layer' id='0' value='one'\n"
                          "PROPERTY control='V' name='layer' id='1' value='two'\n"
                          "CONTROL type='Pane' name='Red' bounds='0 0 40 40' parent='V' layerMask='1'\n"
                          "PROPERTY control='Red' name='colours' id='0' value='r'\n"
                          "CONTROL type='Pane' name='Blue' bounds='20 0 40 40' parent='V' layerMask='2'\n"
                          "PROPERTY control='Blue' name='colours' id='0' value='b'\n";

struct Composite : SkinAuthor {
    Composite() : SkinAuthor(k_Skin) {}

    AM_CompositeView& view() { return find<AM_CompositeView>("V"); }
    // For settings of a layer, the id is the index of that layer, counted from 0.
    void set(const char* name, int id, const char* value) {
        view().setProperty(name, id, value);
        tick(2);
    }
    /// 0xRRGGBBAA of the composed image in its left, middle and right third.
    std::string getImage() {
        std::string text;
        // Red covers 0 to 40 and blue 20 to 60, so 10 lies in red alone, 30 in both and 50 in blue
        // alone.
        for (const int x : {10, 30, 50}) {
            const AM_Pixel pixel = view().getOffscreenContext()->getPixel(x, 20);
            // Eight digits, a space and the closing zero take 10 characters. The space stays at
            // the end, which is why the expected texts end with one.
            char word[16];
            std::snprintf(word, sizeof word, "%02x%02x%02x%02x ", pixel.red, pixel.green, pixel.blue, pixel.alpha);
            text += word;
        }
        return text;
    }
};

} // namespace

BOOST_AUTO_TEST_SUITE(CompositeViews)

BOOST_AUTO_TEST_CASE(layers_become_one_image) {
    // A row changes one property of one layer and gives the image expected from it. Colours are
    // multiplied by their alpha: a red layer at opacity 50 reads 7e00007e, with red as low as
    // alpha. The mask modes show best in the last two places: "masked" keeps blue where red lies
    // below it, "cut out" where it doesn't.
    const struct {
        const char *name, *value;
        int layer;
        const char* image;
    } rows[] = {{"MaskMode", "normal", 1, "ff0000ff 0000ffff 0000ffff "},
                {"opacity", "0", 1, "ff0000ff ff0000ff 00000000 "},
                {"opacity", "50", 0, "7e00007e 0000ffff 0000ffff "},
                {"MaskMode", "masked", 1, "ff0000ff 0100feff 00000000 "},
                {"MaskMode", "behind", 1, "ff0000ff ff0000ff 0000fefe "},
                {"MaskMode", "intersect", 1, "ff0000ff 0100feff 00000000 "},
                {"MaskMode", "cut out", 1, "ff0000ff ff0000ff 0000fefe "},
                {"MaskMode", "mask only", 0, "00000000 0000ffff 0000ffff "},
                {"BlendMode", "screen", 1, "ff0000ff ff00ffff 0000ffff "}};
    for (const auto& [name, value, layer, image] : rows) {
        // A new fixture for each row keeps the setting of one row out of the next.
        Composite author;
        author.set(name, layer, value);
        BOOST_TEST(author.getImage() == image, name << " " << value << " gives " << author.getImage());
    }
}

BOOST_FIXTURE_TEST_CASE(layers_have_steps_of_their_own, Composite) {
    // The step has to be opened before the change, as it records what undo will restore, and is
    // closed by validateUndo() after it.
    viewMan().addSettingsUndo(view(), "property"); // as the inspector's fields do
    set("opacity", 1, "0");
    viewMan().validateUndo();
    const std::string changed = getImage();
    viewMan().undo();
    BOOST_TEST(getImage() == "ff0000ff 0000ffff 0000ffff ");
    viewMan().redo();
    BOOST_TEST(getImage() == changed);
}

BOOST_FIXTURE_TEST_CASE(effects, Composite) {
    set("opacity", 1, "0");
    set("FX_0_type", 0, "shadow"); // 10 to the right
    set("FX_0_param_2", 0, "100");
    set("FX_0_param_4", 0, "100");
    // With blue at opacity 0, red ends at 40. Its shadow, 10 to the right, shows from 40 to 50:
    // dark and dense at 45, gone at 55.
    BOOST_TEST(view().getOffscreenContext()->getPixel(45, 20).alpha > 200);
    BOOST_TEST(view().getOffscreenContext()->getPixel(45, 20).red == 0);
    BOOST_TEST(view().getOffscreenContext()->getPixel(55, 20).alpha < 20);
    BOOST_TEST(getImage().substr(0, 8) == "ff0000ff");
    set("FX_0_type", 0, "blur");
    set("FX_0_param_1", 0, "100");
    BOOST_TEST(view().getOffscreenContext()->getPixel(20, 20).alpha > 10); // there is something left
    set("FX_0_param_1", 0, "1");
    set("FX_0_type", 0, "bump");
    set("FX_0_param_3", 0, "100");
    BOOST_TEST(getImage().substr(0, 8) == "ff0000ff"); // it is flat there
    // Relief shows at the edges of the red pane: the left one gets so light that green comes up,
    // and the right one, at 39, gets dark.
    BOOST_TEST(view().getOffscreenContext()->getPixel(0, 20).green > 100);
    BOOST_TEST(view().getOffscreenContext()->getPixel(39, 20).red < 100);
}

BOOST_FIXTURE_TEST_CASE(others_show_the_image, Composite) {
    viewMan().setEditMode(false);
    set("CompositeGraphic", 0, "Picture");
    viewMan().parseSetup("CONTROL type='Pane' name='Shows' bounds='200 100 60 40' parent='Skin' layerMask='1'\n"
                         "PROPERTY control='Shows' name='graphics' id='0' value='Picture'\n",
                         false);
    find("Shows").show();
    tick(4);
    // The pane is 40 high and the image 50, so the image is scaled here. Dropping the lowest bit
    // of each channel allows for a rounding error of one.
    BOOST_TEST((pixel(on("Shows", 0.2f)) & 0xFEFEFE) == 0xFE0000u);
    viewMan().findColour("r")->setRGBA(0x00FF00FFu);
    // The change is announced inside the view, by a child. It has to travel through the composed
    // image to a pane that isn't related to that child.
    find("Red").redraw();
    tick(4);
    BOOST_TEST((pixel(on("Shows", 0.2f)) & 0xFEFEFE) == 0x00FE00u);
    takePaintedPixels();
    tick(10);
    BOOST_TEST(takePaintedPixels() == 0); // at rest
    view().setDisposed(true, false);
    AM_Context image(60, 40);
    // The graphic can still be found by its name after its view was disposed of, and then draws
    // nothing.
    viewMan().findGraphic("Picture")->drawDefault(image, {0, 0, 60, 40}, 1);
    BOOST_TEST(image.getPixel(10, 20).alpha == 0);
}

// As large as the view, so that its image is shown pixel for pixel and colours can be compared
// exactly.
constexpr char k_Shows[] = "CONTROL type='Pane' name='Shows' bounds='200 100 60 50' parent='Skin' layerMask='1'\n"
                           "PROPERTY control='Shows' name='graphics' id='0' value='Picture'\n";

BOOST_FIXTURE_TEST_CASE(others_show_what_does_not_show_itself, Composite) {
    viewMan().setEditMode(false);
    set("CompositeGraphic", 0, "Picture");
    addSkin(k_Shows);
    // Hidden, the view paints nothing in its own place, yet it must go on composing for the pane
    // that shows its image.
    view().hide();
    tick(4);
    BOOST_TEST(pixel(on("V", 0.2f)) != 0xFF0000u);
    BOOST_TEST(pixel(on("Shows", 0.2f)) == 0xFF0000u);
    viewMan().findColour("r")->setRGBA(0x00FF00FFu);
    find("Red").redraw();
    tick(4);
    BOOST_TEST(pixel(on("Shows", 0.2f)) == 0x00FF00u);
}

BOOST_FIXTURE_TEST_CASE(views_that_show_each_other_come_to_rest, Composite) {
    viewMan().setEditMode(false);
    addSkin("CONTROL type='CompositeView' name='W' bounds='200 100 60 50' parent='Skin' layerMask='1'\n"
            "PROPERTY control='V' name='CompositeGraphic' id='0' value='OfV'\n"
            "PROPERTY control='W' name='CompositeGraphic' id='0' value='OfW'\n"
            "CONTROL type='Pane' name='InV' bounds='0 30 30 20' parent='V' layerMask='1'\n"
            "PROPERTY control='InV' name='graphics' id='0' value='OfW'\n"
            "CONTROL type='Pane' name='InW' bounds='0 0 60 50' parent='W' layerMask='1'\n"
            "PROPERTY control='InW' name='graphics' id='0' value='OfV'\n");
    tick(20);
    // This place is 12 across and 15 down, where W shows the red of V. The strip in which V shows
    // W begins further down, at 30.
    BOOST_TEST(pixel(on("W", 0.2f, 0.3f)) == 0xFF0000u);
    takePaintedPixels();
    // A new image of V is a change to W and the other way round. Left unchecked, the two would
    // wake each other forever, so the count must stay at 0 over many ticks.
    tick(40);
    BOOST_TEST(takePaintedPixels() == 0);
}

BOOST_FIXTURE_TEST_CASE(a_child_that_fails_once, Composite) {
    struct Failing : AM_ViewControl {
        using AM_ViewControl::AM_ViewControl;
        void draw(AM_Context&) override {
            // The exchange clears the flag before the exception leaves, so the first drawing fails
            // and later ones succeed.
            if (std::exchange(fails, false))
                throw std::runtime_error("once");
        }
        bool fails = true;
    };
    view().addControl(std::make_unique<Failing>(&viewMan(), view().getBounds()), 1, false);
    BOOST_CHECK_THROW(view().renderAll(), std::runtime_error);
    // The exception left renderAll() halfway. Whatever it had set up by then must not spoil the
    // second run, whose image has to be the usual one.
    view().renderAll();
    BOOST_TEST(getImage() == "ff0000ff 0000ffff 0000ffff ");
}

/// Sides that are no whole units make nothing soft.
BOOST_FIXTURE_TEST_CASE(a_pixel_of_the_image_is_one_of_the_editor, Composite) {
    viewMan().setEditMode(false);
    const auto [x, y, width, height] = view().getBounds();
    // The view is now 60.5 x 50.4. Stretching its image to that size would mix colours at the
    // edges, so the checks look at the last red column beside the blue pane and at the four
    // corners of the blue one.
    view().setBounds({x, y, width + 0.5f, height + 0.4f});
    viewMan().invalidate();
    tick(2);
    BOOST_TEST(pixel({x + 19, y + 10}) == 0xFF0000u);
    for (const AM_Point corner : {AM_Point{20, 0}, {59, 0}, {20, 39}, {59, 39}})
        BOOST_TEST(pixel({x + corner.x, y + corner.y}) == 0x0000FFu);
}

BOOST_FIXTURE_TEST_CASE(a_light_on_a_hidden_layer_is_out, Composite) {
    addSkin("CONTROL type='ViewPrimitive' name='Body' bounds='0 0 60 50' parent='V' layerMask='1'\n"
            "CONTROL type='ViewLight' name='Light' bounds='25 20 10 10' parent='V' layerMask='2'\n"
            "PROPERTY control='Light' name='z' id='0' value='10'\n");
    // The blue pane would cover the body at the point that is measured. Hidden, it leaves its
    // layer with nothing but the light.
    find("Blue").hide();
    set("opacity", 1, "100");
    const int lit = view().getOffscreenContext()->getPixel(30, 25).red;
    set("opacity", 1, "0");
    // The body is on the other layer and stays as it is. What it loses is the light, which goes
    // out with the opacity of its own layer.
    BOOST_TEST(view().getOffscreenContext()->getPixel(30, 25).red < lit - 30);
}

BOOST_FIXTURE_TEST_CASE(names_that_are_taken, Composite) {
    viewMan().parseSetup("GRAPHIC name='Ring' path='1' type='circ'\n", false);
    set("CompositeGraphic", 0, "Ring");
    std::string skin;
    view().writeProperties(skin);
    // The name belongs to another graphic already, so the view doesn't take it and has nothing to
    // write.
    BOOST_TEST(skin.find("CompositeGraphic") == std::string::npos);
    set("CompositeGraphic", 0, "");
    view().writeProperties(skin);
    BOOST_TEST(skin.find("CompositeGraphic") == std::string::npos);
}

BOOST_FIXTURE_TEST_CASE(what_skins_say_of_layers, Composite) {
    set("layer", 5, "last");
    set("opacity", 5, "30");
    set("FX_2_type", 5, "blur");
    set("FX_2_param_1", 5, "30");
    set("enable_diffuse", 5, "NO");
    set("BlendMode", 5, "normal ");
    set("layer", 32, "none");
    const auto write = [this] {
        std::string skin;
        view().writeControl(skin);
        view().writeProperties(skin);
        // Cuts off the line of the control itself and what else comes before its first layer. The
        // text is taken afresh from the view with each call, which matters once the skin has been
        // parsed again.
        return skin.substr(skin.find("\nPROPERTY control='V' name='layer'"));
    };
    const std::string skin = write();
    // Naming layer 5 creates 2 to 4 as well, called by their index plus one. An effect is written
    // with its four parameters, even those at 0; a blend mode of "normal " is left out, and the
    // layer with id 32 is not taken.
    BOOST_TEST(skin == "\nPROPERTY control='V' name='layer' id='0' value='one'"
                       "\nPROPERTY control='V' name='layer' id='1' value='two'"
                       "\nPROPERTY control='V' name='layer' id='2' value='Layer 3'"
                       "\nPROPERTY control='V' name='layer' id='3' value='Layer 4'"
                       "\nPROPERTY control='V' name='layer' id='4' value='Layer 5'"
                       "\nPROPERTY control='V' name='layer' id='5' value='last'"
                       "\nPROPERTY control='V' name='opacity' id='5' value='30'"
                       "\nPROPERTY control='V' name='FX_2_type' id='5' value='blur'"
                       "\nPROPERTY control='V' name='FX_2_param_1' id='5' value='30'"
                       "\nPROPERTY control='V' name='FX_2_param_2' id='5' value='0'"
                       "\nPROPERTY control='V' name='FX_2_param_3' id='5' value='0'"
                       "\nPROPERTY control='V' name='FX_2_param_4' id='5' value='0'"
                       "\nPROPERTY control='V' name='enable_diffuse' id='5' value='YES'");
    // The written text has to give the same layers when it is read into an emptied setup.
    viewMan().clearSetup();
    viewMan().parseSetup(std::string(k_Skin) + skin, true);
    BOOST_TEST(write() == skin);
    for (int i = 0; i < 40; ++i)
        view().createLayer();
    BOOST_TEST(view().getNumLayers() == 32);
}

BOOST_FIXTURE_TEST_CASE(an_author_edits_layers, Composite) {
    for (const char* const pane : {"*i*CompLayerMan", "*i*CompLayerPane"})
        find(pane).show();
    // The panes are 40 high in a view of 50. At 0.95 of its height the click lands below them and
    // reaches the view, not one of its children.
    click(on("V", 0.5f, 0.95f));
    BOOST_REQUIRE(selected() == &view());
    tick(30);
    BOOST_TEST(find("*i*Comp_LayerSelector2").isVisible());
    click("*i*Comp_LayerSelector2");
    // The selectors are numbered from 1 and the layers from 0.
    BOOST_TEST(view().getCurrentLayer() == 1);
    tick(30);
    click("*i*CompFX1");
    choose("shadow");
    tick(30);
    BOOST_TEST(find("*i*CompFX1_P4").isVisible());
    BOOST_TEST(find("*Label_FX1_4").getText() == "alpha");
    // The four parameters of the first effect unfold between the two entries, so the second one
    // stands 100 further down.
    BOOST_TEST(find("*i*CompFX2").getBounds().y == find("*i*CompFX1").getBounds().y + 100);
    click("*i*CompFX1");
    choose("sharpen");
    tick(30);
    BOOST_TEST(!find("*i*CompFX1_P4").isVisible());
    click("*i*CompFX1");
    choose("HSV");
    tick(30);
    // Fresh from the menu, this effect leaves the image as it was.
    BOOST_TEST(getImage() == "ff0000ff 0000ffff 0000ffff ");
    click("*i*CompLayerBlend");
    choose("colour");
    tick(30);
    BOOST_TEST(getImage() == "ff0000ff 00003eff 0000feff ");
    click("*i*CompLayer_Eye2");
    tick(30);
    // Closing the eye of a layer gives the same image as an opacity of 0 in the table above.
    BOOST_TEST(getImage() == "ff0000ff ff0000ff 00000000 ");

    click(on("V", 0.5f, 0.95f), platform::ModifierSecondary);
    choose("Layers/Create New");
    BOOST_TEST(view().getCurrentLayer() == 2);
    viewMan().undo();
    BOOST_TEST(view().getCurrentLayer() == 1);

    click(on("V", 0.5f, 0.95f), platform::ModifierSecondary);
    choose("rename two");
    // Selects the old name, so that typing replaces it rather than adding to it.
    key('A', platform::ModifierControl, "");
    type("sky\n");
    BOOST_TEST(view().getLayerName(1) == "sky");
    click(on("V", 0.5f, 0.95f), platform::ModifierSecondary);
    choose("add Composite Graphic");
    type("Picture\n");
    BOOST_TEST(viewMan().findGraphic("Picture"));
    click(on("V", 0.5f, 0.95f), platform::ModifierSecondary);
    BOOST_TEST(findEntry("add Composite Graphic") == -1);
}

BOOST_FIXTURE_TEST_CASE(an_author_builds_a_shape, Composite) {
    key('S', 0, "s");
    tick(30);
    auto& lab = find<AM_View_ShapeView>("*i*ShapeEditor");
    // Climbs from the editor to the control right below the root, the one whose parent has no
    // parent itself, and shows that. The editor can't be clicked while the pane around it is
    // hidden.
    for (AM_ViewControl* pane = &lab; pane->getParentControl(); pane = pane->getParentControl())
        if (pane->getParentControl()->getParentControl() == nullptr)
            pane->show();
    tick(2);
    for (const char* const type : {"Circ Shape", "Ticks", "Rot Triangle"}) {
        click("*i*ShapeEditor");
        choose("create new/" + std::string(type));
        BOOST_REQUIRE(lab.getShape());
        lab.getShape()->setColour(0, viewMan().findColour("r"));
        AM_Context image(40, 40);
        lab.getShape()->drawDefault(image, {0, 0, 40, 40}, 1);
        BOOST_TEST(std::any_of(image.getPixels(), image.getPixels() + 1600, [](AM_Pixel p) { return p.alpha > 100; }),
                   type);
        find("Red").setGraphic(lab.getShape(), 0);
        tick(3);
        // Clears what the new graphic has just painted, so that the count below comes from the
        // changed parameter alone.
        takePaintedPixels();
        lab.getShape()->adjustParameter(0, 1);
        tick();
        BOOST_TEST(takePaintedPixels() > 0, type); // who shows it hears of it
    }
    click("*i*ShapeEditor");
    choose("create new/Rounded Rect");
    BOOST_REQUIRE(lab.getShape());
    BOOST_TEST(lab.getShape()->getTypeName() == "rounded rect");
    const auto write = [&] {
        std::string skin;
        lab.getShape()->writeGraphic(skin);
        return skin;
    };
    const std::string before = write();
    const float cell = 1.f / static_cast<float>(lab.getShape()->getParameterCount());
    // The lower edge is divided into one cell for each parameter; half a cell from the left is the
    // middle of the first. With 4 parameters that would be at 0.125 of the width.
    drag(on("*i*ShapeEditor", cell / 2, 0.97f), 0, -10);
    BOOST_TEST(write() != before);
    click("*i*ShapeEditor");
    choose(std::string(lab.getShape()->getName()) + "/colour 1/r");
    BOOST_TEST(lab.getShape()->getColour(0) == viewMan().findColour("r"));
    click("*i*ShapeEditor");
    choose(std::string(lab.getShape()->getName()) + "/colour 1/no colour");
    BOOST_TEST(!lab.getShape()->getColour(0));
}

BOOST_FIXTURE_TEST_CASE(a_cone, Composite) {
    view().renderConePreview(0.1f, 1);
    // The middle of the 60 x 50 image lies inside the cone and is opaque, while the point further
    // out isn't covered fully.
    BOOST_TEST(view().getLayerContext().getPixel(30, 25).alpha == 255);
    BOOST_TEST(view().getLayerContext().getPixel(12, 20).alpha < 255);
}

BOOST_AUTO_TEST_SUITE_END()
