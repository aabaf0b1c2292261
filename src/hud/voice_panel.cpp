/*
 * Draws the voice chat's part of the HUD afresh from the given state and keeps nothing between
 * calls. The own microphone stands at the top centre, the squad list at the left, and the status
 * line under the list. squad_draw collects, sorts and measures all rows before it draws the first,
 * since each plate needs the common width and each score the best one. It returns the height where
 * the status may follow.
 */
#include "hud/voice_panel.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/lists.h"
#include "game/scores.h"
#include "gfx/gfx.h"
#include "hud/hud.h"
#include "hud/results.h"

namespace {

// A marine of the squad, with its kills of the run.
struct SquadRow {
    std::string name{};
    uint8_t id = 0;
    uint32_t score = 0;
};

constexpr uint32_t PLATE = 0x101418;
constexpr int FIRST_ROW = 22;
// Plates are 9 high, which leaves a gap of one between rows.
constexpr int ROW = 10;

void mic_icon_draw(Canvas& canvas, int x, int y, uint32_t colour) {
    constexpr std::array<std::string_view, 9> DOTS{" ### ", " ### ", " ### ", "#####", "#####",
                                                   "#   #", " ### ", "  #  ", " ### "};
    for (int row = 0; row < int(DOTS.size()); ++row)
        for (int column = 0; column < 5; ++column)
            if (DOTS[size_t(row)][size_t(column)] == '#')
                hud_fill_box(canvas, x + column, y + row, x + column + 1, y + row + 1, colour);
}

void outline_draw(Canvas& canvas, int x, int y, int width, int height, uint32_t colour) {
    // canvas_outline_rect gets scaled pixels here, whereas hud_fill_box takes the same layout
    // units as this function; without the factor frame and box would not match.
    const int s = hud_layout(canvas).scale;
    canvas_outline_rect(canvas, x * s, y * s, width * s, height * s, colour);
}

void own_mic_draw(Canvas& canvas, uint8_t state) {
    // State 0 draws nothing and 2 is the open microphone; any other value shows as "MIC...".
    if (state == 0) return;
    const bool is_open = state == 2;
    const std::string_view text = is_open ? "TALK" : "MIC...";
    const uint32_t colour = is_open ? 0xFFE8E0 : 0x806060;
    // Four pixels a letter, plus 14 before the text for the icon and 4 after it: "TALK" gives 34.
    const int width = 4 * int(text.size()) + 18;
    const int left = hud_layout(canvas).width / 2 - width / 2;
    hud_fill_box(canvas, left, 6, left + width, 19, is_open ? 0x701818 : 0x281818);
    outline_draw(canvas, left, 6, width, 13, colour);
    mic_icon_draw(canvas, left + 5, 8, colour);
    canvas_draw_text(canvas, left + 14, 10, text, colour, 1);
}

struct Squad {
    std::vector<SquadRow> rows{};
    uint8_t local_id = 0;
    int width = 0;
    uint32_t best = 0;
};

// A third of each channel, divided one by one so that nothing spills into its neighbour: 0x90C030
// becomes 0x304010.
constexpr uint32_t dimmed(uint32_t colour) {
    return (colour >> 16 & 255) / 3 << 16 | (colour >> 8 & 255) / 3 << 8 | (colour & 255) / 3;
}

void score_draw(Canvas& canvas, const Squad& squad, uint32_t score, int y) {
    const std::string text = std::to_string(score);
    // Aligns the digits to the right. With a width of 80 and score 125, left is 68 and the text
    // runs from 72 to 84, two short of the plate's end at 86.
    const int left = squad.width - 4 * int(text.size());
    // Nobody wears the crown while all scores are 0; on a tie each of the best does.
    const bool is_best = score > 0 && score == squad.best;
    if (is_best) hud_draw_crown(canvas, left - 3, y + 3, HUD_GOLD);
    canvas_draw_text(canvas, left + 4, y + 2, text, is_best ? HUD_GOLD : HUD_TEXT, 1);
}

void row_draw(Canvas& canvas, const Squad& squad, const SquadRow& row, const VoiceChatState& voice,
              int y) {
    // An id beyond the list of mutes counts as not muted, and the size test keeps it from being
    // read out of range.
    const bool is_muted = row.id < voice.mutes.size() && voice.mutes[row.id];
    const bool talks = list_has(voice.talkers, row.id);
    const bool is_heard = talks && !is_muted;
    // Ids repeat after four colours, which also keeps the index within 0 to 3.
    const uint32_t colour = MARINE_COLOURS[row.id & 3];
    hud_fill_box(canvas, 6, y, squad.width + 6, y + 9, is_heard ? dimmed(colour) : PLATE);
    hud_fill_box(canvas, 6, y, 8, y + 9, colour);
    const uint32_t name_colour = is_heard                   ? 0xFFFFFF
                                 : row.id == squad.local_id ? HUD_TEXT
                                                            : 0x90988C;
    canvas_draw_text(canvas, 11, y + 2, row.name, name_colour, 1);
    // The microphone stands on a plate of its own to the right of the row. A muted marine has it
    // crossed out and grey even when silent, and one who talks while muted does not light up the
    // row.
    if (talks || is_muted) {
        const int left = squad.width + 8;
        hud_fill_box(canvas, left, y, left + 8, y + 9, PLATE);
        mic_icon_draw(canvas, left + 2, y, is_muted ? 0x606060 : colour);
        for (int i = 0; is_muted && i < 7; ++i)
            hud_fill_box(canvas, left + 1 + i, y + 1 + i, left + 2 + i, y + 2 + i, 0xD04030);
    }
    score_draw(canvas, squad, row.score, y);
}

// The best first.
std::vector<SquadRow> squad_rows_by_score(const Game& game) {
    std::vector<SquadRow> rows;
    for (const RosterEntry& marine : game.crew.roster) {
        // A marine without an entry in the run's statistics is still listed, with 0 kills.
        const auto stats = std::ranges::find(game.stats.run, marine.id, &MarineStats::id);
        rows.push_back(
            {marine.name, marine.id, stats == game.stats.run.end() ? 0 : kills_of(*stats)});
    }
    std::ranges::stable_sort(rows, [](const SquadRow& a, const SquadRow& b) {
        // Equal scores go by id, so the order does not depend on that of the roster.
        return a.score != b.score ? a.score > b.score : a.id < b.id;
    });
    return rows;
}

// Where the next line may stand.
int squad_draw(Canvas& canvas, const VoiceChatState& voice, const Game& game) {
    // Alone there is no list. This return also makes sure that front() below has an entry.
    if (game.crew.roster.size() < 2) return FIRST_ROW;
    Squad squad{.rows = squad_rows_by_score(game), .local_id = game.local_id};
    int names = 0;
    int scores = 7;
    for (SquadRow& row : squad.rows) {
        // The first of the roster is the host, found by id because the rows are sorted by now. The
        // word is added before measuring so that the width allows for it.
        if (row.id == game.crew.roster.front().id) row.name += " HOST";
        names = std::max(names, text_width(row.name, 1));
        scores = std::max(scores, text_width(std::to_string(row.score), 1));
        squad.best = std::max(squad.best, row.score);
    }
    squad.width = names + scores + 20;
    int y = FIRST_ROW;
    for (const SquadRow& row : squad.rows) {
        row_draw(canvas, squad, row, voice, y);
        y += ROW;
    }
    // Four marines give 22 + 40 + 2 = 64, so the status goes under them; two give 44, and the
    // caller moves it down to 45.
    return y + 2;
}

void status_draw(Canvas& canvas, std::string_view status, int y) {
    if (status.empty()) return;
    const int width = 4 * int(status.size()) + 9;
    hud_fill_box(canvas, 6, y, 6 + width, y + 11, PLATE);
    outline_draw(canvas, 6, y, width, 11, 0x504830);
    canvas_draw_text(canvas, 11, y + 3, status, HUD_GOLD, 1);
}

}  // namespace

void hud_draw_voice_panel(Canvas& canvas, const VoiceChatState& voice, const Game& game) {
    constexpr int BELOW_MESSAGES = 45;  // long ones reach far to the left
    own_mic_draw(canvas, voice.mic_state);
    status_draw(canvas, voice.status, std::max(squad_draw(canvas, voice, game), BELOW_MESSAGES));
}
