/*
 * Provides the engine on which the parameter and preset tests run. Test modules made of nothing
 * but parameter descriptions and storage are added below the root, behind the parameter manager;
 * start() then collects objects and names from the host and lets the manager build its parameter
 * table. From then on the engine's overrides answer by way of the manager, and the short helpers
 * find parameters by module id and short name. The order is fixed: construct, add the modules,
 * start, then use the helpers.
 */
#pragma once

#include "model/FindParameter.h"
#include "parameters/ParaMan.h"
#include "support/SmallEngine.h"

#include <map>

/// A module that only has parameters. Text and data parameters keep their bytes here, the others their number.
class TestModule final : public AM_AudioObject {
public:
    // infos is declared before cells and so is filled first; cells can take its size from it
    // although the argument has been moved away.
    TestModule(AM_EngineServices* owner, const char* name, std::vector<AM_ParamInfo> parameters, int modOutputs = 0)
        : AM_AudioObject(owner, name), infos(std::move(parameters)), cells(infos.size()) {
        // Text and data get their full capacity at once, other kinds four bytes for one float.
        // Since getParameterPointer() hands out addresses inside these buffers, a cell must not
        // grow later.
        for (std::size_t i = 0; i < infos.size(); ++i)
            cells[i].resize(infos[i].kind() == AM_Param_Complex ? infos[i].capacity() : 4);
        configure(0, static_cast<int>(infos.size()), 1, modOutputs, modOutputs);
    }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 4; }
    AM_ParamInfo* getParameterInfo(int index) override { return &infos[index]; }
    void* getParameterPointer(int index) override { return cells[index].data(); }
    // Looking up an index without names creates an empty list in the map, so the answer is a count
    // of 0.
    int getParameterValueNames(int index, const AM_ValueName*& names) override {
        names = valueNames[index].data();
        return static_cast<int>(valueNames[index].size());
    }
    void getModulationOutputName(int output, AM_ModSourceRecord& record) override {
        record.set(output ? "KeyFollow" : "ADSR1", AM_ParamFlag_SecondaryList);
    }
    // Notes the revision and still passes each message on, because the base class has its own work
    // to do with them.
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
        if (message == AM_Message_PresetRevision)
            revision = value;
        AM_AudioObject::receiveMessage(sender, message, value, data);
    }
    // The callback may itself read another preset, so this can be entered again before it returns.
    void parameterChanged(int, float&, float) override {
        if (onChange)
            onChange();
    }
    bool isActive() override { return active; }

    // Pointers to these elements are given out, so the list has to keep its size after
    // construction.
    std::vector<AM_ParamInfo> infos;
    std::vector<std::vector<char>> cells;
    std::map<int, std::vector<AM_ValueName>> valueNames;
    std::function<void()> onChange; // of parameters that notify
    bool active = true;
    int revision = -1;
};

/// A small engine whose parameters live in a parameter manager.
class PresetEngine : public SmallEngine {
public:
    // The manager is added here, ahead of the modules from add(); setupParameters() relies on that
    // order. The plugin name is what states carry in their #AM line.
    explicit PresetEngine(int xyAxes = 0, int xyTargets = 0, int matrixSlots = 0) : SmallEngine(2, matrixSlots) {
        std::strcpy(description.pluginName, "Quillane");
        root.addChild(paraMan = new AM_ParaMan(this, xyAxes, xyTargets, matrixSlots));
    }

    TestModule* add(const char* name, std::vector<AM_ParamInfo> parameters, int modOutputs = 0) {
        auto* module = new TestModule(this, name, std::move(parameters), modOutputs);
        root.addChild(module);
        return module;
    }
    // The base class starts first, as the object count is taken from the host afterwards. Both
    // tables need their final size before the broadcasts fill them, and the context must point to
    // the objects before the manager builds its parameters.
    void start() {
        SmallEngine::start();
        const int count = host.getCount();
        objects.resize(count);
        names.resize(count);
        host.broadcast(nullptr, 0, AM_Message_FillObjects, 0, objects.data());
        host.broadcast(nullptr, 0, AM_Message_FillNames, 0, names.data());
        context.objectTable = objects.data();
        context.objectCount = count;
        paraMan->buildParamsInfo(context);
    }

    // Throws on a misspelt name, so a test stops with that name in the message. The reference is
    // to the live description, which tests use to switch flags such as the lock.
    AM_ParamInfo& info(const char* module, const char* parameter) {
        AM_ParamInfo* found = ::findParameter(*this, module, parameter);
        if (!found)
            throw std::runtime_error(std::string("no parameter ") + module + ":" + parameter);
        return *found;
    }
    float get(const char* module, const char* parameter) {
        return paraMan->getParamValue(info(module, parameter).ParamID, false);
    }
    // Sets the value at once. The glide test calls setParam() itself with false at the end and
    // finds the cell still on its way.
    void set(const char* module, const char* parameter, float value) {
        paraMan->setParam(info(module, parameter).ParamID, value, 44100, true);
    }
    // For text and data parameters only: others yield a null pointer, from which no string can be
    // made.
    std::string getText(const char* module, const char* parameter) {
        return static_cast<char*>(getParameterText(info(module, parameter).ParamID));
    }
    // The size includes the terminating zero, so 4 letters are passed as 5 bytes.
    void setText(const char* module, const char* parameter, const std::string& text) {
        paraMan->setParameterValueComplex(info(module, parameter).ParamID, text.c_str(),
                                          static_cast<int>(text.size()) + 1);
    }
    // Here the size leaves the terminating zero out, so the reader has to stop by the count.
    void read(const std::string& text, int mode = k_Setting_Preset) {
        paraMan->readSetting(text.data(), static_cast<int>(text.size()), mode);
    }

    // Until start() has filled the object table, the base class answers.
    AM_ParamInfo* getParameterInfo(int index, bool mapped) override {
        if (objects.empty())
            return SmallEngine::getParameterInfo(index, mapped);
        return paraMan->getInfo(mapped ? paraMan->mapIndex(index) : index);
    }
    int getNumParameters(bool mapped) override {
        return mapped ? paraMan->getNumAutomatable() : SmallEngine::getNumParameters(false);
    }
    // A mapped index counts automatable parameters and is translated first; an unmapped one is
    // used as it is.
    void setParameterValue(int index, float value, bool mapped) override {
        paraMan->setParameterByIndex(mapped ? paraMan->mapIndex(index) : index, value, 44100, false);
    }
    float getParameterValue(int index, bool mapped) override { return paraMan->getParamValue(index, mapped); }
    void* getParameterText(int index) override {
        const AM_ParamInfo* info = paraMan->getInfo(index);
        if (!info || info->kind() != AM_Param_Complex)
            return nullptr;
        AM_AudioObject* module = objects[info->moduleIndex];
        // A module may have no cell for the parameter, in which case its getParameterData() is
        // asked.
        void* cell = module->getParameterPointer(info->indexInModule);
        return cell ? cell : module->getParameterData(info->indexInModule);
    }
    AM_AudioObject* getModuleObject(int index) override { return objects[index]; }
    int getNumModules() override { return static_cast<int>(names.size()); }
    // Gives null for an index outside the table.
    AM_ObjectNameRecord* getModule(int index) override {
        return index >= 0 && index < getNumModules() ? &names[index] : nullptr;
    }
    // Modules up to and including the manager lose the flag; those from add() have higher indexes
    // and keep theirs.
    void setupParameters() override { // only the test's own modules show in the host
        for (int i = 0; i < paraMan->getNumParams(); ++i)
            if (paraMan->getInfo(i)->moduleIndex <= paraMan->getObjectIndex())
                paraMan->getInfo(i)->flags &= ~AM_ParamFlag_Automatable;
    }
    // Recorded as pairs, so a test can tell whether reading a preset reached the host at all.
    void callHostCallback(int type, int value) override { hostCalls.emplace_back(type, value); }

    AM_ParaMan* paraMan;
    std::vector<std::pair<int, int>> hostCalls;

private:
    std::vector<AM_AudioObject*> objects;
    std::vector<AM_ObjectNameRecord> names;
};
