#include <cmath>

#include "render_scene/sprites_build.h"

// Light that rises from jump pads in a slow pulse, so that they are found from afar.

namespace {

constexpr Vec3 COLOUR{0.3f, 0.85f, 1};

// As wide at its upper end as a shaft of light that falls from there would be.
void pad_cone_push(SpriteBuilder& out, Vec3 pad, float pulse) {
    constexpr float HALF_HEIGHT = 45, HALF_WIDTH = 32.665638f;
    const Vec3 middle = raised(pad, 6 + HALF_HEIGHT);
    const Vec3 across = unit(cross({0, 1, 0}, middle - out.view.eye)) * HALF_WIDTH;
    sprite_quad_push(out.glows, middle, across, {0, -HALF_HEIGHT, 0}, lit(COLOUR, 0.35f * pulse),
                     sprite_kind(SpriteShape::shaft));
}

}  // namespace

void drawn_pads(SpritePass& pass) {
    const auto& pads = pass.game.level.pads;
    for (size_t i = 0; i < pads.size(); ++i) {
        const float pulse = 0.7f + 0.3f * std::sin(3 * pass.game.clock + float(i));
        glow_push(pass.out, raised(pads[i].pos, 8), 26, COLOUR, 0.7f * pulse, MARK_FULL);
        pad_cone_push(pass.out, pads[i].pos, pulse);
    }
}
