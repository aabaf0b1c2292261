#include "game/ending.h"

void ending_silence_machines(Game&, Vec3) {
    // not written yet
}

bool ending_step(Game&, const LocalInput&) {
    // not written yet
    return {};
}
