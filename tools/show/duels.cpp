/*
 * Sets a bot against each kind of machine and then against the titans, several times each, and
 * prints a line for every foe. foe_print runs the duels and adds them up; what differs between
 * machines and titans is in the function it is given.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "bot_scenes.h"
#include "enemies/kinds.h"
#include "show.h"

namespace {

// What a foe costs a bot, over several duels.
void foe_print(std::string_view name, uint32_t duels, const auto& fight) {
    uint32_t won = 0, died = 0;
    float seconds = 0;
    int hurt = 0;
    float left = 0;
    // Seeds run from 1, so each foe is met with the same ones, and more duels only add to those of
    // a shorter run.
    for (uint32_t seed = 1; seed <= duels; ++seed) {
        const BotDuel duel = fight(seed);
        won += duel.won;
        died += duel.died;
        seconds += duel.seconds;
        hurt += duel.hurt;
        left += duel.left;
    }
    // Won and died are totals, the rest are averages: shares left that add up to 2.5 over 5 duels
    // show as 50 %.
    fmt::print("{:<16} won {:2}  died {:2}  {:4.0f} s  hurt {:4.0f}  left {:3.0f} %\n", name, won,
               died, seconds / float(duels), float(hurt) / float(duels), 100 * left / float(duels));
}

int duels_show(Words words) {
    const auto slot = words.empty() ? std::nullopt : text_number<size_t>(words[0]);
    const auto times = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[1]);
    // A number too high means the last weapon.
    const size_t best_weapon = std::min(slot.value_or(NAILGUN), WEAPONS - 1);
    // At least one duel, as the averages divide by their number.
    const uint32_t duels = std::max(times.value_or(5), 1u);
    for (const MachineStats& stats : MACHINE_STATS)
        foe_print(stats.id, duels, [&](uint32_t seed) {
            return bot_duel({.kind = stats.kind, .best_weapon = best_weapon, .seed = seed});
        });
    // Titans bring no choice of weapon: BEST_WEAPON counts for the machines alone. The herald is
    // not fought.
    for (const TitanStats& stats : TITAN_STATS)
        if (stats.kind != TitanKind::herald)
            foe_print(stats.display, duels,
                      [&](uint32_t seed) { return bot_titan_duel(stats.kind, seed); });
    return 0;
}

const bool added = show_add(
    {"duels", "[BEST_WEAPON] [TIMES]",
     "a bot against each kind of machine and titan: who wins, and what it costs", duels_show});

}  // namespace
