#include "bot/bot_pursuit.h"

void bot_pursue_goal(BotState&, const Game&, const Player&, BotSteer&) {
    // not written yet
}
