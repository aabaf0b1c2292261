#pragma once

#include "game/records.h"

// A sector of which nothing is known yet, cut into rooms: whoever enters one knows all of it.
Fog fog_of_level(const Level& level);
