/*
 * Moves the short-lived particles of the picture on by the game's clock and offers the helpers
 * that add new ones. fx_step measures the time since its last call, moves what is there, drops
 * what is over, and only then lets the sections for events, shots, arrivals and places append
 * theirs, so a new particle is first drawn where it was put. Chance comes from `state.rng`, so the
 * order of calls shapes the picture.
 */
#include "render_scene/particles.h"

#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "levels/world.h"

namespace {

constexpr float LONGEST_STEP = 0.5f;
constexpr float FX_GRAVITY = 420;
constexpr Vec3 SOOT{0.03f, 0.027f, 0.025f};

// particle_move adds the velocity afterwards, so the floor test sees the place reached a frame
// ago. Only a falling spark bounces: one that falls at 200 leaves at 70 upward, with half its
// sideways speed.
void spark_move(FxParticle& spark, const Level& level, float seconds) {
    spark.vel.y -= FX_GRAVITY * seconds;
    const float floor = level_floor_at(level, ground(spark.pos)) + 0.6f;
    if (spark.vel.y >= 0 || floor <= spark.pos.y) return;
    spark.pos.y = floor;
    spark.vel = {spark.vel.x / 2, -0.35f * spark.vel.y, spark.vel.z / 2};
}

void chunk_move(FxParticle& chunk, const Level& level, float seconds) {
    chunk.vel.y -= FX_GRAVITY * seconds;
    const float floor = level_floor_at(level, ground(chunk.pos)) + 0.5f;
    // Ends the chunk where it lands: fx_step drops whatever has reached its life right after the
    // moves.
    if (floor > chunk.pos.y) chunk.age = chunk.life;
}

// The air holds it back and lifts it, or lets it sink.
void cloud_move(FxParticle& cloud, float seconds, float drag, float lift, float growth) {
    // Without the lower bound a long step would turn the cloud round: drag 3.4 over 0.4 seconds
    // gives -0.36.
    cloud.vel *= std::max(1 - drag * seconds, 0.0f);
    cloud.vel.y += lift * seconds;
    cloud.size += growth * seconds;
}

void particle_move(FxParticle& particle, const Level& level, float seconds) {
    particle.age += seconds;
    if (particle.kind == FxKind::spark) spark_move(particle, level, seconds);
    if (particle.kind == FxKind::chunk) chunk_move(particle, level, seconds);
    if (particle.kind == FxKind::smoke) cloud_move(particle, seconds, 2.2f, 9, 13);
    if (particle.kind == FxKind::dust)
        cloud_move(particle, seconds, 3.4f, -2, 0.8f * particle.size + 2);
    particle.pos += particle.vel * seconds;
}

// Whether what a particle sits on is still as it was. One on a door goes once the door's openness
// is 0.02 or more off the noted value.
bool support_holds(const FxSupport& support, const Level& level) {
    switch (support.kind) {
        case FxSupport::ground:
            return true;
        case FxSupport::door:
            return support.index < level.doors.size() &&
                   std::abs(level.doors[support.index].openness - support.openness) < 0.02f;
        case FxSupport::prop:
            return support.index < level.props.size() && level.props[support.index].standing;
    }
    return false;
}

}  // namespace

void fx_step(FxState& state, const Game& game, std::span<const MarineAimRay> aim_rays) {
    const float seconds = game.clock - state.clock;
    state.clock = game.clock;
    const bool is_new = sector_is_new(state.sector, game);
    // Numbers kept from before would make event_is_new pass over fresh events that bear them
    // again.
    if (seconds < 0 || is_new) state.seen.clear();  // numbers begin anew
    // Written as a negation so that a NaN step also lands here. The sections are skipped, so
    // events still alive get their turn in a later frame.
    if (is_new || !(seconds >= 0 && seconds < LONGEST_STEP)) {
        state.particles.clear();
        return;
    }
    for (FxParticle& particle : state.particles) particle_move(particle, game.level, seconds);
    std::erase_if(state.particles, [&game](const FxParticle& particle) {
        return particle.age >= particle.life || !support_holds(particle.support, game.level);
    });
    fx_events(state, game);
    fx_shots(state, game, aim_rays, seconds);
    fx_arrivals(state, game, seconds);
    fx_places(state, game, seconds);
    // The sections append at the end, so the front holds the oldest: of 730 the first 30 go.
    if (state.particles.size() > MAX_FX)
        state.particles.erase(state.particles.begin(), state.particles.end() - MAX_FX);
}

float fx_draw(FxState& state) {
    return effect_unit(state.rng);
}

// The offset is added before scaling to length 1, so a short `way` is spread wider than a long
// one. The lower bound avoids dividing by zero.
Vec3 fx_scatter(FxState& state, Vec3 way, float spread) {
    const auto off = [&] { return spread * (2 * fx_draw(state) - 1); };
    const Vec3 a{way.x + off(), way.y + off(), way.z + off()};
    return a * (1 / std::max(length(a), 1e-6f));
}

// Sparks of one burst go out at different times: a `life` of 0.35 gives 0.21 to 0.49 seconds.
void fx_spark(FxState& state, Vec3 point, Vec3 velocity, Vec3 colour, float life) {
    state.particles.push_back({.kind = FxKind::spark,
                               .pos = point,
                               .vel = velocity,
                               .size = 0.55f,
                               .colour = colour,
                               .life = (0.6f + 0.8f * fx_draw(state)) * life});
}

void fx_soot(FxState& state, Vec3 point, Vec3 velocity, float size, float life) {
    state.particles.push_back({.kind = FxKind::smoke,
                               .pos = point,
                               .vel = velocity,
                               .size = size,
                               .colour = SOOT,
                               .life = (0.7f + 0.6f * fx_draw(state)) * life});
}

void fx_flash(FxState& state, Vec3 point, float size, Vec3 colour, float life, Vec3 normal) {
    state.particles.push_back({.kind = FxKind::flash,
                               .pos = point,
                               .size = size,
                               .colour = colour,
                               .life = life,
                               .normal = normal});
}

void fx_spark_burst(FxState& state, Vec3 point, Vec3 way, uint32_t count, Vec3 colour,
                    float speed) {
    for (uint32_t i = 0; i < count; ++i) {
        const Vec3 direction = fx_scatter(state, way, 0.9f);
        fx_spark(state, point, direction * ((0.6f + 1.6f * fx_draw(state)) * speed), colour, 0.35f);
    }
}
