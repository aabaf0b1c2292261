#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

// Energy by frequency, in equal bands from 0 to half the rate.
struct Spectrum {
    float band = 0;  // width in Hz
    std::vector<float> energy{};
};

// Of so many samples, a power of two up to 4096, from a place on. Beyond the ends there is silence.
Spectrum spectrum_at(std::span<const float> samples, float rate, ptrdiff_t start, size_t length);

// Of a whole recording.
Spectrum spectrum_of(std::span<const float> samples, float rate);

// What lies between two frequencies as a share of the whole, in dB.
float spectrum_share(const Spectrum& spectrum, float from, float to);

// A picture of the recording: time to the right, each octave equally high, loud is bright.
void spectrum_picture(const std::string& path, std::span<const float> samples, float rate);
