#pragma once

#include "model/Object.h"

#include <memory>
#include <string>
#include <string_view>

class AM_GuiObject;
class GraphicsOwner;

/// Where references look for an object; it knows when that is gone.
struct GuiObjectPlace {
    AM_GuiObject* object;
};

/// Everything that an editor is made of: controls, graphics, colours, fonts, undo steps. Its children are GUI objects,
/// too. It joins the editor's host when it is added to the editor, as its type flags must be complete by then.
class AM_GuiObject : public AM_Tree {
public:
    explicit AM_GuiObject(GraphicsOwner* owner = nullptr);
    ~AM_GuiObject() override;

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    const char* getName() const override { return name.c_str(); }
    virtual void setName(std::string_view text); // keeps 31 bytes
    int getObjectId() const { return objectId; }
    GraphicsOwner* getViewMan() const { return owner; }

    /// Searches this object, its children and the later siblings.
    AM_GuiObject* findByKey(std::string_view key);

    /// Marks the object and its children, and with `withSiblings` what comes after it: whether edit mode can change
    /// them and whether skins leave them out.
    virtual void setStateFlags(bool editable, bool notSaved, bool withSiblings);
    void markAsAuthors() { setStateFlags(true, false, false); } // edit mode changes it, skins save it
    void markAsEditors() { setStateFlags(false, true, false); } // a part of the editor itself
    bool getStateFlag() const { return typeFlags & AM_Type_Editable; }
    /// Skins save it. What isDisposed says is another thing.
    bool isNotDisposed() const { return !(typeFlags & AM_Type_NotSaved); }

    /// Deleted, but held by an undo step that can bring it back.
    virtual bool isDisposed() const { return false; }

    virtual void receiveCom(const char* /* subject */, const char* /* body */) {}
    void dump() const; // to the log, with children and later siblings

    const std::shared_ptr<GuiObjectPlace>& getPlace() const;

private:
    GraphicsOwner* const owner;
    const int objectId;
    std::string name;
    mutable std::shared_ptr<GuiObjectPlace> place; // made for the first reference
};

/// The index of a name in a list, or -1.
template <class Names> int findNameIndex(const Names& names, std::string_view name) {
    int index = 0;
    for (const auto& entry : names) {
        if (name == entry)
            return index;
        ++index;
    }
    return -1;
}
