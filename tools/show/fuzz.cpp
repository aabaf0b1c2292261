/*
 * Feeds numbered inputs to a set of readers, either for some seconds or for one given round.
 * round_run notes the reader and number before it reads, so that the hooks set in fuzz_show can
 * print the command that repeats a round which ended the program.
 */
#include <fmt/format.h>

#include <algorithm>
#include <span>

#include "base/fatal.h"
#include "base/instants.h"
#include "base/text.h"
#include "fuzz_readers.h"
#include "show.h"

// Of the sanitizers, when the program is built with them.
extern "C" [[gnu::weak]] void __sanitizer_set_death_callback(void (*callback)());

namespace {

struct Round {
    std::string_view reader;
    uint64_t number = 0;
};
// Global because the death callback takes no arguments and so has nowhere else to find the round.
Round running;

void round_print() {
    fmt::print(stderr, "again with: show fuzz {} {}\n", running.reader, running.number);
}

bool round_run(const FuzzReader& reader, uint64_t number) {
    running = {reader.name, number};
    return reader.read(fuzz_input(reader, number));
}

// Each time with other rounds.
void readers_run(std::span<const FuzzReader> readers, double seconds) {
    const Instant start = instant_now();
    // Taken from the clock, so each run starts at another number; all readers get the same number
    // in a round.
    const uint64_t first = uint64_t(start.time_since_epoch().count());
    std::vector<uint64_t> accepted(readers.size());
    uint64_t rounds = 0;
    for (; seconds_between(start, instant_now()) < seconds; ++rounds)
        for (size_t i = 0; i < readers.size(); ++i)
            accepted[i] += round_run(readers[i], first + rounds);
    for (size_t i = 0; i < readers.size(); ++i)
        fmt::print("{:<9} {} rounds, {} accepted, no harm done\n", readers[i].name, rounds,
                   accepted[i]);
}

int fuzz_show(Words words) {
    fatal_add_hook([](const Failure&) { round_print(); });
    // A weak symbol is null when nothing defines it, so this must be asked before the call.
    if (__sanitizer_set_death_callback) __sanitizer_set_death_callback(round_print);
    const std::vector<FuzzReader> readers = fuzz_readers();
    if (words.size() == 2) {
        const auto reader = std::ranges::find(readers, words[0], &FuzzReader::name);
        const auto number = text_number<uint64_t>(words[1]);
        if (reader == readers.end() || !number) return 1;
        round_run(*reader, *number);
        return 0;
    }
    readers_run(readers, words.empty() ? 10 : text_number<double>(words[0]).value_or(10));
    return 0;
}

const bool added = show_add(
    {"fuzz", "[SECONDS | READER ROUND]", "throws spoilt bytes at what reads them", fuzz_show});

}  // namespace
