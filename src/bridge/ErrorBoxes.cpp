/*
 * Queues error reports behind one lock, which also guards the number of open editors. The first
 * editor installs add as the platform's error box and the last one removes it.
 */
#include "bridge/ErrorBoxes.h"

#include "bridge/EditorClient.h"
#include "foundation/Log.h"
#include "platform/ErrorBox.h"

#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

namespace {

struct Message {
    std::string title, text;
    bool operator==(const Message&) const = default;
};

std::mutex lock;
std::vector<Message> waiting;
int numEditors = 0;

void add(const std::string& title, const std::string& text) {
    const std::lock_guard guard(lock);
    const Message message{title, text};
    // A report can still be on its way when the last editor has gone; nobody would show it, so it
    // is logged.
    if (numEditors == 0) // the last one closes right now
        AM_STD::debugLog("%s: %s", title, text);
    else if (std::find(waiting.begin(), waiting.end(), message) == waiting.end())
        waiting.push_back(message);
}

} // namespace

ErrorBoxes::ErrorBoxes() {
    const std::lock_guard guard(lock);
    if (numEditors++ == 0)
        platform::setErrorBox(add);
}

ErrorBoxes::~ErrorBoxes() {
    const std::lock_guard guard(lock);
    if (--numEditors > 0)
        return;
    platform::setErrorBox(nullptr);
    for (const Message& message : waiting)
        AM_STD::debugLog("%s: %s", message.title, message.text);
    waiting.clear();
}

void ErrorBoxes::showIn(EditorClient& editor) {
    std::vector<Message> messages;
    {
        const std::lock_guard guard(lock);
        // Taken out under the lock but shown without it: a report made while a box opens would
        // otherwise lock the same mutex again.
        messages.swap(waiting);
    }
    for (const Message& message : messages)
        editor.showMessageBox(message.title, message.text);
}
