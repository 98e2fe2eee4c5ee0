#include "foundation/Log.h"
#include "parameters/ParaMan.h"
#include "plugin/vst2/VST_Edit.h"

#define EXPORT extern "C" __attribute__((visibility("default")))

/// Where a VST 2.4 host comes in.
EXPORT AEffect* VSTPluginMain(audioMasterCallback host) {
    if (!host || !host(nullptr, vst2::toHost::version, 0, 0, nullptr, 0))
        return nullptr;
    try {
        return (new AM_VST_Edit(host))->getAeffect();
    } catch (const std::exception& error) {
        AM_STD::debugLog("%s", error.what());
    } catch (const char* text) {
        AM_STD::debugLog("%s", text);
    } catch (...) {
    }
    return nullptr;
}

EXPORT int getBuildNo() {
    return k_BuildRevision;
}
