/*
 * Turns sector numbers and seeds into levels, and moves a game on to the next one or back to the
 * start of the same one. A restart is the longest path: what has been won is read from the old
 * level, the level is built and entered anew, and the winnings are then laid over it. They are
 * noted as places in the level's lists, or as spots for fuses, so they fit only as long as the
 * same level is built again.
 */
#include "game/sectors.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/fatal.h"
#include "base/lists.h"
#include "base/random.h"
#include "game/drains.h"
#include "game/game_messages.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/hides.h"
#include "game/task.h"
#include "game/wardens.h"
#include "levelgen/levelgen.h"
#include "levels/levels_parse.h"
#include "levels/levels_texts.h"
#include "levels/room_layouts.h"
#include "levels/world.h"

namespace {

// From here on a number without a text gets a room layout; below, it gets a generated sector.
constexpr uint32_t FIRST_ARENA = 90;
constexpr uint32_t LAST_ARENA = 95;

// Every machine computes the same sector from its number alone.
uint64_t sector_seed(uint32_t index) {
    // The constant makes the product 64 bits wide, and unsigned overflow wraps alike everywhere.
    // sector_advance compares against this value, so changing a constant changes both the numbered
    // sectors and which seeds count as somebody's own.
    return splitmix_once((index * 0xD6E8FEB86659FD93) ^ 0x5EC70125D00D);
}

// What marines have won for good in a sector that starts again.
struct Won {
    std::vector<size_t> secrets{};  // doors, like the next ones
    std::vector<size_t> gates{};
    std::vector<size_t> props{};  // relays and pylons that are gone
    // Matched by distance in won_fuses_restore, within one unit.
    std::vector<Vec2> fuses{};
    std::vector<size_t> dry_pools{};
};

// Has to run before sector_enter, which replaces the level and the pickups read here.
Won won_collect(const Game& game) {
    Won won;
    const Level& level = game.level;
    for (size_t i = 0; i < level.doors.size(); ++i) {
        const Door& door = level.doors[i];
        if (door.secret && !door.locked) won.secrets.push_back(i);
        if (gate_is_won(door)) won.gates.push_back(i);
    }
    // Links may point past the list of props; those are passed over.
    const auto keep = [&](uint64_t prop) {
        if (prop < level.props.size() && !level.props[prop].standing) won.props.push_back(prop);
    };
    for (const PropLink& breaker : level.breakers) keep(breaker.prop);
    for (const uint64_t pylon : level.pylons) keep(pylon);
    // Fuses with a drop_id are left out, since only those that the level itself lays are there
    // again after a restart.
    for (const Pickup& pickup : game.pickups)
        if (pickup.kind == PickupKind::fuse && pickup.taken && pickup.drop_id == 0)
            won.fuses.push_back(pickup.pos);
    // A pool that is only part drained, say at 0.7, is not noted and starts over.
    for (size_t i = 0; i < level.pools.size(); ++i)
        if (level.pools[i].drained >= 1) won.dry_pools.push_back(i);
    return won;
}

void door_open_at_once(Door& door) {
    door.locked = false;
    door.openness = 1;
}

// The titan stays in the list as a dead one, so that the numbers of the others still fit. The list
// is empty where titans are switched off, hence the check.
void titan_stays_dead(Game& game, size_t titan) {
    if (titan >= game.titan.list.size()) return;
    Titan& fallen = game.titan.list[titan];
    fallen.alive = false;
    fallen.health = 0;
    fallen.fallen = true;
    // Both phases are set, so that comparing them shows no change.
    fallen.phase = fallen.prev_phase = TitanPhase::dead;
    fallen.phase_time = fallen.since_fall = 60;
}

// Opens the doors again, and says which halls their wardens held.
std::vector<std::string> won_gates_restore(Game& game, const Won& won) {
    std::vector<std::string> halls;
    for (const size_t number : won.gates) {
        if (number >= game.level.doors.size()) continue;
        Door& door = game.level.doors[number];
        door_open_at_once(door);
        // A door can have several wardens. A hall may get listed twice, which does no harm, as the
        // list is only searched.
        for (const uint8_t warden : door.wardens) {
            if (const auto spot = warden_spot(game.level, warden))
                halls.push_back(sector_name_at(game, *spot));
            if (warden >= FIRST_TITAN_WARDEN) titan_stays_dead(game, warden - FIRST_TITAN_WARDEN);
        }
    }
    return halls;
}

// Takes every machine that stands in a won hall, not just the wardens. It goes by their places
// right after the entry, before anything has moved.
void halls_stay_empty(Game& game, const std::vector<std::string>& halls) {
    std::erase_if(game.machines, [&](const Machine& machine) {
        return list_has(halls, sector_name_at(game, ground(machine.pos)));
    });
    // sector_enter has counted the machines that are now gone, so the count is taken again.
    game.machines_spawned = int(game.machines.size());
    for (Section& section : game.level.sections)
        if (list_has(halls, section_name(game, section))) section.state = SectionState::cleared;
}

// Has to come before sector_enter, which arms marines from the loadout when they are not kept. The
// loadout holds what they owned on entering; what they found since is added, and nothing is taken
// away.
void found_weapons_keep(Game& game) {
    for (MarineLoadout& loadout : game.crew.loadout) {
        const auto marine = std::ranges::find(game.players, loadout.id, &Player::id);
        if (marine != game.players.end()) loadout.owned |= marine->gear.owned;
    }
}

// Has to follow sector_enter, because sector_clear does not carry the respawn point over. Of the
// fresh marine only place and direction are used; the gear given on entry stays.
void marines_start_at_gate(Game& game) {
    game.crew.respawn_point = won_gate_spot(game);
    for (Player& marine : game.players) {
        const Player fresh = player_reset_spawn(game, marine.id);
        marine.pos = fresh.pos;
        marine.yaw = fresh.yaw;
    }
}

void won_props_restore(Game& game, const Won& won) {
    if (won.props.empty()) return;
    Level& level = game.level;
    for (const size_t prop : won.props) {
        if (prop >= level.props.size()) continue;
        level.props[prop].standing = false;
        level.props[prop].radius = 0;
    }
    // Asked only when all the won props are down, so that each gate is judged by the final state
    // of the level.
    for (Door& door : level.doors)
        if (gate_is_free(level, door)) door_open_at_once(door);
    reactors_step(game);
}

// Behind pylons that are gone no boss sleeps, nor does it know yet that marines are back.
void won_pylons_wake(Game& game) {
    // If even one pylon still stands, bosses stay sealed as machine_of_thing made them.
    if (game.level.pylons.empty() || standing_pylons(game.level) > 0) return;
    for (Machine& machine : game.machines) machine.sealed = false;
}

void won_fuses_restore(Game& game, const Won& won) {
    for (Pickup& pickup : game.pickups) {
        if (pickup.kind != PickupKind::fuse || pickup.drop_id) continue;
        const bool was_found = std::ranges::any_of(
            won.fuses, [&](Vec2 spot) { return length(spot - pickup.pos) < 1; });
        if (!was_found) continue;
        pickup.taken = true;
        // The count does not outlast sector_clear, so each fuse found before is counted again.
        ++game.fuses;
    }
}

void won_pools_restore(Game& game, const Won& won) {
    for (const size_t number : won.dry_pools) {
        if (number >= game.level.pools.size()) continue;
        Pool& pool = game.level.pools[number];
        pool.valve_open = pool.drained = 1;
        // Comes after the pool has been set to drained, so that its cells are marked by the new
        // state.
        pool_mark_flooded_cells(game, number);
    }
}

}  // namespace

std::optional<Vec2> warden_spot(const Level& level, uint8_t warden) {
    if (warden >= FIRST_TITAN_WARDEN) {
        const size_t titan = warden - FIRST_TITAN_WARDEN;
        if (titan >= level.titans.size()) return {};
        return level.titans[titan].pos;
    }
    // Pickups in between are not counted: with a machine, a health pack and a machine, warden 2 is
    // the third thing.
    uint8_t number = 0;
    for (const Thing& thing : level.things)
        if (thing.kind < SpawnKind::health && ++number == warden) return thing.pos;
    return {};
}

Level level_build(uint32_t index) {
    const auto text = level_text_by_index(index);
    // Sector 11 has depth 1 and sector 89 has depth 79.
    if (!text && index < FIRST_ARENA)
        return level_generated(sector_seed(index), index - LAST_SECTOR);
    if (!text) return room_layout_build(index);
    auto level = level_parse(*text, index);
    if (!level) fatal(fmt::format("level {}: {}", index, level.error()));
    return std::move(*level);
}

// Depth 0 is taken as 1. The index is the depth plus 10, so that depth 5 becomes sector 15, the
// reverse of what level_build does.
Level level_generated(uint64_t seed, uint32_t depth) {
    depth = std::max(depth, 1u);
    const uint32_t index = depth + LAST_SECTOR;
    auto level = level_parse(levelgen_sector_text(seed, depth), index);
    if (!level) fatal(fmt::format("generated sector {} depth {}: {}", seed, depth, level.error()));
    return std::move(*level);
}

Level level_build_again(const Level& level) {
    // The seed goes before the index: a sector entered by a seed of its own has the same index as
    // the usual one of that depth.
    if (!level.seed) return level_build(level.index);
    return level_generated(level.seed->seed, level.seed->depth);
}

void sector_advance(Game& game) {
    const Level& level = game.level;
    if (level.seed && level.seed->seed != sector_seed(level.index)) {
        // What somebody entered by a seed of its own leads on by that seed.
        const uint64_t seed = splitmix_once(level.seed->seed ^ 0x330E8EE56659FD93);
        return sector_enter(game, level_generated(seed, level.seed->depth + 1), true);
    }
    // No run leads into the arenas: nothing leads out of them.
    const uint32_t next = level.index == FIRST_ARENA - 1 ? LAST_ARENA + 1 : level.index + 1;
    // The next number is 0 only when the largest 32-bit index wraps round; sector 1 follows then.
    sector_enter(game, level_build(std::max(next, 1u)), true);
}

void sector_restart(Game& game) {
    const Won won = won_collect(game);
    if (!won.gates.empty()) found_weapons_keep(game);
    sector_enter(game, level_build_again(game.level), false);
    // Secret doors stay open after every restart, whether or not a gate was won.
    for (const size_t secret : won.secrets) door_open_at_once(game.level.doors[secret]);
    // Without a won gate, relays, pylons, fuses and pools all start over.
    if (won.gates.empty()) return;

    // The gates are restored first, as this yields the halls to be emptied.
    halls_stay_empty(game, won_gates_restore(game, won));
    marines_start_at_gate(game);
    game_post_hud_message(
        game, EVERYBODY,
        fmt::format("{} - THE HALLS BEHIND YOU STAY WON", sector_display_name(game.level)), 4);
    won_props_restore(game, won);
    won_pylons_wake(game);
    won_fuses_restore(game, won);
    won_pools_restore(game, won);
    closets_disarm(game);
    // sector_enter has just posted the brief where the level has one; it is withdrawn in favour of
    // the message above.
    game_take_back_message(game, game.level.brief);
    sector_task_tell(game);
}
