/*
 * Builds the card that tells what a sector holds, and draws the screen shown between two sectors.
 * sector_card_build asks a table of rules about the game and keeps those that have something to
 * tell. hud_draw_between_sectors then draws in layers: dark bands, title, the score table with the
 * card's blocks beside or below it, or the blocks alone, and the foot last. Nothing is stored
 * between frames; what is visible follows from the seconds since the screen opened, and places
 * follow from the canvas size.
 */
#include "hud/sector_card.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/lists.h"
#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/game_messages.h"
#include "game/shoulder.h"
#include "game/wardens.h"
#include "gfx/gfx_kinds.h"
#include "hud/hud.h"
#include "levels/levels_texts.h"

namespace {

constexpr auto TIPS = std::to_array<std::string_view>({
    "SHOOT THE GLOWING JOINTS - PARTS FALL OFF AND THE MACHINE CHANGES",
    "A WALL THAT LOOKS OFF MAY GIVE WAY TO A SHOT",
    "STAND ON A LIFT TO RIDE IT - WAIT BESIDE IT TO CALL IT DOWN",
    "VAULTS OPEN WHEN YOU COME NEAR - THE WEAPON IS YOURS",
    "MISSED A WEAPON - SPARES FLOAT NEAR THE START OF LATER SECTORS",
    "HOMING MISSILES CAN BE SHOT DOWN",
    "A MACHINE THAT WINDS UP CAN BE DODGED - WATCH IT PREPARE",
    "BREAK A GENERATOR AND ITS ROOM GOES DARK",
    "THE BACK OF A GIANT IS A SAFE PLACE - FOR A MOMENT",
    "KEYS 1-8 PICK A WEAPON - A NEW ONE COMES UP BY ITSELF",
    "WALKERS PLANT THEIR LEGS BEFORE THE BEAM - MOVE",
    "LOADERS PLAY DEAD AS CRATES - SHOOT THE CRATES",
});
static_assert(WEAPONS == 8, "a tip names the keys of the weapons");

// --- The card

using Texts = std::vector<std::string>;

Texts machine_ranks(const Game& game) {
    if (game.cycle < 2) return {};
    return {game.cycle == 2 ? "ONE RANK UP" : "ALL CHAMPIONS"};
}

Texts machine_fury(const Game& game) {
    if (game.cycle < 2) return {};
    // One step a cycle, up to 4: cycle 3 gives 24% and 30%, cycle 5 and later 48% and 60%. The
    // return above also keeps an unsigned cycle of 0 from wrapping round in the subtraction.
    const uint32_t steps = std::min(game.cycle - 1, 4u);
    return {fmt::format("FASTER +{}%", 12 * steps), fmt::format("STRONGER +{}%", 15 * steps)};
}

Texts shoulder_weapon(const Game& game) {
    if (!shoulder_kind(game)) return {};
    return {std::string(shoulder_weapon_name(game.cycle)), "RIGHT BUTTON OR F"};
}

// Names the first giant in the list of machines, if several are there. goal_of uses the same name,
// so card and goal agree.
Texts giant(const Game& game) {
    const auto found = std::ranges::find_if(
        game.machines, [](const Machine& machine) { return is_card_giant_kind(machine.kind); });
    if (found == game.machines.end()) return {};
    return {machine_display_name(*found)};
}

// At most one name for a door: that of the first machine found among its wardens. Doors without
// such a machine add nothing, and two doors with wardens of the same name list it twice.
Texts wardens(const Game& game) {
    Texts names;
    for (const Door& door : game.level.doors) {
        const auto warden = std::ranges::find_if(game.machines, [&](const Machine& machine) {
            return list_has(door.wardens, machine.id);
        });
        if (warden != game.machines.end()) names.push_back(machine_display_name(*warden));
    }
    return names;
}

Texts vault(const Game& game) {
    if (game.level.vaults.empty()) return {};
    return {std::string(WEAPON_AMMO_TABLE[game.level.vaults[0].weapon].name)};
}

// Machines that no sector before had.
Texts first_contacts(const Game& game) {
    auto known = level_range_machine_kinds(0, std::min(game.level.index, 11u));
    Texts names;
    for (const Machine& machine : game.machines) {
        // Giants are left out because the GIANT line already names them.
        if (is_card_giant_kind(machine.kind) || list_has(known, machine.kind)) continue;
        // Remembering the kind here lists it once, however many machines of it the sector has.
        known.push_back(machine.kind);
        names.emplace_back(MACHINE_NAMES[size_t(machine.kind)].display[0]);
    }
    return names;
}

Texts hidden_places(const Game& game) {
    const auto count = std::ranges::count_if(game.level.doors, &Door::secret);
    if (count == 0) return {};
    return {fmt::format("{} HIDDEN", count)};
}

// One possible line of the card. sector_card_build drops the line when its texts come back empty,
// so a rule needs no separate condition.
struct CardRule {
    std::string_view tag;
    uint32_t colour;
    // In blocks_beside these go to the right column, the others to the left.
    bool list;
    Texts (*texts)(const Game& game);  // none when there is nothing to tell
};
// The order here is the order in which the blocks appear on the screen and stack up in their
// column.
constexpr CardRule CARD_RULES[] = {
    {"MACHINES",      0xFF5A40, false, machine_ranks  },
    {"FURY",          0xFF7A40, false, machine_fury   },
    {"SHOULDER",      0x60E0FF, true,  shoulder_weapon},
    {"GIANT",         0xFF6A4A, false, giant          },
    {"WARDENS",       0xFF9A50, true,  wardens        },
    {"VAULT",         0x60E0FF, true,  vault          },
    {"FIRST CONTACT", 0xF0C060, true,  first_contacts },
    {"SECRETS",       0xC080FF, false, hidden_places  },
};

std::string goal_of(const Game& game) {
    const Level& level = game.level;
    const Texts giants = giant(game);
    const size_t halls = warden_halls(level), pylons = level.pylons.size();
    // Pylons count as a giant even when no machine is one yet; the goal then speaks of "THE GIANT"
    // instead of a name.
    const bool has_giant = !giants.empty() || pylons > 0;
    const std::string target = giants.empty() ? "GIANT" : giants[0];
    // The level's own words win over all that follows. Below, the order decides: 3 halls without a
    // giant give "BREAK THE 3 WARDENS HALL BY HALL - THEN REACH THE PORTAL", while a single hall
    // is not mentioned and falls through to the later cases.
    if (!level.brief.empty()) return level.brief;
    if (halls > 1)
        return fmt::format("BREAK THE {} WARDENS HALL BY HALL - THEN {}", halls,
                           has_giant ? "THE " + target : "REACH THE PORTAL");
    if (!has_giant) return "FIND THE WAY TO THE PORTAL";
    if (pylons > 0)
        return fmt::format("BREAK THE {} PYLONS, WAKE THE {} AND DESTROY IT", pylons, target);
    return fmt::format("DESTROY THE {} - THE PORTAL OPENS", target);
}

// --- The screen

constexpr uint32_t SHADOW = 0x040208;
constexpr int MARGIN = 10;
constexpr int TAG_LINE = 8;  // above a block
constexpr int LINE = 13;     // of a block, in large letters
constexpr int FOOT = 46;     // rows below that belong to goal, tip and prompt

// Blocks below the table stand in rows.
constexpr int BLOCK_GAP = 6;
constexpr int BLOCK_HEIGHT = 21;

// Starts from the same height / 18 as title_draw and leaves 30 for the number and the large title.
// A height of 360 gives 20 + 30 = 50. Keep the two in step.
constexpr int title_end(int height) {
    return height / 18 + 30;
}

// All its colours grow dark together.
struct ScreenBrush {
    Canvas& canvas;
    HudLayout layout{};
    float light = 1;

    // Unlike the score table, these letters do not turn clear: their colour goes dark with the
    // light, and the shadow stays as it is.
    void text(int x, int y, std::string_view text, uint32_t colour, int size = 1) const {
        canvas_draw_text(canvas, x + 1, y + 1, text, SHADOW, size);
        canvas_draw_text(canvas, x, y, text, colour_lit(colour, light), size);
    }
    void centred(int y, std::string_view line, uint32_t colour, int size = 1) const {
        text((layout.width - text_width(line, size)) / 2, y, line, colour, size);
    }
};

// Dark above and below, clear in the middle.
void bands_draw(const ScreenBrush& brush) {
    const auto [scale, width, height] = brush.layout;
    const int depth = height / 4;
    for (int row = 0; row < depth; ++row) {
        const float share = 1 - float(row) / float(std::max(depth, 1));
        // The top byte says how clear the colour is, so a smaller value covers more. At full light
        // the outermost row gets 255 - 150 = 105, and halfway in it is 180.
        const auto clear = truncate_to<uint32_t>(255 - 150 * brush.light * share);
        const uint32_t colour = 0x060310 | clear << 24;
        const int right = width + 1, bottom = height - row;  // and a row more, for odd pixels
        hud_fill_box(brush.canvas, 0, row, right, row + 1, colour);
        hud_fill_box(brush.canvas, 0, bottom, right, bottom + 1, colour);
    }
}

// The size applies to the texts only; the tag is drawn in small letters in either look.
int block_width(const CardLine& block, int size) {
    int width = text_width(block.tag, 1);
    for (const std::string& text : block.texts) width = std::max(width, text_width(text, size));
    return width;
}

// How the blocks of a column stand.
struct ColumnLook {
    int top = 0;
    int size = 0;  // of the letters
    int line = 0;
    int gap = 0;  // between two blocks
};

// Counts a gap after the last block too, which column_shade takes off again. In large letters a
// block with two texts takes 8 + 26 + 6 = 40.
int column_height(std::span<const CardLine> blocks, const ColumnLook& look, bool list) {
    int height = 0;
    for (const CardLine& block : blocks)
        if (block.list == list) height += TAG_LINE + look.line * int(block.texts.size()) + look.gap;
    return height;
}

// In large letters, or in small ones from the title on when there is too much to tell.
ColumnLook column_look(const HudLayout& layout, std::span<const CardLine> blocks) {
    const ColumnLook large{.top = layout.height * 34 / 100, .size = 2, .line = LINE, .gap = 6};
    const ColumnLook small{.top = title_end(layout.height) + 2, .size = 1, .line = 7, .gap = 5};
    const int tallest =
        std::max(column_height(blocks, large, false), column_height(blocks, large, true));
    // The taller column decides for both, so they share one size. At height 360 the large look
    // starts at 122 and has to end by 314, which leaves 192 units.
    return large.top + tallest <= layout.height - FOOT ? large : small;
}

// Small letters need a calm ground.
void column_shade(const ScreenBrush& brush, std::span<const CardLine> blocks,
                  const ColumnLook& look, bool list) {
    constexpr int EDGE = 4;
    int wide = 0;
    for (const CardLine& block : blocks)
        if (block.list == list) wide = std::max(wide, block_width(block, look.size));
    // Without a block on this side there is nothing to shade, and the end would lie above the top.
    if (wide == 0) return;
    const int left = list ? brush.layout.width - MARGIN - wide : MARGIN;
    const int end = look.top + column_height(blocks, look, list) - look.gap;
    const auto clear = truncate_to<uint32_t>(255 - 170 * brush.light);
    hud_fill_box(brush.canvas, left - EDGE, look.top - EDGE, left + wide + EDGE, end + EDGE,
                 0x060310 | clear << 24);
}

// Beside the table: what waits to the left, lists to the right. The blocks come one by one.
void blocks_beside(const ScreenBrush& brush, std::span<const CardLine> blocks, size_t come) {
    // Judged by all blocks, not just those that have come, so the letters do not change size while
    // the screen fills.
    const ColumnLook look = column_look(brush.layout, blocks);
    // The shade goes under the letters, so it is drawn before them. It covers only the blocks
    // already there and grows with them.
    if (look.size == 1)
        for (const bool list : {false, true}) column_shade(brush, blocks.first(come), look, list);
    int left_y = look.top, right_y = look.top;
    for (const CardLine& block : blocks.first(come)) {
        // A reference, so the two columns move down independently of each other.
        int& y = block.list ? right_y : left_y;
        const auto start = [&](std::string_view text, int size) {
            return block.list ? brush.layout.width - MARGIN - text_width(text, size) : MARGIN;
        };
        brush.text(start(block.tag, 1), y, block.tag, 0xA098A8);
        y += TAG_LINE;
        for (const std::string& text : block.texts) {
            brush.text(start(text, look.size), y, text, block.colour, look.size);
            y += look.line;
        }
        y += look.gap;
    }
}

// In large letters, or in two rows of small ones when it is too long for them.
void list_draw(const ScreenBrush& brush, int middle, int y, std::string_view list,
               uint32_t colour) {
    if (text_width(list, 2) <= brush.layout.width)
        return brush.text(middle - text_width(list, 2) / 2, y, list, colour, 2);
    // Breaks at the first comma in the second half: "AAAA, BBBB, CCCC" becomes "AAAA, BBBB" and
    // "CCCC". When no comma follows, find returns npos; the min turns that into the length, so the
    // whole list stays in the first row and the rest is empty.
    const size_t end = std::min(list.find(", ", list.size() / 2), list.size());
    const std::string_view rest = list.substr(std::min(end + 2, list.size()));
    // Centred on the screen instead of on `middle`: a list this wide fills its row in blocks_below
    // alone.
    brush.centred(y, list.substr(0, end), colour);
    brush.centred(y + 7, rest, colour);
}

// Below the table, a line each, as many as there is room for.
void blocks_below(const ScreenBrush& brush, std::span<const CardLine> blocks, int table_end) {
    constexpr int SPACE = 30;
    const auto width_of = [](const CardLine& block) {
        const std::string joined = fmt::format("{}", fmt::join(block.texts, ", "));
        return std::max(text_width(joined, 2), text_width(block.tag, 1)) + SPACE;
    };
    int y = table_end + BLOCK_GAP;
    // A row is drawn only if it fits whole above the foot. Blocks that find no room are left out.
    while (!blocks.empty() && brush.layout.height - FOOT >= y + BLOCK_HEIGHT) {
        int width = width_of(blocks[0]);
        size_t count = 1;
        // The first block is taken whatever its width, so the loop always moves on. At width 400
        // the limit is 384: blocks of 150, 150 and 120 put two in the first row, which starts at x
        // = 50, and the third in the next.
        while (count < blocks.size() && width + width_of(blocks[count]) <= brush.layout.width - 16)
            width += width_of(blocks[count++]);
        int x = (brush.layout.width - width) / 2;
        for (const CardLine& block : blocks.first(count)) {
            const std::string joined = fmt::format("{}", fmt::join(block.texts, ", "));
            const int middle = x + width_of(block) / 2;
            brush.text(middle - text_width(block.tag, 1) / 2, y, block.tag, 0xA098A8);
            list_draw(brush, middle, y + 8, joined, block.colour);
            x += width_of(block);
        }
        blocks = blocks.subspan(count);
        y += BLOCK_HEIGHT + 2;
    }
}

// In a low window the run so far gives way to the title and to a first row of blocks, then the last
// distinctions to the title.
ResultsTable results_fitting(ResultsTable table, const HudLayout& layout) {
    const int room = layout.height - FOOT - title_end(layout.height);
    const auto fits = [&](const ResultsTable& results, int below) {
        return score_table_measure(results, layout.width).height + below <= room;
    };
    ResultsTable brief = table;
    for (ResultsRow& row : brief.rows) row.second.reset();
    constexpr int BLOCKS = BLOCK_GAP + BLOCK_HEIGHT;
    // The second lines are given up if that wins space for a row of blocks, or if the full table
    // does not fit at all. When neither version leaves room for blocks but the full one fits
    // alone, it stays whole.
    const bool makes_room = !fits(table, BLOCKS) && fits(brief, BLOCKS);
    // Awards then go from the end, one at a time. Each try measures again, because a lost award
    // can change the width of the awards and their number of lines.
    if (makes_room || !fits(table, 0)) table = std::move(brief);
    while (!fits(table, 0) && !table.awards.empty()) table.awards.pop_back();
    return table;
}

// The table, and the blocks where there is room for them.
void results_draw(const ScreenBrush& brush, const BetweenSectors& screen, size_t come) {
    const std::span<const CardLine> blocks = screen.card.lines;
    const auto [scale, width, height] = brush.layout;
    const ResultsTable results = results_fitting(*screen.results, brush.layout);
    const ScoreTableLayout table = score_table_measure(results, width);
    // Below the title if possible, higher if the table is tall, but never above 2. At height 360 a
    // table of 200 starts at 50, one of 280 at 34.
    const int top = std::max(std::min(height - table.height - FOOT, title_end(height)), 2);
    // Fades in from 0.6 to 0.9 seconds, so the frame stands complete when results_row_time brings
    // the first row.
    const float shown = clamp((screen.time - 0.6f) / 0.3f, 0, 1) * screen.opacity;
    hud_draw_score_table(brush.canvas, results, table, screen.time, top, shown);
    // Measured over all blocks, even those still to come, so that they do not jump from beside the
    // table to below it. A table of 288 and blocks of 90 need a width of 288 + 32 + 180 = 500.
    int widest = 0;
    for (const CardLine& line : blocks) widest = std::max(widest, block_width(line, 2));
    if (width >= table.width + 32 + 2 * widest)
        blocks_beside(brush, blocks, come);
    else
        blocks_below(brush, blocks.first(come), top + table.height);
}

void title_draw(const ScreenBrush& brush, const SectorCard& card, float time) {
    const int top = brush.layout.height / 18;
    const std::string number =
        card.cycle < 2 ? fmt::format("SECTOR {}", card.level_index)
                       : fmt::format("SECTOR {}  -  CYCLE {}", card.level_index, card.cycle);
    if (time >= 0.2f) brush.centred(top, number, 0xA898D8);
    if (time >= 0.5f) brush.centred(top + 9, card.title, 0xF4EAD0, 3);
}

void foot_draw(const ScreenBrush& brush, const BetweenSectors& screen) {
    const int height = brush.layout.height;
    if (screen.time < 2.2f) return;
    const auto goal = text_lines(screen.card.goal, brush.layout.width - 8);
    // The goal grows upward from the tip: one line starts 40 above the bottom, two start 46 above
    // it, which is just what FOOT reserves.
    int y = height - 34 - 6 * int(goal.size());
    for (const std::string_view line : goal) {
        brush.centred(y, line, HUD_GOLD);
        y += 7;
    }
    brush.centred(height - 29, screen.tip, 0xC8C0D0);
    if (screen.time < 2.5f) return;
    // The waiting text stands still. The prompt blinks 2.2 times a second and shows for the first
    // 65% of each beat, about 0.3 of 0.45 seconds.
    if (screen.waiting)
        brush.centred(height - 15, "WAITING FOR THE SQUAD", 0xFFFFFF);
    else if (std::fmod(2.2f * screen.time, 1.0f) < 0.65f)
        brush.centred(height - 15, "CLICK TO CONTINUE", 0xFFFFFF);
}

}  // namespace

SectorCard sector_card_build(const Game& game) {
    const Level& level = game.level;
    SectorCard card{
        .title = std::string(sector_display_name(level)),
        .goal = goal_of(game),
        .level_index = level.index,
        .cycle = game.cycle,
        .sector = game.visit.entry,
    };
    for (const CardRule& rule : CARD_RULES)
        if (Texts texts = rule.texts(game); !texts.empty())
            card.lines.push_back({std::move(texts), std::string(rule.tag), rule.colour, rule.list});
    return card;
}

std::string_view sector_tip(uint32_t level, float time) {
    // Each level starts five tips further on: level 2 begins at index 10 and shows 11 after seven
    // seconds. As 5 and 12 share no factor, successive levels reach all the tips; with a count
    // divisible by 5 they would start from only a fifth of them.
    return TIPS[(truncate_to<uint32_t>(time / 7) + 5 * level) % TIPS.size()];
}

void hud_draw_between_sectors(Canvas& canvas, const BetweenSectors& screen) {
    // The letters grow dark instead of clear, so a nearly faded screen would leave almost black
    // text over the picture.
    if (screen.opacity < 0.35f) return;
    const HudLayout layout = hud_layout(canvas);
    const ScreenBrush brush{canvas, layout, screen.opacity};
    bands_draw(brush);
    title_draw(brush, screen.card, screen.time);

    const std::vector<CardLine>& lines = screen.card.lines;
    // The first block comes at 1 second, then one each 0.45 seconds: at 2 seconds 1 / 0.45 + 1 =
    // 3.2, so three. Early times give a negative number, which has to be raised to 0 before it
    // becomes an unsigned count.
    const auto come = truncate_to<size_t>(std::max((screen.time - 1) / 0.45f + 1, 0.0f));
    const size_t shown = std::min(come, lines.size());
    if (screen.results)
        results_draw(brush, screen, shown);
    else
        blocks_beside(brush, lines, shown);
    foot_draw(brush, screen);
}
