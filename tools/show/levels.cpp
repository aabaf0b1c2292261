/*
 * Reads sector texts, checks them against the level rules and the rule for light, and prints what
 * is wrong with each; it can also list the kinds of lines such texts may hold.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "level_light.h"
#include "levels/levels_lines.h"
#include "levels/levels_parse.h"
#include "levels/levels_texts.h"
#include "show.h"

namespace {

// Gives the number of faults. An index without a text counts as none and prints nothing; a text
// that can't be parsed counts as one fault, the parser's message.
int level_check(uint32_t index) {
    const auto text = level_text_by_index(index);
    if (!text) return 0;
    const auto level = level_parse(*text, index);
    const std::vector<std::string> faults =
        level ? level_faults(*level, {check_light}) : std::vector{level.error()};
    fmt::print("{:2} {}: {}\n", index, sector_display_name(index),
               faults.empty() ? "good" : fmt::format("{} faults", faults.size()));
    for (const std::string& fault : faults) fmt::print("     {}\n", fault);
    return int(faults.size());
}

int levels_show(Words words) {
    if (!words.empty() && words[0] == "lines") {
        fmt::print("{}\n", fmt::join(level_line_kinds(), "\n"));
        return 0;
    }
    int faults = 0;
    if (words.empty())
        for (uint32_t index = 0; index < 96; ++index) faults += level_check(index);
    // Words that are no numbers are passed over.
    for (const std::string& word : words)
        if (const auto index = text_number<uint32_t>(word)) faults += level_check(*index);
    // Becomes 1 or 0, not the count, so the result tells just whether something was wrong.
    return faults > 0;
}

const bool added =
    show_add({"levels", "[SECTOR ... | lines]",
              "the rules that sectors break, or what the lines of level texts hold", levels_show});

}  // namespace
