#pragma once

#include <string>
#include <string_view>
#include <vector>

/// A skin that can be chosen.
struct AM_SkinScript {
    std::string path; // full for themes, otherwise relative to the scripts folder
    std::string name;
    int themeIndex = 0; // 0 for the product's own
    bool hasEditorSetup = false;
};

/// The skins that can be chosen, as they were found. What can't be found is null.
class SkinList {
public:
    void add(std::string_view path, std::string_view name, int themeIndex, bool hasEditorSetup); // each path once
    const std::vector<AM_SkinScript>& getAll() const { return scripts; }
    const AM_SkinScript* get(int position) const;
    const AM_SkinScript* findOwn() const; // the product's first one
    const AM_SkinScript* findByName(std::string_view name) const;
    const AM_SkinScript* findByPath(std::string_view path) const;
    const AM_SkinScript* findOpen(int themeIndex, std::string_view path) const; // what was read from there

    static std::string getFileName(std::string_view path);

private:
    std::vector<AM_SkinScript> scripts;
};
