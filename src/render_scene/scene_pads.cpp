#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "render_scene/scene_dynamic.h"

// A jump pad: a dark base, and on it a plate that glows in a slow pulse.
void scene_pads(ScenePass& pass) {
    constexpr Vec3 TURN{0, PI / 4, 0};
    const auto& pads = pass.game.level.pads;
    for (size_t i = 0; i < pads.size(); ++i) {
        const Vec3 place = pads[i].pos;
        scene_draw_box(pass, place + Vec3{0, 2.5f, 0}, {30, 2.5f, 30}, TURN, 0x26282C,
                       stable_hash(std::string_view("pad"), uint64_t(i)), 45);
        const float glow = 0.75f + 0.25f * std::sin(float(i) + 3 * pass.game.clock);
        Inst& plate =
            scene_draw_box(pass, place + Vec3{0, 5.2f, 0}, {21, 0.6f, 21}, TURN, 0x305860);
        plate.tint = Vec3{0.25f, 1.1f, 1.4f} * glow;
    }
}
