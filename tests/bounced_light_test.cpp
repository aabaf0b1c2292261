#include <gtest/gtest.h>

#include "render_scene/sector_scene.h"
#include "scene/gloom.h"
#include "scene/scene.h"
#include "small_game.h"

namespace {

constexpr std::string_view MAP =
    "#########"
    "/#.....#.#"
    "/#.....#.#"
    "/###.###.#"
    "/#.....#.#"
    "/#########";

struct Lit {
    Level level{};
    std::vector<std::vector<uint8_t>> visibility{};
    std::vector<Vec4> probes{};

    // Of the light at what looks up, brightness alone.
    float at(int x, int z) const {
        const size_t cells = level.width * level.height;
        const Vec4& light = probes[2 * cells + world_index(level, {x, z})];
        return luminance_of({light.x, light.y, light.z});
    }
};

Lit level_light(Level level) {
    const CellLights lights = scene_build_cell_lights(level);
    const std::vector<Vec3> means(40, {0.3f, 0.3f, 0.3f});
    auto probes = scene_bake_probes(level, lights, {9, 9, 9}, means, LEVEL_LAYER_BASES);
    return {std::move(level), lights.visibility, std::move(probes)};
}

// A white lamp in the upper room, a dim red one in the lower.
Lit rooms() {
    Level level = level_from_map(MAP);
    level.lamps = {
        {.pos = Vec3{160, 140, 128}, .colour = Vec3{1, 1, 1},    .range = 900},
        {.pos = Vec3{352, 140, 288}, .colour = Vec3{0.2f, 0, 0}, .range = 500}
    };
    return level_light(std::move(level));
}

}  // namespace

TEST(BouncedLight, FillsARoomAndFadesBeyondItsDoor) {
    const Lit lit = rooms();
    EXPECT_GT(lit.at(2, 1), 0.01f);
    EXPECT_GT(lit.at(2, 1), 3 * lit.at(1, 4));
    EXPECT_GT(lit.at(3, 3), lit.at(1, 4));  // the doorway
    EXPECT_EQ(lit.at(7, 2), 0);             // nothing leads there, nor does the sky indoors
    EXPECT_GT(lit.at(2, 0), 0);             // walls take the light beside them
}

// A lamp shines on it through a low opening.
TEST(BouncedLight, LiesOnBridgesOverAnAbyss) {
    Level level = level_from_map("#########/#......~#/#########");
    const size_t opening = world_index(level, {4, 1}), abyss = world_index(level, {7, 1});
    level.ceil[opening] = 100;
    level.style[abyss] = ABYSS_STYLE;
    level.floor[abyss] = -ABYSS_DEPTH;
    level.lamps = {
        {.pos = Vec3{160, 95, 96}, .colour = Vec3{1, 1, 1}, .range = 900}
    };
    const Lit lit = level_light(std::move(level));
    EXPECT_TRUE(lit.visibility[0][abyss]);
    EXPECT_GT(lit.at(7, 1), 0.3f * lit.at(6, 1));
}

TEST(BouncedLight, ARoomDarkensWithItsLamp) {
    const Lit lit = rooms();
    GloomMap gloom = gloom_build_map(lit.level, {1, 0.06f}, lit.probes, lit.visibility);
    const std::vector<float> baked = gloom.luminance;
    const auto cell = [&](int x, int z) { return world_index(lit.level, {x, z}); };
    EXPECT_FALSE(gloom_update(gloom, std::vector{0.99f, 0.06f}, lit.probes));  // hardly to be seen
    const auto left = gloom_update(gloom, std::vector{0.0f, 0.06f}, lit.probes);
    ASSERT_TRUE(left);
    EXPECT_LT((*left)[cell(2, 1)], 0.1f);
    EXPECT_GT((*left)[cell(5, 4)], 2 * (*left)[cell(2, 1)]);  // has a lamp of its own
    EXPECT_FLOAT_EQ(gloom.luminance[cell(2, 1)], baked[cell(2, 1)] * (*left)[cell(2, 1)]);
    EXPECT_FALSE(gloom_update(gloom, std::vector{0.0f, 0.06f}, lit.probes));
}

// A vault dims the lamps around it, a broken generator takes others for good, and a door opens.
TEST(BouncedLight, IsTheSameForWhoComesLate) {
    Game game = game_from_map("###########/#M...V.+..#/###########");
    game.level.lamps = {
        {.pos = Vec3{160, 140, 96}, .colour = Vec3{1, 1, 1}, .range = 500},
        {.pos = Vec3{608, 140, 96}, .colour = Vec3{1, 1, 1}, .range = 500}
    };
    SectorScene early, late;
    sector_scene_follow(early, game);
    Vault& vault = game.level.vaults[0];
    vault.state = VaultState::opening;
    vault.timer = 2;
    game.power_cuts = {
        {.pos = {1200, 96}, .age = 60}
    };
    game.level.doors[0].openness = 1;
    for (const VaultState state : {VaultState::opening, VaultState::emptied}) {
        vault.state = state;
        sector_scene_follow(early, game);
        sector_scene_follow(late, game);
        for (size_t i = 0; i < early.probes.size(); ++i)
            ASSERT_NEAR(late.probes[i].x, early.probes[i].x, 0.001f) << i;
    }
}
