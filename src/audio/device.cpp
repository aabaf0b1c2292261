#include "audio/device.h"

bool audio_start() {
    return false;
}

void audio_stop() {}
