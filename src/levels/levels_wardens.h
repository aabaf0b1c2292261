#pragma once

#include <expected>

#include "levels/levels.h"
#include "levels/levels_parse.h"

// Ties each guarded door to the machines or titans that guard it, and each dark lamp to the door
// whose wardens power it. Says what is missing.
std::expected<void, LevelFault> level_link_wardens(Level& level);
