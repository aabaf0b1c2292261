#include "shade.h"

#include <algorithm>

#include "parts.h"

namespace {

bool occupied(const Shaders& shaders, Vec p) {
    return std::ranges::any_of(shaders.casters, [&](const Shaders::Caster& caster) {
        return solid_holds(caster.solid, p) ||
               (caster.both && solid_holds(caster.solid, mirrored(p)));
    });
}

// How dark it makes a place that something stands in this direction, near, farther or far away.
float darkness_toward(const Shaders& shaders, Vec from, Vec direction) {
    if (occupied(shaders, from + direction * 1.4f)) return 1;
    if (occupied(shaders, from + direction * 3.2f)) return 0.75f;
    if (occupied(shaders, from + direction * 6.5f)) return 0.45f;
    return 0;
}

// Nine ways to look out of a surface: straight ahead, and eight round it in two cones.
struct Look {
    float across;
    float deep;
    float weight;
};
const std::vector<Look> LOOKS = [] {
    constexpr float GOLDEN_TURN = 2.3999632f;  // never hits the same way twice
    std::vector<Look> looks{
        {0, 0, 1.5f}
    };
    for (int i = 1; i < 9; ++i) {
        const float angle = float(i) * GOLDEN_TURN, lean = i % 2 ? 0.85f : 0.55f;
        looks.push_back({cosine(angle) * lean * 1.3f, sine(angle) * lean * 1.3f, 1});
    }
    return looks;
}();

}  // namespace

Shaders shaders_of(const Rig& rig) {
    Shaders shaders;
    for (const Body& body : rig.bodies)
        shaders.casters.push_back({solid_of(rig, body), body_has_twin(rig, body)});
    return shaders;
}

float shade_at(const Shaders& shaders, Vec place, Vec normal) {
    const Axes axes = axes_of(normal);
    const Vec from = place + normal * 0.5f;
    float dark = 0, sum = 0;
    for (const Look& look : LOOKS) {
        const Vec direction = unit(normal + axes.across * look.across + axes.deep * look.deep);
        sum += look.weight;
        dark += look.weight * darkness_toward(shaders, from, direction);
    }
    return dark / sum;
}
