/*
 * Turns pixels into a PNG file in memory and writes it in one go. Each row gets a filter byte in
 * front, the rows are wrapped as a zlib stream of stored blocks, and each part goes into a chunk
 * with its length and checksum.
 */
#include "png.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/fatal.h"
#include "platform/files.h"

namespace {

// Highest byte first, as PNG and the zlib checksum want it.
void number_push(std::string& out, uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out += char(value >> shift);
}

uint32_t crc_32(std::string_view bytes) {
    uint32_t crc = ~0u;
    for (const char byte : bytes) {
        // Without the cast a byte from 0x80 on could be negative and would flip the upper bits
        // too.
        crc ^= uint8_t(byte);
        for (int i = 0; i < 8; ++i) crc = crc >> 1 ^ (crc & 1 ? 0xedb88320 : 0);
    }
    return ~crc;
}

void chunk_push(std::string& out, std::string_view name, std::string_view bytes) {
    number_push(out, uint32_t(bytes.size()));
    // The checksum covers the name and the bytes, but not the length.
    const std::string body = std::string(name) + std::string(bytes);
    out += body;
    number_push(out, crc_32(body));
}

// The zlib form with nothing compressed: developers look at a picture once.
std::string stored(std::string_view bytes) {
    std::string out = "\x78\x01";
    uint32_t low = 1;
    uint32_t high = 0;
    for (const char byte : bytes) {
        low = (low + uint8_t(byte)) % 65521;
        high = (high + low) % 65521;
    }
    while (!bytes.empty()) {
        const size_t length = std::min<size_t>(bytes.size(), 65535);
        const bool is_last = length == bytes.size();
        // A stored block has a last-block flag, then its length and the inverted length, low byte
        // first. Five last bytes give 01 05 00 FA FF. Sixteen bits of length are why a block ends
        // at 65535.
        for (const size_t byte : {size_t(is_last), length, length >> 8, ~length, ~length >> 8})
            out += char(byte);
        out += bytes.substr(0, length);
        bytes.remove_prefix(length);
    }
    number_push(out, high << 16 | low);
    return out;
}

}  // namespace

void png_write(const std::string& path, std::span<const uint32_t> pixels, int width, int height) {
    std::string rows;
    for (int y = 0; y < height; ++y) {
        rows += '\0';  // no filter
        // There must be at least width times height pixels.
        for (const uint32_t pixel : pixels.subspan(size_t(y) * width, width))
            for (const int shift : {16, 8, 0}) rows += char(pixel >> shift);
    }
    std::string head;
    number_push(head, uint32_t(width));
    number_push(head, uint32_t(height));
    head += {8, 2, 0, 0, 0};  // eight bits for each of red, green and blue

    std::string file = "\x89PNG\r\n\x1a\n";
    chunk_push(file, "IHDR", head);
    chunk_push(file, "IDAT", stored(rows));
    chunk_push(file, "IEND", "");
    if (const auto written = file_write(path, file); !written)
        fatal(fmt::format("cannot write {}: {}", path, written.error()));
}
