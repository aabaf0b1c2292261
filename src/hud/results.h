#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/game.h"
#include "game/scores.h"
#include "gfx/view.h"

// How each marine did, as a table that fills row by row, with distinctions below.

struct ResultsColumn {
    std::string_view name;
    bool is_number;  // stands at the right edge of its column
};
constexpr auto RESULTS_COLUMNS = std::to_array<ResultsColumn>({
    {"KILLS",   true },
    {"ASSISTS", true },
    {"DAMAGE",  true },
    {"TAKEN",   true },
    {"DEATHS",  true },
    {"ACC",     true },
    {"SECRETS", true },
    {"WEAPON",  false},
});
using ColumnTexts = std::array<std::string, RESULTS_COLUMNS.size()>;

struct ResultsRow {
    std::string name{};
    ColumnTexts texts{};
    std::optional<ColumnTexts> second{};  // the run so far, below the sector
    uint8_t id = 0;                       // marine
    bool local = false;
    bool star = false;  // nobody has more kills
};

struct ResultsTable {
    std::string title{};
    std::vector<ResultsRow> rows{};  // the best first
    std::vector<AwardLine> awards{};
};

// When each line of the table comes, in seconds since it began to fill: first the marines, then the
// distinctions. Each is heard as it comes.
constexpr float results_row_time(size_t row) {
    return 0.9f + 0.4f * float(row);
}
constexpr float results_award_time(size_t rows, size_t award) {
    return results_row_time(rows) + 0.2f + 0.55f * float(award);
}

// Whose results, among which names.
struct ResultsCrew {
    std::span<const uint8_t> ids{};
    std::span<const RosterEntry> roster{};
    uint8_t local_id = 0;
};

// Marines without an entry in the list did nothing. A second list gives each row a second line.
ResultsTable results_table_build(std::string title, std::span<const MarineStats> list,
                                 std::optional<std::span<const MarineStats>> second,
                                 const ResultsCrew& crew);

// Places of the table, in layout units.
struct ScoreTableLayout {
    std::array<int, RESULTS_COLUMNS.size()> columns{};  // widths
    int awards_a_line = 1;
    int name = 0;
    int gap = 0;
    int width = 0;
    int row = 0;
    int award = 0;  // width
    int height = 0;
};
ScoreTableLayout score_table_measure(const ResultsTable& table, int available);

// `time` in seconds since the table began to fill, `opacity` 0 to 1.
void hud_draw_score_table(Canvas& canvas, const ResultsTable& table, const ScoreTableLayout& layout,
                          float time, int top, float opacity);

void hud_draw_crown(Canvas& canvas, int x, int y, uint32_t colour);
