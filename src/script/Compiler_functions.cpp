/*
 * Compiles function definitions and calls, which meet in the signature: one letter for the result,
 * then one for each parameter. A definition is placed in the middle of the section's code behind a
 * branch that leads around it, and its symbol points just behind that branch. A call has its
 * arguments compiled into registers, emits one instruction with the first float and int register,
 * and leaves the result as the current operand. Both rely on the writer's register counters, which
 * a definition restarts and a call sets back to what it still needs.
 */
#include "script/Compiler.h"

#include "foundation/Log.h"

#include <utility>

using AM_STD::debugLog;

void ScriptCompiler::readFunction(Construct& construct) {
    if (functionDefined)
        throw ScriptError{Script_SecondFunction};
    // Entries that are already waiting are refused as well, so "int a, f(int b)" does not pass as
    // a definition.
    if (!writer.isEmpty() || findFunction(construct.word))
        throw ScriptError{Script_NameTaken};
    functionDefined = true;
    const std::string name = std::exchange(construct.word, {});
    const int type = std::exchange(construct.declared, None);
    debugLog("entering Function definition for '%s'", name);

    // Execution that reaches the definition jumps over the body; the target is filled in by
    // endBranchHere() once the body's length is known.
    const int branch = writer.codeIndex();
    writer.emit(Op_Branch);
    auto newSymbol = std::make_unique<AM_Symbol>(name, writer.codeIndex());
    AM_Symbol* symbol = newSymbol.get();
    // The declared type is the index: Float gives 'F' and Int 'I'. "float f(int a, float b)" ends
    // up as "FIF".
    symbol->signature = "FIC"[type];
    // Entered before the parameters are read, so that they are declared in the function's own
    // scope and go with it.
    machine.enterScope();
    const bool complete = readParameters(*symbol);
    if (complete) {
        debugLog("Okay, Symbol '%s' has %d Arguments: %s\n", name, symbol->parameters.size(), symbol->signature);
        // Registered before the body is compiled, so the body can already call the function by
        // name.
        machine.keyWords.addSymbol(std::move(newSymbol));
        inFunction = true;
        // The body does not count as part of a loop around the definition; the old value returns
        // after it.
        const bool wasInLoop = std::exchange(inLoop, false);
        writer.nextFloat = writer.nextInt = 0;
        ScriptResult result{type == Int ? ScriptResult::Int : ScriptResult::Float};
        try {
            compile(Mode::Statement, {&result, 1});
            writer.emit(Op_Return); // always: a branch of the last statement may lead here
        } catch (const ScriptError&) {
            machine.keyWords.removeSymbols(branch); // nobody may call half a function
            throw;
        }
        inLoop = wasInLoop;
        inFunction = false;
        writer.endBranchHere(branch);
    }
    machine.leaveScope();
    // Moves statementCode behind the function, so a later dropped statement does not take it
    // along. If the parameter list was cut off, the branch stays in the dropped part.
    if (complete)
        statementEnded(construct);
}

const AM_FunctionEntry* ScriptCompiler::findFunction(const std::string& name) {
    // The price grows with the number of symbols known.
    charge(static_cast<int>(machine.keyWords.items.symbols.size()));
    return machine.keyWords.findFunction(name);
}

/// From the "(" to behind the ")". False when the text ended.
bool ScriptCompiler::readParameters(AM_Symbol& symbol) {
    debugLog("gonna Compile_FunctionArgs\n");
    do {
        // Steps over the "(" in the first round and over a "," in the later ones.
        ++source.position;
        source.skipSpace();
        std::string word = takeWord();
        source.skipBlanks();
        if (word == "const") {
            word = takeWord();
            source.skipBlanks();
        }
        const int type = getType(word);
        const std::string name = takeWord();
        source.skipBlanks();
        // Asked before the checks below, so that text cut off inside the list is not reported as a
        // bad parameter. A list "()" does fail them, as it has no type.
        if (source.atEnd())
            return false;
        if (type == None || name.empty() || !isWordStart(name[0]) || symbol.parameters.size() >= maxParameters) {
            debugLog("parsing into Compile_FunctionArgs: '%c' '%c'\n", source.peek(), source.peek(1));
            throw ScriptError{Script_BadParameters};
        }
        symbol.parameters.push_back(&declare(name, type, 0));
        symbol.signature += type == Int ? 'I' : 'F';
    } while (source.peek() == ',');
    if (source.peek() != ')') {
        debugLog("ugh, strange end of FunctionArgs definition: '%c' '%c' in line %d\n", source.peek(), source.peek(1),
                 source.line);
        throw ScriptError{Script_BadParameters};
    }
    ++source.position;
    return true;
}

/// Compiles the arguments, from the "(" on, and the call. Its result is the operand then.
void ScriptCompiler::readCall(std::string_view signature, ByteCode call) {
    std::array<ScriptResult, maxParameters> wanted;
    const int numParameters = static_cast<int>(signature.size()) - 1;
    // An empty signature gives -1 and is refused before its first letter is looked at.
    if (numParameters < 0 || numParameters > static_cast<int>(maxParameters) ||
        (signature[0] != 'F' && signature[0] != 'I'))
        throw ScriptError{Script_BadSignature};
    for (int k = 0; k < numParameters; ++k) {
        // The position of the letter is the type number in ScriptResult, so the order of this text
        // must match it. The "IF" of "FIF" gives 1 and 0.
        const size_t type = std::string_view("FIfi").find(signature[k + 1]);
        if (type == std::string_view::npos)
            throw ScriptError{Script_BadSignature};
        wanted[k].type = static_cast<int>(type);
    }

    int floatBase = writer.nextFloat;
    int intBase = writer.nextInt;
    const int floatsBefore = floatBase;
    const int intsBefore = intBase;
    writer.clear(writer.currentIndex());
    ++source.position;
    if (numParameters == 0) {
        source.skipBlanks();
        if (source.peek() != ')')
            throw ScriptError{Script_MethodTakesNothing};
        ++source.position;
    } else {
        int numArguments = 0;
        if (!compile(Mode::Arguments, std::span(wanted).first(numParameters), &numArguments))
            return;
        debugLog("NumArguments: %d - f_ix: %d, i_ix:%d\n", numArguments, writer.nextFloat, writer.nextInt);
        if (numArguments != numParameters)
            throw ScriptError{Script_WrongArgumentCount};
        // Going backwards leaves the register of the first argument of its kind in the base.
        // Floats in 2 and 3 set floatBase to 3 and then to 2; a kind without arguments keeps the
        // next register.
        for (int k = numParameters - 1; k >= 0; --k) {
            const ScriptResult& argument = wanted[k];
            (argument.type == ScriptResult::Float ? floatBase : intBase) = argument.valueRegister;
        }
    }

    const bool isInt = signature[0] == 'I';
    // The result replaces the first argument. With "FIF", the int argument in register 1 and the
    // float in 2, the result is in float register 2, nextFloat becomes 3 and nextInt falls back to
    // 1.
    const int resultRegister = isInt ? intBase : floatBase;
    writer.nextFloat = isInt ? floatsBefore : floatBase + 1;
    writer.nextInt = isInt ? intBase + 1 : intsBefore;
    // The int form of a call instruction directly follows its float form.
    call.opcode += isInt;
    call.value = static_cast<uint8_t>(floatBase);
    call.second = static_cast<uint8_t>(intBase);
    debugLog("Creating %s f:%d, i:%d at code pos %d\n", getOpcodeInfo(call.opcode).name, floatBase, intBase,
             writer.codeIndex());
    debugLog("result register: %d\n", resultRegister);
    writer.checkLimits();
    writer.emit(call.opcode) = call;
    PreCode& operand = writer.current();
    operand.kind = isInt ? PreCode::IntRegister : PreCode::FloatRegister;
    operand.valueRegister = static_cast<uint8_t>(resultRegister);
}
