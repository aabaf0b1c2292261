/*
 * Brings the props, vaults, eyes, sections, cell sets, pools and hazards of a level to what a
 * snapshot tells. snapshot_apply_works pairs the level's lists with the told ones by index, and
 * what one side has in excess is left alone. On a new sector the state is taken over without
 * debris and without the steps that go with a change seen in play. told_works_step carries the
 * moving things on by one tick and needs no snapshot for it.
 */
#include <span>

#include "base/bytes.h"
#include "game/drains.h"
#include "game/hazards.h"
#include "game/snapshot_blocks.h"
#include "levels/world.h"
#include "net/snapshot_apply.h"

// Props, vaults, pools, the citadel, and what comes down from above.

namespace {

constexpr float PICKUP_BOB = 3;  // radians a second

// One bit a prop, lowest bit first: prop 10 is bit 2 of byte 1. Props only fall here: a set bit
// does not raise one that is down, and one that is down already throws no debris again.
void props_apply(Game& game, std::span<const uint8_t> standing, bool is_new_sector) {
    std::vector<Prop>& props = game.level.props;
    for (size_t i = 0; i < std::min(props.size(), 8 * standing.size()); ++i) {
        Prop& prop = props[i];
        if (!prop.standing || (standing[i / 8] >> i % 8 & 1)) continue;
        prop.standing = false;
        prop.radius = 0;
        if (!is_new_sector) prop_break_debris(game, i);
    }
    if (is_new_sector) reactors_step(game);
}

// Calls with each thing and what is told of it.
void each_told(auto& things, const auto& states, auto apply) {
    for (size_t i = 0; i < std::min(things.size(), states.size()); ++i) apply(things[i], states[i]);
}

// The low byte is the state, the high byte the timer over 0 to 8: 0xFF01 is state 1 with a timer
// of 8. A state past the last known one becomes closed.
void vault_apply(Vault& vault, uint16_t told) {
    const int state = told & 255;
    vault.state = state <= int(VaultState::emptied) ? VaultState(state) : VaultState::closed;
    vault.timer = float(told >> 8) / 255 * 8;
}

void pools_apply(Game& game, const Snapshot& snap) {
    each_told(game.level.pools, snap.pool_states, [&](Pool& pool, uint16_t told) {
        pool.valve_open = float(told & 255) / 255;
        pool.drained = float(told >> 8) / 255;
        // The index comes from the pool's address, which works because each_told hands out
        // references into the vector itself.
        pool_mark_flooded_cells(game, size_t(&pool - game.level.pools.data()));
    });
}

void cell_sets_apply(Game& game, const Snapshot& snap, bool is_new_sector) {
    each_told(game.level.cell_sets, snap.cell_set_states, [&](CellSet& set, uint8_t told) {
        const float before = set.state;
        // 0 stands for -1, and 1 to 255 spread over 0 to the full length, so 128 is half way.
        set.state = told == 0 ? -1 : float(told - 1) / 254 * cell_set_length(set);
        if (!is_new_sector) cell_set_step(game, size_t(&set - game.level.cell_sets.data()), before);
    });
    cell_sets_apply_heights(game);
}

void meteors_apply(Game& game, const MeteorField& told, bool is_new_sector) {
    MeteorField& meteors = *game.level.meteors;
    meteors.rings = told.rings;
    for (StormRing& ring : meteors.rings) {
        ring.pos.y = level_floor_at(game.level, ground(ring.pos));
        // The mark is left before is_new_sector is asked, so a new sector gets its marks too, only
        // without debris.
        if (ring.time >= METEOR_WARNING && meteor_leave_mark(meteors, ring) && !is_new_sector)
            meteor_debris(game, ring);
    }
}

void hazards_apply(Game& game, const Snapshot& snap, bool is_new_sector) {
    Level& level = game.level;
    // Read into a blank level first: a block that fails to read changes nothing in the real one.
    Level told;
    Reader bytes(snap.world_block);
    hazards_bytes(bytes, told.storm, told.loads, told.meteors);
    if (!bytes.ok()) return;
    if (level.storm && told.storm) {
        // Its wind blows on the own marine, who is ahead.
        level.storm->front =
            clock_follow(level.storm->front, told.storm->front + foreseen_time(game), 0.1f);
        level.storm->heading = told.storm->heading;
        level.storm->passes = told.storm->passes;
    }
    each_told(level.loads, told.loads, [](DropLoad& load, const DropLoad& now) {
        load.state = now.state;
        load.broken = now.broken;
        load.timer = now.timer;
    });
    if (level.meteors && told.meteors) meteors_apply(game, *told.meteors, is_new_sector);
    drop_loads_land(game);
}

}  // namespace

void snapshot_apply_works(Game& game, const Snapshot& snap, bool is_new_sector) {
    Level& level = game.level;
    props_apply(game, snap.props_standing, is_new_sector);
    each_told(level.vaults, snap.vault_states, vault_apply);
    each_told(level.eyes, snap.eye_states, [](Eye& eye, const std::array<uint8_t, 6>& told) {
        Reader bytes(told);
        eye_bytes(bytes, eye);
    });
    each_told(level.sections, snap.section_states, [](Section& section, uint8_t told) {
        section.state =
            told <= uint8_t(SectionState::cleared) ? SectionState(told) : SectionState::dormant;
    });
    cell_sets_apply(game, snap, is_new_sector);
    pools_apply(game, snap);
    hazards_apply(game, snap, is_new_sector);
}

void told_works_step(Game& game) {
    Level& level = game.level;
    for (Pickup& pickup : game.pickups) {
        pickup.phase += PICKUP_BOB * TICK;
        pickup.life -= TICK;
    }
    if (level.storm) level.storm->front += TICK;
    for (DropLoad& load : level.loads)
        if (load.state != LoadState::down) drop_load_fall(load);
    if (level.meteors)
        for (const StormRing& ring : storm_step(*level.meteors)) meteor_debris(game, ring);
    pools_steam_step(game, TICK);
    reactors_step(game);
}
