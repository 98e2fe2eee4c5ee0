#pragma once

#include "editor/core/ViewControl.h"

#include <array>

/// The base of on-screen keyboards: plays notes, and knows which ones sound, wherever they come from.
class PlayedKeys : public AM_ViewControl {
public:
    PlayedKeys(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind);
    ~PlayedKeys() override;

    std::optional<AM_ParameterValue> getPortParameterData(int) const override { return currentKey; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    void timer() override;
    bool isInstrument() const override { return true; }
    void mouseWheel(int, int) override {}

protected:
    enum Port { k_KeyMeter, k_VelMeter, k_InternalKey, k_InternalVel, k_KeyPressed };
    enum Graphic { k_Background, k_Value, k_Handle, k_TopKey, k_FirstPressed }; // then the twelve semitones

    static constexpr int k_FirstNote = 36, k_NumNotes = 128;
    static constexpr bool isBlack[12] = {false, true, false, true, false, false, true, false, true, false, true, false};
    static constexpr int whiteSemitones[7] = {0, 2, 4, 5, 7, 9, 11};
    static constexpr int indexInRow[12] = {0, 0, 1, 1, 2, 3, 2, 4, 3, 5, 4, 6};

    bool isHeld(int note) const { return heldKeys[note / 8] & 1 << note % 8; }
    /// A held key is released. Any other one sounds in place of the keyboard's own note before.
    void press(int note, float velocity);
    void play(int note, float velocity);
    void release(); // the keyboard's own note

    float meterKey = 60, meterVelocity = 64;   // the note played last in the engine
    float currentKey = 0, currentVelocity = 0; // the keyboard's own

private:
    using HeldKeys = std::array<uint8_t, 16>; // a bit for each note

    void send(Port port, float value);
    bool readHeldKeys();
    void endForgottenNote();

    HeldKeys heldKeys{};
    int ownNote = -1; // one that this keyboard has begun: it doesn't outlive it
};
