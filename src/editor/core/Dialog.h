#pragma once

#include "editor/core/Overlay.h"
#include "editor/core/OverlayStyle.h"
#include "editor/core/TextField.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class AM_ViewMan;

/// A small panel in the editor that asks for a text, or for a choice between buttons.
class Dialog final : public Overlay {
public:
    struct Button {
        const char* text;
        int answer;
    };
    static constexpr int cancelled = 0; // what Escape answers

    struct Content {
        std::string title;
        /// Stands above the others, and follows what the user types here and does beside the dialog.
        std::function<std::string(const std::string& typed)> liveLine;
        std::vector<std::string> lines;
        std::optional<TextField> field;
        int fieldLines = 1;             // its height
        std::vector<Button> buttons;    // from left to right
        int defaultButton = 0;          // the one that Return presses
        bool isModal = false;           // presses beside it don't reach the controls
        int answerWhenLeft = cancelled; // when the user goes on elsewhere
    };
    /// Called once, when the dialog has closed.
    using Answer = std::function<void(int answer, const std::string& text)>;

    /// Stands at the point, as far as the editor has room, or in its middle with everything else darkened.
    Dialog(AM_ViewMan& viewMan, Content content, std::optional<AM_Point> place, Answer answer);

    AM_Rect getBounds() const override;
    void draw(AM_Context& context) override;
    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseMove(AM_Point point, bool isButtonHeld) override;
    void mouseUp(AM_Point point) override;
    bool mouseWheel(AM_Point point, float steps) override;
    void keyDown(const platform::KeyPress& press) override;
    void clipboardText(std::string_view text) override;
    void tick() override;
    bool isDone() const override { return done; }
    void cancel() override { finish(content.answerWhenLeft); }

private:
    void finish(int answer);
    std::string getTyped() const { return content.field ? content.field->getText() : std::string(); }
    AM_Rect getFieldBounds() const;
    AM_Rect getButtonBounds(int index) const;
    int findButton(AM_Point point) const;
    size_t getTextPosition(AM_Point point);
    void showCaret();
    void redraw() const; // the panel
    void redrawAll() const;
    void drawField(AM_Context& context);
    TextField::Measure getMeasure() const;

    AM_ViewMan& viewMan;
    const OverlayStyle style;
    Content content;
    Answer answer;
    const bool darkens;
    AM_Rect bounds = {};            // of the panel
    float scrollX = 0, scrollY = 0; // of the field's text
    int pressedButton = -1;
    bool isPressInside = false; // the pointer is on the pressed button
    bool isSelecting = false;   // a drag in the field
    int blinkTicks = 0;
    int ticks = 0; // since it opened
    AM_Point lastPress = {-1, -1};
    int lastPressTick = 0;
    bool done = false;
};
