#pragma once

#include "editor/graphics/Rect.h"
#include "platform/Input.h"

#include <memory>
#include <string_view>
#include <vector>

class AM_Context;

/// What lies above all controls while it is open: a popup menu, a text entry, a question. The view manager draws it
/// last and asks it before everything else what to do with the input. All points are in GUI units.
class Overlay {
public:
    virtual ~Overlay() = default;

    virtual AM_Rect getBounds() const = 0; // all that it paints
    virtual void draw(AM_Context& context) = 0;

    /// False lets the press go on to the controls, true also brings the moves and the release that follow.
    virtual bool mouseDown(AM_Point point, int modifiers) = 0;
    virtual void mouseMove(AM_Point, bool /* isButtonHeld */) {}
    virtual void mouseUp(AM_Point) {}
    virtual bool mouseWheel(AM_Point, float /* steps */) { return true; }
    virtual void keyDown(const platform::KeyPress& press) = 0; // every key is taken
    virtual void clipboardText(std::string_view) {}
    virtual void tick() {}

    virtual bool isDone() const = 0; // it can be deleted
    virtual void cancel() = 0;       // ends it without a choice: the user goes on elsewhere
};

/// At most one menu, above at most one dialog. The view manager passes all input through here first; what is answered
/// with true is not for the controls.
class OverlayStack {
public:
    void openMenu(std::unique_ptr<Overlay> menu); // ends the one before
    void openDialog(std::unique_ptr<Overlay> dialog);
    void closeMenu();
    void closeAll();
    bool isMenuOpen() const { return menu != nullptr; }
    Overlay* getMenu() const { return menu.get(); }
    bool isDialogOpen() const { return dialog != nullptr; }
    int getNumChanges() const { return numChanges; } // grows when one opens or ends

    void draw(AM_Context& context, const AM_Rect& area);
    bool mouseDown(AM_Point point, int modifiers);
    bool mouseMove(AM_Point point, bool isButtonHeld);
    bool mouseUp(AM_Point point);
    bool mouseWheel(AM_Point point, float steps);
    bool keyDown(const platform::KeyPress& press);
    void clipboardText(std::string_view text);
    void tick();

    AM_Point getPointer() const { return pointer; } // where it was last

private:
    void close(std::unique_ptr<Overlay>& overlay);
    void retire(std::unique_ptr<Overlay>& overlay);
    void removeDone();
    template <class Call> bool pass(Overlay* overlay, Call&& call);

    std::unique_ptr<Overlay> menu, dialog;
    std::vector<std::unique_ptr<Overlay>> retired; // closed, perhaps inside a call of their own
    Overlay* pressed = nullptr;                    // has taken the press that is still held
    AM_Point pointer = {};
    int depth = 0; // calls under way
    int numChanges = 0;
};
