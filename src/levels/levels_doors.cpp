/*
 * Reads the line of a door: two corner cells, an axis and then perhaps an option. read_door checks
 * the numbers before it adds the door, and door_option sets what opens or holds it. Faults are
 * noted in the EntityLine and not returned.
 */
#include <string_view>
#include <utility>
#include <vector>

#include "levels/levels_lines.h"
#include "levels/levels_rooms.h"

namespace {

void read_closet_number(Door& door, EntityLine& line) {
    door.closet = line_group(line);
    if (!line_has_more(line)) return;
    door.rise = line_word(line) == "rise";
    // The bool becomes 1 or 0: a rising door starts open, any other shut.
    door.openness = door.rise;
    if (!door.rise) line_pass_over(line, "rise");
}

void door_option(Door& door, EntityLine& line) {
    const std::string_view option = line_word(line);
    if (option == "gate") {
        door.gate = line_group(line);
    } else if (option == "seal") {
        door.seal = line_group(line);
    } else if (option == "closet") {
        read_closet_number(door, line);
    } else if (option == "guard") {
        // Takes at least one point, and more as long as numbers follow.
        do door.guards.points.push_back(line_point(line));
        while (line_next_is_number(line));
    } else if (option != "locked" && option != "secret") {
        line_pass_over(line, "locked, secret, gate, seal, closet, guard");
    }
    door.secret = option == "secret";
    // A seal does not lock the door, nor does a closet whose door rises. A gate or closet of
    // number 0 does not either.
    door.locked = door.secret || door.gate || (door.closet && !door.rise) || option == "locked" ||
                  option == "guard";
}

}  // namespace

void read_door(Level& level, EntityLine& line) {
    const int x0 = line_cell(line), z0 = line_cell(line);
    const int x1 = line_cell(line), z1 = line_cell(line);
    // A spoilt number must not fill the memory with cells.
    const double area = (double(x1) - x0 + 1) * (double(z1) - z0 + 1);
    if (x1 >= x0 && z1 >= z0 && area > double(level.kind.size())) line_refuse(line);
    const std::string_view axis = line_word(line);
    if (axis != "x" && axis != "z") line_pass_over(line, "x, z");
    if (line.refused) return;

    std::vector<Cell> cells;
    // The last cell may have the largest number that an int holds.
    for (int64_t z = z0; z <= z1; ++z)
        for (int64_t x = x0; x <= x1; ++x) cells.push_back({int(x), int(z)});
    // The axis is x or z by now. The reference holds only until another door is added to the list.
    Door& door = level.doors[level_add_door(level, std::move(cells), axis != "x", false)];
    if (line_has_more(line)) door_option(door, line);
}
