/*
 * Sets up a heavy fight that doesn't wear down, and plays it tick by tick. The marines are placed
 * first, because the machines are spread around the first of them. Each step renews what a fight
 * uses up, aims every marine at its nearest living machine and lets all of them fire while they
 * sway from side to side.
 */
#include "full_fight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/snakes.h"
#include "game/sectors.h"
#include "levels/world.h"

namespace {

constexpr uint32_t YARD = 90;  // wide, with kits and props to hide behind
constexpr size_t FIGHTERS = 24;
constexpr float FIRST_RING = 200;     // distance of the first machine from the marines
constexpr float RING_STEP = 18;       // and how much farther away each of the others is
constexpr float GOLDEN_ANGLE = 2.4f;  // scatters them evenly
constexpr int ENDLESS = 1'000'000;
// One for each marine; the size of this list also sets how many marines there are.
constexpr auto GUNS = std::to_array<uint8_t>({NAILGUN, ROCKET_LAUNCHER, LIGHTNING, SWARM});

void marines_place(Game& game) {
    // A copy, since the list it comes from is cleared below.
    const Player first = game.players[0];
    const Vec2 middle = {float(game.level.width) * CELL_SIZE / 2,
                         float(game.level.height) * CELL_SIZE / 2};
    game.players.clear();
    for (uint8_t id = 0; id < GUNS.size(); ++id) {
        Player marine = first;
        marine.id = id;
        // The ids 0 to 3 make a square with sides of 40 units. The id is also the index in the
        // list, on which full_fight_step relies.
        marine.pos.x = marine.safe.x = middle.x + 40 * float(id % 2);
        marine.pos.z = marine.safe.z = middle.z + 40 * float(id / 2);
        // Needs x and z to be set already, as the floor is looked up beneath them.
        marine.pos.y = level_floor_at(game.level, ground(marine.pos)) + EYE_HEIGHT;
        marine.state = IN_PLAY;
        marine.gear.owned = ALL_WEAPONS;
        game.players.push_back(marine);
    }
    game.cheat.no_harm = true;
}

void machines_place(Game& game) {
    game.machines.clear();
    const Vec2 middle = ground(game.players[0].pos);
    for (size_t i = 0; i < FIGHTERS; ++i) {
        // The first stands at 200, the second at 218 and the last at 614.
        const float distance = FIRST_RING + RING_STEP * float(i);
        // Wrapped because the angle grows to about 55 radians.
        const Vec2 at = middle + heading_direction(angle_wrap(GOLDEN_ANGLE * float(i))) * distance;
        // The kinds take turns, and start again when the list of them is through.
        Machine machine = machine_new(MachineKind(i % MACHINE_KINDS), at, game);
        machine.id = uint8_t(i + 1);
        machine.awake = true;
        machine.health = machine.max_health = ENDLESS;
        machine_seat_serpent_body(machine, game.level);
        game.machines.push_back(std::move(machine));
    }
}

struct Aim {
    float yaw = 0;
    float pitch = 0;
};

// Each marine keeps to the machine nearest to it.
Aim aim_of(const Game& game, const Player& marine) {
    // With no machine alive, the marine looks level along x.
    Vec3 to{1, 0, 0};
    float best = std::numeric_limits<float>::max();
    for (const Machine& machine : game.machines) {
        const Vec3 way = machine_aim_point(machine) - marine.pos;
        // Squared distances are enough to find the nearest, without a root for each machine.
        if (!machine.alive || dot(way, way) >= best) continue;
        best = dot(way, way);
        to = way;
    }
    // Yaw turns from x towards z, pitch rises from the ground: a target 4 ahead along x and 3 up
    // gives yaw 0 and pitch 0.64.
    return {std::atan2(to.z, to.x), std::atan2(to.y, std::hypot(to.x, to.z))};
}

}  // namespace

Game full_fight_new() {
    Game game = game_new(0);
    sector_enter(game, level_build(YARD), false);
    marines_place(game);
    machines_place(game);
    return game;
}

void full_fight_step(Game& game) {
    const float side = sine(game.clock);
    for (Player& marine : game.players) {
        marine.no_harm = true;
        marine.gear.ammo = AMMO_CAP;
    }
    const Player& own = game.players[0];
    const Aim aim = aim_of(game, own);
    // The first marine is steered by changes, the others below by absolute angles. The pitch is a
    // rate, so dividing by the tick makes up the whole difference within one tick.
    const LocalInput local{.strafe = side,
                           .yaw_change = aim.yaw - own.yaw,
                           .pitch_rate = (aim.pitch - own.pitch) / TICK,
                           .weapon = GUNS[0],
                           .fire = true,
                           .shoulder = true};
    // One fewer than the marines, since the first gets its input locally; entry i belongs to
    // marine i + 1.
    std::array<TaggedInput, GUNS.size() - 1> others;
    for (uint8_t i = 0; i < others.size(); ++i) {
        const auto [yaw, pitch] = aim_of(game, game.players[i + 1u]);
        others[i] = {
            uint8_t(i + 1),
            {.yaw = yaw,
                     .pitch = pitch,
                     .strafe = side,
                     .weapon = GUNS[i + 1u],
                     .fire = true,
                     .present = true,
                     .shoulder = true}
        };
    }
    game_step(game, local, others);
}
