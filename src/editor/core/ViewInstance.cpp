#include "editor/core/ViewInstance.h"

#include "foundation/Log.h"
#include "storage/PreferencesView.h"

#include <memory>
#include <vector>

static std::vector<std::unique_ptr<AM_ViewInstanceRecord>>& getRecords() {
    static std::vector<std::unique_ptr<AM_ViewInstanceRecord>> records;
    return records;
}

AM_ViewInstanceRecord::AM_ViewInstanceRecord(const char* productName)
    : name(productName), preferences(AM_PreferencesView::getInstance(productName)) {}

AM_ViewInstanceRecord::~AM_ViewInstanceRecord() {
    AM_STD::debugLog("~AM_ViewInstanceRecord for %s", name);
    if (preferences)
        AM_PreferencesView::destroy(preferences);
}

AM_ViewInstanceRecord& AM_ViewInstanceRecord::get(const char* productName) {
    for (const auto& record : getRecords())
        if (record->name == productName)
            return *record;
    return *getRecords().emplace_back(std::make_unique<AM_ViewInstanceRecord>(productName));
}

void AM_ViewInstanceRecord::deleteAll() {
    getRecords().clear();
}
