#include "bot/bot_fight.h"

#include "bot/bot_pursuit.h"

void bot_combat_step(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    // not written yet: machines are left alone
    bot_pursue_goal(bot, game, marine, steer);
}

std::optional<size_t> bot_weapon_choice(BotState&, const Game&, const Player&) {
    // not written yet
    return {};
}
