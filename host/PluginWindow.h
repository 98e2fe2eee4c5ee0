#pragma once

#include "host/PluginHost.h"

#include <functional>

struct xcb_connection_t;

/// A window with the editor of a plug-in in it. Throws HostError when there can be none.
class PluginWindow {
public:
    /// Hears of keys that neither the editor nor its window used: the code of the key, and whether it went down.
    using KeyListener = std::function<void(int keycode, bool isDown)>;

    explicit PluginWindow(PluginHost& host);
    ~PluginWindow();
    PluginWindow(const PluginWindow&) = delete;
    PluginWindow& operator=(const PluginWindow&) = delete;

    /// What the plug-in asks its host to do when its editor changes size.
    void resize(int width, int height);

    /// Does what is waiting, and gives the editor its time. False once the user has closed the window.
    bool idle();
    void setKeyListener(KeyListener listener) { keyListener = std::move(listener); }

    struct Picture {
        int width = 0, height = 0;
        std::vector<uint8_t> pixels; // R, G, B
        bool operator==(const Picture&) const = default;
        void writePng(const std::string& path) const;
    };
    Picture takePicture() const;

    /// Lets the editor show everything anew, as when another window has covered it.
    void uncover();

private:
    uint32_t internAtom(const char* name) const;

    PluginHost& host;
    xcb_connection_t* connection;
    uint32_t window = 0, closeMessage = 0;
    int width = 0, height = 0;
    KeyListener keyListener;
};
