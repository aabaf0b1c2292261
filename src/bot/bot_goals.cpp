/*
 * Puts numbers on what a bot could do and tells when a plan has lapsed. Goals are offered one at a
 * time to bot_score_goal, which reads the way from a DistanceField made beforehand and keeps the
 * leader in the GoalChoice. Later, bot_goal_still_valid compares the chosen goal with the present
 * state of the game, so that it can be dropped early. bot_weapon_score stands apart: it rates one
 * slot for a WeaponTask, and its result only has meaning beside other slots' scores for the same
 * task.
 */
#include "bot/bot_goals.h"

#include <algorithm>
#include <cmath>

#include "game/wardens.h"
#include "levels/world.h"

namespace {

bool pickup_is_there(const Game& game, const BotGoal& goal) {
    // A goal keeps no link to its pickup, so the pickup is found again by its kind and a place
    // within 4 units.
    return std::ranges::any_of(game.pickups, [&](const Pickup& pickup) {
        return !pickup.taken && PICKUP_GOALS[size_t(pickup.kind)].goal == goal.kind &&
               length(pickup.pos - goal.pos) <= 4;
    });
}

bool weapon_waits(const Level& level, const Player& marine) {
    return std::ranges::any_of(
        level.vaults, [&](const Vault& vault) { return !marine_owns(marine, vault.weapon); });
}

bool warden_lives(const Game& game) {
    const auto door = bot_warden_door(game.level);
    const auto guard = door ? door_find_live_guard(game, *door) : std::nullopt;
    return guard && game.machines[*guard].alive;
}

bool is_unseen(const BotState& bot, const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    // The grid check has to come first, as a cell outside has no entry in seen_cells.
    return world_has_cell(level, cell) && !bot.seen_cells[world_index(level, cell)];
}

bool is_same_goal(const BotGoal& a, const BotGoal& b) {
    return a.kind == b.kind && a.pos == b.pos && a.machine_id == b.machine_id && a.index == b.index;
}

float shots_left(const Player& marine, size_t slot) {
    const size_t pool = WEAPON_AMMO_TABLE[slot].pool;
    // Full from a fifth of the cap upward: with a cap of 200, 40 rounds count as 1 and 10 rounds
    // as 0.25.
    return std::min(float(marine.gear.ammo[pool]) / (0.2f * float(AMMO_CAP[pool])), 1.0f);
}

}  // namespace

std::optional<size_t> bot_warden_door(const Level& level) {
    const auto door = std::ranges::find_if(
        level.doors, [](const Door& other) { return other.locked && !other.wardens.empty(); });
    if (door == level.doors.end()) return {};
    return size_t(door - level.doors.begin());
}

bool bot_goal_still_valid(const BotState& bot, const Game& game, const Player& marine,
                          const BotGoal& goal) {
    const Level& level = game.level;
    switch (goal.kind) {
        case GoalKind::health:
        case GoalKind::armour:
        case GoalKind::ammunition:
        case GoalKind::fuse:
            return pickup_is_there(game, goal);
        case GoalKind::vault:
            return weapon_waits(level, marine);
        case GoalKind::machine:
            // Ends on arrival within 90 units, or once the machine has left the threat list.
            return length(goal.pos - ground(marine.pos)) > 90 &&
                   std::ranges::count(bot.threats, goal.machine_id, &ThreatEntry::machine_id) > 0;
        case GoalKind::prop:
            return goal.index < level.props.size() && level.props[goal.index].standing;
        case GoalKind::guarded_door:
            return warden_lives(game);
        case GoalKind::valve:
            return goal.index < level.pools.size() && level.pools[goal.index].valve_open <= 0;
        case GoalKind::boss:
            return !game.boss_down;
        case GoalKind::exit:
            return game.boss_down;
        case GoalKind::unexplored:
            return is_unseen(bot, level, goal.pos);
        // These lapse at once, so a bot that retreats chooses anew at each check.
        case GoalKind::retreat:
        case GoalKind::none:
            return false;
    }
    return false;
}

void bot_score_goal(GoalChoice& choice, const BotGoal& goal, float base, float weight) {
    constexpr float CONTINUITY = 6;
    const Cell cell = world_cell_at(goal.pos);
    // A ban covers the whole cell, whatever kind of goal lies in it.
    if (std::ranges::count(choice.banned, cell, &CellNote::cell) > 0) return;
    const float distance = bot_field_distance(choice.field, goal.pos);
    if (!std::isfinite(distance)) return;
    const float bonus = is_same_goal(goal, choice.current) ? CONTINUITY : 0;
    // With base 50, weight 0.5 and 40 cells to go this gives 30, or 36 for the current goal, so a
    // rival must beat it by more than 6.
    const float score = bonus + base - distance * weight;
    // The first reachable goal is taken even with a negative score; after that a tie keeps the
    // earlier one.
    if (choice.best.kind != GoalKind::none && score <= choice.score) return;
    choice.best = goal;
    choice.score = score;
}

float bot_weapon_score(const Player& marine, const WeaponTask& task, size_t slot) {
    if (slot >= WEAPONS || !weapon_is_usable(marine, slot)) return 0;
    const float distance = task.distance;
    const float need = task.tough || task.crowded ? 1.25f : 0.65f;
    const float rounds = task.tough ? 1 : 0.6f * shots_left(marine, slot) + 0.4f;
    switch (WeaponSlot(slot)) {
        case FIST:
            return distance < 70 ? 12 : 1;
        case SHOTGUN:
            // The spread counts in full while the target fills it: a size of 16 gives 42 up to
            // about 189 units, and half of that at 378.
            return rounds * 42 * std::min(2.6f * task.size / distance / 0.22f, 1.0f);
        case NAILGUN:
            return rounds * 78 * std::max(1 - distance / 1500, 0.2f);
        case ROCKET_LAUNCHER:
            // Outranks the other slots at any distance, as the next highest possible score is the
            // railgun's 120.
            if (task.soon_shut) return 130;
            return rounds * (distance < 170 ? 2 : need * 88 * std::max(1 - distance / 1300, 0.1f));
        case LIGHTNING:
            return rounds * (distance >= 900 ? 5 : task.soon_shut ? 60 : 95);
        case RAILGUN:
            return rounds * need * 80 * (distance > 240 ? 1.2f : 0.7f);
        case SWARM:
            return rounds * (distance < 200 || task.small_spot ? 5 : need * 92);
        case IMPLODER:
            if (distance < 240 || task.small_spot) return rounds;
            return rounds * (task.tough || task.crowded ? 105 : 20);
        case SHOULDER_WEAPON:
        case NO_WEAPON:
            return 0;
    }
    return 0;
}
