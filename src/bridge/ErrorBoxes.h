#pragma once

class EditorClient;

/// While an editor is open, errors that files report from any thread wait here to be shown in it. Every view interface
/// holds one of these.
class ErrorBoxes {
public:
    ErrorBoxes();
    ~ErrorBoxes(); // the last one logs what nobody has shown
    ErrorBoxes(const ErrorBoxes&) = delete;
    ErrorBoxes& operator=(const ErrorBoxes&) = delete;

    void showIn(EditorClient& editor);
};
