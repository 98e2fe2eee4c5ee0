#pragma once

#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"

#include <set>

/// Saves presets of one folder again in another format. It has an engine of its own, so that nothing which the player
/// hears, has locked or automates gets into them, and none of them into his song.
class PresetConversion final : EditorHost {
public:
    PresetConversion(std::unique_ptr<AM_AudioMan> engine, std::vector<AM_String> files, int format);
    ~PresetConversion();

    bool isDone() const { return next == files.size(); }
    void convertNext();
    int getTotal() const { return static_cast<int>(files.size()); }
    int getPosition() const { return static_cast<int>(next); }
    int getCount() const { return count; } // of those that are saved
    int getFormat() const { return view.getSaveFormat(); }
    AM_View_Interface& getView() { return view; }

private:
    bool convert(const AM_File& file);

    // --- EditorHost
    AM_AudioMan* getAudioMan() override { return engine.get(); }
    ChangeMarks* getChangeMarks() override { return nullptr; }
    std::unique_ptr<AM_AudioMan> createEngine() override { return nullptr; }
    void beginEdit(int) override {}
    void setParameterAutomated(int, float) override {}
    void endEdit(int) override {}
    void resize(int, int) override {}

    std::unique_ptr<AM_AudioMan> engine;
    AM_View_Interface view;
    std::vector<AM_String> files;
    std::set<std::string> taken; // by these files and the new ones
    size_t next = 0;
    int count = 0;
};
