/*
 * Deals a blast's damage to eyes, supports, titans, machines, shots, props and marines, and sets
 * off its event, debris and particles. explosion_apply_damage packs centre and parameters into one
 * Blast and passes it to a function per sort of target, which measures distance in its own way.
 * Eyes, supports and titans answer only to a marine's blast with a positive amount; machines and
 * props need an amount other than 0. explosion_spawn is the visible half: it deals no damage
 * itself and also works alone.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "enemies/damage.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "enemies/snakes.h"
#include "enemies/titan_fight.h"
#include "enemies/zones.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "levels/world.h"

// Explosions. Whoever stands nearer gets more; at the edge a machine or a prop still gets 1.

namespace {

constexpr float BLAST_LIFE = 0.45f;

struct Blast {
    Vec3 centre{};
    BlastParams params{};
};

// Falls off in a straight line: with radius 200 and amount 80, a distance of 50 gives 60, and 199
// would give 0.4 and is lifted to 1. Callers must rule out distances beyond the radius and an
// amount of 0, which would also yield 1.
int damage_at(const Blast& blast, float distance) {
    const float share = 1 - distance / blast.params.radius;
    return truncate_to<int>(std::max(share * float(blast.params.amount), 1.0f));
}

// Heights count half.
float flat_distance(Vec3 way) {
    // It is the square that is halved, so 100 straight up counts as about 71, while 100 to the
    // side stays 100.
    return std::sqrt(0.5f * way.y * way.y + way.x * way.x + way.z * way.z);
}

void blast_eyes(Game& game, const Blast& blast) {
    for (size_t i = 0; i < game.level.eyes.size(); ++i) {
        const Eye& eye = game.level.eyes[i];
        const Vec3 point = eye.pos;
        // Measured to the eye's surface, hence negative inside it; the clamp in the call below
        // then keeps the damage from exceeding the full amount.
        const float distance = length(point - blast.centre) - EYE_RADIUS;
        if (distance < blast.params.radius)
            eye_take_hit(game, i, damage_at(blast, std::max(distance, 0.0f)), point);
    }
}

void blast_supports(Game& game, const Blast& blast) {
    // Hits are gathered first and dealt after both loops, so that nothing a hit changes can
    // disturb the lists being walked. There is no falloff: touching the blast is enough.
    std::vector<HangingPoint> hits;
    const auto collect = [&](uint64_t id, Vec3 point, float radius) {
        if (length(point - blast.centre) < radius + blast.params.radius)
            hits.push_back({id, point});
    };
    const std::vector<DropLoad>& loads = game.level.loads;
    for (size_t i = 0; i < loads.size(); ++i) {
        for (const auto& [support, point] : drop_load_support_points(loads[i], game.clock))
            collect(support_id({.owner = i, .number = support}), point, support_radius(loads[i]));
    }
    for (const auto& [id, point] : hanging_points(game)) collect(id, point, STRUT_RADIUS);
    for (const auto& [id, point] : hits) {
        drop_load_support_hit(game, id, point);  // a blast counts as two shots
        drop_load_support_hit(game, id, point);
    }
}

// The blast reaches the open core from the side on which it lies.
bool blast_core(Game& game, size_t index, const TitanRig& form, const Blast& blast) {
    const Titan& titan = game.titan.list[index];
    const std::vector<PartMatrix>& pose = game.titan.poses[index];
    const bool is_herald = titan.kind == TitanKind::herald;
    const float radius = titan_core_radius(titan, form);
    const float reach = 0.8f * blast.params.radius;
    const Vec3 core = titan_core_point(titan, form, pose);
    const Vec3 way = blast.centre - core;
    const float distance = length(way);
    // With a normal of length one this accepts blasts up to about 78 degrees off the core's axis.
    // Heralds are exempt and can be hit from any side.
    const bool faces = dot(titan_core_normal(titan, form, pose), way) > 0.2f * distance;
    if (distance >= reach + radius || !titan_core_is_open(titan, form) || !(is_herald || faces))
        return false;
    // Full strength at the core's surface, none at `reach`. With a blast radius of 100 the reach
    // is 80; a core of radius 20 at distance 60 gets a share of 0.5, and an amount of 90 then
    // deals 27.
    const float share = clamp(1 - std::max(distance - radius, 0.0f) / reach, 0, 1);
    // Right in the middle there is no direction to normalise, so up is taken instead of dividing
    // by zero.
    const Vec3 outward = distance < 0.000001f ? Vec3{0, 1, 0} : way * (1 / distance);
    titan_take_damage(game, index, true, core + outward * radius, outward,
                      truncate_to<int>(std::max(share * 0.6f * float(blast.params.amount), 1.0f)));
    return true;
}

// Gives only the ping of a hit without effect, no damage. A coarse sphere round the titan's middle
// comes first, so the armour test runs only for blasts close by.
void blast_armour(Game& game, size_t index, const TitanRig& form, const Blast& blast) {
    const Titan& titan = game.titan.list[index];
    const float size = 0.75f * std::max(form.rig_height, form.rig_radius);
    const float margin = blast.params.radius / 2;
    const Vec3 middle = titan.pos + Vec3{0, form.rig_height / 2, 0};
    if (length(blast.centre - middle) > size + 60 + margin) return;
    if (titan_armour_holds(titan, form, game.titan.poses[index], blast.centre, margin))
        immune_ping(game, blast.centre, {0, 1, 0});
}

void blast_titans(Game& game, const Blast& blast) {
    for (size_t i = 0; i < game.titan.list.size(); ++i) {
        const TitanForm form = titan_form(game, game.titan.list[i]);
        // The index is checked before the access, as the list of poses may be shorter than that of
        // the titans; without a pose there is no core to find.
        const bool is_posed = i < game.titan.poses.size() && !game.titan.poses[i].empty();
        if (!game.titan.list[i].alive || !form.rig || !is_posed) continue;
        // A blast that hurts the core does not also ring on the armour.
        if (!blast_core(game, i, *form.form, blast)) blast_armour(game, i, *form.form, blast);
    }
}

// The place that is struck, and how far the blast is from it; 0 means full damage.
struct BodyPoint {
    Vec3 point{};
    float distance = 0;
};

// Open weak points come first, then the nearest segment.
BodyPoint chain_body_distance(const Game& game, size_t index, const Blast& blast) {
    // Starting at the blast's radius lets only weak points within reach win; if the distance is
    // still the same afterwards, there was none. A weak point in reach wins even where a segment
    // is nearer.
    BodyPoint nearest{.distance = blast.params.radius};
    for (const WeakPoint& weak : serpent_segment_points(game, index)) {
        const float distance = length(weak.point - blast.centre);
        if (distance < nearest.distance) nearest = {weak.point, distance};
    }
    if (nearest.distance < blast.params.radius) return nearest;

    const ChainBody& body = *game.machines[index].body;
    const auto [segment, distance] = spine_nearest_segment(body.spine, blast.centre);
    const float radius = segment_radius(body.kind, body.segment_kinds[segment]);
    const std::vector<Vec3>& joints = body.spine.joints;
    // The point is the middle of the segment, but the distance is that to its hull. It may exceed
    // the blast's radius; blast_machine sorts that out.
    return {mix(joints[segment], joints[segment + 1], 0.5f), std::max(distance - radius, 0.0f)};
}

// From its axis, a little over the feet. Giants are as near as their hull: that lies far outside.
BodyPoint upright_body_distance(const Machine& machine, Vec3 centre) {
    const MachineStats& stats = stats_of(machine.kind);
    // At scale 1 this is 0, and both corrections vanish. At scale 3, with height 80 and radius 20,
    // the measuring point may rise by up to 160 and the hull takes 40 off the distance.
    const float larger = machine_scale(machine) - 1;
    const float rise = clamp(centre.y - machine.pos.y - 20, 0, larger * stats.height);
    const float distance = flat_distance(raised(machine.pos, 20 + rise) - centre);
    return {machine.pos, std::max(distance - larger * stats.radius, 0.0f)};
}

bool breaks_off(const Machine& machine, size_t zone) {
    const ZoneClass zone_class = machine_zones(machine.kind)[zone].zone_class;
    return zone_class == ZoneClass::weapon || zone_class == ZoneClass::armour;
}

// An implosion tears at every zone around it, other blasts at one plate and one zone.
void blast_parts(Game& game, size_t index, const Rig* rig, const Blast& blast, int damage) {
    const Machine& machine = game.machines[index];
    const std::vector<ZonePoint> zones = machine_zone_points(rig, machine);
    // Each zone is hit at most once, with the same damage for all, out to three quarters of the
    // radius. Plates are left alone.
    if (blast.params.event_kind == EventKind::implosion_blast) {
        for (const auto& [zone, point] : zones) {
            if (breaks_off(machine, zone) &&
                length(point - blast.centre) < 0.75f * blast.params.radius)
                machine_zone_hit(game, index, zone, damage);
        }
        return;
    }
    if (const auto plate = rig ? machine_plate_at(*rig, machine, blast.centre) : std::nullopt)
        machine_plate_hit(game, index, plate->plate, {damage, plate->point, ground(blast.centre)});
    std::optional<size_t> nearest;
    // A fixed limit, whatever the blast's radius; it shrinks to the distance of the best zone so
    // far.
    float reach = 60;
    for (const auto& [zone, point] : zones) {
        const float distance = length(point - blast.centre);
        if (!breaks_off(machine, zone) || distance >= reach) continue;
        nearest = zone;
        reach = distance;
    }
    if (nearest) machine_zone_hit(game, index, *nearest, damage);
}

// Void tyrants can be hurt at the lens alone.
bool blast_reaches_lens(const Machine& machine, const Rig* rig, const Blast& blast) {
    // The list holds living zones only, so a closed weak spot never counts. A blast of radius 100
    // reaches a lens of radius 13 from less than 83 away.
    return std::ranges::any_of(machine_zone_points(rig, machine), [&](const ZonePoint& spot) {
        const MachineZone& lens = machine_zones(machine.kind)[spot.zone];
        return lens.zone_class == ZoneClass::weak_spot &&
               length(spot.point - blast.centre) < 0.7f * blast.params.radius + lens.radius;
    });
}

void blast_machine(Game& game, size_t index, const Blast& blast) {
    const Machine& machine = game.machines[index];
    const BodyPoint struck = machine.body ? chain_body_distance(game, index, blast)
                                          : upright_body_distance(machine, blast.centre);
    if (struck.distance >= blast.params.radius) return;

    Hit hit{.damage = damage_at(blast, struck.distance), .source = ground(blast.centre)};
    if (machine.body) {
        hit.point = struck.point;
    } else {
        const Rig* rig = machine_rig(game, machine);
        // Parts are hit before the body, and the lens is looked up after that, so it is judged by
        // the state in which these hits left the machine.
        blast_parts(game, index, rig, blast, hit.damage);
        if (has_trait(machine.kind, Trait::shielded)) {
            hit.lens = blast_reaches_lens(machine, rig, blast);
            hit.point = blast.centre;
        }
    }
    const Vec2 way = ground(struck.point - blast.centre);
    const float strength = 260 * (1 - struck.distance / blast.params.radius);
    // Strength falls from 260 to 0 at the edge; halfway out it is 130. The lower bound of 1
    // prevents a division by zero and lets the push fade when the blast is right beside the struck
    // point.
    hit.push = way * (strength / std::max(length(way), 1.0f));
    machine_take_damage(game, index, hit);
}

// Shots of the other side are blown up, mines of both.
void blast_projectiles(Game& game, const Blast& blast) {
    // A predicted game leaves the damage of shots untouched.
    if (game.is_predicted) return;
    for (Projectile& shot : game.projectiles) {
        const bool is_target =
            shot.from_marine != blast.params.by_marine || shot.type == ProjectileType::mine;
        if (!is_target || shot.damage <= 0) continue;
        // Damage doubles as the shot's health here: the whole amount comes off, without falloff,
        // and shots already at 0 or below were skipped.
        if (length(shot.pos - blast.centre) < blast.params.radius)
            shot.damage -= blast.params.amount;
    }
}

void blast_props(Game& game, const Blast& blast) {
    struct Struck {
        size_t prop;
        int damage;
    };
    std::vector<Struck> hits;
    const std::vector<Prop>& props = game.level.props;
    for (size_t i = 0; i < props.size(); ++i) {
        const Prop& prop = props[i];
        if (!prop.standing) continue;
        const float floor = level_floor_at(game.level, prop.pos);
        // Measured to the middle of the prop's height above the floor, not to its foot.
        const float distance =
            flat_distance(at_height(prop.pos, floor + prop.height / 2) - blast.centre);
        if (distance < blast.params.radius) hits.push_back({i, damage_at(blast, distance)});
    }
    for (const auto& [prop, damage] : hits) prop_take_hit(game, prop, damage);
}

void marine_knock(Player& marine, Vec2 way, float share, bool by_marine) {
    const float aside = by_marine ? 190 : 150;
    const float up = by_marine ? 640 : 150;  // enough for a jump on one's own rocket
    // Half a share of a marine's blast adds 95 sideways and 320 upward; a machine's adds 75 each
    // way.
    marine.velocity.x += share * aside * way.x;
    marine.velocity.z += share * aside * way.z;
    marine.velocity.y += share * up;
    if (share * up > 0) marine.on_ground = false;
}

void blast_marines(Game& game, const Blast& blast) {
    const BlastParams& params = blast.params;
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const Vec2 way = ground(marine.pos) - ground(blast.centre);
        // Never 0, since the direction is divided by it. A marine right over the blast has a zero
        // `way` and is only lifted.
        const float distance = std::max(length(way), 0.001f);
        // Compares the marine's feet with a level 20 below the centre. Height only admits or
        // excludes, at 110 up or down; the damage depends on the level distance alone.
        const float height = marine.pos.y - EYE_HEIGHT - (blast.centre.y - 20);
        if (!marine.alive || distance >= params.radius || std::abs(height) > 110) continue;
        const float share = 1 - distance / params.radius;
        // Without the lower limit of damage_at, so near the edge it can be 0.
        const int damage = truncate_to<int>(share * float(params.marine_amount));
        if (marine.state == IN_PLAY)
            marine_knock(marine, way * (1 / distance), share, params.by_marine);
        if (params.by_marine) {
            player_take_own_blast(game, i, damage, share);
        } else {
            player_take_damage(game, i, damage);
        }
    }
}

}  // namespace

void explosion_apply_damage(Game& game, Vec3 centre, const BlastParams& params,
                            const std::optional<ImpactPoint>& impact) {
    const Blast blast{centre, params};
    const bool hits_targets = params.by_marine && params.amount > 0;
    if (hits_targets) {
        blast_eyes(game, blast);
        blast_supports(game, blast);
    }
    // The blast's own event is added after eyes and supports are dealt with, but before titans,
    // machines, props and marines are hit; moving this call would reorder the events.
    explosion_spawn(game, centre, params, impact);
    if (hits_targets) blast_titans(game, blast);
    if (params.amount != 0) {
        for (size_t i = 0; i < game.machines.size(); ++i)
            if (machine_can_be_hit(game.machines[i])) blast_machine(game, i, blast);
    }
    // Not tied to the amount: 0 takes nothing off a shot, and marines are hurt by marine_amount
    // instead.
    blast_projectiles(game, blast);
    if (params.amount != 0) blast_props(game, blast);
    blast_marines(game, blast);
}

void explosion_spawn(Game& game, Vec3 centre, const BlastParams& params,
                     const std::optional<ImpactPoint>& impact) {
    const ImpactPoint place = impact.value_or(ImpactPoint{centre, {}});
    game_append_event(game, EventClass::blast, params.event_kind, place.point, place.direction,
                      params.gain, BLAST_LIFE);
    // Debris is stirred a little beyond the damage: a radius of 100 blows it about out to 110.
    debris_blow(game, centre, 1.1f * params.radius, 280, 150);
    const bool implodes = params.event_kind == EventKind::implosion_blast;
    const Vec3 fire = centre + Vec3{0, 6, 0}, smoke = centre + Vec3{0, 4, 0};
    // Fire goes before smoke, so when the particle list is nearly full it is the smoke that comes
    // up short.
    particles_burst(game, fire, 12, implodes ? 0xFF3C9C : 0xFF9A30, 230, implodes ? 1.4f : 2);
    particles_burst(game, smoke, implodes ? 16 : 6, 0x3A3430, 170, 3.2f);
}
