#include "scene/scene_edges.h"

namespace {

template <class Entry>
Entry entry_at(const TrimEdges& trims, const std::vector<Entry>& table, Cell cell, size_t side) {
    if (size_t(cell.x) >= trims.width || size_t(cell.z) >= trims.height) return {};
    return table[4 * (size_t(cell.z) * trims.width + size_t(cell.x)) + side % 4];
}

}  // namespace

EdgeTrim edge_trim_at(const TrimEdges& trims, const EdgeTable& table, Cell cell, size_t side) {
    return entry_at(trims, table, cell, side);
}

CornerColumn corner_column_at(const TrimEdges& trims, Cell cell, size_t corner) {
    return entry_at(trims, trims.columns, cell, corner);
}
