/*
 * Routes drawing and input to one menu and one dialog and manages their lifetime. Input goes
 * through pass, which counts the calls under way in depth. An overlay that ends is moved to
 * retired and deleted only when depth is 0, so it can close itself, or open another, from inside
 * its own handler.
 */
#include "editor/core/Overlay.h"

#include "foundation/ScopedValue.h"

void OverlayStack::openMenu(std::unique_ptr<Overlay> newMenu) {
    // Assigning over an open menu would delete it at once, even in the middle of its own call;
    // closing retires it instead.
    closeMenu();
    menu = std::move(newMenu);
    ++numChanges;
}

void OverlayStack::openDialog(std::unique_ptr<Overlay> newDialog) {
    closeAll();
    dialog = std::move(newDialog);
    ++numChanges;
}

void OverlayStack::close(std::unique_ptr<Overlay>& overlay) {
    if (!overlay)
        return;
    if (!overlay->isDone())
        overlay->cancel();
    retire(overlay);
    removeDone();
}

/// It may be the one that is calling: it goes when that call is over.
void OverlayStack::retire(std::unique_ptr<Overlay>& overlay) {
    // pressed doesn't own the overlay, so it must not outlive it.
    if (pressed == overlay.get())
        pressed = nullptr;
    retired.push_back(std::move(overlay));
    ++numChanges;
}

void OverlayStack::closeMenu() {
    close(menu);
}

void OverlayStack::closeAll() {
    close(menu);
    close(dialog);
}

void OverlayStack::removeDone() {
    for (std::unique_ptr<Overlay>* overlay : {&menu, &dialog})
        if (*overlay && (*overlay)->isDone())
            retire(*overlay);
    // If a menu's mouseDown opens a dialog, the menu is retired at depth 1 and stays alive. It is
    // deleted when pass gets here again at depth 0.
    if (depth == 0)
        retired.clear();
}

template <class Call> bool OverlayStack::pass(Overlay* overlay, Call&& call) {
    if (!overlay || overlay->isDone())
        return false;
    bool taken;
    {
        // The inner block ends before removeDone, so that depth is back to its old value when that
        // checks it. The overlay may be gone afterwards, so only taken is used.
        const ScopedValue inCall(depth, depth + 1);
        taken = call(*overlay);
    }
    removeDone();
    return taken;
}

void OverlayStack::draw(AM_Context& context, const AM_Rect& area) {
    for (const std::unique_ptr<Overlay>* overlay : {&dialog, &menu})
        // One that is ending can still be in a call of its own.
        if (*overlay && !(*overlay)->isDone() && !(*overlay)->getBounds().intersection(area).isEmpty())
            (*overlay)->draw(context);
}

bool OverlayStack::mouseDown(AM_Point point, int modifiers) {
    pointer = point;
    pressed = nullptr;
    const auto press = [&](Overlay& open) {
        pressed = &open; // first: the press may end it
        return open.mouseDown(point, modifiers);
    };
    if (pass(menu.get(), press) || pass(dialog.get(), press))
        return true;
    pressed = nullptr;
    return false;
}

bool OverlayStack::mouseMove(AM_Point point, bool isButtonHeld) {
    pointer = point;
    // No button is held, so a release must have been missed.
    if (!isButtonHeld)
        pressed = nullptr;
    const auto move = [&](Overlay& open) {
        open.mouseMove(point, isButtonHeld);
        return true;
    };
    if (pressed)
        return pass(pressed, move);
    // A menu that opened under a press follows the pointer, and the control that was pressed still gets its drags.
    if (pass(menu.get(), move))
        return !isButtonHeld;
    // The dialog gets plain moves only inside its bounds, and none while a menu takes them.
    return !isButtonHeld && dialog && dialog->getBounds().contains(point) && pass(dialog.get(), move);
}

bool OverlayStack::mouseUp(AM_Point point) {
    pointer = point;
    // A menu that opened under a press gets the release as well, but the result is then false, so
    // the control gets it too.
    Overlay* const receiver = pressed ? pressed : menu.get();
    const bool wasPressed = pressed != nullptr;
    pressed = nullptr;
    pass(receiver, [&](Overlay& open) {
        open.mouseUp(point);
        return true;
    });
    return wasPressed;
}

bool OverlayStack::mouseWheel(AM_Point point, float steps) {
    const auto wheel = [&](Overlay& open) { return open.mouseWheel(point, steps); };
    return pass(menu.get(), wheel) || pass(dialog.get(), wheel);
}

bool OverlayStack::keyDown(const platform::KeyPress& press) {
    // An open menu takes the keys, and the dialog below it sees none.
    return pass(menu ? menu.get() : dialog.get(), [&](Overlay& open) {
        open.keyDown(press);
        return true;
    });
}

void OverlayStack::clipboardText(std::string_view text) {
    pass(dialog.get(), [&](Overlay& open) {
        open.clipboardText(text);
        return true;
    });
}

void OverlayStack::tick() {
    const auto tick = [](Overlay& open) {
        open.tick();
        return true;
    };
    pass(menu.get(), tick);
    // Fetched after the menu's tick, which may have closed or replaced the dialog.
    pass(dialog.get(), tick);
}
