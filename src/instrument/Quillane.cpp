/*
 * Puts the instrument together from the engine's modules: a global LFO, a voice circuit with
 * envelope, LFO, oscillator, filter and mixer, then chorus and delay. createModules creates them,
 * setupParameters narrows the voice circuit's parameters, and init sets the order and channels in
 * the main circuit, naming each module as it was created. Instances share one table, whose set-up
 * is guarded by a lock.
 */
#include "instrument/Quillane.h"

#include "engine/VoiceCircuit.h"
#include "engine/VoiceMixer.h"
#include "foundation/Log.h"
#include "instrument/Chorus.h"
#include "instrument/Envelope.h"
#include "instrument/Lfo.h"
#include "instrument/QuilOsc.h"
#include "instrument/SDelay.h"
#include "instrument/StandardFilters.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr int rootChannels = 6;
constexpr AM_VoiceCircuitMin::NamedMode voiceModes[] = {{{"poly"}, AM_VoiceCircuitMin::Poly},
                                                        {{"mono"}, AM_VoiceCircuitMin::Mono},
                                                        {{"legato"}, AM_VoiceCircuitMin::Legato},
                                                        {{"arpeggiator"}, AM_VoiceCircuitMin::Arpeggiator}};

// Hosts create instances on any thread.
std::mutex sharedLock;
int liveInstances = 0;
int64_t sharedTable[64];

} // namespace

Quillane_AudioMan::Quillane_AudioMan(int32_t code) : AM_AudioMan(nullptr, rootChannels, 0) {
    registerInstance(code);
    AM_STD::sprintv(pluginDescription.fileBaseName, "Quillane");
    AM_STD::sprintv(pluginDescription.makerName, "orvi");
    if (code == k_QuillaneCode) {
        const auto& version = k_QuillaneVersion;
        AM_STD::sprintv(pluginDescription.productName, "Quillane %d.%d.%d", version[0], version[1], version[2]);
        AM_STD::sprintv(pluginDescription.pluginName, "Quillane");
        // One byte for each part, so each has to stay below 256: 1.2.1 becomes 0x010201.
        pluginDescription.vendorVersion = version[0] << 16 | version[1] << 8 | version[2];
    }
    createFilesystem();
    std::lock_guard guard(sharedLock);
    // The first living instance fills the table; later ones find what the others have put there.
    // Once the last is gone, the next to come fills it again.
    if (liveInstances++ == 0)
        std::fill(std::begin(sharedTable), std::end(sharedTable), -1);
}

Quillane_AudioMan::~Quillane_AudioMan() {
    stopTimer(); // while all of the engine is there
    std::lock_guard guard(sharedLock);
    liveInstances--;
}

int64_t* Quillane_AudioMan::getSharedTable() {
    return productCode == k_QuillaneCode ? sharedTable : nullptr;
}

/// The order here is the order of parameters and modulation sources: hosts and presets rely on it.
void Quillane_AudioMan::createModules() {
    if (productCode != k_QuillaneCode)
        return;
    addToMainLoop(new AM_Lfo(this, "LFOG: LFOglobal", false, false));

    auto* voices = new AM_VoiceCircuitMin(this, "VCC: VoiceCircuit", 16, 1, 2, 2);
    voices->setModeNames(voiceModes);
    voices->setConstantOutput(false);
    addToMainLoop(voices);
    voices->addChild(new AM_Envelope(this, "ENV1: Envelope1"));
    voices->addChild(new AM_Lfo(this, "LFO1: LFO1", true, false));
    voices->addChild(new QuilOsc(this, "OSC1: Oscillator1"));
    voices->addChild(new AM_StandardFilters(this, "VCF0: Filter1"));
    voices->addChild(new AM_SimpleVoiceMixer(this, "VCA1: VoiceMix", 1, 0));

    addToMainLoop(new AM_Chorus(this, "Chrs: Chorus"));
    auto* delay = new AM_SDelay(this, "Dly1: Delay1");
    addToMainLoop(delay);
    // Takes the delay itself, because it writes into that module's lines and state; so the delay
    // has to exist first.
    addToMainLoop(new AM_SDelayWriteHead(delay, this, "DlyW1: DelayWrite1"));
}

void Quillane_AudioMan::setupParameters() {
    if (productCode != k_QuillaneCode)
        return;
    AM_ParamInfo* stack = findParameterInfo("VCC", "Voicing");
    if (!stack) {
        AM_STD::debugLog("Couldn't find param object");
        return;
    }
    // With both limits and the default at 1, the value has no room to move.
    stack->minValue = stack->maxValue = stack->defaultValue = 1;
    hideParameter("VCC", "PortaM");
    hideParameter("VCC", "Porta2");
    hideParameter("VCC", "PRange");
    hideParameter("VCA1", "PanDpt");
}

void Quillane_AudioMan::init() {
    AM_AudioMan::init();
    mainCircuit->resetModuleOrder(1); // the parameter manager
    mainCircuit->setModule("LFOG: LFOglobal", 0, 0);
    mainCircuit->setModule("VCC: VoiceCircuit", 0, 0);
    mainCircuit->setModule("Chrs: Chorus", 0, 0);
    mainCircuit->setModule("Dly1: Delay1", 2, 2); // the delayed pair, beside the dry one
    // Comes last: it reads the delayed pair on channels 2 and 3, which the delay has just written,
    // and mixes it into the dry pair on 0 and 1. It also moves on the write position from which
    // the delay reads.
    mainCircuit->setModule("DlyW1: DelayWrite1", 2, 0);
}
