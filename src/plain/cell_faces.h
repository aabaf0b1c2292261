#pragma once

#include <cstddef>
#include <optional>

#include "base/few.h"
#include "levels/levels.h"

// What a cell shows to somebody who stands in it: its floor, its ceiling and its sides; and under
// the sky, what blocks of rock and roofs show from above. The baked light and the software picture
// walk over the same faces.

// A riser goes up to a higher floor, a lintel to a higher ceiling, a step from one roof to the
// next.
enum class FaceKind : uint8_t { floor, ceiling, wall, riser, lintel, roof, step };

// Four edges: `corner`, then along `across` and `up`.
struct CellFace {
    FaceKind kind = FaceKind::floor;
    std::optional<size_t> slot{};  // of its baked light, which roofs do without
    Vec3 corner{};
    Vec3 across{};
    Vec3 up{};
    Vec3 normal{};
    float share = 1;  // of the light; the sides differ so that corners stand out
    Cell behind{};    // the cell that it borders on
};
constexpr size_t CELL_LIGHT_SLOTS = 14;

using CellFaces = Few<CellFace, 19>;
CellFaces cell_faces(const Level& level, Cell cell);
