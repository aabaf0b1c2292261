/*
 * Gives back default values and changes no machine, whatever the arguments are.
 */
#include "game/machine.h"

Machine machine_new(MachineKind, float, float, const Game&) {
    return {};
}

uint8_t machine_form_pick(MachineKind, uint32_t, size_t, MachineRank, uint32_t) {
    return {};
}

void machine_set_strength(Machine&, MachineRank, bool, uint32_t) {}
