/*
 * Looks up functions by name, first among the built-in ones and then among those that scripts have
 * added, and owns the added symbols and keywords until they are removed.
 */
#include "script/KeyWordMan.h"

#include "foundation/Log.h"
#include "script/BuiltIns.h"

#include <algorithm>

KeyWordMan::KeyWordMan() {
    items.symbols.push_back(std::make_unique<AM_Symbol>("main", 0));
}

KeyWordMan::~KeyWordMan() = default;

const AM_FunctionEntry* KeyWordMan::findFunction(std::string_view name) {
    AM_STD::debugLog("searching function '%s'\n", std::string(name));
    for (const AM_FunctionEntry& entry : getBuiltInFunctions())
        if (name == entry.name)
            return &entry;
    const auto& symbols = items.symbols;
    // From the back, so that the latest definition wins. The name is cut as AM_Symbol cuts it, or
    // longer ones would never match.
    const auto hit = std::find_if(symbols.rbegin(), symbols.rend(), [&](const auto& symbol) {
        return symbol->name == name.substr(0, AM_Symbol::maxName);
    });
    if (hit == symbols.rend()) {
        AM_STD::debugLog("Not found... returning NULL\n");
        return nullptr;
    }
    const AM_Symbol& symbol = **hit;
    AM_STD::debugLog("found Symbol '%s'\n", symbol.name);
    // The text pointers belong to the symbol and end with it.
    functionEntry = {symbol.name.c_str(), symbol.signature.c_str(), nullptr, &symbol};
    return &functionEntry;
}

void KeyWordMan::addKeyword(std::unique_ptr<AMM_ObjectAccessor> object) {
    items.keywords.push_back(std::move(object));
}

void KeyWordMan::addSymbol(std::unique_ptr<AM_Symbol> symbol) {
    items.symbols.push_back(std::move(symbol));
}

// Relies on ascending code indexes: with 0, 12 and 40, index 12 removes only 40.
void KeyWordMan::removeSymbols(int codeIndex) {
    while (!items.symbols.empty() && items.symbols.back()->value > codeIndex)
        items.symbols.pop_back();
}

void KeyWordMan::clear() {
    items = {};
}
