#pragma once

#include "editor/core/ViewControl.h"

/// A swatch that shows a colour or gradient of the skin, and the editor for it. A plain press on a free swatch shows
/// its colour in all that follow: the main editor, and views whose sliders edit the channels.
class AM_View_ColourView final : public AM_ViewControl {
public:
    AM_View_ColourView(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void listenerValueChanged(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override; // 0 steps: the colour has changed
    void buildContextMenu(ControlMenu& menu) override;
    void draw(AM_Context& context) override;
    void getProperties(PropertyRows& rows) override;

private:
    bool isFollower() const { return mainEditor || getListenerSource(0); }
    void show(AM_Colour* newColour);
    void choose(AM_Colour* newColour); // what the user does
    void take(AM_Colour* newColour);   // from the menu, also for who has asked for one
    void tellChannels(int state);
    void announce(int message, int value);
    void validateColourChange();
    void layOutEditor();
    void updateRows(float spacing);
    void renameColour(std::string_view name);
    void createColour();
    void createGradient();
    AM_Colour& addElement(AM_Colour& gradient);
    std::unique_ptr<AM_Colour> makeColour(const char* name) const;

    ControlRef<AM_Colour> colour;
    ControlRef<AM_ViewControl> requester; // asked for a colour for one of its slots
    int requesterSlot = 0;
    bool mainEditor = false; // shows a row of fields for each colour of a gradient
};
