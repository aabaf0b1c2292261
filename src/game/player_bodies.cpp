/*
 * Keeps marines out of the cylinders that machines, vaults and titan columns take up.
 * player_push_out_of_bodies goes through them in that order; each meeting gets a unit direction
 * away from the centre and moves either the machine or the marine along it. A later body works
 * with the position that the earlier ones left. The serpents come last and supply the returned
 * contact.
 */
#include <optional>

#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/game.h"
#include "game/hazards.h"
#include "game/player.h"
#include "levels/world.h"

namespace {

constexpr float MARINE_HEIGHT = 58;

// An upright cylinder that marines cannot enter.
struct Body {
    Vec3 foot{};
    float radius = 0;
    float height = 0;
};

// The dead of some kinds stand for a while.
bool machine_blocks(const Machine& machine) {
    if (machine.body || machine_is_buried(machine)) return false;
    return machine.alive || machine.death_time < dying_time(machine.kind);
}

Body machine_body(const Machine& machine) {
    const MachineStats& stats = stats_of(machine.kind);
    const float scale = machine_scale(machine);
    const bool planted = is_stationary_kind(machine.kind) || machine.deployed;
    // A living planted machine is narrower: radius 50 at scale 1 blocks 40 units, otherwise 45.
    const float share = machine.alive && planted ? 0.8f : 0.9f;
    return {machine.pos, share * stats.radius * scale, stats.height * scale};
}

// The way out of a round body, for a marine that touches it.
std::optional<Vec2> way_out(const Player& marine, Vec2 centre, float radius) {
    const Vec2 offset = ground(marine.pos) - centre;
    const float distance = length(offset);
    if (distance >= radius + MARINE_RADIUS) return {};
    // At the very centre there is no direction to scale, so +x is taken.
    return distance > 0.1f ? offset * (1 / distance) : Vec2{1, 0};
}

// Onto the rim of the body, if there is room.
void marine_push_out(const Level& level, Player& marine, Vec2 centre, float radius,
                     Vec2 direction) {
    const Vec2 spot = centre + direction * (radius + MARINE_RADIUS);
    const float feet = marine.pos.y - EYE_HEIGHT;
    // Without room the marine stays inside the body.
    if (!world_circle_fits(level, spot, MARINE_RADIUS, feet, false)) return;
    marine.pos = at_height(spot, marine.pos.y);
}

// A machine steps aside for a marine, unless the marine walks into it.
bool machine_gives_way(Game& game, Machine& machine, const Player& marine, float radius,
                       Vec2 direction) {
    // The direction points away from the machine, so below -8 the marine walks into it and is the
    // one to be moved.
    const float leaving = dot(ground(marine.velocity), direction);
    if (!machine.alive || is_stationary_kind(machine.kind) || machine.deployed || leaving < -8)
        return false;
    // Just out of touch: with the marine at x 100, the machine at 60 and radius 45, it goes to 100
    // - 59 = 41.
    const Vec2 spot = ground(marine.pos) - direction * (radius + MARINE_RADIUS);
    const float room = stats_of(machine.kind).radius * machine_scale(machine);
    if (!world_circle_fits(game.level, spot, room, machine.pos.y, false)) return false;
    // True without a move, so that the marine is not pushed out instead.
    if (game.is_predicted) return true;  // the host moves it
    machine.pos = at_height(spot, machine.pos.y);
    return true;
}

std::optional<Vec2> way_out_of_body(const Player& marine, const Body& body) {
    const float feet = marine.pos.y - EYE_HEIGHT;
    // A foot at 0 and a height of 90 stop feet from -40 to 90.
    if (body.foot.y - 40 > feet || feet > body.foot.y + body.height) return {};
    return way_out(marine, ground(body.foot), body.radius);
}

void machine_meets_marine(Game& game, Machine& machine, Player& marine) {
    const Body body = machine_body(machine);
    const auto direction = way_out_of_body(marine, body);
    if (!direction || machine_gives_way(game, machine, marine, body.radius, *direction)) return;
    marine_push_out(game.level, marine, ground(body.foot), body.radius, *direction);
}

void vault_meets_marine(const Level& level, const Vault& vault, Player& marine) {
    const Body body{vault.pos, 22, 90};
    if (const auto direction = way_out_of_body(marine, body))
        marine_push_out(level, marine, ground(vault.pos), body.radius, *direction);
}

void titan_meets_marine(const Level& level, const TitanColumn& column, Player& marine) {
    const float feet = marine.pos.y - EYE_HEIGHT;
    // Feet less than 2 below the top count as on it; feet at 0 pass beneath a bottom at 60, since
    // the head reaches 58.
    if (feet > column.top - 2 || feet + MARINE_HEIGHT < column.bottom) return;
    const Vec2 centre = column.pos;
    const auto direction = way_out(marine, centre, column.radius);
    if (!direction) return;
    marine_push_out(level, marine, centre, column.radius, *direction);
    const float inward = dot(ground(marine.velocity), *direction);
    if (inward >= 0) return;
    // Takes away only the part into the column: direction (1, 0) turns velocity (-100, 30) into
    // (0, 30), so the marine slides along.
    marine.velocity.x -= inward * direction->x;
    marine.velocity.z -= inward * direction->z;
}

}  // namespace

BodyContact player_push_out_of_bodies(Game& game, size_t index) {
    Player& marine = game.players[index];
    for (Machine& machine : game.machines)
        if (machine_blocks(machine)) machine_meets_marine(game, machine, marine);
    for (const Vault& vault : game.level.vaults) vault_meets_marine(game.level, vault, marine);
    for (const auto& columns : game.titan.columns)
        for (const TitanColumn& column : columns) titan_meets_marine(game.level, column, marine);
    return player_collide_serpent_bodies(game, index);
}
