/*
 * Turns the effect particles into sprites for one frame. The first pass sends each particle deeper
 * than 5 in the view through a switch on its kind, to a hand-drawn shape, a streak or a flat mark;
 * a second pass sorts the soft puffs by depth and pushes them. With the toon look off, a third
 * pass adds sparks as streaks of light. The hand-drawn shapes use a time that moves in steps of
 * toon_rate, while puffs, glowing streaks and lasting marks follow the particle's true age.
 */
#include <algorithm>
#include <bit>
#include <cmath>

#include "base/numbers.h"
#include "render_scene/sprites_build.h"

namespace {

using enum SpriteShape;

// Used to take back the growth since the last step, so the drawn size holds still only if smoke
// really grows at this rate.
constexpr float SMOKE_GROWTH = 13;  // of the particle, a second

// Where a particle was when its present drawing was made. Drawings change a few times a second.
struct DrawnMoment {
    Vec3 pos{};
    float time = 0;
    float age = 0;  // 0 to 1
};

// Rounds the age down to a step and moves the particle back along its velocity by the time since.
// At a rate of 12 and an age of 0.30, 3.62 floors to 3, so the time is 0.25 and the place is that
// of 0.05 seconds ago. The rate and the life must not be zero.
DrawnMoment drawn_moment(const FxParticle& particle, float rate) {
    // The addition absorbs the rounding just below a step.
    const float time = std::floor(particle.age * rate + 0.02f) / rate;
    return {.pos = particle.pos - particle.vel * (particle.age - time),
            .time = time,
            .age = time / particle.life};
}

Vec3 each(Vec3 c, auto change) {
    return {change(c.x), change(c.y), change(c.z)};
}

// A chip glows white when it is new and cools to a dark ember.
Vec3 spark_colour(Vec3 colour, float age) {
    // Four equal bands of life. An age of 0.1 gives 3.6 and takes the default, as does exactly 4
    // at birth; 0.3 gives 2, 0.6 gives 1 and 0.9 gives 0.
    switch (truncate_to<int>((1 - age) * 4)) {
        case 0:
            return each(colour, [](float c) { return 0.5f * c * c * c * c * c + 0.02f; });
        case 1:
            return each(colour, [](float c) { return 0.95f * c * c * c; });
        case 2:
            return colour;
        default:
            return each(colour, [](float c) { return 0.35f * c + 0.65f; });
    }
}

// Two chunks of three are darkened. Cubing hits weak channels hardest: 0.5 falls to about 0.12,
// while 1 falls only to 0.95.
Vec3 chunk_colour(Vec3 colour, size_t number) {
    if (number % 3 == 2) return colour;
    return each(colour, [](float c) { return 0.95f * c * c * c; });
}

// A streak along its way.
void chip_push(SpriteBuilder& out, const FxParticle& particle, size_t number,
               const DrawnMoment& now, float smallest, Vec3 colour) {
    const float depth = view_depth(out.view, now.pos);
    const float speed = length(particle.vel);
    // The depth term keeps far chips from getting too thin to see. For a spark, whose smallest
    // width is 0.35, it takes over beyond a depth of about 109.
    const float width = (0.8f + 0.4f * float(number % 3)) * std::max(0.0032f * depth, smallest);
    const float reach = std::max(width, std::min(0.01f * speed, 7.0f));
    const float near = clamp(depth / 60, 0.15f, 1);
    // The lower bound of 1 keeps a particle at rest from dividing by zero.
    const Vec3 along = particle.vel * (reach / std::max(speed, 1.0f) * near);
    const Vec3 aside = unit(cross(particle.vel, now.pos - out.view.eye)) * (width * near);
    // Must come before the quad is pushed: it notes the present end of the list as the start of
    // the quad's 6 vertices.
    out.drawings.push_back({depth, out.drawn.size(), 6});
    sprite_quad_push(out.drawn, now.pos, along, aside, lit(colour, 1),
                     sprite_kind(chip, MARK_DRAWN, uint32_t(number)));
}

// Half of them; one that is drawn keeps its size until the next drawing.
void drawn_smoke_push(SpritePass& pass, const FxParticle& particle, const DrawnMoment& now,
                      float seed) {
    // The lowest bit of the life serves as a coin toss. It needs no stored flag and gives the same
    // answer each frame while the life stays the same.
    if (std::bit_cast<uint32_t>(particle.life) & 1) return;
    const float size = particle.size - SMOKE_GROWTH * (particle.age - now.time);
    // Shrinks smoke close to the eye: full size from a depth of 44, half at 24, and a fifth at 12
    // or nearer.
    const float near = clamp((view_depth(pass.out.view, now.pos) - 4) / 40, 0.2f, 1);
    flat_drawing_push(pass.out, smoke, now.pos, size * 0.9f * pass.look.toon_size * near,
                      particle.colour, now.age, seed);
}

// It swells away from the surface that it burst on, which would cut it flat.
void fireball_push(SpritePass& pass, const FxParticle& particle, const DrawnMoment& now,
                   float seed) {
    // The push along the normal reaches half the size after a third of the life. A size of 60 at
    // age 0.2 moves out by 18.
    const float size = particle.size * pass.look.toon_size;
    const float room = 0.5f * size * std::min(3 * now.age, 1.0f);
    flat_drawing_push(pass.out, fire, now.pos + particle.normal * room, size, particle.colour,
                      now.age, seed);
}

void drawing_push(SpritePass& pass, const FxParticle& particle, size_t number) {
    SpriteBuilder& out = pass.out;
    const bool toon = pass.look.toon;
    const DrawnMoment now = drawn_moment(particle, pass.look.toon_rate);
    const float size = particle.size * pass.look.toon_size;
    const float seed = 7919 * particle.life + 31 * particle.size;
    const auto draw = [&](SpriteShape shape, float scale, float age) {
        flat_drawing_push(out, shape, now.pos, size * scale, particle.colour, age, seed);
    };
    // Lasting marks take the true age and the plain size, without toon_size or steps, unlike the
    // shapes that draw makes.
    const auto mark = [&](SpriteShape shape) {
        flat_mark_push(out, shape, particle, particle.size, particle.age / particle.life, seed);
    };
    switch (particle.kind) {
        case FxKind::spark:
            if (toon)
                chip_push(out, particle, number, now, 0.35f,
                          spark_colour(particle.colour, now.age));
            return;
        case FxKind::chunk:
            return chip_push(out, particle, number, now, particle.size,
                             chunk_colour(particle.colour, number));
        case FxKind::smoke:
            if (toon) drawn_smoke_push(pass, particle, now, seed);
            return;
        case FxKind::fireball:
            if (toon) fireball_push(pass, particle, now, seed);
            // The star belongs to the first drawing alone. Times are whole steps, so at a rate of
            // 12 the limit of 0.042 lets 0 through and stops the next step, 0.083.
            if (toon && now.time < 0.5f / pass.look.toon_rate) draw(star, 1.15f, 0);
            return;
        case FxKind::flash:
            return draw(star, 1, now.age);
        case FxKind::ring:
            return draw(ring, 1, now.age);
        case FxKind::implosion:
            return draw(inrush, 1, now.age);
        case FxKind::splash:
            return flat_mark_push(out, splash, particle, size, now.age, seed);
        case FxKind::scorch:
            return mark(scorch);
        case FxKind::puddle:
            return mark(drip);
        case FxKind::hole:
            return mark(hole);
        case FxKind::dust:
            return;  // a soft puff
    }
}

// Has to agree with the switch in drawing_push, which leaves out exactly these particles.
// Otherwise a particle would be drawn twice or not at all.
bool is_puff(const FxParticle& particle, bool toon) {
    return particle.kind == FxKind::dust || (particle.kind == FxKind::smoke && !toon);
}

void puff_push(SpriteBuilder& out, const FxParticle& particle, float depth) {
    const float t = particle.age / particle.life;
    const float share = particle.kind == FxKind::dust ? particle.opacity * 1.3f : 1;
    // Fades in over the first eighth of the life and out towards its end, and thins from a depth
    // of 36 down to nothing at 6. Smoke at half its life and a depth of 21 gets 0.75 * 0.5 * 1 *
    // 0.5, about 0.19.
    const float cover =
        0.75f * (1 - t) * std::min(8 * t, 1.0f) * clamp((depth - 6) / 30, 0, 1) * share;
    const float seed = remainder_of(0.13f * particle.pos.x + 91 * particle.life, 50.0f);
    sprite_push(out.smoke, out.view, particle.pos, particle.size, lit(particle.colour, cover),
                sprite_kind(puff, MARK_NONE, truncate_to<uint32_t>(seed)));
}

// Far to near, as they cover each other.
void puffs_push(SpritePass& pass) {
    SpriteBuilder& out = pass.out;
    out.puffs.clear();
    for (uint32_t i = 0; i < pass.particles.size(); ++i) {
        const float depth = view_depth(out.view, pass.particles[i].pos);
        if (depth > 6 && is_puff(pass.particles[i], pass.look.toon))
            out.puffs.push_back({depth, i});
    }
    // Equal depths fall back on the index, because the sort is not stable and overlapping puffs
    // could otherwise swap places between frames.
    std::ranges::sort(out.puffs, [](const PuffPlace& a, const PuffPlace& b) {
        const auto order = std::strong_order(b.depth, a.depth);
        return order == 0 ? a.particle < b.particle : order < 0;
    });
    for (const PuffPlace& place : out.puffs)
        puff_push(out, pass.particles[place.particle], place.depth);
}

// Sparks as streaks of light, where explosions are not drawn by hand.
void glowing_streak_push(SpriteBuilder& out, const FxParticle& particle) {
    const float fresh = 1 - particle.age / particle.life;
    const float near = clamp(view_depth(out.view, particle.pos) / 90, 0.12f, 1);
    const Vec3 aside = unit(cross(particle.vel, particle.pos - out.view.eye));
    const Vec3 c = particle.colour;
    const bool is_hot = c.x > c.y && c.y > c.z;
    // Hot colours lose blue fastest, then green, and so redden as they cool: {1, 0.8, 0.4} at half
    // freshness becomes {1, 0.54, 0.2}. Others only dim, to 0.3 at the end.
    const Vec3 colour =
        is_hot ? Vec3{c.x, c.y * (0.35f + 0.65f * fresh), c.z * fresh} : c * (0.3f + 0.7f * fresh);
    sprite_quad_push(out.glows, particle.pos, particle.vel * (0.009f * near),
                     aside * (near * particle.size), lit(colour, 2.4f * fresh), sprite_kind(speck));
}

}  // namespace

void drawn_particles(SpritePass& pass) {
    for (size_t i = 0; i < pass.particles.size(); ++i)
        if (view_depth(pass.out.view, pass.particles[i].pos) > 5)
            drawing_push(pass, pass.particles[i], i);
    puffs_push(pass);
    if (pass.look.toon) return;
    for (const FxParticle& particle : pass.particles)
        if (particle.kind == FxKind::spark) glowing_streak_push(pass.out, particle);
}
