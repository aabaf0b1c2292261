/*
 * Handles shots at props: finding the prop that a ray meets, wearing it down, and what follows
 * when it breaks. prop_take_hit is the centre: a valve only opens its pool, while a prop without
 * health is marked as fallen before debris, loot, pylons, relays and gates are dealt with in turn.
 * Those later steps keep no counts but work from the standing flags of the props. Fallen reactors
 * are found separately by reactors_step, which turns them into power cuts.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <string>

#include "base/few.h"
#include "base/hashes.h"
#include "base/lists.h"
#include "base/tables.h"
#include "enemies/parts.h"
#include "enemies/titan_fight.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/drains.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "game/loot.h"
#include "game/task.h"
#include "levels/world.h"

// Props that are shot at: what they drop, and what falls with them.

namespace {

struct PropRemains {
    PropKind kind;
    size_t bits;
    uint32_t colour;
    float size;
    uint32_t loot_chance;  // in a hundred
    Few<PickupKind, 3> loot;
};
constexpr auto PROP_REMAINS = [] {
    using enum PropKind;
    using enum PickupKind;
    // Rows are looked up by the number of their kind, so they must keep the order of PropKind, and
    // a new kind needs its row in the right place.
    return std::to_array<PropRemains>({
        {crate,   9,  0x4E5048, 4.6f, 38, {shells, nails, health} },
        {barrel,  10, 0x6A4028, 4.6f, 46, {shells, health, armour}},
        {console, 12, 0x48545C, 4.2f, 55, {nails, cells, health}  },
        {pipes,   14, 0x687078, 4.6f, 42, {rockets, nails}        },
        {reactor, 26, 0xFF8030, 7.5f, 80, {cells, rockets, armour}},
        {pod,     10, 0x406048, 4.6f, 48, {health, cells}         },
        {cocoon,  8,  0x3A3438, 5,    62, {armour, health}        },
        {valve,   8,  0x3A3438, 5,    62, {armour, health}        },
        {crystal, 18, 0x70C8FF, 3.2f, 62, {armour, health}        },
        {strut,   16, 0x806A50, 2.6f, 62, {armour, health}        },
        {charge,  20, 0xFF9040, 2.4f, 62, {armour, health}        },
    });
}();
static_assert(table_is_complete(PROP_REMAINS, &PropRemains::kind));

// Whether the prop is a valve: shots open it and do it no harm.
bool valve_turn(Game& game, size_t prop) {
    const auto pool = std::ranges::find(game.level.pools, prop, &Pool::valve);
    if (pool == game.level.pools.end()) return false;
    // A hit on a valve that is already open is still used up here, so it never costs the prop
    // health.
    if (pool->valve_open <= 0) pool_valve_open(game, *pool);
    return true;
}

void prop_drop_loot(Game& game, size_t index) {
    const Prop& prop = game.level.props[index];
    const PropRemains& remains = PROP_REMAINS[size_t(prop.kind)];
    // The roll comes from the kind and index of the prop, not from a running generator, so the
    // same prop gives the same result.
    uint32_t roll = loot_hash(uint32_t(prop.kind), uint32_t(index));
    roll ^= roll >> 13;
    // A crate whose mixed roll is 1000 passes, as 1000 % 100 = 0 is below 38. The choice uses
    // higher bits: 1000 >> 8 is 3, and 3 % 3 picks the first, shells.
    if (roll % 100 >= remains.loot_chance) return;
    loot_spawn_pickup(game, remains.loot[(roll >> 8) % remains.loot.size()], prop.pos);
}

void pylon_count_tell(Game& game) {
    const SectorTask task = pylon_task(game);
    game_post_hud_message(
        game, EVERYBODY,
        fmt::format("ENERGY PYLON {}/{} DOWN - NEXT: {}", task.all - task.left.size(), task.all,
                    place_names(game, task.left)),
        3);
}

// Without a pylon left the sealed machines wake.
void pylon_falls(Game& game, size_t index) {
    if (!list_has(game.level.pylons, index)) return;
    // The fallen pylon no longer stands at this point, so the count holds only the others.
    if (standing_pylons(game.level) > 0) return pylon_count_tell(game);
    bool somebody_woke = false;
    for (Machine& machine : game.machines) {
        if (!machine.alive || !machine.sealed) continue;
        machine.sealed = false;
        somebody_woke = true;
        if (const Player* marine = nearest_marine(game, machine.pos))
            machine_alert_toward(machine, ground(marine->pos));
    }
    // Nothing is announced when no living sealed machine was left to wake.
    if (somebody_woke)
        game_post_hud_message(
            game, EVERYBODY,
            fmt::format("PYLONS DOWN - {} AWAKENS!", sector_giant_display_name(game)), 4.5f);
}

struct RelayGroup {
    size_t all = 0;
    size_t down = 0;
};
RelayGroup relay_group(const Level& level, uint8_t number) {
    RelayGroup group;
    for (const PropLink& relay : level.breakers) {
        if (relay.number != number) continue;
        group.all += 1;
        // Adds 1 for a relay that has fallen and 0 for one that stands.
        group.down += !level.props[relay.prop].standing;
    }
    return group;
}

bool has_relays(const Level& level) {
    return level.relay_word == "RELAY";
}

void relay_count_tell(Game& game, size_t index) {
    const Level& level = game.level;
    const auto relay = std::ranges::find(level.breakers, index, &PropLink::prop);
    if (relay == level.breakers.end()) return;
    const auto [all, down] = relay_group(level, relay->number);
    // The last relay of a group is left to gates_check, which tells of the open gate instead.
    if (down >= all) return;
    std::vector<Vec2> left;
    for (const PropLink& other : level.breakers) {
        const Prop& prop = level.props[other.prop];
        if (other.number == relay->number && prop.standing) left.push_back(prop.pos);
    }
    const std::string next = place_names(game, left);
    game_post_hud_message(
        game, EVERYBODY,
        has_relays(level)
            ? fmt::format("RELAY {}/{} DOWN - NEXT: {}", down, all, next)
            : fmt::format("{} {}/{} LIT - NEXT: {}", level.relay_word, down, all, next),
        3);
}

void gate_open_tell(Game& game, const Door& gate, size_t relays) {
    const std::string place = door_place_name(game, gate);
    game_post_hud_message(game, EVERYBODY,
                          has_relays(game.level) ? fmt::format("RELAY DOWN - {} OPEN", place)
                                                 : fmt::format("ALL {} {}S LIT - {} OPEN", relays,
                                                               game.level.relay_word, place),
                          3.5f);
}

// Gates whose relays are all down open.
void gates_check(Game& game) {
    // One flag for each gate number: several doors may share a number, and all of them open but
    // only the first is announced.
    std::array<bool, 256> told{};
    for (Door& door : game.level.doors) {
        if (!door.locked || !gate_is_free(game.level, door)) continue;
        door.locked = false;
        // The exchange returns the old flag while setting it, so it lets through the first door of
        // a number alone.
        if (!std::exchange(told[door.gate], true))
            gate_open_tell(game, door, relay_group(game.level, door.gate).all);
    }
}

PowerCut power_cut_at(const Level& level, size_t index) {
    const Prop& reactor = level.props[index];
    const Cell cell = world_cell_at(reactor.pos);
    PowerCut cut{.prop = index, .pos = reactor.pos};
    for (const Zone& zone : level.zones) {
        // The first zone that holds the reactor's cell wins. Without one in_zone is not set here,
        // and power_cut_reaches goes by distance unless it is 1.
        if (!rect_has(zone, cell)) continue;
        cut.in_zone = 1;
        cut.x0 = zone.x0;
        cut.z0 = zone.z0;
        cut.x1 = zone.x1;
        cut.z1 = zone.z1;
        break;
    }
    return cut;
}

}  // namespace

std::string relay_name(const Level& level) {
    return has_relays(level) ? level.relay_word : level.relay_word + " LOCK";
}

size_t standing_pylons(const Level& level) {
    return size_t(std::ranges::count_if(level.pylons,
                                        [&](size_t prop) { return level.props[prop].standing; }));
}

bool gate_is_free(const Level& level, const Door& door) {
    const RelayGroup group = relay_group(level, door.gate);
    // A gate number of 0 means no relays. The count must be above zero, or a gate without any
    // relay would pass as 0 of 0.
    return door.gate && group.all > 0 && group.down == group.all;
}

Vec3 prop_middle(const Level& level, const Prop& prop) {
    return at_height(prop.pos, level_floor_at(level, prop.pos) + 0.6f * prop.height);
}

bool prop_take_hit(Game& game, size_t index, int damage) {
    // Valves are dealt with before damage and standing are looked at. False means only that the
    // prop did not break, not that the shot had no effect.
    if (game.is_predicted || valve_turn(game, index)) return false;
    if (index >= game.level.props.size()) return false;
    Prop& prop = game.level.props[index];
    if (damage <= 0 || !prop.standing) return false;
    prop.hp -= damage;
    if (prop.hp > 0) return false;

    prop.hp = 0;
    // Must come before the calls below, since pylons, relays and gates are counted by this flag.
    prop.standing = false;
    // ray_hit_props skips props without a radius.
    prop.radius = 0;
    prop_break_debris(game, index);
    prop_drop_loot(game, index);
    pylon_falls(game, index);
    relay_count_tell(game, index);
    gates_check(game);
    return true;
}

void prop_break_debris(Game& game, size_t index) {
    const Prop& prop = game.level.props[index];
    const PropRemains& remains = PROP_REMAINS[size_t(prop.kind)];
    const float floor = level_floor_at(game.level, prop.pos);
    particles_burst(game, at_height(prop.pos, floor + 0.55f * prop.height), remains.bits,
                    remains.colour, 160, remains.size);
    particles_burst(game, at_height(prop.pos, floor + 0.35f * prop.height), 4, 0x3A3430, 110, 2.6f);
}

std::optional<PropHit> ray_hit_props(const Game& game, Vec3 origin, Vec3 direction, float limit) {
    constexpr float MARGIN = 3;
    constexpr float DEPTH_MARGIN = 4;
    const Vec2 along = ground(direction);
    // The squared length of the ray on the ground. With a ground length of 0.6 and a prop 60
    // ahead, t is 60 * 0.6 / 0.36 = 100. The lower bound keeps a vertical shot from dividing by
    // zero.
    const float steepness = std::max(dot(along, along), 0.0001f);
    std::optional<PropHit> hit;
    for (size_t i = 0; i < game.level.props.size(); ++i) {
        const Prop& prop = game.level.props[i];
        if (!prop.standing || prop.radius <= 0) continue;
        const Vec2 place = prop.pos;
        const float t = dot(place - ground(origin), along) / steepness;
        // After a hit its distance becomes the limit, so the nearest prop wins whatever the order
        // of the list.
        if (t < 0 || t > (hit ? hit->distance : limit)) continue;
        const Vec3 point = origin + direction * t;
        if (length(ground(point) - place) > prop.radius + MARGIN) continue;
        // Height is checked only at the point where the ray passes nearest to the prop's axis.
        const float above = point.y - level_floor_at(game.level, prop.pos);
        if (above < -DEPTH_MARGIN || above > prop.height) continue;
        hit = {t, i};
    }
    return hit;
}

bool power_cut_reaches(const PowerCut& cut, Vec2 place) {
    if (cut.in_zone != 1) return length(place - cut.pos) < POWER_CUT_RADIUS;
    return rect_has(cut, world_cell_at(place));
}

void reactors_step(Game& game) {
    constexpr float LONG_DARK = 10;
    // Done before new cuts are added, so a cut does not age in the tick in which it appears.
    for (PowerCut& cut : game.power_cuts) cut.age += TICK;
    const bool falls_now = game.clock > 0;
    const std::vector<Prop>& props = game.level.props;
    for (size_t i = 0; i < props.size(); ++i) {
        if (props[i].kind != PropKind::reactor || props[i].standing) continue;
        // Fallen reactors are met again in every tick, and this keeps each to a single cut.
        if (std::ranges::find(game.power_cuts, i, &PowerCut::prop) != game.power_cuts.end())
            continue;
        game.power_cuts.push_back(power_cut_at(game.level, i));
        if (!falls_now) game.power_cuts.back().age = LONG_DARK;
        // Sectors with pylons do not get this line.
        if (falls_now && game.level.pylons.empty())
            game_set_hud_text(game, "GENERATOR DOWN - LIGHTS OUT", 2.5f);
    }
}
