#include <fmt/format.h>

#include <atomic>
#include <thread>
#include <vector>

#include "base/text.h"
#include "online_party.h"
#include "show.h"

namespace {

constexpr int AT_ONCE = 10;  // mostly they wait

int lost_host_show(Words words) {
    const int times = words.empty() ? 100 : text_number<int>(words[0]).value_or(100);
    std::atomic<int> next = 0, failed = 0;
    const auto work = [&] {
        for (int round = next++; round < times; round = next++) {
            const size_t marines = 2 + size_t(round % 3);
            const double after = 0.05 * double(round % 40);
            const std::string lost = online_lost_host_check(marines, after);
            if (!lost.empty()) ++failed;
            fmt::print("{:3}: {} marines, host lost after {:.2f} s: {}\n", round, marines, after,
                       lost.empty() ? "the game goes on" : lost);
        }
    };
    std::vector<std::jthread> workers;
    for (int i = 0; i < AT_ONCE; ++i) workers.emplace_back(work);
    workers.clear();
    fmt::print("{} of {} games went on without their host\n", times - failed, times);
    return failed > 0;
}

const bool added =
    show_add({"lost", "[TIMES]", "hosts that vanish in mid-fight, and what their guests lose by it",
              lost_host_show});

}  // namespace
