#pragma once

#include "editor/graphics/ControlRef.h"

#include <string>

class AM_ViewControl;
class AM_ViewMan;

/// What the view manager shows in front of the whole editor until it is answered.
class AM_View_IModalMessageBox {
public:
    virtual ~AM_View_IModalMessageBox() = default;

    virtual std::string getTitle() const = 0;
    virtual std::string getMessage() const = 0;
    virtual std::string getConfirmButtonText() const = 0;
    virtual std::string getAbortButtonText() const = 0;
    virtual std::string getDisagreeButtonText() const = 0;
    virtual void show() = 0;
    virtual void close() = 0;
    virtual bool init() = 0; // false: the box can't be shown
    virtual void onConfirmButtonClicked() = 0;
    virtual void onAbortButtonClicked() = 0;
    virtual void onDisagreeButtonClicked() = 0;
    virtual void dismiss() = 0;                         // closes the box and marks it done
    virtual const std::string& getSkinText() const = 0; // the skin that it is made of
    virtual bool isDone() const = 0;                    // the view manager may delete it
};

/// Which buttons a box has beside the one that confirms.
struct AM_ModalMessageBoxLayout {
    bool hasAbortButton;
    bool hasDisagreeButton;

    const std::string& getSkinText() const; // its parts, for any placeholder

    static const AM_ModalMessageBoxLayout confirm;
    static const AM_ModalMessageBoxLayout confirmAndAbort;
    static const AM_ModalMessageBoxLayout confirmAbortAndDisagree;
};

/// Everything but the reactions to the buttons.
class AM_View_BaseModalMessageBox : public AM_View_IModalMessageBox {
public:
    AM_View_BaseModalMessageBox(std::string title, std::string message, std::string confirmText,
                                const AM_ModalMessageBoxLayout& layout, AM_ViewMan& viewMan);

    std::string getTitle() const override { return title; }
    std::string getMessage() const override { return message; }
    std::string getConfirmButtonText() const override { return confirmText; }
    std::string getAbortButtonText() const override { return "Cancel"; }
    std::string getDisagreeButtonText() const override { return "No"; }
    void show() override;
    void close() override;
    bool init() override;
    void onAbortButtonClicked() override { done = true; }
    void dismiss() override;
    const std::string& getSkinText() const override { return layout.getSkinText(); }
    bool isDone() const override { return done; }

protected:
    const AM_ModalMessageBoxLayout& layout;
    std::string title, message, confirmText;
    AM_ViewMan& viewMan;
    bool done = false;

private:
    bool find(const char* name, ControlRef<AM_ViewControl>& part);
    bool findLabel(const char* name, ControlRef<AM_ViewControl>& part, const std::string& text);
    void makeRoom(float height);
    void adoptSkin();

    ControlRef<AM_ViewControl> blockerPane, boxPane;
    ControlRef<AM_ViewControl> abortButton, confirmButton, disagreeButton;
    ControlRef<AM_ViewControl> abortLabel, confirmLabel, disagreeLabel, headlineLabel, messageLabel;
};

/// A title, a message and "OK".
class AM_View_SimpleMessageBox : public AM_View_BaseModalMessageBox {
public:
    AM_View_SimpleMessageBox(AM_ViewMan& viewMan, std::string title, std::string message);

    void onConfirmButtonClicked() override;
    void onAbortButtonClicked() override;
    void onDisagreeButtonClicked() override;
};

/// Tells that the engine has switched its base latency on.
class AM_View_BaseLatencyEmergencyMessageBox final : public AM_View_SimpleMessageBox {
public:
    explicit AM_View_BaseLatencyEmergencyMessageBox(AM_ViewMan& viewMan);
};
