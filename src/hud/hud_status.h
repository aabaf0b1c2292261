#pragma once

#include <span>
#include <string>
#include <string_view>

#include "game/game.h"
#include "gfx/view.h"

// The pieces of the HUD that tell how the marine and its fight stand. Each finds its place from the
// size of the canvas.

// Health, armour and weapon below, the sector's objectives and kills above.
void hud_draw_status_corner(Canvas& canvas, const Player& marine, int kills, int total,
                            std::span<const std::string> objectives, int cycle);

// `charge` 0 to 1; the clock lets it blink while it fires.
void hud_draw_shoulder_weapon_status(Canvas& canvas, std::string_view name, float charge,
                                     bool firing, float clock);

// `health` and what it was a moment ago, 0 to 1. A blow lights up its frame.
void hud_draw_boss_bar(Canvas& canvas, std::string_view name, float health, float trail, float blow,
                       float opacity);

// Above the fight, or at the foot of the page.
void hud_draw_message(Canvas& canvas, std::string_view text, bool at_foot = false);
void hud_draw_crosshair(Canvas& canvas);
void hud_draw_hit_marker(Canvas& canvas, float strength);

// Round the crosshair: where the marine has been hit from. Up is straight ahead.
void hud_draw_hurt_arrows(Canvas& canvas, const Player& marine, std::span<const HitMark> hits,
                          float clock);
void hud_draw_fps(Canvas& canvas);

// 1 at the moment at which the local marine hits where it hurts, 0 soon after.
float hud_hit_marker_strength(const Game& game);

// "FUSES 1/3" and whatever else the sector asks for, a line each.
std::vector<std::string> objective_progress_lines(const Game& game);
