#pragma once

#include "show.h"

// "run SECTOR --bot": bots play whole sectors.
int bots_show(Words words);
