/*
 * Plays many network games at once and counts how they fare when a host or a line fails. Both
 * commands read a number of rounds and hand a lambda to many_run, which spreads the rounds over
 * threads and returns when they are through. Only then are the totals printed, so that part needs
 * no lock. The round number alone picks the case to play, and rounds end in no fixed order. The
 * constants at the end register the commands while the program starts.
 */
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <functional>
#include <mutex>
#include <string_view>
#include <thread>
#include <vector>

#include "base/text.h"
#include "online_party.h"
#include "reunion.h"
#include "show.h"

namespace {

constexpr int AT_ONCE = 20;  // mostly they wait

// The threads draw round numbers from one counter, so a round is run once, by whichever thread is
// free. `round_run` is called from several threads at a time and must guard what it shares. `next`
// is declared before `workers` and so outlives them: the jthreads are joined at the closing brace.
// With `times` at 0 or below nothing runs.
void many_run(int times, const std::function<void(int)>& round_run) {
    std::atomic<int> next = 0;
    std::vector<std::jthread> workers;
    for (int i = 0; i < AT_ONCE; ++i)
        workers.emplace_back([&] {
            for (int round = next++; round < times; round = next++) round_run(round);
        });
}

// A missing or unreadable number counts as 100.
int times_read(Words words) {
    return words.empty() ? 100 : text_number<int>(words[0]).value_or(100);
}

int lost_host_show(Words words) {
    const int times = times_read(words);
    std::atomic<int> failed = 0;
    many_run(times, [&](int round) {
        // Round 41 has 4 marines and loses the host after 0.05 s. As 3 and 40 share no factor, 120
        // rounds meet each pairing of marines and delay once.
        const size_t marines = 2 + size_t(round % 3);
        const double after = 0.05 * double(round % 40);
        const std::string lost = online_lost_host_check(marines, after);
        if (!lost.empty()) ++failed;
        fmt::print("{:3}: {} marines, host lost after {:.2f} s: {}\n", round, marines, after,
                   lost.empty() ? "the game goes on" : lost);
    });
    fmt::print("{} of {} games went on without their host\n", times - failed, times);
    return failed > 0;
}

struct Evening {
    std::string name;
    Mishaps mishaps;
    int times = 0;                  // that they lost each other
    std::vector<double> seconds{};  // until all were together again, when they were
};
const auto USUAL_EVENINGS = std::to_array<Evening>({
    {"a dead line",              {.dead_lines = 1}                                            },
    {"a killed host",            {.kills_host = true}                                         },
    {"a killed guest",           {.kills_guest = true}                                        },
    {"a lobby that starts anew", {.restarts_lobby = true}                                     },
    {"two dead lines",           {.dead_lines = 2}                                            },
    {"all of it",                {.dead_lines = 1, .kills_host = true, .restarts_lobby = true}},
    {"a dead line of two",       {.friends = 2, .dead_lines = 1}                              },
    {"each line in turn",        {.fails_in_turn = true}                                      },
    {"all of it for two",
     {.friends = 2, .dead_lines = 1, .kills_host = true, .restarts_lobby = true}              },
});

// Guests miss their host after 8 s, and the lobby some seconds earlier: what its player finds there
// depends on when the program is back.
std::vector<Evening> evenings_list() {
    // Nine usual evenings and 2 x 8 with a host away make 25, so 100 rounds play each of them four
    // times.
    std::vector<Evening> evenings(USUAL_EVENINGS.begin(), USUAL_EVENINGS.end());
    for (const size_t friends : {2, 4})
        for (const double away : {1.0, 3.0, 5.0, 6.0, 6.5, 7.0, 7.5, 10.0})
            evenings.push_back({
                fmt::format("host of {} away for {} s", friends, away),
                {.friends = friends, .kills_host = true, .host_away = away}
            });
    return evenings;
}

// Told as "9 of 10, half of them within 2.5 s".
std::string times_text(Evening& evening) {
    std::vector<double>& seconds = evening.seconds;
    // Sorted for the middle value: of 9 it is index 4, the fifth.
    std::ranges::sort(seconds);
    if (seconds.empty()) return fmt::format("none of {}", evening.times);
    return fmt::format("{} of {}, half of them within {:.1f} s", seconds.size(), evening.times,
                       seconds[seconds.size() / 2]);
}

// Tells the whole story of those who stay apart, or lose their run.
int reunion_show(Words words) {
    const int times = times_read(words);
    const std::string kind = words.size() > 1 ? words[1] : "";
    std::vector<Evening> evenings = evenings_list();
    // KIND may be any part of a name: "killed" keeps two evenings, and without a KIND all stay.
    // None left must end the command, since the round number is taken modulo their count.
    std::erase_if(evenings, [&](const Evening& each) { return !each.name.contains(kind); });
    if (evenings.empty()) return 1;
    std::mutex mutex;
    std::vector<std::string> stories;
    many_run(times, [&](int round) {
        Evening& evening = evenings[size_t(round) % evenings.size()];
        const Reunion reunion = reunion_play(evening.mishaps, uint32_t(round));
        // The play itself runs unlocked, so that rounds overlap; the lock covers the evening and
        // the stories, which threads share.
        const std::lock_guard lock(mutex);
        evening.times += int(reunion.seconds.size());
        for (const auto seconds : reunion.seconds)
            if (seconds) evening.seconds.push_back(*seconds);
        // The last loss decides: if all came together after it, the story is dropped, even when an
        // earlier loss has no time.
        if (reunion.seconds.back()) return;
        stories.push_back(
            fmt::format("{} {}:\n{}\n", round, evening.name, fmt::join(reunion.story, "\n")));
    });
    for (const std::string& story : stories) fmt::print("{}\n", story);
    fmt::print(
        "Within a minute after, in turn 15 s, all play on in the run and seats that they had\n");
    for (Evening& evening : evenings) fmt::print("{:28}{}\n", evening.name, times_text(evening));
    // More than one story in twenty rounds is a failure: of 100 rounds, 5 stories still pass and 6
    // do not.
    return 20 * int(stories.size()) > times;
}

const bool added =
    show_add({"lost", "[TIMES]", "hosts that vanish in mid-fight, and what their guests lose by it",
              lost_host_show});
const bool reunion_added =
    show_add({"reunion", "[TIMES [KIND]]",
              "four friends lose each other; how soon they play on together", reunion_show});

}  // namespace
