/*
 * Lets the caller and its helpers draw indices from one shared counter, so a slow call does not
 * hold up the others.
 */
#include "base/parallel.h"

#include <algorithm>
#include <atomic>
#include <system_error>
#include <thread>
#include <vector>

#include "base/fatal.h"

void parallel_for(size_t count, const std::function<void(size_t)>& work) {
    std::atomic<size_t> next = 0;
    auto take_turns = [&] {
        for (size_t i = next++; i < count; i = next++) work(i);
    };
    auto help = [&] {
        fatal_thread_begin();
        take_turns();
    };
    const size_t helpers = std::min<size_t>(std::thread::hardware_concurrency(), count);
    // Declared after `next` and the lambdas, so the threads are joined before what they use is
    // gone.
    std::vector<std::jthread> threads;
    try {
        while (threads.size() + 1 < helpers) threads.emplace_back(help);
    } catch (const std::system_error&) {
        // The system grants no more of them; those that there are do the rest.
    }
    take_turns();
}
