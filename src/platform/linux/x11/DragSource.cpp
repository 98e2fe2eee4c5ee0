/*
 * Runs a drag to other programs as a state machine that never blocks on the target's answers. The
 * window's events only record facts through movePointer, press, release and handleMessage; update
 * must be called repeatedly to act on them. A drag goes from Begun to Moving once the pointer has
 * gone far enough, to Dropped when a willing target gets the drop, and to Over at its end, which
 * update reports once before returning to Idle. The pointer's position and the pressed button must
 * be known before doDragDrop, which starts from them.
 */
#include "platform/linux/x11/DragSource.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace x11 {

namespace {

constexpr int protocolVersion = 5, oldestVersion = 3;

std::string fileAddress(const std::string& path) {
    std::string address = "file://";
    for (const unsigned char letter : path) {
        char escaped[4];
        snprintf(escaped, sizeof(escaped), "%%%02X", letter);
        const bool isPlain = (letter < 0x80 && isalnum(letter)) || strchr("/-_.~", letter);
        address += isPlain ? std::string(1, static_cast<char>(letter)) : escaped;
    }
    return address + "\r\n";
}

xcb_cursor_t createCursor(const Connection& connection, uint16_t glyph) {
    const xcb_font_t font = xcb_generate_id(connection);
    const xcb_cursor_t cursor = xcb_generate_id(connection);
    xcb_open_font(connection, font, 6, "cursor");
    // In the X cursor font each shape is followed by its mask, hence glyph + 1. The colours are
    // black on white.
    xcb_create_glyph_cursor(connection, cursor, font, font, glyph, glyph + 1, 0, 0, 0, 0xFFFF, 0xFFFF, 0xFFFF);
    xcb_close_font(connection, font);
    return cursor;
}

} // namespace

DragSource::DragSource(const Connection& connection, xcb_window_t window)
    : connection(connection), window(window), takenCursor(createCursor(connection, 60)), // a hand
      refusedCursor(createCursor(connection, 24)) {}                                     // a ring

DragSource::~DragSource() {
    leaveTarget();
}

void DragSource::doDragDrop(AM_DragDropType type, std::string_view data, const std::string& file) {
    // An unfinished drag is ended first so its target hears of it. Its stage is overwritten below,
    // so update doesn't report that drag.
    cancel();
    offers = {{connection.atom(atomOf(type)), std::string(data)}};
    if (!file.empty())
        offers.push_back({connection.atom(UriList), fileAddress(file)});
    stage = Stage::Begun;
    startX = x;
    startY = y;
}

void DragSource::cancel() {
    if (!isDragging())
        return;
    // This must come before the stage changes, because leaveTarget sends XdndLeave only while
    // Moving.
    leaveTarget();
    stage = Stage::Over;
}

void DragSource::movePointer(int rootX, int rootY, xcb_timestamp_t eventTime) {
    hasMoved |= x != rootX || y != rootY;
    x = rootX;
    y = rootY;
    time = eventTime;
}

void DragSource::handleMessage(const xcb_client_message_event_t& message) {
    // The first number names the window that answers, so late messages from a target already left
    // are ignored.
    if (message.data.data32[0] != target || target == XCB_NONE)
        return;
    if (message.type == connection.atom(XdndStatus) && stage == Stage::Moving) {
        // A late answer also clears isSilent, so a target that was given up gets positions again.
        isAnswerDue = isSilent = false;
        isAccepted = message.data.data32[1] & 1;
        showAnswer();
    } else if (message.type == connection.atom(XdndFinished) && stage == Stage::Dropped) {
        target = XCB_NONE;
        stage = Stage::Over;
    }
}

std::optional<float> DragSource::update() {
    if (stage == Stage::Begun) {
        // Shorter ways count as a click: 3 across and 4 down make exactly 5 and don't start a
        // drag, while 4 and 4 make 5.7 and do.
        if (distance() > 5) {
            xcb_set_selection_owner(connection, window, connection.atom(XdndSelection), time);
            stage = Stage::Moving;
            // Forces a first XdndPosition even if the pointer now rests.
            hasMoved = true;
        } else if (isReleased) {
            stage = Stage::Over;
        }
    }
    if (stage == Stage::Moving) {
        // The steps of this stage depend on their order. A timeout first frees the way for a new
        // position; a pending move is then sent, which makes an answer due again. So a release
        // waits until the target has judged the final position or run out of time.
        if (isAnswerDue && Clock::now() > deadline) {
            isAnswerDue = isAccepted = false;
            isSilent = true;
            showAnswer();
        }
        if (!isAnswerDue && hasMoved)
            followPointer();
        if (isReleased && !isAnswerDue && isAccepted) {
            sendToTarget(XdndDrop, 0, time, releaseState, 0); // other programs don't read it
            deadline = Clock::now() + patience;
            stage = Stage::Dropped;
        } else if (isReleased && !isAnswerDue) {
            leaveTarget();
            stage = Stage::Over;
        }
    }
    // A target that never sends XdndFinished can't hold the drag open for longer than patience.
    if (stage == Stage::Dropped && Clock::now() > deadline) {
        target = XCB_NONE;
        stage = Stage::Over;
    }
    if (stage != Stage::Over)
        return {};
    stage = Stage::Idle;
    return distance();
}

float DragSource::distance() const {
    return std::hypot(static_cast<float>(x - startX), static_cast<float>(y - startY));
}

/// The deepest window under the pointer that takes drops: so drags reach every editor, whatever its host takes itself.
xcb_window_t DragSource::findTarget(int& version) const {
    const xcb_window_t root = connection.screen()->root;
    std::vector<xcb_window_t> windows{root};
    while (true) {
        // Each round asks which child of the last window lies under the pointer, until there is
        // none or the window has vanished.
        const auto cookie = xcb_translate_coordinates(connection, root, windows.back(), x, y);
        const Answer<xcb_translate_coordinates_reply_t> reply{
            xcb_translate_coordinates_reply(connection, cookie, nullptr)};
        if (!reply || reply->child == XCB_NONE)
            break;
        windows.push_back(reply->child);
    }
    for (; !windows.empty(); windows.pop_back()) {
        const std::string aware = connection.readProperty(windows.back(), connection.atom(XdndAware), 32);
        uint32_t theirs = 0;
        // An absent property leaves 0, which counts as too old, and the search goes on with the
        // parent. Version 4 is used as it is, 6 is lowered to 5.
        memcpy(&theirs, aware.data(), std::min(aware.size(), sizeof(theirs)));
        if (theirs >= oldestVersion) {
            version = std::min<uint32_t>(theirs, protocolVersion);
            return windows.back();
        }
    }
    return XCB_NONE;
}

void DragSource::followPointer() {
    hasMoved = false;
    int version = 0;
    const xcb_window_t found = findTarget(version);
    if (found != target) {
        leaveTarget();
        target = found;
        isSilent = false;
        // The version sits in the top byte: 5 becomes 0x05000000. The lowest bit stays 0 because
        // at most two types are offered, and these fit into the message without a separate list.
        if (target)
            sendToTarget(XdndEnter, version << 24, offers[0].type, offers.size() > 1 ? offers[1].type : 0, 0);
        // leaveTarget has cleared isAccepted, so the refusing cursor shows until the new target
        // agrees.
        showAnswer();
    }
    if (!target || isSilent)
        return;
    // Both coordinates share one number: x 300 and y 200 give 0x012C00C8. The mask keeps a
    // negative y from spilling into x.
    sendToTarget(XdndPosition, 0, static_cast<uint32_t>(x) << 16 | (y & 0xFFFF), time, connection.atom(XdndActionCopy));
    // No further position is sent until this one is answered or times out, so a slow target isn't
    // flooded.
    isAnswerDue = true;
    deadline = Clock::now() + patience;
}

void DragSource::leaveTarget() {
    if (target && stage == Stage::Moving)
        sendToTarget(XdndLeave, 0, 0, 0, 0);
    target = XCB_NONE;
    isAnswerDue = isAccepted = false;
}

void DragSource::showAnswer() {
    const xcb_cursor_t cursor = isAccepted ? takenCursor : refusedCursor;
    // This works only while we hold the pointer grab, and it replaces the grab's event mask, so
    // the events still needed are named again.
    xcb_change_active_pointer_grab(connection, cursor, XCB_CURRENT_TIME,
                                   XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                                       XCB_EVENT_MASK_POINTER_MOTION);
}

void DragSource::sendToTarget(Atom type, uint32_t flags, uint32_t a, uint32_t b, uint32_t c) const {
    connection.sendMessage(target, type, {window, flags, a, b, c});
}

} // namespace x11
