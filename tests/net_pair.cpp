/*
 * Plays a host and a predicting guest side by side and passes their messages through two queues
 * that hold them back. In each step the guest hears a snapshot, predicts with its own input, and
 * then the host plays its tick and sends the next snapshot. The first difference found after
 * hearing one is kept for the test.
 */
#include "net_pair.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "game/game_snapshot.h"
#include "net/codec.h"
#include "net/predict.h"
#include "net_party.h"

namespace {

constexpr uint8_t GUEST_SEAT = 1;

std::vector<uint8_t> encoded(Snapshot snap, uint32_t number) {
    snap.number = number;
    std::vector<uint8_t> bytes;
    snapshot_encode(snap, bytes);
    return bytes;
}

void guest_hear(NetPair& pair) {
    // A snapshot made in step n is heard in step n + 1 + delay, even with a delay of 0.
    if (pair.snapshots.size() <= pair.delay) return;
    const Snapshot heard = *snapshot_decode(pair.snapshots.front());
    pair.snapshots.pop_front();
    predict_apply_snapshot(pair.guest, heard);
    const std::string difference = guest_difference(pair.guest, heard);
    if (pair.difference.empty() && !difference.empty())
        pair.difference = fmt::format("tick {}: {}", pair.tick, difference);
}

}  // namespace

NetPair net_pair_new(Game host, size_t delay) {
    NetPair pair{.host = std::move(host), .guest = game_new(GUEST_SEAT), .delay = delay};
    pair.guest.is_predicted = true;
    pair.guest.predict.has_state = false;
    // A game that already has this seat keeps its player.
    if (std::ranges::count(pair.host.players, GUEST_SEAT, &Player::id) == 0)
        pair.host.players.push_back(player_reset_spawn(pair.host, GUEST_SEAT));
    return pair;
}

void net_pair_step(NetPair& pair, const LocalInput& host, const LocalInput& guest) {
    guest_hear(pair);
    pair.inputs.push_back(predict_step(pair.guest, guest));
    std::vector<TaggedInput> inputs;
    // With a delay of 0 an input reaches the host in the same step.
    if (pair.inputs.size() > pair.delay) {
        inputs.push_back({GUEST_SEAT, pair.inputs.front()});
        pair.inputs.pop_front();
    }
    game_step(pair.host, host, inputs);
    pair.snapshots.push_back(encoded(snapshot_build(pair.host), pair.tick + 1));
    ++pair.tick;
}
