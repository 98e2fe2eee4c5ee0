/*
 * Shows preferences in named groups, each with a menu of its values, and carries a choice on to
 * the storage and the view manager. Skin properties fill the lists of groups, names and
 * exceptions; rebuildGroups applies them to the preferences each time the menu appears. A press
 * looks up valueBoxes, sets editedPreference and opens the value menu, whose entries call choose.
 * Rebuilding clears both, since they refer to what was shown before. The lists are written back to
 * the skin in the form in which they are read.
 */
#include "editor/panels/PreferencesMenu.h"

#include "bridge/ViewInterface.h"
#include "editor/core/AppearanceMenu.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "storage/PreferencesView.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

using AM_STD::debugLog;

namespace {

constexpr const char* k_Colours[] = {
    "Background",      "Border",           "Text",         "BackgroundScrollPane", "BorderScrollPane", "ScrollbarBG",
    "ScrollbarHandle", "HeaderTextColour", "HeaderColour", "PropertyNameColour"};
constexpr const char* k_Graphics[] = {"ScrollUp", "ScrollDown", "Expand"};

// Keys that isShown leaves out whatever the skin says.
constexpr const char* k_AlwaysIgnored[] = {"KeyControl", "NKS Colour Fit", "NKS Auto Map"};
constexpr char k_AllPreferences[] = "All";
constexpr size_t k_MaxName = 30; // bytes

std::string cutName(std::string_view text) {
    return cutText(text, k_MaxName);
}

bool contains(const std::vector<std::string>& list, const std::string& text) {
    return std::find(list.begin(), list.end(), text) != list.end();
}

/// "name->display name"
struct Renaming {
    // "Dark->Night" gives from "Dark" and to "Night". The first arrow counts, so "a->b->c" gives
    // "a" and "b->c". Without an arrow the whole text goes to from, to stays empty and isValid is
    // false.
    explicit Renaming(std::string_view text) {
        static constexpr std::string_view arrow = "->";
        const size_t at = text.find(arrow);
        isValid = at != std::string_view::npos;
        from = cutName(text.substr(0, at));
        to = isValid ? cutName(text.substr(at + arrow.size())) : "";
    }
    std::string from, to;
    bool isValid;
};

} // namespace

const AM_ControlTypeInfo AM_View_PreferencesMenu::typeInfo = {"PreferencesMenu", 430, 12, k_LabelBelowLeft,
                                                              createControlOf<AM_View_PreferencesMenu>};

AM_View_PreferencesMenu::AM_View_PreferencesMenu(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds) {
    setNumberedName("PreferencesMenu");
    setupControl({.colours = k_Colours, .graphics = k_Graphics});
    updateLayout();
}

// --- Groups and names

void AM_View_PreferencesMenu::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    // Compared with the state after the base class has done its work, so the groups are read only
    // when the menu turns from hidden to visible, not when it is shown twice or hidden.
    const bool wasVisible = isVisible();
    AM_FontControl::changeVisibility(shows, layers, withSiblings);
    if (wasVisible || !isVisible())
        return;
    rebuildGroups();
    updateLayout();
    hideControl(*getViewMan(), "PresetBrowserOVL");
}

/// One that is visible from the start has been read before the preferences were complete.
void AM_View_PreferencesMenu::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_ViewInitialized && isVisible()) {
        rebuildGroups();
        updateLayout();
    }
    AM_FontControl::receiveMessage(sender, message, value, data);
}

bool AM_View_PreferencesMenu::isShown(const AM_PreferenceRecord& preference) const {
    // An ignored group hides all its preferences, an ignored key just that one. These are sorted
    // out first, so the message below is logged only for preferences that are missing for want of
    // choices.
    if (contains(ignoredGroups, preference.group) || contains(ignoredPreferences, preference.key) ||
        findNameIndex(k_AlwaysIgnored, preference.key) >= 0)
        return false;
    if (preference.uiInfo.choices.empty())
        debugLog("preference %s for control %s will not be shown in menu because there are no values defined",
                 preference.key, preference.group);
    return !preference.uiInfo.choices.empty();
}

/// The groups of the skin come first, then the others as their preferences come.
void AM_View_PreferencesMenu::rebuildGroups() {
    // Starts from the skin's groups, which carry names but no entries, so nothing from an earlier
    // build stays behind.
    groups = predefinedGroups;
    editedPreference = nullptr;
    valueBoxes.clear();
    AM_PreferencesView* const preferences = getViewMan()->getPreferencesView();
    if (!preferences)
        return;
    for (const AM_PreferenceRecord& preference : preferences->getPreferences()) {
        if (!isShown(preference))
            continue;
        // A group collects preferences by the names listed in it, not by its own title. If two
        // groups list the same name, the first one gets them.
        auto group = std::find_if(groups.begin(), groups.end(),
                                  [&](const Group& each) { return contains(each.groupNames, preference.group); });
        // The new group lists the preference's group as its only name, so later preferences of
        // that group find it here. With "Wires->Looks" in the skin, those of Wires go to Looks,
        // while the first one of Audio opens a group Audio.
        if (group == groups.end())
            group = groups.insert(group, Group{preference.group, {preference.group}});
        group->entries.push_back(preference);
    }
    // Sorts by what the user reads, not by key. Entries with equal names keep the order in which
    // the preferences came.
    for (Group& group : groups)
        std::stable_sort(group.entries.begin(), group.entries.end(),
                         [&](const auto& a, const auto& b) { return getDisplayName(a) < getDisplayName(b); });
}

const std::string& AM_View_PreferencesMenu::getDisplayName(const AM_PreferenceRecord& preference) const {
    // Without an entry the key itself is the name. The result is a reference into the list or into
    // the record, so it must not outlive either.
    for (const auto& [key, name] : displayNames)
        if (key == preference.key)
            return name;
    return preference.key;
}

/// What was said for this preference counts more than what was said for all.
std::string AM_View_PreferencesMenu::getValueName(const std::string& preference, const std::string& value) const {
    const std::string* found = &value;
    // The preference is looked up last and so overrides the general entry. With "All:1->On" and
    // "Sync:1->Internal", value 1 reads "Internal" for Sync and "On" elsewhere. A value without an
    // entry is shown as it is.
    for (const std::string& meant : {std::string(k_AllPreferences), preference})
        for (const ValueName& each : valueNames)
            if (each.preference == meant && each.value == value)
                found = &each.name;
    return *found;
}

// --- The mouse

bool AM_View_PreferencesMenu::mouseDown(AM_Point point, int) {
    // Both are reset first, so that a press beside the values can't act on the preference or the
    // drag of an earlier one.
    editedPreference = nullptr;
    isDragging = false;
    for (const ValueBox& box : valueBoxes)
        if (box.rect.contains(point)) {
            editedPreference = box.preference;
            return showValueMenu(point);
        }
    // Everything from here to the right belongs to the scroll bar. With an offset of 0, a header
    // width of 200 and a padding of 1, it begins 202 units from the left edge.
    if (point.x - bounds.x >= scrollbarOffsetX + headerWidth + 2 * getPadding()) {
        // An arrow scrolls by a fifth of the bar's way but at least by 10: a way of 300 gives 60,
        // one of 30 gives 10 and not 6.
        const float step = std::max(10.f, scrollBar.getWay() * 0.2f);
        const TableScrollBar::Part part = scrollBar.findPart(point, getScrollBarPosition());
        if (part == TableScrollBar::Up || part == TableScrollBar::Down) {
            // The offset is 0 at the top and becomes negative further down, so scrolling up adds
            // the step.
            scrollTo(scrollOffset + (part == TableScrollBar::Up ? step : -step));
            return false;
        }
        scrollBar.grab(point, getScrollBarPosition());
        return isDragging = true;
    }
    for (Group& group : groups)
        if (showExpandButtons && group.expandButton.contains(point)) {
            group.isExpanded = !group.isExpanded;
            redraw();
        }
    return false;
}

void AM_View_PreferencesMenu::mouseDrag(AM_Point point) {
    // The sign turns the bar's position into an offset: 0.5 with a hidden height of 400 scrolls to
    // -200.
    if (isDragging)
        scrollTo(-scrollBar.getDraggedPosition(point, getScrollBarPosition()) * getHiddenHeight());
}

void AM_View_PreferencesMenu::mouseWheel(int steps, int) {
    const float distance = std::trunc(static_cast<float>(steps) * scrollSpeed);
    if (std::fabs(distance) > 1 || getHiddenHeight() <= 0)
        scrollTo(scrollOffset + distance);
}

// --- Choosing a value

bool AM_View_PreferencesMenu::showValueMenu(AM_Point point) {
    const AM_PreferenceRecord& preference = *editedPreference;
    ControlMenu menu(*this, point);
    // Sizes of the interface that don't fit the screen are left out. The choice "150" becomes 1.5
    // and stays only if fitToScreen gives back the same number. Other preferences pass 0 and are
    // shown because 0 comes back as 0.
    const auto fitsScreen = [&](const std::string& choice) {
        const float size = preference.key == "DefaultUISize" ? std::strtof(choice.c_str(), nullptr) / 100 : 0;
        return getViewMan()->fitToScreen(size) == size;
    };
    for (const std::string& choice : preference.uiInfo.choices)
        if (fitsScreen(choice))
            menu.addCheck(getValueName(preference.key, choice), choice == preference.value, [this, choice] {
                if (editedPreference) // the groups can have been built anew
                    choose(choice);
            });
    return menu.show();
}

void AM_View_PreferencesMenu::choose(const std::string& value) {
    AM_ViewMan& viewMan = *getViewMan();
    // A copy, because rebuildGroups clears editedPreference and replaces the entries. The record
    // stays usable whatever the calls below set off.
    const AM_PreferenceRecord preference = *editedPreference;
    // The view manager takes the position among the choices, not the text: the second choice is
    // passed as 1. Nothing is stored here, as the method ends with this call.
    if (preference.key == "Graphics Gamma") {
        viewMan.setGraphicsGamma(findNameIndex(preference.uiInfo.choices, value));
        return;
    }
    if (preference.key == "DefaultSkin") { // other songs that are open keep theirs
        const bool loads = viewMan.chooseSkin(viewMan.getSkins().findByName(value)); // and is stored then
        viewMan.getPreferencesStorage().setQuietly(preference.group.c_str(), preference.key.c_str(), value.c_str(),
                                                   preference.id, preference.type, !loads);
        return;
    }
    // The name has to match exactly. A value that is not in the table leaves the scale as it is
    // but is still stored below.
    if (preference.key == "DefaultUISize")
        for (const GuiScale& scale : k_GuiScales)
            if (value == scale.name)
                viewMan.setGuiScale(scale.factor);
    viewMan.getPreferencesStorage().setPreference(preference.group.c_str(), preference.key.c_str(), value.c_str(),
                                                  preference.id, preference.type, true);
    // Sent after the value has been stored, so that a control that reads the preference on this
    // message finds the new one.
    if (preference.key == "WireTransparency" || preference.key == "WireWeight")
        viewMan.sendMessage(AM_Type_Control, AM_Message_WirePrefsChanged, 0, nullptr);
    viewMan.invalidate();
}

// --- The skin

void AM_View_PreferencesMenu::getProperties(PropertyRows& rows) {
    constexpr SkinLine always{.written = SkinLine::Always};
    AM_FontControl::getProperties(rows);
    rows.insert(rows.end(), {{"headerWidth", &headerWidth, 1, 400, 200, 1},
                             {"headerFontSize", &headerFontSize, 10, 50, 10, 1},
                             {"headerHeight", &headerHeight, 10, 70, 15, 1},
                             {"padding", &padding, 1, 30, 1, 1, nullptr, always},
                             {"headerTextVOffset", &headerTextVOffset, -30, 30, 0, 1, nullptr, always},
                             {"nameTextAlignment", &nameTextAlignment, 0, 2, 0, 1, nullptr, always},
                             {"headerTextAlignment", &headerTextAlignment, 0, 2, 0, 1, nullptr, always},
                             {"valueTextAlignment", &valueTextAlignment, 0, 2, 0, 1, nullptr, always},
                             {"gapYRow", &gapYRow, 1, 50, 5, 1},
                             {"gapXColumn", &gapXColumn, 1, 100, 10, 1},
                             {"rowHeightFactor", &rowHeightFactor, 1, 10, 1.2f, 0.1f},
                             {"propertyNameOffsetX", &propertyNameOffsetX, 1, 300, 10, 1},
                             {"valueWidth", &valueWidth, 1, 300, 100, 1},
                             {"propertyNameWidth", &propertyNameWidth, 1, 300, 100, 1},
                             {"scrollbarOffsetX", &scrollbarOffsetX, 0, 100, 0, 1},
                             {"scrollbarWidth", &scrollbarWidth, 1, 100, 15, 1},
                             {"expandButtonSizeFactor", &expandButtonSizeFactor, 0.1f, 1, 1, 0.1f},
                             {"scrollSpeed", &scrollSpeed, 1, 100, 10, 1},
                             {"showExpandButtons", &showExpandButtons, false},
                             {"showExpandButtons", &showExpandButtons, false, {"0", "1"}, always},
                             {"HLUnderscoreLength", &underscoreLength, 0, 300, 0, 1},
                             {"HLUnderscoreOffsetY", &underscoreOffsetY, -50, 50, 0, 1},
                             {"HLUnderscoreWidth", &underscoreWidth, 1, 10, 2, 0.1f}});
}

bool AM_View_PreferencesMenu::setProperty(std::string_view name, int id, std::string_view value) {
    // The base class is always asked first and its answer kept, so a property counts as known if
    // either of the two has taken it.
    const bool isKnown = AM_FontControl::setProperty(name, id, value);
    const std::string text(value);
    // The switch can also stand in the skin as a number. A text that doesn't start with one fails
    // in scanInt and leaves the field as the base class has set it.
    if (int number; name == "showExpandButtons" && AM_STD::scanInt(text.c_str(), &number) > 0)
        showExpandButtons = number != 0;
    return readNameProperty(name, text) || isKnown;
}

/// The properties that sort and name preferences.
bool AM_View_PreferencesMenu::readNameProperty(std::string_view name, const std::string& value) {
    const bool isGroup = name == "AddToGroupIgnoreList";
    if (isGroup || name == "AddToPreferenceIgnoreList") {
        (isGroup ? ignoredGroups : ignoredPreferences).push_back(value);
        return true;
    }
    const bool isValueName = name == "ValueDisplayName";
    if (!isValueName && name != "AddToGroup" && name != "PreferenceDisplayName")
        return false;

    // In "Sync:1->Internal" the colon is at 4: "Sync" is the preference and "1->Internal" the
    // renaming. The first colon counts, so a value may contain one but a preference may not. The
    // other properties get 0 here and never miss a colon.
    const size_t colon = isValueName ? value.find(':') : 0; // behind the preference that a value belongs to
    const char* const missing = colon == std::string::npos ? ":" : !Renaming(value).isValid ? "->" : nullptr;
    if (missing) {
        debugLog("AM_View_PreferencesMenu::setProperty no delimiter '%s' found, will ignore: %s", missing, value);
        return false;
    }
    const Renaming renaming(isValueName ? std::string_view(value).substr(colon + 1) : value);
    if (isValueName) {
        const std::string preference = cutName(value.substr(0, colon));
        // There is one entry for each pair of preference and value. A later line for the same pair
        // replaces the name, so the last one in the skin counts.
        const auto known = std::find_if(valueNames.begin(), valueNames.end(), [&](const ValueName& each) {
            return each.preference == preference && each.value == renaming.from;
        });
        if (known == valueNames.end())
            valueNames.push_back({preference, renaming.from, renaming.to});
        else
            known->name = renaming.to;
    } else if (name == "PreferenceDisplayName") {
        const auto known = std::find_if(displayNames.begin(), displayNames.end(),
                                        [&](const auto& each) { return each.first == renaming.from; });
        if (known == displayNames.end())
            displayNames.emplace_back(renaming.from, renaming.to);
        else
            known->second = renaming.to;
    } else {
        // For "Wires->Looks" the group Looks is looked up by its title and created at the end if
        // it is new. The groups thus stand in the order in which the skin first names them, which
        // is also the order in which they are shown.
        auto group = std::find_if(predefinedGroups.begin(), predefinedGroups.end(),
                                  [&](const Group& each) { return each.name == renaming.to; });
        if (group == predefinedGroups.end())
            group = predefinedGroups.insert(group, Group{renaming.to, {}});
        group->groupNames.push_back(renaming.from);
    }
    return true;
}

void AM_View_PreferencesMenu::copyPropertiesTo(AM_ViewControl& clone) {
    // The clone has to be of this class, as the cast does not check it. These lists have no rows
    // in getProperties and are therefore copied one by one; groups is left out, because
    // rebuildGroups makes it from them.
    auto& menu = static_cast<AM_View_PreferencesMenu&>(clone);
    menu.predefinedGroups = predefinedGroups;
    menu.displayNames = displayNames;
    menu.valueNames = valueNames;
    menu.ignoredGroups = ignoredGroups;
    menu.ignoredPreferences = ignoredPreferences;
}

void AM_View_PreferencesMenu::writeControl(std::string& skin) {
    updateLayout(); // the size follows from properties that can just have changed
    AM_FontControl::writeControl(skin);
}

void AM_View_PreferencesMenu::writeProperties(std::string& skin) {
    AM_FontControl::writeProperties(skin);
    PropertyWriter writer(skin, PropertyWriter::control, getName());
    // Goes through the skin's own groups and not the ones on show, so a group that was opened just
    // for a preference does not get into the skin. Each listed name becomes a line of its own, and
    // reading the lines in this order restores the order of the groups.
    for (const Group& group : predefinedGroups)
        for (const std::string& name : group.groupNames)
            writer.write("AddToGroup", name + "->" + group.name);
    for (const auto& [key, name] : displayNames)
        writer.write("PreferenceDisplayName", key + "->" + name);
    // Joins the parts with the same marks at which readNameProperty splits them: "Sync", "1" and
    // "Internal" become "Sync:1->Internal". Whoever changes one side has to change the other.
    for (const ValueName& each : valueNames)
        writer.write("ValueDisplayName", each.preference + ":" + each.value + "->" + each.name);
    for (const std::string& group : ignoredGroups)
        writer.write("AddToGroupIgnoreList", group);
    for (const std::string& key : ignoredPreferences)
        writer.write("AddToPreferenceIgnoreList", key);
}
