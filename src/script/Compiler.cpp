#include "script/Compiler.h"

#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Text.h"

#include <utility>

using AM_STD::debugLog, AM_STD::isDigit;

namespace {

bool isWordStart(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '$' || c == '_';
}
bool isWordCharacter(char c) {
    return isWordStart(c) || isDigit(c);
}

struct OperatorText {
    std::string_view text;
    uint8_t opcode;
};

/// The longer ones first, so that the first match is the right one.
constexpr OperatorText binaryOperators[] = {
    {"<<", Op_ShiftLeft},      {">>", Op_ShiftRight},   {"<=", Op_LessEqual}, {">=", Op_GreaterEqual},
    {"==", Op_Equal},          {"!=", Op_NotEqual},     {"+=", Op_AddAssign}, {"-=", Op_SubtractAssign},
    {"*=", Op_MultiplyAssign}, {"/=", Op_DivideAssign}, {"<", Op_Less},       {">", Op_Greater},
    {"=", Op_Assign},          {"*", Op_Multiply},      {"/", Op_Divide},     {"+", Op_Add},
    {"-", Op_Subtract},
};

} // namespace

ScriptText ScriptCompiler::compileSection() {
    compile(Mode::Section, {});
    return source;
}

bool ScriptCompiler::compile(Mode mode, std::span<ScriptResult> results, int* numValues) {
    if (++depth > maxDepth)
        throw ScriptError{Script_TooDeep};
    charge(constructWork);
    Construct construct{mode, results, writer.currentIndex(), machine.getScopeDepth(), writer.codeIndex()};
    while (!construct.closed && !source.atEnd()) {
        writer.checkLimits();
        charge(tokenWork);
        machine.line = source.line;
        readToken(construct);
    }
    if (!construct.closed && construct.isBlock()) {
        dropStatement(construct);
        while (machine.getScopeDepth() > construct.scopeDepth)
            machine.leaveScope();
    }
    if (numValues)
        *numValues = construct.values;
    --depth;
    return construct.closed;
}

void ScriptCompiler::charge(int work) {
    if (!machine.charge(work))
        throw ScriptError{Script_WorkUsedUp};
}

/// The code of what was read since the last complete statement, calls for example, must not run.
void ScriptCompiler::dropStatement(const Construct& construct) {
    machine.code.resize(construct.statementCode);
    machine.keyWords.removeSymbols(construct.statementCode);
    writer.clear(construct.firstEntry);
}

/// After a statement that holds others: it may be all that the construct asked for.
void ScriptCompiler::statementEnded(Construct& construct) {
    writer.nextFloat = writer.nextInt = 0;
    construct.statementCode = writer.codeIndex();
    if (construct.mode != Mode::Statement || machine.getScopeDepth() != construct.scopeDepth)
        return;
    if (construct.elseAllowed) {
        source.skipSpace();
        if (source.text.substr(source.position, 4) == "else" && !isWordCharacter(source.peek(4)))
            return;
    }
    construct.closed = true;
}

void ScriptCompiler::readToken(Construct& construct) {
    const char c = source.peek();
    if (isDigit(c) || (c == '.' && isDigit(source.peek(1))))
        readNumber(construct);
    else if (isWordStart(c))
        readWord(construct);
    else
        readPunctuation(construct);
}

void ScriptCompiler::readNumber(Construct& construct) {
    if (!construct.word.empty()) {
        debugLog("%s\n", construct.word);
        throw ScriptError{Script_NumberAfterWord};
    }
    std::string digits;
    bool hasPoint = false;
    for (; isDigit(source.peek()) || source.peek() == '.'; ++source.position) {
        if (source.peek() == '.' && std::exchange(hasPoint, true))
            throw ScriptError{Script_SecondPoint};
        digits += source.peek();
    }
    if (source.peek() == 'f') {
        if (!hasPoint)
            throw ScriptError{Script_IntWithF};
        ++source.position;
    }

    PreCode& operand = writer.current();
    if (hasPoint) {
        operand.kind = PreCode::FloatConstant;
        AM_STD::scanFloat(digits.c_str(), &operand.number);
    } else {
        operand.kind = PreCode::IntConstant;
        AM_STD::scanInt(digits.c_str(), &operand.integer);
    }
}

/// A word can be a path to a parameter, a keyword, a new name, a variable or a function, in this order.
void ScriptCompiler::readWord(Construct& construct) {
    const bool isStart = isStatementStart(construct);
    std::string& word = construct.word;
    word += takeWord();
    if (word.size() > maxWord)
        throw ScriptError{Script_WordTooLong};
    charge(wordWork);

    if (isObjectPath()) {
        construct.elseAllowed &= !isStart;
        readObjectPath(construct);
        return;
    }
    if (isStart && AM_STD::isBlank(source.peek()) && (word == "const" || getType(word) != None)) {
        construct.declared = getType(word);
        word.clear();
        return;
    }
    source.skipBlanks();
    if (readKeyword(construct))
        return;
    if (construct.declared != None) {
        readDeclarator(construct);
        return;
    }
    if (const AM_Variable* variable = machine.find(word)) {
        word.clear();
        readVariable(construct, *variable);
        return;
    }
    construct.elseAllowed &= !isStart;
    if (source.peek() != '(')
        return; // kept: with the next word it may mean something
    const AM_FunctionEntry* function = findFunction(word);
    if (!function)
        throw ScriptError{Script_UnknownFunction};
    word.clear();
    ByteCode call;
    call.opcode = Op_Call;
    call.handler = function->handler;
    call.symbol = function->symbol;
    readCall(function->signature, call);
}

std::string ScriptCompiler::takeWord() {
    const int begin = source.position;
    while (isWordCharacter(source.peek()))
        ++source.position;
    return std::string(source.text.substr(begin, (source.position - begin)));
}

int ScriptCompiler::getType(std::string_view word) {
    return word == "float" ? Float : word == "int" ? Int : word == "string" ? String : None;
}

bool ScriptCompiler::isStatementStart(const Construct& construct) const {
    return construct.isBlock() && writer.isEmpty() && construct.declared == None;
}

// Modules and parameters

/// Whether a "." follows, with nothing but indexes before it.
bool ScriptCompiler::isObjectPath() {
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
            if (component < registers.size())
                registers[component] = static_cast<uint8_t>(index);
        }
        if (path.size() > maxPath)
            throw ScriptError{Script_WordTooLong};
    }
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
    int kind = variable.kind; // the first kinds of operands are those of variables
    int index = 0;
    if (variable.length > 0) {
        if (source.peek() == '[') {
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
    operand.opcode = Op_Nop;
    operand.integer = variable.slot;

    if (source.peek() == ',') {
        ++source.position;
        return;
    }
    construct.declared = None;
    if (source.peek() == '=' && length > 0)
        readInitialiser(variable);
    else if (source.peek() != ';' && source.peek() != '=' && !source.atEnd())
        throw ScriptError{Script_MisplacedCharacter};
}

AM_Variable& ScriptCompiler::declare(const std::string& name, int type, int length) {
    constexpr int noKind = AM_Variable::IntArray + 1; // texts have no place in the machine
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
    for (int k = 0; k < numValues; ++k) {
        writer.emit(Op_LoadConstant + 1, writer.nextInt, 0, k);
        writer.emit(Op_StoreElement + isInt, k, writer.nextInt, array.slot);
    }
}

// Statements

bool ScriptCompiler::readKeyword(Construct& construct) {
    struct Keyword {
        std::string_view word;
        void (ScriptCompiler::*read)(Construct& construct);
        bool keepsElse;
    };
    static constexpr Keyword keywords[] = {
        {"return", &ScriptCompiler::readReturn, true}, {"else", &ScriptCompiler::readElse, true},
        {"if", &ScriptCompiler::readIf, true},         {"for", &ScriptCompiler::readFor, false},
        {"break", &ScriptCompiler::readBreak, false},
    };
    for (const Keyword& keyword : keywords) {
        if (construct.word != keyword.word)
            continue;
        if (!isStatementStart(construct)) {
            const int previous = writer.currentIndex() - 1;
            const bool afterStep = previous >= 0 && writer.entry(previous).kind == PreCode::Prefix &&
                                   getOpcodeInfo(writer.entry(previous).opcode).access == Access_InPlace;
            throw ScriptError{afterStep ? Script_KeywordAfterPrefix : Script_KeywordAfterEntry};
        }
        construct.word.clear();
        construct.elseAllowed &= keyword.keepsElse;
        (this->*keyword.read)(construct);
        return true;
    }
    return false;
}

/// The "(" of an if or a for statement; a second one right behind it is refused.
void ScriptCompiler::openCondition() {
    if (source.peek() != '(' || source.peek(1) == '(')
        throw ScriptError{Script_MissingParenthesis};
    ++source.position;
}

/// An if statement leaves 1 in the register of its condition unless the condition was false: that is what an else
/// looks at, also when it comes some statements later.
void ScriptCompiler::readIf(Construct& construct) {
    openCondition();
    ScriptResult condition{ScriptResult::Int};
    if (!compile(Mode::Parenthesis, {&condition, 1}))
        return;
    const int branch = writer.codeIndex();
    writer.emit(Op_BranchFalse, condition.valueRegister);
    compile(Mode::Statement, construct.results);
    writer.emit(Op_LoadConstant + 1, condition.valueRegister, 0, 1);
    writer.endBranchHere(branch);
    debugLog("if not taken branches %d ByteCodes to to %d\n", writer.codeIndex() - branch, writer.codeIndex());
    construct.elseAllowed = true;
    construct.conditionRegister = condition.valueRegister;
    statementEnded(construct);
}

void ScriptCompiler::readElse(Construct& construct) {
    if (!construct.elseAllowed)
        throw ScriptError{Script_ElseWithoutIf};
    const int branch = writer.codeIndex();
    writer.emit(Op_BranchTrue, construct.conditionRegister);
    compile(Mode::Statement, construct.results);
    writer.endBranchHere(branch);
    debugLog("if taken branches else %d ByteCodes to to %d\n", writer.codeIndex() - branch, writer.codeIndex());
    statementEnded(construct);
}

void ScriptCompiler::readFor(Construct& construct) {
    openCondition();
    const bool wasInLoop = std::exchange(inLoop, true);
    machine.enterScope();
    const bool complete = readLoop(construct);
    machine.leaveScope();
    inLoop = wasInLoop;
    if (complete)
        statementEnded(construct);
}

bool ScriptCompiler::readLoop(Construct& construct) {
    debugLog("Starting FOR in line %d\n", source.line);
    if (!compile(Mode::Statement, {}))
        return false;
    const int top = writer.codeIndex();
    ScriptResult condition{ScriptResult::Int};
    source.skipSpace();
    if (source.peek() == ';') { // without a condition it goes on for ever
        ++source.position;
        writer.emit(Op_LoadConstant + 1, condition.valueRegister, 0, 1);
        writer.emit(Op_EndOfLine, 0, 0, source.line);
    } else if (!compile(Mode::Statement, {&condition, 1})) {
        return false;
    }
    const int branch = writer.codeIndex();
    writer.emit(Op_BranchFalse, condition.valueRegister);

    // The step stands before the body but runs behind it.
    std::string step;
    if (!takeStep(step))
        return false;
    compile(Mode::Statement, construct.results);
    const ScriptText behindLoop = std::exchange(source, {step, 0, source.line});
    compile(Mode::Statement, {});
    source = behindLoop;

    writer.emit(Op_Branch, 0, 0, top - writer.codeIndex());
    writer.endBranchHere(branch);
    for (int k = branch; k < writer.codeIndex(); ++k)
        if (std::exchange(machine.code[k].openBreak, false))
            writer.endBranchHere(k);
    debugLog("Finished FOR in line %d\n", source.line);
    return true;
}

/// Up to behind the ")" of the for statement, which ends the step as a ";" does. False when the text ended.
bool ScriptCompiler::takeStep(std::string& step) {
    const int begin = source.position;
    for (int open = 0; open > 0 || source.peek() != ')';) {
        if (source.atEnd())
            return false;
        if (source.position - begin >= maxStep)
            throw ScriptError{Script_StepTooLong};
        open += source.peek() == '(' ? 1 : source.peek() == ')' ? -1 : 0;
        if (source.atLineEnd())
            source.skipLineEnd();
        else
            ++source.position;
    }
    step = std::string(source.text.substr(begin, source.position - begin)) + ';';
    ++source.position;
    return true;
}

void ScriptCompiler::readBreak(Construct& construct) {
    if (construct.mode != Mode::Statement)
        throw ScriptError{Script_BreakOutsideStatement};
    if (!inLoop)
        throw ScriptError{Script_BreakOutsideLoop};
    if (source.peek() != ';')
        throw ScriptError{Script_BreakWithoutEnd};
    ++source.position;
    writer.emit(Op_Branch).openBreak = true;
    statementEnded(construct);
}

void ScriptCompiler::readReturn(Construct& construct) {
    if (!inFunction)
        throw ScriptError{Script_ReturnOutsideFunction};
    if (construct.results.empty())
        throw ScriptError{Script_ReturnWithoutResult};
    writer.nextFloat = writer.nextInt = 0; // the caller looks into register 0
    if (!compile(Mode::Statement, construct.results))
        return;
    writer.emit(Op_Return);
    statementEnded(construct);
}

// Functions

void ScriptCompiler::readFunction(Construct& construct) {
    if (functionDefined)
        throw ScriptError{Script_SecondFunction};
    if (!writer.isEmpty() || findFunction(construct.word))
        throw ScriptError{Script_NameTaken};
    functionDefined = true;
    const std::string name = std::exchange(construct.word, {});
    const int type = std::exchange(construct.declared, None);
    debugLog("entering Function definition for '%s'", name);

    const int branch = writer.codeIndex();
    writer.emit(Op_Branch);
    auto newSymbol = std::make_unique<AM_Symbol>(name, writer.codeIndex());
    AM_Symbol* symbol = newSymbol.get();
    symbol->signature = "FIC"[type];
    machine.enterScope();
    const bool complete = readParameters(*symbol);
    if (complete) {
        debugLog("Okay, Symbol '%s' has %d Arguments: %s\n", name, symbol->parameters.size(), symbol->signature);
        machine.keyWords.addSymbol(std::move(newSymbol));
        inFunction = true;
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
    if (complete)
        statementEnded(construct);
}

const AM_FunctionEntry* ScriptCompiler::findFunction(const std::string& name) {
    charge(static_cast<int>(machine.keyWords.items.symbols.size()));
    return machine.keyWords.findFunction(name);
}

/// From the "(" to behind the ")". False when the text ended.
bool ScriptCompiler::readParameters(AM_Symbol& symbol) {
    debugLog("gonna Compile_FunctionArgs\n");
    do {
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
    if (numParameters < 0 || numParameters > static_cast<int>(maxParameters) ||
        (signature[0] != 'F' && signature[0] != 'I'))
        throw ScriptError{Script_BadSignature};
    for (int k = 0; k < numParameters; ++k) {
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
        for (int k = numParameters - 1; k >= 0; --k) {
            const ScriptResult& argument = wanted[k];
            (argument.type == ScriptResult::Float ? floatBase : intBase) = argument.valueRegister;
        }
    }

    const bool isInt = signature[0] == 'I';
    const int resultRegister = isInt ? intBase : floatBase;
    writer.nextFloat = isInt ? floatsBefore : floatBase + 1;
    writer.nextInt = isInt ? intBase + 1 : intsBefore;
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

// Everything that is no word and no number

void ScriptCompiler::readPunctuation(Construct& construct) {
    const char c = source.peek();
    const char next = source.peek(1);
    switch (c) {
    case ' ':
    case '\t':
        source.skipBlanks();
        return;
    case '\n':
    case '\r':
        source.skipLineEnd();
        return;
    case '/':
        if (next == '/' || next == '*') {
            const int begin = source.position;
            source.skipComment();
            debugLog("Commented out %d chars in line %d!\n", source.position - begin, source.line);
            return;
        }
        readOperator(construct);
        return;
    case '*':
    case '+':
    case '-':
    case '<':
    case '>':
    case '=':
    case '!':
        readOperator(construct);
        return;
    case '(':
        readParenthesis();
        return;
    case ';':
        endStatement(construct);
        return;
    case ',':
        endValue(construct);
        writer.startEntry();
        ++source.position;
        return;
    case ')':
    case ']':
    case '}':
        closeConstruct(construct);
        return;
    case '{':
        if (!isStatementStart(construct))
            throw ScriptError{Script_MisplacedCharacter};
        debugLog("{ in line %d PrePointer %d\n", source.line, writer.currentIndex());
        machine.enterScope();
        ++source.position;
        return;
    case '[':
    case '.':
        throw ScriptError{Script_MisplacedCharacter};
    case '?':
        ++source.position;
        if (next != '>') {
            debugLog("Conditional Operator not yet implemented. Line %d\n", source.line);
            return;
        }
        if (construct.mode != Mode::Section)
            throw ScriptError{Script_MisplacedCharacter};
        debugLog("finished compile in Line %d\n", source.line);
        dropStatement(construct);
        construct.closed = true;
        return;
    case '\'':
        debugLog("oh, an integer constant");
        break;
    case '"':
        debugLog("oh, a constant integer array");
        break;
    default:
        if (static_cast<signed char>(c) < ' ')
            debugLog("Ouch, read character %d on line %d\n", static_cast<signed char>(c), source.line);
        debugLog("ERROR: Unknown instruction in Line %d: '%c'\n", source.line, c);
    }
    ++source.position;
}

void ScriptCompiler::readOperator(Construct& construct) {
    const std::string_view rest = source.text.substr(source.position);
    const bool hasOperand = writer.current().kind != PreCode::Empty;
    const auto readPrefix = [&](size_t length, uint8_t opcode, const char* trace) {
        debugLog(trace);
        source.position += static_cast<int>(length);
        writer.current().kind = PreCode::Prefix;
        writer.current().opcode = opcode;
        writer.startEntry();
    };

    if (rest.starts_with("++") || rest.starts_with("--")) {
        const bool up = rest[0] == '+';
        if (!hasOperand) {
            readPrefix(2, up ? Op_PreIncrement : Op_PreDecrement, up ? "PreInc!\n" : "PreDec!\n");
            return;
        }
        writer.addPostfix(construct.firstEntry, up ? Op_PostIncrement : Op_PostDecrement);
        source.position += 2;
        return;
    }
    if (!hasOperand && !rest.substr(1).starts_with('=') && (rest[0] == '-' || rest[0] == '!')) {
        readPrefix(1, rest[0] == '-' ? Op_Negate : Op_Not, rest[0] == '-' ? "Negative!\n" : "Not!\n");
        return;
    }
    for (const OperatorText& candidate : binaryOperators) {
        if (!rest.starts_with(candidate.text))
            continue;
        if (!hasOperand)
            throw ScriptError{Script_MissingOperand};
        if (getOpcodeInfo(candidate.opcode).opcodeClass == Class_Assignment && !writer.current().isAssignable())
            throw ScriptError{Script_NotAssignable};
        writer.current().opcode = candidate.opcode;
        writer.startEntry();
        source.position += static_cast<int>(candidate.text.size());
        return;
    }
    throw ScriptError{Script_MisplacedCharacter}; // a "!" behind an operand
}

void ScriptCompiler::readParenthesis() {
    if (writer.current().kind != PreCode::Empty) {
        debugLog("Parenthesis on ByteCodeType %d\n", writer.current().kind);
        throw ScriptError{Script_MisplacedCharacter};
    }
    debugLog("okay, going into Parens\n");
    ++source.position;
    ScriptResult value;
    if (!compile(Mode::Parenthesis, {&value, 1}))
        return;
    PreCode& operand = writer.current();
    operand.kind = value.type == ScriptResult::Int ? PreCode::IntRegister : PreCode::FloatRegister;
    operand.valueRegister = static_cast<uint8_t>(value.valueRegister);
}

void ScriptCompiler::endStatement(Construct& construct) {
    if (!construct.isBlock())
        throw ScriptError{Script_MisplacedCharacter};
    ++source.position;
    if (writer.isEmpty() && construct.results.empty()) {
        debugLog("nothing to write in Line %d\n", source.line);
    } else {
        if (writer.current().opcode == 0)
            writer.current().opcode = Op_Result;
        writer.writeStatement(construct.results);
        writer.emit(Op_EndOfLine, 0, 0, source.line);
    }
    writer.nextFloat = writer.nextInt = 0;
    construct.statementCode = writer.codeIndex();
    construct.closed = construct.mode == Mode::Statement && machine.getScopeDepth() == construct.scopeDepth;
}

/// One value of an argument list or an initialiser.
void ScriptCompiler::endValue(Construct& construct) {
    PreCode& value = writer.current();
    if (construct.mode == Mode::Arguments) {
        if (value.kind == PreCode::Empty)
            throw ScriptError{Script_WrongArgumentCount};
        value.opcode = Op_Argument;
    } else if (construct.mode == Mode::Initialiser) {
        if (value.kind == PreCode::Empty)
            throw ScriptError{Script_BadInitialiser};
        value.opcode = Op_Result;
    } else {
        throw ScriptError{Script_MisplacedComma};
    }
    ++construct.values;
}

void ScriptCompiler::closeConstruct(Construct& construct) {
    const char c = source.peek();
    if (c == '}' && construct.isBlock()) {
        closeScope(construct);
        return;
    }
    const bool isOwnEnd = c == ']'   ? construct.mode == Mode::Index
                          : c == '}' ? construct.mode == Mode::Initialiser
                                     : construct.mode == Mode::Parenthesis || construct.mode == Mode::Arguments;
    if (!isOwnEnd)
        throw ScriptError{Script_MisplacedCharacter};
    if (construct.mode == Mode::Arguments || construct.mode == Mode::Initialiser)
        endValue(construct);
    else
        writer.current().opcode = Op_Result;
    writer.write(construct.firstEntry, construct.results);
    ++source.position;
    construct.closed = true;
}

void ScriptCompiler::closeScope(Construct& construct) {
    // A scope can stay open from one section to a later one.
    const int outermost = construct.mode == Mode::Section ? 0 : construct.scopeDepth;
    if (!isStatementStart(construct))
        throw ScriptError{Script_MisplacedCharacter};
    if (machine.getScopeDepth() <= outermost)
        throw ScriptError{Script_SurplusBrace};
    debugLog("closing scope... line %d\n", source.line);
    machine.leaveScope();
    ++source.position;
    construct.statementCode = writer.codeIndex();
    construct.closed = construct.mode == Mode::Statement && machine.getScopeDepth() == construct.scopeDepth;
}
