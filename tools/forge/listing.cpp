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

// "6 lightning_loop 0 2 -15 1500 .02 3 2 32 L steady crackling arc", with its number taken off.
bool row_read(Words row, ListedSound& sound) {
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

bool line_read(SoundListing& listing, std::string_view line) {
    if (line.empty() || line.starts_with('#')) return true;
    if (line.starts_with('&')) {
        const std::string_view name = text_take_word(line).substr(1);
        listing.families.push_back({std::string(name), std::string(text_trim(line))});
        return true;
    }
    if (line.starts_with(' ')) {
        if (listing.sounds.empty()) return false;
        listing.sounds.back().recipe = text_trim(line);
        return true;
    }
    Words row{line};
    const bool is_next = row.whole() == int(listing.sounds.size());
    return is_next && row_read(row, listing.sounds.emplace_back());
}

}  // namespace

SoundListing sound_listing_read(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    SoundListing listing;
    int number = 0;
    for (const std::string_view line : text_lines(text)) {
        ++number;
        if (line_read(listing, line)) continue;
        fmt::print(stderr, "{}:{}: cannot read: {}\n", path, number, line);
        std::exit(1);
    }
    return listing;
}
