#pragma once

#include "circuit/AudioObject.h"
#include "model/InterComCarrier.h"

#include <deque>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class AM_AudioMan;

/// A message between editor and engine. As text: "\@ViewMan,MidiLearnPane\#subject\+body".
struct AM_InterComMessage {
    std::vector<std::string> addressees; // names of single objects or of whole kinds of objects
    std::string subject, body;
};

/// The engine's end of the line to its editor. Messages travel as values of text parameters: the editor writes one to
/// "iMSG", which delivers it, and reads "iMSGt", which hands out the next one for the editor, or null.
class AM_InterComObject final : public AM_AudioObject, public AM_InterComCarrier {
public:
    AM_InterComObject(AM_AudioMan* engine, const char* name, int maxMessages, int maxMessageLength);

    /// Reads at most 8 addressees; what is too long for its place is cut.
    static AM_InterComMessage parseMessage(std::string_view text);
    /// The type flag of all objects of that kind, 0 when the name isn't one of a kind.
    static int getTypeFlag(std::string_view addressee);

    /// For the editor, from any thread but the audio thread. The oldest message makes room in a full queue.
    void queueMessage(const char* addressees, const char* subject, const char* body);

    // Of the message that is being delivered
    const char* getSubject() override { return current.subject.c_str(); }
    const char* getBody() override { return current.body.c_str(); }

    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int index) override;
    void* getParameterPointer(int index) override;
    void* getParameterData(int index) override; // valid until the same thread asks again
    void receiveInterComMessage(int index, const void* data, int length) override;
    void parameterChanged(int index, float& value, float sampleRate) override;

private:
    void deliver();
    void countQueued();

    AM_AudioMan& engine;
    const size_t maxMessages;
    const size_t maxMessageLength;
    std::vector<AM_ParamInfo> infos;

    std::mutex lock;
    std::deque<std::string> queue;    // for the editor
    std::deque<std::string> received; // from the editor
    bool delivering = false;
    float queuedCount = 0;
    AM_InterComMessage current;
};
