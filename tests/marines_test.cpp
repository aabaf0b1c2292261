/*
 * Checks how marines are posed and drawn: their grip and aim, how they lie when down, their stride
 * and their fall. The first two tests ask marine_stance for a pose, which has one matrix for each
 * part of the rig, and measure points that these matrices move. The stride test feeds
 * marine_anim_update picture by picture, and the last one builds whole scenes with a SceneCache
 * that lasts from picture to picture.
 */
#include "render_scene/marines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "gfx/weapon_looks.h"
#include "render_scene/scene_dynamic.h"
#include "small_game.h"

namespace {

// The rig must have been loaded, because the result is used without a check. The weapon test
// therefore asserts that a rig is there before it asks for it.
const Rig& rig_of(std::string_view name) {
    return *rig_find_loaded(rigs_shared(), name);
}

// Between a point and what is nearest of a weapon, in units of the rig. Its own hands do not count.
float distance_to(const Rig& weapon, const PartMatrix& held, Vec3 point) {
    // Measures to the corners of the mesh and not to its faces. If no part counts, 1000 remains,
    // which fails the limits below.
    float nearest = 1000;
    for (size_t i = 0; i < weapon.positions.size(); ++i) {
        const std::string& part = weapon.parts[weapon.bindings[i].a].name;
        if (part.starts_with("hand") || part == "index") continue;
        nearest = std::min(nearest, length(held * weapon.positions[i] - point));
    }
    return nearest;
}

Vec3 posed_centre(const Rig& rig, const MarineStance& stance, std::string_view part) {
    const size_t i = *rig_part(rig, part);
    return stance.pose[i] * rig.part_centres[i];
}

}  // namespace

TEST(Marines, HoldEveryWeaponInBothHandsAndPointItAtTheirTarget) {
    const Rig& rig = rig_of("marine");
    const WeaponMount mount = *rig_weapon_mount(rig);
    for (uint8_t slot = SHOTGUN; slot < WEAPONS; ++slot) {
        ASSERT_TRUE(rig_find_loaded(rigs_shared(), WEAPON_LOOKS[slot].rig))
            << "no rig " << WEAPON_LOOKS[slot].rig;
        const Rig& weapon = rig_of(WEAPON_LOOKS[slot].rig);
        const Vec3 muzzle = weapon.parts[*rig_part(weapon, "muzzle")].pivot;
        for (const float pitch : {-PITCH_HIGHEST, -0.5f, 0.0f, 0.5f, PITCH_HIGHEST}) {
            for (const float twist : {-1.0f, 0.0f, 1.0f}) {
                SCOPED_TRACE(testing::Message()
                             << WEAPON_LOOKS[slot].rig << " pitch " << pitch << " twist " << twist);
                Player marine{.pos = Vec3(0, EYE_HEIGHT), .yaw = 0.4f, .pitch = pitch};
                marine.gear.weapon = slot;
                // A direction of length 1 from yaw and pitch, so the target lies 400 units from
                // the eye, straight along the view.
                const Vec3 way{std::cos(pitch) * std::cos(marine.yaw), std::sin(pitch),
                               std::cos(pitch) * std::sin(marine.yaw)};
                const Vec3 target = Vec3{0, EYE_HEIGHT, 0} + way * 400;
                const MarineStance stance =
                    marine_stance({.twist = twist}, marine, rig, target, muzzle);

                // Leads from the weapon's own space into the marine's: first the seat within the
                // mount, then the pose of the part that carries it.
                const PartMatrix held = stance.pose[mount.part] * mount.seat;
                EXPECT_LT(distance_to(weapon, held, posed_centre(rig, stance, "hand_r")), 5);
                EXPECT_LT(distance_to(weapon, held, posed_centre(rig, stance, "hand_l")), 5);
                // The target is given in the world and the muzzle in the marine's space, so the
                // target has to be brought over before the two are compared.
                const Vec3 sight = marine_model_point(stance, target) - held * muzzle;
                const Vec3 barrel = held.rotation * Vec3(1, 0, 0);
                // The product is divided by the length of the sight alone, so the rotation must
                // not stretch the barrel. A cosine of 0.998 is about 3.6 degrees.
                EXPECT_GT(dot(barrel, sight) / length(sight), 0.998f);  // within 4 degrees
            }
        }
    }
}

TEST(Marines, LieOnTheFloorWhileTheyAreDown) {
    const Rig& rig = rig_of("marine");
    const Player marine{.pos = Vec3(0, EYE_HEIGHT), .bleed_out = 10};
    // Time 0 is among them, so the marine must lie low from the first picture on. The lowest
    // corner stays within 1 of the floor, neither sunk in nor floating.
    for (const float time : {0.0f, 0.2f, 0.5f, 3.0f}) {
        const MarineStance stance = marine_stance({.downed_clock = time}, marine, rig, {}, {});
        float lowest = 1000;
        for (size_t i = 0; i < rig.positions.size(); ++i)
            lowest = std::min(lowest, (stance.pose[rig.bindings[i].a] * rig.positions[i]).y);
        EXPECT_NEAR(lowest, 0, 1);
        EXPECT_LT(posed_centre(rig, stance, "chassis").y, 12);
        EXPECT_LT(posed_centre(rig, stance, "head").y, 40);
    }
}

// More pictures than ticks show a marine at places between them, while the game's clock stands.
TEST(Marines, StrideAsFarAsTheyAreSeenToGoInEveryFrameRate) {
    constexpr float SPEED = 320;
    for (const float rate : {30.0f, 60.0f, 144.0f, 240.0f}) {
        MarineAnim anim;
        float clock = 0;
        for (float time = 0; time < 2; time += 1 / rate) {
            // The game's clock moves in whole ticks while the place follows the time of the
            // picture. Two pictures within one tick thus show a marine who has moved though 0
            // seconds have passed, and the speed must still come out as 320, give or take 32.
            const float ticked = std::floor(time / TICK) * TICK;
            const Player marine{.pos = Vec3(SPEED * time, EYE_HEIGHT)};
            marine_anim_update(anim, marine, rig_of("marine"), 0, ticked - clock);
            clock = ticked;
        }
        EXPECT_NEAR(length(anim.velocity), SPEED, 0.1f * SPEED) << rate;
    }
}

TEST(Marines, FallWhenTheyDieAndKeepTheirWeapon) {
    Game game = game_from_map("#######/#M.M..#/#######");
    SceneCache cache;
    SceneBuilder drawn;
    // The game itself is not run here: the 1 / 30 second given to each picture is all the time
    // that passes. The cache must outlive the pictures, while drawn starts empty for each.
    const auto frames = [&](int count) {
        for (int i = 0; i < count; ++i) {
            drawn = {};
            scene_build_dynamic(game, rigs_shared(), drawn, {}, {}, 1.0f / 30, cache);
        }
    };
    const auto item_of = [&](std::string_view name) {
        return std::ranges::find_if(drawn.draws, [&](const DrawItem& item) {
            return item.mesh.kind == MeshKind::rig && !item.in_hand &&
                   rigs_shared()[item.mesh.index].name == name;
        });
    };
    frames(2);
    ASSERT_NE(item_of("marine_red"), drawn.draws.end());
    // Kept as a number because the item found is gone once the next picture is built.
    const float height = item_of("marine_red")->centre.y;
    game.players[1].alive = false;
    // 90 pictures are three seconds, time enough for the fall.
    frames(90);
    ASSERT_NE(item_of("marine_red"), drawn.draws.end());
    EXPECT_LT(item_of("marine_red")->centre.y, height - 10);
    EXPECT_NE(item_of("weapon_shotgun"), drawn.draws.end());
}
