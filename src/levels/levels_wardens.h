#pragma once

#include <expected>
#include <string>

#include "levels/levels.h"

// Ties each guarded door to the machines or titans that guard it, and each dark lamp to the door
// whose wardens power it. Says what is missing.
std::expected<void, std::string> level_link_wardens(Level& level);
