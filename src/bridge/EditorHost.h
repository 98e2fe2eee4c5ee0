#pragma once

#include <memory>
#include <string>

class AM_AudioMan;
class ChangeMarks;

/// The plug-in around an open editor: the engine, and the way to the host. Parameters have the numbers that the host
/// gives them (AM_ParamInfo::automationIndex) and values from 0 to 1.
class EditorHost {
public:
    virtual AM_AudioMan* getAudioMan() = 0;    // null when the engine is out of reach
    virtual ChangeMarks* getChangeMarks() = 0; // null when nobody else changes anything
    /// Another engine of the product, for work on presets that nobody hears. It still has to be initialised.
    virtual std::unique_ptr<AM_AudioMan> createEngine() = 0;

    virtual void beginEdit(int parameter) = 0;
    virtual void setParameterAutomated(int parameter, float value) = 0;
    virtual void endEdit(int parameter) = 0;
    virtual void resize(int width, int height) = 0; // pixels

    virtual std::string getProgramName() { return {}; } // empty where hosts name no programs
    virtual void storeProgramName(const char* name) {}

protected:
    ~EditorHost() = default;
};
