/*
 * Keeps one shared object per product in a fixed table and serves that product's sound preferences
 * and MIDI assignments from it. Preferences live in two lists: the current one, which players
 * change, and what the file said last; loading compares a fresh reading with the second to decide
 * what to change in the first. An editor's request runs through receiveCom: the map is brought up
 * to date from the file, edited in memory, written back and announced. The table, the preferences
 * and the reading of the file have a mutex each.
 */
#include "engine/PreferencesAudio.h"

#include "engine/InterCom.h"
#include "foundation/Log.h"
#include "platform/ErrorBox.h"
#include "storage/AudioPreferenceExtractor.h"
#include "storage/Filesystem.h"
#include "storage/Preferences.h"
#include "storage/SaveReport.h"

#include <cstring>

using AM_STD::debugLog;

namespace {

constexpr int k_MaxInstances = 32;
constexpr int k_Message_PrintHost = 163;

// Initialised at compile time, so even constructors of other static objects may call getInstance.
// It guards the table and also the count, as getInstance and destroy construct and delete under
// it.
constinit std::mutex instancesLock;
AM_PreferencesAudio* instances[k_MaxInstances];
int instanceCount = 0;

// Only the first colon divides: "a:b:c" gives "a" and "b:c". Without a colon, key and value stay
// as they were. The key is written before the value is cut out, so it must not be the same string
// as text.
bool split(const std::string& text, std::string& key, std::string& value) {
    const size_t colon = text.find(':');
    if (colon == std::string::npos)
        return false;
    key = text.substr(0, colon);
    value = text.substr(colon + 1);
    return true;
}

} // namespace

// The plug-in's name alone decides, compared as text. The description of the first caller is kept;
// later callers with the same name get that object.
AM_PreferencesAudio* AM_PreferencesAudio::getInstance(const AM_ProcessDescription& description) {
    const std::lock_guard guard(instancesLock);
    for (AM_PreferencesAudio* instance : instances)
        if (instance && !std::strcmp(instance->description.pluginName, description.pluginName))
            return instance;
    // Only after the whole table has been searched: destroy leaves gaps, and the product's object
    // can stand behind one.
    for (AM_PreferencesAudio*& instance : instances)
        if (!instance)
            return instance = new AM_PreferencesAudio(description);
    debugLog("ERROR more than %d %s AM_PreferencesAudio instances!", k_MaxInstances, description.pluginName);
    return nullptr;
}

// Ends the object for everybody who got it from getInstance, as no users are counted. A null
// pointer or one that is no longer in the table matches nothing, so nothing is deleted.
void AM_PreferencesAudio::destroy(AM_PreferencesAudio* instance) {
    const std::lock_guard guard(instancesLock);
    for (AM_PreferencesAudio*& entry : instances)
        if (instance && entry == instance) {
            debugLog("AM_PreferencesAudio::destroy instance destroyed");
            delete instance; // leaves its object host
            entry = nullptr;
        }
}

AM_PreferencesAudio::AM_PreferencesAudio(const AM_ProcessDescription& description) : description(description) {
    debugLog("new instance of  AM_PreferencesAudio created for %s # %d", description.pluginName, ++instanceCount);
}

AM_PreferencesAudio::~AM_PreferencesAudio() {
    debugLog("AM_PreferencesAudio::~AM_PreferencesAudio(), instanceCount after destruction: %d", --instanceCount);
}

void AM_PreferencesAudio::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == k_Message_PrintHost)
        debugLog("got the message! Host= %s", host ? host->name.c_str() : nullptr);
    AM_Object::receiveMessage(sender, message, value, data);
}

// Preferences

AudioPreferenceList AM_PreferencesAudio::getAudioPreferences() {
    const std::lock_guard guard(lock);
    return preferences;
}

const AudioPrefEnum* AM_PreferencesAudio::findPreference(const char* key) {
    const std::lock_guard guard(lock);
    for (const AudioPrefEnum* current : preferences)
        if (std::string_view(current->getKey()) == key)
            return current;
    return nullptr;
}

// Each entry points to its current value, which is asked for the one with the new name; that
// pointer then takes its place in the list. An unknown name leaves the old value. filePreferences
// stays untouched, so that loadPreferences can tell a player's choice from the file's.
const AudioPrefEnum* AM_PreferencesAudio::setPreference(const char* key, const char* value) {
    const std::lock_guard guard(lock);
    for (const AudioPrefEnum*& current : preferences) {
        if (std::string_view(current->getKey()) != key)
            continue;
        if (const AudioPrefEnum* found = current->findByName(value))
            return current = found;
        debugLog("AM_AudioMan::setPreference called but didn't find matching preference value for \"%s\"", value);
        return nullptr;
    }
    return nullptr;
}

bool AM_PreferencesAudio::getPreference(const char* key, std::string& text) {
    // findPreference takes the lock itself, and the mutex is not recursive, so it must not be held
    // here. An unknown key leaves text as it was.
    const AudioPrefEnum* current = findPreference(key);
    if (current)
        text = AM_STD::formatText("%s:%s", current->getKey(), current->getName());
    return current;
}

/// What a player has changed since the file was last read stays, unless the file has changed as well.
void AM_PreferencesAudio::loadPreferences(const AM_ProcessDescription& description) {
    const std::lock_guard reading(fileLock);
    // Starts from the last reading, so an entry that the extractor leaves alone counts as
    // unchanged.
    AudioPreferenceList inFile = filePreferences;
    AudioPreferenceExtractor extractor(inFile);
    AM_Preferences::loadPreferences(description, extractor);
    const std::lock_guard guard(lock); // not before: a state that is being set waits for it, and the sound for that
    // If the file said A and a player chose B, B stays while the file still says A; once it says
    // C, C replaces B. The lists are compared by position, so their order must agree.
    for (size_t i = 0; i < preferences.size(); ++i)
        if (inFile[i] != filePreferences[i])
            preferences[i] = inFile[i];
    filePreferences = inFile;
}

bool AM_PreferencesAudio::decodeIntercomMessage(const std::string& text, std::string& key, std::string& value) {
    const bool hasBoth = split(text, key, value);
    if (!hasBoth)
        debugLog("error: AM_PreferencesAudio::decodeIntercomMessage no delimiter ':' found");
    return hasBoth;
}

bool AM_PreferencesAudio::decodeAudioPreferenceStateIntercomMessage(const std::string& text, std::string& key,
                                                                    std::string& value) {
    const bool hasBoth = split(text, key, value);
    if (!hasBoth)
        debugLog("error: AM_PreferencesAudio::decodeAudioPreferenceStateIntercomMessage no delimiter ':' found");
    return hasBoth;
}

// MIDI assignments

AM_FilePath AM_PreferencesAudio::getMidiAssignPath() const {
    return MidiAssignMap::getFilePath(description.makerName, description.pluginName);
}

bool AM_PreferencesAudio::loadMidiAssignMap(AM_Filesystem& filesystem, AM_IParameterProvider& provider) {
    return midiAssignMap.readFile(filesystem, getMidiAssignPath(), provider);
}

void AM_PreferencesAudio::saveMidiAssignMap(AM_Filesystem& filesystem, AM_IParameterProvider& provider,
                                            AM_InterComObject* interCom) {
    SaveReport report;
    {
        // The inner block lets go of the folder before the user is told of a failure. The editor
        // gets its message in either case.
        const platform::FolderLock lock = AM_Preferences::lockPreferences(description); // the file lies beside them
        midiAssignMap.writeFile(filesystem, getMidiAssignPath(), provider, &report);
    }
    if (!report.isEmpty())
        platform::showErrorBox("Not saved", report.getText());
    sendUpdateMessage(interCom);
}

void AM_PreferencesAudio::updateMidiAssignMap(AM_Filesystem& filesystem, AM_IParameterProvider& provider) {
    midiAssignMap.updateFromFile(filesystem, getMidiAssignPath(), provider);
}

void AM_PreferencesAudio::sendUpdateMessage(AM_InterComObject* interCom) {
    if (!interCom) {
        debugLog("AM_PreferencesAudio::sendUpdateMessage: can't send message because intercom pointer is NULL!");
        return;
    }
    interCom->queueMessage("Preferences,MidiLearnPane,MidiAssignMenu", "MIDI_ASSIGN_MAP_CHANGED",
                           std::to_string(MidiAssignMap::getFileWriteCount()).c_str());
}

void AM_PreferencesAudio::receiveCom(const std::string& subject, const std::string& text, AM_InterComObject* interCom,
                                     AM_IParameterProvider& provider,
                                     const std::shared_ptr<AM_Filesystem>& filesystem) {
    debugLog("AM_PreferencesAudio::receiveCom %d, %s %s", this, subject, text);
    if (filesystem)
        updateMidiAssignMap(*filesystem, provider); // the editor counts rows as they are now
    // The edit comes first in the condition, so it takes effect in memory even without a
    // filesystem; only the saving is left out then.
    if (editAssigns(subject, text, provider) && filesystem)
        saveMidiAssignMap(*filesystem, provider, interCom);
}

/// False when nothing has changed.
bool AM_PreferencesAudio::editAssigns(const std::string& subject, const std::string& text,
                                      AM_IParameterProvider& provider) {
    AM_MidiAssign assign;
    int index = -1;
    if (subject == "SINGLE_MIDI_ASSIGN_CHANGED") { // "3->" and a line of the assignments' file
        const size_t arrow = text.find("->");
        if (arrow == std::string::npos) {
            debugLog("error: AM_PreferencesAudio::receiveCom no delimiter '->' found");
            return false;
        }
        AM_STD::SScanf(text.substr(0, arrow).c_str(), "%d", &index);
        // In "3->" the arrow is at 1, so the index is read from "3" and the line starts at 3.
        // Parsing comes before replacing: a line that cannot be read leaves the map as it is.
        if (!MidiAssignMap::parseLine(text.c_str() + arrow + 2, assign, provider))
            return false;
        if (!midiAssignMap.replaceAssign(index, assign)) {
            debugLog("error: AM_PreferencesAudio::receiveCom -> wtf are you sending me?");
            return false;
        }
        return true;
    }
    if (subject == "ADD_MIDI_ASSIGN")
        return MidiAssignMap::parseLine(text.c_str(), assign, provider) && midiAssignMap.addAssign(assign);
    if (subject == "SINGLE_MIDI_ASSIGN_DELETED") {
        AM_STD::SScanf(text.c_str(), "%d", &index);
        return midiAssignMap.removeAssign(index);
    }
    // An unknown subject changes nothing, so receiveCom neither writes the file nor sends a
    // message.
    return false;
}
