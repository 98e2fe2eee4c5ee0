#pragma once

#include "script/KeyWordMan.h"

class AM_ParaMan;

/// Gives scripts the modules and parameters of an engine by name: "LFO1.Rate", "Voice[2].Pan.max", "Global.numModules".
class ParamKeyWords final : public KeyWordMan {
public:
    explicit ParamKeyWords(AM_ParaMan& paraMan) : paraMan(paraMan) {}

    AMM_ObjectProperty* getObjectAccessor(const std::string& name) override;
    AM_AudioObjectMethod* getObjectArray(const std::string& name) override;
    int getTextPosition() override;
    void setTextPosition(int position) override;
    bool getValue(const std::string& name, float& value) override;
    bool setValue(const std::string& name, float value) override;
    int callMethod(const std::string& name, std::span<const float> arguments) override;

private:
    AM_ParaMan& paraMan;
};
