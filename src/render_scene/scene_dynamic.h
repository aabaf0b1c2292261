#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "game/game.h"
#include "render_scene/marines.h"
#include "render_scene/render_scene.h"
#include "rigs/footing.h"
#include "rigs/ropes.h"

// Everything of a frame that moves or is posed: weapons in hand, machines, marines, props, what
// flies and what hangs. It reads the game and fills the lists of the SceneBuilder; what it
// remembers from frame to frame lies in the SceneCache.

// The springs of the weapon in hand: to the right, up, forward, then yaw, pitch and roll.
struct WeaponSway {
    std::array<float, 6> offset{};
    std::array<float, 6> speed{};
    float clock = 0;  // of the last frame, like the next ones
    float yaw = 0;
    float pitch = 0;
    size_t weapon = 1;
    float flash_time = 0;
    float vspeed = 0;
    bool was_away = false;  // not in play
    float share = 1;        // how much of it is seen
};

struct PastPose {
    float time = 0;
    std::vector<Bone> bones{};
};

// A machine as it was posed last.
struct MachineDrawEntry {
    std::vector<Bone> bones{};
    std::vector<Bone> weapon_bones{};  // of what it carries on its shoulder
    std::vector<Vec3> glow_points{};   // open weak spots, seen from its feet
    std::deque<PastPose> past_poses{};
    int64_t step = INT64_MIN;
    uint32_t damage_key = 0;
    bool alive = false;
    float yaw = 0;
    Vec3 position{};
    float last_seen = 0;
};

// Around a part at rest.
struct PartBox {
    Vec3 low{};
    Vec3 high{};
};

struct MachineDrawCache {
    std::map<std::pair<uint8_t, MachineKind>, MachineDrawEntry> poses{};  // by id and kind
    std::map<size_t, std::vector<float>> part_radii{};                    // by rig, like the next
    std::map<size_t, std::vector<PartBox>> part_boxes{};
    float last_clock = 0;
    float step_phase = 0;  // pose steps so far, of machines that move in steps
};

// A marine as it was drawn last.
struct MarineDrawEntry {
    MarineAnim anim{};
    MarineStance stance{};            // while it lived
    std::optional<Ragdoll> fallen{};  // the body of a dead one
    bool seen = false;                // in this frame
};
using MarineDrawCache = std::map<uint8_t, MarineDrawEntry>;  // by id

struct SceneCache {
    RopeCache ropes{};
    MachineDrawCache machines{};
    MarineDrawCache marines{};
    FootCache feet{};
    WeaponSway sway{};
    uint64_t sector = 0;  // the entry of the last frame
};

// The look settings that it follows.
struct SceneLook {
    bool steps = false;     // machines change their pose a few times a second
    float step_rate = 14;   // poses a second
    float steps_place = 0;  // 0..1: how far their place goes in steps too
    float smear = 0;        // length of the trail of fast limbs, 0 none
};

struct DynamicSceneResult {
    std::optional<Vec3> muzzle{};     // of the weapon in hand
    std::vector<Vec3> glow_points{};  // open weak spots of machines
    // Of the marines that are seen: where their weapons point, and their heads.
    std::vector<MarineAimRay> aim_rays{};
    std::vector<MarineLabelAnchor> label_anchors{};
};

// `seconds` have passed in the game since the last frame, at most 0.1.
DynamicSceneResult scene_build_dynamic(const Game& game, std::span<const NamedRig> rigs,
                                       SceneBuilder& builder, const SceneView& view,
                                       const SceneLook& look, float seconds, SceneCache& cache);

// --- For its sections, each in a file of its own

// By the kind of shoulder weapon.
constexpr auto SHOULDER_RIGS =
    std::to_array<std::string_view>({"shoulder_rocket", "shoulder_rail", "shoulder_tesla"});

// Living machines, which are outlined in a colour of their own.
constexpr float MACHINE_MARK = 1.045f;

// Neither an outline nor a colour of its own.
constexpr float WRECK_MARK = 1.23f;

// The last number of an instance's colour is the life in its skin.
void inst_darken(Inst& inst, float darkness);
float inst_darkness(const Inst& inst);

// Where the line of a lasher starts that is out.
struct WinchPoint {
    size_t machine = 0;
    size_t rig = 0;
    Vec3 point{};
};

// What every section needs.
struct ScenePass {
    const Game& game;
    std::span<const NamedRig> rigs;
    SceneBuilder& out;
    const SceneView& view;
    const SceneLook& look;
    float seconds = 0;
    SceneCache& cache;
    DynamicSceneResult result{};
    std::vector<WinchPoint> winches{};
};

// Its place is its mesh and the layer of its skin.
std::optional<size_t> rig_index_by_name(std::span<const NamedRig> rigs, std::string_view name);

// The item of a rig that was pushed as `inst`, in a ball about `centre`.
void scene_draw_rig(ScenePass& pass, size_t rig, uint32_t inst, uint64_t content, Vec3 centre,
                    float radius);

// A box of one colour; `half` are half its edges. Gives its instance. Without a radius it throws no
// shadow.
Inst& scene_draw_box(ScenePass& pass, Vec3 centre, Vec3 half, Vec3 angles, uint32_t colour,
                     uint64_t content = 0, float radius = 0);

// Around all of a fallen body.
struct SceneBall {
    Vec3 centre{};
    float radius = 10;
};
SceneBall ragdoll_ball(const Ragdoll& ragdoll);

// Leaves out the parts of a body in which the eye is: nothing else would be seen.
void scene_spare_eye(ScenePass& pass, size_t rig, uint32_t inst);

// Lets the ropes of a rig hang from it. What hangs is known by its kind and number.
enum class RopeOwner : uint32_t { machine = 1, prop, kit, titan, load, span };
void scene_hang_ropes(ScenePass& pass, RopeOwner owner, uint64_t number, size_t rig, uint32_t inst,
                      float floor);

// The burning eyes of the living, and the flash of a hit.
void machine_inst_colour(Inst& inst, const Machine& machine);

// What ropes are made of that hang from no rig.
struct RopeStyle {
    float link = 1;  // its length
    float thickness = 1;
    uint32_t colour = 0;
    bool chain = false;  // else a cable
};

// One that has come loose at its end, and falls from there.
struct LooseRope {
    RopeOwner owner{};
    uint64_t number = 0;
    RopeStyle style{};
    size_t links = 1;  // when they become fewer, the start has wound them up
    Vec3 start{};
    Vec3 end{};       // where it was held
    float floor = 0;  // its height
};
void scene_swing_rope(ScenePass& pass, const LooseRope& rope);

// One that lies along these points now.
std::vector<Vec3> points_between(Vec3 from, Vec3 to, size_t links);
void scene_draw_rope(ScenePass& pass, const RopeStyle& style, std::span<const Vec3> points,
                     float mark);

// What some forms of machines carry on their shoulder.
std::optional<size_t> scene_shoulder_rig(const ScenePass& pass, const Machine& machine);

// The trail of fast limbs, which the shader draws. Before a machine is posed anew its old pose is
// noted; afterwards what is too old is forgotten.
void smear_note_pose(const SceneLook& look, MachineDrawEntry& entry);
void smear_forget(const SceneLook& look, MachineDrawEntry& entry, float clock);
void smear_draw(ScenePass& pass, const Machine& machine, size_t rig, const MachineDrawEntry& entry,
                uint32_t inst);

void scene_weapons(ScenePass& pass);
void scene_props(ScenePass& pass);
void scene_triggers(ScenePass& pass);  // the props among them that set something off
void scene_ragdolls(ScenePass& pass);
void scene_snakes(ScenePass& pass);
void scene_machines(ScenePass& pass);
void scene_winches(ScenePass& pass);
void scene_pads(ScenePass& pass);
void scene_titans(ScenePass& pass);
void scene_kits(ScenePass& pass);
void scene_loads(ScenePass& pass);
void scene_falling(ScenePass& pass);
void scene_projectiles(ScenePass& pass);
void scene_pickups(ScenePass& pass);
void scene_vaults(ScenePass& pass);
void scene_marines(ScenePass& pass);
void scene_particles(ScenePass& pass);
void scene_ropes(ScenePass& pass);
