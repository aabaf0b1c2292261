#include "scene/scene_lights.h"

#include <algorithm>

#include "base/numbers.h"

namespace {

constexpr float OPEN_SKY = 520;  // a ceiling from here up is none

}  // namespace

float ceiling_above(const Level& level, float x, float z) {
    const int cx = floor_to<int>(x / 64), cz = floor_to<int>(z / 64);
    const bool inside = cx >= 0 && cz >= 0 && size_t(cx) < level.width && size_t(cz) < level.height;
    return inside ? level.ceil[size_t(cz) * level.width + size_t(cx)] : 160;
}

Vec3 lamp_source(const Level& level, const Lamp& lamp) {
    const float ceiling = ceiling_above(level, lamp.x, lamp.z);
    const bool under_the_sky = level.outdoor && ceiling >= OPEN_SKY;
    return {lamp.x, (under_the_sky ? lamp.y : std::min(lamp.y, ceiling - 4)) - 3, lamp.z};
}
