#pragma once

#include <string>

/// Which of the files that the user wanted to save aren't on disk, as one message for him.
class SaveReport {
public:
    /// What came of saving a file: 0 or the system's error number. Returns whether it is saved.
    bool add(const std::string& diskPath, int error);
    void addFailure(const std::string& diskPath, const std::string& reason);
    bool isEmpty() const { return numFailures == 0; }
    std::string getText() const;

private:
    int numFailures = 0;
    std::string name, folder, reason; // of the first one
};
