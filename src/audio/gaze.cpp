#include "audio/gaze.h"

void gaze_heard(EarsState&, const Game&) {
    // not written yet
}
