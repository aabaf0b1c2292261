/*
 * Brings the machines of woken sections into the game one at a time and clears a section once its
 * guards are dead. sections_step runs section_step for each section; while one is active, its
 * timer and its count of spawned machines decide when next_machine_comes is called. The ids
 * gathered there are what the search for a live guard goes by.
 */
#include <fmt/format.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/squad.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/gaze.h"
#include "game/sectors.h"
#include "game/wardens.h"

// Halls that an eye has woken: their machines come one after the other.

namespace {

// Seconds after the alarm, and between two of them.
constexpr float FIRST_MACHINE = 0.6f;
constexpr float NEXT_MACHINE = 0.45f;

void next_machine_comes(Game& game, Section& section) {
    const WaveMachine& next = section.wave[section.spawned++];
    const auto count = size_t(std::ranges::count(game.machines, next.kind, &Machine::kind));
    const MachineRank rank = rank_in_cycle(next.rank, game.cycle);
    Machine machine = machine_new(next.kind, next.pos, game);
    machine.form = machine_form_pick(next.kind, game.level.index, count, rank, game.cycle);
    machine_set_strength(machine, rank, false, game.cycle);
    machine_alert_toward(machine, section.trigger);

    const Vec3 middle = machine_aim_point(machine);
    game_append_event(game, EventClass::other, EventKind::void_hit, middle, {0, 1, 0}, 1.6f, 0.55f);
    particles_burst(game, raised(middle, -10), 16, 0x141218, 210, 2.8f);
    game.machines.push_back(std::move(machine));
    game.machines_spawned += 1;
    machines_give_ids(game);
    // The id is read back from the list, because the local machine has been moved from and ids are
    // given after the push.
    section.machine_ids.push_back(game.machines.back().id);
}

void section_step(Game& game, Section& section) {
    if (section.state != SectionState::active) return;
    section.timer += TICK;
    if (section.spawned < section.wave.size()) {
        // With two machines out, the third is due at 0.6 + 0.45 * 2 = 1.5 seconds.
        const bool is_due = section.timer >= FIRST_MACHINE + NEXT_MACHINE * float(section.spawned);
        // Each needs an id of its own.
        if (is_due && game.machines.size() < LAST_MACHINE_ID) next_machine_comes(game, section);
        // Until the whole wave has come, a hall without live guards does not count as cleared.
        return;
    }
    if (find_live_guard(game, section.machine_ids)) return;
    section.state = SectionState::cleared;
    game_post_hud_message(
        game, EVERYBODY,
        fmt::format("{} FALLS SILENT - THE SEALS OPEN", section_name(game, section)), 3);
}

}  // namespace

void sections_step(Game& game) {
    for (Section& section : game.level.sections) section_step(game, section);
}

std::string section_name(const Game& game, const Section& section) {
    if (section.halls.empty()) return sector_name_at(game, {});
    const CellRect& hall = section.halls.front();
    // Twice the middle, in cells: x0 = 4 and x1 = 7 give 12, and half a cell size makes that 6
    // cells.
    const Vec2 corners{float(hall.x0 + hall.x1 + 1), float(hall.z0 + hall.z1 + 1)};
    return sector_name_at(game, corners * (CELL_SIZE / 2));
}
