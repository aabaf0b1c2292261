#pragma once

#include <array>
#include <span>

#include "base/tables.h"
#include "bot/bot.h"
#include "bot/bot_move.h"

// What goals and weapons are worth to a bot.

// Which goal a pickup is.
struct PickupGoal {
    PickupKind kind;
    GoalKind goal;
    size_t pool = 0;  // of ammunition
};
constexpr auto PICKUP_GOALS = std::to_array<PickupGoal>({
    {PickupKind::health,  GoalKind::health,     0      },
    {PickupKind::armour,  GoalKind::armour,     0      },
    {PickupKind::shells,  GoalKind::ammunition, SHELLS },
    {PickupKind::nails,   GoalKind::ammunition, NAILS  },
    {PickupKind::rockets, GoalKind::ammunition, ROCKETS},
    {PickupKind::cells,   GoalKind::ammunition, CELLS  },
    {PickupKind::fuse,    GoalKind::fuse,       0      },
    {PickupKind::slugs,   GoalKind::ammunition, SLUGS  },
    {PickupKind::map,     GoalKind::none,       0      },
});
static_assert(table_is_complete(PICKUP_GOALS, &PickupGoal::kind));

// The first door that is locked and has wardens.
std::optional<size_t> bot_warden_door(const Level& level);

// Does the goal still make sense?
bool bot_goal_still_valid(const BotState& bot, const Game& game, const Player& marine,
                          const BotGoal& goal);

// The best goal so far, and what each one is measured by.
struct GoalChoice {
    std::span<const CellNote> banned{};
    BotGoal current{};  // is preferred a little
    const DistanceField& field;
    BotGoal best{};
    float score = 0;
};

// Offers a goal: it is worth `base`, less `weight` for each cell of the way.
void bot_score_goal(GoalChoice& choice, const BotGoal& goal, float base, float weight);

// What the marine is to shoot at.
struct WeaponTask {
    bool tough = false;       // a titan, or a machine with much health
    bool crowded = false;     // three or more are near
    bool small_spot = false;  // nothing else on it is worth a round
    bool soon_shut = false;   // it has to be hit hard while it is open
    float distance = 0;
    float size = 0;
};

// 0 for a weapon that the marine cannot use.
float bot_weapon_score(const Player& marine, const WeaponTask& task, size_t slot);
