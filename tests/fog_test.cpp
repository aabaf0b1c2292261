/*
 * Checks which cells of a map become explored, by the marine's own sight and by chunks of bytes
 * from a host. Both tests print the explored cells with explored_map, in the form of the map text
 * itself, so the expected result can be read as a picture.
 */
#include "game/fog.h"

#include <gtest/gtest.h>

#include "small_game.h"

namespace {

// What is explored of the map, other cells as dots.
std::string explored_map(const Game& game, std::string_view map) {
    std::string seen(map);
    int x = 0;
    int z = 0;
    for (char& cell : seen) {
        if (cell == '/') {
            ++z;
            x = 0;
            continue;
        }
        if (!fog_cell_explored(game.fog, x++, z)) cell = '.';
    }
    return seen;
}

// The index, width and height are each given in one byte with zeros after it, so they must stay
// below 256. The mode is the tenth byte, and the payload follows it directly.
std::vector<uint8_t> chunk_of(const Game& game, uint8_t mode, std::vector<uint8_t> payload) {
    std::vector<uint8_t> chunk{uint8_t(game.level.index),  0, 0, 0,   uint8_t(game.level.width), 0,
                               uint8_t(game.level.height), 0, 0, mode};
    chunk.insert(chunk.end(), payload.begin(), payload.end());
    return chunk;
}

}  // namespace

// The marine looks along its row. Walls and shut doors end the view, but its own room is known
// whole.
TEST(Fog, RoomsAndSightAreExplored) {
    constexpr std::string_view MAP = "#######/#M +  #/#  #  #/#######";
    Game game = game_from_map(MAP);
    fog_step(game);
    EXPECT_EQ(explored_map(game, MAP), "####.../#M +.../#  #.../####...");

    // The door stands at 3, 1. Once it is open, the view along row 1 reaches cell 5, 1 in the
    // other room; the test allows four steps for that.
    for (Door& door : game.level.doors) door.openness = 1;
    for (int tick = 0; tick < 4; ++tick) fog_step(game);
    EXPECT_TRUE(fog_cell_explored(game.fog, 5, 1));
    EXPECT_TRUE(fog_cell_in_view(game.fog, 5, 1));

    // Seen once, it stays known, but it is not in view from elsewhere.
    game.players[0].yaw = PI;
    for (int tick = 0; tick < 4; ++tick) fog_step(game);
    EXPECT_TRUE(fog_cell_explored(game.fog, 5, 1));
    EXPECT_FALSE(fog_cell_in_view(game.fog, 5, 1));
}

TEST(Fog, PiecesOfTheHostsMapAreAdded) {
    constexpr std::string_view MAP = "########/#M     #/########";
    // The map has 24 cells, 8 in a row. Runs alternate between unexplored and explored: 9, 2 skips
    // cells 0 to 8 and adds 9 and 10, which are x 1 and 2 of row 1. As bits, the lowest comes
    // first, so 0b110 in the second byte gives the same cells. The bytes 0xff, 0xff, 3 make one
    // number, 65535, seven bits a byte, and that run ends with the map at cell 23. A number that
    // breaks off adds nothing, but the runs before it count.
    const struct {
        const char* what;
        uint8_t mode;
        std::vector<uint8_t> payload;
        std::string_view seen;
    } cases[] = {
        {"runs",             0, {9, 2, 100},         "......../.M ...../........"},
        {"bits",             1, {0, 0b110},          "......../.M ...../........"},
        {"a run too long",   0, {22, 0xff, 0xff, 3}, "......../......../......##"},
        {"half a number",    0, {9, 1, 3, 0x80},     "......../.M....../........"},
        {"no such encoding", 2, {0xff, 0xff},        "......../......../........"},
    };
    for (const auto& [what, mode, payload, seen] : cases) {
        Game game = game_from_map(MAP);
        fog_apply_chunk(game, chunk_of(game, mode, payload));
        EXPECT_EQ(explored_map(game, MAP), seen) << what;
    }
}
