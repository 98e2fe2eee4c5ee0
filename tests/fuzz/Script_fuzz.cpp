#include "script/ScriptMachine.h"
#include "support/FakeKeyWords.h"

#include <cstdlib>

/// Reads the input as the script sections of a preset text, one behind the other.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    FakeKeyWords keyWords;
    AM_ScriptMachine machine(keyWords, 100'000);
    for (size_t position = 0; position < size && data[position];) {
        const int last = machine.run(text.substr(position), 1);
        const size_t next = position + last + 1;
        if (next <= position || next > size)
            std::abort(); // the reader would hang, or read on behind the text
        position = next;
    }
    return 0;
}
