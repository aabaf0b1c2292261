#include "game/player.h"

Player player_reset_spawn(const Game&, uint8_t) {
    return {};
}

void marine_input_step(Game&, size_t, const LocalInput&) {}

void marine_input_step(Game&, size_t, const PlayerInput&) {}

void marines_entry_step(Game&) {}

void player_step_view_and_move(Game&, Player&, float, float, float, float, bool) {}

void player_move(Game&, Player&, float, float, bool) {}

BodyContact player_push_out_of_bodies(Game&, size_t) {
    return {};
}

void player_cycle_weapon(Player&, int) {}
