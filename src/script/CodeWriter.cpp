#include "script/CodeWriter.h"

#include "foundation/Log.h"
#include "script/ScriptMath.h"

#include <algorithm>

using AM_STD::debugLog;

ByteCode& CodeWriter::emit(int opcode, int value, int second, int32_t operand) {
    // The last place is for the end of the section.
    if (machine.code.size() + 1 >= AM_ScriptMachine::codeSize)
        throw ScriptError{Script_CodeFull};
    ByteCode instruction;
    instruction.opcode = static_cast<uint8_t>(opcode);
    instruction.value = static_cast<uint8_t>(value);
    instruction.second = static_cast<uint8_t>(second);
    instruction.integer = operand;
    return machine.code.emplace_back(instruction);
}

void CodeWriter::startEntry() {
    if (last + 1 >= maxEntries)
        throw ScriptError{Script_TooManyEntries};
    pending[++last] = {};
}

void CodeWriter::addPostfix(int start, int opcode) {
    // A second entry for the operand, before the prefixes: they belong to the value.
    int first = last;
    while (first > start && pending[first - 1].kind == PreCode::Prefix)
        --first;
    PreCode stepped = pending[last];
    stepped.opcode = static_cast<uint8_t>(opcode);
    startEntry();
    std::move_backward(pending.begin() + first, pending.begin() + last, pending.begin() + last + 1);
    pending[first] = stepped;
}

void CodeWriter::clear(int start) {
    last = start;
    pending[last] = {};
}

void CodeWriter::checkLimits() const {
    if (nextInt >= AM_ScriptMachine::numRegisters)
        throw ScriptError{Script_TooManyInts};
    if (nextFloat >= AM_ScriptMachine::numRegisters)
        throw ScriptError{Script_TooManyFloats};
}

int CodeWriter::allocate(bool isInt) {
    checkLimits();
    return isInt ? nextInt++ : nextFloat++;
}

void CodeWriter::write(int start, std::span<ScriptResult> results) {
    const int floatsBefore = nextFloat;
    const int intsBefore = nextInt;
    writeOperators(start);
    nextFloat = floatsBefore;
    nextInt = intsBefore;
    deliver(start, results);
    clear(start);
}

void CodeWriter::writeStatement(std::span<ScriptResult> results) {
    writeOperators(0);
    nextFloat = nextInt = 0;
    if (!results.empty())
        deliver(0, results);
    clear(0);
}

void CodeWriter::writeOperators(int start) {
    debugLog("Writing Line %d from %d to %d \t\t f_ix=%d, i_ix=%d\n", machine.line, start, last, nextFloat, nextInt);
    // The results come first in the registers; the last one can be worked out in its place.
    for (int k = start; k < last; ++k)
        if (pending[k].opcodeClass() == Class_Result) {
            ++nextFloat;
            ++nextInt;
        }
    for (int k = start; k <= last; ++k)
        if (pending[k].kind != PreCode::Prefix)
            load(pending[k], start);
    for (int opcodeClass = Class_Multiplicative; opcodeClass <= Class_Assignment; ++opcodeClass)
        applyBinaryOperators(start, opcodeClass);
    for (int k = start; k <= last; ++k)
        if (pending[k].opcodeClass() == Class_Postfix) {
            emit(pending[k].opcode + pending[k].isInt(), pending[k].valueRegister);
            store(pending[k]);
        }
}

static void foldPrefix(PreCode& constant, int prefix) {
    using namespace ScriptMath;
    const bool isInt = constant.isInt();
    if (isInt)
        constant.integer = applyUnary(prefix, constant.integer);
    else
        constant.number = applyUnary(prefix, constant.number);
}

/// Loads the operand, unless it is only written to, and applies the prefix operators before it, the nearest first.
void CodeWriter::load(PreCode& entry, int start) {
    const int index = static_cast<int>(&entry - pending.data());
    const auto forEachPrefix = [&](auto&& apply) {
        for (int k = index - 1; k >= start && pending[k].kind == PreCode::Prefix; --k)
            apply(pending[k].opcode);
    };

    if (getOpcodeInfo(entry.opcode).access == Access_Store) {
        entry.valueRegister = static_cast<uint8_t>(allocate(entry.isInt()));
        return;
    }
    if (entry.kind == PreCode::Empty) {
        debugLog("BUG: Can't load specified type %d\n", entry.kind);
        entry.kind = PreCode::IntConstant; // what isn't there counts as 0
        entry.integer = 0;
    }
    if (entry.kind == PreCode::FloatConstant || entry.kind == PreCode::IntConstant)
        forEachPrefix([&](int prefix) { foldPrefix(entry, prefix); });

    const bool isInt = entry.isInt();
    if (entry.kind < PreCode::FloatRegister)
        entry.valueRegister = static_cast<uint8_t>(allocate(isInt));
    const int target = entry.valueRegister;
    switch (entry.kind) {
    case PreCode::FloatVariable:
    case PreCode::IntVariable:
        emit(Op_Load + isInt, target, 0, entry.integer);
        break;
    case PreCode::FloatElement:
    case PreCode::IntElement:
        emit(Op_LoadElement + isInt, target, entry.indexRegister, entry.integer);
        break;
    case PreCode::FloatProperty:
    case PreCode::IntProperty:
        emit(Op_LoadObject + isInt, target).property = entry.property;
        break;
    case PreCode::FloatConstant:
        emit(Op_LoadConstant, target).number = entry.number;
        return;
    case PreCode::IntConstant:
        emit(Op_LoadConstant + 1, target, 0, entry.integer);
        return;
    case PreCode::FloatArray:
    case PreCode::IntArray:
        emit(Op_LoadConstant + 1, target, 0, entry.integer);
        forEachPrefix([&](int) { debugLog("WARNING: Prefixing non-Value Type in Line %d\n", machine.line); });
        return;
    }
    forEachPrefix([&](int prefix) { applyPrefix(entry, prefix); });
}

void CodeWriter::applyPrefix(PreCode& entry, int prefix) {
    emit(prefix + entry.isInt(), entry.valueRegister);
    if (getOpcodeInfo(prefix).access == Access_InPlace)
        store(entry);
}

void CodeWriter::applyBinaryOperators(int start, int opcodeClass) {
    for (int k = start; k < last; ++k) {
        PreCode& left = pending[k];
        while (left.opcodeClass() == opcodeClass) {
            int next = k + 1;
            while (next <= last && pending[next].opcodeClass() < opcodeClass)
                ++next;
            if (next > last)
                break;
            PreCode& right = pending[next];
            if (left.isArray() || right.isArray())
                throw ScriptError{Script_ArrayAsValue};

            // In "a = b = c" a takes the value of c, and b, which nobody loaded, has none to give.
            const AM_OpcodeInfo& nextInfo = getOpcodeInfo(right.opcode);
            if (nextInfo.access != Access_Store) {
                const int variant = left.isInt() + (left.isInt() != right.isInt() ? 2 : 0);
                emit(left.opcode + variant, left.valueRegister, right.valueRegister);
                if (opcodeClass == Class_Assignment && nextInfo.opcodeClass != Class_Assignment)
                    store(left);
            }
            left.opcode = right.opcode;
            right.opcode = Op_Done;
        }
    }
}

void CodeWriter::store(const PreCode& target) {
    const bool isInt = target.isInt();
    switch (target.kind) {
    case PreCode::FloatVariable:
    case PreCode::IntVariable:
        emit(Op_Store + isInt, target.valueRegister, 0, target.integer);
        break;
    case PreCode::FloatElement:
    case PreCode::IntElement:
        emit(Op_StoreElement + isInt, target.valueRegister, target.indexRegister, target.integer);
        break;
    case PreCode::FloatProperty:
    case PreCode::IntProperty:
        emit(Op_StoreObject + isInt, target.valueRegister).property = target.property;
        break;
    default:
        debugLog("WARNING: Can't store a Result Code\n");
    }
}

void CodeWriter::deliver(int start, std::span<ScriptResult> results) {
    auto result = results.begin();
    if (result->type == ScriptResult::Any) {
        int first = start;
        while (pending[first].kind == PreCode::Prefix)
            ++first;
        result->type = pending[first].isInt() ? ScriptResult::Int : ScriptResult::Float;
        debugLog("switched result->RegisterType to %d\n", result->type);
    }
    result->valueRegister = result->type == ScriptResult::Float ? nextFloat : nextInt;

    for (int k = start; k <= last; ++k) {
        const PreCode& entry = pending[k];
        if (entry.opcodeClass() != Class_Result)
            continue;
        const bool wantsArray = result->type > ScriptResult::Int;
        if (entry.isArray() != wantsArray)
            throw ScriptError{Script_ArrayAsValue};
        if (wantsArray && (entry.kind == PreCode::IntArray) != (result->type == ScriptResult::IntArray))
            debugLog(result->type == ScriptResult::IntArray ? "WARNING: expected int[]\n"
                                                            : "WARNING: expected float[]\n");

        const bool isInt = result->type != ScriptResult::Float;
        const int target = allocate(isInt);
        if (isInt != entry.isInt())
            emit(isInt ? Op_MoveIntFloat : Op_MoveFloatInt, target, entry.valueRegister);
        else if (target != entry.valueRegister)
            emit(isInt ? Op_MoveIntInt : Op_MoveFloatFloat, target, entry.valueRegister);
        if (entry.opcode == Op_Argument) {
            result->valueRegister = target;
            debugLog("result[ %d ].Register = %d\n", result - results.begin(), target);
            if (result + 1 != results.end())
                ++result;
        }
    }
}
