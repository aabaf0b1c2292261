/*
 * Turns a piece of the explored map into bytes and back. Each layout function serves both
 * directions: with a Writer it puts the values out, with a Reader it fills them in, so the two
 * cannot drift apart. Writing packs the cells in both ways and keeps the shorter; the packing byte
 * in the head tells the reader which.
 */
#include "game/fog_chunks.h"

#include <algorithm>

#include "base/bytes.h"

namespace {

enum class Packing : uint8_t { stretches, bits };

void head_layout(auto& bytes, auto& chunk, auto& packing) {
    bytes.uint32(chunk.sector);
    bytes.uint16(chunk.width);
    bytes.uint16(chunk.height);
    bytes.uint8(chunk.number);
    bytes.uint8(packing);
}

// Lengths of stretches that are unexplored and explored in turn.
template <class Bytes>
void stretches_layout(Bytes& bytes, auto& cells) {
    // Cells 0 0 1 1 1 become 2, 3. When the first cell is explored, the first length is 0: 1 1 0
    // becomes 0, 2, 1.
    auto at = cells.begin();
    for (uint8_t explored = 0; at != cells.end(); explored = !explored) {
        auto end = std::find(at, cells.end(), !explored);
        auto length = uint32_t(end - at);
        bytes.varint(length);
        if constexpr (Bytes::READS) {
            if (!bytes.ok()) return;
            // A length from the bytes may exceed what is left, so it is cut to the end of the
            // piece.
            end = at + std::min<long>(length, cells.end() - at);
            std::fill(at, end, explored);
        }
        at = end;
    }
}

template <class Bytes>
void bits_layout(Bytes& bytes, auto& cells) {
    for (size_t start = 0; start < cells.size(); start += 8) {
        const size_t count = std::min<size_t>(cells.size() - start, 8);
        uint8_t byte = 0;
        // The first cell takes the lowest bit: 1 0 1 1 gives 13. Cells must be 0 or 1.
        for (size_t i = 0; i < count; ++i) byte |= uint8_t(cells[start + i] << i);
        bytes.uint8(byte);
        if constexpr (Bytes::READS)
            for (size_t i = 0; i < count; ++i) cells[start + i] = byte >> i & 1;
    }
}

std::vector<uint8_t> packed(const FogChunk& chunk, Packing packing) {
    std::vector<uint8_t> out;
    Writer bytes(out);
    head_layout(bytes, chunk, packing);
    if (packing == Packing::stretches) stretches_layout(bytes, chunk.explored);
    if (packing == Packing::bits) bits_layout(bytes, chunk.explored);
    return out;
}

// A map of 100 by 50 has 5000 cells: piece 2 starts at 4096 and has 904, piece 3 has none.
size_t cells_of(const FogChunk& chunk) {
    const size_t all = size_t(chunk.width) * chunk.height;
    const size_t start = std::min(chunk.number * FOG_CHUNK_CELLS, all);
    return std::min(all - start, FOG_CHUNK_CELLS);
}

}  // namespace

std::vector<uint8_t> fog_chunk_write(const FogChunk& chunk) {
    auto stretches = packed(chunk, Packing::stretches);
    auto bits = packed(chunk, Packing::bits);
    // The form with bits wins a tie, and bounds the size at one byte for eight cells.
    return stretches.size() < bits.size() ? stretches : bits;
}

std::optional<FogChunk> fog_chunk_read(std::span<const uint8_t> in) {
    FogChunk chunk;
    Packing packing{};
    Reader bytes(in);
    head_layout(bytes, chunk, packing);
    if (!bytes.ok()) return {};
    chunk.explored.resize(cells_of(chunk));
    if (packing == Packing::stretches) stretches_layout(bytes, chunk.explored);
    if (packing == Packing::bits) bits_layout(bytes, chunk.explored);
    return chunk;
}
