#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "levels/levels.h"

// A run through a sector without a fight: marines walk wherever they can, take, shoot and turn what
// they reach, and walk on through what has opened. What is never reached cannot be played.
struct LevelPlay {
    Level level{};                   // as the run leaves it
    std::vector<uint8_t> reached{};  // per cell: the round in which the walk came there, 0 never
    std::vector<uint8_t> lifted{};   // per cell: a lift leads there; only extras may lie on such
    std::vector<uint8_t> opened{};   // per door: the round that opened its lock, 0 never
    std::vector<uint8_t> fallen{};   // per thing: a warden that was killed
    uint8_t round = 0;
    std::vector<std::string> faults{};  // places without a way back
};

LevelPlay level_play(const Level& level);

bool play_reached(const LevelPlay& play, Vec2 at);
bool play_reached_by_lift(const LevelPlay& play, Vec2 at);

// The walk came to a cell whose middle lies that near.
bool play_came_near(const LevelPlay& play, Vec2 at, float distance);

// What is too big to stand in a corner: a marine comes near enough to fight it.
bool play_met_thing(const LevelPlay& play, size_t thing);

bool is_machine(const Thing& thing);
float thing_radius(const Level& level, size_t thing);
float thing_height(const Level& level, size_t thing);

// "12,30", for messages.
std::string cell_text(Vec2 at);
