#pragma once

#include "editor/controls/Font.h"
#include "editor/core/ViewControl.h"

/// The base of controls that draw text: a font, its size, and where the text stands.
class AM_FontControl : public AM_ViewControl {
public:
    AM_FontControl(AM_ViewMan* viewMan, const AM_Rect& bounds);

    void buildContextMenu(ControlMenu& menu) override;
    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view value) override;
    void writeProperties(std::string& skin) override;

    virtual void setFont(const AM_Font* newFont) { font = newFont; }
    virtual void setFontSize(float size) { fontSize = size; }
    virtual void setFontAlignment(int newAlignment) { alignment = newAlignment; }

protected:
    /// Font and size for the texts that follow.
    void useFont(AM_Context& context) const;
    AM_Rect getTextRect() const; // the bounds, moved by the offsets

    const AM_Font* font = nullptr; // null: the context's own
    float fontSize, verticalOffset, horizontalOffset;
    int alignment, verticalAlignment; // 0 left, 1 centre, 2 right; 0 top, otherwise centre

private:
    void getFontProperties(PropertyRows& rows);

    std::shared_ptr<const FontList> fonts;
};
