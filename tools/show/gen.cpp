/*
 * Generates sectors from a seed and a depth and lists what the level rules find wrong with them.
 * One sector is printed as text with its faults; a sweep makes many in parallel, groups their
 * faults by kind and sums up the times. Both go through make, which fills in a Made, and its clock
 * covers the generating but not the checking.
 */
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <map>

#include "base/parallel.h"
#include "base/text.h"
#include "game/sectors.h"
#include "levelgen/levelgen.h"
#include "levels/levels_rules.h"
#include "show.h"

namespace {

struct Made {
    uint64_t seed = 0;
    uint32_t depth = 1;
    float seconds = 0;
    std::vector<std::string> faults{};
};

void make(Made& made) {
    const auto start = std::chrono::steady_clock::now();
    const Level level = level_generated(made.seed, made.depth);
    made.seconds = std::chrono::duration<float>(std::chrono::steady_clock::now() - start).count();
    made.faults = level_faults(level);
}

// Places and numbers left out, so that the same fault of many sectors is one.
std::string fault_kind(std::string_view fault) {
    std::string kind;
    // "room 12 of 40" and "room 7 of 9" both become "room  of ", and so are counted together.
    for (const char c : fault)
        if (!std::isdigit(c)) kind += c;
    return kind;
}

int sweep(size_t count) {
    std::vector<Made> all(count);
    // Depths go round from 1 to 12: seed 11 gets 12, and seed 12 gets 1 again.
    for (size_t i = 0; i < count; ++i) all[i] = {.seed = i, .depth = uint32_t(i % 12) + 1};
    parallel_for(count, [&](size_t i) { make(all[i]); });

    std::map<std::string, std::vector<const Made*>> kinds;
    size_t good = 0;
    for (const Made& made : all) {
        good += made.faults.empty();
        for (const std::string& fault : made.faults) kinds[fault_kind(fault)].push_back(&made);
    }
    for (const auto& [kind, places] : kinds)
        fmt::print("{:4} {}   (first: {} {})\n", places.size(), kind, places[0]->seed,
                   places[0]->depth);
    // Only after the kinds are printed: they hold pointers into this list, and sorting would put
    // other sectors behind them.
    std::ranges::sort(all, {}, &Made::seconds);
    fmt::print(
        "{} of {} good; seconds to make one: median {:.3f}, 95 of 100 below {:.3f}, most {:.3f}"
        " (seed {} depth {})\n",
        good, count, all[count / 2].seconds, all[count * 95 / 100].seconds, all.back().seconds,
        all.back().seed, all.back().depth);
    // True becomes 1, so the sweep reports failure as soon as one sector has a fault.
    return good < count;
}

int gen_show(Words words) {
    if (!words.empty() && words[0] == "sweep")
        return sweep(words.size() > 1 ? text_number<size_t>(words[1]).value_or(100) : 100);
    if (words.size() < 2) return 1;
    const auto seed = text_number<uint64_t>(words[0]);
    const auto depth = text_number<uint32_t>(words[1]);
    if (!seed || !depth) return 1;
    Made made{.seed = *seed, .depth = *depth};
    fmt::print("{}", levelgen_sector_text(made.seed, made.depth));
    make(made);
    // On the error stream, so that the text of the sector can be piped into a file without them.
    for (const std::string& fault : made.faults) fmt::print(stderr, "{}\n", fault);
    return 0;
}

const bool added =
    show_add({"gen", "SEED DEPTH | sweep [COUNT]",
              "a generated sector as its text, or how many of them are good", gen_show});

}  // namespace
