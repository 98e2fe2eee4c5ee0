/*
 * Implements the platform's window as a child of a host's X window, with its own connection. The
 * host has to call processEvents regularly: it hands each waiting event to its handler, then looks
 * after drops and drags that take too long, and calls the client's tick. During a drag the pointer
 * and the keys belong to the drag source and not to the client. The client may destroy the window
 * while it is being called, so code that goes on afterwards first looks at a flag on the stack of
 * processEvents, which wasDestroyed points to.
 */
#include "platform/Window.h"

#include "platform/linux/x11/DragSource.h"
#include "platform/linux/x11/DropTarget.h"
#include "platform/linux/x11/Keyboard.h"
#include "platform/linux/x11/Picture.h"

#include <algorithm>
#include <bitset>
#include <utility>
#include <vector>

namespace x11 {

namespace {

constexpr auto tickInterval = std::chrono::milliseconds(25);

// The caller must have checked the type of the event, since nothing is verified here.
template <class Event> const Event& as(const xcb_generic_event_t& event) {
    return reinterpret_cast<const Event&>(event);
}

/// The pixels that we write: four bytes with blue first.
bool isUsable(const xcb_visualtype_t& visual) {
    // These masks match the layout that Picture::write produces. Any other order would show wrong
    // colours.
    return visual._class == XCB_VISUAL_CLASS_TRUE_COLOR && visual.red_mask == 0xFF0000 && visual.green_mask == 0xFF00 &&
           visual.blue_mask == 0xFF;
}

// A depth of 0 means that no format was found.
struct Format {
    uint8_t depth = 0;
    xcb_visualid_t visual = 0;
};

/// The parent's own format when we can write it, else any that the screen offers.
Format findFormat(const xcb_screen_t* screen, xcb_visualid_t parentVisual) {
    Format found;
    for (auto depths = xcb_screen_allowed_depths_iterator(screen); depths.rem; xcb_depth_next(&depths)) {
        if (depths.data->depth != 24 && depths.data->depth != 32)
            continue;
        for (auto visuals = xcb_depth_visuals_iterator(depths.data); visuals.rem; xcb_visualtype_next(&visuals)) {
            if (!isUsable(*visuals.data))
                continue;
            if (visuals.data->visual_id == parentVisual)
                return {depths.data->depth, parentVisual};
            // Keeps the first usable one but searches on, because the parent's may still come.
            if (!found.depth)
                found = {depths.data->depth, visuals.data->visual_id};
        }
    }
    return found;
}

class X11Window final : public Window {
public:
    X11Window(std::unique_ptr<Connection> ownConnection, xcb_window_t parent, Format format, int width, int height,
              WindowClient& client);
    ~X11Window() override;

    void setSize(int newWidth, int newHeight) override;
    WindowArea getScreenArea() const override;
    void present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) override;
    void processEvents() override;
    int getFileDescriptor() const override { return xcb_get_file_descriptor(connection); }
    DragDrop& getDragDrop() override { return *dragSource; }
    void takeKeyboardFocus() override;
    void setClipboardText(std::string_view text) override;
    void requestClipboardText() override;

private:
    void handleEvent(const xcb_generic_event_t& event);
    void handlePress(const xcb_button_press_event_t& event);
    void handleRelease(const xcb_button_release_event_t& event);
    void handleMove(const xcb_motion_notify_event_t& event);
    void watchHostWindows();
    void loseButton();
    void handleKeyPress(const xcb_key_press_event_t& event);
    void giveToHost(xcb_key_press_event_t event);
    void handleRequest(const xcb_selection_request_event_t& event);
    void handleData(const xcb_selection_notify_event_t& event);
    void tellOfDrop(const DropTarget::News& news);
    void tellOfDragEnd();

    // Declared first and so destroyed last: the members below send requests through it until their
    // end.
    const std::unique_ptr<Connection> ownConnection;
    const Connection& connection;
    const xcb_window_t parent, window;
    const uint8_t depth;
    WindowClient& client;
    int width, height;
    std::unique_ptr<Picture> picture; // of this size

    xcb_gcontext_t graphics;
    std::unique_ptr<DragSource> dragSource;
    std::unique_ptr<DropTarget> dropTarget;
    std::unique_ptr<Keyboard> keyboard; // made for the first key: it takes some milliseconds
    std::vector<Offer> clipboard;

    xcb_timestamp_t lastTime = XCB_CURRENT_TIME;
    int heldButton = 0; // 1 to 3 while the pointer is ours
    // The last known position, for the mouseUp that loseButton makes up.
    int pointerX = 0, pointerY = 0;
    std::bitset<256> keysOfHost; // pressed keys that the client didn't use
    // Compared with the next press to recognise a repeat.
    struct {
        xcb_keycode_t key = 0;
        xcb_timestamp_t time = 0;
    } lastKeyRelease;
    Clock::time_point nextTick;
    bool* wasDestroyed = nullptr; // set while events are processed; the client may destroy the window meanwhile
};

X11Window::X11Window(std::unique_ptr<Connection> ownConnection, xcb_window_t parent, Format format, int width,
                     int height, WindowClient& client)
    : ownConnection(std::move(ownConnection)), connection(*this->ownConnection), parent(parent),
      window(xcb_generate_id(connection)), depth(format.depth), client(client), width(width), height(height),
      graphics(xcb_generate_id(connection)), nextTick(Clock::now() + tickInterval) {
    // A child whose visual or depth differs from its parent's needs its own colormap and border
    // pixel, or the server refuses to create it.
    const xcb_colormap_t colours = xcb_generate_id(connection);
    xcb_create_colormap(connection, XCB_COLORMAP_ALLOC_NONE, colours, connection.screen()->root, format.visual);
    // Without a background the old picture stays until the new one is there.
    const uint32_t values[] = {XCB_NONE, 0, XCB_GRAVITY_NORTH_WEST,
                               XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                                   XCB_EVENT_MASK_POINTER_MOTION | XCB_EVENT_MASK_KEY_PRESS |
                                   XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_STRUCTURE_NOTIFY,
                               colours};
    // The server reads the values in the order of the mask's bits, whatever the order of the names
    // here, so a new value has to go in at the place of its bit.
    xcb_create_window(
        connection, format.depth, window, parent, 0, 0, width, height, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, format.visual,
        XCB_CW_BACK_PIXMAP | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_EVENT_MASK | XCB_CW_COLORMAP, values);
    xcb_create_gc(connection, graphics, window, 0, nullptr);
    // The property holds two strings, each with its closing zero. The size of the array counts
    // that zero, so it is kept in both.
    constexpr char name[] = "com.orvi.Quillane.vst.window";
    connection.writeProperty(window, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, 8,
                             std::string(name, sizeof(name)) + std::string(name, sizeof(name)));
    connection.writeProperty(window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, "Window");
    // Both need the window to exist, because they get its id and the drop target puts a property
    // on it.
    dragSource = std::make_unique<DragSource>(connection, window);
    dropTarget = std::make_unique<DropTarget>(connection, window);
    xcb_map_window(connection, window);
    // Requests wait in a buffer until this, and the host may take a while before it calls
    // processEvents.
    xcb_flush(connection);
}

X11Window::~X11Window() {
    // Tells a processEvents further up the stack that it must not touch this object any more.
    if (wasDestroyed)
        *wasDestroyed = true;
    dragSource.reset(); // tells a program over which something is dragged
    xcb_destroy_window(connection, window);
    // The server has done it before the host goes on, perhaps with its own window.
    const Answer<xcb_get_input_focus_reply_t> done{
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr)};
}

void X11Window::setSize(int newWidth, int newHeight) {
    // The server refuses a window without width or height.
    width = std::max(newWidth, 1);
    height = std::max(newHeight, 1);
    // It has the old size. The next present makes a new one.
    picture.reset();
    const uint32_t values[] = {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
    xcb_configure_window(connection, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
    xcb_flush(connection);
}

WindowArea X11Window::getScreenArea() const {
    const auto cookie = xcb_translate_coordinates(connection, window, connection.screen()->root, 0, 0);
    const Answer<xcb_translate_coordinates_reply_t> reply{xcb_translate_coordinates_reply(connection, cookie, nullptr)};
    // If the server doesn't answer, the position is 0, 0 but the size is still right.
    return {reply ? reply->dst_x : 0, reply ? reply->dst_y : 0, width, height};
}

void X11Window::present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) {
    // Picture needs an area that lies inside. In a window 400 wide, an area from -10 with a width
    // of 50 becomes 0 to 40. If nothing is left, nothing is drawn.
    const int left = std::max(area.x, 0), right = std::min(area.x + area.width, width);
    const int top = std::max(area.y, 0), bottom = std::min(area.y + area.height, height);
    if (left >= right || top >= bottom)
        return;
    if (!picture)
        picture = std::make_unique<Picture>(connection, width, height);
    const WindowArea visible{left, top, right - left, bottom - top};
    picture->write(pixels, bytesPerRow, visible);
    picture->show(window, graphics, depth, visible);
    xcb_flush(connection);
}

void X11Window::processEvents() {
    if (wasDestroyed) // the client asks the host for something, and the host calls us in the middle of it
        return;
    bool isDestroyed = false;
    // Resets the pointer however the function is left, but only while the window exists: after its
    // destruction the slot lies in freed memory.
    struct Guard {
        bool*& slot;
        const bool& isDestroyed;
        ~Guard() {
            if (!isDestroyed)
                slot = nullptr;
        }
    } guard{wasDestroyed, isDestroyed};
    wasDestroyed = &isDestroyed;

    // The test after each event comes before the next poll, because the connection dies with the
    // window.
    while (const Answer<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
        handleEvent(*event);
        if (isDestroyed)
            return;
    }
    // Time running out brings no event, so drops and drags are looked at on every call.
    tellOfDrop(dropTarget->update());
    if (isDestroyed)
        return;
    tellOfDragEnd();
    if (isDestroyed)
        return;

    const auto now = Clock::now();
    // With a tick due at 100, a call at 110 sets the next one to 125. A call at 180 is more than
    // one interval late and sets it to 205, so missed ticks aren't made up.
    if (now >= nextTick) {
        // Keeps the pace when the host is a little early or late, and doesn't make up for a pause.
        nextTick = now - nextTick < tickInterval ? nextTick + tickInterval : now + tickInterval;
        // The next time is set before this, as the client may destroy the window in it.
        client.tick();
    }
    // Polling doesn't send what the handlers have queued.
    if (!isDestroyed)
        xcb_flush(connection);
}

void X11Window::handleEvent(const xcb_generic_event_t& event) {
    // The next key press builds a new keyboard with the new layout.
    if (keyboard && keyboard->isOutdatedBy(event))
        return keyboard.reset();
    switch (event.response_type & 0x7F) { // the highest bit marks what another program sent
    case XCB_EXPOSE: {
        const auto& expose = as<xcb_expose_event_t>(event);
        return client.expose({expose.x, expose.y, expose.width, expose.height});
    }
    case XCB_BUTTON_PRESS:
        return handlePress(as<xcb_button_press_event_t>(event));
    case XCB_BUTTON_RELEASE:
        return handleRelease(as<xcb_button_release_event_t>(event));
    case XCB_MOTION_NOTIFY:
        return handleMove(as<xcb_motion_notify_event_t>(event));
    case XCB_KEY_PRESS:
        return handleKeyPress(as<xcb_key_press_event_t>(event));
    case XCB_KEY_RELEASE: {
        const auto& release = as<xcb_key_release_event_t>(event);
        lastKeyRelease = {release.detail, release.time};
        // The host gets the release of a key only if it also got the press, so it sees complete
        // pairs.
        if (keysOfHost[release.detail])
            giveToHost(release);
        keysOfHost[release.detail] = false;
        return;
    }
    case XCB_UNMAP_NOTIFY: {
        // A copy of the pointer, because the member itself is gone if the client destroys the
        // window in the next call.
        bool* const destroyed = wasDestroyed;
        // The event may also come from a window around ours, which watchHostWindows has subscribed
        // to. A button held at that time never brings its release here.
        loseButton();
        if (!*destroyed)
            client.hidden();
        return;
    }
    // The core protocol's way to tell of a new layout, for servers without the keyboard extension.
    case XCB_MAPPING_NOTIFY:
        return keyboard.reset();
    case XCB_CLIENT_MESSAGE: {
        const auto& message = as<xcb_client_message_event_t>(event);
        // A message may be meant for either side of a drag, so both get it.
        dragSource->handleMessage(message);
        return tellOfDrop(dropTarget->handleMessage(message));
    }
    case XCB_SELECTION_REQUEST:
        return handleRequest(as<xcb_selection_request_event_t>(event));
    case XCB_SELECTION_NOTIFY:
        return handleData(as<xcb_selection_notify_event_t>(event));
    }
}

void X11Window::handlePress(const xcb_button_press_event_t& event) {
    // Focus and clipboard requests need the time of a real event, so that the server can order
    // them among those of other programs.
    lastTime = event.time;
    constexpr int wheelUp = 4, wheelDown = 5;
    const int modifiers = modifiersOf(event.state);
    // X reports a turn of the wheel as a press of button 4 or 5. The release that follows is
    // dropped by handleRelease.
    if (event.detail == wheelUp || event.detail == wheelDown) {
        if (!dragSource->isButtonHeld())
            client.mouseWheel(event.event_x, event.event_y, modifiers, event.detail == wheelUp ? 1 : -1);
        return;
    }
    // Only one button counts at a time. Others pressed meanwhile are ignored, and so are their
    // releases.
    if (event.detail > 3 || heldButton)
        return;
    if (dragSource->isDragging()) { // the last drop still waits for its program
        dragSource->cancel();
        bool* const destroyed = wasDestroyed;
        // The client hears of the end of the old drag before the new press reaches it.
        tellOfDragEnd();
        if (*destroyed)
            return;
    }
    heldButton = event.detail;
    pointerX = event.event_x;
    pointerY = event.event_y;
    // Done at every press, since the host may have put its windows into others meanwhile.
    watchHostWindows();
    // The drag source works with positions on the screen, not in the window, and has to know them
    // before the client can start a drag in mouseDown.
    dragSource->movePointer(event.root_x, event.root_y, event.time);
    dragSource->press();
    takeKeyboardFocus();
    constexpr int secondaryButton = 3;
    const int secondary = event.detail == secondaryButton ? platform::ModifierSecondary : 0;
    bool* const destroyed = wasDestroyed;
    const bool isTaken = client.mouseDown(
        {static_cast<float>(event.event_x), static_cast<float>(event.event_y), modifiers | secondary, event.time});
    // A press that the client doesn't take isn't followed up, so loseButton won't make up a
    // mouseUp for it. If a drag has begun in mouseDown, the button stays held whatever the client
    // returned. The flag comes first, because the members are gone after a destruction.
    if (!*destroyed && !isTaken && !dragSource->isDragging())
        heldButton = 0;
}

void X11Window::handleRelease(const xcb_button_release_event_t& event) {
    lastTime = event.time;
    if (event.detail > 3 || (heldButton && event.detail != heldButton))
        return;
    heldButton = 0;
    dragSource->movePointer(event.root_x, event.root_y, event.time);
    // Asked before the release, which ends this state.
    const bool endsDrag = dragSource->isButtonHeld();
    dragSource->release(event.state);
    if (endsDrag)
        tellOfDragEnd();
    else
        client.mouseUp(event.event_x, event.event_y);
}

/// Whoever hides a window while a button is held gets the release. So all around this one tell when they are hidden.
void X11Window::watchHostWindows() {
    // An event mask belongs to one connection, so this leaves alone what the host has selected for
    // its own windows.
    constexpr uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
    for (xcb_window_t around = parent; around != XCB_NONE && around != connection.screen()->root;) {
        xcb_change_window_attributes(connection, around, XCB_CW_EVENT_MASK, &events);
        const Answer<xcb_query_tree_reply_t> tree{
            xcb_query_tree_reply(connection, xcb_query_tree(connection, around), nullptr)};
        // Goes up until the root. If a window has vanished meanwhile, the walk ends there.
        around = tree ? tree->parent : XCB_NONE;
    }
}

/// Somebody else gets the release.
void X11Window::loseButton() {
    // Cleared before the client is called, so that the same press can't end twice.
    if (!std::exchange(heldButton, 0))
        return;
    if (dragSource->isButtonHeld())
        dragSource->cancel();
    else
        client.mouseUp(pointerX, pointerY);
}

void X11Window::handleMove(const xcb_motion_notify_event_t& event) {
    lastTime = event.time;
    pointerX = event.event_x;
    pointerY = event.event_y;
    dragSource->movePointer(event.root_x, event.root_y, event.time);
    // The masks of the buttons are neighbouring bits: for button 3, the first is shifted by 2 from
    // 0x100 to 0x400.
    const auto isHeld = [&](int button) { return event.state & XCB_BUTTON_MASK_1 << (button - 1); };
    // The state of a move lists the buttons that are down. If ours is missing, its release went
    // elsewhere.
    if (heldButton && !isHeld(heldButton)) { // somebody else has grabbed the pointer
        const bool wasDrag = dragSource->isButtonHeld();
        bool* const destroyed = wasDestroyed;
        loseButton();
        // The move that reveals a lost drag isn't passed on as a normal one.
        if (wasDrag || *destroyed)
            return;
    }
    if (!dragSource->isButtonHeld())
        client.mouseMove(event.event_x, event.event_y, isHeld(1) || isHeld(2) || isHeld(3));
}

void X11Window::handleKeyPress(const xcb_key_press_event_t& event) {
    lastTime = event.time;
    if (!keyboard)
        keyboard = std::make_unique<Keyboard>(connection);
    platform::KeyPress press = keyboard->translate(event);
    press.milliseconds = event.time;
    // While a key is held, a release comes right before each of its presses, at the same moment.
    press.isRepeat = event.detail == lastKeyRelease.key && event.time == lastKeyRelease.time;
    // A release explains one press at most. Key 38 released and pressed at 5000 is a repeat;
    // pressed at 5120 instead, it is a new press.
    lastKeyRelease = {};
    // During a drag the keys reach neither the client nor the host. Escape cancels it, and
    // processEvents tells the client afterwards.
    if (dragSource->isButtonHeld()) {
        if (press.key == platform::KeyEscape)
            dragSource->cancel();
        return;
    }
    bool* const destroyed = wasDestroyed;
    const bool isUsed = client.keyDown(press);
    if (*destroyed || isUsed)
        return;
    // Remembered so that the release follows the press to the host.
    keysOfHost[event.detail] = true;
    giveToHost(event);
}

/// The nearest window around ours that listens to keys gets it. Toolkits find their window by the event's own field, so
/// the server can't look for it.
void X11Window::giveToHost(xcb_key_press_event_t event) {
    const bool isPress = (event.response_type & 0x7F) == XCB_KEY_PRESS;
    const uint32_t mask = isPress ? XCB_EVENT_MASK_KEY_PRESS : XCB_EVENT_MASK_KEY_RELEASE;
    event.child = XCB_NONE;
    // The event is a copy, and its own field serves as the loop variable. When a listener is
    // found, the field already names it.
    for (event.event = parent; event.event != XCB_NONE && event.event != event.root;) {
        // Both requests go out before either reply is awaited, which saves a round trip for each
        // window.
        const auto attributesCookie = xcb_get_window_attributes(connection, event.event);
        const auto treeCookie = xcb_query_tree(connection, event.event);
        const Answer<xcb_get_window_attributes_reply_t> attributes{
            xcb_get_window_attributes_reply(connection, attributesCookie, nullptr)};
        const Answer<xcb_query_tree_reply_t> tree{xcb_query_tree_reply(connection, treeCookie, nullptr)};
        if (!attributes || !tree)
            return;
        // This mask joins what all programs have selected on the window, not only this connection.
        if (attributes->all_event_masks & mask) {
            xcb_send_event(connection, false, event.event, mask, reinterpret_cast<const char*>(&event));
            return;
        }
        event.event = tree->parent;
    }
}

void X11Window::takeKeyboardFocus() {
    // The server ignores a request that is older than the last change of focus, so a late one
    // can't take it away from somebody else. If the window vanishes, the focus goes to its parent.
    xcb_set_input_focus(connection, XCB_INPUT_FOCUS_PARENT, window, lastTime);
    xcb_flush(connection);
}

void X11Window::setClipboardText(std::string_view text) {
    // Only offered here. The text has to be kept, because others fetch it later through
    // handleRequest.
    clipboard = {{connection.atom(Utf8String), std::string(text)}};
    xcb_set_selection_owner(connection, window, connection.atom(Clipboard), lastTime);
    // Other programs can ask for it as soon as this returns.
    const auto cookie = xcb_get_selection_owner(connection, connection.atom(Clipboard));
    // The wait counts, not the reply: the server handles requests in order, so the change of owner
    // is done by now.
    const Answer<xcb_get_selection_owner_reply_t> reply{xcb_get_selection_owner_reply(connection, cookie, nullptr)};
}

void X11Window::requestClipboardText() {
    // Returns at once. The text comes later as an event to handleData, even if this window owns
    // the clipboard itself.
    requestData(connection, window, Clipboard, connection.atom(Utf8String), lastTime);
    xcb_flush(connection);
}

void X11Window::handleRequest(const xcb_selection_request_event_t& event) {
    if (event.selection == connection.atom(Clipboard))
        answerRequest(connection, event, clipboard);
    else
        dragSource->handleRequest(event);
}

void X11Window::handleData(const xcb_selection_notify_event_t& event) {
    // Whatever isn't from the clipboard can only be an answer to the drop target, the other one
    // here that requests data.
    if (event.selection != connection.atom(Clipboard))
        return tellOfDrop(dropTarget->handleData(event));
    const std::string text = takeData(connection, event);
    // An empty clipboard or one without text doesn't reach the client at all.
    if (!text.empty())
        client.clipboardText(text);
}

void X11Window::tellOfDrop(const DropTarget::News& news) {
    bool* const destroyed = wasDestroyed;
    switch (news.kind) {
    case DropTarget::News::Nothing:
        return;
    case DropTarget::News::Over:
        return client.dragOver(news.x, news.y, news.modifiers, news.type);
    case DropTarget::News::Left:
        // A position of -1, -1 without a type tells the client that the drag is gone. A drop that
        // brought nothing ends here as well.
        return client.dragOver(-1, -1, news.modifiers, AM_DragDropType_None);
    case DropTarget::News::Dropped:
        // One drop can bring several forms of the same thing, each with its own call. The news
        // belongs to the caller, so the data outlives the window, but the client may not be called
        // again after a destruction.
        for (const DropTarget::Item& item : news.items) {
            if (item.type == AM_DragDropType_Unknown)
                client.dropFile(news.x, news.y, news.modifiers, item.data);
            else
                client.drop(news.x, news.y, news.modifiers, item.type, item.data);
            if (*destroyed)
                return;
        }
    }
}

void X11Window::tellOfDragEnd() {
    // The client hears nothing until the drag source yields a distance.
    if (const auto distance = dragSource->update())
        client.dragFinished(*distance);
}

} // namespace

} // namespace x11

std::unique_ptr<Window> Window::create(void* parent, int width, int height, WindowClient& client) {
    using namespace x11;
    auto connection = std::make_unique<Connection>();
    if (!connection->works())
        return nullptr;
    // The host passes the number of its window in the pointer; there is no address behind it.
    const auto id = static_cast<xcb_window_t>(reinterpret_cast<uintptr_t>(parent));
    const auto cookie = xcb_get_window_attributes(*connection, id);
    const Answer<xcb_get_window_attributes_reply_t> attributes{
        xcb_get_window_attributes_reply(*connection, cookie, nullptr)};
    // No attributes means that the parent doesn't exist. That ends in a null result, just like a
    // screen without a usable format.
    const Format format = attributes ? findFormat(connection->screen(), attributes->visual) : Format{};
    if (!format.depth)
        return nullptr;
    return std::make_unique<X11Window>(std::move(connection), id, format, width, height, client);
}
