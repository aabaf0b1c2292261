#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/few.h"
#include "base/tables.h"
#include "levels/levels.h"

// What tells the kinds of machines apart: one row a kind, in the order of MachineKind. Distances
// are world units, angles radians, times seconds.

constexpr float GIANT_SCALE = 1.8f;  // of a giant's radius, height, muzzle and reach

// How it waits for somebody, closed, until it deploys.
enum class MachineRest : uint8_t { open, folded, buried, shut };

struct MachineStats {
    MachineKind kind;
    std::string_view id;
    int max_health;
    float radius;
    float height;
    float speed;
    float strafe_factor;  // side-step and circling speed as shares of the speed
    float circle_factor;
    float walk_stride;        // ground distance of one walk cycle
    float awake_walk_stride;  // replaces it once awake, 0: no other
    float muzzle_forward;     // of kinds whose rig has no muzzle part
    float muzzle_height;
    float muzzle_side;
    bool keeps_distance;  // backs off below the first distance, side-steps within the second
    float min_distance;
    float max_distance;
    bool flinches;  // a hit stops it in its tracks
    MachineRest rest;
};
// clang-format off
constexpr auto MACHINE_STATS = [] {
    using enum MachineKind;
    return std::to_array<MachineStats>({
        {grey,             "grey",             40,   13, 56,  112, 1,    0,    113.2f, 0,  14, 40,   0,   false, 0,   0,   true,  MachineRest::open  },
        {warrior,          "warrior",          70,   15, 64,  54,  1.3f, 0,    49.9f,  0,  20, 60,   -13, true,  170, 400, true,  MachineRest::open  },
        {brute,            "brute",            160,  21, 78,  60,  1,    0,    68.1f,  0,  14, 40,   0,   false, 0,   0,   false, MachineRest::open  },
        {spitter,          "spitter",          55,   16, 54,  66,  1,    0,    72.7f,  0,  24, 43,   0,   true,  190, 380, true,  MachineRest::open  },
        {stalker,          "stalker",          30,   11, 46,  152, 1,    0,    64,     0,  14, 40,   0,   false, 0,   0,   true,  MachineRest::open  },
        {wraith,           "wraith",           70,   14, 64,  96,  1,    0.5f, 90,     0,  12, 40,   0,   true,  150, 340, true,  MachineRest::open  },
        {warlock,          "warlock",          110,  18, 72,  46,  0.7f, 0,    46,     0,  22, 48,   0,   true,  280, 460, false, MachineRest::open  },
        {boss_overlord,    "boss_overlord",    1700, 32, 112, 56,  1,    0,    86,     0,  39, 70,   0,   true,  0,   150, false, MachineRest::open  },
        {boss_broodmother, "boss_broodmother", 1300, 34, 118, 50,  0,    0,    80,     0,  54, 41,   0,   true,  0,   170, false, MachineRest::open  },
        {boss_voidtyrant,  "boss_voidtyrant",  1200, 36, 130, 60,  1,    0,    100,    0,  33, 84,   0,   true,  0,   180, false, MachineRest::open  },
        {loader,           "loader",           150,  20, 78,  62,  1,    0,    61.6f,  0,  33, 39,   -25, false, 0,   0,   false, MachineRest::folded},
        {gardener,         "gardener",         180,  26, 96,  0,   1,    0,    52,     0,  57, 55,   0,   false, 0,   0,   false, MachineRest::open  },
        {driller,          "driller",          140,  20, 70,  170, 1,    0,    52,     0,  18, 28,   0,   false, 0,   0,   false, MachineRest::buried},
        {siege,            "siege",            240,  26, 88,  44,  0.5f, 0,    66,     0,  63, 70,   0,   true,  240, 620, false, MachineRest::open  },
        {arsenal,          "arsenal",          6000, 38, 130, 0,   1,    0,    52,     0,  66, 60,   0,   false, 0,   0,   false, MachineRest::shut  },
        {obelisk,          "obelisk",          260,  24, 110, 0,   1,    0,    52,     0,  32, 60,   0,   false, 0,   0,   false, MachineRest::open  },
        {lasher,           "lasher",           120,  15, 75,  136, 1,    0,    37,     56, 8,  36,   16,  false, 0,   0,   false, MachineRest::open  },
        {coil,             "coil",             30,   7,  12,  175, 1,    0,    60,     0,  0,  4.5f, 0,   false, 0,   0,   true,  MachineRest::open  },
        {serpent,          "serpent",          1400, 66, 132, 270, 1,    0,    400,    0,  0,  60,   0,   false, 0,   0,   false, MachineRest::buried},
        {turret,           "turret",           320,  24, 66,  0,   1,    0,    52,     0,  51, 41,   0,   false, 0,   0,   false, MachineRest::open  },
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_STATS, &MachineStats::kind, MACHINE_KINDS));

// The rig and the name on the screen, by rank.
struct MachineNames {
    MachineKind kind;
    std::array<std::string_view, 3> model;
    std::array<std::string_view, 3> display;
    std::string_view giant_model;  // empty: the same as others
};
// clang-format off
constexpr auto MACHINE_NAMES = [] {
    using enum MachineKind;
    return std::to_array<MachineNames>({
        {grey,             {"grey",             "grey_armoured",             "grey_champion"},             {"GREY",         "ARMOURED GREY",         "CHAMPION GREY"        }, ""                               },
        {warrior,          {"warrior",          "warrior_armoured",          "warrior_champion"},          {"WARRIOR",      "ARMOURED WARRIOR",      "CHAMPION WARRIOR"     }, ""                               },
        {brute,            {"brute",            "brute_armoured",            "brute_champion"},            {"BRUTE",        "ARMOURED BRUTE",        "CHAMPION BRUTE"       }, ""                               },
        {spitter,          {"spitter",          "spitter_armoured",          "spitter_champion"},          {"SPITTER",      "ARMOURED SPITTER",      "CHAMPION SPITTER"     }, ""                               },
        {stalker,          {"stalker",          "stalker_armoured",          "stalker_champion"},          {"STALKER",      "ARMOURED STALKER",      "CHAMPION STALKER"     }, ""                               },
        {wraith,           {"wraith",           "wraith_armoured",           "wraith_champion"},           {"WRAITH",       "ARMOURED WRAITH",       "CHAMPION WRAITH"      }, ""                               },
        {warlock,          {"warlock",          "warlock_armoured",          "warlock_champion"},          {"WARLOCK",      "ARMOURED WARLOCK",      "CHAMPION WARLOCK"     }, ""                               },
        {boss_overlord,    {"boss_overlord",    "boss_overlord_armoured",    "boss_overlord_champion"},    {"OVERLORD",     "ARMOURED OVERLORD",     "CHAMPION OVERLORD"    }, "boss_overlord_champion_giant"   },
        {boss_broodmother, {"boss_broodmother", "boss_broodmother_armoured", "boss_broodmother_champion"}, {"BROODMOTHER",  "ARMOURED BROODMOTHER",  "CHAMPION BROODMOTHER" }, "boss_broodmother_champion_giant"},
        {boss_voidtyrant,  {"boss_voidtyrant",  "boss_voidtyrant_armoured",  "boss_voidtyrant_champion"},  {"VOID TYRANT",  "ARMOURED VOID TYRANT",  "CHAMPION VOID TYRANT" }, "boss_voidtyrant_champion_giant" },
        {loader,           {"loader",           "loader_armoured",           "loader_champion"},           {"LOADER",       "ARMOURED LOADER",       "CHAMPION LOADER"      }, ""                               },
        {gardener,         {"gardener",         "gardener_armoured",         "gardener_champion"},         {"GARDENER",     "ARMOURED GARDENER",     "CHAMPION GARDENER"    }, ""                               },
        {driller,          {"driller",          "driller_armoured",          "driller_champion"},          {"DRILLER",      "ARMOURED DRILLER",      "CHAMPION DRILLER"     }, ""                               },
        {siege,            {"siege",            "siege_armoured",            "siege_champion"},            {"SIEGE WALKER", "ARMOURED SIEGE WALKER", "CHAMPION SIEGE WALKER"}, ""                               },
        {arsenal,          {"arsenal",          "arsenal_armoured",          "arsenal_champion"},          {"ARSENAL",      "ARMOURED ARSENAL",      "CHAMPION ARSENAL"     }, "arsenal_champion_giant"         },
        {obelisk,          {"obelisk",          "obelisk_armoured",          "obelisk_champion"},          {"OBELISK",      "ARMOURED OBELISK",      "CHAMPION OBELISK"     }, ""                               },
        {lasher,           {"lasher",           "lasher_armoured",           "lasher_champion"},           {"LASHER",       "ARMOURED LASHER",       "CHAMPION LASHER"      }, ""                               },
        {coil,             {"coil",             "coil_armoured",             "coil_champion"},             {"COIL",         "ARMOURED COIL",         "CHAMPION COIL"        }, ""                               },
        {serpent,          {"serpent",          "serpent_armoured",          "serpent_champion"},          {"SERPENT",      "ARMOURED SERPENT",      "CHAMPION SERPENT"     }, ""                               },
        {turret,           {"turret",           "turret_armoured",           "turret_champion"},           {"GUN TURRET",   "ARMOURED GUN TURRET",   "CHAMPION GUN TURRET"  }, ""                               },
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_NAMES, &MachineNames::kind, MACHINE_KINDS));

// Lengths of the states.
struct MachineTimings {
    MachineKind kind;
    float alert_length;
    float deploy_length;
    float hold_length;
    float aim_length;
    float beam_length;
    float undeploy_length;
    float deployed_turn_rate;  // while deploying, holding and aiming
    float sweep_rate_cap;      // of a beam
    float dying_time;          // it shakes before it falls; 0 for the small, who fall at once
    float death_length;
    float wounded_factor;  // of its wind-ups and pauses, below half its health
};
// clang-format off
constexpr auto MACHINE_TIMINGS = [] {
    using enum MachineKind;
    return std::to_array<MachineTimings>({
        {grey,             0.35f, 0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1,    1    },
        {warrior,          0.45f, 0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1,    1    },
        {brute,            0.6f,  0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1.3f, 1    },
        {spitter,          0.45f, 0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1,    1    },
        {stalker,          0.3f,  0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1,    1    },
        {wraith,           0.45f, 0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1,    1    },
        {warlock,          0.45f, 0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    1.3f, 1    },
        {boss_overlord,    0.9f,  0,    0,    0,    0,    0,    0.9f, 0.4f,  2.8f, 1.8f, 0.8f },
        {boss_broodmother, 0.9f,  0,    0,    0,    0,    0,    0.9f, 0.4f,  2.8f, 1.8f, 0.8f },
        {boss_voidtyrant,  1,     0.9f, 0,    1,    1.8f, 0.7f, 1.1f, 0.45f, 2.8f, 2,    0.68f},
        {loader,           0.45f, 1.2f, 0,    0,    0,    0,    0.9f, 0.4f,  0,    1.2f, 1    },
        {gardener,         0.5f,  1.2f, 0,    0.9f, 1.4f, 0,    1,    0.42f, 1.8f, 1.3f, 1    },
        {driller,          0.45f, 0.9f, 0,    0,    0,    0.8f, 6,    0.4f,  0,    1.2f, 1    },
        {siege,            0.45f, 1.4f, 2.5f, 1.1f, 1.5f, 1.1f, 0.9f, 0.38f, 1.8f, 1.5f, 1    },
        {arsenal,          0.45f, 1.4f, 0,    0,    0,    0,    1.7f, 0.4f,  2.8f, 2.4f, 0.78f},
        {obelisk,          0.45f, 2.2f, 2.2f, 1,    1.4f, 1.8f, 1,    0.42f, 1.8f, 1.5f, 1    },
        {lasher,           0.4f,  0,    1.4f, 0,    0,    0,    0.9f, 0.4f,  0,    1.5f, 1    },
        {coil,             0.35f, 0,    0,    0,    0,    0,    0.9f, 0.4f,  0,    0.8f, 1    },
        {serpent,          0.6f,  1.7f, 1,    0,    0,    3,    0.9f, 0.4f,  2.8f, 1,    1    },
        {turret,           0.6f,  0,    0,    0,    0,    0,    1.4f, 0.4f,  1.8f, 1.8f, 1    },
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_TIMINGS, &MachineTimings::kind, MACHINE_KINDS));

enum class LeapStyle : uint8_t { pounce, warrior, siege, overlord, none };

struct MachineMoves {
    MachineKind kind;
    bool charges;
    float charge_min;  // exclusive bounds of the distance
    float charge_max;
    float leap_min;
    float leap_max;
    float skill_cooldown;
    float crouch_time;  // before the leap
    float land_time;
    int impact_damage;  // of a landing
    float impact_radius;
    LeapStyle leap_style;
    float dodge_chance;  // the sum of the two is the chance that a hit makes it want to dash
    float dodge_chance_more;
    float weave;         // to the sides while it comes
    int shots_in_place;  // after which it looks for another place, 0 never
};
// clang-format off
constexpr auto MACHINE_MOVES = [] {
    using enum MachineKind;
    return std::to_array<MachineMoves>({
        {grey,             false, 0,   0,   110, 240, 4,    0.32f, 0.3f,  9,  54,  LeapStyle::pounce,   0.3f, 0,    0.35f, 0},
        {warrior,          false, 0,   0,   0,   170, 9,    0.35f, 0.35f, 0,  0,   LeapStyle::warrior,  0.5f, 0,    0,     4},
        {brute,            true,  120, 620, 0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {spitter,          false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     4},
        {stalker,          false, 0,   0,   130, 360, 2.8f, 0.26f, 0.22f, 8,  54,  LeapStyle::pounce,   0,    0,    0.8f,  0},
        {wraith,           false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0.5f, 0,     3},
        {warlock,          false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     2},
        {boss_overlord,    false, 0,   0,   330, 720, 16,   0.8f,  0.8f,  24, 125, LeapStyle::overlord, 0,    0,    0,     0},
        {boss_broodmother, false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {boss_voidtyrant,  false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {loader,           false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     4},
        {gardener,         false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {driller,          false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {siege,            false, 0,   0,   0,   150, 15,   0.55f, 0.7f,  14, 95,  LeapStyle::siege,    0,    0,    0,     0},
        {arsenal,          false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {obelisk,          false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {lasher,           false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0.3f,  0},
        {coil,             false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {serpent,          false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
        {turret,           false, 0,   0,   0,   0,   0,    0,     0,     0,  0,   LeapStyle::none,     0,    0,    0,     0},
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_MOVES, &MachineMoves::kind, MACHINE_KINDS));

struct MachineTurning {
    MachineKind kind;
    float body_limit;
    float head_yaw_limit;
    float head_pitch_limit;
    float pitch_rate;
    float turn_rate;
    float leg_turn_rate;
    float head_turn_rate;
    float response_time;  // in which a turn reaches its full rate
    float stop_factor;
    float sideways_factor;  // share of the speed at right angles to the legs
    float aim_tolerance;
    bool head_locked;
};
// clang-format off
constexpr auto MACHINE_TURNING = [] {
    using enum MachineKind;
    return std::to_array<MachineTurning>({
        {grey,             1.5f, 1.15f, 0.55f, 3.5f, 7.5f,  6.5f,  10,   0.1f,  1,     0.5f,  0.2f,  false},
        {warrior,          1.7f, 1.15f, 0.55f, 2.6f, 3.6f,  3,     7,    0.14f, 1,     0.4f,  0.1f,  false},
        {brute,            1.2f, 0.8f,  0.55f, 1.6f, 2.3f,  1.5f,  4,    0.24f, 1.15f, 0.2f,  0.1f,  false},
        {spitter,          1.5f, 1.15f, 0.55f, 2.4f, 3.4f,  3.2f,  7,    0.14f, 1,     0.4f,  0.13f, false},
        {stalker,          0.7f, 1.4f,  0.3f,  3,    8,     7.5f,  15,   0.08f, 1,     0.5f,  0.1f,  false},
        {wraith,           2.2f, 1.15f, 0.55f, 3,    4.6f,  4,     7,    0.18f, 1,     1,     0.13f, false},
        {warlock,          1.7f, 1.15f, 0.55f, 1.8f, 2.6f,  1.9f,  5,    0.2f,  1,     0.3f,  0.14f, false},
        {boss_overlord,    1.5f, 0.9f,  0.55f, 1,    1.6f,  0.7f,  3,    0.42f, 1.25f, 0.12f, 0.12f, false},
        {boss_broodmother, 0.7f, 1.1f,  0.25f, 0.8f, 1.35f, 0.6f,  3.2f, 0.42f, 1.25f, 0.12f, 0.18f, false},
        {boss_voidtyrant,  1.5f, 0.9f,  0.55f, 0.9f, 1.5f,  0.6f,  2.8f, 0.5f,  1.25f, 0.12f, 0.12f, false},
        {loader,           1.5f, 0.8f,  0.55f, 1.6f, 2.1f,  1.2f,  4,    0.25f, 1.15f, 0.2f,  0.1f,  false},
        {gardener,         4,    0.7f,  0.55f, 1.4f, 1.6f,  0,     5,    0.35f, 1.15f, 0.4f,  0.18f, false},
        {driller,          4,    0.7f,  0.55f, 1.8f, 2.8f,  0,     5,    0.2f,  1.15f, 0.4f,  0.2f,  false},
        {siege,            2.4f, 0.6f,  0.55f, 0.9f, 1.25f, 0.45f, 2.5f, 0.45f, 1.25f, 0.12f, 0.06f, true },
        {arsenal,          4,    0.7f,  0.55f, 1.1f, 1.3f,  0,     3,    0.4f,  1.15f, 0.4f,  0.1f,  false},
        {obelisk,          4,    1.3f,  0.55f, 1.1f, 1,     0,     9,    0.4f,  1.15f, 0.4f,  0.1f,  false},
        {lasher,           1.4f, 1.15f, 0.55f, 3,    5,     5,     8,    0.12f, 1,     0.45f, 0.15f, false},
        {coil,             1.7f, 1.15f, 0.55f, 6,    9,     9,     12,   0.08f, 1,     0.4f,  0.4f,  false},
        {serpent,          1.5f, 0.9f,  0.55f, 1.6f, 2,     2,     3,    0.3f,  1.25f, 0.12f, 0.25f, false},
        {turret,           4,    0.7f,  0.55f, 1.2f, 1.2f,  0,     4,    0.45f, 1.15f, 0.4f,  0.12f, false},
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_TURNING, &MachineTurning::kind, MACHINE_KINDS));

// What several rules ask, or what several kinds do alike.
enum class Trait : uint8_t {
    light_rusher,       // a few at a time run at marines, and leap together
    heavy_rusher,       // the same, fewer and each by itself
    takes_cover,        // under fire; it also finds targets for the others
    leaves_cover,       // as soon as it is there
    fires_blindly,      // at where it last saw somebody
    shoots_in_turn,     // only when the squad lets it
    falls_back,         // once, when it is nearly done
    is_timid,           // runs when a greater one falls
    thin_plates,        // fall off at the first hit
    dashes,             // where others roll, and after each of its shots
    mends,              // its allies
    turns_first,        // toward a target, before it walks there
    closes_in_wounded,  // below half its health it keeps no distance
    stays_deployed,     // stands firm to shoot, once it has deployed
    shielded,           // only its lens lets shots in, and its shields grow back
};
struct MachineTraits {
    MachineKind kind;
    Few<Trait, 8> traits;
};
// clang-format off
constexpr auto MACHINE_TRAITS = [] {
    using enum MachineKind;
    using enum Trait;
    return std::to_array<MachineTraits>({
        {grey,             {light_rusher, leaves_cover, falls_back, is_timid, thin_plates}},
        {warrior,          {takes_cover, fires_blindly, shoots_in_turn, falls_back, is_timid, thin_plates}},
        {brute,            {heavy_rusher, leaves_cover}},
        {spitter,          {takes_cover, fires_blindly, shoots_in_turn, falls_back, is_timid, thin_plates}},
        {stalker,          {light_rusher, leaves_cover, is_timid, thin_plates}},
        {wraith,           {shoots_in_turn, falls_back, is_timid, thin_plates, dashes}},
        {warlock,          {takes_cover, fires_blindly, shoots_in_turn, mends}},
        {boss_overlord,    {turns_first}},
        {boss_broodmother, {turns_first, closes_in_wounded}},
        {boss_voidtyrant,  {turns_first, closes_in_wounded, stays_deployed, shielded}},
        {loader,           {takes_cover, fires_blindly, shoots_in_turn}},
        {gardener,         {fires_blindly}},
        {driller,          {}},
        {siege,            {turns_first, stays_deployed}},
        {arsenal,          {}},
        {obelisk,          {stays_deployed}},
        {lasher,           {}},
        {coil,             {thin_plates}},
        {serpent,          {}},
        {turret,           {}},
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_TRAITS, &MachineTraits::kind, MACHINE_KINDS));

constexpr const MachineStats& stats_of(MachineKind kind) {
    return MACHINE_STATS[size_t(kind)];
}
constexpr const MachineTimings& timings_of(MachineKind kind) {
    return MACHINE_TIMINGS[size_t(kind)];
}
constexpr const MachineMoves& moves_of(MachineKind kind) {
    return MACHINE_MOVES[size_t(kind)];
}
constexpr const MachineTurning& turning_of(MachineKind kind) {
    return MACHINE_TURNING[size_t(kind)];
}
constexpr const MachineNames& names_of(MachineKind kind) {
    return MACHINE_NAMES[size_t(kind)];
}
constexpr bool has_trait(MachineKind kind, Trait trait) {
    return std::ranges::count(MACHINE_TRAITS[size_t(kind)].traits, trait) > 0;
}

// "Boss", "giant" and "large" mean different sets; is_boss_kind stands in levels.h.

// Has a rig of its own as a giant, and health by the number of marines.
constexpr bool has_giant_rig(MachineKind kind) {
    return !names_of(kind).giant_model.empty();
}

// Never leaves its spot, whatever pushes it.
constexpr bool is_stationary_kind(MachineKind kind) {
    return stats_of(kind).speed == 0;
}

// Drillers have none, but move under the ground.
constexpr bool has_legs(MachineKind kind) {
    return turning_of(kind).leg_turn_rate > 0;
}

// Dies slowly and in pieces.
constexpr bool is_large_kind(MachineKind kind) {
    return timings_of(kind).dying_time > 0;
}

// It shakes for so long before it falls.
constexpr float dying_time(MachineKind kind) {
    return timings_of(kind).dying_time;
}

// Counts as a giant on the card of a sector.
constexpr bool is_card_giant_kind(MachineKind kind) {
    return is_boss_kind(kind) || kind == MachineKind::siege;
}

// The camera shows its awakening.
constexpr bool is_reveal_kind(MachineKind kind) {
    return is_card_giant_kind(kind) && kind != MachineKind::arsenal;
}

// Seconds from its death until nothing is left of it: the shake, the death clip, and a while on the
// floor.
constexpr float wreck_time(MachineKind kind) {
    return 4 + dying_time(kind) + timings_of(kind).death_length;
}
