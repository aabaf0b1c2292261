#include "audio/ears.h"

void marines_heard(EarsState&, const Game&) {
    // not written yet
}
