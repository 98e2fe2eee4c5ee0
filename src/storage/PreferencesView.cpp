/*
 * Holds one set of preferences for each product name, in a fixed table that instancesLock guards.
 * Within an instance, setupList has the records meant for the file and defaults has those of each
 * editor's skin; a lookup prefers the first. Setting a value only marks the listeners of its
 * record as having news, and each editor later delivers its own through tellListeners, outside the
 * lock. Before a store, a copy of setupList is merged with the present file, so that changes by
 * other processes survive.
 */
#include "storage/PreferencesView.h"

#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ProcessDescription.h"
#include "storage/ScriptLine.h"

#include <algorithm>
#include <utility>

static constexpr int k_MaxInstances = 32;
static constexpr size_t k_MaxAuthorLength = 126;
static constexpr size_t k_MaxSkinDefaults = 5000;
static constexpr int k_Message_PrintHost = 163;

// Guards the table and, as getInstance and destroy run the constructor and destructor under it,
// the count too.
static std::mutex instancesLock;
static AM_PreferencesView* instances[k_MaxInstances];
static int instanceCount = 0;

// Groups, keys, values and instance names go through this cut both when kept and when looked up,
// so an overlong key still finds its record. Two keys that differ only behind the cut are the same
// preference if group and id agree.
static std::string toField(const char* text) {
    return cutText(text, AM_PreferenceRecord::maxTextLength);
}

// The lock is held from the search to the creation, so two threads asking for the same name get
// the same instance. Callers aren't counted: one call of destroy ends the instance for all who
// have it.
AM_PreferencesView* AM_PreferencesView::getInstance(const char* name) {
    const std::string field = toField(name);
    const std::lock_guard guard(instancesLock);
    for (AM_PreferencesView* instance : instances)
        if (instance && instance->name == field) {
            AM_STD::debugLog("found existing AM_PreferencesView");
            return instance;
        }
    // The entry is a reference, so the assignment fills the first free slot. When all 32 are
    // taken, the caller gets null.
    for (AM_PreferencesView*& instance : instances)
        if (!instance)
            return instance = new AM_PreferencesView(name);
    AM_STD::debugLog("ERROR more than %d %s AM_PreferencesView instances!", k_MaxInstances, name);
    return nullptr;
}

void AM_PreferencesView::destroy(AM_PreferencesView* instance) {
    const std::lock_guard guard(instancesLock);
    // Compares pointers before it touches the object, so null or an instance that isn't in the
    // table is ignored. Clearing the entry makes the slot free for another name.
    for (AM_PreferencesView*& entry : instances)
        if (instance && entry == instance) {
            AM_STD::debugLog("AM_PreferencesView::destroy instance destroyed");
            delete instance; // leaves its object host
            entry = nullptr;
        }
}

AM_PreferencesView::AM_PreferencesView(const char* newName) : name(toField(newName)) {
    AM_STD::debugLog("new instance of AM_PreferencesView created for %s # %d, %d", name, ++instanceCount, this);
}

AM_PreferencesView::~AM_PreferencesView() {
    AM_STD::debugLog("AM_PreferencesView::~AM_PreferencesView(), instanceCount after destruction: %d", --instanceCount);
}

void AM_PreferencesView::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == k_Message_PrintHost)
        AM_STD::debugLog("got the message! Host= %s", host ? host->name.c_str() : nullptr);
    AM_Object::receiveMessage(sender, message, value, data);
}

// The caller holds the lock. The pointer stays valid while other records come and go, as a
// std::list doesn't move its elements.
AM_PreferenceRecord* AM_PreferencesView::find(std::list<AM_PreferenceRecord>& list, const char* group, const char* key,
                                              int id) {
    const std::string groupField = toField(group), keyField = toField(key);
    for (AM_PreferenceRecord& record : list)
        if (record.isFor(groupField, keyField, id))
            return &record;
    return nullptr;
}

// The user's own record hides the default of the skin. The fallback looks at the given editor
// only, and makes an empty list for one not seen before. The caller holds the lock, for as long as
// it uses the pointer.
AM_PreferenceRecord* AM_PreferencesView::getSetupPreferences(const char* group, const char* key, int id,
                                                             const void* editor) {
    if (setupList.empty())
        AM_STD::debugLog("AM_PreferencesView::getSetupPreferences: NO PREFS LOADED");
    AM_PreferenceRecord* const chosen = find(setupList, group, key, id);
    return chosen ? chosen : find(defaults[editor], group, key, id);
}

// The user's records come first, then those of each editor. The pointers lead into the members, so
// they are good only under the lock.
std::vector<std::list<AM_PreferenceRecord>*> AM_PreferencesView::getLists() {
    std::vector<std::list<AM_PreferenceRecord>*> lists = {&setupList};
    for (auto& [editor, records] : defaults)
        lists.push_back(&records);
    return lists;
}

// Passes over setupList, so it still gives the value of the skin after the user has chosen
// another.
std::optional<std::string> AM_PreferencesView::getSkinDefault(const char* group, const char* key, int id,
                                                              const void* editor) {
    const std::lock_guard guard(lock);
    const AM_PreferenceRecord* const record = find(defaults[editor], group, key, id);
    return record ? std::optional(record->value) : std::nullopt;
}

std::optional<std::string> AM_PreferencesView::getPreferenceValue(const char* group, const char* key, int id,
                                                                  const void* editor) {
    const std::lock_guard guard(lock);
    const AM_PreferenceRecord* const record = getSetupPreferences(group, key, id, editor);
    return record ? std::optional(record->value) : std::nullopt;
}

std::vector<AM_PreferenceRecord> AM_PreferencesView::getPreferences() {
    const std::lock_guard guard(lock);
    return {setupList.begin(), setupList.end()};
}

std::string AM_PreferencesView::getAuthor() {
    const std::lock_guard guard(lock);
    return author;
}

bool AM_PreferencesView::setPreference(const char* group, const char* key, const char* value, int id, int type,
                                       const AM_ProcessDescription& description, bool store, bool notify,
                                       const void* editor) {
    const std::lock_guard guard(lock);
    // What comes from the file isn't written back to it. A store would also start another load
    // inside the running one.
    store = store && !AM_Preferences::isLoading();
    const std::string newValue = toField(value);
    // These types belong in the file; the others are defaults of a skin.
    const bool forFile = type == 0 || type == 1 || type == 3;
    std::list<AM_PreferenceRecord>& skinDefaults = defaults[editor];
    AM_PreferenceRecord* const skinDefault = find(skinDefaults, group, key, id);
    AM_PreferenceRecord* record = forFile ? find(setupList, group, key, id) : skinDefault;
    // Happens only for a type meant for the file, since for the others the record is the skin's
    // default itself. The copy brings along the choices for the preferences pane.
    if (!record && skinDefault) { // the skin keeps it: from now on the user's own counts, also for who listens
        record = &setupList.emplace_front(*skinDefault);
        record->type = type;
        auto& listeners = record->uiInfo.listeners;
        listeners.clear();
        // Collects the listeners of all editors and takes them off the defaults. Left there, they
        // would miss changes of the user's record and could be told of a default that no longer
        // counts.
        for (auto& [each, records] : defaults)
            if (AM_PreferenceRecord* const known = find(records, group, key, id)) {
                listeners.insert(listeners.end(), known->uiInfo.listeners.begin(), known->uiInfo.listeners.end());
                known->uiInfo = {};
            }
    }
    // A new default beyond the limit is dropped. The answer is still true, because false stands
    // for a failed write.
    if (!record && !forFile && skinDefaults.size() >= k_MaxSkinDefaults)
        return true; // each search goes through all of them
    if (!record) {
        // A record for the file goes to the front, where storePreferences expects the added one
        // and getPreferences shows the newest. Its changed mark stays false, so that a value
        // already in the file wins. It has no listeners yet, so notify has no effect.
        AM_PreferenceRecord& added = forFile ? setupList.emplace_front() : skinDefaults.emplace_back();
        added.group = toField(group);
        added.key = toField(key);
        added.value = newValue;
        added.id = id;
        added.type = type;
        return !store || storePreferences(description, forFile ? &added : nullptr);
    }

    // A loaded value is what the file has, so it is no change. Otherwise the mark is set and never
    // taken back here: if 5 was loaded and the user picks 7 and then 5 again, it stays, and the 5
    // is written even if another process has put 9 in the file.
    if (AM_Preferences::isLoading())
        record->changed = false;
    else if (record->value != newValue)
        record->changed = true;
    record->value = newValue;
    // Adds to news that is still waiting, so a later quiet change doesn't cancel it. Several
    // changes before the next delivery become one call with the latest value.
    for (auto& each : record->uiInfo.listeners)
        each.hasNews |= notify;
    return !store || storePreferences(description);
}

void AM_PreferencesView::setAuthor(const char* text) {
    const std::string newAuthor = cutText(text, k_MaxAuthorLength);
    const std::lock_guard guard(lock);
    // Loading clears the mark. Otherwise it stays once set, until a store succeeds, even when the
    // old name comes back.
    authorChanged = !AM_Preferences::isLoading() && (authorChanged || author != newAuthor);
    author = newAuthor;
}

namespace {

/// Puts what the file says in place of what this process hasn't changed: another one may have.
struct FileMerger final : AM_IPreferencesStorage {
    // Both references lead to copies that storePreferences makes, so the members stay as they were
    // if the write fails.
    std::list<AM_PreferenceRecord>& records;
    std::string& author;
    bool authorChanged;

    FileMerger(std::list<AM_PreferenceRecord>& records, std::string& author, bool authorChanged)
        : records(records), author(author), authorChanged(authorChanged) {}

    void setPreference(const char* group, const char* key, const char* value, int id, int kind, bool store) override {
        auto record = std::find_if(records.begin(), records.end(),
                                   [&](const auto& known) { return known.isFor(group, key, id); });
        // A preference that only the file knows goes to the end, because storePreferences looks
        // for the added one at the front. It enters the copy alone: it gets written again but
        // doesn't appear in setupList.
        if (record == records.end()) {
            record = records.emplace(records.end());
            record->group = group;
            record->key = key;
            record->id = id;
        }
        // With 3 here and 7 in the file, 7 is written if the record is unmarked and 3 if the user
        // has changed it.
        if (!record->changed)
            record->value = value;
    }
    const char* getPreference(const char* group, const char* key, int id) override { return nullptr; }
    void setAuthor(const char* text) override {
        if (!authorChanged)
            author = text;
    }
};

} // namespace

bool AM_PreferencesView::storePreferences(const AM_ProcessDescription& description) {
    return storePreferences(description, nullptr);
}

/// A preference that has just been added holds a default. If the file has got a value for it meanwhile, that one
/// counts.
bool AM_PreferencesView::storePreferences(const AM_ProcessDescription& description, AM_PreferenceRecord* added) {
    // setPreference already holds this lock when it calls, which is why the mutex is recursive.
    // The order is this lock, then that of the folder, then the file mutex inside loading and
    // storing; taking them in another order elsewhere could deadlock.
    const std::lock_guard guard(lock);
    std::list<AM_PreferenceRecord> records = setupList;
    std::string newAuthor = author;
    FileMerger merger(records, newAuthor, authorChanged);
    // Must come before the load and last until the write is done. Otherwise another process could
    // write in between, and its change would be overwritten.
    const platform::FolderLock fileLock = AM_Preferences::lockPreferences(description);
    // The result doesn't matter: without a file the copies simply stay as they are.
    AM_Preferences::loadPreferences(description, merger);

    const std::string fileName =
        AM_STD::formatText("com.%s.%s.Preferences.txt", description.makerName, description.pluginName);
    const bool hasUserChanges =
        authorChanged || std::any_of(records.begin(), records.end(), [](const auto& record) { return record.changed; });
    // On failure the marks remain, so the next store still treats these values as the user's.
    if (!AM_Preferences::storePreferences(fileName.c_str(), records, description, newAuthor.c_str(), hasUserChanges))
        return false;
    // Relies on setPreference having just put the record at the front, under the same lock, and on
    // the merger adding only at the end. The front of the copy is then this record, with the
    // file's value if there was one.
    if (added)
        added->value = records.front().value;
    // Now that the changes are in the file, a later change by another process may win again.
    for (AM_PreferenceRecord& record : setupList)
        record.changed = false;
    authorChanged = false;
    return true;
}

void AM_PreferencesView::writeDefaults(std::string& skin, const void* editor) {
    const std::lock_guard guard(lock);
    const std::list<AM_PreferenceRecord>& records = defaults[editor];
    if (records.empty())
        return;
    skin += "\n\n/********************************************************"
            "\n*                                                       *"
            "\n*\t\t\t\t\t   Default/Pref Properties           *"
            "\n*                                                       *"
            "\n********************************************************/";
    // The attribute named type carries the group, not the type number of the record. Group "Main",
    // key "size", id 5 and value "2" give type='Main' property='size' id='5' value='2'.
    for (const AM_PreferenceRecord& record : records)
        skin += AM_STD::formatText("\n\nDEFAULT type='%s' property='%s' id='%d' value='%s'",
                                   AM_ScriptLine::toQuotedText(record.group), AM_ScriptLine::toQuotedText(record.key),
                                   record.id, AM_ScriptLine::toQuotedText(record.value));
    AM_STD::debugLog("%d preferences written", records.size());
}

// Listeners registered on these defaults go with them. Those that setPreference has moved to a
// user's record stay until they are unregistered.
void AM_PreferencesView::forgetDefaults(const void* editor) {
    const std::lock_guard guard(lock);
    defaults.erase(editor);
}

// Describes the record that counts for this editor, the user's or else the default. The result
// tells whether there was one.
bool AM_PreferencesView::setPreferenceUIInf(const char* group, const char* key, int id,
                                            const AM_PreferenceDescription& description, const void* editor) {
    const std::lock_guard guard(lock);
    AM_PreferenceRecord* const record = getSetupPreferences(group, key, id, editor);
    if (record) {
        record->uiInfo.choices = description.choices;
        record->uiInfo.kind = 2;
    }
    return record;
}

// Listeners

void AM_PreferencesView::registerListenerToPreference(const char* group, const char* key, int id,
                                                      AM_View_IPreferenceListener* listener, const void* editor) {
    const std::lock_guard guard(lock);
    AM_PreferenceRecord* const record = getSetupPreferences(group, key, id, editor);
    if (!record)
        return;
    // A listener is entered once for each record. Registering it again, even with another editor,
    // leaves the first entry as it is.
    auto& listeners = record->uiInfo.listeners;
    if (std::none_of(listeners.begin(), listeners.end(), [=](const auto& each) { return each.listener == listener; }))
        listeners.push_back({listener, editor});
}

static void removeListener(AM_PreferenceRecord& record, AM_View_IPreferenceListener* listener) {
    std::erase_if(record.uiInfo.listeners, [=](const auto& each) { return each.listener == listener; });
}

// Searches the lists of all editors as well as the user's, since the record that holds the
// listener may have changed after it registered.
void AM_PreferencesView::unregisterListenerToPreference(const char* group, const char* key, int id,
                                                        AM_View_IPreferenceListener* listener) {
    const std::lock_guard guard(lock);
    for (auto* const list : getLists())
        if (AM_PreferenceRecord* const record = find(*list, group, key, id))
            removeListener(*record, listener);
}

// The records hold plain pointers, so a listener has to be taken off before it is destroyed.
void AM_PreferencesView::unregisterListener(AM_View_IPreferenceListener* listener) {
    const std::lock_guard guard(lock);
    for (auto* const list : getLists())
        for (AM_PreferenceRecord& record : *list)
            removeListener(record, listener);
}

// Finds the first waiting listener of this editor. Key and value are copied, as the record may
// change or vanish once the lock is released.
std::optional<AM_PreferencesView::News> AM_PreferencesView::takeNews(const void* editor) {
    const std::lock_guard guard(lock);
    for (auto* const list : getLists())
        for (AM_PreferenceRecord& record : *list)
            for (auto& each : record.uiInfo.listeners)
                if (each.editor == editor && std::exchange(each.hasNews, false))
                    return News{each.listener, record.key, record.value};
    return {};
}

/// One at a time, as a listener may take itself or others off the list.
void AM_PreferencesView::tellListeners(const void* editor) {
    // No lock is held during the call, so a listener may set preferences itself. News that this
    // causes for the same editor is delivered in the same loop, which ends when none is left; a
    // listener that announces its own preference anew on each call would keep it going.
    while (const std::optional<News> news = takeNews(editor))
        news->listener->notifyPreferenceChanged(news->key.c_str(), news->value.c_str());
}

// Doesn't take the lock of the preferences, because the map has its own.
bool AM_PreferencesView::loadMidiAssignMap(AM_Filesystem& filesystem, const AM_FilePath& path,
                                           AM_IParameterProvider& provider) {
    return midiAssignMap.readFile(filesystem, path, provider);
}
