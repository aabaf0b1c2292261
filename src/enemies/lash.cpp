#include "enemies/lash.h"

#include "enemies/attacks.h"
#include "enemies/enemies.h"

void lashes_step(Game&) {
    // not written yet
}

void lash_hook_end(Game&, const Projectile&, std::optional<size_t>) {
    // not written yet
}

Vec3 lash_anchor_point(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const Rig* const rig = machine_rig(game, machine);
    const auto winch = rig ? pose_named_point(*rig, machine, "winch") : std::nullopt;
    return machine_point_before_walls(game, machine,
                                      winch.value_or(machine_default_muzzle_point(machine, 1)));
}
