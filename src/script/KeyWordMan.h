#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class AM_AudioObject;
class AM_ScriptMachine;

/// One declared name of a script.
struct AM_Variable {
    enum Kind { Float, Int, FloatArray, IntArray };

    std::string name; // at most 31 characters
    int slot = 0;     // in the machine's store of its kind
    int kind = Float;
    int length = 0; // elements of an array, 0 for a scalar
    int attribute = 0;
    int level = 0; // scope depth of its latest declaration
};

/// A function that a script defines.
struct AM_Symbol {
    static constexpr size_t maxName = 63;

    AM_Symbol(std::string_view name, int value) : value(value), name(name.substr(0, maxName)) {}

    int value; // code index of its first instruction
    std::string name;
    std::string signature;                // result, then parameters: 'F' float, 'I' int
    std::vector<AM_Variable*> parameters; // owned by the machine
};

/// How the compiler calls a function, built in or defined by a script.
struct AM_FunctionEntry {
    /// Takes its arguments from the registers in order, and leaves its result in the first of its type.
    using Handler = void (*)(float* floats, int32_t* ints);

    const char* name = nullptr;
    const char* signature = ""; // letters as in AM_Symbol
    Handler handler = nullptr;  // null for a script's function
    const AM_Symbol* symbol = nullptr;
};

/// What a dotted name in a script stands for. The machine sets the indexes just before each use: a
/// component written with an index, as in "Voice[2].Pan", has it at its position in the name.
class AMM_ObjectAccessor {
public:
    static constexpr int maxComponents = 8;
    static constexpr uint8_t noRegister = 0xFF;

    AMM_ObjectAccessor() { indexRegisters.fill(noRegister); }
    virtual ~AMM_ObjectAccessor() = default;

    std::array<int32_t, maxComponents> indexes = {};
    std::array<uint8_t, maxComponents> indexRegisters; // written by the compiler
};

/// A value that scripts read and, if it allows, write.
class AMM_ObjectProperty : public AMM_ObjectAccessor {
public:
    enum ValueType : uint8_t { Float, Int };

    virtual int getInt() = 0;
    virtual float getFloat() = 0;
    virtual void setInt(int value) = 0;
    virtual void setFloat(float value) = 0;
    virtual void* resolve() = 0; // the record or module behind it at present, null for none

    ValueType valueType = Float; // by which of the two the machine reads and writes it
};

/// An operation of one or several modules that scripts call.
class AM_AudioObjectMethod : public AMM_ObjectAccessor {
public:
    union Argument {
        float number;
        int32_t integer; // for an array its slot in the machine
    };

    virtual int callInt() = 0;
    virtual float callFloat() = 0;

    std::string signature; // result 'F' or 'I', then 'F', 'I', 'f' (float array), 'i' (int array)
    std::array<Argument, 16> arguments = {};
    std::vector<AM_AudioObject*> modules; // at most 8
};

/// What scripts know by name beside their own variables: functions, and the properties and methods
/// that a derived manager offers under dotted names.
class KeyWordMan {
public:
    KeyWordMan();
    virtual ~KeyWordMan();
    KeyWordMan(const KeyWordMan&) = delete;
    KeyWordMan& operator=(const KeyWordMan&) = delete;

    /// Null when there is none. An answer for a script's function holds until the next call.
    virtual const AM_FunctionEntry* findFunction(std::string_view name);
    /// name: components joined by dots; one with an index ends in "@". Each answer is a new object, owned by
    /// this manager until clear; null when nothing has that name.
    virtual AMM_ObjectProperty* getObjectAccessor(const std::string& name) { return nullptr; }
    virtual AM_AudioObjectMethod* getObjectArray(const std::string& name) { return nullptr; }
    virtual void addKeyword(std::unique_ptr<AMM_ObjectAccessor> object);
    virtual void addSymbol(std::unique_ptr<AM_Symbol> symbol);
    virtual void clear(); // forgets everything that scripts have added

    /// The reader's position in the text that holds the script.
    virtual int getTextPosition() = 0;
    virtual void setTextPosition(int position) = 0;

    // Access by name, without a script
    virtual bool getValue(const std::string& name, float& value) = 0;
    virtual bool setValue(const std::string& name, float value) = 0;
    virtual int callMethod(const std::string& name, std::span<const float> arguments) { return 0; }

    virtual void setContext(void* reference) { items.context = reference; }
    virtual void* getContext() { return items.context; }

    /// Forgets the functions whose code begins behind that index.
    void removeSymbols(int codeIndex);

protected:
    std::array<std::string, AMM_ObjectAccessor::maxComponents> nameParts; // of the dotted name looked up last

private:
    friend class AM_ScriptMachine;
    friend class ScriptCompiler;

    /// What the scripts of one text have added. The latest stands last and is found first.
    struct ScriptItems {
        std::vector<std::unique_ptr<AMM_ObjectAccessor>> keywords;
        std::vector<std::unique_ptr<AM_Symbol>> symbols;
        void* context = nullptr;
    };

    ScriptItems items;
    AM_FunctionEntry functionEntry;
    AM_ScriptMachine* machine = nullptr; // the one that works with this manager now
};
