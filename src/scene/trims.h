#pragma once

#include <array>
#include <cstdint>
#include <expected>
#include <span>
#include <string>
#include <vector>

#include "base/vectors.h"
#include "scene/scene.h"

// Trims: small pieces of geometry that break the straight edges of a sector, and how they are bent
// onto it.

enum class TrimKind : uint8_t { lip, foot, post, under, tread };
enum class TrimShape : uint8_t { strip, outer, inner, cap, post };

struct TrimTri {
    std::array<Vec3, 3> corners{};  // x along the edge, y out of the cell, z up
    std::array<float, 3> tones{};   // 1 leaves the surface as light as it is
    bool bare = false;              // shows bare steel
};

struct TrimPiece {
    std::string name{};
    std::vector<TrimTri> triangles{};
    float size = 0;  // length of edge that it covers
    TrimMaterial material = TrimMaterial::rock;
    TrimKind kind = TrimKind::lip;
    TrimShape shape = TrimShape::strip;
};

std::expected<std::vector<TrimPiece>, std::string> trims_parse(std::span<const uint8_t> pack);

// One of the pieces that fit, chosen by the hash. Corners and caps have one size only.
const TrimPiece& trims_pick(TrimKind kind, TrimMaterial material, TrimShape shape, float size,
                            uint32_t hash);

// --- In a sector ---

enum class TrimFamily : uint8_t { lips, roofs, feet, rims };

struct TrimPlace {
    const Level& level;
    const WallLayers& layers;
    const TrimEdges& edges;
    Cell cell{};
    size_t side = 0;  // or corner
};

// The trim of one side of a cell, and what runs up one of its corners.
void trim_place_family(const TrimPlace& place, TrimFamily family, std::vector<WorldVertex>& out);
void trim_place_posts(const TrimPlace& place, std::vector<WorldVertex>& out);
