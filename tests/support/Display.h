#pragma once

#include <array>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <stdexcept>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>
#include <xcb/xcb.h>
#include <xcb/xtest.h>

/// An X server of the test's own, and a hand that moves its pointer and presses its keys.
class TestDisplay {
public:
    /// A server can lack an extension.
    explicit TestDisplay(const char* missingExtension = "GLX") {
        int ready[2];
        if (pipe(ready) != 0)
            throw std::runtime_error("no pipe");
        server = fork();
        if (server == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            freopen("/dev/null", "w", stderr);
            const std::string descriptor = std::to_string(ready[1]);
            execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", "1200x800x24", "-nolisten", "tcp",
                   "-noreset", "-extension", missingExtension, nullptr);
            _exit(127);
        }
        close(ready[1]);
        char number[16] = "";
        const bool isReady = read(ready[0], number, sizeof(number) - 1) > 0;
        close(ready[0]);
        if (!isReady)
            throw std::runtime_error("Xvfb doesn't start");
        setenv("DISPLAY", (":" + std::to_string(atoi(number))).c_str(), 1);
        setenv("XAUTHORITY", "/dev/null", 1); // xcb looks for this file in a buffer that threads share
        connection = xcb_connect(nullptr, nullptr);
        root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
        free(xcb_test_get_version_reply(connection, xcb_test_get_version(connection, 2, 2), nullptr));
    }
    ~TestDisplay() {
        xcb_disconnect(connection);
        kill(server, SIGTERM);
        waitpid(server, nullptr, 0);
    }
    TestDisplay(const TestDisplay&) = delete;
    TestDisplay& operator=(const TestDisplay&) = delete;

    /// One for the whole program: a server takes a while to start.
    static TestDisplay& shared() {
        static TestDisplay display;
        return display;
    }

    /// A host's window on the screen, which listens to keys, or a frame inside it, which doesn't.
    xcb_window_t createWindow(int x, int y, int width, int height, xcb_window_t around = XCB_NONE) {
        const xcb_window_t window = xcb_generate_id(connection);
        const uint32_t keys = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
        const uint32_t values[] = {0x303030, around ? 0 : keys};
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, around ? around : root, x, y, width, height, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL | XCB_CW_EVENT_MASK,
                          values);
        xcb_map_window(connection, window);
        sync();
        return window;
    }
    void destroyWindow(xcb_window_t window) {
        xcb_destroy_window(connection, window);
        sync();
    }
    size_t countChildren(xcb_window_t window) {
        auto* reply = xcb_query_tree_reply(connection, xcb_query_tree(connection, window), nullptr);
        const size_t count = reply ? reply->children_len : 0;
        free(reply);
        return count;
    }

    void move(int x, int y) { fake(XCB_MOTION_NOTIFY, 0, x, y); }
    void press(int button = 1) { fake(XCB_BUTTON_PRESS, button); }
    void release(int button = 1) { fake(XCB_BUTTON_RELEASE, button); }
    void click(int button = 1) {
        press(button);
        release(button);
    }
    void keyDown(int keycode) { fake(XCB_KEY_PRESS, keycode); }
    void keyUp(int keycode) { fake(XCB_KEY_RELEASE, keycode); }
    void type(int keycode) {
        keyDown(keycode);
        keyUp(keycode);
    }

    /// The colour at a place of the screen, as 0xRRGGBB.
    uint32_t pixel(int x, int y) {
        auto* reply = xcb_get_image_reply(
            connection, xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, root, x, y, 1, 1, ~0u), nullptr);
        const uint32_t value = reply ? *reinterpret_cast<uint32_t*>(xcb_get_image_data(reply)) & 0xFFFFFF : 0;
        free(reply);
        return value;
    }

    /// All that was asked of the server has happened, and its events are on their way.
    void sync() { free(xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr)); }

    /// Runs `step` until the condition holds; false when that takes too long.
    static bool runUntil(const std::function<void()>& step, const std::function<bool()>& condition) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end)
                return false;
            step();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }

    xcb_connection_t* connection;
    xcb_window_t root;

private:
    void fake(int type, int detail, int x = 0, int y = 0) {
        xcb_test_fake_input(connection, type, detail, XCB_CURRENT_TIME, root, x, y, 0);
        sync();
    }

    pid_t server;
};

/// Codes of keys on the keyboard that Xvfb has.
namespace key {
enum { Escape = 9, Tab = 23, R = 27, Return = 36, Control = 37, A = 38, Shift = 50, Alt = 64, Space = 65, F1 = 67 };
enum { U = 30, Z = 52, Left = 113, Down = 116, Super = 133 };
} // namespace key
