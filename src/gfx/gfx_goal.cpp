#include "gfx/gfx_goal.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>
#include <vector>

#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/ending.h"
#include "game/fog.h"
#include "game/game_messages.h"
#include "game/hides.h"
#include "game/wardens.h"
#include "gfx/gfx_route.h"
#include "levels/world.h"

namespace {

MapGoal goal_at(std::string text, Vec2 pos, MapGoalKind kind) {
    return {std::move(text), pos, kind};
}

// --- The goal: the first thing that still holds the marines up

bool is_first_sector(const Game& game) {
    return game.level.index == 0 && !game.level.seed;
}

// What a sector hides, by its name there: "FUSE (ENGINE HALL)".
std::optional<MapGoal> nearest_of(const Game& game, const Player& marine, std::string_view word,
                                  std::span<const Vec2> places) {
    if (places.empty()) return {};
    const Vec2 nearest = *std::ranges::min_element(
        places, {}, [&](Vec2 place) { return length(place - ground(marine.pos)); });
    return goal_at(fmt::format("{} ({})", word, sector_name_at(game, nearest)), nearest,
                   MapGoalKind::fuse);
}

std::optional<MapGoal> missing_fuse(const Game& game, const Player& marine) {
    const Level& level = game.level;
    if (game.fuses >= FUSES_NEEDED || std::ranges::none_of(level.doors, is_blast_door)) return {};
    std::vector<Vec2> fuses;
    for (const Pickup& pickup : game.pickups)
        if (pickup.kind == PickupKind::fuse && !pickup.taken) fuses.push_back(pickup.pos);
    return nearest_of(game, marine, level.fuse_word, fuses);
}

std::optional<MapGoal> standing_relay(const Game& game, const Player& marine) {
    const Level& level = game.level;
    std::vector<Vec2> relays;
    for (const PropLink& relay : level.breakers)
        if (relay_holds_gate(level, relay)) relays.push_back(level.props[relay.prop].pos);
    return nearest_of(game, marine, level.relay_word, relays);
}

std::optional<MapGoal> blast_door(const Level& level) {
    const auto door = std::ranges::find_if(level.doors, is_blast_door);
    if (door == level.doors.end()) return {};
    return goal_at("BLAST DOOR", cell_centre(door->cells[0]), MapGoalKind::blast_door);
}

std::optional<MapGoal> warden(const Game& game) {
    const auto& doors = game.level.doors;
    const auto door = std::ranges::find_if(
        doors, [](const Door& held) { return held.locked && !held.wardens.empty(); });
    if (door == doors.end()) return {};
    const auto guard = door_find_live_guard(game, size_t(door - doors.begin()));
    if (!guard) return {};
    const Machine& machine = game.machines[*guard];
    return goal_at("WARDEN: " + machine_display_name(machine), ground(machine.pos),
                   MapGoalKind::warden);
}

std::optional<MapGoal> valve(const Game& game) {
    const Level& level = game.level;
    const auto pool =
        std::ranges::find_if(level.pools, [](const Pool& full) { return full.valve_open <= 0; });
    if (pool == level.pools.end() || pool->valve >= level.props.size()) return {};
    const Vec2 pos = level.props[pool->valve].pos;
    return goal_at(fmt::format("VALVE ({})", sector_name_at(game, pos)), pos, MapGoalKind::valve);
}

std::optional<MapGoal> energy_pylon(const Level& level) {
    for (const uint64_t pylon : level.pylons) {
        if (pylon >= level.props.size() || !level.props[pylon].standing) continue;
        return goal_at("ENERGY PYLON", level.props[pylon].pos, MapGoalKind::energy_pylon);
    }
    return {};
}

std::optional<MapGoal> boss(const Game& game) {
    const auto machine = std::ranges::find_if(game.machines, [](const Machine& candidate) {
        return candidate.alive && is_boss_kind(candidate.kind);
    });
    if (machine != game.machines.end())
        return goal_at(machine_display_name(*machine), ground(machine->pos), MapGoalKind::boss);
    const auto titan = std::ranges::find_if(
        game.titan.list, [](const Titan& candidate) { return candidate.alive && candidate.boss; });
    if (titan == game.titan.list.end()) return {};
    return goal_at(std::string(TITAN_STATS[size_t(titan->kind)].display), ground(titan->pos),
                   MapGoalKind::boss);
}

std::optional<MapGoal> goal_of(const Game& game, const Player& marine) {
    if (game.boss_down) {  // whatever is still shut
        if (!game.level.exit || cycle_is_won(game)) return {};
        return goal_at("EXIT PORTAL", ground(*game.level.exit), MapGoalKind::exit);
    }
    if (is_first_sector(game)) {
        if (auto goal = missing_fuse(game, marine)) return goal;
        if (auto goal = blast_door(game.level)) return goal;
    }
    if (auto goal = valve(game)) return goal;  // a warden may wait below the acid
    if (auto goal = standing_relay(game, marine)) return goal;
    if (auto goal = warden(game)) return goal;
    if (auto goal = missing_fuse(game, marine)) return goal;
    if (auto goal = energy_pylon(game.level)) return goal;
    return boss(game);
}

// --- Machines on the radar

constexpr float HEARD_CELLS = 7;  // an alerted machine so near is known without being seen
constexpr float MEMORY = 3;       // seconds
constexpr float BOSS_MEMORY = 8;

struct Sighting {
    RadarContact contact{};
    bool alerted = false;
};

ContactClass contact_class(const Machine& machine) {
    if (is_boss_kind(machine.kind)) return ContactClass::boss;
    return machine.rank == MachineRank::common ? ContactClass::common : ContactClass::strong;
}

std::vector<Sighting> sightings_of(const Game& game) {
    std::vector<Sighting> all;
    for (const Machine& machine : game.machines) {
        if (!machine.alive || machine_is_buried(machine)) continue;
        const auto health = float(machine.health) / float(std::max(machine.max_health, 1));
        all.push_back({
            {machine.id, ground(machine.pos), machine.yaw, health, game.clock,
             contact_class(machine)},
            machine.awake
        });
    }
    const auto& titans = game.titan.list;
    for (size_t i = 0; i < titans.size(); ++i) {
        const Titan& titan = titans[i];
        if (!titan.alive) continue;
        const auto health = float(titan.health) / float(std::max(titan.max_health, 1));
        all.push_back({
            {FIRST_TITAN_CONTACT + int(i), ground(titan.pos), titan.yaw, health, game.clock,
             ContactClass::boss},
            true
        });
    }
    return all;
}

bool is_noticed(const Game& game, const Player* marine, const Sighting& sighting) {
    if (game.cheat.map_reveal >= 2) return true;
    const Vec2 pos = sighting.contact.pos;
    const Cell cell = world_cell_at(pos);
    if (fog_cell_in_view(game.fog, cell.x, cell.z)) return true;
    return marine && sighting.alerted &&
           length(pos - ground(marine->pos)) / CELL_SIZE <= HEARD_CELLS;
}

void contacts_step(MapRadarState& radar, const Game& game, const Player* marine,
                   const std::vector<Sighting>& sightings) {
    for (const Sighting& sighting : sightings) {
        if (!is_noticed(game, marine, sighting)) continue;
        const auto known =
            std::ranges::find(radar.contacts, sighting.contact.id, &RadarContact::id);
        if (known == radar.contacts.end())
            radar.contacts.push_back(sighting.contact);
        else
            *known = sighting.contact;
    }
    std::erase_if(radar.contacts, [&](const RadarContact& contact) {
        const bool is_boss = contact.contact_class == ContactClass::boss;
        const bool is_there = std::ranges::any_of(
            sightings, [&](const Sighting& sighting) { return sighting.contact.id == contact.id; });
        return !is_there || game.clock - contact.seen >= (is_boss ? BOSS_MEMORY : MEMORY);
    });
}

// --- Where the marine was hit from

constexpr float FARTHEST_ATTACKER = 1920;
constexpr size_t MOST_MARKS = 6;

// The nearest machine that knows of the marines gets the blame.
const Sighting* attacker_of(const std::vector<Sighting>& sightings, Vec2 at) {
    const Sighting* nearest = nullptr;
    float best = FARTHEST_ATTACKER;
    for (const Sighting& sighting : sightings) {
        const float distance = length(sighting.contact.pos - at);
        if (!sighting.alerted || distance >= best) continue;
        nearest = &sighting;
        best = distance;
    }
    return nearest;
}

void hit_mark(MapRadarState& radar, Vec2 pos, float clock) {
    const bool is_marked = std::ranges::any_of(radar.hits, [&](const HitMark& mark) {
        return clock - mark.time < 0.4f && length(mark.pos - pos) < CELL_SIZE;
    });
    if (!is_marked) radar.hits.push_back({pos, clock});
}

void hits_step(MapRadarState& radar, const Game& game, const Player* marine,
               const std::vector<Sighting>& sightings) {
    if (marine) {
        if (marine->alive && radar.last_health && marine->health < *radar.last_health)
            if (const Sighting* attacker = attacker_of(sightings, ground(marine->pos)))
                hit_mark(radar, attacker->contact.pos, game.clock);
        radar.last_health = marine->health;
    }
    std::erase_if(radar.hits,
                  [&](const HitMark& mark) { return game.clock - mark.time >= HIT_MARK_TIME; });
    if (radar.hits.size() > MOST_MARKS) radar.hits.erase(radar.hits.begin());
}

// Another sector, or the same one from its start.
void radar_renew(MapRadarState& radar, const Game& game) {
    if (sector_is_new(radar.sector, game) || radar.last_clock > game.clock + 0.5f)
        radar = {.sector = game.visit.entry};
    radar.last_clock = game.clock;
}

void route_step(MapRadarState& radar, const Game& game, const Player* marine,
                const std::optional<MapGoal>& goal) {
    if (!marine || !marine->alive || !goal) {
        radar.route.clear();
        radar.route_key.reset();
        return;
    }
    const Cell from = world_cell_at(ground(marine->pos));
    const Cell to = world_cell_at(goal->pos);
    const std::array<int, 4> key{from.x, from.z, to.x, to.z};
    if (radar.route_key == key) return;
    radar.route_key = key;
    radar.route = map_route_find(game.level, from, to);
}

}  // namespace

std::optional<MapGoal> map_goal_route(MapRadarState& radar, const Game& game) {
    const Player* marine = local_marine(game);
    const std::optional<MapGoal> goal = marine ? goal_of(game, *marine) : std::nullopt;
    const std::vector<Sighting> sightings = sightings_of(game);
    radar_renew(radar, game);
    contacts_step(radar, game, marine, sightings);
    hits_step(radar, game, marine, sightings);
    route_step(radar, game, marine, goal);
    return goal;
}
