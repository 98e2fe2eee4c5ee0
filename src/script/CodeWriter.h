#pragma once

#include "script/ScriptError.h"
#include "script/ScriptMachine.h"

#include <array>
#include <span>

/// One operand of the statement being compiled, and the operator that follows it.
struct PreCode {
    /// Up to the registers, odd kinds are int.
    enum Kind : uint8_t {
        FloatVariable,
        IntVariable,
        FloatElement,
        IntElement,
        FloatArray, // whole arrays: only as arguments of methods
        IntArray,
        FloatConstant,
        IntConstant,
        FloatProperty,
        IntProperty,
        FloatRegister = 14, // the value of a parenthesis or a call
        IntRegister = 15,
        Prefix = 17, // stands for a prefix operator
        Empty = 25,
    };

    uint8_t kind = Empty;
    uint8_t opcode = 0;        // of the float member of its family; 0 none
    uint8_t indexRegister = 0; // of an element
    uint8_t valueRegister = 0; // once loaded
    union {
        int32_t integer = 0; // constant, or slot of a variable
        float number;
        AMM_ObjectProperty* property;
    };

    bool isArray() const { return kind == FloatArray || kind == IntArray; }
    bool isInt() const { return isArray() || (kind & 1); }
    bool isAssignable() const { return kind <= IntElement || kind == FloatProperty || kind == IntProperty; }
    AM_OpcodeClass opcodeClass() const { return getOpcodeInfo(opcode).opcodeClass; }
};

/// A value that a construct wants from the code inside it, and the register where it finds it.
struct ScriptResult {
    enum Type { Any = -1, Float, Int, FloatArray, IntArray };
    int type = Any;
    int valueRegister = 0;
};

/// Collects the operands and operators of a statement and turns them into instructions: first every operand is loaded
/// and its prefixes applied, then the binary operators run class by class, each class from the left; postfix operators
/// come last.
class CodeWriter {
public:
    explicit CodeWriter(AM_ScriptMachine& machine) : machine(machine) {}

    /// Writes the entries from `start` on and forgets them. Every entry that ends a value puts it into a register of
    /// the type that the results ask for, in order; without results the values are dropped.
    void write(int start, std::span<ScriptResult> results);
    /// The same for all that is collected; the value of a statement goes to the first register.
    void writeStatement(std::span<ScriptResult> results);

    PreCode& current() { return pending[last]; }
    PreCode& entry(int index) { return pending[index]; }
    int currentIndex() const { return last; }
    void startEntry();
    /// The current operand, which keeps its value, is stepped after the statement.
    void addPostfix(int start, int opcode);
    void clear(int start); // drops the entries from there on
    /// Nothing is collected yet.
    bool isEmpty() const { return last == 0 && pending[0].kind == PreCode::Empty; }

    int nextFloat = 0, nextInt = 0; // free registers
    void checkLimits() const;

    ByteCode& emit(int opcode, int value = 0, int second = 0, int32_t operand = 0);
    int codeIndex() const { return static_cast<int>(machine.code.size()); }
    /// Makes the branch at that index lead behind the last instruction.
    void endBranchHere(int branch) { machine.code[branch].integer = codeIndex() - branch; }

private:
    static constexpr int maxEntries = 128;

    int allocate(bool isInt);
    void load(PreCode& entry, int start);
    void applyPrefix(PreCode& entry, int prefix);
    void applyBinaryOperators(int start, int opcodeClass);
    void store(const PreCode& target);
    void writeOperators(int start);
    void deliver(int start, std::span<ScriptResult> results);

    AM_ScriptMachine& machine;
    std::array<PreCode, maxEntries> pending;
    int last = 0; // the entry being collected
};
