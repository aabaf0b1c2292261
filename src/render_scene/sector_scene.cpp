/*
 * Keeps the drawn sector in step with the running game. When the map is another one, or a changed
 * cell at a lift no longer fits into its place in the mesh, everything is built anew from a copy
 * of the level with most of its changes undone. Otherwise only the cells at the lifts are meshed
 * again, and only when a lift has moved. On both paths the lamps are read afterwards, and the
 * bounced light is scaled to them from its baked values.
 */
#include "render_scene/sector_scene.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/game.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "render_scene/lamps_now.h"
#include "scene/scene_lights.h"
#include "scene/wall_layers.h"

namespace {

// --- Lifts ---

std::vector<float> lift_travels(const Level& level) {
    // In the order of level.lifts, so two lists can be compared entry by entry.
    std::vector<float> travels;
    for (const MovingFloor& lift : level.lifts) travels.push_back(lift.t);
    return travels;
}

// Their own cells and the four beside each.
std::vector<size_t> cells_of_lifts(const Level& level) {
    // The lift's own cell comes first. In a level 10 cells wide, a lift at 3, 2 gives 23, 24, 22,
    // 33 and 13. Lifts side by side name a cell twice, which only means that it is meshed twice.
    constexpr int BESIDE_X[] = {0, 1, -1, 0, 0};
    constexpr int BESIDE_Z[] = {0, 0, 0, 1, -1};
    std::vector<size_t> cells;
    for (const MovingFloor& lift : level.lifts) {
        for (size_t i = 0; i < 5; ++i) {
            const int x = lift.cx + BESIDE_X[i];
            const int z = lift.cz + BESIDE_Z[i];
            if (x < 0 || z < 0 || size_t(x) >= level.width || size_t(z) >= level.height) continue;
            cells.push_back(size_t(z) * level.width + size_t(x));
        }
    }
    return cells;
}

std::vector<size_t> lamps_at_lifts(const Level& level) {
    std::vector<size_t> lamps;
    for (size_t lamp = 0; lamp < level.lamps.size(); ++lamp) {
        const Lamp& light = level.lamps[lamp];
        const auto is_near = [&light](const MovingFloor& lift) {
            const Vec2 centre{(float(lift.cx) + 0.5f) * 64, (float(lift.cz) + 0.5f) * 64};
            // Measured on the ground plane: a difference in height does not count.
            return length(centre - ground(light.pos)) < light.range;
        };
        if (std::ranges::any_of(level.lifts, is_near)) lamps.push_back(lamp);
    }
    return lamps;
}

// False: the cell's new mesh does not fit into its place.
bool cell_mesh_again(WorldMesh& mesh, const Level& level, size_t cell) {
    const CellMeshRange& range = mesh.cells[cell];
    std::vector<WorldVertex> vertices;
    scene_mesh_cell(level, LEVEL_LAYER_BASES, mesh.trims, int(cell % level.width),
                    int(cell / level.width), vertices);
    // Only the part before the lips is rewritten, so the lips and the ranges of the other cells
    // keep their places.
    const size_t room = range.lips - range.first;
    if (vertices.size() > room) return false;
    // The filling also covers what a longer mesh has left behind in this place.
    vertices.resize(room);  // triangles without area
    std::ranges::copy(vertices, mesh.vertices.begin() + range.first);
    return true;
}

// False: the whole mesh has to be made anew.
bool lifts_follow(SectorScene& sector, const Level& level) {
    std::vector<float> travels = lift_travels(level);
    if (travels == sector.lifts) return true;
    // Stored before the cells are tried. After a false the caller must rebuild, because the next
    // call would find the travels equal and report that all is well.
    sector.lifts = std::move(travels);
    // Stops at the first cell that does not fit, leaving the later ones as they were.
    return std::ranges::all_of(
        sector.lift_cells, [&](size_t cell) { return cell_mesh_again(sector.mesh, level, cell); });
}

// --- Bounced light ---

Vec3 linear(Vec3 colour) {
    // From 0 to 255 into linear light: 128 becomes about 0.22.
    return {power(colour.x / 255, 2.2f), power(colour.y / 255, 2.2f), power(colour.z / 255, 2.2f)};
}

// As light adds up.
Vec3 mean_colour(const StationTexture& texture) {
    // The palette is converted before averaging. Half black and half white then give 0.5, while
    // averaging first would give about 0.22.
    std::vector<Vec3> palette;
    for (const Vec3& colour : texture.palette) palette.push_back(linear(colour));
    Vec3 sum;
    for (const uint8_t place : texture.colours) sum += palette[place];
    return sum * (1 / float(texture.colours.size()));
}

// What the sky adds to the bounced light.
Vec3 sky_light(const Level& level) {
    if (!level.outdoor) return {};
    switch (level.sky) {
        case 1:
            return {0.1f, 0.082f, 0.118f};
        case 2:
            return {0.15f, 0.105f, 0.07f};
        case 3:
            return {0.07f, 0.058f, 0.08f};
        default:
            return {0.115f, 0.085f, 0.105f};
    }
}

std::vector<float> baked_lamp_levels(const Level& level) {
    std::vector<float> levels;
    for (size_t lamp = 0; lamp < level.lamps.size(); ++lamp)
        levels.push_back(light_baked_level(level, lamp));
    return levels;
}

// Needs the surfaces and lamps_of_cells of the sector to be filled already. The baked probes are
// kept beside the current ones as the basis for later scaling.
void probes_bake(SectorScene& sector, const Level& level) {
    std::vector<Vec3> means;
    for (const StationTexture& texture : sector.surfaces) means.push_back(mean_colour(texture));
    sector.baked_probes =
        scene_bake_probes(level, sector.lamps_of_cells, sky_light(level), means, LEVEL_LAYER_BASES);
    sector.probes = sector.baked_probes;
    sector.gloom = gloom_build_map(level, baked_lamp_levels(level), sector.baked_probes,
                                   sector.lamps_of_cells.visibility);
}

void lamps_follow(SectorScene& sector, const Game& game) {
    for (size_t i = 0; i < sector.lamp_levels.size(); ++i)
        sector.lamp_levels[i] = light_level(game, i);
    const auto left = gloom_update(sector.gloom, sector.lamp_levels, sector.baked_probes);
    // Nothing returned means that the probes can stay, and probe_changes must not count up.
    if (!left) return;
    for (size_t i = 0; i < sector.probes.size(); ++i) {
        const Vec4& light = sector.baked_probes[i];
        // The probes lie in runs as long as the list of shares, and each run uses the same shares:
        // with 100 of them, probe 230 takes share 30. Scaling starts from the baked value, so
        // shares do not multiply up from picture to picture.
        const float share = (*left)[i % left->size()];
        sector.probes[i] = {light.x * share, light.y * share, light.z * share, light.w * share};
    }
    ++sector.probe_changes;
}

// Gaps again where bridges have risen and slabs have come down.
void crossings_take_away(Level& level) {
    // With no set at 0 or above there is nothing to undo, which saves building the level a second
    // time.
    if (std::ranges::none_of(level.cell_sets, [](const CellSet& set) { return set.state >= 0; }))
        return;
    const Level first = level_build_again(level);
    // The cells are copied by index, so both levels must have the same number of them.
    if (first.kind.size() != level.kind.size()) return;  // no sector of the game
    for (const CellSet& set : level.cell_sets) {
        for (const Cell cell : set.cells) {
            if (!world_has_cell(level, cell)) continue;
            const size_t i = world_index(level, cell);
            level.floor[i] = first.floor[i];
            level.style[i] = first.style[i];
            level.liquid[i] = first.liquid[i];
        }
    }
}

// As it was before anything moved. What has is drawn by itself, and a restart puts it back.
Level level_untouched(Level level) {
    // Works on the copy that was passed by value; the game's own level keeps its changes.
    crossings_take_away(level);
    for (const DropLoad& load : level.loads) {
        if (!load.landed) continue;
        for (const Cell cell : {load.cell0, load.cell1})
            if (world_has_cell(level, cell)) level.floor[world_index(level, cell)] = load.floor;
    }
    // Drained pools are filled again.
    for (const Pool& pool : level.pools)
        for (const Cell cell : pool.cells) level.liquid[world_index(level, cell)] = 1;
    // Light is baked as if all doors stood open, or their thresholds would stay dark when they do.
    // Shut ones throw shadows of their own.
    for (Door& door : level.doors) {
        door.locked = false;
        door.openness = 1;
    }
    return level;
}

SectorScene sector_scene_make(const Game& game, uint32_t number) {
    const Level level = level_untouched(game.level);
    SectorScene out{
        .number = number,
        .identity = SectorIdentity{game.visit.map, level.width, level.height, level.lamps.size()},
        .look = level.look.value_or(level.index),
        .sky = level.sky,
        .outdoor = level.outdoor,
        .has_pools = !level.pools.empty()
    };
    // The order matters: the sight needs the mesh, and the probes need the surfaces and the lights
    // of the cells.
    out.mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    out.sight = sector_sight(level, out.mesh);
    out.surfaces = station_pack_decode(out.look);
    out.lamps_of_cells = scene_build_cell_lights(level);
    for (const Lamp& lamp : level.lamps) out.lamp_sources.push_back(lamp_source(level, lamp));
    // All zero for now; lamps_follow sets them before sector_scene_follow returns.
    out.lamp_levels.resize(level.lamps.size());
    probes_bake(out, level);
    // The lifts were not put back, so these are the travels at which the mesh was just built.
    out.lifts = lift_travels(level);
    out.lift_cells = cells_of_lifts(level);
    out.lift_lamps = lamps_at_lifts(level);
    return out;
}

}  // namespace

void sector_scene_follow(SectorScene& sector, const Game& game) {
    // Number 0 means that nothing has been made yet. The map is compared before lifts_follow runs,
    // so cells of another map are not written into this mesh.
    const bool stays = sector.number > 0 && sector.identity.map == game.visit.map &&
                       lifts_follow(sector, game.level);
    if (!stays) sector = sector_scene_make(game, sector.number + 1);
    lamps_follow(sector, game);
}

std::optional<size_t> cell_number_at(const SectorIdentity& sector, Vec3 point) {
    const size_t x = truncate_to<uint32_t>(point.x / CELL_SIZE);
    const size_t z = truncate_to<uint32_t>(point.z / CELL_SIZE);
    if (x >= sector.width || z >= sector.height) return {};
    return z * sector.width + x;
}
