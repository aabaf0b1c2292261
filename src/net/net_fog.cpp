/*
 * Picks which piece of the explored map a host sends next. A call looks through the chunks in
 * turn, compares each one's hash with what was last sent, and returns the first that is new or due
 * again. FogSync carries the memory between calls, and a returned chunk already counts as sent.
 */
#include "net/net_fog.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/hashes.h"
#include "game/fog_chunks.h"

namespace {

constexpr double INTERVAL = 0.1;        // between two chunks
constexpr double CHUNK_INTERVAL = 2.0;  // between two versions of the same one
constexpr double AGAIN_INTERVAL = 3.0;  // then the same version goes again: it may have got lost

std::span<const uint8_t> chunk_cells(const Fog& fog, size_t chunk) {
    // The last chunk may be shorter: 5000 cells give 2048, 2048 and 904.
    const auto rest = std::span(fog.explored).subspan(chunk * FOG_CHUNK_CELLS);
    return rest.first(std::min(rest.size(), FOG_CHUNK_CELLS));
}

// Never 0 when a cell is explored.
uint64_t chunk_hash(std::span<const uint8_t> cells) {
    if (std::ranges::none_of(cells, [](uint8_t explored) { return explored; })) return 0;
    // The lowest bit is set to keep 0 free for "nothing explored".
    return fnv_64({reinterpret_cast<const char*>(cells.data()), cells.size()}) | 1;
}

std::vector<uint8_t> chunk_bytes(const Game& game, size_t number) {
    const auto cells = chunk_cells(game.fog, number);
    return fog_chunk_write({
        .sector = game.level.index,
        .width = uint16_t(game.fog.width),
        .height = uint16_t(game.fog.height),
        .number = uint8_t(number),
        .explored = {cells.begin(), cells.end()}
    });
}

void sync_follow(FogSync& sync, const Game& game, double clock) {
    const size_t count = (game.fog.explored.size() + FOG_CHUNK_CELLS - 1) / FOG_CHUNK_CELLS;
    // The exchange stands first so that the new map is always stored.
    if (std::exchange(sync.map, game.visit.map) != game.visit.map || sync.chunks.size() != count) {
        sync.chunks.assign(count, {});
        sync.next = 0;
    }
    // Only the front is looked at, so the times must be in ascending order.
    if (sync.resync_times.empty() || sync.resync_times.front() > clock) return;
    sync.resync_times.erase(sync.resync_times.begin());
    sync.chunks.assign(count, {});
}

}  // namespace

std::vector<uint8_t> fog_chunk_due(FogSync& sync, const Game& game, double clock) {
    if (clock - sync.searched_at < INTERVAL) return {};
    // Noted even if nothing is found, which limits the hashing too.
    sync.searched_at = clock;
    sync_follow(sync, game, clock);
    const size_t count = sync.chunks.size();
    for (size_t i = 0; i < count; ++i) {
        // `next` may equal the count; the remainder brings it back to 0.
        const size_t chunk = (sync.next + i) % count;
        FogChunkSent& sent = sync.chunks[chunk];
        if (sent.hash != 0 && clock - sent.at < CHUNK_INTERVAL) continue;
        const uint64_t hash = chunk_hash(chunk_cells(game.fog, chunk));
        // A chunk sent at 10 s goes again from 12 s if it has changed, from 13 s if not.
        const bool is_known = hash == sent.hash && clock - sent.at < AGAIN_INTERVAL;
        if (hash == 0 || is_known) continue;
        sent = {hash, clock};
        sync.next = chunk + 1;
        return chunk_bytes(game, chunk);
    }
    return {};
}
