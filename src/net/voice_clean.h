#pragma once

#include <cstdint>
#include <span>

// Speech made fit to be heard: without rumble and hiss, silent between the words, and about as loud
// whoever speaks.

// A filter of the second order, with what it remembers.
struct Biquad {
    float b0, b1, b2, a1, a2;
    float x1 = 0, x2 = 0, y1 = 0, y2 = 0;

    float operator()(float x);
};

struct VoiceClean {
    Biquad high_pass{0.975318432f, -1.9506369f, 0.975318432f, -1.9500276f, 0.9512461f};
    Biquad low_pass{0.715737343f, 1.4314747f, 0.715737343f, 1.3489676f, 0.5139818f};
    bool started = false;
    float noise = 0;      // of the room, in dB below full scale
    float energy = 0;     // of the piece of 10 ms that is being heard
    uint32_t heard = 0;   // samples of it
    bool speaks = false;  // above the noise
    float hold = 0;       // seconds that a pause in speech may still take
    float gain_db = 0;
    float gate = 0;  // 0 silent to 1, like the next one as it sounds now
    float gain = 1;
};

void voice_process_frame(VoiceClean& clean, std::span<int16_t> samples);
