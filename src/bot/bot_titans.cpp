#include "bot/bot_titans.h"

#include "bot/bot_fight.h"

void bot_titan_fight(BotState& bot, const Game& game, const Player& marine, size_t,
                     BotSteer& steer) {
    // not written yet: titans are left alone
    bot_combat_step(bot, game, marine, steer);
}
