/*
 * Carries text messages between the engine and its editor by way of three parameters. A text from
 * the editor is first stored in received; parameterChanged() then parses it into current, and
 * deliver() passes it to whole kinds of objects, to single objects or to the preferences. In the
 * other direction queueMessage() adds formatted text to queue, and getParameterData() hands it out
 * one message at a time. One mutex guards both queues and the delivering flag. It is released
 * during delivery, when current belongs to the delivering thread alone.
 */
#include "engine/InterCom.h"

#include "engine/AudioMan.h"
#include "engine/PreferencesAudio.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "parameters/ParaMan.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t InterCom_MAX_ADDRESSES = 8;
constexpr size_t InterCom_ADDRESSEE_LENGTH = 32;
constexpr size_t InterCom_SUBJECT_LENGTH = 32;

// Positions in infos, which the constructor fills in this same order.
enum { k_FromEditor, k_ToEditor, k_NumQueued };

/// By type flag: the first one is 1.
constexpr std::string_view kinds[] = {"AudioMan",       "AudioObject", "AudioCircuit", "AudioMetaProcess",
                                      "AudioModulator", "AudioMixer",  "AudioEffect",  "AudioProxy",
                                      "ViewMan",        "ViewObject",  "ViewControl",  "ViewGraphic",
                                      "ViewColour",     "ViewSurface", "ViewFilter",   "ViewSceneObject"};

} // namespace

AM_InterComObject::AM_InterComObject(AM_AudioMan* engine, const char* name, int maxMessages, int inMaxMessageLength)
    : AM_AudioObject(engine, name), engine(*engine), maxMessages(maxMessages), maxMessageLength(inMaxMessageLength) {
    // With the limits above, the length must exceed 8 * 32 + 32 + 128 = 416.
    AM_ASSERT(maxMessageLength > InterCom_MAX_ADDRESSES * InterCom_ADDRESSEE_LENGTH + InterCom_SUBJECT_LENGTH + 128);
    const float capacity = static_cast<float>(maxMessageLength - 1);
    constexpr uint32_t flags = AM_ParamFlag_Bytes | AM_ParamFlag_Notify | AM_ParamFlag_Hidden;
    infos = {AM_ParamInfo("iMSG", "intercom MSG", AM_Param_Text, 0, capacity, 1).withFlags(flags),
             AM_ParamInfo("iMSGt", "MSG transmit", AM_Param_Text, 0, capacity, 1).withFlags(flags),
             AM_ParamInfo("MSGqd", "messages queued", AM_Param_Meter, 0, static_cast<float>(maxMessages), 0)};
    configure(AM_Type_ParaMan, static_cast<int>(infos.size()), 0, 0, 0);
}

AM_ParamInfo* AM_InterComObject::getParameterInfo(int index) {
    return index >= 0 && index < numParameters ? &infos[index] : nullptr;
}

void* AM_InterComObject::getParameterPointer(int index) {
    // Only the meter has plain storage; the texts go through receiveInterComMessage() and
    // getParameterData().
    return index == k_NumQueued ? &queuedCount : nullptr;
}

// The position in kinds is the number of the bit: "AudioMan" gives 1, "AudioCircuit" gives 4.
int AM_InterComObject::getTypeFlag(std::string_view addressee) {
    const auto found = std::find(std::begin(kinds), std::end(kinds), addressee);
    return found == std::end(kinds) ? 0 : 1 << (found - std::begin(kinds));
}

AM_InterComMessage AM_InterComObject::parseMessage(std::string_view text) {
    AM_InterComMessage message;
    std::vector<std::string> addressees;
    // Text ahead of the first marker counts as body.
    std::string* field = &message.body;
    bool isList = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char marker = text[i] == '\\' && i + 1 < text.size() ? text[i + 1] : 0;
        if (marker == '@' || (isList && text[i] == ',')) {
            // Set anew with each added entry, so the pointer stays valid when the vector grows.
            field = &addressees.emplace_back();
            isList = true;
        } else if (marker == '#' || marker == '+') {
            field = marker == '#' ? &message.subject : &message.body;
            isList = false;
        } else {
            *field += text[i];
            continue;
        }
        // A marker takes two characters, a comma in the list just one.
        i += text[i] == '\\';
    }
    // Applied after parsing, so that surplus addressees are dropped and don't run into the subject
    // or body.
    if (addressees.size() > InterCom_MAX_ADDRESSES)
        addressees.resize(InterCom_MAX_ADDRESSES);
    for (const std::string& addressee : addressees)
        message.addressees.push_back(cutText(addressee, InterCom_ADDRESSEE_LENGTH));
    message.subject = cutText(message.subject, InterCom_SUBJECT_LENGTH);
    return message;
}

// From the editor

void AM_InterComObject::receiveInterComMessage(int index, const void* data, int length) {
    if (index != k_FromEditor)
        return;
    const char* text = static_cast<const char*>(data);
    const std::lock_guard guard(lock);
    // Ends at a null character or at length, whichever comes first. Delivery waits for
    // parameterChanged().
    received.emplace_back(text, strnlen(text, length));
}

/// Comes after the text, and without the engine's lock: receivers may write files. One thread delivers at a time, also
/// what others send meanwhile, so that all messages arrive whole and in order.
void AM_InterComObject::parameterChanged(int index, float&, float) {
    if (index != k_FromEditor)
        return;
    std::unique_lock guard(lock);
    // The thread that is delivering, perhaps this one further up its stack, picks up the new text
    // in its loop.
    if (delivering)
        return;
    // Clears the flag even if a receiver throws, and does so under the lock: a text stored after
    // the loop's last check then finds delivering false and isn't left lying.
    struct Turn {
        AM_InterComObject& object;
        std::unique_lock<std::mutex>& guard;
        ~Turn() {
            if (!guard)
                guard.lock();
            object.delivering = false;
        }
    } turn{*this, guard};
    delivering = true;
    while (!received.empty()) {
        current = parseMessage(received.front());
        received.pop_front();
        // A receiver may call queueMessage(), which takes this same mutex and would otherwise
        // deadlock.
        guard.unlock();
        deliver();
        guard.lock();
    }
}

void AM_InterComObject::deliver() {
    int kindsAddressed = 0;
    for (const std::string& addressee : current.addressees)
        kindsAddressed |= getTypeFlag(addressee);
    // One call reaches all the kinds addressed: "AudioMan,AudioCircuit" gives 1 | 4 = 5.
    if (kindsAddressed)
        sendMessage(kindsAddressed, AM_Message_InterCom, 0, nullptr);
    for (const std::string& addressee : current.addressees) {
        if (getTypeFlag(addressee))
            continue;
        // A module object that has the name "Preferences" comes before the preferences themselves.
        if (AM_AudioObject* object = engine.findModuleObject(addressee.c_str()))
            object->setParameterLock(getSubject(), getBody());
        else if (AM_PreferencesAudio* preferences = addressee == "Preferences" ? engine.getPreferences() : nullptr)
            preferences->receiveCom(getSubject(), getBody(), this, engine, engine.getFilesystem());
    }
    current = {};
}

// For the editor

void AM_InterComObject::queueMessage(const char* addressees, const char* subject, const char* body) {
    const std::string text = AM_STD::formatText("\\@%s\\#%s\\+%s", addressees, subject, body);
    const std::lock_guard guard(lock);
    if (queue.size() >= maxMessages) {
        AM_STD::debugLog("numMessagesQueued >= maxNumMessages");
        queue.pop_front();
    }
    // The body stands last in the text, so it is the first to be shortened.
    queue.push_back(cutText(text, maxMessageLength - 1));
    countQueued();
}

void* AM_InterComObject::getParameterData(int index) {
    // Keeps the text alive once it has left the queue. All objects of this class share it within a
    // thread, so the next message fetched from any of them replaces it.
    static thread_local std::string fetched;
    if (index != k_ToEditor)
        return nullptr;
    const std::lock_guard guard(lock);
    if (queue.empty())
        return nullptr;
    fetched = std::move(queue.front());
    queue.pop_front();
    countQueued();
    return fetched.data();
}

void AM_InterComObject::countQueued() {
    // Callers hold the lock, but a reader using the address from getParameterPointer() need not,
    // hence the atomic store.
    std::atomic_ref(queuedCount).store(static_cast<float>(queue.size()), std::memory_order_relaxed);
    engine.getParaMan()->refreshMeter(firstParameterIndex + k_NumQueued);
}
