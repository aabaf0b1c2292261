/*
 * Generates a C++ header from the sound listing, with an enum of the sounds and a table of their
 * numbers. Names and rows grow in the same loop, so the value of a Sound is also the index of its
 * row.
 */
#include <fmt/format.h>

#include <string>

#include "content_out.h"
#include "listing.h"

// forge_sound_table HEADER ASSETS: the names and numbers of all sounds, for the compiler.
int main(int, char** words) {
    const SoundListing listing = sound_listing_read(words[2] + std::string("/sounds"));
    std::string names;
    std::string rows;
    for (const ListedSound& sound : listing.sounds) {
        names += fmt::format("    {},\n", sound.name);
        // Doubled braces print as single ones. The name is used twice, as enum value and as text:
        // ping starts its row with {Sound::ping, "ping".
        rows += fmt::format(
            "    {{Sound::{0}, \"{0}\", {1}, {2}, {3}, {4}, {5}, SoundCategory({6})}},\n",
            sound.name, sound.variants, sound.gain, sound.range, sound.jitter, sound.priority,
            sound.category);
    }
    file_update(words[1],
                fmt::format("#pragma once\n\n// Made from assets/sounds/sounds.txt.\n\n"
                            "#include <array>\n\n#include \"audio/sound_spec.h\"\n\n"
                            "enum class Sound : uint8_t {{\n{}}};\n\n"
                            "inline constexpr auto SOUND_TABLE = std::to_array<SoundSpec>({{\n"
                            "{}}});\n",
                            names, rows));
}
