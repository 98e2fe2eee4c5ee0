#pragma once

#include <string>

class AM_PreferencesView;

/// What all open editors of one product share. It lives as long as any editor in the process.
struct AM_ViewInstanceRecord {
    explicit AM_ViewInstanceRecord(const char* productName);
    ~AM_ViewInstanceRecord();
    AM_ViewInstanceRecord(const AM_ViewInstanceRecord&) = delete;
    AM_ViewInstanceRecord& operator=(const AM_ViewInstanceRecord&) = delete;

    /// The record of that product, made when there is none.
    static AM_ViewInstanceRecord& get(const char* productName);
    static void deleteAll();

    const std::string name;
    int openViews = 0;
    AM_PreferencesView* const preferences; // null when the process holds too many
};
