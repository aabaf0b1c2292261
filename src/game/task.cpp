/*
 * Works out what a sector still asks of the marines and puts it into words. Each task function
 * counts the things of one kind in `all` and collects the places of the unfinished ones in `left`;
 * nothing is stored, so a call reflects the game as it stands. sector_task picks the kind, and the
 * texts compare the size of `left` with `all` to tell untouched, begun and done apart.
 */
#include "game/task.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/lists.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "game/hides.h"
#include "game/sectors.h"
#include "game/wardens.h"
#include "levels/world.h"

namespace {

SectorTask fuse_task(const Game& game) {
    SectorTask task{.verb = "FIND", .thing = game.level.fuse_word};
    for (const Pickup& pickup : game.pickups) {
        if (pickup.kind != PickupKind::fuse) continue;
        task.all += 1;
        // Once enough fuses are held the list stays empty even if spare ones still lie about, so
        // the task counts as done.
        if (!pickup.taken && game.fuses < FUSES_NEEDED) task.left.push_back(pickup.pos);
    }
    return task;
}

SectorTask valve_task(const Game& game) {
    const Level& level = game.level;
    SectorTask task{.verb = "OPEN", .thing = "VALVE", .all = level.pools.size()};
    // A valve is left until its pool has drained fully; the place is that of the valve.
    for (const Pool& pool : level.pools)
        if (pool.drained < 1) task.left.push_back(level.props[pool.valve].pos);
    return task;
}

SectorTask relay_task(const Game& game) {
    const Level& level = game.level;
    SectorTask task{.verb = "SHOOT", .thing = relay_name(level), .all = level.breakers.size()};
    for (const PropLink& relay : level.breakers)
        if (relay_holds_gate(level, relay)) task.left.push_back(level.props[relay.prop].pos);
    return task;
}

}  // namespace

SectorTask pylon_task(const Game& game) {
    const Level& level = game.level;
    SectorTask task{.verb = "BREAK", .thing = "ENERGY PYLON", .all = level.pylons.size()};
    for (const uint64_t pylon : level.pylons)
        if (level.props[pylon].standing) task.left.push_back(level.props[pylon].pos);
    return task;
}

SectorTask warden_task(const Game& game) {
    SectorTask task{.verb = "DESTROY", .thing = "WARDEN"};
    std::vector<uint8_t> counted;  // one may hold several doors
    for (const Door& door : game.level.doors)
        for (const uint8_t warden : door.wardens) {
            // Doors held by {1, 2} and {2} give 2 in `all`. A warden without a spot of its own is
            // placed at the first door that names it.
            if (list_has(counted, warden)) continue;
            counted.push_back(warden);
            if (warden_stands(game, warden))
                task.left.push_back(warden_spot(game.level, warden).value_or(door_centre(door)));
        }
    task.all = counted.size();
    return task;
}

SectorTask sector_task(const Game& game) {
    // The order is the priority. A kind that is done still has `all` above 0, so the choice does
    // not move on to the next one.
    for (const auto task_of : {fuse_task, valve_task, pylon_task, relay_task})
        if (SectorTask task = task_of(game); task.all > 0) return task;
    return warden_task(game);
}

std::string task_left_text(const Game& game, const SectorTask& task) {
    const size_t left = task.left.size();
    const std::string places = place_names(game, task.left);
    if (left == 1) return fmt::format("{} THE LAST {}: {}", task.verb, task.thing, places);
    // 2 left of 3 reads "2 MORE", 3 of 3 just "3". Both callers below rule out an empty list
    // first.
    return fmt::format("{} {}{} {}S: {}", task.verb, left, left < task.all ? " MORE" : "",
                       task.thing, places);
}

std::string sector_task_text(const Game& game) {
    const SectorTask task = sector_task(game);
    // Also true for 0 of 0, so a sector with nothing to count shows its brief.
    if (task.left.size() == task.all) return game.level.brief;
    return task.left.empty() ? "" : task_left_text(game, task);
}

std::string fuse_door_text(const Game& game) {
    const SectorTask task = fuse_task(game);
    if (task.left.empty()) return "DOOR SEALED - IT OPENS IN A MOMENT";
    return "DOOR SEALED - " + task_left_text(game, task);
}

void sector_task_tell(Game& game) {
    const std::string text = sector_task_text(game);
    if (!text.empty()) game_post_next_hud_message(game, EVERYBODY, text, 4);
}

std::string place_names(const Game& game, std::span<const Vec2> places) {
    std::vector<std::string> names;
    // Places that share a name give one entry, so there can be fewer names than places.
    for (const Vec2 place : places)
        if (std::string name = sector_name_at(game, place); !list_has(names, name))
            names.push_back(std::move(name));
    return fmt::format("{}", fmt::join(names, " / "));
}
