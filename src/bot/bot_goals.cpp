#include "bot/bot_goals.h"

bool bot_goal_still_valid(const BotState&, const Game&, const Player&, const BotGoal&) {
    // not written yet
    return false;
}

void bot_score_goal(GoalChoice&, const BotGoal&, float, float) {
    // not written yet
}

float bot_weapon_score(const Player&, const WeaponTask&, size_t) {
    // not written yet
    return 0;
}
