/*
 * Builds the bodies of coils and serpents, sets them into the level, and tells drawing, aiming and
 * hit tests what their segments are doing. A new body gets its links from the rig texts and is
 * then seated, a serpent deep under the floor and a coil along it. Later calls only read the
 * body's state: vent bits, timers and clock choose the clips, and the same bits and timers decide
 * which weak points are open. snake_target_points builds on serpent_segment_points, so a change to
 * when a vent counts as open reaches both.
 */
#include "enemies/snakes.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "levels/world.h"
#include "rigs/snake.h"

namespace {

float seconds_of(const Rig& rig, std::string_view clip) {
    const auto found = std::ranges::find(rig.clips, clip, &RigClip::name);
    // A missing clip counts as 1 second and a very short one as 0.05, so callers can divide by the
    // result.
    return found == rig.clips.end() ? 1 : std::max(clip_length(*found), 0.05f);
}

// None once a vent has been shut for a while.
std::optional<ActionRequest> vent_action(const Machine& machine, size_t vent, const Rig& rig) {
    const float time = machine.body->vent_change_time[vent];
    // Checked first, because a broken vent stays fully open for good even though its open bit is
    // cleared.
    if (machine.parts.broken_zones >> vent & 1)
        return ActionRequest{.action = "vent_open", .phase = 1};
    if (machine.body->vents_open >> vent & 1)
        return ActionRequest{.action = "vent_open",
                             .phase = clamp(time / seconds_of(rig, "vent_open"), 0, 1)};
    const float closing = seconds_of(rig, "vent_close");
    // Returning nothing here lets the segment go back to the idle clip.
    if (time >= closing) return {};
    return ActionRequest{.action = "vent_close", .phase = clamp(time / closing, 0, 1)};
}

// The text of a link begins with its length: "# joint 6.5".
float link_length(std::string_view name, float without) {
    constexpr std::string_view WORDS = "# joint ";
    const std::string_view text = rig_text_by_name(name);
    const std::string_view line = text.substr(0, text.find('\n'));
    // A text without that first line, or with no readable number in it, gives the fallback length.
    if (!line.starts_with(WORDS)) return without;
    return text_number<float>(text_trim(line.substr(WORDS.size()))).value_or(without);
}

}  // namespace

std::unique_ptr<ChainBody> serpent_body_new(MachineKind kind) {
    if (kind != MachineKind::coil && kind != MachineKind::serpent) return {};
    auto body = std::make_unique<ChainBody>();
    body->kind = kind;
    // The kinds and the link lengths come from separate lists but are indexed by the same segment,
    // so both have to have the same count and order.
    body->segment_kinds = coil_segment_kinds(kind);
    body->spine = coil_joint_setup(kind);
    return body;
}

Spine coil_joint_setup(MachineKind kind) {
    const bool serpent = kind == MachineKind::serpent;
    std::vector<float> lengths;
    // Lengths are read from the parts of the common rank, so they are the same for all ranks.
    for (const std::string_view link : body_segment_part_names(MachineRank::common, kind))
        lengths.push_back(link_length(link, serpent ? 80 : 6.5f));
    return serpent_chain_new(std::move(lengths), serpent ? 60 : 4.5f, serpent ? 12 : 1.5f);
}

void machine_seat_serpent_body(Machine& machine, const Level& level) {
    if (!machine.body) return;
    ChainBody& body = *machine.body;
    body.head_heading = machine.yaw;
    const Vec3 ahead = view_direction(machine.yaw, 0);
    const float floor = level_floor_at(level, ground(machine.pos));
    if (body.kind == MachineKind::serpent) {
        body.head_point = at_height(machine.pos, floor - SERPENT_DEPTH);
        spine_lay_straight(body.spine, body.head_point, ahead);
        // A serpent starts closed and holding, and returns before the steps that would lift its
        // joints to the floor.
        machine.closed = true;
        return machine_enter_state(machine, MachineState::hold, 1);
    }
    const auto on_floor = [&](Vec3& point) {
        // Raised by the thickness, so that the body lies on the floor instead of half in it.
        point.y = level_floor_at(level, ground(point)) + body.spine.thickness;
    };
    body.head_point = machine.pos;
    on_floor(body.head_point);
    spine_lay_straight(body.spine, body.head_point, ahead);
    std::ranges::for_each(body.spine.joints, on_floor);
    std::ranges::for_each(body.spine.trail, on_floor);
    // The earlier and smoothed positions start equal to the joints, and only after these are on
    // the floor; otherwise the first update would see the body jump.
    body.spine.prev_joints = body.spine.soft_pos = body.spine.joints;
}

std::vector<ActionRequest> serpent_segment_actions(const Machine& machine, size_t segment,
                                                   const Rig& rig) {
    if (!machine.body) return {};
    const ChainBody& body = *machine.body;
    const SegmentKind kind = body.segment_kinds[segment];
    if (kind == SegmentKind::head) {
        const auto requests = machine_action_requests(machine);
        return {requests.begin(), requests.end()};
    }
    if (kind == SegmentKind::vent) {
        // The reverse of vent_segment: segment 11 gives (11 - 3) / 4 = vent 2.
        const size_t vent = segment >= 3 && (segment - 3) % 4 == 0 ? (segment - 3) / 4 : 0;
        if (const auto action = vent_action(machine, vent, rig)) return {*action};
    }
    // Each link runs a little behind the one before it, so a wave travels down the body.
    const float rounds = (body.body_clock - 0.09f * float(segment)) / seconds_of(rig, "idle");
    return {
        {.action = "idle", .phase = clamp(remainder_of(rounds, 1.0f), 0, 1)}
    };
}

std::vector<WeakPoint> serpent_segment_points(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    if (!machine.body || machine.body->kind != MachineKind::serpent) return {};
    const ChainBody& body = *machine.body;
    const auto frames = spine_frames_from_points(body.spine.joints, {});
    std::vector<WeakPoint> points;
    for (uint8_t vent = 0; vent < SERPENT_VENTS; ++vent) {
        // The shift binds tighter than &, so this keeps the bit of one vent, and only if it is
        // open and not broken.
        const bool open = body.vents_open & ~machine.parts.broken_zones & 1 << vent;
        // A vent still moving is no weak point yet; it has to have been open for VENT_MOVE_TIME.
        if (open && body.vent_change_time[vent] >= VENT_MOVE_TIME)
            points.push_back({vent, segment_point(frames[vent_segment(vent)], VENT_PLACE), 20});
    }
    // Leaves vent at its default of 255, by which the hit code finds the mouth.
    if (body.mouth_time >= MOUTH_OPEN_TIME)
        points.push_back({.point = segment_point(frames[0], MOUTH_PLACE), .radius = 30});
    return points;
}

std::vector<TargetPoint> snake_target_points(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    // Empty for machines that cannot be hit, and for a serpent also while its vents and mouth are
    // shut.
    if (!machine.body || !machine_can_be_hit(machine)) return {};
    const Spine& spine = machine.body->spine;
    if (machine.body->kind == MachineKind::coil) {
        SegmentFrame head = spine_frames_from_points(spine.joints, {})[0];
        head.roll = 0;
        const Vec3 eye = segment_point(head, COIL_EYE_PLACE);
        return {
            {eye, 4, spine_point_velocity(spine, 0, COIL_EYE_PLACE, eye)}
        };
    }
    std::vector<TargetPoint> targets;
    for (const auto [vent, point, radius] : serpent_segment_points(game, index)) {
        // The mouth's 255 must not reach vent_segment, so it is mapped to the head, segment 0.
        const bool mouth = vent >= SERPENT_VENTS;
        const size_t segment = mouth ? 0 : vent_segment(vent);
        const Vec3 place = mouth ? MOUTH_PLACE : VENT_PLACE;
        targets.push_back({point, radius, spine_point_velocity(spine, segment, place, point)});
    }
    return targets;
}

bool bot_view_blocked(const Game& game, const Player& marine, float distance) {
    const Vec3 eye = marine.pos;
    const Vec3 ahead = view_direction(marine.yaw, marine.pitch);
    // Marches 10 past the distance, but only something nearer than the distance blocks the view.
    if (world_ray_march(game.level, eye, ahead, distance + 10).distance < distance) return true;
    // The squared ground length of the view, used to turn ground distances into distances along
    // it. Looking up 60 degrees it is 0.25, so a prop 100 away gives 50 / 0.25 = 200. The minimum
    // avoids dividing by zero when looking straight up or down.
    const float steepness = std::max(dot(ground(ahead), ground(ahead)), 0.0001f);
    return std::ranges::any_of(game.level.props, [&](const Prop& prop) {
        const Vec2 way = prop.pos - ground(eye);
        const float along = dot(way, ground(ahead)) / steepness;
        // Props are tested only from above, as if they had no top, and with 16 added to their
        // radius.
        return prop.standing && along > 0 && along < distance &&
               length(way - ground(ahead) * along) < prop.radius + 16;
    });
}
