/*
 * Paints the level itself onto the software canvas: sky, level faces with their liquids, upright
 * faces, and doors. Floors and walls share one walk over the visible cells, which drops faces too
 * far off or turned away and hands the rest to a draw function that builds four view-space
 * corners. A face with a slot can take its light from a baked grid; otherwise it is drawn in bands
 * or as one quad under the normal left in canvas.normal. That field is shared state, so each
 * quad's normal is stored before the quad is drawn, and the door step sets it back to straight up
 * when it ends.
 */
#include "plain/plain_surfaces.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "plain/cell_faces.h"
#include "plain/plain_raster.h"
#include "scene/scene_edges.h"
#include "scene/wall_layers.h"

namespace {

uint32_t rgb(float red, float green, float blue) {
    // Clamping comes before the shifts, since a value above 255 would spill into the neighbouring
    // channel. The fraction is cut off, not rounded.
    const auto byte = [](float value) { return uint32_t(clamp(value, 0, 255)); };
    return byte(red) << 16 | byte(green) << 8 | byte(blue);
}

bool is_on_the_way(const FrameCamera& camera, Cell cell) {
    // This is the distance along the view direction only, so a cell far to the side still passes.
    // The centre of a cell can lie behind the eye while part of the cell is before it, hence the
    // 192 units of slack.
    const float ahead = dot(cell_centre(cell) - ground(camera.eye), camera.forward);
    return ahead <= CELL_SIGHT && ahead >= -192;
}

const LightGrid* face_grid(const Canvas& canvas, const Level& level, Cell cell,
                           const CellFace& face) {
    if (!face.slot) return nullptr;
    // Each cell owns CELL_LIGHT_SLOTS entries in a row, and the face's slot is the offset within
    // them. A null result, from here or from a face without a slot, means that the face has no
    // baked light.
    const size_t slot = world_index(level, cell) * CELL_LIGHT_SLOTS + *face.slot;
    const uint32_t grid = canvas.light_grid_index[slot];
    return grid == NO_LIGHT_GRID ? nullptr : &canvas.light_grids[grid];
}

// A part of an upright face, from `low` to `high` of its height. The picture of a wall stands on
// the floor; what a higher one has above it repeats the first row.
std::array<ViewVertex, 4> upright_corners(const FrameCamera& camera, Vec3 corner, Vec3 across,
                                          float height, float low, float high) {
    // A face narrower than a cell still gets a whole cell's width of the picture, squeezed to fit.
    // A wider one runs on through u at one texel column per unit.
    const float width = std::max(length(across), CELL_SIZE);
    const auto vertex = [&](float along, float up) {
        // With a height 40 above STRIP_ROWS, v goes from -40 at the top to STRIP_ROWS at the foot.
        // A face no higher than the strip starts with row 0 at its top and reaches row `height` at
        // its foot.
        ViewVertex out{
            .u = along * width,
            .v = (1 - up) * height - std::max(height - float(STRIP_ROWS), 0.0f),
            .c = corner + across * along + Vec3{0, up * height, 0}
        };
        vertex_to_view(camera, out.c, out);
        return out;
    };
    // The order is low start, low end, high end, high start. side_draw counts on it when it sets s
    // on corners 1 and 2 and t on corners 2 and 3.
    return {vertex(0, low), vertex(1, low), vertex(1, high), vertex(0, high)};
}

// Without baked light a face is lit at its corners, so it has more of them.
void upright_draw_lit(View& view, Vec3 corner, Vec3 across, float height, const QuadLook& look) {
    // A height of 100 gives four bands of 25. The lower limit of one keeps the divisions below
    // from dividing by zero when the height is 0.
    const int bands = std::max(int(std::ceil(height / 32)), 1);
    for (int band = 0; band < bands; ++band)
        canvas_draw_quad(
            view.canvas, view.camera,
            upright_corners(view.camera, corner, across, height, float(band) / float(bands),
                            float(band + 1) / float(bands)),
            look);
}

// The cell behind the face chooses the picture for walls and steps; other kinds keep the default
// one. With a light grid the face is a single quad, without one it is cut into bands.
void side_draw(View& view, const Level& level, Cell cell, const CellFace& face) {
    const auto& set = view.textures;
    const Texture* texture = &set.wall_specials[2];
    if (face.kind == FaceKind::wall || face.kind == FaceKind::step) {
        // The face may border on the outside of the level, so the cell must be known to exist
        // before its index is used to read its kind.
        const bool is_steel = world_has_cell(level, face.behind) &&
                              level.kind[world_index(level, face.behind)] == CellKind::wall_2;
        const uint8_t style = level_wall_style_towards(level, face.behind, cell);
        texture = is_steel ? &set.wall_specials[1] : &set.tall_walls[style % set.tall_walls.size()];
    }
    const QuadLook look{.texture = *texture,
                        .light = face.share,
                        .is_strip = true,
                        .grid = face_grid(view.canvas, level, cell, face)};
    view.canvas.normal = face.normal;
    if (!look.grid) return upright_draw_lit(view, face.corner, face.across, face.up.y, look);
    auto corners = upright_corners(view.camera, face.corner, face.across, face.up.y, 0, 1);
    // The light coordinates count samples from the first to the last, so a grid 5 wide runs from 0
    // to 4 and its outer samples fall exactly on the edges of the face.
    corners[1].s = corners[2].s = float(look.grid->width - 1);
    corners[2].t = corners[3].t = float(look.grid->height - 1);
    canvas_draw_quad(view.canvas, view.camera, corners, look);
}

std::array<ViewVertex, 4> level_corners(const FrameCamera& camera, const CellFace& face,
                                        float height) {
    constexpr float SAMPLES = 4;  // of the light, from edge to edge
    const auto vertex = [&](float along, float up) {
        const Vec3 place = face.corner + face.across * along + face.up * up;
        // The picture is laid out by world x and z, so it runs on from one cell to the next
        // without a seam. The height comes from the caller, not from the face, which lets a liquid
        // use the same outline at its own surface.
        ViewVertex out{
            .u = place.x, .v = place.z, .c = {place.x, height, place.z}
        };
        out.s = along * SAMPLES;
        out.t = up * SAMPLES;
        vertex_to_view(camera, out.c, out);
        return out;
    };
    return {vertex(0, 0), vertex(1, 0), vertex(1, 1), vertex(0, 1)};
}

// Acid and melt shine by themselves; an abyss has no surface.
void liquid_draw(View& view, const Level& level, Cell cell, const CellFace& face) {
    const Liquid liquid = world_liquid_at(level, cell_centre(cell));
    if (liquid.kind != LiquidKind::acid && liquid.kind != LiquidKind::melt) return;
    const uint32_t colour = liquid.kind == LiquidKind::acid ? 0x3C8C28 : 0xE06018;
    auto corners = level_corners(view.camera, face, liquid.surface);
    // For the textured quads c holds the place in the world, but the flat triangles read it as
    // light. It must be replaced after level_corners has used it for the projection.
    for (ViewVertex& corner : corners) corner.c = {FULL_LIGHT, FULL_LIGHT, FULL_LIGHT};
    canvas_draw_flat_triangle(view.canvas, view.camera, {corners[0], corners[1], corners[2]},
                              colour);
    canvas_draw_flat_triangle(view.canvas, view.camera, {corners[0], corners[2], corners[3]},
                              colour);
}

// Bars of amber paint along a side of the floor, which runs from `start` along `way`. They shine a
// little, as a warning should.
void brink_draw(View& view, Vec3 start, Vec3 way, Vec3 inward) {
    constexpr int BARS = 4;
    constexpr float LIGHT = 0.8f * FULL_LIGHT;
    const auto vertex = [&](float along, float in) {
        ViewVertex out{
            .c = {LIGHT, LIGHT, LIGHT}
        };
        // The paint is lifted a little, as it would otherwise lie in the very plane of the floor.
        vertex_to_view(view.camera, raised(start + way * along + inward * in, 0.6f), out);
        return out;
    };
    for (int i = 0; i < BARS; ++i) {
        // Each bar fills the first half of its quarter of the side: 0 to 0.125, then 0.25 to 0.375
        // and so on. Across, it covers the strip from 8% to 22% of the way in from the edge.
        const float first = float(i) / BARS, last = (float(i) + 0.5f) / BARS;
        const ViewVertex a = vertex(first, 0.08f), c = vertex(last, 0.22f);
        canvas_draw_flat_triangle(view.canvas, view.camera, {a, vertex(last, 0.08f), c}, 0xE08818);
        canvas_draw_flat_triangle(view.canvas, view.camera, {a, c, vertex(first, 0.22f)}, 0xE08818);
    }
}

// The sides of a built floor where whoever steps over is dead.
void brinks_draw(View& view, const Level& level, Cell cell) {
    if (style_is_rock(level.style[world_index(level, cell)])) return;
    const Vec3 middle = at_height(cell_centre(cell), world_floor_at(level, cell));
    for (const Cell side : CELL_SIDES) {
        if (!world_cell_is_wet(level, cell + side)) continue;
        // `out` spans a whole cell towards the wet side and `way` is the same length along that
        // side. For side (1, 0) and cell size S, `way` is (0, 0, S) and the start is the middle
        // plus (S/2, 0, -S/2), so the bars run from corner to corner.
        const Vec3 out{float(side.x) * CELL_SIZE, 0, float(side.z) * CELL_SIZE};
        const Vec3 way{-out.z, 0, out.x};
        brink_draw(view, middle + (out - way) * 0.5f, way, -out);
    }
}

void level_face_draw(View& view, const Level& level, Cell cell, const CellFace& face) {
    const size_t index = world_index(level, cell);
    // A floor with liquid stops here even when liquid_draw paints nothing, so it gets neither a
    // floor picture nor amber bars.
    if (face.kind == FaceKind::floor && level.liquid[index])
        return liquid_draw(view, level, cell, face);
    const auto& list =
        face.kind == FaceKind::ceiling ? view.textures.ceilings : view.textures.floors;
    view.canvas.normal = face.normal;
    canvas_draw_quad(view.canvas, view.camera, level_corners(view.camera, face, face.corner.y),
                     {.texture = list[level.style[index] % list.size()],
                      .light = face.share,
                      .grid = face_grid(view.canvas, level, cell, face)});
    if (face.kind == FaceKind::floor) brinks_draw(view, level, cell);
}

bool is_level(const CellFace& face) {
    return face.kind == FaceKind::floor || face.kind == FaceKind::ceiling ||
           face.kind == FaceKind::roof;
}

void faces_draw(View& view, const Level& level, bool level_ones, auto draw) {
    for (const VisibleCell& seen : view.visible_cells) {
        const Cell cell{seen.x, seen.z};
        if (!is_on_the_way(view.camera, cell)) continue;
        // Any point of a face serves for the side test, because the whole face lies in one plane.
        // A face seen exactly edge-on gives 0 and is skipped as well.
        for (const CellFace& face : cell_faces(level, cell))
            if (is_level(face) == level_ones && dot(view.camera.eye - face.corner, face.normal) > 0)
                draw(view, level, cell, face);
    }
}

// The two halves of a door slide into the walls at their ends.
void door_draw(View& view, const Level& level, const Door& door) {
    // The door must have at least one cell; frame_draw_doors checks that before it calls. Floor
    // and ceiling of this first cell hold for the whole door.
    const Cell first = door.cells.front();
    const float floor = world_floor_at(level, first);
    const float height = clamp(world_ceiling_at(level, first) - floor, 32, 128);
    const bool is_narrow = !door.locked && door.cells.size() == 1;
    const QuadLook look{
        .texture = is_narrow ? view.textures.hazard_panel : view.textures.door_panel_red,
        .light = door.locked             ? 0.8f
                 : door.openness > 0.02f ? 1.05f
                                         : 0.95f,
        .is_strip = true};

    const DoorSpan span = door_span(door);
    // Each leaf loses half of the opening. For a span from 0 to 128 at openness 0.5 the gap is 32
    // on each side of 64, which leaves leaves from 0 to 32 and from 96 to 128.
    const float gap = door.openness * (span.end - span.start) / 2;
    const bool runs_along_z = door.axis != 0;
    const float line = float(runs_along_z ? first.x : first.z) * CELL_SIZE;
    const auto leaf_draw = [&](float from, float to) {
        // A leaf that has almost slid away is dropped, so no face of zero or negative width is
        // drawn.
        if (to - from < 1) return;
        for (const float side : {-1.0f, 1.0f}) {
            // The two faces stand 7 units before and behind the middle line of the cell, which
            // makes the door 14 thick.
            const float face = line + CELL_SIZE / 2 + 7 * side;
            const Vec3 corner = runs_along_z ? Vec3{face, floor, from} : Vec3{from, floor, face};
            const Vec3 across = runs_along_z ? Vec3{0, 0, to - from} : Vec3{to - from, 0, 0};
            view.canvas.normal = runs_along_z ? Vec3{side, 0, 0} : Vec3{0, 0, side};
            upright_draw_lit(view, corner, across, height, look);
        }
    };
    const float middle = (span.start + span.end) / 2;
    leaf_draw(span.start, middle - gap);
    leaf_draw(middle + gap, span.end);
}

}  // namespace

void frame_draw_sky(View& view, const Level& level) {
    if (!level.outdoor) return;
    constexpr float FAR_AWAY = 100000;
    const FrameCamera& camera = view.camera;
    // Gives the picture point of a direction by projecting a place very far along it. It is empty
    // when that place is not beyond the near plane, so it must be checked before use.
    const auto seen_at = [&](Vec3 way) -> std::optional<ScreenPoint> {
        ViewVertex vertex;
        vertex_to_view(camera, camera.eye + FAR_AWAY * way, vertex);
        if (vertex.vz <= NEAR_PLANE) return {};
        return view_project(camera, vertex);
    };
    Canvas& canvas = view.canvas;
    const auto width = int(canvas.width);
    const auto height = float(canvas.height);
    const auto ahead = seen_at(at_height(camera.forward, 0));
    // When the level direction ahead falls behind the near plane, the horizon is put outside the
    // picture: below it when looking up, so that all rows are sky, or above it when looking down,
    // so that all are ground.
    const float horizon = ahead ? ahead->y : camera.pitch > 0 ? 2 * height : -height;
    for (int y = 0; y < int(canvas.height); ++y) {
        // Both blends are 0 at the horizon, where the two colour formulas give the same 232, 146,
        // 86, so no seam shows. Full sky colour, 24, 38, 86, is reached 62% of the picture's
        // height above it.
        const float up = clamp((horizon - float(y)) / (0.62f * height), 0, 1);
        const float down = clamp((float(y) - horizon) / (0.38f * height), 0, 1);
        const float deep = down * down;  // far ground ends in the fog, an abyss in the dark
        const Vec3 clear = float(y) < horizon
                               ? Vec3{232 - 208 * up, 146 - 108 * up, 86}
                               : Vec3{232 - 204 * deep, 146 - 126 * deep, 86 - 68 * deep};
        const Vec3 colour = mix(clear, canvas.fog_colour, 0.85f * canvas.storm);
        // Each row is overwritten from edge to edge, so this step has to come before anything else
        // that draws on the picture.
        std::fill_n(canvas.pixels.begin() + ptrdiff_t(y) * width, width,
                    rgb(colour.x, colour.y, colour.z));
    }
    constexpr Vec3 SUN{0.8f, 0.3f, 0.5f};
    const auto sun = seen_at(SUN);
    if (!sun || canvas.storm > 0.5f) return;
    for (int dy = -16; dy <= 16; ++dy)
        for (int dx = -16; dx <= 16; ++dx) {
            const int squared = dx * dx + dy * dy;
            const float x = sun->x + float(dx);
            const float y = sun->y + float(dy);
            // The bounds are tested on the floats, before the conversion to size_t below, which
            // has no defined result for negative values such as -1.
            if (squared > 256 || x < 0 || y < 0 || x >= float(width) || y >= height) continue;
            canvas.pixels[size_t(y) * canvas.width + size_t(x)] =
                squared < 91 ? 0xFFF6D6 : 0xFFCE82;
        }
}

void frame_draw_floors(View& view, const Game& game) {
    faces_draw(view, game.level, true, level_face_draw);
}

void frame_draw_walls(View& view, const Game& game) {
    faces_draw(view, game.level, false, side_draw);
}

void frame_draw_doors(View& view, const Game& game) {
    // The test for cells must stay first: taking the front of an empty list is undefined, and both
    // the visibility test and door_draw do so.
    for (const Door& door : game.level.doors)
        if (!door.cells.empty() && door.openness < DOOR_GONE &&
            near_visible_cell(view.visibility, game.level, cell_centre(door.cells.front())))
            door_draw(view, game.level, door);
    // The doors leave a sideways normal behind, which later drawing would otherwise inherit.
    view.canvas.normal = {0, 1, 0};
}
