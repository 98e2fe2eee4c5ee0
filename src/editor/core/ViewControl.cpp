/*
 * Sets up and takes down the common base of controls, answers the messages that reach them, and
 * keeps their place in the tree and their caption. Constructors pass their tables to setupControl,
 * which fills the slots for colours, graphics and ports; addControl then puts the finished control
 * into the tree. Messages arrive in receiveMessage, which compares senders and data with the
 * slots, listeners and prototype held here and hands the work to the matching method. When a
 * control goes for good, its ObjectGone message makes others drop their references through forget.
 */
#include "editor/core/ViewControl.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "storage/PreferencesView.h"

AM_ViewControl::AM_ViewControl(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_GuiObject(viewMan), bounds(bounds), viewMan(viewMan) {
    typeFlags |= AM_Type_Control;
    setNumberedName("Control");
}

AM_ViewControl::~AM_ViewControl() {
    // What a control does at its end can reach others, and through them the controls around them.
    while (AM_Tree* const child = getFirstChild()) {
        // Unlinked before it is deleted, so that the next look at the first child finds another
        // one.
        child->unlink();
        delete child;
    }
    if (isDisposed()) // nothing can bring it back any more
        sendMessage(0, AM_Message_ObjectGone, 0, nullptr);
    // The instrument holds pointers to the connected ports, so they are withdrawn while the vector
    // still exists.
    for (AM_ControlPort& port : ports)
        if (port.paramInfo)
            getInterface().connect(&port, -1, false);
    for (int port = 0; port < getNumListenerPorts(); ++port)
        setListenerSource(port, nullptr);
    if (AM_PreferencesView* const preferences = viewMan->getPreferencesView())
        preferences->unregisterListener(this);
}

void AM_ViewControl::setNumberedName(const char* kind) {
    setName(AM_STD::formatText("%s %d", kind, getObjectId()));
}

void AM_ViewControl::setupControl(const ControlSetup& setup) {
    // Bits are only added here: a derived class that calls this again can't clear a flag that its
    // base has set.
    typeFlags |= setup.typeFlags | (setup.wantsTimer ? AM_Type_TimerChain : 0);

    colourNames = setup.colours;
    colours.clear(); // a class can replace what its base has set up
    // A slot named "Text" starts with the colour "defaultText".
    for (const char* const name : colourNames)
        colours.emplace_back(viewMan->findColour(std::string("default") + name));

    graphicNames = setup.graphics;
    graphics.resize(graphicNames.size());
    // A pane starts without default graphics, but only if setContainer has been called before
    // this. The slots exist in any case and stay empty when no default is found.
    if (!container && viewMan->getProcessDescription().editorAvailable)
        for (size_t slot = 0; slot < graphics.size(); ++slot)
            if (AM_Graphic* const graphic = viewMan->findGraphic(std::string("default") + graphicNames[slot])) {
                graphic->acquire();
                graphics[slot] = graphic;
            }

    // The size has to be final before a port is connected, because growing the vector would move
    // the elements that others point to.
    ports.resize(setup.ports.size());
    for (size_t i = 0; i < ports.size(); ++i) {
        ports[i].descriptor = &setup.ports[i];
        ports[i].owner = this;
    }
    listenerPorts = setup.listenerPorts;
    listeners.resize(listenerPorts.size());
}

bool AM_ViewControl::hasType(std::string_view typeName) const {
    // A control without type information matches no name.
    const AM_ControlTypeInfo* const type = getControlType();
    return type && typeName == type->typeName;
}

AM_View_Interface& AM_ViewControl::getInterface() const {
    return *viewMan->getInterface();
}

bool AM_ViewControl::isRootView() const {
    return viewMan->getEditRootControl() == this;
}

// --- Messages

void AM_ViewControl::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    const bool isSaved = isNotDisposed() && !isDisposed();
    switch (message) {
    // The value says which message to answer with, and the answer carries this request's own code
    // as its value. The sender must not be null.
    case AM_Message_AnswerIfSelected:
        if (isSelected())
            sender->receiveMessage(this, value, message, data);
        break;
    case AM_Message_AnnounceDisposed:
        if (isDisposed())
            sendMessage(0, AM_Message_ObjectGone, 0, nullptr);
        break;
    case AM_Message_ObjectGone:
        forget(sender);
        break;
    case AM_Message_WriteSkin:
        if (isSaved)
            writeControl(*static_cast<std::string*>(data));
        break;
    case AM_Message_WriteSkinProperties:
        if (isSaved)
            writeProperties(*static_cast<std::string*>(data));
        break;
    // Other controls can send these too; what doesn't come from the own prototype is ignored.
    case AM_Message_PrototypeResized:
    case AM_Message_PrototypeGraphic:
    case AM_Message_PrototypeColour:
        if (prototype && prototype.get() == sender)
            followPrototype(message, value, data);
        break;
    case AM_Message_ListPanes:
        if (container && isNotDisposed()) // not the editor's own
            static_cast<AM_AttachRequest*>(data)->offer(*this);
        break;
    case AM_Message_ListLayerPanes:
        if (container && numLayers > 1 && isNotDisposed())
            static_cast<AM_AttachRequest*>(data)->offer(*this);
        break;
    case AM_Message_ListControlsOfType:
        if (const auto& request = *static_cast<AM_AttachRequest*>(data); hasType(request.typeName))
            request.offer(*this);
        break;
    case AM_Message_ListColours:
        if (auto* const colour = dynamic_cast<AM_Colour*>(sender))
            offerColour(*colour, *static_cast<const SlotMenu*>(data));
        break;
    case AM_Message_ListPorts:
        if (auto* const asking = dynamic_cast<AM_ViewControl*>(sender))
            offerPorts(*asking, *static_cast<const SlotMenu*>(data));
        break;
    case AM_Message_PortChanged:
        // The value is the port's index at the sender. The loop goes on after a match, since
        // several listener ports can follow the same source port.
        for (int port = 0; port < getNumListenerPorts(); ++port)
            if (listeners[port].port == value && listeners[port].source && listeners[port].source.get() == sender)
                listenerValueChanged(port, *static_cast<AM_ParameterValue*>(data));
        break;
    case AM_Message_GraphicChanged:
        // The data is the changed graphic itself, compared by address, so a control that doesn't
        // show it isn't repainted.
        for (const ControlRef<AM_Graphic>& graphic : graphics)
            if (graphic && graphic.get() == data)
                redraw();
        break;
    case AM_Message_ColourChanged:
        for (const ControlRef<AM_Colour>& colour : colours)
            if (colour && colour.get() == data)
                redraw();
        break;
    case AM_Message_TextInputEnded:
        if (value == AM_EditMenuCmd_RenameControl && isInEditMode())
            rename(static_cast<const char*>(data));
        break;
    case AM_Message_ParameterOffset:
        // The value is the base and the data points to an int with the offset.
        shiftParameters(value, *static_cast<int*>(data));
        break;
    case AM_Message_ScaleChanged:
        boundsChanged();
        break;
    // A hidden control passes it to its parent with itself as the sender, so the message climbs
    // until a control is visible or has no parent.
    case AM_Message_Reveal:
        if (!visible && getParentControl())
            getParentControl()->receiveMessage(this, message, 0, nullptr);
        break;
    case AM_Message_TakeColour:
        takeColour(static_cast<AM_Colour*>(data), value);
        break;
    }
    // The base gets every message, also those handled above.
    AM_GuiObject::receiveMessage(sender, message, value, data);
}

/// Lets go of a control that is gone for good. Whoever has followed it follows its prototype.
void AM_ViewControl::forget(const AM_Object* object) {
    const auto* const gone = dynamic_cast<const AM_ViewControl*>(object);
    // If C follows B and B follows A, the end of B leaves C following A. If B had no prototype, C
    // has none either.
    if (prototype.refersTo(gone))
        prototype = gone->getPrototype();
    for (int port = 0; port < getNumListenerPorts(); ++port)
        if (listeners[port].source.refersTo(gone))
            setListenerSource(port, nullptr);
}

// --- The tree

AM_ViewControl* AM_ViewControl::addControl(std::unique_ptr<AM_ViewControl> child, unsigned mask, bool relative) {
    // The tree owns the child after release, so the plain pointer is kept for the steps below and
    // for the caller.
    AM_ViewControl* const added = child.get();
    addChild(child.release());
    // Bounds are absolute: a child given at (10, 5) in a control at (100, 50) ends up at (110,
    // 55).
    if (relative)
        added->offsetBy({bounds.x, bounds.y});
    // The mask has to be set before show, which goes by the layers that the control stands in.
    added->setLayerMask(mask);
    viewMan->registerControl(added);
    added->show(visible);
    return added;
}

AM_ViewControl* AM_ViewControl::findParentRack() const {
    AM_ViewControl* control = getParentControl();
    // The climb also ends at a control without type information, and then the answer is null, as
    // it is when the parents run out.
    while (control && control->getControlType() && !control->hasType("Rack"))
        control = control->getParentControl();
    return control && control->getControlType() ? control : nullptr;
}

void AM_ViewControl::collectControlsOfType(std::string_view typeName, std::vector<AM_ViewControl*>& list) {
    // Siblings are taken in a loop and children by recursion, so a control comes before its
    // children and these before its next sibling. The list is added to, not cleared.
    for (AM_ViewControl* control = this; control; control = control->getNextControl()) {
        if (control->hasType(typeName))
            list.push_back(control);
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->collectControlsOfType(typeName, list);
    }
}

// --- The caption

AM_ViewControl* AM_ViewControl::addLabel(unsigned flags) {
    std::unique_ptr<AM_ViewControl> created = viewMan->createControl("Label");
    if (!created)
        return nullptr;
    // Setting its own name again this way gives the label another number if a control already has
    // that name.
    created->setFreeName(created->getName());
    created->setText(getName());
    created->setParentLabel(true);
    AM_ViewControl* const label = addControl(std::move(created), ~0u, true);
    // The alignment code stands above the low eight bits of the flags: 0x300 gives code 3.
    label->alignBounds(static_cast<int>(flags >> 8), bounds);
    label->setEditMode(isInEditMode());
    label->show();
    label->redraw();
    return label;
}

void AM_ViewControl::setLabelText(std::string_view text) {
    // A caption is looked for in the first child alone; a label further back is left as it is.
    AM_ViewControl* const child = getFirstChildControl();
    if (!isContainer() && child && child->isLabel()) // in a pane a label has a text of its own
        child->setText(text);
}

std::string AM_ViewControl::getLabelText() const {
    const AM_ViewControl* const child = getFirstChildControl();
    if (isRootView())
        return {};
    // Without a caption the control's own text is the answer, which is empty unless a class
    // overrides getText.
    return child && child->isLabel() ? child->getText() : getText();
}
