#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

#include <thread>

// The skin that ships. With QUILLANE_LOOK=<folder> each of its pages ends up there as a picture.

namespace {

struct Page {
    const char* name;
    const char* button;   // opens it
    float place;          // where on the button
    const char* control;  // shows there
};
constexpr Page pages[] = {
    {"modulation", "Tabs", 0.1f, "TuneDepth"}, {"effects", "Tabs", 0.4f, "ChorusSpeed2"},
    {"voice", "Tabs", 0.6f, "VoicePan"},       {"arpeggiator", "Tabs", 0.9f, "StepMod"},
    {"presets", "Browse", 0.5f, "_ModulePresets"}, {"midi", "Midi", 0.5f, "MidiAssigns"},
    {"setup", "Setup", 0.5f, "Preferences"}};

} // namespace

BOOST_AUTO_TEST_CASE(every_page_of_the_shipped_skin_opens) {
    for (const Page& page : pages) {
        BOOST_TEST_CONTEXT(page.name) {
            EditorFixture editor;
            BOOST_TEST(editor.viewMan().getBounds().width == 1042);
            BOOST_TEST(editor.viewMan().getBounds().height == 460);
            editor.click(editor.on(page.button, page.place));
            BOOST_TEST(editor.find(page.control).isVisible());
            for (int i = 0; i < 20; i++) { // the images come from another thread
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                editor.tick();
            }
        }
    }
}
