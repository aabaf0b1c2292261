/*
 * Draws maps of how a bot would move away from each kind of attack. For three moments of an attack
 * a scene is set up, and the bot is asked anew at every place of a grid around the machine. The
 * three maps stand side by side, built row by row, so that they can be printed as lines of text.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/trig.h"
#include "bot_scenes.h"
#include "enemies/kinds.h"
#include "show.h"

namespace {

constexpr float STEP = 40;  // between two arrows

// Where a bot goes from there, with a dot when it jumps.
std::string arrow_text(const BotSteer& steer) {
    constexpr std::array<std::string_view, 8> ARROWS{"→", "↘", "↓", "↙", "←", "↖", "↑", "↗"};
    // Counts eighths of a turn from the right: a heading of PI / 2 is 2, the arrow down, and -PI /
    // 4 is -1, which wraps to 7, up and to the right.
    const int turn = round_to<int>(heading_of(steer.move) * 4 / PI);
    // A bot that stands still has no heading, so it gets a blank.
    const std::string_view arrow =
        steer.move == Vec2{} ? " " : ARROWS[size_t(remainder_of(turn, 8))];
    return fmt::format("{}{}", arrow, steer.second_button ? "." : " ");
}

struct Moment {
    std::string_view name;
    bool strikes;
    float progress;
};
constexpr auto MOMENTS = std::to_array<Moment>({
    {"announced", false, 0.8f},
    {"strikes",   true,  0.2f},
    {"halfway",   true,  0.5f},
});

// Row `z` of the map around the machine, which looks to the right.
std::string row_text(const DodgeScene& scene, int z) {
    std::string row;
    // Eighteen places of two characters, from 200 behind the machine to 480 ahead. The machine's
    // own place shows M, and the bot is not asked there.
    for (int x = -5; x <= 12; ++x)
        row += x == 0 && z == 0 ? "M " : arrow_text(dodge_from(scene, Vec2(x, z) * STEP));
    return row;
}

void attack_print(AttackKind attack) {
    // Eleven rows for -5 to 5, so the machine stands in the middle one.
    std::array<std::string, 11> rows;
    std::string names;
    for (const Moment& moment : MOMENTS) {
        const DodgeScene scene = dodge_scene(attack, moment.strikes, moment.progress);
        const Machine& machine = scene.game.machines[0];
        // Padded to 36, the width of a map of 18 places, with the same gap of two, so each name
        // stands above its own map.
        names += fmt::format("{:<36}  ", fmt::format("{}'s attack {} {}", stats_of(machine.kind).id,
                                                     machine.attack.index, moment.name));
        for (int z = 0; z < int(rows.size()); ++z) rows[size_t(z)] += row_text(scene, z - 5) + "  ";
    }
    // An attack that moves the bot nowhere in any of the three moments is left out. The M has to
    // count as blank, as it is in every map.
    const bool is_blank = std::ranges::all_of(
        rows, [](const std::string& row) { return row.find_first_not_of(" M") == row.npos; });
    if (!is_blank) fmt::print("{}\n{}\n\n", names, fmt::join(rows, "\n"));
}

int dodges_show(Words) {
    for (size_t attack = 0; attack < ENUM_SIZE<AttackKind>; ++attack)
        attack_print(AttackKind(attack));
    return 0;
}

const bool added =
    show_add({"dodges", "",
              "how bots evade the attacks of a machine that looks to the right; dots are jumps",
              dodges_show});

}  // namespace
