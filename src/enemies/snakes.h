#pragma once

#include <memory>
#include <vector>

#include "game/game.h"
#include "rigs/anim.h"

// Coils and serpents: bodies of many joints that follow their head.

constexpr float SERPENT_DEPTH = 270;  // of its head under the floor, while it digs

// Places on a segment: x forward, y up, from its middle.
constexpr Vec3 VENT_PLACE{-23, 56, 0};
constexpr Vec3 MOUTH_PLACE{-6, 0, 0};
constexpr Vec3 COIL_EYE_PLACE{-4.2f, 0.6f, 0};

constexpr size_t SERPENT_VENTS = 5;
constexpr size_t vent_segment(size_t vent) {
    return 3 + 4 * vent;
}

// Seconds until a vent stands open or is shut, and until the mouth is open.
constexpr float VENT_MOVE_TIME = 0.84f;
constexpr float MOUTH_OPEN_TIME = 0.8f;

// None for other kinds of machines.
std::unique_ptr<ChainBody> serpent_body_new(MachineKind kind);
Spine coil_joint_setup(MachineKind kind);
void machine_seat_serpent_body(Machine& machine, const Level& level);

// A tick of a living one; gives the event of the step.
MachineStepEvent chain_body_step(Game& game, Machine& machine, Vec3 target, bool sees);

void serpent_move(Machine& machine, const Level& level, float step);
void spine_update(ChainBody& body, const Level& level);
bool body_all_below_floor(const ChainBody& body, const Level& level);
void snake_body_pieces_update(Machine& machine, const Level& level, float seconds);
void body_turn_toward(ChainBody& body, float yaw, float rate);
bool serpent_surface_ok(const Game& game, const ChainBody& body, Vec2 home, Vec2 point);

// What the segment is doing, for its clips.
std::vector<ActionRequest> serpent_segment_actions(const Machine& machine, size_t segment,
                                                   const Rig& rig);

// Open weak points of a serpent: the mouth (`vent` 255) and its vents.
struct WeakPoint {
    uint8_t vent = 255;
    Vec3 point{};
    float radius = 0;
};
std::vector<WeakPoint> serpent_segment_points(const Game& game, size_t machine);

// Where to aim.
struct TargetPoint {
    Vec3 point{};
    float radius = 0;
    Vec3 velocity{};  // units a second
};
std::vector<TargetPoint> snake_target_points(const Game& game, size_t machine);

bool bot_view_blocked(const Game& game, const Player& marine, float distance);
