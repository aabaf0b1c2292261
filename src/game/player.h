#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/tables.h"
#include "base/vectors.h"
#include "game/records.h"
#include "rigs/anim.h"

struct Game;
struct LocalInput;
struct PlayerInput;

enum AmmoPool : uint8_t { SHELLS, NAILS, ROCKETS, CELLS, SLUGS };
constexpr size_t AMMO_POOLS = 5;
constexpr auto AMMO_CAP = std::to_array<int>({100, 200, 50, 100, 20});

struct WeaponAmmo {
    WeaponSlot slot;
    std::string_view name;
    std::string_view word;  // in level texts; none for what every marine has
    size_t pool;
    int per_shot;
    int found;         // rounds that come with the weapon
    float interval;    // seconds between two shots
    EventKind impact;  // where a shot lands; it also colours the flash at the muzzle
};
constexpr auto WEAPON_AMMO_TABLE = [] {
    using enum EventKind;
    return std::to_array<WeaponAmmo>({
        {FIST,            "FIST",      "",          SHELLS,  0,  0,  0.36f, fist_hit    },
        {SHOTGUN,         "SHOTGUN",   "",          SHELLS,  1,  30, 0.62f, pellet_hit  },
        {NAILGUN,         "NAILGUN",   "nailgun",   NAILS,   1,  80, 0.11f, nail_hit    },
        {ROCKET_LAUNCHER, "ROCKETS",   "rocket",    ROCKETS, 1,  10, 0.85f, rocket_blast},
        {LIGHTNING,       "LIGHTNING", "lightning", CELLS,   1,  60, 0.08f, arc_hit     },
        {RAILGUN,         "RAILGUN",   "railgun",   SLUGS,   1,  8,  0.9f,  slug_hit    },
        {SWARM,           "SWARM",     "swarm",     ROCKETS, 2,  12, 1.3f,  seeker_blast},
        {IMPLODER,        "IMPLODER",  "imploder",  CELLS,   20, 40, 1.25f, implosion   },
    });
}();
static_assert(table_is_complete(WEAPON_AMMO_TABLE, &WeaponAmmo::slot, WEAPONS));

// What the hands do with the weapon.
enum class ViewmodelState : uint8_t { idle, fire, charge, holster, draw, inspect };

// `Player::state`: waiting to arrive, for a short or a long while, or in play.
constexpr uint8_t ARRIVING_SHORT = 0;
constexpr uint8_t ARRIVING_LONG = 1;
constexpr uint8_t IN_PLAY = 2;

// A marine comes down in a beam of light, seen from outside; then the view flies into its eyes.
// Seconds since the arrival began, or lengths.
struct Arrival {
    uint8_t state;
    float beam_start;   // the beam leaves the ceiling
    float beam_length;  // until it reaches the floor
    float landing;      // the marine stands there
    float beam_fade;    // lengths from the landing on, like the next one
    float spark_fade;
    float view_start;  // into the eyes of the marine
    float view_length;
    float length;  // then it is in play
};
constexpr auto ARRIVALS = std::to_array<Arrival>({
    {ARRIVING_SHORT, 0.1f,  0.14f, 0.24f, 0.55f, 0.8f, 1.75f, 0.95f, 2.7f},
    {ARRIVING_LONG,  0.38f, 0.22f, 0.6f,  1.1f,  1.6f, 3.6f,  1.8f,  5.4f},
});
static_assert(table_is_complete(ARRIVALS, &Arrival::state, IN_PLAY));

// A lasher's rope that drags the marine.
struct MarinePull {
    uint32_t active = 0;
    Vec2 target{};
    float stop = 0;  // distance at which it lets go
    float speed = 0;
    float left = 0;  // seconds
    uint8_t machine = 0;
};

struct MarineGear {
    size_t weapon = SHOTGUN;         // in hand
    size_t weapon_wanted = SHOTGUN;  // chosen
    WeaponSet owned = weapon_bit(FIST) | weapon_bit(SHOTGUN);
    std::array<int, AMMO_POOLS> ammo{30, 0, 0, 0, 0};
    float fire_cooldown = 0;
    float flash_time = 0;  // left of the flash at the muzzle
    ViewmodelState hands = ViewmodelState::idle;
    float hands_time = 0;
    float hands_length = 0;
    float charge = 0;       // railgun and imploder, 0..1
    float lock = 0;         // swarm, 0..1
    uint8_t locked_id = 0;  // machine, 0 none
    uint8_t salvo_left = 0;
    float salvo_timer = 0;
    float shoulder_charge = 1;
    float shoulder_time = 0;  // counts up, 0.0001 to 1.2 while firing, else 0
};

struct MarineInput {
    int seq = 0;                 // last input applied
    uint8_t requested_slot = 1;  // last seen in a remote input
    uint8_t buttons = 0;         // bit 0 fire, 1 second, 2 use
    bool button_latch = false;   // buttons from before entering play are still held
};

// One marine.
struct Player {
    uint8_t id = 0;     // seat; id & 3 the colour, id & 7 the mask bit
    bool alive = true;  // a downed marine is alive
    uint8_t state = IN_PLAY;
    float state_time = 0;  // seconds waiting in a state other than IN_PLAY
    Vec3 pos{};            // the eye, EYE_HEIGHT above the feet
    Vec3 velocity{};
    Course course{};  // clients only, of the others
    float yaw = 0;
    float pitch = 0;
    Vec2 safe{};  // last dry ground
    float step_phase = 0;
    bool no_harm = false;  // cheats, copied to the local marine each tick
    bool door_pass = false;

    float jump_buffer = 0;  // seconds a jump press still counts
    float hover_left = 0;
    bool jump_held = false;  // second button in the last tick
    bool on_ground = true;
    MarinePull pull{};

    int health = 100;
    int armour = 0;
    float hit_cooldown = 0;  // no damage while above 0
    float dead_time = 0;
    float bleed_out = 0;         // above 0: downed
    float revive = 0;            // 0..1
    bool can_be_downed = false;  // more than one marine plays

    MarineGear gear{};
    ActionClips anim{};  // of the first-person weapon
    MarineInput input{};
};

constexpr float EYE_HEIGHT = 45;
constexpr float MARINE_RADIUS = 14;
constexpr float RUN_SPEED = 320;            // units a second, before the pace of the whole game
constexpr float MUZZLE_FLASH_TIME = 0.08f;  // seconds

constexpr bool marine_owns(const Player& marine, size_t slot) {
    return marine.gear.owned & weapon_bit(slot);
}

// On its way into play.
constexpr bool marine_arrives(const Player& marine) {
    return marine.alive && marine.state != IN_PLAY;
}

// Seconds since a marine that arrives has landed, below 0 before.
constexpr float marine_since_landing(const Player& marine) {
    return marine.state_time - ARRIVALS[marine.state].landing;
}

constexpr bool marine_is_downed(const Player& marine) {
    return marine.alive && marine.bleed_out > 0;
}

// Owned, and enough ammunition for a shot.
constexpr bool weapon_is_usable(const Player& marine, size_t slot) {
    const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[slot];
    return marine_owns(marine, slot) && marine.gear.ammo[weapon.pool] >= weapon.per_shot;
}

constexpr Vec3 marine_feet(const Player& marine) {
    return raised(marine.pos, -EYE_HEIGHT);
}

// How far a marine looks up and down; not at all down while it is downed.
constexpr float PITCH_HIGHEST = 1.15f;
constexpr float pitch_lowest(const Player& marine) {
    return marine.bleed_out > 0 ? 0.14f : -PITCH_HIGHEST;
}

// Marines and machines are named by their position in the game's lists.

// A fresh marine with its start gear, at the respawn point or else at the start of the sector.
Player player_reset_spawn(const Game& game, uint8_t id);

// One marine's controls in this tick: view, movement, weapon choice, firing, use. The marine of
// this process steers by changes, the others send where they look.
void marine_input_step(Game& game, size_t marine, const LocalInput& input);
void marine_input_step(Game& game, size_t marine, const PlayerInput& input);

// The same in two halves, for who plays a marine ahead of its host. First it moves.
struct MarineAction {
    bool fire = false;
    bool second = false;
    bool use = false;
    bool shoulder = false;
};
MarineAction marine_steer(Game& game, size_t marine, const PlayerInput& input);
void marine_act(Game& game, size_t marine, const MarineAction& action, uint32_t sequence);

// The weapon that a key or the wheel asks for.
void marine_choose_weapon(Player& marine, const LocalInput& input);

// Marines who wait to arrive come into play.
void marines_entry_step(Game& game);

// Turns the view by `yaw_change` radians and `pitch_rate` radians a second, then moves the marine.
void player_step_view_and_move(Game& game, Player& marine, float forward, float strafe,
                               float yaw_change, float pitch_rate, bool second);

// One tick of walking, jumping, hovering and falling, with all that pushes or stops the marine.
void player_move(Game& game, Player& marine, float forward, float strafe, bool jump);

// A chained body that stands in a marine's way.
struct BodyContact {
    bool blocked = false;
    size_t machine = 0;
};

// Keeps the marine out of machines, vaults and titans. Small machines give way to it.
BodyContact player_push_out_of_bodies(Game& game, size_t marine);

// The hands begin something else, which takes its time.
void hands_enter(MarineGear& gear, ViewmodelState state);

// The feet go on for a tick, as fast as the marine is.
void marine_footsteps(Player& marine);

// Wheel notches to the next owned weapon with ammunition; never 0.
void player_cycle_weapon(Player& marine, int steps);
