/*
 * Resolves names to operands: paths to methods and properties, variables and array elements, and
 * newly declared names with their initialisers. readWord() chooses the reader, which consumes the
 * text behind the name and fills the writer's current entry, so that operators can follow it.
 * Index expressions go through compile() and are passed on as register numbers, since their values
 * are known when the script runs. Where the text ends early, the readers return with the operand
 * unset, and the enclosing block drops the statement.
 */
#include "script/Compiler.h"

#include "foundation/Log.h"
#include "foundation/Text.h"

#include <utility>

using AM_STD::debugLog, AM_STD::isDigit;

// Modules and parameters

/// Whether a "." follows, with nothing but indexes before it.
bool ScriptCompiler::isObjectPath() {
    // Looks ahead without moving the position. In "a[i].b" the bracket closes at offset 2 and the
    // "." at 3 makes it a path; "a[0] = 1" stops at the blank and is an array. A ";" or the end of
    // the text stops an unclosed bracket.
    int offset = 0;
    int open = 0;
    for (char c = source.peek(); c == '[' || (open > 0 && c != '\0' && c != ';'); c = source.peek(++offset))
        open += c == '[' ? 1 : c == ']' ? -1 : 0;
    charge(offset);
    return open == 0 && source.peek(offset) == '.';
}

void ScriptCompiler::readObjectPath(Construct& construct) {
    debugLog("Object detected\n");
    if (construct.declared != None)
        throw ScriptError{Script_PathInDeclaration};
    std::string path = std::exchange(construct.word, {});
    std::array<uint8_t, AMM_ObjectAccessor::maxComponents> registers;
    registers.fill(AMM_ObjectAccessor::noRegister);
    // Indexes are replaced by '@' and their registers kept by component, so one name serves for
    // different indexes. "a[i].b" is looked up as "a@.b" with the register of i at place 0,
    // "a.b[i]" as "a.b@" with it at place 1.
    for (size_t component = 0; source.peek() == '[' || source.peek() == '.';) {
        if (source.peek() == '.') {
            if (isDigit(source.peek(1))) {
                debugLog("UGH! in '%s' read '%c' next '%c'\n", path, source.peek(), source.peek(1));
                throw ScriptError{Script_NumberInPath};
            }
            ++source.position;
            ++component;
            path += '.' + takeWord();
        } else {
            int index = 0;
            if (!readIndex(index))
                return;
            path += '@';
            // Guards the array, as a path may have more components than it has places.
            if (component < registers.size())
                registers[component] = static_cast<uint8_t>(index);
        }
        if (path.size() > maxPath)
            throw ScriptError{Script_WordTooLong};
    }
    // Paid once for either lookup below, whether or not the name is found.
    charge(lookupWork);

    source.skipBlanks();
    if (source.peek() == '(') {
        debugLog("find '%s' for function\n", path);
        AM_AudioObjectMethod* method = machine.keyWords.getObjectArray(path);
        if (!method)
            throw ScriptError{Script_UnknownObject};
        method->indexRegisters = registers;
        ByteCode call;
        call.opcode = Op_CallMethod;
        call.method = method;
        readCall(method->signature.c_str(), call);
        return;
    }
    AMM_ObjectProperty* property = machine.keyWords.getObjectAccessor(path);
    if (!property)
        throw ScriptError{Script_UnknownObject};
    property->indexRegisters = registers;
    PreCode& operand = writer.current();
    operand.kind = property->valueType == AMM_ObjectProperty::Int ? PreCode::IntProperty : PreCode::FloatProperty;
    operand.property = property;
}

// Variables

void ScriptCompiler::readVariable(Construct& construct, const AM_Variable& variable) {
    // An element kind becomes the kind of the whole array by adding a fixed distance, which
    // therefore must be the same for float and int.
    int kind = variable.kind; // the first kinds of operands are those of variables
    int index = 0;
    if (variable.length > 0) {
        if (source.peek() == '[') {
            // A plain variable does not get here, so a "[" behind it is left to readPunctuation(),
            // which refuses it.
            if (!readIndex(index))
                return;
        } else if (construct.mode == Mode::Arguments) {
            kind += PreCode::FloatArray - PreCode::FloatElement;
        } else {
            throw ScriptError{Script_ArrayAsValue};
        }
    }
    PreCode& operand = writer.current();
    operand.kind = static_cast<uint8_t>(kind);
    operand.indexRegister = static_cast<uint8_t>(index);
    operand.integer = variable.slot;
}

/// From the "[" to behind the "]".
bool ScriptCompiler::readIndex(int& indexRegister) {
    ++source.position;
    // The index starts in an empty entry; its result is asked for as an int.
    writer.clear(writer.currentIndex());
    ScriptResult index{ScriptResult::Int};
    const bool closed = compile(Mode::Index, {&index, 1});
    indexRegister = index.valueRegister;
    return closed;
}

/// A name behind a type, with the length of an array, and what follows it: another name, a value, the end; or the
/// parameters of a function.
void ScriptCompiler::readDeclarator(Construct& construct) {
    if (source.peek() == '(') {
        readFunction(construct);
        return;
    }
    const std::string name = std::exchange(construct.word, {});
    int length = 0;
    if (source.peek() == '[') {
        ++source.position;
        source.skipBlanks();
        for (int digits = 0; isDigit(source.peek()); ++source.position) {
            // Eight digits keep the length at 99999999 or below, which fits an int. "[16]" is read
            // as 1 and then 1 * 10 + 6. The length must be written as digits, and "[]" and "[0]"
            // are refused below.
            if (++digits > 8)
                throw ScriptError{Script_ArrayLength};
            length = length * 10 + (source.peek() - '0');
        }
        source.skipBlanks();
        if (length < 1 || source.peek() != ']')
            throw ScriptError{Script_ArrayLength};
        ++source.position;
        source.skipBlanks();
    }
    const AM_Variable& variable = declare(name, construct.declared, length);
    PreCode& operand = writer.current();
    operand.kind = static_cast<uint8_t>(variable.kind + (length > 0 ? PreCode::FloatArray - PreCode::FloatElement : 0));
    // A bare declaration needs no operation. In "int a = 5;" the "=" that follows overwrites this
    // opcode, and the entry serves as the left side of the assignment.
    operand.opcode = Op_Nop;
    operand.integer = variable.slot;

    // declared is kept, so the next word is read as another name of the same type.
    if (source.peek() == ',') {
        ++source.position;
        return;
    }
    // From here on words are ordinary operands again, otherwise the x of "int a = x;" would be
    // declared as well.
    construct.declared = None;
    if (source.peek() == '=' && length > 0)
        readInitialiser(variable);
    else if (source.peek() != ';' && source.peek() != '=' && !source.atEnd())
        throw ScriptError{Script_MisplacedCharacter};
}

AM_Variable& ScriptCompiler::declare(const std::string& name, int type, int length) {
    constexpr int noKind = AM_Variable::IntArray + 1; // texts have no place in the machine
    // Float and Int are passed on unchanged as variable kinds; the length tells the machine
    // whether an array is wanted.
    AM_Variable* variable = machine.declare(name, type == String ? noKind : type, length);
    if (!variable)
        throw ScriptError{Script_NoDeclaration};
    variable->level = machine.getScopeDepth();
    return *variable;
}

void ScriptCompiler::readInitialiser(const AM_Variable& array) {
    debugLog("it's a constant...\n");
    ++source.position;
    source.skipSpace();
    if (source.atEnd())
        return;
    if (source.peek() != '{')
        throw ScriptError{Script_MissingInitialiser};
    ++source.position;

    // Value k lands in register k.
    const bool isInt = array.kind == AM_Variable::IntArray;
    // Discards the operand that readDeclarator() has just set, so the first value starts in an
    // empty entry.
    writer.clear(writer.currentIndex());
    writer.nextFloat = writer.nextInt = 0;
    ScriptResult first{isInt ? ScriptResult::Int : ScriptResult::Float};
    int numValues = 0;
    if (!compile(Mode::Initialiser, {&first, 1}, &numValues))
        return;
    debugLog("Array init with %d arguments.... '%c' '%c'\n", numValues, source.peek(), source.peek(1));
    if (numValues > array.length) {
        debugLog("NumArguments %d -> %s length %d\n", numValues, array.name, array.length);
        throw ScriptError{Script_TooManyValues};
    }
    writer.checkLimits();
    // Elements are stored one by one at run time: k is loaded into an int register as the index,
    // then register k goes into that element. For {3, 4} in an int array the values are in
    // registers 0 and 1, so nextInt has to lie behind them. With fewer values than the length, the
    // other elements get no store.
    for (int k = 0; k < numValues; ++k) {
        writer.emit(Op_LoadConstant + 1, writer.nextInt, 0, k);
        writer.emit(Op_StoreElement + isInt, k, writer.nextInt, array.slot);
    }
}
