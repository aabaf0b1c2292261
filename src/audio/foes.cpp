#include "audio/foes.h"

void machines_heard(EarsState&, const Game&) {
    // not written yet
}

void alerts_heard(EarsState&, const Game&) {
    // not written yet
}

void beams_heard(EarsState&, const Game&) {
    // not written yet
}

void titans_heard(EarsState&, const Game&) {
    // not written yet
}
