#include <cmath>

#include "levels/world.h"
#include "render_scene/sprites_build.h"

namespace {

struct ExitLook {
    float size;
    float lift;
    float light;
    uint8_t mark;
};

// Shrinks before somebody who fights in front of it.
ExitLook shut_look(const SceneView& view, Vec3 place) {
    return {35 * near_fade(view, place, 100), -10, 0.04f, MARK_SOFT};
}

// Grows, bobs and burns.
ExitLook open_look(float clock) {
    return {46, 4 * std::sin(2.2f * clock), 1.6f, MARK_FULL};
}

}  // namespace

// A sign over the way out, faint until the boss has fallen. It turns to the eye but stays upright.
void drawn_exit(SpritePass& pass) {
    const Level& level = pass.game.level;
    if (!level.exit) return;
    SpriteBuilder& out = pass.out;
    const bool is_open = pass.game.boss_down;
    const Vec3 place{level.exit->x, level_floor_at(level, ground(*level.exit)) + 52, level.exit->z};
    const ExitLook look = is_open ? open_look(pass.game.clock) : shut_look(out.view, place);
    sprite_quad_push(out.icons, place + Vec3{0, look.lift, 0}, out.view.right * look.size,
                     {0, look.size, 0}, {1, 1, 1, look.light},
                     sprite_kind(SpriteShape::picture, look.mark, EXIT_PICTURE));
    if (is_open) glow_push(out, place, 74, {0.42f, 0.62f, 1}, 0.8f, MARK_FULL);
}
