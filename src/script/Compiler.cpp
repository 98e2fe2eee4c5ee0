/*
 * Reads script text token by token and collects operands and operators as entries in the writer,
 * which turns them into code when a statement or nested construct ends. compile() drives this with
 * a loop around readToken(); parentheses, indexes, argument lists, initialisers and function
 * bodies call compile() again with a Construct of their own. These nested calls share the writer,
 * the text position and the machine, so a Construct remembers where its entries, scope and code
 * began. Refused text leaves through a ScriptError, while text that just ends makes compile()
 * answer false.
 */
#include "script/Compiler.h"

#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Text.h"

#include <utility>

using AM_STD::debugLog, AM_STD::isDigit;

namespace {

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

// Entries from writer.currentIndex() on belong to this construct, and earlier ones stay with the
// construct outside. The scope depth and code index taken at the start are what closing and
// dropping compare with later. numValues is meaningful for argument lists and initialisers, where
// endValue() counts.
bool ScriptCompiler::compile(Mode mode, std::span<ScriptResult> results, int* numValues) {
    if (++depth > maxDepth)
        throw ScriptError{Script_TooDeep};
    charge(constructWork);
    Construct construct{mode, results, writer.currentIndex(), machine.getScopeDepth(), writer.codeIndex()};
    while (!construct.closed && !source.atEnd()) {
        writer.checkLimits();
        // Charged ahead of the reading, so that a long text runs into the limit of charge() token
        // by token.
        charge(tokenWork);
        machine.line = source.line;
        readToken(construct);
    }
    // A block that the text cuts off loses its unfinished statement, and the scopes opened since
    // its start are left. Scopes that were open before it stay, and so do those of a section that
    // ended with "?>", because that one is closed.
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
    // Code and symbols have to go together, or a name could still lead to instructions that are
    // gone.
    machine.code.resize(construct.statementCode);
    machine.keyWords.removeSymbols(construct.statementCode);
    writer.clear(construct.firstEntry);
}

/// After a statement that holds others: it may be all that the construct asked for.
void ScriptCompiler::statementEnded(Construct& construct) {
    // Registers are counted from 0 again, and the new statementCode puts the finished statement
    // out of reach of dropStatement().
    writer.nextFloat = writer.nextInt = 0;
    construct.statementCode = writer.codeIndex();
    if (construct.mode != Mode::Statement || machine.getScopeDepth() != construct.scopeDepth)
        return;
    // Staying open lets the same construct read the else; closing here would leave it to the
    // construct outside. The character behind is checked too, so a name like "elsewhere" does not
    // count as an else.
    if (construct.elseAllowed) {
        source.skipSpace();
        if (source.text.substr(source.position, 4) == "else" && !isWordCharacter(source.peek(4)))
            return;
    }
    construct.closed = true;
}

void ScriptCompiler::readToken(Construct& construct) {
    const char c = source.peek();
    // ".5" is a number, but a point before something else goes to readPunctuation() and is refused
    // there.
    if (isDigit(c) || (c == '.' && isDigit(source.peek(1))))
        readNumber(construct);
    else if (isWordStart(c))
        readWord(construct);
    else
        readPunctuation(construct);
}

// A sign is not part of the number: "-5" arrives as a prefix entry and then 5. The point decides
// the type, so "1." and "0.5f" are floats, "12" is an int and "5f" is refused.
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
    // Appends to an unknown word that is still waiting, so "foo bar(" ends up looking for a
    // function "foobar".
    word += takeWord();
    if (word.size() > maxWord)
        throw ScriptError{Script_WordTooLong};
    charge(wordWork);

    if (isObjectPath()) {
        // A path that opens a new statement ends the chance of an else; one in the middle of a
        // statement leaves the flag as it is.
        construct.elseAllowed &= !isStart;
        readObjectPath(construct);
        return;
    }
    if (isStart && AM_STD::isBlank(source.peek()) && (word == "const" || getType(word) != None)) {
        // "const" gives None here, so the next word still counts as the start of a statement and
        // "const int x" gets to its type.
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
    // This is the float form; readCall() adds 1 when the signature promises an int.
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
        // A "/" before another character, as in "/=", is left to readOperator().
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
        // Commas between declared names are taken by readDeclarator() and do not get here. "int a
        // = 1, b;" is refused, since the "=" has already ended the list of names.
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
        // A brace opens a scope within the same construct, without a nested compile();
        // closeScope() finds its partner by the scope depth.
        if (!isStatementStart(construct))
            throw ScriptError{Script_MisplacedCharacter};
        debugLog("{ in line %d PrePointer %d\n", source.line, writer.currentIndex());
        machine.enterScope();
        ++source.position;
        return;
    // Indexes and paths are read together with the name before them, so a bracket here has no
    // array in front of it.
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
        // Bytes from 0x80 on are negative as signed char, so they are logged by number like the
        // control characters.
        if (static_cast<signed char>(c) < ' ')
            debugLog("Ouch, read character %d on line %d\n", static_cast<signed char>(c), source.line);
        debugLog("ERROR: Unknown instruction in Line %d: '%c'\n", source.line, c);
    }
    // Without this step the loop in compile() would meet the same character again and again until
    // the work is used up.
    ++source.position;
}

// An operator is kept in the entry of the operand to its left, and a new entry is started for what
// follows. "a + b;" gives a with Op_Add and then b, which endStatement() marks with Op_Result.
// Precedence is not dealt with here.
void ScriptCompiler::readOperator(Construct& construct) {
    const std::string_view rest = source.text.substr(source.position);
    const bool hasOperand = writer.current().kind != PreCode::Empty;
    // A prefix gets an entry of its own ahead of its operand, so "-!x" makes two prefix entries
    // and then x.
    const auto readPrefix = [&](size_t length, uint8_t opcode, const char* trace) {
        debugLog(trace);
        source.position += static_cast<int>(length);
        writer.current().kind = PreCode::Prefix;
        writer.current().opcode = opcode;
        writer.startEntry();
    };

    // Has to come before the table, which would take the first "+" of "a++" as an addition and
    // then miss an operand for the second.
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
    // "-=" and "!=" without an operand are passed on to the table, where they are reported as
    // such.
    if (!hasOperand && !rest.substr(1).starts_with('=') && (rest[0] == '-' || rest[0] == '!')) {
        readPrefix(1, rest[0] == '-' ? Op_Negate : Op_Not, rest[0] == '-' ? "Negative!\n" : "Not!\n");
        return;
    }
    // "a <= b" matches "<=" before "<" and moves on by 2. In "a <<= b" the "<<" matches first, and
    // the "=" then fails for want of an operand.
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
    // When the text has ended, the loops outside stop as well and the enclosing block drops the
    // statement, so the operand can stay unset.
    if (!compile(Mode::Parenthesis, {&value, 1}))
        return;
    PreCode& operand = writer.current();
    // The inner entries are written by now; the current entry is the outer one and stands for the
    // register that holds the value.
    operand.kind = value.type == ScriptResult::Int ? PreCode::IntRegister : PreCode::FloatRegister;
    operand.valueRegister = static_cast<uint8_t>(value.valueRegister);
}

void ScriptCompiler::endStatement(Construct& construct) {
    if (!construct.isBlock())
        throw ScriptError{Script_MisplacedCharacter};
    ++source.position;
    // A function body is compiled with a result wanted, so there even a bare ";" is written as a
    // statement.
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
    // In a body "{ a = 1; b = 2; }" the depth is above scopeDepth at both semicolons, which leaves
    // the closing to closeScope(). Without braces the first ";" closes the body.
    construct.closed = construct.mode == Mode::Statement && machine.getScopeDepth() == construct.scopeDepth;
}

/// One value of an argument list or an initialiser.
void ScriptCompiler::endValue(Construct& construct) {
    // The closing sign ends a value just as a comma does: "(1, 2)" counts 1 at the comma and 2 at
    // the ")". For the same reason "{1, 2, }" is refused, as nothing stands behind its last comma.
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
    // The values of a list are written together here, from firstEntry on, and not at their commas.
    writer.write(construct.firstEntry, construct.results);
    ++source.position;
    construct.closed = true;
}

void ScriptCompiler::closeScope(Construct& construct) {
    // A scope can stay open from one section to a later one.
    const int outermost = construct.mode == Mode::Section ? 0 : construct.scopeDepth;
    // The statement before the brace must be complete, so "{ a = 1 }" is refused for its missing
    // semicolon.
    if (!isStatementStart(construct))
        throw ScriptError{Script_MisplacedCharacter};
    if (machine.getScopeDepth() <= outermost)
        throw ScriptError{Script_SurplusBrace};
    debugLog("closing scope... line %d\n", source.line);
    machine.leaveScope();
    ++source.position;
    construct.statementCode = writer.codeIndex();
    // A body begun at depth 1 goes to 2 at its "{" and is closed when this brings it back to 1. An
    // inner "}" that goes from 3 to 2 leaves it open.
    construct.closed = construct.mode == Mode::Statement && machine.getScopeDepth() == construct.scopeDepth;
}
