/*
 * Builds the table that gives for each opcode its printable name, its binding class and the way it
 * accesses its operand. The binary operators come from families, one line for four opcodes; the
 * others have a row each. getOpcodeInfo builds the table at its first call and afterwards only
 * reads it. Of its users, readKeyword asks for the access and logCode for the name.
 */
#include "script/Opcodes.h"

#include <array>

namespace {

// Stands for four opcodes in a row, starting at firstOpcode. The symbol brings its own blanks,
// because buildTable joins it to the operand letters as it is: " mod " becomes "f mod i".
struct Family {
    int firstOpcode;
    const char* symbol;
    AM_OpcodeClass opcodeClass;
    // Concerns the left operand: a plain = stores it without reading, += and its like read it
    // first. Families that say nothing here only read.
    AM_OpcodeAccess access = Access_Read;
};

/// Four rows each: f f, i i, f i, i f.
const Family families[] = {
    {Op_Multiply, "*", Class_Multiplicative},
    {Op_Divide, "/", Class_Multiplicative},
    {Op_Modulo, " mod ", Class_Multiplicative},
    {Op_Add, "+", Class_Additive},
    {Op_Subtract, "-", Class_Additive},
    {Op_ShiftLeft, " << ", Class_Shift},
    {Op_ShiftRight, " >> ", Class_Shift},
    {Op_Less, " < ", Class_Relational},
    {Op_LessEqual, " <= ", Class_Relational},
    {Op_Greater, " > ", Class_Relational},
    {Op_GreaterEqual, " >= ", Class_Relational},
    {Op_Equal, " == ", Class_Relational},
    {Op_NotEqual, " != ", Class_Relational},
    {Op_BitAnd, " & ", Class_Bitwise},
    {Op_BitXor, " ^ ", Class_Bitwise},
    {Op_BitOr, " | ", Class_Bitwise},
    {Op_And, " && ", Class_Logical},
    {Op_Or, " || ", Class_Logical},
    {Op_Question, " ? ", Class_Conditional},
    {Op_Colon, " : ", Class_Conditional},
    {Op_Assign, " = ", Class_Assignment, Access_Store},
    {Op_AddAssign, " += ", Class_Assignment, Access_ReadStore},
    {Op_SubtractAssign, " -= ", Class_Assignment, Access_ReadStore},
    {Op_MultiplyAssign, " *= ", Class_Assignment, Access_ReadStore},
    {Op_DivideAssign, " /= ", Class_Assignment, Access_ReadStore},
    {Op_ModuloAssign, " mod= ", Class_Assignment, Access_ReadStore},
    {Op_BitAndAssign, " &= ", Class_Assignment, Access_ReadStore},
    {Op_BitOrAssign, " |= ", Class_Assignment, Access_ReadStore},
    {Op_BitXorAssign, " ^= ", Class_Assignment, Access_ReadStore},
    {Op_ShiftLeftAssign, " <<= ", Class_Assignment, Access_ReadStore},
    {Op_ShiftRightAssign, " >>= ", Class_Assignment, Access_ReadStore},
};

struct Row {
    int opcode;
    AM_OpcodeInfo info;
};

// The order of these rows doesn't matter, as each is placed by its opcode. Where an instruction
// has a float and an int form, the int one is the next opcode, as with Op_Load 9 and 10; runChain
// relies on that when it passes opcode - 1 to applyUnary. Access_InPlace marks ++ and -- on either
// side of their operand.
const Row singleRows[] = {
    {Op_EndOfLine, {"end of line", Class_Control, Access_Read}},
    {Op_Stop, {"stop", Class_Control, Access_None}},
    {Op_Nop, {"nop", Class_Control, Access_None}},
    {3, {"Jump", Class_Control, Access_None}},
    {Op_Branch, {"branch", Class_Control, Access_None}},
    {Op_BranchTrue, {"branch equal/true", Class_Control, Access_None}},
    {Op_BranchFalse, {"branch not equal/false", Class_Control, Access_None}},
    {7, {"JSR", Class_Control, Access_None}},
    {Op_Return, {"RTS", Class_Control, Access_None}},
    {Op_Load, {"Load f", Class_Access, Access_Read}},
    {Op_Load + 1, {"Load I", Class_Access, Access_Read}},
    {Op_LoadElement, {"Load f[i]", Class_Access, Access_Read}},
    {Op_LoadElement + 1, {"Load i[i]", Class_Access, Access_Read}},
    {Op_LoadConstant, {"Load #f", Class_Access, Access_Read}},
    {Op_LoadConstant + 1, {"Load #i", Class_Access, Access_Read}},
    {Op_LoadObject, {"Load Obj f", Class_Access, Access_Read}},
    {Op_LoadObject + 1, {"Load Obj I", Class_Access, Access_Read}},
    {Op_Store, {"Store f", Class_Access, Access_Store}},
    {Op_Store + 1, {"Store i", Class_Access, Access_Store}},
    {Op_StoreElement, {"Store f[i]", Class_Access, Access_Store}},
    {Op_StoreElement + 1, {"Store i[i]", Class_Access, Access_Store}},
    {Op_StoreObject, {"Store Obj f", Class_Access, Access_Store}},
    {Op_StoreObject + 1, {"Store Obj i", Class_Access, Access_Store}},
    {Op_Result, {"ix->ix(result)", Class_Result, Access_Read}},
    {Op_Argument, {"ix->ix(result(ix))", Class_Result, Access_Read}},
    {Op_PreIncrement, {"++f", Class_Prefix, Access_InPlace}},
    {Op_PreIncrement + 1, {"++i", Class_Prefix, Access_InPlace}},
    {Op_PreDecrement, {"--f", Class_Prefix, Access_InPlace}},
    {Op_PreDecrement + 1, {"--i", Class_Prefix, Access_InPlace}},
    {Op_Negate, {"-f", Class_Prefix, Access_Read}},
    {Op_Negate + 1, {"-i", Class_Prefix, Access_Read}},
    {Op_Not, {"!f", Class_Prefix, Access_Read}},
    {Op_Not + 1, {"!i", Class_Prefix, Access_Read}},
    {Op_Complement, {"~f", Class_Prefix, Access_Read}},
    {Op_Complement + 1, {"~i", Class_Prefix, Access_Read}},
    {35, {"&f[0]->ix", Class_Control, Access_None}},
    {36, {"&i[0]->ix", Class_Control, Access_None}},
    {Op_MoveFloatFloat, {"f<-f", Class_Control, Access_None}},
    {Op_MoveIntInt, {"i<-i", Class_Control, Access_None}},
    {Op_MoveFloatInt, {"f<-i", Class_Control, Access_None}},
    {Op_MoveIntFloat, {"i<-f", Class_Control, Access_None}},
    {Op_PostIncrement, {"f ++", Class_Postfix, Access_InPlace}},
    {Op_PostIncrement + 1, {"i ++", Class_Postfix, Access_InPlace}},
    {Op_PostDecrement, {"f --", Class_Postfix, Access_InPlace}},
    {Op_PostDecrement + 1, {"i --", Class_Postfix, Access_InPlace}},
    {Op_Call, {"f()", Class_Access, Access_None}},
    {Op_Call + 1, {"i()", Class_Access, Access_None}},
    {Op_CallMethod, {"f callObj()", Class_Access, Access_None}},
    {Op_CallMethod + 1, {"i callObj()", Class_Access, Access_None}},
    {Op_Done, {"done", Class_Done, Access_None}},
};

using OpcodeTable = std::array<AM_OpcodeInfo, Op_Done + 1>;

// The 50 single rows and 31 families of four fill all 174 entries, 0 to Op_Done, once each. An
// opcode added without a row would keep the defaults: no name, Class_Control and Access_None.
OpcodeTable buildTable() {
    OpcodeTable table;
    for (const Row& row : singleRows)
        table[row.opcode] = row.info;
    for (const Family& family : families)
        for (int variant = 0; variant < 4; ++variant) {
            // The variants 0 to 3 are f f, i i, f i and i f, the order that applyOperator decodes.
            // For Op_Divide, 45, this gives 45 "f/f", 46 "i/i", 47 "f/i" and 48 "i/f".
            const char* left = variant == 0 || variant == 2 ? "f" : "i";
            const char* right = variant == 0 || variant == 3 ? "f" : "i";
            // The left letter becomes a std::string first, since two character pointers can't be
            // added.
            table[family.firstOpcode + variant] = {std::string(left) + family.symbol + right, family.opcodeClass,
                                                   family.access};
        }
    return table;
}

} // namespace

// The opcode must lie between 0 and Op_Done, as the table is indexed without a check. The
// reference stays valid until the program ends.
const AM_OpcodeInfo& getOpcodeInfo(int opcode) {
    static const OpcodeTable table = buildTable();
    return table[opcode];
}
