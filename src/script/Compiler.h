#pragma once

#include "script/CodeWriter.h"
#include "script/ScriptText.h"

#include <span>
#include <string>

/// Turns one script section into instructions, in one pass over its text. One routine reads all constructs and calls
/// itself for those inside others.
class ScriptCompiler {
public:
    static constexpr size_t maxParameters = 15;

    ScriptCompiler(AM_ScriptMachine& machine, const ScriptText& section)
        : machine(machine), writer(machine), source(section) {}

    /// Answers where the section ends: at the '>' of its "?>", or with the text, which drops the statement that it cuts
    /// off. Throws a ScriptError when the section is refused.
    ScriptText compileSection();

private:
    static constexpr int maxDepth = 128; // constructs inside each other
    static constexpr size_t maxWord = 127;
    static constexpr size_t maxPath = 255;
    static constexpr int maxStep = 64;        // characters
    static constexpr int constructWork = 300; // most of it when an error leaves the construct
    static constexpr int tokenWork = 10;
    static constexpr int wordWork = 500;
    static constexpr int lookupWork = 2000;

    enum class Mode { Section, Statement, Index, Parenthesis, Initialiser, Arguments };
    enum DeclaredType { None = -1, Float, Int, String };

    /// What is known of the construct being read.
    struct Construct {
        Mode mode;
        std::span<ScriptResult> results;
        int firstEntry;
        int scopeDepth;
        int statementCode;     // where the code of the current statement begins
        std::string word = {}; // unknown words run together until they mean something
        int declared = None;
        int values = 0;
        bool elseAllowed = false;
        int conditionRegister = 0; // of the last if statement
        bool closed = false;

        bool isBlock() const { return mode == Mode::Section || mode == Mode::Statement; }
    };

    /// False when the text ended before the construct did.
    bool compile(Mode mode, std::span<ScriptResult> results, int* numValues = nullptr);
    void charge(int work);
    void dropStatement(const Construct& construct);
    void statementEnded(Construct& construct);

    void readToken(Construct& construct);
    void readNumber(Construct& construct);
    void readWord(Construct& construct);
    std::string takeWord();
    static int getType(std::string_view word);
    bool isStatementStart(const Construct& construct) const;

    bool isObjectPath();
    void readObjectPath(Construct& construct);
    void readVariable(Construct& construct, const AM_Variable& variable);
    bool readIndex(int& indexRegister);
    void readDeclarator(Construct& construct);
    AM_Variable& declare(const std::string& name, int type, int length);
    void readInitialiser(const AM_Variable& array);

    bool readKeyword(Construct& construct);
    void openCondition();
    void readIf(Construct& construct);
    void readElse(Construct& construct);
    void readFor(Construct& construct);
    bool readLoop(Construct& construct);
    bool takeStep(std::string& step);
    void readBreak(Construct& construct);
    void readReturn(Construct& construct);

    const AM_FunctionEntry* findFunction(const std::string& name);
    void readFunction(Construct& construct);
    bool readParameters(AM_Symbol& symbol);
    void readCall(std::string_view signature, ByteCode call);

    void readPunctuation(Construct& construct);
    void readOperator(Construct& construct);
    void readParenthesis();
    void endStatement(Construct& construct);
    void endValue(Construct& construct);
    void closeConstruct(Construct& construct);
    void closeScope(Construct& construct);

    AM_ScriptMachine& machine;
    CodeWriter writer;
    ScriptText source;
    int depth = 0;
    bool inFunction = false;
    bool inLoop = false;
    bool functionDefined = false;
};
