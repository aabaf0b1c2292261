/*
 * Marks places of the world on the canvas: names over marines, tags where a hit did no harm, and
 * markers for downed mates. Each kind takes two steps: a collect function reads the game and the
 * camera and returns points in pixels, then a draw function turns these into boxes, dots and text.
 * The points belong to the size of the canvas given to the collect function, as drawing does not
 * rescale them. Names and tags without a point are dropped, while a downed mate out of view gets a
 * marker at the edge with an arrow.
 */
#include "hud/hud_labels.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <ranges>
#include <string_view>

#include "base/numbers.h"
#include "enemies/damage.h"
#include "game/game_messages.h"
#include "gfx/gfx.h"
#include "hud/hud.h"

namespace {

constexpr uint32_t ALARM = 0xFF3828;
constexpr uint32_t HELPED = 0x80FFA0;
// The lower bound also keeps the divisions by depth in canvas_share away from zero.
constexpr float NEAREST = 8, FARTHEST = 2400;  // that is marked in its place

// A point as the camera has it before it.
struct Sight {
    // World units along the camera's own axes, not yet divided by depth.
    float right = 0;
    float up = 0;
    float depth = 0;
};

// Turns the point by the camera's heading first, on the ground plane, then by its pitch. With a
// level camera `up` is just the difference in height and `depth` the distance ahead; a positive
// sin_pitch looks upward.
Sight sight_of(const FrameCamera& camera, Vec3 point) {
    const Vec3 to = point - camera.eye;
    const float ahead = to.x * camera.forward.x + to.z * camera.forward.z;
    return {to.x * camera.right.x + to.z * camera.right.z,
            to.y * camera.cos_pitch - ahead * camera.sin_pitch,
            ahead * camera.cos_pitch + to.y * camera.sin_pitch};
}

// Has to hold before canvas_share is called, which divides by depth.
bool is_ahead(const Sight& sight) {
    return sight.depth > NEAREST && sight.depth < FARTHEST;
}

// Shares of the canvas's width and height. The camera knows another canvas of the same view.
Vec2 canvas_share(const Canvas& canvas, const FrameCamera& camera, const Sight& sight) {
    // The floors keep a canvas without height or width from causing a division by zero.
    const float aspect =
        std::max(float(canvas.width) / float(std::max<size_t>(canvas.height, 1)), 0.1f);
    // Half the height of the camera's own canvas. Dividing by it makes focal length and kick
    // independent of that canvas's size.
    const float half = std::max(camera.centre_y, 1.0f);
    // With focal and centre_y both 100, on a canvas of 320 x 200, a point 80 right and 50 up at
    // depth 100 gives 0.75 and 0.25, which is pixel (240, 50). The height on the canvas travels in
    // the `z` of Vec2 and grows downward, so a positive kick moves points down.
    return {0.5f + 0.5f * sight.right / sight.depth * (camera.focal / half) / aspect,
            (half - sight.up * camera.focal / sight.depth + camera.kick) / (2 * half)};
}

// --- Names ---

bool has_arrived(const Player& marine) {
    // A marine in another state counts too, once the time since landing is not negative.
    return marine.state == IN_PLAY || marine_since_landing(marine) >= 0;
}

// Prefers the anchor that the view holds for this marine's id; without one, a point derived from
// the marine's position has to do.
Vec3 head_of(const View& view, const Player& marine) {
    const auto& anchors = view.label_anchors;
    const auto anchor = std::ranges::find(anchors, marine.id, &MarineLabelAnchor::id);
    if (anchor != anchors.end()) return anchor->point;
    return raised(marine.pos, 3.6f);
}

// --- Downed mates ---

constexpr int DOTS = 24;    // of the ring that fills while help is there
constexpr float RING = 16;  // its radius
// A unit each, from 18 to 24 units out from the middle, which is the room marker_to_edge keeps
// free.
constexpr int ARROW_ROWS = 6;

// On the edge of the picture, toward a mate who is out of it.
void marker_to_edge(DownedMateMarker& marker, const Canvas& canvas, const Sight& sight) {
    const float right = std::abs(sight.right) < 1 ? 1 : sight.right;
    // In front, the arrow follows the sight itself, with `up` negated because canvas rows grow
    // downward. Otherwise the first argument is at least 1, so the arrow points into the lower
    // half: a mate level with the camera and 100 to the right gives atan2(31, 100), about 17
    // degrees below the horizontal.
    marker.angle =
        sight.depth > NEAREST
            ? std::atan2(-sight.up, sight.right)
            : std::atan2(std::max(std::abs(sight.up), 0.3f * std::abs(sight.right)) + 1, right);
    const float c = std::cos(marker.angle), s = std::sin(marker.angle);
    const auto width = float(canvas.width), height = float(canvas.height);
    // The arrow beyond the ring must still be in the picture.
    const auto arrow = float(hud_layout(canvas).scale) * (RING + ARROW_ROWS + 2);
    const float across = 0.5f * width - std::max(0.05f * width, arrow);
    const float up = 0.5f * height - std::max(0.1f * height, arrow);
    // The nearer of the upright and the level side along this direction; the floors avoid a
    // division by zero. On 320 x 200 the middle may move 136 across and 76 up or down, so angle 0
    // ends at (296, 100) and 45 degrees at about (236, 176).
    const float reach =
        std::min(across / std::max(std::abs(c), 0.0001f), up / std::max(std::abs(s), 0.0001f));
    marker.x = 0.5f * width + reach * c;
    marker.y = 0.5f * height + reach * s;
}

void marker_place(DownedMateMarker& marker, const Canvas& canvas, const FrameCamera& camera,
                  const Player& mate) {
    // Aims above the mate's position, not at the ground.
    const Sight sight = sight_of(camera, raised(mate.pos, 13));
    if (is_ahead(sight)) {
        const Vec2 share = canvas_share(canvas, camera, sight);
        // Too near the edge counts as out of view. A mate beyond FARTHEST never gets here, so
        // on_screen keeps its false and the marker goes to the edge even if the mate is straight
        // ahead.
        marker.on_screen =
            share.x >= 0.04f && share.x < 0.96f && share.z >= 0.06f && share.z < 0.9f;
        marker.x = share.x * float(canvas.width);
        marker.y = share.z * float(canvas.height);
    }
    if (!marker.on_screen) marker_to_edge(marker, canvas, sight);
}

// Everything of a marker is drawn around its middle, in pixels.
struct MarkerBrush {
    Canvas& canvas;
    int x;
    int y;
    int s;  // pixels a unit

    void box(int x0, int y0, int x1, int y1, uint32_t colour) const {
        canvas_fill_rect(canvas, x + x0, y + y0, x1 - x0, y1 - y0, colour);
    }
    // The offset is that of the square's top left corner, not of its middle.
    void dot(float dx, float dy, int size, uint32_t colour) const {
        canvas_fill_rect(canvas, truncate_to<int>(float(x) + dx), truncate_to<int>(float(y) + dy),
                         size, size, colour);
    }
};

void draw_cross(const MarkerBrush& brush, float clock) {
    constexpr uint32_t OUTLINE = 0x200404;
    const float pulse = 0.5f * std::sin(7 * clock) + 0.5f;
    const uint32_t colour = pulse > 0.8f ? 0xFFE8E0 : ALARM;
    // The arms swing between 7 and 10 units. `thick` is rounded down at scale 1, so the far sides
    // below are counted from the near ones, which keeps each bar exactly 3 units wide.
    const int s = brush.s, arm = s * (7 + truncate_to<int>(3 * pulse)), thick = 3 * s / 2;
    // Both outlines come before both bars; otherwise the second outline would cut through the
    // first bar.
    brush.box(-arm - s, -thick - s, arm + s, -thick + 4 * s, OUTLINE);
    brush.box(-thick - s, -arm - s, -thick + 4 * s, arm + s, OUTLINE);
    brush.box(-arm, -thick, arm, -thick + 3 * s, colour);
    brush.box(-thick, -arm, -thick + 3 * s, arm, colour);
}

// Dashed until somebody helps; then it fills clockwise from the top.
void draw_ring(const MarkerBrush& brush, float revive) {
    for (int i = 0; i < DOTS; ++i) {
        if (revive <= 0 && i % 2 != 0) continue;
        // A dot lights up when half of its share is reached: at 0.5 the first 12 of 24 are full.
        const bool full = revive >= (float(i) + 0.5f) / DOTS;
        const float angle = float(i) / DOTS * TAU - PI / 2;
        const auto s = float(brush.s);
        const uint32_t colour = full ? 0x60FF90 : revive > 0 ? 0x305038 : 0x501010;
        brush.dot(std::trunc(RING * s * std::cos(angle)) - s,
                  std::trunc(RING * s * std::sin(angle)) - s, 2 * brush.s, colour);
    }
}

void draw_arrow(const MarkerBrush& brush, float angle) {
    const float c = std::cos(angle), n = std::sin(angle);
    for (int row = 0; row < ARROW_ROWS; ++row) {
        // Rows get narrower outward, so the tip points at the mate: at scale 1 the first has 7
        // dots, the last a single one.
        const int half = (ARROW_ROWS - row) * brush.s / 2;
        const float out = (float(row) + 2 + RING) * float(brush.s);
        for (int side = -half; side <= half; ++side)
            brush.dot(c * out - n * float(side), n * out + c * float(side), brush.s, ALARM);
    }
}

// The left end of a text that has its middle at `x`, kept on the canvas.
int text_left(const HudLayout& layout, int x, std::string_view text) {
    const int width = text_width(text, 1);
    // The left margin wins, so a text too long for the canvas loses its end and not its beginning.
    return std::max(std::min(x - width / 2, layout.width - width - 2), 2);
}

void draw_marker_texts(Canvas& canvas, const DownedMateMarker& marker) {
    const HudLayout layout = hud_layout(canvas);
    const int x = truncate_to<int>(marker.x) / layout.scale;
    const int y = truncate_to<int>(marker.y) / layout.scale;
    const std::string label = fmt::format("{} {}M", marker.name, marker.distance);
    // Below the ring, or higher up if the canvas ends there.
    const int left = text_left(layout, x, label), top = std::min(layout.height - 8, y + 19);
    hud_fill_box(canvas, left - 2, top - 2, left + 4 * int(label.size()) + 1, top + 7,
                 hud_ground());
    canvas_draw_text(canvas, left, top, label, marker.revive > 0 ? HELPED : ALARM, 1);
    // Rounded up, so the last fraction of a second still reads 1.
    const std::string seconds = fmt::to_string(truncate_to<int>(std::ceil(marker.bleed_out)));
    canvas_draw_text(canvas, text_left(layout, x, seconds), std::max(y - 25, 2), seconds, 0xFFE8E0,
                     1);
}

}  // namespace

std::optional<Vec2> canvas_point(const Canvas& canvas, const FrameCamera& camera, Vec3 point) {
    const Sight sight = sight_of(camera, point);
    // Depth alone decides. A point off to the side still gets a place, which may lie outside the
    // canvas.
    if (!is_ahead(sight)) return {};
    const Vec2 share = canvas_share(canvas, camera, sight);
    return Vec2{share.x * float(canvas.width), share.z * float(canvas.height)};
}

std::vector<WorldLabel> hud_collect_world_labels(const Canvas& canvas, const View& view,
                                                 const Game& game) {
    std::vector<WorldLabel> labels;
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        // Downed marines are left out here; hud_collect_downed_mate_markers names them instead.
        if (i == game.local_index || !marine.alive || marine.bleed_out > 0) continue;
        if (!has_arrived(marine)) continue;
        const auto at = canvas_point(canvas, view.camera, head_of(view, marine) + Vec3{0, 10, 0});
        if (at) labels.push_back({marine_name(game, marine.id), at->x, at->z, marine.id});
    }
    return labels;
}

void hud_draw_world_labels(Canvas& canvas, std::span<const WorldLabel> labels) {
    const auto scale = float(hud_layout(canvas).scale);
    for (const WorldLabel& label : labels) {
        const int y = truncate_to<int>(label.y / scale);
        const int x = truncate_to<int>(label.x / scale) - text_width(label.text, 1) / 2;
        // The text is 4 units a letter less the last gap, which leaves 3 units free at its sides
        // and 2 above and below.
        hud_fill_box(canvas, x - 3, y - 10, x + 4 * int(label.text.size()) + 2, y - 1,
                     hud_ground());
        canvas_draw_text(canvas, x, y - 8, label.text, MARINE_COLOURS[label.id & 3], 1);
    }
}

std::vector<HintMarker> hud_collect_immune_tags(const Canvas& canvas, const View& view,
                                                const Game& game) {
    std::vector<HintMarker> tags;
    for (const GameEvent& event : game.events) {
        if (!is_loud_ping(event)) continue;
        // The tag climbs with the event's age: 6 above the hit at first, 19 at age 0.5.
        const auto at =
            canvas_point(canvas, view.camera, event.pos + Vec3{0, 6 + 26 * event.age, 0});
        const float fade = std::min(event.age / std::max(event.life, 0.001f), 1.0f);
        if (at) tags.push_back({at->x, at->z, fade});
    }
    return tags;
}

void hud_draw_immune_tags(Canvas& canvas, std::span<const HintMarker> tags) {
    constexpr std::string_view TEXT = "IMMUNE";
    constexpr int WIDTH = text_width(TEXT, 1) + 6, HEIGHT = 9;
    constexpr int ABOVE = 14;  // the flash of the hit, and the crosshair
    const int scale = hud_layout(canvas).scale;
    std::vector<Cell> corners;
    // Drawing in this order lets a newer tag win its place; an older one that would overlap it is
    // skipped, and does not block others.
    for (const HintMarker& tag : tags | std::views::reverse) {  // the newest first
        const int x = truncate_to<int>(tag.x) / scale - WIDTH / 2;
        const int y = truncate_to<int>(tag.y) / scale - ABOVE;
        const auto covers = [&](const Cell& other) {
            // Boxes of one size overlap just when their corners are closer than that size both
            // ways.
            return std::abs(other.x - x) < WIDTH && std::abs(other.z - y) < HEIGHT;
        };
        if (std::ranges::any_of(corners, covers)) continue;
        corners.push_back({x, y});
        // The root keeps a tag readable for longer: at fade 0.75 it still has half its light.
        const float light = std::sqrt(clamp(1 - tag.fade, 0, 1));
        hud_fill_box(canvas, x, y, x + WIDTH, y + HEIGHT, hud_ground(light));
        canvas_draw_text(canvas, x + 3, y + 2, TEXT, see_through(0xD8D8D8, light), 1);
    }
}

std::vector<DownedMateMarker> hud_collect_downed_mate_markers(const Canvas& canvas,
                                                              const View& view, const Game& game,
                                                              size_t marine) {
    std::vector<DownedMateMarker> markers;
    // `marine` is an index into the players, not an id; one out of range gives no markers.
    if (marine >= game.players.size()) return markers;
    const Player& own = game.players[marine];
    for (const Player& mate : game.players) {
        if (&mate == &own || !mate.alive || mate.bleed_out <= 0) continue;
        markers.push_back({
            .name = marine_name(game, mate.id),
            .distance = round_to<int>(length(ground(mate.pos) - ground(own.pos)) / 32),
            .revive = mate.revive,
            .bleed_out = mate.bleed_out,
        });
        // The entry is filled in before the next push_back, which may move the markers in memory.
        marker_place(markers.back(), canvas, view.camera, mate);
    }
    return markers;
}

void hud_draw_downed_mate_markers(Canvas& canvas, std::span<const DownedMateMarker> markers,
                                  float clock) {
    for (const DownedMateMarker& marker : markers) {
        const MarkerBrush brush{canvas, truncate_to<int>(marker.x), truncate_to<int>(marker.y),
                                hud_layout(canvas).scale};
        draw_cross(brush, clock);
        draw_ring(brush, marker.revive);
        // The angle is set only for markers at the edge. The texts come last, so that they lie
        // over the dots.
        if (!marker.on_screen) draw_arrow(brush, marker.angle);
        draw_marker_texts(canvas, marker);
    }
}
