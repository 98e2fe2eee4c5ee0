/*
 * Allocates aligned blocks that carry their origin and keeps a table of the live ones.
 * trackedAlloc lays out origin text, padding, header and block in one raw allocation, then enters
 * the block in the record. trackedFree reads the header, takes the block out of the record and
 * releases the raw memory. One mutex guards the table and counters, and the report at unloading
 * lists what is left.
 */
#include "foundation/Memory.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/System.h"

#include <mutex>

namespace {

/// Directly in front of every block; the text that names its origin stands at the start of the raw block.
struct BlockHeader {
    // What platform::alignedFree needs: the start of the allocation, not the block. It also reads
    // as the origin text.
    char* raw;
    uint64_t size;
    uint32_t longLived;
};
// 24 is a multiple of 8, so a header directly before a block aligned to 8 or more is aligned
// itself.
static_assert(sizeof(BlockHeader) == 24);

// Valid only for pointers from trackedAlloc, as it reads the bytes in front of the block.
BlockHeader& headerOf(void* block) {
    return static_cast<BlockHeader*>(block)[-1];
}

// The low 32 bits, to suit %X in the log.
uint32_t shortAddress(const void* block) {
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(block));
}

/// Knows every live block. It serves the first static constructor and the last destructor, so it has neither.
class AM_MemoryRecord {
public:
    void add(void* block) {
        const std::lock_guard guard(lock);
        ++live;
        // The first allocation opens the record, and so does one after the report. `live` is left
        // out of the reset and goes on counting.
        if (!open) {
            for (void*& entry : table)
                entry = nullptr;
            cursor = entries = allocations = releases = 0;
            open = true;
        }
        ++allocations;
        // Without this exit a full table would keep the search below running forever.
        if (entries == size)
            return; // the block does without
        do
            cursor = cursor + 1 < size ? cursor + 1 : 0;
        while (table[cursor]);
        table[cursor] = block;
        ++entries;
    }

    enum class Release { recorded, unknown, afterReport };

    Release remove(void* block, int& nowLive) {
        const std::lock_guard guard(lock);
        nowLive = --live;
        if (!open)
            return Release::afterReport;
        ++releases;
        // Searches backwards from the last entry. With blocks in slots 1, 2 and 3, freeing the
        // third tests slot 3 only; the cursor stays there, so freeing the second tests 3 and then
        // 2.
        for (int tested = 0; tested < size; ++tested) {
            if (table[cursor] == block) {
                table[cursor] = nullptr;
                --entries;
                return Release::recorded;
            }
            cursor = cursor > 0 ? cursor - 1 : size - 1;
        }
        return Release::unknown;
    }

    void reportAndClose() {
        // Held while logging, so debugLog must not allocate or free tracked memory: a thread can't
        // lock a std::mutex twice.
        const std::lock_guard guard(lock);
        AM_STD::debugLog("AM_MemoryRecord closing down with %d allocations vs %d freed", allocations, releases);
        for (void* block : table)
            if (block && !headerOf(block).longLived)
                AM_STD::debugLog("awaiting %d bytes to be freed %X %s", headerOf(block).size, shortAddress(block),
                                 headerOf(block).raw);
        open = false;
    }

private:
    static constexpr int size = 10000;

    std::mutex lock;
    void* table[size] = {};
    int cursor = 0; // the entry used last: what was allocated last is mostly freed first
    int entries = 0;
    int allocations = 0;
    int releases = 0;
    int live = 0;
    bool open = false;
};

constinit AM_MemoryRecord record;

/// Runs when the library goes, after its static objects and before the log closes.
[[gnu::destructor(102)]] void reportMemory() {
    record.reportAndClose();
}

} // namespace

namespace AM_STD {

// `alignment` must be a power of two for the mask below, and at least 8 to keep the header
// aligned.
void* trackedAlloc(size_t size, size_t alignment, const char* file, int line) {
    if (size == 0) {
        debugLog("Allocating 0 bytes in %s - %d", file, line);
        return nullptr;
    }
    const char* const fileName = getFileName(file);
    char lineText[numberSize];
    const int lineLength = AM_STD::sprintf(lineText, "%d", line);
    const size_t originSize = Strlen(fileName) + lineLength + 2; // with '-' and the terminator
    // Room for the text, the header and the shift to an aligned address. The comparison below
    // keeps size + overhead from wrapping round; a size too large ends in the same assertion as a
    // failed allocation.
    const size_t overhead = originSize + 2 + 2 * alignment + sizeof(BlockHeader);
    char* const raw =
        size < SIZE_MAX - overhead ? static_cast<char*>(platform::alignedAlloc(size + overhead, alignment)) : nullptr;
    AM_ASSERT_TEXT(raw, "Out of Memory?");
    AM_STD::sprintf({raw, originSize}, "%s-%s", fileName, lineText);

    // With raw at 0x1000, 12 bytes of origin and alignment 16, the earliest address is 0x1024, the
    // block starts at 0x1030 and its header at 0x1018, clear of the text.
    const uintptr_t earliest = reinterpret_cast<uintptr_t>(raw) + originSize + sizeof(BlockHeader);
    void* const block = reinterpret_cast<void*>((earliest + alignment - 1) & ~(alignment - 1));
    headerOf(block) = {raw, size, line == -1};
    // Comes after the header is written, since a report on another thread may read the header as
    // soon as the block is listed.
    record.add(block);
    return block;
}

void trackedFree(void* block, const char* file, int line) {
    if (!block) {
        debugLog("freeing NULL in %s %d", file, line);
        return;
    }
    const BlockHeader header = headerOf(block);
    int live = 0;
    // Comes before the memory is released: the report reads the headers of listed blocks, and the
    // allocator may hand the same address to another thread at once.
    switch (record.remove(block, live)) {
    case AM_MemoryRecord::Release::recorded:
        break;
    case AM_MemoryRecord::Release::unknown:
        debugLog("free on non-existant memory block %s", file);
        break;
    case AM_MemoryRecord::Release::afterReport:
        // Long-lived blocks are expected this late, so they log only a countdown: at 200 left, not
        // at 199, then at each one below 100.
        if (!header.longLived)
            debugLog("%d late free %X - %s", live, shortAddress(block), header.raw);
        else if (live < 100 || live % 100 == 0)
            debugLog("%d alloCounter", live);
        break;
    }
    platform::alignedFree(header.raw);
}

} // namespace AM_STD
