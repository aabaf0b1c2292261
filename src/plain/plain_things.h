#pragma once

#include "game/game.h"
#include "gfx/view.h"

// What stands, moves and shines in the sector on the software picture. Its steps, in their order.

void frame_draw_props(View& view, const Game& game);
void frame_draw_lamp_glows(View& view, const Game& game);

// Machines, marines, pickups, shots and blasts, the farthest first; then vaults and the exit.
void frame_draw_things(View& view, const Game& game);

void frame_draw_debris(View& view, const Game& game);
void frame_draw_ground_patches(View& view, const Game& game);
void frame_draw_beams_and_marks(View& view, const Game& game);

// The marine's weapon, and the flash at its muzzle.
void frame_draw_weapon(View& view, const Game& game, const Player& marine);
