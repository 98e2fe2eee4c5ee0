#pragma once

#include "editor/graphics/GuiObject.h"

#include <cstddef>
#include <memory>
#include <type_traits>
#include <vector>

class AM_ViewControl;

/// Remembers a control, colour or graphic that can vanish: null once that is deleted, until undo brings it back.
/// An object of another type than `T` counts as null. `T` may be incomplete where a reference is only held.
template <class T> class ControlRef {
public:
    ControlRef() = default;
    ControlRef(std::nullptr_t) {}
    template <class Object> ControlRef(Object* object) {
        if constexpr (std::is_convertible_v<Object*, T*>) {
            if (object)
                place = object->getPlace();
        } else if (dynamic_cast<T*>(object)) {
            place = object->getPlace();
        }
    }

    T* get() const {
        AM_GuiObject* const object = place ? place->object : nullptr;
        return object && !object->isDisposed() ? static_cast<T*>(object) : nullptr;
    }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }

    /// Whether it was made for this object, deleted or not.
    bool refersTo(const AM_GuiObject* object) const { return object && place && place->object == object; }

private:
    std::shared_ptr<GuiObjectPlace> place;
};

template <class T, class Object> bool operator==(const ControlRef<T>& reference, const Object* object) {
    return reference.get() == object;
}
template <class T> bool operator==(const ControlRef<T>& a, const ControlRef<T>& b) {
    return a.get() == b.get();
}

using ControlList = std::vector<ControlRef<AM_ViewControl>>;
