/*
 * Compiles the keyword statements return, else, if, for and break into byte code, with nested
 * compile calls for the conditions and bodies. readKeyword picks the reader by the word just read;
 * that reader takes the rest of its statement from source and closes it with statementEnded. A
 * forward branch is emitted before its target is known and gets its distance later from
 * endBranchHere. An if and a later else are tied together by elseAllowed and conditionRegister in
 * the construct, a for and its breaks by inLoop and the openBreak flags.
 */
#include "script/Compiler.h"

#include "foundation/Log.h"

#include <utility>

using AM_STD::debugLog;

// False means that the word is no keyword, and the construct is then unchanged. True also comes
// back when the reader had to stop early.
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
            // This only chooses the error code: behind ++ or --, which work in place, it is
            // Script_KeywordAfterPrefix, while a -, ! or ~ counts like any other entry.
            const int previous = writer.currentIndex() - 1;
            const bool afterStep = previous >= 0 && writer.entry(previous).kind == PreCode::Prefix &&
                                   getOpcodeInfo(writer.entry(previous).opcode).access == Access_InPlace;
            throw ScriptError{afterStep ? Script_KeywordAfterPrefix : Script_KeywordAfterEntry};
        }
        construct.word.clear();
        // Has to come before the reader, because readIf sets elseAllowed again and readElse tests
        // it. A for or a break cuts off an earlier if; a return or an else leaves it open.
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
    // The body may have used the condition's register for other values, so the path through it
    // loads 1 afresh. The false path jumps over this instruction and arrives with the 0 that made
    // it branch.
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
    // Jumps over the else body when the register isn't 0, that is, when the body of the if has
    // run.
    const int branch = writer.codeIndex();
    writer.emit(Op_BranchTrue, construct.conditionRegister);
    compile(Mode::Statement, construct.results);
    writer.endBranchHere(branch);
    debugLog("if taken branches else %d ByteCodes to to %d\n", writer.codeIndex() - branch, writer.codeIndex());
    statementEnded(construct);
}

void ScriptCompiler::readFor(Construct& construct) {
    openCondition();
    // The old value is put back afterwards, not false, so that a break behind an inner loop still
    // counts as inside the outer one. The scope is left even if the loop is incomplete; after a
    // ScriptError runSection leaves it.
    const bool wasInLoop = std::exchange(inLoop, true);
    machine.enterScope();
    const bool complete = readLoop(construct);
    machine.leaveScope();
    inLoop = wasInLoop;
    if (complete)
        statementEnded(construct);
}

// The code comes out in the order start, condition, BranchFalse, body, step, Branch to top.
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
        // Ends a chain in each pass, so that a loop without a condition counts towards maxChains.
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
    // The step is compiled from its own copy, so step must outlive this exchange. The real text
    // goes on behind the body once source is put back.
    const ScriptText behindLoop = std::exchange(source, {step, 0, source.line});
    compile(Mode::Statement, {});
    source = behindLoop;

    // Distances count from the branch itself: with top at 10 and this branch at 25 it is -15.
    writer.emit(Op_Branch, 0, 0, top - writer.codeIndex());
    writer.endBranchHere(branch);
    // Breaks leave to the same place as a false condition. An inner loop has already cleared the
    // flags of its own breaks, so those keep their targets.
    for (int k = branch; k < writer.codeIndex(); ++k)
        if (std::exchange(machine.code[k].openBreak, false))
            writer.endBranchHere(k);
    debugLog("Finished FOR in line %d\n", source.line);
    return true;
}

/// Up to behind the ")" of the for statement, which ends the step as a ";" does. False when the text ended.
bool ScriptCompiler::takeStep(std::string& step) {
    const int begin = source.position;
    // Only a ")" outside inner parentheses ends the step: "i = (a + 1))" gives "i = (a + 1);". A
    // step of exactly maxStep characters still passes.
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
    // The target is unknown here; the flag lets readLoop find this branch when the loop is
    // complete.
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
    // Ends the running chain, and callFunction takes it as the end of the call.
    writer.emit(Op_Return);
    statementEnded(construct);
}
