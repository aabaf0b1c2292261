/*
 * Checks what is drawn to warn of falling things: rings on the floor, fires, and how high the
 * lights hang. Each case starts from a new game in a walled room, places at most one meteor or
 * load in it, and has the static scene built into a SpriteBuilder. The corners of the flat sprites
 * are then counted by shape, and the highest glow is compared with a range of heights. No tick
 * runs between placing and building, so the state that a case gives is the state that is drawn.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "render_scene/sprites_build.h"
#include "small_game.h"

namespace {

struct SeenSprites {
    long rings = 0;   // drawings on the floor where something will land
    long fires = 0;   // that burn there
    float glow = -1;  // height of the highest light
};

// The eye at z 700 looks towards smaller z, so what the helpers place at x 300, z 300 lies ahead
// of it. The counts are of corners and not of whole sprites, which is enough because the test just
// asks whether there are any.
SeenSprites sprites_seen(const Game& game) {
    SpriteBuilder out;
    sprites_clear(out, {
                           .eye = {100, 40, 700},
                             .forward = {0,   0,  -1 }
    });
    scene_build_static(game, {}, {}, {}, out);
    const auto count = [&](SpriteShape shape) {
        return std::ranges::count_if(out.flats, [&](const SpriteVert& corner) {
            // Just the low byte is compared, so higher bits that are set in the field do not hide
            // a match.
            return (corner.kind.shape & 0xFF) == uint32_t(shape);
        });
    };
    SeenSprites seen{.rings = count(SpriteShape::fall), .fires = count(SpriteShape::fire)};
    for (const SpriteVert& corner : out.glows) seen.glow = std::max(seen.glow, corner.p.y);
    return seen;
}

void ring_place(Game& game, float time) {
    game.level.meteors = MeteorField{.rings = {{.pos = {300, 0, 300}, .size = 1, .time = time}}};
}

void load_place(Game& game, LoadState state, uint8_t broken) {
    // The cases give broken as 0 or 3: no bit set, or the two lowest, as many as there are
    // supports.
    game.level.loads.push_back({
        .dir = {1,    0  },
          .pos = { 300, 400, 300},
          .supports = 2, .broken = broken, .state = state
    });
}

}  // namespace

TEST(Falling, IsAnnouncedWhereItLandsAndLitWhereItGives) {
    struct Case {
        const char* name;
        void (*place)(Game& game);
        bool ring;
        bool fire;
        // A range from -1 to -1 asks for no light at all, as glow keeps its start value when
        // out.glows is empty.
        float lowest;  // and highest height of the highest light
        float highest;
    };
    const Case cases[] = {
        {"nothing",           [](Game&) {},                                                false, false, -1,  -1 },
        {"a meteor far away", [](Game& game) { ring_place(game, 0.5f); },                  true,  false, 0,   10 },
        {"its rock",          [](Game& game) { ring_place(game, 1.4f); },                  true,  false, 300, 700},
        {"it has struck",     [](Game& game) { ring_place(game, 2); },                     false, true,  0,   50 },
        {"a load hangs",      [](Game& game) { load_place(game, LoadState::still, 0); },   false, false,
         250,                                                                                                 400},
        {"without supports",  [](Game& game) { load_place(game, LoadState::still, 3); },   false,
         false,                                                                                          -1,  -1 },
        {"it shakes",         [](Game& game) { load_place(game, LoadState::shaking, 3); }, true,  false, -1,
         -1                                                                                                      },
        {"it is down",        [](Game& game) { load_place(game, LoadState::down, 3); },    false, false, -1,
         -1                                                                                                      },
    };
    for (const auto& [name, place, ring, fire, lowest, highest] : cases) {
        Game game = game_from_map(
            "############/#..........#/#..........#/#..........#/"
            "#..........#/#..........#/#..........#/############");
        place(game);
        const SeenSprites seen = sprites_seen(game);
        EXPECT_EQ(seen.rings > 0, ring) << name;
        EXPECT_EQ(seen.fires > 0, fire) << name;
        EXPECT_GE(seen.glow, lowest) << name;
        EXPECT_LE(seen.glow, highest) << name;
    }
}
