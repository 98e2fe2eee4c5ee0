#pragma once

#include "script/Opcodes.h"

#include <array>
#include <memory>
#include <string_view>
#include <vector>

struct ScriptText;

/// Compiles and runs the script sections of one preset text. Variables and functions live from the section that
/// declares them to the end of the text, and so to the end of this object.
class AM_ScriptMachine {
public:
    static constexpr int64_t maxWork = 10'000'000; // about 50 ms

    /// While a script runs, the same keyword manager can serve the machine of another text that the script loads.
    /// `work` is what all its scripts together may cost, about in instructions.
    explicit AM_ScriptMachine(KeyWordMan& keyWords, int64_t work = maxWork);
    /// Writes every variable to the log and clears the keyword manager.
    ~AM_ScriptMachine();
    AM_ScriptMachine(const AM_ScriptMachine&) = delete;
    AM_ScriptMachine& operator=(const AM_ScriptMachine&) = delete;

    /// Compiles the section that begins at the start of `text`, right behind its "<?", and runs it. `text` goes to the
    /// end of the preset. A section that doesn't compile is logged and passed over.
    /// Answers the position of the section's last character, the '>' of its "?>" or the end of the text:
    /// reading goes on one character behind it.
    int run(std::string_view text, int line);

    /// The line that the last section ended in.
    int getLine() const { return line; }

    // Variables
    AM_Variable* declare(std::string_view name, int kind, int length, int attribute = 0); // null when refused
    AM_Variable* find(std::string_view name);
    void enterScope();
    void leaveScope();
    int getScopeDepth() const { return scopeDepth; }

private:
    friend class ScriptCompiler;
    friend class CodeWriter;

    class ArgumentScope;
    using Bucket = std::vector<std::unique_ptr<AM_Variable>>;

    static constexpr int numScalars = 256; // of each kind
    static constexpr int numArrays = 16;
    static constexpr int maxElements = 1 << 20; // of all arrays together
    static constexpr int numRegisters = 128;
    static constexpr int codeSize = 32768;
    static constexpr int maxChains = 100000;
    static constexpr int maxCallDepth = 256;

    static constexpr int sectionWork = 1000;
    static constexpr int builtInWork = 10;
    static constexpr int readWork = 20;
    static constexpr int writeWork = 80;

    bool charge(int work) { return (*workLeft -= work) >= 0; }
    void runSection(ScriptText& section);
    void refuse(ScriptText& section, int code);
    void logVariables() const;
    void logCode(int begin) const;
    void execute(int begin);
    void runChain();
    bool countChain(const char* message);
    void applyOperator(const ByteCode& instruction);
    void accessProperty(const ByteCode& instruction);
    void callFunction(const ByteCode& call);
    void callMethod(const ByteCode& call);
    void readIndexes(AMM_ObjectAccessor& object) const;

    KeyWordMan& keyWords;
    int line = 0;

    // Variables by the length of their name, the latest last; a name hides nothing, so the order shows its scope
    std::array<Bucket, 31> buckets;
    Bucket retired;
    int scopeDepth = 0;
    std::array<float, numScalars> floatValues = {};
    std::array<int32_t, numScalars> intValues = {};
    std::array<std::vector<float>, numArrays> floatArrays;
    std::array<std::vector<int32_t>, numArrays> intArrays;
    int elementsLeft = maxElements;
    std::array<int, 4> counts = {}; // slots taken, by kind of variable; a closed scope gives none back

    std::vector<ByteCode> code; // of all sections
    std::array<float, numRegisters> floats = {};
    std::array<int32_t, numRegisters> ints = {};
    int position = 0; // of the instruction that runs
    int chains = 0;   // instruction chains of this run: a chain goes from one end of a line to the next
    int callDepth = 0;
    int64_t ownWork;
    int64_t* workLeft = &ownWork; // that of the outer machine, if there is one

    // The machine whose script made the keyword manager serve this one, and what that script had added
    AM_ScriptMachine* outer;
    KeyWordMan::ScriptItems outerItems;
};
