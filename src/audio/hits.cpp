#include "audio/hits.h"

void hits_heard(EarsState&, const Game&) {
    // not written yet
}
