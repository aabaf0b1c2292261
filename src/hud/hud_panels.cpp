/*
 * Paints the panels that tell the player how it and its squad stand, and the bars and titles of
 * other cameras. Each call measures the canvas through hud_layout, paints at once and keeps
 * nothing, so blinking and fading come from the times and shares that the caller hands in. Places
 * are in layout units, and are multiplied by the scale where a helper wants canvas pixels. The top
 * byte of a colour is its transparency, with 0 for opaque. Grounds are painted before the texts on
 * them, and the two effects over the whole canvas rewrite its pixels directly.
 */
#include "hud/hud_panels.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "gfx/gfx.h"
#include "hud/hud.h"

namespace {

constexpr uint32_t TITLE = 0xF4EAD0;
constexpr uint32_t TRANSPARENCY = 0xFF000000;

// Not opaque: the picture shows here.
bool shows_picture(uint32_t pixel) {
    return (pixel & TRANSPARENCY) != 0;
}

// A pixel that shows the picture becomes black that lets 90/256 of it through, whatever tint it
// had. An opaque one is scaled by the same share, so both look equally dim: a channel of 255
// becomes 89.
uint32_t darkened(uint32_t pixel) {
    constexpr uint32_t SHARE = 90;  // of 256
    if (shows_picture(pixel)) return SHARE << 24;
    // Red and blue are scaled in one multiplication, as eight free bits above each take up the
    // product. The mask then drops the remainder of red, which the shift has moved into the place
    // of green.
    const uint32_t red_blue = (pixel & 0xFF00FF) * SHARE >> 8 & 0xFF00FF;
    return red_blue | ((pixel & 0xFF00) * SHARE >> 8 & 0xFF00);
}

void draw_bars(Canvas& canvas, int height) {
    const HudLayout layout = hud_layout(canvas);
    const int right = layout.width + 1, bottom = layout.height + 1;  // odd pixels too
    hud_fill_box(canvas, 0, 0, right, height, 0);
    hud_fill_box(canvas, 0, layout.height - height, right, bottom, 0);
}

void frame_draw(Canvas& canvas, int x, int y, int width, int height, uint32_t colour) {
    const int s = hud_layout(canvas).scale;
    canvas_outline_rect(canvas, x * s, y * s, width * s, height * s, colour);
}

// A veil in the middle of the canvas, so that texts can be read before weapons and lamps.
void veil_draw(Canvas& canvas, int width, int top, int bottom) {
    const int middle = hud_layout(canvas).width / 2;
    hud_fill_box(canvas, middle - width / 2, top, middle + width / 2, bottom, 0x70080606);
}

}  // namespace

void hud_draw_bleedout_panel(Canvas& canvas, std::string_view fate, float bleed_out, float revive,
                             float clock) {
    const auto [scale, width, height] = hud_layout(canvas);
    const int left = width / 2 - 60;
    // `top` and `bottom` count upwards from the lower edge. A full share is 120 units long, and
    // shares outside 0 to 1 are cut off, so the bar stays on its ground.
    const auto bar = [&](int top, int bottom, float share, uint32_t colour) {
        const int length = truncate_to<int>(clamp(share, 0, 1) * 120);
        hud_fill_box(canvas, left, height - top, left + length, height - bottom, colour);
    };
    // The veil grows upwards by 9 units to take in the line with the fate.
    const int above = fate.empty() ? 0 : 9;
    veil_draw(canvas, 196, height - 82 - above, height - 46);
    hud_text_centred(canvas, height - 87, fate, HUD_TEXT, 1);
    // Bright for the first half of each third of a clock unit.
    const bool bright = std::fmod(3 * clock, 1.0f) < 0.5f;
    hud_text_centred(canvas, height - 78, "YOU ARE DOWN", bright ? 0xFF3828 : 0xC02018, 2);
    hud_fill_box(canvas, left - 1, height - 66, left + 121, height - 60, 0x100404);
    bar(65, 61, bleed_out / BLEED_OUT_TIME, 0xD02818);
    // Help replaces the seconds: while a mate is at work, its bar and text stand where the
    // bleeding text would be.
    if (revive > 0) {
        bar(58, 55, revive, 0x60FF90);
        hud_text_centred(canvas, height - 52, "A MATE IS GETTING YOU UP", 0x80FFA0, 1);
        return;
    }
    // Rounded up, so 0.2 seconds still read as 1, and 0 does not show while time is left.
    const int seconds = truncate_to<int>(std::ceil(bleed_out));
    const std::string text = fmt::format("BLEEDING OUT {} - KEEP FIRING, HELP IS COMING", seconds);
    hud_text_centred(canvas, height - 57, text, 0xC8C0C0, 1);
}

void hud_draw_respawn_countdown(Canvas& canvas, std::string_view fate, float wait) {
    // A fate stands at 102, so the line below it moves down from 104 to 114, and the veil follows
    // through `line`.
    const int line = fate.empty() ? 104 : 114;
    veil_draw(canvas, std::max(106, text_width(fate, 1) + 10), 82, line + 9);
    hud_text_centred(canvas, 86, "YOU ARE DOWN", HUD_ALARM, 2);
    hud_text_centred(canvas, 102, fate, HUD_TEXT, 1);
    // From zero on, the wait turns into the key to press. Before that it is rounded up: 3.2 reads
    // as 4.
    if (wait <= 0) return hud_text_centred(canvas, line, "PRESS R TO COME BACK", 0xC8D0C8, 1);
    const int seconds = truncate_to<int>(std::ceil(wait));
    hud_text_centred(canvas, line, fmt::format("BACK IN {}", seconds), 0xA8A0A8, 1);
}

void hud_draw_squad_panel(Canvas& canvas, std::span<const Player> marines, size_t local_index) {
    const std::string title = fmt::format("SQUAD {}/4", marines.size());
    const int title_end = 4 * int(title.size());
    // Letters take 4 units and marines 5 each. "SQUAD 2/4" has 9 letters, so the title takes 36
    // and the box 59; the bars begin at 52 and 57, and the last ends at 60, within the box's right
    // edge at 65.
    const int width = title_end + 5 * int(marines.size()) + 13;
    hud_fill_box(canvas, 6, 6, 6 + width, 19, 0x101418);
    frame_draw(canvas, 6, 6, width, 13, 0x505860);
    canvas_draw_text(canvas, 11, 10, title, 0xC8D0C8, 1);
    for (size_t i = 0; i < marines.size(); ++i) {
        const int x = title_end + 16 + 5 * int(i);
        // The mask keeps the index within four colours, so ids 1 and 5 would share one.
        const uint32_t colour = marines[i].alive ? MARINE_COLOURS[marines[i].id & 3] : 0x404444;
        hud_fill_box(canvas, x, 10, x + 3, 16, colour);
        // `local_index` is a place in the span, not an id. The frame lies one unit outside the
        // bar.
        if (i == local_index) frame_draw(canvas, x - 1, 9, 5, 8, HUD_TEXT);
    }
}

void hud_draw_center_banner(Canvas& canvas, std::string_view title, std::string_view subtitle,
                            float seconds_left, int largest) {
    constexpr int COUNTERS = 80;  // stand at both sides of a long title
    const auto [scale, width, height] = hud_layout(canvas);
    // Measured at size 3, where a letter takes 12 units. On a layout 480 wide, 320 are free
    // between the counters, so a title of 25 letters with 321 is long and drops to size 2.
    const bool is_long = 12 * int(title.size()) + 21 > width - 2 * COUNTERS;
    const int size = std::min(is_long ? 2 : 3, largest);
    // Two pieces of news stand in two rows.
    const size_t end = std::min(subtitle.find(NEWS_BREAK), subtitle.size());
    // Without a break, `end` is the length of the text. The second limit is needed because substr
    // throws when it starts beyond the end; at the end it gives an empty row.
    const std::string_view rest =
        subtitle.substr(std::min(end + NEWS_BREAK.size(), subtitle.size()));
    const std::array rows{subtitle.substr(0, end), rest};
    const int widest = std::max(text_width(rows[0], 1), text_width(rows[1], 1));

    // The ground fits the widest of title and rows, at 4 units a letter times the size.
    const int wide = std::max(4 * size * int(title.size()) + 21, widest + 5);
    const int left = width / 2 - wide / 2, right = width / 2 + wide / 2, top = height / 4;
    const int below = top + 5 * size + 4;  // the title
    const int bottom = below + (rest.empty() ? 9 : 17);
    // The texts and their ground go together.
    const float opacity = 5 * seconds_left;
    // Above 1 until the last fifth of a second. The ground limits it before halving, or it would
    // be denser than one half while much time is left. With 0.1 seconds to go, the ground is at
    // 0.25.
    const uint32_t gold = see_through(HUD_GOLD, opacity);
    hud_fill_box(canvas, left, top - 6, right, bottom,
                 see_through(0x101010, 0.5f * std::min(opacity, 1.0f)));
    hud_fill_box(canvas, left, top - 7, right, top - 6, gold);
    hud_fill_box(canvas, left, bottom, right, bottom + 1, gold);
    hud_text_centred(canvas, top, title, see_through(TITLE, opacity), size);
    hud_text_centred(canvas, below, rows[0], gold, 1);
    hud_text_centred(canvas, below + 8, rows[1], gold, 1);
}

void hud_draw_sector_end_overlay(Canvas& canvas, bool cleared, std::string_view fate) {
    constexpr int WIDTH = 232;
    const int fate_height = fate.empty() ? 0 : 16, height = 62 + fate_height;
    const HudLayout layout = hud_layout(canvas);
    // Works on what is already on the canvas, so it has to run before the panel is painted, or
    // that would be dimmed too.
    std::ranges::transform(canvas.pixels, canvas.pixels.begin(), darkened);
    // `line` centres the height, and the panel begins 10 units above it, so the whole stands a
    // little higher than the middle.
    const int left = (layout.width - WIDTH) / 2, line = (layout.height - height) / 2;
    const int top = line - 10;
    hud_fill_box(canvas, left, top, left + WIDTH, top + height, 0x181412);
    frame_draw(canvas, left, top, WIDTH, height, cleared ? HUD_GOLD : 0xA03028);
    frame_draw(canvas, left + 2, top + 2, WIDTH - 4, height - 4, 0x302A26);
    hud_text_centred(canvas, line + 2, cleared ? "SECTOR CLEARED" : "ALL MARINES DOWN",
                     cleared ? HUD_GOLD : HUD_ALARM, 2);
    hud_text_centred(canvas, line + 18, fate, HUD_TEXT, 2);
    hud_text_centred(canvas, line + 22 + fate_height, "PRESS R TO RESTART", HUD_TEXT, 1);
    hud_text_centred(canvas, line + 34 + fate_height, "ESC TO QUIT", 0x504844, 1);
}

void hud_draw_skip_prompt(Canvas& canvas, float bars, std::string_view caption, float age) {
    const HudLayout layout = hud_layout(canvas);
    // Full bars take an eleventh of the height: 20 of 220 units, and 15 at a share of 0.75. Under
    // one unit nothing is drawn, the caption included.
    const int bar = round_to<int>(clamp(bars, 0, 1) * float(layout.height) / 11);
    if (bar < 1) return;
    draw_bars(canvas, bar);
    // Rises from age 0.9 to 1.3 and falls from 2.9 to 3.4. It works as a threshold and not as a
    // fade: with full bars the caption stands between 1.1 and 3.15 seconds.
    const float shown = clamp(std::min((age - 0.9f) / 0.4f, 2 * (3.4f - age)), 0, 1);
    if (shown * bars > 0.5f)
        canvas_draw_text(canvas, 12, layout.height - bar - 24, caption, TITLE, 3);
    if (bars > 0.6f)
        canvas_draw_text(canvas, layout.width - 162, layout.height - bar + 4,
                         "CLICK OR SPACE TO SKIP", 0x808890, 1);
}

void hud_draw_letterbox_title(Canvas& canvas, std::string_view title, std::string_view subtitle,
                              float fade) {
    const int height = hud_layout(canvas).height;
    const int bar = height / 11;
    draw_bars(canvas, bar);
    canvas_draw_text(canvas, 12, height - bar - 24, title, TITLE, 3);
    canvas_draw_text(canvas, 12, height - bar + 4, subtitle, HUD_GOLD, 2);
    if (fade <= 0) return;
    // The transparency of the black: 191 of 255 at a fade of 0.25, and 0 from 1 on.
    const auto veil = truncate_to<uint32_t>((1 - std::min(fade, 1.0f)) * 255) << 24;
    // Below a full fade, opaque pixels stay, so bars and opaque letters remain while the picture
    // darkens. At 1 they go black as well. Pixels are replaced and not blended, so a see-through
    // tint is lost.
    for (uint32_t& pixel : canvas.pixels)
        if (fade >= 1 || shows_picture(pixel)) pixel = veil;
}
