/*
 * Makes the text of a sector from a seed and a depth. Each attempt fills a fresh GenState,
 * sector_text writes it out in the level format, and text_check reads that text back with the
 * parser and tests it against the level rules. The first attempt to pass is returned. Theme and
 * random numbers derive from the seed and the attempt's number, so changing a constant or the
 * order of attempts changes the sectors that seeds stand for.
 */
#include "levelgen/levelgen.h"

#include <fmt/format.h>

#include "base/fatal.h"
#include "levelgen/levelgen_phases.h"
#include "levels/levels_parse.h"
#include "levels/levels_rules.h"

namespace {

constexpr uint32_t MOST_ATTEMPTS = 1000;

const Theme& theme_of(uint64_t seed) {
    // Depends on the seed alone, so all attempts share one theme; the mask picks among the first
    // eight.
    return SECTOR_THEMES[splitmix_once(splitmix_once(seed ^ 0x73d61d4c9ef0d955)) & 7];
}

// Heights and styles are single digits, 0 to 9 and a to z.
char digit(int value) {
    // Values out of range become 0 or z instead of reading past the digits.
    return "0123456789abcdefghijklmnopqrstuvwxyz"[std::clamp(value, 0, 35)];
}

void grid_write(std::string& text, const GenState& state, std::string_view name, auto letter) {
    text += fmt::format("{}\n", name);
    for (int z = 0; z < state.height(); ++z) {
        for (int x = 0; x < state.width(); ++x) text += letter(state[{x, z}]);
        text += '\n';
    }
}

std::string sector_text(const GenState& state) {
    std::string text;
    // An estimate to spare reallocations: four grids take four letters a cell, the rest is for
    // line ends and headers.
    text.reserve(48 * state.lines.size() + 5 * state.cells.values.size());
    text += fmt::format("name {}\nsize {} {}\n", state.name, state.width(), state.height());
    if (state.theme.outdoor) text += "outdoor\n";
    grid_write(text, state, "tiles", [](const GenCell& cell) { return cell.tile; });
    // Floors are written in steps of 8 and ceilings in steps of 16, so 24 becomes 3 and 128
    // becomes 8; a remainder is dropped.
    grid_write(text, state, "floor", [](const GenCell& cell) { return digit(cell.floor / 8); });
    grid_write(text, state, "ceil", [](const GenCell& cell) { return digit(cell.ceil / 16); });
    grid_write(text, state, "style", [](const GenCell& cell) { return digit(cell.style); });

    // The index of the theme by pointer difference, which needs state.theme to refer to the
    // array's own element and not to a copy.
    const auto look = &state.theme - SECTOR_THEMES.data();
    text +=
        fmt::format("look {}\nseed {} {}\nbrief {}\n", look, state.seed, state.depth, state.brief);
    for (const GenRoom& room : state.rooms) {
        // Both corners are inclusive: x = 10 and w = 8 give 10 to 17, and for a boss room 9 to 18.
        const int ring = room.kind == RoomKind::boss;  // its walls belong to it
        text += fmt::format("zone {} {} {} {} {}\n", room.x - ring, room.z - ring,
                            room.x + room.w - 1 + ring, room.z + room.h - 1 + ring, room.name);
    }
    for (const std::string& line : state.lines) text += line + '\n';
    return text;
}

// What the attempt does not see for itself: a corner that nobody gets out of, a giant between
// pillars.
GenResult text_check(const std::string& text, uint32_t depth) {
    const auto level = level_parse(text, depth + 10);
    if (!level) return std::unexpected(level.error());
    const std::vector<std::string> faults = level_faults(*level);
    if (faults.empty()) return {};
    return std::unexpected(faults.front());
}

}  // namespace

std::string levelgen_sector_text(uint64_t seed, uint32_t depth) {
    std::string error;
    for (uint32_t attempt = 0; attempt < MOST_ATTEMPTS; ++attempt) {
        // Nothing of a failed attempt carries over. The + 1 keeps the first factor from being 0,
        // which would leave the bare seed.
        GenState state{.theme = theme_of(seed),
                       .seed = seed,
                       .depth = depth,
                       .attempt = attempt,
                       .rng = splitmix_once(seed ^ (attempt + 1) * 0xd6e8feb86659fd93)};
        auto made = levelgen_attempt(state);
        if (made) {
            std::string text = sector_text(state);
            // `made` now holds the verdict on the text, so a fault found there leads to the next
            // attempt like a failed one.
            made = text_check(text, depth);
            if (made) return text;
        }
        error = made.error();
    }
    fatal(fmt::format("levelgen: no sector for seed {} depth {}: {}", seed, depth, error));
}
