#include "enemies/enemies.h"

#include "enemies/kinds.h"

float machine_scale(const Machine& machine) {
    return machine.giant ? 1.8f : 1;
}

float machine_eye_height(const Machine& machine) {
    const float share = machine.crouched ? 0.38f : 0.55f;
    return share * MACHINE_STATS[size_t(machine.kind)].height * machine_scale(machine);
}
