#include "game/ending.h"

void ending_silence_machines(Game&, Vec3) {}

bool ending_step(Game&, const LocalInput&) {
    return {};
}
