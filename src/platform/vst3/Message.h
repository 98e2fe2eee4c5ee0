/*
 * Implements a plug-in message and its list of named values on top of Object's reference counting.
 * Whatever its type, a value is kept as raw bytes in one map: the setters go through store, and
 * the numeric getters through fetch, which checks the size. A message makes its list on
 * construction and holds it until its own end.
 */
#pragma once

#include "platform/vst3/Object.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>

// The messages between the two halves of a plug-in. Hosts make them, but not all hosts do.

namespace vst3 {

class AttributeList final : public Object<IAttributeList> {
public:
    int32_t setInt(const char* name, int64_t value) override { return store(name, &value, sizeof value); }
    int32_t getInt(const char* name, int64_t* value) override { return fetch(name, value, sizeof *value); }
    int32_t setFloat(const char* name, double value) override { return store(name, &value, sizeof value); }
    int32_t getFloat(const char* name, double* value) override { return fetch(name, value, sizeof *value); }
    int32_t setString(const char* name, const char16_t* text) override {
        // The size includes the terminating zero, so "ab" takes 6 bytes and getString can give
        // back a terminated text.
        return store(name, text, (std::char_traits<char16_t>::length(text) + 1) * sizeof *text);
    }
    int32_t getString(const char* name, char16_t* text, uint32_t bytes) override {
        const auto found = values.find(name);
        if (found == values.end())
            return isFalse;
        std::memcpy(text, found->second.data(), std::min(size_t(bytes), found->second.size()));
        return ok;
    }
    int32_t setBinary(const char* name, const void* data, uint32_t bytes) override { return store(name, data, bytes); }
    // Lends a pointer into the map: it holds until the same name is set again or the list is
    // deleted.
    int32_t getBinary(const char* name, const void** data, uint32_t* bytes) override {
        const auto found = values.find(name);
        if (found == values.end())
            return isFalse;
        *data = found->second.data();
        *bytes = uint32_t(found->second.size());
        return ok;
    }

private:
    int32_t store(const char* name, const void* data, size_t size) {
        values[name].assign(static_cast<const char*>(data), size);
        return ok;
    }
    int32_t fetch(const char* name, void* target, size_t size) const {
        const auto found = values.find(name);
        // Types aren't recorded. A value of another size counts as missing and leaves the target
        // untouched.
        if (found == values.end() || found->second.size() != size)
            return isFalse;
        std::memcpy(target, found->second.data(), size);
        return ok;
    }

    std::map<std::string, std::string> values;
};

class Message final : public Object<IMessage> {
public:
    const char* getMessageID() override { return name.c_str(); }
    void setMessageID(const char* text) override { name = text; }
    // Lent without counting; the caller must not release it.
    IAttributeList* getAttributes() override { return attributes.get(); }

private:
    std::string name;
    // A new object already counts one reference, so the counting constructor would leave one too
    // many.
    Reference<AttributeList> attributes = Reference<AttributeList>::adopt(new AttributeList);
};

} // namespace vst3
