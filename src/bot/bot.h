#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "game/game.h"
#include "game/inputs.h"

// A marine played by the computer. It presses the same keys as a player and obeys the same rules.

enum class GoalKind : uint8_t {
    health,
    armour,
    ammunition,
    fuse,
    vault,
    machine,
    prop,
    guarded_door,
    valve,
    boss,
    exit,
    unexplored,
    retreat,
    none
};

struct BotGoal {
    GoalKind kind = GoalKind::none;
    uint8_t machine_id = 0;
    size_t index = 0;  // of a prop or pool
    Vec2 pos{};
};

// A cell that the bot remembers until its clock says so.
struct CellNote {
    Cell cell{};
    float until = 0;
};

struct BotState {
    uint32_t rng = 0;          // xorshift32
    bool weapon_hold = false;  // keeps a weapon for a while once chosen
    float clock = 0;           // seconds of its own

    BotGoal goal{};
    std::vector<CellNote> banned_cells{};  // no goal lies there
    std::vector<CellNote> avoid_cells{};   // ways lead round them
    std::vector<Vec2> route{};             // centres of the cells to come
    float replan_timer = 0;
    uint8_t focus_id = 0;  // the machine that it fights

    // Whether it gets on.
    Vec2 progress_pos{};
    float progress_time = 0;  // seconds since it was there
    uint8_t stuck_count = 0;
    Vec2 unstick_dir{};
    float unstick_timer = 0;
};

// What a bot wants to do in one tick.
struct BotSteer {
    Vec2 move{};                 // over the ground, at most 1 long
    bool second_button = false;  // jumps
};

// The marine's input for the next tick.
LocalInput bot_tick(BotState& bot, const Game& game, size_t marine);
