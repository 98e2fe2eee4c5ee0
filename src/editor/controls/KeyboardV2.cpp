/*
 * Draws a keyboard from images, finds the key under the mouse and plays it, also while the mouse
 * is dragged. The sizes of the images and the height of the control determine the number of keys
 * and their places, so updateLayout() runs again after a change of bounds, images or settings.
 * noteAtPoint() and draw() share its results, which keeps hits and pictures together. The last
 * velocity of each note is kept and can make the image of a held key fainter.
 */
#include "editor/controls/KeyboardV2.h"

#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>

static constexpr float k_BlackPart = 0.65f; // of the height

const AM_ControlTypeInfo AM_View_KeyboardV2::typeInfo = {"KeyboardV2", 720, 108, k_LabelBelow,
                                                         createControlOf<AM_View_KeyboardV2>};

AM_View_KeyboardV2::AM_View_KeyboardV2(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : PlayedKeys(viewMan, bounds, "KeyboardV2") {
    updateLayout();
}

// --- Where the keys are

void AM_View_KeyboardV2::updateLayout() {
    const AM_Graphic *const topKey = getGraphic(k_TopKey), *const background = getGraphic(k_Background);
    // Without both images, or with one of no size, the former measures stay and nothing is divided
    // by zero.
    if (topKey && background && topKey->getHeight() > 0 && topKey->getWidth() > 0) {
        const int before = whiteKeys;
        graphicScale = bounds.height / topKey->getHeight();
        // Both widths are those of the unscaled images: a background of 720 and a top key of 20
        // give 36 white keys. The limit is applied before the cast, so a very narrow key can't
        // overflow it.
        whiteKeys = static_cast<int>(std::min<float>(k_NumNotes, background->getWidth() / topKey->getWidth()));
        // Counts whole octaves and the top key: 36 white keys give 12 * 5 + 1 = 61, and 38 would
        // give the same. The upper limit keeps the notes below k_NumNotes, the size of
        // keyVelocity.
        numKeys = std::clamp(12 * (whiteKeys / 7) + 1, 1, k_NumNotes - k_FirstNote);
        whiteKeyWidth = topKey->getWidth() * graphicScale;
        octaveWidth = 7 * whiteKeyWidth;
        // Logged only when the count changes, as the layout is worked out again at every resize.
        if (whiteKeys != before && whiteKeys % 7 != 1)
            AM_STD::debugLog("not good: numberOfWhiteKeysDefinedByBGGraphic %% 12 != 1: %d", whiteKeys % 7);
        if (whiteKeys != before)
            AM_STD::debugLog("calculated: this is a %d key keyboard", numKeys);
    }
    // The first black key's image gives the width for all five.
    if (const AM_Graphic* const black = getGraphic(k_FirstPressed + 1))
        blackKeyWidth = black->getWidth() * graphicScale;
    const float centres[12] = {0, cs_pos_norm, 0, ds_pos_norm, 0, 0, fs_pos_norm, 0, gs_pos_norm, 0, as_pos_norm, 0};
    // With an octave of 140 and black keys 11 wide, a centre at 0.13 gives a left edge of 18.2 -
    // 5.5 = 12.7. White keys begin at their full left edge here, because noteAtPoint() tests the
    // black ones separately.
    for (int semitone = 0; semitone < 12; semitone++)
        keyOffset[semitone] = isBlack[semitone] ? centres[semitone] * octaveWidth - blackKeyWidth / 2
                                                : static_cast<float>(indexInRow[semitone]) * whiteKeyWidth;
    blackKeyHeight = std::trunc(bounds.height * k_BlackPart);
}

void AM_View_KeyboardV2::boundsChanged() {
    PlayedKeys::boundsChanged();
    updateLayout();
}

void AM_View_KeyboardV2::setGraphic(AM_Graphic* graphic, int slot) {
    // The base class has to store the image first, since updateLayout() reads it back through
    // getGraphic().
    PlayedKeys::setGraphic(graphic, slot);
    updateLayout();
}

int AM_View_KeyboardV2::noteAtPoint(AM_Point point) const {
    const float dx = point.x - bounds.x, dy = point.y - bounds.y;
    // Written as negations so that NaN is refused, too. Before there are images octaveWidth is 0,
    // and no key is found.
    if (!(octaveWidth > 0) || !(dx >= 0))
        return -1;
    // The limit of 100 keeps the cast in range for points far to the right; such a note fails the
    // test at the end.
    const int octave = static_cast<int>(std::min(dx / octaveWidth, 100.f));
    const float inOctave = dx - static_cast<float>(octave) * octaveWidth;
    // No black key lies over the top key. Without this test the right part of its upper half would
    // count as the black key after it, which is beyond the last note, and give -1.
    const bool isTopKey = inOctave < whiteKeyWidth && octave == whiteKeys / 7;
    int semitone = whiteSemitones[std::clamp(static_cast<int>(inOctave / whiteKeyWidth), 0, 6)];
    if (dy <= blackKeyHeight && !isTopKey)
        for (int black = 0; black < 12; black++)
            if (isBlack[black] && inOctave >= keyOffset[black] && inOctave <= keyOffset[black] + blackKeyWidth)
                semitone = black;
    const int note = k_FirstNote + 12 * octave + semitone;
    return note < k_FirstNote + numKeys ? note : -1;
}

/// Soft at the upper edge of a key, hard at its lower one.
float AM_View_KeyboardV2::velocityAtPoint(int note, float y) const {
    // A black key has the full range within its shorter height: 35 down in one of 70 gives 63, as
    // 54 down does in a white one of 108. Dragging beyond an edge stays at 0 or 127.
    const float height = isBlack[note % 12] ? blackKeyHeight : bounds.height;
    return height > 0 ? std::clamp(std::trunc((y - bounds.y) * 127 / height), 0.f, 127.f) : 127;
}

// --- Playing

void AM_View_KeyboardV2::setParameterValue(int port, const AM_ParameterValue& newValue) {
    // The velocity comes without a note and is stored for the key that the meter or the player
    // named last. The base class therefore takes its value first, and a key has to arrive before
    // its velocity.
    PlayedKeys::setParameterValue(port, newValue);
    if (port != k_VelMeter && port != k_InternalVel)
        return;
    const float key = port == k_VelMeter ? meterKey : currentKey;
    keyVelocity[static_cast<size_t>(std::clamp(key, 0.f, 127.f))] = newValue.number() / 127;
}

bool AM_View_KeyboardV2::mouseDown(AM_Point point, int) {
    const int note = noteAtPoint(point);
    if (note < 0)
        return false;
    press(note, velocityAtPoint(note, point.y));
    return true;
}

void AM_View_KeyboardV2::mouseDrag(AM_Point point) {
    // Only the horizontal range is tested, so a drag above or below the control goes on playing.
    if (point.x <= bounds.x || point.x >= bounds.x + bounds.width)
        return;
    const int note = noteAtPoint(point);
    // Staying on the same key must not strike it again at every movement.
    if (note < 0 || static_cast<float>(note) == currentKey)
        return;
    // The old note ends before the new one starts, so a slide sounds one note at a time.
    release();
    play(note, velocityAtPoint(note, point.y));
}

void AM_View_KeyboardV2::mouseUp(AM_Point point) {
    // Takes in the last movement, so the note released is the one under the pointer. Without
    // releasesNotes it goes on sounding.
    mouseDrag(point);
    if (releasesNotes)
        release();
}

// --- Drawing

void AM_View_KeyboardV2::drawKey(AM_Context& context, int note, AM_Graphic& pressed, float left, float width) const {
    // Without a velocity meter only the current key has a velocity that belongs to it; other held
    // keys are drawn as if struck with full force.
    const bool isKnown = getParamInfo(k_VelMeter) || static_cast<float>(note) == currentKey;
    const float velocity = isKnown ? keyVelocity[note] : 1;
    // The effect says how much of the opacity depends on the velocity: with 0.5, a velocity of 0.4
    // gives 0.2 + 0.5 = 0.7. With 0 every key is opaque.
    const float opacity = velocityEffectOnAlpha * velocity + 1 - velocityEffectOnAlpha;
    const float octave = static_cast<float>(note / 12 - k_FirstNote / 12);
    pressed.draw(context, {bounds.x + octave * octaveWidth + left, bounds.y, width, pressed.getHeight() * graphicScale},
                 1, 0, opacity);
}

void AM_View_KeyboardV2::draw(AM_Context& context) {
    if (AM_Graphic* const background = getGraphic(k_Background))
        background->draw(context, bounds, 1);
    // The top note stays out of the loop, as it has its own image and width.
    const int top = k_FirstNote + numKeys - 1;
    for (int note = k_FirstNote; note < top; note++) {
        const int semitone = note % 12;
        if (AM_Graphic* const pressed = isHeld(note) ? getGraphic(k_FirstPressed + semitone) : nullptr)
            drawKey(context, note, *pressed, keyOffset[semitone], isBlack[semitone] ? blackKeyWidth : whiteKeyWidth);
    }
    if (AM_Graphic* const pressed = isHeld(top) ? getGraphic(k_TopKey) : nullptr)
        drawKey(context, top, *pressed, 0, pressed->getWidth() * graphicScale);
}

// --- Menus and the skin

void AM_View_KeyboardV2::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addCheck("vertical", false, [] {}); // without effect
    menu.addCheck("NoteOffOnMouseUp", releasesNotes, [this] {
        // The same setting is kept in the skin as "controlMode".
        releasesNotes = !releasesNotes;
        AM_STD::debugLog("controlMode = %d", releasesNotes);
    });
}

void AM_View_KeyboardV2::getProperties(PropertyRows& rows) {
    PlayedKeys::getProperties(rows);
    constexpr SkinLine always{.written = SkinLine::Always};
    // The third number of each row repeats the initial value in the header, so a change has to be
    // made in both places.
    rows.insert(rows.end(), {{"cs_pos_norm", &cs_pos_norm, 0, 1, 0.13f, 0.001f, always},
                             {"ds_pos_norm", &ds_pos_norm, 0, 1, 0.3f, 0.001f, always},
                             {"fs_pos_norm", &fs_pos_norm, 0, 1, 0.55f, 0.001f, always},
                             {"gs_pos_norm", &gs_pos_norm, 0, 1, 0.71f, 0.001f, always},
                             {"as_pos_norm", &as_pos_norm, 0, 1, 0.87f, 0.001f, always},
                             {"velocityEffectOnAlpha", &velocityEffectOnAlpha, 0, 1, 0, 0.01f},
                             {"controlMode", &releasesNotes, false, {"0", "1"}, always}});
}
