/*
 * Prints texts that are built into the program, or lists them when no words are given. The first
 * word picks a family through `TEXT_KINDS`, and the first file there that `is_called` accepts goes
 * to standard output byte for byte.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cstdio>

#include "base/embedded.h"
#include "base/text.h"
#include "show.h"

namespace {

struct TextKind {
    std::string_view word;
    std::string_view family;
};
constexpr auto TEXT_KINDS = std::to_array<TextKind>({
    {"level",   "levels"  },
    {"rig",     "rigs"    },
    {"model",   "models"  },
    {"texture", "textures"},
    {"shader",  "shader"  },
});

bool is_text(const EmbeddedFile& file) {
    return !file.name.ends_with(".bin");
}

// "grey.rig" is called grey, "03-marine_blue-idle.model" also 3.
bool is_called(const EmbeddedFile& file, std::string_view name) {
    // The ending is cut off, so a name is given without the one that `texts_list` prints.
    const std::string_view stem = file.name.substr(0, file.name.rfind('.'));
    const auto number = text_number<uint32_t>(name);
    // `number` is tested first because two failed parses would compare equal, and any wrong name
    // would then match a file without a number.
    return stem == name || (number && text_number<uint32_t>(text_split(stem, '-')[0]) == number);
}

int texts_list() {
    for (const TextKind& kind : TEXT_KINDS)
        for (const EmbeddedFile& file : embedded_files(kind.family))
            if (is_text(file)) fmt::print("{} {}\n", kind.word, file.name);
    return 0;
}

int text_show(Words words) {
    if (words.empty()) return texts_list();
    const auto kind = std::ranges::find(TEXT_KINDS, words[0], &TextKind::word);
    if (kind != TEXT_KINDS.end() && words.size() == 2) {
        for (const EmbeddedFile& file : embedded_files(kind->family)) {
            if (!is_text(file) || !is_called(file, words[1])) continue;
            std::fwrite(file.bytes.data(), 1, file.bytes.size(), stdout);
            return 0;
        }
    }
    fmt::print(stderr, "no such text; `show text` lists them\n");
    return 1;
}

const bool added = show_add(
    {"text", "[level NUMBER | rig NAME | ...]", "a text as it lies in the program", text_show});

}  // namespace
