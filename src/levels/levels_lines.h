#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "levels/levels.h"

// One line of a level text that places something. Its words are taken one after the other; a word
// that is missing or reads wrong refuses the line, and gives 0.
struct EntityLine {
    std::string_view text{};
    std::vector<std::string_view> words{};
    size_t at = 1;  // the next word
    bool refused = false;
    std::string_view wrong{};  // the word at which it was refused, none where one is missing
};

EntityLine entity_line(std::string_view text);

// The word that was taken last cannot stand there. Only the first refusal counts.
void line_refuse(EntityLine& line);

bool line_has_more(const EntityLine& line);
std::string_view line_word(EntityLine& line);
std::string_view line_rest(const EntityLine& line);  // all behind the keyword

float line_number(EntityLine& line);
float line_cells(EntityLine& line);    // to world units
float line_degrees(EntityLine& line);  // to radians
int line_cell(EntityLine& line);       // towards zero
uint8_t line_byte(EntityLine& line);
uint8_t line_group(EntityLine& line);  // a byte above 0
Vec2 line_point(EntityLine& line);     // two numbers of cells
Vec3 line_place(EntityLine& line);     // the same and a height

// Adds what the line says. Gives the reason when it cannot be read; the level is then of no use.
std::string level_parse_entity_line(Level& level, std::string_view text);

// Lines of lamps, doors and eyes.
void read_lamp(Level& level, EntityLine& line);
void read_door(Level& level, EntityLine& line);
void read_eye(Level& level, EntityLine& line);

// Lines of what moves, drains, falls or comes from the sky.
void read_lift(Level& level, EntityLine& line);
void read_closet(Level& level, EntityLine& line);
void read_bridge(Level& level, EntityLine& line);
void read_slab(Level& level, EntityLine& line);
void read_rubble(Level& level, EntityLine& line);
void read_drain(Level& level, EntityLine& line);
void read_crane(Level& level, EntityLine& line);
void read_hoist(Level& level, EntityLine& line);
void read_propped(Level& level, EntityLine& line);
void read_chained(Level& level, EntityLine& line);
void read_storm(Level& level, EntityLine& line);
void read_meteor(Level& level, EntityLine& line);
