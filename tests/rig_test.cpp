/*
 * Checks the text formats of rigs and models, the set of rigs that the game loads, and how clips
 * and bends pose a rig. rig_read gives a rig or a fault, rig_part_model_point the place of a part
 * under clip layers and bends, and anim_resolve_action_clip the clip and time for an action. The
 * small rigs are grown from TRIANGLE, so added lines and vertices are numbered on from it.
 */
#include "rigs/rig.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "game/records.h"
#include "rigs/anim.h"
#include "rigs/mesh.h"

namespace {

// A triangle on the ground, as five good lines.
constexpr std::string_view TRIANGLE =
    "part hull - 0 0 0\n"
    "v 0 0 0\n"
    "v 0 0 1\n"
    "v 1 0 0\n"
    "f 0 1 2 FF8000\n";

std::string fault_of(std::string_view more) {
    const auto rig = rig_read(std::string(TRIANGLE).append(more));
    return rig ? "" : rig.error();
}

}  // namespace

TEST(Rigs, ASpoiltTextNamesItsLineAndFault) {
    // Remarks and blank lines are counted too, which puts the bad clips line on 9. Faults that
    // show only once the text or clip has ended, such as 2 keys of 4, name no line.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"",                                                     ""                                                                  },
        {"# a remark\n\r\n  \nclips grey",                       "line 9: clips grey: unknown line"                                  },
        {"part hull - 0 0 0",                                    "line 6: part hull - 0 0 0: bad pivot or repeated part"             },
        {"part fin keel 0 0 0",                                  "line 6: part fin keel 0 0 0: parent is not defined yet"            },
        {"f 0 1 3 FF8000",                                       "line 6: f 0 1 3 FF8000: bad face"                                  },
        {"f 0 1 red",                                            "line 6: f 0 1 red: bad colour"                                     },
        {"t 0,0,0 1,0,1 2,1",                                    "line 6: t 0,0,0 1,0,1 2,1: a textured face is index,u,v per corner"},
        {"tex 2\npal 1 2\npx 02",                                "line 8: px 02: pixel outside the palette"                          },
        {"tex 2\npal 1 2\npx 01",                                "texture has 2 pixels, expected 2 rows"                             },
        {"t 0,0,0 1,0,1 2,1,0",                                  "textured faces without a texture"                                  },
        {"track hull",                                           "line 6: track hull: track outside a clip"                          },
        {"clip idle 8 4 loop\ntrack hull\nk 0 0 0 0.4",
         "line 8: k 0 0 0 0.4: quaternion is not a rotation"                                                                         },
        {"clip idle 8 4 loop\ntrack hull\nk 0 0 0 1\nk 0 0 0 1",
         "clip idle: part hull has 2 keys of 4"                                                                                      },
        {"rope chain hull 0 0 0 9 65 1 102030",
         "line 6: rope chain hull 0 0 0 9 65 1 102030: bad rope numbers"                                                             },
    };
    for (const auto& [more, fault] : cases) EXPECT_EQ(fault_of(more), fault) << more;
}

TEST(Rigs, FacesShadeAsOneBelowTheSmoothingAngle) {
    // A second triangle, folded up along the edge of the first: on the same part, or on another.
    for (const bool same_part : {true, false}) {
        for (const int fold : {39, 41}) {
            const float angle = float(fold) * 0.0174533f;
            // The new triangle repeats the two vertices of the edge as 3 and 4, so normals can be
            // joined only by place, not by index. Its own normal is (sin, cos, 0) against (0, 1,
            // 0) of the first, which makes the angle between them the fold itself.
            const std::string text = fmt::format("{}{}v 0 0 0\nv 0 0 1\nv {} {} 0\nf 3 5 4 FF8000",
                                                 TRIANGLE, same_part ? "" : "part fin - 0 0 0\n",
                                                 -std::cos(angle), std::sin(angle));
            const auto rig = rig_read(text);
            ASSERT_TRUE(rig) << rig.error();
            const Vec3 first = rig->corners[rig->faces[0].corner[0]].normal;
            const Vec3 second = rig->corners[rig->faces[1].corner[0]].normal;
            // Both corners lie at the origin. They share a normal at 39 degrees on one part, but
            // not at 41, nor across two parts.
            EXPECT_EQ(length(first - second) < 0.001f, same_part && fold < 40)
                << fold << " on the same part: " << same_part;
        }
    }
}

TEST(Rigs, EverythingThatTheGameShowsIsThere) {
    const std::span<const NamedRig> rigs = rigs_shared();
    // A rig that is added or taken away changes this sum.
    EXPECT_EQ(rigs.size(), 141 + 4);
    for (const auto& [name, rig] : rigs) EXPECT_FALSE(rig.faces.empty()) << name;

    const Rig* const marine = rig_find_loaded(rigs, "marine");
    const Rig* const red = rig_find_loaded(rigs, "marine_red");
    ASSERT_TRUE(marine && red);
    // The red marine has as many clips as the plain one and differs in its texture.
    EXPECT_EQ(red->clips.size(), marine->clips.size());
    EXPECT_NE(red->texels, marine->texels);

    const Rig* const champion = rig_find_loaded(rigs, "arsenal_champion");
    const Rig* const giant = rig_find_loaded(rigs, "arsenal_champion_giant");
    ASSERT_TRUE(champion && giant);
    EXPECT_FLOAT_EQ(giant->height, champion->height * 1.8f);

    // Parts of this rig carry a number before their name, and the plain serpent is not among the
    // shared rigs.
    const auto serpent = rig_load("serpent_champion");
    ASSERT_TRUE(serpent);
    EXPECT_TRUE(rig_part(*serpent, "0:furnace"));
    EXPECT_TRUE(rig_part(*serpent, "23:chassis"));
    EXPECT_EQ(rig_find_loaded(rigs, "serpent"), nullptr);

    ASSERT_EQ(models_shared().size(), FIRST_WEAPON_MODEL + WEAPONS);
    for (const Model& model : models_shared()) EXPECT_GT(model.faces.size(), 40);
}

TEST(Models, AreReadAsFarAsTheyMakeSense) {
    // The v line with two numbers is dropped and takes no index, which leaves vertices 0 to 4. The
    // last of them sets the height of 9 though no face uses it. Four corners give two triangles,
    // the last colour on a line counts, and the two f lines with a bad index or no colour are
    // dropped: 2 + 1 = 3 faces.
    const Model model = model_read(
        "# vantrell model\n"
        "v -1 0 -1\nv 1 0\nv 1 0 -1\nv 1 0 1\nv -1 0 1\nv 5 9 5 8\n"
        "f 0 3 2 1 203040\n"  // becomes two triangles
        "f 0 2 1 304050 00AA10\n"
        "f 0 1 7 203040\n"  // no such vertex
        "f 0 0 1\n"
        "nonsense\n");
    ASSERT_EQ(model.vertices.size(), 5);
    ASSERT_EQ(model.faces.size(), 3);
    EXPECT_EQ(model.faces[0].normal, (Vec3{0, 1, 0}));
    EXPECT_EQ(model.faces[2].colour, 0x00AA10u);
    EXPECT_EQ(model.height, 9);
}

TEST(Poses, ClipsAreHeldWrappedAndBlended) {
    const auto rig =
        rig_read(std::string(TRIANGLE) +
                 "clip walk 8 4 loop\ntrack hull\n"
                 "k 0 0 0 1 0 0 0\nk 0 0 0 1 8 0 0\nk 0 0 0 1 8 0 0\nk 0 0 0 1 4 0 0\n"
                 "clip fall 10 2 once\ntrack hull\nk 0 0 0 1 0 0 0\nk 0 0 0 1 0 -6 0\n");
    ASSERT_TRUE(rig) << rig.error();
    struct Case {
        std::vector<ClipLayer> layers;
        Vec3 place;
    };
    // The walk moves x through 0, 8, 8, 4 at 8 frames a second: 0.0625 s is frame 0.5, so 4, and
    // 0.4375 s is frame 3.5, halfway from 4 back to 0. The fall holds its first and last key
    // outside its time. A later layer is mixed over the earlier by its weight: 8 * 0.25 = 2 and -6
    // * 0.75 = -4.5.
    const Case cases[] = {
        {{},                              {0, 0, 0}    },
        {{{0, 0.0625f, 1}},               {4, 0, 0}    },
        {{{0, 0.4375f, 1}},               {2, 0, 0}    }, // between the last key and the first
        {{{1, 5, 1}},                     {0, -6, 0}   },
        {{{1, -1, 1}},                    {0, 0, 0}    },
        {{{1, 5, 1}, {0, 0.125f, 0.25f}}, {2, -4.5f, 0}},
        {{{7, 0, 1}, {1, 5, 0}},          {0, 0, 0}    }, // no such clip, no weight
    };
    for (const auto& [layers, place] : cases)
        EXPECT_EQ(rig_part_model_point(*rig, layers, {}, 0), place);
}

TEST(Poses, BodyAndHeadTurnTowardTheirAim) {
    // Leaving out 18 characters cuts off the first line of TRIANGLE, so that its face belongs to
    // the body, whose pivot is at height 10. The nose is part 2 and has no faces; its pivot is
    // what the cases follow.
    const auto rig = rig_read("part body - 0 10 0\n" + std::string(TRIANGLE).substr(18) +
                              "part head body 0 20 0\npart nose head 5 20 0\n");
    ASSERT_TRUE(rig) << rig.error();
    constexpr float QUARTER = 1.5707964f;
    // The first two bends turn and tilt the body, the last two the head upon it. Tilting the body
    // by a quarter carries the nose from (5, 10) off its pivot to (-10, 5), hence (-10, 15, 0).
    const std::pair<PartBends, Vec3> cases[] = {
        {{},                       {5, 20, 0}  },
        {{QUARTER, 0, 0, 0},       {0, 20, 5}  }, // turns x toward z
        {{QUARTER, 0, QUARTER, 0}, {-5, 20, 0} },
        {{0, 0, 0, QUARTER},       {0, 25, 0}  }, // looks up
        {{0, QUARTER, 0, 0},       {-10, 15, 0}},
    };
    for (const auto& [bends, nose] : cases) {
        const Vec3 at = rig_part_model_point(*rig, {}, bends, 2);
        EXPECT_LT(length(at - nose), 0.001f) << at.x << " " << at.y << " " << at.z;
    }
}

TEST(Actions, FindTheirClipAndTheMomentOfTheBlow) {
    std::vector<RigClip> clips(3);
    clips[0] = {.name = "idle", .frames = 20, .fps = 10, .looping = true};
    clips[1] = {
        .name = "attack", .events = {{0.1f, "step"}, {0.5f, "hit"}},
             .frames = 10, .fps = 10
    };
    clips[2] = {.name = "walk", .frames = 11, .fps = 10, .looping = true};
    constexpr float MARKS[] = {0.4f};
    struct Case {
        std::string_view action;
        float phase;
        std::span<const float> marks;
        size_t clip;
        float time;
    };
    // Without marks the phase runs over the clip: 0.7 * 0.9 s = 0.63, as ten frames have nine
    // steps between them. A looping clip counts the step back to its start, so the walk lasts 1.1
    // s. With a mark at 0.4 the hit at 0.5 s falls on that phase: 0.2 gives 0.25, and 0.7, halfway
    // from 0.4 to 1, gives halfway from 0.5 to 0.9.
    const Case cases[] = {
        {"attack",       0.7f, {},    1, 0.63f },
        {"attack",       0.2f, MARKS, 1, 0.25f },
        {"attack",       0.7f, MARKS, 1, 0.7f  },
        {"attack_spear", 1,    {},    1, 0.9f  },
        {"run",          0.5f, {},    2, 0.55f },
        {"beam",         0.9f, {},    1, 0.27f },
        {"leap",         0.5f, {},    1, 0.225f},
        {"land",         0.2f, {},    0, 0     },
        {"charge",       0.5f, {},    0, 0     },
    };
    for (const auto& [action, phase, marks, clip, time] : cases) {
        const auto found = anim_resolve_action_clip(clips, action, phase, marks);
        ASSERT_TRUE(found) << action;
        EXPECT_EQ(found->clip, clip) << action;
        EXPECT_NEAR(found->time, time, 0.0001f) << action;
    }
    // An action with neither a clip nor a substitute gives nothing.
    EXPECT_FALSE(anim_resolve_action_clip(clips, "dance", 0, {}));
}
