#pragma once

#include "game/game.h"
#include "render_scene/scene_dynamic.h"

// Lets the weapon in hand lag behind the view, kick when it fires and sink when the marine lands.
// Gives the seconds since the last frame, 0 to 0.1; `share` is how much of it the player wants.
float weapon_sway_step(WeaponSway& sway, const Game& game, float share);
