#include "render/render_lights.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "render/render.h"

namespace {

constexpr size_t AIR_LIGHT_LIMIT = 6;
constexpr size_t SOFTWARE_AIR_LIGHT_LIMIT = 3;

}  // namespace

void render_air_lights_choose(Renderer& renderer, const Frame& frame) {
    std::vector<std::pair<float, uint32_t>> seen;
    for (uint32_t i = 0; i < frame.lights.size(); ++i) {
        const Light& light = frame.lights[i];
        const Vec3 to = light.pos - frame.view.eye;
        const float distance = length(to);
        if (dot(to, frame.view.forward) < -80) continue;
        if (distance < 40 || distance > 1.3f * light.radius) continue;
        seen.emplace_back((light.col.x + light.col.y + light.col.z) / (distance + 60), i);
    }
    std::ranges::stable_sort(seen, std::greater{}, &std::pair<float, uint32_t>::first);
    const size_t limit = renderer.card.software ? SOFTWARE_AIR_LIGHT_LIMIT : AIR_LIGHT_LIMIT;
    const size_t count = std::min(seen.size(), limit);
    FrameUniform& uniform = renderer.drawing.uniform;
    uniform.air = {};
    for (size_t i = 0; i < count; ++i) uniform.air[i] = seen[i].second;
    uniform.atlas.w = float(count);
}

Mat4 sun_caster_matrix(Vec3 eye, Vec3 sun) {
    constexpr float REACH = 900;  // to each side
    constexpr float TEXEL = 1800.0f / 2048;
    const float flat = std::max(std::sqrt(sun.x * sun.x + sun.z * sun.z), 1e-6f);
    const Vec3 right{sun.z / flat, 0, -sun.x / flat};
    const Vec3 up = cross(sun, right);
    const float x = std::round(dot(right, eye) / TEXEL) * TEXEL;
    const float y = std::round(dot(up, eye) / TEXEL) * TEXEL;
    const float depth = dot(sun, eye) + 1500;
    return {{{{right.x / REACH, up.x / REACH, -sun.x / 3000, 0},
              {right.y / REACH, up.y / REACH, -sun.y / 3000, 0},
              {right.z / REACH, up.z / REACH, -sun.z / 3000, 0},
              {-x / REACH, -y / REACH, depth / 3000, 1}}}};
}
