/*
 * Draws the end of a run, steered by the ending's timer. Below 0 the credits roll over black; from
 * 0 on come bars, headline, results, name tags and the prompt for the next cycle. hud_draw_ending
 * picks the part and builds the EndingBrush, through which the helpers draw in layout units.
 * Nothing is kept between pictures: each place and opacity follows from the timer and the game's
 * state. Darkening comes last, as it works on the finished page.
 */
#include "hud/ending_screen.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "base/numbers.h"
#include "game/game_messages.h"
#include "hud/hud.h"
#include "hud/hud_labels.h"
#include "hud/results.h"

namespace {

constexpr uint32_t SHADOW = 0x040302;
constexpr uint32_t GROUND = 0x0A0C0F;

// Seconds after the results have come up.
constexpr float RESULTS_TIME = 5.4f;
// From here the score table replaces the short summary, and the awards count their time from it.
constexpr float TABLE_TIME = 7.5f;
constexpr float PROMPT_TIME = 8;

// --- The roll

constexpr float ROLL_START = -17;
// The roll stops at -17 + 13.5 = -3.5, so the last line stands still for a while before the light
// goes at -1.5.
constexpr float ROLL_TIME = 13.5f;

struct Credit {
    std::string_view role;
    std::string_view name;
};
constexpr auto CREDITS = std::to_array<Credit>({
    {"MADE BY",                   "THE CREW OF THE VANTRELL"},
    {"",                          "FOR ALL WHO KEEP"        },
    {"",                          "THE LIGHTS ON OUT HERE"  },
    {"DIRECTION AND DESIGN",      "THE BRIDGE"              },
    {"CODE - RENDERER - NETWORK", "THE ENGINE ROOM"         },
    {"SECTORS AND MACHINES",      "THE FOUNDRY"             },
    {"MODELS AND MOTION",         "THE WORKSHOP"            },
    {"SOUND",                     "THE RADIO ROOM"          },
    {"MUSIC",                     "THE NIGHT WATCH"         },
    {"PLAYED TO THE END BY",      "YOU"                     },
    {"",                          "THANK YOU"               },
});

// Lines come out of the dark below and go into it above, each name with its role over it.
void roll_line(Canvas& page, int y, const Credit& credit, uint32_t colour, int size, float light) {
    const HudLayout layout = hud_layout(page);
    // Lines fade within 26 units of the upper and lower ends: at y = 13 they are half lit. Beyond
    // the ends the value is negative and nothing is drawn.
    const float edge = float(std::min(y, layout.height - y)) / 26;
    const float lit = clamp(edge, 0, 1) * light;
    if (lit <= 0) return;
    const int x = (layout.width - text_width(credit.name, size)) / 2;
    canvas_draw_title_text(page, x + 1, y + 1, credit.name, colour_lit(SHADOW, lit), size);
    canvas_draw_title_text(page, x, y, credit.name, colour_lit(colour, lit), size);
    hud_text_centred(page, y - 9, credit.role, colour_lit(0x786E64, lit), 1);
}

void roll_draw(Canvas& page, float time) {
    // 0 is opaque black, so nothing of the game shows through.
    std::ranges::fill(page.pixels, 0);
    const int height = hud_layout(page).height;
    const float light = std::min(-time / 1.5f, 1.0f);
    const float rolled = std::min((time - ROLL_START) / ROLL_TIME, 1.0f);
    // The 394 is 20 for the start below the page plus 34 for each of the 11 credits, so the last
    // one comes to rest at half height. With height 200, y ends at 200 - 494 + 20 = -274, and 11
    // steps lead to 100. Whoever adds or removes a credit must change it by 34.
    int y = height - truncate_to<int>(rolled * float(height / 2 + 394)) + 20;
    roll_line(page, y, {"", "VANTRELL"}, 0xC8A070, 3, light);
    for (const Credit& credit : CREDITS) {
        y += 34;
        // The closing line is known by its address in the table, not by its text, and is drawn
        // larger.
        roll_line(page, y, credit, 0xE8DCC8, &credit == &CREDITS.back() ? 2 : 1, light);
    }
}

// --- The results

std::string time_text(float seconds) {
    // Fractions are dropped: 75.9 gives 1:15, and 3725 gives 1:02:05.
    const auto whole = truncate_to<uint32_t>(seconds);
    if (whole < 3600) return fmt::format("{}:{:02}", whole / 60, whole % 60);
    return fmt::format("{}:{:02}:{:02}", whole / 3600, whole / 60 % 60, whole % 60);
}

struct Summary {
    std::string time{};
    std::string kills{};
    std::string deaths{};
    std::string secrets{};
};
Summary summary_of(const Ending& ending) {
    int deaths = 0;
    // Kills and secrets are totals already, but deaths are kept for each result and must be added
    // up.
    for (const EndingResult& result : ending.results) deaths += result.deaths;
    return {time_text(ending.run_time), fmt::to_string(ending.kills), fmt::to_string(deaths),
            fmt::format("{}/{}", ending.secrets_found, ending.secrets_total)};
}

// Everything of the screen, in layout units. The bars above and below are as high as `bar`.
struct EndingBrush {
    // A reference: the brush must not outlive the page.
    Canvas& page;
    HudLayout layout{};
    int bar = 0;

    int bottom() const { return layout.height - bar; }
    void text(int x, int y, std::string_view line, uint32_t colour, float opacity,
              int size = 1) const {
        // The shadow goes first, one unit down and right, so that the letters lie on top of it.
        canvas_draw_text(page, x + 1, y + 1, line, see_through(SHADOW, opacity), size);
        canvas_draw_text(page, x, y, line, see_through(colour, opacity), size);
    }
    void text_about(int middle, int y, std::string_view line, uint32_t colour, float opacity,
                    int size = 1) const {
        text(middle - text_width(line, size) / 2, y, line, colour, opacity, size);
    }
    void centred(int y, std::string_view line, uint32_t colour, float opacity, int size = 1) const {
        text((layout.width - text_width(line, size)) / 2, y, line, colour, opacity, size);
    }
    // `depth` weakens the ground only: at depth 0.57 and opacity 0.5 the ground gets 0.285, while
    // the line along the top gets the full 0.5.
    void panel(int x0, int y0, int x1, int y1, uint32_t edge, float opacity, float depth) const {
        hud_fill_box(page, x0, y0, x1, y1, see_through(GROUND, depth * opacity));
        hud_fill_box(page, x0, y0, x1, y0 + 1, see_through(edge, opacity));
    }
};

void headline_draw(const EndingBrush& brush, float time) {
    // Typed out between 1.2 and 2.8 seconds: at 2.0 half of the 23 characters are due, and 11.5
    // rounds up to 12, "THE MACHINES". The place is measured from the whole title, so the letters
    // do not wander meanwhile.
    constexpr std::string_view TITLE = "THE MACHINES ARE SILENT";
    const float typed = clamp((time - 1.2f) / 1.6f, 0, 1) * float(TITLE.size());
    brush.text((brush.layout.width - text_width(TITLE, 3)) / 2, (brush.bar - 15) / 2,
               TITLE.substr(0, ceil_to<size_t>(typed)), 0xF0E6D2, 1, 3);
    const float shown = clamp((time - 3.4f) / 1.2f, 0, 1);
    if (shown > 0) brush.centred(brush.bar + 4, "YOU DEFEATED THEM ALL", HUD_GOLD, shown, 2);
}

void summary_draw(const EndingBrush& brush, const Summary& summary, uint32_t cycle, float opacity) {
    constexpr int WIDTH = 256, COLUMN = WIDTH / 4;
    if (opacity <= 0) return;
    const int left = (brush.layout.width - WIDTH) / 2, foot = brush.bottom();
    brush.panel(left - 6, foot - 39, left + WIDTH + 6, foot - 5, HUD_GOLD, opacity, 0.57f);
    brush.centred(foot - 35, fmt::format("CYCLE {} COMPLETE", cycle), 0xC0A060, opacity);
    // The middle of the first column, 32 units in; each further one lies 64 to the right.
    int middle = left + COLUMN / 2;
    for (const auto& [label, value] : std::to_array<std::pair<std::string_view, std::string_view>>({
             {"TIME",    summary.time   },
             {"KILLS",   summary.kills  },
             {"DEATHS",  summary.deaths },
             {"SECRETS", summary.secrets}
    })) {
        brush.text_about(middle, foot - 25, label, 0x988E80, opacity);
        brush.text_about(middle, foot - 17, value, HUD_TEXT, opacity, 2);
        middle += COLUMN;
    }
}

ResultsTable run_table(const Game& game) {
    std::vector<uint8_t> ids;
    for (const Player& marine : game.players) ids.push_back(marine.id);
    return results_table_build("THE RUN", game.stats.run, {},
                               {ids, game.crew.roster, game.local_id});
}

// --- Names over the marines

struct CycleTag {
    float x = 0;  // pixels, like y
    float y = 0;
    uint8_t id = 0;
    std::vector<std::string> lines{};
};

std::string award_text(const Game& game, const ResultsTable& table, uint8_t id) {
    // Empty until the award's own time has come, so a tag starts with the name alone and gains its
    // second line later.
    for (size_t i = 0; i < table.awards.size(); ++i)
        if (table.awards[i].id == id &&
            game.ending->timer - TABLE_TIME >= results_award_time(table.rows.size(), i))
            return std::string(table.awards[i].title);
    return {};
}

std::vector<CycleTag> tags_collect(const Canvas& page, const FrameCamera& camera, const Game& game,
                                   const ResultsTable& table) {
    constexpr float OVER_HEAD = 11.6f;
    std::vector<CycleTag> tags;
    for (const Player& marine : game.players) {
        const auto point = canvas_point(page, camera, raised(marine.pos, OVER_HEAD));
        // A marine without a place in the picture gets no tag.
        if (!point) continue;
        CycleTag tag{.x = point->x, .y = point->z, .id = marine.id};
        tag.lines = {marine_name(game, marine.id).substr(0, 10)};
        if (std::string award = award_text(game, table, marine.id); !award.empty())
            tag.lines.push_back(std::move(award));
        tags.push_back(std::move(tag));
    }
    // tag_place moves tags aside to the right only, so it needs them from left to right. The
    // stable sort keeps marines at the same x in the order of the players.
    std::ranges::stable_sort(tags, {}, &CycleTag::x);
    return tags;
}

// In layout units, unlike the pixels of CycleTag, which tag_place divides by the scale.
struct TagBox {
    int left = 0;
    int right = 0;
    int top = 0;
};

// Above the head, or above the tags that are there already; where no room is left over them, to
// the right of them. The tags come from left to right.
TagBox tag_place(const EndingBrush& brush, const CycleTag& tag, const std::vector<TagBox>& placed,
                 int step) {
    int width = 0;
    for (const std::string& line : tag.lines) width = std::max(width, text_width(line, 1));
    const int middle = int(tag.x) / brush.layout.scale;
    const int highest = brush.bar + 19;  // below the headline
    // 9 units for a name alone, 15 with an award below it.
    const int above = 6 * int(tag.lines.size()) + 3;
    // A head close to the top or above it would put the tag into the headline, so the tag is held
    // down at `highest`.
    const int lowest = std::max(int(tag.y) / brush.layout.scale - above, highest);
    TagBox box{middle - width / 2 - 3, middle + width / 2 + 3, lowest};
    // Reads the box anew on each call, so it follows the moves made below. Boxes that merely share
    // a side do not touch.
    const auto touches = [&](const TagBox& other) {
        return box.left < other.right && other.left < box.right &&
               std::abs(box.top - other.top) < step;
    };
    while (std::ranges::any_of(placed, touches)) box.top -= step;
    // The loop above climbs until nothing is in the way, even past the headline. Only then is the
    // climb given up and the tag put back to its first height.
    if (box.top >= highest) return box;
    box.top = lowest;
    for (const TagBox& other : placed) {
        // The left side goes one unit past the other's right: a box from 82 to 118 that meets one
        // ending at 90 moves by 9, to 91 and 127. Later boxes are tested against the moved place.
        const int aside = touches(other) ? other.right + 1 - box.left : 0;
        box.left += aside;
        box.right += aside;
    }
    return box;
}

void tags_draw(const EndingBrush& brush, const std::vector<CycleTag>& tags, int lowest, int step,
               float opacity) {
    std::vector<TagBox> placed;
    for (const CycleTag& tag : tags) {
        const TagBox box = tag_place(brush, tag, placed, step);
        // Any lower and it would run into the score table. It is left out before it is stored, so
        // it takes no room from the tags after it.
        if (box.top > lowest) continue;
        placed.push_back(box);
        // The mask keeps the index within four colours, whatever the id.
        const uint32_t colour = MARINE_COLOURS[tag.id & 3];
        const int height = 6 * int(tag.lines.size()) + 2;
        brush.panel(box.left, box.top - 2, box.right, box.top + height, colour, opacity, 0.41f);
        int y = box.top + 1;
        for (size_t i = 0; i < tag.lines.size(); ++i) {
            const uint32_t ink = i == 0 ? colour : HUD_GOLD;
            brush.text_about((box.left + box.right) / 2, y, tag.lines[i], ink, opacity);
            // The name gets one unit more than an award, to set the two apart.
            y += i == 0 ? 7 : 6;
        }
    }
}

void prompt_draw(const EndingBrush& brush, const Game& game) {
    const float time = game.ending->timer;
    if (time < PROMPT_TIME || game.ending->fade > 0) return;
    const uint32_t next = game.cycle + 1;
    // With a predicted game the host decides, so the text stands still and asks for no click.
    // Otherwise it blinks 1.6 times a second and shows for 0.7 of each turn.
    if (game.is_predicted)
        brush.centred(brush.bottom() + 4,
                      fmt::format("WAITING FOR THE HOST TO BEGIN CYCLE {}", next), 0xFFFFFF, 1);
    else if (fraction(1.6f * time) < 0.7f)
        brush.centred(brush.bottom() + 4, fmt::format("CLICK TO BEGIN CYCLE {}", next), 0xFFFFFF,
                      1);
    brush.centred(brush.bottom() + 13, fmt::format("{} - YOUR WEAPONS STAY", cycle_news(next)),
                  0x888078, 1);
}

// Between black and the picture.
void page_darken(Canvas& page, float darkness) {
    if (darkness <= 0) return;
    const uint32_t dark = see_through(0, darkness);
    // A value above 0xFFFFFF has some transparency, so the game's picture shows through there.
    // Opaque pixels, such as solid letters, keep their colour until the darkness reaches 1 and the
    // whole page goes black.
    for (uint32_t& pixel : page.pixels)
        if (darkness >= 1 || pixel > 0xFFFFFF) pixel = dark;
}

void results_draw(const EndingBrush& brush, const FrameCamera& camera, const Game& game) {
    const float time = game.ending->timer;
    const float shown = clamp(time - RESULTS_TIME, 0, 1);
    if (shown <= 0) return;
    const Summary summary = summary_of(*game.ending);
    // Takes half a second, during which the summary fades by as much as the table comes up: at
    // 7.75 both stand at one half.
    const float filled = clamp(2 * (time - TABLE_TIME), 0, 1);
    summary_draw(brush, summary, game.cycle, (1 - filled) * shown);

    // The awards stand over the marines themselves.
    const ResultsTable run = run_table(game);
    // Only the rows are taken over, so the table is measured and drawn without awards. Its title
    // repeats the numbers of the summary that it replaces.
    ResultsTable table{
        .title =
            fmt::format("CYCLE {} COMPLETE   TIME {}   KILLS {}   DEATHS {}   SECRETS {}",
                        game.cycle, summary.time, summary.kills, summary.deaths, summary.secrets),
        .rows = run.rows};
    const ScoreTableLayout layout = score_table_measure(table, brush.layout.width);
    hud_draw_score_table(brush.page, table, layout, time - TABLE_TIME,
                         brush.bottom() - layout.height - 3, filled * shown);
    // One marine alone needs no name over the head.
    if (game.players.size() < 2) return;
    // The height of a tag's panel plus one free unit: 10 + 1 for a name, 16 + 1 with an award. If
    // the run has any award, all tags use the larger step.
    const int step = run.awards.empty() ? 11 : 17;
    const int lowest = brush.bottom() - layout.height - step - 3;
    tags_draw(brush, tags_collect(brush.page, camera, game, run), lowest, step, shown);
}

}  // namespace

void hud_darken_before_ending(Canvas& page, const Ending& ending) {
    constexpr float DARK_TIME = 0.9f;
    // Starts 0.9 seconds before the roll and is complete when it begins: at -17.45 the darkness is
    // one half.
    page_darken(page, 1 - (ROLL_START - ending.timer) / DARK_TIME);
}

void hud_draw_ending(Canvas& page, const FrameCamera& camera, const Game& game) {
    // The ending must be there; callers have to ask for it first.
    const Ending& ending = *game.ending;
    if (ending.timer < 0) return roll_draw(page, ending.timer);
    const HudLayout layout = hud_layout(page);
    // The bars take a ninth of the height each, 22 units of 200.
    const EndingBrush brush{page, layout, layout.height / 9};
    const int right = layout.width + 1, bottom = layout.height + 1;  // odd pixels too
    hud_fill_box(page, 0, 0, right, brush.bar, 0);
    hud_fill_box(page, 0, brush.bottom(), right, bottom, 0);
    headline_draw(brush, ending.timer);
    results_draw(brush, camera, game);
    prompt_draw(brush, game);
    // The larger wins, so fading in from the roll over 1.4 seconds and fading out by `fade` do not
    // add up. At 0.7 seconds the page is half dark.
    page_darken(page, std::max(1 - ending.timer / 1.4f, ending.fade / 1.2f));
}
