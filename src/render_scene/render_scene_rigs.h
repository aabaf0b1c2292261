#pragma once

#include <span>
#include <vector>

#include "render_scene/render_scene.h"
#include "rigs/rig.h"

// Rigs in the frame's lists. `layer` is the number of the rig, whose skin lies in that layer. All
// give the number of the new instance.

uint32_t scene_push_posed_rig(SceneBuilder& builder, const Rig& rig, uint32_t layer,
                              std::span<const ClipLayer> layers, Vec3 position, float yaw,
                              const PartBends& bends);

// Something that only runs its idle clip.
uint32_t scene_push_idle_rig(SceneBuilder& builder, const Rig& rig, uint32_t layer, float time,
                             Vec3 position, float yaw, float scale);

// Where the parts of a weapon lie when a posed machine or vault holds it. Only the gun itself
// shows; the rest shrinks to points. Empty when one of them has no place for the other.
std::vector<PartMatrix> weapon_attach_bones(const Rig& weapon, std::span<const RigPart> holder,
                                            std::span<const PartMatrix> pose);
