#include "game/downed.h"

void marine_hold(Player& marine, uint8_t state) {
    marine.state = state;
    marine.state_time = 0;
    marine.vel_x = marine.vel_z = 0;
    marine.pull = {};
    marine.input.buttons = 0xFF;
    marine.input.button_latch = true;
    marine.gear.charge = 0;
    marine.gear.lock = 0;
    marine.gear.salvo_left = 0;
}

void player_take_damage(Game&, size_t, int) {}

void player_take_hazard_damage(Game&, size_t, int) {}

void marine_fall(Player&) {}

void respawn_step(Game&, const LocalInput&, std::span<const TaggedInput>) {}

void downed_step(Game&) {}
