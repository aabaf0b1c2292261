#include "levels/levels_wardens.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr float CELL = 64;

struct WardenPoint {
    size_t door;
    Vec2 place;
};

std::vector<Vec2> machine_cells(const Level& level) {
    std::vector<Vec2> cells;
    for (const Thing& thing : level.things)
        if (size_t(thing.kind) < MACHINE_KINDS)
            cells.push_back({thing.pos.x / CELL, thing.pos.z / CELL});
    return cells;
}

bool meets(Vec2 a, Vec2 b) {
    return std::abs(a.x - b.x) < 0.01f && std::abs(a.z - b.z) < 0.01f;
}

std::optional<size_t> titan_at(const Level& level, Vec2 point) {
    const auto found = std::ranges::find_if(level.titans, [&](const TitanSpot& titan) {
        return meets({titan.pos.x / CELL, titan.pos.z / CELL}, point);
    });
    if (found == level.titans.end()) return {};
    return size_t(found - level.titans.begin());
}

std::expected<uint8_t, std::string> warden_at(const Level& level, std::span<const Vec2> machines,
                                              Vec2 point, const Door& door) {
    const auto machine =
        std::ranges::find_if(machines, [&](Vec2 cell) { return meets(cell, point); });
    if (machine != machines.end()) {
        const size_t number = size_t(machine - machines.begin()) + 1;
        if (number > LAST_MACHINE_ID) return std::unexpected("a warden beyond the 231st machine");
        return uint8_t(number);
    }
    if (const auto titan = titan_at(level, point)) return uint8_t(FIRST_TITAN_WARDEN + *titan);
    const Cell cell = door.cells.empty() ? Cell{} : door.cells[0];
    return std::unexpected(fmt::format("no machine at {},{} to guard the door at ({}, {})", point.x,
                                       point.z, cell.x, cell.z));
}

// The door whose warden stands nearest; the first of equals.
size_t door_powering(const Lamp& lamp, std::span<const WardenPoint> wardens) {
    return std::ranges::min(
               wardens, {},
               [&](const WardenPoint& warden) { return length(warden.place - ground(lamp.pos)); })
        .door;
}

}  // namespace

std::expected<void, LevelFault> level_link_wardens(Level& level,
                                                   std::span<const DoorGuards> guards) {
    const std::vector<Vec2> machines = machine_cells(level);
    std::vector<WardenPoint> wardens;
    for (const auto& [line, number, points] : guards) {
        Door& door = level.doors[number];
        for (const Vec2 point : points) {
            const auto warden = warden_at(level, machines, point, door);
            if (!warden) return std::unexpected(LevelFault{line, warden.error()});
            door.wardens.push_back(*warden);
            wardens.push_back({number, point * CELL});
        }
    }
    for (Lamp& lamp : level.lamps) {
        if (!lamp.dark) continue;
        if (wardens.empty())
            return std::unexpected(LevelFault{.text = "a dark lamp in a level without wardens"});
        lamp.warden_door = uint8_t(door_powering(lamp, wardens));
    }
    return {};
}
