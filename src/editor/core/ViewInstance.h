#pragma once

#include <atomic>
#include <mutex>
#include <string>

class AM_PreferencesView;

/// What all open editors of one product share, on whatever thread they live. It lives as long as any editor in the
/// process.
struct AM_ViewInstanceRecord {
    explicit AM_ViewInstanceRecord(const char* productName);
    ~AM_ViewInstanceRecord();
    AM_ViewInstanceRecord(const AM_ViewInstanceRecord&) = delete;
    AM_ViewInstanceRecord& operator=(const AM_ViewInstanceRecord&) = delete;

    /// The record of that product, made when there is none. Only for editors that are counted.
    static AM_ViewInstanceRecord& get(const char* productName);
    static void countEditor(int change); // 1 or -1
    static int getNumEditors();

    const std::string name;
    std::atomic<int> openViews = 0;
    std::once_flag preferencesLoaded;
    AM_PreferencesView* const preferences; // null when the process holds too many
};
