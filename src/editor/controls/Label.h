#pragma once

#include "editor/controls/FontControl.h"

#include <optional>

/// A text in the skin: one that the skin gives, the caption of the control around it, or what a text parameter holds.
class AM_View_Label final : public AM_FontControl {
public:
    AM_View_Label(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;

    void mouseDoubleClick(AM_Point point, int modifiers) override;
    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    bool setValueFromText(int keyCode, int modifiers) override;
    AM_ViewControl* getControlInPoint(AM_Point point) override;
    void buildContextMenu(ControlMenu& menu) override;

    void timer() override;
    AM_Rect getDrawBounds() const override;
    float getTakenHeight() const override { return -grownHeight; }
    void draw(AM_Context& context) override;

    AM_ViewControl* cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy) override;
    void copyPropertiesTo(AM_ViewControl& clone) override;
    void writeControl(std::string& skin) override;
    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view value) override;

    bool isLabel() const override { return true; }
    void setText(std::string_view newText) override;
    void showText(std::string_view newText) override;
    std::string getText() const override { return text; }
    bool isParentLabel() const { return parentLabel; }
    void setParentLabel(bool on) override { parentLabel = on; }
    void setTextLocked(bool on) { textLocked = on; }
    /// Gathers what the preset says of itself.
    void refreshMetaText();

    /// A control says in its label which of these texts it stands on, whatever the skin has for it.
    static void showIn(AM_ViewControl& control, const ValueNames& texts, std::string_view text);

private:
    bool isLong() const { return capacity > k_ShortCapacity; }
    std::string& getShownText() { return isLong() ? longText : text; }
    std::string shorten(AM_Context& context) const;
    float drawWrapped(AM_Context& context, const std::string& what) const;

    static constexpr int k_ShortCapacity = 32; // longer text parameters are wrapped

    std::string text, longText;
    std::optional<std::string> skinText; // while the editor says something else there
    int capacity = 0;                    // of the parameter, with its final zero
    float wrappedHeight = 0;
    float grownHeight = 0;        // while it plays, of the control around it, too
    bool parentLabel = false;     // the caption of the control around it
    bool textLocked = false;      // the skin's text doesn't replace it
    bool forwardToParent = false; // the parent has taken the press
    bool metaDisplay = false;     // shows what the preset says of itself, and grows with it
    bool hasShadow = false;       // kept for the skin
    bool clickThrough = false;
    bool fitTextToRect = false; // a short text is wrapped, too
    bool withoutRoot = false;   // shows a path from its second folder on, in one line
};
