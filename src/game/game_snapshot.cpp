/*
 * Packs the state of a game into one Snapshot without changing the game. Pickups and parts of the
 * level shrink to bits, bytes and 16-bit pairs, whose scales a reader has to know to undo them.
 * Marines, machines, projectiles, titans and bodies first go through shared field functions,
 * called with into_snapshot, and then get the values that have to be worked out here. Some larger
 * parts are written as byte blocks through a Writer. snapshot_build runs all of it and adds the
 * plain counters.
 */
#include "game/game_snapshot.h"

#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "base/numbers.h"
#include "enemies/kinds.h"
#include "game/game_ready.h"
#include "game/hazards.h"
#include "game/snapshot_blocks.h"
#include "game/snapshot_fields.h"

namespace {

// Lowest bit first, the count rounded up to whole bytes: 10 entries take 2 bytes, and entry 9 is
// bit 1 of the second.
std::vector<uint8_t> bits_of(size_t count, auto is_set) {
    std::vector<uint8_t> bits((count + 7) / 8);
    for (size_t i = 0; i < count; ++i) {
        if (is_set(i)) bits[i / 8] |= uint8_t(1 << i % 8);
    }
    return bits;
}

uint8_t byte_of(float value) {
    return truncate_to<uint8_t>(value);
}

std::vector<uint8_t> block_of(auto write) {
    std::vector<uint8_t> block;
    Writer bytes(block);
    write(bytes);
    return block;
}

void pickups_build(Snapshot& snap, const Game& game) {
    // The first level_pickup_count entries came with the level, so one bit by index tells enough
    // of them. What stands after them was dropped during play and is sent with its place. The
    // order of the list must therefore hold. The minimum guards against a list shorter than the
    // count.
    const size_t own = std::min(game.level_pickup_count, game.pickups.size());
    snap.pickups_taken = bits_of(own, [&](size_t i) { return game.pickups[i].taken; });
    for (size_t i = own; i < game.pickups.size(); ++i) {
        const Pickup& drop = game.pickups[i];
        // A drop that has been taken is simply left out, so its absence is the message.
        if (drop.taken) continue;
        snap.drops.push_back({drop.pos.x, drop.pos.z, drop.life, drop.drop_id, drop.kind});
    }
}

// 0 is kept for a negative state, and 1 to 255 spread over the length. Halfway gives round(127) +
// 1 = 128. The cap at 254 comes before the 1 is added, or a full set would wrap round to 0.
uint8_t cell_set_byte(const CellSet& set) {
    if (set.state < 0) return 0;
    return uint8_t(
        std::min(byte_of(std::round(set.state / cell_set_length(set) * 254)), uint8_t(254)) + 1);
}

void level_build_states(Snapshot& snap, const Level& level) {
    snap.props_standing =
        bits_of(level.props.size(), [&](size_t i) { return level.props[i].standing; });
    for (const Door& door : level.doors) {
        const int openness = byte_of(std::round(door.openness * 127));
        // The top bit is the lock and the lower seven are the openness. A locked door half open
        // gives 64 + 128 = 192. The scale of 127 keeps the openness out of the top bit.
        snap.door_states.push_back(uint8_t(128 * door.locked + openness));
    }
    for (const MovingFloor& lift : level.lifts) {
        snap.floor_states.push_back(byte_of(std::round(lift.t * 255)));
    }
    for (const Vault& vault : level.vaults) {
        // A timer of 8 fills the byte, and 4 gives 128. The time goes into the high byte and the
        // state into the low one, so the state must stay below 256.
        const int time = byte_of(std::round(vault.timer * 0.125f * 255));
        snap.vault_states.push_back(uint16_t(int(vault.state) | time << 8));
    }
    for (const Pool& pool : level.pools) {
        // Rounded up, so that a valve that has just begun to open is sent as 1 and not as shut:
        // 0.001 * 255 becomes 1.
        const int open = byte_of(std::ceil(pool.valve_open * 255));
        const int drained = byte_of(std::ceil(pool.drained * 255));
        snap.pool_states.push_back(uint16_t(open | drained << 8));
    }
    for (const Eye& eye : level.eyes) {
        const auto block = block_of([&](Writer& bytes) { eye_bytes(bytes, eye); });
        // Six bytes are copied without a look at the block's size, so eye_bytes has to write at
        // least six.
        std::copy_n(block.begin(), 6, snap.eye_states.emplace_back().begin());
    }
    for (const Section& section : level.sections) {
        snap.section_states.push_back(uint8_t(section.state));
    }
    for (const CellSet& set : level.cell_sets) {
        snap.cell_set_states.push_back(cell_set_byte(set));
    }
}

SnapMarine marine_entry(const Player& marine) {
    const MarineGear& gear = marine.gear;
    SnapMarine entry;
    marine_fields(entry, marine, into_snapshot);
    // This and the progress below come after marine_fields, so that they have the last word.
    if (!marine.alive) entry.bleed_out = 0;
    // Without a length there is nothing to divide by, and the progress keeps its default.
    if (gear.hands_length > 0) {
        entry.clip_progress = clamp(gear.hands_time / gear.hands_length, 0, 1);
    }
    return entry;
}

// Of its state while it lives, then of its death.
float machine_progress(const Machine& machine) {
    if (machine.alive) {
        return machine.state_length > 0 ? machine.state_time / machine.state_length : 0;
    }
    return machine.death_time / wreck_time(machine.kind);
}

SnapMachine machine_entry(const Machine& machine) {
    SnapMachine entry;
    machine_fields(entry, machine, into_snapshot);
    entry.max_health = narrow_to<uint16_t>(machine.max_health);  // arrives for bosses alone
    // The time of a death can run past wreck_time, hence the clamp.
    entry.progress = clamp(machine_progress(machine), 0, 1);
    // The look is sent relative to the way it moves. The wrap takes the short way round: yaw 3
    // against -3 is 6 apart, and becomes about -0.28.
    entry.look_yaw = angle_wrap(machine.yaw - machine.move_yaw);
    entry.exposed = machine.parts.exposed_timer > 0;
    return entry;
}

SnapProjectile projectile_entry(const Projectile& shot) {
    SnapProjectile entry;
    projectile_fields(entry, shot, into_snapshot);
    return entry;
}

SnapTitan titan_entry(const Titan& titan) {
    SnapTitan entry;
    titan_fields(entry, titan, into_snapshot);
    // A dead one would fall again each minute.
    if (titan.phase != TitanPhase::dead) entry.phase_time = std::fmod(titan.phase_time, 60.0f);
    return entry;
}

// Takes the body for granted; snapshot_build asks for it first. The machine's id goes along
// because machines without a body have no entry, and the two lists do not match by index.
SnapBody body_entry(const Machine& machine) {
    SnapBody entry;
    body_fields(entry, *machine.body, into_snapshot);
    if (machine.alive) entry.joints = machine.body->spine.joints;
    entry.machine_id = machine.id;
    return entry;
}

void ready_up_build(Snapshot& snap, const ReadyUp& ready) {
    if (ready.state != 1) return;
    // Counted in fifths of a second, so 2 seconds give 10. It is at least 1 from the first tick,
    // which sets a pause that has just begun apart from 0. LONGEST_WAIT and the countdown together
    // reach about 229, which still fits a byte.
    snap.ready_time = byte_of(std::max(ready.timer * 5, 1.0f));
    if (ready.countdown >= 0) {
        // Shifted by 1, as the cell sets are: a countdown at 0 gives 1, half of it 128 and the end
        // 255. One that has not begun writes nothing.
        snap.ready_countdown =
            uint8_t(byte_of(std::min(ready.countdown / READY_COUNTDOWN, 1.0f) * 254) + 1);
    }
    snap.ready_mask = ready.ready_mask;
}

}  // namespace

Snapshot snapshot_build(const Game& game) {
    const Level& level = game.level;
    Snapshot snap;
    pickups_build(snap, game);
    level_build_states(snap, level);
    if (game.ending) {
        snap.ending_block = block_of([&](Writer& bytes) { ending_bytes(bytes, *game.ending); });
    }
    snap.stats_block = block_of([&](Writer& bytes) { stats_bytes(bytes, game.stats, game.run); });
    snap.world_block = block_of(
        [&](Writer& bytes) { hazards_bytes(bytes, level.storm, level.loads, level.meteors); });
    snap.beams = game.beams;
    snap.machine_hits = game.machine_hits;
    snap.squad_alerts = game.squad.alerts;
    snap.messages = game.hud.message_log;
    snap.burning_pools = game.burning_pools;
    snap.events = game.events;
    for (const Player& marine : game.players) snap.marines.push_back(marine_entry(marine));
    for (const Projectile& shot : game.projectiles) {
        snap.projectiles.push_back(projectile_entry(shot));
    }
    for (const Titan& titan : game.titan.list) snap.titans.push_back(titan_entry(titan));
    for (const Machine& machine : game.machines) {
        snap.machines.push_back(machine_entry(machine));
        if (machine.body) snap.serpent_bodies.push_back(body_entry(machine));
    }
    ready_up_build(snap, game.ready_up);
    snap.sector = level.index;
    snap.kills = narrow_to<uint16_t>(game.kills);
    snap.boss_down = game.boss_down;
    snap.spawned = narrow_to<uint8_t>(game.machines_spawned);
    snap.end_state = uint8_t(game.end_state);
    snap.fuses = uint8_t(std::min(game.fuses, 3u));
    snap.sector_entry = game.sector_entry;
    snap.host_seat = game.local_id;
    snap.cycle = narrow_to<uint8_t>(game.cycle);
    return snap;
}
