/*
 * Holds the steps that layouts share while they turn rows of tiles into a level. Machines, boss
 * and lamp light are picked from tables by remainder, so no index is out of range.
 * draft_make_level is the turning point: it replaces draft.level and draft.used, so the tiles must
 * be final before it, and things, exit and lamps can go in only after it.
 */
#include "levels/room_draft.h"

#include "base/random.h"
#include "levels/levels_parse.h"
#include "levels/world.h"

std::array<SpawnKind, 3> room_machines(uint32_t index) {
    using enum SpawnKind;
    constexpr std::array<std::array<SpawnKind, 3>, 6> SETS{
        {{grey, warrior, loader},
         {spitter, grey, gardener},
         {stalker, warrior, driller},
         {brute, grey, siege},
         {wraith, warrior, stalker},
         {warlock, brute, obelisk}}
    };
    return SETS[index % SETS.size()];
}

SpawnKind room_boss(uint32_t index) {
    using enum SpawnKind;
    constexpr std::array BOSSES{overlord, broodmother, voidtyrant};
    return BOSSES[index % BOSSES.size()];
}

LampLight room_light(uint32_t index) {
    constexpr auto LIGHTS = std::to_array<LampLight>({
        {Vec3{1.0f, 0.78f, 0.5f},  980},
        {Vec3{0.55f, 1.0f, 0.45f}, 920},
        {Vec3{0.72f, 0.5f, 1.0f},  960},
        {Vec3{1.0f, 0.48f, 0.3f},  900},
    });
    return LIGHTS[index % LIGHTS.size()];
}

// Each call moves rng on, so one call more or less changes the draws that follow. count must be
// above 0, since it divides.
int random_below(uint32_t& rng, int count) {
    return int(random_bits(rng) % uint32_t(count));
}

LevelMask draft_mask(const RoomDraft& draft) {
    const size_t width = draft.rows[0].size();
    return {std::vector<uint8_t>(width * draft.rows.size()), width};
}

CellRect draft_rect(const RoomDraft& draft) {
    return {0, 0, int(draft.rows[0].size()) - 1, int(draft.rows.size()) - 1};
}

void draft_make_level(RoomDraft& draft, Cell start) {
    draft.rows[size_t(start.z)][size_t(start.x)] = 'P';
    draft.level = level_grid_from_tiles(draft.rows);
    // Set after the line above, which replaces the whole level.
    draft.level.index = draft.index;
    draft.used = draft_mask(draft);
}

void draft_place(RoomDraft& draft, SpawnKind kind, Cell cell) {
    draft.level.things.push_back({.pos = cell_centre(cell), .kind = kind});
}

// The height is that of the floor at this moment, so floors have to be set first.
void draft_place_exit(RoomDraft& draft, Cell cell) {
    draft.level.exit = at_height(cell_centre(cell), world_floor_at(draft.level, cell));
}

void draft_light(RoomDraft& draft, Cell cell, float height, LampLight light, float size) {
    level_add_lamp(draft.level, cell, height, light.colour, light.range, size);
}

// A channel of 1.0 becomes 0.95 and one of 0.5 becomes 0.55: they close in on 0.75.
LampLight light_paled(LampLight light) {
    return {
        light.colour * 0.8f + Vec3{0.15f, 0.15f, 0.15f},
            light.range
    };
}

LampLight light_shortened(LampLight light, float share) {
    return {light.colour, light.range * share};
}
