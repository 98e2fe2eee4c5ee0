/*
 * Receives drags from other programs by the XDND protocol and turns them into news for the window.
 * Client messages lead from entering over moves to a leave or a drop. A drop starts a chain of
 * selection requests, one type at a time, in which the answer to one triggers the next. The list
 * of wanted types is shared by these steps: it decides while hovering whether the drag is
 * acceptable, and it is used up while fetching. The owner has to call update regularly, because
 * that ends a fetch whose answer stays away.
 */
#include "platform/linux/x11/DropTarget.h"

#include "platform/DragDrop.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>

namespace x11 {

namespace {

constexpr uint32_t protocolVersion = 5;

// Apart from the file list, the result is the distance from the atom that stands for
// AM_DragDropType_Unknown, so those atoms must keep the order of the drag types.
int dragType(Atom atom) {
    return atom == UriList ? int{AM_DragDropType_Unknown} : atom - atomOf(AM_DragDropType_Unknown);
}

/// The path of the first file in a list of addresses, empty when it holds none.
std::string firstFile(std::string_view list) {
    constexpr std::string_view scheme = "file:";
    while (!list.empty()) {
        std::string_view line = list.substr(0, list.find_first_of("\r\n"));
        // Takes off the line and one separator. With "\r\n" the second character leaves an empty
        // line, which the check of the scheme skips. The last line may have no separator, hence
        // the minimum.
        list.remove_prefix(std::min(list.size(), line.size() + 1));
        if (!line.starts_with(scheme))
            continue;
        line.remove_prefix(scheme.size());
        if (line.starts_with("//")) // the name of the machine
            line.remove_prefix(std::min(line.size(), line.find('/', 2)));
        std::string path;
        for (size_t i = 0; i < line.size(); i++) {
            unsigned int code = 0;
            // A percent sign without two hexadecimal digits after it stands for itself.
            if (line[i] == '%' && i + 2 < line.size() && isxdigit(static_cast<unsigned char>(line[i + 1])) &&
                isxdigit(static_cast<unsigned char>(line[i + 2]))) {
                sscanf(std::string(line.substr(i + 1, 2)).c_str(), "%x", &code);
                i += 2;
            } else {
                code = static_cast<unsigned char>(line[i]);
            }
            path += static_cast<char>(code);
        }
        // An encoded zero byte would end the path early wherever it is used as a C string, so such
        // a path counts as none.
        return path.find('\0') == std::string::npos ? path : std::string();
    }
    return {};
}

} // namespace

DropTarget::DropTarget(const Connection& connection, xcb_window_t window) : connection(connection), window(window) {
    // Sources look for this property to learn that the window takes part, and up to which version
    // of the protocol.
    connection.writeProperty(window, connection.atom(XdndAware), XCB_ATOM_ATOM, 32,
                             bytesOf(std::array{protocolVersion}));
}

DropTarget::News DropTarget::handleMessage(const xcb_client_message_event_t& message) {
    // Comes before the check of the source, so a new drag replaces an old one even while that is
    // still being fetched.
    if (message.type == connection.atom(XdndEnter)) {
        enter(message);
        return {};
    }
    if (source == XCB_NONE || message.data.data32[0] != source || isFetching)
        return {};
    if (message.type == connection.atom(XdndPosition))
        return move(message);
    if (message.type == connection.atom(XdndLeave)) {
        // The wanted types stay until the next enter, so the line below can still tell whether the
        // client has heard of this drag.
        source = XCB_NONE;
        return isAcceptable() ? report(News::Left) : News{};
    }
    if (message.type == connection.atom(XdndDrop)) {
        dropTime = message.data.data32[2];
        dropState = message.data.data32[3];
        // If nothing is wanted, fetchNext finishes at once and reports Left.
        isFetching = true;
        items.clear();
        return fetchNext();
    }
    return {};
}

void DropTarget::enter(const xcb_client_message_event_t& message) {
    source = message.data.data32[0];
    isFetching = false;
    std::vector<xcb_atom_t> offered(message.data.data32 + 2, message.data.data32 + 5);
    // The lowest bit is the flag for this; otherwise the three words copied above are the whole
    // offer.
    if (message.data.data32[1] & 1) { // more than three types: they stand in a property
        const std::string list = connection.readProperty(source, connection.atom(XdndTypeList), 32);
        offered.resize(list.size() / sizeof(xcb_atom_t));
        memcpy(offered.data(), list.data(), offered.size() * sizeof(xcb_atom_t));
    }
    wanted.clear();
    // The order is ours, not the source's: fetchNext asks from the front, and report looks at the
    // back.
    for (const Atom type : {PresetFile, MidiFile, Text, UriList})
        if (std::find(offered.begin(), offered.end(), connection.atom(type)) != offered.end())
            wanted.push_back(type);
}

DropTarget::News DropTarget::move(const xcb_client_message_event_t& message) {
    // The root position is packed as x in the upper and y in the lower 16 bits: 0x00640032 is 100,
    // 50. The casts to 16 bits keep negative values.
    const uint32_t position = message.data.data32[2];
    const auto cookie = xcb_translate_coordinates(connection, connection.screen()->root, window,
                                                  static_cast<int16_t>(position >> 16), static_cast<int16_t>(position));
    const Answer<xcb_translate_coordinates_reply_t> reply{xcb_translate_coordinates_reply(connection, cookie, nullptr)};
    if (reply) {
        x = reply->dst_x;
        y = reply->dst_y;
    }
    // A refusal is sent too, because the source waits for a status before it sends its next
    // position.
    answer(XdndStatus, isAcceptable());
    return isAcceptable() ? report(News::Over) : News{};
}

/// Asks for the next form of what was dropped; when all are there, the other program is let go.
DropTarget::News DropTarget::fetchNext() {
    // The file of a MIDI phrase that came already would bring the same once more.
    const bool hasMidi =
        std::any_of(items.begin(), items.end(), [](auto& item) { return item.type == AM_DragDropType_MidiFile; });
    if (hasMidi && !wanted.empty() && wanted.front() == UriList)
        wanted.clear();
    if (!wanted.empty()) {
        requestData(connection, window, XdndSelection, connection.atom(wanted.front()), dropTime);
        // Each request gets the full patience anew.
        deadline = Clock::now() + patience;
        return {};
    }
    // Must come before the source is forgotten, since the message goes there.
    answer(XdndFinished, !items.empty());
    isFetching = false;
    source = XCB_NONE;
    News news = report(items.empty() ? News::Left : News::Dropped);
    news.items = std::move(items);
    return news;
}

DropTarget::News DropTarget::handleData(const xcb_selection_notify_event_t& event) {
    // Taken even if it turns out to be late or unexpected, because this also deletes the property.
    const std::string data = takeData(connection, event);
    if (!isFetching || wanted.empty() || event.target != connection.atom(wanted.front()))
        return {};
    const int type = dragType(wanted.front());
    wanted.erase(wanted.begin());
    const std::string content = type == AM_DragDropType_Unknown ? firstFile(data) : data;
    // A type that yields nothing is left out, and the chain goes on with the next one.
    if (!content.empty())
        items.push_back({type, content});
    return fetchNext();
}

DropTarget::News DropTarget::update() {
    if (!isFetching || Clock::now() < deadline)
        return {};
    // With nothing left to ask for, fetchNext finishes and delivers what has arrived so far.
    wanted.clear();
    return fetchNext();
}

DropTarget::News DropTarget::report(decltype(News::kind) kind) const {
    News news;
    news.kind = kind;
    news.x = x;
    news.y = y;
    // An editor says which keys were held as the button went up; by now they may not be. The state holds the button.
    constexpr uint32_t buttons = XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3;
    // With button 1 and Shift the state is 0x0101 and is used. 0x0001 has no button in it, so the
    // pointer is asked instead.
    const bool isKnown = kind == News::Dropped && dropState <= UINT16_MAX && dropState & buttons;
    news.modifiers = modifiersOf(isKnown ? static_cast<uint16_t>(dropState) : connection.queryPointer().modifiers);
    if (!wanted.empty())
        news.type = wanted.back() == UriList ? AM_DragDropType_MidiFile : dragType(wanted.back());
    return news;
}

void DropTarget::answer(Atom type, bool isTaken) const {
    // The two messages carry the action in different places: a status in the last word, after an
    // empty rectangle, and a finish in the third.
    const xcb_atom_t action = isTaken ? connection.atom(XdndActionCopy) : XCB_NONE;
    if (type == XdndStatus)
        // 2 asks for a message after every move.
        connection.sendMessage(source, type, {window, 2u | isTaken, 0, 0, action});
    else
        connection.sendMessage(source, type, {window, isTaken, action, 0, 0});
}

} // namespace x11
