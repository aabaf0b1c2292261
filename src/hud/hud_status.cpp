/*
 * Draws the readouts of a running fight: life, ammunition, progress, boss bar and messages towards
 * the edges, and crosshair, hit marks and arrows around the middle. The last two functions draw
 * nothing; they work out from the game the strength of the hit marker and the lines of progress,
 * which the caller hands to the drawing functions. Panels are laid out in units of hud_layout,
 * while the marks in the middle are placed in canvas pixels, so that they sit on its true centre.
 * Nothing is kept between frames: fades follow from ages, clocks and shares.
 */
#include "hud/hud_status.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>
#include <vector>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "game/settings.h"
#include "gfx/gfx.h"
#include "gfx/gfx_shapes.h"
#include "hud/hud.h"

namespace {

constexpr uint32_t LABEL = 0xA89878;
constexpr float HIT_MARKER_TIME = 0.18f;

// 30 still alarms, 31 to 60 is amber, and from 61 on the colour is calm.
constexpr uint32_t health_colour(int health) {
    return health < 31 ? HUD_ALARM : health < 61 ? 0xD8A838 : 0xB8C4B0;
}

// A text that ends `margin` units before the right edge.
void text_right(Canvas& canvas, int margin, int y, std::string_view text, uint32_t colour) {
    // A letter takes 4 units at size 1. On a layout 320 wide, 9 letters with a margin of 5 begin
    // at 279 and end at 315.
    const int x = hud_layout(canvas).width - margin - 4 * int(text.size());
    canvas_draw_text(canvas, x, y, text, colour, 1);
}

void draw_life(Canvas& canvas, const Player& marine) {
    const int bottom = hud_layout(canvas).height;
    const uint32_t colour = health_colour(marine.health);
    const uint32_t armour = marine.armour < 1 ? 0x808890 : 0x78A0C0;
    hud_fill_box(canvas, 6, bottom - 25, 72, bottom - 5, hud_ground());
    hud_fill_box(canvas, 6, bottom - 25, 8, bottom - 5, colour);
    canvas_draw_text(canvas, 12, bottom - 22, "HP", 0xE87060, 1);
    canvas_draw_text(canvas, 12, bottom - 16, fmt::to_string(marine.health), colour, 2);
    canvas_draw_text(canvas, 45, bottom - 22, "ARM", 0x8CA4B8, 1);
    canvas_draw_text(canvas, 45, bottom - 16, fmt::to_string(marine.armour), armour, 2);
}

void draw_weapon(Canvas& canvas, const Player& marine) {
    const auto [width, bottom] = std::pair{hud_layout(canvas).width, hud_layout(canvas).height};
    const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[marine.gear.weapon];
    // Rounds are counted by pool and not by weapon, so weapons with the same pool show the same
    // number.
    const int rounds = marine.gear.ammo[weapon.pool];
    // The fist has no number. The empty text also keeps it from widening the box.
    const std::string number = marine.gear.weapon == FIST ? "" : fmt::to_string(rounds);
    // The widest of three needs: a least width, the number at 8 units a digit, and the name at 4 a
    // letter. 200 rounds need 34 and a name of 10 letters needs 51, so the box is 51 wide.
    const int box = std::max({44, 8 * int(number.size()) + 10, 4 * int(weapon.name.size()) + 11});
    hud_fill_box(canvas, width - 6 - box, bottom - 25, width - 6, bottom - 5, hud_ground());
    hud_fill_box(canvas, width - 8, bottom - 25, width - 6, bottom - 5, HUD_GOLD);
    text_right(canvas, 11, bottom - 22, weapon.name, LABEL);
    canvas_draw_text(canvas, width - 8 * int(number.size()) - 10, bottom - 16, number,
                     rounds < 1 ? HUD_ALARM : HUD_TEXT, 2);
}

// Owns its text, because most lines are formatted on the spot and have no other owner.
struct StatusLine {
    std::string text{};
    uint32_t colour = 0;
};

// Down the right edge, on a ground that keeps them readable before bright walls and hides little.
void draw_progress(Canvas& canvas, std::span<const StatusLine> lines) {
    constexpr int TOP = 71;
    const int width = hud_layout(canvas).width, bottom = TOP + 8 * int(lines.size());
    size_t longest = 0;
    for (const StatusLine& line : lines) longest = std::max(longest, line.text.size());
    // The ground follows the longest line: it begins 3 units before that text and ends 2 after it.
    hud_fill_box(canvas, width - 8 - 4 * int(longest), TOP - 3, width - 3, bottom, hud_ground());
    for (size_t i = 0; i < lines.size(); ++i)
        text_right(canvas, 5, TOP + 8 * int(i), lines[i].text, lines[i].colour);
}

// Beside the arrow that shows where a hit came from. Places are units from the middle.
struct HitName {
    // Only a view of the mark's name, used within the same draw and not kept.
    std::string_view text{};
    int left = 0;
    int top = 0;
    float fade = 0;
};

// Names in one direction stand one below the other, away from the arrows, and each only once.
void hit_name_add(std::vector<HitName>& names, std::string_view text, Vec2 way, float fade) {
    constexpr float RADIUS = 43;
    constexpr int LINE = 7;
    const int width = text_width(text, 1);
    // Slides the text so that it stays outside the circle. At the right it begins at 43, at the
    // left it ends at -43, and straight above or below it is centred. A width of 20 at the left
    // gives -63.
    const float left = way.x * RADIUS - (1 - way.x) * float(width) / 2;
    HitName name{text, int(left), int(way.z * RADIUS) - 2, fade};
    // Two names touch when their rows are less than a line apart and their widths meet, even if
    // just at the ends.
    const auto touches = [&](const HitName& other) {
        return std::abs(name.top - other.top) < LINE &&
               name.left <= other.left + 4 * int(other.text.size()) &&
               other.left <= name.left + width;
    };
    // Each pass joins an equal name, finds a free place, or moves one line past the name it
    // touches. It moves the same way in every pass, so a name once passed cannot be touched again,
    // and the loop ends after as many moves as there are names at most.
    for (;;) {
        const auto other = std::ranges::find_if(names, touches);
        if (other == names.end()) return names.push_back(name);
        if (other->text == text) {
            // The joined name keeps the stronger fade, so a fresh hit brightens an old one.
            other->fade = std::max(other->fade, fade);
            return;
        }
        name.top = other->top + (way.z < 0 ? -LINE : LINE);
    }
}

void hit_name_draw(Canvas& canvas, const HitName& name) {
    const HudLayout layout = hud_layout(canvas);
    // The places are relative, so they turn into layout units only here.
    const int x = layout.width / 2 + name.left, y = layout.height / 2 + name.top;
    hud_fill_box(canvas, x - 2, y - 1, x + text_width(name.text, 1) + 2, y + 6,
                 hud_ground(name.fade));
    canvas_draw_text(canvas, x, y, name.text, see_through(0xFF8070, name.fade), 1);
}

// Ascribes an event to a machine by its place. A machine with a body accepts it at any distance.
// Others need it within one and a half times their scaled radius, measured on the ground so that
// height does not count: a radius of 40 at scale 1 reaches 60.
bool strikes(const GameEvent& event, const Machine& machine) {
    const float reach = 1.5f * machine_scale(machine) * stats_of(machine.kind).radius;
    return machine.body || length(ground(event.pos - machine.pos)) < reach;
}

// The boss or guard whose bar is shown has just lost health where a shot of the marine struck it.
float blow_on_boss(const Game& game) {
    // Three things have to hold, or the strength is 0: a bar is shown, its machine is still in the
    // list, and an event of the local marine struck it without being blocked. The strength itself
    // comes from the bar, so the events only decide whose blow it was.
    if (!game.hud.boss_bar) return 0;
    const auto boss = std::ranges::find(game.machines, game.hud.boss_bar->id, &Machine::id);
    if (boss == game.machines.end()) return 0;
    const bool is_own = std::ranges::any_of(game.events, [&](const GameEvent& event) {
        return event.source == game.local_id && event.kind != EventKind::blocked_hit &&
               strikes(event, *boss);
    });
    return is_own ? boss_bar_blow(*game.hud.boss_bar) : 0;
}

size_t broken_count(const Level& level) {
    // A link whose index lies beyond the props is not counted as broken, though it still adds to
    // the total that objective_progress_lines shows.
    return size_t(std::ranges::count_if(level.breakers, [&](const PropLink& breaker) {
        return breaker.prop < level.props.size() && !level.props[breaker.prop].standing;
    }));
}

// Sector 0 has the line even without a fuse among its things; other sectors need at least one.
bool asks_for_fuses(const Level& level) {
    return level.index == 0 ||
           std::ranges::find(level.things, SpawnKind::fuse, &Thing::kind) != level.things.end();
}

}  // namespace

void hud_draw_status_corner(Canvas& canvas, const Player& marine, int kills, int total,
                            std::span<const std::string> objectives, int cycle) {
    draw_life(canvas, marine);
    draw_weapon(canvas, marine);
    std::vector<StatusLine> lines;
    // Objectives stand on top, so kills and cycle move down as more of them come in. The line of
    // kills is added in any case, so draw_progress has at least one line to measure.
    for (const std::string& line : objectives) lines.push_back({line, 0xD0AC58});
    lines.push_back({fmt::format("KILLS {}/{}", kills, total), 0xA8A8A0});
    // The first cycle is not named.
    if (cycle > 1) lines.push_back({fmt::format("CYCLE {}", cycle), 0xB05A48});
    draw_progress(canvas, lines);
}

void hud_draw_shoulder_weapon_status(Canvas& canvas, std::string_view name, float charge,
                                     bool firing, float clock) {
    const auto [scale, width, bottom] = hud_layout(canvas);
    const bool is_ready = charge >= 1;
    // Switches with every twelfth of a clock unit: bright at 0.05, dim at 0.10.
    const bool is_dim = truncate_to<int>(12 * clock) % 2 != 0;
    // Firing goes before ready, here and in the status, so a full charge does not hide that the
    // weapon fires.
    const uint32_t colour = firing     ? (is_dim ? 0xC04030 : 0xFF7040)
                            : is_ready ? HUD_GOLD
                                       : 0x706858;
    const std::string_view status = firing ? "FIRING" : is_ready ? "READY" : "CHARGING";
    const int box = std::max(4 * int(name.size()) + 11, 75);
    hud_fill_box(canvas, width - box - 6, bottom - 47, width - 6, bottom - 28, hud_ground());
    hud_fill_box(canvas, width - 8, bottom - 47, width - 6, bottom - 28, colour);
    text_right(canvas, 11, bottom - 44, name, LABEL);
    text_right(canvas, 11, bottom - 36, status, is_ready && !firing ? HUD_TEXT : colour);

    const int left = width - box - 2;
    // The bar takes what the status leaves of the box, with a gap of 4 units before the text. In a
    // box of 75, "CHARGING" leaves 30 units and "READY" 42. It keeps at least 8.
    const int length = std::max(box - 4 * int(status.size()) - 13, 8);
    const int filled = truncate_to<int>(clamp(charge, 0, 1) * float(length));
    hud_fill_box(canvas, left, bottom - 35, left + length, bottom - 31, 0x303030);
    hud_fill_box(canvas, left, bottom - 35, left + filled, bottom - 31, colour);
}

void hud_draw_boss_bar(Canvas& canvas, std::string_view name, float health, float trail, float blow,
                       float opacity) {
    constexpr int LEAST_LOSS = 3;  // units; a single shot takes less
    const int width = hud_layout(canvas).width;
    // 46 percent of the width, within 120 and 300: a layout of 480 gives 220, and one of 200 gives
    // 120 instead of 92.
    const int bar = clamp(width * 46 / 100, 120, 300);
    const int left = (width - bar) / 2;
    // Places count from the left end of the bar, and the opacity is applied here, so all its parts
    // fade together.
    const auto box = [&](int x0, int y0, int x1, int y1, uint32_t colour) {
        hud_fill_box(canvas, left + x0, y0, left + x1, y1, see_through(colour, opacity));
    };
    const auto share = [bar](float part) { return round_to<int>(clamp(part, 0, 1) * float(bar)); };

    const int plate = text_width(name, 1) / 2 + 4;
    hud_fill_box(canvas, width / 2 - plate, 0, width / 2 + plate, 9, hud_ground(opacity));
    hud_text_centred(canvas, 2, name, see_through(0xC8B898, opacity), 1);
    // The rim lights up with the blow. The next box covers all but one unit of it around the bar.
    box(-1, 9, bar + 1, 16, blow > 0 ? colour_lit(0xFFE8E0, blow) : 0x080808);
    box(0, 10, bar, 15, 0x281A16);
    const int lost = trail > health + 0.002f ? LEAST_LOSS : 0;
    // The pale trail lies under the red, so only the part beyond the health is seen. With a bar of
    // 220, health 0.5 and trail 0.505, the ends would be 110 and 111; the least loss moves the
    // second to 113. The inner limit keeps that addition from passing the end of the bar.
    box(0, 10, std::max(share(trail), std::min(share(health) + lost, bar)), 15, 0xE8DCC0);
    box(0, 10, share(health), 15, 0xA82418);
    box(0, 10, share(health), 11, 0xE04A30);
    // The marks at the quarters come last, or the fill would cover them.
    for (int quarter = 1; quarter < 4; ++quarter)
        box(bar * quarter / 4, 10, bar * quarter / 4 + 1, 15, 0x080808);
}

void hud_draw_message(Canvas& canvas, std::string_view text, bool at_foot) {
    // Has to come before the lines are measured, because std::ranges::max must not get an empty
    // range.
    if (text.empty()) return;
    constexpr int TOP = 19;     // just below the bar of a boss
    constexpr int LOWEST = 43;  // banners begin there
    constexpr int RADAR = 70;   // stays free, and as much on the other side
    const HudLayout layout = hud_layout(canvas);
    // The radar's width is kept free at both sides, and 8 units more for the frame. A layout of
    // 480 leaves 332 for the text.
    const std::vector<std::string_view> lines = text_lines(text, layout.width - 2 * RADAR - 8);
    const size_t longest = std::ranges::max(lines, {}, &std::string_view::size).size();
    const int width = 4 * int(longest) + 7, height = 3 + 8 * int(lines.size());
    const int left = (layout.width - width) / 2, scale = layout.scale;
    // One line is 11 high and stands at 19. Three lines are 27 high and would pass the limit, so
    // they move up to 16 and end at 43.
    const int top = at_foot ? layout.height - 6 - height : std::min(TOP, LOWEST - height);
    hud_fill_box(canvas, left, top, left + width, top + height, hud_ground());
    canvas_outline_rect(canvas, left * scale, top * scale, width * scale, height * scale, 0x504830);
    for (size_t i = 0; i < lines.size(); ++i)
        hud_text_centred(canvas, top + 3 + 8 * int(i), lines[i], HUD_GOLD, 1);
}

void hud_draw_crosshair(Canvas& canvas) {
    constexpr uint32_t COLOUR = 0xC8D0C8;
    // 0 draws nothing, 3 a single dot and 2 a wider cross with longer arms; other values give the
    // small cross.
    const uint32_t style = SCREEN_SETTINGS.crosshair;
    if (style == 0) return;
    const int s = hud_layout(canvas).scale;
    const int x = int(canvas.width) / 2, y = int(canvas.height) / 2;
    if (style == 3) return canvas_fill_rect(canvas, x, y, s, s, COLOUR);
    const int gap = style == 2 ? 4 : 3;
    const int arm = style == 2 ? 5 : 3;
    // Rectangles grow right and down from their corner, so the left and upper arms start one step
    // less far out than gap and arm together. With 3 and 3, they cover steps 3 to 5 on all four
    // sides.
    const int near = gap * s, far = (gap + arm - 1) * s;
    canvas_fill_rect(canvas, x + near, y, arm * s, s, COLOUR);
    canvas_fill_rect(canvas, x - far, y, arm * s, s, COLOUR);
    canvas_fill_rect(canvas, x, y + near, s, arm * s, COLOUR);
    canvas_fill_rect(canvas, x, y - far, s, arm * s, COLOUR);
}

void hud_draw_hit_marker(Canvas& canvas, float strength) {
    if (strength <= 0) return;
    const int s = hud_layout(canvas).scale;
    // Pale at first and red once the strength is 0.6 or less, which a core hit reaches after about
    // 0.07 seconds.
    const uint32_t colour = strength > 0.6f ? 0xFFE8E0 : 0xFF2030;
    for (const auto& [dx, dy] : {
             std::pair{-1, -1},
             {1,  -1},
             {-1, 1 },
             {1,  1 }
    }) {
        // Three squares on each diagonal leave the very middle free.
        for (int k = 3; k <= 5; ++k) {
            canvas_fill_rect(canvas, int(canvas.width) / 2 + k * dx * s,
                             int(canvas.height) / 2 + k * dy * s, s, s, colour);
        }
    }
}

void hud_draw_hurt_arrows(Canvas& canvas, const Player& marine, std::span<const HitMark> hits,
                          float clock) {
    constexpr float RADIUS = 30, SIZE = 10;  // units
    const auto s = float(hud_layout(canvas).scale);
    const ClipRect whole{0, 0, int(canvas.width), int(canvas.height)};
    const Vec2 middle{float(canvas.width) / 2, float(canvas.height) / 2};
    std::vector<HitName> names;
    for (const HitMark& hit : hits) {
        // A mark keeps a place and not a direction. The angle is worked out anew in each frame, so
        // the arrow turns as the marine walks or looks around.
        const float angle = heading_of(hit.pos - ground(marine.pos)) - marine.yaw - PI / 2;
        // Full for the first half of HIT_MARK_TIME and then falling evenly: one half is left after
        // three quarters.
        const float fade = clamp(2 - 2 * (clock - hit.time) / HIT_MARK_TIME, 0, 1);
        const Vec2 way = heading_direction(angle);
        const ShapePlace at{canvas, whole, middle + way * (RADIUS * s)};
        // The dark arrow goes first, as a ground for the red one.
        canvas_draw_arrow(at, angle, SIZE * s, 0x100404, 0.9f * fade, s);
        canvas_draw_arrow(at, angle, SIZE * s, 0xFF3020, fade);
        if (!hit.name.empty()) hit_name_add(names, hit.name, way, fade);
    }
    // Names wait until all marks are through, so that no later arrow covers them and joined names
    // have their final fade.
    for (const HitName& name : names) hit_name_draw(canvas, name);
}

void hud_draw_fps(Canvas& canvas) {
    if (FRAME_RATE <= 0 || !SCREEN_SETTINGS.show_fps) return;
    // Above the radar.
    text_right(canvas, 3, 0, fmt::format("{} FPS", round_to<int>(FRAME_RATE)), 0xC8D0C8);
}

float hud_hit_marker_strength(const Game& game) {
    // The boss's blow and the core hits compete and do not add up, so the strongest one sets the
    // marker.
    float strength = blow_on_boss(game);
    // Only core hits of the local marine count. One is at 1 when new, at one half after 0.09
    // seconds and at 0 from 0.18 on.
    for (const GameEvent& event : game.events)
        if (event.kind == EventKind::core_hit && event.source == game.local_id)
            strength = std::max(strength, 1 - std::min(event.age / HIT_MARKER_TIME, 1.0f));
    return strength;
}

std::vector<std::string> objective_progress_lines(const Game& game) {
    const Level& level = game.level;
    std::vector<std::string> lines;
    // The count is cut at 3, so extra fuses still read as 3/3.
    if (asks_for_fuses(level))
        lines.push_back(fmt::format("{}S {}/3", level.fuse_word, std::min(game.fuses, 3u)));
    if (!level.breakers.empty())
        lines.push_back(
            fmt::format("{}S {}/{}", level.relay_word, broken_count(level), level.breakers.size()));
    // The level tells how many pylons stand, so the fallen ones are the rest: 4 pylons with 1
    // standing read 3/4.
    if (!level.pylons.empty())
        lines.push_back(fmt::format("PYLONS {}/{}", level.pylons.size() - standing_pylons(level),
                                    level.pylons.size()));
    // A hall is a door with wardens, and it is won once that door is no longer locked. Doors
    // without wardens count on neither side.
    const auto is_held = [](const Door& door) { return !door.wardens.empty(); };
    const auto is_won = [&](const Door& door) { return is_held(door) && !door.locked; };
    if (const auto halls = std::ranges::count_if(level.doors, is_held))
        lines.push_back(
            fmt::format("HALLS {}/{}", std::ranges::count_if(level.doors, is_won), halls));
    // A pool counts only when wholly drained, so 0.9 does not show yet.
    const auto is_dry = [](const Pool& pool) { return pool.drained >= 1; };
    if (!level.pools.empty())
        lines.push_back(fmt::format("DRAINED {}/{}", std::ranges::count_if(level.pools, is_dry),
                                    level.pools.size()));
    // With no objective at all, the sector's number stands in, so the list is not returned empty.
    if (lines.empty()) lines.push_back(fmt::format("SECTOR {}", level.index));
    return lines;
}
