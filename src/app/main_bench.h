#pragma once

#include "app/main_options.h"

// Measures the card: a bot plays each sector for a while, then the slowest ones again with parts of
// the picture left out. What is found goes to the console and into a file beside the settings.
void bench_run(const LaunchOptions& options);
