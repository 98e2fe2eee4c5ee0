#pragma once

#include "editor/controls/FontControl.h"
#include "storage/PresetCategories.h"

/// A grid of tags for the current preset: its categories, features or characters, as the connected parameter says. What
/// is chosen stands in the parameter as text.
class AM_View_PresetTagger final : public AM_FontControl {
public:
    AM_View_PresetTagger(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;

    void draw(AM_Context& context) override;
    void getProperties(PropertyRows& rows) override;

    void setTagList(const char* listName);         // one of the product's: "Categories"
    void setTagDefinition(const char* definition); // AM_PresetCategories; null for no tags

private:
    AM_Rect getCellRect(int columnGroup, int index) const;
    void press(int category);
    void pressSubCategory(int subCategory);
    std::string getSelectionText() const;
    void drawCell(AM_Context& context, const AM_Rect& cell, const char* name, bool isSelected) const;
    const AM_Colour* getCellColour(int slot) const;

    AM_PresetCategories tags;
    bool hasSubCategories = false; // stand in a second column
    bool isPairs = false;          // of opposites, one of which can be chosen
    int rows = 10;
    int openCategory = -1; // its subcategories show
    float arrowWidth = 20;
};
