#pragma once

#include "model/Object.h"

#include <string>
#include <vector>

class AM_EngineServices;

/// Which parameter hosts see in which slot, and under which name. A file in the product's support folder can place and
/// rename parameters, a line each; the rest fills the free slots in its own order:
///     0:VCF0:Cutoff "Filter Cutoff"
/// One table serves all instances of a product.
class CustomParamTable final : public AM_Object {
public:
    const char* getName() const override { return "CustomParamTable"; }

    void init(AM_EngineServices& engine);
    void load(AM_EngineServices& engine);

    /// -1 for an empty slot.
    int getInternalIDFromPublished(int slot) const;
    std::string getNameFromPublished(int slot) const;
    int getCount() const { return static_cast<int>(entries.size()); }

private:
    /// An automatable parameter, in automation order.
    struct Entry {
        int parameter;
        int slot = -1;
        std::string displayName;
    };

    bool isInRange(int slot) const;
    void readFile(AM_EngineServices& engine);
    void readLine(AM_EngineServices& engine, const char* line, int& previousSlot);
    void place(int entry, int slot);

    std::vector<Entry> entries;
    std::vector<int> entryOfSlot; // -1: free
};
