#pragma once

#include "editor/core/Menu.h"
#include "editor/core/Protocol.h"

#include <string_view>

class AM_ViewControl;
class AM_ViewMan;
struct AM_ControlPort;

/// A menu while a control fills it. Its items are commands of the control's own, told apart by an index; the choice
/// comes to handleMenuCommand.
class ControlMenu {
public:
    static constexpr int own = 5; // the kind of such a command, in its lower half

    /// The control's menu of edit mode, headed by its name; with `open` false its items join one that is open.
    ControlMenu(AM_ViewControl& owner, AM_Point point, bool open);
    /// A menu of play mode.
    ControlMenu(AM_ViewControl& owner, AM_Point point);

    int add(std::string_view text, int index, int menu = 0, int kind = own, void* data = nullptr);
    int addCheck(std::string_view text, int index, bool isChecked, int menu = 0, int kind = own, void* data = nullptr);
    void addSeparator(int menu = 0);
    int addSubMenu(std::string_view text, int menu = 0);
    /// The converters that a port can have. Their command is kind 16 with this index.
    void addValueToString(AM_ControlPort& port, int index = 0, std::string_view title = "Value To String");

    bool show(); // what buildContextMenu and mouseDown answer

    static int getKind(const AM_MenuItem& item) { return item.command & 0xFFFF; }
    static int getIndex(const AM_MenuItem& item) { return static_cast<int>(static_cast<unsigned>(item.command) >> 16); }

private:
    AM_ViewMan& viewMan;
    bool open;
};
