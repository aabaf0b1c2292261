#pragma once

#include <string>
#include <vector>

#include "levels/levels.h"
#include "show.h"

// A letter a cell: '#' wall, '+' door, '~' liquid.
std::vector<std::string> run_map(const Level& level);

// "run SECTOR --bot": bots play whole sectors.
int run_bots_show(Words words);
