/*
 * Turns the counters of a crew into table rows, measures them and draws them as a function of
 * time. results_table_build sorts the marines and makes the texts, score_table_measure derives
 * widths and heights from those texts, and hud_draw_score_table places everything by that layout.
 * So the layout has to come from the very table that is drawn, or columns and awards stand wrong.
 * Nothing is kept between frames: which rows are in, and how far they have faded in, follows from
 * the time handed over.
 */
#include "hud/results.h"

#include <fmt/format.h>

#include <algorithm>
#include <numeric>

#include "base/numbers.h"
#include "game/scores.h"
#include "hud/hud.h"

namespace {

// --- What it says

using enum MarineStats::Counter;

// Returns a copy. A marine missing from the list gets a default entry that still carries its id,
// so the row can be named and coloured.
MarineStats entry_of(std::span<const MarineStats> list, uint8_t id) {
    const auto found = std::ranges::find(list, id, &MarineStats::id);
    return found == list.end() ? MarineStats{.id = id} : *found;
}

// The roster comes first. Without an entry there, id 2 reads "MARINE 3" in a crew of several, and
// a lone marine is "YOU".
std::string shown_name(const ResultsCrew& crew, uint8_t id) {
    const auto found = std::ranges::find(crew.roster, id, &RosterEntry::id);
    std::string name = found != crew.roster.end() ? found->name
                       : crew.ids.size() > 1      ? fmt::format("MARINE {}", id + 1)
                                                  : "YOU";
    // The min matters: a bare resize(10) would pad shorter names with null characters.
    name.resize(std::min<size_t>(name.size(), 10));
    return name;
}

std::string accuracy_text(const MarineStats& marine) {
    return marine.counters[shots] == 0 ? "-" : fmt::format("{}%", accuracy_of(marine));
}

// Looks at WEAPONS + 1 counters in a row: one for each weapon slot, then the shoulder's. On a tie
// max_element gives the first, so the lower slot wins.
std::string favourite_weapon(const MarineStats& marine) {
    const auto uses = std::span(marine.counters).subspan<weapon_damage, WEAPONS + 1>();
    const auto most = std::ranges::max_element(uses);
    const auto slot = size_t(most - uses.begin());
    // Has to come before the slot is used: with all counters at zero the slot is 0 and would name
    // the first weapon.
    if (*most == 0) return "-";
    return slot < WEAPONS ? std::string(WEAPON_AMMO_TABLE[slot].name) : "SHOULDER";
}

// The order has to match RESULTS_COLUMNS, because headings, widths and alignment are paired with
// these texts by index alone.
ColumnTexts column_texts(const MarineStats& marine) {
    const auto number = [&](size_t counter) { return fmt::to_string(marine.counters[counter]); };
    return {fmt::to_string(kills_of(marine)),
            number(assists),
            format_count_compact(marine.counters[damage]),
            format_count_compact(marine.counters[damage_taken]),
            number(deaths),
            accuracy_text(marine),
            number(secrets),
            favourite_weapon(marine)};
}

// --- How it looks

constexpr uint32_t SHADOW = 0x040302;
constexpr uint32_t RULE = 0x504438;
// score_table_measure counts 27 for the same space: these 26 and the closing bar, one unit high.
// Change them together.
constexpr int ROWS_TOP = 26;  // below the top of the table
constexpr int AWARD_HEIGHT = 22;

// The table as it is drawn: all of one opacity.
struct TableBrush {
    Canvas& canvas;
    const ScoreTableLayout& layout;
    // bar adds this itself, but text expects an x that already includes it.
    int left = 0;
    float opacity = 1;

    void text(int x, int y, std::string_view text, uint32_t colour) const {
        canvas_draw_text(canvas, x + 1, y + 1, text, see_through(SHADOW, opacity), 1);
        canvas_draw_text(canvas, x, y, text, see_through(colour, opacity), 1);
    }
    void text_about(int middle, int y, std::string_view line, uint32_t colour) const {
        text(middle - text_width(line, 1) / 2, y, line, colour);
    }
    void bar(int x0, int y0, int x1, int y1, uint32_t colour) const {
        hud_fill_box(canvas, left + x0, y0, left + x1, y1, see_through(colour, opacity));
    }
    // Shares multiply: a table at 0.5 faded by 0.6 draws at 0.3. So parts that fade in also follow
    // the fading of the whole table.
    TableBrush faded(float share) const { return {canvas, layout, left, opacity * share}; }
};

void columns_draw(const TableBrush& brush, const ColumnTexts& texts, int y, uint32_t first,
                  uint32_t others) {
    const ScoreTableLayout& layout = brush.layout;
    int x = brush.left + 6 + layout.name + layout.gap;
    for (size_t i = 0; i < texts.size(); ++i) {
        // The spare width of the column. A number starts after it and so ends at the right edge,
        // which needs a layout measured with these same texts.
        const int room = layout.columns[i] - text_width(texts[i], 1);
        const int start = RESULTS_COLUMNS[i].is_number ? x + room : x;
        brush.text(start, y, texts[i], i == 0 ? first : others);
        x += layout.columns[i] + layout.gap;
    }
}

void row_draw(const TableBrush& table, const ResultsRow& row, int y, float age) {
    const int end = table.layout.width;
    // A flash behind the new row, from 0.6 down to nothing in 0.3 seconds; at 0.15 it stands at
    // 0.3. It is drawn with the table's brush, as the row's own is still clear at age 0.
    if (age < 0.3f) table.faded(0.6f * (1 - age / 0.3f)).bar(2, y - 2, end - 2, y + 7, 0x604828);
    const TableBrush brush = table.faded(clamp(age / 0.12f, 0, 1));
    if (brush.opacity <= 0) return;
    if (row.local) brush.bar(2, y - 1, 4, y + 6, HUD_TEXT);
    if (row.star)
        hud_draw_crown(brush.canvas, brush.left + 6, y + 1, see_through(HUD_GOLD, brush.opacity));
    // The mask keeps the index within 0 to 3, so id 5 shares the colour of id 1.
    brush.text(brush.left + 14, y, row.name, MARINE_COLOURS[row.id & 3]);
    columns_draw(brush, row.texts, y, row.star ? HUD_GOLD : HUD_TEXT, HUD_TEXT);
    if (!row.second) return;
    brush.text(brush.left + 14, y + 7, "RUN", 0x706458);
    columns_draw(brush, *row.second, y + 7, 0x807468, 0x807468);
}

void awards_draw(const TableBrush& table, const ResultsTable& results, int top, float time) {
    const std::span<const AwardLine> awards = results.awards;
    const auto since = [&](int award) {
        return time - results_award_time(results.rows.size(), size_t(award));
    };
    const ScoreTableLayout& layout = table.layout;
    const int count = int(awards.size()), most = std::min(count, layout.awards_a_line);
    // An empty list has to leave here, since `most` would be 0 and the loop divides by it.
    if (count == 0 || since(0) < 0) return;
    table.faded(0.5f).bar(4, top + 1, layout.width - 4, top + 2, RULE);
    // Awards come in order of their index, so the first one not yet due ends the loop.
    for (int i = 0; i < count && since(i) >= 0; ++i) {
        const int line = i / most, place = i % most;
        // A last line that is not full is centred by its own count. With 5 awards, 3 a line, the
        // second line holds 2; at width 300 and 90 an award it is moved in by 60, giving middles
        // at 105 and 195 from the left edge.
        const int in_line = std::min(most, count - most * line);
        const int middle = table.left + layout.award / 2 + layout.award * place +
                           (layout.width - layout.award * in_line) / 2;
        const int y = top + AWARD_HEIGHT * line + 6;
        const AwardLine& award = awards[size_t(i)];
        const TableBrush brush = table.faded(clamp(since(i) / 0.15f, 0, 1));
        if (brush.opacity <= 0) continue;
        brush.text_about(middle, y, award.title, 0xC86040);
        brush.text_about(middle, y + 7, award.name, MARINE_COLOURS[award.id & 3]);
        brush.text_about(middle, y + 14, award.value, 0xA09888);
    }
}

ColumnTexts column_names() {
    ColumnTexts names;
    std::ranges::transform(RESULTS_COLUMNS, names.begin(),
                           [](const ResultsColumn& column) { return std::string(column.name); });
    return names;
}

// The thresholds are eight gaps plus the 20 units of edges that score_table_measure adds: 8 * 10 +
// 20 = 100. With 300 available and 220 of texts, 80 are left, enough for a gap of 6. The least is
// 4, however little room there is.
int gap_for(int available, int texts) {
    if (available >= texts + 100) return 10;
    if (available >= texts + 84) return 8;
    return available >= texts + 68 ? 6 : 4;
}

}  // namespace

ResultsTable results_table_build(std::string title, std::span<const MarineStats> list,
                                 std::optional<std::span<const MarineStats>> second,
                                 const ResultsCrew& crew) {
    std::vector<MarineStats> entries;
    for (const uint8_t id : crew.ids) entries.push_back(entry_of(list, id));
    std::ranges::stable_sort(entries, [](const MarineStats& a, const MarineStats& b) {
        const auto rank = [](const MarineStats& marine) {
            // ~ turns the order of whole numbers round, so more kills come first, then more
            // damage; the lower id settles what is still equal.
            return std::tuple(~kills_of(marine), ~marine.counters[damage], marine.id);
        };
        return rank(a) < rank(b);
    });

    ResultsTable table{.title = std::move(title)};
    // The sort has put the highest kills in front. A lone marine gets 0 here and so no star;
    // marines who tie for the most all get one.
    const uint32_t most = entries.size() > 1 ? kills_of(entries[0]) : 0;
    for (const MarineStats& entry : entries) {
        table.rows.push_back({.name = shown_name(crew, entry.id),
                              .texts = column_texts(entry),
                              .id = entry.id,
                              .local = entry.id == crew.local_id,
                              .star = most > 0 && kills_of(entry) == most});
        // Looked up by id, so the order of the rows depends on the first list alone.
        if (second) table.rows.back().second = column_texts(entry_of(*second, entry.id));
    }
    table.awards = awards_pick_titles(entries);
    for (AwardLine& award : table.awards) award.name = shown_name(crew, award.id);
    return table;
}

ScoreTableLayout score_table_measure(const ResultsTable& table, int available) {
    ScoreTableLayout out{.row = 9, .award = 14};
    int name = 31;
    const auto widen = [&](const ColumnTexts& texts) {
        for (size_t i = 0; i < texts.size(); ++i)
            out.columns[i] = std::max(out.columns[i], text_width(texts[i], 1));
    };
    widen(column_names());
    for (const ResultsRow& row : table.rows) {
        name = std::max(name, text_width(row.name, 1));
        widen(row.texts);
        if (!row.second) continue;
        widen(*row.second);
        out.row = 17;
    }
    const int texts = std::accumulate(out.columns.begin(), out.columns.end(), name);
    out.name = name + 8;
    out.gap = gap_for(available - 8, texts);
    // The 20 are 6 at the left, 8 for the crown and 6 at the right. Texts of 220 with gaps of 6
    // give 220 + 48 + 20 = 288. A long title can widen the table further.
    out.width =
        std::max(texts + int(out.columns.size()) * out.gap + 20, text_width(table.title, 1) + 12);
    for (const AwardLine& award : table.awards)
        for (const std::string_view text :
             {award.title, std::string_view(award.name), std::string_view(award.value)})
            out.award = std::max(out.award, 14 + text_width(text, 1));
    // At least 1, so the division below holds. Width 288 and awards of 90 give 280 / 90 = 3 a
    // line, and 5 awards then round up to 2 lines.
    out.awards_a_line = clamp((out.width - 8) / out.award, 1, 6);
    const int awards = int(table.awards.size());
    const int lines = (awards + out.awards_a_line - 1) / out.awards_a_line;
    out.height = 27 + int(table.rows.size()) * out.row + (lines ? AWARD_HEIGHT * lines + 6 : 0);
    return out;
}

void hud_draw_score_table(Canvas& canvas, const ResultsTable& table, const ScoreTableLayout& layout,
                          float time, int top, float opacity) {
    if (opacity <= 0) return;
    const int width = layout.width, bottom = top + layout.height;
    const TableBrush brush{canvas, layout, (hud_layout(canvas).width - width) / 2, opacity};
    brush.faded(0.65f).bar(0, top, width, bottom, 0x080A0C);
    brush.bar(0, top, width, top + 1, HUD_GOLD);
    brush.bar(0, bottom - 1, width, bottom, 0x603020);
    brush.text(brush.left + 6, top + 5, table.title, HUD_GOLD);
    columns_draw(brush, column_names(), top + 15, 0x887E70, 0x887E70);
    brush.faded(0.5f).bar(4, top + 22, width - 4, top + 23, RULE);

    int y = top + ROWS_TOP;
    for (size_t i = 0; i < table.rows.size(); ++i) {
        const float start = results_row_time(i);
        if (time >= start) row_draw(brush, table.rows[i], y, time - start);
        // Rows not yet due still take their place, so the awards stand where they will stay.
        y += layout.row;
    }
    awards_draw(brush, table, y, time);
}

void hud_draw_crown(Canvas& canvas, int x, int y, uint32_t colour) {
    for (const int spike : {0, 2, 4})
        hud_fill_box(canvas, x + spike, y, x + spike + 1, y + 1, colour);
    hud_fill_box(canvas, x, y + 1, x + 5, y + 3, colour);
}
