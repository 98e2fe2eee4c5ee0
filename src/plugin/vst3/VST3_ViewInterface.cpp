#include "plugin/vst3/VST3_ViewInterface.h"

#include "bridge/ViewInterface.h"
#include "editor/core/EditorWindow.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "plugin/EditorScale.h"
#include "plugin/ProductEngine.h"
#include "plugin/vst3/HostTies.h"
#include "plugin/vst3/Parameter.h"
#include "plugin/vst3/SharedEngine.h"
#include "plugin/vst3/VST3_Controller.h"

#include <string_view>
#include <utility>

using namespace vst3;
using AM_STD::debugLog;

/// What the host's event loop calls while an editor is open. A host may go on calling it afterwards.
class AM_VST3_ViewInterface::LoopClient final : public Object<IEventHandler, ITimerHandler> {
public:
    LoopClient(AM_VST3_ViewInterface& view, Reference<IRunLoop> loop) : view(&view), loop(std::move(loop)) {}

    /// False when the loop has no timers: the editor would stand still.
    bool start(int descriptor) {
        constexpr uint64_t interval = 25; // milliseconds
        if (loop->registerTimer(this, interval) != ok)
            return false;
        loop->registerEventHandler(this, descriptor);
        return true;
    }
    void stop() {
        view = nullptr;
        const Reference<IRunLoop> last = std::exchange(loop, {});
        last->unregisterEventHandler(this);
        last->unregisterTimer(this);
    }
    void onFDIsSet(int32_t) override { run(); }
    void onTimer() override { run(); }

private:
    void run() {
        if (view)
            view->runLoop();
    }

    AM_VST3_ViewInterface* view;
    Reference<IRunLoop> loop;
};

AM_VST3_ViewInterface::AM_VST3_ViewInterface(AM_VST3_Controller& controller) : controller(&controller) {}

AM_VST3_ViewInterface::~AM_VST3_ViewInterface() {
    close();
}

// In the host's window

int32_t AM_VST3_ViewInterface::isPlatformTypeSupported(const char* type) {
    return type && std::string_view(type) == x11Platform ? ok : isFalse;
}

int32_t AM_VST3_ViewInterface::attached(void* parent, const char* type) {
    if (!parent || isPlatformTypeSupported(type) != ok)
        return isFalse;
    const Reference keep(this);
    return answerHost([&] {
        close();
        parentWindow = parent;
        if (open())
            return ok;
        parentWindow = nullptr;
        return isFalse;
    });
}

bool AM_VST3_ViewInterface::open() {
    Reference<IRunLoop> loop = Reference<IRunLoop>::ask(frame);
    if (!loop || !controller) // without a loop it would stand still
        return false;
    engine = controller->getEngine();
    isOutdated = false;
    thread = std::this_thread::get_id();
    const bool isOpened = editor.open(*this, parentWindow, [this](OpenEditor& opened) {
        opened.getViewInterface().presentPresetChanged();
        resize(opened.getWidth(), opened.getHeight());
    });
    if (!editor.isOpen()) { // the host may have removed it already
        close();
        return isOpened;
    }
    loopClient = Reference<LoopClient>::adopt(new LoopClient(*this, std::move(loop)));
    if (loopClient->start(editor.get()->getWindow().getFileDescriptor()))
        return true;
    close();
    return false;
}

int32_t AM_VST3_ViewInterface::removed() {
    debugLog("AM_VST3_ViewInterface::removed (win)");
    return answerHost([&] {
        close();
        parentWindow = nullptr;
        return ok;
    });
}

void AM_VST3_ViewInterface::close() {
    if (const Reference<LoopClient> last = std::exchange(loopClient, {}))
        last->stop();
    editor.close();
    thread = std::thread::id();
    if (engine)
        engine->getHeldParameters().releaseAll();
}

void AM_VST3_ViewInterface::runLoop() {
    const Reference keep(this);
    if (std::exchange(isOutdated, false)) { // its controls know the records of the old engine
        close();
        open();
    }
    editor.use([](OpenEditor& opened) { opened.getWindow().processEvents(); });
    if (controller)
        controller->passOnLatency();
}

int32_t AM_VST3_ViewInterface::setFrame(IPlugFrame* newFrame) {
    frame = newFrame;
    return ok;
}

int32_t AM_VST3_ViewInterface::onKeyDown(char16_t character, int16_t key, int16_t modifiers) {
    const Reference keep(this);
    bool isHandled = false;
    editor.use([&](OpenEditor& opened) { isHandled = opened.handleHostKey(key, character, modifiers); });
    return isHandled ? ok : isFalse;
}

// Size

int32_t AM_VST3_ViewInterface::getSize(ViewRect* size) {
    debugLog("tresult PLUGIN_API AM_VST3_ViewInterface::getSize(Steinberg::ViewRect* Rect)");
    if (!size)
        return invalidArgument;
    return answerHost([&] {
        if (editor.get()) {
            *size = rect;
            return ok;
        }
        const std::shared_ptr<SharedEngine> current = controller ? controller->getEngine() : engine;
        AM_AudioMan* const audioMan = current ? &current->getAudioMan() : nullptr;
        *size = {0, 0, scaleToEditor(audioMan, k_EditorWidth), scaleToEditor(audioMan, k_EditorHeight)};
        return ok;
    });
}

int32_t AM_VST3_ViewInterface::onSize(ViewRect* size) {
    if (!size)
        return invalidArgument;
    return answerHost([&] {
        debugLog("onSize. %d %d %d %d", size->left, size->top, size->right, size->bottom);
        rect = *size;
        const int width = rect.right - rect.left, height = rect.bottom - rect.top;
        if (editor.get() && width > 0 && height > 0)
            editor.get()->getWindow().setSize(width, height);
        return ok;
    });
}

void AM_VST3_ViewInterface::resize(int width, int height) {
    rect = {0, 0, width, height};
    ViewRect wanted = rect;
    if (frame)
        frame->resizeView(this, &wanted);
    OpenEditor* const opened = editor.get();
    if (!opened)
        return;
    opened->getViewMan().addDirtyRect();
    opened->getWindow().setSize(width, height);
}

// The controller

void AM_VST3_ViewInterface::leaveController() {
    controller = nullptr;
}

void AM_VST3_ViewInterface::engineChanged() {
    isOutdated = parentWindow != nullptr;
}

void AM_VST3_ViewInterface::presentPresetChanged() {
    editor.use([](OpenEditor& opened) { opened.getViewInterface().presentPresetChanged(); });
}

void AM_VST3_ViewInterface::showStoredPresetName() {
    editor.use([](OpenEditor& opened) {
        AM_View_Interface& view = opened.getViewInterface();
        view.externSetPresetName(view.getPresetnameFromState(false).c_str());
    });
}

bool AM_VST3_ViewInterface::showHostValue(int parameter, float value) {
    if (thread != std::this_thread::get_id())
        return false;
    // While it is at work the value is one that it has set itself.
    editor.use([=](OpenEditor& opened) { opened.getViewInterface().extern_setParameter(parameter, value); });
    return true;
}

// EditorHost: automation indexes are the numbers that hosts know

AM_AudioMan* AM_VST3_ViewInterface::getAudioMan() {
    return engine ? &engine->getAudioMan() : nullptr;
}

ChangeMarks* AM_VST3_ViewInterface::getChangeMarks() {
    return engine ? &engine->getMarks() : nullptr;
}

std::unique_ptr<AM_AudioMan> AM_VST3_ViewInterface::createEngine() {
    return createProductEngine(k_ProductCode);
}

void AM_VST3_ViewInterface::hold(int parameter, bool isHeld) {
    if (const AM_ParamInfo* const info = engine->getAudioMan().getParameterInfo(parameter, true))
        engine->getHeldParameters().hold(info->ParamID, isHeld);
}

void AM_VST3_ViewInterface::beginEdit(int parameter) {
    hold(parameter, true);
    if (controller)
        controller->beginEdit(static_cast<uint32_t>(parameter));
}

void AM_VST3_ViewInterface::setParameterAutomated(int parameter, float value) {
    AM_AudioMan& audioMan = engine->getAudioMan();
    if (const AM_ParamInfo* const info = audioMan.getParameterInfo(parameter, true))
        engine->noteHostValue(info->ParamID, audioMan.getParameterValue(info->ParamID, false));
    if (controller)
        controller->performEdit(static_cast<uint32_t>(parameter), value);
}

void AM_VST3_ViewInterface::endEdit(int parameter) {
    hold(parameter, false);
    if (!controller)
        return;
    AM_AudioMan& audioMan = engine->getAudioMan();
    const AM_ParamInfo* const info = audioMan.getParameterInfo(parameter, true);
    const float value = audioMan.getParameterValue(parameter, true);
    if (info && !engine->isKnownToHost(info->ParamID, value)) // it has set another one meanwhile, which was left out
        setParameterAutomated(parameter, static_cast<float>(OrviParameter(info).toNormalized(value)));
    controller->endEdit(static_cast<uint32_t>(parameter));
}

void AM_VST3_ViewInterface::storeProgramName(const char*) {
    if (controller)
        controller->presetLoaded();
}
