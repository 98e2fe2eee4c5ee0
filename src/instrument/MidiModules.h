#pragma once

#include "engine/MidiEvent.h"

/// A controller-like event in its shortest form.
class ControlEvent final : public AM_Serializable {
public:
    static constexpr int32_t k_PitchBend = -1;
    static constexpr int32_t k_ModWheel = 1;
    static constexpr int32_t k_FirstPressure = 1100; // plus the key

    int32_t channel = 0;
    int32_t controller = 0; // a MIDI controller's number, or one of the above
    float value = 0;
    int32_t spare = 0;

    int getSerializedSize() const override { return 12; }
    std::ostream& write(std::ostream& stream) const override; // without the channel
    std::istream& read(std::istream& stream) override;        // also the older form
};

ControlEvent fromMidiEvent(const AM_MidiEvent& event);

/// A link of a chain that processes MIDI events. Each call hands what it got to the next link; override those that
/// do something.
class MM_MidiModule {
public:
    explicit MM_MidiModule(MM_MidiModule* next = nullptr);
    virtual ~MM_MidiModule() = default;

    virtual bool handleEvent(const AM_MidiEvent& event); // false when nobody knows its type
    virtual void setNext(MM_MidiModule* link) { next = link; }
    virtual void note(int channel, int key, float velocity) { next->note(channel, key, velocity); }
    virtual void control(ControlEvent event) { next->control(event); }
    virtual void allNotesOff() { next->allNotesOff(); }
    virtual void sustain(float value) { next->sustain(value); }
    virtual void event9(float first, float second) { next->event9(first, second); }
    virtual void event10(float first, int second) { next->event10(first, second); }

protected:
    MM_MidiModule* next;
};

/// The end of every chain.
class MM_Null final : public MM_MidiModule {
public:
    static MM_Null& get();

    bool handleEvent(const AM_MidiEvent& event) override { return false; }
    void setNext(MM_MidiModule* link) override;
    void note(int channel, int key, float velocity) override {}
    void control(ControlEvent event) override {}
    void allNotesOff() override {}
    void sustain(float value) override {}
    void event9(float first, float second) override {}
    void event10(float first, int second) override {}

private:
    MM_Null() : MM_MidiModule(this) {}
};
