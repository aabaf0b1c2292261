#pragma once

#include <cstddef>

#include "base/few.h"
#include "levels/levels.h"

// What a cell shows to somebody who stands in it: its floor, its ceiling and its sides. The baked
// light and the software picture walk over the same faces.

enum class FaceKind : uint8_t { floor, ceiling, wall, riser, lintel };

// Four edges: `corner`, then along `across` and `up`.
struct CellFace {
    FaceKind kind = FaceKind::floor;
    size_t slot = 0;  // among those of the cell
    Vec3 corner{};
    Vec3 across{};
    Vec3 up{};
    Vec3 normal{};
    float share = 1;  // of the light; the sides differ so that corners stand out
    Cell behind{};    // the cell that it borders on
};
constexpr size_t CELL_FACES = 14;

Few<CellFace, CELL_FACES> cell_faces(const Level& level, Cell cell);
