/*
 * Takes a load from shaking through its fall to a block on the floor. drop_loads_step advances the
 * loads and, in the tick in which one comes down, deals the damage, the blast and the message
 * through load_crash. drop_loads_land then raises the floor under loads that are down and moves
 * marines, machines and pickups out of them. The load's state and its landed flag link the two
 * steps, so that each load crashes and lands once.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "enemies/damage.h"
#include "enemies/enemies.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "levels/world.h"
#include "levels/world_loads.h"

// Loads that come down. On the floor they are a block.

namespace {

constexpr float GAP = 4;  // to what it has pushed aside
constexpr float PICKUP_RADIUS = 10;
constexpr float SAME_FLOOR = 90;  // above or below where the load comes to rest

// Tested along the load's own axes, with both half sizes widened by the radius of the body.
bool load_covers(const DropLoad& load, Vec2 at, float radius) {
    const LoadOffset offset = drop_load_offset(load, at);
    return std::abs(offset.along) < LOAD_HALF_LENGTH + radius &&
           std::abs(offset.across) < LOAD_HALF_WIDTH + radius;
}

void load_hit_machines(Game& game, const DropLoad& load) {
    constexpr float REACH = 190;
    const Vec2 spot = ground(load.pos);
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (!machine_can_be_hit(machine) || std::abs(machine.pos.y - load.floor) > SAME_FLOOR)
            continue;
        const Vec2 at = ground(machine.pos);
        const Vec2 way = way_to(spot, at);
        if (load_covers(load, at, machine_radius(machine))) {
            // What stands under a slab or a chain is anchored there: nothing else can kill it.
            const int damage = load.kind == LoadKind::hoist ? 900 : 99999;
            // Raised for this one call and lowered straight after, so that the damage code can
            // tell a crushing from the weaker blow below.
            game.harm.load_crush = true;
            machine_take_damage(game, i, {.damage = damage, .source = spot, .push = way * 300});
            game.harm.load_crush = false;
        } else if (length(at - spot) < REACH) {
            // Machines beside the load but within 190 of its middle are hurt and pushed, not
            // crushed.
            machine_take_damage(game, i, {.damage = 60, .source = spot, .push = way * 240});
        }
    }
}

void load_hit_marines(Game& game, const DropLoad& load) {
    constexpr float REACH = 260;
    const Vec2 spot = ground(load.pos);
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        if (!marine.alive || std::abs(marine.pos.y - EYE_HEIGHT - load.floor) > SAME_FLOOR)
            continue;
        const Vec2 at = ground(marine.pos);
        // The state is read after the damage, so a marine that the 70 puts out of play is not
        // thrown.
        if (load_covers(load, at, MARINE_RADIUS)) player_take_damage(game, i, 70);
        const float share = nearness(length(at - spot), REACH);
        // The throw reaches to 260, beyond the load itself, so marines who took no crushing damage
        // are thrown too.
        if (share <= 0 || marine.state != IN_PLAY) continue;
        marine.velocity += at_height(way_to(spot, at) * 320, 120) * share;
        marine.on_ground = false;
    }
}

void load_crash(Game& game, const DropLoad& load) {
    const Vec2 spot = ground(load.pos);
    // Whoever is nearest has killed what the load kills, whoever shot its supports.
    const Player* nearest = nearest_living_marine(game, spot);
    // It stays in force to the end of the function and so covers machines, marines and blast
    // alike. The marine is 255 when nobody lives.
    const Acting acting(game,
                        {.marine = nearest ? nearest->id : uint8_t(255), .thing = "FALLING LOAD"});
    load_hit_machines(game, load);
    load_hit_marines(game, load);
    explosion_spawn(game, at_height(spot, load.floor + 20),
                    {.radius = 150, .gain = 2.2f, .event_kind = EventKind::load_blast});
    game_post_hud_message(
        game, EVERYBODY,
        load.kind == LoadKind::hoist ? "THE LOAD CRASHES DOWN" : "THE LOAD CRASHES DOWN ON IT", 2);
}

// Out of the load to the side on which it stands.
void push_aside(const DropLoad& load, Vec3& body, float radius) {
    if (!load_covers(load, ground(body), radius)) return;
    const LoadOffset offset = drop_load_offset(load, ground(body));
    const float across = LOAD_HALF_WIDTH + GAP + radius;
    // The place along the load is kept and only the distance across changes. A pickup of radius 10
    // ends 10 + 4 = 14 beyond the long edge; one exactly on the axis goes to the positive side.
    body = at_height(drop_load_point(load, {offset.along, offset.across < 0 ? -across : across}),
                     body.y);
}

void load_land(Game& game, DropLoad& load) {
    Level& level = game.level;
    for (const Cell cell : std::array{load.cell0, load.cell1}) {
        // A load may stick out of the level, and cells outside have no entry in the arrays.
        if (!world_has_cell(level, cell)) continue;
        const size_t at = world_index(level, cell);
        if (level.kind[at] == CellKind::open)
            level.floor[at] = std::max(level.floor[at], load.floor + LOAD_HEIGHT);
    }
    // Keeps drop_loads_land from raising the floor and pushing bodies again in later ticks.
    load.landed = true;
    for (Player& marine : game.players) push_aside(load, marine.pos, MARINE_RADIUS);
    for (Machine& machine : game.machines) push_aside(load, machine.pos, machine_radius(machine));
    for (Pickup& pickup : game.pickups) {
        // Pickups have no height of their own; they borrow 0 for the push and drop it again.
        Vec3 place = at_height(pickup.pos, 0);
        push_aside(load, place, PICKUP_RADIUS);
        pickup.pos = ground(place);
    }
}

}  // namespace

// Touches nothing but the load, and returns true only in the tick in which it changes to down.
bool drop_load_fall(DropLoad& load) {
    load.timer += TICK;
    if (load.state == LoadState::shaking && load.timer >= LOAD_SHAKE_TIME) {
        load.state = LoadState::falling;
        // Time beyond the shaking is kept for the fall, so the fall starts at the exact moment and
        // not at the next tick.
        load.timer -= LOAD_SHAKE_TIME;
    }
    // A load that has just begun to fall is tested in the same tick.
    if (load.state != LoadState::falling || drop_load_underside(load) > load.floor) return false;
    load.state = LoadState::down;
    load.timer = 0;
    return true;
}

void drop_loads_step(Game& game) {
    for (DropLoad& load : game.level.loads)
        if (drop_load_fall(load)) load_crash(game, load);
}

void drop_loads_land(Game& game) {
    for (DropLoad& load : game.level.loads)
        if (load.state == LoadState::down && !load.landed) load_land(game, load);
}
