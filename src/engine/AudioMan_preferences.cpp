// What a player prefers, of this engine and of all engines of the product, and the messages that ask for it.

#include "engine/AudioMan.h"
#include "engine/InstanceRecord.h"
#include "engine/InterCom.h"
#include "engine/PreferencesAudio.h"
#include "foundation/Log.h"
#include "parameters/ParaMan.h"
#include "storage/Filesystem.h"

#include <cstring>
#include <tuple>

using AM_STD::debugLog;

namespace {

// loadPreferences() loads this last and only if the filesystem has it; without the file, the state
// set up before stays.
constexpr const char* defaultPreset = "/patches/default.v2o";

} // namespace

// The preferences belong to the record, not to an instance: joinInstances() puts them here once,
// and they last until the record itself is destroyed.
AM_InstanceRec::~AM_InstanceRec() {
    AM_PreferencesAudio::destroy(preferences);
}

// Preferences

AM_PreferencesAudio* AM_AudioMan::getPreferences() {
    // Null until joinInstances() has adopted a record, and for good if the instance stays alone,
    // so every caller checks.
    return sharedRecord ? sharedRecord->preferences : nullptr;
}

const AudioPrefEnum* AM_AudioMan::findAudioPreference(const char* key) {
    AM_PreferencesAudio* preferences = getPreferences();
    return preferences ? preferences->findPreference(key) : nullptr;
}

// True means that the pair of key and value was known, not that the engine changed. An entry with
// a negative index has no engine switch behind it and still counts as a success.
bool AM_AudioMan::setPreference(const char* key, const char* value) {
    AM_PreferencesAudio* preferences = getPreferences();
    const AudioPrefEnum* current = preferences ? preferences->setPreference(key, value) : nullptr;
    if (!current) {
        debugLog("AM_AudioMan::setPreference called but didn't find matching preference value for \"%s\"", value);
        debugLog("AM_AudioMan setPreference called but didn't find matching preference for \"%s\"", key);
        return false;
    }
    if (current->getAudioManIndex() >= 0)
        setAudioPreference(current->getAudioManIndex(), current->getValue());
    return true;
}

/// Done once, before the instance renders.
void AM_AudioMan::loadPreferences() {
    if (!std::strcmp(pluginDescription.pluginName, "AM_Plugin"))
        return; // no product
    debugLog("loadPreferences() - %s", pluginDescription.pluginName);
    AM_ASSERT_TEXT(filesystem, "Plugin must call createFilesystem() in it's constructor!");
    // Must come before the check below, because this call is what sets sharedRecord.
    joinInstances();
    if (sharedRecord)
        paraMan->applyPublishedParameters(*sharedRecord->publishedParameters);
    else
        debugLog("NO CParamTable in INSTANCE REC");
    refreshState();
    if (filesystem->exists(defaultPreset))
        loadPreset(defaultPreset, {.debugSwitches = true});
}

/// Takes over what the product's instances share; the first one builds it. Among too many products it stays alone.
void AM_AudioMan::joinInstances() {
    // Null without a product code or when every record is taken by another product. sharedRecord
    // then stays null, and the preferences with it.
    AM_InstanceRec* record = getInstanceRecord();
    if (!record)
        return;
    {
        // Instances of one product may start on different threads. The first to get the lock fills
        // the record; those that waited find the fields set and skip the building.
        const std::lock_guard guard(record->setUpLock);
        if (!record->preferences)
            record->preferences = AM_PreferencesAudio::getInstance(pluginDescription);
        if (!record->preferences)
            return;
        // Set only once the preferences exist, so a sharedRecord that isn't null implies
        // preferences that aren't null either.
        sharedRecord = record;
        // Read before the table is made below, or the first instance wouldn't recognise itself.
        // The count covers a product whose instances were all closed: the record keeps its table,
        // the next instance raises the count from 0 to 1, and programs and MIDI assignments are
        // made afresh.
        const bool isFirst = !record->publishedParameters || getNumInstances() == 1;
        if (isFirst)
            createMidiPrograms();
        if (!record->publishedParameters) {
            record->publishedParameters = std::make_unique<CustomParamTable>();
            record->publishedParameters->init(*this);
            record->publishedParameters->load(*this);
        }
        if (isFirst) {
            debugLog("getMidiAssignPath(): %s", record->preferences->getMidiAssignPath().c_str());
            record->preferences->loadMidiAssignMap(*filesystem, *this);
        }
    }
    // Programs change on the audio thread, which can't make room for their texts.
    if (const AM_MidiProgramTable::Reader reader(record->midiPrograms); reader.list)
        std::apply([this](auto... sizes) { paraMan->setTextBufferSizes(sizes...); }, reader.list->textSizes);
    // Elsewhere a true result leads to saveMidiAssignments(); here it is dropped, so joining
    // doesn't set off a save.
    midiLearn.exchange();
    record->preferences->loadPreferences(pluginDescription);
    // Sends each current choice through setPreference(), so that the engine switches of this
    // instance follow what the shared preferences hold.
    for (const AudioPrefEnum* current : record->preferences->getAudioPreferences())
        setPreference(current->getKey(), current->getName());
}

// Messages

void AM_AudioMan::createInterCom() {
    interCom = new AM_InterComObject(this, "iCom", 64, 512);
    paraMan->addChild(interCom);
}

// Until createInterCom() has run there is no queue, and the message is dropped silently.
void AM_AudioMan::sendInterComMessage(const char* addressee, const char* subject, const char* body) {
    if (interCom)
        interCom->queueMessage(addressee, subject, body);
}

// Only a preference message ends here. Everything else, including an InterCom message with another
// subject, goes on to the base class after it has been handled.
void AM_AudioMan::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_InterCom) {
        if (auto* carrier = dynamic_cast<AM_InterComCarrier*>(sender);
            carrier && receivePreferenceMessage(carrier->getSubject(), carrier->getBody()))
            return;
    } else if (message == AM_Message_CountMe) {
        // init() asks the audio objects to answer with this message; the total then sizes
        // namesTable.
        ++objectCount;
    } else if (message == AM_Message_NotesStart && context->swingSync) {
        context->swingOrigin = context->songPosition;
        context->swungPosition = 0;
    }
    AM_Object::receiveMessage(sender, message, value, data);
}

/// False when the message is about something else.
bool AM_AudioMan::receivePreferenceMessage(const std::string& subject, const std::string& body) {
    // Handled even when the body can't be decoded or names an unknown preference: the subject
    // decides who the message is for, not its success.
    if (subject == "COM_SET_AUDIO_PREF") {
        std::string key, value;
        if (AM_PreferencesAudio::decodeIntercomMessage(body, key, value))
            setPreference(key.c_str(), value.c_str());
        return true;
    }
    if (subject == "COM_REQUEST_AUDIO_PREF") {
        // The body is the bare key. An unknown key gets no answer, only a line in the log.
        AM_PreferencesAudio* preferences = getPreferences();
        std::string text;
        if (preferences && preferences->getPreference(body.c_str(), text))
            sendInterComMessage("ViewMan", "COM_AUDIO_PREF_STATE_REPORT", text.c_str());
        else
            debugLog("AM_AudioMan received INTERCOM_MESSAGE_REQUEST_AUDIO_PREF but didn't find matching preference");
        return true;
    }
    return false;
}
