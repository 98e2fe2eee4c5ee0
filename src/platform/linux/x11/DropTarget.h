#pragma once

#include "platform/linux/x11/Selection.h"

namespace x11 {

/// The receiving side of XDND. It takes copies of what it knows, whatever else the other program allows.
class DropTarget {
public:
    DropTarget(const Connection& connection, xcb_window_t window);

    struct Item {
        int type;
        std::string data; // or, with the type AM_DragDropType_Unknown, the path of a file
    };
    /// What the window has to tell its client.
    struct News {
        enum { Nothing, Over, Left, Dropped } kind = Nothing;
        float x = 0, y = 0;
        int modifiers = 0;
        int type = 0; // of what is dragged over the window
        std::vector<Item> items;
    };
    News handleMessage(const xcb_client_message_event_t& message);
    News handleData(const xcb_selection_notify_event_t& event);
    /// Gives up a program that owes an answer for too long.
    News update();

private:
    void enter(const xcb_client_message_event_t& message);
    News move(const xcb_client_message_event_t& message);
    News fetchNext();
    News report(decltype(News::kind) kind) const;
    void answer(Atom type, bool isTaken) const;
    bool isAcceptable() const { return !wanted.empty(); }

    const Connection& connection;
    const xcb_window_t window;

    xcb_window_t source = XCB_NONE;
    std::vector<Atom> wanted; // what the source offers and we take, the file list last
    float x = 0, y = 0;

    bool isFetching = false;
    xcb_timestamp_t dropTime = XCB_CURRENT_TIME;
    uint32_t dropState = 0;
    std::vector<Item> items;
    Clock::time_point deadline;
};

} // namespace x11
