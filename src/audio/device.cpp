#include "audio/device.h"

bool audio_start() {
    // not written yet
    return false;
}

void audio_stop() {
    // not written yet
}
