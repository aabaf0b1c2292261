#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "base/few.h"
#include "game/player.h"
#include "rigs/anim_fade.h"
#include "rigs/rig.h"

// How a marine's body moves. Clips of its rig follow from what it does and how fast it goes; then
// its trunk and arms turn until the weapon points at what the marine aims at.

constexpr float MARINE_SCALE = 0.7839721f;  // of its rig and of all that it carries

struct MarineFall {
    Vec3 position{};
    float yaw = 0;
    float time = 0;  // seconds since
};

// What is remembered of a marine from frame to frame.
struct MarineAnim {
    std::optional<Vec3> previous{};    // its feet when the clock last moved
    std::optional<MarineFall> fall{};  // of a dead one
    Vec3 velocity{};                   // smoothed
    float gait_phase = 0;              // 0 to 1, of all gaits
    float twist = 0;                   // yaw of the legs, seen from the view
    float back = 0;                    // 0 to 1: how much they run backward
    bool backward = false;             // whether they want to
    float idle_clock = 0;
    float jump_weight = 0;  // 0 to 1, like the next two
    float fire_weight = 0;
    float arrive_weight = 0;
    float downed_clock = 0;  // seconds
};

// The floor is the one below the marine.
void marine_anim_update(MarineAnim& anim, const Player& marine, const Rig& rig, float floor,
                        float seconds);

// Where a rig holds a weapon: a weapon's own pose lies in the frame of `seat` on that part.
struct WeaponMount {
    size_t part = 0;
    PartMatrix seat{};
};
std::optional<WeaponMount> rig_weapon_mount(const Rig& rig);

// A posed marine.
struct MarineStance {
    std::vector<PartMatrix> pose{};  // in units of the rig
    Vec3 position{};                 // of its feet
    float yaw = 0;                   // of its legs
};

// From the world into the units of the rig, as it stands.
Vec3 marine_model_point(const MarineStance& stance, Vec3 point);

// `target` is what the marine aims at, `muzzle` lies in the frame of its weapon.
MarineStance marine_stance(const MarineAnim& anim, const Player& marine, const Rig& rig,
                           Vec3 target, Vec3 muzzle);
