#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "base/tables.h"
#include "base/trig.h"
#include "game/game_messages.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/hints.h"
#include "levels/world.h"

// What the citadel and the weather do to marines. These hints come at once, whatever else is on the
// screen, and each comes once in a sector.

namespace {

const Player* marine_to_tell(const Game& game) {
    const Player* marine = local_marine(game);
    return marine && marine->alive && game.ready_up.state == 0 ? marine : nullptr;
}

// --- The citadel

struct CitadelHint {
    uint8_t bit = 0;
    std::string_view text{};
    float seconds = 0;
};
constexpr CitadelHint EYE_NEAR{
    1, "AN EYE OF THE CITADEL - KEEP OUT OF ITS LIGHT - OR SHOOT IT SHUT", 6};
constexpr CitadelHint EYE_LOOKS{2, "IT SEES YOU - GET OUT OF THE LIGHT", 2.2f};

struct CrossingHint {
    CellSetKind kind;
    uint8_t bit;
    std::string_view text;
};
constexpr auto CROSSING_HINTS = std::to_array<CrossingHint>({
    {CellSetKind::bridge, 4,  "AN ANCHOR CRYSTAL - SHOOT IT AND THE BRIDGE RISES"       },
    {CellSetKind::slab,   8,
     "A SLAB HELD UP BY A CHAIN - SHOOT ITS GLOWING LINK, THE SLAB FALLS ACROSS"        },
    {CellSetKind::rubble, 16, "RUBBLE IN THE WAY - SHOOT THE GLOWING CHARGE OR BLAST IT"},
});
static_assert(table_is_complete(CROSSING_HINTS, &CrossingHint::kind));

// The later of several that fit is the more pressing one.
CitadelHint citadel_hint(const Game& game, const Player& marine) {
    const Level& level = game.level;
    CitadelHint found;
    const auto offer = [&](const CitadelHint& hint, auto fits) {
        if (!(game.hud.hints.citadel_shown & hint.bit) && fits()) found = hint;
    };
    for (const Eye& eye : level.eyes) {
        offer(EYE_NEAR, [&] {
            return eye.state != EyeState::closed && sees_near(game, marine, eye.pos, eye.range);
        });
        offer(EYE_LOOKS, [&] {
            return eye.state == EyeState::sweep && eye.spot > 0.3f && eye_lights(eye, marine);
        });
    }
    for (const auto& [index, number] : level.bridge_switches) {
        if (index >= level.props.size() || number == 0 || number > level.cell_sets.size()) continue;
        const Prop& prop = level.props[index];
        const CellSet& set = level.cell_sets[number - 1];
        if (!prop.standing || set.state >= 0) continue;
        const auto& [kind, bit, text] = CROSSING_HINTS[size_t(set.kind)];
        offer({bit, text, 4.5f},
              [&] { return sees_near(game, marine, prop_middle(level, prop), 700); });
    }
    return found;
}

// Hints are told apart by numbers that those on the way do not use.
enum Subject : uint32_t { LOAD = 3072, STORM = 3328, METEORS = 3584, HALL = 7000 };

void sealed_hall_remind(Game& game, const Player& marine) {
    constexpr float PAUSE = 12;
    const auto door = std::ranges::find_if(game.level.doors, [&](const Door& each) {
        return each.seal && each.locked && length(door_centre(each) - ground(marine.pos)) < 150;
    });
    if (door == game.level.doors.end()) return;
    auto& last_shown = game.hud.hints.last_shown;
    const auto [last, is_new] = last_shown.try_emplace(HALL + door->seal, game.clock);
    if (!is_new && last->second <= game.clock && game.clock - last->second <= PAUSE) return;
    last->second = game.clock;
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
    return game.hud.hints.last_shown.contains(id);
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
    const CitadelHint hint = citadel_hint(game, *marine);
    if (!hint.bit) return sealed_hall_remind(game, *marine);
    game.hud.hints.citadel_shown |= hint.bit;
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
