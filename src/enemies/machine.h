#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "base/vectors.h"
#include "enemies/spine.h"
#include "game/records.h"
#include "levels/levels.h"
#include "rigs/anim.h"

struct Game;

enum class MachineState : uint8_t {
    ready,
    alert,
    windup,
    attack,
    recover,
    deploy,
    hold,
    aim,
    beam,
    undeploy,
    roll,
    crouch,
    leap,
    land,
    dash,
    charge
};
enum class TacticRequest : uint8_t {
    none,
    cover,
    flank_point,
    peek_cover,
    fall_back,
    firing_point
};
enum class TacticMode : uint8_t { none, to_cover, in_cover, peek, to_point, regroup, scatter };
enum class LashState : uint8_t { idle, thrown, caught, reeling_in };
enum class PathMode : uint8_t { straight, waypoint, none };
enum class StepEventKind : uint8_t {
    none,
    attack,
    sweep,
    glow,
    broke_through,
    mine,
    impact,
    mend,
    rammed_prop,
    in_liquid
};

// What a machine did in its step; the machines update carries it out.
struct MachineStepEvent {
    StepEventKind kind = StepEventKind::none;
    uint8_t index = 0;
    uint16_t value = 0;
    float a = 0;
    float b = 0;
};

struct MachineTurn {
    float yaw_speed = 0;
    float move_yaw_speed = 0;
    float pitch_speed = 0;
    bool request = false;  // by the state, for this tick; likewise the pitch
    float yaw = 0;
    float rate = 0;
    float error = 0;  // radians to the heading that was asked for
    float sign = 0;   // -1, 0, 1: the way of a long turn
    bool pitch_request = false;
    float pitch_target = 0;
    float pitch_rate = 0;
    float pitch_error = 0;
};

struct Leap {
    Vec3 start{};
    Vec3 velocity{};
    Vec2 landing{};
    float time = 0;
    bool chained = false;
    Vec2 landing2{};
    bool falling = false;
    Vec2 last_free{};
};

// Clients only: where the host has it, and where it looks there.
struct MachineTold {
    Course course{};
    float yaw = 0;
    float move_yaw = 0;
    float head_yaw = 0;
    float pitch = 0;
};

struct MachineWalk {
    bool backing = false;   // walks backward
    bool stepping = false;  // the legs step round
    bool moved = false;     // this tick
    Vec2 move_dir{};
    Vec2 rush_dir{};  // of a roll, dash, charge, leap
    float phase = 0;
    float idle_clock = 0;  // while it looks around
    float life_clock = 0;  // of its swaying and weaving
    float turn_time = 0;   // clients only: above 0 sets `stepping`
    float stand_time = 0;  // clients only: below 0.1 sets `moved`
    Vec2 knockback{};
    Vec2 crowd_push{};
    Leap leap{};
    std::optional<Vec2> search_point{};
    std::optional<Vec2> chase_point{};
    float replan_time = 0;
    float side_sign = 1;
    PathMode path_mode = PathMode::straight;
    Vec2 path_waypoint{};
};

struct MachineParts {
    std::array<int, 5> zone_health{};  // hit zones; a void tyrant's first two are its shields
    uint8_t broken_zones = 0;          // bit per zone; of a serpent its five vents
    std::array<int16_t, 16> plate_health{};
    uint16_t plates_lost = 0;
    float exposed_timer = 0;  // weak spots are open while above 0; 1 or 0 on a client
    float exposed_cooldown = 0;
    int armour_damage = 0;
    float shield_regen_delay = 0;
};

struct MachineHurt {
    float stun_time = 0;     // 0.15 after a hit
    float time = 0;          // raised to 0.35 by a hit
    float hold_time = 0;     // seconds it still stands stunned
    float flinch_guard = 0;  // no new stagger while above 0
};

struct MachineFight {
    uint8_t index = 0;  // entry of its attack list
    float ready_in = 0.7f;
    std::array<float, 6> cooldowns{};  // a lasher's throw is entry 1
    uint8_t equipped = 255;            // an arsenal's weapon
    bool equip_started = false;
    uint8_t mag_count = 0;
    uint8_t shots_fired = 0;
    Vec3 aim_point{};        // where it aims; end of a lasher's line
    float strike_angle = 0;  // aim locked in a wind-up
    float sweep_side = 0;
    float aim_time = 0;
    float still_time = 0;
    LashState lash_state = LashState::idle;
    uint8_t held_marine = 255;
    uint8_t mend_target = 0;  // id, 0 none
    uint8_t brood_count = 0;  // living children
    bool charge_hit = false;
    bool dash_after_attack = false;
    bool dodge_request = false;
    float dodge_cooldown = 0;
    float skill_cooldown = 0;
    float skill_check_time = 0;
    float lunge_time = 0;
    float lunge_cooldown = 0;
    float kind_timer = 0;  // what it times depends on the kind
};

struct MachineSight {
    std::optional<Vec2> last_seen{};
    float unseen_time = 0;
    float time = 0;              // that it has seen its target without a break
    float out_of_view_time = 0;  // that its target has looked elsewhere
    float notice = 0;            // awake at 1
    float aim_skill = 0;         // 0.2, 0.45, 1 by rank
    float lead_factor = 1;
    Vec2 target_prev{};
    Vec2 target_velocity{};
    float aimed_at_time = 0;  // that its target has aimed at it
    bool target_camping = false;
    bool target_rushing = false;
    std::optional<Vec2> look_point{};  // an ally to look at
    Vec2 noise_point{};
    float noise_look_time = 0;
};

struct MachineTactic {
    bool has_token = true;  // may shoot now
    bool rush_role = true;
    float role_time = 0;
    float flank_angle = 0;
    bool spotter = false;
    SquadAlertKind squad_signal = SquadAlertKind::none;  // to post
    TacticRequest request = TacticRequest::none;
    TacticMode mode = TacticMode::none;
    float time = 0;
    float length = 0;
    float cooldown = 0;
    Vec2 point{};
    Vec2 peek_spot{};
    std::optional<size_t> claimed_point{};  // entry of the squad's cover points
    float hold_seen_time = 0;
    uint8_t peek_shots = 0;
    uint8_t hold_cycles = 0;
    bool far_request_done = false;
    bool fallback_done = false;
};

// Warriors from this form on carry a weapon on the shoulder.
constexpr uint8_t FIRST_SHOULDER_FORM = 4;

// One machine. `machine_new` gives it the values of its kind.
struct Machine {
    MachineKind kind = MachineKind::grey;
    MachineRank rank = MachineRank::common;
    bool giant = false;     // larger by GIANT_SCALE; not the same as a champion
    uint8_t form = 0;       // model and attack variant
    uint8_t tier = 0;       // growth by cycle, 0..4
    uint8_t id = 0;         // 1..LAST_MACHINE_ID, 0 until given
    uint8_t parent_id = 0;  // the broodmother that made it, 0 none

    Vec3 pos{};  // feet
    Vec2 home{};
    float yaw = 0;       // upper body
    float move_yaw = 0;  // legs, direction of travel
    float head_yaw = 0;  // head against the body
    float pitch = 0;

    bool alive = true;
    int health = 0;
    int max_health = 0;
    uint8_t marines_counted = 1;  // marines that its health is scaled for
    float death_time = 0;         // seconds since death

    bool sealed = false;  // asleep and immune until the energy pylons fall
    bool awake = false;   // knows of a marine now
    bool ever_awake = false;
    bool closed = false;  // burrowed, folded, shielded
    float open_time = 1;  // seconds since it was closed, at most 1
    bool deployed = false;
    bool crouched = false;
    bool in_view = false;  // in its target's view cone
    bool waits = false;    // held by the proving ground

    MachineState state = MachineState::ready;
    float state_time = 0;
    float state_length = 0;
    float state_retry = 0;
    uint8_t events_fired = 0;
    MachineStepEvent step_event{};

    std::unique_ptr<ChainBody> body{};  // coils and serpents
    MachineTold told{};
    MachineTurn turn{};
    MachineWalk walk{};
    MachineParts parts{};
    MachineHurt hurt{};
    MachineFight attack{};
    MachineSight sight{};
    MachineTactic tactic{};
    ActionClips anim{};
};

// A living machine of that kind on the floor at (x, z), not yet in the game's list.
Machine machine_new(MachineKind kind, Vec2 at, const Game& game);

// The model and attack variant of the next machine of a kind: `count` of them stand in the sector
// already.
uint8_t machine_form_pick(MachineKind kind, uint32_t sector, size_t count, MachineRank rank,
                          uint32_t cycle);

// Health and zones for its rank, the cycle and a giant's body; sets rank, `giant` and `tier`.
void machine_set_strength(Machine& machine, MachineRank rank, bool giant, uint32_t cycle);
