#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "levels/levels.h"
#include "levels/levels_rooms.h"

// A sector on its way from a layout to a level. The layout opens cells in rows of solid wall, makes
// the level of them, then furnishes it. The order of its draws is part of the sector.
struct RoomDraft {
    uint32_t index = 0;
    uint32_t rng = 0;
    std::vector<std::string> rows{};
    Level level{};     // from draft_make_level on
    LevelMask used{};  // cells that something stands on, or that stay clear
};

// The five layouts.
void halls_draw(RoomDraft& draft);    // rooms and a boss hall, joined by straight corridors
void burrow_draw(RoomDraft& draft);   // small rooms, joined by winding corridors with doors
void pillars_draw(RoomDraft& draft);  // a field of pillars under the sky
void arena_draw(RoomDraft& draft);    // a round hall with a room at each of its four sides
void keep_draw(RoomDraft& draft);     // a pyramid of two tiers

// --- What the number of the sector decides

// Its machines. Where there is a heavy kind, it is the third.
std::array<SpawnKind, 3> room_machines(uint32_t index);
SpawnKind room_boss(uint32_t index);

struct LampLight {
    Vec3 colour{};
    float range = 0;
};
LampLight room_light(uint32_t index);

// --- Steps that layouts share

constexpr auto ROOM_PICKUPS = std::to_array<SpawnKind>({
    SpawnKind::health,
    SpawnKind::armor,
    SpawnKind::shells,
    SpawnKind::nails,
    SpawnKind::rockets,
    SpawnKind::cells,
    SpawnKind::health,
    SpawnKind::shells,
    SpawnKind::cells,
});

// From 0 up to, but not including, `count`.
int random_below(uint32_t& rng, int count);

LevelMask draft_mask(const RoomDraft& draft);
CellRect draft_rect(const RoomDraft& draft);

void draft_make_level(RoomDraft& draft, Cell start);
void draft_place(RoomDraft& draft, SpawnKind kind, Cell cell);
void draft_place_exit(RoomDraft& draft, Cell cell);
void draft_light(RoomDraft& draft, Cell cell, float height, LampLight light, float size);

// The same light, paler, and one that reaches as far as that share.
LampLight light_paled(LampLight light);
LampLight light_shortened(LampLight light, float share);
