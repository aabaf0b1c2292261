#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// One row for each sound of the game. Rows and names come from assets/sounds/sounds.txt: include
// "audio/sound_table.h" for both.

enum class Sound : uint8_t;

// How many of a category may sound at once is the mixer's to say.
enum class SoundCategory : uint8_t {
    own_weapon,
    machine_weapon,
    impact,
    blast,
    step,
    machinery,  // wind-ups and handling too
    machine_voice,
    marine,  // hurt, pickups, the quest
    works,   // doors, lifts, vaults, portals
    distant,
    continuous,  // only as loops
};

struct SoundSpec {
    Sound sound{};
    std::string_view name;
    size_t variants = 1;
    float gain = 0;        // dB
    float range = 0;       // beyond it nobody hears it; 0 for beds
    float jitter = 0;      // the pitch varies by so much either way
    uint8_t priority = 0;  // 3 the highest, when voices are scarce
    SoundCategory category{};
};
