#include "net_pair.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "game/game_snapshot.h"
#include "game/snapshot_diff.h"
#include "net/codec.h"
#include "net/predict.h"

namespace {

constexpr uint8_t GUEST_SEAT = 1;

std::vector<uint8_t> encoded(const Snapshot& snap) {
    std::vector<uint8_t> bytes;
    snapshot_encode(snap, bytes);
    return bytes;
}

// What the guest would tell if it were the host. It runs ahead with its own marine and all that
// this one moves, turns machines softly, and keeps no log.
Snapshot told_on(const Game& guest, const Snapshot& heard) {
    Snapshot snap = *snapshot_decode(encoded(snapshot_build(guest)));
    snap.number = heard.number;
    snap.host_seat = heard.host_seat;
    snap.door_states = heard.door_states;
    snap.floor_states = heard.floor_states;
    snap.projectiles = heard.projectiles;
    snap.events = heard.events;
    snap.beams = heard.beams;
    snap.messages = heard.messages;
    snap.stats_block = heard.stats_block;
    snap.fog_chunk = heard.fog_chunk;
    if (snap.ready_time != 0 && heard.ready_time != 0) snap.ready_time = heard.ready_time;
    for (size_t i = 0; i < std::min(snap.marines.size(), heard.marines.size()); ++i) {
        const SnapMarine& marine = heard.marines[i];
        if (marine.id == guest.local_id) snap.marines[i] = marine;
        snap.marines[i].state_time = marine.state_time;
        snap.marines[i].shoulder_time = marine.shoulder_time;  // is rounded up once more
    }
    for (size_t i = 0; i < std::min(snap.machines.size(), heard.machines.size()); ++i) {
        const SnapMachine& machine = heard.machines[i];
        snap.machines[i].look_yaw = machine.look_yaw;
        snap.machines[i].head_yaw = machine.head_yaw;
        snap.machines[i].pitch = machine.pitch;
        const bool acts = machine.alive && machine.state != MachineState::ready;
        if (!acts) snap.machines[i].progress = machine.progress;
    }
    for (size_t i = 0; i < std::min(snap.drops.size(), heard.drops.size()); ++i)
        snap.drops[i].life = heard.drops[i].life;
    return snap;
}

void guest_hear(NetPair& pair) {
    if (pair.snapshots.size() <= pair.delay) return;
    const Snapshot heard = *snapshot_decode(pair.snapshots.front());
    pair.snapshots.pop_front();
    predict_apply_snapshot(pair.guest, heard, TICK);
    const std::string difference = guest_difference(pair.guest, heard);
    if (pair.difference.empty() && !difference.empty())
        pair.difference = fmt::format("tick {}: {}", pair.tick, difference);
}

}  // namespace

std::string guest_difference(const Game& guest, const Snapshot& heard) {
    return snapshot_difference(heard, told_on(guest, heard));
}

NetPair net_pair_new(Game host, size_t delay) {
    NetPair pair{.host = std::move(host), .guest = game_new(GUEST_SEAT), .delay = delay};
    pair.guest.is_predicted = true;
    pair.guest.predict.has_state = false;
    if (std::ranges::count(pair.host.players, GUEST_SEAT, &Player::id) == 0)
        pair.host.players.push_back(player_reset_spawn(pair.host, GUEST_SEAT));
    return pair;
}

void net_pair_step(NetPair& pair, const LocalInput& host, const LocalInput& guest) {
    guest_hear(pair);
    pair.inputs.push_back(predict_step(pair.guest, guest));
    std::vector<TaggedInput> inputs;
    if (pair.inputs.size() > pair.delay) {
        inputs.push_back({GUEST_SEAT, pair.inputs.front()});
        pair.inputs.pop_front();
    }
    game_step(pair.host, host, inputs);
    pair.snapshots.push_back(encoded(snapshot_build(pair.host)));
    ++pair.tick;
}
