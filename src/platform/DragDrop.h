#pragma once

#include <string>
#include <string_view>

/// What can be dragged between editors, and between an editor and other programs.
enum AM_DragDropType : int {
    AM_DragDropType_None = -1, // the drag has left the window
    AM_DragDropType_Unknown,
    AM_DragDropType_PresetFile, // paths, one a line
    AM_DragDropType_MidiFile,   // the content of a MIDI file
    AM_DragDropType_Text,
    Num_AM_DragDropTypes,
};

/// The name under which programs know data of this type.
const char* getDragDropFormat(int type);

/// Drags that begin in a window. What is dropped on it arrives at its WindowClient.
class DragDrop {
public:
    virtual ~DragDrop() = default;

    /// Call it while a button is held: the drag lasts until its release. Returns at once; WindowClient::dragFinished
    /// tells the end. `file` is the path of a file with the same content, offered to other programs; or empty. No other
    /// window hears of the drag before the pointer has moved 5 pixels.
    virtual void doDragDrop(AM_DragDropType type, std::string_view data, const std::string& file) = 0;
    virtual bool isDragging() const = 0;
    virtual void cancel() = 0;
};
