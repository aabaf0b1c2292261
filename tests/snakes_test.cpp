/*
 * Checks the chain bodies of coils and serpents: first the spine alone, led by a head on a set
 * path, then a serpent that moves by its own behaviour, one that is shot to death, and one met in
 * a built sector. The movement tests rest on two measures, the sharpest bend between segments and
 * the largest change in a segment's length, taken tick by tick so that a brief kink cannot slip
 * by. The first three tests share the drawn hall.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/snakes.h"
#include "game/sectors.h"
#include "game/shots.h"
#include "small_game.h"

namespace {

constexpr float DEGREE = PI / 180;

// A flat hall, high enough for a serpent, with a marine in a corner.
Game hall_new() {
    constexpr size_t SIZE = 44;
    std::string map(SIZE, '#');
    for (size_t row = 2; row < SIZE; ++row)
        map += "/#" + std::string(SIZE - 2, row == 2 ? 'x' : '.') + "#";
    map += "/" + std::string(SIZE, '#');
    // Past the 44 walls of the top row, the '/' and the next row's '#', this is the second floor
    // cell of the first open row.
    map[SIZE + 3] = 'M';
    Game game = game_from_map(map);
    // Set after the map is built, which gives each cell a ceiling of 160.
    std::ranges::fill(game.level.ceil, 700.0f);
    return game;
}

constexpr Vec2 MIDDLE{22 * CELL_SIZE, 22 * CELL_SIZE};

// The sharpest bend of the body, in degrees. Deep in the ground it may turn as it likes.
float sharpest_bend(const Spine& spine) {
    float sharpest = 0;
    for (size_t i = 1; i + 1 < spine.joints.size(); ++i) {
        if (spine.joints[i].y < -2 * spine.thickness) continue;
        const Vec3 ahead = unit_vector(spine.joints[i - 1] - spine.joints[i]);
        const Vec3 behind = unit_vector(spine.joints[i] - spine.joints[i + 1]);
        // Two segments in line give 0 degrees. Rounding can push the dot product just past 1,
        // where the arc cosine has no value, hence the clamp.
        sharpest = std::max(sharpest, arc_cosine(clamp(dot(ahead, behind), -1, 1)) / DEGREE);
    }
    return sharpest;
}

// The largest relative error, whether longer or shorter: 10.01 for a length of 10 gives 0.001. The
// loop needs one joint more than there are segments.
float stretch(const Spine& spine) {
    float worst = 0;
    for (size_t i = 0; i < spine.segment_lengths.size(); ++i) {
        const float now = length(spine.joints[i] - spine.joints[i + 1]);
        worst = std::max(worst, std::abs(now / spine.segment_lengths[i] - 1));
    }
    return worst;
}

}  // namespace

TEST(Snakes, JointsGoWhereTheHeadHasBeen) {
    const Game game = hall_new();
    for (const MachineKind kind : {MachineKind::coil, MachineKind::serpent}) {
        Spine spine = coil_joint_setup(kind);
        const float longest = std::ranges::max(spine.segment_lengths);
        const float step = longest / 30;
        Vec3 head = at_height(MIDDLE, spine.thickness);
        float heading = 0;
        spine_lay_straight(spine, head, {1, 0, 0});
        // Reversed so that the pushes below carry on from the head's end. Without the starting
        // line, joints that have not left it yet would have no point nearby.
        std::vector<Vec3> way(spine.trail.rbegin(), spine.trail.rend());
        for (int tick = 0; tick < 4000; ++tick) {
            // Turns by at most 1/90 of a radian a tick. Over the 30 ticks that cover the longest
            // segment this makes a third of a radian, about 19 degrees, well under the limit of
            // 35.
            heading += step / (3 * longest) * sine(0.01f * float(tick));  // in wide bows
            head += view_direction(heading, 0) * step;
            way.push_back(head);
            spine_follow_head(spine, head, view_direction(heading, 0), game.level);
            ASSERT_LT(sharpest_bend(spine), 35.1f) << tick;
            ASSERT_LT(stretch(spine), 0.001f) << tick;
            // Each joint searches the whole way, which grows every tick, so this runs on just
            // eight of the 4000 ticks.
            if (tick % 500 != 0) continue;
            for (const Vec3 joint : spine.joints) {
                const auto off = [&](Vec3 point) { return length(point - joint); };
                ASSERT_LT(off(std::ranges::min(way, {}, off)), 0.12f * longest) << tick;
            }
        }
        // Even a head that turns on the spot does not break it.
        for (int tick = 0; tick < 600; ++tick) {
            head -= view_direction(heading, 0) * step;
            spine_follow_head(spine, head, -view_direction(heading, 0), game.level);
            ASSERT_LT(sharpest_bend(spine), 35.1f) << tick;
        }
    }
}

TEST(Snakes, ASerpentRoamsForTenMinutesWithoutAKink) {
    Game game = hall_new();
    Machine serpent = machine_new(MachineKind::serpent, MIDDLE, game);
    EXPECT_TRUE(serpent.closed) << "it waits under the floor";
    int outbreaks = 0, breaths = 0;
    float roamed = 0;
    for (int tick = 0; tick < 36000; ++tick) {
        const float angle = float(tick) * 0.002f;
        const Vec2 marine = MIDDLE + heading_direction(angle) * (700 * sine(0.31f * angle));
        // State and head from before the step. Comparing the states counts an outbreak or a breath
        // once, when it begins, however many ticks it lasts.
        const MachineState before = serpent.state;
        const Vec3 head = serpent.body->head_point;
        chain_body_step(game, serpent, at_height(marine, 0), true);
        roamed += length(serpent.body->head_point - head);
        outbreaks += serpent.state == MachineState::leap && before != MachineState::leap;
        breaths += serpent.state == MachineState::attack && before != MachineState::attack;
        ASSERT_LT(sharpest_bend(serpent.body->spine), 35.1f) << tick;
        ASSERT_LT(stretch(serpent.body->spine), 0.001f) << tick;
        ASSERT_LT(length(ground(serpent.body->head_point) - serpent.home), 1500) << tick;
    }
    EXPECT_GT(outbreaks, 15);
    EXPECT_GT(breaths, 30);
    EXPECT_GT(roamed, 60000) << "it is never stuck for long";
}

TEST(Snakes, ASerpentDiesVentByVent) {
    Game game = hall_new();
    game.machines.push_back(machine_new(MachineKind::serpent, MIDDLE, game));
    game.machines[0].id = 1;
    machine_alert_toward(game.machines[0], ground(game.players[0].pos));
    // A reference into the vector, so it holds as long as no machine is added.
    const Machine& serpent = game.machines[0];

    // From above, where the vents are.
    const auto shoot = [&](Vec3 point) {
        const Vec3 eye = raised(point, 80);
        const auto hits = machine_ray_hits(game, eye, {0, -1, 0}, 200);
        if (hits.empty()) return;
        const Vec3 struck = eye - Vec3{0, hits[0].distance, 0};
        machine_break_part(game, 0, hits[0].zone,
                           {.damage = 120, .point = struck, .source = ground(game.players[0].pos)});
    };
    const auto shoot_nail = [&](Vec3 point) {
        // Replaces whatever was in flight. The loop then steps projectiles alone, without a
        // game_step, until the nail is gone.
        game.projectiles = {
            {.pos = raised(point, 80),
             .dir = {0, -1, 0},
             .life = 1,
             .type = ProjectileType::nail,
             .from_marine = true}
        };
        while (!game.projectiles.empty()) projectiles_step(game);
    };
    int glanced_off = 0;
    for (int tick = 0; tick < 20000 && serpent.alive; ++tick) {
        game.players[0].health = 100;
        game_step(game, {}, {});
        const auto points = serpent_segment_points(game, 0);
        ASSERT_TRUE(!serpent.closed || snake_target_points(game, 0).empty());
        if (serpent.closed || tick % 60 != 0) continue;
        // Both vent shots are measured against this value: the nail must lower it at all, and
        // after the second shot the two together must have taken more than 50.
        const int health = serpent.health;
        shoot(serpent.body->spine.joints[9]);
        EXPECT_EQ(serpent.health, health) << "shots glance off the back";
        ++glanced_off;
        if (points.empty()) continue;
        shoot_nail(points[0].point);
        EXPECT_LT(serpent.health, health) << int(points[0].vent);
        shoot(points[0].point);
        EXPECT_LT(serpent.health, health - 50) << int(points[0].vent);
    }
    EXPECT_GT(glanced_off, 5);
    EXPECT_FALSE(serpent.alive);
    // 31 stands for the lowest five bits: all five must be set, whatever the higher ones hold.
    EXPECT_EQ(serpent.parts.broken_zones & 31, 31) << "its vents first, then the furnace";
    for (int tick = 0; tick < 300; ++tick) game_step(game, {}, {});
    EXPECT_EQ(game.machines[0].body->spine.pieces.size(), 24u) << "it has fallen apart";
}

TEST(Snakes, TheBossOfTheBoreLiesInTheOpenAndWakes) {
    Game game = game_new(0);
    sector_enter(game, level_build(2), false);
    const auto serpent = std::ranges::find(game.machines, MachineKind::serpent, &Machine::kind);
    ASSERT_NE(serpent, game.machines.end());
    const Vec3 tail = serpent->body->spine.joints.back();
    EXPECT_GT(tail.y, level_floor_at(game.level, ground(tail)));
    Player& marine = game.players[0];
    marine.state = IN_PLAY;
    marine.pos = at_height(serpent->home + heading_direction(0.4f) * 600, EYE_HEIGHT);
    bool strikes = false;
    for (int tick = 0; tick < 1200; ++tick) {
        marine.health = 100;
        game_step(game, {}, {});
        // Once true it stays true, as the attack may be over before the loop ends.
        strikes |= serpent->state == MachineState::attack;
    }
    EXPECT_TRUE(strikes);
}
