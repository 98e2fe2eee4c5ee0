#pragma once

#include "platform/DragDrop.h"
#include "platform/linux/x11/Selection.h"

#include <optional>

namespace x11 {

/// The sending side of XDND. The window tells it of the pointer and of what other programs answer.
class DragSource final : public DragDrop {
public:
    DragSource(const Connection& connection, xcb_window_t window);
    ~DragSource();

    void doDragDrop(AM_DragDropType type, std::string_view data, const std::string& file) override;
    bool isDragging() const override { return stage != Stage::Idle; }
    bool isButtonHeld() const { return isDragging() && !isReleased; }
    void cancel() override;

    void movePointer(int rootX, int rootY, xcb_timestamp_t eventTime);
    void press() { isReleased = false; }
    void release(uint16_t state) {
        isReleased = true;
        releaseState = state;
    }
    void handleMessage(const xcb_client_message_event_t& message);
    void handleRequest(const xcb_selection_request_event_t& request) { answerRequest(connection, request, offers); }

    /// Does what is due. Answers once, when the drag is over: how far the pointer went.
    std::optional<float> update();

private:
    enum class Stage { Idle, Begun, Moving, Dropped, Over };

    float distance() const;
    xcb_window_t findTarget(int& version) const;
    void followPointer();
    void leaveTarget();
    void showAnswer();
    void sendToTarget(Atom type, uint32_t flags, uint32_t a, uint32_t b, uint32_t c) const;

    const Connection& connection;
    const xcb_window_t window;
    xcb_cursor_t takenCursor, refusedCursor;

    Stage stage = Stage::Idle;
    std::vector<Offer> offers; // stays after the drag: slow programs fetch the data later
    int startX = 0, startY = 0, x = 0, y = 0;
    xcb_timestamp_t time = XCB_CURRENT_TIME;
    bool isReleased = true, hasMoved = false;
    uint16_t releaseState = 0; // of keys and buttons

    xcb_window_t target = XCB_NONE;
    bool isAnswerDue = false, isAccepted = false;
    bool isSilent = false; // the target has once failed to answer
    Clock::time_point deadline;
};

} // namespace x11
