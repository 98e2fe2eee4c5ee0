/*
 * Handles presses on a pane and the commands of its edit menu. A press opens the menu or, after a
 * possible change of page, starts a drag, swaps the pane in its rack or goes to the parent.
 * mouseDrag and mouseUp carry on from the state that mouseDown has left in dragPoint, dragBounds,
 * pressForwarded and isOnlyPlayed. The menu's larger commands walk the controls below the pane
 * with forEachBelow and hand undo objects to the view manager.
 */
#include "editor/panels/Pane.h"

#include "bridge/ViewInterface.h"
#include "editor/core/AppearanceMenu.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "editor/panels/Container.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>
#include <utility>
#include <vector>

static constexpr float k_RackEdge = 7; // GUI units at which a press moves the pane

// --- Presses

bool AM_View_Pane::mouseDown(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierSecondary) {
        if (disableStandardMenu)
            return false;
        ControlMenu menu(*this, point);
        addAppearanceItems(menu, *getViewMan(), true);
        return menu.show();
    }
    static constexpr std::string_view k_Page = "#page"; // a layer called "#page3" is page 3
    const std::string& layerName = layerNames[currentLayer];
    // For "#page3" the number is read behind the fifth character. A name without a number, or with
    // 0, sets no parameter. In either case the press goes on to the branches below.
    int page = 0;
    if (layerName.starts_with(k_Page))
        AM_STD::scanInt(layerName.c_str() + k_Page.size(), &page);
    if (page != 0)
        if (const AM_ParamInfo* const parameter = getInterface().findParameter("PCore", "PAGE"))
            getViewMan()->setParameter(*parameter, static_cast<float>(page));

    // What playing moves is no work of the skin's author.
    isOnlyPlayed = (movable || rackMember) && isNotDisposed() && !getViewMan()->hasUnsavedSkin();
    if (movable) {
        // mouseDrag works from these two starting values and not from the last position, so
        // rounding does not add up during a drag.
        dragPoint = point;
        dragBounds = bounds;
        // To the front, where it is painted and gets presses
        if (orderLevel > 0)
            getViewMan()->addToControlOrder(this);
        else
            moveToLast();
        redraw();
        return true;
    }
    if (rackMember) {
        // A rack's member is not dragged: the swap is done with the press. That is why
        // rememberSkin is called here, while mouseUp calls it for movable panes only.
        reorderInRack(point);
        if (isOnlyPlayed)
            getViewMan()->rememberSkin();
        return false;
    }
    AM_ViewControl* const around = getParentControl();
    // The parent gets the drag and the release only if it has taken the press.
    pressForwarded = around && around->mouseDown(point, modifiers);
    return pressForwarded;
}

void AM_View_Pane::mouseDrag(AM_Point point) {
    if (movable && getParentControl()) {
        const AM_Rect& around = getParentControl()->getBounds();
        // Rounds the way to whole units and keeps the pane inside its parent. In a parent from 0
        // to 100, a pane 30 wide that started at 10 and is moved by 95.6 would come to 106 and is
        // held at 70. The far edge is applied last, so it wins when the pane is larger than its
        // parent.
        const auto place = [](float moved, float start, float size, float first, float length) {
            const float wanted = std::max(std::floor(moved + 0.5f) + start, first);
            return std::min(wanted, first + length - size);
        };
        moveTo({place(point.x - dragPoint.x, dragBounds.x, dragBounds.width, around.x, around.width),
                place(point.y - dragPoint.y, dragBounds.y, dragBounds.height, around.y, around.height)});
    }
    if (pressForwarded && getParentControl())
        getParentControl()->mouseDrag(point);
}

void AM_View_Pane::mouseUp(AM_Point point) {
    if (pressForwarded && getParentControl())
        getParentControl()->mouseUp(point);
    pressForwarded = false;
    // With changes of the author's pending at the press, nothing is remembered, so they still
    // count as unsaved.
    if (movable && isOnlyPlayed)
        getViewMan()->rememberSkin();
}

void AM_View_Pane::mouseDoubleClick(AM_Point point, int modifiers) {
    if (isInEditMode())
        getViewMan()->startTextInput(this, 31, getName(), AM_EditMenuCmd_RenameControl, false);
    else
        AM_ViewControl::mouseDoubleClick(point, modifiers);
}

/// A press at the upper or lower edge of a rack's member swaps it with its visible neighbour.
void AM_View_Pane::reorderInRack(AM_Point point) {
    // In a pane 100 high, a press at 3 moves it up, one at 95 moves it down (95 - 100 is above -7)
    // and one at 50 does nothing. In a very low pane, where both edges overlap, the upper one
    // wins.
    const float fromTop = point.y - bounds.y;
    const bool isUp = fromTop < k_RackEdge;
    if (!isUp && fromTop - bounds.height <= -k_RackEdge)
        return;
    const auto step = [&](AM_ViewControl* control) {
        return isUp ? control->getPreviousControl() : control->getNextControl();
    };
    AM_ViewControl* neighbour = step(this);
    // Hidden siblings are stepped over, or a press could swap the pane with one of them and show
    // no effect. Without a visible neighbour on that side the pane stays where it is.
    while (neighbour && !neighbour->isVisible(false))
        neighbour = step(neighbour);
    if (neighbour)
        isUp ? moveBefore(neighbour) : moveAfter(neighbour);
}

AM_ViewControl* AM_View_Pane::getControlInPoint(AM_Point point) {
    AM_ViewControl* const found = AM_ViewControl::getControlInPoint(point);
    // Only a hit on the pane itself is passed on; its children are still found. In edit mode the
    // pane can be hit as usual.
    return found == this && clickThrough && !isInEditMode() ? nullptr : found;
}

// --- The menu of edit mode

static constexpr char k_InjectFile[] = "inject file";

/// Every control below, a control before its later siblings and those before its children.
template <class Action> static void forEachBelow(AM_ViewControl* first, const Action& action) {
    // With children A and B that have A1 and B1, the order is A, B, B1, A1. The next sibling is
    // read after the action has run, so an action must not move or delete controls.
    std::vector<AM_ViewControl*> siblings;
    for (AM_ViewControl* control = first; control; control = control->getNextControl()) {
        action(*control);
        siblings.push_back(control);
    }
    for (auto control = siblings.rbegin(); control != siblings.rend(); ++control)
        forEachBelow((*control)->getFirstChildControl(), action);
}

/// "MainKn0": the pane's name, two letters of the type, a number.
static void enumerateChildren(AM_ViewControl& pane) {
    AM_ViewMan& viewMan = *pane.getViewMan();
    // The old names go first, so that names from an earlier run don't block the search below and
    // the numbers start at 0 again. The undo object has to be made while the old name is still
    // there.
    forEachBelow(pane.getFirstChildControl(), [&](AM_ViewControl& control) {
        viewMan.addSettingsUndo(control, "enumerate children");
        control.setName("");
    });
    int count = 0;
    forEachBelow(pane.getFirstChildControl(), [&](AM_ViewControl& control) {
        const char* const type = control.getControlType() ? control.getControlType()->typeName : "";
        const std::string kind = std::string(type).substr(0, 2);
        std::string name;
        do { // one that was enumerated here and moved out has kept its name
            name = pane.getName() + kind + std::to_string(count);
            // In a long name the type and number go to the front and the pane's name is cut, since
            // cutting at the end would take off the number that tells the controls apart.
            if (name.size() >= 32)
                name = cutText(kind + std::to_string(count) + pane.getName(), 31);
            // Counts on after each try, so a name that is taken leads to the next number and no
            // number is used twice.
            ++count;
        } while (viewMan.findControl(name));
        control.setName(name);
    });
}

static void integerizeChildren(AM_ViewControl& pane) {
    // All of them first: a control takes its children along.
    forEachBelow(pane.getFirstChildControl(), [&](AM_ViewControl& control) {
        pane.getViewMan()->addUndoObject(
            std::make_unique<AM_ViewControl_BoundsUndo>(control, "integerize children", true));
    });
    // Parents come before their children, which matters because moving a parent shifts them. With
    // a parent going from 10.6 to 10, a child at 20.3 comes to 19.7 and is then cut to 19.
    forEachBelow(pane.getFirstChildControl(), [](AM_ViewControl& control) {
        AM_Rect box = control.getBounds();
        control.moveTo({std::trunc(box.x), std::trunc(box.y)});
        // Read again, because the move has changed the position that setBounds will set below.
        box = control.getBounds();
        box.width = std::trunc(box.width);
        box.height = std::trunc(box.height);
        // Sides that differ by no more than one unit become a square: 20.7 by 19.9 is cut to 20 by
        // 19 and ends as 19 by 19.
        if (std::fabs(box.width - box.height) <= 1)
            box.width = box.height;
        control.setBounds(box);
    });
}

/// A colour or shape that has come with a file.
template <class Object> class ObjectUndo final : public AM_UndoObject {
public:
    using Add = void (AM_ViewMan::*)(std::unique_ptr<Object>);

    ObjectUndo(AM_ViewMan& viewMan, Object& object, Add add)
        : AM_UndoObject(k_InjectFile), viewMan(viewMan), object(&object), add(add) {}

    bool end() override { return true; }
    // Takes the object out of its list and keeps it in removed, so this step owns it until redo.
    // If the object is gone or has been taken out already, nothing happens.
    void undo() override {
        if (!object || removed)
            return;
        object->unlink();
        object->setHost(nullptr); // menus don't offer it
        removed.reset(object.get());
    }
    // Gives the object back to the view manager with the function passed for its type. That leaves
    // removed empty, so undo can work again.
    void redo() override {
        if (removed)
            (viewMan.*add)(std::move(removed));
    }

private:
    AM_ViewMan& viewMan;
    ControlRef<Object> object;
    const Add add;
    std::unique_ptr<Object> removed;
};

// The order is that of the list, so whatever is appended later stands behind the last entry.
template <class Object> static std::vector<Object*> getRow(Object* first) {
    std::vector<Object*> row;
    for (; first; first = static_cast<Object*>(first->getNext()))
        row.push_back(first);
    return row;
}

/// What the file has added and changed is one step.
void AM_View_Pane::injectFile() {
    AM_ViewMan& viewMan = *getViewMan();
    // Takes stock before the file is read: the known controls, colours and graphics, and the state
    // of those the file can change. After loading, a comparison with this shows what is new.
    std::set<const AM_ViewControl*> before;
    forEachBelow(viewMan.getRootControl(), [&](AM_ViewControl& control) { before.insert(&control); });
    const std::vector<AM_Colour*> colours = getRow(viewMan.getFirstColour());
    const std::vector<AM_Graphic*> graphics = getRow(viewMan.getFirstGraphic());
    std::vector<std::unique_ptr<AM_UndoObject>> changes;
    std::vector<int> numElements;
    for (AM_Colour* const colour : colours) {
        numElements.push_back(colour->getElementCount());
        for (int i = 0; i < numElements.back(); ++i)
            changes.push_back(std::make_unique<ColourUndo>(*colour->getElement(i), k_InjectFile));
    }
    for (AM_Graphic* const graphic : graphics)
        if (graphic->getGraphicKind() == GraphicKind::Shape)
            changes.push_back(std::make_unique<GraphicUndo>(viewMan, *graphic, k_InjectFile));

    viewMan.loadInjectScript(true, getName());

    // Only the topmost new controls get an undo object. If the file brings a panel with a knob in
    // it, the knob is skipped, because its parent was not there before.
    forEachBelow(viewMan.getRootControl(), [&](AM_ViewControl& control) {
        if (!before.contains(&control) && before.contains(control.getParentControl()))
            viewMan.addUndoObject(std::make_unique<CreateUndo>(control, k_InjectFile));
    });
    // A change is handed over only if its end returns true; the others are dropped with the list.
    for (std::unique_ptr<AM_UndoObject>& change : changes)
        if (change->end())
            viewMan.addUndoObject(std::move(change));
    // Covers elements added to colours that existed before: if one had 2 and now has 4, elements 2
    // and 3 each get an undo object.
    for (size_t i = 0; i < colours.size(); ++i)
        for (int element = numElements[i]; element < colours[i]->getElementCount(); ++element)
            viewMan.addUndoObject(
                std::make_unique<GradientUndo>(*colours[i], *colours[i]->getElement(element), k_InjectFile));
    for (AM_Tree* added = colours.back()->getNext(); added; added = added->getNext())
        viewMan.addUndoObject(
            std::make_unique<ObjectUndo<AM_Colour>>(viewMan, static_cast<AM_Colour&>(*added), &AM_ViewMan::addColour));
    for (AM_Tree* added = graphics.empty() ? nullptr : graphics.back()->getNext(); added; added = added->getNext())
        viewMan.addUndoObject(std::make_unique<ObjectUndo<AM_Graphic>>(viewMan, static_cast<AM_Graphic&>(*added),
                                                                       &AM_ViewMan::addGraphic));
}

void AM_View_Pane::buildContextMenu(ControlMenu& menu) {
    AM_ViewMan& viewMan = *getViewMan();
    AM_ViewControl::buildContextMenu(menu);
    if (viewMan.getSelectedControl()) {
        menu.addSeparator();
        menu.add(
            "embed to Layer", [this] { embedSelection(*this); }, menu.addSubMenu("Selection"));
    }
    menu.addSeparator();
    // The layer is fixed when the menu is built, so the name goes to that one even if another
    // shows by the time the text is entered. Its number travels in the tag: layer 3 gives 0x103.
    menu.add("rename " + layerNames[currentLayer], [this, layer = currentLayer] {
        getViewMan()->startTextInput(this, 31, layerNames[layer], k_RenameLayer + layer, false);
    });
    menu.addSeparator();
    menu.addSwitch("movable", movable);
    menu.addSwitch("hideOnInit", hideOnInit);
    menu.addSwitch("RackMember", rackMember);
    menu.addSwitch("collapsible", collapsible);
    menu.addSwitch("keepOffscreenCached", keepOffscreenCached);
    menu.addSwitch("filtersOnBackground", filtersOnBackground);
    const int modes = menu.addSubMenu("Blendmode");
    for (int mode = 0; mode < k_BlendModeNames.getCount(); ++mode)
        menu.addCheck(
            k_BlendModeNames[static_cast<float>(mode)], mode == blendMode, [this, mode] { blendMode = mode; }, modes);
    menu.addSeparator();
    menu.add("save to file", [this] { getViewMan()->saveSetupAs(this); });
    menu.add("edit script", [] {}); // the instrument has no editor for scripts
    menu.add("enumerate children", [this] { enumerateChildren(*this); });
    menu.add("integerize children", [this] { integerizeChildren(*this); });
    menu.add("resize", [this] {
        boundsChanged();
        if (!offscreen)
            AM_STD::debugLog("getOffScreenContext() == NULL");
    });
    // Drops the cached image only; the next paint through it fills it anew.
    menu.add("un-cache", [this] { offscreenValid = false; });
    menu.add(k_InjectFile, [this] { injectFile(); });
}

void AM_View_Pane::reassignChildren(int module) {
    if (rackMember)
        joinModule(module);
    AM_ViewControl::reassignChildren(module);
}

/// The rack gives the pane a place in the unit of this module.
void AM_View_Pane::joinModule(int index) {
    AM_STD::debugLog("reassigning Rackmember!");
    const AM_ObjectNameRecord* const module = getInterface().getModule(index);
    // Without a module of this index or without a parent, the pane keeps its layer name and its
    // place.
    if (!module || !getParentControl())
        return;
    std::string name = module->shortId;
    AM_STD::debugLog("setting first layer name to %s", name.c_str());
    setLayerName(0, name);
    AM_STD::debugLog("asking parent to set us straight from %X", getLayerMask());
    // The message takes a writable pointer, hence the local copy of the id. It is valid only while
    // the call runs.
    getParentControl()->receiveMessage(this, AM_Message_PlaceInRack, 0, name.data());
    AM_STD::debugLog("to %X", getLayerMask());
}
