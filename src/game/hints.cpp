/*
 * Picks what the HUD tells the local marine and when the screen flashes. hints_pick_objective_hint
 * goes in order: advice on a titan after a shot without effect, flashes for progress and finds,
 * news of a secret, and then, if no text is up, the first hint that hint_find gets from the HINTS
 * table. A hint carries an id, by which hint_show holds back repeats. What was seen before is kept
 * in game.hud.hints, and the flashes come from comparing it with the present tick.
 */
#include "game/hints.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <string>

#include "base/lists.h"
#include "enemies/damage.h"
#include "enemies/enemies.h"
#include "enemies/titan_fight.h"
#include "game/ending.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "game/hides.h"
#include "game/task.h"
#include "levels/world.h"

// What is near and in sight, and how to get on with it. No hint comes twice within some seconds,
// and none while something else is on the screen.

namespace {

constexpr float SHOW_TIME = 2.8f;
constexpr float READING_TIME = 0.05f;  // a letter
constexpr float PAUSE = 12;
constexpr float AT_DOOR = 150;

// Hints are told apart by their subject: one of these and its position, or the position of a door.
enum Subject : uint32_t {
    // Ids are a base plus a position or id, so each base needs room before the next: valves have
    // 100, from 4000 up to 4100. Subjects with the same id would share one pause and silence each
    // other. Bare door positions have to stay below 1000.
    PORTAL = 1000,
    MACHINE = 2000,
    TITAN = 2100,
    RELAY = 3000,
    VALVE = 4000,
    HIDDEN_WAY = 4100
};

struct Hint {
    uint32_t id = 0;
    std::string text{};
};
using FoundHint = std::optional<Hint>;

float way_off(const Player& marine, Vec2 at) {
    return length(at - ground(marine.pos));
}

// Some names begin with their article.
std::string with_article(const std::string& name) {
    return name.starts_with("THE ") ? name : "THE " + name;
}

// --- What can be told. Of several, the last in the level's list counts.

FoundHint titan_sleeps(const Game& game, const Player& marine) {
    // Takes the first living boss titan in sight. Nothing here tests whether it sleeps;
    // sleeper_hint asks only while pylons are left. The line of sight goes to a point 200 above
    // its position.
    for (size_t i = 0; i < game.titan.list.size(); ++i) {
        const Titan& titan = game.titan.list[i];
        if (titan.alive && titan.boss && sees_near(game, marine, raised(titan.pos, 200), 1380))
            return Hint{uint32_t(TITAN + i + 1),
                        fmt::format("THE {}", TITAN_STATS[size_t(titan.kind)].display)};
    }
    return {};
}

FoundHint machine_sleeps(const Game& game, const Player& marine) {
    for (const Machine& machine : game.machines)
        if (machine.alive && machine.sealed &&
            sees_near(game, marine, machine_aim_point(machine), 460))
            return Hint{MACHINE + machine.id, machine_display_name(machine)};
    return {};
}

FoundHint sleeper_hint(const Game& game, const Player& marine) {
    const SectorTask pylons = pylon_task(game);
    if (pylons.left.empty()) return {};
    FoundHint hint = titan_sleeps(game, marine);
    if (!hint) hint = machine_sleeps(game, marine);
    if (hint) hint->text += " SLEEPS - TO WAKE IT " + task_left_text(game, pylons);
    return hint;
}

// What has to fall for the portal.
std::string portal_boss(const Game& game) {
    // A living boss titan comes first, then a living boss machine. With neither, the name of the
    // sector's boss kind is used, so the hint has a name to give even then.
    for (const Titan& titan : game.titan.list)
        if (titan.alive && titan.boss) return std::string(TITAN_STATS[size_t(titan.kind)].display);
    for (const Machine& machine : game.machines)
        if (machine.alive && is_boss_kind(machine.kind)) return machine_display_name(machine);
    return std::string(sector_boss_kind_name(game.level.index));
}

FoundHint portal_hint(const Game& game, const Player& marine) {
    const auto& exit = game.level.exit;
    if (!exit || game.boss_down || way_off(marine, ground(*exit)) >= 170) return {};
    // Covers the time when a boss machine is dead but boss_down is not set yet. Without this,
    // portal_boss would pass over the dead one and the hint would still ask for a boss to be
    // destroyed.
    const bool is_falling = std::ranges::any_of(game.machines, [](const Machine& machine) {
        return !machine.alive && is_boss_kind(machine.kind);
    });
    if (is_falling) return {};
    return Hint{PORTAL, fmt::format("PORTAL IS DEAD - DESTROY {} TO POWER IT",
                                    with_article(portal_boss(game)))};
}

// Once for each pool. The first one in sight is the one that is told of.
FoundHint valve_hint(const Game& game, const Player& marine) {
    const Level& level = game.level;
    for (size_t i = 0; i < level.pools.size(); ++i) {
        const Pool& pool = level.pools[i];
        if (pool.drained > 0 ||
            !sees_near(game, marine, prop_middle(level, level.props[pool.valve]), 448))
            continue;
        // ONCE has to be tested here, as hint_show knows only the pause of 12 seconds. If this
        // valve is not due, the search ends with nothing: a second one in sight waits until it is
        // the first, and the later finders get their turn.
        if (!hint_is_due(game, uint32_t(VALVE + i), ONCE)) return {};
        return Hint{uint32_t(VALVE + i), "A VALVE - WALK UP TO IT OR SHOOT IT TO DRAIN THE ACID"};
    }
    return {};
}

FoundHint hidden_way_hint(const Game& game, const Player& marine) {
    const std::vector<Pool>& pools = game.level.pools;
    // Counts down with an unsigned index: the test comes before the subtraction, so an empty list
    // ends at once and position 0 is still reached.
    for (size_t i = pools.size(); i-- > 0;) {
        const bool is_near = std::ranges::any_of(
            pools[i].cells, [&](Cell cell) { return way_off(marine, cell_centre(cell)) < 120; });
        if (pools[i].drained <= 0 && is_near)
            return Hint{uint32_t(HIDDEN_WAY + i),
                        "THE ACID HIDES A WAY ON - ITS VALVE LETS IT OUT"};
    }
    return {};
}

FoundHint relay_hint(const Game& game, const Player& marine) {
    const Level& level = game.level;
    for (size_t i = level.breakers.size(); i-- > 0;) {
        const auto [prop, number] = level.breakers[i];
        // A relay is worth a hint while its prop stands and a locked door bears its number; once
        // that gate is unlocked, the relay is passed over.
        const auto gate = std::ranges::find_if(
            level.doors, [&](const Door& door) { return door.locked && door.gate == number; });
        if (!level.props[prop].standing || gate == level.doors.end() ||
            !sees_near(game, marine, prop_middle(level, level.props[prop]), 560))
            continue;
        const std::string& word = level.relay_word;
        return Hint{uint32_t(RELAY + i),
                    word == "RELAY" ? fmt::format("LOCK RELAY - SHOOT IT TO OPEN {}",
                                                  with_article(door_place_name(game, *gate)))
                                    : fmt::format("{0} LOCK - SHOOT IT TO LIGHT THE {0}", word)};
    }
    return {};
}

FoundHint gate_hint(const Game& game, const Player& marine) {
    const Level& level = game.level;
    for (size_t i = level.doors.size(); i-- > 0;) {
        const Door& door = level.doors[i];
        if (!door.locked || !door.gate || way_off(marine, door_centre(door)) >= AT_DOOR) continue;
        // Goes the other way than relay_hint: from the gate back to a relay that stands, to name
        // its sector. With none standing, the hint says just that the gate is sealed.
        const auto relay = std::ranges::find_if(level.breakers, [&](const PropLink& link) {
            return link.number == door.gate && level.props[link.prop].standing;
        });
        if (relay == level.breakers.end()) return Hint{uint32_t(i), "GATE SEALED"};
        return Hint{uint32_t(i), fmt::format("GATE SEALED - SHOOT ITS {}: {}", relay_name(level),
                                             sector_name_at(game, level.props[relay->prop].pos))};
    }
    return {};
}

FoundHint sealed_door_hint(const Game& game, const Player& marine) {
    const std::vector<Door>& doors = game.level.doors;
    for (size_t i = doors.size(); i-- > 0;) {
        const Door& door = doors[i];
        const float distance = way_off(marine, door_centre(door));
        const bool is_held =
            door.locked && !door.secret && !door.closet && !door.gate && !door.wardens.empty();
        // The distance is taken from the middle of the door, so half a cell is added for each cell
        // of its width: four cells give 150 plus two cells.
        if (is_held && distance < AT_DOOR + CELL_SIZE / 2 * float(door.cells.size()))
            return Hint{uint32_t(i), door_sealed_hint_text(game, i)};
        if (is_blast_door(door) && distance < AT_DOOR)
            return Hint{uint32_t(i), fuse_door_text(game)};
    }
    return {};
}

// The most important first.
constexpr auto HINTS = std::to_array<FoundHint (*)(const Game&, const Player&)>({
    sleeper_hint,
    portal_hint,
    valve_hint,
    hidden_way_hint,
    relay_hint,
    gate_hint,
    sealed_door_hint,
});

FoundHint hint_find(const Game& game, const Player& marine) {
    // The first hint found wins, even if hint_show then holds it back. While the portal hint waits
    // out its pause, those further down the table stay silent as well.
    for (const auto find : HINTS)
        if (FoundHint hint = find(game, marine)) return hint;
    return {};
}

void hint_show(Game& game, const Hint& hint) {
    if (!hint_is_due(game, hint.id, PAUSE)) return;
    // The pause counts from here, so its 12 seconds include the time the text is on the screen.
    game.hud.hints.last_shown[hint.id] = game.clock;
    // At 0.05 a letter, texts of up to 56 letters get the 2.8 seconds, and one of 80 letters gets
    // 4.
    game_set_hud_text(game, hint.text, std::max(SHOW_TIME, READING_TIME * float(hint.text.size())));
}

// --- How to hurt a titan, when a shot of the marine has done nothing

const Titan* titan_near(const Game& game, Vec2 at) {
    constexpr float REACH = 700;  // its legs stand apart
    const Titan* near = nullptr;
    float least = REACH;
    for (const Titan& titan : game.titan.list) {
        const float distance = length(ground(titan.pos) - at);
        if (!titan.alive || distance >= least) continue;
        least = distance;
        near = &titan;
    }
    return near;
}

void titan_hints_step(Game& game) {
    for (const GameEvent& event : game.events) {
        if (!is_loud_ping(event) || event.source != game.local_id || event.age >= 0.1f) continue;
        const Titan* const titan = titan_near(game, ground(event.pos));
        if (!titan) continue;  // a machine was hit that nothing can hurt now
        const size_t splits =
            std::min<size_t>(titan->splits, 2);  // its forms have hints of their own
        // One bit for each sum of kind and splits: kind 1 with five splits counts as 1 + 2 and
        // takes bit 3. The sum has to stay below 8 to fit the mask. A bit that is set keeps its
        // text from coming again.
        const auto bit = uint8_t(1 << (size_t(titan->kind) + splits));
        uint8_t& shown = game.hud.hints.titan_hint_mask;
        if (shown & bit) continue;
        shown |= bit;
        game_set_hud_text(game, titan_hint(*titan), 4.5f);
    }
}

// --- Flashes of the screen when something has changed for the better, or for the worse

void cue(Game& game, float strength, Vec3 colour) {
    screen_flash(game, {strength, colour.x, colour.y, colour.z, 2.2f});
}

void progress_cue(Game& game) {
    HintState& state = game.hud.hints;
    const size_t pylons = standing_pylons(game.level);
    const auto held = size_t(std::ranges::count_if(game.level.doors, [](const Door& door) {
        return door.locked && (!door.wardens.empty() || door.gate);
    }));
    const size_t generators = game.power_cuts.size();
    // While a 2 is stored, the counts are only recorded and not compared, so that what was done
    // before the first call does not flash.
    const bool is_first = state.prev_giant_destroyed == 2;
    if (!is_first && game.boss_down > state.prev_giant_destroyed) {
        cue(game, 0.85f, {1, 0.95f, 0.8f});
        if (game.level.exit && !cycle_is_won(game))
            game.hud.banner = {"PORTAL OPEN", "GO THROUGH IT TO LEAVE THE SECTOR", 4};
    } else if (!is_first &&
               (game.fuses > state.prev_fuses || generators > state.prev_generators_down ||
                pylons < state.prev_standing_pylons || held < state.prev_held_doors)) {
        cue(game, 0.55f, {1, 0.92f, 0.72f});
    }
    // Stored whatever happened, also when a count went the wrong way, so that winning it back
    // flashes again.
    state.prev_giant_destroyed = game.boss_down;
    state.prev_fuses = game.fuses;
    state.prev_generators_down = generators;
    state.prev_standing_pylons = pylons;
    state.prev_held_doors = held;
}

void find_cue(Game& game) {
    HintState& state = game.hud.hints;
    const Player* marine = local_marine(game);
    const WeaponSet weapons = marine ? marine->gear.owned : 0;
    const std::vector<uint8_t> threats = guard_machines(game);
    const auto vaults = size_t(std::ranges::count_if(
        game.level.vaults, [](const Vault& vault) { return vault.state != VaultState::closed; }));
    if (state.initialised) {
        // Leaves the bits that are set now and were not before: from 0011 to 0110 that is 0100,
        // the new weapon. Losing one gives nothing.
        if (weapons & ~state.prev_weapon_bits) {
            cue(game, 0.6f, {1, 0.85f, 0.45f});
        } else if (!threats.empty()) {
            cue(game, 0.6f, {0.7f, 0.8f, 1});  // a warm one looks like a wound
        } else if (vaults > state.prev_open_vaults) {
            cue(game, 0.45f, {0.6f, 0.9f, 1});
        }
    }
    std::ranges::copy(threats, std::back_inserter(state.announced_threats));
    state.initialised = true;
    state.prev_weapon_bits = weapons;
    state.prev_open_vaults = vaults;
}

// One a tick, so that each is read. Whether there was one.
bool secret_is_told(Game& game) {
    std::vector<size_t>& found = game.hud.hints.found_secrets;
    const std::vector<Door>& doors = game.level.doors;
    for (size_t i = 0; i < doors.size(); ++i) {
        if (!doors[i].secret || doors[i].locked || list_has(found, i)) continue;
        // Added before the text is made, so the count includes this door: the second of five reads
        // 2 OF 5. The list also keeps it from being told again.
        found.push_back(i);
        game_set_hud_text(game,
                          fmt::format("A SECRET - {} OF {} FOUND", found.size(),
                                      std::ranges::count(doors, true, &Door::secret)),
                          3);
        cue(game, 0.5f, {0.85f, 0.95f, 1});
        return true;
    }
    return false;
}

}  // namespace

bool sees_near(const Game& game, const Player& marine, Vec3 point, float reach) {
    // The distance on the ground is tested first, so the line through the level is traced just for
    // points that are near.
    return way_off(marine, ground(point)) < reach &&
           world_line_clear(game.level, marine.pos, point);
}

bool hint_is_due(const Game& game, uint32_t id, float pause) {
    const auto& last_shown = game.hud.hints.last_shown;
    const auto last = last_shown.find(id);
    return last == last_shown.end() || game.clock - last->second >= pause;
}

void hints_pick_objective_hint(Game& game) {
    if (game.ready_up.state != 0) return;
    titan_hints_step(game);
    // The cues run before the marine is looked at, so that the stored counts keep up while the
    // marine is dead. Otherwise old changes would flash on the return.
    progress_cue(game);
    find_cue(game);
    // Stops here, so that no hint replaces the news of the secret in the same tick.
    if (secret_is_told(game)) return;
    const Player* marine = local_marine(game);
    if (!marine || !marine->alive || game.hud.seconds > 0) return;
    if (const FoundHint hint = hint_find(game, *marine)) hint_show(game, *hint);
}
