/*
 * Closes a tick: debris and bodies settle, the dead are counted and removed, and the sector is
 * tested for its end. Deaths are found by comparing who is alive now with the list of the tick
 * before, which is then written anew. sector_end_check either declares the sector lost or closes
 * its stats, moves on and opens the ready pause. The order in tick_tail_step matters, since thuds
 * read what the ragdolls have just done and the stats must be full before they are closed.
 */
#include <algorithm>
#include <cmath>

#include "enemies/dying.h"
#include "game/ending.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/game_ready.h"
#include "game/game_tick.h"
#include "game/hazards.h"
#include "game/scores.h"
#include "game/sectors.h"
#include "levels/world.h"

namespace {

constexpr size_t MAX_THUDS = 16;
constexpr float EXIT_RADIUS = 38;
constexpr float EXIT_HEIGHT = 50;

Thud ragdoll_thud(const Level& level, const Ragdoll& ragdoll) {
    Vec3 middle{};
    float mass = 0;
    for (const RagdollBody& body : ragdoll.bodies) {
        middle += body.position;
        // The bodies hold the inverse of their mass, so 0.25 adds 4.
        mass += 1 / body.inverse_mass;
    }
    middle *= 1 / float(ragdoll.bodies.size());
    const Liquid liquid = world_liquid_at(level, ground(middle));
    const bool is_wet = liquid.kind == LiquidKind::acid || liquid.kind == LiquidKind::melt;
    return {.point = ragdoll.impact_point,
            .mass = mass * 0.0625f,
            .impact = ragdoll.impact_strength,
            .in_liquid = is_wet && liquid.surface > middle.y};
}

void deaths_count(Game& game) {
    std::vector<MarineAlive>& previous = game.run.previous_alive;
    for (const Player& marine : game.players) {
        // Ids from 8 up are not counted.
        if (marine.alive || marine.id >= 8) continue;
        const auto before = std::ranges::find(previous, marine.id, &MarineAlive::id);
        // A death is the change from alive to dead, so a marine who lies dead for many ticks
        // counts once. One who was not in the list before does not count at all.
        if (before != previous.end() && before->alive)
            stats_add_counter(game, marine.id, MarineStats::deaths);
    }
    previous.clear();
    for (const Player& marine : game.players) previous.push_back({marine.id, marine.alive});
}

bool marine_is_at_exit(const Player& marine, Vec3 exit) {
    const Vec2 way = ground(marine.pos - exit);
    // pos is at the height of the eyes, so the feet are compared with the exit, 50 up or down.
    return marine.alive && dot(way, way) < EXIT_RADIUS * EXIT_RADIUS &&
           std::abs(marine.pos.y - EYE_HEIGHT - exit.y) < EXIT_HEIGHT;
}

void sector_is_lost(Game& game) {
    game.end_state = EndState::all_down;
    game_post_next_hud_message(game, game.local_id, "ALL MARINES DOWN - PRESS R", 999);
}

void sector_is_won(Game& game) {
    secrets_count(game);
    // Must come before sector_advance, while level.index still names the sector just won.
    // ready_up_begin comes after it, because it tests the index of the level that is then in
    // place.
    stats_close_sector(game.stats, game.level.index);
    sector_advance(game);
    ready_up_begin(game);
}

void sector_end_check(Game& game) {
    // The last boss leads into the ending once it has fallen, and not into the portal.
    if (game.end_state != EndState::running || cycle_is_won(game)) return;
    const bool somebody_stands = std::ranges::any_of(game.players, [](const Player& marine) {
        return marine.alive && !marine_is_downed(marine);
    });
    // Downed marines do not stand, but the loss waits until the grace has run out. It is tested
    // before the exit, so a squad that is down does not win by lying there.
    if (!somebody_stands && game.all_down_grace <= 0) return sector_is_lost(game);
    if (!game.boss_down || !game.level.exit) return;
    const Vec3 exit = *game.level.exit;
    // One living marine at the exit takes everybody along.
    if (std::ranges::any_of(game.players,
                            [&](const Player& marine) { return marine_is_at_exit(marine, exit); }))
        sector_is_won(game);
}

}  // namespace

void ragdoll_thuds_note(Game& game) {
    game.thuds.clear();
    for (const Ragdoll& ragdoll : game.ragdolls) {
        // Thuds past the sixteenth in a tick are dropped, in the order of the ragdolls.
        if (ragdoll.impact_flag && game.thuds.size() < MAX_THUDS)
            game.thuds.push_back(ragdoll_thud(game.level, ragdoll));
    }
}

void tick_tail_step(Game& game) {
    particles_step(game);
    ragdolls_step(game);
    ragdoll_thuds_note(game);
    reactors_step(game);
    machines_remove_dead(game);
    deaths_count(game);
    events_step(game);
    // Comes last, since a win closes the stats, and deaths of this tick have to be in them.
    sector_end_check(game);
}
