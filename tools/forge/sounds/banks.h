#pragma once

#include <string>
#include <vector>

#include "recording.h"

// The layouts that src/audio/bank.cpp reads. Recordings come in the order of the listing.
std::string effect_bank(const std::vector<ListedSound>& sounds,
                        const std::vector<Recording>& recordings);
std::string music_bank(const std::vector<ListedTrack>& tracks,
                       const std::vector<Recording>& recordings);
