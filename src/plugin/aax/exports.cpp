#include <cstdint>

// The entry points that AAX hosts look for. None runs on Linux, so they only say that there is nothing.

static constexpr int32_t notAvailable = static_cast<int32_t>(0x80004005); // what these calls answer when they fail

#define AAX_ENTRY(name)                                                                                                \
    extern "C" __attribute__((visibility("default"))) int32_t name() {                                                 \
        return notAvailable;                                                                                           \
    }

AAX_ENTRY(ACFRegisterPlugin)
AAX_ENTRY(ACFRegisterComponent)
AAX_ENTRY(ACFGetClassFactory)
AAX_ENTRY(ACFCanUnloadNow)
AAX_ENTRY(ACFStartup)
AAX_ENTRY(ACFShutdown)
AAX_ENTRY(ACFGetSDKVersion)
