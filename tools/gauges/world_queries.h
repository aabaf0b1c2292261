#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "levels/levels.h"

// What rules and pictures ask of a sector many times a tick. Each gives a number that depends on
// the answer.
struct WorldQuery {
    std::string_view name;
    float (*ask)(const Level& level, Vec3 from, Vec3 to);
};
std::span<const WorldQuery> world_queries();

// Pairs of points at eye height, up to ten cells apart: always the same ones. Of so many those that
// begin in an open cell.
struct WorldLine {
    Vec3 from{};
    Vec3 to{};
};
std::vector<WorldLine> world_lines(const Level& level, size_t count);
