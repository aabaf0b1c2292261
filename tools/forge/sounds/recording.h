#pragma once

#include <string>

#include "listing.h"
#include "recipe.h"

// All variants of a sound, or a track, ready for the bank.
struct Recording {
    float level = 0;       // loudness of every variant in dB
    std::string blocks{};  // one variant after another
};

// Stored samples of a variant.
size_t sound_samples(const ListedSound& sound);

Recording sound_record(const ListedSound& sound, const Recipe& recipe);
Recording track_record(const ListedTrack& track, const Recipe& recipe);
