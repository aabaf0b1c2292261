#include "game/game_tick.h"

void game_tick_update(Game&, const LocalInput&, std::span<const TaggedInput>) {}

void game_save_previous_positions(Game&) {}

void particles_step(Game&) {}

void ragdolls_step(Game&) {}

bool game_point_visible_from(const Game&, Vec3, Vec3) {
    return {};
}

void game_start_next_cycle(Game&) {}

void tick_tail_step(Game&) {}
