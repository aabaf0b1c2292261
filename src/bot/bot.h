#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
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

// What the bot knows of a machine.
struct ThreatEntry {
    Vec2 velocity{};  // units a second, smoothed
    Vec3 pos{};       // its aim point when it was last known
    float seen_time = 0;
    float reaction_time = 0;  // seconds in sight until it is noticed
    float unseen_time = 0;
    uint8_t machine_id = 0;
    bool noticed = false;  // for good
};

// Where to stand to shoot at a relay or a bridge switch, the nearest first.
struct ObjectSpots {
    size_t prop = 0;
    std::vector<Vec2> points{};
};

// What is left alone until the bot's clock says so.
struct IgnoredMachine {
    uint8_t id = 0;
    float until = 0;
};
struct IgnoredEye {
    size_t eye = 0;
    float until = 0;
};

// Does it get anywhere with the machine that it fights?
struct StallWatch {
    uint8_t id = 0;
    int health = 0;
    float time = 0;                                  // seconds without progress
    float best = std::numeric_limits<float>::max();  // the nearest that it has come
};

struct ViewAngles {
    float yaw = 0;
    float pitch = 0;
};

// What a bot remembers from tick to tick, over sectors as well.
struct BotState {
    uint32_t rng = 0;          // xorshift32
    bool weapon_hold = false;  // keeps a weapon for a while once chosen
    float weapon_hold_time = 5;
    float clock = 0;  // seconds of its own

    // The sector.
    uint64_t visit = 0;  // as `sector_is_new` keeps it; 0 starts afresh
    std::vector<uint8_t> seen_cells{};
    float look_timer = 0;  // to the next look at the cells
    std::vector<ObjectSpots> object_spots{};
    std::vector<ThreatEntry> threats{};

    // Where it goes.
    BotGoal goal{};
    std::vector<CellNote> banned_cells{};  // no goal lies there
    std::vector<CellNote> avoid_cells{};   // ways lead round them
    std::vector<Vec2> route{};             // centres of the cells to come
    float replan_timer = 0;
    bool stranded = false;  // on a few cells that no way leaves

    // Whether it gets on.
    Vec2 progress_pos{};
    float progress_time = 0;  // seconds since it was there
    uint8_t stuck_count = 0;
    Vec2 unstick_dir{};
    float unstick_timer = 0;

    // Where it looks.
    ViewAngles aim_jitter{};  // added to what it aims at
    ViewAngles turn_rate{};   // radians a second
    float jitter_timer = 0;
    float glance = 0;  // to a side while it walks
    float glance_timer = 0;
    float open_cells = 0;  // around it, a running average

    // What it fights.
    uint8_t focus_id = 0;  // machine
    StallWatch stall{};
    std::vector<IgnoredMachine> ignored_machines{};
    std::optional<size_t> eye_target{};
    float eye_since = 0;  // by its clock
    std::vector<IgnoredEye> ignored_eyes{};
    float support_time = 0;         // seconds that it has shot at supports of loads
    float supports_rest_until = 0;  // by its clock: they do not give way
    std::optional<size_t> titan_target{};
    float titans_rest_until = 0;  // by its clock: no way leads to them
    float titan_distance = 0;     // to the core
    float titan_side = 1;         // 1 or -1: the way round
    float strafe_sign = 1;        // 1 or -1: the side that it prefers
    float strafe_timer = 0;
    float weapon_switch_timer = 0;  // seconds until it may change weapons
    float ammo_timer = 0;           // until a titan's fight sends it for rounds
    float retreat_budget = 0;       // seconds

    // Itself.
    int last_health = 100;
    float since_hurt = 99;
    float idle_time = 0;  // seconds without being able to act
};

// What a bot wants to do in one tick.
struct BotSteer {
    Vec2 move{};  // over the ground, at most 1 long
    Vec3 aim{};   // the point that it looks at
    bool fire = false;
    bool second_button = false;       // jumps, from the ground only
    bool hold_second_button = false;  // hovers
    bool shoulder = false;            // fires the shoulder weapon
    bool fighting = false;            // turns fast and aims well
    bool leaps = false;               // over liquid, on purpose
};

// The marine's input for the next tick.
LocalInput bot_tick(BotState& bot, const Game& game, size_t marine);
