#pragma once

#include "bridge/ErrorBoxes.h"
#include "bridge/ParameterValue.h"
#include "model/ParameterProvider.h"
#include "model/ProcessDescription.h"
#include "parameters/StateScope.h"
#include "storage/FileObject.h"
#include "storage/SaveReport.h"

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class AM_AudioMan;
class ControllerAssignmetChunk;
class EditorClient;
class EditorHost;
class ModulePresetList;
class PresetConversion;
class PresetFolder;
class PresetListItem;
struct AM_ControlPort;
struct AM_ParamInfo;

/// What savePresetFile writes into a product's preset.
enum AM_SaveFormat : int {
    AM_Save_HostProgram = 0, // "fxp"
    AM_Save_PresetText = 1,  // "v2o", as all other numbers
    AM_Save_NKS = 3,         // "nksf", in a folder of its own
    AM_Save_Jukebox = 45,    // "repatch": values only
};

/// A parameter as devices that read patch documents call it.
struct AM_JukeboxProperty {
    const char* module; // short ids
    const char* parameter;
    const char* property;
};

/// Everything that an open editor reaches of engine, host and presets. Each editor has its own; it lives longer than
/// the view manager, and belongs to the same thread.
///
/// Parameters are known by their index (AM_ParamInfo::ParamID), modules by short id or long name. Presets come in
/// lists: "Presets" holds the product's, each kind of module has one, and so has each module that can be tuned. A list
/// is named by a module's name or by null, which stands for the first one.
class AM_View_Interface : public AM_IParameterProvider {
public:
    static constexpr int connectionsPerParameter = 8;

    explicit AM_View_Interface(EditorHost& host);
    ~AM_View_Interface() override;

    /// The view manager calls it once, before it makes controls.
    virtual void setupPageParameters(EditorClient& viewMan);
    EditorClient* getViewMan() const { return viewMan; }
    AM_AudioMan* getAudioMan() const; // null when the engine is out of reach
    virtual AM_ProcessDescription copyPluginDescription();
    virtual void resizeEditor(int width, int height); // pixels

    // --- Parameters and modules (ViewInterface_parameters.cpp). With mapped true an index is the host's.
    AM_ParamInfo* getParameterInfo(int index, bool mapped) override;
    int getNumParameters(bool mapped) override;
    int getNumParameters() override;
    AM_ParamInfo* findParameter(const char* module, const char* parameter); // null when there is none
    int getNumModules() override;
    AM_ObjectNameRecord* getModule(int index) override;
    AM_ObjectNameRecord* findModule(const char* name) override;
    AM_ObjectNameRecord* findConnectionByPath(const char* name); // of what stands before the first '/'

    virtual AM_ParameterValue getParameterValue(int parameter);
    /// The value as the parameter can hold it: a number in its range, a text cut, any other block whole.
    static std::optional<AM_ParameterValue> fitValue(const AM_ParamInfo& parameter, const AM_ParameterValue& value);
    /// As the editor shows it; of the present value without another one.
    virtual std::string getParameterText(int parameter, std::optional<float> value = {});
    /// A change that the user has made: it goes to engine, host and controls. Texts are cut to what the parameter
    /// holds.
    virtual void view_setParameter(int parameter, const AM_ParameterValue& value);
    /// Shows a value to the controls that are connected, whoever has set it. Engine and host hear nothing.
    void extern_setParameter(int parameter, const AM_ParameterValue& value, bool mapped = false);
    void resendAllParameters() { resendParameters(-1); }
    void resendParameters(int module);
    virtual void beginEndEdit(int parameter, bool begin); // tells the host of a gesture
    /// A press on a control of the parameter, with its modifiers. True when the host has taken it.
    virtual bool handleHostParameterEvent(int /* parameter */, int /* modifiers */) { return false; }
    void lockParameter(const AM_ParamInfo& parameter, bool lock); // against presets
    void setParameterRange(const char* module, const char* parameter, float minimum, float maximum, float defaultValue);
    void setProgramChangeParameter(int page);
    void clearMidiLearnTarget();
    bool isLearningMidi() const; // the engine waits for a controller

    /// Takes the port off the parameter it is connected to, and connects it to another one when asked to. False when
    /// that has no place left.
    bool connect(AM_ControlPort* port, int parameter, bool connect);
    void reportUnconnectedParameters();

    // --- Which modules the editor shows, and the modulation matrix (ViewInterface_modules.cpp)
    AM_ObjectNameRecord* setConnectionFlag(int module, bool shown); // null when there is none
    AM_ObjectNameRecord* setConnectionFlag(const char* module, bool shown);
    bool hasConnectionFlag(int module) const;
    /// Tells all controls which modules have been switched; with `force` of every module.
    void updateModuleUsage(bool force);
    bool isParameterHidden(const AM_ParamInfo* parameter) const; // it decides which modules are shown
    const std::vector<std::string>& getValueTexts() const { return valueTexts; }

    int resetModSourceCursor(); // the number of sources
    std::string nextModSourceName();
    int getMatrixRowCount() const { return numMatrixRows; }
    int getModMatrixTarget(int row, int slot); // -1 for none
    /// Assigns the parameter, or takes it back when it is assigned. Slot -1 looks for one.
    void getModMatrixText(int row, int target, int slot);

    // --- Messages between editor and engine (ViewInterface_messages.cpp)
    void sendMessage(const char* addressees, const char* subject, const char* body);
    /// Delivers everything that has come from outside since the last call. The view manager calls it every tick.
    void pumpMessages();
    void showOutsideChanges();                                       // of them, what the host has set
    const char* getMessageSubject() const { return messageSubject; } // of the message under way, else null
    const char* getMessageBody() const { return messageBody; }

    // --- Preset lists (ViewInterface_presets.cpp)
    static std::string getModuleKind(const char* moduleName);     // "Amp Envelope 2" is an "Envelope"
    void getPatchLocation(const char* moduleName, int kind);      // makes the list; AM_PresetSelector
    std::string getTuningLocation(const AM_ParamInfo* parameter); // the same for tunings: the list's name
    ModulePresetList* getModulePresetList(const char* listName) const;
    // Null when there is no such list, folder or preset
    PresetFolder* getModulePresetRoot(const char* listName) const;
    PresetFolder* getCurrentPresetFolder(const char* listName) const;
    PresetListItem* getPresetItems(const char* listName) const;
    PresetListItem* doesPresetExist(std::string_view name, const char* extension, const char* listName) const;
    PresetListItem* getCurrentPreset(const char* listName); // null when it isn't in the current folder

    void scanPresetFolders(const char* listName);
    void rescanPresets(const char* listName);                               // and stays in the current folder
    void setModulePresetFolder(PresetFolder* folder, const char* listName); // null is the root
    void showFolderOfPreset();                                              // where the sound that plays came from
    /// The same as setModulePresetFolder, when the user has chosen the folder himself: the instrument's sound is saved
    /// there, too, until another one comes or the browser closes.
    void choosePresetFolder(PresetFolder& folder, const char* listName);
    void forgetChosenFolder() { chosenFolder = {}; }
    void reloadCurrentFolder(const char* listName);
    void loadPresetItems(const char* listName);
    bool createPresetFolder(std::string_view name, const char* listName);
    /// Moves or copies files, one path a line. The sound that plays goes with its own.
    void dropPresets(const std::string& paths, PresetFolder& target, bool copies, const char* listName);
    bool revealFile(const AM_FileObject& file); // shows it in the system's file browser

    // --- Preset names
    const std::string&
    getPresetDisplayName(const char* listName) const;               // "..." until there is one, empty without a list
    const std::string& getPresetSuffix(const char* listName) const; // without a dot
    bool isPresetNamed(const char* listName) const;                 // the sound of a new instance isn't
    std::string getFileOfSound(); // where it came from, on disk; empty when that isn't known
    void setPresetDisplayName(std::string_view name, std::string_view extension, const char* listName = nullptr);
    std::string getPresetnameFromState(bool keepExtension);
    /// After the engine has got another sound from somewhere else: shows the name that came with it.
    virtual void presentPresetChanged();
    void soundReplaced();                               // before anything shows the new one
    virtual void nativePresetChanged(const char* name); // tells the host of a preset chosen in the editor
    void externSetPresetName(const char* name);         // the host has renamed the program

    // --- Loading (ViewInterface_loading.cpp). False when nothing was loaded: sound and names are unchanged then.
    // Steps pass over what can't be; of a single preset the user hears on the next tick.
    bool goNextPreset(const char* listName);
    bool stepPreset(const char* listName); // to the one before
    bool loadPresetFile(const PresetListItem& item, const char* listName, bool keepName = false);

    /// The sound as preset text. For a module's list its module only, for a tuning list the bytes of the tuning.
    virtual std::string getStateInfo(const char* listName = nullptr, bool withInstanceSettings = true);
    virtual bool setStateInfo(std::string_view text, const char* listName = nullptr,
                              AM_LockedParameters locked = AM_LockedParameters::Stay);
    virtual std::string getFxpProgram(); // a whole ".fxp" file

    // --- Saving (ViewInterface_saving.cpp)
    void selectModule(const char* name); // whose preset saveCurrentPreset saves; null: the product's
    bool saveCurrentPreset(std::string_view name, bool withoutQuestion);
    /// Saves a module's preset into its list's current folder, the instrument's back to where its sound came from, or
    /// to the folder that the user has chosen since; without that, no new one lies among the MIDI programs. False when
    /// that failed, or when the user is first asked about a preset of that name. `saved` is called after success, also
    /// when it comes with the user's answer.
    bool savePresetFile(std::string_view name, const char* listName, bool withoutQuestion, bool withoutRefresh = false,
                        std::function<void()> saved = {});
    /// What the user knows the folder by that savePresetFile writes to: "Basses".
    std::string getSaveFolderName(std::string_view name, const char* listName);
    /// The file that savePresetFile would write, on disk; empty when it can't.
    std::string getSavePath(std::string_view name, const char* listName);
    /// Gives another file of the user's its new content, whole; he hears of a failure.
    bool replaceFile(const std::string& path, std::string_view content);
    /// Copies a file of the user's to the first free one of "Bass.v2o.bak0", ".bak1" ..., and answers its path.
    std::optional<std::string> keepCopy(const AM_File& file);
    /// Keeps a copy of the file that savePresetFile would replace. True also when there is none.
    bool backUpPreset(std::string_view name, const char* listName);
    /// Saves files of the current folder of the product's presets again in the present format: some every tick, while
    /// the editor is open. Then the list is read anew.
    void convertPresets(std::vector<AM_String> files);
    int getNumUnconverted() const;                          // files that are still to come
    SaveReport& getSaveReport() { return saveReport; }      // what the user will hear of on the next tick
    void setSaveFormat(int format) { saveFormat = format; } // AM_SaveFormat
    int getSaveFormat() const { return saveFormat; }
    /// The values as a patch document; nothing when a property's parameter doesn't exist.
    std::optional<std::string> exportJukeboxPatch(std::span<const AM_JukeboxProperty> properties);
    virtual void setControllerSections(ControllerAssignmetChunk& chunk); // pages for hardware controllers

protected:
    EditorHost& host;
    std::string defaultExtension = "fxp"; // of presets saved as a host's program

    virtual void sendToEngine(const AM_ParamInfo& parameter, const AM_ParameterValue& value);

private:
    using Connections = std::array<AM_ControlPort*, connectionsPerParameter>;
    struct SaveTarget;

    static std::string cutPath(std::string_view name); // what stands before the first '/'

    // Parameters and modules
    void showPresentValue(const AM_ParamInfo& parameter);
    bool isConnected(int parameter) const;
    void buildValueTexts();
    void countModSources();
    const AM_ParamInfo* findMatrixParameter(const char* format, int row, int slot);
    void setMatrixLimit(const char* format, int row, int slot, float range, float value);

    // What comes from outside
    void deliverMessages();
    void deliverMessage(const std::string& text);

    // Presets
    ModulePresetList& addPresetList(const char* name, int kind);
    AM_FileErr findPresetFolder(const ModulePresetList& list, const char* listName, AM_Directory& folder);
    bool readPresetFolders(ModulePresetList& list, const char* listName);
    void selectFolder(ModulePresetList& list, PresetFolder* folder);
    void tellOfPresets(int message, const ModulePresetList& list);
    static PresetListItem* findPreset(PresetListItem* first, std::string_view name, const char* extension);
    PresetFolder* getSaveFolder(std::string_view name, const ModulePresetList& list);
    PresetFolder* getFolderOfSound(); // null when that isn't known
    std::string getCoreText(const char* parameter);
    void setCoreText(const char* parameter, const std::string& text);
    void sendPresetNameToAudioMan(const std::string& folder); // the engine stores them with the sound
    bool loadNeighbour(const char* listName, bool forward);
    const AM_ParamInfo* findTuningMode(const ModulePresetList& list);
    bool setTuning(const ModulePresetList& list, std::string_view notes);
    bool loadTuning(const PresetListItem& item, const ModulePresetList& list, SaveReport& report);
    bool loadPresetFile(const PresetListItem& item, const char* listName, bool keepName, SaveReport& report);
    AM_ObjectNameRecord* findListModule(const char* listName);
    std::optional<SaveTarget> findSaveTarget(const std::string& name, const char* listName, SaveReport& report);
    bool askToReplace(const SaveTarget& target, const std::string& name, const char* listName, bool withoutRefresh,
                      const std::function<void()>& saved);
    bool writePreset(const SaveTarget& target, const std::string& name, const char* listName);
    bool writeContent(const SaveTarget& target, const std::string& name, const char* listName);
    bool writeNksFile(const std::string& path, const std::string& name);

    void continueConversion();
    void showReports(AM_View_Interface& work); // of its own, or of a conversion

    EditorClient* viewMan = nullptr;
    ErrorBoxes errorBoxes;
    SaveReport saveReport, loadReport;
    std::vector<Connections> connections; // by parameter
    std::vector<bool> shownModules;       // by module
    std::vector<std::string> valueTexts;  // names of the modules, by the value that selects them
    std::unique_ptr<ModulePresetList> presetLists;
    std::string selectedModule; // empty for the product
    AM_String chosenFolder;     // on disk; empty when the sound's own counts
    int saveFormat = AM_Save_PresetText;
    std::deque<std::unique_ptr<PresetConversion>> conversions; // the first one is under way

    int numModSources = 0, numMatrixRows = 0, modSourceCursor = 0;
    // Parameters of "PCore", -1 when there are none
    int ledParam = -1, pageParam = -1, pagesOnParam = -1;
    std::array<int, 2> modUsageParams{-1, -1};
    std::array<int, 2> fetchedOnce{-1, -1}; // reading them takes a message out of the engine
    std::array<uint32_t, 2> lastModUsage{0x8FFFFFFF, 0x8FFFFFFF};

    const char* messageSubject = nullptr;
    const char* messageBody = nullptr;
};

/// How a parameter's value is called.
std::string nameParameterValue(AM_AudioMan& engine, const AM_ParamInfo& info, float value);
