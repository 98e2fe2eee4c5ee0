#pragma once

#include <memory>

/// A ring of samples whose size is a power of two. "Back" counts the writes before the most recent one.
class sampleDelay {
public:
    /// At least one sample, rounded up to a power of two; delays by length - 1.
    explicit sampleDelay(int inMax);
    /// In a buffer of the caller's with room for inMax samples; uses as many as the power of two below allows.
    sampleDelay(int inMax, float* inBuffer);

    void clear();
    /// Changes the delay, and with a mask (a power of two minus one) the part of the buffer in use.
    void set(int inLen, int newmask = -1);

    void write(float sample) {
        buffer[position] = sample;
        position = (position + 1) & mask;
    }
    float read_ix(int back) const { return buffer[(position - 1 - back) & mask]; }
    /// The sample `len` back.
    float read() const { return read_ix(len); }
    float read(float next) {
        const float sample = read();
        write(next);
        return sample;
    }
    /// Reads between two samples; the whole part of the distance becomes `len`.
    float readF(float back) {
        len = static_cast<int>(back);
        fraction = back - static_cast<float>(len);
        const float sample = read_ix(len);
        return sample + (read_ix(len + 1) - sample) * fraction;
    }

    int mask; // size of the ring - 1
    int len;  // delay
    int max;  // size of the buffer

private:
    std::unique_ptr<float[]> owned;
    float* buffer;
    int position = 0; // of the next write
    float fraction = 0.f;
};
