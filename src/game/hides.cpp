/*
 * Moves the doors and springs the closets. closets_step tests what sets a closet off, marks it as
 * fired, changes the locks of its doors and alerts machines nearby. doors_step slides every door
 * according to its lock, its kind and who is close, so a lock is the order and openness the motion
 * that follows over many ticks. It also unlocks the blast doors once enough fuses are in.
 */
#include "game/hides.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "levels/world.h"

namespace {

constexpr float DOOR_SPEED = 1.6f;  // of the whole way a second
constexpr float HIDDEN_DOOR_SPEED = 0.72f;
constexpr float BODY_MARGIN = 14;  // along the doorway
constexpr float DOORWAY_DEPTH = 24;
constexpr float BAIT_RADIUS = 64;
constexpr float CLOSET_ALARM_RADIUS = 320;

// Whoever doors open for, and do not shut upon.
std::vector<Vec2> occupants_of(const Game& game) {
    std::vector<Vec2> occupants;
    for (const Player& marine : game.players)
        if (marine.alive) occupants.push_back(ground(marine.pos));
    for (const Machine& machine : game.machines)
        if (machine_can_be_hit(machine)) occupants.push_back(ground(machine.pos));
    return occupants;
}

bool is_in_doorway(const Door& door, Vec2 body) {
    const DoorSpan span = door_span(door);
    const float along = door.axis ? body.z : body.x;
    const float across = door.axis ? body.x : body.z;
    // The margin widens the opening at both ends: a span from 100 to 164 takes in bodies between
    // 86 and 178, so somebody at the very edge still holds the door.
    return span.start - BODY_MARGIN < along && along < span.end + BODY_MARGIN &&
           std::abs(across - span.centre) < DOORWAY_DEPTH;
}

void door_step(Door& door, const std::vector<Vec2>& occupants) {
    const auto somebody = [&](auto place) {
        return std::ranges::any_of(occupants, [&](Vec2 body) { return place(door, body); });
    };
    // A door that waits keeps the openness it has; other locked ones close whoever stands there.
    // From fully open that takes 1 / 1.6, about 0.6 seconds.
    if (door.locked) {
        // Doors that shut by themselves wait until the way is free.
        if ((door.seal || door.closet) && somebody(is_in_doorway)) return;
        door.openness = approach(door.openness, 0, DOOR_SPEED * TICK);
    } else if (door.secret || door.closet || !door.wardens.empty()) {
        door.openness = approach(door.openness, 1, HIDDEN_DOOR_SPEED * TICK);
    } else {
        const float goal = somebody(is_at_door) ? 1 : 0;
        door.openness = approach(door.openness, goal, DOOR_SPEED * TICK);
    }
}

bool bait_is_taken(const Game& game, Vec2 spot) {
    const Pickup* nearest = nullptr;
    float distance = BAIT_RADIUS;
    for (const Pickup& pickup : game.pickups) {
        const float away = length(pickup.pos - spot);
        // Pickups with a drop_id do not count as bait. Of the rest the nearest decides alone: one
        // at 20 that still lies there outweighs a taken one at 50.
        if (pickup.drop_id || away >= distance) continue;
        nearest = &pickup;
        distance = away;
    }
    return nearest && nearest->taken;
}

bool relay_is_down(const Level& level, uint64_t relay) {
    // Relays count from 1, and 0 is read as 1. A breaker or prop that the level does not have
    // counts as not down.
    const size_t breaker = std::max<size_t>(relay, 1) - 1;
    if (breaker >= level.breakers.size()) return false;
    const size_t prop = level.breakers[breaker].prop;
    return prop < level.props.size() && !level.props[prop].standing;
}

bool closet_fires(const Game& game, const Closet& closet) {
    const Vec2 spot = closet.pos;
    switch (closet.kind) {
        case ClosetKind::pickup:
            return bait_is_taken(game, spot);
        case ClosetKind::step:
            return std::ranges::any_of(game.players, [&](const Player& marine) {
                return marine.alive && length(ground(marine.pos) - spot) < closet.radius;
            });
        case ClosetKind::fuses:
            return game.fuses >= closet.count;
        case ClosetKind::relay:
            return relay_is_down(game.level, closet.relay);
        case ClosetKind::drain:
            // Each pool with the closet's number must be drained to the full; pools with other
            // numbers do not matter.
            return std::ranges::all_of(game.level.pools, [&](const Pool& pool) {
                return pool.number != closet.drain || pool.drained >= 1;
            });
    }
    return false;
}

void machines_alarm(Game& game, const std::vector<Vec2>& spots) {
    for (Machine& machine : game.machines) {
        const Vec2 at = ground(machine.pos);
        const bool hears = std::ranges::any_of(
            spots, [&](Vec2 spot) { return length(spot - at) < CLOSET_ALARM_RADIUS; });
        if (!machine.alive || !hears) continue;
        // Machines go for the marine nearest to themselves, not for the door; with no marine alive
        // none is alerted.
        if (const Player* marine = nearest_living_marine(game, at))
            machine_alert_toward(machine, ground(marine->pos));
    }
}

void closet_open(Game& game, uint8_t number) {
    std::vector<Vec2> spots;
    for (Door& door : game.level.doors) {
        // Closet numbers have to start at 1: door_step reads a door.closet of 0 as none, and a
        // closet numbered 0 would match ordinary doors.
        if (door.closet != number) continue;
        door.locked = door.rise;  // a rising one was open, and traps whoever went in
        for (const Cell cell : door.cells) spots.push_back(cell_centre(cell));
    }
    machines_alarm(game, spots);
}

}  // namespace

bool is_at_door(const Door& door, Vec2 marine) {
    return std::ranges::any_of(door.cells, [&](Cell cell) {
        const Vec2 way = marine - cell_centre(cell);
        return dot(way, way) < DOOR_REACH * DOOR_REACH;
    });
}

void doors_step(Game& game) {
    std::vector<Door>& doors = game.level.doors;
    const bool is_powered = game.fuses >= FUSES_NEEDED && !game.is_predicted;
    if (is_powered && std::ranges::any_of(doors, is_blast_door)) {
        // Unlocked before the doors move, so that they begin to open in this same tick.
        for (Door& door : doors)
            if (is_blast_door(door)) door.locked = false;
        game_post_next_hud_message(
            game, EVERYBODY, fmt::format("ALL {}S IN - BLAST DOOR UNLOCKED", game.level.fuse_word),
            2.5f);
    }
    const std::vector<Vec2> occupants = occupants_of(game);
    for (Door& door : doors) door_step(door, occupants);
}

void closets_step(Game& game) {
    for (Closet& closet : game.level.closets) {
        if (closet.fired || !closet_fires(game, closet)) continue;
        // Stays set, so a closet goes off once even if its cause lasts.
        closet.fired = true;
        closet_open(game, closet.number);
    }
}

void closets_disarm(Game& game) {
    // Marks closets as fired without touching a door or waking a machine. Those of the step kind
    // stay armed, since they depend on where marines stand and not on something used up.
    for (Closet& closet : game.level.closets)
        closet.fired |= closet.kind != ClosetKind::step && closet_fires(game, closet);
}
