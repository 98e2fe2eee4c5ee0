/*
 * Provides a small but complete plug-in for tests, with files of its own. ProductFolders makes a
 * sandbox with a fresh product name, and Product takes that name, sets up its file system there
 * and runs a single Knobs module. Make the folders first and write any preset or preference files
 * before building a Product, since it may read them during init. The helpers of Product act as the
 * host, the MIDI keyboard or the editor would.
 */
#pragma once

#include "engine/InterCom.h"
#include "engine/PreferencesAudio.h"
#include "engine/TickedEngine.h"
#include "foundation/Format.h"
#include "support/Sandbox.h"

#include <string>
#include <vector>

/// A module with a parameter for each kind of range.
class Knobs final : public AM_AudioObject {
public:
    // The 5 is the number of parameters and has to match the table in getParameterInfo.
    explicit Knobs(AM_EngineServices* owner) : AM_AudioObject(owner, "Mod: Module One") { configure(0, 5, 1, 0, 0); }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int index) override {
        // Static, so all instances share the entries. The index is not checked and must be 0 to 4.
        static AM_ParamInfo infos[] = {{"Unit", "Unit", 1, 0, 1, 0},
                                       {"Wide", "Wide", 1, 0, 1000, 0},
                                       {"Step", "Step", 0, 0, 3, 0},
                                       {"Pitch", "Pitch", 1, -24, 24, 0},
                                       {"Fixed", "Fixed", 1, 5, 5, 5}};
        return &infos[index];
    }
    // Step is a whole number and lives outside the float array. values[2] is skipped, which keeps
    // the other indexes in line with the table.
    void* getParameterPointer(int index) override { return index == 2 ? static_cast<void*>(&step) : &values[index]; }

    float values[5] = {};
    int32_t step = 0;
};

/// A data folder in which each test's product finds its files, and nothing else.
struct ProductFolders : Sandbox {
    // Declared before the paths, which are built from it. The first folders of a process get
    // "Synth1".
    const std::string name = "Synth" + std::to_string(++count); // what products share lives as long as the process
    const std::string data = "plugin/Quillane.data/";
    const std::string presets = data + "Presets/" + name + "/";
    const std::string assignFile = data + "Support/com.orvi." + name + ".midiassign.txt";

    ProductFolders() { std::filesystem::create_directories(path / data); }

    /// A preset that sets Mod:Unit.
    void writePreset(const std::string& file, const std::string& value) const {
        // The #AM line names the product the preset belongs to. Files ending in fxp get 60 blanks
        // ahead of the text.
        write(presets + file,
              (file.ends_with("fxp") ? std::string(60, ' ') : "") + "#AM=" + name + "\n#cm=Mod\nUnit=" + value + "\n");
    }

    static inline int count = 0;
};

class Product final : public TickedEngine {
public:
    explicit Product(const ProductFolders& folders) : TickedEngine(nullptr, 2, 0) {
        // Cuts off "Synth" and keeps the number, so "Synth12" registers as 1012. Products on the
        // same folders share that number.
        registerInstance(1000 + std::stoi(folders.name.substr(5)));
        // Set before createFilesystem and init, because the paths in ProductFolders contain this
        // name.
        AM_STD::sprintv(pluginDescription.pluginName, "%s", folders.name);
        createFilesystem();
        init();
        // Installed after init, so changedParameters starts empty and does not list what happens
        // during construction.
        setHostCallback([](int type, int value, void* self) { static_cast<Product*>(self)->hear(type, value); }, this);
    }
    ~Product() override {
        // The timer stops and the callback is removed while the object is still whole, so neither
        // can reach it during the base destructor.
        stopTimer();
        setHostCallback(nullptr, nullptr);
    }
    void createModules() override { addToMainLoop(new Knobs(this)); }
    std::string describeFeatures() override { return features; }

    float get(const char* parameter, const char* module = "Mod") {
        return getParameterValue(getParameterIndex(module, parameter), false);
    }
    std::string getText(const char* parameter) {
        return static_cast<const char*>(getParameterText(getParameterIndex("PCore", parameter)));
    }
    void set(const char* parameter, float value, const char* module = "Mod") {
        setParameterValue(getParameterIndex(module, parameter), value, false);
    }
    // The channel comes last here but first in processMidiController.
    void turn(int controller, int value, int channel = 0) { processMidiController(channel, controller, value, 0); }

    // As an editor does it
    void send(const std::string& message) {
        // The size includes the closing zero.
        setParameterText(getParameterIndex("iCom", "iMSG"), message.c_str(), static_cast<int>(message.size()) + 1);
    }
    std::string fetch() {
        // Null means that no message is waiting and becomes an empty string.
        const void* text = getParameterText(getParameterIndex("iCom", "iMSGt"));
        return text ? static_cast<const char*>(text) : "";
    }
    void learn(const char* parameter) {
        // The command is two integers, the parameter's index and a 1, and its size is passed in
        // bytes.
        const int32_t command[2] = {getParameterIndex("Mod", parameter), 1};
        setParameterText(getParameterIndex("PCore", "MidiC"), command, sizeof command);
    }

    std::vector<int> changedParameters; // that the host heard of
    std::string features;

private:
    void hear(int type, int value) {
        // Only calls of type 1 carry a parameter index; the others are left out.
        if (type == 1)
            changedParameters.push_back(value);
    }
};
