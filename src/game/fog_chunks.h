#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// What is explored travels to the other marines' machines in pieces of so many cells.
constexpr size_t FOG_CHUNK_CELLS = 2048;

struct FogChunk {
    uint32_t sector = 0;
    uint16_t width = 0;  // of the whole map, in cells
    uint16_t height = 0;
    uint8_t number = 0;               // of the piece, row by row
    std::vector<uint8_t> explored{};  // 1 or 0 for each cell
};

// Takes the shorter of two ways to write it: stretches of equal cells, or a bit for each.
std::vector<uint8_t> fog_chunk_write(const FogChunk& chunk);

// Nothing when the bytes are no chunk. Cells that are missing at the end are unexplored.
std::optional<FogChunk> fog_chunk_read(std::span<const uint8_t> bytes);
