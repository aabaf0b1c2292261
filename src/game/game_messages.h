#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/game.h"

constexpr uint8_t EVERYBODY = 255;
constexpr size_t MAX_MESSAGES = 4;  // in the log, from which guests hear of them

// Shows a line for some seconds, to one marine or to everybody, wherever they play.
void game_post_hud_message(Game& game, uint8_t marine_id, std::string_view text, float seconds);

// The same once the line that stands there has run its time, so that both can be read.
void game_post_next_hud_message(Game& game, uint8_t marine_id, std::string_view text,
                                float seconds);

// Only on this screen. The sector's task comes back once the new line has been read, and so does
// whatever small news of supplies hides.
void game_set_hud_text(Game& game, std::string_view text, float seconds);

// What nobody needs to read any more, though it was posted in this tick.
void game_take_back_message(Game& game, std::string_view text);

// As players call the marine: its name, or "MARINE 2".
std::string marine_name(const Game& game, uint8_t marine_id);

// Colours this screen, unless it is coloured more strongly already. `fade` is the share that goes
// in a second.
void screen_flash(Game& game, const ScreenFlash& flash);

// Messages leave the screen and the log after their time.
void messages_step(Game& game);
void message_log_step(Game& game);

// The name of the place: "ENGINE HALL".
std::string sector_name_at(const Game& game, Vec2 at);

// Of a door between two places: that of the room beside it.
std::string door_place_name(const Game& game, const Door& door);

// What a marine has to do to open a gate that is held.
std::string door_sealed_hint_text(const Game& game, size_t door);

std::string_view sector_boss_kind_name(uint32_t sector);

// Ids of the machines that guard something, are awake and have not been announced yet.
std::vector<uint8_t> guard_machines(const Game& game);

// Of the cycle, from the second one on.
std::string_view shoulder_weapon_name(uint32_t cycle);

// What becomes of the machines in that cycle.
std::string_view cycle_news(uint32_t cycle);

// Tells once what a new cycle brings. Between two pieces of news stands a break.
constexpr std::string_view NEWS_BREAK = "  -  ";
void cycle_banner_step(Game& game);

// Shows the health of the boss or guard that was hurt last near the marine of this process.
void boss_bar_step(Game& game, float seconds);

// 1 at the moment at which the one that the bar shows loses health, 0 soon after.
float boss_bar_blow(const BossBar& bar);
