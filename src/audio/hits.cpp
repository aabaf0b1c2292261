#include "audio/hits.h"

void flights_heard(EarsState&, const Game&) {
    // not written yet
}

void hits_heard(EarsState&, const Game&) {
    // not written yet
}
