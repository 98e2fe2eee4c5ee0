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

/// Commands that every control knows. Bits 16 and up carry an index.
enum AM_MenuCommand : int {
    AM_EditMenuCmd_CreateControl = 1,
    AM_EditMenuCmd_RenameControl = 2,
    AM_EditMenuCmd_CreateForModule = 3,
    AM_EditMenuCmd_SetGraphic = 4,
    AM_EditMenuCmd_RootView = 5,
    AM_EditMenuCmd_ConnectParameter = 6,
    AM_EditMenuCmd_SelectModule = 7,
    AM_EditMenuCmd_SelectChildren = 8,
    AM_EditMenuCmd_Lock = 11,
    AM_EditMenuCmd_Order = 12, // index 0 to the front, 1 to the back
    AM_EditMenuCmd_SelectLayer = 13,
    AM_EditMenuCmd_CreateLayer = 14,
    AM_EditMenuCmd_LayerMask = 15,
    AM_EditMenuCmd_AttachPane = 16,
    AM_EditMenuCmd_SetColour = 18,
    AM_EditMenuCmd_SetListener = 20,
    AM_EditMenuCmd_SizeToFit = 21,
    AM_EditMenuCmd_ReassignChildren = 22,
    AM_MenuCmd_AssignSource = 24, // port in bits 24-31, source in bits 16-23
    AM_MenuCmd_SetParameter = 25,
    AM_MenuCmd_MidiLearn = 26,
    AM_MenuCmd_MidiUnlearn = 27,
    AM_MenuCmd_LockParameters = 28,
    AM_MenuCmd_WheelRaster = 29,
};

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
