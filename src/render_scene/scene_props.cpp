/*
 * Draws the standing props of the level. Two entry points share one loop and differ only in the
 * kind they start from, so the order of the kinds decides what each of them draws. A prop that
 * serves as the valve of a pool is posed by how far the pool is open, the others idle by the
 * clock. Each instance is pushed before its ropes are hung, because the ropes read its bones.
 */
#include <algorithm>
#include <array>

#include "base/hashes.h"
#include "levels/world.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"
#include "rigs/anim.h"

namespace {

struct PropRig {
    PropKind kind;
    std::string_view name;
};
constexpr auto PROP_RIGS = std::to_array<PropRig>({
    {PropKind::crate,   "decor_crate"  },
    {PropKind::barrel,  "decor_barrel" },
    {PropKind::console, "decor_console"},
    {PropKind::pipes,   "decor_pipes"  },
    {PropKind::reactor, "decor_reactor"},
    {PropKind::pod,     "decor_pod"    },
    {PropKind::cocoon,  "decor_cocoon" },
    {PropKind::valve,   "decor_valve"  },
    {PropKind::crystal, "decor_crystal"},
    {PropKind::strut,   "decor_chain"  },
    {PropKind::charge,  "decor_charge" },
});
// Looked up by the kind's number, so the rows must stand in the order of the kinds.
static_assert(table_is_complete(PROP_RIGS, &PropRig::kind));

constexpr float VALVE_TURN = 2.6f;  // seconds of its clip

// The valve of a pool stands as far turned as it is open.
uint32_t push_valve(ScenePass& pass, size_t rig, const Prop& prop, Vec3 place, float open) {
    const Rig& form = pass.rigs[rig].rig;
    // A pool half open puts the clip at 1.3 seconds, so the pose follows the pool and not the
    // clock.
    const ActionRequest turn{.action = "turn", .phase = open * VALVE_TURN};
    return scene_push_posed_rig(pass.out, form, uint32_t(rig),
                                anim_layers_from_actions(form.clips, {&turn, 1}), place,
                                prop.rotation, {});
}

void prop_draw(ScenePass& pass, size_t number, const Prop& prop) {
    const auto rig = rig_index_by_name(pass.rigs, PROP_RIGS[size_t(prop.kind)].name);
    if (!rig) return;
    const Level& level = pass.game.level;
    const float floor = level_floor_at(level, prop.pos);
    // A pool names its valve by the prop's index in the level, which is why `number` must be that
    // index and not a count of the props drawn.
    const auto pool = std::ranges::find(level.pools, number, &Pool::valve);
    const bool is_valve = pool != level.pools.end();
    const float open = is_valve ? pool->valve_open : 0;
    const Vec3 place = at_height(prop.pos, floor);
    const uint32_t inst = is_valve
                              ? push_valve(pass, *rig, prop, place, open)
                              : scene_push_idle_rig(pass.out, pass.rigs[*rig].rig, uint32_t(*rig),
                                                    float(number) + pass.game.clock, place,
                                                    prop.rotation, prop.scale);
    scene_hang_ropes(pass, RopeOwner::prop, number, *rig, inst, floor);
    // The hash takes in the opening of a valve but not the clock, so idle motion alone leaves it
    // unchanged. The ball sits at half height: a prop 40 high with a radius of 10 gets a radius of
    // 30.
    scene_draw_rig(pass, *rig, inst, stable_hash(uint64_t(number), uint64_t(is_valve), open),
                   place + Vec3{0, prop.height / 2, 0},
                   0.75f * std::max(prop.height, 2 * prop.radius));
}

// Of this kind and the later ones.
void props_draw(ScenePass& pass, PropKind first) {
    const auto& props = pass.game.level.props;
    for (size_t i = 0; i < props.size(); ++i)
        if (props[i].standing && props[i].kind >= first) prop_draw(pass, i, props[i]);
}

}  // namespace

void scene_props(ScenePass& pass) {
    props_draw(pass, PropKind::crate);
}

void scene_triggers(ScenePass& pass) {
    props_draw(pass, FIRST_TRIGGER);
}
