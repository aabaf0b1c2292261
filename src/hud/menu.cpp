#include "hud/menu.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <vector>

#include "base/text.h"

namespace {

// The numbers of a text that stand alone between blanks; other words are passed over.
std::vector<uint32_t> numbers_in(std::string_view text) {
    std::vector<uint32_t> numbers;
    for (const std::string_view word : text_words(text)) {
        if (const auto number = text_number<uint32_t>(word)) numbers.push_back(*number);
    }
    return numbers;
}

}  // namespace

std::string progress_text_write(uint32_t progress) {
    return fmt::format("{} {}", progress / CYCLE_SECTORS + 1, progress % CYCLE_SECTORS);
}

uint32_t progress_text_parse(std::string_view text) {
    const auto numbers = numbers_in(text);
    if (numbers.size() == 2) {
        const uint32_t cycle = std::max(numbers[0], 1u) - 1;
        return std::min(cycle, 999u) * CYCLE_SECTORS + std::min(numbers[1], 10u);
    }
    // The first players had cycles of six sectors, kept as one number.
    if (numbers.size() == 1) return std::min(numbers[0] / 6, 999u) * CYCLE_SECTORS + numbers[0] % 6;
    return 0;
}

std::string zoom_text_write(MapZoom zoom) {
    return fmt::format("{} {}", zoom.radar, zoom.map);
}

MapZoom zoom_text_parse(std::string_view text) {
    const auto words = text_words(text);
    const auto step = [&](size_t place, uint8_t last) {
        const auto number =
            place < words.size() ? text_number<uint8_t>(words[place]) : std::nullopt;
        return number && *number <= last ? *number : uint8_t(0);
    };
    return {step(0, 4), step(1, 3)};
}
