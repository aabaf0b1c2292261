/*
 * Renders a sector into a small software picture with depth, then checks that the culling used for
 * frames keeps what the picture shows. For one look, missed() culls the cells, draws the triangles
 * without that culling, and turns covered pixels back into points in the world. The cell that owns
 * the triangle seen in a pixel must be drawn, and model spheres touching that point must count as
 * in sight. Picture and frame share one SceneView, so both look from the same eye in the same
 * direction. An empty string means that nothing was missed.
 */
#include "scene/scene_sight.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/parallel.h"
#include "game/player.h"
#include "game/sectors.h"
#include "gfx/gfx_camera.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "render_scene/scene_view.h"

// A small picture of the whole sector tells which surfaces are seen. What frames leave out must not
// be among them.
namespace {

constexpr int ROWS = 60;
constexpr float NEAR = 0.6f;

// The nearest surface of each pixel.
struct Picture {
    // Comes first because the two arrays below take their size from it. A nearness of 0 marks a
    // pixel with nothing drawn.
    int width = 0;
    std::vector<float> nearness = std::vector<float>(size_t(width) * ROWS);         // 1 / depth
    std::vector<uint32_t> vertex = std::vector<uint32_t>(size_t(width) * ROWS, 0);  // its first
};

// Corners in pixels, and 1 / depth.
void triangle_draw(Picture& picture, Vec3 a, Vec3 b, Vec3 c, uint32_t vertex) {
    const auto turn = [](Vec3 from, Vec3 to, float x, float y) {
        return (to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x);
    };
    const float area = turn(a, b, c.x, c.y);
    // Seen edge-on, the triangle covers nothing, and the divisions by area below would blow up.
    if (std::abs(area) < 1e-9f) return;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    const int x1 = std::min(int(right), picture.width - 1), y1 = std::min(int(bottom), ROWS - 1);
    for (int y = std::max(int(top), 0); y <= y1; ++y)
        for (int x = std::max(int(left), 0); x <= x1; ++x) {
            // Weights of b and c; a takes the rest. Dividing by the signed area makes them
            // positive inside for either winding, so triangles turned the other way are filled
            // too.
            const float at_b = turn(c, a, float(x) + 0.5f, float(y) + 0.5f) / area;
            const float at_c = turn(a, b, float(x) + 0.5f, float(y) + 0.5f) / area;
            if (std::min({at_b, at_c, 1 - at_b - at_c}) < 0) continue;
            // 1 / depth runs evenly across the picture while depth does not, so a plain mix of the
            // corners is right.
            const float nearness = a.z + at_b * (b.z - a.z) + at_c * (c.z - a.z);
            const size_t pixel = size_t(y * picture.width + x);
            if (nearness <= picture.nearness[pixel]) continue;
            picture.nearness[pixel] = nearness;
            picture.vertex[pixel] = vertex;
        }
}

// Trims and broken rock are seen from both sides.
bool is_drawn(const WorldVertex& vertex, Vec3 eye) {
    const bool rock = layer_is_rock(LEVEL_LAYER_BASES, int(vertex.bits >> 3 & 255));
    if (vertex.bits & TRIM_BIT || (rock && !(vertex.bits & SMOOTH_ROCK_BIT))) return true;
    return dot(world_side_normal(vertex.bits), eye - vertex.p) >= 0;
}

// `slope` is half the picture's height at a distance of 1.
Picture picture_of(std::span<const WorldVertex> vertices, const SceneView& view, float aspect,
                   float slope) {
    Picture picture{.width = int(ROWS * aspect)};
    const float across = float(picture.width) / 2, up = float(ROWS) / 2;
    for (uint32_t i = 0; i < vertices.size(); i += 3) {
        if (!is_drawn(vertices[i], view.eye)) continue;
        std::array<Vec3, 3> p;  // right, down and forward of the eye
        for (size_t k = 0; k < 3; ++k) {
            const Vec3 to = vertices[i + k].p - view.eye;
            p[k] = {dot(to, view.right) * up / slope, -dot(to, view.up) * up / slope,
                    dot(to, view.forward)};
        }
        // A triangle is skipped when all its corners lie beyond one same edge. Multiplying the
        // edge by v.z avoids a division, so the test also holds for corners behind the eye.
        const auto all = [&p](auto outside) { return std::ranges::all_of(p, outside); };
        if (all([](Vec3 v) { return v.z < NEAR; }) ||
            all([&](Vec3 v) { return v.x > across * v.z; }) ||
            all([&](Vec3 v) { return v.x < -across * v.z; }) ||
            all([&](Vec3 v) { return v.y > up * v.z; }) ||
            all([&](Vec3 v) { return v.y < -up * v.z; }))
            continue;
        // Cutting off one corner leaves four, cutting off two leaves three. Between depths 0.2 and
        // 1.0 the cut lies at (0.6 - 0.2) / 0.8, halfway along the side.
        std::array<Vec3, 4> seen;
        size_t corners = 0;
        for (size_t k = 0; k < 3; ++k) {
            const Vec3 from = p[k], to = p[(k + 1) % 3];
            if (from.z >= NEAR) seen[corners++] = from;
            if ((from.z >= NEAR) != (to.z >= NEAR))
                seen[corners++] = mix(from, to, (NEAR - from.z) / (to.z - from.z));
        }
        for (Vec3& v : seen) v = {v.x / v.z + across, v.y / v.z + up, 1 / v.z};
        // A fan around the first corner: four corners give 0 1 2 and 0 2 3. The index i goes along
        // so that missed() can find the cell.
        for (size_t k = 2; k < corners; ++k)
            triangle_draw(picture, seen[0], seen[k - 1], seen[k], i);
    }
    return picture;
}

struct Sector {
    Level level{};
    WorldMesh mesh{};
    SectorSight sight{};
    std::vector<CellMeshRange>
        apart{};  // so that no hidden cell is drawn along with its neighbours
};
// Distance between the made-up starts of two cells; dividing by it turns a run back into cell
// numbers. A run from 30,000 to 50,000 means cells 3 and 4.
constexpr uint32_t APART = 10'000;

Sector sector_of(uint32_t number) {
    Sector out{.level = level_build(number)};
    out.mesh = scene_build_world_mesh(out.level, LEVEL_LAYER_BASES);
    out.sight = sector_sight(out.level, out.mesh);
    for (uint32_t cell = 0; cell < out.mesh.cells.size(); ++cell)
        out.apart.push_back({cell * APART});
    return out;
}

std::vector<Vec2> standing_places(const Level& level) {
    std::vector<Vec2> places;
    for (size_t cell = 0; cell < level.kind.size(); ++cell) {
        const Vec2 place = cell_centre({int(cell % level.width), int(cell / level.width)});
        const float floor = level_floor_at(level, place);
        if (!level.liquid[cell] && world_circle_fits(level, place, 20, floor, false))
            places.push_back(place);
    }
    return places;
}

std::vector<uint8_t> cells_drawn(const Sector& sector, const SceneView& view,
                                 std::span<const uint8_t> in_sight) {
    std::vector<uint8_t> drawn(in_sight.size());
    for (const DrawRun& run :
         scene_cull_cell_ranges(view.view_proj, sector.apart, sector.sight.boxes, in_sight))
        for (uint32_t cell = run.first / APART; cell < run.end / APART; ++cell) drawn[cell] = 1;
    return drawn;
}

// What the picture shows and the frame leaves out: surfaces, and models that reach to them. A lone
// pixel may look through a hair between two triangles.
std::string missed(const Sector& sector, const View& view) {
    const SceneView shown = scene_view_of(view);
    const std::vector<uint8_t> in_sight = scene_cells_in_sight(
        sector.sight,
        {.eye = shown.eye, .yaw = view.camera.yaw, .half_angle = camera_half_fan(view)});
    const std::vector<uint8_t> drawn = cells_drawn(sector, shown, in_sight);
    const float slope = float(view.canvas.height) / 2 / view.camera.focal;
    const Picture picture = picture_of(sector.mesh.vertices, shown, view.aspect, slope);
    // One miss alone is forgiven, the second of two in succession is reported. Empty pixels are
    // passed over and do not break the succession.
    bool before = false;
    for (size_t i = 0; i < picture.vertex.size(); ++i) {
        if (picture.nearness[i] == 0) continue;
        // Undoes the projection of picture_of for the middle of the pixel. `way` advances by 1
        // along the forward axis, so dividing it by the nearness reaches the surface.
        const float right = (float(i % size_t(picture.width)) + 0.5f) / ROWS * 2 - view.aspect;
        const float up = 1 - (float(i / size_t(picture.width)) + 0.5f) / ROWS * 2;
        const Vec3 way = shown.forward + slope * (right * shown.right + up * shown.up);
        const Vec3 point = shown.eye + way * (1 / picture.nearness[i]);
        // The last cell that starts at or before the vertex owns it, so the cells have to be
        // sorted by start. With starts 0, 300, 300, 900, vertex 300 belongs to index 2, past the
        // empty cell.
        const auto next = std::ranges::upper_bound(sector.mesh.cells, picture.vertex[i], {},
                                                   &CellMeshRange::first);
        bool shows = drawn[size_t(next - sector.mesh.cells.begin()) - 1];
        // Each sphere is centred behind the surface by its own radius, so it just touches the
        // point.
        for (const float radius : {5, 30, 150})
            shows = shows && scene_model_in_sight(sector.sight, in_sight, shown.view_proj,
                                                  point + way * (radius / length(way)), radius);
        if (!shows && before) return fmt::format("{:.0f} {:.0f} {:.0f}", point.x, point.y, point.z);
        before = !shows;
    }
    return {};
}

}  // namespace

// The 45 looks go through each pairing of three windows and five pitches three times: look 4 takes
// 16:9 with pitch 0.2. The stride of 7919 scatters them over the standing places. Each look writes
// its own slot of faults, so the parallel calls share no output, and the expectations run after
// them.
TEST(Sight, FramesLeaveOutNothingThatIsSeen) {
    constexpr size_t LOOKS = 45;
    constexpr std::array WINDOWS{4.0f / 3, 16.0f / 9, 21.0f / 9};
    constexpr std::array PITCHES{0.0f, 0.2f, -0.4f, 0.9f, -1.2f};
    for (const uint32_t number : {0, 3, 8}) {
        const Sector sector = sector_of(number);
        const std::vector<Vec2> places = standing_places(sector.level);
        ASSERT_FALSE(places.empty());
        std::vector<std::string> faults(LOOKS);
        parallel_for(LOOKS, [&](size_t i) {
            const Vec2 place = places[i * 7919 % places.size()];
            View view = view_new();
            view.aspect = WINDOWS[i % WINDOWS.size()];
            view.camera.eye = at_height(place, level_floor_at(sector.level, place) + EYE_HEIGHT);
            view.camera.focal = camera_focal(view);
            view.camera.kick = float(i % 5);
            camera_look(view.camera, 2.4f * float(i), PITCHES[i / 3 % PITCHES.size()]);
            if (const std::string fault = missed(sector, view); !fault.empty())
                faults[i] = fmt::format("sector {} from {:.0f} {:.0f}, yaw {:.1f}: {}", number,
                                        place.x, place.z, view.camera.yaw, fault);
        });
        for (const std::string& fault : faults) EXPECT_EQ(fault, "");
    }
}
