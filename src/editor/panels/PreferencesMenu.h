/*
 * Shows preferences as a scrollable table of groups, each with a header and, while expanded, one
 * row per entry with a name and a value box. draw() does more than paint: it reads the current
 * values from the storage, corrects scrollOffset and records where the expand buttons and value
 * boxes stand, so these rectangles are only as fresh as the last drawing. The lengths at the end
 * of the class set the sizes of headers, rows and pane, and updateLayout() derives the control's
 * width from them.
 */
#pragma once

#include "editor/controls/FontControl.h"
#include "editor/panels/PageParts.h"
#include "storage/Preferences.h"

/// The preferences that have values to choose from, in groups. The skin can name, sort and hide them.
class AM_View_PreferencesMenu final : public AM_FontControl {
public:
    AM_View_PreferencesMenu(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point) override { isDragging = false; }
    void mouseWheel(int steps, int modifiers) override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;

    void draw(AM_Context& context) override;

    void copyPropertiesTo(AM_ViewControl& clone) override;
    void getProperties(PropertyRows& rows) override;
    // The width depends on the settings, so it has to be worked out again after they change.
    void settingsChanged() override { updateLayout(); }
    bool setProperty(std::string_view name, int id, std::string_view value) override;
    void writeControl(std::string& skin) override;
    void writeProperties(std::string& skin) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    struct Group {
        std::string name;
        std::vector<std::string> groupNames; // of the preferences that it takes in
        std::vector<AM_PreferenceRecord> entries = {};
        bool isExpanded = true;
        // Reset by draw() for each group and filled in by drawHeader() only while
        // showExpandButtons is on.
        AM_Rect expandButton = {};
    };
    struct ValueName {
        std::string preference, value, name;
    };
    // The pointer leads into the entries of a group. It dangles once these vectors are rebuilt or
    // reallocated, so the boxes must not be used after that until draw() has filled the list
    // again.
    struct ValueBox {
        AM_Rect rect;
        const AM_PreferenceRecord* preference;
    };

    void rebuildGroups();
    bool isShown(const AM_PreferenceRecord& preference) const;
    const std::string& getDisplayName(const AM_PreferenceRecord& preference) const;
    std::string getValueName(const std::string& preference, const std::string& value) const;
    bool readNameProperty(std::string_view name, const std::string& value);

    bool showValueMenu(AM_Point point);
    void choose(const std::string& value);

    // Place and looks (PreferencesMenu_draw.cpp)
    void updateLayout();
    // At a font size of 10 and the default factor of 1.2 a row is 12 units high.
    float getRowHeight() const { return fontSize * rowHeightFactor; }
    float getPadding() const { return static_cast<float>(padding); }
    AM_Rect getPane() const;
    float getContentHeight() const;
    float getHiddenHeight() const; // what doesn't fit into the pane
    float getScrollBarPosition() const;
    void scrollTo(float offset);
    void showHint();
    void drawHeader(AM_Context& context, Group& group, float y);
    void drawEntry(AM_Context& context, const AM_PreferenceRecord& preference, float y);

    std::vector<Group> groups, predefinedGroups; // the latter are the skin's
    std::vector<std::pair<std::string, std::string>> displayNames;
    std::vector<ValueName> valueNames;
    std::vector<std::string> ignoredGroups, ignoredPreferences;

    std::vector<ValueBox> valueBoxes; // as last drawn
    const AM_PreferenceRecord* editedPreference = nullptr;
    // At -30 the first header is drawn 30 units higher. The lower limit is -getHiddenHeight(),
    // which scrollTo() and draw() both enforce.
    float scrollOffset = 0; // 0 or less: the content stands so much higher
    TableScrollBar scrollBar;
    bool isDragging = false;
    bool hasHint = true; // the label's text is its own: also what the skin has written there

    // Lengths in units
    float headerWidth = 200, headerHeight = 15, headerFontSize = 10;
    int padding = 1, headerTextVOffset = 0;
    int nameTextAlignment = 0, headerTextAlignment = 0, valueTextAlignment = 0;
    float gapYRow = 5, gapXColumn = 10, rowHeightFactor = 1.2f;
    float propertyNameOffsetX = 10, propertyNameWidth = 100, valueWidth = 100;
    float scrollbarOffsetX = 0, scrollbarWidth = 15, scrollSpeed = 10;
    bool showExpandButtons = false;
    float expandButtonSizeFactor = 1;
    // A length of 0 leaves the line out.
    float underscoreLength = 0, underscoreWidth = 2, underscoreOffsetY = 0;
};
