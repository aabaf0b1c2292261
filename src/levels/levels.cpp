/*
 * Builds a Level from its text in two passes. The first collects the header values and the four
 * grids of characters and sets the remaining lines aside; the second reads those lines in their
 * order once the grid exists, since they place things in it. level_finish then derives what
 * depends on the whole level, so it has to run after the last line has been read. The first fault
 * ends the reading and travels up as a LevelFault, which level_parse turns into a message.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "levels/levels_kits.h"
#include "levels/levels_lines.h"
#include "levels/levels_parse.h"
#include "levels/levels_wardens.h"
#include "levels/world.h"

namespace {

using Fault = std::optional<LevelFault>;
using Error = std::unexpected<LevelFault>;
using Rows = std::vector<std::string>;

// Positions in GRID_WORDS and in LevelHeader::grids, so both orders must stay the same.
enum GridNumber : size_t { TILES, FLOOR, CEILING, STYLE };
constexpr auto GRID_WORDS = std::to_array<std::string_view>({"tiles", "floor", "ceil", "style"});

// A line that places something, to be read when the grids are known.
struct LaterLine {
    // Counted from 1, as the fault messages name it.
    size_t number = 0;
    // A view into the text given to header_read, which must outlive the header.
    std::string_view text{};
};

struct LevelHeader {
    std::array<Rows, GRID_WORDS.size()> grids{};
    std::vector<LaterLine> later{};
    std::string name{};
    size_t width = 0;
    size_t height = 0;
    uint8_t sky = 0;
    bool outdoor = false;
};

Fault header_size(LevelHeader& header, size_t number, std::string_view rest) {
    std::vector<size_t> sizes;
    // Words that are no numbers are passed over, so "size 20 x 30" gives 20 and 30 just as "size
    // 20 30" does.
    for (const std::string_view word : text_words(rest))
        if (const auto size = text_number<size_t>(word)) sizes.push_back(*size);
    if (sizes.size() != 2) return LevelFault{number, "size needs two numbers"};
    header.width = sizes[0];
    header.height = sizes[1];
    return {};
}

Fault header_sky(LevelHeader& header, size_t number, std::string_view rest) {
    const auto sky = text_number<uint8_t>(text_trim(rest));
    if (!sky) return LevelFault{number, "sky needs a number"};
    header.sky = *sky;
    return {};
}

// Takes the rows that follow line `at`, and leaves it at the last of them.
Fault header_grid(LevelHeader& header, Rows& rows, std::span<const std::string_view> lines,
                  size_t& at) {
    // The size has to come first: while the height is still 0 no rows are taken. A grid given
    // twice adds its rows to the same list, which then has too many for the check at the end of
    // header_read.
    for (size_t row = 0; row < header.height; ++row) {
        if (at + 1 == lines.size()) return LevelFault{.text = "grid ends early"};
        // This moves the caller's position too, so that header_read goes on behind the grid and
        // does not take its rows for other lines.
        const std::string_view line = lines[++at];
        if (line.size() != header.width)
            return LevelFault{at + 1,
                              fmt::format("row is {} wide, not {}", line.size(), header.width)};
        rows.emplace_back(line);
    }
    return {};
}

std::expected<LevelHeader, LevelFault> header_read(std::string_view text) {
    LevelHeader header;
    const auto lines = text_lines(text);
    for (size_t at = 0; at < lines.size(); ++at) {
        std::string_view rest = lines[at];
        const size_t number = at + 1;
        const std::string_view word = text_take_word(rest);
        const auto grid = std::ranges::find(GRID_WORDS, word);
        Fault fault;
        if (word.empty()) {
            continue;
        } else if (word == "name") {
            header.name = text_trim(rest);
        } else if (word == "outdoor") {
            header.outdoor = true;
        } else if (word == "size") {
            fault = header_size(header, number, rest);
        } else if (word == "sky") {
            fault = header_sky(header, number, rest);
        } else if (grid != GRID_WORDS.end()) {
            fault = header_grid(header, header.grids[size_t(grid - GRID_WORDS.begin())], lines, at);
        } else {
            // The word is not judged here. The whole line is kept, its first word included, for
            // level_parse_entity_line.
            header.later.push_back({number, lines[at]});
        }
        if (fault) return Error(*fault);
    }
    // Each row had the width that was given before it, but a later line may have given another.
    const auto has_width = [&](std::string_view row) { return row.size() == header.width; };
    const bool complete = std::ranges::all_of(header.grids, [&](const Rows& rows) {
        return rows.size() == header.height && std::ranges::all_of(rows, has_width);
    });
    // Without a size line the height is 0 and the empty grids count as complete, so the width is
    // checked as well.
    if (header.width == 0 || !complete)
        return Error({.text = "size or one of the four grids is missing"});
    return header;
}

// 0 to 9, then a to z in either case.
std::optional<int> digit_36(char letter) {
    if (letter >= '0' && letter <= '9') return letter - '0';
    const char small = letter_lower(letter);
    if (small >= 'a' && small <= 'z') return small - 'a' + 10;
    return {};
}

// Fills in style, liquid, floor and ceiling. The level must already have its size and lists from
// level_grid_from_tiles, and header_read has made sure that all four grids are width by height, so
// no index leaves them.
Fault cells_read(Level& level, const LevelHeader& header) {
    for (size_t z = 0; z < level.height; ++z) {
        for (size_t x = 0; x < level.width; ++x) {
            std::array<int, GRID_WORDS.size()> digits{};
            // The tiles are left out because their characters stand for kinds of cells and are no
            // digits.
            for (const size_t grid : {STYLE, FLOOR, CEILING}) {
                const auto digit = digit_36(header.grids[grid][z][x]);
                if (!digit)
                    return LevelFault{
                        .text = fmt::format("bad character in grid {} at {},{}", grid, x, z)};
                digits[grid] = *digit;
            }
            const size_t i = z * level.width + x;
            level.style[i] = uint8_t(digits[STYLE]);
            level.liquid[i] = header.grids[TILES][z][x] == '~';
            const float depth = level.style[i] == ABYSS_STYLE ? ABYSS_DEPTH : 160;
            // A floor digit counts steps of 8 and a ceiling digit steps of 16. Floor "3" and
            // ceiling "a" put a dry cell at 24 under a ceiling at 160; the same cell as a liquid
            // other than the abyss has its floor at 24 - 160 = -136.
            level.floor[i] = float(digits[FLOOR] * 8) - (level.liquid[i] ? depth : 0);
            level.ceil[i] = float(digits[CEILING] * 16);
        }
    }
    return {};
}

struct TileThing {
    char letter;
    SpawnKind kind;
};
// Used when a level is made straight from tiles; level_read clears the things that come of it.
constexpr auto TILE_THINGS = std::to_array<TileThing>({
    {'g', SpawnKind::grey   },
    {'w', SpawnKind::warrior},
    {'b', SpawnKind::brute  },
    {'h', SpawnKind::health },
    {'v', SpawnKind::armor  },
    {'s', SpawnKind::shells },
    {'n', SpawnKind::nails  },
    {'r', SpawnKind::rockets},
    {'c', SpawnKind::cells  },
    {'f', SpawnKind::fuse   },
});

CellKind tile_kind(char letter) {
    // The position in this string is added to wall_1: "#" gives wall_1, "=" wall_2 and "%" wall_3.
    // The order must therefore follow CellKind. Any other letter, "~" included, is an open cell.
    constexpr std::string_view WALLS = "#=%";
    const size_t wall = WALLS.find(letter);
    return wall == WALLS.npos ? CellKind::open : CellKind(size_t(CellKind::wall_1) + wall);
}

// Notes for each cell which lift, door and rubble it belongs to.
void cells_link(Level& level) {
    level.links.assign(level.width * level.height, {});
    // Stores position + 1, so that 0 can mean none. Cells outside the grid are skipped, and the
    // first in the list keeps a shared cell: if the doors at positions 2 and 5 both cover it, the
    // entry is 3.
    const auto link = [&](Cell cell, uint16_t CellLinks::*list, size_t position) {
        if (!world_has_cell(level, cell)) return;
        uint16_t& entry = level.links[world_index(level, cell)].*list;
        if (entry == 0) entry = narrow_to<uint16_t>(position + 1);
    };
    for (size_t i = 0; i < level.lifts.size(); ++i)
        link({level.lifts[i].cx, level.lifts[i].cz}, &CellLinks::lift, i);
    for (size_t i = 0; i < level.doors.size(); ++i)
        for (const Cell cell : level.doors[i].cells) link(cell, &CellLinks::door, i);
    // The position counts all cell sets, not just the rubble, so that it can be used on
    // level.cell_sets directly.
    for (size_t i = 0; i < level.cell_sets.size(); ++i)
        if (level.cell_sets[i].kind == CellSetKind::rubble)
            for (const Cell cell : level.cell_sets[i].cells) link(cell, &CellLinks::rubble, i);
}

}  // namespace

// Makes a flat grid, floors at 0 and ceilings at 160, and places the start and the things that
// letters stand for. The longest row sets the width, and shorter ones are filled up with walls.
// The cells are stored row by row, so the index of a cell is z * width + x.
Level level_grid_from_tiles(std::span<const std::string> rows) {
    Level level;
    for (const std::string& row : rows) level.width = std::max(level.width, row.size());
    level.height = rows.size();
    const size_t cells = level.width * level.height;
    level.kind.reserve(cells);
    level.floor.assign(cells, 0);
    level.ceil.assign(cells, 160);
    level.style.assign(cells, 0);
    level.liquid.assign(cells, 0);
    level.pool_of.assign(cells, 0);
    level.flood_of.assign(cells, 0);
    for (size_t z = 0; z < level.height; ++z) {
        for (size_t x = 0; x < level.width; ++x) {
            const char letter = x < rows[z].size() ? rows[z][x] : '#';
            const Vec2 centre = cell_centre({int(x), int(z)});
            level.kind.push_back(tile_kind(letter));
            // With several of these the last one read wins; with none the level keeps its default
            // start.
            if (letter == 'P') {
                level.start = centre;
            }
            const auto thing = std::ranges::find(TILE_THINGS, letter, &TileThing::letter);
            if (thing != TILE_THINGS.end())
                level.things.push_back({centre.x, centre.z, thing->kind});
        }
    }
    return level;
}

std::expected<Level, LevelFault> level_read(std::string_view text, uint32_t index, IdleWords idle) {
    auto header = header_read(text);
    if (!header) return Error(header.error());

    // The start that the tiles set is kept, unlike their things.
    Level level = level_grid_from_tiles(header->grids[TILES]);
    level.things.clear();  // the letters of a text place nothing
    level.name = header->name;
    level.index = index;
    level.outdoor = header->outdoor;
    level.sky = header->sky;
    // Index 0 has variant 0, and the later ones go round from 1 to 5: index 5 gives 5 and index 6
    // gives 1 again.
    level.variant = index == 0 ? 0 : uint8_t((index - 1) % 5 + 1);
    if (auto fault = cells_read(level, *header)) return Error(*fault);

    for (const LaterLine& line : header->later) {
        // A longer list afterwards shows that the line added a door. The door then remembers the
        // line, for a fault that is found only when the wardens are linked.
        const size_t doors = level.doors.size();
        if (const std::string why = level_parse_entity_line(level, line.text, idle); !why.empty())
            return Error({line.number, fmt::format("cannot read: {} ({})", line.text, why)});
        if (level.doors.size() > doors) level.doors.back().guards.line = line.number;
    }
    if (auto finished = level_finish(level); !finished) return Error(finished.error());
    return level;
}

// To be called when the lists are filled. A fault in the wardens returns before the obstacles and
// cell links are built. Those are snapshots: later changes to kits, lifts, doors or cell sets do
// not show in them until this runs again.
std::expected<void, LevelFault> level_finish(Level& level) {
    if (auto linked = level_link_wardens(level); !linked) return linked;
    level_derive_lists(level);
    cells_link(level);
    return {};
}

std::expected<Level, std::string> level_parse(std::string_view text, uint32_t index) {
    auto level = level_read(text, index, IdleWords::pass);
    if (level) return std::move(*level);
    const auto& [line, fault] = level.error();
    return std::unexpected(line ? fmt::format("line {}: {}", line, fault) : fault);
}
