#pragma once

/// Numbers that controls, menus and the view manager share. Skins and stored commands hold some of them.

/// What a control's flag word says.
enum AM_ControlFlag : unsigned {
    AM_Control_DragMove = 0x1, // which edges a drag in edit mode takes along
    AM_Control_DragLeft = 0x2,
    AM_Control_DragTop = 0x4,
    AM_Control_DragRight = 0x8,
    AM_Control_DragBottom = 0x10,
    AM_Control_DragMask = 0x1F,
    AM_Control_EditMode = 0x10000,
    AM_Control_Locked = 0x20000,      // against editing
    AM_Control_NoLockEntry = 0x40000, // its menu doesn't offer to lock it
    AM_Control_MoveOnly = 0x80000,    // no handles to resize it
    AM_Control_Selected = 0x100000,
    AM_Control_GroupMember = 0x200000,  // selected along with the pane around it
    AM_Control_PressInEdit = 0x800000,  // gets presses in edit mode too
    AM_Control_Disposed = 0x1000000,    // deleted, and held by an undo step
    AM_Control_HiddenInEdit = 0x2000000 // left out by drawing and hit tests that ask for it
};

/// Menu codes: which of its menus a command comes back to a control from.
constexpr int k_PlayMenu = 0;
constexpr int k_EditMenu = 0x7FFFFFFF;

/// The tag of a text entry for a control's name.
constexpr int AM_EditMenuCmd_RenameControl = 2;

/// Keys as controls get them: printable characters are themselves.
enum AM_Key : int {
    AM_Key_Back = 8,
    AM_Key_Tab = 9,
    AM_Key_Enter = 13,
    AM_Key_Escape = 27,
    AM_Key_Left = 28,
    AM_Key_Right = 29,
    AM_Key_Up = 30,
    AM_Key_Down = 31,
};

/// Four letters as one number, the first letter highest: commands of buttons and menus.
constexpr int fourCharacters(const char (&text)[5]) {
    return static_cast<unsigned char>(text[0]) << 24 | static_cast<unsigned char>(text[1]) << 16 |
           static_cast<unsigned char>(text[2]) << 8 | static_cast<unsigned char>(text[3]);
}
