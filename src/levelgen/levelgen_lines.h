#pragma once

#include <fmt/format.h>

#include "levelgen/levelgen_state.h"

// Lines of the level text. Places are in cells, heights in units.

constexpr size_t MOST_LAMPS = 64;

// "x z"
std::string place_text(Vec2 pos);

void line_add(GenState& state, fmt::string_view format, const auto&... values) {
    state.lines.push_back(fmt::vformat(format, fmt::make_format_args(values...)));
}

struct GenLamp {
    Vec2 pos{};
    int height = 0;
    std::string_view colour;
    float power = 1;
    int range = 0;
    int size = 0;
    std::string suffix{};    // begins with a blank: how it aims, when it burns
    std::string_view kit{};  // its housing
};

// Beyond the last one that a sector may have nothing is written.
void levelgen_write_lamp(GenState& state, const GenLamp& lamp);

struct GenKit {
    std::string_view name;
    Vec2 pos{};
    int height = 0;
    int angle = 0;  // degrees
    float scale = 1;
};
void levelgen_write_kit(GenState& state, const GenKit& kit);

// Straight down, with a visible beam.
std::string spot_suffix(int cone);

// Nothing may be put into the square round a cell any more.
void levelgen_reserve_square(GenState& state, Cell centre, int radius);

// Something solid stands there now.
void cell_block(GenState& state, Cell cell);

// A place before a wall, and the way into the wall.
struct WallSpot {
    Cell cell{};
    Cell way{};

    // Between the middle of the cell and the wall.
    Vec2 toward_wall(float cells) const {
        return centre_of(cell) + Vec2{float(way.x), float(way.z)} * cells;
    }
};

// Turns the back of a thing to the wall, in degrees.
int wall_angle(Cell way);
