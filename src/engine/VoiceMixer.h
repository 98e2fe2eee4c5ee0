#pragma once

#include "circuit/AudioObject.h"

/// A message to the mixers: from now on voices sound different, and notes that are held fade over.
constexpr int AM_Message_OtherSound = 72;

/// The last module of a voice: multiplies it by its amplitude source, pans it and adds it to the voice circuit's
/// output. It ends voices whose amplitude source has fallen silent, and fades out stolen ones.
class AM_SimpleVoiceMixer final : public AM_AudioObject {
public:
    struct Parameters {
        float pan;    // -100 to 100
        float volume; // percent
        int32_t gate;
        int32_t vca; // position in the list of selectable sources
        int32_t modSource;
        float modDepth; // percent
        int32_t panSource;
        float panDepth; // percent
        int32_t attackSmooth;
    };

    /// inputMode: 1 mono, 2 stereo. outputChannel: the left one of two.
    AM_SimpleVoiceMixer(AM_EngineServices* owner, const char* name, int inputMode, int outputChannel);

    /// A linked mixer reads rows further on and leaves the end of the voice to its master.
    void linkToMaster(int inputOffset, AM_SimpleVoiceMixer* master);
    bool isMaster() const { return !master; }
    void* getMasterParameterBlock() const { return master ? master->getParameterBlock() : nullptr; }
    int getAttackSmooth() const;
    void setPanDepthAsPan(bool on) { panDepthAsPan = on; }

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void prepare() override;
    void reset(AM_ProcessContext& context) override;

private:
    enum Restart : int32_t { None, NewNote, OtherSound };
    struct State {
        int64_t renderedUntil = 0; // on the engine's chunk clock
        int32_t restart = None;    // the gains start afresh
        float gainLeft = 0, gainRight = 0;
        float vcaLevel = 0;
        int32_t stealCount = 0; // chunks left, 0 for none
        float stealLevel = 0;
        int32_t fadesOver = 0; // into another sound, which takes longer than an attack
        float attackRamp = 0;
        float lastLeft = 0, lastRight = 0; // frame
        // The last frame of the note, or the sound, before fades out.
        float tail = 0, tailLeft = 0, tailRight = 0;

        bool fadeOut(const float* vca, int numChunks, float* faded);
        void addTail(float* left, float* right, int frames);
        float getRampPerFrame() const;
        template <class Value> Value shape(Value ramp) const;
    };

    template <int inputs>
    static void mix(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);

    int inputMode;
    int outputChannel;
    int inputOffset = 0;
    bool panDepthAsPan = false; // without a pan source the depth is the pan
    AM_SimpleVoiceMixer* master = nullptr;
};
