/*
 * Checks the wrecks that machines and marines turn into. The tests cover how many bodies a rig
 * gets, that a wreck begins in the pose last drawn, that pistons stay joined, and that falls come
 * to rest and ride on lifts. Most compare bone matrices from the ragdoll with points of the rig.
 * The long falls run in parallel and are judged afterwards.
 */
#include <gtest/gtest.h>

#include <map>

#include "allocations.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "fall.h"
#include "full_fight.h"
#include "game/game_tick.h"
#include "levels/levels_parse.h"
#include "levels/world.h"
#include "render_scene/scene_dynamic.h"
#include "small_game.h"

namespace {

// The name must be in the shared list, as the result of the search is used directly. The reference
// stays tied to that list.
const NamedRig& rig_named(std::string_view name) {
    return *std::ranges::find(rigs_shared(), name, &NamedRig::name);
}

}  // namespace

TEST(Ragdolls, HaveTheBodiesOfTheirKind) {
    const std::pair<std::string_view, size_t> cases[] = {
        {"grey",                         13},
        {"marine_yellow",                13},
        {"boss_broodmother_champion",    21},
        {"driller_armoured",             4 },
        {"boss_overlord_champion_giant", 0 },
        {"coil_head",                    0 },
        {"decor_crate",                  0 },
    };
    for (const auto& [name, bodies] : cases) {
        const auto ragdoll = fall_begin(rig_named(name), fall_ground(0));
        // Rigs that do not fall give no ragdoll at all, which counts as 0 bodies.
        EXPECT_EQ(ragdoll ? ragdoll->bodies.size() : 0, bodies) << name;
    }
}

// A machine that dies does not jump: what hangs on each part stays where it was.
TEST(Ragdolls, StartWhereTheMachineStood) {
    const auto& [name, rig] = rig_named("brute");
    const std::vector<PartMatrix> pose = rig_pose_evaluate(rig,
                                                           std::array{
                                                               ClipLayer{.clip = 1, .time = 0.4f}
    },
                                                           {.body_yaw = 0.5f});
    const RagdollStart start{
        .rig_name = name, .pose = pose, .position = {100, 20, 300},
                .yaw = PI / 2
    };
    const auto ragdoll = ragdoll_build(7, rig, start, {}, {});
    // No step has been taken yet, so the 0.3 must make no difference to the pose.
    const std::vector<PartMatrix> drawn = ragdoll_bone_matrices(*ragdoll, 0.3f);
    for (size_t i = 0; i < rig.positions.size(); ++i) {
        const size_t part = rig.bindings[i].a;
        const Vec3 posed = pose[part] * rig.positions[i];  // +x turns toward +z
        // Applies the yaw of PI / 2 by hand: a point at (1, 0, 0) comes to (0, 0, 1), and the
        // place of the machine is added last.
        const Vec3 stood = Vec3{-posed.z, posed.y, posed.x} + start.position;
        ASSERT_LT(length(drawn[part] * rig.positions[i] - stood), 0.01f) << rig.parts[part].name;
    }
}

// From the last picture of the machine to the first of its wreck, in the midst of a fight.
TEST(Ragdolls, TakeOverFromTheMachineWithoutAJump) {
    Game game = full_fight_new();
    SceneCache cache;
    std::map<uint8_t, std::vector<Vec3>> last;  // where the parts of each machine were seen
    size_t fallen = 0;
    for (int tick = 0; tick < 60 * 12; ++tick) {
        full_fight_step(game);
        // After a second and a half every machine is left with 1 health, so that the next hits in
        // the fight make many wrecks.
        if (tick == 90)
            for (Machine& machine : game.machines) machine.health = 1;
        for (const Ragdoll& wreck : game.ragdolls) {
            // This runs before the scene is built below, so the map still holds the places from an
            // earlier tick, when the machine was alive.
            const auto seen = last.find(wreck.owner);
            if (seen == last.end()) continue;
            const Rig& rig = rig_named(wreck.rig_name).rig;
            const std::vector<PartMatrix> drawn = ragdoll_bone_matrices(wreck, 0);
            float jump = 0;
            for (size_t i = 0; i < drawn.size(); ++i)
                jump = std::max(jump, length(drawn[i] * rig.parts[i].pivot - seen->second[i]));
            EXPECT_LT(jump, 12) << wreck.rig_name;  // as far as limbs move in a tick
            // Forgetting the owner makes sure that a wreck is compared only when it first appears
            // and not while it falls.
            last.erase(seen);
            ++fallen;
        }
        // The lists are thrown away; the scene is built for the poses that it leaves in the cache.
        SceneBuilder lists;
        scene_build_dynamic(game, rigs_shared(), lists, {.eye = game.players[0].pos}, {}, TICK,
                            cache);
        for (const Machine& machine : game.machines) {
            const auto pose = cache.machines.poses.find({machine.id, machine.kind});
            // A pose not refreshed in this tick is out of date and must not be recorded.
            if (pose == cache.machines.poses.end() || pose->second.last_seen != game.clock)
                continue;
            const Rig& rig = rig_named(machine_rig_name(machine)).rig;
            std::vector<Vec3>& places = last[machine.id];
            places.clear();
            const MachineDrawEntry& entry = pose->second;
            for (size_t i = 0; i < rig.parts.size(); ++i) {
                const Vec3 p = bone_point(entry.bones[i], rig.parts[i].pivot);
                // Bones are relative to the machine, whereas the wreck's matrices give places in
                // the world, so the yaw and position are applied here. With a heading of (0, 1)
                // the point (1, 0, 0) turns to (0, 0, 1).
                const Vec2 ahead = heading_direction(entry.yaw);
                places.push_back(entry.position + Vec3{p.x * ahead.x - p.z * ahead.z, p.y,
                                                       p.z * ahead.x + p.x * ahead.z});
            }
        }
    }
    // Without this the test would pass even if no wreck had been compared.
    EXPECT_GT(fallen, 8u);
}

// A cylinder on the thigh and its rod, which ends on the shin.
TEST(Ragdolls, PistonsReachFromEndToEnd) {
    // A copy, so that the parts added below do not end up in the shared list.
    NamedRig brute = rig_named("brute");
    Rig& rig = brute.rig;
    const size_t thigh = *rig_part(rig, "leg1"), shin = *rig_part(rig, "leg1_shin");
    // These are the indices the next two parts will get, so the cylinder has to be pushed before
    // the rod.
    const size_t cylinder = rig.parts.size(), rod = cylinder + 1;
    const Vec3 top = rig.parts[thigh].pivot + Vec3{6, 0, 0};
    const Vec3 foot = rig.parts[shin].pivot + Vec3{6, 0, 0};
    rig.parts.push_back({thigh, "piston", top});
    rig.parts.push_back({thigh, "piston_rod", foot});

    const Level floor = fall_ground(0);
    Ragdoll ragdoll = *fall_begin(brute, floor);
    for (int tick = 0; tick < 40; ++tick) ragdoll_step(ragdoll, TICK, floor);
    const std::vector<PartMatrix> drawn = ragdoll_bone_matrices(ragdoll, 1);
    const Vec3 start = drawn[thigh] * top, end = drawn[shin] * foot;
    EXPECT_LT(length(drawn[cylinder] * top - start), 0.01f);
    // The rod hangs on the thigh like the cylinder, yet its end must follow the shin.
    EXPECT_LT(length(drawn[rod] * foot - end), 0.01f);
    const Vec3 line = drawn[cylinder].rotation * (foot - top);
    // The dot product over both lengths is the cosine of the angle between them; above 0.999 they
    // are less than 3 degrees apart.
    EXPECT_GT(dot(line, end - start), 0.999f * length(line) * length(end - start));
    EXPECT_GT(std::abs(length(end - start) - length(foot - top)), 1);  // the knee has bent
}

// `show falls` pictures the same.
TEST(Ragdolls, ComeToRestInOnePiece) {
    struct Fall {
        const NamedRig* rig;
        const Level* level;
        Ragdoll ragdoll;
        size_t allocations = 0;
    };
    const Level floor = fall_ground(0), steps = fall_ground(24);
    std::vector<Fall> falls;
    for (const NamedRig& rig : rigs_shared())
        for (const Level* const level : {&floor, &steps})
            if (auto ragdoll = fall_begin(rig, *level)) falls.push_back({&rig, level, *ragdoll});
    // 18 * 3 + 5 makes 59 rigs that fall, and each falls on both grounds: 118 in all.
    EXPECT_EQ(falls.size(), 2 * (18 * 3 + 5));  // machines in three ranks, marines in five colours

    // The list is complete by now, so its entries stay in place while the workers each change
    // their own. The levels are shared but only read.
    parallel_for(falls.size(), [&](size_t i) {
        auto& [rig, level, ragdoll, allocations] = falls[i];
        const size_t before = allocations_counted();
        while (ragdoll.age < 7) ragdoll_step(ragdoll, TICK, *level);
        allocations = allocations_counted() - before;
    });
    size_t folded = 0;  // a leg may be caught under a heavy body
    for (const auto& [rig, level, ragdoll, allocations] : falls) {
        SCOPED_TRACE(rig->name);
        const auto [gap, bend, depth] = fall_judge(rig->rig, ragdoll, *level);
        EXPECT_TRUE(ragdoll.frozen);
        EXPECT_EQ(allocations, 0);
        EXPECT_LT(gap, 3);
        // On steps of 24 a body may sink in deeper at an edge than on the flat floor.
        EXPECT_LT(depth, level == &floor ? 6 : 20);
        folded += bend > 15;
    }
    // The whole-number division 118 / 20 gives 5, so at most 4 falls may end with a leg folded.
    EXPECT_LT(folded, falls.size() / 20);
}

TEST(Ragdolls, RideOnLifts) {
    Game game = game_from_map(".");
    game.level = fall_ground(0);
    const auto [x, z] = world_cell_at(FALL_START);
    // Nine lifts cover the start cell and its neighbours, so that the whole wreck rides and no
    // limb lies on fixed ground.
    for (int dx = -1; dx <= 1; ++dx)
        for (int dz = -1; dz <= 1; ++dz)
            game.level.lifts.push_back({.cx = x + dx, .cz = z + dz, .to = 100});
    level_finish(game.level);
    const NamedRig& grey = rig_named("grey");
    game.ragdolls.push_back(*fall_begin(grey, game.level));
    Ragdoll& wreck = game.ragdolls[0];
    // The wreck has to lie still first, because its height is measured next and serves as the base
    // for the ride.
    for (int tick = 0; tick < 60 * 8; ++tick) ragdolls_step(game);
    EXPECT_TRUE(wreck.frozen);

    const float lay = wreck.bodies[0].position.y;
    for (int tick = 1; tick <= 60 * 4; ++tick) {
        for (MovingFloor& lift : game.level.lifts) {
            // The lifts rise by 1 a tick, so at tick 50 the floor is at 50. From tick 100 they
            // stand at the top, and the remaining ticks check that the wreck stays up there.
            lift.moving = tick < 100;
            lift.t = std::min(float(tick) / 100, 1.0f);
        }
        ragdolls_step(game);
        const float floor = game.level.lifts[0].t * 100;
        ASSERT_NEAR(wreck.bodies[0].position.y, lay + floor, 8) << tick;
    }
    EXPECT_TRUE(wreck.frozen);
}
