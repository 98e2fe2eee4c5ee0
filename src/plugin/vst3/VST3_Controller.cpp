/*
 * Connects a VST 3 host with the engine and its editor view on the controller's side. initialize
 * makes an engine of its own unless one is there; an "audioPtr" message later swaps in the
 * processor's, and terminate drops everything. Edits and news of presets and latency go out
 * through the host's handler. The engine, handler, view and values share one lock, which is let go
 * before calls to the host or the view, since those may call back.
 */
#include "plugin/vst3/VST3_Controller.h"

#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "plugin/vst3/SharedEngine.h"
#include "plugin/vst3/State.h"
#include "plugin/vst3/VST3_ViewInterface.h"

#include <string_view>
#include <utility>

using namespace vst3;
using AM_STD::debugLog;

AM_VST3_Controller::AM_VST3_Controller(int32_t productCode) : productCode(productCode) {}

// For a host that releases the controller without calling terminate.
AM_VST3_Controller::~AM_VST3_Controller() {
    endView();
}

int32_t AM_VST3_Controller::initialize(FUnknown* context) {
    if (isInitialised)
        return isFalse;
    return answerHost([&] {
        debugLog("INIT VST3 Controller (orvi debug)");
        ties.setContext(context);
        // An engine may have come by message already. If not, this one answers the host's
        // questions about parameters until the processor's arrives.
        if (!getEngine()) {
            debugLog("AudioMan IS NULL IN VST3 CONTROLLER., Creating temporary.");
            setEngine(SharedEngine::create(productCode));
            ownsAudioMan = true;
            hostStates = HostStates(getEngine()->getAudioMan());
        }
        debugLog("DO WE HAVE A BYPASS? %d", getEngine()->getAudioMan().hasBypassParameter());
        // Set last: when the engine can't be made, the host gets internalError and may call
        // initialize again.
        isInitialised = true;
        return ok;
    });
}

int32_t AM_VST3_Controller::terminate() {
    debugLog("AM_VST3_Controller::terminate()");
    return answerHost([&] {
        endView();
        ties.cut();
        // What goes with them may call back.
        const std::shared_ptr<SharedEngine> lastEngine = getEngine();
        const Reference<IComponentHandler> lastHandler = getHandler();
        // Declared after lastEngine and lastHandler, so it unlocks before they let go of their
        // objects.
        const std::lock_guard guard(lock);
        engine.reset();
        handler = {};
        values.clear();
        isInitialised = ownsAudioMan = false;
        return ok;
    });
}

Reference<AM_VST3_ViewInterface> AM_VST3_Controller::getView() const {
    const std::lock_guard guard(lock);
    return view;
}

void AM_VST3_Controller::endView() {
    const Reference<AM_VST3_ViewInterface> last = getView();
    if (!last)
        return;
    debugLog("Releasing ViewInferface now.");
    // The host may hold the view for longer than this controller lives, so the view must be told
    // to leave and not just be released.
    last->leaveController();
    const std::lock_guard guard(lock);
    view = {};
}

// The engine

std::shared_ptr<SharedEngine> AM_VST3_Controller::getEngine() const {
    const std::lock_guard guard(lock);
    return engine;
}

void AM_VST3_Controller::setEngine(std::shared_ptr<SharedEngine> newEngine) {
    // After the swap this holds the old engine, which stays alive until the view has been told of
    // the new one and is then released outside the lock.
    std::shared_ptr<SharedEngine> last = newEngine;
    {
        const std::lock_guard guard(lock);
        std::swap(engine, last);
    }
    forgetHostValues();
    if (const auto shown = getView())
        shown->engineChanged();
}

int32_t AM_VST3_Controller::notify(IMessage* message) {
    if (!message)
        return invalidArgument;
    return answerHost([&] {
        const char* const id = message->getMessageID();
        debugLog("VST3 Controller received message %s", id);
        if (id && std::string_view(id) == "audioPtr") {
            int64_t address = 0;
            IAttributeList* const attributes = message->getAttributes();
            if (!attributes || attributes->getInt("ptr", &address) != ok) {
                debugLog("no proper result in list->getInt(ptr");
            } else if (std::shared_ptr<SharedEngine> sent = SharedEngine::find(address)) {
                debugLog("Set AudioMan to %X", static_cast<uint32_t>(address));
                // From now on setComponentState leaves loading to the processor.
                ownsAudioMan = false;
                setEngine(std::move(sent));
            }
        }
        debugLog("message handled.");
        return ok;
    });
}

// State

int32_t AM_VST3_Controller::setComponentState(IBStream* stream) {
    return answerHost([&] {
        debugLog("setComponentState called on controller");
        if (const auto current = getEngine(); current && ownsAudioMan && stream)
            loadState(*stream, *current, hostStates); // the processor's engine has it already
        // The host's values may be out of date after a load, whichever engine took the state.
        forgetHostValues();
        if (const auto shown = getView())
            shown->presentPresetChanged();
        passOnLatency();
        return ok;
    });
}

int32_t AM_VST3_Controller::setState(IBStream*) {
    return answerHost([&] {
        debugLog("setState called on gui");
        if (const auto shown = getView())
            shown->showStoredPresetName();
        passOnLatency();
        return ok;
    });
}

int32_t AM_VST3_Controller::getState(IBStream*) {
    debugLog("getState called on controller");
    passOnLatency();
    return ok;
}

// The host

int32_t AM_VST3_Controller::setComponentHandler(IComponentHandler* newHandler) {
    // Takes the old handler in the swap and outlives the guard, so that handler is released after
    // unlocking.
    Reference<IComponentHandler> last(newHandler);
    const std::lock_guard guard(lock);
    std::swap(handler, last);
    return ok;
}

// The copy counts as a reference, so the handler stays alive during a call even if the host
// replaces it meanwhile.
Reference<IComponentHandler> AM_VST3_Controller::getHandler() const {
    const std::lock_guard guard(lock);
    return handler;
}

void AM_VST3_Controller::beginEdit(uint32_t id) {
    if (const auto host = getHandler())
        host->beginEdit(id);
}

// Only resets the controller's own entry and tells the host; the engine isn't set here. The guard
// ends with the inner block, before the host is called. An id without an entry still goes to the
// host.
void AM_VST3_Controller::performEdit(uint32_t id, double value) {
    if (const int index = findIndex(id); index >= 0) {
        const std::lock_guard guard(lock);
        values[static_cast<size_t>(index)] = ofEngine;
    }
    if (const auto host = getHandler())
        host->performEdit(id, value);
}

void AM_VST3_Controller::endEdit(uint32_t id) {
    if (const auto host = getHandler())
        host->endEdit(id);
}

void AM_VST3_Controller::presetLoaded() {
    // Must come before the restart, as the host may ask for the values again during that call.
    forgetHostValues();
    if (const auto host = getHandler())
        host->restartComponent(IComponentHandler::valuesChanged);
}

void AM_VST3_Controller::passOnLatency() {
    const auto host = getHandler();
    const auto current = getEngine();
    // takeNewLatency uses up the news, so it comes last in the condition: without a handler the
    // change stays pending for the next call.
    if (host && current && current->takeNewLatency())
        host->restartComponent(IComponentHandler::latencyChanged);
}

// The editor

IPlugView* AM_VST3_Controller::createView(const char* name) {
    // Answers only for the editor, and only between initialize and terminate.
    if (!name || std::string_view(name) != editorView || !isInitialised)
        return nullptr;
    debugLog("Creating View...");
    // There is one view at a time: a second request gets the same one with another reference. The
    // controller keeps its own reference until endView.
    Reference<AM_VST3_ViewInterface> shown = getView();
    AM_STD::logExceptions([&] {
        if (!shown) {
            shown = Reference<AM_VST3_ViewInterface>::adopt(new AM_VST3_ViewInterface(*this));
            const std::lock_guard guard(lock);
            view = shown;
        }
        passOnLatency();
    });
    // Null here means that the view couldn't be made; the failure was logged above.
    if (shown)
        shown->addRef(); // the host's
    return shown.get();
}
