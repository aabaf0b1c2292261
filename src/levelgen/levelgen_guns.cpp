/*
 * Places the weapons and the hidden caches. For the weapons it measures the walk from the start,
 * gives each a target distance and cuts a niche into a wall near it, or lays the weapon on a
 * room's floor where no niche fits. Caches become closets cut into solid rock behind secret doors,
 * far from start, exit and each other. Niches and closets turn wall into floor in the shared grid,
 * and each gun is noted in the state, so every search sees what was placed before it. Start, exit
 * and doors must be known beforehand.
 */
#include <array>
#include <cmath>
#include <optional>

#include "levelgen/levelgen_lines.h"
#include "levelgen/levelgen_phases.h"
#include "levelgen/levelgen_reach.h"

namespace {

// The position in this list sets the target distance in place_guns, nearest first, so reordering
// it moves the weapons.
constexpr auto WEAPON_ORDER = std::to_array<std::string_view>(
    {"nailgun", "lightning", "rocket", "railgun", "swarm", "imploder"});

// One row for each closet in the order they are carved; the third is used only from depth 4 on. A
// row's first item lies in the middle of the back row, the others beside it.
constexpr std::array<std::array<std::string_view, 3>, 3> CACHE_CONTENTS{
    {{"armor", "health", "health"}, {"rockets", "cells", "nails"}, {"armor", "shells", "rockets"}}
};

constexpr std::string_view WARM = "FFA860";

// Stricter than is_wall: the cell must also belong to nobody.
bool is_rock(const GenState& state, Cell cell) {
    return is_wall(state, cell) && state[cell].owner == NOBODY;
}
// The floor goes on there at the same height.
bool is_level_with(const GenState& state, Cell cell, Cell other) {
    return is_inner(state, other) && state[other].tile == '.' &&
           state[other].floor == state[cell].floor;
}

// A straight line in cells, not the way one walks.
float distance(Cell a, Vec2 b) {
    return length(centre_of(a) - b);
}

// Away from doors and from what else wants room.
bool is_quiet_wall(const GenState& state, Cell cell, std::span<const Cell> door_cells) {
    // Counted in steps along x and z, so a cell two across and one down from a door's side cell is
    // 3 away and just passes.
    const auto is_far = [&](Cell door) {
        return std::abs(door.x - cell.x) + std::abs(door.z - cell.z) >= 3;
    };
    // If the spot is a cell's centre, the diagonal neighbour at 1.41 is too near, while a cell two
    // away passes.
    const auto is_clear = [&](Vec2 spot) { return distance(cell, spot) >= 1.6f; };
    return std::ranges::all_of(door_cells, is_far) &&
           std::ranges::all_of(state.keep_clear, is_clear);
}

// Both sides of every door, gathered once by the callers because the searches compare each
// candidate with the whole list.
std::vector<Cell> door_side_cells(const GenState& state) {
    std::vector<Cell> cells;
    for (const GenDoor& door : state.doors)
        for (const auto* side : {&door.side_a, &door.side_b})
            cells.insert(cells.end(), side->begin(), side->end());
    return cells;
}

// Rounds down to a multiple of 16: a floor at 32 with height 111 gives 143, then 128. Indoors the
// result never rises above the base cell's own ceiling; outdoors that ceiling sets no limit.
int ceiling_above(const GenState& state, Cell base, int height) {
    const int ceiling = (state[base].floor + height) / 16 * 16;
    return state.theme.outdoor ? ceiling : std::min(ceiling, state[base].ceil);
}

// A hole in a wall three cells wide and two deep, before level floor.
bool is_niche(const GenState& state, const WallSpot& spot, std::span<const Cell> door_cells) {
    const Cell niche = spot.cell + spot.way;
    const Cell side = beside(spot.way);
    // Must come first, as the wall tests below read the cells around the niche.
    if (!is_inner(state, niche, 1)) return false;
    // Only the niche cell itself is cut. The other five must be wall so that the hole stays closed
    // at the back and on both sides.
    for (const Cell wall : {niche, niche + spot.way})
        if (!is_wall(state, wall) || !is_wall(state, wall + side) || !is_wall(state, wall - side))
            return false;
    // Eight cells between guns are asked only of niches; gun_lay_down does not test it.
    const auto is_far = [&](Cell gun) { return distance(niche, centre_of(gun)) >= 8; };
    return is_level_with(state, spot.cell, spot.cell + side) &&
           is_level_with(state, spot.cell, spot.cell - side) &&
           is_quiet_wall(state, niche, door_cells) && std::ranges::all_of(state.gun_cells, is_far);
}

std::optional<WallSpot> niche_find(const GenState& state, const CellGrid<int>& way, int target,
                                   std::span<const Cell> door_cells) {
    std::optional<WallSpot> best;
    int best_score = INT32_MAX;
    each_inner_cell(state, [&](Cell cell) {
        const GenCell& base = state[cell];
        // Distance from the target, smaller being better. Among equal scores the first cell
        // visited wins, so no draw is needed.
        const int score = std::abs(way[cell] - target);
        // These quick tests go before is_niche, which then runs only for cells that would improve
        // on the best. A negative way means the cell was not reached, and the owner test also
        // drops niches cut earlier.
        if (way[cell] < 0 || base.owner >= NICHE || base.gate || base.occupied ||
            score >= best_score)
            return;
        for (const Cell side : CELL_SIDES)
            if (is_niche(state, {cell, side}, door_cells)) {
                best = {cell, side};
                best_score = score;
                return;
            }
    });
    return best;
}

void niche_carve(GenState& state, const WallSpot& spot, std::string_view weapon) {
    const Cell niche = spot.cell + spot.way;
    // Style and height come from the cell in front, so that no step leads up to the gun.
    state[niche] = {.tile = '.',
                    .style = state[spot.cell].style,
                    .reserved = true,
                    .owner = NICHE,
                    .floor = state[spot.cell].floor,
                    .ceil = ceiling_above(state, spot.cell, 111)};
    line_add(state, "gun {} {}", weapon, place_text(centre_of(niche)));
    // Later searches read both lists: keep_clear holds niches and closets 1.6 cells off, gun_cells
    // holds further niches 8 cells off.
    state.keep_clear.push_back(centre_of(niche));
    state.gun_cells.push_back(niche);
    state.niche_cells.push_back(niche);
}

void gun_lay_down(GenState& state, const CellGrid<int>& way, int target, std::string_view weapon) {
    std::optional<Cell> best;
    // Ties go to the smaller x, then the smaller z, so the choice does not depend on the order in
    // which cells are visited.
    const auto score = [&](Cell cell) {
        return std::tuple(std::abs(way[cell] - target), cell.x, cell.z);
    };
    each_inner_cell(state, [&](Cell cell) {
        if (way[cell] >= 0 && is_room(state[cell].owner) && levelgen_cell_free(state, cell) &&
            (!best || score(cell) < score(*best)))
            best = cell;
    });
    // With no free room cell in reach the weapon is left out, and no error is raised.
    if (!best) return;
    line_add(state, "gun {} {}", weapon, place_text(centre_of(*best)));
    levelgen_reserve_square(state, *best, 0);
    state.gun_cells.push_back(*best);
}

// A closet behind a secret door: the door's cell, and the way into it.
using Closet = WallSpot;

template <class Call>
void each_closet_cell(const Closet& closet, Call call) {
    // Two rows of three behind the door, the nearer row first. The door's own cell is not among
    // the six.
    const Cell side = beside(closet.way);
    for (const Cell row : {closet.cell + closet.way, closet.cell + closet.way + closet.way})
        for (const Cell cell : {row - side, row, row + side}) call(cell);
}

// Hidden in solid rock, beside level floor that one walks on.
bool is_closet(const GenState& state, const Closet& closet, std::span<const Cell> door_cells) {
    const Cell front = closet.cell - closet.way;
    const Cell side = beside(closet.way);
    if (!is_inner(state, front) || !state.full_mask[front] || state[front].owner >= NICHE ||
        state[front].gate || !is_level_with(state, front, front + side) ||
        !is_level_with(state, front, front - side))
        return false;
    // The squares around the six cells together cover five by four cells, the door's row included.
    // As all of it is rock, the closet opens only through its door.
    bool is_solid = true;
    each_closet_cell(closet, [&](Cell cell) {
        each_cell(cell.x - 1, cell.z - 1, 3, 3,
                  [&](Cell c) { is_solid = is_solid && is_rock(state, c); });
    });
    return is_solid && is_quiet_wall(state, closet.cell, door_cells);
}

// As far as possible from start, exit and the other closets.
std::optional<Closet> closet_find(const GenState& state, std::span<const Vec2> others,
                                  std::span<const Cell> door_cells) {
    std::optional<Closet> best;
    // score_of gives -1 for a cell that is too near, and that never beats this value, so such
    // cells drop out without a test of their own.
    float best_score = -1;
    const auto score_of = [&](Cell cell) {
        const float start = distance(cell, centre_of(state.start_cell));
        const float exit = distance(cell, centre_of(state.portal_cell));
        float score = std::min(start, exit);
        if (score < 9) return -1.0f;
        for (const Vec2 other : others) {
            const float way = distance(cell, other);
            if (way < 11) return -1.0f;
            // Another closet 12 away counts as 16.8, so a start 15 away still decides the score.
            // Nearness to start or exit thus weighs more than nearness to a closet.
            score = std::min(score, 1.4f * way);
        }
        return score;
    };
    each_cell(2, 2, state.width() - 4, state.height() - 4, [&](Cell cell) {
        if (!is_rock(state, cell)) return;
        const float score = score_of(cell);
        // Compared before the costly rock test, and an equal score keeps the earlier cell.
        if (score <= best_score) return;
        for (const Cell way : CELL_SIDES)
            if (is_closet(state, {cell, way}, door_cells)) {
                best = {cell, way};
                best_score = score;
                return;
            }
    });
    return best;
}

void closet_carve(GenState& state, const Closet& closet,
                  const std::array<std::string_view, 3>& contents) {
    const Cell door = closet.cell;
    const Cell front = door - closet.way;
    // Made from the cell in front, so door and closet continue its floor without a step. Above a
    // floor at 0 the ceiling lies at 112 at most.
    const GenCell ground{.tile = '.',
                         .style = state[front].style,
                         .owner = CACHE,
                         .floor = state[front].floor,
                         .ceil = ceiling_above(state, front, 127)};
    each_closet_cell(closet, [&](Cell cell) { state[cell] = ground; });
    state[door] = ground;
    // Set after the ground is written, which would otherwise wipe the gate out again.
    state[door].gate = SECRET_DOOR;
    // The door is one cell, so both ends are the same. The letter names the axis across the way
    // in: a closet entered along x gets 'z'.
    line_add(state, "door {} {} {} {} {} secret", door.x, door.z, door.x, door.z,
             closet.way.z == 0 ? 'z' : 'x');

    // The row farthest from the door; the nearer row stays empty for stepping in.
    const Cell back = door + closet.way + closet.way;
    const Cell side = beside(closet.way);
    const std::array places{back, back + side, back - side};
    for (size_t i = 0; i < places.size(); ++i) {
        line_add(state, "spawn {} {}", contents[i], place_text(centre_of(places[i])));
        state.pickup_cells.push_back(places[i]);
        state[places[i]].reserved = true;
    }
    // Once the map has 60 lamps, further closets stay without one.
    if (state.lamp_count < 60)
        levelgen_write_lamp(state, {.pos = closet.toward_wall(1.5f),
                                    .height = ground.ceil - 8,
                                    .colour = WARM,
                                    .power = 0.9f,
                                    .range = 260,
                                    .size = 10,
                                    .kit = "kit_lamp"});
}

}  // namespace

// The better the weapon, the farther into what can be reached at first.
void place_guns(GenState& state) {
    const auto mask = reach_flood(state, state.gate_count ? 1 : 0, false);
    // Measured once before the first niche is cut, so all weapons share one scale.
    const CellGrid<int> way = walk_distance(state, std::array{state.start_cell}, mask);
    const int farthest = std::max(std::ranges::max(way.values), 1);
    const std::vector<Cell> door_cells = door_side_cells(state);
    for (size_t i = 0; i < WEAPON_ORDER.size(); ++i) {
        // With six weapons and a farthest distance of 70 the targets are 10, 20 and so on to 60,
        // so none is aimed at the start or at the far end.
        const int target = int(i + 1) * farthest / int(WEAPON_ORDER.size() + 1);
        if (const auto niche = niche_find(state, way, target, door_cells))
            niche_carve(state, *niche, WEAPON_ORDER[i]);
        else
            gun_lay_down(state, way, target, WEAPON_ORDER[i]);
    }
}

void place_caches(GenState& state) {
    const size_t count = state.depth < 4 ? 2 : 3;
    // Stays valid through the loop, since closet_carve writes its door as a line and adds nothing
    // to state.doors.
    const std::vector<Cell> door_cells = door_side_cells(state);
    std::vector<Vec2> placed;
    while (placed.size() < count) {
        const auto closet = closet_find(state, placed, door_cells);
        // Fewer closets than wanted is no failure; those already carved remain.
        if (!closet) return;
        closet_carve(state, *closet, CACHE_CONTENTS[placed.size()]);
        placed.push_back(centre_of(closet->cell));
    }
}
