#include "game/game_messages.h"

void game_post_hud_message(Game&, uint8_t, std::string_view, float) {}

void game_set_hud_text(Game& game, std::string_view text, float seconds) {
    game.hud.text = text;
    game.hud.seconds = seconds;
}

std::string sector_name_at(const Game&, float, float) {
    return {};
}

std::string door_sealed_hint_text(const Game&, size_t) {
    return {};
}

std::string_view sector_boss_kind_name(uint32_t) {
    return {};
}

std::vector<uint8_t> guard_machines(const Game&) {
    return {};
}

void cycle_banner_step(Game&) {}

void boss_bar_step(Game&, float) {}
