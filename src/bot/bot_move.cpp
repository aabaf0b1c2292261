/*
 * Finds ways over the cell grid and keeps a marine moving along them. bot_distance_field prices
 * the cells and searches outward from one place; distances, nearby reachable points and routes are
 * then read from that one field without a new search. bot_follow_route consumes the route in
 * BotState as the marine advances, while path_segment_walkable tests straight lines by sampling
 * the real floor. bot_unstick_step closes the loop: it watches progress, and when there is none it
 * writes avoided or banned cells that shape the next search or choice of goal.
 */
#include "bot/bot_move.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <queue>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "levels/world.h"

namespace {

constexpr float NEVER = std::numeric_limits<float>::infinity();

// Beyond the last cell for points outside of the grid; a point left of it counts as at its edge.
size_t field_index(size_t width, Vec2 at) {
    const size_t x = truncate_to<uint32_t>(at.x / CELL_SIZE);
    const size_t z = truncate_to<uint32_t>(at.z / CELL_SIZE);
    return width * z + x;
}

// The inverse of field_index for cells within the grid: with a width of 10, index 23 is x 3, z 2.
Cell cell_of(size_t index, size_t width) {
    return {int(index % width), int(index / width)};
}

// --- What the cells cost

// All cells whose middle lies nearer than `radius`.
void cost_add_disc(const Level& level, std::vector<float>& cost, Vec2 at, float radius,
                   float value) {
    // Both ends are clamped to the grid, so a disc that hangs over the edge writes only to cells
    // that exist.
    const auto first = [&](float middle) {
        return std::max(truncate_to<int>((middle - radius) / CELL_SIZE), 0);
    };
    const auto last = [&](float middle, size_t count) {
        return std::min(truncate_to<int>((middle + radius) / CELL_SIZE), int(count) - 1);
    };
    for (int z = first(at.z); z <= last(at.z, level.height); ++z)
        for (int x = first(at.x); x <= last(at.x, level.width); ++x)
            if (length(cell_centre({x, z}) - at) < radius)
                cost[world_index(level, {x, z})] += value;
}

// Only machines that stay where they are block cells; one that walks about would have moved on
// before the route got there.
bool stands_in_the_way(const Machine& machine) {
    return machine.alive && !machine_is_buried(machine) &&
           (is_stationary_kind(machine.kind) || machine.deployed);
}

// Ways keep away from walls, and further from liquid.
void cost_add_edges(const Level& level, std::vector<float>& cost) {
    // The outermost cells are left out, so that the four neighbours of each cell visited exist.
    for (int z = 1; z + 1 < int(level.height); ++z) {
        for (int x = 1; x + 1 < int(level.width); ++x) {
            float& own = cost[world_index(level, {x, z})];
            for (const Cell side : CELL_SIDES) {
                const size_t next = world_index(level, Cell{x, z} + side);
                // Summed over the sides: a wall on one side and liquid on another add 1.8, so a
                // way through the middle wins over a slightly shorter one along the edge.
                own += level.liquid[next] ? 1.5f : level.kind[next] != CellKind::open ? 0.3f : 0.0f;
            }
        }
    }
}

std::vector<float> cell_costs(std::span<const CellNote> avoid, const Game& game) {
    const Level& level = game.level;
    std::vector<float> cost(level.kind.size());
    // The test is on the middle of a cell, so the radius is widened by 17, a little more than the
    // body radius of 16 that path_segment_walkable uses.
    for (const Prop& prop : level.props)
        if (prop.standing && prop.radius > 0)
            cost_add_disc(level, cost, prop.pos, prop.radius + 17, NEVER);
    for (const Vault& vault : level.vaults)
        cost_add_disc(level, cost, ground(vault.pos), 36, NEVER);
    for (const Machine& machine : game.machines)
        if (stands_in_the_way(machine))
            cost_add_disc(level, cost, ground(machine.pos), machine_radius(machine) + 14, NEVER);
    // Costly but not closed: a way past a mine is still taken if the detour is longer or there is
    // none.
    for (const Projectile& shot : game.projectiles)
        if (shot.type == ProjectileType::mine && !shot.from_marine)
            cost_add_disc(level, cost, ground(shot.pos), 95, 12);
    // An avoided cell is worth a detour of about 25 free cells. It stays passable, so avoiding
    // can't cut off a goal.
    for (const CellNote& note : avoid)
        if (world_has_cell(level, note.cell)) cost[world_index(level, note.cell)] += 25;
    cost_add_edges(level, cost);
    return cost;
}

// --- The search

bool can_step(const Level& level, Cell from, Cell to) {
    if (!world_cell_is_open(level, to) || world_cell_is_wet(level, to)) return false;
    const Door* door = world_door_at(level, to);
    if (door && door->locked) return false;
    const float here = world_floor_at(level, from), there = world_floor_at(level, to);
    // Climbing is limited to a step, dropping is not. The headroom is measured from the higher of
    // the two floors, since the body passes the edge at that height.
    return there <= here + STEP_HEIGHT &&
           world_ceiling_at(level, to) - std::max(here, there) >= BODY_HEIGHT &&
           !world_rubble_blocks(level, at_height(cell_centre(to), there));
}

// Whole steps of 1/64, so that equal ways are told apart by their cells alone.
uint32_t key_of(float distance) {
    // 2.3 becomes 147, as 147.2 is cut off.
    return truncate_to<uint32_t>(distance * 64);
}

// --- Getting stuck

bool waits_for_door(const Game& game, Vec2 at) {
    return std::ranges::any_of(game.level.doors, [&](const Door& door) {
        return !door.locked && door.openness < 0.95f &&
               std::ranges::any_of(door.cells, [&](Cell cell) {
                   return length(cell_centre(cell) - at) < 1.6f * CELL_SIZE;
               });
    });
}

void goal_ban(BotState& bot, float seconds) {
    // With the kind set to none the goal counts as invalid, so the next choice doesn't wait for
    // the replan timer, and the ban keeps it from picking the same cell.
    bot.banned_cells.push_back({world_cell_at(bot.goal.pos), bot.clock + seconds});
    bot.goal.kind = GoalKind::none;
}

void step_aside(BotState& bot) {
    // The next cell of the route is where the marine hangs. Noting it and clearing the timer makes
    // the next search look for a way around it.
    if (!bot.route.empty())
        bot.avoid_cells.push_back({world_cell_at(bot.route[0]), bot.clock + 12});
    bot.replan_timer = 0;
    bot.unstick_dir = heading_direction(random_unit(bot.rng) * TAU);
    bot.unstick_timer = 0.35f;
}

}  // namespace

// Dijkstra's search over the four sides of each cell. Only entering a cell is charged, so a start
// within a blocked disc still has distance 0, and ways can lead out of it through cells that are
// free.
DistanceField bot_distance_field(std::span<const CellNote> avoid, const Game& game, Vec2 from) {
    const Level& level = game.level;
    const size_t cells = level.kind.size();
    DistanceField field{.dist = std::vector<float>(cells, NEVER),
                        .parent = std::vector<int32_t>(cells, -1),
                        .width = level.width};
    // Must come before the clamp below, where cells - 1 would wrap around for an empty level.
    if (cells == 0) return field;
    const std::vector<float> cost = cell_costs(avoid, game);
    const size_t start = std::min(field_index(level.width, from), cells - 1);
    field.dist[start] = 0;

    using Entry = std::pair<uint32_t, uint32_t>;  // key, cell
    // std::greater turns the queue round, so the smallest key comes out first and the lower cell
    // index decides between equal keys.
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    open.push({0, uint32_t(start)});
    while (!open.empty()) {
        const auto [key, index] = open.top();
        open.pop();
        // The queue can't lower a key in place. A cell that improves is pushed again, and its
        // older entry is dropped here.
        if (key_of(field.dist[index]) < key) continue;  // a better way was found since
        const Cell cell = cell_of(index, level.width);
        const float floor = world_floor_at(level, cell);
        for (const Cell side : CELL_SIDES) {
            const Cell next = cell + side;
            if (!can_step(level, cell, next)) continue;
            const size_t i = world_index(level, next);
            // A drop deeper than a step may be one-way, so it costs 3 cells more but is allowed.
            const bool drops = world_floor_at(level, next) - floor < -STEP_HEIGHT;
            const float distance = field.dist[index] + 1 + cost[i] + (drops ? 3.0f : 0.0f);
            // This also keeps blocked cells out: their sum is infinite, and infinity is not less
            // than the infinity they start with.
            if (field.dist[i] <= distance) continue;
            field.dist[i] = distance;
            field.parent[i] = int32_t(index);
            open.push({key_of(distance), uint32_t(i)});
        }
    }
    return field;
}

float bot_field_distance(const DistanceField& field, Vec2 to) {
    const size_t index = field_index(field.width, to);
    return index < field.dist.size() ? field.dist[index] : NEVER;
}

Vec2 bot_reachable_near(const DistanceField& field, Vec2 to) {
    constexpr std::array<Vec2, 5> OFFSETS{
        {{0, 0}, {96, 0}, {-96, 0}, {0, 96}, {0, -96}}
    };
    // min_element returns the first of equals, so the point itself wins a tie, and it also comes
    // back unchanged if all five are unreachable.
    return to + *std::ranges::min_element(OFFSETS, {}, [&](Vec2 offset) {
               return bot_field_distance(field, to + offset);
           });
}

std::vector<Vec2> bot_route_from_field(const DistanceField& field, Vec2 to) {
    std::vector<Vec2> route;
    // A finite distance also proves that the index below lies within the field.
    if (!std::isfinite(bot_field_distance(field, to))) return route;
    size_t index = field_index(field.width, to);
    // Parents lead from the goal back to the start, hence the reversal. The start has parent -1
    // and ends the loop before it is added.
    for (; field.parent[index] >= 0; index = size_t(field.parent[index]))
        route.push_back(cell_centre(cell_of(index, field.width)));
    std::ranges::reverse(route);
    return route;
}

std::optional<Vec2> bot_follow_route(BotState& bot, const Game& game, Vec2 at) {
    std::vector<Vec2>& route = bot.route;
    // Drops points from the front until one is more than 20 units away; nearer points further
    // along stay.
    const auto ahead =
        std::ranges::find_if(route, [&](Vec2 point) { return length(point - at) > 20; });
    route.erase(route.begin(), ahead);
    if (route.empty()) return {};
    // Tries the farthest of the next points first. If none can be walked to straight, the route
    // stays as it is and the marine heads for its first point.
    for (size_t i = std::min<size_t>(route.size() - 1, 5); i > 0; --i) {
        if (!path_segment_walkable(game.level, at, route[i])) continue;
        route.erase(route.begin(), route.begin() + ptrdiff_t(i));
        break;
    }
    const Vec2 way = route[0] - at;
    // The lower bound avoids a division by zero when the marine stands on the point.
    return way * (1 / std::max(length(way), 0.01f));
}

std::optional<Vec2> bot_chase_replan(BotState& bot, const Game& game, Vec2 at, Vec2 chased) {
    bot.replan_timer -= TICK;
    // An empty route is not kept for the rest of the half second; it is searched again on the next
    // call.
    if (bot.replan_timer > 0 && !bot.route.empty()) return bot_follow_route(bot, game, at);
    bot.replan_timer = 0.5f;
    // The goal is set so that bot_unstick_step has something to ban: it gives up early when the
    // kind is none.
    bot.goal = {.kind = GoalKind::machine, .machine_id = bot.focus_id, .pos = chased};
    const DistanceField field = bot_distance_field(bot.avoid_cells, game, at);
    // The chased machine may itself block its cell, so the route ends at the best point beside it.
    bot.route = bot_route_from_field(field, bot_reachable_near(field, chased));
    return bot_follow_route(bot, game, at);
}

bool path_segment_walkable(const Level& level, Vec2 a, Vec2 b) {
    constexpr float MARGIN = 22, DEEPEST_DROP = 36, BODY_RADIUS = 16;
    // 100 units give 8 samples, 12.5 apart. At least one sample means that b is tested even when
    // it equals a.
    const int samples = std::max(ceil_to<int>(length(b - a) / 14), 1);
    float floor = level_floor_at(level, a);
    const auto is_wet = [&](Vec2 at) { return world_cell_is_wet(level, world_cell_at(at)); };
    for (int i = 1; i <= samples; ++i) {
        const Vec2 at = a + (b - a) * (float(i) / float(samples));
        const float next = level_floor_at(level, at);
        // Liquid is kept 22 units away, more than the body's 16, to leave room for drifting off
        // the line.
        if (is_wet({at.x + MARGIN, at.z}) || is_wet({at.x - MARGIN, at.z}) ||
            is_wet({at.x, at.z + MARGIN}) || is_wet({at.x, at.z - MARGIN}))
            return false;
        // Each sample is compared with the floor of the one before, so a long descent in small
        // steps passes while a single deep edge does not.
        if (next < floor - DEEPEST_DROP || !world_circle_fits(level, at, BODY_RADIUS, floor, false))
            return false;
        floor = next;
    }
    return true;
}

Vec2 bot_steer_probe(const Level& level, const Player& marine, Vec2 wanted) {
    const float amount = length(wanted);
    // Returns before the division below when hardly any movement is wanted.
    if (amount < 0.05f) return {};
    const Vec2 at = ground(marine.pos), way = wanted * (1 / amount);
    // On top of something: it may step down, but not into liquid.
    const bool is_raised = marine.pos.y - EYE_HEIGHT > level_floor_at(level, at) + 8;
    if (marine.on_ground && is_raised && !world_cell_is_wet(level, world_cell_at(at + way * 60)))
        return way;
    // Probes 52 units ahead whatever the wanted speed, then gives back that speed, capped at 1.
    return path_segment_walkable(level, at, at + way * 52) ? way * std::min(amount, 1.0f) : Vec2{};
}

void bot_unstick_step(BotState& bot, const Game& game, Vec2 at, BotSteer& steer) {
    constexpr float PATIENCE = 0.9f, DOOR_PATIENCE = 2.5f;
    // A side step under way replaces the wanted move, and its time doesn't count as lack of
    // progress. From the second failure in a row the second button is held as well.
    if (bot.unstick_timer > 0) {
        bot.unstick_timer -= TICK;
        steer.move = bot.unstick_dir;
        steer.second_button = bot.stuck_count >= 2;
        return;
    }
    bot.progress_time += TICK;
    // Progress means being more than 36 units from the last marked place, so pacing to and fro
    // within that circle still counts as stuck.
    if (length(at - bot.progress_pos) > 36) {
        bot.progress_pos = at;
        bot.progress_time = 0;
        bot.stuck_count = 0;
        return;
    }
    if (bot.progress_time <= PATIENCE) return;
    // A door that is opening nearby buys time from 0.9 up to 2.5 seconds.
    if (bot.progress_time < DOOR_PATIENCE && waits_for_door(game, at)) return;
    bot.progress_pos = at;
    bot.progress_time = 0;
    ++bot.stuck_count;
    if (bot.goal.kind == GoalKind::none) return;
    // The first two failures try a side step; the third bans the goal for 20 seconds.
    if (bot.stuck_count > 2) {
        goal_ban(bot, 20);
        bot.stuck_count = 0;
    } else if (length(steer.move) > 0.4f) {
        step_aside(bot);
    } else {
        // Hardly any movement was wanted, so a side step would not help: the goal is dropped for 8
        // seconds.
        goal_ban(bot, 8);
    }
}
