#pragma once

#include "editor/controls/FontControl.h"
#include "foundation/WideString.h"

/// The editor's information line: the preset's name, and for a moment what the user has just changed.
class AM_View_InfoDisplay final : public AM_FontControl {
public:
    AM_View_InfoDisplay(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseWheel(int, int) override {}
    AM_ViewControl* getControlInPoint(AM_Point point) override;
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    void refreshMode();
    void refreshStatusLines();
    AM_Rect getLine(const AM_Rect& from, float offset) const; // moved down by a part of the height
    void drawIdle(AM_Context& context, const AM_Rect& area) const;
    void drawRecord(AM_Context& context, const AM_Rect& area) const;
    void addLearnMenu(ControlMenu& menu) const;
    void addChannelItems(ControlMenu& menu) const;
    void addPresets(ControlMenu& menu);
    void loadFromMenu(const AM_String& path);
    void showBrowser();
    void addModes(ControlMenu& menu);

    std::string statusLine1, statusLine2; // while there is no preset name
    std::string messageText;              // the preset's name
    int showTicks = 10;                   // ticks left to show an info record
    int holdOff = 10;                     // ticks in which record 0 is ignored
    int infoMask = 0xFFFF;                // which records are shown
    int infoIndex = 1;
    bool channelInfo = false;
    bool quiet = false;                // shows nothing at rest, and takes no presses
    bool oneSize = false;              // of all names of presets, the initial one's as well
    int numModes = 0, currentMode = 0; // of the version port
    int pollTicks = 0;
    ValueNames modeNames, learnModeNames, learnTypeNames;
    float bigFontScale = 2.4f;
    float topOffset = 0.05f, bottomOffset = 0.5f, bigOffset = -0.1f; // parts of the height
};
