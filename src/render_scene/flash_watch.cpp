/*
 * Turns changes between two frames into short flashes: a machine that died, a plate or zone newly
 * lost, or a fresh hit. flash_watch_step compares the machines with what the watch remembers,
 * keeps the strongest event and starts a flash unless the last one is too recent.
 * flash_watch_level only reads that start and strength, so the step must come first in a frame.
 */
#include "render_scene/flash_watch.h"

#include <algorithm>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "game/game.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"

namespace {

// How much of the picture is two-toned. One must see the fight through all but the fall of a boss.
constexpr float BOSS_FALLS = 1;
constexpr float MACHINE_FALLS = 0.3f;
constexpr float PART_LOST = 0.22f;
constexpr float BLOW = 0.11f, HARDEST_BLOW = 0.26f;
constexpr float LEAST = 0.06f;  // what is weaker does not flash

float death_weight(MachineKind kind) {
    return is_boss_kind(kind) ? BOSS_FALLS : MACHINE_FALLS;
}

float nearness(Vec3 point, Vec3 eye) {
    // Full up to 240 units from the eye, half at 640, nothing from 1040 on.
    return clamp(1.3f - length(point - eye) / 800, 0, 1);
}

// Of what happened to the machine since the last frame.
float machine_flash(FlashWatch& watch, const Machine& machine) {
    const uint32_t damage = uint32_t(machine.parts.plates_lost) << 8 | machine.parts.broken_zones;
    const auto [entry, is_new] = watch.machines.try_emplace(machine.id);
    const FlashWatch::Seen before = entry->second;
    entry->second = {machine.alive, damage};
    if (is_new || !before.alive) return 0;
    if (!machine.alive) return death_weight(machine.kind);
    return damage & ~before.damage ? PART_LOST : 0;
}

bool is_seen(const SceneView& view, const Game& game, const Machine& machine) {
    return near_visible_cell(view.visibility, game.level, ground(machine.pos)) &&
           world_line_of_sight(game.level, view.eye, machine_aim_point(machine));
}

}  // namespace

void flash_watch_step(FlashWatch& watch, const Game& game, const SceneView& view, float pause) {
    const float seconds = game.clock - watch.clock;
    // A clock that ran back or jumped by more than a second makes the machines new again, so what
    // befell them in between does not flash.
    if (sector_is_new(watch.sector, game) || !(seconds >= 0 && seconds <= 1))
        watch = {.sector = game.visit.entry};
    watch.clock = game.clock;
    float strongest = 0;
    for (const Machine& machine : game.machines) {
        // The machine is compared before the sight test, so a loss out of sight is noted and
        // cannot flash later.
        const float weight = machine.id ? machine_flash(watch, machine) : 0;
        if (weight > 0 && is_seen(view, game, machine))
            strongest = std::max(strongest, weight * nearness(machine.pos, view.eye));
    }
    for (const MachineHitMark& hit : game.machine_hits) {
        if (hit.age > 1.01f * seconds) continue;
        const float weight = mix(BLOW, HARDEST_BLOW, hit.strength);
        strongest = std::max(strongest, weight * nearness(hit.point, view.eye));
    }
    // An event that falls within the pause is dropped, not put off.
    if (strongest <= LEAST || game.clock - watch.start < pause) return;
    watch.start = game.clock;
    watch.strength = strongest;
}

float flash_watch_level(const FlashWatch& watch, float clock) {
    const float age = clock - watch.start;
    // Strength 1 shows in full for 0.063 seconds, then at half until 0.09.
    const float length = 0.045f * (1 + watch.strength);
    if (age < 0 || age >= length) return 0;
    return std::max(watch.strength, 0.15f) * (age < 0.7f * length ? 1 : 0.5f);
}
