/*
 * Holds a table of breakable and vulnerable places per machine kind, and works out from a
 * machine's state which of them count now and where they lie in the world. A zone is known by its
 * index in its kind's list, and the same index numbers the bits of broken_zones and of the masks.
 * If the rig has a part for the zone, the point comes from the posed rig: clip layers plus the
 * bends of machine_stance, then moved into the world. Otherwise a fixed offset, turned by the
 * machine's yaw, stands in. The broken bits also decide which rig parts vanish.
 */
#include "enemies/zones.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"

namespace {

using ZoneList = Few<MachineZone, 5>;

// Rows must stand in the order of MachineKind, because machine_zones takes the number of the kind
// as the index of the row.
struct KindZones {
    MachineKind kind;
    // Order matters here too: the grey's weak spot has mask 0b10, which means zone 1, its chest
    // armour. A zone put in before that would shift the bits, and the mask would have to follow.
    ZoneList zones;
};
// clang-format off
constexpr auto ZONES = [] {
    using enum MachineKind;
    using enum MachineState;
    using enum ZoneClass;
    // Parts, states in which it is open, place, radius, points, mask, class, falls with the head.
    return std::to_array<KindZones>({
        {grey, {
            {{"head"}, {}, {7, 51, 0}, 8, 26, 0, head, true},
            {{"armor_chest"}, {}, {6, 43, 0}, 8, 16, 0, armour, false},
            {{"weak"}, {}, {4, 42, 1}, 7, 0, 0b10, weak_spot, false},
        }},
        {warrior, {
            {{"gun", "cannon"}, {}, {4, 60, -13}, 10, 28, 0, weapon, false},
            {{"armor_chest"}, {}, {8, 41, 0}, 9, 26, 0, armour, false},
            {{"weak"}, {}, {6, 44, 0}, 8, 0, 0b10, weak_spot, false},
            {{"weak_2", "cell"}, {recover}, {-9, 60, -14}, 10, 0, 0, weak_spot, false},
            {{"head"}, {}, {6, 55, 0}, 8, 44, 0, head, true},
        }},
        {brute, {
            {{"armor_l", "armor_shoulder-1"}, {}, {4, 62, -24}, 12, 45, 0, armour, false},
            {{"armor_r", "armor_shoulder1"}, {}, {4, 62, 24}, 12, 45, 0, armour, false},
            {{"armor_chest"}, {}, {12, 58, 0}, 11, 60, 0, armour, false},
            {{"weak"}, {windup, land}, {6, 62, 24}, 11, 0, 0b10, weak_spot, false},
            {{"head"}, {}, {9, 72, 0}, 9, 80, 0, head, false},
        }},
        {spitter, {
            {{"weak", "sac"}, {windup, recover}, {10, 37, 0}, 11, 0, 0, weak_spot, false},
            {{"head"}, {}, {12, 47, 0}, 7, 36, 0, head, true},
            {{"gun"}, {}, {22, 36, 0}, 7, 26, 0, weapon, false},
        }},
        {stalker, {
            {{"head"}, {}, {38, 24, 0}, 9, 20, 0, head, true},
            {{"armor_nape"}, {}, {12, 36, 0}, 8, 12, 0, armour, false},
            {{"weak"}, {windup}, {15, 33, 0}, 7, 0, 0b10, weak_spot, false},
        }},
        {wraith, {
            {{"armor_l", "veil-1_0"}, {}, {8, 46, -8}, 9, 22, 0, armour, false},
            {{"armor_r", "veil1_0"}, {}, {8, 46, 8}, 9, 22, 0, armour, false},
            {{"weak", "core"}, {windup, attack}, {6, 38, 0}, 9, 0, 0b11, weak_spot, false},
            {{"head"}, {}, {6, 58, 0}, 7, 44, 0, head, true},
        }},
        {warlock, {
            {{"armor_1", "armor_l"}, {}, {10, 52, 0}, 11, 40, 0, armour, false},
            {{"weak", "orb0"}, {windup}, {6, 47, 0}, 10, 0, 0b1, weak_spot, false},
            {{"head"}, {}, {7, 64, 0}, 8, 60, 0, head, true},
            {{"gun_l"}, {}, {22, 44, -12}, 8, 34, 0, weapon, false},
            {{"gun_r"}, {}, {22, 44, 12}, 8, 34, 0, weapon, false},
        }},
        {boss_overlord, {
            {{"gun_l", "pod-1"}, {}, {8, 94, -33}, 16, 110, 0, weapon, false},
            {{"gun_r", "gun", "pod1"}, {}, {8, 94, 33}, 16, 110, 0, weapon, false},
            {{"armor_1", "armor_l"}, {}, {22, 70, 0}, 17, 480, 0, armour, false},
            {{"weak"}, {attack, recover}, {18, 66, 0}, 13, 0, 0b100, weak_spot, false},
            {{"head"}, {}, {14, 102, 0}, 10, 220, 0, head, false},
        }},
        {boss_broodmother, {
            {{"armor_l", "valve-1"}, {}, {26, 49, -19}, 15, 320, 0, armour, false},
            {{"armor_r", "valve1"}, {}, {26, 49, 19}, 15, 320, 0, armour, false},
            {{"weak", "brood"}, {windup, attack, recover}, {29, 46, 0}, 15, 0, 0b11, weak_spot, false},
            {{"head"}, {}, {34, 90, 0}, 11, 240, 0, head, false},
        }},
        {boss_voidtyrant, {
            {{"armor_l", "wing-1_0"}, {}, {4, 88, -24}, 16, 420, 0, armour, false},
            {{"armor_r", "wing1_0"}, {}, {4, 88, 24}, 16, 420, 0, armour, false},
            {{"weak", "lens"}, {windup, aim, beam, recover}, {24, 84, 0}, 13, 0, 0b11, weak_spot, false},
            {{"head"}, {}, {6, 108, 0}, 11, 260, 0, head, false},
        }},
        {loader, {
            {{"gun", "rivet"}, {}, {20, 39, -25}, 11, 45, 0, weapon, false},
            {{"armor_1", "armor_l"}, {}, {16, 52, 0}, 13, 50, 0, armour, false},
            {{"weak", "eye"}, {recover}, {17, 61, 0}, 10, 0, 0b10, weak_spot, false},
        }},
        {gardener, {
            {{"cannon", "gun"}, {}, {10, 96, 0}, 11, 60, 0, weapon, false},
            {{"weak", "pump1"}, {recover}, {-6, 38, 18}, 12, 0, 0, weak_spot, false},
            {{"weak_2", "pump-1"}, {recover}, {-6, 38, -18}, 12, 0, 0, weak_spot, false},
            {{"pod-1"}, {}, {0, 84, -20}, 10, 45, 0, weapon, false},
            {{"pod1"}, {}, {0, 84, 20}, 10, 45, 0, weapon, false},
        }},
        {driller, {
            {{"weak", "eye"}, {windup, attack, recover}, {6, 50, 0}, 13, 0, 0, weak_spot, false},
        }},
        {siege, {
            {{"gun", "slide"}, {}, {34, 70, 0}, 13, 90, 0, weapon, false},
            {{"armor_l", "armor_side-1"}, {}, {-9, 66, -18}, 13, 55, 0, armour, false},
            {{"armor_r", "armor_side1"}, {}, {-9, 66, 18}, 13, 55, 0, armour, false},
            {{"armor_rear"}, {}, {-46, 58, 0}, 12, 45, 0, armour, false},
            {{"weak", "cell1"}, {beam, recover}, {-44, 64, 0}, 13, 0, 0b1000, weak_spot, false},
        }},
        {arsenal, {
            {{"armor_l"}, {}, {20, 96, -14}, 15, 520, 0, armour, false},
            {{"armor_r"}, {}, {20, 96, 14}, 15, 520, 0, armour, false},
            {{"weak", "eye"}, {windup, recover}, {23, 85, 0}, 12, 0, 0b11, weak_spot, false},
        }},
        {obelisk, {
            {{"armor_l", "fin-1_1"}, {}, {16, 60, -15}, 14, 75, 0, armour, false},
            {{"armor_r", "fin1_1"}, {}, {16, 60, 15}, 14, 75, 0, armour, false},
            {{"weak", "eye"}, {windup, aim, beam, recover}, {18, 67, 0}, 12, 0, 0, weak_spot, false},
        }},
        {lasher, {
            {{"head"}, {}, {7, 69, 0}, 7, 40, 0, head, true},
            {{"weak", "drum"}, {hold, recover}, {4, 38, 16}, 8, 0, 0, weak_spot, false},
        }},
        {coil, {}},
        {serpent, {}},
        {turret, {
            {{"armor_l"}, {}, {8, 40, -10}, 10, 70, 0, armour, false},
            {{"armor_r"}, {}, {8, 40, 10}, 10, 70, 0, armour, false},
            {{"weak"}, {recover}, {-18, 30, 0}, 8, 0, 0, weak_spot, false},
        }},
    });
}();
// clang-format on
static_assert(table_is_complete(ZONES, &KindZones::kind, MACHINE_KINDS));

// The first part that the rig has of those that may carry the zone.
std::optional<size_t> zone_part(const Rig& rig, const MachineZone& zone) {
    // Names are tried in the order of the table, so a rig with both "gun" and "cannon" carries the
    // warrior's first zone on "gun".
    for (const std::string_view name : zone.parts)
        if (const auto part = rig_part(rig, name)) return part;
    return {};
}

// After a guarded attack all but the broodmother open up.
bool is_guarded(const Machine& machine) {
    // Only the state recover lifts the guard; in other states a guarded attack keeps it up.
    const bool opens_after =
        machine.state == MachineState::recover && machine.kind != MachineKind::boss_broodmother;
    return machine_current_attack(machine).guarded && !opens_after;
}

// From the machine's own frame into the world.
Vec3 world_point(const Machine& machine, Vec3 p, float yaw) {
    const auto [c, s] = heading_direction(yaw);
    // Turns about the vertical axis, then shifts; heights are only added. With c = 0 and s = 1 the
    // local point {10, 5, 0} lands at pos + {0, 5, 10}.
    return {machine.pos.x + c * p.x - s * p.z, machine.pos.y + p.y,
            machine.pos.z + s * p.x + c * p.z};
}

}  // namespace

// The span looks into the constant table, so it stays valid for the whole run. The kind is not
// checked and must have a row.
std::span<const MachineZone> machine_zones(MachineKind kind) {
    const ZoneList& zones = ZONES[size_t(kind)].zones;
    return {zones.begin(), zones.size()};
}

// The checks run from lasting to passing. A broken zone is out for good; weapons, armour and heads
// count until they break. A weak spot needs one of three openings: a lost zone from its mask, a
// running exposed_timer, or a listed state without a guard. The guard bars only the last of these.
// `number` must be below the size of the kind's list.
bool machine_zone_alive(const Machine& machine, size_t number) {
    const MachineZone& zone = machine_zones(machine.kind)[number];
    const uint8_t broken = machine.parts.broken_zones;
    if (broken >> number & 1) return false;
    // Once the grey's zone 1 is gone, broken holds 0b10, the mask matches, and the weak spot stays
    // open in whatever state the machine is.
    if (zone.zone_class != ZoneClass::weak_spot || (broken & zone.mask)) return true;
    if (machine.parts.exposed_timer > 0) return true;
    // An empty list of states matches nothing, so the warrior's first weak spot opens by its mask
    // or the timer alone.
    return std::ranges::count(zone.states, machine.state) > 0 && !is_guarded(machine);
}

MachineStance machine_stance(const Rig* rig, const Machine& machine) {
    // Folded up, it faces the way it moves and bends nothing.
    if (machine.closed) return {machine.move_yaw, {}};
    // Unfolded, it comes round to what it looks at. The dead keep their bends: their wreck starts
    // from there.
    constexpr float UNBEND = 0.3f;
    // The bends grow in evenly: at an open_time of 0.15 the share is 0.5, and a body that should
    // turn by 1 radian has turned by 0.5. From 0.3 on they are complete.
    const float share = std::min(machine.open_time / UNBEND, 1.0f);
    // Wrapped before it is scaled; a share of a raw difference of nearly a full turn would swing
    // the body the long way round.
    const float turn = share * angle_wrap(machine.yaw - machine.move_yaw);
    const float pitch = share * machine.pitch, head = share * machine.head_yaw;
    const bool locked = turning_of(machine.kind).head_locked;
    // The head nods by about a third of the body's pitch. A locked head gives up this nod but
    // still gets its yaw.
    const float head_pitch = locked ? 0 : 0.35f * pitch;
    // Without a body that could turn, the whole rig does.
    if (!rig || !rig->body_part)
        return {
            // The turn moves from the bends into the yaw, so the rig ends up facing the same way,
            // but the body's pitch is dropped. A null rig takes this path too.
            machine.move_yaw + turn, PartBends{0, 0, head, head_pitch}
        };
    return {
        machine.move_yaw, PartBends{turn, pitch, head, head_pitch}
    };
}

std::vector<ZonePoint> machine_zone_points(const Rig* rig, const Machine& machine) {
    const std::span<const MachineZone> zones = machine_zones(machine.kind);
    std::vector<ZonePoint> points;
    std::vector<size_t> parts;       // that carry a zone,
    // Needed because the two lists drift apart: if zones 0, 2 and 3 live and only 0 and 3 have a
    // part, `points` has three entries and part_zones holds 0 and 2.
    std::vector<size_t> part_zones;  // and the entry of `points` for which they stand
    for (size_t i = 0; i < zones.size(); ++i) {
        if (!machine_zone_alive(machine, i)) continue;
        if (const auto part = rig ? zone_part(*rig, zones[i]) : std::nullopt) {
            parts.push_back(*part);
            part_zones.push_back(points.size());
        }
        // The offset goes in first for every living zone; those with a part get their point
        // replaced below.
        points.push_back({i, world_point(machine, zones[i].offset, machine.yaw)});
    }
    // Besides saving the posing, this keeps a null rig from being dereferenced: without a rig no
    // part was ever added.
    if (parts.empty()) return points;

    // All parts go into one call, so the rig's layers and stance are worked out once for all
    // zones.
    const std::vector<Vec3> centres = machine_part_points(*rig, machine, parts);
    for (size_t i = 0; i < parts.size(); ++i) points[part_zones[i]].point = centres[i];
    return points;
}

std::vector<Vec3> machine_part_points(const Rig& rig, const Machine& machine,
                                      std::span<const size_t> parts) {
    const MachineStance stance = machine_stance(&rig, machine);
    std::vector<Vec3> points =
        rig_part_points(rig, machine_layers(rig, machine), stance.bends, parts);
    // Uses the stance's yaw, not the machine's: for a rig with a body the turn toward the target
    // is already in the bends and would otherwise count twice.
    for (Vec3& point : points) point = world_point(machine, point, stance.yaw);
    return points;
}

std::vector<ClipLayer> machine_layers(const Rig& rig, const Machine& machine) {
    // Kept in a local, since the span handed on below only points into it.
    const auto requests = machine_action_requests(machine);
    return anim_layers_from_actions(rig.clips, {requests.begin(), requests.size()});
}

std::vector<uint8_t> machine_hidden_parts(const Rig& rig, const Machine& machine) {
    // One byte for each part of the rig, in the rig's order, all shown at first.
    std::vector<uint8_t> hidden(rig.parts.size());
    const std::span<const MachineZone> zones = machine_zones(machine.kind);
    for (size_t i = 0; i < zones.size(); ++i) {
        const auto part = zone_part(rig, zones[i]);
        // Only the part that carries the zone is marked. If the rig lacks all of its names, the
        // loss hides nothing.
        if (part && (machine.parts.broken_zones >> i & 1)) hidden[*part] = 1;
    }
    // The remainder is taken before the shift, so plates share sixteen bits: plate 17 goes by bit
    // 1, together with plate 1.
    for (size_t i = 0; i < rig.plates.size(); ++i)
        if (machine.parts.plates_lost >> i % 16 & 1) hidden[rig.plates[i]] = 1;
    // These forms carry their weapon on the shoulder.
    const auto gun = rig_part(rig, "gun");
    if (machine.form >= FIRST_SHOULDER_FORM && gun) hidden[*gun] = 1;
    // A lost part takes along what hangs on it. One pass is enough only as long as parents stand
    // before their children in rig.parts; a grandchild relies on its parent having been marked
    // already.
    for (size_t i = 0; i < hidden.size(); ++i)
        if (rig.parts[i].parent && hidden[*rig.parts[i].parent]) hidden[i] = 1;
    return hidden;
}
