/*
 * Looks for slits in the mesh of a sector from a grid of eyes and tells where they are. The level
 * gives both the mesh and the free cells where eyes stand; each eye is searched on its own, in
 * parallel. The slits found are then gathered into places, and those with the most pixels are
 * printed with a viewpoint from which to look at them.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/text.h"
#include "game/player.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "mesh_slits.h"
#include "show.h"

namespace {

// Counted along x and along z, so one cell in 16 is tried.
constexpr int CELLS_BETWEEN_EYES = 4;
constexpr size_t PLACES_TOLD = 12;

std::vector<Vec3> eyes_in(const Level& level) {
    std::vector<Vec3> eyes;
    for (int z = 0; z < int(level.height); z += CELLS_BETWEEN_EYES) {
        for (int x = 0; x < int(level.width); x += CELLS_BETWEEN_EYES) {
            // Cells that aren't free are passed over, not replaced by a neighbour, so small rooms
            // can go without an eye.
            if (!world_cell_is_free(level, {x, z})) continue;
            const Vec2 centre = cell_centre({x, z});
            eyes.push_back(at_height(centre, world_floor_at(level, {x, z}) + EYE_HEIGHT));
        }
    }
    return eyes;
}

// One slit is seen from many eyes.
struct Place {
    size_t pixels = 0;
    Slit nearest{};
};

float distance_of(const Slit& slit) {
    return length(slit.surface - slit.eye);
}

// Gathers slits by the box of 32 a side in which their surface point lies: x = 70 gives 70 / 32 =
// 2.19, box 2. Two points close together on either side of a box's edge still count as two places.
std::vector<Place> places_of(const std::vector<std::vector<Slit>>& seen) {
    std::map<std::array<int, 3>, Place> places;
    for (const auto& slits : seen) {
        for (const Slit& slit : slits) {
            const auto box = [](float value) { return floor_to<int>(value / 32); };
            Place& place = places[{box(slit.surface.x), box(slit.surface.y), box(slit.surface.z)}];
            // The first slit is taken without comparing, since nearest holds no real slit until
            // then.
            if (place.pixels++ == 0 || distance_of(slit) < distance_of(place.nearest))
                place.nearest = slit;
        }
    }
    std::vector<Place> sorted;
    for (const auto& [box, place] : places) sorted.push_back(place);
    std::ranges::sort(sorted, std::greater{}, &Place::pixels);
    return sorted;
}

int slits_show(Words words) {
    const auto sector = words.size() != 1 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    const Level level = level_build(*sector);
    const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    const std::vector<Vec3> eyes = eyes_in(level);
    // One slot for each eye, made beforehand, so the parallel calls write to separate elements and
    // need no lock.
    std::vector<std::vector<Slit>> seen(eyes.size());
    parallel_for(eyes.size(),
                 [&](size_t i) { seen[i] = mesh_slits(level, mesh.vertices, eyes[i]); });

    const std::vector<Place> places = places_of(seen);
    fmt::print("from {} places, slits at {}\n", eyes.size(), places.size());
    for (size_t i = 0; i < std::min(places.size(), PLACES_TOLD); ++i) {
        const auto& [pixels, slit] = places[i];
        // The names bind by position, so they depend on the order of the members of Slit.
        const auto& [eye, way, at] = slit;
        // The angles turn the direction back into a view, and asin needs it to have length 1:
        // (0.6, 0, 0.8) gives yaw 0.93 and pitch 0.
        fmt::print(
            "  {:.0f} {:.0f} {:.0f}: {} pixels; {:.0f} away from {:.0f} {:.0f}, yaw {:.2f} "
            "pitch {:.2f}\n",
            at.x, at.y, at.z, pixels, distance_of(slit), eye.x, eye.z, std::atan2(way.z, way.x),
            std::asin(way.y));
    }
    return 0;
}

const bool added =
    show_add({"slits", "SECTOR", "where sight goes through walls and ground", slits_show});

}  // namespace
