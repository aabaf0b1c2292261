#include "game/wardens.h"

#include <algorithm>

#include "base/lists.h"
#include "enemies/kinds.h"

void wardens_step(Game&) {
    // not written yet
}

void seals_step(Game&) {
    // not written yet
}

std::optional<size_t> door_find_live_guard(const Game& game, size_t door) {
    if (door >= game.level.doors.size()) return {};
    const std::vector<uint8_t>& wardens = game.level.doors[door].wardens;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (!list_has(wardens, machine.id)) continue;
        if (machine.alive || machine.death_time < dying_time(machine.kind)) return i;
    }
    return {};
}

size_t warden_halls(const Level& level) {
    return size_t(
        std::ranges::count_if(level.doors, [](const Door& door) { return !door.wardens.empty(); }));
}
