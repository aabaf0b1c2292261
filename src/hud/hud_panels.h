#pragma once

#include <span>
#include <string_view>

#include "game/game.h"
#include "gfx/view.h"

// What the player must read: that it is down, comes back, has won or lost. `fate` says what it fell
// by, and is empty when nobody knows.

// The marine is down and can be helped. Seconds left; `revive` 0 to 1; the clock lets it blink.
void hud_draw_bleedout_panel(Canvas& canvas, std::string_view fate, float bleed_out, float revive,
                             float clock);

// The marine is dead and waits to come back.
void hud_draw_respawn_countdown(Canvas& canvas, std::string_view fate, float wait);

// Who plays: a bar of its colour a marine, grey for the dead.
void hud_draw_squad_panel(Canvas& canvas, std::span<const Player> marines, size_t local_index);

// Closes within its last fifth of a second. `largest` is the size that its title may have.
void hud_draw_center_banner(Canvas& canvas, std::string_view title, std::string_view subtitle,
                            float seconds_left, int largest = 3);

// All marines are down, or the sector is cleared.
void hud_draw_sector_end_overlay(Canvas& canvas, bool cleared, std::string_view fate = {});

// Black bars while another camera than the marine's eyes shows the sector. `bars` 0 to 1, `age` in
// seconds.
void hud_draw_skip_prompt(Canvas& canvas, float bars, std::string_view caption, float age);

// The same bars with a title between them; `fade` 1 is wholly black.
void hud_draw_letterbox_title(Canvas& canvas, std::string_view title, std::string_view subtitle,
                              float fade);
