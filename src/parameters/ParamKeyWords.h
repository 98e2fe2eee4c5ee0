#pragma once

#include "script/KeyWordMan.h"

class AM_EngineServices;
class AM_ParaMan;

/// Gives scripts the modules and parameters of an engine under dotted names, which hold long names without blanks:
///     LFO1.Rate             a parameter
///     LFO1.FreqMod.Dpt      the parameter "FreqMod Dpt"
///     LFO1.Rate.max         one of its properties: type, id, min, max, moduleID, modSource
///     LFO[2].Rate           modules and parameters that end in a number, counted from 1
///     LFO1.active           a module's id, active and numParameters
///     Module[3].id, LFO1.Parameter[2], Global.Parameter[7]: by number, counted from 0
///     Global.numModules, Global.numParameters
class ParamKeyWords final : public KeyWordMan {
public:
    ParamKeyWords(AM_ParaMan& paraMan, AM_EngineServices& engine) : paraMan(paraMan), engine(engine) {}

    AMM_ObjectProperty* getObjectAccessor(const std::string& name) override;
    AM_AudioObjectMethod* getObjectArray(const std::string& name) override;
    int getTextPosition() override;
    void setTextPosition(int position) override;
    bool getValue(const std::string& name, float& value) override;
    bool setValue(const std::string& name, float value) override;
    int callMethod(const std::string& name, std::span<const float> arguments) override;

private:
    int split(const std::string& name);
    std::vector<int> findModules(const std::string& part);
    std::unique_ptr<AMM_ObjectProperty> createProperty(int numParts);
    std::unique_ptr<AMM_ObjectProperty> createGlobalProperty(int numParts, int thirdKind);
    std::unique_ptr<AMM_ObjectProperty> createParamProperty(const std::vector<int>& modules, const std::string& part,
                                                            const std::string& subPart, int kind);
    int findParameter(int module, const std::string& part);
    bool getModulator(const std::string& part, int numParts, float& value);

    AM_ParaMan& paraMan;
    AM_EngineServices& engine;
};
