#pragma once

#include <cstddef>
#include <functional>

// Calls work(0) to work(count - 1), on as many threads as there are processors, and waits for all.
// The calls must not depend on each other. Without further threads the caller does everything.
void parallel_for(size_t count, const std::function<void(size_t)>& work);
