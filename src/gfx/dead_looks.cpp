/*
 * Turns the time since death into a darkness that grows evenly from 0 to 1, and that darkness into
 * lights on or off.
 */
#include "gfx/dead_looks.h"

#include <algorithm>

#include "base/numbers.h"

namespace {

constexpr float GOES_DARK = 1.4f;  // seconds

float darkness_after(float seconds) {
    return clamp(seconds / GOES_DARK, 0, 1);
}

}  // namespace

float machine_darkness(const Machine& machine) {
    return machine.alive ? 0 : darkness_after(machine.death_time);
}

float wreck_darkness(const Game& game, const Ragdoll& wreck) {
    const auto dead = std::ranges::find_if(game.machines, [&](const Machine& machine) {
        return machine.id == wreck.owner && !machine.alive;
    });
    const float own = darkness_after(wreck.age);
    return dead == game.machines.end() ? own : std::max(own, machine_darkness(*dead));
}

float titan_darkness(const Titan& titan) {
    return titan.phase == TitanPhase::dead ? darkness_after(titan.phase_time) : 0;
}

bool lights_are_out(float darkness) {
    // Darkness falls into 24 steps, with the lights on in every third. At 1 the remainder is 0
    // again, so the end needs its own test.
    return darkness > 0 && (darkness == 1 || int(darkness * 24) % 3 != 0);
}
