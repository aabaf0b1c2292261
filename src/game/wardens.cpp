/*
 * Locks and unlocks doors by who still fights. A door with wardens is unlocked when none of them
 * stands, which also moves the respawn point and tells the marines; a door with a seal is set anew
 * on each step by the fight in its section. Warden numbers below FIRST_TITAN_WARDEN are machine
 * ids, and from there on they index the titans.
 */
#include "game/wardens.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>

#include "base/lists.h"
#include "enemies/kinds.h"
#include "game/game_messages.h"
#include "game/gaze.h"
#include "game/sectors.h"
#include "game/task.h"
#include "levels/world.h"

namespace {

bool is_held(const Door& door) {
    return door.locked && !door.wardens.empty();
}

std::string gate_open_text(const Game& game) {
    const std::vector<Vec2> left = warden_task(game).left;
    if (left.empty()) return "THE LAST WARDEN IS DOWN - THE WAY TO THE HEART IS OPEN";
    return fmt::format("WARDEN DOWN, GATE OPEN - {} LEFT: {}",
                       left.size() == 1 ? "ONE" : fmt::format("{}", left.size()),
                       place_names(game, left));
}

bool is_in_section(const Section& section, Vec3 body) {
    const Cell cell = world_cell_at(ground(body));
    return std::ranges::any_of(section.halls,
                               [&](const CellRect& hall) { return rect_has(hall, cell); });
}

// A machine of the section that has left its halls does not count.
bool fights_in(const Section& section, const Machine& machine) {
    return machine.alive && list_has(section.machine_ids, machine.id) &&
           is_in_section(section, machine.pos);
}

// While machines and marines fight in it.
bool is_sealed(const Game& game, const Section& section) {
    if (section.state != SectionState::active) return false;
    const bool has_marine = std::ranges::any_of(game.players, [&](const Player& marine) {
        return marine.alive && is_in_section(section, marine.pos);
    });
    // A wave that has not fully spawned keeps the doors shut even when no machine is alive at the
    // moment. Without a living marine inside, the seal lifts.
    return has_marine && (section.spawned < section.wave.size() ||
                          std::ranges::any_of(game.machines, [&](const Machine& machine) {
                              return fights_in(section, machine);
                          }));
}

}  // namespace

void wardens_step(Game& game) {
    for (size_t i = 0; i < game.level.doors.size(); ++i) {
        Door& door = game.level.doors[i];
        const auto stands = [&](uint8_t warden) { return warden_stands(game, warden); };
        if (!is_held(door) || std::ranges::any_of(door.wardens, stands)) continue;
        // Cleared before the check below, so that the last gate is noticed in the step that opens
        // it. is_held is then false for this door, so the next step does not announce it again.
        door.locked = false;
        // When several gates open in one step, the one latest in the list keeps the respawn point.
        game.crew.respawn_point = door_front_spot(game, i);
        game_post_hud_message(game, EVERYBODY, gate_open_text(game), 4);
        if (std::ranges::none_of(game.level.doors, is_held)) sector_task_tell(game);
    }
}

void seals_step(Game& game) {
    const std::vector<Section>& sections = game.level.sections;
    // Seals count from 1, and 0 means none: seal 3 goes by sections[2]. A seal past the list
    // leaves the door unlocked.
    for (Door& door : game.level.doors)
        if (door.seal)
            door.locked = door.seal <= sections.size() && is_sealed(game, sections[door.seal - 1]);
}

bool gate_is_won(const Door& gate) {
    return !gate.wardens.empty() && !gate.locked;
}

std::optional<RespawnPoint> won_gate_spot(const Game& game) {
    const std::vector<Door>& doors = game.level.doors;
    // Counts down without an unsigned wrap and finds the won gate that is last in the list, which
    // need not be the one opened last.
    for (size_t i = doors.size(); i-- > 0;)
        if (gate_is_won(doors[i])) return door_front_spot(game, i);
    return {};
}

bool machine_shuts_in(const Game& game, const Machine& machine, const Player& marine) {
    return std::ranges::any_of(game.level.sections, [&](const Section& section) {
        return section.state == SectionState::active && fights_in(section, machine) &&
               is_in_section(section, marine.pos);
    });
}

std::optional<size_t> find_live_guard(const Game& game, std::span<const uint8_t> ids) {
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (!list_has(ids, machine.id)) continue;
        // A machine still counts while it is dying, so its door waits for that. The result is an
        // index into game.machines, not an id.
        if (machine.alive || machine.death_time < dying_time(machine.kind)) return i;
    }
    return {};
}

bool warden_stands(const Game& game, uint8_t warden) {
    if (warden < FIRST_TITAN_WARDEN) return find_live_guard(game, {&warden, 1}).has_value();
    // FIRST_TITAN_WARDEN + 1 is titan.list[1]; a number past the list does not stand.
    const size_t titan = warden - FIRST_TITAN_WARDEN;
    return titan < game.titan.list.size() && game.titan.list[titan].alive;
}

std::optional<size_t> door_find_live_guard(const Game& game, size_t door) {
    if (door >= game.level.doors.size()) return {};
    return find_live_guard(game, game.level.doors[door].wardens);
}

size_t warden_halls(const Level& level) {
    // Gates that are already open count too.
    return size_t(
        std::ranges::count_if(level.doors, [](const Door& door) { return !door.wardens.empty(); }));
}
