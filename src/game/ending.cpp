/*
 * Carries a cycle from the death of its last boss to the start of the next one.
 * ending_silence_machines drops the machines and creates game.ending; from then on ending_step
 * advances the timer in it and, after a few seconds of normal play, takes over the tick, closes
 * the statistics and lines the marines up. The place for the line is found by trying angles and
 * distances around the fallen boss until marines, line of sight and camera path all fit. The
 * Ending record keeps the state between ticks: clock, fade, button latch, chosen place and
 * results.
 */
#include "game/ending.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/game_tick.h"
#include "game/scores.h"
#include "game/sectors.h"
#include "levels/world.h"

namespace {

// On the clock of the ending, which begins at -21 s; at 0 the results come up.
constexpr float WORLD_STOPS = -17;
// Between -17 s and -15 s a press is noted in the latch but changes nothing, so firing on after
// the fight does not cut the scene short.
constexpr float MAY_SKIP = -15;
constexpr float MAY_GO_ON = 8;
constexpr float FADE_TIME = 1.2f;

// Where a marine stands: to the right of the middle of the line, and before it.
struct Place {
    float aside = 0;
    float ahead = 0;
};
struct Formation {
    // Equals the largest `aside` among the places. ending_shot derives distance and height of view
    // from it, so the two must change together.
    float half_width;
    std::array<Place, 4> places;
};
// By the number of marines.
constexpr auto FORMATIONS = std::to_array<Formation>({
    {0,  {{{0, 0}}}                                  },
    {30, {{{-30, 0}, {30, 0}}}                       },
    {52, {{{0, 16}, {-52, -6}, {52, -6}}}            },
    {74, {{{-26, 14}, {26, 14}, {-74, -8}, {74, -8}}}},
});

// Clamped at both ends: no marines get the formation for one, and more than four get the formation
// for four.
const Formation& formation_of(size_t marines) {
    return FORMATIONS[clamp(marines, 1, FORMATIONS.size()) - 1];
}

Vec2 line_up_centre(const Ending& ending) {
    return ground(ending.focus) + heading_direction(ending.angle) * ending.distance;
}

// The second vector is `ahead` turned by a right angle, so a negative `aside` goes to the opposite
// flank.
Vec2 line_up_spot(const Ending& ending, const Place& place) {
    const Vec2 ahead = heading_direction(ending.angle);
    return line_up_centre(ending) + ahead * place.ahead + Vec2{-ahead.z, ahead.x} * place.aside;
}

// --- A place for the line-up

bool is_dry_around(const Level& level, Vec2 at) {
    constexpr float REACH = 18;
    constexpr auto AROUND = std::to_array<Vec2>({
        {0,      0     },
        {REACH,  0     },
        {-REACH, 0     },
        {0,      REACH },
        {0,      -REACH}
    });
    return std::ranges::none_of(
        AROUND, [&](Vec2 way) { return world_cell_is_wet(level, world_cell_at(at + way)); });
}

// Only the places in use are tested. `floor` is the height at the centre of the line, and a spot
// may differ from it by 24 at most, so nobody stands on a ledge or in a pit.
bool marines_fit(const Level& level, const Ending& ending, size_t marines, float floor) {
    const Formation& formation = formation_of(marines);
    return std::ranges::all_of(formation.places.begin(),
                               formation.places.begin() + std::min<size_t>(marines, 4),
                               [&](const Place& place) {
                                   const Vec2 spot = line_up_spot(ending, place);
                                   return is_dry_around(level, spot) &&
                                          std::abs(level_floor_at(level, spot) - floor) <= 24 &&
                                          world_circle_fits(level, spot, 18, floor, false);
                               });
}

// All along its way, and as long as anybody will look on.
bool camera_is_free(const Game& game, const Ending& ending) {
    // Nine steps of 3.25 s cover the move of 26 s. The last two times are the extremes of the
    // sway: 31.4 s after the move the sine has gone through 1.57 rad, and 94.2 s after it through
    // 4.71 rad. They must follow the constants in ending_shot.
    constexpr auto TIMES =
        std::to_array<float>({0, 3.25f, 6.5f, 9.75f, 13, 16.25f, 19.5f, 22.75f, 26, 57.4f, 120.2f});
    return std::ranges::all_of(TIMES, [&](float time) {
        const auto [eye, look] = ending_shot(game.level, ending, game.players.size(), time);
        return game_point_visible_from(game, eye, look);
    });
}

// Reads angle and distance from `ending`, so line_up_choose has to store a candidate there before
// it asks.
bool line_up_fits(const Game& game, const Ending& ending) {
    const Vec2 centre = line_up_centre(ending);
    const float floor = level_floor_at(game.level, centre);
    return marines_fit(game.level, ending, game.players.size(), floor) &&
           world_line_clear(game.level, at_height(centre, floor + 40), raised(ending.focus, 40)) &&
           camera_is_free(game, ending);
}

// Away from the portal, or toward where the marines came from.
float line_up_angle(const Level& level, Vec2 focus) {
    // A portal right at the focus would give no direction, hence the least distance of 1.
    if (level.exit && length(focus - ground(*level.exit)) > 1)
        return heading_of(focus - ground(*level.exit));
    return heading_of(level.start - focus);
}

// Up to 70 candidates: at each turn all five distances are tried before the next, wider turn. The
// first that fits stays in `ending`.
void line_up_choose(const Game& game, Ending& ending) {
    constexpr auto TURNS = std::to_array<float>(
        {0, 0.35f, -0.35f, 0.7f, -0.7f, 1.05f, -1.05f, 1.4f, -1.4f, 1.9f, -1.9f, 2.5f, -2.5f, PI});
    const float angle = line_up_angle(game.level, ground(ending.focus));
    for (const float turn : TURNS) {
        for (const float distance : {180.0f, 220.0f, 150.0f, 260.0f, 120.0f}) {
            ending.angle = angle + turn;
            ending.distance = distance;
            if (line_up_fits(game, ending)) return;
        }
    }
    // Nothing has fitted, so the unturned angle is taken with a middle distance. The distance must
    // be positive, because marines_line_up takes that as the sign that a place has been chosen.
    ending.angle = angle;
    ending.distance = 150;
}

// --- The marines

void marine_stand(const Level& level, Player& marine, const Ending& ending, const Place& place) {
    const Vec2 spot = line_up_spot(ending, place);
    marine.pos = at_height(spot, level_floor_at(level, spot) + EYE_HEIGHT);
    marine.velocity = {};
    marine.on_ground = true;
    // Fans the line out a little: a marine 74 aside is turned by 0.37 rad, one in the middle not
    // at all.
    marine.yaw = ending.angle + 0.005f * place.aside;
    marine.pitch = -0.32f;
    // Has to come before `alive` is set. Survivors keep the health they had.
    if (!marine.alive) marine.health = 100;
    marine.alive = true;
    marine.state = IN_PLAY;  // also who was still on the way
    marine.dead_time = marine.bleed_out = marine.revive = 0;

    MarineGear& gear = marine.gear;
    // The range is tested first, so that weapon_bit is not asked about a number that is no weapon.
    // The shotgun is added to `owned` below, in case the marine had none.
    if (gear.weapon >= WEAPONS || !(gear.owned & weapon_bit(gear.weapon))) gear.weapon = SHOTGUN;
    gear.weapon_wanted = gear.weapon;
    gear.owned |= weapon_bit(gear.weapon);
    gear.hands = ViewmodelState::idle;
    gear.hands_time = gear.hands_length = gear.fire_cooldown = gear.shoulder_time = 0;
    gear.charge = gear.lock = 0;
}

// Again whenever somebody has come or gone.
void marines_line_up(Game& game, Ending& ending) {
    uint8_t present = 0;
    // One bit for each marine, from the low three bits of its id. Comparing masks also notices
    // when one leaves and another joins in the same tick, which a count would miss.
    for (const Player& marine : game.players) present |= uint8_t(1 << (marine.id & 7));
    if (present == ending.placed_mask) return;
    // Chosen once. Later arrivals change the formation, but the line keeps its centre and
    // direction.
    if (ending.distance <= 0) line_up_choose(game, ending);
    const auto& places = formation_of(game.players.size()).places;
    for (size_t i = 0; i < game.players.size(); ++i)
        marine_stand(game.level, game.players[i], ending, places[std::min<size_t>(i, 3)]);
    game.previous = {};
    ending.placed_mask = present;
}

// --- The course of the ending

void run_tally(Game& game, Ending& ending) {
    // Runs once: the state set further down turns later ticks away, which would otherwise append
    // every marine's result again.
    if (game.end_state == EndState::cleared) return;
    secrets_count(game);
    stats_close_sector(game.stats, game.level.index);
    for (const Player& marine : game.players) {
        const auto stats = std::ranges::find(game.stats.run, marine.id, &MarineStats::id);
        EndingResult& result = ending.results.emplace_back(EndingResult{.id = marine.id});
        // A marine without an entry still gets a result, with its id and default numbers.
        if (stats == game.stats.run.end()) continue;
        result.score = int(kills_of(*stats));
        result.deaths = int(stats->counters[MarineStats::deaths]);
    }
    ending.run_time = game.run.time;
    ending.kills = game.run.kills;
    ending.secrets_found = game.run.secrets_found;
    ending.secrets_total = game.run.secrets_total;
    game.end_state = EndState::cleared;
    game.projectiles.clear();
    game.beams.clear();
    game.hud.boss_bar.reset();
}

// A new press skips what comes before the results, and later begins the next cycle.
void presses_take(Ending& ending, const LocalInput& local) {
    const bool held = local.fire || local.second || local.restart || local.use;
    // The exchange stands first, so that the latch is updated on every call, also when nothing is
    // held. With the operands swapped a release would go unnoticed and no second press would
    // count.
    const bool is_new = !std::exchange(ending.latch, held) && held;
    if (ending.fade >= 0) {
        ending.fade += TICK;
    } else if (ending.timer < 0) {
        // Jumps to the results. The same press cannot also start the fade, which needs a new one 8
        // s later.
        if (is_new && ending.timer > MAY_SKIP) ending.timer = 0;
    } else if (is_new && ending.timer >= MAY_GO_ON) {
        // Any value from 0 up means that the fade is running; from the next tick on the first
        // branch carries it further and presses no longer matter.
        ending.fade = TICK;
    }
}

// The sparks fly even when the pose yields no ragdoll.
void machine_collapse(Game& game, const Machine& machine) {
    if (auto body = machine_ragdoll_from_pose(game, machine, {.point = machine_aim_point(machine)}))
        ragdolls_add(game.ragdolls, std::move(*body));
    const float height = stats_of(machine.kind).height * machine_scale(machine);
    particles_burst(game, raised(machine.pos, 0.7f * height), 5, 0xFFB060, 70, 1.1f);
}

}  // namespace

// True only until the ending exists, so ask before ending_silence_machines has run.
bool boss_ends_cycle(const Game& game) {
    return game.level.index == LAST_SECTOR && !game.ending;
}

bool cycle_is_won(const Game& game) {
    return game.boss_down && game.level.index == LAST_SECTOR;
}

// The news depends on boss_ends_cycle: on the last sector this must be called before the ending is
// created, or the message would speak of a portal.
void boss_beaten(Game& game, std::string_view name) {
    game.boss_down = true;
    const std::string_view news =
        boss_ends_cycle(game) ? "THE MACHINES FALL SILENT" : "PORTAL OPEN";
    game_post_hud_message(game, EVERYBODY, fmt::format("{} DESTROYED - {}", name, news), 5);
}

bool ending_is_shown(const Game& game) {
    return game.ending && game.ending->timer >= 0;
}

// Depends on nothing but its arguments, so camera_is_free can test the very path that will be
// shown. As `moved` goes from 0 to 1, the angle beside the line goes from 0.55 to -0.3 rad and the
// eye rises from 24 to 64 above the floor. The distance shrinks from 270 to 180 for one marine,
// and from 366 to about 321 for four, whose line is wider.
EndingShot ending_shot(const Level& level, const Ending& ending, size_t marines, float time) {
    constexpr float MOVE_TIME = 26;  // then it only sways
    const Vec2 centre = line_up_centre(ending);
    const float floor = level_floor_at(level, centre);
    const float width = formation_of(marines).half_width;
    const float moved = smooth(clamp(time / MOVE_TIME, 0, 1));
    // Zero until the move is over, so the sway sets in without a jump.
    const float sway = 0.2f * sine(-0.05f * std::max(time - MOVE_TIME, 0.0f));
    const float angle = ending.angle + 0.55f - 0.85f * moved + sway;
    const float distance = 270 + 1.3f * width - moved * (90 - 0.6f * width);
    // The more marines, the higher the table of their results, which they stand above.
    const float look = floor + 20 - 0.25f * width;
    return {at_height(centre + heading_direction(angle) * distance, floor + 24 + 40 * moved),
            at_height(mix(centre, ground(ending.focus), 0.25f), look)};
}

// Switches the machines off directly instead of through machine_kill. Only the nearest eight
// within reach fall as ragdolls, which bounds the work of this one tick.
void ending_silence_machines(Game& game, Vec3 point) {
    constexpr size_t MOST_BODIES = 8;
    constexpr float REACH = 1600;
    constexpr float LONG_DEAD = 10'000;
    const auto distance = [&](const Machine* machine) {
        return length(ground(machine->pos - point));
    };
    // Pointers into game.machines: nothing may be added to or removed from it until the loop below
    // is done.
    std::vector<Machine*> machines;
    for (Machine& machine : game.machines)
        if (machine.alive) machines.push_back(&machine);
    // Nearest first, so that the index alone tells who is among the eight. Equal distances keep
    // their order in the list.
    std::ranges::stable_sort(machines, {}, distance);
    for (size_t i = 0; i < machines.size(); ++i) {
        Machine& machine = *machines[i];
        const bool is_seen = i < MOST_BODIES && distance(&machine) < REACH;
        if (is_seen) machine_collapse(game, machine);
        machine.health = 0;
        machine.alive = false;
        // It lies there already: no slow death follows.
        machine.death_time = is_seen ? dying_time(machine.kind) + 2 * TICK : LONG_DEAD;
    }
    // Shots of the marines fly on, since the world still runs for a few seconds.
    std::erase_if(game.projectiles, [](const Projectile& shot) { return !shot.from_marine; });
    std::erase_if(game.beams, &Beam::hostile);
    // From here on boss_ends_cycle is false and ending_step has something to do.
    game.ending = Ending{.focus = point};
}

bool ending_step(Game& game, const LocalInput& local) {
    if (!game.ending) return false;
    Ending& ending = *game.ending;
    ending.timer = std::min(ending.timer + TICK, 3000.0f);
    // From -21 s to -17 s the caller goes on with its normal tick, so there are 4 s in which
    // bodies fall and shots land.
    if (ending.timer < WORLD_STOPS) return false;

    run_tally(game, ending);
    marines_line_up(game, ending);
    // With the world stopped, only these parts of the tick still run, so that sparks, ragdolls and
    // messages do not freeze.
    particles_step(game);
    ragdolls_step(game);
    ragdoll_thuds_note(game);
    events_step(game);
    message_log_step(game);
    presses_take(ending, local);
    // Comes last, as the next cycle may replace game.ending and leave the reference above
    // dangling.
    if (ending.fade >= FADE_TIME) game_start_next_cycle(game);
    return true;
}
