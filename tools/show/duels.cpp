#include <fmt/format.h>

#include "base/text.h"
#include "bot_scenes.h"
#include "enemies/kinds.h"
#include "show.h"

namespace {

// What a kind of machine costs a bot, over several duels.
void kind_print(MachineKind kind, size_t best_weapon, uint32_t duels) {
    uint32_t won = 0, died = 0;
    float seconds = 0;
    int hurt = 0;
    float left = 0;
    for (uint32_t seed = 1; seed <= duels; ++seed) {
        const BotDuel duel = bot_duel({.kind = kind, .best_weapon = best_weapon, .seed = seed});
        won += duel.won;
        died += duel.died;
        seconds += duel.seconds;
        hurt += duel.hurt;
        left += duel.won ? 0 : duel.left;
    }
    fmt::print("{:<16} won {:2}  died {:2}  {:4.0f} s  hurt {:4.0f}  left {:3.0f} %\n",
               stats_of(kind).id, won, died, seconds / float(duels), float(hurt) / float(duels),
               100 * left / float(duels));
}

int duels_show(Words words) {
    const auto slot = words.empty() ? std::nullopt : text_number<size_t>(words[0]);
    const auto duels = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[1]);
    for (size_t kind = 0; kind < MACHINE_KINDS; ++kind)
        kind_print(MachineKind(kind), std::min(slot.value_or(NAILGUN), WEAPONS - 1),
                   std::max(duels.value_or(5), 1u));
    return 0;
}

const bool added =
    show_add({"duels", "[BEST_WEAPON] [TIMES]",
              "a bot against each kind of machine: who wins, and what it costs", duels_show});

}  // namespace
