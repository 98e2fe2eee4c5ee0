#pragma once

#include <utility>

/// Gives a variable another value until the end of the scope, however that is left.
template <class Value> class ScopedValue {
public:
    ScopedValue(Value& variable, Value value) : variable(variable), before(std::exchange(variable, value)) {}
    ~ScopedValue() { variable = before; }
    ScopedValue(const ScopedValue&) = delete;
    ScopedValue& operator=(const ScopedValue&) = delete;

private:
    Value& variable;
    const Value before;
};
