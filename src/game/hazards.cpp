#include "game/hazards.h"

#include <fmt/format.h>

#include <array>

#include "base/numbers.h"
#include "base/random.h"
#include "game/game_messages.h"
#include "levels/world.h"

namespace {

constexpr float EIGHTH_TURN = PI / 4;
constexpr float PASSED = 2500;  // how far behind the sector the front ends

// After a pause it comes again, never from the same side.
void storm_turn(Storm& storm) {
    const auto draw = [&] {
        storm.rng |= 1;
        return random_unit(storm.rng);
    };
    storm.front = -(24 + 12 * draw());
    ++storm.passes;
    const int last = round_to<int>(storm.heading / EIGHTH_TURN) & 7;
    int next = truncate_to<int>(8 * draw());
    if (next == last) next += 3;
    storm.heading = float(next & 7) * EIGHTH_TURN;
}

}  // namespace

std::string_view storm_origin(const Storm& storm) {
    // By the way in which the dust moves: index 0 along -x.
    constexpr auto ORIGINS = std::to_array<std::string_view>(
        {"EAST", "SOUTH-EAST", "SOUTH", "SOUTH-WEST", "WEST", "NORTH-WEST", "NORTH", "NORTH-EAST"});
    return ORIGINS[size_t(round_to<int>((storm.heading + PI) / EIGHTH_TURN) & 7)];
}

void sandstorm_step(Game& game) {
    if (!game.level.storm) return;
    Storm& storm = *game.level.storm;
    const bool was_away = storm.front < 0;
    storm.front += TICK;
    if (storm_front_line(storm) > storm.reach + PASSED) storm_turn(storm);
    if (was_away && storm.front >= 0)
        game_post_hud_message(game, EVERYBODY,
                              fmt::format("SANDSTORM FROM THE {}", storm_origin(storm)), 4);
}

void cell_set_step(Game&, size_t, float) {
    // not written yet
}

void cell_sets_apply_heights(Game&) {
    // not written yet
}

std::vector<size_t> machines_in_abyss(const Game& game) {
    std::vector<size_t> fallen;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (!machine.alive || machine.state == MachineState::leap) continue;
        const Vec2 place = ground(machine.pos);
        if (world_liquid_at(game.level, place).kind == LiquidKind::abyss &&
            machine.pos.y < level_floor_at(game.level, place) + 900)
            fallen.push_back(i);
    }
    return fallen;
}

BodyContact player_collide_serpent_bodies(Game&, size_t) {
    // not written yet
    return {};
}
