#pragma once

#include <optional>
#include <vector>

#include "enemies/damage.h"
#include "game/game.h"

// What of a machine is struck, and what breaks off.

struct ZoneHit {
    size_t zone = 0;
    float distance = 0;
};
std::optional<ZoneHit> machine_ray_hit_zones(const Rig& rig, const Machine& machine, Vec3 origin,
                                             Vec3 direction);

struct MachineRayHit {
    std::optional<size_t> zone{};  // without one the body was struck
    size_t machine = 0;
    float distance = 0;
};
// All machines that the ray meets, the nearest first.
std::vector<MachineRayHit> machine_ray_hits(const Game& game, Vec3 origin, Vec3 direction,
                                            float length);

// Whether a shot that has flown from one point to the other has met what is drawn of the machine:
// legs and arms stand far out of its round body.
bool machine_outline_met(const Game& game, const Machine& machine, Vec3 from, Vec3 to);

// A shot that struck a machine in some point, in a zone or on its body. Decides between plate, zone
// and damage.
void machine_break_part(Game& game, size_t machine, std::optional<size_t> zone, const Hit& hit);

// Whether it broke in this call.
bool machine_zone_hit(Game& game, size_t machine, size_t zone, int damage);

// What is seen when a zone breaks: sparks, and a chunk that flies off.
void machine_zone_fall_off(Game& game, const Machine& machine, size_t zone);

struct PlateHit {
    size_t plate = 0;
    Vec3 point{};
};
// The armour plate that takes a hit there.
std::optional<PlateHit> machine_plate_at(const Rig& rig, const Machine& machine, Vec3 point);
void machine_plate_hit(Game& game, size_t machine, size_t plate, const Hit& hit);

// Stops the machine in its tracks for a moment.
void machine_hurt_reaction(Machine& machine, float strength);

// Thrown back by a ground vector as long as the hit is strong; heavy machines less.
void machine_knock_back(Machine& machine, Vec2 push);

// The machine wakes and looks for somebody there.
void machine_alert_toward(Machine& machine, Vec2 at);

// Whether its shields stop a shot from there.
bool obelisk_shields(const Machine& machine, Vec2 at);

constexpr float HIT_MARK_LIFE = 0.5f;  // seconds

// A glow on the hull where it was hit; hits that follow soon feed the same one. `strength` to 1.
void machine_mark_hit(Game& game, const Machine& machine, Vec3 point, Vec3 direction,
                      float strength);

void particles_gib_burst(Game& game, bool giant, MachineKind kind, Vec3 point, Vec2 source);

// The dead machine as a ragdoll, moving as it moved. Chained bodies have none.
std::optional<Ragdoll> machine_ragdoll_from_pose(const Game& game, const Machine& machine,
                                                 const RagdollHit& hit);

// Breaks a share of its joints and drives the pieces from the point.
void ragdoll_break_joints(Ragdoll& ragdoll, Vec3 point, float impulse, float share);

// In place of an earlier one of the same owner; the oldest fades when there are too many.
void ragdolls_add(std::vector<Ragdoll>& ragdolls, Ragdoll ragdoll);

// Lets a body move again that has come to rest.
void ragdoll_wake(Ragdoll& ragdoll);

void ragdoll_pull(Ragdoll& ragdoll, Vec3 point, float radius, float strength, float speed_cap);
