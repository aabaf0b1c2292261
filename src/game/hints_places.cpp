#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "base/lists.h"
#include "base/tables.h"
#include "base/trig.h"
#include "game/game_messages.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/hints.h"
#include "levels/world.h"

// What the citadel, gaps and the weather do to marines. These hints come at once, whatever else is
// on the screen.

namespace {

const Player* marine_to_tell(const Game& game) {
    const Player* marine = local_marine(game);
    return marine && marine->alive && game.ready_up.state == 0 ? marine : nullptr;
}

// Hints are told apart by numbers that those on the way do not use.
enum Subject : uint32_t {
    LOAD = 3072,
    STORM = 3328,
    METEORS = 3584,
    EYE_NEAR = 5000,
    EYE_SEES = 5001,
    CROSSING = 5100,
    DROP = 5200,
    HALL = 7000
};

struct PlaceHint {
    uint32_t id = 0;
    std::string_view text{};
    float seconds = 0;
    float pause = ONCE;
};

// --- The eyes of the citadel

constexpr PlaceHint EYE_NEAR_HINT{
    EYE_NEAR, "AN EYE OF THE CITADEL - KEEP OUT OF ITS LIGHT - OR SHOOT IT SHUT", 6};
constexpr PlaceHint EYE_SEES_HINT{EYE_SEES, "IT SEES YOU - GET OUT OF THE LIGHT", 2.2f, 3};

// It has begun to notice the marine, or is about to fire at it.
bool eye_threatens(const Eye& eye, const Player& marine) {
    const bool notices = eye.state == EyeState::sweep && eye.spot > 0.3f;
    return (notices || eye.state == EyeState::charge) && eye_lights(eye, marine);
}

// --- What has to be shot before one gets on

struct CrossingHint {
    CellSetKind kind;
    std::string_view text;
};
constexpr auto CROSSING_HINTS = std::to_array<CrossingHint>({
    {CellSetKind::bridge, "TOO FAR TO JUMP - SHOOT THE ANCHOR CRYSTAL AND A BRIDGE RISES"},
    {CellSetKind::slab,
     "TOO FAR TO JUMP - SHOOT THE GLOWING CHAIN LINK ON THIS SIDE, A SLAB FALLS ACROSS"  },
    {CellSetKind::rubble, "RUBBLE IN THE WAY - SHOOT THE GLOWING CHARGE OR BLAST IT"     },
});
static_assert(table_is_complete(CROSSING_HINTS, &CrossingHint::kind));

bool has_drop_within(const Level& level, const Player& marine, int cells) {
    const Cell at = world_cell_at(ground(marine.pos));
    for (int z = at.z - cells; z <= at.z + cells; ++z)
        for (int x = at.x - cells; x <= at.x + cells; ++x)
            if (world_cell_is_wet(level, {x, z})) return true;
    return false;
}

// A slab or bridge that lies across it changes nothing: there are still two sides.
bool is_over_a_drop(const Level& level, Cell cell) {
    return world_cell_is_wet(level, cell) ||
           std::ranges::any_of(level.cell_sets, [&](const CellSet& set) {
               return set.kind != CellSetKind::rubble && list_has(set.cells, cell);
           });
}

// How much of the straight way leads over a drop, 0 to 1.
float share_over_drops(const Level& level, Vec2 from, Vec2 to) {
    constexpr int STEPS = 40;
    int over = 0;
    for (int i = 0; i < STEPS; ++i)
        over += is_over_a_drop(level, world_cell_at(mix(from, to, (float(i) + 0.5f) / STEPS)));
    return float(over) / STEPS;
}

// Whether another slab or bridge leads over the same drop already.
bool is_crossed_elsewhere(const Level& level, const CellSet& set) {
    return std::ranges::any_of(level.cell_sets, [&](const CellSet& other) {
        return other.state >= 0 && !other.cells.empty() && other.kind != CellSetKind::rubble &&
               share_over_drops(level, cell_centre(other.cells[0]), cell_centre(set.cells[0])) >
                   0.8f;
    });
}

// Rubble is told of where it or its charge is; a drop, which kills, in the whole hall. Chains hang
// on the side from which marines come.
bool is_in_the_way(const Game& game, const Player& marine, const CellSet& set, const Prop& prop) {
    const Level& level = game.level;
    const Vec2 at = ground(marine.pos);
    if (set.kind == CellSetKind::rubble)
        return length(cell_centre(set.cells[0]) - at) < 4 * CELL_SIZE ||
               sees_near(game, marine, prop_middle(level, prop), 700);
    if (set.kind == CellSetKind::slab && share_over_drops(level, at, prop.pos) > 0) return false;
    return sector_name_at(game, prop.pos) == sector_name_at(game, at) &&
           !is_crossed_elsewhere(level, set);
}

// Of the first one that still has to be made: once in its hall, and now and then near the drop. At
// its very lip, from which one jumps, it stays as long as nothing else has to be read.
PlaceHint crossing_hint(const Game& game, const Player& marine) {
    const Level& level = game.level;
    for (const auto& [index, number] : level.bridge_switches) {
        if (index >= level.props.size() || number == 0 || number > level.cell_sets.size()) continue;
        const CellSet& set = level.cell_sets[number - 1];
        const Prop& prop = level.props[index];
        if (set.state >= 0 || !prop.standing || !is_in_the_way(game, marine, set, prop)) continue;
        const std::string_view text = CROSSING_HINTS[size_t(set.kind)].text;
        if (!has_drop_within(level, marine, 3)) return {CROSSING + number, text, 4.5f};
        const float pause = has_drop_within(level, marine, 1) ? 0 : 15;
        return {DROP + number, text, 4.5f, game.hud.seconds > 0 ? ONCE : pause};
    }
    return {};
}

// The later of several that fit is the more pressing one.
PlaceHint citadel_hint(const Game& game, const Player& marine) {
    const Level& level = game.level;
    PlaceHint found;
    const auto offer = [&](const PlaceHint& hint, auto fits) {
        if (hint_is_due(game, hint.id, hint.pause) && fits()) found = hint;
    };
    for (const Eye& eye : level.eyes) {
        const auto is_in_sight = [&] { return sees_near(game, marine, eye.pos, eye.range); };
        offer(EYE_NEAR_HINT, [&] { return eye.state != EyeState::closed && is_in_sight(); });
        offer(EYE_SEES_HINT, [&] { return eye_threatens(eye, marine) && is_in_sight(); });
    }
    const PlaceHint crossing = crossing_hint(game, marine);
    return crossing.id && hint_is_due(game, crossing.id, crossing.pause) ? crossing : found;
}

void sealed_hall_remind(Game& game, const Player& marine) {
    constexpr float PAUSE = 12;
    const auto door = std::ranges::find_if(game.level.doors, [&](const Door& each) {
        return each.seal && each.locked && length(door_centre(each) - ground(marine.pos)) < 150;
    });
    if (door == game.level.doors.end()) return;
    if (!hint_is_due(game, HALL + door->seal, PAUSE)) return;
    game.hud.hints.last_shown[HALL + door->seal] = game.clock;
    game_post_hud_message(game, marine.id,
                          fmt::format("SEALED - DESTROY THE MACHINES OF THE {}",
                                      sector_name_at(game, door_centre(*door))),
                          2.4f);
}

// --- What falls, and what blows

struct LoadHint {
    LoadKind kind;
    std::string_view text;
};
constexpr std::string_view CRANE_HINT = "A CRANE - SHOOT ITS LOCK, THE LOAD FALLS ON WHAT IS BELOW";
constexpr auto LOAD_HINTS = std::to_array<LoadHint>({
    {LoadKind::hoist,   "A LOAD ON ROPES OVER IT - SHOOT THE GLOWING ROPES, DROP IT ON THE MACHINE"},
    {LoadKind::propped,
     "A SLAB ON TWO PROPS OVER IT - SHOOT THEIR GLOWING KNEES, DROP IT ON THE MACHINE"             },
    {LoadKind::chained, "A LOAD ON ONE CHAIN OVER IT - BREAK THE GLOWING ANCHOR ON THE FLOOR"      },
});
static_assert(table_is_complete(LOAD_HINTS, &LoadHint::kind));

struct HazardHint {
    uint32_t id = 0;
    std::string text{};
};

bool is_told(const Game& game, uint32_t id) {
    return !hint_is_due(game, id, ONCE);
}

HazardHint load_hint(const Game& game, const Player& marine) {
    const std::vector<DropLoad>& loads = game.level.loads;
    for (size_t i = 0; i < loads.size(); ++i) {
        const auto id = uint32_t(LOAD + i);
        if (is_told(game, id)) continue;
        const auto supports = drop_load_support_points(loads[i], game.clock);
        if (supports.empty() || !sees_near(game, marine, supports[0].point, 640)) continue;
        const std::string_view text =
            loads[i].supports == 0 ? CRANE_HINT : LOAD_HINTS[size_t(loads[i].kind)].text;
        return {id, std::string(text)};
    }
    return {};
}

HazardHint storm_hint(const Game& game, const Player& marine) {
    constexpr float NEAR = 1242;  // ahead of the front
    if (!game.level.storm || game.level.storm->front < 0) return {};
    const Storm& storm = *game.level.storm;
    const float ahead = dot(heading_direction(storm.heading), ground(marine.pos) - storm.centre) -
                        storm_front_line(storm);
    if (ahead <= 0 || ahead >= NEAR || is_told(game, STORM + storm.passes) ||
        !world_cell_is_under_sky(game.level, world_cell_at(ground(marine.pos))))
        return {};
    return {STORM + storm.passes,
            fmt::format("A WALL OF DUST FROM THE {} - GET UNDER A HULL", storm_origin(storm))};
}

HazardHint meteor_hint(const Game& game, const Player& marine) {
    if (!game.level.meteors || is_told(game, METEORS)) return {};
    const bool is_warned =
        std::ranges::any_of(game.level.meteors->rings, [&](const StormRing& ring) {
            return ring.time < METEOR_WARNING && length(ground(ring.pos - marine.pos)) < 1500;
        });
    if (!is_warned) return {};
    return {METEORS, "METEORS - A GLOWING RING ON THE GROUND IS WHERE ONE HITS"};
}

}  // namespace

void hints_pick_citadel_hint(Game& game) {
    const Player* marine = marine_to_tell(game);
    if (!marine || (game.level.eyes.empty() && game.level.cell_sets.empty())) return;
    const PlaceHint hint = citadel_hint(game, *marine);
    if (!hint.id) return sealed_hall_remind(game, *marine);
    game.hud.hints.last_shown[hint.id] = game.clock;
    game_set_hud_text(game, hint.text, hint.seconds);
}

void hints_pick_hazard_hint(Game& game) {
    const Player* marine = marine_to_tell(game);
    if (!marine) return;
    for (const auto find : {meteor_hint, storm_hint, load_hint}) {
        const HazardHint hint = find(game, *marine);
        if (!hint.id) continue;
        game.hud.hints.last_shown[hint.id] = game.clock;
        return game_set_hud_text(game, hint.text, 3.6f);
    }
}
