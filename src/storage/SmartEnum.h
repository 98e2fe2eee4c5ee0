#pragma once

#include <span>
#include <string_view>

/// A named value that knows all values of its key.
///
/// Values are static objects whose address is their identity. Declare them constinit: then they stand
/// before any static initialiser runs, and other files' initialisers may use them. A family of values
/// derives a class, declares its values as static members and answers their addresses from getValues.
class SmartEnum {
public:
    constexpr explicit SmartEnum(const char* name) : name(name) {}
    SmartEnum(const SmartEnum&) = delete;
    SmartEnum& operator=(const SmartEnum&) = delete;

    /// The first value of this family with exactly that name, or null.
    virtual const SmartEnum* findByName(std::string_view text) const;
    virtual std::span<const SmartEnum* const> getValues() const = 0;

    const char* getName() const { return name; }

protected:
    ~SmartEnum() = default; // nobody deletes a value

private:
    const char* name;
};
