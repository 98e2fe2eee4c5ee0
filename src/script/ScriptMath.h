/*
 * Computes the result of one script operator on one or two operands, in an int and a float version
 * that overloading tells apart. Nothing here keeps state. Int sums, differences and products are
 * worked out unsigned, where overflow is defined, and turned back by wrap. Float operators that
 * need bits or a remainder pass through truncate into the int version, so both kinds share one
 * definition of them.
 */
#pragma once

#include "script/Opcodes.h"

#include <limits>

/// The arithmetic of scripts: every operation has a result for every operand. Ints wrap around.
namespace ScriptMath {

/// Towards zero; what doesn't fit gives the lowest int.
inline int32_t truncate(float value) {
    // The upper bound is exclusive because the highest int, 2147483647, has no exact float: it
    // would round up to 2147483648, which no longer fits. What is not a number fails the
    // comparison and gives the lowest int too.
    return value >= -2147483648.0f && value < 2147483648.0f ? static_cast<int32_t>(value)
                                                            : std::numeric_limits<int32_t>::min();
}

inline int32_t wrap(uint32_t value) {
    return static_cast<int32_t>(value);
}

// Prefix and postfix forms both give the changed value, so keeping the old one for a postfix
// expression is up to the caller. Negating the lowest int wraps back to itself.
inline int32_t applyUnary(int opcode, int32_t x) {
    switch (opcode) {
    case Op_PreIncrement:
    case Op_PostIncrement:
        return wrap(static_cast<uint32_t>(x) + 1u);
    case Op_PreDecrement:
    case Op_PostDecrement:
        return wrap(static_cast<uint32_t>(x) - 1u);
    case Op_Negate:
        return wrap(0u - static_cast<uint32_t>(x));
    case Op_Not:
        return x == 0;
    case Op_Complement:
        return ~x;
    }
    return x;
}

/// Not of a float tells whether it is something, not whether it is nothing.
inline float applyUnary(int opcode, float x) {
    switch (opcode) {
    case Op_PreIncrement:
    case Op_PostIncrement:
        return x + 1.0f;
    case Op_PreDecrement:
    case Op_PostDecrement:
        return x - 1.0f;
    case Op_Negate:
        return -x;
    case Op_Not:
        return x < 0 || x > 0 ? 1.0f : 0.0f;
    case Op_Complement:
        // 2.7 becomes 2, and ~2 is -3, so the result is -3.0.
        return static_cast<float>(~truncate(x));
    }
    return x;
}

/// The plain operator of a compound assignment.
inline int getPlainOperator(int family) {
    switch (family) {
    case Op_AddAssign:
        return Op_Add;
    case Op_SubtractAssign:
        return Op_Subtract;
    case Op_MultiplyAssign:
        return Op_Multiply;
    case Op_DivideAssign:
        return Op_Divide;
    case Op_ModuloAssign:
        return Op_Modulo;
    case Op_BitAndAssign:
        return Op_BitAnd;
    case Op_BitOrAssign:
        return Op_BitOr;
    case Op_BitXorAssign:
        return Op_BitXor;
    case Op_ShiftLeftAssign:
        return Op_ShiftLeft;
    case Op_ShiftRightAssign:
        return Op_ShiftRight;
    }
    // Any other opcode comes back unchanged.
    return family;
}

/// family: the first opcode of an operator's family. Division of ints by zero gives 0.
inline int32_t applyBinary(int family, int32_t x, int32_t y) {
    const uint32_t a = static_cast<uint32_t>(x);
    const uint32_t b = static_cast<uint32_t>(y);
    switch (family) {
    case Op_Multiply:
        return wrap(a * b);
    case Op_Divide:
        // The lowest int divided by -1 doesn't fit an int, so -1 negates with wrapping instead of
        // dividing.
        return y == 0 ? 0 : y == -1 ? wrap(0u - a) : x / y;
    case Op_Modulo:
        return y == 0 || y == -1 ? 0 : x % y;
    case Op_Add:
        return wrap(a + b);
    case Op_Subtract:
        return wrap(a - b);
    case Op_ShiftLeft:
        // Only the low five bits of the count matter: a shift by 33 moves by 1, and one by -1
        // moves by 31.
        return wrap(a << (b & 31));
    case Op_ShiftRight:
        return x >> (b & 31);
    case Op_Less:
        return x < y;
    case Op_LessEqual:
        return x <= y;
    case Op_Greater:
        return x > y;
    case Op_GreaterEqual:
        return x >= y;
    case Op_Equal:
        return x == y;
    case Op_NotEqual:
        return x != y;
    case Op_BitAnd:
        return x & y;
    case Op_BitXor:
        return x ^ y;
    case Op_BitOr:
        return x | y;
    case Op_And:
        // Both operands are already computed here, so this skips no evaluation.
        return x && y;
    case Op_Or:
        return x || y;
    }
    return x;
}

inline float applyBinary(int family, float x, float y) {
    const auto isSomething = [](float value) { return value < 0 || value > 0; };
    switch (family) {
    case Op_Multiply:
        return x * y;
    case Op_Divide:
        return x / y;
    case Op_Add:
        return x + y;
    case Op_Subtract:
        return x - y;
    case Op_Less:
        return x < y;
    case Op_LessEqual:
        return x <= y;
    case Op_Greater:
        return x > y;
    case Op_GreaterEqual:
        return x >= y;
    case Op_Equal:
        return x == y;
    case Op_NotEqual:
        return x < y || x > y; // doesn't hold for what is not a number
    case Op_And:
        return isSomething(x) && isSomething(y);
    case Op_Or:
        return isSomething(x) || isSomething(y);
    }
    // Modulo, shifts and bit operators end up here: 7.9 modulo 3.2 becomes 7 % 3 and gives 1.0.
    return static_cast<float>(applyBinary(family, truncate(x), truncate(y)));
}

} // namespace ScriptMath
