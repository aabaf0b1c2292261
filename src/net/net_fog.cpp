#include "net/net_fog.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <utility>

#include "base/bytes.h"
#include "base/hashes.h"

namespace {

constexpr size_t CHUNK_CELLS = 2048;
constexpr double INTERVAL = 0.1;        // between two chunks
constexpr double CHUNK_INTERVAL = 2.0;  // between two versions of the same one

enum class FogMode : uint8_t { runs, bits };

std::span<const uint8_t> chunk_cells(const Fog& fog, size_t chunk) {
    const auto rest = std::span(fog.explored).subspan(chunk * CHUNK_CELLS);
    return rest.first(std::min(rest.size(), CHUNK_CELLS));
}

// Never 0 when a cell is explored.
uint64_t chunk_hash(std::span<const uint8_t> cells) {
    if (std::ranges::none_of(cells, [](uint8_t explored) { return explored; })) return 0;
    return fnv_64({reinterpret_cast<const char*>(cells.data()), cells.size()}) | 1;
}

// Lengths of stretches that are unexplored and explored in turn.
std::vector<uint8_t> runs_body(std::span<const uint8_t> cells) {
    std::vector<uint8_t> body;
    Writer bytes(body);
    uint32_t length = 0;
    bool explored = false;
    for (const uint8_t cell : cells) {
        if (bool(cell) != explored) {
            bytes.varint(std::exchange(length, 0));
            explored = !explored;
        }
        ++length;
    }
    bytes.varint(length);
    return body;
}

std::vector<uint8_t> bits_body(std::span<const uint8_t> cells) {
    std::vector<uint8_t> body((cells.size() + 7) / 8);
    for (size_t i = 0; i < cells.size(); ++i)
        if (cells[i]) body[i / 8] |= uint8_t(1 << i % 8);
    return body;
}

std::vector<uint8_t> chunk_bytes(const Game& game, size_t chunk) {
    const auto cells = chunk_cells(game.fog, chunk);
    const auto runs = runs_body(cells);
    const auto bits = bits_body(cells);
    const bool takes_runs = runs.size() < bits.size();
    std::vector<uint8_t> out;
    Writer bytes(out);
    bytes.uint32(game.level.index);
    bytes.uint16(game.fog.width);
    bytes.uint16(game.fog.height);
    bytes.uint8(chunk);
    bytes.uint8(takes_runs ? FogMode::runs : FogMode::bits);
    bytes.rest(takes_runs ? runs : bits);
    return out;
}

void sync_follow(FogSync& sync, const Game& game, double clock) {
    const size_t count = (game.fog.explored.size() + CHUNK_CELLS - 1) / CHUNK_CELLS;
    if (std::exchange(sync.map, game.visit.map) != game.visit.map || sync.chunks.size() != count) {
        sync.chunks.assign(count, {});
        sync.next = 0;
    }
    if (sync.resync_times.empty() || sync.resync_times.front() > clock) return;
    sync.resync_times.erase(sync.resync_times.begin());
    sync.chunks.assign(count, {});
}

}  // namespace

std::vector<uint8_t> fog_chunk_due(FogSync& sync, const Game& game, double clock) {
    if (clock - sync.searched_at < INTERVAL) return {};
    sync.searched_at = clock;
    sync_follow(sync, game, clock);
    const size_t count = sync.chunks.size();
    for (size_t i = 0; i < count; ++i) {
        const size_t chunk = (sync.next + i) % count;
        FogChunkSent& sent = sync.chunks[chunk];
        if (sent.hash != 0 && clock - sent.at < CHUNK_INTERVAL) continue;
        const uint64_t hash = chunk_hash(chunk_cells(game.fog, chunk));
        if (hash == 0 || hash == sent.hash) continue;
        sent = {hash, clock};
        sync.next = chunk + 1;
        return chunk_bytes(game, chunk);
    }
    return {};
}
