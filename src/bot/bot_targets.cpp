/*
 * Finds things to shoot at other than ordinary machines, and places to shoot from. Candidates are
 * filtered by distance first and by rays through the level last, since rays cost more. The
 * functions keep no state and report a lack of targets by an empty result.
 */
#include "bot/bot_targets.h"

#include <algorithm>
#include <cmath>

#include "bot/bot_sight.h"
#include "enemies/titan_fight.h"
#include "game/gaze.h"
#include "levels/world.h"

namespace {

// The distance is kept beside the point for the sort and dropped from the result.
struct FireSpot {
    float distance = 0;
    Vec2 point{};
};

// Dry, free of rubble, and no door.
bool can_stand(const Level& level, Cell cell) {
    // This must come first, as the index below is valid only for a cell of the level.
    if (!world_has_cell(level, cell)) return false;
    const size_t index = world_index(level, cell);
    return level.kind[index] == CellKind::open && !level.liquid[index] &&
           !world_rubble_blocks(level, at_height(cell_centre(cell), world_floor_at(level, cell)));
}

}  // namespace

ObjectSpots bot_object_fire_spots(const Game& game, size_t index) {
    constexpr int WINDOW = 10;  // cells
    constexpr float FARTHEST = 620, GUN_HEIGHT = 41;
    constexpr size_t MOST = 12;
    const Level& level = game.level;
    const Prop& prop = level.props[index];
    const bool is_small = prop.kind == PropKind::strut || prop.kind == PropKind::charge;
    // Whoever shoots stands at least 100 away.
    const float nearest = is_small ? 110 : 150;
    // The shot goes to the middle of the prop's height.
    const Vec3 aim = at_height(prop.pos, level_floor_at(level, prop.pos) + prop.height / 2);
    const Cell middle = world_cell_at(prop.pos);

    std::vector<FireSpot> spots;
    // The window is 21 cells square, around the prop's cell.
    for (int z = middle.z - WINDOW; z <= middle.z + WINDOW; ++z) {
        for (int x = middle.x - WINDOW; x <= middle.x + WINDOW; ++x) {
            const Vec2 point = cell_centre({x, z});
            const float distance = length(point - prop.pos);
            if (distance >= FARTHEST || distance < nearest || !can_stand(level, {x, z})) continue;
            const Vec3 gun = at_height(point, world_floor_at(level, {x, z}) + GUN_HEIGHT);
            if (bot_ray_reaches(level, gun, aim)) spots.push_back({distance, point});
        }
    }
    // A stable sort leaves equally distant spots in the order of the scan, so the same level gives
    // the same list.
    std::ranges::stable_sort(spots, {}, &FireSpot::distance);
    // The prop is recorded even if no spot was found; the list of points is then empty.
    ObjectSpots found{.prop = index};
    for (size_t i = 0; i < std::min(spots.size(), MOST); ++i)
        found.points.push_back(spots[i].point);
    return found;
}

std::optional<BotTarget> bot_eye_candidate(const Game& game, const Player& marine, const Eye& eye) {
    const float distance = length(marine.pos - eye.pos);
    const bool hunts = eye.state != EyeState::sweep && eye.target == marine.id;
    const bool notices = eye.spot > 0.15f && distance < eye.range;
    const bool is_danger = hunts || notices || eye_lights(eye, marine);
    // An eye 700 away that merely sweeps is ignored, but one that hunts, notices or lights this
    // marine counts up to 900.
    if (distance >= (is_danger ? 900 : 520)) return {};
    if (!world_line_clear(game.level, marine.pos, eye.pos)) return {};
    return BotTarget{eye.pos, distance};
}

std::optional<BotTarget> bot_nearest_support(const Game& game, const Player& marine) {
    constexpr float FARTHEST = 900;  // beyond it most shots would miss
    std::optional<BotTarget> best;
    if (marine.gear.weapon == FIST) return {};
    for (const DropLoad& load : game.level.loads) {
        if (load.supports == 0) continue;
        for (const SupportPoint& support : drop_load_support_points(load, game.clock)) {
            const float distance = length(support.point - marine.pos);
            // The limit shrinks to the best distance so far, so a ray is cast only for a support
            // that would win.
            if (distance >= (best ? best->distance : FARTHEST)) continue;
            if (bot_ray_reaches(game.level, marine.pos, support.point))
                best = BotTarget{support.point, distance};
        }
    }
    return best;
}

BotTitanHit bot_ray_titan_hit(const Game& game, Vec3 origin, Vec3 direction, float range) {
    // The level is measured first, and the titans are tested only up to where it stops the ray. A
    // titan behind a wall is thus not hit.
    const float free = world_ray_march(game.level, origin, direction, range).distance;
    const auto [titan, hit] = titans_ray_hit(game, origin, direction, free);
    return {titan, hit.kind};
}

std::optional<Vec2> bot_pick_titan_pad(std::span<const Pad> pads, const Titan& titan,
                                       const Player& marine, Vec2 side) {
    constexpr float WANTED_DISTANCE = 450;
    // The lowest cost wins. A pad 450 from the titan, exactly on the wanted side and 200 from the
    // marine, costs 0 - 500 + 120 = -380; the same on the far side costs 620. This takes `side` to
    // be of length 1.
    const auto cost = [&](const Pad& pad) {
        const Vec2 way = ground(pad.pos) - ground(titan.pos);
        const float distance = std::max(length(way), 1.0f);
        return 0.4f * std::abs(distance - WANTED_DISTANCE) - 500 * dot(way, side) / distance +
               0.6f * length(ground(pad.pos) - ground(marine.pos));
    };
    const auto best = std::ranges::min_element(pads, {}, cost);
    // Without pads there is nothing to point at, and the result is empty.
    return best == pads.end() ? std::nullopt : std::optional(ground(best->pos));
}
