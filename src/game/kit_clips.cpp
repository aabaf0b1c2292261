/*
 * Reports the timed events in the idle clips of the sector's kits as the game clock passes them,
 * each with its point in the world. The caller's cache holds one entry per kit, in the order of
 * the level's list, and the clock of the last call. A call in a new sector only refills the cache;
 * later ones look for events between the two clock readings.
 */
#include "game/kit_clips.h"

#include <algorithm>
#include <cmath>

#include "rigs/anim.h"

namespace {

constexpr float LONGEST_STEP = 0.5f;

// Without a rig when nothing ever happens in the clip.
KitClip clip_of(const Kit& kit, std::span<const NamedRig> rigs) {
    // The cache keeps this pointer, so the rig must stay in place until the next lookup.
    const Rig* rig = rig_find_loaded(rigs, kit.name);
    if (!rig) return {};
    const auto idle = std::ranges::find(rig->clips, "idle", &RigClip::name);
    if (idle == rig->clips.end() || idle->events.empty()) return {};
    return {rig, size_t(idle - rig->clips.begin())};
}

void clips_find(KitClipCache& cache, const Game& game) {
    cache.clips.clear();
    for (const Kit& kit : game.level.kits) cache.clips.push_back(clip_of(kit, game.rigs));
    cache.clock = game.clock;
}

// "spark:torch" happens at the part "torch".
struct EventName {
    std::string_view name{};
    std::string_view part = "chassis";
};
EventName event_name(std::string_view text) {
    const size_t colon = text.find(':');
    if (colon == std::string_view::npos) return {text};
    return {text.substr(0, colon), text.substr(colon + 1)};
}

// Poses the rig at the event's own time, not at the current clock. A part that the rig lacks gives
// the position of the kit itself.
Vec3 event_point(const Kit& kit, const Rig& rig, size_t clip, float time, std::string_view name) {
    const auto part = rig_part(rig, name);
    const ClipLayer layer{.clip = clip, .time = time};
    const Vec3 p = part ? rig_part_model_point(rig, {&layer, 1}, {}, *part) : Vec3{};
    const float s = std::sin(kit.yaw), c = std::cos(kit.yaw);
    return kit.pos + Vec3{p.x * c - p.z * s, p.y, p.z * c + p.x * s} * kit.scale;
}

// Was the moment passed on the way from a to b? The clip may have begun anew meanwhile.
bool is_passed(float moment, float a, float b) {
    // In a clip of 2 seconds, a step from 1.9 to 0.1 passes both 1.95 and 0.05. The start is left
    // out and the end counts, so a moment on the border of two steps is reported once.
    return a <= b ? moment > a && moment <= b : moment > a || moment <= b;
}

}  // namespace

float kit_clip_shift(size_t kit) {
    return std::fmod(0.618034f * float(kit), 1.0f);  // the golden ratio spreads them evenly
}

void prop_clip_events_near(std::vector<ClipEvent>& out, KitClipCache& cache, const Game& game,
                           Vec2 centre, float radius) {
    out.clear();
    if (sector_is_new(cache.sector, game)) return clips_find(cache, game);
    const float before = cache.clock, step = game.clock - before;
    // Stored before the step is tested, so that after a jump the next call measures from the new
    // time.
    cache.clock = game.clock;
    if (!(step > 0 && step < LONGEST_STEP)) return;
    for (size_t i = 0; i < cache.clips.size(); ++i) {
        const auto [rig, number] = cache.clips[i];
        const Kit& kit = game.level.kits[i];
        if (!rig || length(ground(kit.pos) - centre) > rig->radius * kit.scale + radius) continue;
        const RigClip& clip = rig->clips[number];
        const float round = std::max(clip_length(clip), 0.001f);
        const float shift = kit_clip_shift(i) * round;
        const float a = std::fmod(before + shift, round), b = std::fmod(game.clock + shift, round);
        for (const RigEvent& event : clip.events) {
            if (!is_passed(event.time, a, b)) continue;
            const auto [name, part] = event_name(event.name);
            out.push_back({name, i, event_point(kit, *rig, number, event.time, part)});
        }
    }
}
