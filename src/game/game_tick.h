#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "game/game.h"

// The tick, step by step in its fixed order. It ends early between sectors, in the ending, while
// everybody is down, and without marines.
void game_tick_update(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs);

// Keeps where everything was, so that frames between two ticks can be drawn.
void game_save_previous_positions(Game& game);

// Drops what is gone, and its earlier place with it: both lists have one order. What has come since
// then stands at the end and has no earlier place.
void erase_with_places(auto& things, auto& places, auto is_gone) {
    size_t i = 0;
    std::erase_if(places, [&](const auto&) { return i < things.size() && is_gone(things[i++]); });
    std::erase_if(things, is_gone);
}

void particles_step(Game& game);
void ragdolls_step(Game& game);
// Bodies that strike the ground are heard.
void ragdoll_thuds_note(Game& game);

// Beams fade; banners, messages and tints leave the screen.
void beams_step(std::vector<Beam>& beams);
void screen_step(Game& game);
void local_dead_time_step(Game& game);

// Whether `from` lies in open air and sees `to`.
bool game_point_visible_from(const Game& game, Vec3 from, Vec3 to);

// The end of the tick: debris and bodies fall, the dead are counted and removed, marines leave.
void tick_tail_step(Game& game);
