#pragma once

#include <cstdint>
#include <string>

// Sectors beyond the campaign are drawn from a seed and a depth, 1 and more. The same two give the
// same sector on every machine, as a level text that is read like those which people have drawn.
std::string levelgen_sector_text(uint64_t seed, uint32_t depth);
