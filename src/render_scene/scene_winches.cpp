#include <algorithm>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr RopeStyle CHAIN{.link = 5, .thickness = 2.7f, .colour = 0x544A42, .chain = true};
constexpr size_t LEAST_LINKS = 3;
constexpr size_t MOST_LINKS = 140;
constexpr float SHORTEST = 4;  // nearer to its winch the hook is as good as in

constexpr Vec3 HOOK_EYE{20, 11, 12};  // of the rig, where the chain holds it
constexpr float HOOK_SCALE = 1.35f;

// Lays the shank of the rig's hook along x.
constexpr Mat3 HOOK_STRAIGHT{
    {0.7272117f,   -0.61281544f, -0.30922565f},
    {0.68368256f,  0.6065121f,   0.40585867f },
    {-0.06116736f, -0.50655735f, 0.86003387f }
};

// The chain of a lasher that has thrown its hook.
struct Line {
    Vec3 end{};
    float gap = 5;   // left free before the end
    float sag = 0;   // share of its length
    float wave = 0;  // units to either side
    float spin = 0;  // radians, of the hook
    bool has_hook = true;
    bool lies = false;  // on the floor
};

// Where the hook flies: between two ticks its lasher knows only of the last one.
Vec3 flying_hook(const Game& game, const Machine& machine) {
    const auto hook = std::ranges::find_if(game.projectiles, [&](const Projectile& shot) {
        return shot.type == ProjectileType::hook && shot.target_id == machine.id;
    });
    return hook == game.projectiles.end() ? machine.attack.aim_point : hook->pos;
}

// It holds a marine at the belt. The one who looks sees it run out of the picture below.
std::optional<Line> line_to_marine(const ScenePass& pass, uint8_t id) {
    const auto marine = std::ranges::find(pass.game.players, id, &Player::id);
    if (marine == pass.game.players.end()) return {};
    if (id != pass.game.local_id || !pass.view.own_eyes)
        return Line{.end = raised(marine->pos, -20), .gap = 10};
    const Vec2 ahead = ground(unit_vector(at_height(pass.view.forward, 0)));
    return Line{.end = pass.view.eye + at_height(ahead * 30, -30), .gap = 10, .has_hook = false};
}

std::optional<Line> line_of(const ScenePass& pass, const Machine& machine) {
    switch (machine.attack.lash_state) {
        case LashState::idle:
            break;
        case LashState::thrown:
            return Line{.end = flying_hook(pass.game, machine),
                        .sag = 0.035f,
                        .wave = 2.2f,
                        .spin = 9 * pass.game.clock};
        case LashState::caught:
            return line_to_marine(pass, machine.attack.held_marine);
        case LashState::reeling_in:
            return Line{.end = machine.attack.aim_point, .sag = 0.3f, .lies = true};
    }
    return {};
}

std::vector<Vec3> chain_points(const Game& game, const Line& line, Vec3 from, Vec3 to) {
    const Vec3 way = to - from;
    const float size = std::max(length(way), 1.0f);
    const Vec3 side = unit_vector({-way.z, 0, way.x});
    const size_t links = clamp(ceil_to<size_t>(size / CHAIN.link), LEAST_LINKS, MOST_LINKS);
    std::vector<Vec3> points;
    for (size_t i = 0; i <= links; ++i) {
        const float share = float(i) / float(links), bow = 4 * share * (1 - share);
        const float swing = std::sin(9 * share - 30 * game.clock) * line.wave * bow;
        Vec3 point = from + way * share + side * swing - Vec3{0, line.sag * size * bow, 0};
        if (line.lies)
            point.y = std::max(point.y, level_floor_at(game.level, ground(point)) + 1.2f);
        points.push_back(point);
    }
    return points;
}

// Turned about its own way.
Mat3 hook_turn(Vec3 along, float spin) {
    const Vec3 other = std::abs(along.y) < 0.95f ? Vec3{0, 1, 0} : Vec3{1, 0, 0};
    const Vec3 side = unit_vector(cross(along, other)), up = cross(side, along);
    const float c = std::cos(spin), s = std::sin(spin);
    return transposed({along, up * c + side * s, side * c - up * s}) * HOOK_STRAIGHT;
}

// Hook and flukes of the lasher's own rig, its other parts as points.
void hook_draw(ScenePass& pass, const WinchPoint& winch, const Line& line, Vec3 eye, Vec3 along) {
    const Rig& rig = pass.rigs[winch.rig].rig;
    const auto hook = rig_part(rig, "hook"), flukes = rig_part(rig, "fold");
    if (!hook || !flukes) return;
    const Mat3 turn = hook_turn(along, line.spin);
    const Mat3 larger{turn.r0 * HOOK_SCALE, turn.r1 * HOOK_SCALE, turn.r2 * HOOK_SCALE};
    const Bone bone = bone_of({larger, eye - larger * HOOK_EYE});
    std::vector<Bone> bones(rig.parts.size(), bone);
    for (size_t i = 0; i < bones.size(); ++i)
        if (i != *hook && i != *flukes)
            bones[i] = bone_collapse_at_point(bone, rig.part_centres[i]);

    const uint32_t inst = scene_push_instance(pass.out, bones, uint32_t(winch.rig), {}, 0);
    pass.out.insts[inst].mark = MACHINE_MARK;
    const uint64_t content = stable_hash(pass.game.machines[winch.machine].id,
                                         std::string_view("hook"), eye.x, eye.y, eye.z);
    scene_draw_rig(pass, winch.rig, inst, content, line.end, 14);
}

}  // namespace

void scene_winches(ScenePass& pass) {
    for (const WinchPoint& winch : pass.winches) {
        const auto line = line_of(pass, pass.game.machines[winch.machine]);
        if (!line) continue;
        const Vec3 way = line->end - winch.point;
        const float distance = length(way);
        if (distance < SHORTEST) continue;
        const Vec3 along = way * (1 / distance), end = line->end - along * line->gap;
        if (line->has_hook) hook_draw(pass, winch, *line, end, along);
        scene_draw_rope(pass, CHAIN, chain_points(pass.game, *line, winch.point, end),
                        MACHINE_MARK);
    }
}
