/*
 * Raises dust from the ground under heavy feet. dust_circle only gathers requests, each with its
 * floor height and light; fx_dust later turns one request into a ring of puffs, whose number,
 * speed, size, colour and life follow from its strength and light.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/particles.h"

namespace {

constexpr uint8_t FIRST_ROCK = 7;  // styles from here on are lighter ground

}  // namespace

float sky_exposure_at(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    // Comes first because `style` below is indexed by the cell.
    if (!world_has_cell(level, cell)) return 0.16f;
    if (world_cell_is_open(level, cell) && world_cell_is_under_sky(level, cell)) return 1;
    return level.style[world_index(level, cell)] >= FIRST_ROCK ? 0.4f : 0.16f;
}

void dust_circle(std::vector<DustRequest>& out, const Level& level, Vec2 centre, float radius,
                 int count, float strength, float turn) {
    for (int i = 0; i < count; ++i) {
        const float angle = turn + TAU * float(i) / float(count);
        const Vec2 at = centre + Vec2{std::cos(angle), std::sin(angle)} * radius;
        // Lifts both indoor values, 0.16 and 0.4, to 0.45, so these requests carry either 0.45 or
        // 1.
        const float light = std::max(sky_exposure_at(level, at), 0.45f);
        out.push_back({at_height(at, level_floor_at(level, at)), strength, light});
    }
}

void fx_dust(FxState& state, const DustRequest& request) {
    const float light = request.light, strength = clamp(request.strength, 0.5f, 5);
    // Drives the colour alone: 0 up to a light of 0.3, about 0.21 at 0.45, 1 under the open sky.
    const float sun = clamp((light - 0.3f) / 0.7f, 0, 1);
    // Under the open sky strength 1 gives 5.7, so 6 puffs, and strength 5 gives 21; at light 0.45
    // strength 1 gives 3.
    const int puffs = round_to<int>((1.15f * light + 0.35f) * (2.6f * strength + 1.2f));
    for (int i = 0; i < puffs; ++i) {
        const float angle = TAU * (float(i) + 0.8f * fx_draw(state)) / float(puffs);
        const Vec3 way{std::cos(angle), 0, std::sin(angle)};
        // Falls as strength grows, while size and life rise: heavy steps make slow, large clouds
        // that linger.
        const float speed =
            (0.5f + 0.8f * fx_draw(state)) * 74 / std::pow(strength, 0.35f) * (0.5f * light + 0.6f);
        const float rise =
            (0.5f + fx_draw(state)) * (5 * std::sqrt(strength) + 5) * (0.7f * light + 0.5f);
        const float size =
            (0.7f + 0.6f * fx_draw(state)) * (1.5f * strength + 0.9f) * (0.5f * light + 0.65f);
        const Vec3 off = way * (2.2f * strength + 2) + Vec3{0, 0.6f * size, 0};
        state.particles.push_back({
            .kind = FxKind::dust,
            .opacity = std::min(0.62f * light + 0.28f, 0.9f),
            .pos = request.point + off,
            .vel = way * speed + Vec3(0, rise, 0),
            .size = size,
            .colour = {0.04f + 0.225f * sun, 0.037f + 0.091f * sun, 0.034f + 0.036f * sun},
            .life = (0.7f + 0.6f * fx_draw(state)) * (0.42f * std::pow(strength, 0.9f) + 0.22f) *
                    (0.5f * light + 0.7f),
            .normal = {0,                    1,                     0                    }
        });
    }
}
