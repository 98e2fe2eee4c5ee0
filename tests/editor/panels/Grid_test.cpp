/*
 * Tests the grid in which the user arranges modules. The arrangement is one binary record in the
 * parameter "Edit:Grid": `show` writes it there and lets the control follow with a tick, the cases
 * then drag, click or use menus, and `modules()` turns the stored record into a short text to
 * compare. Besides positions, the cases check the flag bits, the rack that shows the panes of
 * active modules, records out of bounds and the lines drawn between modules.
 */
#include "editor/panels/Grid.h"

#include "foundation/Format.h"
#include "support/EditorFixture.h"
#include "support/EditorModule.h"

#include <boost/test/unit_test.hpp>

namespace {

using Slot = AM_GridSlot;

/// A grid of 4 columns and 4 rows with a rack beside it. Cells are 40 x 30 units.
struct Grids : EditorFixture {
    // The rack's only layer is named "VCF0" and the pane "Filter" belongs to it, so the pane's
    // visibility tells whether the grid counts that module as active.
    Grids()
        : EditorFixture("COLOUR name='defaultText' rgba='E0E0E0FF'\nCOLOUR name='defaultLine' rgba='40C0FFFF'\n"
                        "COLOUR name='defaultModuleback' rgba='405060FF'\nCOLOUR name='Back' rgba='202428FF'\n"
                        "COLOUR name='defaultModuleborder' rgba='303840FF'\n"
                        "CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root'\n"
                        "PROPERTY control='Skin' name='colours' id='0' value='Back'\n"
                        "CONTROL type='Rack' name='Rack' bounds='200 10 100 200' parent='Skin'\n"
                        "PROPERTY control='Rack' name='layer' id='0' value='VCF0'\n"
                        "CONTROL type='Pane' name='Filter' bounds='0 0 80 50' parent='Rack' layerMask='1'\n"
                        "CONTROL type='Grid' name='Grid' bounds='10 10 160 120' parent='Skin'\n"
                        "PARAMETER control='Grid' port='Grid Structure' module='Edit' parameter='Grid'\n"
                        "PROPERTY control='Grid' name='clientRack' id='1' value='Rack'\n",
                        getEditorTypes(), 0, addEditorModule<0>) {}

    struct Module {
        int column, row;
        const char* name;
        uint32_t flags;
    };
    void show(std::initializer_list<Module> modules, int columns = 4, int rows = 4) {
        // Zeroed, so that slots not listed hold no module.
        AM_GridStructure structure{};
        structure.magic = AM_GridStructure::k_Magic;
        structure.columns = columns;
        structure.rows = rows;
        for (const Module& module : modules) {
            Slot& slot = structure.slots[module.row][module.column];
            // Fills the name without a closing zero if it is as long as the field or longer, which
            // one case below relies on.
            std::strncpy(slot.name, module.name, sizeof slot.name);
            slot.flags = module.flags;
        }
        interface().view_setParameter(parameter("Edit:Grid").ParamID, {&structure, sizeof structure});
        tick();
    }
    AM_GridStructure stored() {
        return interface().getParameterValue(parameter("Edit:Grid").ParamID).record<AM_GridStructure>().value();
    }
    /// "VCF0 1,2 101": name, column, row and flags of every module.
    std::string modules() {
        const AM_GridStructure structure = stored();
        std::string text;
        // Goes through all slots, even those beyond the counts in the record. Modules are listed
        // row by row, so the order of the text follows their places.
        for (int row = 0; row < AM_GridStructure::k_MaxRows; ++row)
            for (int column = 0; column < AM_GridStructure::k_MaxColumns; ++column)
                if (const Slot& slot = structure.slots[row][column]; slot.hasModule())
                    text += (text.empty() ? "" : "; ") + std::string(slot.getName()) + " " + std::to_string(column) +
                            "," + std::to_string(row) + " " + AM_STD::formatText("%x", slot.flags);
        return text;
    }
    // The middle of a cell as fractions of the control: column 1 and row 2 give 0.375 and 0.625.
    // `columns` has to match the record shown; there are always 4 rows.
    AM_Point cell(int column, int row, int columns = 4) {
        return on("Grid", (column + 0.5f) / columns, (row + 0.5f) / 4);
    }
    void dragCell(AM_Point from, AM_Point to) { drag(from, to.x - from.x, to.y - from.y); }
    bool filterShows() {
        tick(30);
        return find("Filter").isVisible();
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Grid, Grids)

BOOST_AUTO_TEST_CASE(modules_change_places) {
    show({{0, 0, "VCF0", Slot::Active | Slot::SameColumn | 0x100}, {1, 2, "Chrs", Slot::Active | 0x80000000}});
    dragCell(cell(0, 0), cell(1, 2));
    // Each column has its own input bit, 0x100 for the first and 0x200 for the second. With
    // `SameColumn`, 0x1000, the input moves along with the module, so 1101 becomes 1201.
    BOOST_TEST(modules() == "Chrs 0,0 80000001; VCF0 1,2 1201"); // bits that the grid doesn't know stay
    // Two slots have changed, but one undo has to bring back both.
    BOOST_TEST(countUndoSteps() == 1);
    viewMan().undo();
    BOOST_TEST(modules() == "VCF0 0,0 1101; Chrs 1,2 80000001");

    // A single column makes room
    show({{0, 0, "A", 1}, {0, 1, "B", 1}, {0, 2, "C", 1}, {0, 3, "D", 1}}, 1);
    // The modules in between move up by one instead of changing places with the dragged one: A B C
    // D becomes A C D B.
    dragCell(cell(0, 1, 1), cell(0, 3, 1));
    BOOST_TEST(modules() == "A 0,0 1; C 0,1 1; D 0,2 1; B 0,3 1");
    dragCell(cell(0, 3, 1), cell(0, 0, 1));
    BOOST_TEST(modules() == "B 0,0 1; A 0,1 1; C 0,2 1; D 0,3 1");
}

BOOST_AUTO_TEST_CASE(modules_are_switched_and_the_rack_follows) {
    show({{0, 0, "VCF0", Slot::Active}});
    BOOST_TEST(filterShows());
    doubleClick(cell(0, 0));
    // Only the lowest bit, `Active`, is cleared. The module stays in its slot, but its pane
    // disappears.
    BOOST_TEST(modules() == "VCF0 0,0 0");
    BOOST_TEST(!filterShows());
    click(cell(0, 0), platform::ModifierAlt);
    BOOST_TEST(filterShows());
    // The module is active, but column 2 is the third of only two, so the rack must not show it.
    show({{2, 0, "VCF0", Slot::Active}}, 2, 3); // beyond the counts
    BOOST_TEST(!filterShows());
    show({{0, 0, "VCF0", Slot::Active | Slot::Fixed}}, 2, 4);
    click(cell(0, 0, 2)); // a fixed one is switched by a click
    BOOST_TEST(modules() == "VCF0 0,0 80000");
    doubleClick(cell(1, 1, 2)); // nobody there
    BOOST_TEST(modules() == "VCF0 0,0 80000");
}

BOOST_AUTO_TEST_CASE(menus_edit_a_module) {
    // Typing a letter goes to the next entry that begins with it, so four times "i" reaches the
    // fourth input and three times "s" passes "same" on the way to the side chains. The line end
    // picks the entry.
    const auto choose = [&](AM_Point point, const char* letters) {
        click(point, platform::ModifierSecondary);
        type(letters);
        tick();
    };
    show({{1, 1, "VCF0", Slot::Active | Slot::HasSideChain | 0x200}});
    choose(cell(1, 1), "iiii\n"); // "Input 4"
    // 0x2000 is `HasSideChain`, 0x800 the fourth input, which takes the place of 0x200, and 1 is
    // `Active`.
    BOOST_TEST(modules() == "VCF0 1,1 2801");
    choose(cell(1, 1), "s\n"); // "same"
    // Adds 0x1000 and sets the input back to 0x200, that of the module's own column.
    BOOST_TEST(modules() == "VCF0 1,1 3201");
    choose(cell(1, 1), "sss\n"); // "SideChain 2"
    BOOST_TEST(modules() == "VCF0 1,1 b201");
    choose(cell(1, 1), "r\n"); // "remove"
    // A removed module keeps its slot and its inputs: bit 1 goes and bit 2 comes. That is how it
    // can be offered again for other cells.
    BOOST_TEST(modules() == "VCF0 1,1 b202");
    choose(cell(3, 2), "v\n"); // it is offered for every empty cell
    // In its new column, the fourth, the module is active again and its input has followed from
    // 0x200 to 0x800.
    BOOST_TEST(modules() == "VCF0 3,2 b801");
}

BOOST_AUTO_TEST_CASE(a_menu_is_for_the_module_that_it_was_opened_on) {
    show({{1, 1, "VCF0", Slot::Active}});
    click(cell(1, 1), platform::ModifierSecondary);
    // The record changes while the menu is open. The choice was meant for "VCF0", so it must not
    // remove the module that now has its place.
    show({{1, 1, "Chrs", Slot::Active}}); // another preset
    type("r\n");                          // "remove"
    BOOST_TEST(modules() == "Chrs 1,1 1");
}

BOOST_AUTO_TEST_CASE(records_that_make_no_sense_are_ignored) {
    show({{0, 0, "VCF0", Slot::Active}});
    const AM_GridStructure before = find<AM_View_Grid>("Grid").getStructure();
    // Each pair has a count that is zero, negative or too large: there are at most 4 columns and
    // 16 rows. The control has to keep the structure it had.
    for (const auto& [columns, rows] : {std::pair{0, 4}, {5, 4}, {4, 0}, {4, 17}, {-1, -1}}) {
        show({{0, 0, "WithoutEnd", Slot::Active}}, columns, rows);
        BOOST_TEST(find<AM_View_Grid>("Grid").getStructure().columns == before.columns);
    }
    show({{0, 0, "WithoutEnd", Slot::Active}});
    // The name fills its 8 bytes with no zero behind it, so reading has to stop at the size of the
    // field.
    BOOST_TEST(find<AM_View_Grid>("Grid").getStructure().slots[0][0].getName() == "WithoutE");
}

BOOST_AUTO_TEST_CASE(the_way_of_the_sound_is_drawn) {
    // "B" takes its input from the first column, 0x100, and "D" from the fourth, 0x800, so lines
    // have to run there.
    show({{0, 1, "A", 1}, {1, 3, "B", Slot::Active | 0x100}, {3, 0, "C", 1}, {3, 2, "D", Slot::Active | 0x800}});
    const auto isLine = [&](AM_Point point) {
        const uint32_t colour = pixel(point);
        // Lines are 40C0FF, with much blue and little red. The background 202428 has too little
        // blue to pass.
        return (colour & 0xFF) > 0x80 && (colour >> 16) < 0x80;
    };
    // The middle of the fourth column is 10 + 3.5 * 40 = 150, and 55 lies in the empty row between
    // "C" and "D". The third column, at 110, has no line.
    BOOST_TEST(isLine({150.5f, 55})); // straight down the fourth column
    BOOST_TEST(!isLine({110.5f, 55}));
    // Below "A", whose cell ends at 70, on the way to "B".
    BOOST_TEST(isLine({30.5f, 90})); // out of the first one
}

BOOST_AUTO_TEST_SUITE_END()
