/*
 * Keeps a product's preferences as text, one V_PROPERTY line for each preference and one for the
 * author. Loading takes the whole file into memory under fileMutex, releases that lock and then
 * hands the content line by line to an AM_IPreferencesStorage. Storing goes the other way: it
 * builds the full text from the records and replaces the file with it. While a load runs, a flag
 * of its thread lets the storage tell values from the file from changes made by the user.
 */
#include "storage/Preferences.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "model/ProcessDescription.h"
#include "storage/FileObject.h"
#include "storage/ScriptLine.h"

#include <algorithm>
#include <mutex>

static constexpr char k_Maker[] = "orvi";
static constexpr int k_MaxLineLength = 255;
static constexpr size_t k_MaxValueLength = 254;
// 1 << 18 is 262144 bytes. A larger file is refused and counts as unreadable.
static constexpr int64_t k_MaxFileSize = 1 << 18; // far beyond any real one

// One load or store at a time, of whatever product.
static std::mutex fileMutex;
// Kept per thread, so that a change which another thread makes during a load still counts as a
// change and gets stored.
static thread_local bool loading = false;

bool AM_Preferences::isLoading() {
    return loading;
}

// Splits at each colon, except one at the very start or behind a backslash; the backslash stays in
// the part. "a:b\:c:d" gives "a", "b\:c" and "d", while "a:b:c:d" gives four parts and is refused.
bool AM_Preferences::setPreferenceFromProperty(int id, const char* value, AM_IPreferencesStorage& storage) {
    // Begins with one empty part, so that back() is valid from the first character on. Empty text
    // leaves just this one and is refused below.
    std::vector<std::string> parts(1);
    const std::string text = cutText(value, k_MaxValueLength);
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] == ':' && i > 0 && text[i - 1] != '\\')
            parts.emplace_back();
        else
            parts.back() += text[i];
    }
    if (parts.size() != 3) {
        AM_STD::debugLog("Detected strange number of strings for prefs property '%s'", value);
        return false;
    }
    // The group alone decides the kind. The last argument is false because the value may come from
    // the file and needs no writing back.
    const int kind = parts[0] == "AudioPrefs" ? AM_IPreferencesStorage::audioKind : 0;
    storage.setPreference(parts[0].c_str(), parts[1].c_str(), parts[2].c_str(), id, kind, false);
    return true;
}

void AM_Preferences::setPreferencesFromText(const char* text, int length, AM_IPreferencesStorage& storage) {
    static constexpr AM_ScriptAttribute nameAttribute = {"name", AM_ScriptAttribute::Text};
    static constexpr AM_ScriptAttribute idAttribute = {"id", AM_ScriptAttribute::Integer};
    static constexpr AM_ScriptAttribute valueAttribute = {"value", AM_ScriptAttribute::Text};

    AM_ScriptLine line;
    int position = 0;
    // The loop counts on parse to move the position on, since lines that are skipped below don't
    // touch it.
    while (position < length) {
        line.parse(text, length, position);
        if (AM_STD::Strcmp(line.getWord(0), "V_PROPERTY") != 0) {
            AM_STD::debugLog("setPreferencesFromText error: expecting \"V_PROPERTY\" got \"%s\"", line.getWord(0));
            continue;
        }
        int count;
        line.getValue(idAttribute, count);
        // A line without an id counts as id 0.
        const int id = count > 0 ? line.integers[0] : 0;
        const char* value = line.getValue(valueAttribute, count);
        const char* name = line.getValue(nameAttribute, count);
        if (!value || !name)
            continue;
        if (AM_STD::Strcmp(name, "Preference") == 0)
            setPreferenceFromProperty(id, value, storage);
        else if (AM_STD::Strcmp(name, "Author") == 0)
            storage.setAuthor(value);
    }
}

static AM_FileErr setToSupportFolder(AM_Directory& folder, const AM_ProcessDescription& description,
                                     bool create = true) {
    // Readers pass false for create, so that merely looking for preferences doesn't leave a folder
    // behind.
    return folder.setToSpecialFolder(AM_Folder_Support, 0, k_Maker, description.fileBaseName, create);
}

/// False when there is no such file, or an empty one.
static bool readFile(const std::string& fileName, const AM_ProcessDescription& description, std::string& content) {
    AM_Directory folder;
    if (setToSupportFolder(folder, description, false) != 0 || !folder.exists(fileName))
        return false;
    AM_File file;
    if (const AM_FileErr error = folder.getFile(fileName, file, false)) {
        AM_STD::debugLog("loadDefaults e: %d", error);
        return false;
    }
    AM_STD::debugLog("DEFAULT FILE %d %X", file.isReadable(), file.getModificationDate());
    if (const AM_FileErr error = file.open(0)) {
        AM_STD::debugLog("Can't open UIprefsFile for reading: %d", error);
        return false;
    }
    int64_t size = 0;
    if (const AM_FileErr error = file.size(size); error || size > k_MaxFileSize) {
        AM_STD::debugLog("Can't get size of UIprefsFile: %d", error);
        return false;
    }
    content.resize(size);
    int64_t read = 0;
    if (const AM_FileErr error = file.readBytes(content.data(), size, read)) {
        AM_STD::debugLog("Can't read bytes of UIprefsFile: %d", error);
        return false;
    }
    // Keeps only the bytes that arrived. With none the answer is false, and loadPreferences goes
    // on to its second file name.
    content.resize(read);
    return read > 0;
}

bool AM_Preferences::loadPreferences(const AM_ProcessDescription& description, AM_IPreferencesStorage& storage) {
    std::string content;
    {
        const std::lock_guard lock(fileMutex);
        const auto read = [&](const char* format) {
            return readFile(AM_STD::formatText(format, description.makerName, description.pluginName), description,
                            content);
        };
        // The second name is tried only when the first file is absent, empty or can't be read.
        if (!read("com.%s.%s.Preferences.txt") && !read("com.%s.%s.UIprefs.txt"))
            return false;
    }
    // Zero bytes, as a damaged disk leaves them, must not hide the lines behind them.
    std::replace(content.begin(), content.end(), '\0', '\n');

    // The storage is called without the lock: it may take its own, which another thread holds while it stores.
    struct LoadingScope {
        // The destructor clears the flag however the load ends. It is no counter, so loads on one
        // thread must not nest.
        LoadingScope() { loading = true; }
        ~LoadingScope() { loading = false; }
    } scope;
    AM_LineReader reader(content.c_str());
    char line[k_MaxLineLength + 1];
    while (const int length = reader.readLine(line))
        setPreferencesFromText(line, length, storage);
    return true;
}

// Makes the folder when it is missing. fileMutex isn't taken here, because loadPreferences and
// storePreferences each take it themselves while the caller holds this lock.
platform::FolderLock AM_Preferences::lockPreferences(const AM_ProcessDescription& description) {
    AM_Directory folder;
    setToSupportFolder(folder, description);
    return folder.lock();
}

bool AM_Preferences::storePreferences(const char* fileName, const std::list<AM_PreferenceRecord>& records,
                                      const AM_ProcessDescription& description, const char* author,
                                      bool hasUserChanges) {
    // The author comes first, even without any records, so a stored file has at least this line.
    std::string content = "V_PROPERTY name='Author' id='0' value='" + AM_ScriptLine::toQuotedText(author) + "'\n";
    if (records.empty())
        AM_STD::debugLog("myPrefRec == NULL");
    // A record with group "Main", key "size", value "2" and id 5 gets id='5' and the text
    // Main:size:2 as its value, the order in which setPreferenceFromProperty takes it apart.
    for (const AM_PreferenceRecord& record : records)
        content += "V_PROPERTY name='Preference' id='" + std::to_string(record.id) + "' value='" +
                   AM_ScriptLine::toQuotedText(record.group + ":" + record.key + ":" + record.value) + "'\n";

    const std::lock_guard lock(fileMutex);
    AM_Directory folder;
    AM_FileErr error = setToSupportFolder(folder, description);
    if (!error)
        error = folder.replaceFile(fileName, content);
    // A folder that can't be reached and a file that can't be replaced both end up here. Without
    // changes by the user the log is the only place that mentions them.
    if (error)
        AM_STD::debugLog("Can't store UI Preferences: %d", error);
    if (error && hasUserChanges)
        reportCreateFailure(toDiskPath(folder.getPath()) + fileName, error);
    return error == 0;
}
