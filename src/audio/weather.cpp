/*
 * Makes sandstorms, falling loads and meteors heard by comparing the game with what the ears
 * remember from the call before. Changes give single sounds: a front that approaches, a load that
 * goes or lands, a support that breaks, a meteor that strikes. Lasting things, such as wind and
 * the whistle of a meteor, are offered as loops again in each call while they last. The memories
 * are updated along the way, so that a change is heard once.
 */
#include "audio/weather.h"

#include <algorithm>

#include "audio/notes.h"
#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

constexpr uint32_t WIND_EMITTER = 0x8000001;
constexpr uint32_t GUST_EMITTER = 0x8000002;
// The low eight bits of a ring's id are added, so the whistles take 0x8000100 to 0x80001FF and
// stay clear of the two winds.
constexpr uint32_t FIRST_METEOR_EMITTER = 0x8000100;

// clang-format off
constexpr Notes WARNING{{Sound::far_gust, 1.6f, 0.62f}, {Sound::far_gust, 1.2f, 0.5f, 0.7f}};
constexpr Notes LOAD_GOES{{Sound::lock_click, 1.3f, 0.7f}, {Sound::spark, 1.4f, 0.9f, 0.02f}, {Sound::far_groan, 1.3f, 0.85f, 0.1f}};
constexpr Notes LOAD_LANDS{{Sound::boss_slam, 1.5f, 0.8f}, {Sound::debris, 1.2f, 0.9f, 0.05f}, {Sound::hit_metal, 1.3f, 0.55f, 0.02f}};
constexpr Notes SUPPORT_BREAKS{{Sound::hit_metal, 1.3f, 0.8f}, {Sound::spark, 1.2f, 0.8f, 0.02f}};
constexpr Notes LOAD_TILTS{{Sound::servo_heavy, 1, 0.5f, 0.12f}};
constexpr Notes STRIKES{{Sound::far_rock, 1.4f, 0.7f, 0.05f}, {Sound::debris, 1, 0.8f, 0.15f}};
// clang-format on

// --- Sandstorm

// 0 far off .. 1 about to arrive.
float front_closeness(const Storm& storm, Vec2 at) {
    // A negative front means that none is on its way.
    if (storm.front < 0) return 0;
    // How far the listener is ahead of the front, measured along its heading. Once the front has
    // passed this is negative and the closeness is 0, and from then on the exposure alone carries
    // the wind.
    const float way =
        dot(heading_direction(storm.heading), at - storm.centre) - storm_front_line(storm);
    return way > 0 ? nearness(way, 1380) : 0;
}

// From where the front comes, once for each that passes.
void front_heard(EarsState& ears, const Game& game, const Storm& storm) {
    // The number of the pass is remembered, not a flag, so the next front warns again without
    // anything being reset.
    if (ears.memory.storm_pass == storm.passes) return;
    ears.memory.storm_pass = storm.passes;
    // Against the heading: a front that moves towards +x is heard from 1400 units on the -x side,
    // and 200 up.
    const Vec2 way = heading_direction(storm.heading) * -1400;
    notes_emit(ears, game, ears.listener.pos + Vec3{way.x, 200, way.z}, WARNING);
}

// Wind is everywhere: it comes from no place.
void wind_offer(EarsState& ears, uint32_t emitter, Sound sound, float gain, float pitch,
                float cutoff) {
    ears_loop_offer(ears, {.gain = gain,
                           .cutoff = cutoff,
                           .reverb = 0.62f * gain,
                           .pitch = pitch,
                           .emitter = emitter,
                           .sound = sound});
}

void storm_heard(EarsState& ears, const Game& game, const Storm& storm) {
    const Vec2 at = ground(ears.listener.pos);
    const float closeness = front_closeness(storm, at);
    if (closeness > 0.05f) front_heard(ears, game, storm);
    const float exposure = storm_exposure_at(storm, at).exposure;
    const bool is_outside = world_cell_is_under_sky(game.level, world_cell_at(at));
    // An approaching front counts at most half as much as the storm itself. With a closeness of
    // 0.8 and no exposure, the wind is 0.4 outside and 0.14 under a roof, where the cutoff also
    // drops to 1400.
    const float wind = std::max(exposure, 0.5f * closeness) * (is_outside ? 1 : 0.35f);
    const float cutoff = is_outside ? 16000 : 1400;
    // Can't swallow a gust: an exposure above 0.3 makes the wind more than 0.1 even inside.
    if (wind <= 0.02f) return;
    wind_offer(ears, WIND_EMITTER, Sound::amb_wastes, 0.6f + 1.2f * wind, 0.75f + 0.25f * wind,
               cutoff);
    if (exposure <= 0.3f) return;
    // Climbs from 0 to 1 and falls back, once for about 2.7 of the clock. At full exposure the
    // gust's gain thus swings between 0.3 and 0.5.
    const float gust = fraction(0.37f * game.clock);
    wind_offer(ears, GUST_EMITTER, Sound::far_gust, 0.5f * exposure * (0.6f + 0.4f * gust),
               0.8f + 0.15f * gust, cutoff);
}

// --- Loads

void support_heard(EarsState& ears, const Game& game, const DropLoad& load, size_t support) {
    // The support breaks halfway along the hoist, while the load tilts at the hoist's end.
    const auto [top, end] = crane_hoist_pose(load, support, game.clock);
    notes_emit(ears, game, (top + end) * 0.5f, SUPPORT_BREAKS);
    notes_emit(ears, game, end, LOAD_TILTS);
}

void load_heard(EarsState& ears, const Game& game, const DropLoad& load, const LoadMemory& was) {
    using enum LoadState;
    // 149 below the load's position and 21 along its direction.
    const Vec3 hook = load.pos + Vec3{21 * load.dir.x, -149, 21 * load.dir.z};
    // Compares with the remembered state, so a load that leaves `still` for whatever other state
    // is heard to go.
    if (was.state == still && load.state != still) notes_emit(ears, game, hook, LOAD_GOES);
    if (was.state != falling && load.state == falling)
        ears_emit(ears, game, Sound::servo_heavy, hook, {.gain = 1.2f, .pitch = 0.6f});
    // The timer keeps a landing quiet that is noticed only when the load has already been down for
    // a while.
    if (was.state != down && load.state == down && load.timer < 0.5f)
        notes_emit(ears, game, at_height(ground(load.pos), load.floor + 20), LOAD_LANDS);
    // Bits that are set now and weren't before: from 0001 to 0101 leaves 0100, so support 2
    // breaks. Several may break in one call.
    for (size_t i = 0; i < load.support_hits.size(); ++i)
        if ((load.broken & ~was.broken) >> i & 1) support_heard(ears, game, load, i);
}

void loads_heard(EarsState& ears, const Game& game) {
    std::vector<LoadMemory>& loads = ears.memory.loads;
    // Stops at the shorter list, so that neither is read past its end if their lengths differ.
    for (size_t i = 0; i < std::min(loads.size(), game.level.loads.size()); ++i) {
        const DropLoad& load = game.level.loads[i];
        // The exchange stores the new state and hands over the old one, which makes the memory
        // current before the next call.
        load_heard(ears, game, load, std::exchange(loads[i], {load.state, load.broken}));
    }
}

// --- Meteors

void meteors_heard(EarsState& ears, const Game& game, const MeteorField& meteors) {
    // Ids of rings whose strike was already heard. A ring stays in the field for a while after it
    // strikes and would otherwise sound in each call.
    std::vector<uint16_t>& struck = ears.memory.meteors;
    for (const StormRing& ring : meteors.rings) {
        if (ring.time >= METEOR_WARNING) {
            if (list_has(struck, ring.id)) continue;
            struck.push_back(ring.id);
            notes_emit(ears, game, raised(ring.pos, 10), STRIKES);
        } else if (ring.time >= METEOR_WARNING - 1) {
            // From where it will strike: the rock itself is too high to be heard in time by those
            // who stand there.
            ears_loop_candidate(ears, game, FIRST_METEOR_EMITTER + (ring.id & 255),
                                Sound::shell_whistle, raised(ring.pos, 60), 1.2f,
                                0.7f + 0.5f * (ring.time - 0.8f));
        }
    }
    // Forgets rings that are gone. This keeps the list short and lets an id that is used again be
    // heard again.
    std::erase_if(struck, [&](uint16_t id) {
        return std::ranges::find(meteors.rings, id, &StormRing::id) == meteors.rings.end();
    });
}

}  // namespace

void weather_heard(EarsState& ears, const Game& game) {
    // Returns before the memories are touched, so what changes without a listener is still noticed
    // as a change once there is one.
    if (!ears.listener.valid) return;
    if (game.level.storm) storm_heard(ears, game, *game.level.storm);
    loads_heard(ears, game);
    if (game.level.meteors) meteors_heard(ears, game, *game.level.meteors);
}
