/*
 * Sorts machines by what they do at this moment and writes the living, awake ones as one line of
 * text, grouped by duty. duty_of asks in a fixed order: asleep, then attacking, then the tactic,
 * and for a machine without one the traits of its kind. duties_text uses the value of Duty as an
 * index, so the groups come in the order of the enum.
 */
#include "duties.h"

#include <fmt/format.h>

#include <array>

#include "enemies/enemies.h"
#include "enemies/kinds.h"

namespace {

constexpr auto DUTY_NAMES = std::to_array<std::string_view>(
    {"sleeps", "rushes", "flanks", "hides", "peeks", "falls back", "strikes", "fights"});
// Catches a missing name, but not a wrong order: the names must follow Duty by hand.
static_assert(DUTY_NAMES.size() == ENUM_SIZE<Duty>);

Duty duty_of_idle(const Machine& machine) {
    const bool takes_turns = has_trait(machine.kind, Trait::light_rusher) ||
                             has_trait(machine.kind, Trait::heavy_rusher);
    if (!takes_turns) return Duty::fights;
    return machine.tactic.rush_role ? Duty::rushes : Duty::flanks;
}

}  // namespace

Duty duty_of(const Machine& machine) {
    if (!machine.awake) return Duty::sleeps;
    // Comes before the tactic, so a machine that attacks out of a peek counts as striking.
    if (machine.state == MachineState::windup || machine.state == MachineState::attack)
        return Duty::strikes;
    switch (machine.tactic.mode) {
        case TacticMode::none:
            return duty_of_idle(machine);
        case TacticMode::to_cover:
        case TacticMode::in_cover:
            return Duty::hides;
        case TacticMode::peek:
            return Duty::peeks;
        case TacticMode::to_point:
            return Duty::flanks;
        case TacticMode::regroup:
        case TacticMode::scatter:
            return Duty::falls_back;
    }
    return Duty::fights;
}

std::string duties_text(const Game& game) {
    std::array<std::string, DUTY_NAMES.size()> lists;
    for (const Machine& machine : game.machines) {
        // The list for sleepers therefore stays empty here.
        if (!machine.alive || !machine.awake) continue;
        std::string& list = lists[size_t(duty_of(machine))];
        list += fmt::format("{}{} {}", list.empty() ? "" : ", ", machine_display_name(machine),
                            machine.id);
    }
    std::string text;
    for (size_t duty = 0; duty < lists.size(); ++duty)
        if (!lists[duty].empty()) text += fmt::format("{}: {}  ", DUTY_NAMES[duty], lists[duty]);
    return text;
}
