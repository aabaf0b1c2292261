/*
 * Copies game records to and from their snapshot records. Each function names its pairs of fields
 * once, snapshot side first, and the `pass` it is given decides which side is written. Both passes
 * end in field_copy, where the types choose between plain assignment and a conversion by
 * narrow_to. A snapshot field that is not listed here keeps what it held before the call.
 */
#pragma once

#include <concepts>

#include "base/numbers.h"
#include "game/snapshot.h"

// What a snapshot carries as it stands in the game, one list a record for both directions: a host
// passes `into_snapshot`, a guest `into_game`. What has to be worked out stands beside the calls.

void field_copy(auto& to, const auto& from) {
    to = from;
}
// The game counts in wider numbers than a snapshot.
template <std::integral To, std::integral From>
requires(!std::same_as<To, From>) void field_copy(To& to, const From& from) {
    // Chosen over the plain copy when both sides are integers of different types, as the
    // constrained overload wins. It serves both directions, so on a guest it also converts to the
    // wider type.
    to = narrow_to<To>(from);
}

// Both take the snapshot side first, so one list fits either way; const on the source turns a
// write to the wrong side into a compile error.
inline constexpr auto into_snapshot = [](auto& snap, const auto& own) { field_copy(snap, own); };
inline constexpr auto into_game = [](const auto& snap, auto& own) { field_copy(own, snap); };

// The snapshot is flat, while the game keeps part of this in marine.input and marine.gear.
// clip_progress is not passed here, so it is left to the caller.
void marine_fields(auto& snap, auto& marine, auto pass) {
    pass(snap.pull, marine.pull);
    pass(snap.state_time, marine.state_time);
    pass(snap.state, marine.state);
    pass(snap.pos, marine.pos);
    pass(snap.yaw, marine.yaw);
    pass(snap.pitch, marine.pitch);
    pass(snap.input_seq, marine.input.seq);
    pass(snap.velocity, marine.velocity);
    pass(snap.jump_buffer, marine.jump_buffer);
    pass(snap.hover_left, marine.hover_left);
    pass(snap.bleed_out, marine.bleed_out);
    pass(snap.revive, marine.revive);
    pass(snap.health, marine.health);
    pass(snap.armour, marine.armour);
    pass(snap.alive, marine.alive);
    pass(snap.on_ground, marine.on_ground);
    pass(snap.jump_held, marine.jump_held);
    pass(snap.id, marine.id);
    auto& gear = marine.gear;
    pass(snap.lock, gear.lock);
    pass(snap.shoulder_charge, gear.shoulder_charge);
    pass(snap.shoulder_time, gear.shoulder_time);
    pass(snap.weapon, gear.weapon);
    pass(snap.hands, gear.hands);
    pass(snap.owned, gear.owned);
    pass(snap.locked_id, gear.locked_id);
    // Entry by entry, so that each count goes through field_copy by itself and may differ in width
    // between the two sides.
    for (size_t pool = 0; pool < AMMO_POOLS; ++pool) pass(snap.ammo[pool], gear.ammo[pool]);
}

// progress, look_yaw, max_health and exposed of a SnapMachine are not passed here.
void machine_fields(auto& snap, auto& machine, auto pass) {
    pass(snap.pos, machine.pos);
    pass(snap.move_yaw, machine.move_yaw);
    pass(snap.health, machine.health);
    pass(snap.pitch, machine.pitch);
    pass(snap.head_yaw, machine.head_yaw);
    pass(snap.id, machine.id);
    pass(snap.kind, machine.kind);
    pass(snap.rank, machine.rank);
    pass(snap.form, machine.form);
    pass(snap.state, machine.state);
    pass(snap.alive, machine.alive);
    pass(snap.closed, machine.closed);
    pass(snap.deployed, machine.deployed);
    pass(snap.awake, machine.awake);
    pass(snap.crouched, machine.crouched);
    pass(snap.giant, machine.giant);
    pass(snap.plates_lost, machine.parts.plates_lost);
    pass(snap.broken_zones, machine.parts.broken_zones);
    pass(snap.attack_index, machine.attack.index);
    // Has to come before the test at the end: on a host, snap.lash_state holds the machine's state
    // from here on. When that is idle, aim_point is left alone on the side being written.
    pass(snap.lash_state, machine.attack.lash_state);
    pass(snap.held_marine, machine.attack.held_marine);
    // Otherwise it would not arrive.
    if (snap.lash_state != LashState::idle) pass(snap.aim_point, machine.attack.aim_point);
}

void projectile_fields(auto& snap, auto& shot, auto pass) {
    pass(snap.age, shot.age);
    pass(snap.pos, shot.pos);
    pass(snap.dir, shot.dir);
    pass(snap.input_seq, shot.input_seq);
    pass(snap.type, shot.type);
    pass(snap.owner, shot.owner);
    pass(snap.from_marine, shot.from_marine);
    pass(snap.shoulder, shot.shoulder);
}

// Unlike with machines, max_health goes over as it stands.
void titan_fields(auto& snap, auto& titan, auto pass) {
    pass(snap.pos, titan.pos);
    pass(snap.yaw, titan.yaw);
    pass(snap.phase_time, titan.phase_time);
    pass(snap.walk_time, titan.walk_time);
    pass(snap.since_hurt, titan.since_hurt);
    pass(snap.step_point, titan.step_point);
    pass(snap.aim, titan.aim);
    pass(snap.volley_clock, titan.volley_clock);
    pass(snap.ring_time, titan.ring_time);
    pass(snap.ring_origin, titan.ring_origin);
    pass(snap.ring_yaw, titan.ring_yaw);
    pass(snap.health, titan.health);
    pass(snap.max_health, titan.max_health);
    pass(snap.id, titan.id);
    pass(snap.kind, titan.kind);
    pass(snap.phase, titan.phase);
    pass(snap.prev_phase, titan.prev_phase);
    pass(snap.steps, titan.steps);
    pass(snap.volley, titan.volley);
    pass(snap.volleys, titan.volleys);
    pass(snap.splits, titan.splits);
    pass(snap.ring_kind, titan.ring_kind);
    pass(snap.alive, titan.alive);
    pass(snap.boss, titan.boss);
    pass(snap.awake, titan.awake);
    pass(snap.fallen, titan.fallen);
}

// `body` is the chained body of a machine.
void body_fields(auto& snap, auto& body, auto pass) {
    // The joints and the machine_id of a SnapBody are not passed here.
    pass(snap.recent_surfacings, body.recent_surfacings);
    pass(snap.surface_point, body.surface_point);
    pass(snap.vents_open, body.vents_open);
}
