/*
 * Holds a level against the rules for size, drawing load, texts, doors, zones, goal and
 * playability, and returns what it breaks as messages. The level is played through once; each
 * check then reads the same survey, which joins the level as built, the outcome of that run and
 * the list of faults. A check that finds a fault does not keep the next from running, so one call
 * can report many. Several rules depend on whether the level is drawn or grown from a seed, and
 * some apply to the campaign only.
 */
#include "levels/levels_rules.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <set>
#include <string_view>

#include "base/trig.h"
#include "levels/world.h"

namespace {

size_t wave_machines(const Level& level) {
    size_t count = 0;
    for (const Section& section : level.sections) count += section.wave.size();
    return count;
}

size_t machines(const Level& level) {
    // Counts the machines of all waves as if they stood there at once, together with those placed
    // from the start. Titans are not among them.
    return size_t(std::ranges::count_if(level.things, is_machine)) + wave_machines(level);
}

size_t pickups(const Level& level) {
    // Whatever is_machine denies counts as a pickup, so a new kind of thing lands here unless
    // is_machine knows it.
    return size_t(std::ranges::count_if(level.things, std::not_fn(is_machine)));
}

size_t rubble_cells(const Level& level) {
    size_t count = 0;
    for (const CellSet& set : level.cell_sets)
        if (set.kind == CellSetKind::rubble) count += set.cells.size();
    return count;
}

size_t drawn_pieces(const Level& level) {
    // A rubble cell weighs 9 and a load 8: 100 props, 10 kits, 50 pickups, 20 rubble cells and 2
    // loads make 356 of the 550 allowed.
    return level.props.size() + level.kits.size() + pickups(level) + 9 * rubble_cells(level) +
           8 * level.loads.size();
}

size_t rig_parts(const Level& level) {
    // 100 props, 40 machines, 2 vaults and a titan make 400 + 960 + 24 + 40 = 1424 parts, which
    // leaves room for 37 ordinary kits below 1800.
    size_t parts = 4 * level.props.size() + 24 * machines(level) + 12 * level.vaults.size() +
                   40 * level.titans.size();
    for (const Kit& kit : level.kits) parts += kit.name == "kit_lamp" ? 2 : 10;
    return parts;
}

// A broodmother and the herald call machines while they fight.
size_t most_machines(const Level& level) {
    // A level from a seed has one flat limit, whoever calls for help in it.
    if (!is_drawn(level)) return 130;
    const bool calls =
        std::ranges::any_of(
            level.things,
            [](const Thing& thing) { return thing.kind == SpawnKind::broodmother; }) ||
        std::ranges::any_of(level.titans,
                            [](const TitanSpot& titan) { return titan.kind == TitanKind::herald; });
    // The lower limit keeps 6 places free for the machines that are called.
    return calls ? 54 : 60;
}

// One row of the table of limits. `count` is a plain function pointer, so a lambda put there may
// capture nothing. `what` follows the number in the message, as in "33 doors, 32 at most".
struct Limit {
    std::string_view what;
    size_t (*count)(const Level& level);
    size_t most;
};
// Two sides of 255 give 65025 cells, so the limit on cells can only be broken on its own when
// `kind` holds more than width times height.
constexpr auto LIMITS = std::to_array<Limit>({
    {"cells along x",  [](const Level& l) { return l.width; },            255  },
    {"cells along z",  [](const Level& l) { return l.height; },           255  },
    {"cells",          [](const Level& l) { return l.kind.size(); },      65535},
    {"pickups",        pickups,                                           256  },
    {"props",          [](const Level& l) { return l.props.size(); },     256  },
    {"doors",          [](const Level& l) { return l.doors.size(); },     32   },
    {"lifts",          [](const Level& l) { return l.lifts.size(); },     16   },
    {"vaults",         [](const Level& l) { return l.vaults.size(); },    8    },
    {"drains",         [](const Level& l) { return l.pools.size(); },     8    },
    {"eyes",           [](const Level& l) { return l.eyes.size(); },      32   },
    {"halls",          [](const Level& l) { return l.sections.size(); },  32   },
    {"sets of cells",  [](const Level& l) { return l.cell_sets.size(); }, 32   },
    {"loads",          [](const Level& l) { return l.loads.size(); },     8    },
    {"lamps",          [](const Level& l) { return l.lamps.size(); },     64   },
    {"things to draw", drawn_pieces,                                      550  },
    {"parts to draw",  rig_parts,                                         1800 },
});

void check_shown(const Survey& survey, std::string_view text) {
    constexpr std::string_view FONT = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 !%'()+,-./:<>?@_";
    // Small letters are not in the font, so "Dock" fails at its second letter. A text is reported
    // once, however many wrong letters it has, and an empty one passes.
    const size_t wrong = text.find_first_not_of(FONT);
    if (wrong != text.npos) fault(survey, "\"{}\" has a letter that cannot be shown", text);
}

const Zone* zone_at(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    // Where zones overlap, the first in the list wins. The pointer leads into level.zones, so it
    // holds only while that list is unchanged.
    const auto zone =
        std::ranges::find_if(level.zones, [&](const Zone& each) { return rect_has(each, cell); });
    return zone == level.zones.end() ? nullptr : &*zone;
}

std::string zone_name(const Level& level, Vec2 at) {
    const Zone* zone = zone_at(level, at);
    return zone ? zone->name : "";
}

void need_zone(const Survey& survey, std::string_view what, Vec2 place) {
    if (!zone_at(survey.level, place))
        fault(survey, "{} at {} stands in no zone", what, cell_text(place));
}

std::string door_text(const Door& door) {
    const Vec2 centre = door_centre(door);
    return cell_text(centre);
}

// Needs a door with at least one cell. The first broken rule of the row or its sides ends the
// check, because the later tests count on a straight row. For cells (4,7) and (4,8) with `axis`
// set, the sides lie at x 3 and 5, and the ends at (4,6) and (4,9).
void check_door_frame(const Survey& survey, const Door& door) {
    const Level& level = survey.level;
    const Cell along = door.axis ? Cell{0, 1} : Cell{1, 0};
    const Cell across = door.axis ? Cell{1, 0} : Cell{0, 1};
    const Cell first = door.cells.front(), last = door.cells.back();
    const float floor = world_floor_at(level, first);
    const float ceiling = world_ceiling_at(level, first);
    for (size_t i = 0; i < door.cells.size(); ++i) {
        const Cell cell = door.cells[i];
        const int step = int(i);
        // The order counts as well: cells must be listed from the lowest upwards, so the same row
        // listed backwards is a fault.
        if (cell != Cell{first.x + along.x * step, first.z + along.z * step})
            return fault(survey, "door at {}: not a straight row", door_text(door));
        if (world_floor_at(level, cell) != floor || world_ceiling_at(level, cell) != ceiling)
            return fault(survey, "door at {}: floor or ceiling not level", door_text(door));
        for (const int side : {-1, 1}) {
            const Cell next{cell.x + across.x * side, cell.z + across.z * side};
            // In a level from a seed a step of up to 24 before the door will do; a drawn one must
            // be quite flat.
            const float highest_step = is_drawn(level) ? 0 : 24;
            if (!world_cell_is_open(level, next) ||
                std::abs(world_floor_at(level, next) - floor) > highest_step)
                return fault(survey, "door at {}: no level floor before it", door_text(door));
        }
    }
    // An open cell at either end would let one walk round the door.
    if (world_cell_is_open(level, {first.x - along.x, first.z - along.z}) ||
        world_cell_is_open(level, {last.x + along.x, last.z + along.z}))
        fault(survey, "door at {}: no wall at its end", door_text(door));
    const float highest = door.secret || door.closet || !is_drawn(level) ? 192 : 128;
    if (ceiling - floor > highest) fault(survey, "door at {}: too high", door_text(door));
}

int cells_apart(const Door& a, const Door& b) {
    // More than two cells can lie apart in a level of at most 255 a side. It is also the answer
    // when one of the doors has no cells, so such a door is not called too near.
    int least = 1000;
    for (const Cell one : a.cells)
        for (const Cell other : b.cells)
            least = std::min(least, std::max(std::abs(one.x - other.x), std::abs(one.z - other.z)));
    return least;
}

std::optional<Vec2> warden_place(const Level& level, uint8_t warden) {
    // Numbers from FIRST_TITAN_WARDEN on index the titans from 0 and must name one that exists.
    if (warden >= FIRST_TITAN_WARDEN) return level.titans[warden - FIRST_TITAN_WARDEN].pos;
    // Lower numbers count the machines from 1 in the order of the list, skipping pickups: warden 3
    // is the third machine. With fewer machines there is no place.
    for (const Thing& thing : level.things)
        if (is_machine(thing) && --warden == 0) return thing.pos;
    return {};
}

// Marines who fell behind a guarded door come back before it.
void check_way_back(const Survey& survey, size_t number) {
    const Door& door = survey.level.doors[number];
    // Only the first warden decides on which side marines come back, so `wardens` must not be
    // empty here.
    const auto warden = warden_place(survey.level, door.wardens[0]);
    if (!warden) return;
    const Vec2 centre = door_centre(door);
    // The spot lies 96 from the middle of the door towards the warden: from (640,640), with the
    // warden at (1000,640), it is (736,640).
    const Vec2 spot = centre + heading_direction(heading_of(*warden - centre)) * 96;
    const float floor = level_floor_at(survey.level, spot);
    if (!world_circle_fits(survey.level, spot, 14, floor, false))
        return fault(survey, "door at {}: no room at {} to come back", door_text(door),
                     cell_text(spot));
    const Cell cell = world_cell_at(spot);
    const uint8_t reached = survey.play.reached[world_index(survey.level, cell)];
    // A cell first reached after the door opened lies behind it. Reached in round 3 with the door
    // opened in round 3 passes; reached in round 4 does not.
    if (!reached || reached > survey.play.opened[number])
        fault(survey, "door at {}: marines come back behind it", door_text(door));
}

// A wall under the open sky stops sight at any height, so it must look high enough for that.
bool wall_is_low(const Level& level, Cell wall) {
    // One dry open side is enough to make a wall low: beside ground at 40 its top must be at 136
    // or more. Liquid beside it does not count.
    return std::ranges::any_of(CELL_SIDES, [&](Cell side) {
        const Cell ground{wall.x + side.x, wall.z + side.z};
        return world_cell_is_open(level, ground) && !level.liquid[world_index(level, ground)] &&
               world_ceiling_at(level, wall) - world_floor_at(level, ground) < 96;
    });
}

// Who walks into a liquid must have seen it. Acid that can be drained may drown what lies behind
// it.
void check_liquid(const Survey& survey, Cell cell) {
    const Level& level = survey.level;
    const auto [kind, surface] = world_liquid_at(level, cell_centre(cell));
    if (kind == LiquidKind::chasm)
        fault(survey, "the liquid at {},{} looks like a floor", cell.x, cell.z);
    const bool is_bright = kind == LiquidKind::acid || kind == LiquidKind::melt;
    // Only acid and melt outside a pool go on to the test of the shore.
    if (!is_bright || level.pool_of[world_index(level, cell)]) return;
    for (const Cell side : CELL_SIDES) {
        const Cell shore{cell.x + side.x, cell.z + side.z};
        // A shore level with the surface passes; only a lower one is a fault. Each low side is
        // reported, so one cell can give several messages.
        if (world_cell_is_open(level, shore) && !world_cell_is_wet(level, shore) &&
            world_floor_at(level, shore) < surface)
            fault(survey, "the liquid at {},{} stands above the floor beside it", cell.x, cell.z);
    }
}

void check_texts(const Survey& survey) {
    const Level& level = survey.level;
    if (level.name.empty()) fault(survey, "it has no name");
    for (const std::string_view text :
         {std::string_view(level.name), std::string_view(level.brief),
          std::string_view(level.fuse_word), std::string_view(level.relay_word)})
        check_shown(survey, text);
    for (const Zone& zone : level.zones) {
        check_shown(survey, zone.name);
        // A name of 18 letters still passes, one of 19 does not.
        if (zone.name.size() > 18) fault(survey, "zone {}: longer than 18 letters", zone.name);
        if (is_drawn(level) && zone.name.starts_with("THE "))  // "IN THE ..." would say it twice
            fault(survey, "zone {}: begins with THE", zone.name);
    }
}

void check_counts(const Survey& survey) {
    for (const Limit& limit : LIMITS) {
        const size_t count = limit.count(survey.level);
        // The limit on parts is not held against levels from a seed. Its row is known by its
        // function pointer, so it must name rig_parts itself and not a lambda around it.
        const bool is_held = is_drawn(survey.level) || limit.count != rig_parts;
        if (count > limit.most && is_held)
            fault(survey, "{} {}, {} at most", count, limit.what, limit.most);
    }
    // Stands outside the table because the limit depends on what the level holds.
    if (machines(survey.level) > most_machines(survey.level))
        fault(survey, "{} machines, {} at most", machines(survey.level),
              most_machines(survey.level));
}

void check_ground(const Survey& survey) {
    constexpr float MIST = 72;  // lies over the ground under the first sky
    const Level& level = survey.level;
    size_t high = 0, walked = 0;
    for (size_t i = 0; i < level.kind.size(); ++i) {
        // Cells lie row by row: with a width of 20, index 45 is the cell 5,2.
        const Cell cell{int(i % level.width), int(i / level.width)};
        const bool at_edge = cell.x == 0 || cell.z == 0 || cell.x + 1 == int(level.width) ||
                             cell.z + 1 == int(level.height);
        const bool is_open = world_cell_is_open(level, cell);
        if (at_edge && is_open) fault(survey, "no wall at the edge at {},{}", cell.x, cell.z);
        check_liquid(survey, cell);
        // The rest concerns the open sky only. Indoors both counters stay 0.
        if (!level.outdoor) continue;
        if (!is_open && wall_is_low(level, cell))
            fault(survey, "the wall at {},{} is lower than 96", cell.x, cell.z);
        if (!survey.play.reached[i]) continue;
        ++walked;
        // Floors are read as the run leaves them, and only where the walk came, so ground out of
        // reach does not shift the share.
        high += survey.play.level.floor[i] > 128;
        if (level.sky == 1 && survey.play.level.floor[i] < MIST)
            fault(survey, "the ground at {},{} lies in the mist", cell.x, cell.z);
    }
    // Multiplying avoids a division by zero when nothing was walked. Of 200 cells, 20 high ones
    // pass and 21 do not.
    if (high * 10 > walked) fault(survey, "a tenth of the ground lies above 128");
}

void check_doors(const Survey& survey) {
    const std::vector<Door>& doors = survey.level.doors;
    for (size_t i = 0; i < doors.size(); ++i) {
        if (doors[i].cells.empty()) {
            fault(survey, "door {} has no cells", i);
            // The frame check reads the first and last cell, so a door without cells must not get
            // there.
            continue;
        }
        check_door_frame(survey, doors[i]);
        // Looks only at earlier doors, so each pair is compared once. Doors at x 4 and 6 in one
        // row are too near, at 4 and 7 they are not.
        for (size_t k = 0; k < i; ++k)
            if (is_drawn(survey.level) && cells_apart(doors[i], doors[k]) <= 2)
                fault(survey, "doors at {} and {} are too near", door_text(doors[k]),
                      door_text(doors[i]));
        if (!doors[i].wardens.empty()) check_way_back(survey, i);
    }
}

void check_zones(const Survey& survey) {
    const Level& level = survey.level;
    if (!is_campaign(level) || !is_drawn(level)) return;
    for (size_t i = 0; i < level.kind.size(); ++i) {
        const Vec2 spot = cell_centre({int(i % level.width), int(i / level.width)});
        // The middle of the cell stands for all of it. The walk decides what counts as ground, so
        // cells out of reach need no zone.
        if (!survey.play.reached[i] || zone_at(level, spot)) continue;
        need_zone(survey, "the ground", spot);
        break;  // its neighbours would say the same
    }
    for (const Thing& thing : level.things)
        if (thing.kind == SpawnKind::fuse) need_zone(survey, "a fuse", thing.pos);
    for (const PropLink& relay : level.breakers)
        need_zone(survey, "a relay", level.props[relay.prop].pos);
    for (const Pool& pool : level.pools) {
        need_zone(survey, "a drain", pool.pos);
        need_zone(survey, "a valve", level.props[pool.valve].pos);
    }
    for (const DropLoad& load : level.loads) need_zone(survey, "a load", ground(load.pos));
    if (level.exit) need_zone(survey, "the exit", ground(*level.exit));

    // What stands where the wardens of a won door stood is gone after a restart.
    std::set<std::string> won;
    for (const Door& door : level.doors) {
        const Vec2 centre = door_centre(door);
        if (door.locked) need_zone(survey, "a locked door", centre);
        for (const uint8_t warden : door.wardens)
            if (const auto place = warden_place(level, warden)) {
                need_zone(survey, "a warden", *place);
                // Zones are remembered by name, so two zones of the same name count as one. The
                // set must be full before the things are compared with it below.
                won.insert(zone_name(level, *place));
            }
    }
    for (const Thing& thing : level.things) {
        // The place of a spawn kind in SPAWN_KIND_OF is the number of its machine kind. A kind
        // that is not in the table gives the table's size, so is_boss_kind has to cope with that
        // number too.
        const auto kind = std::ranges::find(SPAWN_KIND_OF, thing.kind) - SPAWN_KIND_OF.begin();
        if (is_boss_kind(MachineKind(kind)) && won.contains(zone_name(level, thing.pos)))
            fault(survey, "the boss shares its zone with a warden");
    }

    const auto is_large = [](const Zone& zone) {
        // Both ends belong to a zone, hence the 1 added. 6 by 6 is large with 36 cells; 5 by 7 is
        // not, with 35.
        const int wide = zone.x1 - zone.x0 + 1, deep = zone.z1 - zone.z0 + 1;
        return wide >= 5 && deep >= 5 && wide * deep > 35;
    };
    if (std::ranges::count_if(level.zones, is_large) < 2) fault(survey, "less than 2 large zones");
}

void check_goal(const Survey& survey) {
    const Level& level = survey.level;
    const auto count = [&](SpawnKind kind) {
        return std::ranges::count(level.things, kind, &Thing::kind);
    };
    // Has to return, as the next test reads the exit.
    if (!level.exit) return fault(survey, "it has no exit");
    if (!world_circle_fits(level, ground(*level.exit), 38, level.exit->y, false))
        fault(survey, "no room round the exit");
    if (!is_campaign(level)) return;
    // Fuses and blast doors go together: three with such a door, none without. Fuses that no door
    // needs are a fault as well.
    const bool needs_fuses = std::ranges::any_of(level.doors, is_blast_door);
    if (count(SpawnKind::fuse) != (needs_fuses ? 3 : 0))
        fault(survey, "{} fuses, not {}", count(SpawnKind::fuse), needs_fuses ? 3 : 0);
    if (is_drawn(level) && count(SpawnKind::map) != 1)
        fault(survey, "{} maps, not 1", count(SpawnKind::map));
}

void check_play(const Survey& survey) {
    const Level& level = survey.level;
    const LevelPlay& play = survey.play;
    // The doors come from the run's copy of the level, where an opened lock shows in `rise`.
    for (const Door& door : play.level.doors)
        if (door.locked && !door.rise) fault(survey, "door at {} never opens", door_text(door));
    for (const Pool& pool : play.level.pools)
        if (pool.drained < 1) fault(survey, "the valve of pool {} is never turned", pool.number);
    const auto check_shot = [&](uint64_t prop, std::string_view what) {
        // The links come from the level as built but the prop from the run's copy, so both must
        // keep their props in the same order.
        const Prop& shot = play.level.props[prop];
        if (shot.standing) fault(survey, "{} at {} is never shot", what, cell_text(shot.pos));
    };
    for (const uint64_t pylon : level.pylons) check_shot(pylon, "the pylon");
    for (const PropLink& relay : level.breakers) check_shot(relay.prop, "the relay");
    for (const PropLink& trigger : level.bridge_switches) check_shot(trigger.prop, "the trigger");
    for (size_t i = 0; i < level.things.size(); ++i) {
        const Thing& thing = level.things[i];
        // A machine only has to be met, as it may be too big for the cell it stands in. Anything
        // else must be reached, if need be by a lift.
        if (!(is_machine(thing) ? play_met_thing(play, i) : play_reached_by_lift(play, thing.pos)))
            fault(survey, "thing {} at {} is never reached", size_t(thing.kind),
                  cell_text(thing.pos));
    }
    for (const GunSpot& gun : level.guns)
        if (!play_reached_by_lift(play, ground(gun.pos)))
            fault(survey, "the weapon at {} is never reached", cell_text(ground(gun.pos)));
    // A lift does not count here: the exit must be reached on foot.
    if (level.exit && !play_reached(play, ground(*level.exit)))
        fault(survey, "the exit is never reached");
}

}  // namespace

bool is_campaign(const Level& level) {
    return level.index < 90;
}

bool is_drawn(const Level& level) {
    // A seed of 0 marks a drawn level, so a generator must store another number for its own levels
    // to get their rules.
    return !level.seed;
}

std::vector<std::string> level_faults(const Level& level, std::initializer_list<LevelRule> more) {
    const LevelPlay play = level_play(level);
    // Starts with the faults the run itself found, the places without a way back, so they lead the
    // list.
    std::vector<std::string> faults = play.faults;
    const Survey survey{level, play, faults};
    // These checks share one signature, so a new rule for all levels needs only its name here.
    // Their order is the order of the messages.
    for (const auto check :
         {check_texts, check_counts, check_ground, check_doors, check_zones, check_goal, check_play,
          check_things, check_boss, check_mechanisms, check_halls, check_weather, check_titans})
        check(survey);
    // The caller's own rules come last and see the same run, so the level is not played again for
    // them.
    for (const LevelRule check : more) check(survey);
    return faults;
}
