#pragma once

#include "storage/FilePath.h"

#include <array>
#include <atomic>
#include <memory>
#include <string>
#include <vector>

/// A preset that a MIDI program change selects. Its values are kept, so that nobody reads a file then.
struct AM_MidiProgram {
    std::string name; // "1:0 Cello"
    int bank;         // 0 the folder of the programs itself, then its folders in their order
    int program;
    std::vector<char> values; // as AM_ParameterInterface::getParameterList gives them
};

struct AM_MidiProgramList {
    std::vector<AM_FilePath> folder; // what lies in the folder of the programs
    std::vector<AM_MidiProgram> programs;
    std::array<int, 6> textSizes{}; // room for author, description and so on, as setTextBufferSizes takes it
};

/// The list that audio threads look into while another thread may put a new one in its place.
class AM_MidiProgramTable {
public:
    ~AM_MidiProgramTable() { replace(nullptr); }

    /// Holds the current list, if there is one, while it lives.
    class Reader {
    public:
        explicit Reader(AM_MidiProgramTable& table) : table(table) {
            ++table.readers;
            list = table.current;
        }
        ~Reader() { --table.readers; }
        Reader(const Reader&) = delete;
        Reader& operator=(const Reader&) = delete;

        const AM_MidiProgramList* list;

    private:
        AM_MidiProgramTable& table;
    };

    void replace(std::unique_ptr<const AM_MidiProgramList> list);

private:
    std::atomic<const AM_MidiProgramList*> current{nullptr};
    std::atomic<int> readers{0};
};
