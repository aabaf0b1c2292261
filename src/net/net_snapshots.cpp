/*
 * Builds a snapshot of the game, cuts it down and sends the same bytes to each peer. Machines
 * beyond a limit are left out, and scores and fog go along only when due, then once more in the
 * following snapshot, so that a single lost datagram does not cost them. net.news holds what was
 * told last, net.last_made the clock and time of the last snapshot; rare_news_again resets the
 * former for a newcomer.
 */
#include "net/net_snapshots.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>
#include <utility>

#include "base/lists.h"
#include "game/game_snapshot.h"
#include "net/codec.h"

namespace {

constexpr double SCORES_INTERVAL = 1;
constexpr double NEW_SCORES_INTERVAL = 0.25;
constexpr size_t MOST_MACHINES = 64;
constexpr double RESYNC_AGAIN = 3;

double seconds_since(const std::optional<Instant>& instant, Instant now) {
    // What was never told counts as told very long ago, so it is due at once.
    return instant ? seconds_between(*instant, now) : 1e9;
}

bool scores_are_due(RareNews& news, uint16_t changes, Instant now) {
    // The second telling. The exchange clears the flag, so there is just one, and the time of the
    // first telling stays the one that counts.
    if (std::exchange(news.scores_again, false)) return true;
    // Told at 0 s, scores that change at 0.1 s go out from 0.25 s on; unchanged ones wait until 1
    // s.
    const double age = seconds_since(news.scores.at, now);
    const bool is_due =
        age >= SCORES_INTERVAL || (changes != news.scores.changes && age >= NEW_SCORES_INTERVAL);
    if (!is_due) return false;
    news.scores = {changes, now};
    return news.scores_again = true;
}

std::vector<uint8_t> fog_chunk_of(Net& net, const Game& game, Instant now) {
    RareNews& news = net.news;
    // The repeat sends the stored chunk, and fog_chunk_due is not asked for a new one meanwhile.
    if (std::exchange(news.fog_again, false)) return news.fog_chunk;
    news.fog_chunk = fog_chunk_due(news.fog, game, seconds_between(net.started, now));
    news.fog_again = !news.fog_chunk.empty();
    return news.fog_chunk;
}

float nearest_marine(const Snapshot& snapshot, const SnapMachine& machine) {
    float nearest = 1e9f;
    for (const SnapMarine& marine : snapshot.marines)
        nearest = std::min(nearest, length(marine.pos - machine.pos));
    return nearest;
}

// The map leads to it, and gates name it.
bool is_goal(const Level& level, const SnapMachine& machine) {
    return is_boss_kind(machine.kind) || std::ranges::any_of(level.doors, [&](const Door& door) {
               return door.locked && list_has(door.wardens, machine.id);
           });
}

// Some sectors have more machines than travel: the living go first, of them those who matter
// wherever they are, then those near a marine.
void machines_choose(Snapshot& snapshot, const Level& level) {
    if (snapshot.machines.size() <= MOST_MACHINES) return;
    // False sorts before true, hence the negated flags. The id comes last to settle equal
    // distances, as when there are no marines and each machine is 1e9 away. Of 70 machines the
    // last six in this order are left out.
    std::vector<std::tuple<bool, bool, float, uint8_t>> order;
    for (const SnapMachine& machine : snapshot.machines)
        order.emplace_back(!machine.alive, !is_goal(level, machine),
                           nearest_marine(snapshot, machine), machine.id);
    std::ranges::sort(order);
    // One place for each value that a uint8_t id can have.
    std::array<bool, 256> left_out{};
    for (size_t i = MOST_MACHINES; i < order.size(); ++i)
        left_out[std::get<uint8_t>(order[i])] = true;
    std::erase_if(snapshot.machines, [&](const auto& machine) { return left_out[machine.id]; });
    std::erase_if(snapshot.serpent_bodies,
                  [&](const auto& body) { return left_out[body.machine_id]; });
}

// A fast screen shows many pictures of the same tick: one snapshot tells all of them.
bool is_told(const SnapshotMade& last, const Game& game, Instant now) {
    constexpr double LONGEST_PAUSE = 0.1;
    // While the clock stands, a snapshot still goes out about every 0.1 s.
    return last.clock == game.clock && seconds_since(last.at, now) < LONGEST_PAUSE;
}

// Snapshots are counted like ticks: guests learn from it how much time lies between two.
uint32_t ticks_since(const SnapshotMade& last, const Game& game) {
    const float ticks = std::round((game.clock - last.clock) / TICK);
    // A clock that moved by three ticks gives 3, with rounding against float errors. One that
    // stood still, ran back or jumped by more than 60 gives 1, so the number grows with each
    // snapshot.
    return ticks >= 1 && ticks <= 60 ? uint32_t(ticks) : 1;
}

}  // namespace

void host_send_snapshot(Net& net, NetHost& host, const Game& game, Instant now) {
    if (is_told(net.last_made, game, now)) return;
    Snapshot snapshot = snapshot_build(game);
    machines_choose(snapshot, game.level);
    // This and fog_chunk_of note their news as told, so they may run only for a snapshot that is
    // really sent, after the is_told check.
    if (!scores_are_due(net.news, game.stats.changes, now)) snapshot.stats_block.clear();
    snapshot.fog_chunk = fog_chunk_of(net, game, now);
    // Has to read net.last_made before the next line replaces it.
    snapshot.number = host.snapshot_number += ticks_since(net.last_made, game);
    net.last_made = {game.clock, now};
    snapshot.host_seat = host.seat;
    snapshot_encode(snapshot, host.send_buffer);
    for (const Peer& peer : host.peers) host_send(host, peer, host.send_buffer);
}

void rare_news_again(Net& net, Instant now) {
    const double clock = seconds_between(net.started, now);
    net.news.scores.at.reset();
    // Both times are seconds since net.started, the clock that fog_chunk_of passes on.
    net.news.fog.resync_times = {clock, clock + RESYNC_AGAIN};
}
