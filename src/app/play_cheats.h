#pragma once

#include <string_view>

#include "app/play.h"

// Words typed while playing alone: KWOXB no harm, PRUZE and ZAPK all weapons, TANWEX through doors,
// QEMB the map, BELCRUZ where one stands, VORTEL and two digits to another sector. Once a frame,
// with what was typed to the game itself.
void cheats_step(App& app, std::string_view typed);
