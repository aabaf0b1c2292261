/*
 * Finds out how far a walker gets in a level, without running the game. level_play works on a copy
 * of the level: walk floods the grid from the start and marks the cells it reaches, then a row of
 * deeds uses those marks to open doors, shoot props and drain pools in the copy. Each change may
 * free more cells, so both repeat until a round of deeds changes nothing. Marks and opened doors
 * hold the number of their round, with 0 for not yet. Faults are gathered on the way.
 */
#include "levels/levels_play.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/trig.h"
#include "enemies/kinds.h"
#include "game/player.h"
#include "levels/world.h"

namespace {

// Used to test whether a cell has room, to keep away from machines that stand still, and as the
// radius of things that are no machines.
constexpr float WALKER_RADIUS = 14;

bool never_moves(SpawnKind kind) {
    using enum SpawnKind;
    return kind == gardener || kind == obelisk || kind == turret || kind == arsenal;
}

bool is_locked(const Level& level, Cell cell) {
    return std::ranges::any_of(level.doors, [&](const Door& door) {
        return door.locked && std::ranges::find(door.cells, cell) != door.cells.end();
    });
}

bool is_under_rubble(const Level& level, Cell cell) {
    return std::ranges::any_of(level.cell_sets, [&](const CellSet& set) {
        // A state below 0 means that the rubble still lies there; cell_set_land lifts it above
        // that.
        return set.kind == CellSetKind::rubble && set.state < 0 &&
               std::ranges::find(set.cells, cell) != set.cells.end();
    });
}

// Cells in whose middle nobody can stand, whatever the neighbours are like.
std::vector<uint8_t> closed_cells(const LevelPlay& play) {
    const Level& level = play.level;
    // One entry per cell, row after row, in the order of the level's own lists.
    std::vector<uint8_t> closed(level.kind.size());
    for (size_t i = 0; i < closed.size(); ++i) {
        // With a width of 20, entry 47 is x 7 in row 2.
        const Cell cell{int(i % level.width), int(i / level.width)};
        const Vec2 centre = cell_centre(cell);
        const auto within = [&](float x, float z, float distance) {
            return length(centre - Vec2{x, z}) < distance;
        };
        const float floor = world_floor_at(level, cell);
        // Rebuilt for each walk, because the deeds change what is asked here: doors unlock, pools
        // drain, rubble goes and props fall. Liquid closes a cell until it is drained or bridged.
        closed[i] = !world_cell_is_open(level, cell) || level.liquid[i] || is_locked(level, cell) ||
                    is_under_rubble(level, cell) ||
                    !world_circle_fits(level, centre, WALKER_RADIUS, floor, true) ||
                    std::ranges::any_of(level.props,
                                        [&](const Prop& prop) {
                                            // Tests the middle of the cell alone, so a prop in a
                                            // neighbouring cell can close this one as well.
                                            return prop.standing && prop.radius > 0 &&
                                                   within(prop.pos.x, prop.pos.z, prop.radius + 17);
                                        }) ||
                    std::ranges::any_of(level.vaults, [&](const Vault& vault) {
                        return within(vault.pos.x, vault.pos.z, 36);
                    });
    }
    for (size_t i = 0; i < level.things.size(); ++i) {
        const Thing& thing = level.things[i];
        // Other machines walk about and block no cell for good. These do until they have fallen,
        // so a passage behind one opens in a later walk.
        if (!never_moves(thing.kind) || play.fallen[i]) continue;
        const float reach = thing_radius(level, i) + WALKER_RADIUS;
        for (size_t c = 0; c < closed.size(); ++c) {
            const Vec2 centre = cell_centre({int(c % level.width), int(c / level.width)});
            if (length(centre - thing.pos) < reach) closed[c] = true;
        }
    }
    return closed;
}

// Whether floors count at the height they have now, or lifts may carry the walker.
enum class Lifts { stand, travel };

bool step_is_possible(const Level& level, Cell from, Cell to, Lifts lifts) {
    float here = world_floor_at(level, from);
    float there = world_floor_at(level, to);
    if (lifts == Lifts::travel) {
        // One leaves a lift at its upper end and boards it at its lower one. A lift between 0 and
        // 128 thus counts as 128 when stepping off and as 0 when stepping on.
        if (const MovingFloor* lift = world_lift_at(level, from))
            here = std::max(lift->from, lift->to);
        if (const MovingFloor* lift = world_lift_at(level, to))
            there = std::min(lift->from, lift->to);
    }
    // Only the climb is limited; a drop may have any depth, which is why a way there need not be a
    // way back. Headroom is measured from the higher of the two floors, as the body passes the
    // edge at that height.
    return there <= here + STEP_HEIGHT &&
           world_ceiling_at(level, to) - std::max(here, there) >= BODY_HEIGHT;
}

enum class Way { there, back };

// All cells to which steps lead from the first one, or from which they lead back to it.
std::vector<uint8_t> cells_connected(const Level& level, const std::vector<uint8_t>& closed,
                                     Cell first, Way way, Lifts lifts) {
    std::vector<uint8_t> found(level.kind.size());
    if (!world_has_cell(level, first)) return found;
    std::vector<Cell> open{first};
    // The first cell is marked even if it is closed. Cells are marked when they are put on the
    // list, not when taken off, so each goes on it once.
    found[world_index(level, first)] = true;
    while (!open.empty()) {
        const Cell cell = open.back();
        open.pop_back();
        for (const Cell side : CELL_SIDES) {
            const Cell next{cell.x + side.x, cell.z + side.z};
            if (!world_has_cell(level, next)) continue;
            const size_t i = world_index(level, next);
            if (found[i] || closed[i]) continue;
            // For the way back the step is tested in reverse, from the new cell to the known one.
            // One flood from the start so finds every cell that leads to it, without a search from
            // each.
            const bool leads = way == Way::there ? step_is_possible(level, cell, next, lifts)
                                                 : step_is_possible(level, next, cell, lifts);
            if (!leads) continue;
            found[i] = true;
            open.push_back(next);
        }
    }
    return found;
}

void walk(LevelPlay& play) {
    const Level& level = play.level;
    const std::vector<uint8_t> closed = closed_cells(play);
    const Cell start = world_cell_at(level.start);
    const auto there = cells_connected(level, closed, start, Way::there, Lifts::stand);
    const auto back = cells_connected(level, closed, start, Way::back, Lifts::stand);
    // Replaced by each walk and kept apart from the cells reached on foot, so lifts never help the
    // deeds along.
    play.lifted = cells_connected(level, closed, start, Way::there, Lifts::travel);
    // Raised before marking, so the doors opened by the deeds that follow bear the number of the
    // walk that made it possible.
    ++play.round;
    bool told = false;
    for (size_t i = 0; i < there.size(); ++i) {
        if (!there[i]) continue;
        // Keeps the first round in which the cell was reached. Marks are not taken back.
        if (!play.reached[i]) play.reached[i] = play.round;
        if (back[i] || told) continue;
        play.faults.push_back(
            fmt::format("no way back to the start from {},{}", i % level.width, i / level.width));
        told = true;  // its neighbours would say the same
    }
}

bool unlock(LevelPlay& play, size_t door) {
    // A door that is open already is no change. Without this the rounds in level_play would not
    // end.
    if (!play.level.doors[door].locked) return false;
    play.level.doors[door].locked = false;
    play.level.doors[door].openness = 1;
    play.opened[door] = play.round;
    return true;
}

bool unlock_if(LevelPlay& play, auto opens) {
    bool any = false;
    // Goes through all doors instead of stopping at the first, so those that open for the same
    // reason open in the same round.
    for (size_t i = 0; i < play.level.doors.size(); ++i)
        if (opens(play.level.doors[i])) any |= unlock(play, i);
    return any;
}

size_t fuses_taken(const LevelPlay& play) {
    // Counted afresh each time. As marks stay, the number cannot fall.
    return size_t(std::ranges::count_if(play.level.things, [&](const Thing& thing) {
        return thing.kind == SpawnKind::fuse && play_reached(play, thing.pos);
    }));
}

bool use_fuses(LevelPlay& play) {
    // With fewer than three fuses the doors are not even looked at.
    return fuses_taken(play) >= 3 && unlock_if(play, is_blast_door);
}

bool warden_falls(LevelPlay& play, uint8_t warden) {
    if (warden >= FIRST_TITAN_WARDEN) {
        const TitanSpot& titan = play.level.titans[warden - FIRST_TITAN_WARDEN];
        // Titans need no mark of their own: one within 13 cells of a reached cell counts as
        // beaten.
        return play_came_near(play, titan.pos, 13 * CELL_SIZE);
    }
    size_t number = 0;
    for (size_t i = 0; i < play.level.things.size(); ++i) {
        // Wardens are numbered from 1 among the machines alone. With pickup, machine, pickup,
        // machine, warden 2 is the last of the four. The count must stand behind the test for a
        // machine, or pickups would be counted too.
        if (!is_machine(play.level.things[i]) || ++number != warden) continue;
        // Once fallen it stays so, and closed_cells no longer lets it block its surroundings.
        return play.fallen[i] |= play_met_thing(play, i);
    }
    return false;
}

bool kill_wardens(LevelPlay& play) {
    return unlock_if(play, [&](const Door& door) {
        // The test for an empty list is needed: all_of is true for no wardens at all and would
        // open every locked door that has none.
        return !door.wardens.empty() && std::ranges::all_of(door.wardens, [&](uint8_t warden) {
            return warden_falls(play, warden);
        });
    });
}

bool find_secrets(LevelPlay& play) {
    return unlock_if(play, [&](const Door& door) {
        return door.secret && std::ranges::any_of(door.cells, [&](Cell cell) {
                   const Vec2 centre = cell_centre(cell);
                   // Reaches the four neighbours of a door's cell but not the diagonal ones, whose
                   // middles are about 1.41 cells away. The 1 allows for rounding.
                   return play_came_near(play, centre, CELL_SIZE + 1);
               });
    });
}

// Somebody who came that far can shoot the valve.
bool valve_is_hit(const LevelPlay& play, const Prop& valve) {
    const Level& level = play.level;
    const Vec3 aim = at_height(valve.pos, level_floor_at(level, valve.pos) + 36);
    for (size_t i = 0; i < play.reached.size(); ++i) {
        if (!play.reached[i]) continue;
        const Vec2 spot = cell_centre({int(i % level.width), int(i / level.width)});
        const float distance = length(spot - ground(aim));
        const Vec3 eye = at_height(spot, level.floor[i] + EYE_HEIGHT);
        // Neither too close nor too far: the shot needs more than 110 and less than 560 units, and
        // a clear line.
        if (distance > 110 && distance < 560 && world_line_clear(level, eye, aim)) return true;
    }
    return false;
}

bool turn_valves(LevelPlay& play) {
    Level& level = play.level;
    bool any = false;
    for (Pool& pool : level.pools) {
        const Prop& valve = level.props[pool.valve];
        // The place before the valve, on the side it faces. It must be reached as well, besides
        // some spot to shoot from.
        const Vec2 front = valve.pos + heading_direction(valve.rotation) * 44;
        if (pool.drained > 0 || !play_reached(play, front) || !valve_is_hit(play, valve)) continue;
        // Set before the cells are looked at, so that the surface is asked of a drained pool. It
        // also keeps the pool from counting as a change again.
        pool.drained = 1;
        for (const Cell cell : pool.cells) {
            const size_t i = world_index(level, cell);
            // A cell stays liquid if the surface is less than one unit below its floor. With a
            // floor at -40, a surface at -40.5 still covers it and one at -41 does not.
            level.liquid[i] = pool_surface(pool) > level.floor[i] - 1;
        }
        any = true;
    }
    return any;
}

// From one of the twelve nearest places with a free line, as bots look for them.
bool prop_is_shot(const LevelPlay& play, const Prop& prop) {
    const Level& level = play.level;
    // Struts and charges may be shot from 40 units away, other props from 150.
    const bool may_be_near = prop.kind == PropKind::strut || prop.kind == PropKind::charge;
    const Cell middle = world_cell_at(prop.pos);
    const Vec3 aim = at_height(prop.pos, level_floor_at(level, prop.pos) + prop.height / 2);
    struct Spot {
        float distance;
        bool reached;
    };
    std::vector<Spot> spots;
    // Ten cells to each side, so 21 by 21 around the prop.
    for (int z = middle.z - 10; z <= middle.z + 10; ++z) {
        for (int x = middle.x - 10; x <= middle.x + 10; ++x) {
            const Cell cell{x, z};
            if (!world_cell_is_open(level, cell) || is_under_rubble(level, cell)) continue;
            const size_t i = world_index(level, cell);
            const Vec2 centre = cell_centre(cell);
            const float distance = length(centre - ground(aim));
            if (level.kind[i] != CellKind::open || level.liquid[i] || distance >= 620 ||
                distance < (may_be_near ? 40 : 150))
                continue;
            const Vec3 eye = at_height(centre, world_floor_at(level, cell) + 41);
            const float far = length(aim - eye);
            // The ray may end up to 30 units short of the aim: at a distance of 300, 270 is
            // enough.
            if (world_ray_march(level, eye, (aim - eye) * (1 / far), far).distance >= far - 30)
                spots.push_back({distance, play.reached[i] > 0});
        }
    }
    // Spots not reached are in the list too and take up places among the twelve. If the nearest
    // twelve are all out of reach, the prop stands, even if a reached spot lies farther off. Being
    // stable, the sort leaves equal distances in the order of the scan, so the choice is the same
    // each time.
    std::ranges::stable_sort(spots, {}, &Spot::distance);
    if (spots.size() > 12) spots.resize(12);
    return std::ranges::any_of(spots, &Spot::reached);
}

bool shoot_prop(LevelPlay& play, uint64_t prop) {
    if (!play.level.props[prop].standing || !prop_is_shot(play, play.level.props[prop]))
        return false;
    play.level.props[prop].standing = false;
    // Neither closed_cells nor a later shot finds the prop any more.
    play.level.props[prop].radius = 0;
    return true;
}

// Bridges and slabs become floor over what was liquid; rubble flies away.
void cell_set_land(Level& level, CellSet& set) {
    set.state = 10;
    for (const Cell cell : set.cells) {
        const size_t i = world_index(level, cell);
        // Dry cells keep their floor and style; only what was liquid takes those of the set.
        if (!level.liquid[i]) continue;
        level.floor[i] = set.height;
        level.style[i] = set.style;
        level.liquid[i] = 0;
    }
}

CellSet* switched_set(Level& level, const PropLink& trigger) {
    // Numbers start at 1. A 0 wraps around to the largest value and fails the test below like any
    // number that is too high.
    const size_t set = size_t(trigger.number) - 1;
    return set < level.cell_sets.size() ? &level.cell_sets[set] : nullptr;
}

bool shoot_props(LevelPlay& play) {
    Level& level = play.level;
    bool any = false;
    // The shot comes first in each of these loops and is not skipped once something has fallen, so
    // all props within reach fall in one round.
    for (const uint64_t pylon : level.pylons) any |= shoot_prop(play, pylon);
    for (const PropLink& relay : level.breakers) any |= shoot_prop(play, relay.prop);
    for (const PropLink& trigger : level.bridge_switches) {
        if (!shoot_prop(play, trigger.prop)) continue;
        if (CellSet* set = switched_set(level, trigger)) cell_set_land(level, *set);
        any = true;
    }
    // Stands before the "or" so that it runs even if a prop has fallen; the other way round, the
    // doors would wait for another round.
    return unlock_if(play,
                     [&](const Door& door) {
                         // A door with gate 0 has no breakers to wait for and is left alone.
                         // Otherwise all breakers with its number must be down.
                         return door.gate &&
                                std::ranges::none_of(level.breakers, [&](const PropLink& relay) {
                                    return relay.number == door.gate &&
                                           level.props[relay.prop].standing;
                                });
                     }) ||
           any;
}

bool closet_fires(const LevelPlay& play, const Closet& closet) {
    const Level& level = play.level;
    switch (closet.kind) {
        case ClosetKind::pickup:
            return play_reached(play, closet.pos);
        case ClosetKind::step:
            return play_came_near(play, closet.pos, closet.radius);
        case ClosetKind::fuses:
            return fuses_taken(play) >= closet.count;
        case ClosetKind::relay: {
            // The place in the list of breakers, counted from 1, not the number a breaker carries.
            // 0 is taken for the first one, where subtracting would wrap around.
            const uint64_t relay = std::max<uint64_t>(closet.relay, 1) - 1;
            return relay < level.breakers.size() &&
                   !level.props[level.breakers[relay].prop].standing;
        }
        case ClosetKind::drain:
            // Every pool with this number has to be drained; pools with other numbers do not
            // matter.
            return std::ranges::all_of(level.pools, [&](const Pool& pool) {
                return pool.number != closet.drain || pool.drained >= 1;
            });
    }
    return false;
}

bool open_closets(LevelPlay& play) {
    bool any = false;
    for (Closet& closet : play.level.closets) {
        if (closet.fired || !closet_fires(play, closet)) continue;
        // A closet fires once, whether or not a door belongs to it. Only an unlocked door counts
        // as a change.
        closet.fired = true;
        any |= unlock_if(play, [&](const Door& door) { return door.closet == closet.number; });
    }
    return any;
}

}  // namespace

LevelPlay level_play(const Level& level) {
    // Each takes the play and returns whether it changed something. Their order may shift what
    // happens in which round, since later deeds see what earlier ones did.
    const auto deeds = {use_fuses,   kill_wardens, find_secrets,
                        turn_valves, shoot_props,  open_closets};
    LevelPlay play{.level = level};
    play.reached.assign(level.kind.size(), 0);
    play.opened.assign(level.doors.size(), 0);
    play.fallen.assign(level.things.size(), 0);
    bool goes_on = true;
    // Ends because a deed reports only what cannot be undone, and there are finitely many doors,
    // pools and props. The last walk has therefore seen every change that was reported.
    while (goes_on) {
        walk(play);
        goes_on = false;
        // Written with |= so that each deed gets its turn; a short circuit would skip those behind
        // the first success.
        for (const auto deed : deeds) goes_on |= deed(play);
    }
    return play;
}

bool play_reached(const LevelPlay& play, Vec2 at) {
    const Cell cell = world_cell_at(at);
    // The test must come first, as a point outside the grid has no index.
    return world_has_cell(play.level, cell) && play.reached[world_index(play.level, cell)];
}

bool play_reached_by_lift(const LevelPlay& play, Vec2 at) {
    const Cell cell = world_cell_at(at);
    // Tells of the latest walk only, unlike the marks of cells reached on foot, which add up.
    return world_has_cell(play.level, cell) && play.lifted[world_index(play.level, cell)];
}

bool play_came_near(const LevelPlay& play, Vec2 at, float distance) {
    for (size_t i = 0; i < play.reached.size(); ++i) {
        if (!play.reached[i]) continue;
        const Vec2 centre = cell_centre({int(i % play.level.width), int(i / play.level.width)});
        // Measured from the middles of reached cells, with the distance itself included.
        if (length(centre - at) <= distance) return true;
    }
    return false;
}

bool play_met_thing(const LevelPlay& play, size_t thing) {
    const Thing& met = play.level.things[thing];
    // A machine that never moves closes the cells around it, so meeting it means coming within one
    // and a half cells of its edge, not reaching its place.
    return play_came_near(play, met.pos, thing_radius(play.level, thing) + 1.5f * CELL_SIZE);
}

bool is_machine(const Thing& thing) {
    return machine_kind_of(thing.kind) != MachineKind::none;
}

float thing_radius(const Level& level, size_t thing) {
    if (!is_machine(level.things[thing])) return WALKER_RADIUS;
    // Giants are listed by index, which is why this takes the number of the thing and not the
    // thing. A machine of radius 20 counts as 36 when it is a giant.
    const bool giant = std::ranges::find(level.giants, thing) != level.giants.end();
    return MACHINE_STATS[size_t(machine_kind_of(level.things[thing].kind))].radius *
           (giant ? 1.8f : 1.0f);
}

float thing_height(const Level& level, size_t thing) {
    if (!is_machine(level.things[thing])) return BODY_HEIGHT;
    const bool giant = std::ranges::find(level.giants, thing) != level.giants.end();
    return MACHINE_STATS[size_t(machine_kind_of(level.things[thing].kind))].height *
           (giant ? 1.8f : 1.0f);
}

std::string cell_text(Vec2 at) {
    const Cell cell = world_cell_at(at);
    return fmt::format("{},{}", cell.x, cell.z);
}
