#pragma once

#include "script/KeyWordMan.h"

#include <cstdint>
#include <string>

/// The instructions of the script machine, by their row in the opcode table. Each family of a binary operator has four
/// rows: float with float, int with int, float with int, int with float; the left operand gives the type of the result.
enum AM_Opcode : uint8_t {
    Op_EndOfLine = 0,
    Op_Stop = 1,
    Op_Nop = 2,
    Op_Branch = 4,
    Op_BranchTrue = 5,
    Op_BranchFalse = 6,
    Op_Return = 8,
    Op_Load = 9, // float, then int
    Op_LoadElement = 11,
    Op_LoadConstant = 13,
    Op_LoadObject = 15,
    Op_Store = 17,
    Op_StoreElement = 19,
    Op_StoreObject = 21,
    Op_Result = 23,   // ends a value
    Op_Argument = 24, // ends an argument
    Op_PreIncrement = 25,
    Op_PreDecrement = 27,
    Op_Negate = 29,
    Op_Not = 31,
    Op_Complement = 33,
    Op_MoveFloatFloat = 37,
    Op_MoveIntInt = 38,
    Op_MoveFloatInt = 39,
    Op_MoveIntFloat = 40,
    Op_Multiply = 41,
    Op_Divide = 45,
    Op_Modulo = 49,
    Op_Add = 53,
    Op_Subtract = 57,
    Op_ShiftLeft = 61,
    Op_ShiftRight = 65,
    Op_Less = 69,
    Op_LessEqual = 73,
    Op_Greater = 77,
    Op_GreaterEqual = 81,
    Op_Equal = 85,
    Op_NotEqual = 89,
    Op_BitAnd = 93,
    Op_BitXor = 97,
    Op_BitOr = 101,
    Op_And = 105,
    Op_Or = 109,
    Op_Question = 113,
    Op_Colon = 117,
    Op_PostIncrement = 121,
    Op_PostDecrement = 123,
    Op_Assign = 125,
    Op_AddAssign = 129,
    Op_SubtractAssign = 133,
    Op_MultiplyAssign = 137,
    Op_DivideAssign = 141,
    Op_ModuloAssign = 145,
    Op_BitAndAssign = 149,
    Op_BitOrAssign = 153,
    Op_BitXorAssign = 157,
    Op_ShiftLeftAssign = 161,
    Op_ShiftRightAssign = 165,
    Op_Call = 169,
    Op_CallMethod = 171,
    Op_Done = 173,
};

/// Lower classes bind tighter.
enum AM_OpcodeClass {
    Class_Done,
    Class_Postfix,
    Class_Control,
    Class_Access,
    Class_Prefix,
    Class_Multiplicative,
    Class_Additive,
    Class_Shift,
    Class_Relational,
    Class_Bitwise,
    Class_Logical,
    Class_Conditional,
    Class_Assignment,
    Class_Result,
};

enum AM_OpcodeAccess { Access_None, Access_Read, Access_Store, Access_ReadStore, Access_InPlace };

struct AM_OpcodeInfo {
    std::string name;
    AM_OpcodeClass opcodeClass = Class_Control;
    AM_OpcodeAccess access = Access_None;
};

const AM_OpcodeInfo& getOpcodeInfo(int opcode);

struct ByteCode {
    uint8_t opcode = Op_Nop;
    uint8_t value = 0;      // destination; condition of a branch; first float argument of a call
    uint8_t second = 0;     // source; index of an array access; first int argument of a call
    bool openBreak = false; // a branch that doesn't know its loop's end yet
    union {
        int32_t integer = 0; // slot, constant, distance of a branch, line
        float number;
    };
    AM_FunctionEntry::Handler handler = nullptr; // of a built-in function
    union {
        const AM_Symbol* symbol = nullptr; // of a script's function
        AMM_ObjectProperty* property;
        AM_AudioObjectMethod* method;
    };
};
