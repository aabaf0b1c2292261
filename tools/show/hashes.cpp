/*
 * Boils long runs of the game down to one number each, so that two builds can be compared by their
 * output. A run is stepped tick by tick, and after each tick its encoded snapshot goes into a
 * running hash. Sectors are played by a pilot, and one large fight is added at the end.
 */
#include <fmt/format.h>

#include "base/hashes.h"
#include "base/text.h"
#include "full_fight.h"
#include "game/game_snapshot.h"
#include "game/sectors.h"
#include "levels/levels_texts.h"
#include "net/codec.h"
#include "pilot.h"
#include "show.h"

namespace {

template <class Step>
void hash_print(std::string_view name, Game game, uint32_t ticks, Step step) {
    // The hash so far is the start for the next tick, so one differing tick changes the end
    // result.
    uint64_t hash = FNV_START_64;
    std::vector<uint8_t> bytes;
    for (uint32_t tick = 0; tick < ticks; ++tick) {
        step(game);
        snapshot_encode(snapshot_build(game), bytes);
        hash = fnv_64({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, hash);
    }
    fmt::print("{:<24} {:016x}\n", name, hash);
}

// A marine that cannot be hurt fights its way toward the portal.
void sector_hash(uint32_t sector, uint32_t ticks) {
    Game game = game_new(0);
    sector_enter(game, level_build(sector), false);
    game.cheat.no_harm = true;
    // A sector without an exit sends the pilot toward the origin.
    const Vec2 goal = ground(game.level.exit.value_or(Vec3{}));
    // The pilot lives in the step function and keeps its state from tick to tick; each sector
    // starts with a new one.
    hash_print(sector_display_name(sector), std::move(game), ticks,
               [goal, pilot = Pilot{}](Game& run) mutable {
                   game_step(run, pilot_input(pilot, run, goal), {});
               });
}

int hashes_show(Words words) {
    // 60 seconds, or 3600 ticks, when the number is missing or unreadable.
    const uint32_t ticks = 60 * (words.empty() ? 60 : text_number<uint32_t>(words[0]).value_or(60));
    for (uint32_t sector = 0; sector < 100; ++sector)
        if (level_text_by_index(sector)) sector_hash(sector, ticks);
    hash_print("full fight", full_fight_new(), ticks, full_fight_step);
    return 0;
}

const bool added =
    show_add({"hashes", "[SECONDS]", "a number for a run in each sector: the same from every build",
              hashes_show});

}  // namespace
