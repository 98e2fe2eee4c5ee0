#pragma once

#include "platform/linux/x11/Connection.h"

#include <vector>

namespace x11 {

/// One form in which data can be fetched.
struct Offer {
    xcb_atom_t type;
    std::string data;
};

/// Hands data that a window offers as a selection to whoever asks for it.
void answerRequest(const Connection& connection, const xcb_selection_request_event_t& request,
                   const std::vector<Offer>& offers);

/// Asks the owner of a selection for its data. A SelectionNotify event tells when it is there for `takeData`.
void requestData(const Connection& connection, xcb_window_t window, Atom selection, xcb_atom_t type,
                 xcb_timestamp_t time);
std::string takeData(const Connection& connection, const xcb_selection_notify_event_t& event);

} // namespace x11
