/*
 * Turns dotted names into modules, parameters and their properties, in two ways. For scripts,
 * getObjectAccessor and getObjectArray look a name up once and leave a keyword object behind,
 * which finds its record again from the current indexes at each access. For direct access,
 * getValue, setValue and callMethod look the name up on each call. Both ways start with split,
 * which writes the parts into the shared nameParts, so a method has to finish with the parts of
 * one name before another name is split. Record data and values stay in paraMan, and the objects
 * hold references to it or to the engine.
 */
#include "parameters/ParamKeyWords.h"

#include "circuit/EngineServices.h"
#include "foundation/Log.h"
#include "parameters/ParaMan.h"
#include "script/ScriptMath.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

using AM_STD::debugLog;

namespace {

// The highest number that findModules tries after a module name.
constexpr int k_MaxModules = 8;
// The limit for counting a series, which also bounds the search loops in createParamProperty.
constexpr int k_MaxSeries = 255;

// The order is that of the words in findKind, and k_NumKinds gives the size of that table, so a
// new kind needs its word at the same place.
enum PropertyKind { k_Value, k_Type, k_ID, k_Min, k_Max, k_ModuleID, k_ModSource, k_NumKinds, k_NoKind = -1 };

// The search starts behind k_Value because no word stands for the plain value. An unknown word
// gives k_NoKind, which createProperty uses to tell a property from the second half of a parameter
// name.
PropertyKind findKind(const std::string& word) {
    static constexpr const char* words[k_NumKinds] = {"", "type", "id", "min", "max", "moduleID", "modSource"};
    for (int kind = k_Type; kind < k_NumKinds; kind++)
        if (word == words[kind])
            return static_cast<PropertyKind>(kind);
    return k_NoKind;
}

// These kinds are answered by getInt and converted for getFloat; the other ones are read as float
// and cut down for getInt.
bool isIntKind(int kind) {
    return kind == k_Type || kind == k_ID || kind == k_ModuleID || kind == k_ModSource;
}

// The '@' at the end marks a part that takes an index. In lookups withNumber puts a number in its
// place.
bool isNumbered(const std::string& part) {
    return part.ends_with('@');
}

/// "LFO@" and 2 give "LFO2"; a part without an index stays as it is.
std::string withNumber(const std::string& part, int number) {
    return isNumbered(part) ? part.substr(0, part.size() - 1) + std::to_string(number) : part;
}

/// The properties that can be had without a script; "isModSource" is one of their own.
bool getProperty(const AM_ParamInfo& info, const std::string& name, float& value) {
    if (name == "id")
        value = static_cast<float>(info.ParamID);
    else if (name == "type")
        value = static_cast<float>(info.type);
    else if (name == "min")
        value = info.minValue;
    else if (name == "max")
        value = info.maxValue;
    else if (name == "isModSource")
        value = info.has(AM_ParamFlag_ModSourceSelector) && !info.has(AM_ParamFlag_SecondaryDefault);
    else
        return false;
    return true;
}

/// A parameter's value or one of its properties.
class AM_RecordProperty : public AMM_ObjectProperty {
public:
    // The type is only a first choice: AM_ParamProperty changes it to Int for the values of
    // integer and reference parameters.
    AM_RecordProperty(AM_ParaMan& paraMan, int kind) : paraMan(paraMan), kind(kind) {
        valueType = isIntKind(kind) ? Int : Float;
    }

    // A record that can't be found reads as 0. Since 0 can also be a proper value, resolve is what
    // tells the two apart.
    int getInt() override {
        const AM_ParamInfo* info = findRecord();
        if (!info)
            return 0;
        switch (kind) {
        case k_Type:
            return info->type;
        case k_ID:
            return info->ParamID;
        case k_ModuleID:
            return info->moduleIndex;
        case k_ModSource:
            return info->type == AM_Param_Integer && info->has(AM_ParamFlag_ModSourceSelector) &&
                   !info->has(AM_ParamFlag_SecondaryDefault | AM_ParamFlag_PreferredDefault);
        }
        // The value, min and max arrive here. It calls readFloat and not getFloat, so the record
        // isn't looked up a second time.
        return ScriptMath::truncate(readFloat(*info));
    }
    float getFloat() override {
        if (isIntKind(kind))
            return static_cast<float>(getInt());
        const AM_ParamInfo* info = findRecord();
        return info ? readFloat(*info) : 0;
    }
    void setInt(int value) override { setFloat(static_cast<float>(value)); }
    // Only the value itself can be written, so setting min or id does nothing. Meters, complex and
    // hidden parameters are left alone too, as are those that the current reading keeps. The
    // script gets no answer about a refused write.
    void setFloat(float value) override {
        AM_ParamInfo* info = findRecord();
        if (!info || kind != k_Value || info->kind() == AM_Param_Meter || info->kind() == AM_Param_Complex ||
            info->has(AM_ParamFlag_Hidden) || paraMan.getReading().keeps(*info))
            return;
        debugLog("setting Parameter %d (%s) to %.2f\n", info->ParamID, info->name, value);
        // The parameter is marked in the reading before its value is set, the same order as in
        // setValue.
        paraMan.getReading().markAsMentioned(info->ParamID);
        paraMan.setParameterByIndex(info->ParamID, value, k_SetUpSampleRate, true);
    }
    // Null means that the current indexes lead to no parameter.
    void* resolve() override { return findRecord(); }

protected:
    // Called anew for each access because the indexes may have changed since the last one. Null is
    // a normal answer, for an index out of range for instance, and the callers here check for it.
    virtual AM_ParamInfo* findRecord() = 0;

    AM_ParaMan& paraMan;
    const int kind;

private:
    // Expects a kind that isn't an integer kind; what is neither min nor max is read as the
    // current value.
    float readFloat(const AM_ParamInfo& info) {
        return kind == k_Min   ? info.minValue
               : kind == k_Max ? info.maxValue
                               : paraMan.getParamValue(info.ParamID, false);
    }
};

/// A parameter by name: one, or one of a series, in one module or one of several.
class AM_ParamProperty final : public AM_RecordProperty {
public:
    // The end is stored for each module because the strides are measured in the first module only,
    // and another module may have fewer parameters.
    struct Module {
        int record; // the first of the series
        int end;    // behind the module's parameters
    };
    // The defaults describe a single parameter: one entry, and a stride that adds nothing to the
    // record.
    struct Steps {
        int count = 1;
        int stride = 0;
    };

    AM_ParamProperty(AM_ParaMan& paraMan, int kind, std::vector<Module> modules, Steps series, Steps subSeries)
        : AM_RecordProperty(paraMan, kind), modules(std::move(modules)), series(series), subSeries(subSeries) {
        // The argument has been moved from by now, so this must read the member. There is at least
        // one module, and its record is valid, because createParamProperty gives up before when
        // the first module lacks the parameter.
        const AM_ParamInfo* info = paraMan.getInfo(this->modules[0].record);
        if (kind == k_Value && (info->type == AM_Param_Integer || info->type == AM_Param_Reference))
            valueType = Int;
    }

private:
    /// Indexes count from 1, and mean nothing where there is just one.
    AM_ParamInfo* findRecord() override {
        const int numModules = static_cast<int>(modules.size());
        if (numModules > 1)
            debugLog("ModuleIndex %d!\n", indexes[0]);
        if (series.count > 1)
            debugLog("ParamIndex %d!\n", indexes[1]);
        if (subSeries.count > 1)
            debugLog("SubParamIndex %d!\n", indexes[2]);
        // A module index of 0 or below counts as 1, whereas a parameter index of 0 becomes -1 and
        // is refused below.
        const int module = numModules > 1 ? std::max(indexes[0], 1) - 1 : 0;
        const int parameter = series.count > 1 ? indexes[1] - 1 : 0;
        const int sub = subSeries.count > 1 ? indexes[2] - 1 : 0;
        // A negative record stands for a module of the series that doesn't have this parameter.
        if (module >= numModules || parameter < 0 || parameter >= series.count || sub < 0 || sub >= subSeries.count ||
            modules[module].record < 0)
            return nullptr;
        // With a first record of 40, a series stride of 5 and a sub-series stride of 1, the
        // indexes 3 and 2 give 40 + 2 * 5 + 1 * 1 = 51.
        const int record = modules[module].record + parameter * series.stride + sub * subSeries.stride;
        // Without this limit a stride could lead past the module's own parameters into records
        // that belong to something else.
        return record < modules[module].end ? paraMan.getInfo(record) : nullptr;
    }

    const std::vector<Module> modules;
    const Steps series, subSeries;
};

/// A parameter by its number in the whole table.
class AM_TableProperty final : public AM_RecordProperty {
public:
    using AM_RecordProperty::AM_RecordProperty;

private:
    // "Parameter@" is the second part of the name, so its number is in indexes[1]. It is used as
    // it is, counted from 0.
    AM_ParamInfo* findRecord() override { return paraMan.getInfo(indexes[1]); }
};

/// The modules that the first part of a name stands for.
struct ModuleChoice {
    AM_EngineServices& engine;
    std::vector<int> modules; // empty for every module of the engine

    // The two cases count differently. Over the whole engine the index starts at 0 and is the
    // module's own number. In a list it starts at 1, and 0 gives the first module as well: with
    // the modules 4 and 7, the indexes 0 and 1 give 4, 2 gives 7, and 3 gives null.
    AM_AudioObject* find(int index) const {
        if (modules.empty())
            return index >= 0 && index < engine.getNumModules() ? engine.getModuleObject(index) : nullptr;
        if (index < 0 || index > static_cast<int>(modules.size()))
            return nullptr;
        return engine.getModuleObject(modules[std::max(index, 1) - 1]);
    }
};

/// A parameter by its number in its module.
class AM_AnyParamProperty final : public AM_RecordProperty {
public:
    AM_AnyParamProperty(AM_ParaMan& paraMan, int kind, ModuleChoice choice)
        : AM_RecordProperty(paraMan, kind), choice(std::move(choice)) {}

private:
    // The number counts from 0 within the module and is checked against the module's own count
    // before the module's first index is added, so it can't reach the parameters of a neighbour.
    AM_ParamInfo* findRecord() override {
        AM_AudioObject* module = choice.find(indexes[0]);
        const int number = indexes[1];
        if (!module || number < 0 || number >= module->getNumParameters(false))
            return nullptr;
        AM_ParamInfo* info = paraMan.getInfo(module->getFirstParameterIndex() + number);
        debugLog("Module '%s' has %d Params, %d is '%s'\n", module->getName(), module->getNumParameters(false), number,
                 info ? info->name : nullptr);
        return info;
    }

    const ModuleChoice choice;
};

// Derived classes supply getInt, and getFloat follows from it. Writes are dropped without a
// message.
class AM_ReadOnlyProperty : public AMM_ObjectProperty {
public:
    AM_ReadOnlyProperty() { valueType = Int; }
    float getFloat() override { return static_cast<float>(getInt()); }
    void setInt(int) override {}
    void setFloat(float) override {}
};

class AM_AnyModuleProperty final : public AM_ReadOnlyProperty {
public:
    enum Kind { Active, ID, NumParameters };

    AM_AnyModuleProperty(Kind kind, ModuleChoice choice) : kind(kind), choice(std::move(choice)) {}

    // A missing module gives 0, which is also what an inactive module gives for Active; resolve
    // returns null in the first case only.
    int getInt() override {
        AM_AudioObject* module = choice.find(indexes[0]);
        if (!module) {
            debugLog("NO MODULE FOUND! %d\n", indexes[0]);
            return 0;
        }
        return kind == Active ? module->isActive()
               : kind == ID   ? module->getObjectIndex()
                              : module->getNumParameters(false);
    }
    void* resolve() override { return choice.find(indexes[0]); }

private:
    const Kind kind;
    const ModuleChoice choice;
};

// The counts are asked from the provider at each access and not stored, so a script sees the
// current ones.
class AM_GlobalProperty final : public AM_ReadOnlyProperty {
public:
    enum Kind { NumModules, NumParameters };

    AM_GlobalProperty(Kind kind, AM_IParameterProvider& provider) : kind(kind), provider(provider) {}

    int getInt() override { return kind == NumModules ? provider.getNumModules() : provider.getNumParameters(); }
    // There is no single object behind these counts, so null doesn't mean a failure here.
    void* resolve() override { return nullptr; }

private:
    const Kind kind;
    AM_IParameterProvider& provider;
};

} // namespace

// Returns the number of parts, at least 1: "LFO1.FreqMod.Dpt" gives 3. The parts are emptied
// first, so callers may read nameParts[1] and [2] even when the name is shorter. When there are
// more parts than places, the last place is cleared and filled again, and the result stays at the
// number of places.
int ParamKeyWords::split(const std::string& name) {
    size_t part = 0;
    nameParts.fill({});
    for (const char c : name) {
        if (c != '.') {
            nameParts[part] += c;
            continue;
        }
        if (part + 1 < nameParts.size())
            ++part;
        else
            debugLog("Eeeek, more than 7 dots in an Object. That doesn't work here/n");
        nameParts[part].clear();
    }
    return static_cast<int>(part) + 1;
}

/// The modules that a part of a name stands for, at most 8; none when there is no such module.
std::vector<int> ParamKeyWords::findModules(const std::string& part) {
    std::vector<int> modules;
    // A plain name stands for one module, and here index 0 is accepted.
    if (!isNumbered(part)) {
        const int module = paraMan.findModuleIndex(part.c_str());
        if (module >= 0)
            modules.push_back(module);
        return modules;
    }
    debugLog("found Object Array: %s\n", part);
    // The series ends at the first number that isn't found: with LFO1, LFO2 and LFO4 the result
    // has two modules.
    for (int number = 1; number <= k_MaxModules; number++) {
        const int module = paraMan.findModuleIndex(withNumber(part, number).c_str());
        if (module <= 0)
            break;
        modules.push_back(module);
    }
    return modules;
}

AMM_ObjectProperty* ParamKeyWords::getObjectAccessor(const std::string& name) {
    std::unique_ptr<AMM_ObjectProperty> property = createProperty(split(name));
    // The pointer is taken before ownership moves to the keyword list. The caller gets null for a
    // name that fits nothing and doesn't own what it gets otherwise.
    AMM_ObjectProperty* answer = property.get();
    if (property)
        addKeyword(std::move(property));
    return answer;
}

// Expects the parts of the name still in nameParts. With four or more parts thirdKind is k_NoKind,
// so such names fall through to null.
std::unique_ptr<AMM_ObjectProperty> ParamKeyWords::createGlobalProperty(int numParts, int thirdKind) {
    const std::string& part = nameParts[1];
    if (numParts == 2 && part == "numModules")
        return std::make_unique<AM_GlobalProperty>(AM_GlobalProperty::NumModules, engine);
    if (numParts == 2 && part == "numParameters")
        return std::make_unique<AM_GlobalProperty>(AM_GlobalProperty::NumParameters, engine);
    if (part == "Parameter@" && (numParts == 2 || thirdKind != k_NoKind))
        return std::make_unique<AM_TableProperty>(paraMan, numParts == 2 ? k_Value : thirdKind);
    return nullptr;
}

std::unique_ptr<AMM_ObjectProperty> ParamKeyWords::createProperty(int numParts) {
    const std::string& modulePart = nameParts[0];
    const std::string& part = nameParts[1];
    const std::string& third = nameParts[2];
    // Only in a name of three parts is the third looked up as a property here; with four parts the
    // property is the last one and is looked up further down.
    const int thirdKind = numParts == 3 ? findKind(third) : k_NoKind;
    if (modulePart == "Global")
        return createGlobalProperty(numParts, thirdKind);

    // For "Module@" the list in the choice stays empty, which ModuleChoice takes as the whole
    // engine. That is why a name without modules has to return at once: its empty list would
    // otherwise open up every module.
    const bool isAnyModule = modulePart == "Module@";
    ModuleChoice choice{engine, {}};
    if (!isAnyModule) {
        choice.modules = findModules(modulePart);
        if (choice.modules.empty())
            return nullptr;
    }
    // These words are compared before parameter names, so a parameter called "active", "id" or
    // "numParameters" can't be reached by a name of two parts.
    if (numParts == 2) {
        if (part == "active")
            return std::make_unique<AM_AnyModuleProperty>(AM_AnyModuleProperty::Active, choice);
        if (part == "id")
            return std::make_unique<AM_AnyModuleProperty>(AM_AnyModuleProperty::ID, choice);
        if (part == "numParameters")
            return std::make_unique<AM_AnyModuleProperty>(AM_AnyModuleProperty::NumParameters, choice);
    } else {
        debugLog("woah, numStrings = %d\n", numParts);
    }
    if (numParts == 4)
        debugLog("woah, numStrings == 4\n");
    if (numParts < 2 || numParts > 4)
        return nullptr;

    // Four parts mean a parameter name in two halves plus a property, which makes no sense where
    // the parameter is given by number or the module is open.
    if (numParts == 4 && (isAnyModule || part == "Parameter@")) {
        debugLog("Cannot directly access parameters of Module[] or Parameter[]/n");
        return nullptr;
    }
    if (part == "Parameter@") {
        if (numParts == 3 && thirdKind == k_NoKind)
            return nullptr;
        return std::make_unique<AM_AnyParamProperty>(paraMan, numParts == 2 ? k_Value : thirdKind, choice);
    }
    // A long name is looked up within given modules, and "Module@" names none, so only numbered
    // parameters and the module's own properties are possible with it.
    if (isAnyModule) {
        debugLog("Cannot directly access parameters of Module[]/n");
        return nullptr;
    }
    if (numParts == 2)
        return createParamProperty(choice.modules, part, "", k_Value);
    // A property word wins over a second name half: "LFO1.Rate.max" is the maximum of Rate, while
    // "LFO1.FreqMod.Dpt" goes on to the parameter "FreqMod Dpt".
    if (thirdKind != k_NoKind)
        return createParamProperty(choice.modules, part, "", thirdKind);
    debugLog("%s must be subparametized\n", part);
    // With three parts the whole name is the parameter, so its value is meant. With four, the last
    // part must be a known property.
    const int kind = numParts == 4 ? findKind(nameParts[3]) : k_Value;
    return kind == k_NoKind ? nullptr : createParamProperty(choice.modules, part, third, kind);
}

/// The parameter whose long name is the part, or the part, a blank and the second part.
std::unique_ptr<AMM_ObjectProperty> ParamKeyWords::createParamProperty(const std::vector<int>& modules,
                                                                       const std::string& part,
                                                                       const std::string& subPart, int kind) {
    // Numbers only matter for parts that end in '@': "FreqMod@" and "Dpt" with number 2 give
    // "FreqMod2 Dpt".
    const auto find = [&](int module, int number, int subNumber) {
        std::string name = withNumber(part, number);
        if (!subPart.empty())
            name += ' ' + withNumber(subPart, subNumber);
        return paraMan.findParameterInModule(module, name.c_str());
    };
    // The first module decides whether the name exists at all, and also the length and strides of
    // the series.
    const int first = find(modules[0], 1, 1);
    if (first < 0)
        return nullptr;

    AM_ParamProperty::Steps series, subSeries;
    // The check is needed because a plain name would be found again under each number, and the
    // count would run up to k_MaxSeries.
    if (isNumbered(part)) {
        debugLog("found Object Param Array: %s\n", part);
        // The stride comes from the first two entries, and later ones are only counted. Records
        // 10, 14 and 18 give a stride of 4 and a count of 3, so the series has to be evenly spaced
        // in the table.
        for (int next; series.count < k_MaxSeries && (next = find(modules[0], series.count + 1, 1)) >= 0;
             series.count++)
            series.stride = series.count == 1 ? next - first : series.stride;
    }
    // The same for the second half, with the first half held at number 1.
    if (isNumbered(subPart))
        for (int next; subSeries.count < k_MaxSeries && (next = find(modules[0], 1, subSeries.count + 1)) >= 0;
             subSeries.count++)
            subSeries.stride = subSeries.count == 1 ? next - first : subSeries.stride;
    debugLog("found %d x %s, striding %d [%d x %d], in %d * %s\n", series.count, part, series.stride, subSeries.count,
             subSeries.stride, static_cast<int>(modules.size()), nameParts[0]);

    std::vector<AM_ParamProperty::Module> records;
    for (const int module : modules) {
        const AM_AudioObject* object = engine.getModuleObject(module);
        // A module without the parameter is stored with its negative record and not left out, so
        // that the module indexes of the script still match the numbers in the names.
        records.push_back({find(module, 1, 1), object->getFirstParameterIndex() + object->getNumParameters(false)});
    }
    return std::make_unique<AM_ParamProperty>(paraMan, kind, std::move(records), series, subSeries);
}

// Makes one method object for a series of modules. Ownership goes to the keyword list as in
// getObjectAccessor, and the caller gets a plain pointer, or null when the module or method isn't
// known.
AM_AudioObjectMethod* ParamKeyWords::getObjectArray(const std::string& name) {
    if (split(name) < 2)
        return nullptr;
    const std::vector<int> modules = findModules(nameParts[0]);
    if (modules.empty())
        return nullptr;
    // Two parts mean that there is a dot, so the text behind it can be taken without a check. The
    // first module creates the method for the whole series.
    std::unique_ptr<AM_AudioObjectMethod> method(
        engine.getModuleObject(modules[0])->createMethod(name.c_str() + name.find('.') + 1));
    if (!method)
        return nullptr;
    // The first module is added here too, so the list covers the series in the order of its
    // numbers.
    for (const int module : modules) {
        method->modules.push_back(engine.getModuleObject(module));
        debugLog("Adding to AM_AudioObjectMethod: '%s'\n", method->modules.back()->getName());
    }
    AM_AudioObjectMethod* answer = method.get();
    addKeyword(std::move(method));
    return answer;
}

// The position is kept by paraMan; nothing is stored here.
int ParamKeyWords::getTextPosition() {
    return paraMan.getReadPosition();
}

void ParamKeyWords::setTextPosition(int position) {
    paraMan.setReadPosition(position);
}

// Access without a script

/// The parameter's index in the table: "Parameter12" is number 12, anything else a long name in the module.
int ParamKeyWords::findParameter(int module, const std::string& part) {
    constexpr std::string_view byNumber = "Parameter";
    // At least one digit must follow, and nothing else, so "Parameter" alone or "Parameter 1" is
    // looked up as a long name.
    if (part.size() > byNumber.size() && part.starts_with(byNumber) &&
        part.find_first_not_of("0123456789", byNumber.size()) == std::string::npos) {
        const long number = std::strtol(part.c_str() + byNumber.size(), nullptr, 10);
        // The number is an index in the whole table, whatever the module. "Parameter0" gives -1,
        // and a number too big for long comes back as the largest long, which the range check
        // refuses.
        return number > 0 && number < paraMan.getNumParams() ? static_cast<int>(number) : -1;
    }
    return paraMan.findParameterInModule(module, part.c_str());
}

/// "Modulator.LFO 1" is the number of a modulation source, "Modulator.count" how many there are.
bool ParamKeyWords::getModulator(const std::string& part, int numParts, float& value) {
    const std::vector<AM_ModSourceRecord>& sources = paraMan.getModSources();
    // Compared before the names, so a source called "count" couldn't be asked for its number.
    if (part == "count") {
        value = static_cast<float>(sources.size());
        return true;
    }
    const auto hit =
        std::find_if(sources.begin(), sources.end(), [&](const auto& source) { return part == source.name; });
    if (hit == sources.end() || numParts != 2) {
        debugLog("ERROR: No Modulator with that name: %s\n", part);
        return false;
    }
    // The number is the position in the list, counted from 0.
    value = static_cast<float>(hit - sources.begin());
    return true;
}

// Unlike the accessors, this takes no indexes, and a third part is read as a property, not as the
// second half of a parameter name.
bool ParamKeyWords::getValue(const std::string& name, float& value) {
    const int numParts = split(name);
    const std::string& modulePart = nameParts[0];
    const std::string& part = nameParts[1];
    value = 0;
    const int module = paraMan.findModuleIndex(modulePart.c_str());
    if (module < 0) {
        // A module that doesn't exist counts as read, with the value 1. Only for "Modulator" can
        // this fail, and then the 1 stays in value.
        value = 1;
        return modulePart != "Modulator" || getModulator(part, numParts, value);
    }
    if (part == "id") {
        value = static_cast<float>(module);
        return true;
    }
    if (part == "NumParameters") {
        value = static_cast<float>(engine.getModuleObject(module)->getNumParameters(false));
        return true;
    }

    // findParameter may give -1, which goes on to getInfo; the null check below covers that case
    // as well.
    const AM_ParamInfo* info = paraMan.getInfo(findParameter(module, part));
    if (!info) {
        debugLog("Couldn't find ParameterID\n");
        return false;
    }
    if (info->kind() == AM_Param_Complex)
        return false; // no module gives numbers out of its data
    if (numParts >= 3)
        return getProperty(*info, nameParts[2], value);
    // A meter succeeds with the 0 set at the top; its properties could be had above.
    if (info->kind() != AM_Param_Meter)
        value = paraMan.getParamValue(info->ParamID, false);
    return true;
}

// False means that the value can't be written. A missing module and a parameter that the reading
// keeps both give true although nothing is set.
bool ParamKeyWords::setValue(const std::string& name, float value) {
    const int numParts = split(name);
    const std::string& modulePart = nameParts[0];
    const std::string& part = nameParts[1];
    const std::string& third = nameParts[2];
    const int module = paraMan.findModuleIndex(modulePart.c_str());
    if (module < 0)
        return true;
    AM_ParamInfo* info = paraMan.getInfo(findParameter(module, part));
    if (!info) {
        debugLog("ERROR: Can't find writable Parameter %s in Module %s\n", part, modulePart);
        return false;
    }
    if (numParts > 2) { // no module takes numbers into its data
        debugLog("ERROR: Can't write to %s.%s.%s\n", modulePart, part, third);
        return false;
    }
    if (info->kind() == AM_Param_Meter || info->kind() == AM_Param_Complex) {
        debugLog("ERROR: Can't write numerical value to  %s.%s\n", modulePart, part);
        return false;
    }
    if (paraMan.getReading().keeps(*info))
        return true;
    // The fraction is cut off towards zero, so 2.9 becomes 2 and -1.5 becomes -1.
    if (info->type == AM_Param_Integer)
        value = std::trunc(value);
    paraMan.getReading().markAsMentioned(info->ParamID);
    paraMan.setParameterByIndex(info->ParamID, value, k_SetUpSampleRate, true);
    return true;
}

/// No module has methods that work on the data of a parameter.
int ParamKeyWords::callMethod(const std::string& name, std::span<const float> arguments) {
    const int numParts = split(name);
    const std::string& modulePart = nameParts[0];
    const std::string& part = nameParts[1];
    const std::string& third = nameParts[2];
    if (numParts == 1)
        return 0;
    const int module = paraMan.findModuleIndex(modulePart.c_str());
    if (module < 0 || findParameter(module, part) < 0)
        debugLog("ERROR: Can't find method for %s in Module %s\n", part, modulePart);
    else if (numParts > 2)
        debugLog("ERROR: No method for %s.%s.%s\n", modulePart, part, third);
    else
        debugLog("ERROR: No method for %s.%s\n", modulePart, part);
    return 0;
}
