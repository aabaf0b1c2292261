/*
 * Darkens the finished picture where machines, marines, props and debris stand in the light of
 * lamps. For each caster near the eye up to three lamps are chosen, and its outline points are
 * thrown from each lamp onto the floor and the walls around. The convex hull of the thrown points
 * is drawn in soft layers, not into the pixels but into the canvas's shadow buffer, where
 * overlapping shadows gather. One last pass turns that buffer into darker pixels. The depths of
 * whatever is to receive shadows must be on the canvas before this runs.
 */
#include "plain/plain_shadow.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "gfx/gfx_camera.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "plain/cell_faces.h"
#include "plain/plain_raster.h"

namespace {

constexpr float SIGHT = 620;  // beyond it nothing casts a shadow
constexpr float DEBRIS_SIGHT = 380;

// Its outline, and where it stands.
struct Caster {
    // Places in the sector, in no special order; the hull sorts them out.
    std::vector<Vec3> points{};
    Vec2 pos{};
    // Height of the ground under it, onto which its floor shadow is thrown.
    float floor = 0;
    float height = 0;
    float radius = 0;
};

// With strength 0 it is an empty place among the chosen, and is skipped when shadows are drawn.
struct ShadowLamp {
    Vec3 pos{};
    float radius = 0;
    float strength = 0;  // on the caster at hand
};

// Each layer is wider and fainter than the one before: a soft edge.
struct Layer {
    float scale;
    float weight;
};
// The layers lie on top of each other, so the middle gets all three. At strength 0.5 they take
// 0.475, 0.225 and 0.09, which leaves 0.525 * 0.775 * 0.91 = 0.37 of the light there, but 0.91 at
// the outermost rim.
constexpr std::array<Layer, 3> FLOOR_LAYERS{
    {{1.0f, 0.95f}, {1.1f, 0.45f}, {1.24f, 0.18f}}
};
constexpr std::array<Layer, 3> WALL_LAYERS{
    {{1.0f, 0.9f}, {1.08f, 0.4f}, {1.19f, 0.16f}}
};

// Only in front of what is drawn there already.
void canvas_shadow_polygon(Canvas& canvas, const FrameCamera& camera, std::span<const Vec3> points,
                           float strength) {
    if (points.size() < 3 || strength <= 0.01f) return;
    // However strong the lamp, one polygon leaves at least 15 percent.
    const float kept = 1 - std::min(strength, 0.85f);
    const auto vertex = [&](Vec3 point) {
        ViewVertex out;
        vertex_to_view(camera, point, out);
        return out;
    };
    // A fan around the first point, which fills the outline correctly because it is convex.
    for (size_t i = 2; i < points.size(); ++i) {
        // The near plane can leave 0, 3 or 4 corners; the loop below makes no, one or two
        // triangles of them.
        const ClippedTriangle clipped =
            clip_triangle_near({vertex(points[0]), vertex(points[i - 1]), vertex(points[i])});
        for (size_t k = 2; k < clipped.count; ++k) {
            const auto triangle = raster_setup_triangle(
                canvas, camera, {clipped.corners[0], clipped.corners[k - 1], clipped.corners[k]});
            if (!triangle) continue;
            triangle_rows(*triangle, [&](int y, int first, int last) {
                const size_t row = size_t(y) * canvas.width;
                for (int x = first; x <= last; ++x) {
                    // The slopes start at the first pixel of the triangle's box, so the pixel is
                    // counted from there.
                    const float near = triangle->nearness.at(x - triangle->x0, y - triangle->y0);
                    const size_t at = row + size_t(x);
                    // Both values are 1 / depth, so greater means nearer, and 0 means that nothing
                    // was drawn there. The depth is left as it is, so that later shadows can fall
                    // on the same pixel. What is left of the light is multiplied: two polygons
                    // that keep 0.5 each bring the shadow to 0.5 and then 0.75, never past 1.
                    if (canvas.depth[at] > 0 && near > canvas.depth[at])
                        canvas.shadow[at] = 1 - (1 - canvas.shadow[at]) * kept;
                }
            });
        }
    }
}

// Draws the outline in all layers; `place` lays a point of the plane into the sector.
void layers_draw(View& view, const std::vector<Vec2>& hull, std::span<const Layer> layers,
                 float strength, auto place) {
    // The mean of the corners, from which the layers grow. The hull must not be empty; both
    // callers turn back below three corners.
    Vec2 middle{};
    for (const Vec2 point : hull) middle += point;
    middle *= 1 / float(hull.size());
    std::vector<Vec3> points(hull.size());
    for (const Layer& layer : layers) {
        // At scale 1.1 a corner 10 from the middle moves to 11.
        for (size_t i = 0; i < hull.size(); ++i)
            points[i] = place(middle + (hull[i] - middle) * layer.scale);
        canvas_shadow_polygon(view.canvas, view.camera, points, strength * layer.weight);
    }
}

void floor_shadow(View& view, const Level& level, const Caster& caster, const ShadowLamp& lamp,
                  float strength) {
    std::vector<Vec2> flat;
    for (const Vec3 point : caster.points) {
        // Follows the ray from the lamp through the point down to the floor. With the lamp at 100,
        // the point at 60 and the floor at 0, `above` is 40 and t is 60 / 40 = 1.5: a point 20 to
        // the side of the lamp lands 50 from it. One point level with the lamp or higher gives up
        // the whole floor shadow.
        const float above = lamp.pos.y - point.y;
        if (above <= 2) return;  // too low to throw it down
        // A point below the floor stays where it is, and the cap of 3.2 keeps a low lamp from
        // drawing the shadow out without end.
        const float t = std::min(std::max(point.y - caster.floor, 0.0f) / above, 3.2f);
        flat.push_back(ground(point) + ground(point - lamp.pos) * t);
    }
    const std::vector<Vec2> hull = convex_hull_2d(std::move(flat));
    if (hull.size() < 3) return;
    layers_draw(view, hull, FLOOR_LAYERS, strength, [&](Vec2 at) {
        // Each corner follows the floor over small steps up to 4. Past a larger one it stays at
        // the caster's own height, so that the shadow is not bent up or down a ledge. The 1.4
        // lifts it in front of the floor, or the depth test would drop it.
        const float floor = level_floor_at(level, at);
        const bool is_same = std::abs(floor - caster.floor) <= 4;
        return at_height(at, (is_same ? floor : caster.floor) + 1.4f);
    });
}

// The part of a polygon on one side of a line: where `inside` is at least 0.
std::vector<Vec2> clip_polygon(const std::vector<Vec2>& polygon, auto inside) {
    // Goes round the edges, keeps each corner that is inside and adds a point where an edge
    // crosses the line. A convex polygon stays convex, and an empty one stays empty.
    std::vector<Vec2> out;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vec2 from = polygon[i];
        const Vec2 to = polygon[(i + 1) % polygon.size()];
        const float a = inside(from);
        const float b = inside(to);
        if (a >= 0) out.push_back(from);
        // With a = 3 and b = -1 the crossing is 3 / 4 of the way along. The signs differ here, so
        // a - b is not 0.
        if ((a >= 0) != (b >= 0)) out.push_back(from + (to - from) * (a / (a - b)));
    }
    return out;
}

// On the wall a point is (along it, height).
void wall_shadow(View& view, const Caster& caster, const ShadowLamp& lamp, const CellFace& wall,
                 float strength) {
    const Vec2 facing = ground(wall.normal);
    const Vec2 corner = ground(wall.corner);
    const Vec2 centre = corner + ground(wall.across) * 0.5f;
    const Vec2 way = caster.pos - ground(lamp.pos);
    const float distance = length(way);
    // How far the lamp stands in front of the plane of the wall; negative behind it.
    const float before = dot(ground(lamp.pos) - corner, facing);
    // Left out are walls more than 220 from the caster, lamps that are behind the wall or almost
    // in it, and walls that do not lie beyond the caster. For the last, with the lamp 100 away and
    // a radius of 20, the middle of the wall must be more than 80 from the lamp in the caster's
    // direction.
    if (length(centre - caster.pos) > 220 || before <= 8 ||
        dot(centre - ground(lamp.pos), way) <= distance * distance - distance * caster.radius)
        return;

    // A face is one cell wide, so this has length 1 and places along the wall run from 0 to
    // CELL_SIZE.
    const Vec2 along = ground(wall.across) * (1 / CELL_SIZE);
    std::vector<Vec2> shadow;
    for (const Vec3 point : caster.points) {
        // How much nearer to the wall the ray comes between lamp and point. Near 0 it runs along
        // the wall and would not meet it.
        const float step = -dot(ground(point - lamp.pos), facing);
        if (std::abs(step) < 1e-4f) continue;
        // How many times the way from lamp to point reaches the wall: 60 before it with a step of
        // 20 gives 3. Up to 1 the point is not between the two, and beyond 6 the shadow would be
        // stretched too far. Only that point is dropped; the hull is made of the others.
        const float k = before / step;
        if (k <= 1 || k > 6) continue;
        const Vec3 hit = lamp.pos + (point - lamp.pos) * k;
        shadow.push_back({dot(ground(hit) - corner, along), hit.y});
    }
    std::vector<Vec2> hull = convex_hull_2d(std::move(shadow));
    if (hull.size() < 3) return;
    // The face is taken 1 larger on all sides, so that shadows on neighbouring faces meet without
    // a gap.
    const float bottom = wall.corner.y - 1;
    const float top = wall.corner.y + wall.up.y + 1;
    hull = clip_polygon(hull, [](Vec2 p) { return p.x + 1; });
    hull = clip_polygon(hull, [](Vec2 p) { return CELL_SIZE + 1 - p.x; });
    hull = clip_polygon(hull, [&](Vec2 p) { return p.z - bottom; });
    hull = clip_polygon(hull, [&](Vec2 p) { return top - p.z; });
    // The cuts may have left nothing of it.
    if (hull.size() < 3) return;
    layers_draw(view, hull, WALL_LAYERS, strength,
                [&](Vec2 p) { return at_height(corner + along * p.x + facing * 1.4f, p.z); });
}

void caster_draw(View& view, const Level& level, const Caster& caster,
                 std::span<const ShadowLamp> lamps, std::span<const CellFace> walls) {
    for (const ShadowLamp& lamp : lamps) {
        // One point, 24 above the floor, stands for the whole body: if the lamp does not see it,
        // neither floor nor walls get a shadow.
        const Vec3 body = at_height(caster.pos, caster.floor + 24);
        if (lamp.strength <= 0 || !world_line_of_sight(level, lamp.pos, body)) continue;
        // A lamp strength of 0.1 gives 0.18 and is raised to 0.2; from about 0.43 upwards it stays
        // at 0.78.
        const float strength = clamp(lamp.strength * 1.8f, 0.2f, 0.78f);
        floor_shadow(view, level, caster, lamp, strength);
        // Straight below the lamp there is no direction in which a wall could be hit.
        if (length(ground(lamp.pos) - caster.pos) < 2) continue;
        for (const CellFace& wall : walls) wall_shadow(view, caster, lamp, wall, strength);
    }
}

// The three that shine most on the caster.
std::array<ShadowLamp, 3> lamps_choose(std::span<const ShadowLamp> lamps, const Caster& caster) {
    std::array<ShadowLamp, 3> chosen{};
    const Vec3 centre = at_height(caster.pos, caster.floor + 0.5f * caster.height);
    // Taken as a copy, because its strength is set here and it is swapped about below.
    for (ShadowLamp lamp : lamps) {
        const float distance = std::max(length(lamp.pos - centre), 1.0f);
        // A lamp near the caster's feet or at the edge of its reach does not count.
        if (lamp.pos.y <= caster.floor + 0.15f * caster.height || distance >= 0.96f * lamp.radius)
            continue;
        // Falls off with the square: half way out, near is 0.5 and the strength 0.23.
        const float near = 1 - distance / lamp.radius;
        lamp.strength = near * near * 0.92f;
        if (lamp.strength < 0.015f) continue;
        // Keeps the strongest first. The lamp takes the place of a weaker one, which then goes on
        // down the row: 0.3 put into 0.5, 0.2, 0 gives 0.5, 0.3, 0.2. The weakest falls out at the
        // end.
        for (ShadowLamp& place : chosen)
            if (lamp.strength > place.strength) std::swap(lamp, place);
    }
    return chosen;
}

// Looks farther than the casters are looked for, as a lamp beyond them can still shine on them.
// The strength stays 0 until a caster is at hand.
std::vector<ShadowLamp> lamps_near(const Level& level, Vec2 eye) {
    std::vector<ShadowLamp> lamps;
    for (const Lamp& lamp : level.lamps)
        if (length(ground(lamp.pos) - eye) < 760)
            lamps.push_back({.pos = lamp.pos, .radius = std::max(lamp.range, 220.0f)});
    return lamps;
}

std::vector<CellFace> walls_near(const View& view, const Level& level) {
    std::vector<CellFace> walls;
    const Vec3 eye = view.camera.eye;
    for (const VisibleCell& seen : view.visible_cells)
        for (const CellFace& face : cell_faces(level, {seen.x, seen.z})) {
            const bool stands = face.kind == FaceKind::wall || face.kind == FaceKind::riser;
            const Vec2 centre = ground(face.corner + face.across * 0.5f);
            // Faces that turn their back to the eye cannot show a shadow.
            if (stands && dot(eye - face.corner, face.normal) > 0 &&
                length(centre - ground(eye)) <= 820)
                walls.push_back(face);
        }
    return walls;
}

// The outermost points of a model that stands there.
std::vector<Vec3> model_outline(const Model& model, Vec3 foot, float yaw, float scale) {
    // Turning and scaling in one step: at scale 2, a quarter turn brings (1, 0, 0) to (0, 0, 2).
    const float c = cosine(yaw) * scale;
    const float s = sine(yaw) * scale;
    std::vector<Vec3> points;
    for (const Vec3 p : model.extremes)
        points.push_back(foot + Vec3{p.x * c - p.z * s, p.y * scale, p.z * c + p.x * s});
    return points;
}

// Newer machines borrow the outline of an older one's model. Chained bodies have none.
struct OutlineModel {
    MachineKind kind;
    MachineKind model;
};
// A row is found by the number of its kind, so the rows must stand in the order of MachineKind.
constexpr auto OUTLINE_MODELS = [] {
    using enum MachineKind;
    return std::to_array<OutlineModel>({
        {grey,             grey            },
        {warrior,          warrior         },
        {brute,            brute           },
        {spitter,          spitter         },
        {stalker,          stalker         },
        {wraith,           wraith          },
        {warlock,          warlock         },
        {boss_overlord,    boss_overlord   },
        {boss_broodmother, boss_broodmother},
        {boss_voidtyrant,  boss_voidtyrant },
        {loader,           brute           },
        {gardener,         spitter         },
        {driller,          stalker         },
        {siege,            brute           },
        {arsenal,          boss_overlord   },
        {obelisk,          warlock         },
        {lasher,           warlock         },
        {coil,             none            },
        {serpent,          none            },
        {turret,           warlock         },
    });
}();
static_assert(table_is_complete(OUTLINE_MODELS, &OutlineModel::kind, MACHINE_KINDS));

Caster debris_caster(const Level& level, const Particle& bit) {
    // The lower side of the cube, but not below the ground: a bit of size 3 at height 1 over a
    // floor at 0 reaches from 0 to 6.
    const float floor = std::max(bit.pos.y - bit.size, level_floor_at(level, ground(bit.pos)));
    Caster caster{
        .pos = ground(bit.pos), .floor = floor, .height = 2 * bit.size, .radius = bit.size};
    for (const float x : {-bit.size, bit.size})
        for (const float y : {0.0f, 2 * bit.size})
            for (const float z : {-bit.size, bit.size})
                caster.points.push_back({bit.pos.x + x, floor + y, bit.pos.z + z});
    return caster;
}

std::vector<Caster> casters_collect(const View& view, const Game& game) {
    std::vector<Caster> casters;
    const Vec2 eye = ground(view.camera.eye);
    const auto is_near = [&](Vec2 at) {
        return length(at - eye) <= SIGHT && near_visible_cell(view.visibility, game.level, at);
    };
    const auto add = [&](const Model& model, Vec3 foot, float yaw, float height, float radius) {
        // Models lower than 1 count as 1, so that a flat one does not divide by 0.
        const float scale = height / std::max(model.height, 1.0f);
        casters.push_back({.points = model_outline(model, foot, yaw, scale),
                           .pos = ground(foot),
                           .floor = foot.y,
                           .height = height,
                           .radius = radius});
    };
    for (const Prop& prop : game.level.props) {
        if (prop.radius <= 0 || !prop.standing || !is_near(prop.pos)) continue;
        // Kinds above 6 share the model of 6.
        const Model& model = game.models[FIRST_PROP_MODEL + std::min(size_t(prop.kind), size_t(6))];
        add(model, at_height(prop.pos, level_floor_at(game.level, prop.pos)), prop.rotation,
            prop.scale * model.height, prop.radius);
    }
    for (const Machine& machine : game.machines) {
        const MachineKind model = OUTLINE_MODELS[size_t(machine.kind)].model;
        if (!machine.alive || model == MachineKind::none || machine_is_buried(machine) ||
            !is_near(ground(machine.pos)))
            continue;
        // The outline may be borrowed, but height and radius are the machine's own: a loader
        // throws the shape of a brute at a loader's size.
        const float scale = machine_scale(machine);
        const auto& stats = stats_of(machine.kind);
        // The models of machines lie in groups of four to a kind; the first of the group is used.
        add(game.models[FIRST_MACHINE_MODEL + 4 * size_t(model)], machine.pos, machine.yaw,
            scale * stats.height, scale * stats.radius);
    }
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        const bool is_seen = marine.alive && marine_is_seen(game, i, view.camera.eye);
        if (!is_seen || !is_near(ground(marine.pos))) continue;
        // Four models serve all marines, so id 5 takes the model of id 1.
        add(game.models[marine.id & 3], marine_feet(marine), marine.yaw, 62, MARINE_RADIUS);
    }
    for (const Particle& bit : game.particles)
        if (bit.size > 0 && length(ground(bit.pos) - eye) <= DEBRIS_SIGHT)
            casters.push_back(debris_caster(game.level, bit));
    return casters;
}

// Dark places lose less.
void shadows_apply(Canvas& canvas) {
    for (size_t i = 0; i < canvas.pixels.size(); ++i) {
        const float shadow = canvas.shadow[i];
        if (shadow <= 0.005f) continue;
        const uint32_t colour = canvas.pixels[i];
        const uint32_t red = colour >> 16 & 255;
        const uint32_t green = colour >> 8 & 255;
        const uint32_t blue = colour & 255;
        // From a mean of 80 upwards the shadow counts in full. At a mean of 40 it counts half: a
        // shadow of 0.6 leaves 0.7 of the colour instead of 0.4.
        const float light = float(red + green + blue) / 3;
        const float left = 1 - shadow * std::min(light / 80, 1.0f);
        const auto darker = [left](uint32_t channel) { return uint32_t(float(channel) * left); };
        canvas.pixels[i] = darker(red) << 16 | darker(green) << 8 | darker(blue);
    }
}

}  // namespace

// Builds the hull from two chains along the sorted points, one forth and one back. Corners come
// out in order around it, and points on a straight edge are dropped. Up to two points are returned
// as they came, and points on one line end as two, so callers must check for three.
std::vector<Vec2> convex_hull_2d(std::vector<Vec2> points) {
    if (points.size() <= 2) return points;
    std::ranges::stable_sort(points, {}, [](Vec2 p) { return std::pair(p.x, p.z); });
    const auto is_same = [](Vec2 a, Vec2 b) {
        return std::abs(a.x - b.x) <= 1e-4f && std::abs(a.z - b.z) <= 1e-4f;
    };
    // `unique` compares neighbours only, which is why the points are sorted first.
    points.erase(std::ranges::unique(points, is_same).begin(), points.end());
    if (points.size() <= 2) return points;

    const auto chain = [](auto&& ordered) {
        std::vector<Vec2> kept;
        for (const Vec2 point : ordered) {
            while (kept.size() >= 2) {
                const Vec2 edge = kept.back() - kept[kept.size() - 2];
                const Vec2 next = point - kept[kept.size() - 2];
                // Above 0 the path turns the right way and the last point stays. From (0, 0) over
                // (1, 1) to (2, 0) it is 1 * 0 - 1 * 2 = -2, so (1, 1) is taken out and the one
                // before it is tried.
                if (edge.x * next.z - edge.z * next.x > 0) break;
                kept.pop_back();
            }
            kept.push_back(point);
        }
        kept.pop_back();  // begins the other chain
        return kept;
    };
    std::vector<Vec2> hull = chain(points);
    const std::vector<Vec2> upper = chain(std::views::reverse(points));
    hull.insert(hull.end(), upper.begin(), upper.end());
    return hull;
}

// Lamps and walls do not depend on the caster and are gathered once. The pixels are darkened after
// the last caster, since their brightness decides how much a shadow takes.
void frame_draw_shadows(View& view, const Game& game) {
    const std::vector<ShadowLamp> lamps = lamps_near(game.level, ground(view.camera.eye));
    const std::vector<CellFace> walls = walls_near(view, game.level);
    for (const Caster& caster : casters_collect(view, game))
        caster_draw(view, game.level, caster, lamps_choose(lamps, caster), walls);
    shadows_apply(view.canvas);
}
