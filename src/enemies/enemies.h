#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/few.h"
#include "enemies/kinds.h"
#include "game/game.h"
#include "rigs/anim.h"

// How a machine behaves: its states, its attacks, its clips.

enum class AttackKind : uint8_t {
    melee,
    shot,
    volley,
    brood,
    sweep,
    spear,
    beam,
    throw_,
    lob,
    slam,
    mend,
    pods,
    strikes,
    rail,
    cannon,
    arc,
    lash
};

// One attack of a kind of machine. Times are seconds, distances ground distances to the target.
struct MachineAttack {
    std::string_view windup_clip = "windup";
    std::string_view attack_clip = "attack";
    std::string_view recover_clip = "reload";
    Few<float, 17> event_times{};  // when it takes effect, 0..1 of the attack
    AttackKind kind = AttackKind::melee;
    int shots = 0;  // in each event
    ProjectileType projectile = ProjectileType::bolt;
    bool in_line = false;  // strikes fall in a line, else in a ring
    float fan = 0;         // angle between two shots
    int damage = 0;        // of what strikes by itself; shots have their own
    float rope = 0;        // its length
    float reach = 0;
    float lunge_speed = 0;
    float min_range = 0;
    float max_range = 0;  // exclusive
    float windup_time = 0;
    float attack_time = 0;
    float lead = 0;  // how fully it aims ahead of a moving target
    float cooldown = 0;
    float cooldown_jitter = 0;
    float reload_time = 0;
    float slot_cooldown = 0;  // before the same attack may come again
    uint8_t reload_mark = 0;  // attacks before a reload, 0 none
    bool same_level = false;  // only at a target on the machine's level
    bool gun_part = false;    // needs the gun
    bool shared_clip = false;
    bool needs_aim = false;
    bool guarded = false;   // keeps the weak spot shut
    uint8_t lost_with = 0;  // bit per hit zone: it needs one of these
};

std::span<const MachineAttack> machine_attack_list(MachineKind kind, uint8_t form);
const MachineAttack& machine_current_attack(const Machine& machine);

// Starts the wind-up of that attack. An index past the end means the last one.
void machine_choose_attack(Machine& machine, uint8_t index);

// What a machine knows of its target in this tick.
struct MachineSense {
    Vec3 target{};  // its feet
    Vec2 offset{};
    float ground_distance = 0;
    float eye_distance = 0;
    bool sees = false;
    bool same_level = false;
};

// Giants are larger than their kind by this.
float machine_scale(const Machine& machine);

// Of its body.
float machine_radius(const Machine& machine);

// 1 for the smallest that walk: what their steps and their falls are heard and seen by.
float machine_weight(const Machine& machine);

// Units a second at a walk, before the pace of the whole game.
float machine_speed(const Machine& machine);

// How much faster it acts in later cycles.
float machine_tier_factor(const Machine& machine);

// Share of its speed in that direction, of whatever length: machines are slow across their legs.
float machine_leg_factor(const Machine& machine, Vec2 direction);

// Height above its feet at which it sees and is aimed at.
float machine_eye_height(const Machine& machine);

// Where shots at it go.
Vec3 machine_aim_point(const Machine& machine);

// Of those that dig: it lies under the ground.
bool machine_is_buried(const Machine& machine);

// Not while it is sealed or buried.
bool machine_can_be_hit(const Machine& machine);

std::string_view machine_rig_name(const Machine& machine);
const Rig* machine_rig(const Game& game, const Machine& machine);  // may be null
std::string machine_display_name(const Machine& machine);

// Advances the machine by a tick. The event it gives is for the machines update to carry out.
MachineStepEvent machine_step(Game& game, Machine& machine, Vec3 target, bool sees);

void machine_enter_state(Machine& machine, MachineState state, float length);

// How far the state has come, 0..1.
float machine_progress(const Machine& machine);

// Turns body, legs and head as the state has asked, or toward what there is to look at.
void machine_turn_step(Machine& machine, Vec3 target, bool sees);

// The turn rate of who turns as fast as it can.
constexpr float AT_ONCE = 99;

// Asks for that heading in this tick.
void machine_turn_to(Machine& machine, float yaw, float rate);

struct ClipChoice {
    std::optional<float> phase{};  // without one the clip runs by its own clock
    std::string_view name{};
    std::span<const float> events{};
    float blend = 0.12f;
};
ClipChoice machine_pick_clip(const Machine& machine);

// Up to three, for the pose of now.
Few<ActionRequest, 3> machine_action_requests(const Machine& machine);

// Aiming. How much of the target's way it reckons with, and in how many seconds a shot of that
// speed meets a target at that offset, times this share.
float attack_lead_trust(const Machine& machine, const MachineAttack& attack);
float attack_lead_time(Vec2 offset, Vec2 velocity, float speed, float trust);

float attack_aim_yaw(const Machine& machine, const MachineSense& sense,
                     const MachineAttack& attack);
void machine_face_target(Machine& machine, const MachineSense& sense, float rate);
void machine_aim_beam(Machine& machine, const MachineSense& sense, float rate);
void machine_pitch_toward(Machine& machine, const MachineSense& sense, float rate);
float attack_aim_tolerance(MachineKind kind, const MachineAttack& attack);

// Choosing.
std::optional<uint8_t> machine_pick_ready_attack(const Machine& machine, const MachineSense& sense);
bool attack_usable(const Machine& machine, uint8_t index);
bool attack_is_shot(std::optional<uint8_t> index, uint8_t form, MachineKind kind);
bool gun_zones_broken(MachineKind kind, uint8_t broken_zones);
bool machine_is_disarmed(const Machine& machine);  // it had guns, and has lost them all

// The ways out of a state. `attack_hold_for_aim` tells that the attack has to wait for the aim.
bool attack_hold_for_aim(Machine& machine, float tolerance);
void attack_give_up(Machine& machine);
void attack_finish(Game& game, Machine& machine);
void recover_finish(Machine& machine, bool sees, MachineStepEvent& event);
void aim_begin(Game& game, Machine& machine);
void lash_attack_step(Game& game, Machine& machine, const MachineSense& sense,
                      MachineStepEvent& event);
void lasher_hold_step(Machine& machine, bool ended);
void lash_reel_in(Machine& machine);
float cannon_fire_window(const Machine& machine);  // 0..1
float cannon_lead_yaw(const Machine& machine);
float attack_speed_factor(const Machine& machine);

// Keeps a shooting machine at its distance.
void machine_keep_spacing(Game& game, Machine& machine, const MachineSense& sense);

// The angle to add in this tick of `seconds`; `speed` is the angular speed from tick to tick.
float spring_turn(float& speed, float to_go, float top_speed, float acceleration, float stop_factor,
                  float seconds);
