#pragma once

#include <span>
#include <string>

// Samples of -1 to 1 as the blocks of audio/blocks.h.
std::string samples_pack(std::span<const float> samples);
