#pragma once

#include "editor/core/ViewControl.h"

/// A bar for one kind of presets: the instrument's own, those of a module, or tunings. It shows what the present one is
/// called, saves, and leads to the preset browser.
class AM_View_PresetSaver final : public AM_ViewControl {
public:
    AM_View_PresetSaver(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_View_PresetSaver() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseWheel(int, int) override {}
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;
    bool isPortInSkin(int port) const override;

    enum PresetKind { InstrumentPresets, ModulePresets, TuningPresets };
    PresetKind getPresetKind() const;

    // The clipboard holds the sound of one module, for bars of the same kind in all editors.
    void copy();
    bool canPaste() const;
    void paste();

private:
    const char* getListName() const { return listName.empty() ? nullptr : listName.c_str(); }
    void saveAtOnce(int modifiers);
    bool showFormatMenu(AM_Point point, const AM_ParamInfo& format);
    void chooseFormat(int value);
    bool showModuleMenu(AM_Point point);
    void loadFromMenu(int number, const std::string& name);
    bool showInBrowser(); // true when the browser showed its presets already
    void openBrowser();

    std::string listName; // of the module, or of its tunings
    std::string shownName;
    bool hasFoundFormat = false;           // the menu has connected the port for it, not the skin
    ControlRef<AM_ViewControl> clientPane; // holds the browser
};
