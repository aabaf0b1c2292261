/*
 * Decides which shadow tiles are drawn anew in a frame. Each light looks out through six windows,
 * the sides of a cube, and each window has a tile of its own. For the lights that matter, the
 * obstacles within reach are gathered and sorted into the windows; a hash of light and obstacles
 * tells whether the tile still shows the same. Faces that changed are ranked and cut to a budget,
 * and each names its range in the common list of casters. shadow_face_matrix gives the view
 * through one window.
 */
#include "render/shadow_faces.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "base/hashes.h"
#include "render/render.h"

namespace {

constexpr size_t SIDES = 6;
constexpr float NEAR_PLANE = 5;
constexpr float MARGIN = 4;                // texels around the right angle, for soft edges
constexpr size_t FIRST_SIGHT_BUDGET = 40;  // while lamps are dark that were never drawn
// Takes the place of a model's number in an obstacle that is a panel.
constexpr uint32_t PANEL = UINT32_MAX;
// Two triangles.
constexpr size_t PANEL_CORNERS = 6;

struct Window {
    Vec3 forward{};
    Vec3 right{};
    Vec3 up{};
};
// The order is fixed: window_sees reads the axis from side / 2 and the sign from side % 2, and
// tiles are numbered by it. In each row right cross up gives forward, so the view made from it is
// mirrored and turns round the winding of triangles.
constexpr std::array<Window, SIDES> WINDOWS{
    {
     {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
     {{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
     {{0, 1, 0}, {1, 0, 0}, {0, 0, -1}},
     {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}},
     {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}},
     {{0, 0, -1}, {-1, 0, 0}, {0, 1, 0}},
     }
};

// --- What can stand in the light ---

struct Obstacle {
    Vec3 centre{};
    float radius = 0;
    // Changes when the obstacle would look different to a light; goes into the hash of the face.
    uint64_t content = 0;
    // Index into frame.models.draws, or PANEL.
    uint32_t item = PANEL;
};

// Liquids are among the panels, and lie below all that they could shade.
void panels_note(const std::vector<WorldVertex>& panels, std::vector<Obstacle>& out) {
    for (size_t i = 0; i + PANEL_CORNERS <= panels.size(); i += PANEL_CORNERS) {
        if (panels[i].bits & DRAIN_BIT) continue;
        // The first and third corner lie opposite each other, so their middle is the centre and
        // half their distance the radius: a panel of 64 by 64 gets about 45. The hash takes the
        // corners only, so a panel that moves changes its tile, and one that merely looks
        // different does not.
        const Vec3 a = panels[i].p, b = panels[i + 1].p, c = panels[i + 2].p;
        const std::array corners{a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z};
        out.push_back({0.5f * (a + c), 0.5f * length(c - a), stable_hash(corners)});
    }
}

std::vector<Obstacle> obstacles_of(const Frame& frame) {
    std::vector<Obstacle> out;
    out.reserve(frame.models.draws.size() + frame.panels.size() / PANEL_CORNERS);
    for (uint32_t i = 0; i < frame.models.draws.size(); ++i) {
        const DrawItem& item = frame.models.draws[i];
        // The index is kept because draws without a radius are left out, and positions in the two
        // lists then differ.
        if (item.radius > 0) out.push_back({item.centre, item.radius, item.content, i});
    }
    panels_note(frame.panels, out);
    return out;
}

bool lamp_sees_cell_of(const SectorScene& sector, size_t lamp, Vec3 point) {
    const std::vector<uint8_t>& seen = sector.lamps_of_cells.visibility[lamp];
    const auto cell = cell_number_at(sector.identity, point);
    // A point outside the grid has no cell and counts as unseen.
    return cell && seen[*cell];
}

// The window's cone, widened for the size of the obstacle.
bool window_sees(size_t side, const Obstacle& obstacle, Vec3 light) {
    const Vec3 to = obstacle.centre - light;
    const std::array<float, 3> d{to.x, to.y, to.z};
    const size_t axis = side / 2;
    // The sides of the cone stand at 45 degrees, so a sphere touches it up to 1.42 radii outside;
    // 1.5 errs on the side of too many. With a radius of 10, an obstacle 100 ahead and 114 aside
    // still counts, as 115 >= 114.
    const float depth = (side % 2 == 0 ? d[axis] : -d[axis]) + 1.5f * obstacle.radius;
    return depth >= std::abs(d[(axis + 1) % 3]) && depth >= std::abs(d[(axis + 2) % 3]);
}

uint64_t content_add(uint64_t sum, uint64_t value) {
    // The order matters: the same obstacles in another order give another sum, and the tile is
    // drawn again.
    sum = (sum ^ value) * 0x9E3779B97F4A7C15;
    return sum ^ sum >> 32;
}

// --- Which windows matter ---

// By lamp, whether it shines on anything in the picture.
std::vector<uint8_t> lamps_in_sight(const Frame& frame) {
    const SectorScene& sector = frame.sector;
    std::vector<uint8_t> out(sector.identity.lamps);
    const std::vector<uint32_t>& lists = sector.lamps_of_cells.lists;
    for (const VisibleCell& cell : frame.visible_cells) {
        // The list begins with two numbers for each cell, where its lamps start and how many there
        // are, both for the same array. Cell 7 has them at 14 and 15.
        const size_t head = 2 * (size_t(cell.z) * sector.identity.width + size_t(cell.x));
        for (uint32_t i = 0; i < lists[head + 1]; ++i) out[lists[lists[head] + i]] = 1;
    }
    return out;
}

// The torch shines ahead only, in a beam that is narrower than a window.
bool torch_meets(Vec3 ahead, const Window& window) {
    constexpr float BEAM = 0.9f;  // sine of its half angle, by the length of a window's diagonal
    // forward + side points inward from one edge of the window. For a torch aimed straight along
    // an axis, five of the six windows have an edge that gives -1, less than -0.9, and drop out.
    const auto is_beyond = [&](Vec3 side) { return dot(ahead, window.forward + side) < -BEAM; };
    return !is_beyond(window.right) && !is_beyond(-window.right) && !is_beyond(window.up) &&
           !is_beyond(-window.up);
}

struct FaceChoice {
    const Renderer& renderer;
    const Frame& frame;
    std::vector<Obstacle> obstacles{};
    // Filled again for each light, and shared by its six windows.
    std::vector<Obstacle> near{};  // to the light in question
    ShadowFaces out{};
};

// The shade round a lamp, the shot that glows: light comes out of it.
bool holds_light(const Obstacle& obstacle, float distance) {
    constexpr float LARGEST = 40;
    // Larger ones still cast: the sphere round a big panel may well enclose a lamp that merely
    // hangs near it.
    return obstacle.radius < LARGEST && distance < obstacle.radius;
}

void near_obstacles_find(FaceChoice& choice, const Light& light, float reach, bool is_lamp) {
    choice.near.clear();
    for (const Obstacle& obstacle : choice.obstacles) {
        const float distance = length(obstacle.centre - light.pos);
        if (distance > obstacle.radius + reach || holds_light(obstacle, distance)) continue;
        const bool hidden =
            is_lamp && obstacle.item != PANEL &&
            !lamp_sees_cell_of(choice.frame.sector, size_t(light.slot), obstacle.centre);
        if (!hidden) choice.near.push_back(obstacle);
    }
}

// Adds the window when its tile shows something else.
void face_consider(FaceChoice& choice, uint32_t number, uint32_t side, bool is_lamp) {
    const Frame& frame = choice.frame;
    const Light& light = frame.lights[number];
    ShadowFace face{.light = number,
                    .side = side,
                    .tile = uint32_t(SIDES * size_t(light.slot)) + side,
                    .first_caster = uint32_t(choice.out.casters.size())};
    // A light that moves or changes its reach needs new shadows. Colour is left out, so a lamp
    // that only flickers keeps its tiles.
    for (const float part : {light.pos.x, light.pos.y, light.pos.z, light.radius}) {
        face.content = content_add(face.content, std::bit_cast<uint32_t>(part));
    }
    for (const Obstacle& obstacle : choice.near) {
        if (!window_sees(side, obstacle, light.pos)) continue;
        face.content = content_add(face.content, obstacle.content);
        if (obstacle.item == PANEL)
            face.has_panels = true;
        else
            choice.out.casters.push_back(obstacle.item);
    }
    face.end_caster = uint32_t(choice.out.casters.size());
    const ShadowTileState& tile = choice.renderer.level->tiles[face.tile];
    // The casters just added stay in the list, but no face points to them.
    if (tile.drawn && tile.content == face.content) return;
    const float waited = float(choice.renderer.frames - tile.frame);
    const bool can_wait = is_lamp && tile.drawn;
    // Lower goes first. A lamp 600 away that has waited 6 frames gets 100 and passes one 200 away
    // that has waited 1. Moving lights and tiles never drawn get -1 and do not wait.
    face.priority = can_wait ? length(light.pos - frame.view.eye) / std::max(waited, 1.0f) : -1;
    choice.out.faces.push_back(face);
}

void light_consider(FaceChoice& choice, uint32_t number, bool is_lamp) {
    const Frame& frame = choice.frame;
    // The light that follows directly after the lamps.
    const bool is_torch = number == frame.sector.identity.lamps;
    // The torch is faint far away, and its shadows hide behind what throws them: a processor leaves
    // them out there.
    constexpr float TORCH_SHADOWS = 400;
    const Light& light = frame.lights[number];
    const bool is_short = is_torch && choice.renderer.card.software;
    // Only the search for obstacles is shortened; the light keeps its radius in the hash.
    near_obstacles_find(choice, light, is_short ? TORCH_SHADOWS : light.radius, is_lamp);
    for (uint32_t side = 0; side < SIDES; ++side) {
        if (is_torch && !torch_meets(frame.view.forward, WINDOWS[side])) continue;
        face_consider(choice, number, side, is_lamp);
    }
}

bool lamp_is_drawn(const LevelGpu& level, size_t lamp) {
    // One missing side is enough for the lamp to count as new.
    const auto tiles = std::span(level.tiles).subspan(SIDES * lamp, SIDES);
    return std::ranges::all_of(tiles, &ShadowTileState::drawn);
}

bool is_off(const Light& light) {
    return std::max({light.col.x, light.col.y, light.col.z}) <= 0;
}

// What waits for a later frame keeps its old shadows.
void faces_cut(std::vector<ShadowFace>& faces, size_t budget) {
    // Urgent faces have -1 and so come to the front. Equal ones keep the order of the lights.
    std::ranges::stable_sort(faces, {}, &ShadowFace::priority);
    const auto can_wait = [](const ShadowFace& face) { return face.priority >= 0; };
    const size_t urgent = size_t(std::ranges::find_if(faces, can_wait) - faces.begin());
    // Urgent faces may exceed the budget: 10 of them with a budget of 4 all stay, while 2 leave
    // room for two that can wait. CASTER_LIMIT holds for urgent ones too.
    const size_t limit = std::min(std::max(urgent, budget), CASTER_LIMIT - 1);
    if (faces.size() > limit) faces.resize(limit);
}

// Lamps that wait for their first shadows. Those that can be seen to shine, however far away, get
// them at once; the others take turns, one in a frame, so that a sector begins without delay.
std::vector<uint8_t> new_lamps_choose(const LevelGpu& level, const Frame& frame,
                                      std::vector<uint8_t> seen) {
    std::vector<uint8_t> out(frame.sector.identity.lamps);
    const std::vector<uint32_t>& lists = frame.sector.lamps_of_cells.lists;
    // `seen` arrives with the lamps of the picture and is widened by those of all cells in sight.
    // It is a copy, so the caller's list stays as it was.
    for (size_t cell = 0; cell < frame.in_sight.size(); ++cell) {
        if (!frame.in_sight[cell]) continue;
        for (uint32_t i = 0; i < lists[2 * cell + 1]; ++i) seen[lists[lists[2 * cell] + i]] = 1;
    }
    bool turn_taken = false;
    for (size_t lamp = 0; lamp < out.size(); ++lamp) {
        if (is_off(frame.lights[lamp]) || lamp_is_drawn(level, lamp)) continue;
        out[lamp] = seen[lamp] || !turn_taken;
        // Only a lamp that is not seen uses up the turn. This has to follow the line above, which
        // still asks whether the turn is free.
        turn_taken |= !seen[lamp];
    }
    return out;
}

}  // namespace

ShadowFaces shadow_faces_choose(const Renderer& renderer, const Frame& frame) {
    const LevelGpu& level = *renderer.level;
    const std::vector<Light>& lights = frame.lights;
    const std::vector<uint8_t> in_sight = lamps_in_sight(frame);
    const std::vector<uint8_t> new_lamps = new_lamps_choose(level, frame, in_sight);
    // Without lamp shadows nothing that can wait is redrawn, but urgent faces still pass
    // faces_cut.
    size_t budget = renderer.knobs.lamp_shadows ? renderer.knobs.lamp_faces : 0;
    FaceChoice choice{.renderer = renderer, .frame = frame, .obstacles = obstacles_of(frame)};
    for (uint32_t i = 0; i < lights.size(); ++i) {
        // A light without a slot has no tiles to draw into.
        if (lights[i].slot < 0 || is_off(lights[i])) continue;
        const bool is_lamp = i < frame.sector.identity.lamps;
        const bool is_new = is_lamp && new_lamps[i];
        if (is_new && in_sight[i] && budget > 0) budget = std::max(budget, FIRST_SIGHT_BUDGET);
        // A lamp outside the picture keeps what it has, and one not yet drawn in full waits until
        // new_lamps_choose picks it.
        if (is_lamp && !is_new && (!in_sight[i] || !lamp_is_drawn(level, i))) continue;
        light_consider(choice, i, is_lamp);
    }
    faces_cut(choice.out.faces, budget);
    return std::move(choice.out);
}

Mat4 shadow_face_matrix(Vec3 light, float radius, size_t side, uint32_t tile_side) {
    const auto& [f, r, u] = WINDOWS[side];
    // Written column by column; the last one moves the light to the origin.
    const Mat4 view{{{{r.x, u.x, -f.x, 0},
                      {r.y, u.y, -f.y, 0},
                      {r.z, u.z, -f.z, 0},
                      {-dot(r, light), -dot(u, light), dot(f, light), 1}}}};
    // A tile of 256 gives 1 - 8 / 256 = 0.96875, so the right angle fills the inner 248 texels and
    // 4 remain on each side.
    const float wide = 1 - 2 * MARGIN / float(tile_side);
    // Depth runs from 0 at the near plane to 1 at the light's radius. The radius must be greater
    // than NEAR_PLANE; at exactly 5 this would divide by zero.
    const float depth = radius / (NEAR_PLANE - radius);
    const Mat4 projection{
        {{{wide, 0, 0, 0}, {0, wide, 0, 0}, {0, 0, depth, -1}, {0, 0, NEAR_PLANE * depth, 0}}}};
    return projection * view;
}
