#include "enemies/brain.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

void machine_think(Game&, Machine&, const MachineSense&) {}

bool machine_kind_maneuver(Game&, Machine&, const MachineSense&) {
    return {};
}

bool machine_try_leap_or_charge(Game&, Machine&, const MachineSense&) {
    return {};
}

std::optional<uint8_t> machine_blind_fire_pick(const Game&, const Machine&, const MachineSense&,
                                               std::optional<uint8_t>) {
    return {};
}

void machine_approach(Game&, Machine&, const MachineSense&, Vec2) {}

bool machine_step_move(Game&, Machine&, Vec2, float) {
    return {};
}

bool machine_move_or_sidestep(Game&, Machine&, Vec2, float) {
    return {};
}

bool machine_move_scaled(Game&, Machine&, Vec2, float) {
    return {};
}

bool machine_move_to(Game&, Machine&, Vec2, float) {
    return {};
}

std::optional<Vec2> machine_path_dir(Game&, Machine&, Vec2, bool) {
    return {};
}

void machine_circle_target(Game&, Machine&, const MachineSense&, float, float) {}

std::optional<Vec2> find_free_spot_around(const Level& level, Vec2 point, float radius, float y,
                                          bool through_doors) {
    const auto fits = [&](Vec2 spot) {
        return world_circle_fits(level, spot.x, spot.z, radius, y, through_doors);
    };
    if (fits(point)) return {};
    for (int ring = 1; ring <= 12; ++ring) {
        const float distance = float(ring) * 0.12f * radius;
        for (int i = 0; i < 16; ++i) {
            const Vec2 direction = heading_direction(float(i) * TAU / 16);
            if (fits(point + direction * distance))
                return point + direction * std::min(distance, 5.0f);
        }
    }
    return {};
}

bool dash_path_blocked(const Game&, const Machine&, Vec2, float, int, int, float&) {
    return {};
}

bool roll_path_clear(const Game&, const Machine&, Vec2) {
    return {};
}

bool leap_point_clear(const Game&, bool, MachineKind, Vec3, Vec2) {
    return {};
}

std::optional<Vec3> leap_solve(const Game&, const Machine&, Vec2, float, float) {
    return {};
}

bool leap_plan(Game&, Machine&, LeapStyle, const MachineSense&) {
    return {};
}
