#pragma once

#include "storage/FilePath.h"

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

class AM_Filesystem;
class AM_IParameterProvider;
class SaveReport;

/// What a controller does. The assignment file has their names.
enum AM_MidiMode : uint8_t {
    AM_MidiMode_None,
    AM_MidiMode_Normal,
    AM_MidiMode_Integer,
    AM_MidiMode_Fine,
    AM_MidiMode_Octaves,
    AM_MidiMode_Semitone,
    AM_MidiMode_Selected, // drives the parameter touched last, in whole steps
    AM_MidiMode_FineSelected,
    AM_MidiMode_Page,
    AM_MidiMode_PageUpDown,
    AM_MidiMode_PageLeftRight,
    AM_MidiMode_PageLeft, // this one and the following turn to a neighbour of the current page
    AM_MidiMode_PageRight,
    AM_MidiMode_PageUp,
    AM_MidiMode_PageDown,
    k_NumMidiModes
};

/// What a controller sends: steps, counted from 0 or from 64, or positions.
enum AM_MidiControllerType : uint8_t {
    AM_MidiType_Encoder127,
    AM_MidiType_Encoder64,
    AM_MidiType_Continuous7bit,
    AM_MidiType_Continuous14bit, // its low half comes as the controller 32 numbers up
    k_NumMidiControllerTypes
};

struct AM_MidiAssign {
    uint8_t channel = 0; // 0 any, else the MIDI channel + 1
    uint8_t controller = 0;
    AM_MidiMode mode = AM_MidiMode_None;
    AM_MidiControllerType type = AM_MidiType_Encoder127;
    uint8_t page = 0;       // 0 none
    bool pageBound = false; // works on its page only; else it turns to that page first
    int32_t parameter = -1; // -1 none

    bool operator==(const AM_MidiAssign&) const = default;
};

/// A page of the editor and its neighbours; 0 is no page.
struct AM_MidiPage {
    char name[24] = "";
    uint8_t id = 0, left = 0, right = 0, up = 0, down = 0;
};

/// Which MIDI controllers drive which parameters of a product. Any thread may use it, but the audio thread would have
/// to wait: engines give it a copy.
class MidiAssignMap {
public:
    static constexpr int maxAssigns = 1023;
    static constexpr int maxPages = 127;

    static std::span<const char* const> getModeNames(); // by AM_MidiMode
    static std::span<const char* const> getTypeNames(); // by AM_MidiControllerType

    int getNumberOfMIDIassigns();
    int getNumberOfPages();
    std::vector<AM_MidiAssign> getAssigns();
    std::vector<AM_MidiPage> getPages();
    /// The parameter's first assignment that isn't of a "selected" mode.
    std::optional<AM_MidiAssign> findAssignByParameter(int parameter);
    int getRevision() const { return revision; } // grows with every change

    void setNumberOfMIDIassigns(int count);
    bool addAssign(const AM_MidiAssign& assign);   // false when there are too many
    void learnAssign(const AM_MidiAssign& assign); // nothing when it is there already
    bool replaceAssign(int index, const AM_MidiAssign& assign);
    bool removeAssign(int index);
    void removeAssignsOfParameter(int parameter);

    // The file: a heading, a line per page, a line per assignment. Whatever else somebody has written there stays.
    //     Page1:Main, 0, 2, 0, 0
    //     1:74=VCF0:Cut, normal, 0, Continuous7bit, No //Filter1:Cutoff
    static AM_FilePath getFilePath(const char* maker, const char* product);
    static std::string formatAssign(const AM_MidiAssign& assign, AM_IParameterProvider& provider);
    static bool parseLine(const char* line, AM_MidiAssign& assign, AM_IParameterProvider& provider);
    void parseText(const char* text, AM_IParameterProvider& provider);
    bool readFile(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider);
    /// Takes over what others have changed in the file since it was last read or written here.
    void updateFromFile(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider);
    bool isSaved(); // nothing has changed here since then
    /// Updates first. When it returns false the old file is still there.
    bool writeFile(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider,
                   SaveReport* report = nullptr);
    static int getFileWriteCount(); // of all maps in this process, failed ones too: the table is another one either way

    void copyFrom(MidiAssignMap& other);

private:
    bool append(const AM_MidiAssign& assign);
    void merge(const MidiAssignMap& file);
    std::string format(const std::string& oldText, const MidiAssignMap& file, AM_IParameterProvider& provider) const;

    std::mutex lock;
    std::vector<AM_MidiAssign> assigns;
    std::vector<AM_MidiAssign> savedAssigns; // as the file was last read or written
    std::vector<AM_MidiPage> pages;
    std::atomic<int> revision{0};
};
