// The preset text: what hosts store as the state of a plug-in, and what preset files hold.
//
//     /*@meta ... */                      author, description and tags
//     #AM=Quillane, #Vers, #Endian        where it comes from
//     #nm, #ms ..., #nv, #mv ...          modulation sources by name, as selectors store their numbers
//     #cm=LFO1                            a module, followed by its parameters
//     Rate=1.50
//     $$$$1234                            the data of complex parameters, encoded

#include "circuit/EngineServices.h"
#include "foundation/Log.h"
#include "model/ProcessDescription.h"
#include "parameters/BinaryCodec.h"
#include "parameters/ParaMan.h"
#include "parameters/PresetMeta.h"
#include "parameters/PresetText.h"
#include "storage/Filesystem.h"

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>

using AM_STD::debugLog;
using AM_STD::formatText;

/// Takes a picture of the engine and writes it as text. Only the picture needs the engine's lock.
class PresetWriter {
public:
    // Copies all it needs under the lock, which is released before write is called.
    PresetWriter(AM_ParaMan& manager, const AM_StateScope& scope);
    void write(const AM_ParaMan::ParamReport& report) const;
    // Raw bytes, not yet encoded: a header and its data for each complex parameter in the picture.
    const std::string& getChunks() const { return chunks; }
    const std::string& getFeatures() const { return metaTexts[PresetMeta::features]; }

private:
    struct Parameter {
        // Points into the manager's infos, which must not be rebuilt while the writer lives.
        const AM_ParamInfo* info;
        float value;
        bool isLocked;
    };

    void rememberOrigin();
    bool isSelected(const AM_ParamInfo& info) const;
    bool isModuleWritten(const AM_ParamInfo& info) const;
    std::string formatModule(const AM_ParamInfo& info) const;
    std::string formatParameter(const Parameter& parameter, int& chunk) const;
    std::string formatInteger(const AM_ParamInfo& info, float value) const;

    AM_ParaMan& manager;
    AM_IParameterProvider& provider;
    // 0 writes the whole engine.
    const int selectedModule;
    // Adds headings and a comment behind each value.
    const bool isVerbose;
    int patchVersion;
    std::array<std::string, PresetMeta::numTexts> metaTexts;
    std::vector<Parameter> parameters;
    std::string chunks;
};

PresetWriter::PresetWriter(AM_ParaMan& manager, const AM_StateScope& scope)
    : manager(manager), provider(*manager.owner), selectedModule(scope.module),
      isVerbose(manager.getCoreInteger(k_PatchFormat) == 2) {
    if (selectedModule)
        std::printf("ParaMan selectedModule: %d\n", selectedModule);
    // Held until the constructor ends, so that values, texts and chunks belong to the same moment.
    std::lock_guard guard(manager.owner->getInstanceLock());
    patchVersion = manager.owner->getProcessContext()->patchVersion;
    for (int i = 0; i < PresetMeta::numTexts; ++i)
        metaTexts[i] = manager.getCoreText(PresetMeta::parameters[i]);
    // Comes before the parameters are collected, so that they are copied with the origin already
    // stored. It needs the author in metaTexts, which therefore has to be filled first.
    rememberOrigin();

    uint32_t excluded = AM_ParamFlag_Hidden | AM_ParamFlag_NotSaved;
    if (!scope.instanceSettings)
        excluded |= AM_ParamFlag_Instance;
    std::vector<int> complexParameters;
    // No module has this index, so the first parameter that passes the filter triggers the check
    // below.
    int module = -1;
    bool isWritten = true;
    parameters.reserve(manager.infos.size());
    for (const AM_ParamInfo& info : manager.infos) {
        if ((selectedModule > 0 && !isSelected(info)) || info.type == AM_Param_Meter || info.has(excluded))
            continue;
        // The answer for a module is taken from its first parameter that passes the filter and
        // then reused. This needs infos to keep the parameters of a module together.
        if (info.moduleIndex != module) {
            module = info.moduleIndex;
            isWritten = isModuleWritten(info);
        }
        if (!isWritten)
            continue;
        parameters.push_back({&info, manager.getParamValue(info.ParamID, false), info.has(AM_ParamFlag_Locked)});
        // Collected in the order of the parameters, because write numbers the chunks by counting
        // complex parameters in that same order.
        if (info.kind() == AM_Param_Complex)
            complexParameters.push_back(info.ParamID);
    }
    manager.writeComplexChunks(complexParameters, chunks);
}

/// A preset keeps its first author and, once somebody else saves it, the name of the preset it was made from.
void PresetWriter::rememberOrigin() {
    // As it will be read: else the preset would seem to have changed hands.
    const std::string author =
        PresetMeta::unescape(PresetMeta::escape(metaTexts[0], 0), 0).substr(0, manager.getCoreCapacity(k_MidiA) - 1);
    // Without an author there is nobody to compare with, and the stored origin stays as it is.
    if (author.empty())
        return;
    // Only an empty field is filled, so later authors don't replace the first.
    if (!*manager.getCoreText(k_MidiA))
        manager.setCoreText(k_MidiA, author.c_str());
    // On a first save the author was stored just above, so the names agree and no origin is noted.
    // A different author later stores the current file name, once: a filled field is kept.
    if (author != manager.getCoreText(k_MidiA) && !*manager.getCoreText(k_MidiP))
        manager.setCoreText(k_MidiP, manager.getCoreText(k_PatchFile));
}

/// Whether a preset of one module holds the parameter: the module's own ones, and those of the modules in a circuit.
bool PresetWriter::isSelected(const AM_ParamInfo& info) const {
    if (info.moduleIndex == selectedModule)
        return true;
    const AM_AudioObject* object = manager.owner->getModuleObject(info.moduleIndex);
    if (!object) {
        debugLog("ALERT: Module with ID %d is NULL", info.moduleIndex);
        return false;
    }
    // Goes up through all the parents, so a module nested several levels deep in the selected
    // circuit is found too. The cast is unchecked and relies on each parent being an
    // AM_AudioObject.
    for (const AM_Tree* node = object->getParent(); node; node = node->getParent()) {
        const auto* circuit = static_cast<const AM_AudioObject*>(node);
        // The index alone isn't enough: a parent that isn't a circuit doesn't bring its children
        // into the preset.
        if (circuit->getObjectIndex() == selectedModule && (circuit->getTypeFlags() & AM_Type_Circuit))
            return true;
    }
    debugLog("%s not part of save", object->getName());
    return false;
}

// Modules are left out only when the whole engine is saved with compression on and their owner is
// inactive. A preset of one module is written in full even if that module is inactive.
bool PresetWriter::isModuleWritten(const AM_ParamInfo& info) const {
    return selectedModule != 0 || !manager.getCoreInteger(k_PatchCompression) || manager.isOwnerActive(info);
}

// Hands the text over in pieces, in reading order. A piece lives only during the call of report,
// so the receiver has to copy it.
void PresetWriter::write(const AM_ParaMan::ParamReport& report) const {
    const auto put = [&](const std::string& piece) { report(piece.c_str()); };

    bool hasMeta = false;
    for (int i = 0; i < PresetMeta::numTexts; ++i) {
        if (metaTexts[i].empty())
            continue;
        // The block is opened by the first text that isn't empty; when all are empty, neither its
        // start nor its end is written.
        if (!hasMeta)
            put("/*@meta\n\n");
        hasMeta = true;
        put(std::string(PresetMeta::keys[i]) + "\n'");
        put(PresetMeta::escape(metaTexts[i], i));
        put("'\n\n");
    }
    if (hasMeta)
        put("*/\n\n");

    put(formatText("#AM=%s\n", manager.owner->getPluginDescription()->pluginName));
    // In hexadecimal: a version of 288 appears as 120.
    put(formatText("#Vers=%X\n", patchVersion));
    // The chunks are copied from memory as they are, so a reader on another machine needs this to
    // interpret their numbers.
    put(std::endian::native == std::endian::big ? "#Endian=big\n" : "#Endian=little\n");
    if (isVerbose)
        put("\n/*\n\n\tModulator Reference Table\n\n*/\n\n");
    // The position of a name in this list, from 0, is the number that selectors store. The names
    // let PresetSources find the source again in an engine that orders them differently.
    put(formatText("#nm=%d\n", static_cast<int>(manager.modSources.size())));
    for (const AM_ModSourceRecord& source : manager.modSources)
        put(formatText("#ms=%s\n", source.name));
    put(formatText("#nv=%d\n", static_cast<int>(manager.secondaryModSources.size())));
    for (const AM_ModSourceRecord& source : manager.secondaryModSources)
        put(formatText("#mv=%s\n", source.name));

    int module = -1, chunk = 0;
    for (const Parameter& parameter : parameters) {
        const AM_ParamInfo& info = *parameter.info;
        // A heading is due whenever the module changes, and parameters below it carry no module
        // name themselves. Parameters of one module must therefore follow each other.
        if (info.moduleIndex != module)
            put(formatModule(info));
        module = info.moduleIndex;
        // The counter is shared by all modules and grows only with complex parameters.
        put(formatParameter(parameter, chunk));
        if (parameter.isLocked)
            put(formatText("#lock=%s:%s\n", provider.getModule(module)->shortId, info.shortName));
    }
}

std::string PresetWriter::formatModule(const AM_ParamInfo& info) const {
    const AM_ObjectNameRecord* module = provider.getModule(info.moduleIndex);
    // A preset of one module names just the kind, "VCF" instead of "VCF0", so it isn't tied to one
    // of several equal modules.
    const std::string id = selectedModule > 0 ? getModuleKind(module->shortId) : module->shortId;
    // The short format has an empty first argument so that both formats take the same two.
    return formatText(isVerbose ? "\n/*\n\n\t%s\n\n*/\n\n#cm=%s\n" : "%s#cm=%s\n", isVerbose ? module->longName : "",
                      id);
}

std::string PresetWriter::formatParameter(const Parameter& parameter, int& chunk) const {
    const AM_ParamInfo& info = *parameter.info;
    const char* comment = info.name;
    switch (info.kind()) {
    case AM_Param_Integer:
        return formatInteger(info, parameter.value);
    case AM_Param_Continuous:
    case AM_Param_XYAxis:
        return formatText(isVerbose ? "%s=%s\t\t\t// %s\n" : "%s=%s\n", info.shortName,
                          formatParameterValue(parameter.value), comment);
    case AM_Param_Complex:
        // Writes the position of the data among the chunks instead of a value: the third complex
        // parameter gets 2.
        return formatText(isVerbose ? "%s=%d\t\t\t\t// binary data for %s\n" : "%s=%d\n", info.shortName, chunk++,
                          comment);
    case AM_Param_Reference: {
        // The value is the index of another parameter. Without a target the line reads
        // "none:assigned", which keeps the form of module and parameter.
        const AM_ParamInfo* target = manager.getInfo(static_cast<int>(parameter.value));
        return formatText(isVerbose ? "%s=%s:%s\t// %s\n" : "%s=%s:%s\n", info.shortName,
                          target ? provider.getModule(target->moduleIndex)->shortId : "none",
                          target ? target->shortName : "assigned", comment);
    }
    // Other kinds leave no line in the text.
    default:
        return {};
    }
}

std::string PresetWriter::formatInteger(const AM_ParamInfo& info, float parameterValue) const {
    // Rounds to the nearest whole number, halves upwards: 2.5 gives 3 and -1.5 gives -1.
    const int value = static_cast<int>(std::floor(parameterValue + 0.5f));
    const AM_ValueName* names = nullptr;
    const int count = manager.getParameterValueNames(info.ParamID, names);
    // The names start at the smallest value: with a minimum of 1, the value 3 has names[2]. Values
    // beyond the list have no name and are written as numbers.
    const int number = value - static_cast<int>(info.minValue);
    const char* name = number >= 0 && number < count ? names[number].text : nullptr;

    std::string text = formatText("%d", value);
    // A name with characters that mean something to the reader wouldn't come back.
    if (info.has(AM_ParamFlag_SavedByName) && name && !std::strpbrk(name, "'/<$"))
        text = formatText("'%s'", name);
    if (!isVerbose)
        return formatText("%s=%s\n", info.shortName, text);
    if (name)
        return formatText("%s=%s\t\t\t\t// %s=%s\n", info.shortName, text, info.name, name);
    return formatText("%s=%s\t\t\t\t// %s\n", info.shortName, text, info.name);
}

// Appends the chunks without gaps or an index, so a reader finds the next one by the size in the
// header. With a capacity of 100, the second chunk starts at byte 116.
void AM_ParaMan::writeComplexChunks(const std::vector<int>& parameters, std::string& out) {
    for (int index : parameters) {
        const AM_ParamInfo& info = infos[index];
        PresetChunkHeader header;
        // The full capacity, not the length in use, so the data must be readable up to there.
        header.size = info.capacity();
        header.minValue = info.minValue;
        header.defaultValue = info.defaultValue;
        out.append(reinterpret_cast<const char*>(&header), sizeof header);
        const void* const data = owner->getParameterText(index);
        if (!data)
            debugLog("dataPtr == NULL");
        // Clocks and missing data become zeros of the same size. Leaving the chunk out would shift
        // the numbers of all that follow.
        if (data && !isClock(index))
            out.append(static_cast<const char*>(data), header.size);
        else
            out.append(header.size, '\0');
    }
}

void AM_ParaMan::createSetting(const ParamReport& report, const AM_StateScope& scope) {
    if (!report) {
        std::printf("AM_ParaMan::createSetting: inParamReportProc is NULL!\n");
        return;
    }
    // The lock is already released when report is called. Only the text is handed out; the chunks
    // it refers to by number are added in getStateText.
    PresetWriter(*this, scope).write(report);
}

std::string AM_ParaMan::getStateText(const char* header, const AM_StateScope& scope) {
    // Goes out before the picture is taken; its counterpart with 1 follows when the text is
    // complete, so a return in between would have to send that too.
    sendMessage(0, AM_Message_StateText, 0, nullptr);
    const PresetWriter writer(*this, scope);
    debugLog("\n\nBefore, From State Meta: %s\n\n", writer.getFeatures());

    std::string text;
    text.reserve(16384);
    if (header) {
        text = header;
        for (char& c : text) // a line end in it would end the line that hosts and reader take for the header
            c = c == '\n' || c == '\r' ? ' ' : c;
        text += '\n';
    }
    writer.write([&](const char* piece) { text += piece; });

    // Makes room for at least one closing zero and rounds up to a multiple of 4: 10 characters
    // give 12, and 12 give 16.
    const std::size_t roundedSize = (text.size() + 1 + 3) & ~std::size_t{3};
    const std::string& chunks = writer.getChunks();
    if (chunks.empty()) {
        // The new characters are zeros, so the text also ends properly for those who read it as a
        // C string.
        text.resize(roundedSize);
    } else {
        // Fills with line ends instead, since a zero here would end the text before the binary
        // section.
        text.resize(roundedSize - 1, '\n');
        // The number counts the bytes before encoding, not the characters that follow.
        text += formatText("\n\n// Section for ugly compressed binary Data\n// DON'T TOUCH THIS\n\n$$$$%d\n",
                           static_cast<int>(chunks.size()));
        AM_BinaryCodec::encode(text, chunks.data(), chunks.size());
        text += '\n';
        text.append(2, '\0');
    }

    if (owner->getAudioPreference(k_Pref_BinaryState))
        dumpState(text);
    debugLog("\n\nreturn stateInfo State Meta: %s\n\n", writer.getFeatures());
    sendMessage(0, AM_Message_StateText, 1, nullptr);
    return text;
}

/// Writes the state as a source file, for states that are built into a program.
void AM_ParaMan::dumpState(const std::string& state) {
    const AM_ProcessDescription& product = *owner->getPluginDescription();
    const std::shared_ptr<AM_Filesystem> filesystem = owner->getFilesystem();
    debugLog("\n\nBINARY STATE\n\n");
    std::string source = formatText("int initStateSize = %d;\n\n", static_cast<int>(state.size()));
    source += "char init_state[] = {\n";
    for (std::size_t i = 0; i < state.size(); ++i) {
        // Starts a new row after every 32 numbers.
        if (i % 32 == 0)
            source += '\n';
        // Bytes from 128 on become negative, 233 for example -23, to fit an array of signed char.
        source += formatText("%d,", static_cast<signed char>(state[i]));
    }
    source += "\n};\n\n";
    const std::string path = formatText("/support/%s.%X.state.h", product.pluginName, product.vendorVersion);
    // A failure is only logged; the caller still returns the state.
    if (!filesystem || !filesystem->replaceFile(path, source))
        debugLog("can't do that file thing\n");
}
