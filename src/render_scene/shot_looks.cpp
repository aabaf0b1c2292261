/*
 * Works out where a shot in flight is drawn, leaving its position in the game alone. shot_starts
 * pairs eyes with muzzles, and shot_place takes the first pair whose line the shot is on and
 * blends the shift away with distance.
 */
#include "render_scene/shot_looks.h"

#include "base/numbers.h"
#include "game/shots.h"
#include "levels/world.h"
#include "render_scene/drawn.h"

namespace {

constexpr float MERGED = 300;  // where a shot has found from the muzzle to its true path

const MarineAimRay* aim_ray_of(const SceneView& view, uint8_t id) {
    for (const MarineAimRay& ray : view.aim_rays)
        if (ray.id == id) return &ray;
    return nullptr;
}

}  // namespace

bool shot_waits_in_sky(const Level& level, const Projectile& shot) {
    return comes_from_sky(shot.type) &&
           !sky_shot_falls(shot, level_floor_at(level, ground(shot.pos)));
}

ShotStarts shot_starts(const Game& game, const SceneView& view,
                       const std::optional<Vec3>& own_muzzle) {
    ShotStarts out;
    // The own muzzle goes in first, so it is tried first; the loop below skips the local player.
    if (own_muzzle) out.entries[out.count++] = {view.eye, *own_muzzle};
    for (size_t i = 0; i < game.players.size() && out.count < out.entries.size(); ++i) {
        const Player& marine = game.players[i];
        const MarineAimRay* ray = aim_ray_of(view, marine.id);
        if (i == game.local_index || !marine.alive || !ray) continue;
        out.entries[out.count++] = {marine.pos, ray->origin};
    }
    return out;
}

ShotPlace shot_place(const ShotStarts& starts, const Projectile& shot) {
    const Vec3 pos = shot.pos + shot.draw_offset;
    // The tiny addition keeps a zero direction from having no length.
    const Vec3 way = unit({shot.dir.x, shot.dir.y, shot.dir.z + 1e-5f});
    if (!shot.from_marine || shot.shoulder) return {pos, way};
    for (const ShotStart& start : starts) {
        const float flown = dot(way, pos - start.eye);
        const Vec3 aside = pos - start.eye - way * flown;
        // Full up to 12 units beside the line, nothing from 28 on.
        const float on_line = clamp(1 - (length(aside) - 12) / 16, 0, 1);
        // Full up to 18 units from the eye, then fading: at 168 half of the shift is left.
        const float share = on_line * clamp(1 - (flown - 18) / MERGED, 0, 1);
        if (flown < 0 || share <= 0) continue;
        // Measured 18 units along the way, so a shot exactly on the line appears right at the
        // muzzle there.
        const Vec3 shift = start.muzzle - (start.eye + way * 18);
        // The shift shrinks by 1/300 of itself per unit flown, so the drawn way leans by that
        // much.
        return {pos + shift * share, unit(way - shift * (on_line / MERGED))};
    }
    return {pos, way};
}

float shot_roll(const Projectile& shot) {
    // One and a half turns per unit of age, starting at 0.6 radians.
    return 0.6f + TAU * 1.5f * shot.age;
}
