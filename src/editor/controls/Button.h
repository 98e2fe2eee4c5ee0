#pragma once

#include "editor/core/ViewControl.h"

/// A switch or a command: toggles a parameter, is one of a group around a master, shows a pane, or asks the view
/// manager to do something.
class AM_View_Button final : public AM_ViewControl {
public:
    AM_View_Button(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_View_Button() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void sendParameterValue(int port, const AM_ParameterValue& value) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseUp(AM_Point point) override;
    void timer() override;
    bool isMidiLearnable() const override { return true; }
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    /// For the label in a button without a text of its own: "TextHilite" while the button is on or has a background, as
    /// undo and redo have while there is a step. Null: the label's own colour.
    const AM_Colour* getCaptionColour() const;

    AM_ViewControl* cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy) override;
    void getProperties(PropertyRows& rows) override;

    /// A command with its name, run by each press.
    void setAction(int action, std::string_view text);
    void setClientPane(AM_ViewControl* pane);

private:
    void updateClientPane();
    void setBothValues(float newValue);
    void tellGroup(float newValue);
    void showInfo();
    bool showHelpMenu(AM_Point point);
    void showUserGuide();

    ValueNames valueNames;
    float value = 0;
    float minValue = 0, maxValue = 1, defaultValue = 0;
    float onValue = 1;
    std::string offText = "Off", onText = "On";

    bool pushOnly = false; // on while it is held
    int pushTicks = 0;     // above 0: ticks until a release may count; below: the release has come already
    int actionId = 0;      // four characters
    ControlRef<AM_ViewControl> clientPane;
    bool paneShown = false; // the pane was seen open
    bool isMaster = false;  // of a group of buttons that share its parameter
    ControlRef<AM_View_Button> master;
};
