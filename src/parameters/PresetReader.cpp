// Reads preset texts, from hosts, files and other builds, and survives whatever else it is given. The form is described
// in PresetWriter.cpp.

#include "circuit/EngineServices.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "model/FindParameter.h"
#include "model/ProcessDescription.h"
#include "parameters/ParaMan.h"
#include "parameters/ParamKeyWords.h"
#include "parameters/PresetAdapter.h"
#include "parameters/PresetChunks.h"
#include "parameters/PresetMeta.h"
#include "parameters/PresetSources.h"
#include "parameters/PresetText.h"
#include "script/ScriptMachine.h"

#include <algorithm>
#include <cstring>
#include <utility>

using AM_STD::debugLog;

namespace {

constexpr int maxLine = 251; // characters, blanks and comments not counted
constexpr int maxLevel = 7;  // of readings that start each other
constexpr std::size_t maxIdWithColon = 8;

/// Splits "VCF0:Cutoff"; false without a colon.
bool splitId(const std::string& text, std::string& module, std::string& parameter) {
    // The colon must be among the first eight characters, so a module id has at most seven;
    // "VCF0:Cutoff" gives "VCF0" and "Cutoff". Of two colons there the later one splits.
    const std::size_t colon = text.rfind(':', maxIdWithColon - 1);
    if (colon == std::string::npos)
        return false;
    module = text.substr(0, colon);
    parameter = text.substr(colon + 1);
    return true;
}

} // namespace

// One object serves one reading: the constructor makes manager.reading its own, read() is called
// once, and the destructor gives it back. The instance lock must be held for all that time, as
// readSetting() does. Each line goes from readLine() to applyLine(), which tries a directive, then
// a parameter of the current module, then a debug switch. What depends on the whole text, such as
// defaults, waits until the lines are done.
class PresetReader {
public:
    PresetReader(AM_ParaMan& manager, std::string_view state, int mode, const AM_StateScope& scope);
    bool read(); // false for a text that is no preset

private:
    /// What happens to parameters that the preset doesn't mention.
    enum class Rest { Undecided, GetsDefaults, Stays };

    /// Readings can start each other: the outer one goes on where it was, but what the inner one mentions counts.
    struct Nesting {
        AM_ParaMan& manager;
        const bool stopsRamps;
        PresetReading outer;

        Nesting(AM_ParaMan& manager, int mode, const AM_StateScope& scope);
        ~Nesting();
    };

    void skipProgramName();
    void readMeta();
    void checkProduct();
    void findAdapter(const std::string& product);
    void finishTranslation();

    void readLine();
    void skipComment();
    void runScript();
    char peek(int distance = 0) const;

    void applyLine();
    bool applyDirective();
    void applyDefaults();
    void applyLock();
    void selectModule();
    int findModule(const std::string& id) const;
    int findModuleInSelection(const std::string& id) const;
    const AM_ParamInfo* findParameterLine();
    void applyParameter(const AM_ParamInfo& info);
    void applyValue(const AM_ParamInfo& info);
    void applyInteger(const AM_ParamInfo& info);
    void applyComplex(const AM_ParamInfo& info);
    void applyReference(const AM_ParamInfo& info);
    void applyDebugSwitch();
    void setValue(const AM_ParamInfo& info, float newValue);
    void setText(const AM_ParamInfo& info, const std::string& newText);
    void markAll(bool on);
    void setDefaults();
    const AM_ParamInfo* findTuningName() const;
    void keepTuningWhole();

    AM_ParaMan& manager;
    AM_EngineServices& engine;
    const int mode;
    const int selectedModule;
    const bool followsLocked; // only where a lock line comes behind the parameter's
    const float sampleRate;
    const Nesting nesting;

    std::string_view text;
    // Refers, like module, into manager.reading. A nested reading changes it there, and ~Nesting()
    // assigns the outer values back into the same object, so the references of the outer reader
    // stay valid.
    int& position; // in the text; scripts can ask for it
    int line = 1;
    bool ended = false;
    std::string key, value;

    int& module; // the one that lines speak of, -1 for none
    int parameter = 0;
    const AM_ParamInfo* waiting = nullptr; // for its lock line
    std::string waitingValue;
    bool hasModules = false;
    Rest rest = Rest::Undecided;
    int revision = 0, patchVersion = 0;
    PresetMeta::Block meta;
    PresetAdapter* adapter = nullptr;
    bool adaptsKeys = false; // of the current module
    PresetSources sources, secondarySources;
    const PresetChunks chunks;
    std::unique_ptr<AM_ScriptMachine> scripts;
    std::string formerTuning;
    bool hasTuning = false;
};

// Only a host project can bring instance settings, and it never keeps locked parameters as they
// are. Reading a module's setting is the one case in which hidden parameters are taken.
static uint32_t getKeptFlags(int mode, const AM_StateScope& scope) {
    uint32_t flags = AM_ParamFlag_NotSaved;
    if (mode != k_Setting_Module)
        flags |= AM_ParamFlag_Hidden;
    if (mode != k_Setting_HostProject && scope.locked == AM_LockedParameters::Stay)
        flags |= AM_ParamFlag_Locked;
    if (mode != k_Setting_HostProject || !scope.instanceSettings)
        flags |= AM_ParamFlag_Instance;
    return flags;
}

PresetReader::Nesting::Nesting(AM_ParaMan& manager, int mode, const AM_StateScope& scope)
    : manager(manager), stopsRamps(mode != k_Setting_Module), outer(manager.reading) {
    PresetReading& reading = manager.reading;
    if (++reading.level > maxLevel)
        debugLog("stateInfoLevel exceeds limit");
    reading.hasDebugSwitches |= scope.debugSwitches;
    reading.selectedModule = scope.module;
    reading.keptFlags = getKeptFlags(mode, scope);
    // fromText, currentModule and position start afresh, but unmentioned carries on from the outer
    // reading, so that marks made in here reach it.
    reading.fromText.assign(manager.infos.size(), false);
    reading.currentModule = -1;
    reading.position = 0;
    if (stopsRamps)
        manager.stopRamps();
}

PresetReader::Nesting::~Nesting() {
    if (stopsRamps)
        manager.rampsRunning = false;
    debugLog("stateInfoLevel level back to %d", std::min(manager.reading.level, maxLevel));
    // The list of unmentioned parameters survives the restoring; everything else falls back to the
    // outer reading's state, the level included.
    outer.unmentioned.swap(manager.reading.unmentioned);
    manager.reading = std::move(outer);
}

// chunks gets the text before any line is cut from its front, since it takes the length of the
// text as the place of the zero byte in state.
PresetReader::PresetReader(AM_ParaMan& manager, std::string_view state, int mode, const AM_StateScope& scope)
    : manager(manager), engine(*manager.owner), mode(mode), selectedModule(scope.module),
      followsLocked(mode != k_Setting_HostProject && scope.locked == AM_LockedParameters::FollowLocked),
      sampleRate(engine.getProcessContext()->sampleRateFloat), nesting(manager, mode, scope),
      text(state.substr(0, state.find('\0'))), position(manager.reading.position),
      module(manager.reading.currentModule), sources(manager.modSources, false),
      secondarySources(manager.secondaryModSources, true), chunks(text, state) {
    // Modules outside the selection must not be reset, nor the rest of the engine by a module's
    // setting.
    if (selectedModule != 0 || mode == k_Setting_Module)
        rest = Rest::Stays;
    // Taken now, because the lines may overwrite the name before keepTuningWhole() compares it.
    if (const AM_ParamInfo* name = findTuningName())
        formerTuning = static_cast<const char*>(engine.getParameterText(name->ParamID));
}

bool PresetReader::read() {
    manager.sendMessage(0, AM_Message_PresetRevision, 0, nullptr);
    if (mode != k_Setting_Module) {
        skipProgramName();
        readMeta();
        checkProduct();
    }
    manager.setCoreInteger(k_PatchNamed, 1);
    while (!ended) {
        readLine();
        // Applied even when readLine() has just met the end, so a last line without a line break
        // counts.
        applyLine();
    }
    // Must come before setDefaults(), which would empty the name of the tuning if no line
    // mentioned it.
    keepTuningWhole();
    if (rest == Rest::GetsDefaults)
        setDefaults();
    // Noted before the machine goes, as a text that only runs scripts counts as a preset too.
    const bool hasScripts = scripts != nullptr;
    scripts.reset();
    finishTranslation();
    manager.sendMessage(0, AM_Message_PresetRevision, revision ? revision : k_BuildRevision,
                        reinterpret_cast<void*>(static_cast<intptr_t>(mode)));
    return hasModules || hasScripts;
}

// --- Around the lines

/// Hosts store the name of the program in a first line of its own. A name can hold anything.
void PresetReader::skipProgramName() {
    if (!text.starts_with("#pgm="))
        return;
    // With "\r\n" the whole pair goes. A lone '\r' ends the name just in a text without any '\n',
    // and with neither the whole text is the name.
    std::size_t end = text.find('\n');
    if (end == std::string_view::npos)
        end = text.find('\r');
    text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
}

void PresetReader::readMeta() {
    meta = PresetMeta::read(text);
    if (!meta.hasTexts)
        return;
    text.remove_prefix(meta.end);
    if (selectedModule > 0)
        return;
    const auto size = [&](int which) { return static_cast<int>(meta.texts[which].size()) + 1; };
    manager.setTextBufferSizes(size(0), size(1), size(2), size(3), size(4), size(5));
    for (int i = 0; i < PresetMeta::numTexts; ++i) {
        if (!meta.texts[i].empty())
            manager.setCoreText(PresetMeta::parameters[i], meta.texts[i].c_str());
    }
}

void PresetReader::checkProduct() {
    constexpr std::string_view mark = "#AM=";
    const std::size_t begin = text.find(mark);
    if (selectedModule > 0 || begin == std::string_view::npos)
        return;
    std::string name(text.substr(begin + mark.size(), 32));
    // The name ends at the first control character. As signed char, bytes from 0x80 up are
    // negative and end it too. "Some Name\n#cm" leaves "Some Name", which then becomes "SomeName".
    name.erase(std::find_if(name.begin(), name.end(), [](signed char c) { return c < ' '; }), name.end());
    std::erase(name, ' '); // as in lines
    findAdapter(name);
    if (adapter && !adapter->hasDefaults()) {
        debugLog("no defaults");
        // With this decided, selectModule() no longer marks everything for defaults; a #defaults
        // line can still change it.
        rest = Rest::Stays;
    }
}

/// Another product's presets may have a translator. Without one, what has the same name here is read.
void PresetReader::findAdapter(const std::string& product) {
    if (product == engine.getPluginDescription()->pluginName)
        return;
    debugLog("seeking for a PresetAdapter for '%s'", product);
    adapter = engine.findPresetAdapter(product.c_str());
    if (adapter) {
        debugLog("FOUND IT");
        adapter->beginPreset();
    }
}

void PresetReader::finishTranslation() {
    if (!adapter)
        return;
    // While isAtOnce holds, holdHostCall() swallows calls to the host, so what the translator sets
    // here is not announced.
    const ScopedValue immediate(manager.reading.isAtOnce, true);
    adapter->finishPreset();
}

// --- Lines

char PresetReader::peek(int distance) const {
    // position is already behind the character in hand, so distance 0 is the next one. The text
    // holds no zero byte, so '\0' can only mean the end.
    const std::size_t index = static_cast<std::size_t>(position) + distance;
    return index < text.size() ? text[index] : '\0';
}

/// Fills key and value from the next line, without comments and blanks.
void PresetReader::readLine() {
    key.clear();
    value.clear();
    bool hasKey = false, isQuoted = false;
    for (int stored = 0;;) {
        if (position >= static_cast<int>(text.size())) {
            ended = true;
            return;
        }
        char c = text[position++];
        // The key, the '=' and the value together fill the limit; then a line break takes the
        // place of the character just read, and what follows is a line of its own.
        if (stored == maxLine)
            c = '\n';
        switch (c) {
        case '\n':
            ++line;
            return;
        case '\r':
            return;
        case ' ':
        case '\t':
            if (!isQuoted)
                continue;
            break;
        // The quotes stay in the value, since applyInteger() tells a name from a number by them.
        case '\'':
            isQuoted = !isQuoted;
            break;
        case '=':
            if (!hasKey) {
                hasKey = true;
                ++stored;
                continue;
            }
            break;
        case '/':
            if (peek() == '/') {
                // Stops before the line break, which the next round then handles as the end of the
                // line.
                position = static_cast<int>(std::min(text.find_first_of("\r\n", position), text.size()));
                continue;
            }
            if (peek() == '*') {
                skipComment();
                continue;
            }
            break;
        case '<':
            // A '<' is dropped in any case. After a script the same line goes on with the key and
            // value it had.
            if (peek() == '?')
                runScript();
            continue;
        case '$':
            // The third of four begins the binary section.
            if (peek() == '$' && peek(1) != '$' && peek(2) != '$') {
                ended = true;
                return;
            }
            continue;
        }
        (hasKey ? value : key) += c;
        ++stored;
    }
}

void PresetReader::skipComment() {
    const std::size_t begin = position + 1;
    const std::size_t close = text.find("*/", begin);
    const std::size_t end = close == std::string_view::npos ? text.size() : close + 2;
    line += static_cast<int>(std::count(text.begin() + position, text.begin() + end, '\n'));
    position = static_cast<int>(end);
}

void PresetReader::runScript() {
    debugLog("start Compile in line %d\n", line);
    ++position;
    if (!scripts)
        scripts = std::make_unique<AM_ScriptMachine>(*manager.keyWords);
    const int begin = position;
    // Counted from begin and not from position, which can have moved while the script ran.
    position = begin + scripts->run(text.substr(begin), line) + 1;
    line = scripts->getLine();
}

void PresetReader::applyLine() {
    if (value.empty())
        return;
    if (applyDirective())
        return;
    if (const AM_ParamInfo* info = findParameterLine())
        applyParameter(*info);
    else
        applyDebugSwitch();
}

/// False for a key that is none. The switches of modules begin with "#" as well.
bool PresetReader::applyDirective() {
    int number = 0;
    if (key == "#cm") {
        selectModule();
    } else if (key == "#AM") {
        debugLog("Preset from '%s'", value);
        if (selectedModule <= 0)
            findAdapter(value);
    } else if (key == "#nm" || key == "#nv") {
        AM_STD::scanInt(value.c_str(), &number);
        (key == "#nm" ? sources : secondarySources).start(number);
    } else if (key == "#ms" || key == "#mv") {
        (key == "#ms" ? sources : secondarySources).add(value);
    } else if (key == "#defaults") {
        applyDefaults();
    } else if (key == "#Vers") {
        AM_STD::scanHex(value.c_str(), &number);
        if (number != 0)
            patchVersion = number;
        if (adapter)
            adapter->versionRead();
    } else if (key == "#patchname") {
        if (value == "no" || value == "yes")
            manager.setCoreInteger(k_PatchNamed, value == "yes");
    } else if (key == "#lock") {
        if (mode == k_Setting_HostProject || followsLocked)
            applyLock();
    } else {
        return false;
    }
    return true;
}

void PresetReader::applyDefaults() {
    if (value == "no") {
        // Without defaults chosen here, the marks present belong to an outer reading and stay.
        if (rest == Rest::GetsDefaults)
            markAll(false);
        rest = Rest::Stays;
    } else if (value == "yes") {
        // A repeated "yes" must not mark everything again, or parameters mentioned before it would
        // take their defaults after all.
        if (rest != Rest::GetsDefaults)
            markAll(true);
        rest = Rest::GetsDefaults;
    }
}

void PresetReader::applyLock() {
    std::string moduleId, parameterId;
    if (!splitId(value, moduleId, parameterId))
        return;
    AM_ParamInfo* const info = findParameter(engine, moduleId.c_str(), parameterId.c_str());
    if (!info) {
        debugLog("#lock, no Param found : '%s:%s'\n", moduleId, parameterId);
    } else if (mode == k_Setting_HostProject) {
        info->flags |= AM_ParamFlag_Locked;
    } else if (info == waiting) {
        // The line's value is now the lock's "module:parameter"; applyValue() needs the one that
        // the parameter's line had.
        value = waitingValue;
        applyValue(*info);
    }
}

void PresetReader::markAll(bool on) {
    manager.reading.unmentioned.assign(manager.infos.size(), on);
}

// --- Modules and parameters

void PresetReader::selectModule() {
    if (!hasModules && selectedModule <= 0) {
        // Only now it is a preset: whatever else a text holds must not lose the author.
        manager.setCoreText(k_MidiA, "");
        manager.setCoreText(k_MidiP, "");
        if (mode == k_Setting_HostProject) // it brings its own locks, and a host may have set a default before it
            for (AM_ParamInfo& info : manager.infos)
                if (info.has(AM_ParamFlag_Locked)) // other threads read the flags
                    info.flags &= ~AM_ParamFlag_Locked;
    }
    hasModules = true;
    if (selectedModule > 0) {
        module = findModuleInSelection(value);
        // A module without a place in the selection ends the reading; what comes behind it is not
        // read.
        ended = ended || module < 0;
        return;
    }
    if (rest == Rest::Undecided) {
        markAll(true);
        rest = Rest::GetsDefaults;
    }
    std::string id = value == "COsc1" ? "OSC1" : value == "COsc2" ? "OSC2" : value;
    // The adapter is asked before the search. Its answer decides whether the keys of this module
    // are translated too. An unknown module gives -1, and findParameterLine() then finds nothing
    // for its lines.
    adaptsKeys = adapter && adapter->adaptModuleName(id);
    module = findModule(id);
}

int PresetReader::findModule(const std::string& id) const {
    for (int i = 0; i < engine.getNumModules(); ++i) {
        if (id == engine.getModule(i)->shortId)
            return i;
    }
    return -1;
}

/// A preset of one module names it without its number, so that it fits every module of the same kind. If the module is
/// a circuit, the preset also holds the modules in it.
int PresetReader::findModuleInSelection(const std::string& id) const {
    AM_AudioObject* selected = engine.getModuleObject(selectedModule);
    if (!selected)
        return -1;
    if (id == selected->getShortId())
        return selectedModule;
    const auto isInSelection = [&](int candidate) {
        const AM_Tree* node = engine.getModuleObject(candidate);
        while (node && node != selected)
            node = node->getParent();
        return node != nullptr;
    };
    if (const int exact = findModule(id); exact >= 0 && isInSelection(exact))
        return exact;
    // Modules of one kind come in their order.
    const int count = engine.getNumModules();
    for (int i = 1; i <= count; ++i) {
        // module is still the one of the previous #cm line. With 12 modules and module at 5, the
        // tries are 6 to 11, then 0 to 5, so a second line of the same kind takes the next such
        // module and the current one comes last.
        const int candidate = (std::max(module, 0) + i) % count;
        if (id == getModuleKind(engine.getModule(candidate)->shortId) && isInSelection(candidate))
            return candidate;
    }
    return selected->matchesShortName(id.c_str()) ? selectedModule : -1;
}

/// The parameter that the line names. Presets list them in their order, so it is nearly always the next one.
const AM_ParamInfo* PresetReader::findParameterLine() {
    AM_AudioObject* object = module >= 0 ? engine.getModuleObject(module) : nullptr;
    if (object && adaptsKeys)
        key = adapter->adaptParameterKey(key);
    const int count = object ? object->getNumParameters(false) : 0;
    const int first = object ? object->getFirstParameterIndex() : 0;
    // With first 40, count 10 and the last match at 43, start is 4 and 44 is tried first; after 49
    // it is 10, which wraps to 40. A last match outside this module starts at 0.
    const int start = parameter >= first && parameter < first + count ? parameter + 1 - first : 0;
    for (int i = 0; i < count; ++i) {
        const int candidate = first + (start + i) % count;
        if (key == manager.infos[candidate].shortName) {
            parameter = candidate;
            return &manager.infos[candidate];
        }
    }
    return nullptr;
}

void PresetReader::applyParameter(const AM_ParamInfo& info) {
    waiting = nullptr;
    if (info.type == AM_Param_Meter || manager.isClock(info.ParamID) || manager.reading.keeps(info))
        return;
    // The new value is taken only if a lock line shows that the preset locks this parameter as
    // well.
    if (followsLocked && info.has(AM_ParamFlag_Locked)) {
        waiting = &info;
        waitingValue = value;
        return;
    }
    applyValue(info);
}

void PresetReader::applyValue(const AM_ParamInfo& info) {
    // Marked before the value is read: a reference with an unknown target keeps its present value
    // instead of taking the default.
    manager.reading.markAsMentioned(info.ParamID);
    float number;
    switch (info.kind()) {
    case AM_Param_Integer:
        applyInteger(info);
        break;
    case AM_Param_Continuous:
    case AM_Param_XYAxis:
        AM_STD::scanFloat(value.c_str(), &number);
        setValue(info, number);
        break;
    case AM_Param_Complex:
        applyComplex(info);
        break;
    case AM_Param_Reference:
        applyReference(info);
        break;
    }
}

void PresetReader::applyInteger(const AM_ParamInfo& info) {
    int number = 0;
    if (value.starts_with('\'')) {
        // In "'Saw'" the second quote is at 4, so 3 characters are taken; without it, the rest of
        // the value.
        const std::string name = value.substr(1, value.find('\'', 1) - 1);
        const AM_ValueName* names = nullptr;
        const int count = manager.getParameterValueNames(info.ParamID, names);
        const AM_ValueName* found =
            std::find_if(names, names + count, [&](const AM_ValueName& entry) { return name == entry.text; });
        // The names start at minValue: with a minimum of 1 the third name gives 3. An unknown name
        // leaves 0.
        if (found != names + count)
            number = static_cast<int>(info.minValue) + static_cast<int>(found - names);
    } else {
        AM_STD::scanInt(value.c_str(), &number);
        // The number refers to the list that the preset gave in its #ms or #mv lines, not to the
        // one in use here.
        if (info.has(AM_ParamFlag_SecondaryList))
            number = secondarySources.translate(number);
        else if (info.has(AM_ParamFlag_ModSourceSelector))
            number = sources.translate(number);
    }
    if (number > 100 && module == manager.getObjectIndex() && std::strcmp(info.name, "Revision") == 0)
        revision = number;
    setValue(info, static_cast<float>(number));
}

void PresetReader::applyComplex(const AM_ParamInfo& info) {
    int number = -1;
    AM_STD::scanInt(value.c_str(), &number);
    if (number < 0)
        debugLog("CHUNK INDEX UNDEFINED - '%s'", value);
    std::string data;
    if (!chunks.find(number, info, data)) {
        debugLog("CHUNK IS NULL\n");
        return;
    }
    manager.setParameterValueComplex(info.ParamID, data.data(), static_cast<int>(data.size()));
    // A table counts only if it fits. With a capacity of 512, find() cuts a chunk of 600 bytes to
    // 513, which is still too large, so the former name stays.
    hasTuning =
        hasTuning || (std::strcmp(info.shortName, "MTunT") == 0 && static_cast<int>(data.size()) <= info.capacity());
}

void PresetReader::applyReference(const AM_ParamInfo& info) {
    std::string moduleId, parameterId;
    // A value without a colon changes nothing, so "none" needs one as well, as in "none:".
    if (!splitId(value, moduleId, parameterId))
        return;
    if (moduleId == "none")
        setValue(info, -1);
    else if (const AM_ParamInfo* target = findParameter(engine, moduleId.c_str(), parameterId.c_str()))
        setValue(info, static_cast<float>(target->ParamID));
}

void PresetReader::setValue(const AM_ParamInfo& info, float newValue) {
    if (newValue == manager.getParamValue(info.ParamID, false))
        return;
    manager.setParameterByIndex(info.ParamID, newValue, sampleRate, true);
    // Not sent at once: during a reading callHost() stores the call, or drops it when isAtOnce is
    // set.
    manager.callHost(k_HostCall_Parameter, info.ParamID);
}

void PresetReader::setText(const AM_ParamInfo& info, const std::string& newText) {
    manager.setParameterValueComplex(info.ParamID, newText.c_str(), static_cast<int>(newText.size()) + 1);
}

/// Only the preset that every new instance starts with may switch these.
void PresetReader::applyDebugSwitch() {
    static constexpr struct {
        const char *key, *value;
        int preference, number;
    } switches[] = {
        {"!EDITOR", "YES", k_Pref_Editor, 1},
        {"!DEBUG_SOME_MIDI_NOTE_CASES", "YES", k_Pref_NoteDebugging, 1},
        {"!PRINT_PUBLIC_PARAMS", "YES", k_Pref_ParameterDump, 1},
        {"!PRINT_BINARY_STATE", "YES", k_Pref_BinaryState, 1},
        {"!SMOOTH_MIDI_CTRLS", "OFF", k_Pref_ControllerSmoothing, 0},
        {"!SMOOTH_MIDI_CTRLS", "LIGHT", k_Pref_ControllerSmoothing, 1},
        {"!SMOOTH_MIDI_CTRLS", "SMOOTH", k_Pref_ControllerSmoothing, 2},
    };
    if (!manager.reading.hasDebugSwitches)
        return;
    for (const auto& candidate : switches) {
        if (key == candidate.key && value == candidate.value)
            engine.setAudioPreference(candidate.preference, candidate.number);
    }
}

// --- What the preset doesn't mention

const AM_ParamInfo* PresetReader::findTuningName() const {
    const auto found = std::find_if(manager.infos.begin(), manager.infos.end(),
                                    [](const AM_ParamInfo& info) { return !std::strcmp(info.shortName, "MTunN"); });
    return found == manager.infos.end() ? nullptr : &*found;
}

/// The name of a tuning belongs to its table: without a new table the old name stays.
void PresetReader::keepTuningWhole() {
    const AM_ParamInfo* name = findTuningName();
    if (!name || hasTuning)
        return;
    // Marked so that setDefaults() leaves the name alone, also when no line mentioned it.
    manager.reading.markAsMentioned(name->ParamID);
    if (formerTuning != static_cast<const char*>(engine.getParameterText(name->ParamID)))
        setText(*name, formerTuning);
}

void PresetReader::setDefaults() {
    for (int i = 0; i < PresetMeta::numTexts; ++i) {
        if (meta.texts[i].empty())
            manager.setCoreText(PresetMeta::parameters[i], "");
    }
    const std::string features = engine.getFeatureTags(!meta.texts[PresetMeta::features].empty());
    if (!features.empty()) {
        manager.setTextBufferSizes(0, 0, 0, 0, static_cast<int>(features.size()) + 1, 0);
        manager.setCoreText(k_MetaFeatures, features.c_str());
    }
    if (patchVersion != 0)
        manager.setPatchVersion(patchVersion, false);
    for (const AM_ParamInfo& info : manager.infos) {
        // unmentioned has its full size here, because rest becomes GetsDefaults only together with
        // markAll(true). ParamID serves as the index, so it must be below the number of infos.
        if (!manager.reading.unmentioned[info.ParamID] ||
            info.has(AM_ParamFlag_Locked | AM_ParamFlag_Instance | AM_ParamFlag_NotSaved | AM_ParamFlag_Hidden))
            continue;
        if (info.type == AM_Param_Text)
            setText(info, "");
        else if (info.type != AM_Param_Meter && info.kind() != AM_Param_Complex)
            setValue(info, info.defaultValue);
    }
    // The list returns to an outer reading, which could otherwise set the same defaults again at
    // its end.
    markAll(false);
}

// --- The manager's side

bool AM_ParaMan::readSetting(const char* text, int size, int mode, const AM_StateScope& scope) {
    if (!text || size <= 0)
        return false;
    // Held until the reader and its Nesting are gone. holdHostCall() takes the same lock while a
    // reading runs in this thread, so the lock has to be re-entrant.
    std::lock_guard guard(owner->getInstanceLock());
    const std::string_view state(text, static_cast<std::size_t>(size));
    return PresetReader(*this, state, mode, scope).read();
}

void AM_ParaMan::callHost(int type, int value) {
    if (!holdHostCall(type, value))
        owner->callHostCallback(type, value);
}

bool AM_ParaMan::holdHostCall(int type, int value) {
    std::lock_guard guard(owner->getInstanceLock());
    // True means that the caller has nothing left to do; these calls are dropped, not stored.
    if (reading.isAtOnce) // a MIDI program: whoever selects one tells the host
        return true;
    if (!reading.holdsHostCalls())
        return false;
    heldHostCalls.emplace_back(type, value);
    return true;
}

void AM_ParaMan::releaseHostCalls() {
    std::vector<std::pair<int, int>> calls;
    {
        std::lock_guard guard(owner->getInstanceLock());
        // If a reading still runs, the calls stay held until a later release.
        if (!reading.holdsHostCalls())
            calls.swap(heldHostCalls);
    }
    // Sorting puts duplicates side by side for unique(): parameters 7, 3, 7 are reported as 3, 7.
    // A parameter's pair carries its index and not its value, so nothing is lost.
    std::sort(calls.begin(), calls.end());
    calls.erase(std::unique(calls.begin(), calls.end()), calls.end());
    // This function no longer holds the lock here, so it doesn't keep other threads waiting while
    // the host is called.
    for (const auto& [type, value] : calls)
        owner->callHostCallback(type, value);
}
