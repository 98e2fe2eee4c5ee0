#pragma once

#include "circuit/AudioObject.h"
#include "parameters/StateScope.h"

#include <string>
#include <vector>

/// What a text is read as.
enum AM_SettingMode : int {
    k_Setting_Preset = 0,
    k_Setting_HostProject = 1, // a state, while the host loads its project
    k_Setting_Module = 2,      // a preset of one module
};

/// Who receives value changes and states from the engine; in this product the parameter manager.
class AM_ParameterInterface : public AM_AudioObject {
public:
    using AM_AudioObject::AM_AudioObject;

    virtual void setParameterByIndex(int index, float value, float sampleRate, bool immediate) = 0;
    virtual void setParameterValueComplex(int index, const void* data, int length) = 0;
    /// header: first line, null for none
    virtual std::string getStateText(const char* header, const AM_StateScope& scope) = 0;
    /// mode: AM_SettingMode. False for a text that is no preset.
    virtual bool readSetting(const char* text, int size, int mode, const AM_StateScope& scope) = 0;
    virtual std::vector<char> getParameterList() = 0;
    virtual void applyParameterList(const std::vector<char>& list) = 0;
};

/// Hears of every parameter whose value changed inside the engine.
class AM_ParameterChangeListener {
public:
    virtual ~AM_ParameterChangeListener() = default;
    virtual void reportParameterChange(int index, float value) = 0; // on the audio thread
};
