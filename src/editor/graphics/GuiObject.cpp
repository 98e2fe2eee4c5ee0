/*
 * Keeps the name, id and type flags of the objects in an editor's tree and walks that tree to
 * search, mark or log it. A walk goes along the siblings and calls itself for the first child.
 * References share a place record that can outlive its object; the destructor clears the pointer
 * in it, so they can tell that the object is gone.
 */
#include "editor/graphics/GuiObject.h"

#include "editor/graphics/GraphicsOwner.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"

// Without an owner the id is 0.
AM_GuiObject::AM_GuiObject(GraphicsOwner* owner) : owner(owner), objectId(owner ? owner->nextObjectId() : 0) {
    typeFlags = AM_Type_GuiObject | AM_Type_Editable;
}

AM_GuiObject::~AM_GuiObject() {
    if (place)
        place->object = nullptr;
}

const std::shared_ptr<GuiObjectPlace>& AM_GuiObject::getPlace() const {
    if (!place)
        place = std::make_shared<GuiObjectPlace>(GuiObjectPlace{const_cast<AM_GuiObject*>(this)});
    return place;
}

void AM_GuiObject::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_AssignModBuffers)
        AM_STD::debugLog("A GUI object was asked for modulation buffers");
    AM_Tree::receiveMessage(sender, message, value, data);
}

void AM_GuiObject::setName(std::string_view text) {
    name = cutText(text, 31);
}

static AM_GuiObject* following(const AM_Tree* object) {
    return static_cast<AM_GuiObject*>(object->getNext());
}

AM_GuiObject* AM_GuiObject::findByKey(std::string_view key) {
    for (AM_GuiObject* object = this; object; object = following(object)) {
        // An object comes before its children, and those before its next sibling, so the first in
        // this order wins among equal names.
        if (object->name == key)
            return object;
        if (auto* const child = static_cast<AM_GuiObject*>(object->getFirstChild()))
            if (AM_GuiObject* const found = child->findByKey(key))
                return found;
    }
    return nullptr;
}

void AM_GuiObject::setStateFlags(bool editable, bool notSaved, bool withSiblings) {
    for (AM_GuiObject* object = this; object; object = withSiblings ? following(object) : nullptr) {
        // Clears both flags before setting them from the arguments; the other type bits stay.
        object->typeFlags = (object->typeFlags & ~(AM_Type_Editable | AM_Type_NotSaved)) |
                            (editable ? AM_Type_Editable : 0) | (notSaved ? AM_Type_NotSaved : 0);
        // Children are marked with all their siblings, even when withSiblings is false for the
        // object itself.
        if (auto* const child = static_cast<AM_GuiObject*>(object->getFirstChild()))
            child->setStateFlags(editable, notSaved, true);
    }
}

void AM_GuiObject::dump() const {
    for (const AM_GuiObject* object = this; object; object = following(object)) {
        AM_STD::debugLog("%s @ %X", object->getName(), static_cast<unsigned>(reinterpret_cast<uintptr_t>(object)));
        if (auto* const child = static_cast<const AM_GuiObject*>(object->getFirstChild()))
            child->dump();
    }
}
