#pragma once

#include "foundation/LogExceptions.h"
#include "foundation/ScopedValue.h"
#include "plugin/OpenEditor.h"

#include <memory>

/// The editor in the hands of a host, which may close it while it is at work: then it goes as soon as that is done.
class EditorSlot {
public:
    bool isOpen() const { return editor && !isClosing; }
    OpenEditor* get() const { return editor.get(); }

    /// `present` gets the new editor. False when there is none, or when the last one is at work.
    template <class Present> bool open(EditorHost& host, void* parentWindow, Present present) {
        if (isBusy)
            return false;
        close();
        const ScopedValue busy(isBusy, true);
        AM_STD::logExceptions([&] {
            editor = std::make_unique<OpenEditor>(host, parentWindow);
            present(*editor);
        });
        return editor != nullptr;
    }

    /// Lets the editor work. False when it is closed, or at work already and has asked the host for something.
    template <class Work> bool use(Work work) {
        if (!editor || isBusy)
            return false;
        {
            const ScopedValue busy(isBusy, true);
            AM_STD::logExceptions([&] { work(*editor); });
        }
        if (isClosing)
            close();
        return true;
    }

    void close() {
        isClosing = isBusy;
        if (!isBusy)
            editor.reset();
    }

private:
    std::unique_ptr<OpenEditor> editor;
    bool isBusy = false, isClosing = false;
};
