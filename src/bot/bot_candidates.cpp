/*
 * Weighs what a marine could do next and gives back the goal that scores best. bot_choose_goal
 * builds a Mind, then runs the offer functions one after another; they turn parts of the game and
 * of the bot's memory into goals with a base worth and a weight, and pass them to bot_score_goal
 * together with mind.choice, which gathers the winner. Game and bot are only read, so the choice
 * is the one thing that the offers share and change. The base worths compete with each other: to
 * raise one number is to push back all other aims.
 */
#include "bot/bot_candidates.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "base/numbers.h"
#include "base/trig.h"
#include "bot/bot_goals.h"
#include "bot/bot_sight.h"
#include "enemies/enemies.h"
#include "game/wardens.h"
#include "levels/world.h"

namespace {

// What the candidates are judged by.
struct Mind {
    // References into what the caller holds: a Mind must not outlive the call that made it.
    const BotState& bot;
    const Game& game;
    const Player& marine;
    const DistanceField& field;
    float fitness;  // of the marine: the better, the sooner it goes for what is dangerous
    GoalChoice choice;
};

// Nobody walks where machines and props stand: the places beside them are offered.
void offer_sides(Mind& mind, BotGoal goal, float distance, float base, float weight) {
    // Kept apart because goal.pos is overwritten on each round. The goal is a copy, so the
    // caller's own keeps its middle.
    const Vec2 middle = goal.pos;
    for (const Cell side : CELL_SIDES) {
        goal.pos = middle + Vec2{float(side.x), float(side.z)} * distance;
        bot_score_goal(mind.choice, goal, base, weight);
    }
}

// The middle is scored before its sides, so it wins a tie with them. Pylons go straight to
// offer_sides and leave the middle out.
void offer_with_sides(Mind& mind, const BotGoal& goal, float distance, float base, float weight) {
    bot_score_goal(mind.choice, goal, base, weight);
    offer_sides(mind, goal, distance, base, weight);
}

// --- Supplies

// It has found guns, and all of them are empty.
bool is_starved(const Player& marine) {
    bool owns_gun = false;
    for (size_t slot = NAILGUN; slot < WEAPONS; ++slot) {
        // One usable gun settles it. A marine that owns no gun leaves the loop with owns_gun still
        // false, and so does not count as starved.
        if (weapon_is_usable(marine, slot)) return false;
        owns_gun |= marine_owns(marine, slot);
    }
    return owns_gun;
}

// Weapons that cost nothing to fire have a pool in the table too; without the test of per_shot
// they would make that pool look needed.
bool uses_rounds(const Player& marine, size_t pool) {
    return std::ranges::any_of(WEAPON_AMMO_TABLE, [&](const WeaponAmmo& weapon) {
        return weapon.per_shot > 0 && weapon.pool == pool && marine_owns(marine, weapon.slot);
    });
}

void offer_ammunition(Mind& mind, const BotGoal& goal, size_t pool) {
    const float full = float(mind.marine.gear.ammo[pool]) / float(AMMO_CAP[pool]);
    if (full >= 1) return;
    // This has to come before the test for starving, or rounds for a gun that it does not own
    // would be worth 70 as well.
    if (!uses_rounds(mind.marine, pool)) return bot_score_goal(mind.choice, goal, 5, 1);
    if (is_starved(mind.marine)) return bot_score_goal(mind.choice, goal, 70, 0.5f);
    // The worth grows with the square of what is missing: an empty pool gives 32, a half-full one
    // 12.5, and one filled to nine tenths about 6.3.
    bot_score_goal(mind.choice, goal, (1 - full) * (1 - full) * 26 + 6, 1);
}

// What lies at the feet of a boss that fights costs more than it gives. A serpent is soon
// elsewhere.
bool is_under_boss(const Mind& mind, Vec2 at) {
    constexpr float BERTH = 70;
    // Only bosses that the bot has noticed count. With a striking reach of 100, pickups nearer
    // than 170 to the boss are left alone.
    return std::ranges::any_of(mind.bot.threats, [&](const ThreatEntry& threat) {
        const Machine* boss = threat.noticed ? bot_machine(mind.game, threat.machine_id) : nullptr;
        return boss && is_boss_kind(boss->kind) && !boss->body && boss->awake &&
               length(ground(boss->pos) - at) < bot_striking_reach(*boss) + BERTH;
    });
}

void offer_pickups(Mind& mind) {
    const float missing = float(100 - mind.marine.health);
    const auto armour = float(mind.marine.armour);
    const bool has_gun = bot_has_gun(mind.marine);  // without one it has no choice
    for (const Pickup& pickup : mind.game.pickups) {
        if (pickup.taken || (has_gun && is_under_boss(mind, pickup.pos))) continue;
        // The table is indexed by the pickup's kind, so its rows must stay in the order of that
        // enum.
        const PickupGoal& row = PICKUP_GOALS[size_t(pickup.kind)];
        const BotGoal goal{.kind = row.goal, .pos = pickup.pos};
        // Health 50 makes this 45, and health 20 makes it 72. Above 80 it is not offered at all.
        if (row.goal == GoalKind::health && mind.marine.health <= 80)
            bot_score_goal(mind.choice, goal, 0.9f * missing, 1);
        // Wounds raise the worth of armour and armour already worn lowers it: health 50 with
        // armour 40 gives 10 + 24 - 4 = 30.
        if (row.goal == GoalKind::armour && mind.marine.armour < 80)
            bot_score_goal(mind.choice, goal, 0.2f * missing + 24 - 0.1f * armour, 1);
        if (row.goal == GoalKind::ammunition) offer_ammunition(mind, goal, row.pool);
        if (row.goal == GoalKind::fuse) bot_score_goal(mind.choice, goal, 45, 0.6f);
    }
}

void offer_vaults(Mind& mind) {
    for (const Vault& vault : mind.game.level.vaults) {
        if (marine_owns(mind.marine, vault.weapon)) continue;
        const bool is_open = vault.state == VaultState::open;
        // The goal is a spot before the vault, closer in once it is open. Any state but open
        // counts as closed here.
        const Vec2 front = heading_direction(vault.yaw) * (is_open ? 44.0f : 96.0f);
        const BotGoal goal{.kind = GoalKind::vault, .pos = ground(vault.pos) + front};
        bot_score_goal(mind.choice, goal, is_open ? 90 : 55, 0.6f);
    }
}

// --- Machines, and what they hold

void offer_lost_machines(Mind& mind) {
    for (const ThreatEntry& threat : mind.bot.threats) {
        // At the same 0.6 seconds is_candidate in the fight drops a machine as a target, unless
        // the marine was hurt just now. So the search takes over where the fight ends.
        if (!threat.noticed || threat.unseen_time < 0.6f) continue;
        const BotGoal goal{
            .kind = GoalKind::machine, .machine_id = threat.machine_id, .pos = ground(threat.pos)};
        bot_score_goal(mind.choice, goal, 24, 1);
    }
}

// A living machine first, then a titan: both can hold the same door.
void offer_wardens(Mind& mind) {
    const auto door = bot_warden_door(mind.game.level);
    if (!door) return;
    // Slightly below the worth of a pylon, and like it dependent on fitness: a wounded marine puts
    // the guards off.
    const float base = mind.fitness - 2;
    const auto guard = door_find_live_guard(mind.game, *door);
    if (guard && mind.game.machines[*guard].alive) {
        const Vec2 at = ground(mind.game.machines[*guard].pos);
        offer_with_sides(mind, {.kind = GoalKind::guarded_door, .pos = at}, 192, base, 0.25f);
    }
    for (const uint8_t warden : mind.game.level.doors[*door].wardens) {
        // The subtraction is unsigned: a warden numbered below the titans wraps round to a huge
        // index, which the range check on the next line throws out.
        const size_t titan = size_t(warden) - FIRST_TITAN_WARDEN;
        if (titan >= mind.game.titan.list.size() || !mind.game.titan.list[titan].alive) continue;
        const Vec2 at = ground(mind.game.titan.list[titan].pos);
        offer_with_sides(mind, {.kind = GoalKind::guarded_door, .pos = at}, 256, base, 0.25f);
        // The first living titan is enough; the door's other wardens get their turn on a later
        // choice.
        return;
    }
}

// How much a boss has to wait for a marine who lacks rounds and armour, as long as some lie about.
float supplies_missing(const Player& marine) {
    // Armour 50 and three half-full pools give 0.5 + 1.5 = 2, so 20 is taken off the boss's worth.
    // No armour and empty pools take off 40, armour 100 and full pools nothing.
    float missing = 1 - 0.01f * float(marine.armour);
    for (const size_t pool : {NAILS, ROCKETS, CELLS})
        missing += 1 - float(marine.gear.ammo[pool]) / float(AMMO_CAP[pool]);
    return 10 * missing;
}

// Titans sleep while a pylon stands.
void offer_titan(Mind& mind) {
    if (bot_pylon_stands(mind.game.level)) return;
    const auto titan = std::ranges::find_if(
        mind.game.titan.list, [](const Titan& other) { return other.alive && other.boss; });
    if (titan == mind.game.titan.list.end()) return;
    // A titan that is awake is worth 10 more than one asleep.
    const float eagerness = titan->awake ? 6 : -4;
    // Eight spots on a ring, an eighth of a turn apart, so that the fight can start from whichever
    // side scores best.
    for (int side = 0; side < 8; ++side) {
        const Vec2 off = heading_direction(TAU * float(side) / 8) * 576;
        const BotGoal goal{.kind = GoalKind::boss, .pos = ground(titan->pos) + off};
        bot_score_goal(mind.choice, goal, mind.fitness + eagerness - supplies_missing(mind.marine),
                       0.2f);
    }
}

void offer_boss(Mind& mind) {
    // A sealed boss is passed over, and of several the first in the list is taken.
    const auto boss = std::ranges::find_if(mind.game.machines, [](const Machine& machine) {
        return machine.alive && !machine.sealed && is_boss_kind(machine.kind);
    });
    if (boss == mind.game.machines.end()) return;
    const BotGoal goal{.kind = GoalKind::boss, .pos = ground(boss->pos)};
    offer_with_sides(mind, goal, 128, mind.fitness - 4 - supplies_missing(mind.marine), 0.2f);
}

// --- The sector's works

void offer_pylons(Mind& mind) {
    for (const uint64_t pylon : mind.game.level.pylons) {
        // An entry may point past the props; it is skipped before it is used as an index.
        if (pylon >= mind.game.level.props.size()) continue;
        const Prop& prop = mind.game.level.props[pylon];
        if (!prop.standing) continue;
        const BotGoal goal{.kind = GoalKind::prop, .index = pylon, .pos = prop.pos};
        offer_sides(mind, goal, 128, mind.fitness, 0.3f);
    }
}

// Relays only while they hold a door.
bool is_worth_a_shot(const Level& level, size_t prop) {
    // What has fallen is out at once, so the marine does not go back to a switch that it has
    // already shot.
    if (!level.props[prop].standing) return false;
    if (std::ranges::count(level.bridge_switches, prop, &PropLink::prop) > 0) return true;
    return std::ranges::any_of(level.breakers, [&](const PropLink& relay) {
        return relay.prop == prop && relay_holds_gate(level, relay);
    });
}

void offer_switches(Mind& mind) {
    for (const ObjectSpots& spots : mind.bot.object_spots) {
        if (!is_worth_a_shot(mind.game.level, spots.prop)) continue;
        // The goal's place is where to stand and its index is what to shoot at, so the two lie
        // apart here.
        for (const Vec2 point : spots.points) {
            const BotGoal goal{.kind = GoalKind::prop, .index = spots.prop, .pos = point};
            bot_score_goal(mind.choice, goal, mind.fitness + 6, 0.3f);
        }
    }
}

void offer_valves(Mind& mind) {
    const Level& level = mind.game.level;
    for (size_t pool = 0; pool < level.pools.size(); ++pool) {
        if (level.pools[pool].valve_open > 0) continue;
        const Prop& valve = level.props[level.pools[pool].valve];
        const Vec2 front = valve.pos + heading_direction(valve.rotation) * 44;
        // The index is that of the pool, not of the valve's prop, unlike in the goals of kind
        // prop.
        const BotGoal goal{.kind = GoalKind::valve, .index = pool, .pos = front};
        bot_score_goal(mind.choice, goal, 8 + mind.fitness, 0.3f);
    }
}

void offer_exit(Mind& mind) {
    // Both are needed: a level may have no exit set, and it is dereferenced below.
    if (!mind.game.boss_down || !mind.game.level.exit) return;
    const BotGoal goal{.kind = GoalKind::exit, .pos = ground(*mind.game.level.exit)};
    bot_score_goal(mind.choice, goal, 34, 0.4f);
}

// --- What it has not seen yet

std::optional<Vec2> nearest_unseen(const Mind& mind) {
    const Level& level = mind.game.level;
    float best = std::numeric_limits<float>::infinity();
    std::optional<Vec2> nearest;
    for (size_t i = 0; i < mind.field.dist.size(); ++i) {
        // Starting from infinity, this also skips cells whose distance is infinite. Being strict,
        // it keeps the first of equally near cells. The field, the seen cells and the level's
        // kinds must share one row-by-row order.
        if (mind.field.dist[i] >= best || mind.bot.seen_cells[i]) continue;
        const Cell cell{int(i % level.width), int(i / level.width)};
        if (level.kind[i] != CellKind::open) continue;
        if (std::ranges::count(mind.bot.banned_cells, cell, &CellNote::cell) > 0) continue;
        best = mind.field.dist[i];
        nearest = cell_centre(cell);
    }
    return nearest;
}

void offer_unseen(Mind& mind) {
    const BotGoal& current = mind.bot.goal;
    // The cell that is nearest changes as the marine walks. The current goal is offered again, and
    // first, so that it can hold its own against the new one.
    if (current.kind == GoalKind::unexplored &&
        bot_goal_still_valid(mind.bot, mind.game, mind.marine, current))
        bot_score_goal(mind.choice, current, 20, 0.8f);
    if (const auto cell = nearest_unseen(mind))
        bot_score_goal(mind.choice, {.kind = GoalKind::unexplored, .pos = *cell}, 20, 0.8f);
}

}  // namespace

// This tells what a prop is, not whether it still matters: a fallen switch and a relay that holds
// no door count too.
bool bot_is_switch(const Level& level, size_t prop) {
    return std::ranges::count(level.breakers, prop, &PropLink::prop) > 0 ||
           std::ranges::count(level.bridge_switches, prop, &PropLink::prop) > 0;
}

// Of two that are worth the same the first one is taken.
BotGoal bot_choose_goal(const BotState& bot, const Game& game, const Player& marine,
                        const DistanceField& field) {
    // Health 100 and armour 50 give a fitness of 22.5, health 20 without armour only 4. So a weak
    // marine turns to supplies before pylons, wardens and bosses.
    Mind mind{
        .bot = bot,
        .game = game,
        .marine = marine,
        .field = field,
        .fitness = 0.2f * float(marine.health) + 0.05f * float(marine.armour),
        .choice = {.banned = bot.banned_cells, .current = bot.goal, .field = field}
    };
    offer_pickups(mind);
    offer_vaults(mind);
    offer_lost_machines(mind);
    // Pylons and switches have to be shot, so without a gun they are not offered.
    if (bot_has_gun(marine)) {
        offer_pylons(mind);
        offer_switches(mind);
    }
    offer_valves(mind);
    offer_exit(mind);
    offer_wardens(mind);
    offer_titan(mind);
    offer_boss(mind);
    offer_unseen(mind);
    return mind.choice.best;
}
