/*
 * Turns a hit on a titan into lost health, supplies for the marines, score and messages.
 * titan_take_damage leads: a hit off the core bounces, a hit on it sparks, and what passes the
 * last guard lowers the health. The split of THE HERALD is settled next, because it may give
 * health back; then come the damage count, the supplies, and last the announcement or the death.
 * Supplies are drawn from a hash of seed, kind and number, so the same hit on the same state draws
 * alike.
 */
#include <algorithm>
#include <cmath>
#include <string_view>

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/titan_fight.h"
#include "game/combat.h"
#include "game/ending.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/loot.h"
#include "game/scores.h"
#include "levels/world.h"

// What hits do to a titan, and what it gives for them.

namespace {

// Living marines near enough to have a part in the fight, the nearest first.
std::vector<size_t> marines_in_reach(const Game& game, const Titan& titan) {
    const auto distance = [&](size_t i) {
        return length(ground(game.players[i].pos) - ground(titan.pos));
    };
    std::vector<size_t> marines;
    for (size_t i = 0; i < game.players.size(); ++i)
        if (game.players[i].alive && distance(i) < 3200) marines.push_back(i);
    // The order decides who is served first in titan_drop_supplies. Marines equally far away keep
    // their order in the player list.
    std::ranges::stable_sort(marines, {}, distance);
    return marines;
}

// Before the marine on the side of the titan, else under the marine, else somewhere round the
// titan.
std::optional<Vec2> supply_spot(const Game& game, const Titan& titan, const Player& marine,
                                uint32_t draw) {
    const Vec2 at = ground(marine.pos), middle = ground(titan.pos);
    // The floor of 1 avoids a division by zero when the marine stands under the middle of the
    // titan.
    const Vec2 way = (middle - at) * (1 / std::max(length(middle - at), 1.0f));
    // Gives seven places from -42 to 42: a draw of 12 leaves 5 when divided by 7, which is 28
    // aside.
    const float aside = 14 * (float(draw % 7) - 3);
    for (const Vec2 spot : {
             at + way * 70 + Vec2{-way.z, way.x}
                   * aside, at,
             middle + heading_direction(std::fmod(0.37f * float(draw), TAU)) * 280
    }) {
        const Cell cell = world_cell_at(spot);
        // The cell must be known to exist before the level is asked what is in it, so this test
        // comes first.
        if (world_has_cell(game.level, cell) && !world_cell_is_wet(game.level, cell) &&
            world_circle_fits(game.level, spot, 10, level_floor_at(game.level, spot), false))
            return spot;
    }
    return {};
}

// THE HERALD splits at half and at a quarter of its health. No hit takes it further at once.
bool herald_splits(Titan& titan) {
    if (titan.kind != TitanKind::herald || titan.splits >= 2) return false;
    // With 1000 health the marks are 500 and 250: a hit of 600 at 800 health leaves 500, not 200.
    const int left = round_to<int>(float(titan.max_health) * (titan.splits == 0 ? 0.5f : 0.25f));
    if (titan.health > left) return false;
    titan.health = std::max(left, 1);
    ++titan.splits;
    titan_enter_phase(titan, TitanPhase::split);
    // Zero means no volley to titan_volley_step, so shots still due from a volley under way are
    // dropped.
    titan.volley = 0;
    titan.volley_clock = 0;
    titan.ring_kind = 0;
    titan.ring_time = 99;
    return true;
}

void titan_drop_supplies(Game& game, size_t index, size_t count, int seed) {
    const Titan& titan = game.titan.list[index];
    const std::vector<size_t> marines = marines_in_reach(game, titan);
    if (marines.empty()) return;
    const uint32_t word = uint32_t(seed) * 0xC2B2AE35u ^ (uint32_t(titan.kind) + 1) * 0x9E3779B9u;
    for (size_t i = 0; i < count; ++i) {
        // Drops go round the marines by turns: of five drops for two marines the nearer gets
        // three.
        const Player& marine = game.players[marines[i % marines.size()]];
        uint32_t draw = uint32_t(i) * 0x85EBCA6Bu ^ word;
        draw = (draw ^ draw >> 15) * 0x2545F491u >> 7;
        if (const auto spot = supply_spot(game, titan, marine, draw))
            loot_spawn_pickup(game, loot_pick_ammo_drop(marine, draw), *spot);
    }
}

void herald_split_announce(Game& game, size_t index) {
    const Titan& titan = game.titan.list[index];
    game_post_hud_message(game, EVERYBODY,
                          titan.splits == 1
                              ? "THE HERALD SPLITS OPEN - SHOOT THE CORE BETWEEN THE PLATES"
                              : "THE HERALD RISES - ITS CORE IS BARE - JUMP THE SHOCKWAVES",
                          5);
    // Two drops for each living marine, and two at least. They come on top of those paid for the
    // lost health.
    titan_drop_supplies(game, index, 2 * std::max<size_t>(titan_marines_alive(game), 1),
                        977 * titan.splits + titan.health);
}

void titan_die(Game& game, Titan& titan) {
    // The killing hit may have taken the health below zero.
    titan.health = 0;
    titan.alive = false;
    ++game.run.kills;
    stats_add_counter(game, game.harm.actor, MarineStats::boss_kills);
    const std::string_view name = TITAN_STATS[size_t(titan.kind)].display;
    if (!titan.boss)
        return game_post_hud_message(game, EVERYBODY, fmt::format("{} DESTROYED", name), 3.5f);
    boss_beaten(game, name);
}

void core_sparks(Game& game, Vec3 point, Vec3 direction, int damage) {
    // 30 damage gives 1.1 and 12 particles. From 72 damage on the strength stays at 1.8, with 16
    // particles.
    const float strength = std::min(float(damage) / 60 + 0.6f, 1.8f);
    game_push_sound_event_at(game, EventKind::core_hit, point, direction, strength, 0.4f);
    particles_burst(game, point, 6 + truncate_to<size_t>(6 * strength), 0xFF2020, 230, 1.6f);
}

}  // namespace

bool titan_ends_campaign(const Game& game, const Titan& titan) {
    return titan.boss && boss_ends_cycle(game);
}

void titan_take_damage(Game& game, size_t index, bool core, Vec3 point, Vec3 direction,
                       int damage) {
    Titan& titan = game.titan.list[index];
    if (!titan.alive)
        return game_push_sound_event_at(game, EventKind::blocked_hit, point, direction, 0.5f, 0.3f);
    if (!core) {
        immune_ping(game, point, direction);
        return;
    }
    core_sparks(game, point, direction, damage);
    immune_pings_hush(game);
    // The sparks come before this guard, so a predicted game shows the hit without changing the
    // health. A titan in the middle of a split loses nothing either.
    if (game.is_predicted || damage < 1 || titan.phase == TitanPhase::split) return;

    const int before = titan.health;
    titan.health -= damage;
    titan.since_hurt = 0;
    titan.awake = true;
    // Must come before the damage is counted: it may raise the health back to the mark, and what
    // it gives back was not dealt.
    const bool splits = herald_splits(titan);
    stats_add_damage_dealt(game, before - std::max(titan.health, 0));
    // Each tenth of its health pays for the fight; more marines get more.
    const int tenth = std::max(titan.max_health / 10, 1);
    // With 1000 health a tenth is 100: from 620 down to 390 is 6 - 3 = 3 tenths. A hit that
    // crosses no mark pays nothing.
    const int lost = std::max(before / tenth - std::max(titan.health, 0) / tenth, 0);
    // One or two players make a share of 1, three or four make 2. Dead players count too.
    const size_t share = (std::max<size_t>(game.players.size(), 1) - 1) / 2 + 1;
    titan_drop_supplies(game, index, size_t(lost) * share, before);
    // A split leaves at least 1 health, so death cannot be due on the same hit.
    if (splits) return herald_split_announce(game, index);
    if (titan.health <= 0) titan_die(game, titan);
}
