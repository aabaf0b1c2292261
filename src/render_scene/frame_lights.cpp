/*
 * Gathers the lights of a frame into one list: the sector's lamps, the own torch, other marines'
 * torches, meteors, one vault, then the moving lights, strongest first. Lamps take the shadow
 * slots from 0 up, the torch the next one, and the vault and large moving lights share those that
 * remain, with -1 for none. The moving lights also get only what the frame's budget leaves. Lamps
 * and torch must be pushed first, as their slots equal their places in the list.
 */
#include "render_scene/frame_lights.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "base/numbers.h"
#include "game/ending.h"
#include "game/game.h"
#include "game/hazards.h"
#include "game/vaults.h"
#include "render_scene/lamps_now.h"
#include "scene/scene_lights.h"

namespace {

constexpr size_t LIGHT_BUDGET = 160;  // of a frame; only the sector's own lamps may exceed it
constexpr float ALL_ROUND = -2;

Vec4 aimed(Vec3 direction, float cone) {
    return {direction.x, direction.y, direction.z, cone};
}

Vec4 all_round() {
    return {0, -1, 0, ALL_ROUND};
}

float ground_distance(Vec3 a, Vec3 b) {
    return length(ground(a - b));
}

// --- The sector's lamps ---

Light lamp_light(const Game& game, size_t index) {
    const Lamp& lamp = game.level.lamps[index];
    const float strength = LAMP_STRENGTH * light_brightness(game, index);
    const Vec3 colour = lamp_colour(lamp), tint = light_tint(game, index);
    return {
        .pos = lamp_source(game.level, lamp),
        .radius = LAMP_REACH * lamp.range,
        .col = {strength * tint.x * colour.x, strength * tint.y * colour.y,
                strength * tint.z * colour.z},
        .slot = float(index),
        .aim = lamp.beam == LampBeam::all_round ? all_round()
                                                : aimed(light_direction(game, index), lamp.cone)
    };
}

// --- Torches ---

Light own_torch(const Game& game, const SceneView& view, float slot) {
    const Player* marine = local_marine(game);
    // The torch is returned even when it is out, with a black colour, so its slot and its place
    // after the lamps stay taken.
    const bool lit = marine && marine->alive && view.own_eyes;
    return {.pos = view.eye + 5 * view.forward - 11 * view.up - 9 * view.right,
            .radius = 760,
            .col = lit ? Vec3(2.6f, 2.35f, 1.95f) : Vec3(),
            .slot = slot};
}

void other_torches_push(const Game& game, const SceneView& view, std::vector<Light>& out) {
    // In the end the camera stands before the marines, and the own one is among them.
    const bool own_too = ending_is_shown(game);
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        const bool shown = i != game.local_index || own_too;
        if (!shown || !marine.alive || marine.state != IN_PLAY) continue;
        const MarineAimRay ray = marine_aim(view.aim_rays, marine);
        out.push_back({
            .pos = ray.origin + 4 * ray.direction,
            .radius = 700,
            .col = {2.2f, 2.0f, 1.66f},
            .aim = aimed(ray.direction, 0.82f)
        });
    }
}

// --- Meteors and vaults ---

std::optional<Light> meteor_light(const StormRing& ring, float clock) {
    if (ring.time < 0.8f) return {};
    if (ring.time <= METEOR_WARNING) {
        return Light{
            .pos = meteor_rock(ring), .radius = 520 * ring.size, .col = {3.2f, 1.3f, 0.4f}
        };
    }
    // The fire fades evenly once the warning is over: 3 seconds later half is left.
    const float left = 1 - (ring.time - METEOR_WARNING) / 6;
    // Swings between 0.6 and 1; the id shifts the phase so that several rings do not flicker in
    // step.
    const float flicker = 0.8f + 0.2f * std::sin(23 * clock + float(ring.id));
    return Light{
        .pos = raised(ring.pos, 30),
        .radius = 300 * ring.size,
        .col = {2.6f * left * flicker, left * flicker, 0.25f * left}
    };
}

void meteor_lights_push(const Game& game, Vec3 eye, std::vector<Light>& out) {
    if (!game.level.meteors) return;
    std::vector<std::pair<float, Light>> near;
    for (const StormRing& ring : game.level.meteors->rings) {
        const auto light = meteor_light(ring, game.clock);
        if (!light) continue;
        const float distance = ground_distance(light->pos, eye);
        if (distance < 2600) near.emplace_back(distance, *light);
    }
    // Sorted by distance alone, so the 5 nearest are kept; rings equally far keep the order of the
    // level.
    std::ranges::stable_sort(near, {}, &std::pair<float, Light>::first);
    for (size_t i = 0; i < std::min<size_t>(near.size(), 5); ++i) out.push_back(near[i].second);
}

// The nearest open vault lights the floor before it.
std::optional<Light> vault_light(const Level& level, Vec3 eye, float slot) {
    const Vault* nearest = nullptr;
    int best = 0;  // eighths of a unit
    for (const Vault& vault : level.vaults) {
        if (vault_openness(vault) <= 0) continue;
        // Whole eighths, cut off: 100.01 and 100.05 units both give 800, and on such a tie the
        // earlier vault stays.
        const int distance = truncate_to<int>(8 * ground_distance(at_height(vault.pos, 0), eye));
        if (nearest && distance >= best) continue;
        nearest = &vault;
        best = distance;
    }
    if (!nearest) return {};
    const float ceiling = ceiling_above(level, ground(nearest->pos));
    // It hangs 8 below the ceiling or below a point 300 over the vault, whichever is lower: with
    // the vault at 0, a ceiling of 200 gives 192 and one of 400 gives 292.
    return Light{
        .pos = {nearest->pos.x, std::min(ceiling, nearest->pos.y + 300) - 8, nearest->pos.z},
        .radius = 640,
        .col = 16 * vault_openness(*nearest) * Vec3(1, 0.97f, 0.9f),
        .slot = slot,
        .aim = Vec4(0, -1, 0, 0.88f)
    };
}

// --- What else shines: shots, flashes, crystals ---

float canvas_light_weight(const CanvasLight& light) {
    // Size counts as well as brightness: a radius of 100 with colour (1, 1, 1) weighs 300, more
    // than 200 with (1, 0, 0).
    return light.radius * (light.colour.x + light.colour.y + light.colour.z);
}

// Wholly beyond 75 degrees to the side of the view.
bool is_out_of_view(const CanvasLight& light, const SceneView& view) {
    const Vec3 to = light.pos - view.eye;
    const float distance = length(to);
    // An eye inside the light counts as seeing it. This also keeps the asin below within its range
    // and the divisions away from 0.
    if (distance <= light.radius) return false;
    const float angle = std::acos(clamp(dot(to, view.forward) / distance, -1, 1));
    // The edge of the light counts, not its centre. Straight to the side at 200 units, a radius of
    // 100 gives 90 - 30 = 60 degrees and is kept; 50 gives about 75.5 and is dropped.
    return angle - std::asin(light.radius / distance) >= 1.30899692f;
}

// Large ones throw shadows while slots from `slot` to `last` are free.
void moving_lights_push(std::span<const CanvasLight> shining, const SceneView& view, size_t budget,
                        float slot, float last, std::vector<Light>& out) {
    std::vector<const CanvasLight*> candidates;
    for (const CanvasLight& light : shining) candidates.push_back(&light);
    std::ranges::stable_sort(candidates, std::greater{},
                             [](const CanvasLight* light) { return canvas_light_weight(*light); });
    for (const CanvasLight* light : candidates) {
        if (budget == 0) return;
        if (is_out_of_view(*light, view)) continue;
        --budget;
        const Vec3 pos = light->pos;
        const bool at_eye = ground_distance(pos, view.eye) < 40;
        // A large light at the eye is left out, and a small one there shines without shadows.
        if (at_eye && light->radius > 400) continue;
        const bool shadowed = !at_eye && light->radius >= 160 && slot <= last;
        out.push_back({.pos = pos,
                       .radius = light->radius,
                       .col = 2.6f * light->colour,
                       .slot = shadowed ? slot : -1});
        if (shadowed) slot += 1;
    }
}

}  // namespace

std::vector<Light> frame_lights(const Game& game, const SceneView& view,
                                std::span<const CanvasLight> moving, size_t shadowed) {
    std::vector<Light> lights;
    const size_t lamps = game.level.lamps.size();
    for (size_t i = 0; i < lamps; ++i) lights.push_back(lamp_light(game, i));
    lights.push_back(own_torch(game, view, float(lamps)));
    other_torches_push(game, view, lights);
    meteor_lights_push(game, view.eye, lights);
    // One more is held back for the vault, which is added later: with 100 lights so far, 59 are
    // left for the moving ones.
    const size_t taken = lights.size() + 1;
    // Unsigned, so without the test a sector full of lamps would wrap to a huge budget.
    const size_t budget = LIGHT_BUDGET > taken ? LIGHT_BUDGET - taken : 0;
    // With 10 lamps and 2 shadowed, the torch has slot 10 and slots 11 and 12 are free; an open
    // vault takes 11 and leaves 12 to a moving light.
    const float last = float(lamps + shadowed);
    float slot = float(lamps + 1);  // the next one after lamps and torch
    if (const auto vault = vault_light(game.level, view.eye, slot <= last ? slot : -1)) {
        lights.push_back(*vault);
        slot += 1;
    }
    moving_lights_push(moving, view, budget, slot, last, lights);
    return lights;
}
