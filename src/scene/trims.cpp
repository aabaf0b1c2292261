/*
 * Reads the pack of trim pieces and picks from it. trims_parse goes through the pack piece by
 * piece and gives up at the first bad one, with a message that says why. The program's own pack is
 * parsed once, when trims_pick first asks for the table, and an error in it ends the program. A
 * pick depends on the hash and the order of the pack, so the same place gets the same piece each
 * time.
 */
#include "scene/trims.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/bytes.h"
#include "base/embedded.h"
#include "base/fatal.h"

namespace {

// Indexed by the value of the enum, and their lengths are the limits that piece_read checks
// against. Order and number have to follow the enums.
constexpr auto KIND_NAMES =
    std::to_array<std::string_view>({"Lip", "Foot", "Post", "Under", "Tread"});
constexpr auto MATERIAL_NAMES = std::to_array<std::string_view>({"Rock", "Steel", "Stone", "Torn"});
constexpr auto SHAPE_NAMES =
    std::to_array<std::string_view>({"Strip", "Outer", "Inner", "Cap", "Post"});

constexpr size_t NAME_LENGTH = 12;
constexpr uint32_t MOST_TRIANGLES = 400;

// Reads without checking; piece_read asks once, after the last triangle, whether the bytes were
// enough.
TrimTri triangle_read(Reader& bytes) {
    TrimTri triangle;
    for (size_t i = 0; i < 3; ++i) {
        for (float* value :
             {&triangle.corners[i].x, &triangle.corners[i].y, &triangle.corners[i].z}) {
            // Coordinates are signed steps of 1/128, so 0xff80 is -1 and the range is -256 to just
            // under 256.
            uint16_t steps = 0;
            bytes.uint16(steps);
            *value = float(int16_t(steps)) / 128;
        }
        bytes.scaled8(triangle.tones[i], 128);
        uint8_t bare = 0;
        bytes.uint8(bare);
        // The flag is stored with each corner and has to be read each time to stay in step, but
        // the first one speaks for the triangle.
        if (i == 0) triangle.bare = bare != 0;
    }
    return triangle;
}

std::string name_read(Reader& bytes) {
    std::string name(NAME_LENGTH, '\0');
    for (char& letter : name) bytes.uint8(letter);
    // Drops the padding. For a name of nothing but zeros the search returns npos, and adding 1
    // wraps to 0, an empty name.
    name.resize(name.find_last_not_of('\0') + 1);
    return text_repair(name);
}

std::expected<TrimPiece, std::string> piece_read(Reader& bytes) {
    TrimPiece piece{.name = name_read(bytes)};
    uint8_t kind = 0, material = 0, shape = 0, size = 0;
    uint32_t variant = 0, count = 0;
    for (uint8_t* value : {&kind, &material, &shape, &size}) bytes.uint8(*value);
    bytes.uint32(variant);  // follows from the order
    bytes.uint32(count);
    // Asked before the values are judged, so that a short file is not reported as a bad header.
    if (!bytes.ok()) return std::unexpected("file ends early");
    if (kind >= KIND_NAMES.size() || material >= MATERIAL_NAMES.size() ||
        shape >= SHAPE_NAMES.size())
        return std::unexpected(piece.name + ": bad header");
    // Limits the loop below before a count from the file can make it long.
    if (count == 0 || count > MOST_TRIANGLES)
        return std::unexpected(fmt::format("{}: {} triangles", piece.name, count));
    // The casts are sound only after the range checks above.
    piece.kind = TrimKind(kind);
    piece.material = TrimMaterial(material);
    piece.shape = TrimShape(shape);
    piece.size = size;
    for (uint32_t i = 0; i < count; ++i) piece.triangles.push_back(triangle_read(bytes));
    if (!bytes.ok()) return std::unexpected("file ends early");
    return piece;
}

std::vector<TrimPiece> embedded_pieces() {
    const std::string_view pack = embedded_file("textures", "trims.bin");
    auto pieces = trims_parse({reinterpret_cast<const uint8_t*>(pack.data()), pack.size()});
    if (!pieces) fatal("trims.bin: " + pieces.error());
    return std::move(*pieces);
}

// Those of the program, in the order of their pack.
const std::vector<TrimPiece>& trims_table() {
    // Built on the first call and kept until the program ends, so the references that trims_pick
    // hands out stay good.
    static const std::vector<TrimPiece> pieces = embedded_pieces();
    return pieces;
}

}  // namespace

// A count larger than the pack holds ends at the first piece that runs out of bytes.
std::expected<std::vector<TrimPiece>, std::string> trims_parse(std::span<const uint8_t> pack) {
    Reader bytes(pack);
    uint32_t magic = 0, count = 0;
    bytes.uint32(magic);
    bytes.uint32(count);
    std::vector<TrimPiece> pieces;
    for (uint32_t i = 0; i < count; ++i) {
        auto piece = piece_read(bytes);
        if (!piece) return std::unexpected(piece.error());
        pieces.push_back(std::move(*piece));
    }
    return pieces;
}

const TrimPiece& trims_pick(TrimKind kind, TrimMaterial material, TrimShape shape, float size,
                            uint32_t hash) {
    const bool sized = shape == TrimShape::strip || shape == TrimShape::post;
    const auto fits = [&](const TrimPiece& piece) {
        return piece.kind == kind && piece.material == material && piece.shape == shape &&
               (!sized || piece.size == size);
    };
    const auto count = uint32_t(std::ranges::count_if(trims_table(), fits));
    // Also keeps the remainder below from dividing by zero.
    if (count == 0)
        fatal(fmt::format("no piece {} {} {} {}", KIND_NAMES[size_t(kind)],
                          MATERIAL_NAMES[size_t(material)], SHAPE_NAMES[size_t(shape)], size));
    auto piece = std::ranges::find_if(trims_table(), fits);
    // With three pieces that fit, hash 7 skips one and takes the second in the order of the pack.
    for (uint32_t skip = hash % count; skip > 0; --skip)
        piece = std::find_if(piece + 1, trims_table().end(), fits);
    return *piece;
}
