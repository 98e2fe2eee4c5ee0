#include "platform/linux/x11/Selection.h"

#include <cstring>

namespace x11 {

void answerRequest(const Connection& connection, const xcb_selection_request_event_t& request,
                   const std::vector<Offer>& offers) {
    // Old programs name no property and mean the one called like the type.
    const xcb_atom_t property = request.property ? request.property : request.target;
    bool isWritten = false;
    if (request.target == connection.atom(Targets)) {
        std::vector<xcb_atom_t> types{connection.atom(Targets)};
        for (const Offer& offer : offers)
            types.push_back(offer.type);
        const std::string_view data(reinterpret_cast<const char*>(types.data()), types.size() * sizeof(types[0]));
        isWritten = connection.writeProperty(request.requestor, property, XCB_ATOM_ATOM, 32, data);
    } else {
        for (const Offer& offer : offers)
            if (offer.type == request.target)
                isWritten = connection.writeProperty(request.requestor, property, offer.type, 8, offer.data);
    }

    xcb_selection_notify_event_t answer{};
    answer.response_type = XCB_SELECTION_NOTIFY;
    answer.time = request.time;
    answer.requestor = request.requestor;
    answer.selection = request.selection;
    answer.target = request.target;
    answer.property = isWritten ? property : XCB_NONE;
    // The server reads 32 bytes.
    char event[32] = {};
    static_assert(sizeof(answer) <= sizeof(event));
    memcpy(event, &answer, sizeof(answer));
    xcb_send_event(connection, false, request.requestor, 0, event);
}

void requestData(const Connection& connection, xcb_window_t window, Atom selection, xcb_atom_t type,
                 xcb_timestamp_t time) {
    xcb_delete_property(connection, window, connection.atom(TransferredData));
    xcb_convert_selection(connection, window, connection.atom(selection), type, connection.atom(TransferredData), time);
}

std::string takeData(const Connection& connection, const xcb_selection_notify_event_t& event) {
    if (event.property == XCB_NONE)
        return {};
    // Not every program marks the property with the type that was asked for. A transfer in pieces starts with a number
    // of 32 bits and counts as none: nothing that the editor takes is that large.
    std::string data = connection.readProperty(event.requestor, event.property, 8);
    xcb_delete_property(connection, event.requestor, event.property);
    return data;
}

} // namespace x11
