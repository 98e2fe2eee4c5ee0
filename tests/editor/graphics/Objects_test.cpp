/*
 * Checks the tree of GUI objects, references that notice when their object is gone, and colours
 * with their gradients. The trees are built from a small named object whose disposed state the
 * test can switch. Colours are converted back and forth between packed numbers, pixels, floats and
 * hue, and are compared with a small tolerance. A gradient is itself a colour whose children are
 * its further stops, and the last case checks the lines that such a pair writes to a skin.
 */
#include "editor/graphics/Colour.h"
#include "editor/graphics/ControlRef.h"
#include "editor/graphics/GuiObject.h"

#include <boost/test/unit_test.hpp>

#include <cmath>
#include <memory>

BOOST_AUTO_TEST_SUITE(objects)

namespace {

// Says it is disposed whenever the flag is set, so that this can be tested apart from real
// destruction.
struct Thing : AM_GuiObject {
    explicit Thing(const char* name) { setName(name); }
    bool isDisposed() const override { return deleted; }

    bool deleted = false;
};

Thing* add(AM_GuiObject& parent, const char* name) {
    auto* const thing = new Thing(name);
    parent.addChild(thing);
    return thing;
}

void checkColour(const AM_ColourValue& colour, const AM_ColourValue& expected) {
    // Goes over pointers to members, so that all four channels share one check.
    for (const auto channel :
         {&AM_ColourValue::red, &AM_ColourValue::green, &AM_ColourValue::blue, &AM_ColourValue::alpha})
        BOOST_TEST(std::fabs(colour.*channel - expected.*channel) < 1e-5f);
}

} // namespace

BOOST_AUTO_TEST_CASE(names_and_flags_in_a_tree) {
    Thing root("root");
    Thing* const first = add(root, "first");
    Thing* const second = add(root, "x");
    Thing* const inner = add(*first, "x");
    // The search goes into a child's own children before it moves on to the next child, so the
    // inner "x" is found before the one directly below the root.
    BOOST_TEST(root.findByKey("x") == inner);
    // It only looks downwards, never at siblings.
    BOOST_TEST(second->findByKey("first") == nullptr);
    BOOST_TEST(first->findByKey("x") == inner);

    // The mark reaches the children of first but not its sibling.
    first->markAsEditors();
    BOOST_TEST((!inner->getStateFlag() && !inner->isNotDisposed()));
    BOOST_TEST((second->getStateFlag() && second->isNotDisposed()));

    // The last letter takes two bytes, 31 and 32. Both go, so the name is not cut in the middle of
    // a letter.
    root.setName("123456789 123456789 123456789 \xC3\xA9");
    BOOST_TEST(root.getName() == "123456789 123456789 123456789 ");

    const char* const names[] = {"dark", "bright"};
    BOOST_TEST(findNameIndex(names, "bright") == 1);
    BOOST_TEST(findNameIndex(names, "grey") == -1);
}

BOOST_AUTO_TEST_CASE(references_know_what_is_gone) {
    auto thing = std::make_unique<Thing>("thing");
    ControlRef<Thing> reference(thing.get());
    // The pointer isn't null, but the object is no AM_Colour, so the reference stays empty.
    const ControlRef<AM_Colour> ofAnotherType(static_cast<AM_GuiObject*>(thing.get()));
    BOOST_TEST(!ofAnotherType);
    BOOST_TEST(reference.get() == thing.get());
    // The reference asks the object each time and forgets nothing: it turns true again when the
    // flag is taken back. After the real destruction it must answer without touching the object.
    thing->deleted = true;
    BOOST_TEST(!reference);
    thing->deleted = false;
    BOOST_TEST(!!reference);
    thing.reset();
    BOOST_TEST(!reference);
}

BOOST_AUTO_TEST_CASE(colours_change_form) {
    checkColour(AM_ColourValue(0xFF000080u), {1, 0, 0, 0.50196f});
    // Floats are cut, not rounded: 0.999 * 255 = 254.7 becomes FE. The alpha of 2 is limited to
    // FF.
    BOOST_TEST((AM_ColourValue{1, 0.999f, 0, 2}.getPacked()) == 0xFFFE00FFu);
    // Cutting could lose one if a byte came back a little too small as a float, so each of the 256
    // values is tried, in all four channels at once.
    for (uint32_t byte = 0; byte < 256; ++byte)
        BOOST_TEST(AM_ColourValue(byte * 0x01010101).getPacked() == byte * 0x01010101);
    // Pixels hold colour already multiplied by alpha: 1 * 0.5 * 255 = 127.5 gives 127. The way
    // back divides by it, 50 / 100 = 0.5, which a pixel with alpha 0 must avoid.
    BOOST_TEST((AM_ColourValue{1, 0.5f, 0, 0.5f}.getPixel() == AM_Pixel{127, 63, 0, 127}));
    checkColour(AM_ColourValue(AM_Pixel{50, 25, 0, 100}), {0.5f, 0.25f, 0, 0.392157f});
    checkColour(AM_ColourValue(AM_Pixel{}), {});

    const struct {
        AM_ColourValue colour;
        AM_HSV hsv;
    } cases[] = {
        {{0.5f, 0.5f, 0.5f, 1}, {0, 0, 0.5f}}, {{0, 0, 1, 1}, {240, 1, 1}},    {{0, 0, 0, 1}, {0, 0, 0}},
        {{1, 0.5f, 0, 1}, {30, 1, 1}},         {{1, 0, 0.5f, 1}, {330, 1, 1}}, {{0, 0.5f, 0.25f, 1}, {150, 1, 0.5f}},
        {{0.5f, 0, 1, 1}, {270, 1, 1}},        {{0.5f, 1, 0, 1}, {90, 1, 1}},
    };
    for (const auto& [colour, hsv] : cases) {
        const AM_HSV got = colour.getHSV();
        BOOST_TEST(std::fabs(got.hue - hsv.hue) + std::fabs(got.saturation - hsv.saturation) < 1e-3f);
        // The alpha is set beforehand, as hue, saturation and value don't carry one.
        AM_ColourValue back{0, 0, 0, 1};
        back.setHSV(got);
        checkColour(back, colour);
    }
    AM_HSV hsv;
    hsv.shift(800, 1, 1);
    // One full turn is taken off, 800 - 360 = 440, so the hue isn't always below 360 afterwards.
    BOOST_TEST(hsv.hue == 440);

    AM_ColourValue tinted{0.6f, 0.8f, 0, 0.3f};
    // The tint's alpha is its share: 0.6 * 0.5 = 0.3 and 0.8 * 0.5 = 0.4. Its blue of 0.1 counts
    // as full blue, which gives 0.5. The colour keeps its own alpha.
    tinted.tintWith({0, 0, 0.1f, 0.5f});
    checkColour(tinted, {0.3f, 0.4f, 0.5f, 0.3f});
}

BOOST_AUTO_TEST_CASE(gradients) {
    AM_Colour gradient(nullptr, "g", 0x000000FF);
    const auto addStop = [&](uint32_t packed, float location) {
        auto* const stop = new AM_Colour(nullptr, "stop", packed);
        stop->setLocation(location);
        gradient.addChild(stop);
        return stop;
    };
    AM_Colour* const white = addStop(0xFFFFFFFF, 0.5f);
    AM_Colour* const red = addStop(0xFF0000FF, 1);
    // The gradient itself is element 0, so two children make three elements.
    BOOST_TEST((gradient.getElementCount() == 3 && gradient.getElement(1) == white && gradient.getElement(2) == red));
    BOOST_TEST(gradient.getElement(3) == nullptr);

    // Halfway between black at 0 and white at 0.5. Beyond the last stop, and before the first, the
    // nearest stop's colour holds.
    checkColour(gradient.getValueAt(0.25f), {0.5f, 0.5f, 0.5f, 1});
    checkColour(gradient.getValueAt(0.5f), {1, 1, 1, 1});
    checkColour(gradient.getValueAt(0.75f), {1, 0.5f, 0.5f, 1});
    checkColour(gradient.getValueAt(1.2f), {1, 0, 0, 1});
    red->setLocation(0.8f);
    checkColour(gradient.getValueAt(0.9f), {1, 0, 0, 1});
    gradient.setLocation(0.3f);
    checkColour(gradient.getValueAt(0.1f), {0, 0, 0, 1});
    // A stop has no children of its own and so gives its colour at any place.
    checkColour(white->getValueAt(0.1f), {1, 1, 1, 1});
}

BOOST_AUTO_TEST_CASE(colours_write_their_skin_lines) {
    AM_Colour accent(nullptr, "accent", 0xFF7F00FF);
    auto* const stop = new AM_Colour(nullptr, "clear", 0);
    stop->setIsElement(true);
    stop->setLocation(0.125f);
    accent.addChild(stop);
    std::string skin;
    // A colour writes only its own line, so the stop gets its own message. Its packed value of 0
    // is written as 1.
    accent.receiveMessage(nullptr, AM_Message_WriteSkin, 0, &skin);
    stop->receiveMessage(nullptr, AM_Message_WriteSkin, 0, &skin);
    BOOST_TEST(skin == "\n\nCOLOUR name='accent' rgba='ff7f00ff'"
                       "\n\nCOL_ELEMENT name='clear' parent='accent' rgba='1' location='0.125000'");
    accent.setStateFlags(true, true, false);
    // The assignment empties the string and yields it, so its address can be passed on in the same
    // step. With these flags the colour adds nothing.
    accent.receiveMessage(nullptr, AM_Message_WriteSkin, 0, &(skin = ""));
    BOOST_TEST(skin == "");
}

BOOST_AUTO_TEST_SUITE_END()
