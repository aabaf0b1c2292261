#include <gtest/gtest.h>

#include "scene/scene.h"
#include "scene/scene_sight.h"

TEST(SceneCull, ALampSeesCellsThroughItsSixWindows) {
    // A lamp above the middle of cell (5, 5), floors from 0 to 10.
    const Vec3 lamp{5.5f * 64, 200, 5.5f * 64};
    const auto seen_through = [lamp](size_t x, size_t z) {
        std::string faces;
        for (size_t face = 0; face < 6; ++face) {
            if (scene_lamp_face_sees_cell(lamp, face, z * 20 + x, 20, {0, 10})) {
                faces += std::to_string(face);
            }
        }
        return faces;
    };
    EXPECT_EQ(seen_through(5, 5), "3");   // below: only the window that looks down
    EXPECT_EQ(seen_through(15, 5), "0");  // far along +x
    EXPECT_EQ(seen_through(5, 1), "35");  // along -z, near enough to be below as well
    EXPECT_FALSE(scene_lamp_face_sees_cell(lamp, 3, 105, 20, {}));  // an empty cell
}

TEST(SceneCull, NearRunsBecomeOneDraw) {
    const CellMeshRange cells[] = {{0}, {6}, {305}, {311}, {611}, {617}};
    std::vector<DrawRun> runs;
    for (const size_t cell : {0, 2, 4}) draw_run_push(runs, cells, cell);
    ASSERT_EQ(runs.size(), 2u);  // 299 vertices apart, then 300
    EXPECT_EQ(runs[0].end, 311u);
    EXPECT_EQ(runs[1].first, 611u);
}

// One row of cells, from the eye in the first one on: height of what stands in each, 'x' where it
// is hidden.
TEST(SceneCull, HillsHideWhatLiesLowerBehindThem) {
    const std::pair<std::vector<float>, const char*> cases[] = {
        {{0, 0, 0, 0, 0, 0, 0, 0},     "........"},
        {{0, 0, 0, 200, 0, 0, 0, 0},   ".....xxx"}, // what stands beside it may look out
        {{0, 0, 0, 200, 0, 0, 0, 900}, ".....x.."},
        {{0, 0, 0, 30, 0, 0, 0, 0},    ".....x.."}, // a low one only the ground close behind it
    };
    for (const auto& [blocks, hidden] : cases) {
        std::vector<CellHeights> heights;
        for (const float block : blocks) heights.push_back({0, block});
        const auto seen = scene_cells_in_sight(blocks, heights, blocks.size(),
                                               {
                                                   .eye = {32, 60, 32},
                                                     .half_angle = 0.1f
        });
        std::string map;
        for (const uint8_t cell : seen) map += cell ? '.' : 'x';
        EXPECT_EQ(map, hidden);
    }
}
