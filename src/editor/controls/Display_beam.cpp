/*
 * Lets the user pull a line from the display to another control and, on release, stores the
 * parameter found there as the modulation target. beginBeam, dragBeam and endBeam follow the
 * press, the drag and the release, and share pointer, beamTarget and beamRect. drawDisplayPass
 * paints the beam while assigningTarget is set, and updateBeamRect works out the area to repaint.
 */
#include "editor/controls/Display.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "model/ParamInfo.h"

static constexpr char linkOverlay[] = "GeneralLinkOVL";
static constexpr uint32_t glow = 0x00CCFFDD, core = 0xFFFFFFBB;

static void setVisible(AM_ViewControl* control, bool visible) {
    control->show(visible);
}

static AM_Rect grow(AM_Rect rect, float by) {
    return {rect.x - by, rect.y - by, rect.width + 2 * by, rect.height + 2 * by};
}

/// What a control stands for: displays have a port for it, others show it.
const AM_ParamInfo* AM_View_Display::getBeamTargetParameter() const {
    const AM_ViewControl* const target = beamTarget.get();
    if (!target || target->getNumPorts() == 0)
        return nullptr;
    const AM_ParamInfo* const parameter = target->getParamInfo(dynamic_cast<const AM_View_Display*>(target) ? 2 : 0);
    return parameter && parameter->has(AM_ParamFlag_ModTarget) ? parameter : nullptr;
}

void AM_View_Display::beginBeam(AM_Point point) {
    pointer = point;
    beamOrigin = bounds.getCentre();
    assigningTarget = true;
    getViewMan()->addToControlOrder(this);
    updateBeamRect(true);
    getViewMan()->addDirtyRect(&beamRect);
}

void AM_View_Display::dragBeam(AM_Point point) {
    AM_ViewMan& viewMan = *getViewMan();
    for (const char* const name : {"PresetBrowserOVL", linkOverlay})
        if (AM_ViewControl* const overlay = viewMan.findControl(name); overlay && overlay->isVisible()) {
            // Compares addresses, not text, which works because the list holds the linkOverlay
            // array itself. The flag outlasts later calls that find the overlay hidden already,
            // and endBeam shows only this overlay again.
            linkOverlayWasVisible |= name == linkOverlay;
            setVisible(overlay, false);
        }
    // Runs with the old pointer and target, then again below with the new ones, so that the
    // rectangle covers both. When the pointer goes from x = 140 back to 100, the area still
    // reaches 156 and the old cross-hair is painted over.
    updateBeamRect(true);
    pointer = point;
    AM_ViewControl* const current = viewMan.getRootControl()->getControlInPoint(point);
    beamTarget = current == this ? nullptr : current;
    // A control without a parameter open to modulation is dropped, so it gets no frame and a
    // release over it changes nothing.
    if (!getBeamTargetParameter())
        beamTarget = nullptr;
    updateBeamRect(false);
    viewMan.addDirtyRect(&beamRect);
}

void AM_View_Display::endBeam() {
    AM_ViewMan& viewMan = *getViewMan();
    if (AM_ViewControl* const overlay = viewMan.findControl(linkOverlay);
        overlay && !overlay->isVisible() && linkOverlayWasVisible) {
        setVisible(overlay, true);
        linkOverlayWasVisible = false;
    }
    updateBeamRect(true);
    assigningTarget = false;
    viewMan.removeFromControlOrder(this);
    viewMan.addDirtyRect(&beamRect);
    // beamTarget has to last until here, since the parameter is looked up through it.
    if (const AM_ParamInfo* const parameter = getBeamTargetParameter();
        parameter && static_cast<float>(parameter->ParamID) != currentValue)
        setPortValue(0, static_cast<float>(parameter->ParamID));
    beamTarget = nullptr;
}

/// Everything that has to be painted anew: with `replace` what the beam covers now, otherwise also what it covered.
void AM_View_Display::updateBeamRect(bool replace) {
    AM_Rect covered;
    covered.setFromPoints(pointer, beamOrigin);
    covered = grow(covered, 3);
    // The strokes of the cross-hair end 15 from the pointer, so 16 to each side holds them. The 3
    // added before leaves room for the line's width, even when a level beam gives a rectangle
    // without height.
    covered.unite({pointer.x - 16, pointer.y - 16, 32, 32});
    if (const AM_ViewControl* const target = beamTarget.get())
        covered.unite(grow(target->getBounds(), 3));
    covered.unite(replace ? bounds : beamRect);
    beamRect = covered;
}

// --- Drawing

void AM_View_Display::drawDisplayPass(AM_Context& context, const AM_Rect&) {
    if (!assigningTarget)
        return;
    AM_ViewMan& viewMan = *getViewMan();
    if (AM_ViewControl* const target = beamTarget.get()) {
        const AM_Colour* const over = viewMan.findColour("ModMatrixBeamOver");
        const AM_ColourValue frame = over ? over->getValue() : AM_ColourValue(core);
        target->drawMidiAssignFrame(context, false, frame, frame);
    }
    drawBeam(context);
    drawBeamEnd(context);
}

static void setGlowColour(const AM_ViewMan& viewMan, AM_Context& context) {
    if (const AM_Colour* const colour = viewMan.findColour("ModMatrixBeamOut"))
        context.setPaintColour(colour);
    else
        context.setColour(glow);
}

void AM_View_Display::drawBeam(AM_Context& context) const {
    // The wide glow goes first, or it would cover the thin core.
    setGlowColour(*getViewMan(), context);
    context.drawLine(pointer, beamOrigin, 3);
    context.setColour(core);
    context.drawLine(pointer, beamOrigin, 1);
}

/// A cross-hair at the pointer.
void AM_View_Display::drawBeamEnd(AM_Context& context) const {
    const auto drawCross = [&](float width) {
        // The strokes leave the centre open: with the pointer at x = 100 the right one runs from
        // 105 to 115 and crosses the circle at 110.
        for (const AM_Vec2 direction : {AM_Vec2{1, 0}, AM_Vec2{0, -1}, AM_Vec2{-1, 0}, AM_Vec2{0, 1}})
            context.drawLine(pointer + direction * 5, pointer + direction * 15, width);
        context.drawCircle(pointer, 10, width);
    };
    setGlowColour(*getViewMan(), context);
    drawCross(3);
    context.setColour(core);
    drawCross(1);
}
