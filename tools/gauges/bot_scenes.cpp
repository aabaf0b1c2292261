/*
 * Sets up small games to try a bot in. dodge_scene freezes one machine at a chosen moment of an
 * attack, and dodge_from asks how the bot would steer from a given place. The two duels instead
 * run the game with duel_play until a side has fallen or time is up. Apart from the titans'
 * arenas, everything happens in a bare hall with the machine placed relative to its middle.
 */
#include "bot_scenes.h"

#include <algorithm>

#include "bot/bot_threats.h"
#include "game/player.h"
#include "game/sectors.h"
#include "levels/levels_parse.h"
#include "levels/world.h"

namespace {

constexpr size_t HALL = 40;  // cells along each side
constexpr Vec2 MIDDLE{HALL * CELL_SIZE / 2, HALL* CELL_SIZE / 2};

Level hall_new() {
    constexpr size_t CELLS = HALL * HALL;
    Level level;
    level.width = level.height = HALL;
    level.kind.assign(CELLS, CellKind::open);
    level.style.assign(CELLS, 0);
    level.floor.assign(CELLS, 0);
    level.ceil.assign(CELLS, 160);
    level.liquid.assign(CELLS, 0);
    // Comes after all the grids have their full size.
    level_finish(level);
    return level;
}

// The first kind of machine that has such an attack, about to begin it.
Machine attacker_new(AttackKind wanted, const Game& game) {
    // Searches the kinds in the order of their enum, by the attacks of form 0. The index stored
    // below is the position in that list.
    for (size_t kind = 0; kind < MACHINE_KINDS; ++kind) {
        const auto attacks = machine_attack_list(MachineKind(kind), 0);
        const auto attack = std::ranges::find(attacks, wanted, &MachineAttack::kind);
        if (attack == attacks.end()) continue;
        Machine machine = machine_new(MachineKind(kind), MIDDLE, game);
        machine.attack.index = uint8_t(attack - attacks.begin());
        return machine;
    }
    // Arcs come from warriors with a weapon on the shoulder.
    Machine warrior = machine_new(MachineKind::warrior, MIDDLE, game);
    const auto strikes = [&](int form) {
        return machine_attack_list(warrior.kind, uint8_t(form))[0].kind == wanted;
    };
    // Tries one form after the other by its first attack. The search has no end of its own, so
    // `wanted` must be an attack that one of these forms begins with.
    for (warrior.form = FIRST_SHOULDER_FORM; !strikes(warrior.form);) ++warrior.form;
    return warrior;
}

Game hall_game() {
    Game game = game_new(0);
    game.level = hall_new();
    game.machines.clear();
    game.pickups.clear();
    return game;
}

Player marine_new(const Game& game, size_t best_weapon) {
    Player marine = game.players[0];
    marine.pos = at_height(MIDDLE - Vec2{300, 0}, EYE_HEIGHT);
    marine.yaw = 0;
    // All weapons up to the best one: 2 gives (2 << 2) - 1 = 7, the bits 0, 1 and 2.
    marine.gear.owned = WeaponSet((2u << best_weapon) - 1);
    marine.gear.ammo = AMMO_CAP;
    return marine;
}

int foes_health(const Game& game) {
    int health = 0;
    for (const Machine& machine : game.machines) health += machine.alive ? machine.health : 0;
    for (const Titan& titan : game.titan.list) health += titan.alive ? titan.health : 0;
    return health;
}

// Until one side has fallen, at most so many seconds.
BotDuel duel_play(Game& game, uint32_t seed, float longest) {
    // The game and the bot start from the same odd number, so a seed names a whole duel.
    game.rng = seed * 2654435769u | 1;
    BotState bot{.rng = game.rng};
    BotDuel duel;
    // Divided by below, so at least one foe must be alive at the start.
    const auto foes = float(foes_health(game));
    while (duel.seconds < longest && !duel.won && !duel.died) {
        const Player before = game.players[0];
        game_step(game, bot_tick(bot, game, 0), {});
        const Player& now = game.players[0];
        // Taken tick by tick, so healing does not make up for earlier harm: 100, 90, 100, 95 is a
        // hurt of 15.
        duel.hurt += std::max(before.health + before.armour - now.health - now.armour, 0);
        duel.seconds += TICK;
        duel.died = !now.alive;
        duel.left = float(foes_health(game)) / foes;
        // Exact despite the float, as the health is summed in whole numbers. Both sides can fall
        // in the same tick, and then `died` is set too.
        duel.won = duel.left == 0;
    }
    return duel;
}

}  // namespace

DodgeScene dodge_scene(AttackKind attack, bool strikes, float progress) {
    DodgeScene scene;
    Game& game = scene.game = hall_game();
    Machine machine = attacker_new(attack, game);
    const bool is_beam = attack == AttackKind::beam;
    // Beams have states of their own: `aim` before and `beam` during the strike, where other
    // attacks have `windup` and `attack`.
    machine.state = strikes ? (is_beam ? MachineState::beam : MachineState::attack)
                            : (is_beam ? MachineState::aim : MachineState::windup);
    // With a length of 1, `progress` is the part of the state that has passed: 0.5 is halfway.
    machine.state_length = 1;
    machine.state_time = progress;
    machine.closed = false;
    machine.yaw = machine.move_yaw = 0;
    machine.id = 1;
    // The same id as the machine's ties the threat to it, and it counts as noticed from the start.
    scene.bot.threats = {
        {.pos = machine.pos, .machine_id = 1, .noticed = true}
    };
    game.machines.push_back(std::move(machine));
    return scene;
}

BotSteer dodge_from(const DodgeScene& scene, Vec2 place) {
    // A copy, so one scene can be asked about many places.
    Player marine = scene.game.players[0];
    marine.pos = at_height(MIDDLE + place, EYE_HEIGHT);
    BotSteer steer;
    bot_read_threats(scene.bot, scene.game, marine, steer);
    return steer;
}

BotDuel bot_duel(const DuelSetup& setup) {
    Game game = hall_game();
    game.players[0] = marine_new(game, setup.best_weapon);
    game.machines.push_back(machine_new(setup.kind, MIDDLE + Vec2{300, 0}, game));
    Machine& machine = game.machines[0];
    machine.form = setup.form;
    machine_set_strength(machine, setup.rank, false, 1);
    // Turned towards the marine, who stands 600 units away on the other side of the middle.
    machine.yaw = machine.move_yaw = PI;
    return duel_play(game, setup.seed, 120);
}

BotDuel bot_titan_duel(TitanKind kind, uint32_t seed) {
    constexpr uint32_t FIRST_ARENA = 92;
    Game game = game_new(0);
    // The arenas follow each other in the order of TitanKind: the kind with value 2 fights in
    // sector 94.
    sector_enter(game, level_build(FIRST_ARENA + uint32_t(kind)), false);
    game.players[0].gear.owned = ALL_WEAPONS;
    game.players[0].gear.ammo = AMMO_CAP;
    return duel_play(game, seed, 300);
}
