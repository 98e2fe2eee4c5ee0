/*
 * Parses a text definition into categories with subcategories, each a tag with one or more
 * accepted spellings, and keeps a selection mark on every tag. Definition and selection texts both
 * go through the same splitter, which cuts and trims the pieces. Lookups by index pass through one
 * bounds-checked find, lookups by spelling through findTag. The tag base has to be created before
 * marks are set, since rebuilding it discards them together with the tags. Selections are read
 * from and printed as text in the same notation.
 */
#include "storage/PresetCategories.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"

#include <algorithm>

// Longer input is cut and surplus names are dropped; neither makes the parsing fail.
static constexpr size_t k_MaxNames = 32;
static constexpr size_t k_MaxNameLength = 1023;
static constexpr size_t k_MaxEntryLength = 4095;

/// The trimmed pieces between the delimiters; none for an empty text.
static std::vector<std::string> splitEntries(const std::string& text, char delimiter, size_t maximumLength) {
    std::vector<std::string> pieces;
    if (text.empty())
        return pieces;
    pieces = AM_STD::stdString_split(text, delimiter, 0, false);
    for (std::string& piece : pieces) {
        // The cut comes before the trimming, so leading blanks count towards the limit and a blank
        // left at the cut is removed too.
        piece = cutText(piece, maximumLength);
        AM_STD::trimWhitespace(piece);
    }
    return pieces;
}

// "Chords & 5ths/Chord Pad" gives two names, of which the first is the canonical one. An empty
// list gives a tag without names, which accepts nothing but still takes up an index.
static AM_PresetTag createTag(const std::string& nameList) {
    AM_PresetTag tag;
    for (std::string& name : splitEntries(nameList, '/', k_MaxNameLength)) {
        if (tag.names.size() < k_MaxNames)
            tag.names.push_back(std::move(name));
        else
            AM_STD::debugLog("ALERT: Tag %s has more than %d alternatives!", tag.names[0], k_MaxNames);
    }
    return tag;
}

/// The first tag that goes by the name, or null.
template <class Tags> static auto findTag(Tags& tags, std::string_view name) {
    // The result points into the vector and is const or not as the tags are, so selectFromString
    // can set marks through it while the const methods can't.
    const auto found = std::find_if(tags.begin(), tags.end(), [=](const auto& tag) { return tag.accepts(name); });
    return found == tags.end() ? nullptr : &*found;
}

bool AM_PresetTag::accepts(std::string_view name) const {
    return std::find(names.begin(), names.end(), name) != names.end();
}

// The pointer belongs to the stored string and ends with the tag, so it mustn't be kept across
// createTagBase or destroyTagBase.
const char* AM_PresetTag::getName(size_t number) const {
    return number < names.size() ? names[number].c_str() : nullptr;
}

void AM_PresetCategories::createTagBase(const char* definition) {
    // Pointers and marks from an earlier definition end here, even if the new one is null.
    categories.clear();
    // The text is split at '|' first, then ':', ',' and '/'. "Basses/Bass:Acoustic, Digital" thus
    // becomes one category with two spellings and two subcategories.
    for (const std::string& entry : splitEntries(definition ? definition : "", '|', k_MaxEntryLength)) {
        // What follows a second colon has no meaning.
        const std::vector<std::string> parts = splitEntries(entry, ':', k_MaxEntryLength);
        // An empty entry has no parts, yet it still gets a nameless category. The reference stays
        // valid because nothing else is added to the categories during this pass.
        AM_PresetTag& category = categories.emplace_back(createTag(parts.empty() ? "" : parts[0]));
        if (parts.size() > 1)
            for (const std::string& nameList : splitEntries(parts[1], ',', k_MaxEntryLength))
                category.subCategories.push_back(createTag(nameList));
    }
}

const AM_PresetTag* AM_PresetCategories::find(int category, int subCategory) const {
    if (category < 0 || category >= getNumCategories())
        return nullptr;
    if (subCategory < 0)
        return &categories[category];
    // getNumSubCategories calls back into this method, but with -1, which has returned above; so
    // the recursion ends after one step.
    if (subCategory >= getNumSubCategories(category))
        return nullptr;
    return &categories[category].subCategories[subCategory];
}

int AM_PresetCategories::getNumSubCategories(int category) const {
    const AM_PresetTag* tag = find(category, -1);
    return tag ? static_cast<int>(tag->subCategories.size()) : 0;
}

int AM_PresetCategories::getMaxNumSubCategories() const {
    int maximum = 0;
    for (int i = 0; i < getNumCategories(); i++)
        maximum = std::max(maximum, getNumSubCategories(i));
    return maximum;
}

const char* AM_PresetCategories::getSubCategoryName(int category, int subCategory) const {
    return getSubCategoryAlternative(category, subCategory, 0);
}

const char* AM_PresetCategories::getCategoryAlternative(int category, int number) const {
    // The upper limit of the number is checked by getName, the lower one here, before it turns
    // into an unsigned value.
    const AM_PresetTag* tag = find(category, -1);
    return tag && number >= 0 ? tag->getName(number) : nullptr;
}

const char* AM_PresetCategories::getSubCategoryAlternative(int category, int subCategory, int number) const {
    // A negative subcategory would make find return the category itself, so it is turned away
    // first.
    const AM_PresetTag* tag = subCategory >= 0 ? find(category, subCategory) : nullptr;
    return tag && number >= 0 ? tag->getName(number) : nullptr;
}

// If several categories accept the spelling, the first wins. Without a match the text stays as it
// was.
bool AM_PresetCategories::normalizeCategory(std::string& category) const {
    const AM_PresetTag* tag = findTag(categories, category);
    // An accepted tag has at least one name, so the first one exists.
    if (tag)
        category = tag->names[0];
    return tag;
}

// A category without the subcategory doesn't end the search, because a later one may accept the
// same spelling. "Pads" with "Chord Pad" becomes "Pads" with "Chords & 5ths" under the definition
// in the header. Both texts stay unchanged on failure.
bool AM_PresetCategories::normalizeCategoryAndSubCategory(std::string& category, std::string& subCategory) const {
    for (const AM_PresetTag& tag : categories) {
        if (!tag.accepts(category))
            continue;
        if (const AM_PresetTag* subTag = findTag(tag.subCategories, subCategory)) {
            category = tag.names[0];
            subCategory = subTag->names[0];
            return true;
        }
    }
    return false;
}

bool AM_PresetCategories::isSelected(int category, int subCategory) const {
    const AM_PresetTag* tag = find(category, subCategory);
    return tag && tag->selected;
}

// Touches this one mark: a category's subcategories, or a subcategory's category, keep theirs.
void AM_PresetCategories::setSelected(bool value, int category, int subCategory) {
    if (const AM_PresetTag* tag = find(category, subCategory))
        const_cast<AM_PresetTag*>(tag)->selected = value;
}

void AM_PresetCategories::clearSelection() {
    for (AM_PresetTag& tag : categories) {
        tag.selected = false;
        for (AM_PresetTag& subTag : tag.subCategories)
            subTag.selected = false;
    }
}

void AM_PresetCategories::selectFromString(const char* selection, bool clearFirst) {
    if (clearFirst)
        clearSelection();
    for (const std::string& entry : splitEntries(selection ? selection : "", ',', k_MaxEntryLength)) {
        std::vector<std::string> parts = splitEntries(entry, ':', k_MaxEntryLength);
        // An empty entry has no parts; this makes parts[0] valid, and the lookup then uses an
        // empty name.
        parts.resize(std::max<size_t>(parts.size(), 1));
        AM_PresetTag* category = findTag(categories, parts[0]);
        if (!category) {
            AM_STD::debugLog("unknown category: %s", parts[0]);
            continue;
        }
        // The category is marked even when a subcategory is named, and stays marked if that
        // subcategory is unknown.
        category->selected = true;
        if (AM_PresetTag* subCategory = parts.size() > 1 ? findTag(category->subCategories, parts[1]) : nullptr)
            subCategory->selected = true;
    }
}

// Entries come in the order of the definition, so "Pads:Strings, Basses" can come back as "Basses,
// Pads:Strings". A category is written alone only when none of its subcategories is marked, since
// reading "Pads:Strings" marks Pads as well.
std::string AM_PresetCategories::printSelected(size_t bufferSize) const {
    std::string text;
    const auto add = [&text](const std::string& entry) { text += (text.empty() ? "" : ", ") + entry; };
    // A nameless tag can still be marked by its index.
    const auto nameOf = [](const AM_PresetTag& tag) { return tag.names.empty() ? std::string() : tag.names[0]; };
    for (const AM_PresetTag& tag : categories) {
        bool subTagWritten = false;
        for (const AM_PresetTag& subTag : tag.subCategories)
            if (subTag.selected) {
                add(nameOf(tag) + ":" + nameOf(subTag));
                subTagWritten = true;
            }
        if (tag.selected && !subTagWritten)
            add(nameOf(tag));
    }
    // Zero is handled apart because subtracting from it would wrap to a huge size. The cut may
    // fall within an entry.
    return cutText(text, bufferSize > 0 ? bufferSize - 1 : 0);
}
