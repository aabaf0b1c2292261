/*
 * Turns lights into what the shaders read: packed words, lists of lights by cell, the few that
 * glow in the air, and the matrix of the sun's shadows. The lists rest on one walk over the cells
 * within reach of a light, made once to count and once to fill. Choosing the air lights reads
 * haze.w of the uniform, which must be set before, and writes air_from, air_col and atlas.w.
 */
#include "render/render_lights.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "levels/world.h"
#include "render/render.h"

namespace {

constexpr size_t AIR_LIGHT_LIMIT = 6;
constexpr size_t SOFTWARE_AIR_LIGHT_LIMIT = 3;

// The cells along one side of the sector that lie between those places.
struct CellSpan {
    size_t first;
    size_t last;
};
CellSpan cells_between(float low, float high, size_t cells) {
    const auto cell = [cells](float at) {
        return size_t(clamp(floor_to<int>(at / CELL_SIZE), 0, int(cells) - 1));
    };
    // Both ends belong to the span. A place beyond the sector falls to the outermost cell, so a
    // span is never empty.
    return {cell(low), cell(high)};
}

// From a place to the nearest one of a cell, along one side.
float way_to_cell(float at, size_t cell, size_t cells) {
    const float low = float(cell) * CELL_SIZE;
    // The outermost cells count as going on without end, hence no way at all to them from outside.
    if (at < low) return cell == 0 ? 0 : low - at;
    if (at > low + CELL_SIZE) return cell + 1 == cells ? 0 : at - low - CELL_SIZE;
    return 0;
}

// visit(cell)
template <class Visit>
void each_cell_reached(const Light& light, size_t width, size_t height, Visit visit) {
    const float reach = light.radius;
    const auto [x0, x1] = cells_between(light.pos.x - reach, light.pos.x + reach, width);
    const auto [z0, z1] = cells_between(light.pos.z - reach, light.pos.z + reach, height);
    for (size_t z = z0; z <= z1; ++z) {
        for (size_t x = x0; x <= x1; ++x) {
            const Vec2 way{way_to_cell(light.pos.x, x, width), way_to_cell(light.pos.z, z, height)};
            // The span covers a square; this drops the corners that the circle misses. Height
            // plays no part.
            if (length(way) <= reach) visit(z * width + x);
        }
    }
}

// No part may be below 0.
uint32_t colour_pack(Vec3 colour) {
    constexpr int BITS = 9, LOWEST = -15;
    int exponent = 0;
    // The largest part sets the exponent, so it fills 256 to 511. For (1, 0.5, 0) the exponent is
    // 1, the parts are 256, 128 and 0, and 16 is stored for it. Rounding up to 512 is cut to 511,
    // as is anything too bright for the highest exponent, 16.
    std::frexp(std::max({colour.x, colour.y, colour.z}), &exponent);
    exponent = std::clamp(exponent, LOWEST, LOWEST + 31);
    const auto part = [exponent](float value) {
        return std::min(round_to<uint32_t>(std::ldexp(value, BITS - exponent)), 511u);
    };
    return part(colour.x) | part(colour.y) << 9 | part(colour.z) << 18 |
           uint32_t(exponent - LOWEST) << 27;
}

uint32_t snorm_pack(float value) {
    // Going through a byte keeps the sign of a negative value out of its neighbours: -1 becomes
    // 129.
    return uint8_t(round_to<int8_t>(clamp(value, -1, 1) * 127));
}

}  // namespace

// A radius of 300 with slot 2 gives 4800 << 12 | 3. Slot -1 becomes 0. The radius has 20 bits and
// so must stay below 65536.
PackedLight light_pack(const Light& light) {
    return {.pos = light.pos,
            .reach = round_to<uint32_t>(light.radius * 16) << 12 | uint32_t(light.slot + 1),
            .colour = colour_pack(light.col),
            .aim = snorm_pack(light.aim.x) | snorm_pack(light.aim.y) << 8 |
                   snorm_pack(light.aim.z) << 16 | snorm_pack(light.aim.w) << 24};
}

std::vector<uint32_t> lights_by_cell(std::span<const Light> lights, size_t first, size_t width,
                                     size_t height) {
    const size_t cells = width * height;
    std::vector<uint32_t> out(2 * cells);
    for (size_t i = first; i < lights.size(); ++i)
        each_cell_reached(lights[i], width, height, [&out](size_t cell) { ++out[2 * cell + 1]; });
    uint32_t end = uint32_t(out.size());
    for (size_t cell = 0; cell < cells; ++cell) {
        // The count becomes a place, and its word goes back to 0 to serve as the cursor of the
        // second walk, which leaves the length there. If light 0 reaches both of two cells and
        // light 1 the second only, the result is 4, 1, 5, 2, 0, 0, 1.
        out[2 * cell] = end;
        end += std::exchange(out[2 * cell + 1], 0u);
    }
    out.resize(end);
    for (size_t i = first; i < lights.size(); ++i) {
        each_cell_reached(lights[i], width, height, [&out, i](size_t cell) {
            out[out[2 * cell] + out[2 * cell + 1]++] = uint32_t(i);
        });
    }
    return out;
}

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
    // Lights of equal worth stay in the order of the frame.
    std::ranges::stable_sort(seen, std::greater{}, &std::pair<float, uint32_t>::first);
    const size_t limit = renderer.card.software ? SOFTWARE_AIR_LIGHT_LIMIT : AIR_LIGHT_LIMIT;
    const size_t count = std::min(seen.size(), limit);
    FrameUniform& uniform = renderer.drawing.uniform;
    uniform.air_from = {};
    uniform.air_col = {};
    for (size_t i = 0; i < count; ++i) {
        const Light& light = frame.lights[seen[i].second];
        const Vec3 from = frame.view.eye - light.pos;
        // In the open a lamp beside the eye would only lay grey over the whole picture.
        const float ahead = frame.sector.outdoor
                                ? smooth(clamp((80 - dot(from, frame.view.forward)) / 480, 0, 1))
                                : 1;
        // Falls to 0 just where the choice above drops a light, so none vanishes with a jump.
        const float fade = clamp(1 - length(from) / (1.3f * light.radius), 0, 1) * ahead;
        const Vec3 glow = 0.085f * uniform.haze.w * fade * light.col;
        uniform.air_from[i] = {from.x, from.y, from.z, dot(from, from)};
        uniform.air_col[i] = {glow.x, glow.y, glow.z, 0};
    }
    uniform.atlas.w = float(count);
}

Mat4 sun_caster_matrix(Vec3 eye, Vec3 sun) {
    constexpr float REACH = 900;  // to each side
    constexpr float TEXEL = 1800.0f / 2048;
    const float flat = std::max(std::sqrt(sun.x * sun.x + sun.z * sun.z), 1e-6f);
    const Vec3 right{sun.z / flat, 0, -sun.x / flat};
    const Vec3 up = cross(sun, right);
    // The eye moves the map by whole texels only: 10 along `right` is 11.38 texels and becomes 11.
    // The sun must have length 1 for this scale to hold.
    const float x = std::round(dot(right, eye) / TEXEL) * TEXEL;
    const float y = std::round(dot(up, eye) / TEXEL) * TEXEL;
    // Depth is 0.5 at the eye, 0 at 1500 towards the sun and 1 at 1500 away from it.
    const float depth = dot(sun, eye) + 1500;
    return {{{{right.x / REACH, up.x / REACH, -sun.x / 3000, 0},
              {right.y / REACH, up.y / REACH, -sun.y / 3000, 0},
              {right.z / REACH, up.z / REACH, -sun.z / 3000, 0},
              {-x / REACH, -y / REACH, depth / 3000, 1}}}};
}
