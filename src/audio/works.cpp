#include "audio/works.h"

void works_heard(EarsState&, const Game&) {
    // not written yet
}

void finds_heard(EarsState&, const Game&) {
    // not written yet
}
