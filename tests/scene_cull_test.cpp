#include <gtest/gtest.h>

#include "scene/scene.h"
#include "scene/scene_sight.h"

TEST(SceneCull, ALampSeesCellsThroughItsSixWindows) {
    // A lamp above the middle of cell (5, 5), floors from 0 to 10.
    const Vec3 lamp{5.5f * 64, 200, 5.5f * 64};
    const auto seen_through = [lamp](int x, int z) {
        const Vec3 corner = Vec3{float(x), 0, float(z)} * CELL_SIZE;
        std::string faces;
        for (size_t face = 0; face < 6; ++face)
            if (scene_lamp_face_sees_cell(lamp, face,
                                          {
                                              corner, corner + Vec3{64, 10, 64}
            }))
                faces += std::to_string(face);
        return faces;
    };
    EXPECT_EQ(seen_through(5, 5), "3");   // below: only the window that looks down
    EXPECT_EQ(seen_through(15, 5), "0");  // far along +x
    EXPECT_EQ(seen_through(5, 2), "35");  // along -z, near enough to be below as well
    EXPECT_FALSE(scene_lamp_face_sees_cell(lamp, 3, {}));  // an empty cell
}

TEST(SceneCull, NearRunsBecomeOneDraw) {
    const CellMeshRange cells[] = {{0}, {6}, {3005}, {3011}, {6011}, {6017}};
    std::vector<DrawRun> runs;
    for (const size_t cell : {0, 2, 4}) draw_run_push(runs, cells, cell);
    ASSERT_EQ(runs.size(), 2u);  // 2999 vertices apart, then 3000
    EXPECT_EQ(runs[0].end, 3011u);
    EXPECT_EQ(runs[1].first, 6011u);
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
        SectorSight row{.width = blocks.size()};
        for (size_t x = 0; x < blocks.size(); ++x) {
            const Vec3 corner{float(x) * CELL_SIZE, 0, 0};
            const Vec3 top = corner + Vec3{CELL_SIZE, blocks[x], CELL_SIZE};
            row.blocks.push_back({ground(corner), ground(top), blocks[x]});
            row.boxes.push_back({corner, top});
        }
        const SightFan fan{
            .eye = Vec3{32, 60, 32},
              .half_angle = 0.1f
        };
        const std::vector<uint8_t> seen = scene_cells_in_sight(row, fan);
        std::string map;
        for (const uint8_t cell : seen) map += cell ? '.' : 'x';
        EXPECT_EQ(map, hidden);
    }
}
