/*
 * Finds the embedded text of a sector by its number and the name to show for it. A name comes from
 * the level, else from the text's `name` line, else from the table here.
 */
#include "levels/levels_texts.h"

#include <fmt/format.h>

#include <array>

#include "base/embedded.h"
#include "base/text.h"

namespace {

constexpr auto CAMPAIGN_NAMES = std::to_array<std::string_view>({
    "DEAD DOCK",
    "ACID GARDENS",
    "THE BORE",
    "OPEN WASTES",
    "THE CRUCIBLE",
    "OBSIDIAN CITADEL",
    "THE COLD LABYRINTH",
    "THE ASSEMBLY",
    "THE IRON MARCH",
    "THE GRAVEYARD OF SHIPS",
    "THE SHATTERED PLAIN",
});

}  // namespace

std::optional<std::string_view> level_text_by_index(uint32_t index) {
    // The number is padded to two digits: 7 asks for 07.txt.
    const std::string_view text = embedded_file("levels", fmt::format("{:02}.txt", index));
    if (text.empty()) return {};
    return text;
}

std::optional<std::string_view> level_name_by_index(uint32_t index) {
    for (const std::string_view line : text_lines(level_text_by_index(index).value_or(""))) {
        if (!line.starts_with("name ")) continue;
        const std::string_view name = text_trim(line.substr(5));
        // An empty name counts as none and ends the search, so the caller falls back to the table.
        if (name.empty()) return {};
        return name;
    }
    return {};
}

std::string_view sector_display_name(const Level& level) {
    // The view points into the level and must not outlive its name.
    return level.name.empty() ? sector_display_name(level.index) : std::string_view(level.name);
}

std::string_view sector_display_name(uint32_t index) {
    if (const auto name = level_name_by_index(index)) return *name;
    return index < CAMPAIGN_NAMES.size() ? CAMPAIGN_NAMES[index] : "UNKNOWN SECTOR";
}
