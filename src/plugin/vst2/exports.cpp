/*
 * Creates the VST 2.4 effect for a host that reports a version, and gives out the build number.
 * When construction throws, the host gets null.
 */
#include "foundation/LogExceptions.h"
#include "parameters/ParaMan.h"
#include "plugin/vst2/VST_Edit.h"

#define EXPORT extern "C" __attribute__((visibility("default")))

/// Where a VST 2.4 host comes in.
EXPORT AEffect* VSTPluginMain(audioMasterCallback host) {
    if (!host || !host(nullptr, vst2::toHost::version, 0, 0, nullptr, 0))
        return nullptr;
    AEffect* effect = nullptr;
    AM_STD::logExceptions([&] { effect = (new AM_VST_Edit(host))->getAeffect(); });
    return effect;
}

EXPORT int getBuildNo() {
    return k_BuildRevision;
}
