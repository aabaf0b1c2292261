/*
 * Draws the marines that can be seen, and notes their label anchors and aim rays for later use. A
 * living marine has its animation advanced, gets a stance that aims at its target, and is pushed
 * as body, weapon and shoulder weapon. A dead one becomes a ragdoll built from the last stance it
 * had alive, which is then stepped here with the frame's time. Both rely on the cache entry of the
 * marine, which is dropped as soon as a pass does not draw it.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/shoulder.h"
#include "gfx/gfx_camera.h"
#include "gfx/weapon_looks.h"
#include "levels/world.h"
#include "render_scene/scene_dynamic.h"

namespace {

// Lined like machines, but in no colour: marines are told by their own.
constexpr float MARINE_MARK = 1.03f;
constexpr Vec3 DEFAULT_MUZZLE{24, 5, 0};
constexpr Vec3 SHOULDER_SEAT{-3.4f, 54.2f, 7.2f};  // on the upper corner of the pack

// By the colour of the marine.
constexpr auto MARINE_RIGS =
    std::to_array<std::string_view>({"marine_green", "marine_red", "marine_yellow", "marine_blue"});

// A marine on its way into the picture.
struct MarineFigure {
    const Player& marine;
    const Rig& rig;
    MarineStance stance{};
    uint32_t step = 0;  // of the clock, for the keys of what is drawn
};

std::optional<size_t> marine_rig(const ScenePass& pass, const Player& marine) {
    // The low two bits of the id pick the colour, so id 5 is red like id 1. Without a rig of that
    // colour the plain one serves.
    const auto own = rig_index_by_name(pass.rigs, MARINE_RIGS[marine.id & 3]);
    return own ? own : rig_index_by_name(pass.rigs, "marine");
}

Vec3 marine_target(const Level& level, const Player& marine) {
    const Vec3 eye = marine.pos;
    const float ahead = std::cos(marine.pitch);
    const Vec3 way{ahead * std::cos(marine.yaw), std::sin(marine.pitch),
                   ahead * std::sin(marine.yaw)};
    // The target is where the line of sight meets the world, at most 1500 away. The lower bound of
    // 80 keeps a marine close to a wall from aiming at a point inside its own reach: a wall at 30
    // still gives 80. The dead do not look, so they get a fixed 600.
    const float seen = marine.alive ? world_ray_march(level, eye, way, 1500).distance : 600;
    return eye + way * std::max(seen, 80.0f);
}

Vec3 muzzle_of(const Rig& weapon) {
    const auto muzzle = rig_part(weapon, "muzzle");
    return muzzle ? weapon.parts[*muzzle].pivot : DEFAULT_MUZZLE;
}

// Body or weapon, told apart by `part`. Gives its instance.
uint32_t figure_push(ScenePass& pass, const MarineFigure& figure, size_t rig,
                     std::span<const Bone> bones, std::string_view part) {
    const auto& [marine, body, stance, step] = figure;
    const Vec3 at = stance.position;
    const uint32_t number = scene_push_instance(pass.out, bones, uint32_t(rig), at, stance.yaw);
    Inst& inst = pass.out.insts[number];
    inst_scale(inst, MARINE_SCALE);
    inst.mark = marine.alive ? MARINE_MARK : 0;
    // Place and step are both in the key, so it changes about 30 times for each unit of the clock
    // even for a marine that stands still. `part` keeps body and weapons of one marine apart.
    scene_draw_rig(pass, rig, number,
                   stable_hash(marine.id, part, std::array<float, 3>{at.x, at.y, at.z}, step),
                   at + Vec3{0, 24.3f, 0}, 46);
    return number;
}

// The carrier puts a pose into another frame, such as a weapon into the hand; the body needs none.
std::vector<Bone> bones_of(std::span<const PartMatrix> pose, const PartMatrix& carrier = {}) {
    std::vector<Bone> bones;
    for (const PartMatrix& matrix : pose) bones.push_back(bone_of(carrier * matrix));
    return bones;
}

// Weapons bring the hands of who looks along them; others see the marine's own.
void hands_hide(const Rig& weapon, std::span<Bone> bones) {
    // Bones and parts share their index, so a hand is shrunk to its pivot instead of being taken
    // out of the list.
    for (size_t i = 0; i < bones.size(); ++i) {
        const RigPart& part = weapon.parts[i];
        if (part.name == "index" || part.name.starts_with("hand"))
            bones[i] = bone_collapse_at_point(bones[i], part.pivot);
    }
}

std::vector<PartMatrix> weapon_pose(const Rig& weapon, const Player& marine) {
    const ViewmodelState hands = marine.gear.hands;
    // Clips play only for firing and charging. In other states, and for the dead, the weapon keeps
    // its rest pose.
    if (!marine.alive || (hands != ViewmodelState::fire && hands != ViewmodelState::charge))
        return rig_pose_evaluate(weapon, {}, {});
    return rig_pose_evaluate(weapon, anim_layers_from_actions(weapon.clips, anim_fade(marine.anim)),
                             {});
}

void weapon_draw(ScenePass& pass, const MarineFigure& figure, size_t number) {
    const auto mount = rig_weapon_mount(figure.rig);
    if (!mount) return;
    const Rig& weapon = pass.rigs[number].rig;
    const MarineGear& gear = figure.marine.gear;
    // From the weapon's frame into that of the marine's model, still without scale; the instance
    // adds scale and place.
    const PartMatrix held = figure.stance.pose[mount->part] * mount->seat;
    std::vector<Bone> bones = bones_of(weapon_pose(weapon, figure.marine), held);
    hands_hide(weapon, bones);
    Inst& inst = pass.out.insts[figure_push(pass, figure, number, bones, "gun")];
    // The stronger of the fading muzzle flash and the charge counts, so a charged weapon does not
    // go dim between flashes.
    inst.glow = std::max(clamp(gear.flash_time / MUZZLE_FLASH_TIME, 0, 1), gear.charge);

    const Vec3 muzzle = inst_point(inst, held * muzzle_of(weapon));
    // The difference of two points that are one unit apart in the weapon. The instance stretches
    // it by MARINE_SCALE, which the ray's direction below divides out again.
    const Vec3 ahead = inst_point(inst, held * (muzzle_of(weapon) + Vec3{1, 0, 0})) - muzzle;
    pass.result.aim_rays.push_back({muzzle, figure.marine.id, ahead * (1 / MARINE_SCALE)});
}

// 0 to 1: how far the shoulder weapon has left its rest.
float shoulder_raise(float time) {
    if (time <= 0 || time >= SHOULDER_FIRING_TIME) return 0;
    // Up within the first 0.28, held until 0.8, then back down by 1.2. At 0.14 it is smooth(0.5),
    // and at 1.0 it is 1 - smooth(0.5).
    return time < 0.8f ? smooth(std::min(time / 0.28f, 1.0f)) : 1 - smooth((time - 0.8f) / 0.4f);
}

// Turns +x to this yaw and pitch.
Mat3 facing(float yaw, float pitch) {
    const float c = std::cos(yaw), s = std::sin(yaw);
    const Vec3 ahead{std::cos(pitch) * c, std::sin(pitch), std::cos(pitch) * s}, side{-s, 0, c};
    // The axes are written as rows and then transposed into columns, so that +x goes to `ahead`,
    // +y to the upward axis and +z to `side`.
    return transposed({ahead, cross(side, ahead), side});
}

void shoulder_draw(ScenePass& pass, const MarineFigure& figure, Vec3 target) {
    const Game& game = pass.game;
    const auto kind = shoulder_kind(game);
    if (!kind || !figure.marine.alive) return;
    const auto number = rig_index_by_name(pass.rigs, SHOULDER_RIGS[size_t(*kind)]);
    const auto body = figure.rig.body_part;
    if (!number || !body) return;

    const float time = figure.marine.gear.shoulder_time, raise = shoulder_raise(time);
    const PartMatrix& trunk = figure.stance.pose[*body];
    const Vec3 seat = trunk * SHOULDER_SEAT;
    // The target is brought into the frame of the model first, because the seat and the trunk are
    // in it.
    const Vec3 way = marine_model_point(figure.stance, target) - seat;
    // The yaw of the trunk's own +x axis, read from the first column of its rotation. At rest the
    // weapon follows the trunk.
    const float rest = std::atan2(trunk.rotation.r2.x, trunk.rotation.r0.x);
    // The wrapped difference makes it turn the shorter way round. With `raise` at 0 it points
    // along the trunk and level; at 1 it points at the target, as far as the limit on the pitch
    // allows.
    const float yaw = rest + raise * angle_wrap(std::atan2(way.z, way.x) - rest);
    const float pitch = raise * clamp(std::atan2(way.y, length(ground(way))), -0.9f, 0.9f);

    const Rig& weapon = pass.rigs[*number].rig;
    const ActionRequest action{.action = time > 0 ? "fire" : "idle",
                               .phase = std::min(time / SHOULDER_FIRING_TIME, 1.0f)};
    const auto pose =
        rig_pose_evaluate(weapon, anim_layers_from_actions(weapon.clips, {&action, 1}), {});
    const std::vector<Bone> bones = bones_of(pose, {facing(yaw, pitch), seat});
    Inst& inst = pass.out.insts[figure_push(pass, figure, *number, bones, "shoulder")];
    inst.glow = time >= SHOULDER_FIRST_SHOT && time < 0.4f ? 1 : 0;
}

// --- The dead

// Falls backward from the pose in which it was seen alive last.
std::optional<Ragdoll> body_fall(const MarineDrawEntry& entry, uint8_t id, const NamedRig& named) {
    const MarineStance& stance = entry.stance;
    // A marine that has not been seen alive since its entry was made has no pose to fall from.
    // marine_draw then goes on and draws it as a figure.
    if (stance.pose.empty()) return {};
    std::vector<PartMatrix> pose = stance.pose;
    // Stances are in units of the model, the ragdoll in those of the world.
    for (PartMatrix& part : pose) part.translation *= MARINE_SCALE;
    // Pushes against the way it faces and slightly up: at a yaw of 0 the impulse is (-45, 20, 0).
    const RagdollHit push{
        .point = raised(stance.position, 28.2f),
        .impulse = {-45 * std::cos(stance.yaw), 20, -45 * std::sin(stance.yaw)}
    };
    const RagdollStart start{.rig_name = named.name,
                             .pose = pose,
                             .position = stance.position,
                             .yaw = stance.yaw,
                             .scale = MARINE_SCALE};
    return ragdoll_build(id, named.rig, start, entry.anim.velocity, push);
}

// Its matrices lie in the world already.
void fallen_push(ScenePass& pass, const Ragdoll& body, size_t rig, std::span<const Bone> bones,
                 std::string_view part) {
    // No place and no yaw here, or both would be applied a second time.
    const uint32_t inst = scene_push_instance(pass.out, bones, uint32_t(rig), {}, 0);
    const auto [centre, radius] = ragdoll_ball(body);
    scene_draw_rig(pass, rig, inst, stable_hash(body.owner, part, body.step_count), centre, radius);
}

void fallen_draw(ScenePass& pass, const Player& marine, size_t number, MarineDrawEntry& entry) {
    const Rig& rig = pass.rigs[number].rig;
    Ragdoll& body = *entry.fallen;
    // In longer steps joints bend beyond their limits.
    for (float left = pass.seconds; left > TICK / 2; left -= TICK) {
        // The loop takes the number of ticks nearest to the frame's length: a frame of 2.4 ticks
        // makes two steps, one of 2.6 makes three.
        ragdoll_step(body, TICK, pass.game.level);
    }
    std::vector<PartMatrix> parts = ragdoll_bone_matrices(body, 1);
    // Only the rotations are scaled: the places were scaled in body_fall before the ragdoll was
    // built. The weapon gets its scale from here too, through the matrix of the hand.
    for (auto& [turn, place] : parts)
        turn = {turn.r0 * MARINE_SCALE, turn.r1 * MARINE_SCALE, turn.r2 * MARINE_SCALE};
    fallen_push(pass, body, number, bones_of(parts), "doll");

    const auto weapon = rig_index_by_name(pass.rigs, WEAPON_LOOKS[marine.gear.weapon].rig);
    const auto mount = rig_weapon_mount(rig);
    if (!weapon || !mount) return;
    const Rig& held = pass.rigs[*weapon].rig;
    const PartMatrix hand = parts[mount->part] * mount->seat;
    std::vector<Bone> bones = bones_of(rig_pose_evaluate(held, {}, {}), hand);
    hands_hide(held, bones);
    fallen_push(pass, body, *weapon, bones, "doll gunhead");
}

void marine_draw(ScenePass& pass, const Player& marine, size_t number) {
    const Level& level = pass.game.level;
    const Rig& rig = pass.rigs[number].rig;
    MarineDrawEntry& entry = pass.cache.marines[marine.id];
    // Saves the entry from being erased at the end of scene_marines.
    entry.seen = true;
    // A marine that lives again loses its ragdoll, so its next death starts a new one.
    if (marine.alive)
        entry.fallen.reset();
    else if (!entry.fallen)
        entry.fallen = body_fall(entry, marine.id, pass.rigs[number]);
    // The fallen add no label anchor and no aim ray.
    if (entry.fallen) return fallen_draw(pass, marine, number, entry);
    marine_anim_update(entry.anim, marine, rig, level_floor_at(level, ground(marine.pos)),
                       pass.seconds);

    const auto weapon = rig_index_by_name(pass.rigs, WEAPON_LOOKS[marine.gear.weapon].rig);
    const Vec3 target = marine_target(level, marine);
    const Vec3 muzzle = weapon ? muzzle_of(pass.rigs[*weapon].rig) : DEFAULT_MUZZLE;
    // The stance is made from entry.anim, so the update above has to come first.
    const MarineFigure figure{marine, rig, marine_stance(entry.anim, marine, rig, target, muzzle),
                              truncate_to<uint32_t>(pass.game.clock * 30)};
    const uint32_t body = figure_push(pass, figure, number, bones_of(figure.stance.pose), "body");
    if (rig.head_part) {
        const Vec3 head = figure.stance.pose[*rig.head_part] * rig.part_centres[*rig.head_part];
        pass.result.label_anchors.push_back({marine.id, inst_point(pass.out.insts[body], head)});
    }
    if (weapon) weapon_draw(pass, figure, *weapon);
    shoulder_draw(pass, figure, target);
    // Kept only from the living, so that body_fall starts from the last pose before death.
    if (marine.alive) entry.stance = figure.stance;
}

}  // namespace

void scene_marines(ScenePass& pass) {
    // Marks are cleared before drawing and the unmarked erased after it. A marine out of sight for
    // one pass thus loses its animation and its ragdoll.
    for (auto& [id, entry] : pass.cache.marines) entry.seen = false;
    const auto& marines = pass.game.players;
    for (size_t i = 0; i < marines.size(); ++i) {
        const auto rig = marine_rig(pass, marines[i]);
        if (rig && marine_is_seen(pass.game, i, pass.view.eye)) marine_draw(pass, marines[i], *rig);
    }
    std::erase_if(pass.cache.marines, [](const auto& entry) { return !entry.second.seen; });
}
