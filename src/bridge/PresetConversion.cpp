/*
 * Saves a list of presets anew in a chosen format, using an engine and a view interface of its own
 * so that the sound being played isn't touched. The editor queues such conversions and works on
 * the first one in short slices, one continueConversion call at a time. When it is done, the
 * editor shows its reports, drops it and reloads the folder.
 */
#include "bridge/PresetConversion.h"

#include "bridge/EditorClient.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "storage/ModulePresetList.h"

#include <chrono>

using AM_STD::debugLog;

/// Some disks don't care for case.
static std::string getKey(std::string path) {
    // Works in place on the copy. The result serves only for comparing; files are opened by the
    // path as it was.
    AM_STD::toLower(path.data(), path.c_str());
    return path;
}

// Expects at least one file, since the first one decides the folder. All sources count as taken
// from the start, so no new file can replace one that is still to be converted.
PresetConversion::PresetConversion(std::unique_ptr<AM_AudioMan> newEngine, std::vector<AM_String> newFiles, int format)
    : engine(std::move(newEngine)), view(*this), files(std::move(newFiles)) {
    engine->init();
    view.getPatchLocation(ModulePresetList::mainListName, AM_Presets_Product);
    view.setSaveFormat(format);
    const ModulePresetList* const list = view.getModulePresetList(nullptr);
    if (PresetFolder* const folder = list ? list->findFolder(AM_File(files.front()).getParentPath()) : nullptr)
        view.choosePresetFolder(*folder, nullptr);
    for (const AM_String& file : files)
        taken.insert(getKey(toDiskPath(file)));
}

PresetConversion::~PresetConversion() = default;

// Moves on even when a preset fails, so none is tried twice; only successes are counted. Must not
// be called once all are done.
void PresetConversion::convertNext() {
    count += convert(AM_File(files[next++]));
}

/// What can't be read is left alone, and what would replace another one of the presets, be it new. Whatever else the
/// new file replaces is kept, be it the old one itself.
bool PresetConversion::convert(const AM_File& file) {
    const PresetListItem preset(std::make_unique<AM_File>(file));
    const std::string& name = preset.getName();
    debugLog("PresetConvertAction %s", name);
    const std::string source = toDiskPath(file.getPath()), target = view.getSavePath(name, nullptr);
    // Saving over its own source is allowed. If two files lead to the same target, the first one
    // writes it and the second is refused, as the target is then taken and exists.
    if (target != source && taken.contains(getKey(target)) && AM_FileObject(fromDiskPath(target)).getType() != 0) {
        view.getSaveReport().addFailure(
            target, AM_STD::formatText("\"%s\" would replace another of these presets", file.getName().toUtf8()));
        return false;
    }
    if (!view.loadPresetFile(preset, nullptr, true))
        return false;
    view.setPresetDisplayName(name, preset.getExtension()); // it is no copy under another name
    taken.insert(getKey(target));
    // The order matters: without a successful backup nothing is saved.
    return view.backUpPreset(name, nullptr) && view.savePresetFile(name, nullptr, true, true);
}

// The editor's side

void AM_View_Interface::convertPresets(std::vector<AM_String> files) {
    std::unique_ptr<AM_AudioMan> engine = files.empty() ? nullptr : host.createEngine();
    if (engine)
        conversions.push_back(std::make_unique<PresetConversion>(std::move(engine), std::move(files), saveFormat));
}

int AM_View_Interface::getNumUnconverted() const {
    int number = 0;
    for (const auto& conversion : conversions)
        number += conversion->getTotal() - conversion->getPosition();
    return number;
}

void AM_View_Interface::continueConversion() {
    using namespace std::chrono;
    // The time is checked between presets, so a slow one can take longer than this.
    constexpr auto longest = 10ms; // the host's window waits for it
    if (conversions.empty())
        return;
    PresetConversion& conversion = *conversions.front();
    const auto start = steady_clock::now();
    while (!conversion.isDone() && steady_clock::now() - start < longest)
        conversion.convertNext();
    viewMan->showInfo(0, 1, {}, "Presets converted",
                      AM_STD::formatText("%d of %d", conversion.getPosition(), conversion.getTotal()));
    if (!conversion.isDone())
        return;

    showReports(conversion.getView());
    if (conversion.getCount() > 0 && conversion.getFormat() == AM_Save_NKS)
        viewMan->showMessageBox("Preset Conversion",
                                AM_STD::formatText("%d presets saved as .nksf. Please go to preferences in your NKS "
                                                   "host and Rescan the %s preset directory.",
                                                   conversion.getCount(), copyPluginDescription().pluginName));
    // This destroys the conversion, so its view and counts must not be used any more from here on.
    conversions.pop_front();
    reloadCurrentFolder(nullptr);
}
