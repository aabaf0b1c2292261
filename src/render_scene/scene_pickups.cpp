/*
 * Puts a turning, bobbing model into the scene for each pickup that has not been taken. The kind
 * picks a rig name from a table, the name is looked up among the rigs of the pass, and a pickup
 * whose rig is not found is skipped. An idle-posed instance has to be pushed first, since the mark
 * and the draw both refer to it by its index.
 */
#include <array>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/loot.h"
#include "levels/world.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"

namespace {

struct PickupRig {
    PickupKind kind;
    std::string_view name;
};
constexpr auto PICKUP_RIGS = std::to_array<PickupRig>({
    {PickupKind::health,  "item_health" },
    {PickupKind::armour,  "item_armor"  },
    {PickupKind::shells,  "item_shells" },
    {PickupKind::nails,   "item_nails"  },
    {PickupKind::rockets, "item_rockets"},
    {PickupKind::cells,   "item_cells"  },
    {PickupKind::fuse,    "item_fuse"   },
    {PickupKind::slugs,   "item_slugs"  },
    {PickupKind::map,     "item_map"    },
});
// The kind's number is used as the index into the table, so row n must hold kind n.
static_assert(table_is_complete(PICKUP_RIGS, &PickupRig::kind));

// What glows on things takes the accent colour of the grade, but the cross of a medkit stays red.
constexpr float CROSS_MARK = 0.5f;

// They turn, and bob above the floor.
void pickup_draw(ScenePass& pass, size_t number, const Pickup& pickup, size_t rig) {
    const float clock = pass.game.clock;
    const float lift = 0.6f * pickup_lift(pickup);
    const Vec3 place = at_height(pickup.pos, level_floor_at(pass.game.level, pickup.pos) + lift);
    const uint32_t inst =
        scene_push_idle_rig(pass.out, pass.rigs[rig].rig, uint32_t(rig), pickup.phase + clock,
                            place, 1.1f * clock + pickup.phase, 1);
    pass.out.insts[inst].mark = pickup.kind == PickupKind::health ? CROSS_MARK : 1;
    // The clock goes in as whole twentieths of a second: 1.26 gives 25, so the hash changes in
    // steps while the model turns smoothly.
    scene_draw_rig(pass, rig, inst,
                   stable_hash(uint64_t(number), truncate_to<uint32_t>(20 * clock)), place, 20);
}

}  // namespace

void scene_pickups(ScenePass& pass) {
    const auto& pickups = pass.game.pickups;
    for (size_t i = 0; i < pickups.size(); ++i) {
        if (pickups[i].taken) continue;
        if (const auto rig =
                rig_index_by_name(pass.rigs, PICKUP_RIGS[size_t(pickups[i].kind)].name))
            pickup_draw(pass, i, pickups[i], *rig);
    }
}
