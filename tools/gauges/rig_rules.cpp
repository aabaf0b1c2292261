/*
 * Measures a rig against the limits that the game sets for its size, motion and shape, and puts
 * each breach into words. rig_faults finds the rig, wraps it with its name and the name of its
 * base in a Judged, and passes that through the judges in turn; they write to nothing but its list
 * of faults, so their order decides just the order of the lines. Limits come from the tables at
 * the top, from clip_rules and from the zones of the machines. Motion is judged by sampling: clips
 * are posed at evenly spaced moments and their vertices measured.
 */
#include "rig_rules.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <numeric>

#include "base/numbers.h"
#include "base/text.h"
#include "base/trig.h"
#include "enemies/kinds.h"
#include "enemies/zones.h"
#include "rigs/anim.h"
#include "rigs/rig.h"

namespace {

constexpr int MOMENTS = 40;  // looked at in each clip

// A name belongs to the first row that it begins like.
struct Family {
    std::string_view begins;
    size_t triangles;
    size_t kilobytes;
    size_t parts;
    int dishes;   // bodies that are seen from within
    float reach;  // of a pose, in radii of the rest pose
};
// The judges take the first row that matches, so a longer beginning has to stand above a shorter
// one that it contains. They dereference what they find, so some row must match each name.
constexpr Family FAMILIES[] = {
    {"herald",    3500, 310, 50, 0, 1.6f},
    {"titan_",    3500, 265, 45, 2, 1.6f},
    {"boss_",     2050, 235, 45, 0, 1.6f},
    {"arsenal",   2050, 200, 45, 0, 3.1f},
    {"serpent_",  1000, 115, 12, 0, 1.6f},
    {"coil_",     250,  30,  6,  0, 1.6f},
    {"marine",    900,  110, 20, 0, 1.6f},
    {"weapon_",   800,  60,  24, 0, 1.6f},
    {"vault_",    300,  45,  10, 0, 1.6f},
    {"shoulder_", 300,  30,  4,  0, 1.6f},
    {"kit_",      500,  36,  8,  0, 1.6f},
    {"decor_",    300,  30,  5,  0, 1.6f},
    {"item_",     300,  15,  2,  0, 1.6f},
    {"proj_",     250,  12,  2,  0, 1.6f},
    {"",          1000, 100, 34, 0, 1.6f},
};

// How feet stand and rise in a walk.
struct WalkRule {
    std::string_view rig;
    std::string_view clip;
    // Compared with a tolerance of 0.14, so 0.60 admits shares between 0.46 and 0.74.
    float planted;  // share of the round
    // The lowest point of the foot has to get at least this high at some moment of the round.
    float lift;
};
// Each row needs a partner in clip_rules with the same rig and clip, since walks_judge reads the
// ground covered from there.
constexpr WalkRule WALKS[] = {
    {"grey",             "walk", 0.30f, 5.5f},
    {"warrior",          "walk", 0.60f, 6   },
    {"brute",            "walk", 0.60f, 7   },
    {"brute",            "run",  0.35f, 7   },
    {"spitter",          "walk", 0.45f, 5.5f},
    {"stalker",          "walk", 0.33f, 5   },
    {"warlock",          "walk", 0.60f, 6.5f},
    {"boss_overlord",    "walk", 0.60f, 8.5f},
    {"boss_broodmother", "walk", 0.50f, 9   },
    {"boss_voidtyrant",  "walk", 0.55f, 9.5f},
    {"loader",           "walk", 0.55f, 7   },
    {"siege",            "walk", 0.60f, 7.5f},
    {"lasher",           "walk", 0.60f, 6.5f},
    {"lasher",           "run",  0.35f, 7   },
};

// Bodies and shots meet a prop as an upright cylinder; the rig has to fill it.
struct PropRule {
    std::string_view rig;
    float radius;
    float height;
};
// Looked up by the full name; a prop without a row here is not measured against a cylinder.
constexpr PropRule PROPS[] = {
    {"decor_crate",   22, 43},
    {"decor_barrel",  18, 46},
    {"decor_console", 18, 54},
    {"decor_pipes",   21, 80},
    {"decor_reactor", 30, 76},
    {"decor_pod",     17, 56},
    {"decor_cocoon",  24, 55},
    {"decor_valve",   15, 64},
    {"decor_crystal", 15, 58},
    {"decor_chain",   12, 42},
    {"decor_charge",  13, 40},
};

struct Judged {
    std::string_view name;
    std::string_view base;  // of a variant the rig whose clips it borrows, else its own name
    // Held by reference, so the loaded rig has to outlive the judging.
    const Rig& rig;
    std::vector<std::string> faults{};

    // The values are worked out by the caller whether the rule holds or not; text is made for a
    // broken rule alone.
    template <class... Values>
    void expect(bool good, fmt::format_string<Values...> fault, Values&&... values) {
        if (!good) faults.push_back(fmt::format(fault, std::forward<Values>(values)...));
    }
};

using Pose = std::vector<PartMatrix>;

// The clip has to be an element of rig.clips itself, because its index comes from its address; a
// copy would give a meaningless one.
Pose pose_at(const Rig& rig, const RigClip& clip, float time) {
    const ClipLayer layer{size_t(&clip - rig.clips.data()), time, 1};
    return rig_pose_evaluate(rig, {&layer, 1}, {});
}

Vec3 vertex_at(const Rig& rig, const Pose& pose, size_t vertex) {
    const auto [a, b, weight] = rig.bindings[vertex];
    const Vec3 rest = rig.positions[vertex], place = pose[a] * rest;
    // With a weight of 0 the vertex follows a alone, and b is not looked up in the pose.
    return weight > 0 ? mix(place, pose[b] * rest, weight) : place;
}

// Given a part, it looks at the vertices whose first binding is that part. If there are none the
// result stays at 1e9, which leaves a minimum taken over several parts unchanged.
float lowest_of(const Rig& rig, const Pose& pose, std::optional<size_t> part = {}) {
    float low = 1e9f;
    for (size_t i = 0; i < rig.positions.size(); ++i)
        if (!part || rig.bindings[i].a == *part) low = std::min(low, vertex_at(rig, pose, i).y);
    return low;
}

float largest_move(const Rig& rig, const Pose& from, const Pose& to) {
    float far = 0;
    for (size_t i = 0; i < rig.positions.size(); ++i)
        far = std::max(far, length(vertex_at(rig, from, i) - vertex_at(rig, to, i)));
    return far;
}

// Points into rig.clips, as pose_at requires, or is null when no clip has the name.
const RigClip* clip_named(const Rig& rig, std::string_view name) {
    const auto found = std::ranges::find(rig.clips, name, &RigClip::name);
    return found == rig.clips.end() ? nullptr : &*found;
}

bool has_vertices(const Rig& rig, size_t part) {
    return std::ranges::count(rig.bindings, part, &RigBinding::a) > 0;
}

// Asked with the base and not the name, so that a variant counts as the machine whose clips it
// borrows.
bool is_machine(std::string_view base) {
    return std::ranges::any_of(MACHINE_NAMES, [&](const MachineNames& names) {
        return names.model[0] == base && base != "coil" && base != "serpent";
    });
}

// Sums over the pieces of the mesh that no face joins. A closed one that is turned inside out has a
// volume below 0 about its own middle.
int bodies_inside_out(const Rig& rig) {
    // Each vertex starts as a piece of its own. Pieces are joined by index, so two vertices at the
    // same place but with different numbers stay apart unless faces link them.
    std::vector<size_t> piece(rig.positions.size());
    std::iota(piece.begin(), piece.end(), 0);
    // Follows the links to the vertex that stands for the piece, and shortens the path on the way
    // by pointing each vertex passed at its grandparent.
    auto root = [&](size_t v) {
        while (piece[v] != v) v = piece[v] = piece[piece[v]];
        return v;
    };
    for (const RigFace& face : rig.faces)
        for (const size_t k : {1, 2}) piece[root(face.vertex[k])] = root(face.vertex[0]);
    struct Sum {
        Vec3 places{};
        float vertices = 0;
        float faces = 0;
        float volume = 0;
        float area = 0;
    };
    // The places have to be summed up completely before the faces are visited, because the middle
    // of a piece is the mean of all its vertices.
    std::map<size_t, Sum> sums;
    for (size_t i = 0; i < piece.size(); ++i) {
        sums[root(i)].places += rig.positions[i];
        ++sums[root(i)].vertices;
    }
    for (const RigFace& face : rig.faces) {
        Sum& sum = sums[root(face.vertex[0])];
        const Vec3 a = rig.positions[face.vertex[0]];
        // Its length is twice the area of the face, and it points to the side from which the
        // corners run counterclockwise.
        const Vec3 area =
            cross(rig.positions[face.vertex[1]] - a, rig.positions[face.vertex[2]] - a);
        // Adds six times the signed volume of the tetrahedron between the middle of the piece and
        // the face.
        sum.volume += dot(a - sum.places * (1 / sum.vertices), area);
        sum.area += length(area);
        ++sum.faces;
    }
    return int(std::ranges::count_if(sums, [](const auto& entry) {
        // Pieces of fewer than 6 faces are left out, and the limit grows with the surface so that
        // nearly flat ones pass. A cube of side 2 turned inside out sums to a volume of -48 and an
        // area of 48; -48 is below -2.4, so it counts.
        return entry.second.faces >= 6 && entry.second.volume < -0.05f * entry.second.area;
    }));
}

void size_judge(Judged& judged) {
    const Rig& rig = judged.rig;
    const Family& family = *std::ranges::find_if(
        FAMILIES, [&](const Family& row) { return judged.name.starts_with(row.begins); });
    const size_t bytes = rig_text_by_name(judged.name).size();
    judged.expect(rig.faces.size() <= family.triangles, "{} triangles, at most {}",
                  rig.faces.size(), family.triangles);
    // The message rounds down: with a limit of 310 KB, a text of 317441 bytes fails by one byte
    // and is reported as 310 KB.
    judged.expect(bytes <= family.kilobytes * 1024, "{} KB of text, at most {}", bytes / 1024,
                  family.kilobytes);
    judged.expect(rig.parts.size() <= family.parts, "{} parts, at most {}", rig.parts.size(),
                  family.parts);
    const int inside_out = bodies_inside_out(rig);
    // Bodies that are meant to be seen from within look inside out to the sum as well, so the
    // family says how many to allow.
    judged.expect(inside_out <= family.dishes, "{} bodies inside out", inside_out);
    // One texel of exactly this colour is enough to fail; a neighbouring shade passes.
    judged.expect(!std::ranges::count(rig.texels, 0xFF00FFu), "magenta is a hole");
    if (judged.name.starts_with("marine") || judged.name.starts_with("kit_")) {
        // A face without a fill counts as one that does not glow.
        const bool glows = std::ranges::any_of(
            rig.faces, [](const RigFace& face) { return face.fill.value_or(0) & GLOW_BIT; });
        judged.expect(!glows, "glows");
    }
}

// Keys blend the short way round, so a part must not turn too far from one to the next.
float largest_turn(const RigClip& clip) {
    // The smallest product of two neighbouring keys belongs to the largest turn. Starting at 1
    // makes a clip without any turn come out as 0 degrees.
    float least = 1;
    for (const RigTrack& track : clip.tracks) {
        // A looping clip also blends from its last key to its first: three keys make three steps,
        // against two in a clip that ends. For an empty track count - 1 wraps around to a huge
        // number, and the test of count in the loop keeps that from being used.
        const size_t count = track.keys.size(), steps = clip.looping ? count : count - 1;
        for (size_t i = 0; i < steps && count > 1; ++i) {
            const Quat a = track.keys[i].rotation, b = track.keys[(i + 1) % count].rotation;
            // A quaternion and its negative are the same rotation, so the sign is dropped to
            // measure the short way.
            least = std::min(least, std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w));
        }
    }
    // The product of two unit quaternions is the cosine of half the angle between them: 0.5 gives
    // 60 degrees, doubled to 120, which is just what clips_judge still allows.
    return 2 * arc_cosine(least) * 180 / PI;
}

void clips_judge(Judged& judged) {
    const Rig& rig = judged.rig;
    const Family& family = *std::ranges::find_if(
        FAMILIES, [&](const Family& row) { return judged.name.starts_with(row.begins); });
    for (const RigClip& clip : rig.clips) {
        const float seconds = clip_length(clip);
        float reach = 0;
        // Both ends are included, which makes 41 poses.
        for (int i = 0; i <= MOMENTS; ++i) {
            const Pose pose = pose_at(rig, clip, seconds * float(i) / MOMENTS);
            for (size_t v = 0; v < rig.positions.size(); ++v)
                reach = std::max(reach, length(vertex_at(rig, pose, v)));
        }
        // Reach is measured from the origin of the rig, not from the middle of its body.
        judged.expect(reach <= family.reach * rig.radius, "{}: reaches {:.2f} radii", clip.name,
                      reach / rig.radius);
        const float turn = largest_turn(clip);
        judged.expect(turn <= 120, "{}: turns {:.0f} degrees between two keys", clip.name, turn);
        // The end itself is too late: in a clip of 1 second an event at 1.0 is reported, one at
        // 0.99 is not.
        for (const RigEvent& event : clip.events)
            judged.expect(event.time >= 0 && event.time < seconds, "{}: {} at {} never happens",
                          clip.name, event.name, event.time);
        if (!clip.looping) continue;
        // Compares the first pose with the one just short of the full length. In a smooth round
        // they nearly coincide, so no vertex may lie 0.5 or more apart between them.
        const float jump =
            largest_move(rig, pose_at(rig, clip, 0), pose_at(rig, clip, seconds * 0.99999f));
        judged.expect(jump < 0.5f, "{}: jumps {:.1f} where it begins again", clip.name, jump);
    }
}

// "hit 0.1 0.5" against the events of a clip, in any order of the names.
bool events_match(const RigClip& clip, std::string_view rule) {
    // Maps sort by name, which makes the order of the names irrelevant. The times under one name
    // keep their order, so "hit 0.5 0.1" does not match events at 0.1 and 0.5.
    std::map<std::string_view, std::vector<float>> wanted, found;
    std::string_view name;
    for (const std::string_view word : text_words(rule)) {
        // A number belongs to the last name before it: "mag_out 0.4 mag_in 1.1" gives each name
        // one time, and "hit 0.1 0.5" gives hit two.
        if (const auto time = text_number<float>(word))
            wanted[name].push_back(*time);
        else
            name = word;
    }
    for (const RigEvent& event : clip.events) found[event.name].push_back(event.time);
    // Unequal numbers of names or times fail too, so a clip may not have events that the rule
    // leaves out.
    return std::ranges::equal(wanted, found, [](const auto& a, const auto& b) {
        return a.first == b.first && std::ranges::equal(a.second, b.second, [](float x, float y) {
                   return std::abs(x - y) < 0.02f;
               });
    });
}

void clips_listed_judge(Judged& judged) {
    for (const ClipRule& rule : clip_rules()) {
        // Rules are matched by the base, which holds a variant to the clips that it borrows.
        if (rule.rig != judged.base) continue;
        const RigClip* const clip = clip_named(judged.rig, rule.clip);
        judged.expect(clip, "{} is missing", rule.clip);
        // The checks below dereference the clip, so a missing one gets its single line and no
        // more.
        if (!clip) continue;
        judged.expect(std::abs(clip_length(*clip) - rule.seconds) < 0.02f, "{}: {:.2f} s, not {}",
                      rule.clip, clip_length(*clip), rule.seconds);
        judged.expect(clip->looping == rule.loop, "{}: has to {}", rule.clip,
                      rule.loop ? "loop" : "end");
        judged.expect(events_match(*clip, rule.events), "{}: its events are not {}", rule.clip,
                      rule.events);
    }
}

// What can vanish shares nothing with what stays.
void loose_part_judge(Judged& judged, size_t part) {
    const Rig& rig = judged.rig;
    const std::string& name = rig.parts[part].name;
    for (size_t i = 0; i < rig.bindings.size(); ++i) {
        const auto [a, b, weight] = rig.bindings[i];
        // Fine if both bindings are this part or neither is. The weight plays no role here, so a
        // vertex that this part holds alone has to name it in both places.
        if ((a == part) == (b == part)) continue;
        judged.expect(false, "{} hangs together with {}", name, rig.parts[a == part ? b : a].name);
        // One line for a part is enough; the first shared vertex or face ends the search.
        return;
    }
    for (const RigFace& face : rig.faces) {
        // Looking at the first binding suffices, as the loop above has shown that the second
        // agrees with it about this part. One or two corners of three mean that the face would
        // stretch when the part goes.
        const auto own = std::ranges::count_if(
            face.vertex, [&](uint16_t vertex) { return rig.bindings[vertex].a == part; });
        if (own == 0 || own == 3) continue;
        judged.expect(false, "a face joins {} to another part", name);
        return;
    }
}

void machine_judge(Judged& judged) {
    const Rig& rig = judged.rig;
    if (!is_machine(judged.base)) return;
    const auto chassis = rig_part(rig, "chassis");
    // Chassis has to be part 0, and the body has to come before the head; a missing one of the
    // three breaks the rule as well.
    judged.expect(chassis == 0 && rig.body_part && rig.head_part && rig.body_part < rig.head_part,
                  "chassis, body and head are not there in this order");
    // Always finds a row, because is_machine has searched the same table for the same name.
    const auto row = std::ranges::find_if(
        MACHINE_NAMES, [&](const MachineNames& names) { return names.model[0] == judged.base; });
    // The place in the table becomes the kind, so MACHINE_NAMES has to keep the order of
    // MachineKind.
    const auto kind = MachineKind(row - MACHINE_NAMES.begin());
    for (const MachineZone& zone : machine_zones(kind)) {
        const auto part = rig_part(rig, zone.parts[0]);
        judged.expect(part.has_value(), "no part {}", zone.parts[0]);
        if (!part) continue;
        // Compares the zone with the centre of its first part in the rest pose; at most 2.5 may
        // lie between them.
        const float off = length(rig.part_centres[*part] - zone.offset);
        judged.expect(off <= 2.5f, "{} lies {:.1f} beside its zone", zone.parts[0], off);
        loose_part_judge(judged, *part);
    }
}

// Soles stay on the floor, whatever the rest does.
void soles_judge(Judged& judged) {
    const Rig& rig = judged.rig;
    for (const RigClip& clip : rig.clips) {
        // Starting at the floor means that a foot in the air changes nothing and the sum reports
        // sinking alone, with 0.5 of it forgiven.
        float low = 0;
        for (int i = 0; i <= MOMENTS; ++i) {
            const Pose pose = pose_at(rig, clip, clip_length(clip) * float(i) / MOMENTS);
            for (size_t part = 0; part < rig.parts.size(); ++part)
                if (rig.parts[part].name.ends_with("_foot"))
                    low = std::min(low, lowest_of(rig, pose, part));
        }
        judged.expect(low > -0.5f, "{}: a foot sinks {:.1f} into the floor", clip.name, -low);
    }
}

void plates_judge(Judged& judged) {
    const Rig& rig = judged.rig;
    for (const size_t plate : rig.plates) {
        // A part hung below a plate would be left without its parent when the plate goes, so
        // nothing may name it as parent.
        const bool leaf = std::ranges::none_of(
            rig.parts, [&](const RigPart& part) { return part.parent == plate; });
        judged.expect(leaf && has_vertices(rig, plate), "{} is no plate of its own",
                      rig.parts[plate].name);
        loose_part_judge(judged, plate);
    }
}

void variant_judge(Judged& judged) {
    if (judged.base == judged.name) return;
    // Dereferenced below without a test, so the base that a variant names has to be loadable.
    const Rig* const base = rig_find_loaded(rigs_shared(), judged.base);
    auto parent_name = [](const Rig& rig, const RigPart& part) {
        return part.parent ? std::string_view(rig.parts[*part.parent].name) : std::string_view();
    };
    // The variant has to keep each part of its base, but may add others. Parents are compared by
    // name, since the same part can have another index in each rig.
    for (const RigPart& part : base->parts) {
        const auto own = rig_part(judged.rig, part.name);
        const bool kept =
            own && length(judged.rig.parts[*own].pivot - part.pivot) < 0.01f &&
            parent_name(judged.rig, judged.rig.parts[*own]) == parent_name(*base, part);
        judged.expect(kept, "{} is not where {} has it", part.name, judged.base);
    }
}

// While a foot stands it moves back with the floor.
void foot_judge(Judged& judged, const RigClip& clip, const WalkRule& rule, float ground,
                size_t foot) {
    // The end of the clip is not sampled, because in a round it is the start again.
    constexpr int STEPS = 96;
    const Rig& rig = judged.rig;
    const std::string& name = rig.parts[foot].name;
    std::vector<float> x, y;
    for (int i = 0; i < STEPS; ++i) {
        const Pose pose = pose_at(rig, clip, clip_length(clip) * float(i) / STEPS);
        // Follows the pivot along the direction of walking, while the height comes from the lowest
        // vertex.
        x.push_back((pose[foot] * rig.parts[foot].pivot).x);
        y.push_back(lowest_of(rig, pose, foot));
    }
    const float rest = lowest_of(rig, rig_pose_evaluate(rig, {}, {}), foot);
    float slide = 0, slid = 0;
    int planted = 0;
    // Goes round twice, so that a stand which begins near the end of the clip and lasts past its
    // start is followed in one piece.
    for (size_t i = 0; i < STEPS * 2; ++i) {
        const size_t now = i % STEPS, next = (i + 1) % STEPS;
        // Both ends of the step have to be within 0.4 of the height at rest; lifting the foot sets
        // the sum back to 0.
        const bool stands = y[now] < rest + 0.4f && y[next] < rest + 0.4f;
        // A foot that stands well moves by -ground / STEPS, which cancels out. With a ground of 48
        // the floor moves 0.5 a step; a foot that goes back by just 0.4 gathers 0.1 each time, and
        // 5.0 after 50 steps is over the limit of 4.8.
        slide = stands ? slide + x[next] - x[now] + ground / STEPS : 0;
        slid = std::max(slid, std::abs(slide));
        // Counts in the first round alone, and by height above the floor, which is more generous
        // than the test for sliding.
        planted += i < STEPS && y[now] < 1.5f;
    }
    judged.expect(slid <= 0.1f * ground, "{}: {} slides {:.1f}", clip.name, name, slid);
    judged.expect(*std::ranges::max_element(y) >= rule.lift, "{}: {} rises only {:.1f}", clip.name,
                  name, *std::ranges::max_element(y));
    const float share = float(planted) / STEPS;
    judged.expect(std::abs(share - rule.planted) < 0.14f, "{}: {} stands {:.2f} of the time",
                  clip.name, name, share);
}

void walks_judge(Judged& judged) {
    for (const WalkRule& rule : WALKS) {
        const RigClip* const clip = clip_named(judged.rig, rule.clip);
        // Goes by the full name and not the base, so a variant is judged here only with a row of
        // its own.
        if (rule.rig != judged.name || !clip) continue;
        // The iterator stays valid although the span is a temporary, because a span does not own
        // its elements.
        const auto listed = std::ranges::find_if(clip_rules(), [&](const ClipRule& row) {
            return row.rig == rule.rig && row.clip == rule.clip;
        });
        for (size_t i = 0; i < judged.rig.parts.size(); ++i)
            if (judged.rig.parts[i].name.ends_with("_foot"))
                foot_judge(judged, *clip, rule, listed->ground, i);
    }
}

// The light that gathers before a shot stands where the muzzle is at rest.
void muzzle_judge(Judged& judged) {
    const auto muzzle = rig_part(judged.rig, "muzzle");
    if (!muzzle || !is_machine(judged.base)) return;
    const Vec3 rest = judged.rig.parts[*muzzle].pivot;
    for (const std::string_view name : {"windup", "windup_gun", "windup_cannon"}) {
        const RigClip* const clip = clip_named(judged.rig, name);
        float off = 0;
        // A clip that the rig does not have leaves the distance at 0 and so passes.
        for (int i = 0; clip && i <= MOMENTS; ++i) {
            const Pose pose = pose_at(judged.rig, *clip, clip_length(*clip) * float(i) / MOMENTS);
            // Carries the resting pivot through the pose, so a turn about the pivot itself does
            // not count as a move.
            off = std::max(off, length(pose[*muzzle] * rest - rest));
        }
        judged.expect(off <= 4, "{}: the muzzle moves {:.1f}", name, off);
    }
}

void weapon_judge(Judged& judged) {
    if (!judged.name.starts_with("weapon_")) return;
    const Rig& rig = judged.rig;
    judged.expect(rig_part(rig, "muzzle").has_value(), "no part muzzle");
    // Hands and the index finger are held to the same separation as plates and zones.
    for (size_t i = 0; i < rig.parts.size(); ++i)
        if (rig.parts[i].name.starts_with("hand") || rig.parts[i].name == "index")
            loose_part_judge(judged, i);
}

void prop_judge(Judged& judged) {
    const auto rule = std::ranges::find(PROPS, judged.name, &PropRule::rig);
    if (rule == std::end(PROPS)) return;
    float wide = 0;
    // Greatest distance from the upright axis through the origin, whatever the height.
    for (const Vec3 p : judged.rig.positions) wide = std::max(wide, std::hypot(p.x, p.z));
    judged.expect(std::abs(judged.rig.height - rule->height) <= 1, "{:.1f} high, not {}",
                  judged.rig.height, rule->height);
    // The width is judged more loosely than the height: a radius of 22 admits 17.6 to 27.5, while
    // a height of 43 admits 42 to 44.
    judged.expect(wide >= 0.8f * rule->radius && wide <= 1.25f * rule->radius,
                  "reaches {:.1f} to the side, with a radius of {}", wide, rule->radius);
}

// The last line of a variant names its base.
std::string_view base_of(std::string_view name) {
    // The line break in front makes sure that the word begins a line.
    constexpr std::string_view CLIPS = "\nclips ";
    const std::string_view text = rig_text_by_name(name);
    const size_t at = text.rfind(CLIPS);
    // Takes all that follows the last such line start, so nothing else may come after the name.
    // The result is a view into the text or the name given, and owns nothing.
    return at == text.npos ? name : text_trim(text.substr(at + CLIPS.size()));
}

}  // namespace

std::vector<std::string> rig_faults(std::string_view name) {
    const Rig* const rig = rig_find_loaded(rigs_shared(), name);
    // The judges rely on a loaded rig and its text, so nothing further is tried without them.
    if (!rig || rig_text_by_name(name).empty()) return {"there is no such rig"};
    Judged judged{.name = name, .base = base_of(name), .rig = *rig};
    size_judge(judged);
    clips_judge(judged);
    clips_listed_judge(judged);
    machine_judge(judged);
    plates_judge(judged);
    variant_judge(judged);
    soles_judge(judged);
    walks_judge(judged);
    muzzle_judge(judged);
    weapon_judge(judged);
    prop_judge(judged);
    // A member of a local is not moved on its own when returned; without this the list would be
    // copied.
    return std::move(judged.faults);
}
