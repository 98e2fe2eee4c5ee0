#pragma once

#include <string>
#include <string_view>
#include <vector>

/// A category or a subcategory.
struct AM_PresetTag {
    std::vector<std::string> names; // the canonical one, then the other accepted spellings
    std::vector<AM_PresetTag> subCategories;
    bool selected = false;

    bool accepts(std::string_view name) const;
    const char* getName(size_t number) const; // null when there is none
};

/// The categories that presets can have, built from a definition such as
/// "Basses/Bass:Acoustic, Digital|Pads:Strings, Chords & 5ths/Chord Pad|Other", with a mark on each.
///
/// Names compare exactly. An index out of range gives 0, null or false.
class AM_PresetCategories {
public:
    void createTagBase(const char* definition); // null is an empty one
    void destroyTagBase() { categories.clear(); }

    int getNumCategories() const { return static_cast<int>(categories.size()); }
    int getNumSubCategories(int category) const;
    int getMaxNumSubCategories() const;
    const char* getCategoryName(int category) const { return getCategoryAlternative(category, 0); }
    const char* getSubCategoryName(int category, int subCategory) const;
    const char* getCategoryAlternative(int category, int number) const;
    const char* getSubCategoryAlternative(int category, int subCategory, int number) const;

    // Turn accepted spellings into the canonical ones; false when there is no such category.
    bool normalizeCategory(std::string& category) const;
    bool normalizeCategoryAndSubCategory(std::string& category, std::string& subCategory) const;

    // A negative subcategory stands for the category itself.
    bool isSelected(int category, int subCategory) const;
    void setSelected(bool value, int category, int subCategory);
    void clearSelection();
    /// Marks what a text such as "Pads:Strings, Basses" names.
    void selectFromString(const char* selection, bool clearFirst);
    /// The marks as such a text, at most `bufferSize` - 1 bytes of it.
    std::string printSelected(size_t bufferSize) const;

private:
    const AM_PresetTag* find(int category, int subCategory) const;

    std::vector<AM_PresetTag> categories;
};
