/*
 * Turns lamps, kits and places into lines of level text, and marks cells as taken. The writers
 * append to state.lines through line_add, so the order of calls is the order of the text, while
 * the marks go into the cells of the same state.
 */
#include "levelgen/levelgen_lines.h"

namespace {

// At most two digits behind the point: "3.2", "4", "-1.5".
std::string levelgen_format_number(float value) {
    std::string text = fmt::format("{:.2f}", value);
    // The point ends the stripping: 10.00 becomes 10. and then 10, not 1.
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    // -0.001 prints as -0.00 and arrives here as -0.
    return text == "-0" ? "0" : text;
}

}  // namespace

std::string place_text(Vec2 pos) {
    return levelgen_format_number(pos.x) + " " + levelgen_format_number(pos.z);
}

void levelgen_write_lamp(GenState& state, const GenLamp& lamp) {
    // Returning here drops the lamp's kit as well.
    if (state.lamp_count >= MOST_LAMPS) return;
    ++state.lamp_count;
    line_add(state, "lamp {} {} {} {} {} {}{}", place_text(lamp.pos), lamp.height, lamp.colour,
             levelgen_format_number(lamp.power), lamp.range, lamp.size, lamp.suffix);
    if (!lamp.kit.empty())
        levelgen_write_kit(state, {.name = lamp.kit, .pos = lamp.pos, .height = lamp.height});
}

void levelgen_write_kit(GenState& state, const GenKit& kit) {
    line_add(state, "kit {} {} {} {} {}", kit.name, place_text(kit.pos), kit.height, kit.angle,
             levelgen_format_number(kit.scale));
}

std::string spot_suffix(int cone) {
    return fmt::format(" aim 0 -1 0 {} shaft", cone);
}

void levelgen_reserve_square(GenState& state, Cell centre, int radius) {
    const int side = 2 * radius + 1;
    each_cell(centre.x - radius, centre.z - radius, side, side, [&](Cell cell) {
        // A square may reach past the inner cells; the rest of it is skipped.
        if (is_inner(state, cell)) state[cell].reserved = true;
    });
}

void cell_block(GenState& state, Cell cell) {
    if (!is_inner(state, cell)) return;
    state[cell].occupied = true;
    state[cell].reserved = true;
}

int wall_angle(Cell way) {
    if (way.x == 0) return way.z < 0 ? 90 : 270;
    return way.x > 0 ? 180 : 0;
}
