/*
 * Draws a keyboard of five octaves and a top key, and turns a press into a note and a velocity.
 * updateLayout() derives all measures from the bounds and has to run after each change of them,
 * since mouseDown() and the drawing methods read its results. Playing a note and knowing which
 * ones are held are left to PlayedKeys. The picture is built in layers: background, lines, images
 * of the held keys, and a front image over everything.
 */
#include "editor/controls/Keyboard.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"

#include <algorithm>
#include <cmath>

// Five octaves of 7 white and 5 black keys and one white key on top: 36 + 25 = 61 notes, the last
// of them 96.
static constexpr int k_NumWhite = 36, k_NumBlack = 25, k_LastNote = 96;
static constexpr float k_BlackPart = 0.65f;       // of the height
static constexpr float k_BlackWidth = 0.0785714f; // of an octave, as the left edges
// At a width of 720 a white key is 20 wide and an octave 140, so the first black key begins at 13
// and is 11 wide.
static constexpr float blackEdges[5] = {0.0928571f, 0.25f, 0.5142857f, 0.6714286f, 0.8214286f};
static constexpr int blackSemitones[5] = {1, 3, 6, 8, 10};

const AM_ControlTypeInfo AM_View_Keyboard::typeInfo = {"Keyboard", 720, 108, k_LabelBelow,
                                                       createControlOf<AM_View_Keyboard>};

AM_View_Keyboard::AM_View_Keyboard(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : PlayedKeys(viewMan, bounds, "Keyboard") {
    updateLayout();
}

// Splits the upper part of an octave among all 12 keys without gaps. Keys 0 and 5 have no black
// key at their left and begin at their own edge; each other white key begins 2 units after the
// black one before it. In an octave of 140, key 1 begins at 13 and key 2 at 13 + 11 + 2 = 26.
void AM_View_Keyboard::updateLayout() {
    whiteKeyWidth = bounds.width / k_NumWhite;
    octaveWidth = 7 * whiteKeyWidth;
    blackKeyHeight = std::trunc(bounds.height * k_BlackPart);
    keyOffset[0] = 0;
    keyOffset[5] = 3 * whiteKeyWidth;
    for (int i = 0; i < 5; ++i) {
        const int black = blackSemitones[i];
        keyOffset[black] = blackEdges[i] * octaveWidth;
        keyOffset[black + 1] = keyOffset[black] + k_BlackWidth * octaveWidth + 2;
    }
}

void AM_View_Keyboard::boundsChanged() {
    PlayedKeys::boundsChanged();
    updateLayout();
}

bool AM_View_Keyboard::mouseDown(AM_Point point, int) {
    // Without a width there is nothing to divide by.
    if (!(octaveWidth > 0))
        return false;
    const float dx = std::max(point.x - bounds.x, 0.f), dy = point.y - bounds.y;
    // The sixth octave holds the top key alone; the limit to k_LastNote below turns whatever is
    // hit there into that key.
    const int octave = std::min(static_cast<int>(dx / octaveWidth), 5);
    const float inOctave = dx - static_cast<float>(octave) * octaveWidth;
    int semitone = whiteSemitones[std::min(static_cast<int>(inOctave / whiteKeyWidth), 6)];
    // In the upper part the key is the last one that begins at or before the point; lower down,
    // the white keys count by their full width. In an octave of 140, a press at 22 hits black key
    // 1 above and the second white key below.
    if (dy <= blackKeyHeight)
        for (semitone = 11; semitone > 0 && keyOffset[semitone] > inOctave;)
            --semitone;
    const int note = std::min(k_FirstNote + 12 * octave + semitone, k_LastNote);
    const float height = dy <= blackKeyHeight && isBlack[note % 12] ? blackKeyHeight : bounds.height;
    // Loudest at the upper edge: 128 there is limited to 127, half way down a key 108 high gives
    // 128 - 63 = 65, and the lower edge gives 1.
    press(note, std::clamp(128 - std::trunc(dy * 127 / height), 1.f, 127.f));
    return false;
}

// --- Drawing

bool AM_View_Keyboard::isMeterNote(int note) const {
    // Without a connected meter port no key is marked, whatever meterKey holds.
    return getParamInfo(k_KeyMeter) && note == static_cast<int>(meterKey);
}

/// The left and the lower edge of each key. The lower one of the note played last is thick.
void AM_View_Keyboard::drawOutlines(AM_Context& context) const {
    // The left edge of a white key starts below the black keys, except for the first and the
    // fourth of an octave, which have none at that side.
    constexpr float starts[7] = {0, k_BlackPart, k_BlackPart, 0, k_BlackPart, k_BlackPart, k_BlackPart};
    const auto drawKey = [&](float x, float top, float bottom, float width, int note) {
        context.drawLine({x, top}, {x, bottom}, 1);
        context.drawLine({x + width - 2, bottom}, {x, bottom}, isMeterNote(note) ? 4 : 1);
    };
    for (int key = 0; key < k_NumWhite; ++key)
        drawKey(bounds.x + static_cast<float>(key) * whiteKeyWidth + 0.5f,
                bounds.y + std::trunc(bounds.height * starts[key % 7]) + 0.5f, bounds.y + bounds.height - 1.5f,
                whiteKeyWidth, k_FirstNote + 12 * (key / 7) + whiteSemitones[key % 7]);
    for (int key = 0; key < k_NumBlack; ++key)
        drawKey(bounds.x + (static_cast<float>(key / 5) + blackEdges[key % 5]) * octaveWidth - 0.5f, bounds.y + 0.5f,
                bounds.y + blackKeyHeight - 0.5f, k_BlackWidth * octaveWidth,
                k_FirstNote + 12 * (key / 5) + blackSemitones[key % 5]);
}

void AM_View_Keyboard::drawHeldKeys(AM_Context& context) const {
    for (int note = k_FirstNote; note <= k_LastNote; ++note) {
        const int semitone = note % 12;
        // The top key has an image of its own, while the others share one for each semitone. A key
        // without an image is passed over.
        AM_Graphic* const pressed =
            isHeld(note) ? getGraphic(note == k_LastNote ? k_TopKey : k_FirstPressed + semitone) : nullptr;
        if (!pressed)
            continue;
        // keyOffset describes the upper part of the keys, where a white one begins late, so the
        // image of a white key is placed by its number in the row instead. Images keep their own
        // size; only their position follows the layout.
        const float left =
            isBlack[semitone] ? keyOffset[semitone] - 1 : static_cast<float>(indexInRow[semitone]) * whiteKeyWidth;
        const float octave = static_cast<float>((note - k_FirstNote) / 12);
        pressed->draw(context,
                      {bounds.x + octave * octaveWidth + left, bounds.y, pressed->getWidth(), pressed->getHeight()}, 1);
    }
}

void AM_View_Keyboard::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    if (AM_Graphic* const background = getGraphic(k_Background))
        background->draw(context, bounds, 1);
    fillWithColour(*this, context, 0, bounds);
    if (const AM_Colour* const border = getColour(1)) {
        context.setPaintColour(border);
        drawOutlines(context);
    }
    drawHeldKeys(context);
    if (AM_Graphic* const front = getGraphic(k_Value))
        front->draw(context, bounds, 1);
}

// --- Menus

void AM_View_Keyboard::buildContextMenu(ControlMenu& menu) {
    // Goes to AM_ViewControl directly, so items added in PlayedKeys would not appear here.
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addCheck("vertical", false, [] {}); // without effect
}
