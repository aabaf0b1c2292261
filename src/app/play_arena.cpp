/*
 * Makes a game for trying out machines and changes it by three keys. arena_game enters a sector
 * and arms the first marine; arena_step then looks at the keys in each call. The counter in
 * game.cheat decides which machine comes next, and the list of machines in the game is all that
 * clearing and freezing work on.
 */
#include "app/play_arena.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/machine.h"
#include "enemies/snakes.h"
#include "game/game_messages.h"
#include "game/sectors.h"
#include "game/weapons.h"
#include "levels/world.h"

namespace {

constexpr uint32_t ARENA_SECTOR = 90;
// Tried in this order, so a machine stands as far off as there is room.
constexpr float MACHINE_DISTANCES[] = {330, 280, 230, 180, 130};  // ahead of the marine
constexpr float MACHINE_ROOM = 30;

// Gives the first distance whose cell is open and where a circle of MACHINE_ROOM fits on that
// place's own floor. If 330 is blocked and 280 is free, it is 280; if all five fail, nothing.
std::optional<Vec2> place_ahead(const Level& level, const Player& marine) {
    const Vec2 ahead = heading_direction(marine.yaw);
    for (const float distance : MACHINE_DISTANCES) {
        const Vec2 place = ground(marine.pos) + ahead * distance;
        const float floor = level_floor_at(level, place);
        if (!world_cell_is_open(level, world_cell_at(place))) continue;
        if (world_circle_fits(level, place, MACHINE_ROOM, floor, false)) return place;
    }
    return {};
}

void machine_next(Game& game) {
    // The counter moves on before the place is looked for, so a press without room still uses up
    // its kind. After the last kind the remainder begins again at 0.
    const auto kind = MachineKind(game.cheat.arena_spawned++ % MACHINE_KINDS);
    if (game.local_index >= game.players.size()) return;
    const Player& marine = game.players[game.local_index];
    const auto place = place_ahead(game.level, marine);
    if (!place) return game_set_hud_text(game, "NO ROOM HERE", 2);

    Machine machine = machine_new(kind, *place, game);
    machine_set_strength(machine, machine.rank, machine.giant, game.cycle);
    // Half a turn from the marine's own heading, so that the two face each other.
    machine.yaw = machine.move_yaw = angle_wrap(marine.yaw + PI);
    machine_seat_serpent_body(machine, game.level);
    // Taken now, because the next line moves the machine away.
    const std::string name = machine_display_name(machine);
    game.machines.push_back(std::move(machine));
    // Set from the list and not counted up, so it begins again at 1 after a clearing.
    game.machines_spawned = int(game.machines.size());
    game_set_hud_text(game, fmt::format("{}   N NEXT, B CLEAR, K FREEZE", name), 4);
}

void ground_clear(Game& game) {
    game.machines.clear();
    game.ragdolls.clear();
    game.projectiles.clear();
    // Every marine is healed and stands up again, not only the local one, and the game goes on
    // even if it had ended.
    for (Player& marine : game.players) {
        marine.health = 100;
        marine.alive = true;
        marine.bleed_out = 0;
    }
    game.end_state = EndState::running;
}

void machines_hold_or_release(Game& game) {
    // Asked before the loop, which overwrites the marks. One waiting machine is enough to release
    // all: with two waiting and one fighting, the first press makes all three fight and the second
    // makes them wait.
    const bool any_waits = std::ranges::any_of(game.machines, &Machine::waits);
    for (Machine& machine : game.machines) machine.waits = !any_waits;
    game_set_hud_text(game, any_waits ? "MACHINES FIGHT" : "MACHINES WAIT", 2);
}

}  // namespace

Game arena_game(std::optional<uint32_t> sector) {
    Game game = game_new(0);
    sector_enter(game, level_build(sector.value_or(ARENA_SECTOR)), false);
    // Only the usual ground is emptied. A sector that was asked for keeps its machines.
    if (!sector) game.machines.clear();
    for (size_t slot = SHOTGUN; slot < WEAPONS; ++slot) {
        if (!game.players.empty()) weapon_load(game.players[0], slot);
    }
    game_set_hud_text(game, "PROVING GROUND - N NEXT MACHINE, B CLEAR, K FREEZE", 8);
    return game;
}

void arena_step(App& app, const FrameInput& input) {
    // The keys are looked at one after the other, so N and B in the same frame leave the ground
    // empty.
    if (is_pressed(app, input, Key::n)) machine_next(app.game);
    if (is_pressed(app, input, Key::b)) ground_clear(app.game);
    if (is_pressed(app, input, Key::k)) machines_hold_or_release(app.game);
}
