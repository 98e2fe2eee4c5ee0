#pragma once

#include "bridge/ChangeMarks.h"
#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"
#include "editor/ControlTypes.h"
#include "editor/core/Desktop.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "engine/InstanceRecord.h"
#include "instrument/Quillane.h"
#include "support/ProductFolder.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>
#include <png.h>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// The desktop that an editor without a window believes in. It keeps the picture and what it is asked for.
class TestDesktop final : public Desktop {
public:
    void present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) override {
        presented.push_back(area);
        for (int y = area.y; y < area.y + area.height && y < height; ++y)
            for (int x = area.x; x < area.x + area.width && x < width; ++x)
                std::memcpy(&picture[(y * width + x) * 4], pixels + y * bytesPerRow + x * 4, 4);
    }
    void setSize(int newWidth, int newHeight) override {
        width = newWidth;
        height = newHeight;
        picture.assign(static_cast<size_t>(width) * height * 4, 0);
    }
    void getCursorPosition(int& x, int& y) override {
        x = cursorX;
        y = cursorY;
    }
    int getModifierKeys() override { return modifiers & ~platform::ModifierSecondary; }
    int getMouseModifierState() override { return modifiers; }
    bool startDrag(AM_DragDropType type, std::string_view data) override {
        dragType = type;
        dragData = data;
        return true;
    }
    void cancelDrag() override { dragType = AM_DragDropType_None; }
    bool open(const std::string& folderOrAddress) override {
        opened.push_back(folderOrAddress);
        return true;
    }
    void takeKeyboardFocus() override {}
    void setClipboardText(std::string_view text) override { clipboard = text; }
    void requestClipboardText() override { clipboardRequested = true; }

    int width = 0, height = 0; // pixels
    std::vector<uint8_t> picture;
    std::vector<WindowArea> presented; // since the test last cleared it
    int cursorX = 0, cursorY = 0, modifiers = 0;
    int dragType = AM_DragDropType_None;
    std::string dragData, clipboard;
    bool clipboardRequested = false;
    std::vector<std::string> opened;
};

/// A complete editor without a display, beside the real instrument in a folder of its own:
///
///     EditorFixture editor("CONTROL type='Knob' name='K' bounds='10 10 28 28' parent='root'\n"
///                          "PARAMETER control='K' port='Knob Value' module='VCF0' parameter='Cut'\n");
///     editor.drag("K", 0, -20);
///     BOOST_TEST(editor.get("VCF0:Cut") > 60);
///
/// Points are GUI units. With QUILLANE_LOOK=<folder> a picture of every editor ends up there when it closes.
class EditorFixture : public ProductFolder, private EditorHost {
public:
    /// Without a text it is the skin that ships.
    /// XY axes are parameters of the core that the instrument itself doesn't have; a function can add modules to it.
    explicit EditorFixture(std::string_view skin = {}, const EditorTypes& types = getEditorTypes(), int xyAxes = 0,
                           void (*addModules)(Quillane_AudioMan&) = nullptr)
        : types(types) {
        if (xyAxes > 0)
            engine.setParaManSizes(xyAxes, 3);
        const std::filesystem::path shipped = findShippedData();
        const std::filesystem::path folder = data / "Data";
        std::filesystem::create_directories(folder);
        std::filesystem::create_directory_symlink(shipped / "Fonts", folder / "Fonts");
        if (skin.empty()) {
            std::filesystem::copy(shipped / "Scripts", folder / "Scripts");
            std::filesystem::create_directory_symlink(shipped / "Images", folder / "Images");
        } else {
            write(folder / "Scripts" / "Quillane.txt", std::string(skin));
            std::filesystem::create_directory(folder / "Images");
        }
        if (addModules)
            addModules(engine);
        if (engine.getNumInstances() == 1) // the editor before can have had other parameters
            engine.getInstanceRecord()->publishedParameters.reset();
        engine.init();
        marks = std::make_unique<ChangeMarks>(engine.getNumParameters());
        engine.setHostCallback(
            [](int type, int value, void* self) {
                if (type == k_HostCall_Parameter)
                    static_cast<EditorFixture*>(self)->marks->markParameter(value);
            },
            this);
        open();
    }
    ~EditorFixture() {
        keepPicture();
        close();
        engine.setHostCallback(nullptr, nullptr);
    }

    /// What a host does when the user closes the window and opens it again.
    void open() {
        const std::string folder = (data / "Data").string() + "/";
        view = std::make_unique<AM_View_Interface>(static_cast<EditorHost&>(*this));
        editor = std::make_unique<AM_ViewMan>(*view, types);
        editor->setDesktop(&desktop);
        editor->setProcessDescription(*engine.getPluginDescription());
        editor->setPath(AM_ViewPath_Scripts, folder + "Scripts/");
        editor->setPath(AM_ViewPath_Images, folder + "Images/");
        editor->setPath(AM_ViewPath_Fonts, folder + "Fonts/");
        AM_Rect bounds = room;
        editor->initialize(bounds);
        desktop.setSize(static_cast<int>(bounds.width), static_cast<int>(bounds.height));
        tick(10); // the size is set again after a few ticks
        hostLog.clear();
    }
    void close() {
        editor.reset();
        view.reset();
    }

    /// Opens it again for authors of skins, with the editor's own panes.
    void openForAuthors() {
        close();
        const std::filesystem::path scripts = data / "Data/Scripts";
        if (!std::filesystem::exists(scripts / "EditorSetup.txt"))
            std::filesystem::copy_file(findShippedData() / "Scripts/EditorSetup.txt", scripts / "EditorSetup.txt");
        engine.setAudioPreference(k_Pref_Editor, 1);
        room = {0, 0, 1142, 560}; // as in hosts
        open();
    }

    AM_ViewMan& viewMan() { return *editor; }
    AM_View_Interface& interface() { return *view; }
    ChangeMarks& getMarks() { return *marks; }

    /// Adds to the skin that is open.
    void addSkin(std::string_view skin) {
        editor->parseSetup(skin, false);
        editor->getEditRootControl()->show();
        tick();
    }

    // --- Controls
    template <class Control = AM_ViewControl> Control& find(std::string_view name) {
        auto* const control = dynamic_cast<Control*>(editor->findControl(name));
        if (!control)
            throw std::runtime_error("no such control: " + std::string(name));
        return *control;
    }
    /// A point on it: (0, 0) is its corner, (1, 1) the other one.
    AM_Point on(std::string_view name, float x = 0.5f, float y = 0.5f) {
        const AM_Rect& bounds = find(name).getBounds();
        return {bounds.x + bounds.width * x, bounds.y + bounds.height * y};
    }

    // --- What a user does
    bool press(AM_Point point, int modifiers = 0, int pause = 1000) {
        milliseconds += pause; // long enough to be no double click
        desktop.modifiers = modifiers;
        pointer = point;
        return editor->handleMouseDown(toPixels(point), modifiers, milliseconds);
    }
    void move(AM_Point point, bool isButtonHeld = true) {
        pointer = point;
        editor->handleMouseDrag(toPixels(point), isButtonHeld);
    }
    void release() {
        editor->handleMouseUp(toPixels(pointer));
        desktop.modifiers = 0;
    }
    void click(AM_Point point, int modifiers = 0) {
        press(point, modifiers);
        release();
    }
    void doubleClick(AM_Point point, int modifiers = 0) {
        click(point, modifiers);
        press(point, modifiers, 100);
        release();
    }
    void drag(AM_Point from, float dx, float dy, int modifiers = 0, int steps = 4) {
        press(from, modifiers);
        for (int i = 1; i <= steps; ++i)
            move({from.x + dx * i / steps, from.y + dy * i / steps});
        release();
    }
    void wheel(AM_Point point, int steps, int modifiers = 0) {
        for (int i = 0; i < std::abs(steps); ++i)
            editor->handleMouseWheel(toPixels(point), modifiers, steps > 0 ? 1 : -1);
    }
    bool key(int virtualKey, int modifiers = 0, std::string text = {}, int pause = 1000) {
        milliseconds += pause;
        return editor->handleKeyPress({virtualKey, modifiers, std::move(text), milliseconds});
    }
    /// The key that was pressed last stays down for a second.
    bool hold(int virtualKey) {
        bool used = true;
        for (int i = 0; i < 20; ++i) {
            milliseconds += i == 0 ? 660 : 40;
            used &= editor->handleKeyPress({virtualKey, 0, {}, milliseconds, true});
            tick();
        }
        return used;
    }
    /// Letters, digits and signs; a line end is the Return key. True when all were used.
    bool type(std::string_view text) {
        bool used = true;
        for (const char letter : text) {
            const bool hasOwnKey = std::isalnum(static_cast<unsigned char>(letter)) || letter == ' ';
            used &= letter == '\n' ? key(platform::KeyReturn)
                                   : key(hasOwnKey ? std::toupper(letter) : 0, 0, std::string(1, letter));
        }
        return used;
    }
    bool drop(AM_Point point, int dropType, std::string_view dropped, int modifiers = 0) {
        return editor->handleDragOver(toPixels(point), modifiers, dropType) &&
               editor->handleDrop(toPixels(point), modifiers, dropType, dropped);
    }

    // The same on the middle of a control
    void click(std::string_view name, int modifiers = 0) { click(on(name), modifiers); }
    void doubleClick(std::string_view name, int modifiers = 0) { doubleClick(on(name), modifiers); }
    void drag(std::string_view name, float dx, float dy, int modifiers = 0) { drag(on(name), dx, dy, modifiers); }
    void wheel(std::string_view name, int steps, int modifiers = 0) { wheel(on(name), steps, modifiers); }

    /// Time passes in steps of 25 ms.
    void tick(int count = 1) {
        for (; count > 0; --count)
            editor->handleTimer();
    }

    // --- Parameters, as "VCF0:Cut"
    const AM_ParamInfo& parameter(std::string_view path) {
        const std::string module(path.substr(0, path.find(':'))), name(path.substr(path.find(':') + 1));
        const int index = engine.getParameterIndex(module.c_str(), name.c_str());
        if (index < 0)
            throw std::runtime_error("no such parameter: " + std::string(path));
        return *engine.getParameterInfo(index, false);
    }
    float get(std::string_view path) { return engine.getParameterValue(parameter(path).ParamID, false); }
    std::string getText(std::string_view path) { return view->getParameterValue(parameter(path).ParamID).text(); }
    /// As automation does; the editor shows it after the next tick.
    void set(std::string_view path, float value) {
        const int index = parameter(path).ParamID;
        engine.setParameterValue(index, value, false);
        marks->markParameter(index);
    }

    /// What the host has heard since the last call: "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut". A row of values counts as
    /// one.
    std::string takeHostLog() {
        std::string log;
        for (const std::string& entry : std::exchange(hostLog, {}))
            log += (log.empty() ? "" : "; ") + entry;
        return log;
    }
    /// Steps that undo can take back.
    int countUndoSteps() {
        int count = 0;
        for (const AM_UndoObject* step = editor->getUndoHistory(); step && step->done; step = step->getNextStep())
            ++count;
        return count;
    }

    // --- The picture
    /// 0xRRGGBB
    uint32_t pixel(AM_Point point) const {
        const AM_Point place = toPixels(point);
        const int x = static_cast<int>(place.x), y = static_cast<int>(place.y);
        if (x < 0 || y < 0 || x >= desktop.width || y >= desktop.height)
            throw std::runtime_error("outside the editor");
        const uint8_t* const colour = &desktop.picture[(y * desktop.width + x) * 4];
        return colour[0] << 16 | colour[1] << 8 | colour[2];
    }
    void writePicture(const std::string& path) const {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = desktop.width;
        image.height = desktop.height;
        image.format = PNG_FORMAT_RGBA;
        std::vector<uint8_t> opaque = desktop.picture;
        for (size_t i = 3; i < opaque.size(); i += 4)
            opaque[i] = 255;
        if (!png_image_write_to_file(&image, path.c_str(), 0, opaque.data(), 0, nullptr))
            throw std::runtime_error("can't write " + path);
    }
    /// How many pixels have been painted since the last call.
    int takePaintedPixels() {
        int count = 0;
        for (const WindowArea& area : std::exchange(desktop.presented, {}))
            count += area.width * area.height;
        return count;
    }

    Quillane_AudioMan engine{k_QuillaneCode};
    TestDesktop desktop;

private:
    AM_Point toPixels(AM_Point point) const {
        return {point.x * editor->getGuiScale(), point.y * editor->getGuiScale()};
    }

    static std::filesystem::path findShippedData() {
#ifdef TEST_DATA
        std::filesystem::path folder = TEST_DATA;
#else
        std::filesystem::path folder = std::filesystem::current_path();
#endif
        while (folder.has_relative_path() && !std::filesystem::exists(folder / "data/Quillane.data/Data"))
            folder = folder.parent_path();
        return folder / "data/Quillane.data/Data";
    }

    void keepPicture() const {
        const char* const folder = std::getenv("QUILLANE_LOOK");
        if (!folder || !editor || desktop.picture.empty())
            return;
        static int count = 0;
        writePicture(std::string(folder) + "/editor-" + std::to_string(++count) + ".png");
    }

    // --- EditorHost
    AM_AudioMan* getAudioMan() override {
        return &engine;
    }
    ChangeMarks* getChangeMarks() override {
        return marks.get();
    }
    std::unique_ptr<AM_AudioMan> createEngine() override {
        return std::make_unique<Quillane_AudioMan>(k_QuillaneCode);
    }
    void beginEdit(int index) override {
        log("begin " + getPath(index));
    }
    void setParameterAutomated(int index, float) override {
        log(getPath(index));
    }
    void endEdit(int index) override {
        log("end " + getPath(index));
    }
    void resize(int, int) override {}

    void log(const std::string& entry) {
        if (hostLog.empty() || hostLog.back() != entry)
            hostLog.push_back(entry);
    }
    std::string getPath(int automationIndex) {
        const AM_ParamInfo* const info = engine.getParameterInfo(automationIndex, true);
        const AM_ObjectNameRecord* const module = info ? engine.getModule(info->moduleIndex) : nullptr;
        return module ? std::string(module->shortId) + ":" + info->shortName : "?";
    }

    const EditorTypes types;
    std::unique_ptr<ChangeMarks> marks;
    std::unique_ptr<AM_View_Interface> view;
    AM_Rect room{0, 0, 800, 600}; // for a skin that has no size yet, and for authors
    std::unique_ptr<AM_ViewMan> editor;
    std::vector<std::string> hostLog;
    AM_Point pointer{};
    uint32_t milliseconds = 0;
};
