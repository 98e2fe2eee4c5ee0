/*
 * Keeps a reference to the host's context and one to the connected peer, and carries messages
 * between the two sides. sendText gets a message from makeMessage, stores the text in it as UTF-16
 * and hands it to send; getMessageText undoes that on the receiving side. A text sent without a
 * peer is dropped.
 */
#include "plugin/vst3/HostTies.h"

#include "foundation/Unicode.h"
#include "platform/vst3/Message.h"

#include <string_view>
#include <utility>

using namespace vst3;

namespace {

constexpr const char* textMessage = "TextMessage";
constexpr const char* textAttribute = "Text";

} // namespace

int32_t HostTies::connect(IConnectionPoint* other) {
    if (!other)
        return invalidArgument;
    // One peer at a time: a second connect is refused until disconnect or cut has cleared the
    // first.
    if (peer)
        return isFalse;
    peer = Reference(other);
    return ok;
}

int32_t HostTies::disconnect(IConnectionPoint* other) {
    if (!peer || peer.get() != other)
        return isFalse;
    peer = {};
    return ok;
}

void HostTies::cut() {
    // The other one may answer with a disconnect of its own.
    if (const Reference<IConnectionPoint> other = std::exchange(peer, {}))
        other->disconnect(self);
    context = {};
}

Reference<IMessage> HostTies::makeMessage(const char* id) const {
    const auto host = Reference<IHostApplication>::ask(context.get());
    void* object = nullptr;
    // Covers a host that is absent, refuses, or reports ok without an object. Our own message is
    // cast to IMessage before it becomes a void pointer, because adopt takes it for one.
    if (!host || host->createInstance(&IMessage::id, &IMessage::id, &object) != ok || !object)
        object = static_cast<IMessage*>(new Message);
    const auto message = Reference<IMessage>::adopt(object);
    message->setMessageID(id);
    return message;
}

bool HostTies::send(IMessage* message) const {
    const Reference<IConnectionPoint> other = peer; // it may disconnect while it hears the message
    if (other)
        other->notify(message);
    return bool(other);
}

void HostTies::sendText(const char* text) const {
    const Reference<IMessage> message = makeMessage(textMessage);
    IAttributeList* const attributes = message ? message->getAttributes() : nullptr;
    if (!attributes)
        return;
    attributes->setString(textAttribute, AM_STD::toWide(text).c_str());
    send(message.get());
}

std::string getMessageText(IMessage& message) {
    const char* const id = message.getMessageID();
    IAttributeList* const attributes = message.getAttributes();
    char16_t text[256] = {};
    // The size is in bytes: 512 less 2 for the last character, which stays zero, leaves room for
    // 255 characters.
    if (!id || !attributes || std::string_view(id) != textMessage ||
        attributes->getString(textAttribute, text, sizeof text - sizeof *text) != ok)
        return {};
    return AM_STD::fromWide(text);
}
