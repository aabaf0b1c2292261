/*
 * Shows marines arriving: one burst in the frame of landing, then sparks that grow rarer and draw
 * closer until they stop. fx_arrivals finds the moment of landing by comparing each arriving
 * marine's `state_time` with the one noted in `state.arrivals` a frame before, and writes the
 * notes anew at its end.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "render_scene/particles.h"

namespace {

constexpr Vec3 UP{0, 1, 0};
constexpr Vec3 WHITE{0.92f, 0.97f, 1};
constexpr Vec3 BLUE{0.55f, 0.85f, 1};

// What differs between the two ways to arrive; the rest of landing_burst is the same for both.
struct LandingForm {
    int sparks;
    float puddle_life;  // seconds
};
constexpr LandingForm LONG_FORM{70, 3};
constexpr LandingForm SHORT_FORM{44, 1.6f};

// In the frame in which the marine touches the floor.
bool lands_now(const FxState& state, const Player& marine, float landing) {
    const auto old = std::ranges::find(state.arrivals, marine.id, &FxState::Arrival::marine);
    // Without a note from the last frame there is nothing to compare, so a marine first seen long
    // after its landing gets no burst.
    if (old == state.arrivals.end())
        return marine.state_time >= landing && marine.state_time < landing + 0.15f;
    // True in one frame only: were `landing` 1.2, the step from 1.18 to 1.22 would pass it, the
    // next one not.
    return marine.state_time >= landing && old->time < landing;
}

// Dust runs out along the floor.
void dust_ring(FxState& state, Vec3 foot) {
    constexpr int PUFFS = 14;
    for (int i = 0; i < PUFFS; ++i) {
        // Each puff keeps to its own slice of about 25.7 degrees and strays over at most 0.6 of
        // it, so the ring has no large gaps.
        const float angle = TAU * (float(i) + 0.6f * fx_draw(state)) / PUFFS;
        const Vec3 way{std::cos(angle), 0, std::sin(angle)};
        const float speed = 110 + 80 * fx_draw(state);
        state.particles.push_back({
            .kind = FxKind::dust,
            .opacity = 0.8f,
            .pos = foot + way * 9 + UP * 3,
            .vel = way * speed + UP * (10 + 10 * fx_draw(state)),
            .size = 2 + 2 * fx_draw(state),
            .colour = {0.075f, 0.072f, 0.07f},
            .life = 0.9f + 0.6f * fx_draw(state),
            .normal = UP
        });
    }
}

void landing_burst(FxState& state, const LandingForm& form, Vec3 foot) {
    for (int i = 0; i < form.sparks; ++i) {
        // Before scaling, the height lies between -0.65 and 1.35, so sparks fly all round but more
        // of them up than down.
        const Vec3 way = fx_scatter(state, {0, 0.35f, 0}, 1);
        fx_spark(state, foot + UP * 3, way * (200 + 380 * fx_draw(state)), i % 5 ? WHITE : BLUE,
                 1.1f);
    }
    dust_ring(state, foot);
    for (int i = 0; i < 3; ++i) {
        const Vec3 way = fx_scatter(state, UP, 0.4f);
        const Vec3 start = foot + Vec3{14 * way.x, 4, 14 * way.z};
        fx_soot(state, start, way * (18 + 14 * fx_draw(state)), 2.2f, 0.9f);
    }
    fx_flash(state, foot + UP * 24, 22, WHITE, 0.14f, UP);
    state.particles.push_back({.kind = FxKind::ring,
                               .pos = foot + UP * 2,
                               .size = 30,
                               .colour = WHITE,
                               .life = 0.26f,
                               .normal = UP});
    // `foot` is already raised by 1, so the puddle ends up 0.4 above the marine's feet.
    state.particles.push_back({.kind = FxKind::puddle,
                               .pos = foot - UP * 0.6f,
                               .size = 30,
                               .colour = BLUE,
                               .life = form.puddle_life,
                               .normal = UP});
}

// Sparks crackle about the marine for a while.
void trickle(FxState& state, Vec3 foot, float strength, float seconds) {
    // The chance grows with the step, which keeps the rate near 36 bursts a second at full
    // strength whatever the frame rate: 0.6 for a frame of 1/60. While the clock stands, nothing
    // is added.
    if (strength <= 0.05f || fx_draw(state) >= 36 * seconds * strength) return;
    const float angle = TAU * fx_draw(state);
    const float away = 8 + 46 * fx_draw(state) * strength;
    const Vec3 start = foot + Vec3{away * std::cos(angle), 1, away * std::sin(angle)};
    fx_spark_burst(state, start, UP, 2 + truncate_to<uint32_t>(3 * fx_draw(state)), BLUE, 80);
}

}  // namespace

void fx_arrivals(FxState& state, const Game& game, float seconds) {
    for (const Player& marine : game.players) {
        if (!marine_arrives(marine)) continue;
        const LandingForm& form = marine.state == ARRIVING_LONG ? LONG_FORM : SHORT_FORM;
        const Arrival& times = ARRIVALS[marine.state];
        const Vec3 foot{marine.pos.x, marine.pos.y - EYE_HEIGHT + 1, marine.pos.z};
        if (lands_now(state, marine, times.landing)) landing_burst(state, form, foot);
        const float since = marine_since_landing(marine);
        if (since >= 0) trickle(state, foot, std::max(1 - since / times.spark_fade, 0.0f), seconds);
    }
    // Must follow the loop above: with the notes gone, lands_now would take every marine for one
    // first seen.
    state.arrivals.clear();
    for (const Player& marine : game.players)
        if (marine_arrives(marine)) state.arrivals.push_back({marine.id, marine.state_time});
}
