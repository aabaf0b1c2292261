#include "enemies/titans.h"

#include <algorithm>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/kinds.h"
#include "enemies/titan_fight.h"
#include "rigs/anim.h"

namespace {

// Starts inside out, so that the first point added sets both ends. Left empty, its half extent is
// 0 but its centre is not a number, which is why callers sort out the empty case first.
struct Box {
    Vec3 min{INFINITY, INFINITY, INFINITY};
    Vec3 max{-INFINITY, -INFINITY, -INFINITY};

    Vec3 centre() const { return (min + max) * 0.5f; }
    // Half of the longest side, so a box of 10 by 40 by 20 gives 20.
    float half_extent() const {
        const Vec3 size = max - min;
        return 0.5f * std::max({size.x, size.y, size.z, 0.0f});
    }
};

void box_add(Box& box, Vec3 point) {
    box.min = {std::min(box.min.x, point.x), std::min(box.min.y, point.y),
               std::min(box.min.z, point.z)};
    box.max = {std::max(box.max.x, point.x), std::max(box.max.y, point.y),
               std::max(box.max.z, point.z)};
}

Box box_of(std::span<const Triangle> triangles) {
    Box box;
    for (const Triangle& triangle : triangles)
        for (const Vec3 corner : triangle.corners) box_add(box, corner);
    return box;
}

// --- Boxes for rays

size_t part_of_vertex(const Rig& rig, size_t vertex) {
    // A vertex beyond the list of bindings counts to part 0.
    return vertex < rig.bindings.size() ? rig.bindings[vertex].a : 0;
}

// A face between two parts belongs to the one that has two of its corners.
std::vector<std::vector<Triangle>> triangles_by_part(const Rig& rig) {
    std::vector<std::vector<Triangle>> parts(rig.parts.size());
    for (const RigFace& face : rig.faces) {
        const auto part_of = [&](size_t corner) {
            return part_of_vertex(rig, face.vertex[corner]);
        };
        // If corners 1 and 2 agree, theirs is the part; otherwise corner 0 must be in any pair
        // there is. Parts 4, 7, 7 give 7, and 4, 7, 4 give 4. With three different parts corner 0
        // decides.
        const size_t part = part_of(part_of(1) == part_of(2) ? 1 : 0);
        if (part >= parts.size()) continue;
        const auto place = [&](size_t corner) { return rig.positions[face.vertex[corner]]; };
        parts[part].push_back({place(0), place(1), place(2)});
    }
    return parts;
}

// Long parts are cut across, so that few triangles have to be tested.
void part_boxes_add(std::vector<TitanHitBox>& boxes, size_t part,
                    std::span<const Triangle> triangles) {
    if (triangles.empty()) return;
    const Box whole = box_of(triangles);
    const Vec3 size = whole.max - whole.min;
    // The longest side, as a pointer to the member, so the code below is the same for each axis.
    // On a tie z goes before y, and y before x.
    const auto axis = size.z >= std::max(size.x, size.y) ? &Vec3::z
                      : size.y >= size.x                 ? &Vec3::y
                                                         : &Vec3::x;
    // The larger of the two other sides, but at least 1, so that a part as thin as a line does not
    // divide by 0.
    float thickness = 1;
    for (const auto other : {&Vec3::x, &Vec3::y, &Vec3::z})
        if (other != axis) thickness = std::max(thickness, size.*other);
    const float length = size.*axis;
    // A piece is about one and a half times as long as it is thick. A part 100 long and 20 thick
    // gives 100 / 30, rounded up to 4 pieces. The lower bound keeps one piece for a part without
    // length, the upper one limits the number of boxes.
    const size_t pieces = clamp(ceil_to<size_t>(length / (1.5f * thickness)), 1, 8);

    std::vector<std::vector<Triangle>> cut(pieces);
    for (const Triangle& triangle : triangles) {
        const auto& [a, b, c] = triangle.corners;
        // The middle of a triangle decides its piece. Triangles stay whole, so the boxes of
        // neighbouring pieces may overlap.
        const float along = (a.*axis + b.*axis + c.*axis) / 3 - whole.min.*axis;
        const float share = along / std::max(length, 0.001f);
        // A triangle flat on the far end has a share of 1, which with 4 pieces would be index 4;
        // it is put into the last one, 3.
        cut[std::min(truncate_to<size_t>(share * float(pieces)), pieces - 1)].push_back(triangle);
    }
    for (std::vector<Triangle>& piece : cut) {
        if (piece.empty()) continue;
        // Has to be measured before the triangles are moved out of the piece below. The margin
        // gives flat pieces some thickness for a ray to meet.
        const Box box = box_of(piece);
        constexpr Vec3 MARGIN{0.5f, 0.5f, 0.5f};
        boxes.push_back({std::move(piece), part, box.min - MARGIN, box.max + MARGIN});
    }
}

// Around some parts; none when they have no faces.
std::optional<Box> box_of_parts(const TitanRig& form, std::span<const size_t> parts) {
    // Reads the finished hit boxes, not the rig, so these must be there first. Their margin of 0.5
    // is part of the result.
    std::optional<Box> box;
    for (const TitanHitBox& hit_box : form.hit_boxes) {
        if (!list_has(parts, hit_box.part)) continue;
        if (!box) box.emplace();
        box_add(*box, hit_box.min);
        box_add(*box, hit_box.max);
    }
    return box;
}

// --- What shots are aimed at, and what it stands on

void core_find(TitanRig& form, const Rig& rig) {
    const auto core = rig_part(rig, "core");
    // Part 0 stands in for a missing core, so this index alone does not tell whether there is one.
    form.core_part = core.value_or(0);
    for (const std::string_view name : {"core", "pulse"})
        if (const auto part = rig_part(rig, name)) form.core_parts.push_back(*part);

    const Vec3 middle = form.core_part < rig.part_centres.size() ? rig.part_centres[form.core_part]
                                                                 : Vec3{0, 0.5f * rig.height, 0};
    constexpr Vec3 HALF{10, 10, 10};
    // Without faces of core or pulse it becomes a cube with sides of 20 around the middle, and so
    // a radius of 10.
    const Box box = box_of_parts(form, form.core_parts).value_or(Box{middle - HALF, middle + HALF});
    form.core_centre = box.centre();
    form.core_radius = box.half_extent();

    // It looks where most of its dish looks.
    Vec3 sum{};
    // The cross product of two edges is as long as twice the triangle's area, so large faces weigh
    // more than small ones. Faces that look in opposite ways cancel out; if hardly anything
    // remains, the core looks along x, the way the rig faces at yaw 0.
    for (const TitanHitBox& hit_box : form.hit_boxes)
        if (hit_box.part == form.core_part && !form.core_parts.empty())
            for (const auto& [corners] : hit_box.triangles)
                sum += cross(corners[1] - corners[0], corners[2] - corners[0]);
    form.core_normal = dot(sum, sum) > 1 ? unit_vector(sum) : Vec3{1, 0, 0};
}

// Falls back in steps: the box of the emitter's faces, else the centre of that part with a radius
// of 12, else the core's centre with the same radius. Needs core_find to have run.
void emitter_find(TitanRig& form, const Rig& rig) {
    form.emitter_part = rig_part(rig, "emitter");
    form.emitter_centre = form.core_centre;
    form.emitter_radius = 12;
    if (!form.emitter_part) return;
    if (const auto box = box_of_parts(form, std::span(&*form.emitter_part, 1))) {
        form.emitter_centre = box->centre();
        form.emitter_radius = box->half_extent();
    } else if (*form.emitter_part < rig.part_centres.size()) {
        form.emitter_centre = rig.part_centres[*form.emitter_part];
    }
}

// --- Clips

std::optional<size_t> clip_named(const Rig& rig, std::string_view name,
                                 std::string_view otherwise = {}) {
    // The first name is looked for in the whole list before the second gets its turn, so "idle"
    // wins over "idle1" wherever they stand.
    for (const std::string_view wanted : {name, otherwise}) {
        const auto found = std::ranges::find(rig.clips, wanted, &RigClip::name);
        if (found != rig.clips.end()) return size_t(found - rig.clips.begin());
    }
    return {};
}

// A clip that the rig lacks stays empty here; clips_time and events_find then put in their own
// numbers for it.
void clips_find(TitanRig& form, const Rig& rig) {
    form.idle_clip = clip_named(rig, "idle", "idle1");
    form.walk_clip = clip_named(rig, "walk", "walk3");
    form.beam_clip = clip_named(rig, "beam", "beam1");
    form.hurt_clip = clip_named(rig, "hurt");
    form.die_clip = clip_named(rig, "die");
    form.open_clip = clip_named(rig, "open");
    form.fire_clip = clip_named(rig, "fire");
    form.close_clip = clip_named(rig, "close");
    form.shift_clip = clip_named(rig, "shift");
    form.form_idle_clips = {clip_named(rig, "idle1"), clip_named(rig, "idle2"),
                            clip_named(rig, "idle3")};
    form.stage_clips = {clip_named(rig, "split"), clip_named(rig, "rise")};
    form.sweep_clip = clip_named(rig, "sweep2");
    form.slam_clip = clip_named(rig, "slam3");
    form.salvo_clip = clip_named(rig, "salvo3");
}

void clips_time(TitanRig& form, const Rig& rig) {
    const auto length = [&](std::optional<size_t> clip, float without) {
        // An existing clip counts for at least 0.1 seconds, so no length is 0 for those who divide
        // by it or wait for its end.
        return clip ? std::max(clip_length(rig.clips[*clip]), 0.1f) : without;
    };
    form.walk_len = length(form.walk_clip, 3.6f);
    // A beam phase has a lower limit of its own: a clip of 2 seconds still gives 3.5.
    form.beam_len = std::max(length(form.beam_clip, 4), 3.5f);
    form.die_len = length(form.die_clip, 4);
    form.hurt_len = length(form.hurt_clip, 1);
    form.open_len = length(form.open_clip, 3);
    form.fire_len = length(form.fire_clip, 2.5f);
    form.close_len = length(form.close_clip, 1.5f);
    form.shift_len = length(form.shift_clip, 4);
    form.stage_lens = {length(form.stage_clips[0], 3), length(form.stage_clips[1], 3)};
    form.sweep_len = length(form.sweep_clip, 2.5f);
    form.slam_len = length(form.slam_clip, 2);
    form.salvo_len = length(form.salvo_clip, 2.5f);
    const float stride = form.walk_clip ? rig.clips[*form.walk_clip].stride : 0;
    // Without a stride in the clip it is guessed from the size: a rig 300 high gets 120.
    form.stride_length = stride > 0 ? stride : 0.4f * rig.height;
}

// The times of the clip's events of that name; the given ones without a clip.
std::vector<float> clip_event_times(const Rig& rig, std::optional<size_t> clip,
                                    std::vector<float> without, std::string_view event) {
    // `without` is for a missing clip alone. A clip that has no such event gives an empty list,
    // and callers must cope with that.
    if (!clip) return without;
    std::vector<float> times;
    for (const RigEvent& marked : rig.clips[*clip].events)
        if (marked.name == event) times.push_back(marked.time);
    return times;
}

void events_find(TitanRig& form, const Rig& rig) {
    const auto first = [&](std::optional<size_t> clip, std::string_view event, float without) {
        const std::vector<float> times = clip_event_times(rig, clip, {}, event);
        // The first in the order of the clip's list, which is not sorted here.
        return times.empty() ? without : times[0];
    };
    form.stage_event_times = {first(form.stage_clips[0], "open", 1.25f),
                              first(form.stage_clips[1], "rise", 1.5f)};
    form.beam_shot_time = first(form.beam_clip, "shot", 1);
    form.sweep_hit_time = first(form.sweep_clip, "hit", 1.33f);
    form.slam_hit_time = first(form.slam_clip, "hit", 1.1f);
    form.salvo_shot_time = first(form.salvo_clip, "shot", 1.25f);
    // Fractions of the lengths, so clips_time must have run: a fall of 4 seconds thuds at 3.2.
    form.die_thud_time = first(form.die_clip, "thud", 0.8f * form.die_len);
    form.open_event_time = first(form.open_clip, "open", 0.85f * form.open_len);
    form.walk_step_times = clip_event_times(rig, form.walk_clip, {}, "step");
    // Two steps in each cycle, at 0 and 1.8 for a walk of 3.6 seconds. The lists for shift and
    // fire may stay empty instead.
    if (form.walk_step_times.empty()) form.walk_step_times = {0, 0.5f * form.walk_len};
    form.shift_step_times = clip_event_times(rig, form.shift_clip, {}, "step");
    form.fire_shot_times = clip_event_times(rig, form.fire_clip, {}, "shot");
}

TitanRig titan_rig_new(const Rig& rig) {
    TitanRig form{.rig_height = rig.height, .rig_radius = rig.radius};
    const auto triangles = triangles_by_part(rig);
    // Comes first, as core_find and emitter_find measure these boxes.
    for (size_t part = 0; part < triangles.size(); ++part)
        part_boxes_add(form.hit_boxes, part, triangles[part]);
    core_find(form, rig);
    emitter_find(form, rig);
    form.shock_part = rig_part(rig, "shock");
    for (size_t part = 0; part < rig.parts.size(); ++part)
        if (rig.parts[part].name.starts_with("foot")) form.foot_parts.push_back(part);
    clips_find(form, rig);
    clips_time(form, rig);
    events_find(form, rig);
    return form;
}

}  // namespace

void titan_rigs_ensure(Game& game) {
    auto& rigs = game.titan.rigs;
    rigs.resize(std::max(rigs.size(), TITAN_KINDS));
    for (const Titan& titan : game.titan.list) {
        const auto kind = size_t(titan.kind);
        // Makes repeated calls cheap. A kind whose rig is not loaded yet stays empty and gets
        // another try at the next call.
        if (rigs[kind]) continue;
        if (const Rig* rig = rig_find_loaded(game.rigs, TITAN_STATS[kind].model))
            rigs[kind] = titan_rig_new(*rig);
    }
}

TitanForm titan_form(const Game& game, const Titan& titan) {
    const auto kind = size_t(titan.kind);
    const auto& rigs = game.titan.rigs;
    const Rig* const rig = rig_find_loaded(game.rigs, TITAN_STATS[kind].model);
    // Either both pointers are set or neither, so callers need to test just one.
    if (!rig || kind >= rigs.size() || !rigs[kind]) return {};
    return {&*rigs[kind], rig};
}

std::string_view sector_giant_display_name(const Game& game) {
    const Level& level = game.level;
    // A boss among the level's titans goes before one among its things, and the first in the list
    // wins.
    const auto titan = std::ranges::find(level.titans, true, &TitanSpot::boss);
    if (titan != level.titans.end()) return TITAN_STATS[size_t(titan->kind)].display;
    for (const auto& [pos, kind, rank] : level.things) {
        const MachineKind machine = machine_kind_of(kind);
        if (is_boss_kind(machine) && size_t(rank) < 3)
            return names_of(machine).display[size_t(rank)];
    }
    // Without one of its own, sectors take turns.
    constexpr MachineKind BY_TURN[] = {MachineKind::boss_overlord, MachineKind::boss_broodmother,
                                       MachineKind::boss_voidtyrant};
    // Counted from 0: index 4 and 9 get the arsenal, index 7 gets entry 7 % 3 = 1, the
    // broodmother.
    const bool arsenal = level.index % 5 == 4;
    return names_of(arsenal ? MachineKind::arsenal : BY_TURN[level.index % 3]).display[0];
}

Vec3 titan_world_point(const Titan& titan, Vec3 point) {
    return titan.pos + titan_turned(titan, point);
}

Vec3 titan_turned(const Titan& titan, Vec3 way) {
    // Turns about the upright axis, so heights stay. At a quarter turn the rig's x axis comes to
    // lie along the world's z.
    const float cos = cosine(titan.yaw), sin = sine(titan.yaw);
    return {way.x * cos - way.z * sin, way.y, way.x * sin + way.z * cos};
}

std::vector<Vec3> titan_part_world_points(const Titan& titan, std::span<const size_t> parts,
                                          std::span<const PartMatrix> pose,
                                          std::span<const Vec3> part_centres) {
    std::vector<Vec3> points;
    for (const size_t part : parts) {
        // Parts without a pose or centre are left out, so the result can be shorter than `parts`
        // and its entries need not match by index.
        if (part >= pose.size() || part >= part_centres.size()) continue;
        const Vec3 centre = part_centres[part];
        // Of feet it is the sole.
        const Vec3 sole{0, std::min(centre.y, 20.0f), 0};
        // Lowered by the rest height of the centre, at most 20, and straight down in the world
        // however the part is tilted: a centre at 12 goes down by 12, one at 45 by 20.
        points.push_back(titan_world_point(titan, pose[part] * centre) - sole);
    }
    return points;
}

Vec3 titan_foot_point(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                      const Rig& rig) {
    const auto foot = rig_part(rig, "foot_1");
    // Without a usable foot the point lies half the rig's radius ahead of the titan.
    const bool has_foot = foot && list_has(form.foot_parts, *foot) && *foot < pose.size() &&
                          *foot < rig.part_centres.size();
    const Vec3 point =
        has_foot ? pose[*foot] * rig.part_centres[*foot] : Vec3{0.5f * form.rig_radius, 0, 0};
    return titan_world_point(titan, at_height(point, 0));
}
