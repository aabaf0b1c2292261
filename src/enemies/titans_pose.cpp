/*
 * Works out where the parts of each titan are from its kind, phase, times and number of splits. A
 * phase is mapped to a clip and a time, the phase before it is faded out beneath, the flinch from
 * a hit is laid over both, and the blend becomes part matrices. titan_rigs_pose stores these by
 * titan index in game.titan, together with the columns that the low boxes make. The foot functions
 * run the same steps on a changed copy, so they can ask about other moments without touching the
 * titan.
 */
#include <algorithm>

#include "base/numbers.h"
#include "enemies/titan_fight.h"

// How titans stand, from nothing but their records: everybody sees the same pose.

namespace {

using enum TitanPhase;

constexpr float CROSS_FADE = 0.45f;
constexpr float LOW = 70;  // what hangs lower stands in the way of marines

// A clip and its time; without the clip the titan is idle.
struct PhaseClip {
    std::optional<size_t> clip{};
    float time = 0;
};

// For the kinds other than THE HERALD. Charge, fire and recover are stretches of one beam clip,
// from 0, 1.5 and 3.5 seconds on: 0.2 seconds into recover shows the clip at 3.7.
PhaseClip phase_clip(const Titan& titan, const TitanRig& form, TitanPhase phase, float time) {
    switch (phase) {
        case idle:
            if (titan.kind == TitanKind::bastion && titan.awake) return {form.shift_clip, time};
            return {{}, time};
        case walk:
            // The walk has its own clock, advanced by titan_move_step with the pace, so the feet
            // keep up with the ground covered.
            return {form.walk_clip, titan.walk_time};
        case charge:
            return {form.beam_clip, time};
        case fire:
            return {form.beam_clip, time + 1.5f};
        case recover:
            return {form.beam_clip, time + 3.5f};
        case open:
            return {form.open_clip, time};
        case salvo:
            if (form.fire_clip) return {form.fire_clip, time};
            // Without a clip for firing it holds the last moment of opening.
            return {form.open_clip, form.open_len};
        case close:
            return {form.close_clip, time};
        case dead:
            // Held at the end of the clip, so that a dead titan stays down.
            return {form.die_clip, std::min(time, form.die_len)};
        case split:
        case shockwave:
        case slam:
        case barrage:
            return {{}, time};
    }
    return {};
}

// Only its first form has a clip for the beam. That runs slower while it charges and fires.
PhaseClip herald_beam_clip(const TitanRig& form, TitanPhase phase, float time) {
    const float shot = form.beam_shot_time;
    // Charge takes 1.5 seconds to bring the clip to the shot. Fire goes on at half speed for at
    // most one second of the clip, which takes 2 seconds, and recover starts from there, so the
    // three join without a jump.
    if (phase == charge) return {form.beam_clip, time / 1.5f * shot};
    if (phase == fire) return {form.beam_clip, std::min(0.5f * time, 1.0f) + shot};
    return {form.beam_clip, time + shot + 1};
}

PhaseClip herald_phase_clip(const Titan& titan, const TitanRig& form, TitanPhase phase,
                            float time) {
    switch (phase) {
        case walk:
            return {form.walk_clip, titan.walk_time};
        case charge:
        case fire:
        case recover:
            // After the first split, or without a beam clip, these phases show the resting clip
            // instead.
            if (titan.splits == 0 && form.beam_clip) return herald_beam_clip(form, phase, time);
            return {{}, time};
        case dead:
            return {form.die_clip, std::min(time, form.die_len)};
        case split:
            // herald_splits raises the count before it enters the phase, so the first split
            // arrives here as 1 and takes clip 0.
            return {form.stage_clips[titan.splits < 2 ? 0 : 1], time};
        case shockwave:
            return {form.sweep_clip, time};
        case slam:
            return {form.slam_clip, time};
        case barrage:
            return {form.salvo_clip, time};
        case idle:
        case open:
        case salvo:
        case close:
            return {{}, time};
    }
    return {};
}

std::optional<size_t> rest_clip(const Titan& titan, const TitanRig& form) {
    if (titan.kind != TitanKind::herald) return form.idle_clip;
    // Each form may have a resting clip of its own; one without it shares the common one.
    const auto own = form.form_idle_clips[std::min<size_t>(titan.splits, 2)];
    return own ? own : form.idle_clip;
}

// How far the phase before this one had come when it ended.
float ended_at(const Titan& titan, const TitanRig& form) {
    constexpr float LONG_OVER = 60;
    // The split is given a fixed late time and does not ask for its length.
    if (titan.prev_phase == split) return LONG_OVER;
    const float length = titan_phase_length(form, titan.prev_phase);
    // A phase without a set length goes on with the time of the present one, so its clip keeps
    // moving while it fades.
    return length > 0 ? length : titan.phase_time;
}

// The beam clip runs on from charge through fire to recover.
bool runs_on(TitanPhase before, TitanPhase now) {
    // Fading here would mix the clip with itself at another moment. Equal phases count too, which
    // titan_foot_points_at uses to turn fading off.
    return before == now || (before == charge && now == fire) || (before == fire && now == recover);
}

std::optional<ClipLayer> titan_phase_layer(const Titan& titan, const TitanRig& form,
                                           TitanPhase phase, float time) {
    const bool herald = titan.kind == TitanKind::herald;
    const PhaseClip shown =
        herald ? herald_phase_clip(titan, form, phase, time) : phase_clip(titan, form, phase, time);
    const auto clip = shown.clip ? shown.clip : rest_clip(titan, form);
    // No clip for the phase and none for rest: the titan gets no layer, and the blend goes on
    // without it.
    if (!clip) return {};
    return ClipLayer{*clip, shown.time, 1};
}

std::vector<ClipLayer> phase_layers(const Titan& titan, const TitanRig& form) {
    // The old phase goes in first at full weight and the new one over it. At 0.15 seconds the new
    // one has a third of the weight, and from 0.45 on it stands alone.
    const bool fades = titan.phase_time < CROSS_FADE && !runs_on(titan.prev_phase, titan.phase);
    std::vector<ClipLayer> layers;
    if (fades) {
        const float time = ended_at(titan, form);
        if (const auto layer = titan_phase_layer(titan, form, titan.prev_phase, time))
            layers.push_back(*layer);
    }
    if (auto layer = titan_phase_layer(titan, form, titan.phase, titan.phase_time)) {
        if (fades) layer->weight = titan.phase_time / CROSS_FADE;
        layers.push_back(*layer);
    }
    return layers;
}

// Only the parts that flinch move, whatever the others are doing.
void hurt_blend(const Titan& titan, const TitanRig& form, const Rig& rig,
                std::span<LocalTransform> locals) {
    // Ends the flinch when its clip is over. It also keeps the division below from a zero length.
    if (!titan.alive || !form.hurt_clip || titan.since_hurt >= form.hurt_len) return;
    std::vector<uint8_t> flinches(rig.parts.size());
    // THE HERALD flinches with one part in its first and last form. Between the splits, and for
    // other kinds, the parts that have tracks in the clip do.
    if (titan.kind == TitanKind::herald && form.shock_part && titan.splits != 1)
        flinches[*form.shock_part] = 1;
    else
        for (const RigTrack& track : rig.clips[*form.hurt_clip].tracks) flinches[track.part] = 1;
    const float gone = titan.since_hurt / form.hurt_len;
    // Starts at 0.65 and fades slowly at first: halfway through it is 0.65 * 0.75, about 0.49.
    const ClipLayer layer{*form.hurt_clip, titan.since_hurt, 0.65f * (1 - gone * gone)};
    rig_blend_layers(rig, locals, std::span(&layer, 1), flinches);
}

// Stands for a box with its lower corners near the floor.
std::optional<TitanColumn> column_of(const Titan& titan, const TitanHitBox& box,
                                     const PartMatrix& part) {
    Vec2 low{INFINITY, INFINITY}, high{-INFINITY, -INFINITY};
    TitanColumn column{.bottom = INFINITY, .top = -INFINITY};
    // The three bits of the number choose the low or high side on each axis: corner 5 is high x,
    // low y, high z.
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 at = titan_world_point(titan, part * Vec3{corner & 1 ? box.max.x : box.min.x,
                                                             corner & 2 ? box.max.y : box.min.y,
                                                             corner & 4 ? box.max.z : box.min.z});
        column.top = std::max(column.top, at.y);
        // High corners count for the top but not for the footprint, so a box leaning out overhead
        // does not widen the column at the floor.
        if (at.y >= titan.pos.y + LOW) continue;
        column.bottom = std::min(column.bottom, at.y);
        low = {std::min(low.x, at.x), std::min(low.z, at.z)};
        high = {std::max(high.x, at.x), std::max(high.z, at.z)};
    }
    // No corner was low enough, so marines can pass beneath this box.
    if (column.bottom == INFINITY) return {};
    column.pos = (low + high) * 0.5f;
    // Half the mean of both sides: a footprint of 40 by 60 gives 25. The floor of 5 keeps thin
    // boxes from vanishing.
    column.radius = std::max((high.x - low.x + high.z - low.z) / 4, 5.0f);
    return column;
}

}  // namespace

std::vector<PartMatrix> titan_pose_clips(const Titan& titan, const TitanRig& form, const Rig& rig) {
    std::vector<LocalTransform> locals(rig.parts.size());
    rig_blend_layers(rig, locals, phase_layers(titan, form));
    // Must follow the phase layers, because it blends over what they left in the locals.
    hurt_blend(titan, form, rig, locals);
    return rig_part_matrices(rig, locals, {});
}

void titan_rigs_pose(Game& game) {
    TitanFight& fight = game.titan;
    fight.poses.resize(fight.list.size());
    fight.columns.resize(fight.list.size());
    for (size_t i = 0; i < fight.list.size(); ++i) {
        // Cleared before the rig is looked up, so a titan without one has an empty pose and not an
        // old one. The ray tests take an empty pose as none.
        fight.poses[i].clear();
        fight.columns[i].clear();
        const Titan& titan = fight.list[i];
        const TitanForm form = titan_form(game, titan);
        if (!form.rig) continue;
        fight.poses[i] = titan_pose_clips(titan, *form.form, *form.rig);
        // The part number of a box goes straight into the pose, so the boxes and the rig must
        // belong together.
        for (const TitanHitBox& box : form.form->hit_boxes)
            if (const auto column = column_of(titan, box, fight.poses[i][box.part]))
                fight.columns[i].push_back(*column);
    }
}

std::vector<Vec3> titan_foot_points_at(const Titan& titan, const TitanRig& form, const Rig& rig,
                                       float time) {
    Titan then = titan;
    then.route.clear();
    // The time asked for goes to the clock that the phase reads: the walk clock, wrapped to the
    // clip, or the phase time, not below zero.
    if (titan.phase == walk)
        then.walk_time = remainder_of(time, std::max(form.walk_len, 0.1f));
    else
        then.phase_time = std::max(time, 0.0f);
    then.prev_phase = then.phase;
    // Puts the last hit far back, so that a flinch does not shift the feet.
    then.since_hurt = 99;
    return titan_part_world_points(then, form.foot_parts, titan_pose_clips(then, form, rig),
                                   rig.part_centres);
}

Vec3 titan_falling_foot_point(const Titan& titan, const TitanRig& form, const Rig& rig,
                              float time) {
    const std::vector<Vec3> now = titan_foot_points_at(titan, form, rig, time);
    // The foot that sank most in the last 0.2 seconds is the one coming down. If none sank, it is
    // the one that rose least; without feet the position of the titan is returned.
    const std::vector<Vec3> before = titan_foot_points_at(titan, form, rig, time - 0.2f);
    Vec3 falling = titan.pos;
    float farthest = -INFINITY;
    for (size_t i = 0; i < now.size(); ++i) {
        const float drop = before[i].y - now[i].y;
        if (drop < farthest) continue;
        farthest = drop;
        falling = now[i];
    }
    return falling;
}
