/*
 * Checks how a text becomes a tree of categories and subcategories, how other names lead to the
 * proper ones, and how a selection is read and printed. Everything is addressed by index in the
 * order of the text, and createTagBase replaces the tree, so indices hold until its next call.
 */
#include "storage/PresetCategories.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(presetCategories) {
    AM_PresetCategories base;
    // "|" parts categories, ":" leads to the subcategories, "," parts these, and "/" adds other
    // names. Blanks at the ends go and runs of them shrink to one. What follows a second colon is
    // left out, so Pads has two subcategories.
    base.createTagBase("Basses/Bass:Acoustic, Analogue, Digital| Pads : Strings,  Chords &  5ths/Chord Pad:ignored|"
                       "Other:Initialize");
    BOOST_TEST(base.getNumCategories() == 3);
    BOOST_TEST(base.getMaxNumSubCategories() == 3);
    BOOST_TEST(base.getNumSubCategories(1) == 2);
    BOOST_TEST(base.getSubCategoryName(1, 1) == std::string("Chords & 5ths"));
    BOOST_TEST(base.getCategoryAlternative(0, 1) == std::string("Bass"));

    const struct {
        const char *category, *subCategory;       // without the second: the category alone
        const char *newCategory, *newSubCategory; // null when it isn't accepted
    } names[] = {
        {"Bass", nullptr, "Basses", nullptr},
        {"bass", nullptr, nullptr, nullptr},
        {"Pads", "Chord Pad", "Pads", "Chords & 5ths"},
        {"Basses", "Strings", nullptr, nullptr},
    };
    for (const auto& name : names) {
        std::string category = name.category, subCategory = name.subCategory ? name.subCategory : "";
        // Names are replaced in place, but just when the whole is accepted: "Strings" belongs to
        // Pads, so with "Basses" both texts stay as they were. Case counts, so "bass" isn't
        // "Bass".
        const bool accepted = name.subCategory ? base.normalizeCategoryAndSubCategory(category, subCategory)
                                               : base.normalizeCategory(category);
        BOOST_TEST(accepted == (name.newCategory != nullptr));
        BOOST_TEST(category == (accepted ? name.newCategory : name.category));
        if (name.subCategory)
            BOOST_TEST(subCategory == (accepted ? name.newSubCategory : name.subCategory));
    }

    const struct {
        const char *selection, *printed;
    } selections[] = {
        {"Pads:Strings, Basses", "Basses, Pads:Strings"},
        {" Pads : Chord Pad ,Pads:Strings,Drones:Gloomy", "Pads:Strings, Pads:Chords & 5ths"},
        {"Other:Nothing", "Other"},
        {"", ""},
    };
    for (const auto& entry : selections) {
        // Replaces the selection before it. Printing follows the order of the tree, not that of
        // the text. Unknown categories are dropped; with an unknown subcategory the category alone
        // is selected, as in "Other:Nothing".
        base.selectFromString(entry.selection, true);
        BOOST_TEST(base.printSelected(1000) == entry.printed);
    }
    base.setSelected(true, 1, 0); // without its category
    // Index -1 means the category itself.
    BOOST_TEST(!base.isSelected(1, -1));
    // A limit of 10 leaves 9 letters of "Pads:Strings".
    BOOST_TEST(base.printSelected(10) == "Pads:Stri");

    // Out of range
    BOOST_TEST(base.getCategoryName(3) == nullptr);
    BOOST_TEST(base.getSubCategoryName(1, -1) == nullptr);
    BOOST_TEST(base.getCategoryAlternative(0, 2) == nullptr);
    base.setSelected(true, 5, 5);

    base.createTagBase("A:x,|b//c");
    // The empty name after the comma counts, yet its name is null. An empty alternative, as
    // between the slashes of "b//c", is an empty text instead.
    BOOST_TEST(base.getNumSubCategories(0) == 2);
    BOOST_TEST(base.getSubCategoryName(0, 1) == nullptr);
    BOOST_TEST(base.getCategoryAlternative(1, 1) == std::string());
    BOOST_TEST(base.getCategoryAlternative(1, 2) == std::string("c"));
    base.createTagBase(nullptr);
    BOOST_TEST(base.getNumCategories() == 0);
}
