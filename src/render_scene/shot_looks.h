#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "base/few.h"
#include "game/game.h"
#include "render_scene/render_scene.h"

// How shots in flight look, for their bodies and for their light.

enum class ShotForm : uint8_t { unseen, model, ray, tracer, orb, ball };

struct ShotLook {
    ProjectileType type;
    ShotForm form;
    Vec3 colour;
    float width;
    float length;
    std::string_view rig;  // of a model
    float rig_scale;
};

// By ProjectileType.
constexpr auto SHOT_LOOKS = [] {
    using enum ProjectileType;
    using enum ShotForm;
    return std::to_array<ShotLook>({
        {bolt,            ball,   {0.35f, 1, 0.45f},    22, 30,    "",             0    },
        {nail,            tracer, {0.35f, 0.8f, 0.45f}, 8,  26,    "",             0    },
        {rocket,          model,  {1, 0.55f, 0.25f},    13, 34,    "proj_missile", 1    },
        {acid,            ball,   {0.4f, 1, 0.14f},     20, 28,    "",             0    },
        {void_orb,        ball,   {0.72f, 0.3f, 1},     22, 32,    "",             0    },
        {seeker,          model,  {1, 0.4f, 0.2f},      10, 26,    "proj_missile", 1    },
        {mine,            model,  {1, 0.2f, 0.15f},     14, 14,    "proj_mine",    1    },
        {rivet,           tracer, {1, 0.6f, 0.25f},     8,  22,    "",             0    },
        {thrown_load,     unseen, {},                   0,  0,     "",             0    },
        {implosion,       orb,    {1, 0.24f, 0.62f},    30, 30,    "",             0    },
        {implosion_field, orb,    {1, 0.24f, 0.62f},    30, 30,    "",             0    },
        {plasma,          ray,    {1, 0.18f, 0.1f},     7,  34,    "",             0    },
        {bullet,          ray,    {1, 0.72f, 0.3f},     5,  15.4f, "",             0    },
        {siege_shell,     model,  {1, 0.55f, 0.25f},    17, 44,    "proj_missile", 1.6f },
        {pod,             model,  {1, 0.5f, 0.2f},      8,  20,    "proj_missile", 0.62f},
        {splitter,        model,  {1, 0.42f, 0.18f},    12, 30,    "proj_missile", 1.15f},
        {fragment,        ball,   {1, 0.45f, 0.15f},    9,  9,     "",             0    },
        {falling_shell,   model,  {1, 0.5f, 0.2f},      12, 30,    "proj_missile", 1.1f },
        {falling_acid,    ball,   {0.62f, 1, 0.16f},    16, 22,    "",             0    },
        {machine_rocket,  model,  {1, 0.52f, 0.22f},    10, 26,    "proj_missile", 0.85f},
        {hook,            unseen, {},                   0,  0,     "",             0    },
        {breath,          ball,   {1, 0.48f, 0.1f},     22, 24,    "",             0    },
    });
}();
static_assert(table_is_complete(SHOT_LOOKS, &ShotLook::type));

constexpr const ShotLook& shot_look(ProjectileType type) {
    return SHOT_LOOKS[size_t(type)];
}

// Strikes from above hang in the sky until shortly before they land.
bool shot_waits_in_sky(const Level& level, const Projectile& shot);

// Shots start at the eye of a marine but are seen to leave the muzzle.
struct ShotStart {
    Vec3 eye{};
    Vec3 muzzle{};
};
using ShotStarts = Few<ShotStart, 5>;
ShotStarts shot_starts(const Game& game, const SceneView& view,
                       const std::optional<Vec3>& own_muzzle);

// Where a shot is drawn, and its way with length 1.
struct ShotPlace {
    Vec3 pos{};
    Vec3 way{};
};
ShotPlace shot_place(const ShotStarts& starts, const Projectile& shot);

// How a machine's shot is turned about its way.
float shot_roll(const Projectile& shot);
