/*
 * Runs one tick in a fixed order: the simulation first, then fog, banner, boss bar and hints,
 * which read its result, and last the optional callback.
 */
#include "game/game.h"

#include "game/fog.h"
#include "game/game_messages.h"
#include "game/game_tick.h"
#include "game/hints.h"

void game_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs,
               const AfterTick& after) {
    game_tick_update(game, local, inputs);
    fog_step(game);
    cycle_banner_step(game);
    boss_bar_step(game, TICK);
    hints_pick_objective_hint(game);
    hints_pick_citadel_hint(game);
    hints_pick_hazard_hint(game);
    if (after) after(game);
}
