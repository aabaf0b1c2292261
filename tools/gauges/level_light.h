#pragma once

#include "levels/levels_rules.h"

// A further rule for sectors: lamps hang where they can shine, tell nothing wrong by their colour,
// and light at least half of the way.
void check_light(const Survey& survey);
