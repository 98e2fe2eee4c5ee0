/*
 * Reloads the editor's MIDI assignments when the count of file writes, asked for directly or
 * parsed from a message, differs from the one last seen.
 */
#include "editor/panels/MidiMapWatch.h"

#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "storage/MidiAssignMap.h"

#include <string_view>

bool MidiMapWatch::update(AM_ViewMan& viewMan) {
    return update(viewMan, MidiAssignMap::getFileWriteCount());
}

bool MidiMapWatch::update(AM_ViewMan& viewMan, const char* subject, const char* text) {
    if (std::string_view(subject) != "MIDI_ASSIGN_MAP_CHANGED")
        return false;
    int writeCount = 0;
    if (AM_STD::scanInt(text, &writeCount) > 0)
        return update(viewMan, writeCount);
    AM_STD::debugLog("format error.. will not do anything");
    return false;
}

bool MidiMapWatch::update(AM_ViewMan& viewMan, int writeCount) {
    if (writeCount == lastWriteCount)
        return false;
    // A lower count differs too. The initial -1 lets even a first count of 0 load.
    lastWriteCount = writeCount;
    viewMan.loadMidiAssignMap();
    return true;
}
