// Opens any text as the editor's skin, then paints it, presses, drags and turns the wheel all over it. Nothing but the
// sanitizers judges.
//
//     build-fuzz/fuzz_SkinReader -dict=tests/fuzz/skin.dict corpus tests/fuzz/skin_corpus

#include "support/EditorFixture.h"

#include <cstdint>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
    static EditorFixture editor("ALTERNATIVE filename='Quillane.txt' name='Same'\n"
                                "CONTROL type='Pane' name='Back' bounds='0 0 200 200' parent='root'\n");
    editor.write(editor.data / "Data" / "Scripts" / "Quillane.txt",
                 std::string(reinterpret_cast<const char*>(data), size));
    const AM_Rect painted{0, 0, 300, 300}; // skins can ask for millions of pixels
    editor.viewMan().setInvalidateLimit(&painted);
    editor.viewMan().scheduleThemeLoad(0);
    editor.tick(2);
    const AM_Rect bounds = editor.viewMan().getBounds();
    for (const float place : {0.1f, 0.4f, 0.7f}) {
        const AM_Point point{bounds.width * place, bounds.height * place};
        editor.drag(point, 20, -30);
        editor.wheel(point, 1);
        editor.doubleClick(point);
        editor.click(point, platform::ModifierSecondary);
        editor.type("1.5\n");
        editor.tick();
    }
    return 0;
}
