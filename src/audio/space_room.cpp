/*
 * Estimates the acoustics of the place where the listener stands from eight level rays.
 * `room_step` renews one ray a tick and keeps the hits in EarsState; every few ticks
 * `room_estimate` makes a Room of them. Each hit becomes one early echo, and all together outline
 * a room whose volume and surfaces give the decay, size, damping and loudness of the reverb.
 * Lengths are in units of the game and become metres only for the reverb formulas.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "audio/place.h"
#include "audio/space.h"
#include "base/numbers.h"
#include "base/tables.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

constexpr uint32_t ROOM_LIFE = 6;            // ticks
constexpr float METRES = 0.038f;             // in a unit
constexpr float SOUND_SPEED = 343 / METRES;  // units a second
constexpr float PROBE_REACH = 3000;

// What a surface does to an echo.
struct SurfaceSound {
    Surface surface;
    float cutoff;      // Hz
    float absorption;  // 0..1
};
// `sound_of` takes the value of the enum as the index, so the rows must stand in the order of
// Surface.
constexpr auto SURFACE_SOUNDS = std::to_array<SurfaceSound>({
    {Surface::plate,    8200, 0.085f},
    {Surface::grate,    8800, 0.12f },
    {Surface::concrete, 4800, 0.13f },
    {Surface::rock,     2500, 0.19f },
    {Surface::dirt,     1700, 0.5f  },
    {Surface::none,     3000, 1     },
});
static_assert(table_is_complete(SURFACE_SOUNDS, &SurfaceSound::surface));

// The open sky sends nothing back, so it swallows all.
constexpr SurfaceSound OPEN_CEILING{Surface::none, 2500, 1};

const SurfaceSound& sound_of(Surface surface) {
    return SURFACE_SOUNDS[size_t(surface)];
}

Surface wall_met(const Level& level, Cell cell) {
    const bool is_door =
        world_has_cell(level, cell) && level.kind[world_index(level, cell)] == CellKind::door;
    return is_door ? Surface::plate : wall_surface(level, cell);
}

Vec2 probe_direction(size_t probe) {
    // The directions are fixed in the world and do not turn with the listener, so older hits stay
    // valid when it looks around.
    return heading_direction(float(probe) * TAU / 8);
}

// One ray a tick, from the chest, to the next of eight sides.
void probe_next(EarsState& ears, const Level& level) {
    const size_t probe = ears.next_probe;
    ears.next_probe = (probe + 1) % ears.probes.size();
    const Vec2 way = probe_direction(probe);
    const Vec3 start = raised(ears.listener.pos, -8);
    const float distance = world_ray_march(level, start, at_height(way, 0), PROBE_REACH).distance;
    // A point 8 units behind the hit lies in the cell of the wall, not in the open one before it.
    const Cell wall = world_cell_at(ground(start) + way * (distance + 8));
    const bool is_hit = distance < PROBE_REACH - 8;
    ears.probes[probe] = {distance, is_hit ? wall_met(level, wall) : Surface::none};
}

RoomTap echo_of(const ProbeHit& wall, float side, bool under_sky) {
    if (wall.surface == Surface::none) return {};
    const SurfaceSound& surface = sound_of(wall.surface);
    // There and back. Concrete at 300 units gives a way of 600: a delay of 0.066 s, a tap gain of
    // 0.087 and a cutoff of 3600 Hz.
    const float way = 2 * wall.distance;
    float gain = 150 * (1 - surface.absorption) / (150 + way);
    // Under the sky far walls get more than their share, up to a limit, so that a distant echo can
    // be heard.
    if (under_sky && wall.distance > 420) gain = std::min(2.2f * gain, 0.24f);
    return {
        .delay = way / SOUND_SPEED,
        .gain = 0.5f * gain,
        .pan = side * std::min(wall.distance / 260, 1.0f),
        .cutoff = surface.cutoff / (1 + way / 1800),
    };
}

// A room of eight walls, in units of the game.
struct RoomShape {
    float volume = 0;
    float surface = 0;
    float absorption = 0;  // surface that swallows all
    float cutoff = 0;      // sum over the surface
};

void surface_add(RoomShape& room, float area, const SurfaceSound& surface) {
    room.surface += area;
    room.absorption += area * surface.absorption;
    room.cutoff += area * surface.cutoff;
}

RoomShape room_measure(const std::array<ProbeHit, 8>& probes, float height,
                       const SurfaceSound& floor, const SurfaceSound& ceiling) {
    constexpr float HALF_ROOT = 0.70710677f;  // sine and cosine of the angle between two rays
    RoomShape room;
    for (size_t i = 0; i < probes.size(); ++i) {
        // A ray that met nothing would otherwise make the room huge.
        const float a = std::min(probes[i].distance, 1500.0f);
        const float b = std::min(probes[(i + 1) % probes.size()].distance, 1500.0f);
        // The wall between two neighbouring rays, by the law of cosines. Two rays of 100 units
        // give a chord of 76.5 and a triangle of about 3536. The bound at zero keeps rounding from
        // a root of a negative number.
        const float chord = std::sqrt(std::max(a * a + b * b - 2 * a * b * HALF_ROOT, 0.0f));
        const float triangle = 0.5f * a * b * HALF_ROOT;
        surface_add(room, chord * height, sound_of(probes[i].surface));
        surface_add(room, triangle, floor);
        surface_add(room, triangle, ceiling);
        room.volume += triangle * height;
    }
    return room;
}

Room room_estimate(const EarsState& ears, const Level& level) {
    const Cell cell = world_cell_at(ground(ears.listener.pos));
    const bool under_sky = world_cell_is_under_sky(level, cell);
    const float height = world_ceiling_at(level, cell) - world_floor_at(level, cell);
    const RoomShape shape = room_measure(
        ears.probes, clamp(height, 64, under_sky ? 300 : 700), sound_of(floor_surface(level, cell)),
        under_sky ? OPEN_CEILING : sound_of(wall_surface(level, cell)));

    Room room{.valid = true};
    for (size_t i = 0; i < room.taps.size(); ++i) {
        const float side = dot(probe_direction(i), ears.listener.right);
        room.taps[i] = echo_of(ears.probes[i], side, under_sky);
    }
    // Sabine's formula, with what the air swallows.
    const float volume = shape.volume * METRES * METRES * METRES;
    const float absorption = shape.absorption * METRES * METRES;
    // The share of the volume stands for the air, so large halls do not ring without end.
    const float ring = 0.161f * volume / std::max(absorption + 0.012f * volume, 0.1f);
    const float surface = std::max(shape.surface, 1.0f);
    room.decay = clamp(under_sky ? 0.35f : std::pow(ring, 0.8f), 0.18f, 2.6f);
    // Four volumes over the surface is the mean way between two walls; divided by the speed of
    // sound it gives seconds, from which `reverb_build` derives its delays.
    room.late_size = 4 * shape.volume / surface / SOUND_SPEED;
    room.damping = shape.cutoff / surface;
    // Up to about 185 square metres of absorption the gain stays at 0.5, then it falls and reaches
    // 0.28 at about 590.
    room.late_gain = clamp(3.4f * std::sqrt(4 / std::max(absorption, 4.0f)), 0.28f, 0.5f);
    // After the clamp on purpose of the result: outdoors the gain lies below its lower limit,
    // between 0.06 and 0.11.
    if (under_sky) room.late_gain *= 0.22f;
    return room;
}

}  // namespace

void room_step(EarsState& ears, const Game& game) {
    if (!ears.listener.valid) return;
    // The first time it goes on until the index is back at 0, so the first estimate has hits from
    // all sides. After that it casts one ray for each call.
    do probe_next(ears, game.level);
    while (!ears.all_probed && ears.next_probe != 0);
    ears.all_probed = true;
    if (!ears.room.valid || ears.tick % ROOM_LIFE == 0) ears.room = room_estimate(ears, game.level);
}
