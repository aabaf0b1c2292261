/*
 * Decides what the local marine should head for, and keeps the radar's memory of machines noticed,
 * hits taken and the way to the goal. map_goal_route runs the steps in a fixed order: renew the
 * memory for a new sector, choose the goal, list the live machines and titans once as sightings,
 * feed that list to the contacts and the hit marks, then find the route. What is remembered
 * between calls sits in MapRadarState; the chosen task and the route are each kept under a key and
 * worked out again only when that key changes.
 */
#include "gfx/gfx_goal.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "base/lists.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/ending.h"
#include "game/fog.h"
#include "game/game_messages.h"
#include "game/hides.h"
#include "game/shots.h"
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

std::optional<MapGoal> blast_door(const Level& level) {
    const auto door = std::ranges::find_if(level.doors, is_blast_door);
    if (door == level.doors.end()) return {};
    // The goal points at the door's first cell, so the door must have one.
    return goal_at("BLAST DOOR", cell_centre(door->cells[0]), MapGoalKind::blast_door);
}

std::optional<MapGoal> warden(const Game& game) {
    const auto& doors = game.level.doors;
    // Only the first locked door with wardens counts; if no live guard is found for it, later
    // doors are not tried.
    const auto door = std::ranges::find_if(
        doors, [](const Door& held) { return held.locked && !held.wardens.empty(); });
    if (door == doors.end()) return {};
    const auto guard = door_find_live_guard(game, size_t(door - doors.begin()));
    if (!guard) return {};
    const Machine& machine = game.machines[*guard];
    return goal_at("WARDEN: " + machine_display_name(machine), ground(machine.pos),
                   MapGoalKind::warden);
}

// Whatever has to be found, shot or opened, in no order; last the warden of the first shut gate.
std::vector<MapGoal> tasks_of(const Game& game) {
    const Level& level = game.level;
    std::vector<MapGoal> tasks;
    const auto add = [&](std::string_view word, Vec2 pos, MapGoalKind kind) {
        tasks.push_back(
            goal_at(fmt::format("{} ({})", word, sector_name_at(game, pos)), pos, kind));
    };
    // A pool whose valve index lies past the props adds no task.
    for (const Pool& pool : level.pools)
        if (pool.valve_open <= 0 && pool.valve < level.props.size())
            add("VALVE", level.props[pool.valve].pos, MapGoalKind::valve);
    for (const PropLink& relay : level.breakers)
        if (relay_holds_gate(level, relay))
            add(level.relay_word, level.props[relay.prop].pos, MapGoalKind::fuse);
    if (game.fuses < FUSES_NEEDED && std::ranges::any_of(level.doors, is_blast_door))
        for (const Pickup& pickup : game.pickups)
            if (pickup.kind == PickupKind::fuse && !pickup.taken)
                add(level.fuse_word, pickup.pos, MapGoalKind::fuse);
    for (const uint64_t pylon : level.pylons)
        if (pylon < level.props.size() && level.props[pylon].standing)
            tasks.push_back(
                goal_at("ENERGY PYLON", level.props[pylon].pos, MapGoalKind::energy_pylon));
    if (auto guard = warden(game)) tasks.push_back(std::move(*guard));
    return tasks;
}

// The nearest one to which a way leads; a warden only when he stands before all others. It stays
// until another one is much nearer.
size_t task_choose(const Game& game, const Player& marine, const std::vector<MapGoal>& tasks,
                   Vec2 last) {
    // With the last task 1000 units away, another has to be nearer than 600 to replace it.
    // AFTER_ALL puts a warden behind other tasks that are equally in reach.
    constexpr float STAYS = 0.6f, AFTER_ALL = 1e6f;
    const auto distance = [&](size_t i) {
        const float way = length(tasks[i].pos - ground(marine.pos));
        if (tasks[i].kind == MapGoalKind::warden) return way + AFTER_ALL;
        // The last task is recognised by its place, because its index shifts as tasks are done.
        return tasks[i].pos == last ? STAYS * way : way;
    };
    std::vector<Cell> cells;
    for (const MapGoal& task : tasks) cells.push_back(world_cell_at(task.pos));
    const std::vector<bool> in_reach =
        map_goals_in_reach(game.level, world_cell_at(ground(marine.pos)), cells);
    size_t best = 0;
    // false sorts before true, so reach decides before distance: a warden in reach beats a valve
    // that is not.
    for (size_t i = 1; i < tasks.size(); ++i)
        if (std::pair(!in_reach[i], distance(i)) < std::pair(!in_reach[best], distance(best)))
            best = i;
    return best;
}

// Sought anew only when the marine has moved on or something has changed.
MapGoal task_of(MapRadarState& radar, const Game& game, const Player& marine,
                const std::vector<MapGoal>& tasks) {
    const Cell from = world_cell_at(ground(marine.pos));
    const auto shut = std::ranges::count(game.level.doors, true, &Door::locked);
    const std::array<int, 4> key{from.x, from.z, int(tasks.size()), int(shut)};
    if (radar.task_key != key) {
        radar.task_key = key;
        radar.task = task_choose(game, marine, tasks, radar.task_pos);
    }
    // tasks must not be empty; goal_of asks for the boss in that case. The place is read afresh on
    // every call, so a warden that walks is followed without choosing again.
    const MapGoal& task = tasks[std::min(radar.task, tasks.size() - 1)];
    radar.task_pos = task.pos;
    return task;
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

std::optional<MapGoal> goal_of(MapRadarState& radar, const Game& game, const Player& marine) {
    if (game.boss_down) {  // whatever is still shut
        if (!game.level.exit || cycle_is_won(game)) return {};
        return goal_at("EXIT PORTAL", ground(*game.level.exit), MapGoalKind::exit);
    }
    // Once enough fuses are held, the blast door of the first sector comes before all other tasks.
    // Without such a door the tasks are looked at as usual.
    if (is_first_sector(game) && game.fuses >= FUSES_NEEDED)
        if (auto goal = blast_door(game.level)) return goal;
    const std::vector<MapGoal> tasks = tasks_of(game);
    return tasks.empty() ? boss(game) : task_of(radar, game, marine, tasks);
}

// --- Machines on the radar

constexpr float HEARD_CELLS = 7;  // an alerted machine so near is known without being seen
constexpr float MEMORY = 3;       // seconds
constexpr float BOSS_MEMORY = 8;

// One live machine or titan as it is now. The contact may outlive the call in the radar; the rest
// only serves to decide who is noticed and who is to blame.
struct Sighting {
    RadarContact contact{};
    bool alerted = false;
    MachineKind kind = MachineKind::none;  // also a titan's
    std::optional<Vec3> aim_point{};       // titans are too large for one
};

ContactClass contact_class(const Machine& machine) {
    if (is_boss_kind(machine.kind)) return ContactClass::boss;
    return machine.rank == MachineRank::common ? ContactClass::common : ContactClass::strong;
}

std::vector<Sighting> sightings_of(const Game& game) {
    std::vector<Sighting> all;
    for (const Machine& machine : game.machines) {
        if (!machine.alive || machine.closed) continue;
        const auto health = float(machine.health) / float(std::max(machine.max_health, 1));
        all.push_back({
            {machine.id, ground(machine.pos), machine.yaw, health, game.clock,
             contact_class(machine)},
            machine.awake && !machine.sealed,
            machine.kind,
            machine_aim_point(machine)
        });
    }
    const auto& titans = game.titan.list;
    for (size_t i = 0; i < titans.size(); ++i) {
        const Titan& titan = titans[i];
        if (!titan.alive) continue;
        const auto health = float(titan.health) / float(std::max(titan.max_health, 1));
        // Titan ids are counted from FIRST_TITAN_CONTACT by place in the list, to keep them apart
        // from machine ids. Kind and aim point stay unset, so attacker_of asks no clear line for a
        // titan.
        all.push_back({
            {FIRST_TITAN_CONTACT + int(i), ground(titan.pos), titan.yaw, health, game.clock,
             ContactClass::boss},
            true
        });
    }
    return all;
}

bool hides_something(const Door* door) {
    return door && door->locked && (door->secret || door->closet);
}

// Whether a closet's door, or a secret one, still shuts the small room around the cell off from the
// marine.
bool lies_in_wait(const Level& level, Cell at, Cell marine) {
    constexpr size_t LARGEST_CLOSET = 60;  // cells
    // room is both the cells found and the queue still to be searched, hence the loop by index:
    // push_back may move the elements.
    std::vector<Cell> room{at};
    bool is_shut = false;
    for (size_t i = 0; i < room.size(); ++i) {
        for (const Cell side : CELL_SIDES) {
            const Cell next = room[i] + side;
            if (!world_cell_is_open(level, next) || list_has(room, next)) continue;
            // A hiding door is an edge of the room and is not passed; finding one is what makes
            // the answer true once the search runs dry.
            if (hides_something(world_door_at(level, next))) {
                is_shut = true;
                continue;
            }
            // Meeting the marine's cell, or a 61st cell, means the place is not a closed closet.
            if (next == marine || room.size() == LARGEST_CLOSET) return false;
            room.push_back(next);
        }
    }
    return is_shut;
}

bool is_noticed(const Game& game, const Player* marine, const Sighting& sighting) {
    if (game.cheat.map_reveal >= 2) return true;
    const Vec2 pos = sighting.contact.pos;
    const Cell cell = world_cell_at(pos);
    if (fog_cell_in_view(game.fog, cell.x, cell.z)) return true;
    // Hearing needs a marine and an alerted machine within 7 cells; the search of the room comes
    // last because it is the costliest test.
    return marine && sighting.alerted &&
           length(pos - ground(marine->pos)) / CELL_SIZE <= HEARD_CELLS &&
           !lies_in_wait(game.level, cell, world_cell_at(ground(marine->pos)));
}

void contacts_step(MapRadarState& radar, const Game& game, const Player* marine,
                   const std::vector<Sighting>& sightings) {
    for (const Sighting& sighting : sightings) {
        if (!is_noticed(game, marine, sighting)) continue;
        // Contacts that go unnoticed are not touched, so they stay at the place where they were
        // last noticed until the memory runs out.
        const auto known =
            std::ranges::find(radar.contacts, sighting.contact.id, &RadarContact::id);
        if (known == radar.contacts.end())
            radar.contacts.push_back(sighting.contact);
        else
            *known = sighting.contact;
    }
    // Dead or closed machines are no longer among the sightings and vanish at once. Others fade by
    // time: last noticed at 10, a boss goes at 18 and anything else at 13.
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

// Whether machines of the kind have hurt marines since the last picture.
bool did_harm(const MapRadarState& radar, const Game& game, size_t kind) {
    // Damage totals per kind are compared with the copy from the last call; a grown total convicts
    // the kind, whichever marine was hurt.
    return kind < radar.harm.size() && game.harm.damage_by_kind[kind] > radar.harm[kind];
}

bool somebody_did_harm(const MapRadarState& radar, const Game& game) {
    return radar.harm != game.harm.damage_by_kind;
}

// What falls from the sky tells nothing about who called it.
std::vector<ShotSeen> shots_of_machines(const Game& game) {
    std::vector<ShotSeen> shots;
    for (const Projectile& shot : game.projectiles) {
        const Vec2 course = ground(shot.dir);
        if (shot.from_marine || length(course) < 0.5f) continue;
        const Vec2 at = ground(shot.pos);
        // Traced back in a straight line: at speed 600, level and 0.5 old, the shot started 300
        // units behind its place.
        shots.push_back({at, at - course * (projectile_speed(shot) * shot.age), shot.age,
                         size_t(shot.source_kind)});
    }
    return shots;
}

// The shot that has just struck the marine, or burst beside it.
const ShotSeen* shot_that_hit(const MapRadarState& radar, const Game& game, Vec2 at) {
    const bool is_kind_known = somebody_did_harm(radar, game);
    const ShotSeen* nearest = nullptr;
    float best = 160;
    // radar.shots is the list of the last call, since a shot that has struck may be gone from the
    // game by now.
    for (const ShotSeen& shot : radar.shots) {
        const float distance = length(shot.pos - at);
        if (distance >= best || (is_kind_known && !did_harm(radar, game, shot.kind))) continue;
        nearest = &shot;
        best = distance;
    }
    return nearest;
}

// Whoever can have struck the marine: awake, of the right kind, with no wall between them, and not
// far from where the shot was fired.
const Sighting* attacker_of(const MapRadarState& radar, const Game& game, const Player& marine,
                            const std::vector<Sighting>& sightings, const ShotSeen* shot) {
    constexpr float STRIDE = 60, PACE = 120;  // that it may have gone since, and more each second
    const bool is_kind_known = somebody_did_harm(radar, game);
    const Vec2 from = shot ? shot->start : ground(marine.pos);
    const Sighting* guilty = nullptr;
    // With a shot the search runs around its start, as far as the shooter can have gone: 60 + 120
    // * 0.5 = 120 units for a shot aged 0.5. Without one it runs around the marine, out to 1920.
    float best = shot ? STRIDE + PACE * shot->age : FARTHEST_ATTACKER;
    for (const Sighting& sighting : sightings) {
        const float distance = length(sighting.contact.pos - from);
        const auto kind = size_t(sighting.kind);
        if (!sighting.alerted || distance >= best || (shot && kind != shot->kind)) continue;
        if (is_kind_known && !did_harm(radar, game, kind)) continue;
        if (sighting.aim_point && !world_line_clear(game.level, *sighting.aim_point, marine.pos))
            continue;
        guilty = &sighting;
        best = distance;
    }
    return guilty;
}

// A rocket of the marine itself or of a mate that has just gone off beside it.
const GameEvent* squad_blast_near(const Game& game, Vec2 at) {
    using enum EventKind;
    constexpr float REACH = 200;
    constexpr std::array KINDS{rocket_blast, seeker_blast, implosion_blast};
    // Takes the first fitting event of the list, not the nearest.
    const auto blast = std::ranges::find_if(game.events, [&](const GameEvent& event) {
        return std::ranges::find(KINDS, event.kind) != KINDS.end() && event.source != 255 &&
               length(ground(event.pos) - at) < REACH;
    });
    return blast == game.events.end() ? nullptr : &*blast;
}

// Where the harm came from that the marine has just taken. Only who surely did it is named.
std::optional<HitMark> blame(const MapRadarState& radar, const Game& game, const Player& marine,
                             const std::vector<Sighting>& sightings) {
    const Vec2 at = ground(marine.pos);
    const bool is_kind_known = somebody_did_harm(radar, game);
    // A squad blast is considered only if no kind's damage total has changed. After that a machine
    // that fits is marked where it stands now, and failing that the start of the shot, without a
    // name. With none of these there is no mark.
    if (const GameEvent* blast = is_kind_known ? nullptr : squad_blast_near(game, at))
        return HitMark{ground(blast->pos), game.clock,
                       blast->source == game.local_id ? "OWN BLAST" : "SQUAD BLAST"};
    const ShotSeen* shot = shot_that_hit(radar, game, at);
    if (const Sighting* attacker = attacker_of(radar, game, marine, sightings, shot)) {
        HitMark hit{attacker->contact.pos, game.clock};
        if (is_kind_known) hit.name = MACHINE_NAMES[size_t(attacker->kind)].display[0];
        return hit;
    }
    if (shot) return HitMark{shot->start, game.clock};
    return {};
}

void hit_mark(MapRadarState& radar, const HitMark& hit) {
    const bool is_marked = std::ranges::any_of(radar.hits, [&](const HitMark& mark) {
        // Harm from one place in quick succession shares a mark. The mark keeps its first time, so
        // lasting fire makes a new one after 0.4.
        return hit.time - mark.time < 0.4f && length(mark.pos - hit.pos) < CELL_SIZE;
    });
    if (!is_marked) radar.hits.push_back(hit);
}

void hits_step(MapRadarState& radar, const Game& game, const Player* marine,
               const std::vector<Sighting>& sightings) {
    if (marine) {
        // blame compares the game with what the last call remembered, so it must run before
        // last_health, harm and shots are overwritten below. While last_health is still empty no
        // mark is made.
        if (marine->alive && radar.last_health && marine->health < *radar.last_health)
            if (const auto hit = blame(radar, game, *marine, sightings)) hit_mark(radar, *hit);
        radar.last_health = marine->health;
        radar.harm = game.harm.damage_by_kind;
        radar.shots = shots_of_machines(game);
    }
    // Marks run out even without a local marine.
    std::erase_if(radar.hits,
                  [&](const HitMark& mark) { return game.clock - mark.time >= HIT_MARK_TIME; });
    // At most one mark is added in a call, so dropping the oldest one keeps the limit.
    if (radar.hits.size() > MOST_MARKS) radar.hits.erase(radar.hits.begin());
}

// Another sector, or the same one from its start.
void radar_renew(MapRadarState& radar, const Game& game) {
    // A clock that has gone back by more than 0.5 means the same sector began again; smaller steps
    // back are let pass. Everything remembered is dropped, so no old contact, health or route is
    // judged against the new game.
    if (sector_is_new(radar.sector, game) || radar.last_clock > game.clock + 0.5f)
        radar = {.sector = game.visit.entry};
    radar.last_clock = game.clock;
}

void route_step(MapRadarState& radar, const Game& game, const Player* marine,
                const std::optional<MapGoal>& goal) {
    // The key goes with the route; were it kept, a goal returning in the same cells would find the
    // route still empty.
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
    radar_renew(radar, game);
    const Player* marine = local_marine(game);
    const std::optional<MapGoal> goal = marine ? goal_of(radar, game, *marine) : std::nullopt;
    const std::vector<Sighting> sightings = sightings_of(game);
    contacts_step(radar, game, marine, sightings);
    hits_step(radar, game, marine, sightings);
    route_step(radar, game, marine, goal);
    return goal;
}
