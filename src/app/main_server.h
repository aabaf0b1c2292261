#pragma once

#include "app/main_options.h"

// Plays without a window for as long as the options say: as host, alone, or as a guest. Tells how
// it goes once a second.
void server_run(const LaunchOptions& options);
