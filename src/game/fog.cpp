/*
 * Keeps the map of what the marines have explored and what the local one sees now. Each tick
 * fog_step reveals the room that a living marine stands in and, every few ticks, casts a fan of
 * rays from its eyes; chunks from the host add what is explored there. Explored cells are only
 * ever added until the fog is rebuilt for a level of another size. Current view is not cleared but
 * outdated: a look writes a new generation number into the cells it meets, and older numbers no
 * longer count.
 */
#include "game/fog.h"

#include "base/trig.h"
#include "game/fog_chunks.h"
#include "game/fog_rooms.h"
#include "levels/world.h"

namespace {

// Over 2.2 rad the 71 gaps are 0.031 rad each, so neighbouring rays are about one cell apart at 32
// cells and 3.5 at the longest sight.
constexpr int RAYS = 72;
constexpr float FAN = 2.2f;         // radians
constexpr int LONGEST_SIGHT = 112;  // cells
constexpr uint32_t LOOK_EVERY = 4;  // ticks

// When this holds, a cell index of the level is also valid in the fog's arrays.
bool fits(const Fog& fog, const Level& level) {
    return fog.width == level.width && fog.height == level.height &&
           fog.room_of_cell.size() == level.kind.size();
}

// Has to run before anything indexes the fog by cells of the level. Rebuilding forgets all that
// was explored.
void fog_renew(Game& game) {
    if (!fits(game.fog, game.level)) game.fog = fog_of_level(game.level);
}

// With the walls and doors around it.
void room_reveal(Fog& fog, const Level& level, uint16_t room) {
    fog.room_revealed[room] = true;
    // The cells of all rooms lie in one list; a room owns the part from its own start up to the
    // start of the next.
    for (uint32_t i = fog.room_start[room]; i < fog.room_start[room + 1]; ++i) {
        const uint32_t index = fog.room_cells[i];
        const Cell cell{int(index % fog.width), int(index / fog.width)};
        fog.explored[index] = true;
        for (int z = cell.z - 1; z <= cell.z + 1; ++z) {
            for (int x = cell.x - 1; x <= cell.x + 1; ++x) {
                if (!world_has_cell(level, {x, z})) continue;
                const size_t beside = world_index(level, {x, z});
                // Diagonal neighbours count too, so corners appear. Open cells are left out, since
                // they may belong to a room nobody has entered.
                if (level.kind[beside] != CellKind::open) fog.explored[beside] = true;
            }
        }
    }
}

// The room that the marine stands in, known from now on.
uint16_t room_enter(Fog& fog, const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    if (!world_has_cell(level, cell)) return NO_ROOM;
    const uint16_t room = fog.room_of_cell[world_index(level, cell)];
    if (room != NO_ROOM && !fog.room_revealed[room]) room_reveal(fog, level, room);
    return room;
}

// The cell must lie on the map. A door cell without a door record does not block.
bool lets_sight_on(const Level& level, Cell cell) {
    const CellKind kind = level.kind[world_index(level, cell)];
    if (kind != CellKind::door) return kind == CellKind::open;
    const Door* door = world_door_at(level, cell);
    return !door || door->openness > DOOR_OPEN;
}

// Passes 3000 cells a tick. Works on locals: through the records it takes 3 times as long.
void ray_reveal(Fog& fog, const Level& level, Vec2 from, float angle, uint32_t stamp) {
    uint8_t* const explored = fog.explored.data();
    uint32_t* const stamps = fog.sight_stamp.data();
    const CellKind* const kinds = level.kind.data();
    const size_t width = level.width, height = level.height;
    GridWalk walk = grid_walk_new(from, heading_direction(angle));
    for (int i = 0; i < LONGEST_SIGHT; ++i) {
        const Cell cell = walk.cell;
        // A negative coordinate becomes a huge size_t, so one comparison covers both edges.
        if (size_t(cell.x) >= width || size_t(cell.z) >= height) return;
        const size_t index = size_t(cell.z) * width + size_t(cell.x);
        // Marked before the test for walls, so that the wall which ends the ray is seen as well.
        explored[index] = true;
        if (stamp) stamps[index] = stamp;
        if (kinds[index] != CellKind::open && !lets_sight_on(level, cell)) return;
        grid_walk_on(walk);
    }
}

// `stamp` marks what is in view now, 0 only what is known.
void look_around(Fog& fog, const Level& level, const Player& marine, uint32_t stamp) {
    for (int i = 0; i < RAYS; ++i) {
        // From -1.1 rad at the first ray to +1.1 at the last, around the marine's yaw.
        const float angle = (float(i) / (RAYS - 1) - 0.5f) * FAN + marine.yaw;
        ray_reveal(fog, level, ground(marine.pos), angle, stamp);
    }
}

uint32_t next_stamp(Fog& fog) {
    // 0 is skipped when the counter wraps, because it means a cell never seen and, in ray_reveal,
    // a look that leaves no stamp.
    if (++fog.sight_generation == 0) fog.sight_generation = 1;
    return fog.sight_generation;
}

void reveal_for_local(Game& game, const Player& marine) {
    fog_renew(game);
    Fog& fog = game.fog;
    fog.local_room = room_enter(fog, game.level, ground(marine.pos));
    // Between looks the generation stays, so the last view remains valid for the ticks that
    // follow.
    if (fog.reveal_count % LOOK_EVERY == 0) look_around(fog, game.level, marine, next_stamp(fog));
    ++fog.reveal_count;
}

// `ordinal` counts the mates of this tick, so that they do not all look in the same one.
void reveal_for_mate(Game& game, const Player& marine, uint32_t ordinal) {
    fog_renew(game);
    Fog& fog = game.fog;
    room_enter(fog, game.level, ground(marine.pos));
    // With the count at 3 the mate with ordinal 0 looks, at 2 the one with ordinal 1.
    if ((fog.reveal_count + ordinal + 1) % LOOK_EVERY == 0) look_around(fog, game.level, marine, 0);
}

}  // namespace

void fog_step(Game& game) {
    if (const Player* marine = local_marine(game)) reveal_for_local(game, *marine);
    uint32_t ordinal = 0;
    for (size_t i = 0; i < game.players.size(); ++i)
        if (i != game.local_index && game.players[i].alive)
            reveal_for_mate(game, game.players[i], ordinal++);
}

void fog_apply_chunk(Game& game, std::span<const uint8_t> bytes) {
    const auto chunk = fog_chunk_read(bytes);
    const Level& level = game.level;
    // A chunk of another sector or size would mark the wrong cells, so it is dropped.
    if (!chunk || chunk->sector != level.index) return;
    if (chunk->width != level.width || chunk->height != level.height) return;
    fog_renew(game);
    // Piece 3 starts at cell 6144. fog_chunk_read has cut the cells to the map's size, so the loop
    // stays within the array.
    const size_t start = chunk->number * FOG_CHUNK_CELLS;
    for (size_t i = 0; i < chunk->explored.size(); ++i)
        if (chunk->explored[i]) game.fog.explored[start + i] = true;
}

bool fog_cell_explored(const Fog& fog, int cx, int cz) {
    if (size_t(cx) >= fog.width || size_t(cz) >= fog.height) return false;
    return fog.explored[size_t(cz) * fog.width + size_t(cx)];
}

bool fog_cell_in_view(const Fog& fog, int cx, int cz) {
    if (size_t(cx) >= fog.width || size_t(cz) >= fog.height) return false;
    const size_t index = size_t(cz) * fog.width + size_t(cx);
    if (fog.sight_stamp[index] == fog.sight_generation) return true;
    // Without the first test a marine in a doorway, who is in no room, would have every wall in
    // view, as walls carry NO_ROOM too.
    return fog.local_room != NO_ROOM && fog.room_of_cell[index] == fog.local_room;
}
