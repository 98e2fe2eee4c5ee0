/*
 * Keeps one record per product name for the whole process. Records are made on demand and all
 * freed together when the count of editors returns to 0, with one lock guarding both.
 */
#include "editor/core/ViewInstance.h"

#include "foundation/Log.h"
#include "storage/PreferencesView.h"

#include <memory>
#include <vector>

static std::mutex lock; // of what follows
static std::vector<std::unique_ptr<AM_ViewInstanceRecord>> records;
static int numEditors = 0;

AM_ViewInstanceRecord::AM_ViewInstanceRecord(const char* productName)
    : name(productName), preferences(AM_PreferencesView::getInstance(productName)) {}

AM_ViewInstanceRecord::~AM_ViewInstanceRecord() {
    AM_STD::debugLog("~AM_ViewInstanceRecord for %s", name);
    if (preferences)
        AM_PreferencesView::destroy(preferences);
}

AM_ViewInstanceRecord& AM_ViewInstanceRecord::get(const char* productName) {
    const std::lock_guard guard(lock);
    for (const auto& record : records)
        if (record->name == productName)
            return *record;
    // The vector holds pointers, so references handed out earlier survive its growth.
    return *records.emplace_back(std::make_unique<AM_ViewInstanceRecord>(productName));
}

void AM_ViewInstanceRecord::countEditor(int change) {
    const std::lock_guard guard(lock);
    numEditors += change;
    // The destructors run under the lock, so they mustn't call get or countEditor: the mutex isn't
    // recursive.
    if (numEditors == 0)
        records.clear();
}

int AM_ViewInstanceRecord::getNumEditors() {
    const std::lock_guard guard(lock);
    return numEditors;
}
