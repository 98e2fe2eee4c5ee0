/*
 * Lays out, draws and runs a panel of text lines, an optional text field and a row of buttons. The
 * constructor fixes the panel's rectangle; those of field and buttons are computed from it on each
 * use, so drawing and hit tests agree. Input changes the field, the scroll offsets or the pressed
 * button and marks the area dirty, and draw() paints from that state later. Return, Escape, a
 * released button, cancel() and some presses beside the panel lead to finish(), which hands over
 * the answer once. tick() drives the caret, the live line and the clock for double clicks.
 */
#include "editor/core/Dialog.h"

#include "editor/core/Desktop.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"

#include <algorithm>
#include <cmath>

namespace {

// All sizes derive from these. A field of one line is 15 + 2 * 5 = 25 high, and a panel of the
// usual width leaves 280 - 2 * 12 - 2 * 5 = 246 for its text.
constexpr float k_Margin = 12, k_TitleHeight = 24, k_LineHeight = 16;
constexpr float k_FieldLineHeight = 15, k_FieldPadding = 5;
constexpr float k_ButtonHeight = 20, k_ButtonGap = 8, k_ButtonPadding = 12, k_MinButtonWidth = 64;
constexpr float k_Width = 280;
constexpr int k_BlinkTicks = 20; // half a second
constexpr int k_DoubleClickTicks = 20;

} // namespace

Dialog::Dialog(AM_ViewMan& viewMan, Content newContent, std::optional<AM_Point> place, Answer newAnswer)
    : viewMan(viewMan), style(viewMan), content(std::move(newContent)), answer(std::move(newAnswer)), darkens(!place) {
    // Goes in before the height is counted, and stays at the front, where tick() replaces it
    // without changing the layout.
    if (content.liveLine)
        content.lines.insert(content.lines.begin(), content.liveLine(getTyped()));
    // Each button brings a gap, so one is taken off beforehand: two of 64 need 24 - 8 + 72 + 72 =
    // 160, and the panel keeps its 280. Only the widths count here, as the panel has no place yet.
    float buttons = 2 * k_Margin - k_ButtonGap;
    for (int i = 0; i < static_cast<int>(content.buttons.size()); i++)
        buttons += getButtonBounds(i).width + k_ButtonGap;
    bounds.width = std::max(k_Width, buttons);
    bounds.height =
        k_TitleHeight + k_LineHeight * static_cast<float>(content.lines.size()) + k_Margin + k_ButtonHeight + k_Margin;
    // Adds only the field's height, which doesn't depend on the bounds that are still being worked
    // out.
    if (content.field)
        bounds.height += getFieldBounds().height;

    const AM_Rect editor = viewMan.getBounds();
    if (place) {
        // With an editor 800 wide at 0 and a panel of 280, a place at 700 becomes 520. The outer
        // max wins when the editor is smaller than the panel, so that the title stays in view.
        bounds.x = std::max(editor.x, std::min(place->x, editor.x + editor.width - bounds.width));
        bounds.y = std::max(editor.y, std::min(place->y, editor.y + editor.height - bounds.height));
    } else {
        bounds.x = editor.x + std::floor((editor.width - bounds.width) / 2);
        bounds.y = editor.y + std::floor((editor.height - bounds.height) / 2);
    }
    // Has to follow the placing, because showCaret() reckons with the field's rectangle and marks
    // the panel dirty where it stands.
    if (content.field) {
        content.field->selectAll();
        showCaret();
    }
    redrawAll();
}

// Includes the veil when there is one, so that opening and closing repaint the whole editor and
// not just the panel.
AM_Rect Dialog::getBounds() const {
    return darkens ? viewMan.getBounds() : bounds;
}

void Dialog::redrawAll() const {
    const AM_Rect all = getBounds();
    viewMan.addDirtyRect(&all);
}

void Dialog::redraw() const {
    viewMan.addDirtyRect(&bounds);
}

// `done` is set before the answer runs, so a call that comes back here from within the answer does
// nothing. The area is marked dirty for what lay beneath to be painted again.
void Dialog::finish(int chosen) {
    if (done)
        return;
    done = true;
    redrawAll();
    answer(chosen, getTyped());
}

// The function holds the context and not the dialog. Hit tests, scrolling and drawing all measure
// with it, so they agree on where a character begins.
TextField::Measure Dialog::getMeasure() const {
    return [context = viewMan.getContext()](std::string_view text) { return OverlayStyle::measure(context, text); };
}

// --- Where things are

AM_Rect Dialog::getFieldBounds() const {
    return {bounds.x + k_Margin, bounds.y + k_TitleHeight + k_LineHeight * static_cast<float>(content.lines.size()),
            bounds.width - 2 * k_Margin,
            k_FieldLineHeight * static_cast<float>(content.fieldLines) + 2 * k_FieldPadding};
}

/// They stand in a row that ends at the lower right corner.
AM_Rect Dialog::getButtonBounds(int index) const {
    // Walks from the last button to the left until it meets the index, which must be a valid one,
    // as nothing else ends the loop. In a panel 280 wide at 0, two buttons of 64 begin at 204 and
    // 132.
    float right = bounds.x + bounds.width - k_Margin;
    for (int i = static_cast<int>(content.buttons.size()) - 1;; i--) {
        const float textWidth = OverlayStyle::measure(viewMan.getContext(), content.buttons[i].text);
        const float width = std::max(k_MinButtonWidth, std::ceil(textWidth) + 2 * k_ButtonPadding);
        right -= width;
        if (i == index)
            return {right, bounds.y + bounds.height - k_Margin - k_ButtonHeight, width, k_ButtonHeight};
        right -= k_ButtonGap;
    }
}

int Dialog::findButton(AM_Point point) const {
    for (int i = 0; i < static_cast<int>(content.buttons.size()); i++)
        if (getButtonBounds(i).contains(point))
            return i;
    return -1;
}

size_t Dialog::getTextPosition(AM_Point point) {
    const AM_Rect field = getFieldBounds();
    const TextField::Measure measure = getMeasure();
    // This width must be the same wherever the field is laid out, or line numbers would mean
    // different lines here, in showCaret() and in drawField().
    const auto& lines = content.field->layout(field.width - 2 * k_FieldPadding, measure);
    const float line = (point.y - field.y - k_FieldPadding + scrollY) / k_FieldLineHeight;
    // Clamped as a float, since a negative one can't be cast to size_t. A drag above or below the
    // text thus picks its first or last line.
    const size_t index = static_cast<size_t>(std::clamp(line, 0.f, static_cast<float>(lines.size() - 1)));
    return content.field->getPositionAt(index, point.x - field.x - k_FieldPadding + scrollX, measure);
}

/// Scrolls the text so that the caret is seen, and lets it begin its blinking anew.
void Dialog::showCaret() {
    TextField& field = *content.field;
    const AM_Rect area = getFieldBounds();
    const TextField::Measure measure = getMeasure();
    const float width = area.width - 2 * k_FieldPadding, height = area.height - 2 * k_FieldPadding;
    const auto& lines = field.layout(width, measure);
    const size_t line = field.getLineOf(field.getCaret());
    if (content.fieldLines == 1) {
        const std::string& text = field.getText();
        const float caret = measure(std::string_view(text).substr(0, field.getCaret()));
        // Moves no further than needed: a caret at 300 in a width of 246 scrolls to 55, which
        // leaves one unit for the caret itself. The next line scrolls back when the text has
        // become shorter, so that no needless room stays behind its end.
        scrollX = std::clamp(scrollX, caret - width + 1, caret);
        scrollX = std::max(0.f, std::min(scrollX, measure(text) - width + 1));
    } else {
        const float top = static_cast<float>(line) * k_FieldLineHeight;
        scrollY = std::clamp(scrollY, top + k_FieldLineHeight - height, top);
        scrollY = std::max(0.f, std::min(scrollY, static_cast<float>(lines.size()) * k_FieldLineHeight - height));
    }
    blinkTicks = 0;
    redraw();
}

// --- Input

bool Dialog::mouseDown(AM_Point point, int) {
    // A press beside the panel closes it only if `answerWhenLeft` is something other than
    // `cancelled`; otherwise the dialog stays. The result says whether the press is used up here.
    if (!bounds.contains(point)) {
        if (content.answerWhenLeft != cancelled)
            finish(content.answerWhenLeft);
        return content.isModal;
    }
    pressedButton = findButton(point);
    isPressInside = pressedButton >= 0;
    if (content.field && getFieldBounds().contains(point)) {
        const size_t position = getTextPosition(point);
        // The second press must hit the very same point. A double click doesn't begin a selecting
        // drag, as the next move would replace the chosen word.
        const bool isDouble = lastPress == point && ticks - lastPressTick <= k_DoubleClickTicks;
        isSelecting = !isDouble;
        if (isDouble)
            content.field->selectWord(position);
        else
            content.field->setCaret(position, false);
        showCaret();
    }
    lastPress = point;
    lastPressTick = ticks;
    redraw();
    return true;
}

void Dialog::mouseMove(AM_Point point, bool isButtonHeld) {
    if (!isButtonHeld)
        return;
    if (isSelecting) {
        content.field->setCaret(getTextPosition(point), true);
        showCaret();
    }
    // The button stays armed when the pointer leaves it, and looks pressed again when it returns.
    // Only a change is worth a redraw.
    const bool isInside = pressedButton >= 0 && findButton(point) == pressedButton;
    if (isInside != isPressInside) {
        isPressInside = isInside;
        redraw();
    }
}

void Dialog::mouseUp(AM_Point point) {
    // Kept aside so that the press is over before finish() runs the answer. Only a release on the
    // button where the press began counts.
    const int button = pressedButton;
    pressedButton = -1;
    isPressInside = isSelecting = false;
    redraw();
    if (button >= 0 && findButton(point) == button)
        finish(content.buttons[button].answer);
}

bool Dialog::mouseWheel(AM_Point point, float steps) {
    if (!bounds.contains(point))
        return content.isModal;
    if (content.field && content.fieldLines > 1) {
        const AM_Rect area = getFieldBounds();
        const size_t count = content.field->layout(area.width - 2 * k_FieldPadding, getMeasure()).size();
        // What doesn't fit: ten lines in a field of four hide 150 - 60 = 90. It is negative for a
        // short text, and the limit of 0 keeps the clamp's range valid.
        const float hidden = static_cast<float>(count) * k_FieldLineHeight - (area.height - 2 * k_FieldPadding);
        scrollY = std::clamp(scrollY - steps * k_FieldLineHeight, 0.f, std::max(0.f, hidden));
        redraw();
    }
    return true;
}

void Dialog::keyDown(const platform::KeyPress& press) {
    // In a field of several lines Return belongs to the text, and it takes Control to press the
    // default button.
    const bool writesLines = content.field && content.fieldLines > 1;
    if (press.key == platform::KeyEscape) {
        finish(cancelled);
    } else if (press.key == platform::KeyReturn && (!writesLines || (press.modifiers & platform::ModifierControl))) {
        finish(content.buttons[content.defaultButton].answer);
    } else if (content.field) {
        // The field only says what it wants of the clipboard. Pasted text arrives later through
        // clipboardText(); for a cut, the selection must be sent before the empty insert replaces
        // it.
        const TextField::Request request = content.field->keyDown(press);
        Desktop* const desktop = viewMan.getDesktop();
        if (desktop && request == TextField::Request::Paste)
            desktop->requestClipboardText();
        if (desktop && (request == TextField::Request::Copy || request == TextField::Request::Cut))
            desktop->setClipboardText(content.field->getSelectedText());
        if (request == TextField::Request::Cut)
            content.field->insert({});
        showCaret();
    }
}

void Dialog::clipboardText(std::string_view text) {
    if (!content.field)
        return;
    content.field->insert(text);
    showCaret();
}

void Dialog::tick() {
    ++ticks;
    // The constructor has put a line at the front whenever there is a `liveLine`. Comparing first
    // saves a redraw on each tick.
    if (content.liveLine)
        if (std::string line = content.liveLine(getTyped()); line != content.lines.front()) {
            content.lines.front() = std::move(line);
            redraw();
        }
    // Repaints the field only when the caret turns: it shows for ticks 0 to 19, is hidden for 20
    // to 39, and so on.
    if (!content.field || ++blinkTicks % k_BlinkTicks != 0)
        return;
    const AM_Rect field = getFieldBounds();
    viewMan.addDirtyRect(&field);
}

// --- Drawing

void Dialog::draw(AM_Context& context) {
    if (darkens) {
        context.setColour(style.veil);
        context.fillRect(getBounds());
    }
    style.drawPanel(context, bounds);
    OverlayStyle::drawText(context, content.title,
                           {bounds.x + k_Margin, bounds.y + 2, bounds.width - 2 * k_Margin, k_TitleHeight - 2}, 0,
                           style.text);
    float y = bounds.y + k_TitleHeight;
    for (const std::string& line : content.lines) {
        OverlayStyle::drawText(context, line, {bounds.x + k_Margin, y, bounds.width - 2 * k_Margin, k_LineHeight}, 0,
                               style.faint);
        y += k_LineHeight;
    }
    if (content.field)
        drawField(context);
    for (int i = 0; i < static_cast<int>(content.buttons.size()); i++) {
        const AM_Rect button = getButtonBounds(i);
        // The default button has the highlight as its face; a pressed one shows by its frame, and
        // only while the pointer is on it.
        const bool isDefault = i == content.defaultButton, isPressed = i == pressedButton && isPressInside;
        const AM_ColourValue& face = isDefault ? style.highlight : style.button;
        OverlayStyle::drawBox(context, button, OverlayStyle::fieldRadius, face, isPressed ? style.accent : face);
        OverlayStyle::drawText(context, content.buttons[i].text, button, 1, isDefault ? style.accent : style.text);
    }
}

void Dialog::drawField(AM_Context& context) {
    const TextField& field = *content.field;
    const AM_Rect area = getFieldBounds();
    OverlayStyle::drawBox(context, area, OverlayStyle::fieldRadius, style.well, style.accent);

    // Scrolled text would run over the frame without this clip. The loop skips lines but doesn't
    // leave the function, so the clip is always popped.
    context.pushClip();
    context.clipTo({area.x + 1, area.y + 1, area.width - 2, area.height - 2});
    const TextField::Measure measure = getMeasure();
    const std::string_view text = field.getText();
    const auto& lines = content.field->layout(area.width - 2 * k_FieldPadding, measure);
    const size_t caretLine = field.getLineOf(field.getCaret());
    const float x = area.x + k_FieldPadding - scrollX;
    for (size_t i = 0; i < lines.size(); i++) {
        const float y = area.y + k_FieldPadding - scrollY + static_cast<float>(i) * k_FieldLineHeight;
        if (y + k_FieldLineHeight < area.y || y > area.y + area.height)
            continue;
        const size_t start = lines[i].start, end = lines[i].end;
        const auto getX = [&](size_t position) { return x + measure(text.substr(start, position - start)); };
        // Cuts the selection down to this line: 5 to 20 gives 10 to 16 in a line that spans those,
        // and an empty range in a line that begins at 20. It is filled first, so that the text
        // lies on top.
        const size_t from = std::clamp(field.selectionStart(), start, end);
        const size_t to = std::clamp(field.selectionEnd(), start, end);
        if (from < to) {
            context.setColour(style.highlight);
            context.fillRect({getX(from), y, getX(to) - getX(from), k_FieldLineHeight});
        }
        const std::string_view line = text.substr(start, end - start);
        OverlayStyle::drawText(context, line, {x, y, measure(line) + 20, k_FieldLineHeight}, 0, style.text);
        if (i == caretLine && blinkTicks / k_BlinkTicks % 2 == 0) {
            context.setColour(style.accent);
            context.fillRect({std::round(getX(field.getCaret())), y + 1, 1, k_FieldLineHeight - 2});
        }
    }
    context.popClip();
}
