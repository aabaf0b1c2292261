/*
 * Shows marines that arrive: a column of light falls to the floor, bursts at the landing and fades
 * while lightning crawls around its foot. Each frame is worked out anew from the marine's state
 * time and the game clock, with nothing kept in between. The lines are only queued in `beams`, so
 * this must run before `drawn_beams` turns the queue into sprites.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/sprites_build.h"

namespace {

constexpr Vec3 WHITE{1, 1, 1};
constexpr Vec3 PALE{0.85f, 0.95f, 1};
constexpr Vec3 BLUE{0.55f, 0.85f, 1};
constexpr float HIGHEST = 900;  // above the floor

struct Landing {
    Vec3 floor{};
    float time = 0;   // since the arrival began
    float since = 0;  // the landing
    const Arrival& times;
};

void bolt_push(SpriteBuilder& out, Vec3 start, Vec3 end, Vec3 colour, float width, float power,
               bool jagged) {
    out.beams.push_back({.start = start,
                         .end = end,
                         .colour = colour,
                         .width = width,
                         .power = power,
                         .jagged = jagged});
}

// Falls from the ceiling, bursts at the landing and fades.
void column_push(SpriteBuilder& out, const Level& level, const Landing& arrival) {
    const Arrival& times = arrival.times;
    const float since = arrival.since;
    // Squared below, so the fall speeds up: at half the time the column has come a quarter of the
    // way and its power is 0.51.
    const float grown = clamp((arrival.time - times.beam_start) / times.beam_length, 0, 1);
    const float power = since < 0 ? 0.35f + 0.65f * grown * grown
                                  : std::pow(std::max(1 - since / times.beam_fade, 0.0f), 1.5f);
    if (power <= 0.01f) return;
    const Vec3 foot = arrival.floor;
    const Cell cell = world_cell_at(ground(foot));
    const float highest = std::min(foot.y + HIGHEST, world_ceiling_at(level, cell) - 2);
    const Vec3 top = at_height(foot, highest);
    const Vec3 end{foot.x, highest - (highest - foot.y) * grown * grown, foot.z};
    // 1 at the landing and about half 0.1 later, so the first bolt swells to a width of 9.1 and
    // soon narrows.
    const float burst = since >= 0 ? std::exp(-7 * since) : 0;
    // The factor 0.94 keeps this smooth bolt under the power of 0.95, above which `beam_draw` adds
    // a star at its start.
    bolt_push(out, top, end, WHITE, 2.6f + 1.5f * power + 5 * burst, 0.94f * power, false);
    bolt_push(out, top, end, BLUE, 7 + 6 * burst, 0.32f * power, false);
    bolt_push(out, top, end, PALE, 1.6f, power, true);
    bolt_push(out, top, end, BLUE, 1.2f, 0.7f * power, true);
}

// Lightning that crawls along the floor.
void crawl_push(SpriteBuilder& out, const Landing& arrival, size_t marine, float clock) {
    const float power = 1 - arrival.since / arrival.times.spark_fade;
    if (arrival.since < 0 || power <= 0.01f) return;
    const float step = std::floor(12 * clock);
    for (size_t i = 0; i < 5; ++i) {
        // A hash made from a sine, new twelve times a second. The largest 7 * i is 28, below 31,
        // so no two marines share a number.
        const float wave = std::sin(12.9898f * step + 78.233f * float(31 * marine + 7 * i));
        const float draw = std::abs(std::fmod(wave * 43758.547f, 1.0f));
        // 61 to 131 units at full power, shrinking towards 26 as the sparks fade.
        const float reach = 70 * power * (0.5f + draw) + 26;
        const Vec3 way{std::cos(TAU * draw) * reach, 1, std::sin(TAU * draw) * reach};
        bolt_push(out, arrival.floor + Vec3{0, 1.5f, 0}, arrival.floor + way, BLUE, 1.4f, power,
                  true);
    }
}

}  // namespace

void drawn_arrivals(SpritePass& pass) {
    const auto& marines = pass.game.players;
    for (size_t i = 0; i < marines.size(); ++i) {
        const Player& marine = marines[i];
        if (!marine_arrives(marine)) continue;
        const Landing arrival{.floor = raised(marine.pos, -EYE_HEIGHT),
                              .time = marine.state_time,
                              .since = marine_since_landing(marine),
                              .times = ARRIVALS[marine.state]};
        column_push(pass.out, pass.game.level, arrival);
        crawl_push(pass.out, arrival, i, pass.game.clock);
    }
}
