/*
 * Lets an author edit one shape at a time. A press either grabs a cell of the parameter strip,
 * after which vertical drags change that parameter, or opens a menu whose entries make, choose or
 * colour a shape. selectShape is where the shape is assigned, so the cached parameter count, the
 * label and the colour views follow from there. The listener ports steer the middle preview, and
 * the two sizes also change the shape itself. draw works through an offscreen context that
 * boundsChanged must have created, unless the menu switch sends it straight to the target.
 */
#include "editor/skinning/ShapeView.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/DialShapes.h"
#include "editor/graphics/PanelShapes.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

// These numbers come back as the port in listenerValueChanged, which treats whatever is neither
// k_Value nor k_Width as the height.
enum { k_Value, k_Width, k_Height };
constexpr int previewKinds[] = {AM_Param_Continuous, AM_Param_XYAxis};
constexpr AM_ControlPortDescriptor listenerTable[] = {{k_Value, "Value", previewKinds},
                                                      {k_Width, "Preview Width", previewKinds},
                                                      {k_Height, "Preview Height", previewKinds}};
// One list serves for colours and graphics alike, so slot 0 is the background in both calls at the
// start of draw.
constexpr const char* slots[] = {"Background"};

// Taken off the height before the previews are laid out, so they don't reach into the strip.
constexpr float stripHeight = 16;
constexpr uint32_t frameColour = 0xFFFFFF40, textColour = 0xFFFFFFC0;

// Gives the shape types one signature, so that the table below can hold plain function pointers.
template <class Shape> std::unique_ptr<AM_Shape> create(AM_ViewMan* viewMan) {
    return std::make_unique<Shape>(viewMan, viewMan->getCurrentThemeIndex());
}

/// Its own radii are equal: there would be nothing to see.
std::unique_ptr<AM_Shape> createCirc(AM_ViewMan* viewMan) {
    std::unique_ptr<AM_Shape> shape = create<AM_ShapeCirc>(viewMan);
    // Only the values at index 0 and 2 are changed, which makes them differ from the others.
    shape->readProperty("radius", 0, "0.3");
    shape->readProperty("radius", 2, "0.3");
    return shape;
}

// The menu gets one entry per row. Its actions keep a reference to the row, which stays valid
// because the table lives as long as the program.
constexpr struct {
    const char* name;
    std::unique_ptr<AM_Shape> (*create)(AM_ViewMan* viewMan);
} shapeTypes[] = {{"Circ Shape", createCirc},
                  {"Ticks", create<AM_ShapeTickRing>},
                  {"Rot Triangle", create<AM_ShapeRotateTri>},
                  {"Star Shape", create<AM_ShapeStar>},
                  {"Rounded Rect", create<AM_RoundRect>},
                  {"Lolli Rect", create<AM_LolliRect>},
                  {"Captioned Rect", create<AM_CaptionRect>}};

// Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2, where std::round would give -3.
float roundHalfUp(float value) {
    return std::floor(value + 0.5f);
}

} // namespace

const AM_ControlTypeInfo AM_View_ShapeView::typeInfo = {"ShapeEditView", 300, 100, 0,
                                                        createControlOf<AM_View_ShapeView>};

AM_View_ShapeView::AM_View_ShapeView(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("ShapeView");
    setupControl({.listenerPorts = listenerTable, .colours = slots, .graphics = slots});
    // Named with its class because a constructor doesn't dispatch to overrides further down.
    // Without this call there would be no offscreen context, and draw uses it without a test.
    AM_View_ShapeView::boundsChanged();
}

// Defined here because unique_ptr needs the complete AM_Context to delete it.
AM_View_ShapeView::~AM_View_ShapeView() = default;

// --- The shape

void AM_View_ShapeView::selectShape(AM_Shape* newShape) {
    // Null clears the selection. The parameter count is read once, here, and mouseDown and
    // drawShape rely on it until the next selection.
    shape = newShape;
    parameterCount = newShape ? newShape->getParameterCount() : 0;
    setLabelText(newShape ? newShape->getName() : "shape lab");
    updateColourViews();
    redraw();
}

// Takes over the new shape, passes it on to the view manager and selects it.
void AM_View_ShapeView::addShape(std::unique_ptr<AM_Shape> created) {
    // Tries "Shape 1", "Shape 2" and so on until no graphic has the name. A name that is free at
    // once is kept.
    for (int number = 1; getViewMan()->findGraphic(created->getName()); ++number) // skins know it by its name
        created->setName(AM_STD::formatText("Shape %d", number));
    created->setPath(1);
    created->markAsAuthors();
    // Must be fetched before the move, which leaves created empty.
    AM_Shape* const added = created.get();
    getViewMan()->addGraphic(std::move(created));
    selectShape(added);
}

// Each colour slot has a view found by its name, slot 0 by "*i*Col_Co1". With a shape of two
// colours, slots 0 and 1 send theirs and the later slots send null, so that no view goes on
// showing a colour of the shape before.
void AM_View_ShapeView::updateColourViews() {
    for (int slot = 0; slot < AM_Shape::maxColours; ++slot) {
        const std::string name = AM_STD::formatText("*i*Col_Co%d", slot + 1);
        AM_ViewControl* const view = getViewMan()->findControl(name);
        if (!view) {
            AM_STD::debugLog("no colour view %s", name);
            continue;
        }
        // The slot must be checked before getColour, since the loop runs to maxColours and not to
        // the shape's own count.
        const bool hasColour = shape && slot < shape->getColourCount();
        if (hasColour)
            AM_STD::debugLog("setting colour for shape c #%d", slot);
        view->receiveMessage(this, AM_Message_ColourViewSelectColour, slot,
                             hasColour ? shape->getColour(slot) : nullptr);
    }
}

void AM_View_ShapeView::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // There is no return here: the base class gets this message as well.
    if (message == AM_Message_GraphicChanged && shape && data == shape.get())
        redraw();
    if (message == AM_Message_TakeColour) { // for the shape, not for the slot of this control
        // A slot that the shape doesn't have is ignored, yet the message still counts as handled
        // and never reaches the base class.
        if (shape && value >= 0 && value < shape->getColourCount()) {
            getViewMan()->addGraphicUndo(*shape, "shape");
            shape->setColour(value, static_cast<AM_Colour*>(data));
            redraw();
        }
        return;
    }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_View_ShapeView::listenerValueChanged(int port, const AM_ParameterValue& value) {
    const float share = std::clamp(value.number(), 0.f, 1.f);
    // Maps 0 to 1 onto 20 to 100 percent of the preview, so the shape never shrinks to nothing.
    // With a side of 84, a share of 0.5 gives 0.6 * 84 = 50.4, rounded to 50.
    const auto getSize = [share](float whole) { return roundHalfUp(whole * (0.8f * share + 0.2f)); };
    // The undo entry has to come before the change. The preview value needs none, as it belongs to
    // this control and not to the shape.
    if (shape && port != k_Value)
        getViewMan()->addGraphicUndo(*shape, "shape");
    if (port == k_Value) {
        previewValue = share;
    } else if (port == k_Width) {
        previewWidth = share;
        if (shape)
            shape->setWidth(getSize(centrePreview.width));
    } else {
        previewHeight = share;
        if (shape)
            shape->setHeight(getSize(centrePreview.height));
    }
    redraw();
}

// --- What the user does

bool AM_View_ShapeView::mouseDown(AM_Point point, int) {
    // Also taken when the shape has no parameters. The -1 keeps mouseDrag from adjusting anything
    // after the menu.
    if (!shape || parameterCount <= 0 || !parameterStrip.contains(point)) {
        selectedParameter = -1;
        return showMenu(point);
    }
    lastPoint = point;
    // Made once per press; mouseDrag adds none, so undo takes back the whole drag.
    getViewMan()->addGraphicUndo(*shape, "shape");
    // With 4 parameters on a strip 300 wide, a press 200 from the left gives 2.67 and so parameter
    // 2. The clamp keeps a press on the right edge, which would give 4, at parameter 3.
    const float cell = (point.x - parameterStrip.x) * static_cast<float>(parameterCount) / parameterStrip.width;
    selectedParameter = std::clamp(static_cast<int>(cell), 0, parameterCount - 1);
    shape->adjustParameter(selectedParameter, 0); // shows it
    return true;
}

void AM_View_ShapeView::mouseDrag(AM_Point point) {
    if (selectedParameter >= 0 && shape && point.y != lastPoint.y) {
        // Moving up counts as positive: from y 50 to 47 passes 3. As lastPoint follows each event,
        // these are steps and not the distance from the press.
        shape->adjustParameter(selectedParameter, lastPoint.y - point.y);
        redraw();
    }
    lastPoint = point;
}

bool AM_View_ShapeView::showMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    const int types = menu.addSubMenu("create new");
    for (const auto& type : shapeTypes)
        menu.add(
            type.name, [this, &type] { addShape(type.create(getViewMan())); }, types);
    const int shapes = menu.addSubMenu("select shape");
    // The action holds a reference to the graphic; if that yields null, selectShape just clears
    // the selection.
    for (AM_Graphic* graphic = getViewMan()->getFirstGraphic(); graphic; graphic = graphic->getNextGraphic())
        if (graphic->getGraphicKind() == GraphicKind::Shape && graphic->isNotDisposed()) // not the editor's own
            menu.add(
                graphic->getName(), [this, chosen = ControlRef<AM_Shape>(graphic)] { selectShape(chosen.get()); },
                shapes);
    if (shape && shape->getColourCount() > 0) {
        const int ofShape = menu.addSubMenu(shape->getName());
        for (int slot = 0; slot < shape->getColourCount(); ++slot) {
            const int ofSlot = menu.addSubMenu(AM_STD::formatText("colour %d", slot + 1), ofShape);
            // Captures by reference, as it is called only within this loop. The action inside
            // copies the slot instead, because the loop is over when the menu is shown.
            const auto addColour = [&](const char* name, AM_Tree* colour) {
                menu.add(
                    name,
                    [this, slot, chosen = ControlRef<AM_Colour>(static_cast<AM_Colour*>(colour))] {
                        // Tested anew because the action runs later than the check that built this
                        // submenu.
                        if (!shape)
                            return;
                        getViewMan()->addGraphicUndo(*shape, "shape");
                        shape->setColour(slot, chosen.get());
                        updateColourViews();
                    },
                    ofSlot);
            };
            addColour("no colour", nullptr);
            // Offers each colour and its direct children, one level deep.
            for (AM_Tree* colour = getViewMan()->getFirstColour(); colour; colour = colour->getNext()) {
                addColour(colour->getName(), colour);
                for (AM_Tree* stop = colour->getFirstChild(); stop; stop = stop->getNext())
                    addColour(stop->getName(), stop);
            }
        }
    }
    menu.addSwitch("prefer native drawing", preferNativeDrawing);
    return menu.show();
}

// --- Drawing

void AM_View_ShapeView::boundsChanged() {
    const auto& [x, y, width, height] = bounds;
    // In bounds of 300 by 100 the side is 84 and the step 108, so the previews start at 0, 108 and
    // 216 and the last ends exactly at 300.
    const float side = std::min(width, height - stripHeight), step = std::floor((width - side) / 2);
    leftPreview = {x, y, side, side};
    centrePreview = {x + step, y, side, side};
    rightPreview = {x + 2 * step, y, side, side};
    parameterStrip = {x, y + height - stripHeight, width, stripHeight};
    // The first call creates the context, later ones only resize it.
    if (offscreen)
        offscreen->setSize(static_cast<int>(width), static_cast<int>(height));
    else
        offscreen = getViewMan()->createOffscreenContext(bounds);
}

// Needs a shape: draw checks for one before calling.
void AM_View_ShapeView::drawShape(AM_Context& context) {
    context.setFontSize(8);
    const auto drawPreview = [&](const AM_Rect& place, float value) {
        context.setColour(frameColour);
        context.drawRect(place, 1);
        shape->drawDefault(context, place, value);
    };
    drawPreview(leftPreview, 0);
    drawPreview(rightPreview, 1);
    // A margin of 0.4 * (1 - share) on both sides leaves 0.2 + 0.8 * share, the range that
    // listenerValueChanged uses for the shape. With 84 and 0.5 it is 17, which leaves 50.
    const auto getMargin = [](float whole, float share) { return roundHalfUp(0.4f * whole * (1 - share)); };
    const float marginX = getMargin(centrePreview.width, previewWidth);
    const float marginY = getMargin(centrePreview.height, previewHeight);
    drawPreview({centrePreview.x + marginX, centrePreview.y + marginY, centrePreview.width - 2 * marginX,
                 centrePreview.height - 2 * marginY},
                previewValue);

    // At least 1, to avoid dividing by zero when there are no parameters; the loop then draws no
    // cell.
    const float cellWidth = parameterStrip.width / static_cast<float>(std::max(parameterCount, 1));
    for (int i = 0; i < parameterCount; ++i) {
        const AM_Rect cell{parameterStrip.x + static_cast<float>(i) * cellWidth, parameterStrip.y, cellWidth,
                           parameterStrip.height};
        context.setColour(frameColour);
        context.drawRect(cell, 1);
        context.setColour(textColour);
        // A parameter without a name keeps its empty frame.
        if (const char* const name = shape->getParameterName(i))
            context.renderText(name, cell, AM_Text_Centre, true);
    }
}

void AM_View_ShapeView::draw(AM_Context& target) {
    AM_Context& context = preferNativeDrawing ? target : *offscreen;
    if (!preferNativeDrawing) {
        // Shifts the corner of the bounds to the context's 0, 0, so that the code below can use
        // the same coordinates for either context.
        context.setOrigin(-bounds.x, -bounds.y);
        context.clear();
    }
    paintGraphic(*this, context, 0, 1);
    // One unit smaller on each side, so the colour leaves the rim of the background graphic
    // uncovered.
    fillWithColour(*this, context, 0, {bounds.x + 1, bounds.y + 1, bounds.width - 2, bounds.height - 2});
    if (shape) {
        drawShape(context);
    } else {
        context.setFontSize(24);
        context.setColour(frameColour);
        context.renderText("no shape selected", bounds, AM_Text_Centre, true);
    }
    if (!preferNativeDrawing)
        context.drawContext(target, bounds, 0);
}
