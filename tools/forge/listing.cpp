/*
 * Reads the two listings line by line into one SoundListing. What a line begins with decides its
 * kind: `#` is skipped, `&` adds a family, a blank gives the recipe of the entry above, and
 * anything else opens a new entry through the `row_read` for its type. The first unreadable line
 * ends the program, so a half-filled entry never reaches the caller.
 */
#include "listing.h"

#include <fmt/format.h>

#include <cstdlib>
#include <fstream>
#include <iterator>

#include "base/text.h"
#include "words.h"

namespace {

int rate_in_hertz(int kilohertz) {
    return kilohertz == 22 ? 22050 : kilohertz * 1000;
}

// "6 lightning_loop 0 2 -15 1500 .02 3 2 32 L steady crackling arc"
bool row_read(Words row, size_t number, ListedSound& sound) {
    // The leading number must equal the count of sounds before it: the seventh row has to start
    // with 6, so a lost or swapped row is noticed.
    if (row.whole() != int(number)) return false;
    sound.name = row.word();
    sound.category = row.whole();
    sound.variants = row.whole();
    sound.gain = row.number();
    sound.range = row.number();
    sound.jitter = row.number();
    sound.priority = row.whole();
    sound.seconds = row.number();
    sound.rate = rate_in_hertz(row.whole());
    sound.is_loop = row.word() == "L";
    return row.ok;
}

// "drone0 2030805 L"
bool row_read(Words row, size_t, ListedTrack& track) {
    track.name = row.word();
    track.samples = size_t(row.whole());
    track.is_loop = row.word() == "L";
    return row.ok;
}

template <class Entry>
bool line_read(std::vector<SoundFamily>& families, std::vector<Entry>& entries,
               std::string_view line) {
    if (line.empty() || line.starts_with('#')) return true;
    if (line.starts_with('&')) {
        const std::string_view name = text_take_word(line).substr(1);
        families.push_back({std::string(name), std::string(text_trim(line))});
        return true;
    }
    if (line.starts_with(' ')) {
        if (entries.empty()) return false;
        // Goes to the latest entry even when a `&` line stands between, and a second such line
        // replaces the first.
        entries.back().recipe = text_trim(line);
        return true;
    }
    // Taken before the call, because `emplace_back` among its arguments may run first and raise
    // the size.
    const size_t number = entries.size();
    return row_read(Words{line}, number, entries.emplace_back());
}

template <class Entry>
void file_read(const std::string& path, std::vector<SoundFamily>& families,
               std::vector<Entry>& entries) {
    std::ifstream file(path, std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    int number = 0;
    for (const std::string_view line : text_lines(text)) {
        ++number;
        if (line_read(families, entries, line)) continue;
        fmt::print(stderr, "{}:{}: cannot read: {}\n", path, number, line);
        std::exit(1);
    }
}

}  // namespace

SoundListing sound_listing_read(const std::string& folder) {
    SoundListing listing;
    file_read(folder + "/sounds.txt", listing.families, listing.sounds);
    file_read(folder + "/music.txt", listing.families, listing.tracks);
    return listing;
}
