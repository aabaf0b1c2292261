#include <gtest/gtest.h>

#include "scene/scene.h"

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
    const CellMeshRange cells[] = {{0}, {6}, {3005}, {3011}, {6011}, {6017}};
    std::vector<DrawRun> runs;
    for (const size_t cell : {0, 2, 4}) draw_run_push(runs, cells, cell);
    ASSERT_EQ(runs.size(), 2u);  // 2999 vertices apart, then 3000
    EXPECT_EQ(runs[0].end, 3011u);
    EXPECT_EQ(runs[1].first, 6011u);
}
