// An author who does anything at all with any skin: presses, drags, menus, keys, undo, other skins. At last he saves it
// and opens it again. Nothing but the sanitizers judges.
//
//     build-fuzz/fuzz_EditMode -dict=tests/fuzz/skin.dict corpus tests/fuzz/skin_corpus

#include "editor/core/MenuView.h"
#include "editor/core/Overlay.h"
#include "support/EditorFixture.h"

#include <cstdint>
#include <random>

namespace {

class Author {
public:
    // The seed comes from the skin alone, so an input that failed repeats the same choices when it
    // is run again.
    Author(EditorFixture& editor, std::string_view skin)
        : editor(editor), random(std::hash<std::string_view>()(skin)) {}

    void act() {
        // Values that stand twice are drawn twice as often: no modifier and the secondary one come
        // up in two of seven cases each.
        static constexpr int k_Modifiers[] = {0,
                                              0,
                                              platform::ModifierShift,
                                              platform::ModifierControl,
                                              platform::ModifierControl | platform::ModifierAlt,
                                              platform::ModifierSecondary,
                                              platform::ModifierSecondary};
        const int modifiers = k_Modifiers[pick(std::size(k_Modifiers))];
        switch (pick(9)) {
        case 0:
        case 1:
            editor.click(point(), modifiers);
            chooseAnything();
            break;
        case 2:
            // Distances go from -40 to 39 in each direction.
            editor.drag(point(), static_cast<float>(pick(80)) - 40, static_cast<float>(pick(80)) - 40, modifiers);
            break;
        case 3:
            editor.doubleClick(point());
            editor.type("Name\n");
            break;
        case 4:
            editor.wheel(point(), 1);
            break;
        case 5:
            editor.key(0, 0, std::string(1, "CLcfghilstx+-"[pick(13)]));
            break;
        case 6: {
            static constexpr int k_Keys[] = {platform::KeyLeft, platform::KeyDown,   platform::KeyTab,
                                             platform::KeyBack, platform::KeyEscape, platform::KeyReturn};
            editor.key(k_Keys[pick(std::size(k_Keys))]);
            break;
        }
        case 7:
            pick(2) ? editor.viewMan().undo() : editor.viewMan().redo();
            break;
        case 8:
            editor.viewMan().scheduleThemeLoad(pick(editor.viewMan().getScripts().size()));
        }
        // Runs after every action, so that work which was only scheduled, such as loading another
        // skin, happens before the next one.
        editor.tick();
    }

private:
    // The count must not be zero, as it divides. The result lies between 0 and count - 1.
    int pick(size_t count) { return static_cast<int>(random() % count); }
    AM_Point point() { return {static_cast<float>(pick(400)), static_cast<float>(pick(400))}; }

    // Chooses from the menu that the last click may have opened. Without a menu the count stays 0
    // and nothing happens.
    void chooseAnything() {
        auto* const menu = dynamic_cast<MenuView*>(editor.viewMan().getOverlays().getMenu());
        const size_t count = menu ? menu->getMenu().items.size() : 0;
        if (count < 2)
            return;
        // Entry 0 is never chosen: with five entries the result lies between 1 and 4.
        const int chosen = 1 + pick(count - 1);
        const AM_MenuItem& item = menu->getMenu().items[chosen];
        if (!item.isSubMenu() && !item.isSeparator())
            menu->choose(chosen);
        // Also closes a menu when a separator or submenu was drawn, so that none stays open for
        // the next action.
        editor.viewMan().getOverlays().closeMenu();
    }

    EditorFixture& editor;
    std::mt19937 random;
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
    static constexpr char k_Own[] = "ALTERNATIVE filename='Quillane.txt' name='Own'\n";
    // The input's own skin always begins with this line, which names its file as an alternative,
    // so that the author can come back to it from the other skin.
    const std::string skin = k_Own + std::string(reinterpret_cast<const char*>(data), size);
    static EditorFixture editor("CONTROL type='Pane' name='Back' bounds='0 0 200 200' parent='root'\n");
    // Each input begins with the same engine and nothing of the one before, or what fails can't be found again.
    editor.close();
    // Removes what the run before saved here, then puts back the one other skin to change to.
    std::filesystem::remove_all(editor.data / "Support/Themes");
    editor.write(editor.data / "Support/Themes/Other/Scripts/Quillane.txt",
                 "COLOUR name='red' rgba='801010ff'\nGRAPHIC type='star shape' name='star'\n"
                 "CONTROL type='Pane' name='Back' bounds='0 0 200 200' parent='root'\n");
    const std::filesystem::path scripts = editor.data / "Data" / "Scripts";
    std::filesystem::remove_all(scripts);
    editor.write(scripts / "Quillane.txt", skin);
    // Static, so it is taken in the first run before any action, and each later run goes back to
    // that same state.
    static const std::string initial = editor.engine.getStateInfo("#pgm=Initial");
    editor.engine.setStateInfo(initial.data(), static_cast<int>(initial.size()), true);
    editor.set("PCore:GScale", 0);
    editor.openForAuthors();
    editor.viewMan().setEditMode(true);
    const AM_Rect painted{0, 0, 250, 250}; // skins can ask for millions of pixels
    editor.viewMan().setInvalidateLimit(&painted);
    Author author(editor, skin);
    for (int i = 0; i < 40; ++i)
        author.act();
    editor.viewMan().saveSetup();
    editor.close();
    // Reads the skin again after saveSetup() has written it, so that the saved form goes through
    // the reader too.
    editor.open();
    return 0;
}
