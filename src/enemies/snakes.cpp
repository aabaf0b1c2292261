#include "enemies/snakes.h"

#include <algorithm>

#include "base/numbers.h"
#include "enemies/enemies.h"

namespace {

float seconds_of(const Rig& rig, std::string_view clip) {
    const auto found = std::ranges::find(rig.clips, clip, &RigClip::name);
    return found == rig.clips.end() ? 1 : std::max(clip_length(*found), 0.05f);
}

// None once a vent has been shut for a while.
std::optional<ActionRequest> vent_action(const Machine& machine, size_t vent, const Rig& rig) {
    const float time = machine.body->vent_change_time[vent];
    if (machine.parts.broken_zones >> vent & 1)
        return ActionRequest{.action = "vent_open", .phase = 1};
    if (machine.body->vents_open >> vent & 1)
        return ActionRequest{.action = "vent_open",
                             .phase = clamp(time / seconds_of(rig, "vent_open"), 0, 1)};
    const float closing = seconds_of(rig, "vent_close");
    if (time >= closing) return {};
    return ActionRequest{.action = "vent_close", .phase = clamp(time / closing, 0, 1)};
}

}  // namespace

std::unique_ptr<ChainBody> serpent_body_new(MachineKind) {
    // not written yet
    return {};
}

Spine coil_joint_setup(MachineKind) {
    // not written yet
    return {};
}

void machine_seat_serpent_body(Machine&, const Level&) {
    // not written yet
}

MachineStepEvent chain_body_step(Game&, Machine&, Vec3, bool) {
    // not written yet
    return {};
}

void serpent_move(Machine&, const Level&, float) {
    // not written yet
}

void spine_update(ChainBody&, const Level&) {
    // not written yet
}

bool body_all_below_floor(const ChainBody&, const Level&) {
    // not written yet
    return {};
}

std::optional<uint8_t> serpent_pick_attack(const Machine&, float, float, const Level&) {
    // not written yet
    return {};
}

void snake_body_pieces_update(Machine&, const Level&, float) {
    // not written yet
}

void body_turn_toward(ChainBody&, float, float) {
    // not written yet
}

bool serpent_surface_ok(const Game&, const ChainBody&, Vec2, Vec2) {
    // not written yet
    return {};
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
        const size_t vent = segment >= 3 && (segment - 3) % 4 == 0 ? (segment - 3) / 4 : 0;
        if (const auto action = vent_action(machine, vent, rig)) return {*action};
    }
    // Each link runs a little behind the one before it, so a wave travels down the body.
    const float rounds = (body.body_clock - 0.09f * float(segment)) / seconds_of(rig, "idle");
    return {
        {.action = "idle", .phase = clamp(remainder_of(rounds, 1.0f), 0, 1)}
    };
}

std::vector<WeakPoint> serpent_segment_points(const Game&, size_t) {
    // not written yet
    return {};
}

std::vector<TargetPoint> snake_target_points(const Game&, size_t) {
    // not written yet
    return {};
}

bool bot_view_blocked(const Game&, const Player&, float) {
    // not written yet
    return {};
}
