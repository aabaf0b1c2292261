/*
 * Turns the guard points written for each door into warden numbers, then gives each dark lamp the
 * door of its nearest warden. Doors go first, because the lamps choose among the wardens of all of
 * them. The first point with nobody on it, or a dark lamp without any warden, ends the work with a
 * fault.
 */
#include "levels/levels_wardens.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace {

struct WardenPoint {
    size_t door;
    Vec2 place;
};

// Keeps the order of the level's things, since a machine's place in this list gives its number.
std::vector<Vec2> machine_places(const Level& level) {
    std::vector<Vec2> places;
    for (const Thing& thing : level.things)
        if (size_t(thing.kind) < MACHINE_KINDS) places.push_back(thing.pos);
    return places;
}

// Written coordinates need not match to the last bit: a hundredth of a cell on each axis is
// forgiven.
bool meets(Vec2 a, Vec2 b) {
    constexpr float NEAR = 0.01f * CELL_SIZE;
    return std::abs(a.x - b.x) < NEAR && std::abs(a.z - b.z) < NEAR;
}

std::expected<uint8_t, std::string> warden_at(const Level& level, std::span<const Vec2> machines,
                                              Vec2 point, const Door& door) {
    const auto stands_there = [&](Vec2 place) { return meets(place, point); };
    const auto machine = std::ranges::find_if(machines, stands_there);
    if (machine != machines.end()) {
        // Machines count from 1 and other things are skipped: after a pickup and one machine, the
        // next machine is number 2. Titans follow in a range of their own, so a byte tells both
        // apart.
        const size_t number = size_t(machine - machines.begin()) + 1;
        if (number > LAST_MACHINE_ID) return std::unexpected("a warden beyond the 231st machine");
        return uint8_t(number);
    }
    const auto titan = std::ranges::find_if(level.titans, stands_there, &TitanSpot::pos);
    if (titan != level.titans.end())
        return uint8_t(FIRST_TITAN_WARDEN + size_t(titan - level.titans.begin()));
    const Cell cell = door.cells.empty() ? Cell{} : door.cells[0];
    return std::unexpected(fmt::format("no machine at {},{} to guard the door at ({}, {})",
                                       point.x / CELL_SIZE, point.z / CELL_SIZE, cell.x, cell.z));
}

// The door whose warden stands nearest; the first of equals.
size_t door_powering(const Lamp& lamp, std::span<const WardenPoint> wardens) {
    // The minimum of an empty range is undefined; the caller refuses that case first.
    return std::ranges::min(
               wardens, {},
               [&](const WardenPoint& warden) { return length(warden.place - ground(lamp.pos)); })
        .door;
}

}  // namespace

std::expected<void, LevelFault> level_link_wardens(Level& level) {
    const std::vector<Vec2> machines = machine_places(level);
    std::vector<WardenPoint> wardens;
    for (size_t number = 0; number < level.doors.size(); ++number) {
        Door& door = level.doors[number];
        // Linking a level again must not add the same wardens twice.
        door.wardens.clear();
        for (const Vec2 point : door.guards.points) {
            const auto warden = warden_at(level, machines, point, door);
            if (!warden) return std::unexpected(LevelFault{door.guards.line, warden.error()});
            door.wardens.push_back(*warden);
            wardens.push_back({number, point});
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
