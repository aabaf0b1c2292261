/*
 * Works out how a sound at a place reaches the listener and files it as a one-shot or as a
 * candidate for a loop. Both kinds take a way through the level, from which position, gain, cutoff
 * and reverb follow; the listener's own sounds skip all that. One-shots look for their way each
 * time, loops keep theirs in a cache for some ticks. The listener of the tick must be set before,
 * as placed sounds are dropped without a valid one.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "audio/ears.h"
#include "audio/space.h"
#include "base/numbers.h"
#include "base/random.h"
#include "base/tables.h"

namespace {

constexpr float FAR_SHOT_RANGE = SOUND_TABLE[size_t(Sound::shot_far)].range;
// About -48 dB. It also keeps a gain of 0 away from the logarithm in the score.
constexpr float LEAST_LOOP_GAIN = 0.004f;
constexpr uint32_t PATH_LIFE = 8;  // ticks for which a loop keeps its way

const SoundSpec& spec_of(Sound sound) {
    return SOUND_TABLE[size_t(sound)];
}

// What is left of a sound of gain 1 that takes that way; nothing beyond its range.
std::optional<HeardSound> sound_arrives(const SoundPath& path, Sound sound,
                                        const Listener& listener, Vec3 source) {
    // This distance belongs to the way, not to the straight line that the callers have checked, so
    // the range is tested again.
    const auto [pos, distance] = path_virtual_source(path, listener, source);
    const float range = spec_of(sound).range;
    if (distance >= range) return {};
    const float near = 0.14f * range + 40;  // full strength up to here
    // With a range of 1000, near is 180. At a distance of 590 fade is 0.5 and spread 0.31, so the
    // gain is 0.75 * 0.31 = 0.23 and the cutoff about 7080, both before the path has its say. The
    // max keeps the divisor at 1 or more for short ranges, where near reaches or passes the range.
    const float fade = clamp((distance - near) / std::max(range - near, 1.0f), 0, 1);
    const float spread = near / std::max(distance, near);
    return HeardSound{
        .placed = true,
        .pos = pos,
        .gain = (1 - fade * fade) * spread * path.gain,
        .cutoff = std::min(22400 * std::pow(0.1f, fade), path.cutoff),
        .reverb = 0.55f * std::sqrt(path.gain) * (1 - fade * fade * fade) * std::pow(spread, 0.4f),
        .sound = sound,
    };
}

void one_shot_push(EarsState& ears, HeardSound heard, const Playing& how, float gain) {
    heard.gain *= gain;
    heard.reverb *= gain;
    heard.pitch = how.pitch;
    heard.delay = how.delay;
    ears.one_shots.push_back(heard);
}

// How much of a loud weapon is heard as a rumble in the distance, 0..1.
float rumble_share(const SoundSpec& spec, float distance) {
    const bool is_weapon = spec.category == SoundCategory::own_weapon ||
                           spec.category == SoundCategory::machine_weapon;
    // 0 up to a distance of 650, 0.5 at 1100 and 1 from 1550 on.
    return is_weapon && spec.range >= 1300 ? clamp((distance - 650) / 900, 0, 1) : 0;
}

// The ways of loops are looked for in turn, not all in the same tick.
const SoundPath& loop_path(EarsState& ears, const Game& game, uint32_t emitter, Vec3 source) {
    auto known = std::ranges::find(ears.path_cache, emitter, &CachedPath::emitter);
    // Emitter 17 has its turn one tick before emitter 16. Between turns the old way serves, though
    // source and listener are taken as they are now.
    if (known != ears.path_cache.end() && (ears.tick + emitter) % PATH_LIFE != 0)
        return known->path;
    const SoundPath path = sound_path_find(ears.field, game, ears.listener, source, ears.tick);
    if (known == ears.path_cache.end()) known = ears.path_cache.insert(known, CachedPath{});
    *known = {path, emitter, ears.tick};
    // A reference into the cache: use it up before another search adds an entry.
    return known->path;
}

struct PickupSound {
    PickupKind kind;
    Sound sound;
    float pitch;
};
// The kind is the index, so the rows keep the order of PickupKind. The map shares the fuse's
// sound, about four semitones higher.
constexpr auto PICKUP_SOUNDS = std::to_array<PickupSound>({
    {PickupKind::health,  Sound::pick_health,  1    },
    {PickupKind::armour,  Sound::pick_armor,   1    },
    {PickupKind::shells,  Sound::pick_shells,  1    },
    {PickupKind::nails,   Sound::pick_nails,   1    },
    {PickupKind::rockets, Sound::pick_rockets, 1    },
    {PickupKind::cells,   Sound::pick_cells,   1    },
    {PickupKind::fuse,    Sound::pick_fuse,    1    },
    {PickupKind::slugs,   Sound::pick_slugs,   1    },
    {PickupKind::map,     Sound::pick_fuse,    1.26f},
});
static_assert(table_is_complete(PICKUP_SOUNDS, &PickupSound::kind));

}  // namespace

void ears_emit(EarsState& ears, const Game& game, Sound sound, Vec3 source, Playing how) {
    if (!ears.listener.valid) return;
    const SoundSpec& spec = spec_of(sound);
    const float distance = length(source - ears.listener.pos);
    const float rumble = rumble_share(spec, distance);
    // A loud weapon beyond its own range may still be heard as a rumble, so the wider range
    // decides. What fails here costs no search for a way.
    if (distance >= (rumble > 0 ? std::max(spec.range, FAR_SHOT_RANGE) : spec.range)) return;

    const SoundPath path = sound_path_find(ears.field, game, ears.listener, source, ears.tick);
    if (distance < spec.range)
        if (const auto heard = sound_arrives(path, sound, ears.listener, source))
            one_shot_push(ears, *heard, how, how.gain);
    if (rumble == 0) return;
    if (const auto heard = sound_arrives(path, Sound::shot_far, ears.listener, source))
        one_shot_push(ears, *heard, how, how.gain * rumble);
}

void ears_emit_own(EarsState& ears, Sound sound, Playing how) {
    ears.one_shots.push_back({
        .gain = how.gain,
        .reverb = how.reverb,
        .pitch = how.pitch,
        .delay = how.delay,
        .sound = sound,
    });
}

void ears_loop_candidate(EarsState& ears, const Game& game, uint32_t emitter, Sound sound,
                         Vec3 source, float gain, float pitch) {
    if (!ears.listener.valid) return;
    if (length(source - ears.listener.pos) > spec_of(sound).range) return;
    const SoundPath& path = loop_path(ears, game, emitter, source);
    auto heard = sound_arrives(path, sound, ears.listener, source);
    if (!heard) return;
    heard->gain *= gain;
    heard->reverb *= gain;
    heard->pitch = pitch;
    heard->emitter = emitter;
    ears_loop_offer(ears, *heard);
}

void ears_loop_offer(EarsState& ears, const HeardSound& loop) {
    if (loop.gain < LEAST_LOOP_GAIN) return;
    const SoundSpec& spec = spec_of(loop.sound);
    // One step of priority counts as much as 7 dB, so it outweighs a gain half as large, which
    // costs 6 dB.
    const float score = 7 * float(spec.priority) + spec.gain + 20 * std::log10(loop.gain);
    ears.candidates.push_back({score, loop});
}

void ears_pickup_sound(EarsState& ears, const Game& game, PickupKind kind, Vec3 source) {
    if (!ears.listener.valid) return;
    const auto [_, sound, pitch] = PICKUP_SOUNDS[size_t(kind)];
    // Who took it is not passed in: within 60 units of the listener it counts as the listener's
    // own.
    const bool is_own = length(ground(source - ears.listener.pos)) < 60;
    if (is_own) return ears_emit_own(ears, sound, {.pitch = pitch});
    ears_emit(ears, game, sound, source, {.gain = 0.8f, .pitch = pitch});
}

float ears_random(EarsState& ears) {
    // A generator that stands at 0 gets a fixed seed before its number is drawn.
    if (ears.rng == 0) ears.rng = 5262917;
    return random_unit(ears.rng);
}
