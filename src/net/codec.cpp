/*
 * Packs a Snapshot into one datagram and unpacks it again, with a single set of templates for
 * both. `snapshot_bytes` walks the fields and passes the larger entries to functions of their own;
 * with a Writer the calls read the fields, with a Reader the same calls fill them. So the order
 * and widths of the calls are the wire format, and a change to either must reach both ends at
 * once. A part that is sent only sometimes hangs on a flag or value that has already passed.
 * Faults do not stop the walk: the Reader is asked once, at the end.
 */
#include "net/codec.h"

#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "enemies/squad.h"
#include "game/game_messages.h"
#include "game/loot.h"
#include "game/pools.h"
#include "net/net_datagrams.h"

// Each function below gives a layout for both directions. What the bytes say only indirectly is
// worked out under `READS`.

namespace {

constexpr size_t LONGEST_FOG_CHUNK = 266;
constexpr size_t LONGEST_WORLD_BLOCK = 167;
constexpr size_t MACHINE_FORMS = 7;

// What arrives can name more than its enumeration has: then it is the first entry.
template <class Kind>
void hold(Kind& value, size_t count = ENUM_SIZE<Kind>) {
    // `Kind{}` is the value 0: with a count of 7, a 6 stays and a 7 becomes 0.
    if (size_t(value) >= count) value = Kind{};
}

// What no marine ever reaches is as wrong as what is no number: the game could not go on with it.
void measure(auto& bytes, auto& value) {
    constexpr float BEYOND_ALL = 1e6f;
    bytes.float32(value);
    // Comparisons with NaN are false, so NaN fails here together with infinity and everything from
    // a million on.
    bytes.expect(std::abs(value) < BEYOND_ALL);
}

void direction(auto& bytes, auto& value) {
    bytes.snorm8(value.x);
    bytes.snorm8(value.y);
    bytes.snorm8(value.z);
}

template <class Bytes>
void drop_bytes(Bytes& bytes, auto& drop) {
    bytes.uint8(drop.drop_id);
    bytes.uint8(drop.kind);
    // It has to be `if constexpr`: when writing, the snapshot is const, and an assignment to its
    // fields would not compile.
    if constexpr (Bytes::READS) hold(drop.kind);
    // Only x and z travel. The height is not sent, so reading leaves `pos.y` as it was.
    bytes.scaled16(drop.pos.x, 4);
    bytes.scaled16(drop.pos.z, 4);
    bytes.scaled8_down(drop.life, 1);
}

template <class Bytes>
void marine_bytes(Bytes& bytes, auto& marine) {
    auto& pull = marine.pull;
    // When writing, these are worked out from the marine; when reading, they mean nothing until
    // `flags` below overwrites them. The optional parts further down depend on them, so the flags
    // must go first.
    bool is_pulled = pull.active;
    bool arrives = marine.state != IN_PLAY;
    bool arrives_slowly = marine.state == ARRIVING_LONG;
    bool is_down = marine.bleed_out > 0;
    bytes.uint8(marine.id);
    // The state is not sent as such, two flags stand for it: neither is IN_PLAY, `arrives` alone
    // ARRIVING_SHORT, both ARRIVING_LONG.
    bytes.flags(marine.alive, marine.on_ground, marine.jump_held, is_pulled, arrives,
                arrives_slowly, is_down);
    bytes.scaled8_up(marine.hover_left, 100);
    bytes.int32(marine.input_seq);
    measure(bytes, marine.velocity.x);
    measure(bytes, marine.velocity.y);
    measure(bytes, marine.velocity.z);
    measure(bytes, marine.jump_buffer);
    measure(bytes, marine.pos.x);
    measure(bytes, marine.pos.y);
    measure(bytes, marine.pos.z);
    measure(bytes, marine.yaw);
    measure(bytes, marine.pitch);
    bytes.uint16(marine.health);
    bytes.uint16(marine.armour);
    static_assert(WEAPONS <= 16, "a weapon travels in 4 bits");
    // Four bits can name 16 weapons even if there are fewer, so the reader has to limit what it
    // gets.
    bytes.bits(Widths<4, 4>{}, marine.weapon, marine.hands);
    bytes.unorm8(marine.clip_progress);
    static_assert(sizeof(marine.owned) == 1, "a WeaponSet travels in one byte");
    bytes.uint8(marine.owned);
    bytes.uint8(marine.locked_id);
    bytes.unorm8(marine.lock);
    for (auto& rounds : marine.ammo) bytes.uint8(rounds);
    bytes.unorm8_down(marine.shoulder_charge);
    bytes.scaled8_up(marine.shoulder_time, 100);
    // A marine in play sends 0 here, whatever its `state_time`, and the reader stores that 0.
    float wait = arrives ? marine.state_time : 0;
    bytes.scaled8(wait, 40);
    // These take up room only while a pull goes on. The reader knows from the flag whether they
    // follow; reading them without it would shift all later bytes.
    if (is_pulled) {
        bytes.uint8(pull.machine);
        measure(bytes, pull.target.x);
        measure(bytes, pull.target.z);
        measure(bytes, pull.stop);
        measure(bytes, pull.speed);
        measure(bytes, pull.left);
    }
    // One step is the least that is sent: 0.02 is raised to 0.1, which times 10 is 1. A 0 would be
    // stored by the reader as not bleeding at all.
    float bleed_out = std::max(marine.bleed_out, 0.1f);  // whoever is down stays down
    if (is_down) {
        bytes.scaled8_up(bleed_out, 10);
        bytes.unorm8_down(marine.revive);
    }
    if constexpr (Bytes::READS) {
        pull.active = is_pulled;
        marine.state = !arrives ? IN_PLAY : arrives_slowly ? ARRIVING_LONG : ARRIVING_SHORT;
        marine.state_time = wait;
        marine.bleed_out = is_down ? bleed_out : 0;
        // A weapon that is too high becomes the last one, not the first as `hold` would make it.
        marine.weapon = std::min<uint8_t>(marine.weapon, WEAPONS - 1);
        hold(marine.hands);
    }
}

template <class Bytes>
void machine_bytes(Bytes& bytes, auto& machine) {
    bytes.uint8(machine.id);
    bytes.bits(Widths<5, 1, 1, 1>{}, machine.kind, machine.alive, machine.closed, machine.deployed);
    bytes.point(machine.pos);
    bytes.turn(machine.move_yaw);
    bytes.uint16(machine.health);
    bytes.bits(Widths<4, 3, 1>{}, machine.state, machine.attack_index, machine.crouched);
    bytes.unorm8(machine.progress);
    bytes.bits(Widths<5, 2, 1>{}, machine.broken_zones, machine.rank, machine.awake);
    bytes.uint16(machine.plates_lost);
    bytes.bits(Widths<4, 1, 2, 1>{}, machine.form, machine.giant, machine.lash_state,
               machine.exposed);
    // Where the lash aims and whom it holds follow only when it is in use. `lash_state` has to be
    // sent before, since both ends branch on it.
    if (machine.lash_state != LashState::idle) {
        bytes.point(machine.aim_point);
        bytes.uint8(machine.held_marine);
    }
    // No flag is spent on this: both ends work it out from the kind, which has already passed.
    // Changing which kinds count as bosses therefore changes the layout too.
    const bool has_bar = machine.kind != MachineKind::serpent && is_boss_kind(machine.kind);
    if (has_bar) bytes.uint16(machine.max_health);
    bytes.half_turn(machine.look_yaw);
    bytes.half_turn(machine.pitch);
    bytes.half_turn(machine.head_yaw);
    if constexpr (Bytes::READS) {
        hold(machine.kind, MACHINE_KINDS);
        hold(machine.rank);
        // Four bits can bring a form of up to 15; from 7 on it becomes 0.
        hold(machine.form, MACHINE_FORMS);
    }
}

template <class Bytes>
void projectile_bytes(Bytes& bytes, auto& shot) {
    bytes.bits(Widths<6, 1, 1>{}, shot.type, shot.shoulder, shot.from_marine);
    bytes.point(shot.pos);
    direction(bytes, shot.dir);
    bytes.scaled16(shot.age, 1000);
    // `from_marine` came with the first byte, so the reader knows whether owner and input number
    // follow.
    if (shot.from_marine) {
        bytes.uint8(shot.owner);
        bytes.uint16(shot.input_seq);
    }
    if constexpr (Bytes::READS) hold(shot.type);
}

template <class Bytes>
void event_bytes(Bytes& bytes, auto& event) {
    bytes.uint16(event.seq);
    bytes.uint8(event.source);
    // Source 255 goes without an input number. The source must be sent first, because the reader
    // decides by it.
    if (event.source != 255) bytes.uint16(event.input_seq);
    bytes.uint8(event.kind);
    // 1/64 is one step of the scale. A gain of 0.005 would come to 0.32 steps and could be rounded
    // to nothing; raised to 1/64 it is sent as 1.
    float gain = std::max(event.gain, 1.0f / 64);  // never silent
    bytes.scaled8(gain, 64);
    bytes.point(event.pos);
    direction(bytes, event.dir);
    bytes.scaled8(event.age, 200);
    bytes.scaled8(event.life, 200);
    if constexpr (Bytes::READS) {
        // `gain` is a local copy, so what was read has to be put back into the event.
        event.gain = gain;
        if (size_t(event.kind) >= EVENT_KINDS) event.kind = EventKind::pellet_hit;
    }
}

template <class Bytes>
void beam_bytes(Bytes& bytes, auto& beam) {
    bytes.bits(Widths<4, 1>{}, beam.style, beam.hostile);
    bytes.uint8(beam.owner);
    bytes.point(beam.start);
    bytes.point(beam.end);
    bytes.unorm8(beam.strength);
    if constexpr (Bytes::READS) {
        if (size_t(beam.style) >= BEAM_STYLES) beam.style = BeamStyle::lightning;
    }
}

void machine_hit_bytes(auto& bytes, auto& mark) {
    bytes.point(mark.point);
    direction(bytes, mark.dir);
    bytes.scaled8(mark.age, 200);
    bytes.unorm8(mark.strength);
    bytes.uint8(mark.machine_id);
}

void message_bytes(auto& bytes, auto& message) {
    bytes.uint16(message.sequence);
    bytes.uint8(message.target);
    bytes.scaled8(message.seconds, 10);
    bytes.text(message.text, 96);
}

void alert_bytes(auto& bytes, auto& alert) {
    bytes.uint8(alert.seq);
    bytes.uint8(alert.kind);
    // An unknown kind is not replaced here as it is for machines or shots: it spoils the whole
    // datagram.
    bytes.expect(alert.kind < SquadAlertKind::none);
    bytes.uint8(alert.machine);
    bytes.scaled8(alert.age, 200);
}

void burning_pool_bytes(auto& bytes, auto& pool) {
    bytes.point(pool.pos);
    bytes.scaled8_down(pool.age, 20);
    bytes.uint8(pool.kind, int(MachineKind::none));
}

template <class Bytes>
void titan_bytes(Bytes& bytes, auto& titan) {
    bytes.uint8(titan.id);
    bytes.bits(Widths<4, 1, 1, 1, 1>{}, titan.kind, titan.alive, titan.boss, titan.awake,
               titan.fallen);
    bytes.bits(Widths<4, 4>{}, titan.phase, titan.prev_phase);
    bytes.point(titan.pos);
    bytes.turn(titan.yaw);
    bytes.uint16(titan.health);
    bytes.uint16(titan.max_health);
    bytes.scaled16(titan.phase_time, 1000);
    bytes.scaled16(titan.walk_time, 1000);
    bytes.scaled8(titan.since_hurt, 50);
    bytes.uint8(titan.steps);
    bytes.point(titan.step_point);
    direction(bytes, titan.aim);
    bytes.uint8(titan.volley);
    bytes.scaled8(titan.volley_clock, 100);
    bytes.uint8(titan.volleys);
    // The sign of `ring_time` travels as a bit of its own. How far below zero it was is lost: -2.5
    // comes out as -9, which still says that the ring is to come.
    bool ring_is_to_come = titan.ring_time < 0;
    bytes.bits(Widths<2, 2, 1>{}, titan.splits, titan.ring_kind, ring_is_to_come);
    bytes.scaled8(titan.ring_time, 50);
    bytes.point(titan.ring_origin);
    bytes.turn(titan.ring_yaw);
    if constexpr (Bytes::READS) {
        if (ring_is_to_come) titan.ring_time = -9;
        titan.kind = std::min(titan.kind, TitanKind(TITAN_KINDS - 1));
        hold(titan.phase);
        hold(titan.prev_phase);
        // With this extra value the valid numbers run from 0 up to and including the number of
        // kinds.
        hold(titan.volley, ENUM_SIZE<VolleyKind> + 1);  // 0 is none
    }
}

template <class Bytes>
void body_bytes(Bytes& bytes, auto& body) {
    bytes.uint8(body.machine_id);
    bytes.list(body.joints, 40, [&](auto& joint) { bytes.point(joint); });
    // One bit tells whether a point follows. When reading, it replaces what was taken from the
    // still empty body.
    bool surfaces = body.surface_point.has_value();
    bytes.bits(Widths<7, 1>{}, body.vents_open, surfaces);
    if constexpr (Bytes::READS) {
        // The optional must hold a point before the next line dereferences it to read into it.
        if (surfaces) body.surface_point.emplace();
    }
    if (surfaces) bytes.point(*body.surface_point);
    bytes.list(body.recent_surfacings, 4, [&](auto& surfacing) {
        bytes.point(surfacing.point);
        bytes.scaled8_down(surfacing.age, 5);
    });
}

// Old events are lost first, unlike the entries of all other lists.
template <class Bytes>
void events_bytes(Bytes& bytes, auto& events) {
    constexpr size_t MOST = 56;
    const auto each = [&](auto& event) { event_bytes(bytes, event); };
    if constexpr (Bytes::READS) {
        bytes.list(events, MOST, each);
    } else {
        // Of 60 events the first 4 are skipped and the last 56 sent, in their old order.
        bytes.list(std::span(events).last(std::min(events.size(), MOST)), MOST, each);
    }
}

// A part of a chunk would be worth nothing.
template <class Bytes>
void fog_chunk_bytes(Bytes& bytes, auto& chunk) {
    if constexpr (!Bytes::READS) {
        // A chunk of 300 bytes goes out as a length of 0, so the reader finds an empty one and the
        // fields after it stay in place.
        if (chunk.size() > LONGEST_FOG_CHUNK) return bytes.uint16(0);
    }
    bytes.long_block(chunk, LONGEST_FOG_CHUNK);
}

template <class Bytes>
void snapshot_bytes(Bytes& bytes, auto& snap) {
    // Of the citadel's lists 32 entries are sent, but as many read as there are.
    constexpr size_t CITADEL_LIST = Bytes::READS ? 255 : 32;
    // The writer sends this value. The reader overwrites it with the first byte received, and the
    // check then refuses datagrams of another kind.
    auto datagram = DatagramKind::snapshot;
    bytes.uint8(datagram);
    bytes.expect(datagram == DatagramKind::snapshot);
    bytes.uint32(snap.number);
    bytes.uint16(snap.kills);
    bytes.uint8(snap.spawned);
    bytes.uint8(snap.end_state);
    bytes.block(snap.pickups_taken, 32);
    bytes.list(snap.drops, MAX_DROPS, [&](auto& drop) { drop_bytes(bytes, drop); });
    bytes.list(snap.marines, 4, [&](auto& marine) { marine_bytes(bytes, marine); });
    bytes.list(snap.machines, 64, [&](auto& machine) { machine_bytes(bytes, machine); });
    bytes.list(snap.projectiles, 64, [&](auto& shot) { projectile_bytes(bytes, shot); });
    events_bytes(bytes, snap.events);
    bytes.list(snap.beams, 24, [&](auto& beam) { beam_bytes(bytes, beam); });
    bytes.list(snap.machine_hits, 12, [&](auto& mark) { machine_hit_bytes(bytes, mark); });
    bytes.list(snap.messages, MAX_MESSAGES, [&](auto& message) { message_bytes(bytes, message); });
    bytes.list(snap.squad_alerts, MAX_ALERTS, [&](auto& alert) { alert_bytes(bytes, alert); });
    bytes.list(snap.burning_pools, MAX_BURNING_POOLS,
               [&](auto& pool) { burning_pool_bytes(bytes, pool); });
    bytes.uint8(snap.fuses, 3);
    bytes.uint32(snap.sector);
    bytes.uint8(snap.sector_entry);
    bytes.uint8(snap.host_seat);
    bytes.uint8(snap.boss_down, 1);
    bytes.uint8(snap.ready_time);
    bytes.uint8(snap.ready_countdown);
    bytes.uint8(snap.ready_mask);
    bytes.uint8(snap.cycle);
    bytes.block(snap.ending_block);
    bytes.block(snap.props_standing, 32);
    bytes.block(snap.door_states, 32);
    bytes.block(snap.floor_states, 16);
    bytes.list(snap.vault_states, 8, [&](auto& state) { bytes.uint16(state); });
    bytes.list(snap.pool_states, 8, [&](auto& state) { bytes.uint16(state); });
    bytes.list(snap.eye_states, CITADEL_LIST, [&](auto& eye) {
        // No length is sent for an eye, so both ends must agree on how many bytes it has.
        for (auto& byte : eye) bytes.uint8(byte);
    });
    bytes.block(snap.section_states, CITADEL_LIST);
    bytes.block(snap.cell_set_states, CITADEL_LIST);
    bytes.list(snap.titans, 8, [&](auto& titan) { titan_bytes(bytes, titan); });
    bytes.list(snap.serpent_bodies, 64, [&](auto& body) { body_bytes(bytes, body); });
    bytes.block(snap.world_block);
    // A world block that is too long is a fault of the datagram, while a fog chunk that is too
    // long is merely left out.
    bytes.expect(snap.world_block.size() <= LONGEST_WORLD_BLOCK);
    fog_chunk_bytes(bytes, snap.fog_chunk);
    bytes.long_block(snap.stats_block, 1200);
}

}  // namespace

void snapshot_encode(const Snapshot& snapshot, std::vector<uint8_t>& out) {
    Writer bytes(out);
    snapshot_bytes(bytes, snapshot);
}

std::optional<Snapshot> snapshot_decode(std::span<const uint8_t> datagram) {
    Snapshot snapshot;
    Reader bytes(datagram);
    snapshot_bytes(bytes, snapshot);
    // Until here the snapshot may be half filled or hold nonsense, so nothing of it may be used
    // before this check.
    if (!bytes.ok()) return {};
    return snapshot;
}
