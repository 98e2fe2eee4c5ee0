/*
 * Checks the preferences file itself: what is stored comes back, odd lines in a file do no harm,
 * an older file is used where the new one is missing, and a store that fails or meets others
 * leaves a whole file. Product lends a folder and a description with the names that lead to the
 * file. Storing takes a list of records; loading calls back an AM_IPreferencesStorage for the
 * author and for one preference after the other. Listener turns these calls into text, so a test
 * can compare all of them, and their order, at once.
 */
#include "model/ProcessDescription.h"
#include "storage/AudioPreferenceExtractor.h"
#include "storage/Preferences.h"
#include "support/FullDisk.h"
#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

#include <cstring>
#include <thread>

namespace {

constexpr const char* fileName = "com.orvi.Quillane.Preferences.txt";
constexpr const char* oldFileName = "com.orvi.Quillane.UIprefs.txt";

struct Product : ProductFolder {
    AM_ProcessDescription description;
    std::filesystem::path file = data / "Support" / fileName;

    // loadPreferences gets no file name, just the description, so these names have to lead it to
    // the same file that store writes.
    Product() {
        std::strcpy(description.fileBaseName, "Quillane");
        std::strcpy(description.pluginName, "Quillane");
    }
    bool store(const std::list<AM_PreferenceRecord>& records, const char* author) {
        return AM_Preferences::storePreferences(fileName, records, description, author);
    }
};

/// Writes down what it hears, one preference a line.
struct Listener : AM_IPreferencesStorage {
    std::string heard, author;

    void setPreference(const char* group, const char* key, const char* value, int id, int kind, bool store) override {
        // During the callbacks isLoading tells a storage that the values come from the file, and
        // the last argument says not to store them again.
        BOOST_TEST(AM_Preferences::isLoading());
        BOOST_TEST(!store);
        heard +=
            std::string(group) + "|" + key + "|" + value + "|" + std::to_string(id) + "|" + std::to_string(kind) + "\n";
    }
    const char* getPreference(const char*, const char*, int) override { return nullptr; }
    void setAuthor(const char* text) override { author = text; }
};

// Sets no kind, and the file has no place for one either. The kinds heard after loading follow
// from the group: 3 for "AudioPrefs", 0 for the others here.
AM_PreferenceRecord makeRecord(const char* group, const char* key, const char* value, int id = 0) {
    AM_PreferenceRecord record;
    record.group = group;
    record.key = key;
    record.value = value;
    record.id = id;
    return record;
}

} // namespace

BOOST_AUTO_TEST_CASE(preferencesRoundTrip) {
    Product product;
    Listener nothing;
    // The folder is there but empty: without a file, loading fails and nothing is heard.
    BOOST_TEST(!AM_Preferences::loadPreferences(product.description, nothing));

    // Values stand between apostrophes, so one inside the author's name comes back as a
    // typographic one. A line break would end the line: "\r" and "\n" become a space each, hence
    // two spaces between "two" and "lines". Slashes that look like comments survive.
    const struct {
        const char* author;
        const char* readBack;
    } authors[] = {
        {"Jörg Müller-Lüdenscheidt", "Jörg Müller-Lüdenscheidt"},
        {"", ""},
        {"O'Brien Smith", "O’Brien Smith"},
        {"http://x.example///y/*z*/", "http://x.example///y/*z*/"},
        {"two\r\nlines", "two  lines"},
    };
    for (const auto& entry : authors) {
        // "audioprefs" isn't "AudioPrefs" and gets kind 0: case counts. "a//b" comes back whole,
        // while preferencesReader shows that the same text, written by hand, ends at the slashes.
        // So storing has to mark it in a way that loading understands.
        BOOST_TEST(product.store({makeRecord("AudioPrefs", "SmoothMidiCtrls", "SMOOTH"),
                                  makeRecord("AllViews", "DefaultSkin", "Größer & dunkler.txt", 7),
                                  makeRecord("audioprefs", "Path", "a//b", -1)},
                                 entry.author));
        Listener listener;
        BOOST_TEST(AM_Preferences::loadPreferences(product.description, listener));
        BOOST_TEST(listener.author == entry.readBack);
        BOOST_TEST(listener.heard == "AudioPrefs|SmoothMidiCtrls|SMOOTH|0|3\n"
                                     "AllViews|DefaultSkin|Größer & dunkler.txt|7|0\n"
                                     "audioprefs|Path|a//b|-1|0\n");
    }
    // Five stores have gone to the same file, and it begins with the last author: storing replaces
    // the file and doesn't append.
    BOOST_TEST(product.read(product.file)
                   .starts_with("V_PROPERTY name='Author' id='0' value='two  lines'\n"
                                "V_PROPERTY name='Preference' id='0' value='AudioPrefs:SmoothMidiCtrls:SMOOTH'\n"));
}

BOOST_AUTO_TEST_CASE(preferencesReader) {
    const std::string begin = "V_PROPERTY name='Preference' id='2' value='";
    const struct {
        std::string content;
        // Null where the exact result is left open: of the 400 letters some may be heard or none,
        // as long as the text stays below 255 bytes.
        const char* heard;
    } cases[] = {
        {begin + "G:K:V'\r\n\r\n" + begin + "G:L:W'\r\n", "G|K|V|2|0\nG|L|W|2|0\n"},
        {begin + "G:K:a=b\tc'", "G|K|a b c|2|0\n"},
        {begin + "G:K:a//b'\n", "G|K|a|2|0\n"},
        {begin + "G:K:a/*b'\n" + begin + "G:L:W'\n", "G|K|a|2|0\nG|L|W|2|0\n"},
        {begin + "G:K:V:W'\n" + begin + "G:K'\n" + begin + ":G:K'\n", ""},
        {begin + "G:K:a\\:b'\n", "G|K|a\\:b|2|0\n"},
        {begin + "AudioPrefs:K:V'\n" + begin + "AudioPrefs2:K:V'\n", "AudioPrefs|K|V|2|3\nAudioPrefs2|K|V|2|0\n"},
        {"V_PROPERTY value='G:K:V' name='Preference'\n", "G|K|V|0|0\n"},
        {"V_PROPERTY value='' name='Preference' id='1'\n", ""},
        {"PROPERTY name='Preference' id='2' value='G:K:V'\n", ""},
        {"V_PROPERTY name='Else' id='2' value='G:K:V'\n", ""},
        // Zero bytes and binary lines hide nothing behind them.
        {std::string("\0\0\xFF\xFE'\x01", 6) + "\n" + begin + "G:K:V'\n", "G|K|V|2|0\n"},
        {std::string(5000, 'x') + "\n" + begin + "G:K:V'\n", "G|K|V|2|0\n"},
        {"V_PROPERTY id='1 2 3 4 5 6 7 8 9 1 2 3 4 5 6 7 8 99999999999999999999999'", ""},
        {"V_PROPERTY name='Preference' value='G:K:" + std::string(400, 'v') + "'", nullptr},
    };
    for (const auto& entry : cases) {
        Product product;
        product.write(product.file, entry.content);
        Listener listener;
        // True means that there was a file to read, even if not one of its lines held a
        // preference.
        BOOST_TEST(AM_Preferences::loadPreferences(product.description, listener));
        if (entry.heard)
            BOOST_TEST(listener.heard == entry.heard, entry.content << ": " << listener.heard);
        else
            BOOST_TEST(listener.heard.size() < 255u);
    }
}

BOOST_AUTO_TEST_CASE(olderPreferencesFile) {
    Product product;
    product.write(product.data / "Support" / oldFileName,
                  "V_PROPERTY name='Preference' id='0' value='AudioPrefs:Auto Tag Features:on load'\n"
                  "V_PROPERTY name='Preference' id='0' value='Prefs:NKS Auto Map:YES'\n"
                  "V_PROPERTY name='Preference' id='0' value='AudioPrefs:SmoothMidiCtrls:maybe'\n");
    product.write(product.file, ""); // counts as missing
    AudioPreferenceList list;
    AudioPreferenceExtractor extractor(list);
    BOOST_TEST(AM_Preferences::loadPreferences(product.description, extractor));
    // The values are single objects, so comparing pointers is enough. One entry moves from NEVER
    // to ON_LOAD; the group "Prefs" and the value "maybe" change nothing, so the rest has to equal
    // a fresh list.
    const AudioPreferenceList defaults;
    for (size_t i = 0; i < list.size(); i++)
        BOOST_TEST(list[i] == (defaults[i] == &AutoTag_Features::NEVER ? &AutoTag_Features::ON_LOAD : defaults[i]));
}

BOOST_AUTO_TEST_CASE(failedStoreKeepsTheOldFile) {
    Product product;
    BOOST_TEST(product.store({makeRecord("G", "K", "old")}, "me"));
    const std::string old = product.read(product.file);

    bool stored;
    {
        // The author's line takes 43 bytes and the two records 52 each, 147 together, so the store
        // breaks off on the way. The block ends the shortage before the old file is read.
        const FullDisk fullDisk(100);
        stored = product.store({makeRecord("G", "K", "new"), makeRecord("G", "L", "new")}, "me");
    }
    BOOST_TEST(!stored);
    BOOST_TEST(product.read(product.file) == old);
    // The file is alone in its folder: the failed store has left no half-written one beside it.
    BOOST_TEST(std::distance(std::filesystem::directory_iterator(product.data / "Support"), {}) == 1);

    std::filesystem::remove_all(product.data / "Support");
    product.write(product.data / "Support", "not a folder");
    BOOST_TEST(!product.store({}, "me"));
}

BOOST_AUTO_TEST_CASE(preferencesFromManyThreads, *boost::unit_test::label("threads")) {
    Product product;
    product.store({makeRecord("G", "K", "0"), makeRecord("G", "L", "0")}, "");
    std::vector<std::thread> threads;
    std::atomic<int> torn = 0;
    // Each thread needs its own copy of i, as the loop goes on counting while they run.
    for (int i = 0; i < 8; i++)
        threads.emplace_back([&, i] {
            struct Values : AM_IPreferencesStorage {
                std::vector<std::string> values;
                void setPreference(const char*, const char*, const char* value, int, int, bool) override {
                    values.push_back(value);
                }
                const char* getPreference(const char*, const char*, int) override { return nullptr; }
                void setAuthor(const char*) override {}
            };
            for (int round = 0; round < 50; round++) {
                // Unique to thread and round, as there are fewer than 100 rounds: thread 3 in
                // round 7 writes 307. Both records get it, so two different values in one load
                // mean a mixture of two stores. That the pair is another thread's is fine.
                const std::string value = std::to_string(i * 100 + round);
                bool good =
                    product.store({makeRecord("G", "K", value.c_str()), makeRecord("G", "L", value.c_str())}, "");
                Values storage;
                good &= AM_Preferences::loadPreferences(product.description, storage);
                good &= storage.values.size() == 2 && storage.values[0] == storage.values[1];
                // Failures are counted here and checked after all threads have ended, as the
                // checks of Boost.Test aren't made for several threads at once.
                torn += !good;
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    BOOST_TEST(torn == 0);
}
