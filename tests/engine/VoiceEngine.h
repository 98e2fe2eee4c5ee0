/*
 * Builds a small engine around a voice circuit, plays it from text scripts, and records what its
 * voices are told and how smoothly they sound. In each render call the probe writes a voice's
 * constant signal and envelope. The first ear copies the bus before the mixer, and the second
 * subtracts that copy from the bus after it, leaving this voice's share. Events wait in a queue
 * until the voice is next processed, where they get their chunk. Results gather until a test
 * fetches them with takeEvents or getLargestStep.
 */
#pragma once

#include "engine/VoiceCircuit.h"
#include "engine/VoiceMixer.h"
#include "support/SmallEngine.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <tuple>
#include <vector>

/// The sound source of test voices: a constant, under an envelope of its own that is the mixer's amplitude source.
/// It remembers what voices are told, and the chunk from which they do it.
class VoiceProbe : public AM_AudioObject {
public:
    // The defaulted comparison goes through the members in this order, so events compare by chunk
    // first, then by voice, type and key.
    struct Event {
        int64_t chunk;
        int voice, type, key;
        auto operator<=>(const Event&) const = default;
    };

    explicit VoiceProbe(AM_EngineServices* owner) : AM_AudioObject(owner, "PRB: Probe") {
        configure(AM_Type_VoiceEventReceiver | AM_Type_ModSource, 0, 1, 1, 1);
    }
    // What has to last between calls is kept in the arrays below, one element per voice, so no
    // state is asked of the engine.
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
        if (message == AM_Message_NotesStart || message == AM_Message_NotesEnd)
            notesSound = message == AM_Message_NotesStart;
        AM_AudioObject::receiveMessage(sender, message, value, data);
    }
    // The chunk is not known yet, so 0 is stored and process() fills it in. Start and continue
    // events keep the pitch rounded to a whole key, 59.98 as 60, while other events keep 0.
    void triggerVoice(int voice, int type, float, float pitch, AM_ProcessContext&) override {
        const bool isStart = type == AM_VoiceEvent_Start || type == AM_VoiceEvent_Continue;
        told[voice].push_back({0, voice, type, isStart ? static_cast<int>(std::lround(pitch)) : 0});
        // A start goes back to level 0 and climbs 1/16 per modulation value, so it is full after
        // 16 values. A release falls by releasePerValue, which takes 64 values from full level at
        // the default. Other events leave level and step as they are, so a continued envelope does
        // not jump.
        if (type == AM_VoiceEvent_Start)
            steps[voice] = 1 / 16.0f, levels[voice] = 0;
        else if (type == AM_VoiceEvent_Release)
            steps[voice] = -releasePerValue;
    }
    void process(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) override {
        const int voice = entry.voiceIndex;
        // Events get the chunk at which this stretch begins, even if they were told before the
        // call. Those of a voice that is not processed stay in the queue.
        for (Event& event : told[voice]) {
            event.chunk = context.chunkClock + firstChunk;
            events[voice].push_back(event);
        }
        told[voice].clear();
        float* level = context.getModulationRow(firstModBuffer) + firstChunk * k_ValuesPerChunk;
        // The last value is carried over in levels, so the ramp goes on seamlessly in the next
        // call. The clamp makes the end of a release exactly 0, and the check below then marks the
        // source inactive.
        for (int i = 0; i < numChunks * k_ValuesPerChunk; i++)
            level[i] = levels[voice] = std::clamp(levels[voice] + steps[voice], 0.0f, 1.0f);
        context.sourceActivity[firstModBuffer] = levels[voice] > 0;

        const float* follow = context.getModulationRow(keyFollowBuffer) + firstChunk * k_ValuesPerChunk;
        float* out = context.getBusRow(entry.outputChannel) + firstChunk * k_FramesPerChunk;
        // Four frames share one modulation value: frames 0 to 3 read follow[0], frames 4 to 7
        // follow[1]. With a depth of 0 the output is a plain 1.
        for (int i = 0; i < numChunks * k_FramesPerChunk; i++)
            out[i] = 1 + keyFollowDepth * follow[i / 4];
    }

    bool notesSound = false; // as the circuit says
    float releasePerValue = 1 / 64.0f;
    int keyFollowBuffer = 0;
    float keyFollowDepth = 0;
    // Indexed by voice, like levels and steps. Processing a voice touches its own elements alone,
    // so different voices can be processed on different threads.
    std::array<std::vector<Event>, k_MaxVoices> told, events;

private:
    std::array<float, k_MaxVoices> levels{}, steps{};
};

/// Two of them around the mixer hear each voice alone, and how far it jumps from one frame to the next.
class VoiceEar : public AM_AudioObject {
public:
    VoiceEar(AM_EngineServices* owner, VoiceEar* before)
        : AM_AudioObject(owner, before ? "EAR2: Ear" : "EAR1: Ear"), before(before) {
        configure(0, 0, 1, 0, 0);
    }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    void process(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) override {
        Voice& voice = voices[entry.voiceIndex];
        // The whole row is copied, whatever the chunk range. The first ear is done after that,
        // since it just keeps the sum for the second one, which must come later for the same
        // voice.
        std::copy_n(context.getBusRow(0), k_FramesPerSubBlock, voice.sum);
        if (!before)
            return;
        const float* sumBefore = before->voices[entry.voiceIndex].sum;
        // This has to come before the loop, so that a gap since the last rendering counts as a
        // drop to silence and the new sound is then measured from 0.
        checkEnd(entry.voiceIndex, context.chunkClock + firstChunk);
        for (int i = firstChunk * k_FramesPerChunk; i < (firstChunk + numChunks) * k_FramesPerChunk; i++) {
            // The other voices are in both sums and cancel out. As last survives the call, a jump
            // between two calls is found too.
            const float output = voice.sum[i] - sumBefore[i];
            voice.largestStep = std::max(voice.largestStep, std::fabs(output - voice.last));
            voice.last = output;
        }
        voice.until = context.chunkClock + firstChunk + numChunks;
    }
    /// A voice that was no longer rendered has jumped to silence.
    void checkEnd(int index, int64_t chunk) {
        Voice& voice = voices[index];
        // With until at 8, a check at chunk 8 finds no gap. At chunk 12 a last output of 0.4
        // counts as a step of 0.4, and silence becomes the new last value.
        if (voice.until < chunk) {
            voice.largestStep = std::max(voice.largestStep, std::fabs(voice.last));
            voice.last = 0;
        }
    }
    // The maximum over all voices since the ear was made, as nothing resets it. Voices that ended
    // before now are closed first, or a final cut would be missed.
    float getLargestStep(int64_t now) {
        float step = 0;
        for (int i = 0; i < k_MaxVoices; i++) {
            checkEnd(i, now);
            step = std::max(step, voices[i].largestStep);
        }
        return step;
    }

private:
    // The sum is the bus as this ear last heard it with the voice, and until is the chunk after
    // the last one rendered.
    struct Voice {
        float sum[k_FramesPerSubBlock] = {};
        float last = 0, largestStep = 0;
        int64_t until = 0;
    };
    // Null in the first ear, which is how process() tells the two apart.
    VoiceEar* before;
    std::array<Voice, k_MaxVoices> voices;
};

/// A voice circuit with those modules. Played with scripts:
/// "+60" and "-60" are keys, "+60@20" at that frame of the call, "P" and "p" the pedal, "A" ends all notes, "|" renders
/// a call of 4 chunks and "|9" nine of them, "Mode=2" sets a parameter of the circuit.
class VoiceEngine : public SmallEngine {
public:
    /// With a modulation route: then voices are rendered one by one, as the ears need it.
    explicit VoiceEngine(const std::string& setUp = "", void (*configure)(VoiceEngine&) = nullptr) : SmallEngine(6, 1) {
        // The circuit must exist before configure runs, because configure may add modules to it.
        // The probe and the ears do not exist yet at that point.
        circuit = new AM_VoiceCircuitMin(this, "VCC: VoiceCircuit", 16, 1, 2, 2);
        if (configure)
            configure(*this);
        root.addChild(circuit);
        circuit->addChild(probe = new VoiceProbe(this));
        auto* ear = new VoiceEar(this, nullptr);
        circuit->addChild(ear);
        circuit->addChild(new AM_SimpleVoiceMixer(this, "VCA1: VoiceMix", 1, 0));
        circuit->addChild(this->ear = new VoiceEar(this, ear));
        start();
        // The context keeps a pointer to this array, so it is a member and lives as long as the
        // engine.
        sources = {probe->getFirstModBuffer(), circuit->getFirstModBuffer()};
        context.selectableSources = sources.data();
        context.selectableSourceCount = 2;
        probe->keyFollowBuffer = circuit->getFirstModBuffer() + 3;
        set("VCA1", "Vol", 100);
        set("VCC", "Drft", 0);
        // The set-up words come after the default, so a "Voices=0" among them has the last word.
        play("Voices=2 " + setUp);
    }

    void key(int key, int velocity, int frame = 0) {
        context.firstMidiReceiver->receiveMidiEvent(AM_Midi_Note, 0, static_cast<float>(key),
                                                    static_cast<float>(velocity), frame);
    }
    void pedal(bool down) {
        context.firstMidiReceiver->receiveMidiEvent(AM_Midi_Sustain, 0, 64, down ? 127.0f : 0.0f, 0);
    }
    void endAllNotes(int frame) { context.firstMidiReceiver->receiveMidiEvent(AM_Midi_AllNotesOff, 0, 123, 0, frame); }
    void renderCalls(int count) {
        for (int i = 0; i < count; i++) {
            // Without clearing the six rows, the sound of the previous call would still be in the
            // sums.
            std::fill_n(context.mainBus, 6 * k_FramesPerSubBlock, 0.0f);
            render(0, 4);
        }
    }
    void play(const std::string& script) {
        for (std::size_t begin = 0; begin < script.size();) {
            // Without a further space, find() gives npos and the word reaches to the end of the
            // script. Two spaces in a row yield an empty word, which is skipped below.
            const std::size_t end = std::min(script.find(' ', begin), script.size());
            const std::string word = script.substr(begin, end - begin);
            begin = end + 1;
            // In "+60@20" the sign is found at 3, so the number is 20 and the key is the two
            // characters from 1. Without a sign, value - 1 is still huge and the key takes the
            // rest of the word.
            const std::size_t value = word.find_first_of("=@");
            const int number = value == word.npos ? 0 : std::stoi(word.substr(value + 1));
            if (word.empty())
                continue;
            if (word[0] == '|')
                renderCalls(word.size() > 1 ? std::stoi(word.substr(1)) : 1);
            else if (word[0] == '+' || word[0] == '-')
                key(std::stoi(word.substr(1, value - 1)), word[0] == '+' ? 100 : 0, number);
            else if (word == "P" || word == "p")
                pedal(word == "P");
            else if (word == "A")
                endAllNotes(0);
            else
                set("VCC", word.substr(0, value).c_str(), static_cast<float>(number));
        }
    }

    /// What voices were told since the last time: "chunk:voice+key" for a start, "~key" for one that continues the
    /// envelopes, "-" for a release, "x" for a steal.
    std::string takeEvents() {
        // Events are handed out once. Those still queued in told are not among them and turn up
        // after their voice is processed.
        std::vector<VoiceProbe::Event> all;
        for (auto& events : probe->events) {
            all.insert(all.end(), events.begin(), events.end());
            events.clear();
        }
        // A stable sort, so that events of one voice in the same chunk stay in the order in which
        // they were told.
        std::stable_sort(all.begin(), all.end(), [](const auto& a, const auto& b) {
            return std::tie(a.chunk, a.voice) < std::tie(b.chunk, b.voice);
        });
        std::string text;
        for (const auto& event : all) {
            // The type is an index into these four signs, and the odd ones, start and continue,
            // carry a key. Chunk 4, voice 1, type 1 and key 60 give "4:1+60 ".
            text += std::to_string(event.chunk) + ":" + std::to_string(event.voice) + "-+x~"[event.type];
            text += (event.type & 1 ? std::to_string(event.key) : "") + " ";
        }
        return text;
    }
    int countSounding() const {
        int count = 0;
        for (int i = 0; i < circuit->getNumVoices(); i++)
            count += circuit->getVoice(i).playing != AM_VoiceRecord::Free;
        return count;
    }
    float getLargestStep() { return ear->getLargestStep(context.chunkClock); }

    AM_VoiceCircuitMin* circuit;
    VoiceProbe* probe;
    VoiceEar* ear;

private:
    std::array<int32_t, 2> sources;
};
