/*
 * Turns a plan, written by hand in parts, into the text of a level. The parts are read in a fixed
 * order by functions that share one `Plan` and its reading position: the header sizes the grid,
 * the strokes paint it, the lines name the zones, and things and lamps are then placed by zones
 * and painted heights. Each line of output remembers the line of the plan it came from. At the end
 * the game's own reader checks the whole text, and a fault it finds is traced back to the plan
 * through these origins.
 */
#include "plan.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>

#include "base/text.h"
#include "grid.h"
#include "levels/levels_parse.h"
#include "words.h"

namespace {

struct PlanZone {
    Rect area;
    // A view into the plan's lines, which therefore must not change once reading has begun.
    std::string_view name;
};

// Lines of the level text, and from which line of the plan each of them comes.
struct TextPart {
    std::string text;
    // One entry for each line of `text`, numbered from 1; `text_check` relies on both having the
    // same length.
    std::vector<size_t> origins;
};

struct Plan {
    std::string path;
    std::vector<std::string> lines;
    // It moves on as a line is taken, so while that line is handled it is also its number counted
    // from 1.
    size_t next = 0;  // the line to read

    Grid grid;
    std::vector<PlanZone> zones;

    // The text, in the order of its parts.
    TextPart header;
    TextPart grids;
    TextPart first;  // the floors of later lines depend on them
    TextPart rest;
};

// Line 0: the plan as a whole.
[[noreturn]] void plan_refuse(const Plan& plan, size_t line, std::string_view fault) {
    fmt::print(stderr, "{}{}: {}\n", plan.path, line ? fmt::format(":{}", line) : "", fault);
    std::exit(1);
}

// At the line that was read last.
[[noreturn]] void plan_refuse(const Plan& plan, std::string_view fault) {
    plan_refuse(plan, plan.next, fault);
}

// The lines up to the one that begins the next part. The last part ends with the plan.
template <class Read>
void each_line_until(Plan& plan, std::string_view next_part, Read read) {
    while (plan.next < plan.lines.size()) {
        const std::string_view line = text_trim(plan.lines[plan.next++]);
        if (!next_part.empty() && line == next_part) return;
        if (line.empty()) continue;
        // A single word is taken for the name of a part, so a part that is missing or out of order
        // is noticed at once. "outdoor" is the one single word that is content.
        const bool is_part = !line.contains(' ') && line != "outdoor";
        if (is_part && !next_part.empty())
            plan_refuse(plan, fmt::format("not \"{}\" but \"{}\"", line, next_part));
        read(line);
    }
    // A plan may end without lamps; any other part has to be there.
    if (!next_part.empty() && next_part != "lamps")
        plan_refuse(plan, fmt::format("the plan ends before \"{}\"", next_part));
}

void line_append(const Plan& plan, TextPart& part, std::string_view line) {
    part.text += line;
    part.text += "\r\n";
    part.origins.push_back(plan.next);
}

// A whole number means the middle of its cell.
std::string cell_middle(std::string_view word) {
    // "23" becomes "23.5", while "23.25" stays as it is.
    return fmt::format("{}{}", word, word.contains('.') ? "" : ".5");
}

void read_header(Plan& plan) {
    each_line_until(plan, "paint", [&](std::string_view line) {
        Words words{line};
        const std::string_view keyword = words.word();
        if (keyword == "size") {
            plan.grid.width = words.whole();
            plan.grid.height = words.whole();
        }
        if (keyword == "solid") {
            // Used for the grid alone. The other header lines, "size" among them, also go into the
            // level text.
            plan.grid.solid.ceiling = words.whole();
            plan.grid.solid.style = words.whole();
        } else {
            line_append(plan, plan.header, line);
        }
        if (!words.ok) plan_refuse(plan, fmt::format("\"{}\" needs two whole numbers", keyword));
    });
    // Done after the whole header, since "size" and "solid" may come in either order. Every cell
    // starts as solid rock, and the strokes cut the level out of it.
    plan.grid.cells.assign(size_t(plan.grid.width * plan.grid.height), plan.grid.solid);
}

void read_paint(Plan& plan) {
    each_line_until(plan, "lines", [&](std::string_view line) {
        // Strokes are painted in the order of the plan, so a later one covers an earlier one.
        for (const std::string_view stroke : text_split(line, ';'))
            if (const std::string why = grid_paint(plan.grid, stroke); !why.empty())
                plan_refuse(plan, fmt::format("cannot paint: {} ({})", text_trim(stroke), why));
    });
    // Needs the finished ground: a stroke painted afterwards could open a cell beside rock whose
    // height was already chosen.
    if (plan.header.text.contains("\noutdoor")) grid_raise_rocks(plan.grid);
    plan.grids.text = grid_text(plan.grid);
    if (plan.grids.text.empty())
        plan_refuse(plan, "a height or style cannot be written as a digit");
    // A row of a grid comes from many strokes, so a fault in it is told at the line that ends the
    // painting.
    plan.grids.origins.assign(text_lines(plan.grids.text).size(), plan.next);
}

void read_lines(Plan& plan) {
    each_line_until(plan, "things", [&](std::string_view line) {
        Words words{line};
        const std::string_view keyword = words.word();
        // These go into a part of their own that is put before the rest, wherever they stand in
        // the plan.
        const bool first = keyword == "start" || keyword == "exit" || keyword == "lift";
        line_append(plan, first ? plan.first : plan.rest, line);
        if (keyword != "zone") return;
        PlanZone zone;
        for (int* side : {&zone.area.x0, &zone.area.z0, &zone.area.x1, &zone.area.z1})
            *side = words.whole();
        // All that follows the four numbers, so a name may consist of several words.
        zone.name = text_trim(words.rest);
        if (!words.ok)
            plan_refuse(plan, fmt::format("not \"{}\"; it is zone X0 Z0 X1 Z1 NAME", words.last));
        plan.zones.push_back(zone);
    });
}

std::string_view zone_at(const Plan& plan, int x, int z) {
    // Where zones overlap, the one that comes first in the plan wins, and a thing there can only
    // be placed under that name.
    for (const auto& [area, name] : plan.zones)
        if (x >= area.x0 && x <= area.x1 && z >= area.z0 && z <= area.z1) return name;
    return {};
}

// Props are turned by their place, so that no two beside each other look the same.
std::string thing_line(std::string_view kind, std::string_view x, std::string_view z, int cx,
                       int cz) {
    constexpr auto PROPS = std::to_array<std::string_view>(
        {"crate", "barrel", "console", "pipes", "reactor", "pod", "cocoon"});
    const std::string place = fmt::format("{} {}", cell_middle(x), cell_middle(z));
    if (std::ranges::count(PROPS, kind) == 1)
        return fmt::format("prop {} {} {} 1", kind, place, 10 * ((47 * cx + 29 * cz) % 36));
    // "grey" at 23 28 becomes "spawn grey 23.5 28.5"; a kind that begins with "cache " is already
    // a keyword with its argument.
    return fmt::format("{}{} {}", kind.starts_with("cache ") ? "" : "spawn ", kind, place);
}

// "loader:champion 82 98, 88 111": a kind and its cells.
void place_kind(Plan& plan, std::string_view zone, std::string_view group) {
    // The kind ends where the first digit begins, so its name cannot contain one.
    const size_t first_digit = std::min(group.find_first_of("0123456789"), group.size());
    const std::string_view kind = text_trim(group.substr(0, first_digit));
    for (const std::string_view piece : text_split(group.substr(first_digit), ',')) {
        Words place{piece};
        const std::string_view x = place.word();
        const std::string_view z = place.word();
        const auto cx = text_number<float>(x), cz = text_number<float>(z);
        if (!cx || !cz || place.more() || kind.empty())
            plan_refuse(plan, fmt::format("cannot place: {} (not \"{}\"; it is KIND X Z, X Z ...)",
                                          text_trim(group), text_trim(piece)));
        // Cuts off the fraction to get the cell for the zone and the turn; the text keeps the
        // place as it was written.
        const int column = int(*cx), row = int(*cz);
        // "first" is not tied to a zone, so its things may stand anywhere.
        if (zone != "first" && zone_at(plan, column, row) != zone)
            plan_refuse(plan, fmt::format("{} {} {} is not in {}", kind, x, z, zone));
        line_append(plan, plan.rest, thing_line(kind, x, z, column, row));
    }
}

// "ATRIUM: grey 23 28, 31 25; warrior 31 18": kinds in the zone named before them.
void read_things(Plan& plan) {
    each_line_until(plan, "lamps", [&](std::string_view line) {
        // Without a colon this is the last character, so the name loses its end and the rest is
        // empty. Lines are never empty here, so the size less 1 cannot wrap around.
        const size_t colon = std::min(line.find(':'), line.size() - 1);
        const std::string_view zone = line.substr(0, colon);
        if (zone != "first" &&
            std::ranges::find(plan.zones, zone, &PlanZone::name) == plan.zones.end())
            plan_refuse(plan,
                        fmt::format("no zone is \"{}\"; it is ZONE: KIND X Z, X Z ...", zone));
        for (const std::string_view group : text_split(line.substr(colon + 1), ';'))
            place_kind(plan, zone, group);
    });
}

// Hangs at the larger of floor + `over_floor` and ceiling - `under_ceiling`.
struct LampKind {
    std::string_view name;
    // Height of the lamp when measured from the floor; -UNUSED leaves the choice to the ceiling.
    int over_floor;
    int under_ceiling;
    std::string_view light;  // intensity, range, size of the halo, options
    std::string_view kit;    // its housing
};
// So large that the side it belongs to loses the comparison in `hang_lamp` at any height a grid
// can hold.
constexpr int UNUSED = 10000;
constexpr auto LAMP_KIND_TABLE = std::to_array<LampKind>({
    {"key",   -UNUSED, 12,     "8 1600 14 aim 0 -1 0 34 shaft",  "kit_spot"},
    {"flood", -UNUSED, 12,     "14 1800 14 aim 0 -1 0 64 shaft", "kit_spot"},
    {"room",  -UNUSED, 10,     "3 1200 12",                      "kit_lamp"},
    {"corr",  -UNUSED, 8,      "2 800 9",                        "kit_lamp"},
    {"wash",  -UNUSED, 72,     "6 1800 14",                      "kit_lamp"},
    {"full",  -UNUSED, 64,     "9 1600 14",                      "kit_lamp"},
    {"pulse", 150,     110,    "3.5 1300 12 pulse",              "kit_lamp"},
    {"low",   40,      UNUSED, "3 1200 10",                      ""        },
    {"mast",  320,     UNUSED, "6 1500 14 aim 0 -1 0 40 shaft",  ""        },
});

std::string lamp_kinds() {
    std::string names;
    for (const LampKind& kind : LAMP_KIND_TABLE)
        names += fmt::format("{}{}", names.empty() ? "" : ", ", kind.name);
    return names;
}

void hang_lamp(Plan& plan, const LampKind& kind, std::string_view colour, std::string_view options,
               std::string_view cell_words) {
    Words place{cell_words};
    const int x = place.whole();
    const int z = place.whole();
    // The cell has to be known to lie in the grid before `at` is called below.
    if (!place.ok || place.more() || !plan.grid.holds(x, z) || colour.empty())
        plan_refuse(plan, fmt::format("cannot hang a lamp at \"{}\"; it is KIND RRGGBB [OPTIONS]: "
                                      "X Z, X Z ...",
                                      text_trim(cell_words)));
    const PlanCell& cell = plan.grid.at(x, z);
    // For "pulse" over floor 0, a ceiling of 192 gives the larger of 150 and 82, so 150; a ceiling
    // of 320 gives 210.
    const int y = std::max(cell.floor + kind.over_floor, cell.ceiling - kind.under_ceiling);
    const std::string at = fmt::format("{}.5 {}.5 {}", x, z, y);
    line_append(plan, plan.rest, fmt::format("lamp {} {} {}{}", at, colour, kind.light, options));
    // The housing hangs at the very place of its light; kinds with an empty `kit` are light alone.
    if (!kind.kit.empty()) line_append(plan, plan.rest, fmt::format("kit {} {} 0 1", kind.kit, at));
}

// "room FFF2DC faulty: 6 23, 6 35": kind, colour, further options and the cells.
void read_lamps(Plan& plan) {
    // No part follows, so this reads to the end of the plan and single words reach the lamp reader
    // too.
    each_line_until(plan, "", [&](std::string_view line) {
        const size_t colon = std::min(line.find(':'), line.size() - 1);
        Words words{line.substr(0, colon)};
        const std::string_view name = words.word();
        const auto kind = std::ranges::find(LAMP_KIND_TABLE, name, &LampKind::name);
        if (kind == LAMP_KIND_TABLE.end())
            plan_refuse(plan, fmt::format("no lamp is \"{}\" but one of {}", name, lamp_kinds()));
        const std::string_view colour = words.word();
        // The space is added here because `hang_lamp` puts the options straight behind the kind's
        // own.
        const std::string options = words.more() ? fmt::format(" {}", words.rest) : "";
        for (const std::string_view cell : text_split(line.substr(colon + 1), ','))
            hang_lamp(plan, *kind, colour, options, cell);
    });
}

// The game's own reader has the last word.
void text_check(const Plan& plan, const TextPart& whole) {
    const auto level = level_read(whole.text, 0, IdleWords::refuse);
    if (level) return;
    const auto& [line, fault] = level.error();
    // The reader counts lines from 1 and gives 0 for a fault of the level as a whole, which stays
    // 0.
    plan_refuse(plan, line ? whole.origins[line - 1] : 0, fault);
}

}  // namespace

std::string level_text_from_plan(const std::string& path) {
    Plan plan;
    plan.path = path;
    std::ifstream file(path);
    // A file that cannot be opened gives no lines, and `read_header` then refuses the plan because
    // it ends before "paint".
    for (std::string line; std::getline(file, line);) plan.lines.push_back(line);
    read_header(plan);
    read_paint(plan);
    read_lines(plan);
    read_things(plan);
    read_lamps(plan);
    TextPart whole;
    // Text and origins are joined in the same order, which keeps line n of the whole at `origins[n
    // - 1]`.
    for (const TextPart* part : {&plan.header, &plan.grids, &plan.first, &plan.rest}) {
        whole.text += part->text;
        whole.origins.insert(whole.origins.end(), part->origins.begin(), part->origins.end());
    }
    text_check(plan, whole);
    return whole.text;
}
