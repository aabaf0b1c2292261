#include "game/game_snapshot.h"

#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "base/numbers.h"
#include "enemies/kinds.h"
#include "game/snapshot_blocks.h"

namespace {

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
    const size_t own = std::min(game.level_pickup_count, game.pickups.size());
    snap.pickups_taken = bits_of(own, [&](size_t i) { return game.pickups[i].taken; });
    for (size_t i = own; i < game.pickups.size(); ++i) {
        const Pickup& drop = game.pickups[i];
        if (drop.taken) continue;
        snap.drops.push_back({drop.pos.x, drop.pos.z, drop.life, drop.drop_id, drop.kind});
    }
}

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
        snap.door_states.push_back(uint8_t(128 * door.locked + openness));
    }
    for (const MovingFloor& lift : level.lifts) {
        snap.floor_states.push_back(byte_of(std::round(lift.t * 255)));
    }
    for (const Vault& vault : level.vaults) {
        const int time = byte_of(std::round(vault.timer * 0.125f * 255));
        snap.vault_states.push_back(uint16_t(int(vault.state) | time << 8));
    }
    for (const Pool& pool : level.pools) {
        const int open = byte_of(std::ceil(pool.valve_open * 255));
        const int drained = byte_of(std::ceil(pool.drained * 255));
        snap.pool_states.push_back(uint16_t(open | drained << 8));
    }
    for (const Eye& eye : level.eyes) {
        const auto block = block_of([&](Writer& bytes) { eye_bytes(bytes, eye); });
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
    entry.pull_active = marine.pull.active;
    entry.pull = {marine.pull.target.x, marine.pull.target.z, marine.pull.stop, marine.pull.speed,
                  marine.pull.left};
    entry.pull_machine = marine.pull.machine;
    entry.state_time = marine.state_time;
    entry.state = marine.state;
    entry.pos = marine.pos;
    entry.yaw = marine.yaw;
    entry.pitch = marine.pitch;
    if (gear.hands_length > 0) {
        entry.clip_progress = clamp(gear.hands_time / gear.hands_length, 0, 1);
    }
    entry.lock = gear.lock;
    entry.input_seq = marine.input.seq;
    entry.velocity = marine.velocity;
    entry.jump_buffer = marine.jump_buffer;
    entry.hover_left = marine.hover_left;
    entry.shoulder_charge = gear.shoulder_charge;
    entry.shoulder_time = gear.shoulder_time;
    entry.bleed_out = marine.alive ? marine.bleed_out : 0;
    entry.revive = marine.revive;
    entry.health = uint16_t(marine.health);
    entry.armour = uint16_t(marine.armour);
    entry.alive = marine.alive;
    entry.on_ground = marine.on_ground;
    entry.jump_held = marine.jump_held;
    entry.id = marine.id;
    entry.weapon = uint8_t(gear.weapon);
    entry.hands = gear.hands;
    entry.owned = gear.owned;
    entry.locked_id = gear.locked_id;
    for (size_t pool = 0; pool < AMMO_POOLS; ++pool) {
        entry.ammo[pool] = narrow_to<uint8_t>(gear.ammo[pool]);
    }
    return entry;
}

// Of its state while it lives, then of its death.
float machine_progress(const Machine& machine) {
    if (machine.alive) {
        return machine.state_length > 0 ? machine.state_time / machine.state_length : 0;
    }
    const float death = MACHINE_TIMINGS[size_t(machine.kind)].death_length;
    return machine.death_time / (death + 4 + dying_time(machine.kind));
}

SnapMachine machine_entry(const Machine& machine) {
    SnapMachine entry;
    entry.pos = machine.pos;
    entry.move_yaw = machine.move_yaw;
    entry.health = narrow_to<uint16_t>(machine.health);
    entry.progress = clamp(machine_progress(machine), 0, 1);
    entry.look_yaw = angle_wrap(machine.yaw - machine.move_yaw);
    entry.pitch = machine.pitch;
    entry.head_yaw = machine.head_yaw;
    entry.aim_point = machine.attack.aim_point;
    entry.max_health = narrow_to<uint16_t>(machine.max_health);
    entry.plates_lost = machine.parts.plates_lost;
    entry.id = machine.id;
    entry.kind = machine.kind;
    entry.rank = machine.rank;
    entry.form = machine.form;
    entry.state = machine.state;
    entry.attack_index = machine.attack.index;
    entry.broken_zones = machine.parts.broken_zones;
    entry.lash_state = machine.attack.lash_state;
    entry.held_marine = machine.attack.held_marine;
    entry.alive = machine.alive;
    entry.closed = machine.closed;
    entry.deployed = machine.deployed;
    entry.awake = machine.awake;
    entry.crouched = machine.crouched;
    entry.giant = machine.giant;
    entry.exposed = machine.parts.exposed_timer > 0;
    return entry;
}

SnapProjectile projectile_entry(const Projectile& shot) {
    SnapProjectile entry;
    entry.age = shot.age;
    entry.pos = shot.pos;
    entry.dir = shot.dir;
    entry.input_seq = shot.input_seq;
    entry.type = shot.type;
    entry.owner = shot.owner;
    entry.from_marine = shot.from_marine;
    entry.shoulder = shot.shoulder;
    return entry;
}

SnapTitan titan_entry(const Titan& titan) {
    SnapTitan entry;
    entry.pos = titan.pos;
    entry.yaw = titan.yaw;
    // A dead one would fall again each minute.
    const bool is_dead = titan.phase == TitanPhase::dead;
    entry.phase_time = is_dead ? titan.phase_time : std::fmod(titan.phase_time, 60.0f);
    entry.walk_time = titan.walk_time;
    entry.since_hurt = titan.since_hurt;
    entry.step_point = titan.step_point;
    entry.aim = titan.aim;
    entry.volley_clock = titan.volley_clock;
    entry.ring_time = titan.ring_time;
    entry.ring_origin = titan.ring_origin;
    entry.ring_yaw = titan.ring_yaw;
    entry.health = narrow_to<uint16_t>(titan.health);
    entry.max_health = narrow_to<uint16_t>(titan.max_health);
    entry.id = titan.id;
    entry.kind = uint8_t(titan.kind);
    entry.phase = uint8_t(titan.phase);
    entry.prev_phase = uint8_t(titan.prev_phase);
    entry.steps = titan.steps;
    entry.volley = titan.volley;
    entry.volleys = titan.volleys;
    entry.splits = titan.splits;
    entry.ring_kind = titan.ring_kind;
    entry.alive = titan.alive;
    entry.boss = titan.boss;
    entry.awake = titan.awake;
    entry.fallen = titan.fallen;
    return entry;
}

SnapBody body_entry(const Machine& machine) {
    SnapBody entry;
    if (machine.alive) entry.joints = machine.body->spine.joints;
    entry.recent_surfacings = machine.body->recent_surfacings;
    entry.surface_point = machine.body->surface_point;
    entry.machine_id = machine.id;
    entry.vents_open = machine.body->vents_open;
    return entry;
}

void ready_up_build(Snapshot& snap, const ReadyUp& ready) {
    if (ready.state != 1) return;
    snap.ready_time = byte_of(std::max(ready.timer * 5, 1.0f));
    if (ready.countdown >= 0) {
        snap.ready_countdown = uint8_t(byte_of(std::min(ready.countdown / 0.8f, 1.0f) * 254) + 1);
    }
    snap.ready_mask = ready.ready_mask;
}

}  // namespace

float cell_set_length(const CellSet& set) {
    switch (set.kind) {
        case CellSetKind::bridge:
            return 1.1f + 0.22f * float(std::max(set.cells.size(), size_t(1)) - 1);
        case CellSetKind::slab:
            return 1.5f;
        case CellSetKind::rubble:
            return 1.7f;
    }
    return 0;
}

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
