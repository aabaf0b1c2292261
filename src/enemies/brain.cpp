#include "enemies/brain.h"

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
