#pragma once

#include "app/main_options.h"

// The game in a window, until the player leaves it.
void window_run(const LaunchOptions& options);
