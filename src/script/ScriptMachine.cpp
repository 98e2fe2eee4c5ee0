/*
 * Compiles the sections of a script and runs each one at once, on one set of float registers and
 * one of int registers. run charges for the section, runSection has a ScriptCompiler append code
 * behind that of earlier sections, and execute goes through the new part in chains, each reaching
 * to the next end of line or return. Variables are declared by name but addressed by slot when the
 * code runs. A work budget, a chain count and a limit on call depth stop endless scripts. Machines
 * on one KeyWordMan nest, the inner one borrowing it until its destructor gives it back.
 */
#include "script/ScriptMachine.h"

#include "foundation/Log.h"
#include "script/Compiler.h"
#include "script/ScriptMath.h"

#include <algorithm>
#include <utility>

using AM_STD::debugLog;

// If another machine is already using keyWords, this one sets that machine's items aside, starts
// with none, and draws on the same work budget, so nesting wins a script no extra work. Nested
// machines must go in the reverse order of their creation.
AM_ScriptMachine::AM_ScriptMachine(KeyWordMan& keyWords, int64_t work)
    : keyWords(keyWords), ownWork(work), outer(std::exchange(keyWords.machine, this)) {
    if (outer) {
        outerItems = std::exchange(keyWords.items, {});
        workLeft = outer->workLeft;
    }
}

AM_ScriptMachine::~AM_ScriptMachine() {
    if (AM_STD::logIsHeard)
        logVariables();
    // Must come before the outer items return, or it would wipe those instead of this machine's
    // own.
    keyWords.clear();
    keyWords.machine = outer;
    if (outer)
        keyWords.items = std::move(outerItems);
}

// Variables

AM_Variable* AM_ScriptMachine::find(std::string_view name) {
    if (name.empty() || name.size() > buckets.size())
        return nullptr;
    // Buckets are sorted by name length: "Pan" is looked up in buckets[2] alone. A name that is
    // empty or longer than the number of buckets can't exist.
    const Bucket& bucket = buckets[name.size() - 1];
    const auto hit =
        std::find_if(bucket.rbegin(), bucket.rend(), [&](const auto& entry) { return entry->name == name; });
    return hit == bucket.rend() ? nullptr : hit->get();
}

// kind comes in as Float or Int, and a length above 0 turns it into the array kind: Int, 1, plus
// FloatArray, 2, is IntArray, 3. Repeating a declaration exactly returns the existing variable
// with its value; any difference in kind, length or attribute gives null.
AM_Variable* AM_ScriptMachine::declare(std::string_view name, int kind, int length, int attribute) {
    const std::string text(name);
    if (length > 0)
        kind += AM_Variable::FloatArray;
    if (AM_Variable* known = find(name)) {
        if (known->kind == kind && known->length == length && known->attribute == attribute)
            return known;
        debugLog("ERROR can't redeclare variable %s\n", text);
        return nullptr;
    }
    if (name.empty() || name.size() > buckets.size() || kind < 0 || kind > AM_Variable::IntArray) {
        debugLog("ERROR can't create variable %s of type %d\n", text, kind);
        return nullptr;
    }

    constexpr const char* kindNames[] = {"float", "int", "float array", "int array"};
    const bool isArray = kind >= AM_Variable::FloatArray;
    // A reference into counts, advanced only by slot++ below, when every check has passed; a
    // refused variable uses up no slot.
    int& slot = counts[kind];
    if (slot >= (isArray ? numArrays : numScalars)) {
        debugLog("OUT OF MEMORY ERROR: can't create %s %s\n", kindNames[kind], text);
        return nullptr;
    }
    if (length > elementsLeft) {
        debugLog("OUT OF MEMORY ERROR: can't create %s %s[ %d ]\n", kindNames[kind], text, length);
        return nullptr;
    }
    // One allowance of elements is shared by all arrays of both types.
    elementsLeft -= length;
    if (kind == AM_Variable::FloatArray)
        floatArrays[slot].resize(length);
    if (kind == AM_Variable::IntArray)
        intArrays[slot].resize(length);
    Bucket& bucket = buckets[name.size() - 1];
    bucket.push_back(std::make_unique<AM_Variable>(AM_Variable{text, slot++, kind, length, attribute, 0}));
    return bucket.back().get();
}

void AM_ScriptMachine::enterScope() {
    ++scopeDepth;
}

// Scopes end while compiling, before the code has run, so only the name disappears. The variable
// moves to retired and its slot isn't given back, because compiled code still uses that slot,
// functions point to their parameters, and logVariables prints the final values.
void AM_ScriptMachine::leaveScope() {
    for (Bucket& bucket : buckets)
        while (!bucket.empty() && bucket.back()->level == scopeDepth) {
            retired.push_back(std::move(bucket.back()));
            bucket.pop_back();
        }
    --scopeDepth;
}

void AM_ScriptMachine::logVariables() const {
    const auto logVariable = [&](const AM_Variable& variable) {
        const size_t slot = variable.slot;
        switch (variable.kind) {
        case AM_Variable::Float:
            debugLog("%s = %.2f\n", variable.name, floatValues[slot]);
            break;
        case AM_Variable::Int:
            debugLog("%s = %d\n", variable.name, intValues[slot]);
            break;
        case AM_Variable::FloatArray:
            for (int k = 0; k < variable.length; ++k)
                debugLog("%s[  %d ] = %f\n", variable.name, k, floatArrays[slot][k]);
            break;
        case AM_Variable::IntArray:
            for (int k = 0; k < variable.length; ++k)
                debugLog("%s[  %d ] = %d\n", variable.name, k, intArrays[slot][k]);
            break;
        }
    };
    for (const Bucket& bucket : buckets)
        std::for_each(bucket.rbegin(), bucket.rend(), [&](const auto& variable) { logVariable(*variable); });
    std::for_each(retired.rbegin(), retired.rend(), [&](const auto& variable) { logVariable(*variable); });
}

// Sections

int AM_ScriptMachine::run(std::string_view text, int firstLine) {
    ScriptText section{text, 0, firstLine};
    line = firstLine;
    if (!charge(sectionWork))
        refuse(section, Script_WorkUsedUp);
    else
        runSection(section);
    line = section.line;
    return section.atEnd() ? section.position - 1 : section.position;
}

void AM_ScriptMachine::runSection(ScriptText& section) {
    // Code of earlier sections stays in front, where functions defined there can still be called;
    // only what comes from here on is executed.
    const int begin = static_cast<int>(code.size());
    const int depth = scopeDepth;
    ScriptCompiler compiler(*this, section);
    try {
        section = compiler.compileSection();
    } catch (const ScriptError& error) {
        refuse(section, error.code);
        // A ScriptError thrown inside a for skips its leaveScope, so the scopes opened since the
        // start are closed here.
        while (scopeDepth > depth)
            leaveScope();
        return;
    }
    // runChain doesn't compare the position with the end of the code, so the last chain needs this
    // stop. It is also where a branch to just behind the compiled code lands.
    code.emplace_back().opcode = Op_EndOfLine;
    code.back().integer = section.line;
    logCode(begin);
    execute(begin);
}

/// Reading goes on behind the section, so that the rest of the script isn't taken for lines of the preset.
void AM_ScriptMachine::refuse(ScriptText& section, int code) {
    debugLog("Error in Line %d: Code %d\n", line, code);
    section.skipSection();
}

void AM_ScriptMachine::logCode(int begin) const {
    if (!AM_STD::logIsHeard)
        return;
    for (int k = begin; k < static_cast<int>(code.size()); ++k) {
        const ByteCode& instruction = code[k];
        const std::string& name = getOpcodeInfo(instruction.opcode).name;
        // Branches show their distance and, in brackets, their target: at 12 with distance 5 it
        // prints 5 (17).
        if (instruction.opcode == Op_EndOfLine)
            debugLog("%d:\t eol\n", k);
        else if (instruction.opcode >= Op_Branch && instruction.opcode <= Op_BranchFalse)
            debugLog("%d:\t %s %d (%d)\n", k, name, instruction.integer, k + instruction.integer);
        else
            debugLog("%d:\t %d %s %d\n", k, instruction.value, name, instruction.second);
    }
}

void AM_ScriptMachine::execute(int begin) {
    const int end = static_cast<int>(code.size());
    chains = 0;
    callDepth = 0;
    // runChain stays on the instruction that ended the chain, and ++position steps over it. When
    // the budget runs out in the middle of a chain there is no such end, which is why the loop has
    // to break then.
    for (position = begin; position < end; ++position) {
        runChain();
        if (!countChain("stopped machine after 100000 instruction chains\n"))
            break;
        if (*workLeft < 0) {
            debugLog("stopped machine: the scripts of this text have done all the work they may\n");
            break;
        }
    }
}

/// Counts a chain that has run. False, with the message logged, when it was one too many.
bool AM_ScriptMachine::countChain(const char* message) {
    if (++chains <= maxChains)
        return true;
    debugLog(message);
    return false;
}

/// Runs instructions up to the next end of a line or of a function, where the position stays.
void AM_ScriptMachine::runChain() {
    using namespace ScriptMath;
    // The budget is charged before the instruction runs, so with 3 left exactly three more run.
    // The position then stays on the one that was refused.
    while (--*workLeft >= 0) {
        const ByteCode& instruction = code[position];
        const int opcode = instruction.opcode;
        // Both references are formed for every opcode, so value and second must be valid indexes
        // in both register sets, whichever type the instruction uses.
        float& f = floats[instruction.value];
        int32_t& i = ints[instruction.value];
        const float otherFloat = floats[instruction.second];
        const int32_t otherInt = ints[instruction.second];
        const uint32_t element = otherInt; // a negative one lies beyond every array

        switch (opcode) {
        case Op_EndOfLine:
        case Op_Return:
            return;
        case Op_Branch:
            // Distances count from the branch itself, and continue passes by the ++position below;
            // a branch that isn't taken therefore adds 1 on its own.
            position += instruction.integer;
            continue;
        case Op_BranchTrue:
            position += i != 0 ? instruction.integer : 1;
            continue;
        case Op_BranchFalse:
            position += i == 0 ? instruction.integer : 1;
            continue;
        case Op_Load:
            f = floatValues[instruction.integer];
            break;
        case Op_Load + 1:
            i = intValues[instruction.integer];
            break;
        case Op_LoadElement:
            // Reading beyond an array gives 0, and storing beyond it does nothing.
            f = element < floatArrays[instruction.integer].size() ? floatArrays[instruction.integer][element] : 0.0f;
            break;
        case Op_LoadElement + 1:
            i = element < intArrays[instruction.integer].size() ? intArrays[instruction.integer][element] : 0;
            break;
        case Op_LoadConstant:
            f = instruction.number;
            break;
        case Op_LoadConstant + 1:
            i = instruction.integer;
            break;
        case Op_LoadObject:
        case Op_LoadObject + 1:
        case Op_StoreObject:
        case Op_StoreObject + 1:
            accessProperty(instruction);
            break;
        case Op_Store:
            floatValues[instruction.integer] = f;
            break;
        case Op_Store + 1:
            intValues[instruction.integer] = i;
            break;
        case Op_StoreElement:
            if (element < floatArrays[instruction.integer].size())
                floatArrays[instruction.integer][element] = f;
            break;
        case Op_StoreElement + 1:
            if (element < intArrays[instruction.integer].size())
                intArrays[instruction.integer][element] = i;
            break;
        case Op_PreIncrement:
        case Op_PreDecrement:
        case Op_Negate:
        case Op_Not:
        case Op_Complement:
        case Op_PostIncrement:
        case Op_PostDecrement:
            f = applyUnary(opcode, f);
            break;
        case Op_PreIncrement + 1:
        case Op_PreDecrement + 1:
        case Op_Negate + 1:
        case Op_Not + 1:
        case Op_Complement + 1:
        case Op_PostIncrement + 1:
        case Op_PostDecrement + 1:
            // The int form is one opcode behind the float form, so applyUnary sees the same number
            // for both types.
            i = applyUnary(opcode - 1, i);
            break;
        case Op_MoveFloatFloat:
        case Op_Assign:
            f = otherFloat;
            break;
        case Op_MoveIntInt:
        case Op_Assign + 1:
            // Above 2 to the power of 24 this rounds: 16777217 arrives as 16777216.
            i = truncate(static_cast<float>(otherInt)); // ints travel in single precision
            break;
        case Op_MoveFloatInt:
        case Op_Assign + 2:
            f = static_cast<float>(otherInt);
            break;
        case Op_MoveIntFloat:
        case Op_Assign + 3:
            i = truncate(otherFloat);
            break;
        case Op_Call:
        case Op_Call + 1:
            if (instruction.handler) {
                *workLeft -= builtInWork;
                // The handler gets pointers to its first argument registers, and its result
                // overwrites the first one of the result's type.
                instruction.handler(&floats[instruction.value], &ints[instruction.second]);
            } else {
                callFunction(instruction);
            }
            break;
        case Op_CallMethod:
        case Op_CallMethod + 1:
            callMethod(instruction);
            break;
        default:
            applyOperator(instruction);
        }
        ++position;
    }
}

/// The binary operators and their assigning forms: the right operand takes the type of the left one, and so does the
/// result.
void AM_ScriptMachine::applyOperator(const ByteCode& instruction) {
    using namespace ScriptMath;
    // For Op_AddAssign + 3, 132, the variant is (132 - 41) % 4 = 3 and the family starts at 129.
    // The assertion below holds because the four postfix opcodes between the plain and the
    // assigning families keep the step of four. Only the register changes here; writing the
    // variable takes a store instruction.
    const int variant = (instruction.opcode - Op_Multiply) % 4;
    static_assert((Op_AddAssign - Op_Multiply) % 4 == 0);
    const int family = getPlainOperator(instruction.opcode - variant);
    float& f = floats[instruction.value];
    int32_t& i = ints[instruction.value];
    const float otherFloat = floats[instruction.second];
    const int32_t otherInt = ints[instruction.second];
    switch (variant) {
    case 0:
        f = applyBinary(family, f, otherFloat);
        break;
    case 1:
        i = applyBinary(family, i, otherInt);
        break;
    case 2:
        f = applyBinary(family, f, static_cast<float>(otherInt));
        break;
    case 3:
        // The right side is truncated before the operation, so an int 7 times 2.9 is 7 * 2 = 14.
        i = applyBinary(family, i, truncate(otherFloat));
        break;
    }
}

// Repeated before each use, since the registers can hold other values in the next pass of a loop.
// Components without a register keep the index they have.
void AM_ScriptMachine::readIndexes(AMM_ObjectAccessor& object) const {
    for (size_t k = 0; k < object.indexes.size(); ++k)
        if (object.indexRegisters[k] != AMM_ObjectAccessor::noRegister)
            object.indexes[k] = ints[object.indexRegisters[k]];
}

void AM_ScriptMachine::accessProperty(const ByteCode& instruction) {
    AMM_ObjectProperty& property = *instruction.property;
    readIndexes(property);
    switch (instruction.opcode) {
    case Op_LoadObject:
        *workLeft -= readWork;
        floats[instruction.value] = property.getFloat();
        break;
    case Op_LoadObject + 1:
        *workLeft -= readWork;
        ints[instruction.value] = property.getInt();
        break;
    case Op_StoreObject:
        *workLeft -= writeWork;
        property.setFloat(floats[instruction.value]);
        break;
    case Op_StoreObject + 1:
        *workLeft -= writeWork;
        property.setInt(ints[instruction.value]);
        break;
    }
}

/// While it lives, the variables that a function's parameters are hold the arguments of a call.
class AM_ScriptMachine::ArgumentScope {
public:
    // Floats and ints are counted separately: with signature "FFIF", value 2 and second 1, the
    // arguments come from floats[2], ints[1] and floats[3]. The old values are kept per call,
    // which lets a function call itself without losing its parameters.
    ArgumentScope(AM_ScriptMachine& machine, const ByteCode& call) : machine(machine), symbol(*call.symbol) {
        size_t nextFloat = call.value;
        size_t nextInt = call.second;
        for (size_t k = 0; k < symbol.parameters.size(); ++k) {
            if (isInt(k))
                intsBefore[k] = std::exchange(machine.intValues[getSlot(k)], machine.ints[nextInt++]);
            else
                floatsBefore[k] = std::exchange(machine.floatValues[getSlot(k)], machine.floats[nextFloat++]);
        }
    }
    ~ArgumentScope() {
        // If a variable holding 5 is bound twice, to 1 and then 2, the saved values are 5 and 1;
        // going backwards restores 1 first and 5 last.
        for (size_t k = symbol.parameters.size(); k-- > 0;) { // backwards: two parameters can be one variable
            if (isInt(k))
                machine.intValues[getSlot(k)] = intsBefore[k];
            else
                machine.floatValues[getSlot(k)] = floatsBefore[k];
        }
    }
    ArgumentScope(const ArgumentScope&) = delete;
    ArgumentScope& operator=(const ArgumentScope&) = delete;

private:
    // The letter at 0 is the result, so parameter k has the letter k + 1.
    bool isInt(size_t parameter) const { return symbol.signature[parameter + 1] == 'I'; }
    size_t getSlot(size_t parameter) const { return symbol.parameters[parameter]->slot; }

    AM_ScriptMachine& machine;
    const AM_Symbol& symbol;
    // Each parameter fills its place in just one of the two arrays, and the destructor picks the
    // same one by isInt.
    std::array<float, ScriptCompiler::maxParameters> floatsBefore;
    std::array<int32_t, ScriptCompiler::maxParameters> intsBefore;
};

/// The registers below those of the arguments belong to the caller and keep their values.
void AM_ScriptMachine::callFunction(const ByteCode& call) {
    constexpr const char* tooMany = "returning from function after 100000 instruction chains\n";
    // Once a limit has been passed, calls return at once, so that nested calls unwind instead of
    // starting new work.
    if (chains > maxChains || *workLeft < 0)
        return;
    if (callDepth >= maxCallDepth) { // as endless as a loop
        // Puts the count at its limit, so that countChain fails here and again in each caller,
        // which ends the whole run.
        chains = maxChains;
        countChain(tooMany);
        return;
    }
    ++callDepth;
    *workLeft -= builtInWork + call.value + call.second;
    const AM_Symbol& symbol = *call.symbol;
    const int returnPosition = position;
    // A function uses the registers from 0 upwards and can overwrite its caller's, so both sets
    // are copied in full. Values above the arguments aren't restored.
    const auto floatsBefore = floats;
    const auto intsBefore = ints;
    {
        const ArgumentScope arguments(*this, call);
        // The condition covers a function that begins with its return. The test inside is needed
        // too, as ++position would otherwise step past the return on which runChain stopped.
        for (position = symbol.value; code[position].opcode != Op_Return; ++position) {
            runChain();
            if (!countChain(tooMany) || *workLeft < 0 || code[position].opcode == Op_Return)
                break;
        }
    }
    // The result must move before the caller's registers come back: with call.value 3, floats[0]
    // goes to floats[3], and then floats[0] to floats[2] are restored. The other order would lose
    // it.
    if (symbol.signature[0] == 'I')
        ints[call.second] = ints[0];
    else
        floats[call.value] = floats[0];
    std::copy_n(floatsBefore.begin(), call.value, floats.begin());
    std::copy_n(intsBefore.begin(), call.second, ints.begin());
    position = returnPosition;
    --callDepth;
}

void AM_ScriptMachine::callMethod(const ByteCode& call) {
    AM_AudioObjectMethod& method = *call.method;
    readIndexes(method);
    size_t nextFloat = call.value;
    size_t nextInt = call.second;
    // signature[0] is the result, so argument k - 1 belongs to letter k. Letters other than 'F'
    // take an int register, also 'f' and 'i', for which the int is the slot of the array. The
    // signature may have at most 17 letters, as arguments has 16 places.
    for (size_t k = 1; k < method.signature.size(); ++k) {
        if (method.signature[k] == 'F')
            method.arguments[k - 1].number = floats[nextFloat++];
        else
            method.arguments[k - 1].integer = ints[nextInt++];
    }
    debugLog("exectuting inst_objectFunc f: %d, i: %d, mode = '%c'\n", call.value, call.second, method.signature[0]);
    *workLeft -= writeWork;
    // The result lands in the first argument register of its type, where the code after the call
    // expects it, as with a function.
    if (method.signature[0] == 'I')
        ints[call.second] = method.callInt();
    else
        floats[call.value] = method.callFloat();
}
