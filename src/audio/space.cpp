#include "audio/space.h"

void listener_step(EarsState&, const Game&) {
    // not written yet
}

void room_step(EarsState&, const Game&) {
    // not written yet
}

SoundPath sound_path_find(PropagationField&, const Game&, const Listener&, Vec3, uint32_t) {
    // not written yet
    return {};
}

VirtualSource path_virtual_source(const SoundPath&, const Listener&, Vec3 source) {
    // not written yet
    return {.pos = source};
}
