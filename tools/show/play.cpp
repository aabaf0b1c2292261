/*
 * Lets marines of different skill play a sector and prints what each stretch of it cost them. In
 * each tick the goal is worked out afresh from the state of the game, the pilot turns it into
 * keys, and the game takes a step. Comparing the marine before and after that step gives the
 * damage and deaths of the current leg, which is printed and replaced once the goal's name
 * changes. A run ends when the game leaves the sector or the time is up.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "base/text.h"
#include "base/trig.h"
#include "bot/bot_move.h"
#include "enemies/kinds.h"
#include "game/game.h"
#include "game/sectors.h"
#include "game/wardens.h"
#include "levels/world.h"
#include "pilot.h"
#include "show.h"

namespace {

constexpr float GIVE_UP = 20 * 60;  // seconds

struct Somebody {
    std::string_view name;
    PilotSkill skill;
};
constexpr auto SOMEBODIES = std::to_array<Somebody>({
    {"sure",    {.aim_error = 0, .turn = 4.5f}                                },
    {"average", {.aim_error = 0.07f, .turn = 3, .footwork = 0.6f}             },
    {"new",     {.aim_error = 0.13f, .turn = 2.2f, .footwork = 0}             },
    {"stills",  {.aim_error = 0.12f, .turn = 9, .footwork = 0, .glance = 1.2f}},
});

// The name does more than label the output: a change of name ends a leg. Two wardens in a row
// therefore share one.
struct Goal {
    std::string name{};
    Vec2 pos{};
};

std::optional<Goal> next_fuse(const Game& game, Vec2 from) {
    std::optional<Goal> nearest;
    // One field around the marine serves all the fuses, instead of a search for each.
    const DistanceField field = bot_distance_field({}, game, from);
    float best = std::numeric_limits<float>::infinity();
    for (const Pickup& pickup : game.pickups) {
        if (pickup.kind != PickupKind::fuse || pickup.taken) continue;
        const float distance = bot_field_distance(field, pickup.pos);
        // As best begins at infinity, a fuse at infinite distance is not chosen.
        if (distance >= best) continue;
        best = distance;
        // Named after the count of fuses and not after the pickup, so the leg goes on when another
        // fuse becomes the nearest, and ends when the count rises.
        nearest = {fmt::format("fuse {}", game.fuses + 1), pickup.pos};
    }
    return nearest;
}

// What a marine is after: the weapon vault, the fuses, who holds a door, the boss, the way out.
Goal next_goal(const Game& game) {
    const Player& marine = game.players[game.local_index];
    // The goal lies 44 units in front of the vault, outside the 36 within which the pilot takes a
    // cell for blocked.
    for (const Vault& vault : game.level.vaults)
        if (!marine_owns(marine, vault.weapon))
            return {"vault", ground(vault.pos) + heading_direction(vault.yaw) * 44};
    if (const auto fuse = next_fuse(game, ground(marine.pos))) return *fuse;
    for (size_t door = 0; door < game.level.doors.size(); ++door)
        if (const auto guard = door_find_live_guard(game, door))
            return {"warden", ground(game.machines[*guard].pos)};
    // The name changes once the boss has been awake, which parts the way to it from the fight.
    for (const Machine& machine : game.machines)
        if (is_boss_kind(machine.kind) && !game.boss_down)
            return {machine.ever_awake ? "boss" : "on", ground(machine.pos)};
    // Reached only when nothing else is left. The sector must have an exit, for the optional is
    // read without a test.
    return {"exit", ground(*game.level.exit)};
}

// From one goal to the next.
struct Leg {
    std::string goal{};
    float start = 0;
    int hurt = 0;
    // Starts at 100, so health above that does not show in the report.
    int lowest_health = 100;
    int deaths = 0;
};

// What each kind of machine has cost since the sector began.
std::string harm_text(const Game& game) {
    std::string text;
    for (size_t kind = 0; kind < MACHINE_KINDS; ++kind)
        if (const int harm = game.harm.damage_by_kind[kind])
            text += fmt::format("  {} {}", MACHINE_STATS[kind].id, harm);
    return text;
}

void leg_print(const Leg& leg, const Game& game, float time) {
    const Player& marine = game.players[game.local_index];
    fmt::print(
        "  {:<7} {:4.0f} s  hurt {:4}  lowest {:3}  deaths {}  left {:3} + {:3}  "
        "shells {:3}  nails {:3}  kills {:2}{}\n",
        leg.goal, time - leg.start, leg.hurt, leg.lowest_health, leg.deaths, marine.health,
        marine.armour, marine.gear.ammo[SHELLS], marine.gear.ammo[NAILS], game.kills,
        harm_text(game));
}

// What the marine's health and armour were before the tick tells what the tick cost.
void leg_note(Leg& leg, const Player& before, const Player& after) {
    // Both are added up, so that damage taken by the armour counts too. Only the balance of a tick
    // is seen: 20 lost and 25 picked up gives -5, which adds nothing.
    const int lost = before.health + before.armour - after.health - after.armour;
    if (before.alive && lost > 0) leg.hurt += lost;
    if (before.alive && !after.alive) ++leg.deaths;
    leg.lowest_health = std::min(leg.lowest_health, after.health);
}

// Where a marine fell, and what it had suffered from whom.
void fall_print(const Player& before, const Game& game) {
    const Player& after = game.players[game.local_index];
    if (!before.alive || after.alive) return;
    fmt::print("  falls at {:.1f},{:.1f}:{}\n", after.pos.x / CELL_SIZE, after.pos.z / CELL_SIZE,
               harm_text(game));
}

void sector_play(uint32_t sector, const PilotSkill& skill) {
    Pilot pilot{.skill = skill};
    Game game = game_new(0);
    sector_enter(game, level_build(sector), false);
    Leg leg{.goal = next_goal(game).name};
    float time = 0;  // restarts included
    for (; game.level.index == sector && time < GIVE_UP; time += TICK) {
        // This has to be a copy, because the step changes the player and both states are compared
        // afterwards.
        const Player before = game.players[game.local_index];
        const Goal goal = next_goal(game);
        // While the marine is dead the old leg goes on, whatever the goal has become; a new one
        // begins only from a living marine.
        if (goal.name != leg.goal && before.alive) {
            leg_print(leg, game, time);
            leg = {.goal = goal.name, .start = time};
        }
        LocalInput input = pilot_input(pilot, game, goal.pos);
        // The key is down in even seconds of the game's clock and up in odd ones, so a marine that
        // falls in an odd second lies until the next.
        input.restart = !before.alive && int(game.clock) % 2 == 0;
        game_step(game, input, {});
        leg_note(leg, before, game.players[game.local_index]);
        fall_print(before, game);
    }
    // The last leg has no goal after it that would have printed it.
    leg_print(leg, game, time);
    const Vec3 end = game.players[game.local_index].pos;
    fmt::print("  {}\n", game.level.index != sector
                             ? "gets out"
                             : fmt::format("never gets out, and stands at {:.2f},{:.2f}",
                                           end.x / CELL_SIZE, end.z / CELL_SIZE));
}

int play_show(Words words) {
    // The sector must be given as a number, or the command fails; a bad count of runs falls back
    // to 1.
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    const int times = words.size() > 1 ? text_number<int>(words[1]).value_or(1) : 1;
    for (const Somebody& somebody : SOMEBODIES) {
        for (int time = 0; time < times; ++time) {
            fmt::print("{} {}\n", somebody.name, time + 1);
            PilotSkill skill = somebody.skill;
            // The game is set up alike for each run, so the habit is what sets runs of one skill
            // apart.
            skill.habit = float(time);
            sector_play(*sector, skill);
        }
    }
    return 0;
}

const bool added =
    show_add({"play", "SECTOR [TIMES]",
              "marines of three skills play a sector: what each part of it takes", play_show});

}  // namespace
