/*
 * Sets up what an editor remembers of parameters and modules, and passes requests for the engine
 * and the window's size on to its host. The engine is asked for at each use and not kept, so each
 * caller has to expect null. setupPageParameters fills the tables and has to run before they are
 * used.
 */
#include "bridge/ViewInterface.h"

#include "bridge/EditorClient.h"
#include "bridge/EditorHost.h"
#include "bridge/PresetConversion.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "nks/ControllerAssignmetChunk.h"
#include "storage/ModulePresetList.h"

using AM_STD::debugLog;

AM_View_Interface::AM_View_Interface(EditorHost& host) : host(host) {
    debugLog("CONNECTIONS_PER_PARAMETER: %d", connectionsPerParameter);
}

// Stands here because the header only declares the classes that its unique_ptr members delete.
AM_View_Interface::~AM_View_Interface() = default;

AM_AudioMan* AM_View_Interface::getAudioMan() const {
    return host.getAudioMan();
}

void AM_View_Interface::setupPageParameters(EditorClient& newViewMan) {
    viewMan = &newViewMan;
    connections.assign(getNumParameters(), {});
    shownModules.assign(getNumModules(), true);

    // A parameter that this product lacks becomes -1.
    const auto find = [this](const char* module, const char* name) {
        const AM_ParamInfo* const info = findParameter(module, name);
        return info ? info->ParamID : -1;
    };
    modUsageParams = {find("PCore", "ModU1"), find("PCore", "ModU2")};
    ledParam = find("PCore", "LED");
    pageParam = find("PCore", "PAGE");
    pagesOnParam = find("PCore", "PagesOn");
    debugLog("LEDParam %d", ledParam);
    debugLog("PAGEParam %d", pageParam);
    debugLog("PagesOn %d", pagesOnParam);
    fetchedOnce = {find("iCom", "iMSGt"), find("PCore", "updCplx")};

    countModSources();
    buildValueTexts();
}

AM_ProcessDescription AM_View_Interface::copyPluginDescription() {
    AM_AudioMan* const engine = getAudioMan();
    if (!engine)
        return {};
    const std::lock_guard guard(engine->getInstanceLock());
    // The copy is made before the guard lets go of the lock.
    return *engine->getPluginDescription();
}

void AM_View_Interface::resizeEditor(int width, int height) {
    host.resize(width, height);
}

void AM_View_Interface::setControllerSections(ControllerAssignmetChunk& chunk) {
    chunk.addPage(); // of unassigned knobs: hosts refuse a preset without any
}
