#pragma once

#include "editor/core/Menu.h"
#include "editor/core/Protocol.h"

#include <functional>
#include <string_view>

class ValueNames;
struct AM_ControlPort;
struct AM_ParamInfo;

/// A menu while it is filled. An entry says itself what it does:
///
///     menu.add("Value To CustomSnap", [this] { customSnap = value; });
///     menu.addCheck("align left", alignment == 0, [this] { alignment = 0; });
///     menu.addSwitch("vertical", vertical);
///
/// Only while the owner lives is it called. In edit mode the undo step is open already, and settingsChanged and redraw
/// follow by themselves. Whoever adds entries for a control gets its menu.
class ControlMenu {
public:
    ControlMenu(AM_ViewControl& owner, AM_Point point, int code = k_PlayMenu);

    void add(std::string_view text, std::function<void()> action, int menu = 0, unsigned flags = 0);
    void addCheck(std::string_view text, bool isChecked, std::function<void()> action, int menu = 0);
    void addSwitch(std::string_view text, bool& setting, int menu = 0); // a member of the owner
    void addChoices(std::string_view title, int& setting, const ValueNames& names, int menu = 0);
    void addValue(std::string_view text, const AM_ParamInfo& parameter, int value, bool isCurrent, int menu = 0);

    void addSeparator(int menu = 0);
    int addSubMenu(std::string_view text, int menu = 0);
    /// The converters that a port can have.
    void addValueToString(AM_ControlPort& port, std::string_view title = "Value To String");
    /// A sub-menu of the controls that answer the message: those that the reference can lead to.
    template <class Control>
    void addControls(std::string_view title, int message, ControlRef<Control>& reference, const char* typeName = {}) {
        addControls(
            title, message, reference.get(), [&reference](AM_ViewControl* chosen) { reference = chosen; }, typeName);
    }
    void addControls(std::string_view title, int message, const AM_ViewControl* current,
                     std::function<void(AM_ViewControl*)> attach, const char* typeName = {});

    void add(AM_MenuItem item) { popup.addItem(std::move(item)); }
    AM_Point getPoint() const { return popup.point; } // where the owner was pressed
    void needClick() { popup.needsClick = true; }
    void whenClosed(std::function<void()> closed) { popup.closed = std::move(closed); }
    bool show(); // what mouseDown answers

private:
    AM_ViewControl& owner;
    PopupMenu popup;
};

/// What most controls offer at a secondary press: their parameters, and to assign controllers. Answers as show does.
bool showParameterMenu(AM_ViewControl& control, AM_Point point);

/// The data of AM_Message_ListPanes and its like: whoever fits offers itself.
struct AM_AttachRequest {
    ControlMenu& menu;
    int subMenu;
    const AM_ViewControl* current; // attached already, or null
    std::function<void(AM_ViewControl*)> attach;
    const char* typeName; // of AM_Message_ListControlsOfType

    void offer(AM_ViewControl& control) const;
};

/// The data of AM_Message_ListColours and AM_Message_ListPorts: what a slot or a listener port can have.
struct SlotMenu {
    ControlMenu& menu;
    int subMenu; // for colours, the two behind it are for the built-in ones and for the skin's defaults
    int slot;
};
