#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "levels/levels.h"

struct WrongWord {
    std::string_view word{};
    std::string choices{};  // what could stand there, where these are a few words
};

// One line of a level text that places something. Its words are taken one after the other; a word
// that is missing or reads wrong refuses the line, and gives 0.
struct EntityLine {
    std::string_view text{};
    std::vector<std::string_view> words{};
    size_t at = 1;  // the next word
    bool refused = false;
    WrongWord wrong{};  // at which it was refused, none where a word is missing
    std::string why{};  // it was refused although each word can stand where it does
    WrongWord idle{};   // the first one that means nothing; the game reads on
};

enum class IdleWords : uint8_t { pass, refuse };

// The word that was taken last cannot stand there. Only the first refusal counts.
void line_refuse(EntityLine& line, std::string_view choices = {});

// Every word is right, but the level has no place for what they say.
void line_refuse_whole(EntityLine& line, std::string_view why);

// The word that was taken last means nothing.
void line_pass_over(EntityLine& line, std::string_view choices = {});

bool line_has_more(const EntityLine& line);
bool line_next_is_number(const EntityLine& line, size_t ahead = 0);
std::string_view line_word(EntityLine& line);

float line_number(EntityLine& line);
float line_cells(EntityLine& line);    // to world units
float line_degrees(EntityLine& line);  // to radians
int line_cell(EntityLine& line);       // towards zero
uint8_t line_byte(EntityLine& line);
uint8_t line_group(EntityLine& line);  // a byte above 0
Vec2 line_point(EntityLine& line);     // two numbers of cells
Vec3 line_place(EntityLine& line);     // the same and a height

// Adds what the line says. Gives the reason when it cannot be read; the level is then of no use.
std::string level_parse_entity_line(Level& level, std::string_view text,
                                    IdleWords idle = IdleWords::pass);

// What each kind of line begins with and holds: "pad X Z POWER".
std::vector<std::string> level_line_kinds();

// Lines of lamps and eyes.
void read_lamp(Level& level, EntityLine& line);
void read_eye(Level& level, EntityLine& line);

// Lines of doors.
void read_door(Level& level, EntityLine& line);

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
