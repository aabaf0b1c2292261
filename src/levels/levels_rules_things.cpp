/*
 * Tests a sector for room, sight lines, bosses, mechanisms, halls, weather and titans, and reports
 * each breach through `fault`. The check functions at the end walk the level's lists and hand
 * single entries to the helpers before them. Those helpers rest on a few shared tests: whether a
 * body fits, whether the ground is flat, whether a reached cell has a clear line to a point. Some
 * rules need just the level, others also ask the run in `survey.play` which cells it reached.
 * Level and run are read and not changed; the one output is `survey.faults`.
 */
#include <algorithm>
#include <cmath>

#include "base/trig.h"
#include "game/player.h"
#include "levels/levels_rules.h"
#include "levels/world.h"

// Rules for what stands, moves and shines in a sector.

namespace {

// The place of a spawn kind in SPAWN_KIND_OF is its number as a MachineKind, so the order of that
// table matters. A kind that is not in it gives the table's length, and `is_boss_kind` is asked
// about that number too, because `check_boss` counts over all things.
bool is_boss(const Thing& thing) {
    const auto kind = std::ranges::find(SPAWN_KIND_OF, thing.kind) - SPAWN_KIND_OF.begin();
    return is_boss_kind(MachineKind(kind));
}

// A high ceiling is not enough: the level itself must be marked as outdoor.
bool under_open_sky(const Level& level, float x, float z) {
    return level.outdoor && world_ceiling_at(level, world_cell_at({x, z})) >= OPEN_SKY;
}

// The body is tested at the height of the floor under the spot itself, so the caller must compare
// heights if it matters how one gets there. Liquid rules a spot out even where the circle would
// fit.
bool body_stands(const Level& level, Vec2 spot, float radius) {
    const float floor = level_floor_at(level, spot);
    return world_liquid_at(level, spot).kind == LiquidKind::none &&
           world_circle_fits(level, spot, radius, floor, false);
}

// Every cell whose middle lies that near is open, dry and as high as the one in the middle.
bool is_flat(const Level& level, Vec2 middle, float reach) {
    const float floor = level_floor_at(level, middle);
    // The square of cells around the circle is walked; its corners lie outside and are skipped by
    // the distance test below.
    const Cell first = world_cell_at({middle.x - reach, middle.z - reach});
    const Cell last = world_cell_at({middle.x + reach, middle.z + reach});
    for (int z = first.z; z <= last.z; ++z)
        for (int x = first.x; x <= last.x; ++x) {
            const Cell cell{x, z};
            if (length(cell_centre(cell) - middle) >= reach) continue;
            // Floors are compared exactly, so the smallest step within reach fails. The liquid is
            // looked up only after the cell has proved open.
            if (!world_cell_is_open(level, cell) || level.liquid[world_index(level, cell)] ||
                world_floor_at(level, cell) != floor)
                return false;
        }
    return true;
}

// The share of the spots on a circle where a marine can stand.
float free_share(const Level& level, Vec2 middle, float radius) {
    constexpr int SPOTS = 32;
    int free = 0;
    // The spots lie 11.25 degrees apart. With 16 of 32 free the share is 0.5, which still
    // satisfies a rule that asks for 0.5.
    for (int i = 0; i < SPOTS; ++i)
        free += body_stands(level, middle + heading_direction(float(i) * TAU / SPOTS) * radius, 20);
    return float(free) / SPOTS;
}

// Somebody who came there can shoot at the point.
bool is_shot_from(const Survey& survey, Vec3 point, float least, float most) {
    // Tries the middle of each reached cell as a place to shoot from and stops at the first that
    // works. Distances are measured along the ground, so a point high overhead counts as near.
    const Level& level = survey.level;
    for (size_t i = 0; i < level.kind.size(); ++i) {
        if (!survey.play.reached[i]) continue;
        const Vec2 spot = cell_centre({int(i % level.width), int(i / level.width)});
        // The height comes from the floors of the run's own level, while the line of sight below
        // is tested in the level under survey.
        const Vec3 eye = at_height(spot, survey.play.level.floor[i] + EYE_HEIGHT);
        const float distance = length(spot - ground(point));
        if (distance >= least && distance <= most && world_line_clear(level, eye, point))
            return true;
    }
    return false;
}

void check_room(const Survey& survey, size_t number) {
    const Level& level = survey.level;
    const Thing& thing = level.things[number];
    const float radius = thing_radius(level, number);
    const std::string place = cell_text(thing.pos);
    if (!body_stands(level, thing.pos, radius))
        fault(survey, "thing {} at {} has no room", size_t(thing.kind), place);
    const Cell cell = world_cell_at(thing.pos);
    // Eight units of air must remain above the head: a thing 56 high needs 64 between floor and
    // ceiling.
    if (world_ceiling_at(level, cell) - world_floor_at(level, cell) <
        thing_height(level, number) + 8)
        fault(survey, "thing {} at {} is too high for its room", size_t(thing.kind), place);
}

// Ranks rise from sector to sector; the boss is free to be first.
void check_rank(const Survey& survey, const Thing& thing) {
    // Sector 0 takes common machines alone, sectors 1 to 4 anything below champion, and from 5 on
    // each rank may come.
    const uint32_t index = survey.level.index;
    const bool too_early = (index == 0 && thing.rank != MachineRank::common) ||
                           (index < 5 && thing.rank == MachineRank::champion);
    if (too_early && !is_boss(thing))
        fault(survey, "thing {} at {} has a rank of later sectors", size_t(thing.kind),
              cell_text(thing.pos));
}

// Needs at least one cell, since the first one names the slab in the messages; `check_mechanisms`
// passes over empty sets.
void check_slab(const Survey& survey, const CellSet& slab) {
    const std::string place = fmt::format("{},{}", slab.cells[0].x, slab.cells[0].z);
    if (slab.cells.size() < 2) return fault(survey, "the slab at {} has one cell", place);
    // The first two cells set the direction for the rest. After 4,7 and 5,7 the step is 1,0, so
    // the third cell has to be 6,7.
    const Cell step{slab.cells[1].x - slab.cells[0].x, slab.cells[1].z - slab.cells[0].z};
    // The ceiling over the first cell has to clear the slab's height plus the length of its whole
    // row and 10 more, the room that it takes when it stands on end there.
    const float top = slab.height + CELL_SIZE * float(slab.cells.size()) + 10;
    for (size_t i = 0; i < slab.cells.size(); ++i) {
        const Cell cell = slab.cells[i];
        const int far = int(i);
        // The sum of the step must be 1: a diagonal gives 2, the same cell twice gives 0, and a
        // gap gives 2 or more.
        if (cell != Cell{slab.cells[0].x + step.x * far, slab.cells[0].z + step.z * far} ||
            std::abs(step.x) + std::abs(step.z) != 1)
            return fault(survey, "the slab at {} is not straight", place);
        if (world_ceiling_at(survey.level, slab.cells[0]) <= top)
            return fault(survey, "the slab at {} does not fit under its ceiling", place);
    }
}

void check_vault(const Survey& survey, const Vault& vault) {
    // One spot close to the front and one further out, both along the vault's yaw. Each must lie
    // near the walked ground, within 24 units of the vault's height, and hold a body of radius 14.
    for (const float distance : {44.0f, 96.0f}) {
        const Vec2 spot = ground(vault.pos) + heading_direction(vault.yaw) * distance;
        const float rise = level_floor_at(survey.level, spot) - vault.pos.y;
        // A cell half taken by the vault counts as closed, though a marine stands in its other
        // half.
        if (!play_came_near(survey.play, spot, CELL_SIZE) || std::abs(rise) > 24 ||
            !body_stands(survey.level, spot, 14))
            fault(survey, "the vault at {} is not free {} before it", cell_text(ground(vault.pos)),
                  distance);
    }
}

void check_load(const Survey& survey, const DropLoad& load) {
    const Level& level = survey.level;
    const std::string place = cell_text(ground(load.pos));
    // A load over a floor at 0 may hang at 340 but not at 339.
    if (load.pos.y < load.floor + 340) fault(survey, "the load at {} hangs too low", place);
    const float ceiling = world_ceiling_at(level, load.cell0);
    // The ceiling is asked at the first of the load's two cells. Under open sky its height sets no
    // limit.
    if (load.pos.y > ceiling && !under_open_sky(level, load.pos.x, load.pos.z))
        fault(survey, "the load at {} hangs above its ceiling", place);
    if (!is_flat(level, ground(load.pos), 90)) fault(survey, "no flat ground below {}", place);
}

void check_eye(const Survey& survey, const Eye& eye) {
    const std::string place = cell_text(ground(eye.pos));
    const Vec3 point = eye.pos;
    if (!is_shot_from(survey, point, 0, 520)) fault(survey, "the eye at {} is never shot", place);
    const Vec2 ahead = heading_direction(eye.yaw);
    // The ray runs level along the eye's yaw and ends after 36 units, a little more than the 32
    // that must be free, so a longer look would not change the answer.
    const float free = world_ray_march(survey.level, point, at_height(ahead, 0), 36).distance;
    if (free < 32) fault(survey, "the eye at {} looks at a wall", place);
}

// The bounds of a rectangle belong to it on both sides. A section may have several, and a cell in
// one of them is enough.
bool hall_holds(const Section& section, Cell cell) {
    return std::ranges::any_of(section.halls, [&](const CellRect& hall) {
        return hall.x0 <= cell.x && cell.x <= hall.x1 && hall.z0 <= cell.z && cell.z <= hall.z1;
    });
}

// A hall shuts when it wakes: by its own doors, or by one that is shut anyway.
bool stays_shut(const Level& level, Cell cell, size_t section) {
    // A cell without a door does not hold anybody back. `section` is the number counted from 1, as
    // the doors' seals have it.
    const Door* door = world_door_at(level, cell);
    return door && (door->seal == section || door->closet || door->locked);
}

// Looks for a way out: a reached cell of the hall beside a reached cell outside it, with no shut
// door in either. Passing from one rectangle of the section to another is no way out. `number`
// counts from 1, and the first gap ends the search, so a hall gives at most one line here.
void check_hall_walls(const Survey& survey, size_t number) {
    const Level& level = survey.level;
    const Section& section = level.sections[number - 1];
    for (const CellRect& hall : section.halls) {
        for (int z = hall.z0; z <= hall.z1; ++z) {
            for (int x = hall.x0; x <= hall.x1; ++x) {
                const Cell cell{x, z};
                if (!world_has_cell(level, cell) || !survey.play.reached[world_index(level, cell)])
                    continue;
                for (const Cell next : {
                         Cell{x + 1, z    },
                         Cell{x - 1, z    },
                         Cell{x,     z + 1},
                         Cell{x,     z - 1}
                }) {
                    // The door may stand in the hall's own edge cell or just beyond it, so both
                    // cells are asked.
                    if (hall_holds(section, next) || !world_has_cell(level, next) ||
                        !survey.play.reached[world_index(level, next)] ||
                        stays_shut(level, next, number) || stays_shut(level, cell, number))
                        continue;
                    return fault(survey, "hall {} stays open at {},{}", number, x, z);
                }
            }
        }
    }
}

// Steps to the nearest roof, for each cell that the walk reached.
std::vector<int> ways_to_roofs(const Survey& survey) {
    const Level& level = survey.level;
    // A cell keeps -1 if the walk did not reach it or if no roof can be reached from it;
    // `check_sandstorm` tells the two apart by `reached`.
    std::vector<int> steps(level.kind.size(), -1);
    std::vector<Cell> cells;
    for (size_t i = 0; i < steps.size(); ++i) {
        // All roofed cells start the search together at 0, so the count that spreads from them is
        // the distance to the nearest one.
        if (!survey.play.reached[i] || level.ceil[i] >= OPEN_SKY) continue;
        steps[i] = 0;
        cells.push_back({int(i % level.width), int(i / level.width)});
    }
    // The list is the queue and grows while it is read, hence the index and the copy of the cell:
    // an insertion may move the elements. First in, first out makes the first count that a cell
    // gets its smallest.
    for (size_t at = 0; at < cells.size(); ++at) {
        const Cell cell = cells[at];
        for (const Cell side : CELL_SIDES) {
            const Cell next = cell + side;
            if (!world_has_cell(level, next)) continue;
            const size_t i = world_index(level, next);
            if (!survey.play.reached[i] || steps[i] >= 0) continue;
            steps[i] = steps[world_index(level, cell)] + 1;
            cells.push_back(next);
        }
    }
    return steps;
}

void check_sandstorm(const Survey& survey) {
    constexpr int FAR = 35;
    const Level& level = survey.level;
    if (under_open_sky(level, level.start.x, level.start.z))
        fault(survey, "the start has no roof against the storm");
    const std::vector<int> steps = ways_to_roofs(survey);
    // 35 steps are still near enough, 36 are not. The first bad cell ends the check, or one
    // missing roof would fill the list with its neighbours.
    for (size_t i = 0; i < steps.size(); ++i)
        if (survey.play.reached[i] && (steps[i] < 0 || steps[i] > FAR))
            return fault(survey, "no roof near {},{}", i % level.width, i / level.width);
}

// Where a meteor may strike.
bool is_open_ground(const Level& level, Vec2 spot) {
    const Cell middle = world_cell_at(spot);
    const float floor = world_floor_at(level, middle);
    int open = 0;
    for (int z = -2; z <= 2; ++z) {
        for (int x = -2; x <= 2; ++x) {
            const Cell cell{middle.x + x, middle.z + z};
            const bool is_open = world_cell_is_open(level, cell);
            open += is_open && world_ceiling_at(level, cell) >= OPEN_SKY;
            const bool is_near = std::abs(x) <= 1 && std::abs(z) <= 1;
            if (is_near && (!is_open || std::abs(world_floor_at(level, cell) - floor) > 30))
                return false;
        }
    }
    return open >= 21;
}

void check_meteors(const Survey& survey) {
    const Level& level = survey.level;
    int open = 0;
    for (int i = 0; i < 24; ++i) {
        // The places lie in a row ahead of the start, half a cell apart, from 9.5 cells to 21.
        const float distance = CELL_SIZE * (9.5f + 0.5f * float(i));
        open += is_open_ground(level, level.start + heading_direction(level.start_yaw) * distance);
    }
    if (open < 16) fault(survey, "the first meteors find {} of 24 places open", open);
}

void check_titan_ground(const Survey& survey, const TitanSpot& titan) {
    const Level& level = survey.level;
    // The titan's own place is tested along with its route, so a titan without a route is covered
    // as well.
    std::vector<Vec2> points{titan.pos};
    points.insert(points.end(), titan.route.begin(), titan.route.end());
    for (const Vec2 point : points)
        if (!body_stands(level, point, 60) || !under_open_sky(level, point.x, point.z))
            fault(survey, "no room for a titan at {}", cell_text(point));
    for (size_t i = 0; i < titan.route.size(); ++i) {
        const Vec2 from = titan.route[i];
        // The route is a ring: the remainder leads from the last point back to the first. A route
        // of one point gives a way of length 0, which still has one step, so nothing is divided by
        // zero.
        const Vec2 way = titan.route[(i + 1) % titan.route.size()] - from;
        // Samples lie less than 32 units apart: a way of 100 gives 4 steps of 25. Both ends are
        // included.
        const int steps = int(length(way) / 32) + 1;
        for (int k = 0; k <= steps; ++k) {
            const Vec2 spot = from + way * (float(k) / float(steps));
            // On the way a radius of 40 is enough, where the points themselves ask for 60. The
            // first blocked spot ends this leg, and the next leg is still tested.
            if (body_stands(level, spot, 40)) continue;
            fault(survey, "a titan cannot pass {}", cell_text(spot));
            break;
        }
    }
}

// Where marines fight each kind from.
void check_titan_stands(const Survey& survey, const TitanSpot& titan) {
    const Level& level = survey.level;
    const Vec2 middle = titan.pos;
    // Each circle must pass by itself; a share of 0.75 means 24 of the 32 spots. A wide open ring
    // does not make up for a crowded one.
    const auto need_circles = [&](std::initializer_list<float> radii, float share) {
        for (const float radius : radii)
            if (free_share(level, middle, radius) < share)
                fault(survey, "too little room {} from the titan at {}", radius,
                      cell_text(titan.pos));
    };
    switch (titan.kind) {
        case TitanKind::arch:
            return need_circles({190, 300, 410}, 0.5f);
        case TitanKind::forge:
        case TitanKind::bastion:
            return need_circles({420, 560, 720}, 0.5f);
        case TitanKind::herald:
            return need_circles({600, 680, 720}, 0.75f);
        // Here pads count instead of circles: at least two, 450 to 700 units away along the
        // ground, with a power from 250 to 300.
        case TitanKind::pylon: {
            const auto pads = std::ranges::count_if(level.pads, [&](const Pad& pad) {
                const float distance = length(ground(pad.pos) - middle);
                return distance >= 450 && distance <= 700 && pad.power >= 250 && pad.power <= 300;
            });
            if (pads < 2) fault(survey, "no two pads beside the titan at {}", cell_text(titan.pos));
            return;
        }
    }
}

}  // namespace

void check_things(const Survey& survey) {
    const Level& level = survey.level;
    const Vec3 start = at_height(level.start, level_floor_at(level, level.start) + EYE_HEIGHT);
    for (size_t i = 0; i < level.things.size(); ++i) {
        const Thing& thing = level.things[i];
        check_room(survey, i);
        // Room is asked of each thing in any sector, rank and sight just of machines in the drawn
        // campaign.
        if (!is_machine(thing) || !is_campaign(level) || !is_drawn(level)) continue;
        check_rank(survey, thing);
        // The line of sight starts at 0.55 of the machine's height, so one 100 high looks from 55
        // above its floor.
        const float eye = level_floor_at(level, thing.pos) + 0.55f * thing_height(level, i);
        const Vec3 head = at_height(thing.pos, eye);
        // Both must hold: nearer than nine cells and nothing in between. A machine behind a wall
        // may stand close to the start.
        if (length(head - start) < 9 * CELL_SIZE && world_line_clear(level, head, start))
            fault(survey, "thing {} at {} sees the start", size_t(thing.kind),
                  cell_text(thing.pos));
    }
}

void check_boss(const Survey& survey) {
    const Level& level = survey.level;
    if (!is_campaign(level)) return;
    const auto machines = std::ranges::count_if(level.things, is_boss);
    const auto titan = std::ranges::find(level.titans, true, &TitanSpot::boss);
    const auto titans = std::ranges::count(level.titans, true, &TitanSpot::boss);
    // Machines and titans are counted together, so a boss of each sort is as wrong as none. The
    // rest relies on there being exactly one.
    if (machines + titans != 1) return fault(survey, "{} bosses, not 1", machines + titans);
    for (const Section& section : level.sections)
        if (std::ranges::any_of(section.wave, is_boss_kind, &WaveMachine::kind))
            fault(survey, "a boss comes with a wave");
    // A count above zero also means that `titan` points at an entry. The rules below are for
    // machines, so this case ends here.
    if (titans) {
        if (std::ranges::find(level.things, SpawnKind::siege, &Thing::kind) != level.things.end())
            fault(survey, "a siege walker beside the boss titan {}", size_t(titan->kind));
        return;
    }
    const auto first = std::ranges::find_if(level.things, is_machine);
    if (!is_boss(*first)) return fault(survey, "the boss is not the first machine");

    const Vec2 boss = first->pos;
    const Vec3 chest = at_height(boss, level_floor_at(level, boss) + 60);
    // Eight rings from 210 to 420 with 24 directions each make 192 spots. One where a marine can
    // stand and see the chest is enough, and only when all of them fail is there a fault.
    for (float distance = 210; distance <= 420; distance += 30) {
        for (int i = 0; i < 24; ++i) {
            const Vec2 spot = boss + heading_direction(float(i) * TAU / 24) * distance;
            const Vec3 eye = at_height(spot, level_floor_at(level, spot) + EYE_HEIGHT);
            if (body_stands(level, spot, 20) && world_line_clear(level, eye, chest)) return;
        }
    }
    fault(survey, "nowhere to look at the boss from");
}

void check_mechanisms(const Survey& survey) {
    const Level& level = survey.level;
    for (const Vault& vault : level.vaults) check_vault(survey, vault);
    for (const DropLoad& load : level.loads) check_load(survey, load);
    for (const Eye& eye : level.eyes) check_eye(survey, eye);
    // Sets that were never described stay empty when numbers are left out, and `check_slab` reads
    // the first cell.
    for (const CellSet& set : level.cell_sets)
        if (set.kind == CellSetKind::slab && !set.cells.empty()) check_slab(survey, set);
    // A column must remain on either side: in a level 40 cells wide `cx` may be 1 to 38.
    for (const MovingFloor& lift : level.lifts)
        if (lift.to < 104 || lift.cx <= 0 || lift.cx + 1 >= int(level.width))
            fault(survey, "the lift at {},{} does not fit", lift.cx, lift.cz);
    // Sets are numbered from 1, so number 3 is entry 2. A number past the end is caught before it
    // is used as an index; one inside may still name a set without cells.
    for (const PropLink& trigger : level.bridge_switches)
        if (trigger.number > level.cell_sets.size() ||
            level.cell_sets[trigger.number - 1u].cells.empty())
            fault(survey, "the trigger at {} moves no floor",
                  cell_text(level.props[trigger.prop].pos));
    // The level under survey still has liquid at the drain, which `is_flat` refuses, so the ground
    // is judged in the level of the run.
    for (const Pool& pool : level.pools)
        if (!is_flat(survey.play.level, pool.pos, 90))
            fault(survey, "the drain at {} has no flat ground", cell_text(pool.pos));
}

void check_halls(const Survey& survey) {
    const Level& level = survey.level;
    for (size_t number = 1; number <= level.sections.size(); ++number) {
        const Section& section = level.sections[number - 1];
        if (std::ranges::find(level.eyes, number, &Eye::section) == level.eyes.end())
            fault(survey, "no eye wakes hall {}", number);
        // A wave machine must appear inside its own hall and on ground that the run reached, or it
        // would fight from where nobody can follow.
        for (const WaveMachine& machine : section.wave)
            if (!hall_holds(section, world_cell_at(machine.pos)) ||
                !play_reached(survey.play, machine.pos))
                fault(survey, "a machine of hall {} comes at {}", number, cell_text(machine.pos));
        check_hall_walls(survey, number);
    }
}

void check_weather(const Survey& survey) {
    if (survey.level.storm) check_sandstorm(survey);
    if (survey.level.meteors) check_meteors(survey);
    for (const Thing& thing : survey.level.things) {
        if (thing.kind != SpawnKind::serpent) continue;
        const Vec2 middle = thing.pos;
        const Cell cell = world_cell_at(thing.pos);
        // The ground must be flat for 430 units around, and the ceiling at least 300 above it.
        if (!is_flat(survey.level, middle, 430) ||
            world_ceiling_at(survey.level, cell) - world_floor_at(survey.level, cell) < 300)
            fault(survey, "the serpent has no room to rise");
    }
}

void check_titans(const Survey& survey) {
    const Level& level = survey.level;
    for (const TitanSpot& titan : level.titans) {
        check_titan_ground(survey, titan);
        check_titan_stands(survey, titan);
    }
    for (const Pad& pad : level.pads)
        if (!is_flat(level, ground(pad.pos), 80))
            fault(survey, "the pad at {} has no flat ground", cell_text(ground(pad.pos)));
    // A cache is an index into the level's things. Without titans `none_of` is true, so each cache
    // is then at fault.
    for (const uint64_t cache : level.caches) {
        const Vec2 spot = level.things[cache].pos;
        const auto is_near = [&](const TitanSpot& titan) {
            return length(titan.pos - spot) < 2600;
        };
        if (std::ranges::none_of(level.titans, is_near))
            fault(survey, "the cache at {} is far from every titan", cell_text(spot));
    }
}
