/*
 * Draws each projectile that does not wait in the sky. The pass works out where the shot is to be
 * seen, gathers what the eye needs to know of it in a SeenShot, and hands that to the routine for
 * the form in its look. Most forms layer stretched quads and round glows, and shrink close to the
 * eye so that they do not fill the view.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "render_scene/shot_looks.h"
#include "render_scene/sprites_build.h"

namespace {

constexpr SpriteKind PLASMA = sprite_kind(SpriteShape::picture, MARK_SOFT, PLASMA_PICTURE);
constexpr SpriteKind BEAM = sprite_kind(SpriteShape::beam, MARK_SOFT);

// Holds references to the shot and its look, so it is meant to live no longer than the call that
// draws it.
struct SeenShot {
    const Projectile& shot;
    const ShotLook& look;
    Vec3 colour{};
    Vec3 pos{};
    Vec3 way{};
    Vec3 side{};  // across the way, as the eye sees it
    float distance = 0;
};

// Marines and machines share two kinds, in colours of their own.
Vec3 shot_colour(const Projectile& shot) {
    if (shot.from_marine && shot.type == ProjectileType::bolt) return {0.3f, 0.8f, 1};
    if (shot.from_marine && shot.type == ProjectileType::seeker) return {0.4f, 0.8f, 1};
    return shot_look(shot.type).colour;
}

// Two axes across the way that turn about it.
struct ShotAxes {
    Vec3 a{};
    Vec3 b{};
};
// A way close to vertical is crossed with the x axis instead, since crossing nearly parallel
// vectors gives almost no length to work with. The pair p and q is then turned by the roll: no
// roll gives p and q, a quarter turn gives q and -p.
ShotAxes turning_axes(const SeenShot& seen) {
    const Vec3 above = std::abs(seen.way.y) > 0.95f ? Vec3{1, 0, 0} : Vec3{0, 1, 0};
    const Vec3 p = unit(cross(seen.way, above)), q = cross(p, seen.way);
    const float c = std::cos(shot_roll(seen.shot)), s = std::sin(shot_roll(seen.shot));
    return {p * c + q * s, q * c - p * s};
}

// Crossed planes, so that it is seen from everywhere.
void ray_push(SpriteBuilder& out, const SeenShot& seen) {
    constexpr Vec3 CORE{1, 0.95f, 0.85f};
    const float near = clamp(seen.distance / 160, 0.15f, 1);
    const float width = seen.look.width * near, reach = seen.look.length;
    const ShotAxes axes = turning_axes(seen);
    // The first plane faces the eye and the other two turn with the roll. Each carries a wide
    // coloured beam with a narrower, shorter pale core.
    for (const Vec3 across : {seen.side, axes.a, axes.b}) {
        sprite_quad_push(out.glows, seen.pos, seen.way * (reach / 2), across * (0.32f * width),
                         lit(seen.colour, 1.6f), BEAM);
        sprite_quad_push(out.glows, seen.pos, seen.way * (0.35f * reach), across * (0.12f * width),
                         lit(CORE, 1.6f), BEAM);
    }
    glow_push(out, seen.pos, 1.2f * width, seen.colour, 0.55f);
}

// One plane turned to the eye is enough here. The lengths are fixed and do not come from the look.
void tracer_push(SpriteBuilder& out, const SeenShot& seen) {
    const float near = clamp(seen.distance / 160, 0.15f, 1);
    sprite_quad_push(out.glows, seen.pos, seen.way * 20, seen.side * (2 * near),
                     lit(seen.colour, 2.4f), BEAM);
    sprite_quad_push(out.glows, seen.pos, seen.way * 15, seen.side * (0.8f * near),
                     lit({1, 1, 0.9f}, 2.4f), BEAM);
    glow_push(out, seen.pos, 7 * near, seen.colour, 0.5f);
}

// How far the implosion has come that goes on at this place, 0 to 0.8.
float collapse_at(const Game& game, Vec3 pos) {
    // The first implosion event close by decides. Closeness is the sum of the three offsets: (2,
    // 1, 2) gives 5 and counts, (3, 3, 0) gives 6 and does not.
    for (const GameEvent& event : game.events) {
        const Vec3 away = event.pos - pos;
        if (event.kind != EventKind::implosion) continue;
        if (std::abs(away.x) + std::abs(away.y) + std::abs(away.z) >= 6) continue;
        // The cap of 0.8 leaves a fifth of the orb's size at the end, and the lower bound on life
        // avoids a division by zero.
        return 0.8f * std::min(event.age / std::max(event.life, 0.001f), 1.0f);
    }
    return 0;
}

// An orb in flight keeps its look; other orbs shrink as the implosion at their place goes on.
// Halfway through the event the collapse is 0.4, so the size falls from 24 to 14.4 while the age
// rises from 0.2 to 0.6 and brightens the glow.
void orb_push(SpriteBuilder& out, const Game& game, const SeenShot& seen) {
    const bool flies = seen.shot.type == ProjectileType::implosion;
    const float collapse = flies ? 0 : collapse_at(game, seen.pos);
    const float near = seen.shot.from_marine ? clamp(seen.distance / 120, 0.3f, 1) : 1;
    const float size = flies ? 15 * near : 24 * (1 - collapse);
    const float age = flies ? 0 : collapse + 0.2f;
    flat_drawing_push(out, SpriteShape::orb, seen.pos, size, seen.colour, age, 7);
    glow_push(out, seen.pos, 2.4f * size, seen.colour, 0.3f + 0.5f * age);
}

// Its body is a model; this is the fire behind it.
void exhaust_push(SpriteBuilder& out, const SeenShot& seen, float near) {
    glow_push(out, seen.pos - seen.way * (12 * near), 0.9f * near * seen.look.width, seen.colour,
              0.9f);
}

// A marine's ball is flat; a machine's turns like a screw, which the strength of its light says.
void ball_push(SpriteBuilder& out, const SeenShot& seen, float near) {
    const float width = near * seen.look.width, reach = near * seen.look.length;
    if (seen.shot.from_marine) {
        sprite_quad_push(out.icons, seen.pos, seen.way * (reach / 2), seen.side * (width / 2),
                         lit(seen.colour, 3), PLASMA);
    } else {
        const ShotAxes axes = turning_axes(seen);
        for (const Vec3 across : {axes.a, axes.b})
            sprite_quad_push(out.icons, seen.pos, seen.way * (0.68f * reach), across * (width / 2),
                             lit(seen.colour, 4), PLASMA);
        // Seen from straight ahead or behind, both planes are edge on and nearly vanish; this
        // sprite faces the eye and fills the gap.
        sprite_push(out.icons, out.view, seen.pos, 0.3f * width, lit(seen.colour, 3), PLASMA);
    }
    glow_push(out, seen.pos, 1.15f * width, seen.colour, seen.shot.from_marine ? 0.34f : 0.24f);
    glow_push(out, seen.pos - seen.way * (0.6f * reach), 0.6f * width, seen.colour, 0.3f);
}

// Only the model and the ball take this nearness. The ray, the tracer and the orb work out their
// own, with other distances and limits.
void shot_push(SpriteBuilder& out, const Game& game, const SeenShot& seen) {
    // It would fill the view of the marine who fires it.
    const float near = seen.shot.from_marine ? clamp(seen.distance / 170, 0.22f, 1) : 1;
    switch (seen.look.form) {
        case ShotForm::unseen:
            return;
        case ShotForm::model:
            return exhaust_push(out, seen, near);
        case ShotForm::ray:
            return ray_push(out, seen);
        case ShotForm::tracer:
            return tracer_push(out, seen);
        case ShotForm::orb:
            return orb_push(out, game, seen);
        case ShotForm::ball:
            return ball_push(out, seen, near);
    }
}

}  // namespace

void drawn_shots(SpritePass& pass) {
    const Vec3 eye = pass.out.view.eye;
    // Found once for the whole frame. The side and distance below come from the place where the
    // shot is drawn, not from its own position, so that the sprites fit what is seen.
    const ShotStarts starts = shot_starts(pass.game, pass.out.view, pass.moving.muzzle);
    for (const Projectile& shot : pass.game.projectiles) {
        if (shot_waits_in_sky(pass.game.level, shot)) continue;
        const ShotPlace place = shot_place(starts, shot);
        shot_push(pass.out, pass.game,
                  {.shot = shot,
                   .look = shot_look(shot.type),
                   .colour = shot_colour(shot),
                   .pos = place.pos,
                   .way = place.way,
                   .side = unit(cross(place.way, place.pos - eye)),
                   .distance = length(place.pos - eye)});
    }
}
