/*
 * Supplies the objects that a VST 3 plug-in calls back into: a stream for its state, the host's
 * identity, and the lists of parameter changes and events that go with a block. The host fills a
 * list through the same interface methods that the plug-in reads it with, or through short cuts
 * such as add(), and clears it after the block. Pointers that the lists hand out are borrowed and
 * end with that clearing.
 */
#pragma once

#include "platform/vst3/Message.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <vector>

// What a VST 3 plug-in gets from its host. They live as long as somebody refers to them.

namespace vst3 {

/// A stream in memory.
class MemoryStream : public Object<IBStream> {
public:
    explicit MemoryStream(std::string content = {}) : content(std::move(content)) {}

    // Reading past the end is no error: it gives what is left, and done tells how much. Example:
    // at position 8 of 10 bytes, a request for 4 yields 2. The subtraction needs a position within
    // the content, which seek() ensures.
    int32_t read(void* buffer, int32_t bytes, int32_t* done) override {
        const size_t count = std::min(size_t(std::max(bytes, 0)), content.size() - position);
        std::memcpy(buffer, content.data() + position, count);
        return advance(count, done);
    }
    int32_t write(void* buffer, int32_t bytes, int32_t* done) override {
        const size_t count = size_t(std::max(bytes, 0));
        // Overwrites in the middle and grows only beyond the end: 4 bytes written at position 8 of
        // 10 make 12.
        content.resize(std::max(content.size(), position + count));
        std::memcpy(content.data() + position, buffer, count);
        return advance(count, done);
    }
    int32_t seek(int64_t offset, int32_t origin, int64_t* result) override {
        // Any origin other than start and present counts from the end.
        const int64_t from = origin == start ? 0 : origin == present ? int64_t(position) : int64_t(content.size());
        // Clamped to the content, so seeking can't leave a gap that a later write would have to
        // fill.
        position = size_t(std::clamp<int64_t>(from + offset, 0, int64_t(content.size())));
        return result ? tell(result) : int32_t(ok);
    }
    int32_t tell(int64_t* result) override {
        *result = int64_t(position);
        return ok;
    }

    std::string content;

protected:
    size_t position = 0;

private:
    int32_t advance(size_t count, int32_t* done) {
        position += count;
        if (done)
            *done = int32_t(count);
        return ok;
    }
};

class HostApplication final : public Object<IHostApplication> {
public:
    explicit HostApplication(std::string name) : name(std::move(name)) {}

    int32_t getName(char16_t* target) override {
        // The caller's array has room for 128 units, one of them for the final zero.
        const size_t length = std::min<size_t>(name.size(), 127);
        std::copy_n(name.begin(), length, target);
        target[length] = 0;
        return ok;
    }
    // Messages are the one thing that a plug-in can have made here.
    int32_t createInstance(const Id* classId, const Id* wanted, void** object) override {
        if (!(*classId == IMessage::id))
            return noInterface;
        // The temporary reference ends with this line. queryInterface() gives the caller a
        // reference of its own; if it fails, the message is gone again.
        return Reference<Message>::adopt(new Message)->queryInterface(wanted, object);
    }

private:
    const std::string name;
};

/// The changes of one parameter during a block.
class ValueQueue final : public Object<IParamValueQueue> {
public:
    explicit ValueQueue(uint32_t parameter) : parameter(parameter) {}

    uint32_t getParameterId() override { return parameter; }
    int32_t getPointCount() override { return int32_t(points.size()); }
    int32_t getPoint(int32_t index, int32_t* sampleOffset, double* value) override {
        if (index < 0 || index >= getPointCount())
            return isFalse;
        *sampleOffset = points[size_t(index)].first;
        *value = points[size_t(index)].second;
        return ok;
    }
    // Appends in the order of the calls, without sorting by offset.
    int32_t addPoint(int32_t sampleOffset, double value, int32_t* index) override {
        points.emplace_back(sampleOffset, value);
        if (index)
            *index = getPointCount() - 1;
        return ok;
    }

private:
    const uint32_t parameter;
    std::vector<std::pair<int32_t, double>> points;
};

class ParameterChanges final : public Object<IParameterChanges> {
public:
    int32_t getParameterCount() override { return int32_t(queues.size()); }
    IParamValueQueue* getParameterData(int32_t index) override {
        return index >= 0 && index < getParameterCount() ? queues[size_t(index)].get() : nullptr;
    }
    // Keeps a single queue for each parameter: asking twice returns the same one. Its address
    // stays valid while others are added, because the list holds references and not the queues
    // themselves.
    IParamValueQueue* addParameterData(const uint32_t* parameter, int32_t* index) override {
        auto found = std::find_if(queues.begin(), queues.end(),
                                  [=](const auto& queue) { return queue->getParameterId() == *parameter; });
        if (found == queues.end())
            found = queues.insert(found, Reference<ValueQueue>::adopt(new ValueQueue(*parameter)));
        if (index)
            *index = int32_t(found - queues.begin());
        return found->get();
    }
    void add(uint32_t parameter, double value, int32_t frame = 0) {
        addParameterData(&parameter, nullptr)->addPoint(frame, value, nullptr);
    }
    void clear() { queues.clear(); }

private:
    std::vector<Reference<ValueQueue>> queues;
};

class EventList final : public Object<IEventList> {
public:
    int32_t getEventCount() override { return int32_t(events.size()); }
    int32_t getEvent(int32_t index, Event* event) override {
        if (index < 0 || index >= getEventCount())
            return isFalse;
        *event = events[size_t(index)];
        return ok;
    }
    // Stores a copy, in the order of arrival, so the caller can reuse its own event.
    int32_t addEvent(Event* event) override {
        events.push_back(*event);
        return ok;
    }

    std::vector<Event> events;
};

} // namespace vst3
