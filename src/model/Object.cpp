/*
 * Implements message passing between objects through a shared host, and the tree that many of them
 * form. Objects enter the host's list when they get a host and leave it when they change it or
 * die; broadcast walks that list. Tree nodes pass a new host on to children and following
 * siblings, so attaching a subtree to a hosted node registers all of it.
 */
#include "model/Object.h"

#include "foundation/Log.h"

#include <cstdio>
#include <cstring>

AM_Object::AM_Object(AM_ObjectHost* host) : host(host) {
    // The host copies typeFlags, which are still 0 during this constructor. Flags set later count
    // for broadcasts only after registering again, for instance through setHost.
    if (host)
        host->registerObject(this);
}

AM_Object::~AM_Object() {
    if (host)
        host->unregisterObject(this);
}

void AM_Object::setHost(AM_ObjectHost* newHost) {
    if (host)
        host->unregisterObject(this);
    host = newHost;
    if (host)
        host->registerObject(this);
}

void AM_Object::sendMessage(int typeMask, int message, int value, void* data) {
    if (host)
        host->broadcast(this, typeMask, message, value, data);
}

void AM_Object::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // Forgetting the host keeps the destructor from calling one that no longer exists. An Answer
    // goes straight back to the sender: with value 19, it receives message 19 from this object.
    if (message == AM_Message_HostGone)
        host = nullptr;
    else if (message == AM_Message_Answer && sender)
        sender->receiveMessage(this, value, AM_Message_Answer, data);
}

AM_Tree::~AM_Tree() {
    // One sibling at a time: a long row must not become a deep recursion.
    delete firstChild;
    firstChild = nullptr;
    while (AM_Tree* sibling = next) {
        next = sibling->next;
        // Otherwise the sibling's destructor would delete the rest of the row itself.
        sibling->next = nullptr;
        delete sibling;
    }
}

void AM_Tree::setHost(AM_ObjectHost* newHost) {
    // Ends the walk too: nodes behind or below one that already has this host aren't visited.
    if (newHost == host)
        return;
    AM_Object::setHost(newHost);
    if (firstChild)
        firstChild->setHost(newHost);
    if (next)
        next->setHost(newHost);
}

void AM_Tree::addSibling(AM_Tree* node) {
    AM_Tree* last = this;
    while (last->next)
        last = last->next;
    if (last != this) {
        // Called on the last node, so that its override, if it has one, does the linking.
        last->addSibling(node);
        return;
    }
    next = node;
    node->prev = this;
    node->parent = parent;
    if (host)
        node->setHost(host);
}

void AM_Tree::addChild(AM_Tree* node) {
    if (firstChild) {
        firstChild->addSibling(node);
        return;
    }
    firstChild = node;
    node->parent = this;
    if (host)
        node->setHost(host);
}

int AM_Tree::getNumChildren() const {
    int count = 0;
    for (const AM_Tree* child = firstChild; child; child = child->next)
        ++count;
    return count;
}

AM_Tree* AM_Tree::findByName(const char* text) {
    if (!std::strcmp(getName(), text))
        return this;
    if (AM_Tree* found = firstChild ? firstChild->findByName(text) : nullptr)
        return found;
    return next ? next->findByName(text) : nullptr;
}

// The node keeps its children and its host, and from here on the caller owns it.
void AM_Tree::unlink() {
    if (prev)
        prev->next = next;
    else if (parent && parent->firstChild == this)
        parent->firstChild = next;
    if (next)
        next->prev = prev;
    prev = next = parent = nullptr;
}

void AM_Tree::moveAfter(AM_Tree* other) {
    if (other == this)
        return;
    // Must come before other's links are read. If this node already follows other, other->next
    // then points past it instead of at it.
    unlink();
    parent = other->parent;
    prev = other;
    next = other->next;
    if (next)
        next->prev = this;
    other->next = this;
    if (other->host)
        setHost(other->host);
}

void AM_Tree::moveBefore(AM_Tree* other) {
    if (other == this)
        return;
    unlink();
    parent = other->parent;
    prev = other->prev;
    next = other;
    if (prev)
        prev->next = this;
    else if (parent)
        parent->firstChild = this;
    other->prev = this;
    if (other->host)
        setHost(other->host);
}

void AM_Tree::moveToFirst() {
    AM_Tree* first = this;
    while (first->prev)
        first = first->prev;
    moveBefore(first);
}

void AM_Tree::moveToLast() {
    AM_Tree* last = this;
    while (last->next)
        last = last->next;
    moveAfter(last);
}

AM_ObjectHost::AM_ObjectHost(int capacity) : capacity(capacity) {
    entries.reserve(capacity);
}

AM_ObjectHost::~AM_ObjectHost() {
    for (size_t i = 0; i < entries.size(); ++i) {
        AM_Object* object = entries[i].object;
        // The entries stay in place during the loop, because the base class answers by dropping
        // its host, not by unregistering.
        object->receiveMessage(nullptr, AM_Message_HostGone, 0, this);
        AM_STD::debugLog("Object still alive while shutting down: %s", object->getName());
    }
}

void AM_ObjectHost::registerObject(AM_Object* object) {
    constexpr int k_LargestPlannedCapacity = 100000;
    if (getCount() >= capacity - 1 && capacity < k_LargestPlannedCapacity) {
        std::printf("Number of Objects exceeded %d. Please increase initial size in AM_Host!\n", capacity);
        // Grows by the largest power of ten within the count, at least 10: with 250 objects, by
        // 100.
        int step = 10;
        while (step * 10 <= getCount())
            step *= 10;
        capacity += step;
        entries.reserve(capacity);
    }
    entries.push_back({object, object->typeFlags});
}

void AM_ObjectHost::unregisterObject(AM_Object* object) {
    for (Entry& entry : entries) {
        if (entry.object == object) {
            // The last entry fills the gap, so the list doesn't keep the order of registration.
            entry = entries.back();
            entries.pop_back();
            break;
        }
    }
    object->host = nullptr;
}

void AM_ObjectHost::broadcast(AM_Object* sender, int typeMask, int message, int value, void* data) {
    for (size_t i = 0; i < entries.size(); ++i) {
        // A copy, since a receiver that registers objects may move the list in memory. The size is
        // read anew each round, so objects added meanwhile get the message too.
        const Entry entry = entries[i];
        if (entry.object != sender && (!typeMask || (entry.typeFlags & typeMask)))
            entry.object->receiveMessage(sender, message, value, data);
    }
}
