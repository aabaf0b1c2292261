#pragma once

#include <string>
#include <vector>

#include "audio/bank.h"

// What the game asks of its recordings. One that breaks a rule still plays, but clicks, drowns
// others or is not heard.

std::vector<float> variant_samples(const BankSound& sound, size_t variant);
std::vector<float> track_samples(const MusicTrack& track);

// One line for each broken rule, "variant 2: ends at 0.100"; nothing for a good recording.
std::vector<std::string> effect_faults(const SoundSpec& spec, const BankSound& sound);
std::vector<std::string> track_faults(const MusicTrack& track);
