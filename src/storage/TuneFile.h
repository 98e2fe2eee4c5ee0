#pragma once

/// The pitch of each MIDI note in semitones, as a tuning text in the AnaMark format ("tun") sets it.
class AM_TuneFile {
public:
    AM_TuneFile(); // every note where it is
    AM_TuneFile(const char* extension, const char* content);

    static bool isExtensionSupported(const char* extension);

    /// Changes only the notes that the text names.
    void parse(const char* extension, const char* content);
    float getTargetNote(int note) const;
    bool isEmpty() const { return numNotes == 0; } // no text has named a note

private:
    void parseSection(const char* content);

    float targets[128];
    int numNotes = 0;
};
