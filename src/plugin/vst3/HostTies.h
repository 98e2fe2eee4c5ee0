#pragma once

#include "foundation/LogExceptions.h"
#include "platform/vst3/Object.h"

/// Answers a call of the host, whom no exception may reach.
template <class Operation> int32_t answerHost(Operation operation) noexcept {
    int32_t result = vst3::internalError;
    AM_STD::logExceptions([&] { result = operation(); });
    return result;
}

/// What ties a processor or controller to its host, and to the other one of the two.
class HostTies {
public:
    explicit HostTies(vst3::IConnectionPoint* self) : self(self) {}

    void setContext(vst3::FUnknown* newContext) { context = vst3::Reference(newContext); }
    int32_t connect(vst3::IConnectionPoint* other);
    int32_t disconnect(vst3::IConnectionPoint* other);
    void cut(); // both ties

    /// One of our own when the host makes none.
    vst3::Reference<vst3::IMessage> makeMessage(const char* id) const;
    /// False when there is nobody to hear it.
    bool send(vst3::IMessage* message) const;
    void sendText(const char* text) const;

private:
    vst3::IConnectionPoint* const self;
    vst3::Reference<vst3::FUnknown> context;
    vst3::Reference<vst3::IConnectionPoint> peer;
};

/// The text of a message that came from HostTies::sendText; empty for any other.
std::string getMessageText(vst3::IMessage& message);
