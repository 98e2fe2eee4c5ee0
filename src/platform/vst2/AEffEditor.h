#pragma once

#include "platform/vst2/abi.h"

class AudioEffect;

/// The editor of a VST 2.4 plug-in: what the host asks of it, answered as if there were nothing to show.
/// Belongs to the effect that it is given to with AudioEffect::setEditor.
class AEffEditor {
public:
    explicit AEffEditor(AudioEffect* effect) : effect(effect) {}
    virtual ~AEffEditor() = default;
    AEffEditor(const AEffEditor&) = delete;
    AEffEditor& operator=(const AEffEditor&) = delete;

    virtual bool getRect(ERect** rect) {
        *rect = nullptr;
        return false;
    }
    virtual bool open(void* parentWindow) {
        this->parentWindow = parentWindow;
        return false;
    }
    virtual void close() { parentWindow = nullptr; }
    virtual bool isOpen() { return parentWindow != nullptr; }
    virtual void idle() {}
    virtual bool onKeyDown(const VstKeyCode& key) { return false; }
    virtual bool onKeyUp(const VstKeyCode& key) { return false; }
    virtual bool onWheel(float distance) { return false; }
    virtual bool setKnobMode(int32_t mode) { return false; }

protected:
    AudioEffect* const effect;
    void* parentWindow = nullptr;
};
