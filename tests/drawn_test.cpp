/*
 * Builds small scenes and measures the vertices that come out: their places, their light, their
 * texture coordinates or simply their number. A typical test puts a lamp, beam, shell or machine
 * into a Game, lets scene_build_static or scene_build_dynamic fill a builder, and reads its lists.
 * For sprites, sprites_clear comes before the build, since it hands over the view from the origin
 * along x; a test that needs another eye sets it after the clear. A drawing or a mote is six
 * corners, hence the steps of six.
 */
#include "render_scene/drawn.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "game/game.h"
#include "render_scene/scene_dynamic.h"
#include "render_scene/shot_looks.h"
#include "render_scene/sprites_build.h"
#include "small_game.h"

namespace {

// Looks along x from the origin.
SceneView view_along_x() {
    return {
        .right = {0, 0, 1},
          .up = {0, 1, 0},
          .forward = {1, 0, 0}
    };
}

void star_push(SpriteBuilder& out, float distance) {
    // The distance is handed over once more as the last argument, which comes back in the low 16
    // bits of kind.detail and tells the stars apart.
    flat_drawing_push(out, SpriteShape::star, {distance, 0, 0}, 1, {}, 0, distance);
}

}  // namespace

TEST(Drawn, TheFarthestDrawingsGiveWayToTheOthers) {
    // Glows and drawings share SPRITE_VERTEX_LIMIT. Three stars need 18 corners: with room for 17
    // the one at 30 goes, with room for 11 just the one at 10 stays. Those left are in order,
    // farthest first.
    const std::pair<size_t, std::vector<uint32_t>> cases[] = {
        {SPRITE_VERTEX_LIMIT - 18, {30, 20, 10}},
        {SPRITE_VERTEX_LIMIT - 17, {20, 10}    },
        {SPRITE_VERTEX_LIMIT - 11, {10}        },
        {SPRITE_VERTEX_LIMIT + 6,  {}          },
    };
    for (const auto& [glows, left] : cases) {
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        out.glows.resize(glows);
        for (const float distance : {20.0f, 10.0f, 30.0f}) star_push(out, distance);
        sprites_join_drawings(out);
        std::vector<uint32_t> seeds;
        for (size_t i = 0; i < out.flats.size(); i += 6)
            seeds.push_back(out.flats[i].kind.detail & 0xFFFF);
        EXPECT_EQ(seeds, left) << glows;
    }
}

TEST(Drawn, ADrawingComesForwardWithoutChangingOnTheScreen) {
    SpriteBuilder out;
    sprites_clear(out, view_along_x());
    flat_drawing_push(out, SpriteShape::star, {100, 40, 0}, 10, {}, 0, 0);
    // At its full distance this corner would be (100, 50, 10). Drawn nearer, it has to slide along
    // the line to the eye, so y / x stays 0.5 and z / x stays 0.1.
    const Vec3 corner = out.drawn[1].p;  // above, to the right
    EXPECT_LT(corner.x, 96);
    EXPECT_FLOAT_EQ(corner.y / corner.x, 0.5f);
    EXPECT_FLOAT_EQ(corner.z / corner.x, 0.1f);
}

TEST(Drawn, AFloorDrawingClimbsStepsButNoLedges) {
    const Level level = level_from_map(".1/.2");
    SpriteBuilder out;
    // The drawing reaches 10 to each side of x 64, where the second cell begins. A 1 in the map is
    // 24 high, so corners there rise to 25; a 2 is 48 high, and the drawing stays at 1.
    const auto highest = [&](float z) {
        out.drawn.clear();
        floor_drawing_push(out, level, {64, 1, z}, 10, 1, {}, {}, 0);
        float top = 0;
        for (const SpriteVert& corner : out.drawn) top = std::max(top, corner.p.y);
        return top;
    };
    EXPECT_EQ(highest(32), 25);
    EXPECT_EQ(highest(96), 1);
}

TEST(Drawn, AMarinesShotLeavesTheMuzzleAndFindsItsPath) {
    const Vec3 eye{0, 45, 0}, muzzle{18, 35, 6};
    const ShotStarts starts{
        {eye, muzzle}
    };
    const auto place = [&](float flown, bool from_marine) {
        return shot_place(starts,
                          {.pos = Vec3(flown, 45), .dir = Vec3(1), .from_marine = from_marine})
            .pos;
    };
    // The true place is (18, 45, 0), but a marine's shot is shown at the muzzle first; by 320 the
    // offset is gone. Another's shot is shown where it is.
    EXPECT_LT(length(place(18, true) - muzzle), 0.1f);
    EXPECT_EQ(place(18, false), (Vec3(18, 45, 0)));
    EXPECT_EQ(place(320, true), (Vec3(320, 45, 0)));
}

// A guest may hear both within one tick.
TEST(Drawn, AWarriorCanLoseTheWeaponOnItsShoulderAtOnce) {
    Game game = game_from_map("M.w");
    // Both builds share this cache, so what it remembers of the armed form must not keep the
    // weapon in the picture.
    SceneCache cache;
    const auto drawn = [&](uint8_t form) {
        game.machines[0].form = form;
        SceneBuilder out;
        scene_build_dynamic(game, rigs_shared(), out, {}, {}, TICK, cache);
        return out.insts.size();
    };
    const size_t armed = drawn(FIRST_SHOULDER_FORM);
    EXPECT_EQ(drawn(0), armed - 1);
}

TEST(Drawn, BeamsRunFromEndToEnd) {
    Game game;
    for (const BeamStyle style : {BeamStyle::lightning, BeamStyle::siege}) {
        game.beams = {
            {.start = {50, 0, -100}, .end = {50, 0, 100}, .strength = 1, .style = style}
        };
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        scene_build_static(game, {}, {}, {}, out);
        float least = 0, most = 0;
        for (const SpriteVert& corner : out.glows) {
            least = std::min(least, corner.p.z);
            most = std::max(most, corner.p.z);
        }
        EXPECT_NEAR(least, -100, 3);
        EXPECT_NEAR(most, 100, 3);
        // The second corner of the last six carries u at the end of the beam, and u counts length:
        // 200 from z -100 to 100.
        EXPECT_NEAR(out.glows[out.glows.size() - 5].u, 200, 0.01f);
    }
}

TEST(Drawn, TheBeamOfALampEndsWhereItMeetsTheFloor) {
    Game game;
    game.level = level_from_map(".../.2./...");
    game.level.lamps = {
        {.pos = Vec3(96, 150, 96),
         .colour = Vec3(1),
         .range = 900,
         .aim = Vec3(0, -1),
         .cone = 0.9f,
         .beam = LampBeam::shaft}
    };
    SpriteBuilder out;
    sprites_clear(out, view_along_x());
    scene_build_static(game, {}, {}, {.shaft_power = 1}, out);
    ASSERT_EQ(out.glows.size(), 6);
    // The shaft begins 3 below the lamp and ends near the raised floor at 48, long before its
    // range of 900.
    EXPECT_NEAR(out.glows[0].p.y, 147, 0.01f);
    EXPECT_NEAR(out.glows[2].p.y, 48, 4);
}

TEST(Drawn, TheWayOutBurnsOnceTheBossHasFallen) {
    Game game;
    game.level = level_from_map("...");
    game.level.exit = {96, 0, 32};
    const auto light = [&](bool boss_down) {
        game.boss_down = boss_down;
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        scene_build_static(game, {}, {}, {}, out);
        return out.icons.empty() ? 0 : out.icons[0].light.w;
    };
    EXPECT_LT(light(false), 0.1f);
    EXPECT_GT(light(true), 1);
}

TEST(Drawn, TheFloorWarnsWhereAShellComesDown) {
    Game game;
    game.level = level_from_map("...");
    const auto warning = [&](ProjectileType type, float age, float height) {
        game.projectiles = {
            {.pos = Vec3(96, height, 32), .dir = Vec3(0, -1), .age = age, .type = type}
        };
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        scene_build_static(game, {}, {}, {}, out);
        const auto ring = std::ranges::find_if(out.flats, [](const SpriteVert& corner) {
            return (corner.kind.shape & 0xFF) == uint32_t(SpriteShape::target);
        });
        // -1 stands for no ring, to tell it from a ring that is there with light 0, as under a
        // shell of age 0.
        return ring == out.flats.end() ? -1 : ring->light.w;
    };
    EXPECT_EQ(warning(ProjectileType::falling_shell, 0, 150), 0);
    EXPECT_NEAR(warning(ProjectileType::falling_shell, 2, 144), 0.846f, 0.001f);
    EXPECT_EQ(warning(ProjectileType::bolt, 2, 144), -1);
}

TEST(Drawn, DustShowsWhereLampsLightIt) {
    Game game;
    game.level = level_from_map("...../...../.....");
    const auto motes = [&](float lamp_x, float thickness) {
        game.level.lamps = {
            {.pos = Vec3(lamp_x, 60, 96), .colour = Vec3(2, 2, 2)}
        };
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        out.view.eye = {32, 45, 96};
        scene_build_static(game, {}, {}, {.dust_power = thickness}, out);
        return out.glows.size() / 6;
    };
    // Without dust there are no motes, and a lamp at x 900 is too far from a level 320 wide.
    EXPECT_EQ(motes(160, 0), 0);
    EXPECT_EQ(motes(900, 1), 0);
    EXPECT_GT(motes(160, 1), motes(160, 0.3f));
    EXPECT_LE(motes(160, 1), 130);
}

TEST(Drawn, LightGathersBeforeAHeavyShot) {
    Game game = game_from_map("M...t");
    Machine& turret = game.machines[0];
    const auto light = [&](MachineState state, float progress) {
        machine_choose_attack(turret, 0);
        turret.state = state;
        turret.state_time = progress * turret.state_length;
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        scene_build_static(game, {}, {}, {}, out);
        return out.glows.empty() ? 0 : out.glows[0].light.w;
    };
    EXPECT_EQ(light(MachineState::ready, 0.7f), 0);
    EXPECT_GT(light(MachineState::windup, 0), 0.2f);
    EXPECT_GT(light(MachineState::windup, 0.7f), light(MachineState::windup, 0.3f));
}

// A blink that quickens must not leap with the clock.
TEST(Drawn, WarningsBlinkEvenlyLateInAGame) {
    const auto shell = [](Game& game, float age) {
        // Falls 720 a second and would reach the floor at 1.3 seconds, after the last age tried.
        game.projectiles.push_back({.pos = Vec3(96, 720 * (1.3f - age), 32),
                                    .dir = Vec3(0, -1),
                                    .age = age,
                                    .type = ProjectileType::falling_shell});
    };
    const auto serpent = [](Game& game, float age) {
        Machine machine = machine_new(MachineKind::serpent, {96, 32}, game);
        machine_enter_state(machine, MachineState::deploy, 1.7f);
        machine.state_time = age;
        machine.body->surface_point = machine.pos;
        game.machines.push_back(std::move(machine));
    };
    const auto light = [](auto& place, float age) {
        Game game;
        game.level = level_from_map("...");
        // A late clock makes a leap show: if the phase were the clock times a growing rate, a
        // change of 0.001 in the rate would move it by 3 at 3000 seconds.
        game.clock = 3000 + age;
        place(game, age);
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        scene_build_static(game, {}, {}, {}, out);
        return out.glows.at(0).light.w;
    };
    for (float age = 0.1f; age < 1.2f; age += 0.05f) {
        EXPECT_NEAR(light(shell, age), light(shell, age + TICK / 4), 0.06f) << age;
        EXPECT_NEAR(light(serpent, age), light(serpent, age + TICK / 4), 0.06f) << age;
    }
}

// As one walks and climbs, motes come and go with next to no light.
TEST(Drawn, DustNeitherAppearsNorVanishesAtOnce) {
    Game game;
    game.level = level_from_map("......../......../......../......../........");
    game.level.lamps = {
        {.pos = Vec3(288, 120, 160), .colour = Vec3(2)}
    };
    struct Mote {
        Vec3 place;
        float light;
    };
    const auto motes_from = [&](Vec3 eye) {
        SpriteBuilder out;
        sprites_clear(out, view_along_x());
        out.view.eye = eye;
        scene_build_static(game, {}, {}, {.dust_power = 1}, out);
        std::vector<Mote> motes;
        for (size_t i = 0; i < out.glows.size(); i += 6) {
            const Vec4 light = out.glows[i].light;
            // Corners 0 and 2 lie across from each other, so their mean is the middle of the mote,
            // which stays put however the quad turns to the eye.
            motes.push_back({(out.glows[i].p + out.glows[i + 2].p) * 0.5f, light.x * light.w});
        }
        return motes;
    };
    // A mote is known again by its place. One that is gone counts as light 0, so a sudden end is a
    // leap as big as its light.
    const auto light_there = [](const std::vector<Mote>& motes, Vec3 place) {
        for (const Mote& mote : motes)
            if (length(mote.place - place) < 0.1f) return mote.light;
        return 0.0f;
    };
    float brightest = 0, leap = 0;
    std::vector<Mote> before = motes_from({150, 45, 100});
    for (float way = 1; way < 80; ++way) {
        // Steps of 1 along x and z and 0.25 up; the game's clock stands still, so the eye alone
        // changes.
        const std::vector<Mote> now = motes_from({150 + way, 45 + way / 4, 100 + way});
        // Compared both ways: first for motes that came or grew brighter, then for those that went
        // or dimmed.
        for (const auto& [place, light] : now) {
            brightest = std::max(brightest, light);
            leap = std::max(leap, light - light_there(before, place));
        }
        for (const auto& [place, light] : before)
            leap = std::max(leap, light - light_there(now, place));
        before = now;
    }
    // Without bright motes the limit on leaps would mean nothing.
    EXPECT_GT(brightest, 0.2f);
    EXPECT_LT(leap, brightest / 8);
}

TEST(Drawn, NoLampLightsDustBehindAWall) {
    Game game;
    game.level = level_from_map("...#.../...#.../...#...");
    game.level.lamps = {
        {.pos = Vec3(288, 60, 96), .colour = Vec3(2)}
    };
    SpriteBuilder out;
    sprites_clear(out, view_along_x());
    out.view.eye = {10, 45, 96};
    scene_build_static(game, {}, {}, {.dust_power = 1}, out);
    // The wall fills x 192 to 256, with the eye on one side and the lamp on the other. 250 leaves
    // a little room for the corners of a mote close to the wall.
    for (const SpriteVert& corner : out.glows) EXPECT_GT(corner.p.x, 250);
}

// Whoever stands in a machine would see nothing but the inside of its hull.
TEST(Drawn, TheEyeIsNeverInsideAPartOfAMachine) {
    Game game = game_from_map("M...b");
    const auto left_out = [&](Vec3 eye) {
        SceneCache cache;
        SceneBuilder out;
        scene_build_dynamic(game, rigs_shared(), out, {.eye = eye}, {}, TICK, cache);
        return std::ranges::count_if(out.bones, bone_is_collapsed);
    };
    const Vec3 body = machine_aim_point(game.machines[0]);
    // The view from 600 away is the measure, since bones may be collapsed for other reasons: an
    // eye 60 off the middle adds none, one in the middle does.
    EXPECT_EQ(left_out(body + Vec3{-60, 0, 0}), left_out(body + Vec3{-600, 0, 0}));
    EXPECT_GT(left_out(body), left_out(body + Vec3{-600, 0, 0}));
}
