#include "storage/AudioPreferenceExtractor.h"

#include "foundation/Log.h"

void AudioPreferenceExtractor::setPreference(const char* group, const char* key, const char* value, int id, int kind,
                                             bool store) {
    if (kind != audioKind)
        return;
    for (const AudioPrefEnum*& entry : list) {
        if (std::string_view(entry->getKey()) != key)
            continue;
        if (const AudioPrefEnum* found = entry->findByName(value)) {
            entry = found;
            return;
        }
        AM_STD::debugLog("Warning! AudioPreferenceExtractor::setPreference didn't find matching preference value for "
                         "\"%s\"",
                         value);
    }
    AM_STD::debugLog("Warning! AudioPreferenceExtractor::setPreference didn't find matching preference for \"%s\"",
                     key);
}
