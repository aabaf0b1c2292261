#include "bot/bot_threats.h"

void bot_read_threats(const BotState&, const Game&, const Player&, BotSteer&) {
    // not written yet
}

std::optional<Vec2> bot_find_cover(const Game&, const Player&, Vec3, float) {
    // not written yet
    return {};
}
