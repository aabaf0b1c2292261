/*
 * Leaves the game, its machines and its ragdolls as they are: the functions without a result have
 * empty bodies, the others return false or an empty optional. Callers therefore get no zone, no
 * plate and no ragdoll, and no hit counts, whatever the arguments are.
 */
#include "game/parts.h"

std::optional<ZoneHit> machine_ray_hit_zones(const Rig&, const Machine&, Vec3, Vec3) {
    return {};
}

void machine_break_part(Game&, size_t, std::optional<size_t>, int, Vec3, Vec2, Vec2) {}

bool machine_zone_hit(Game&, size_t, size_t, int) {
    return {};
}

std::optional<PlateHit> machine_plate_at(const Rig&, const Machine&, Vec3) {
    return {};
}

void machine_plate_hit(Game&, size_t, size_t, int, Vec3, Vec2, Vec2) {}

void machine_hurt_reaction(Machine&, float) {}

void machine_alert_toward(Machine&, float, float) {}

bool obelisk_shields(const Machine&, float, float) {
    return {};
}

void particles_gib_burst(Game&, bool, MachineKind, Vec3, Vec2) {}

std::optional<Ragdoll> machine_ragdoll_from_pose(const Game&, const Machine&, const RagdollHit&) {
    return {};
}

void ragdoll_break_joints(Ragdoll&, Vec3, float, float) {}

void ragdolls_remove_owner(std::vector<Ragdoll>&, Ragdoll) {}

void ragdoll_pull(Ragdoll&, Vec3, float, float, float) {}
