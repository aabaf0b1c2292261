#include "audio/weather.h"

void weather_heard(EarsState&, const Game&) {
    // not written yet
}
