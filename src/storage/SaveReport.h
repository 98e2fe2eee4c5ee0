#pragma once

#include <string>

/// Which of the files that the user wanted to save aren't on disk, as one message for him; or which of them couldn't be
/// read.
class SaveReport {
public:
    /// What came of saving or reading a file: 0 or the system's error number. Returns whether that went well.
    bool add(const std::string& diskPath, int error);
    void addFailure(const std::string& diskPath, const std::string& reason);
    bool isEmpty() const { return numFailures == 0; }
    std::string getText(const char* action = "written to") const;

private:
    int numFailures = 0;
    std::string name, folder, reason; // of the first one
};
