#pragma once

#include "platform/vst3/abi.h"

#include <atomic>
#include <utility>

namespace vst3 {

/// Keeps an object of either side alive.
template <class Interface> class Reference {
public:
    Reference() = default;
    explicit Reference(Interface* object) : object(object) {
        if (object)
            object->addRef();
    }
    Reference(const Reference& other) : Reference(other.object) {}
    Reference(Reference&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    Reference& operator=(Reference other) noexcept {
        std::swap(object, other.object);
        return *this;
    }
    ~Reference() {
        if (object)
            object->release();
    }

    /// Takes over a reference that somebody has counted already.
    static Reference adopt(void* counted) {
        Reference result;
        result.object = static_cast<Interface*>(counted);
        return result;
    }
    /// Another interface of an object; null when it has none of that kind.
    static Reference ask(FUnknown* object) {
        void* found = nullptr;
        if (!object || object->queryInterface(&Interface::id, &found) != ok)
            return {};
        return adopt(found);
    }

    Interface* get() const { return object; }
    Interface* operator->() const { return object; }
    explicit operator bool() const { return object; }

private:
    Interface* object = nullptr;
};

/// An object with these interfaces. Whoever makes it holds the first reference; the last one deletes it.
template <class... Interfaces> class Object : public Interfaces... {
public:
    int32_t queryInterface(const Id* wanted, void** object) override {
        if (!wanted || !object)
            return invalidArgument;
        *object = nullptr;
        ((*object = *object ? *object : find<Interfaces>(this, *wanted)), ...);
        if (!*object)
            return noInterface;
        addRef();
        return ok;
    }
    uint32_t addRef() override { return ++references; }
    uint32_t release() override {
        const uint32_t left = --references;
        if (left == 0)
            delete this;
        return left;
    }

protected:
    virtual ~Object() = default;

private:
    /// The interface or one that it extends.
    template <class Interface> static void* find(Interface* self, const Id& wanted) {
        if (wanted == Interface::id)
            return self;
        if constexpr (requires { typename Interface::Extends; })
            return find<typename Interface::Extends>(self, wanted);
        return nullptr;
    }

    std::atomic<uint32_t> references = 1;
};

} // namespace vst3
