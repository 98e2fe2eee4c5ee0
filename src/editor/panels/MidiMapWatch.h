#pragma once

class AM_ViewMan;

/// Keeps the editor's copy of the MIDI assignments as the engine has last written them.
class MidiMapWatch {
public:
    /// Reads them anew when they have changed, which it answers.
    bool update(AM_ViewMan& viewMan);
    /// The same for a message of the engine. Other messages change nothing.
    bool update(AM_ViewMan& viewMan, const char* subject, const char* text);

private:
    bool update(AM_ViewMan& viewMan, int writeCount);

    int lastWriteCount = -1;
};
