/*
 * Draws what lies on top of the ground: the route, things, machines, hits, the goal and the
 * marines. map_marks_draw sets the order, and later marks cover earlier ones, so the own marine
 * comes last. Level positions turn into pixels through map_pixel; for hits, the goal, mates and,
 * on the radar, bosses, edge_of adds or substitutes an arrow at the border when they lie outside.
 * Sizes are layout units times the scale, and blinking and fading follow the sheet's clock. The
 * symbols shared with the legend stand at the end.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/fog.h"
#include "hud/hud.h"
#include "hud/map_sheet.h"
#include "levels/world.h"

namespace {

// --- Where marks go

ShapePlace place_at(const MapSheet& sheet, Vec2 pixel) {
    return {sheet.canvas, sheet.clip, pixel};
}

Vec2 own_pixel(const MapSheet& sheet) {
    // Arrows at the edge point away from here; without a marine that is the middle of the view.
    if (sheet.marine) return map_pixel(sheet, ground(sheet.marine->pos));
    return {float(sheet.clip.x0 + sheet.clip.x1) / 2, float(sheet.clip.y0 + sheet.clip.y1) / 2};
}

// For what lies beyond the map, or at its very edge: where its arrow stands.
std::optional<MapEdgePoint> edge_of(const MapSheet& sheet, Vec2 pixel) {
    // The border leaves room for the arrow, and a mark this close to the edge counts as outside.
    // At scale 2 it is 8 pixels.
    const int border = 4 * sheet.scale;
    const ClipRect inner{sheet.clip.x0 + border, sheet.clip.y0 + border, sheet.clip.x1 - border,
                         sheet.clip.y1 - border};
    return map_edge_point(inner, own_pixel(sheet), pixel);
}

bool is_seen(const MapSheet& sheet, Vec2 pos) {
    // Goes by the known cells, so a thing behind a secret door stays off the map until the door is
    // unlocked or the map is revealed.
    return map_cell_known(sheet, world_cell_at(pos));
}

// --- The way to the goal: dots that march toward the marine

void route_draw(const MapSheet& sheet) {
    const auto& route = sheet.radar.route;
    const auto s = float(sheet.scale);
    const float spacing = std::max(4 * s, 0.9f * sheet.cell);
    // The distance from the start of the current leg to the next dot. It shrinks as the clock
    // runs, which moves the dots back along the route. It starts at least one spacing below 0, so
    // no dot is missing at the beginning; those still below 0 are skipped.
    float next = std::fmod(-2.2f * sheet.clock * spacing, spacing) - spacing;
    int dots = 0;
    for (size_t i = 1; i < route.size(); ++i) {
        const Vec2 from = map_pixel(sheet, cell_centre({route[i - 1].x, route[i - 1].z}));
        const Vec2 to = map_pixel(sheet, cell_centre({route[i].x, route[i].z}));
        // Judged by the cell at the end of the leg.
        const bool is_known =
            sheet.reveal || fog_cell_explored(sheet.game.fog, route[i].x, route[i].z);
        const float way = length(to - from);
        for (; next < way; next += spacing) {
            // Legs not shown still use up their dots, which keeps the spacing right beyond them.
            // On a leg of length 0 the loop ends here too, before the division by its length.
            if (next < 0 || !is_known) continue;
            // Fades from 0.75 to 0.35 over the first 40 dots drawn, then stays there.
            const float opacity = 0.75f - 0.4f * std::min(float(dots++) / 40, 1.0f);
            canvas_draw_disc(place_at(sheet, mix(from, to, next / way)), 0.55f * s + 0.3f,
                             GOAL_COLOUR, opacity);
        }
        // Carries the rest over the corner: with a spacing of 8 and a leg of 20, dots at 3, 11 and
        // 19 leave the next one 7 into the following leg.
        next -= way;
    }
}

// --- Things that lie there

// A small radar shows only what one looks for.
bool has_room_for(const MapSheet& sheet, PickupKind kind) {
    // At zoom 1 and 2 the radar leaves out medkits, armour and ammunition; the large map shows
    // them even at 2.
    return sheet.full || sheet.zoom > 2 || kind == PickupKind::fuse || kind == PickupKind::map;
}

// The first locked door of the gate decides.
bool opens_a_gate(const Level& level, const PropLink& breaker) {
    // Checks the index first, and things_draw relies on that when it reads the prop. A relay
    // leaves the map once it has fallen or no door of its gate is locked.
    return breaker.prop < level.props.size() && level.props[breaker.prop].standing &&
           std::ranges::any_of(level.doors, [&](const Door& door) {
               return door.locked && door.gate == breaker.number;
           });
}

void things_draw(const MapSheet& sheet) {
    const Level& level = sheet.game.level;
    const auto s = float(sheet.scale);
    for (const Pickup& pickup : sheet.game.pickups)
        if (!pickup.taken && is_seen(sheet, pickup.pos) && has_room_for(sheet, pickup.kind))
            map_pickup_draw(sheet, place_at(sheet, map_pixel(sheet, pickup.pos)), pickup.kind);
    for (const Vault& vault : level.vaults) {
        const Vec2 pos = ground(vault.pos);
        if (!is_seen(sheet, pos)) continue;
        // An emptied vault stays on the map, but dull.
        const uint32_t colour = vault.state == VaultState::emptied ? 0x405868 : VAULT_COLOUR;
        canvas_draw_square(place_at(sheet, map_pixel(sheet, pos)), 1.6f * s, colour);
    }
    for (const PropLink& breaker : level.breakers) {
        if (!opens_a_gate(level, breaker)) continue;
        const Vec2 pos = level.props[breaker.prop].pos;
        if (is_seen(sheet, pos)) map_relay_draw(sheet, place_at(sheet, map_pixel(sheet, pos)));
    }
    if (level.exit && is_seen(sheet, ground(*level.exit)))
        map_portal_draw(sheet, place_at(sheet, map_pixel(sheet, ground(*level.exit))));
}

// --- Machines as they were last seen

void boss_draw(const MapSheet& sheet, const RadarContact& contact, float fade) {
    const auto s = float(sheet.scale);
    const float pulse = map_pulse(sheet, 4);
    const Vec2 pixel = map_pixel(sheet, contact.pos);
    const ShapePlace at = place_at(sheet, pixel);
    // The ring grows from 4.7 to 6.2 units while its opacity falls from 0.6 to 0.25.
    canvas_draw_ring(at, (1.5f * pulse + 4.7f) * s, 0.6f * s, BOSS_COLOUR,
                     ((1 - pulse) * 0.35f + 0.25f) * fade);
    canvas_draw_disc(at, 4 * s, 0x180608, 0.85f * fade);
    // The dark full circle goes first; the bright arc over it covers the share of health that is
    // left.
    canvas_draw_arc(at, 3.7f * s, 0.8f * s, 0x501418, fade, 1);
    canvas_draw_arc(at, 3.7f * s, 0.8f * s, BOSS_COLOUR, fade, contact.health);
    canvas_draw_boss_icon(at, 2.24f * s, fade);
    if (sheet.full) return;
    if (const auto edge = edge_of(sheet, pixel))
        canvas_draw_edge_arrow(place_at(sheet, edge->point), edge->angle, 3.4f * s, BOSS_COLOUR,
                               fade);
}

void contact_draw(const MapSheet& sheet, const RadarContact& contact) {
    const bool is_boss = contact.contact_class == ContactClass::boss;
    const float age = sheet.clock - contact.seen;
    // Full for the first 0.25 after it was last seen, then down to 0 at an age of 3, or 8 for a
    // boss. A common machine at 1.625 is at one half.
    const float fade = clamp(1 - (age - 0.25f) / (is_boss ? 7.75f : 2.75f), 0, 1);
    if (is_boss) return boss_draw(sheet, contact, fade);
    const auto s = float(sheet.scale);
    const bool is_strong = contact.contact_class == ContactClass::strong;
    const float size = (is_strong ? 3.6f : 2.6f) * s;
    const ShapePlace at = place_at(sheet, map_pixel(sheet, contact.pos));
    // The dark arrow has to come first, as a backing for the coloured one.
    canvas_draw_arrow(at, contact.facing, size, 0x100404, 0.9f * fade, 0.8f * s);
    canvas_draw_arrow(at, contact.facing, size, is_strong ? 0xFF7A40 : MACHINE_COLOUR, fade);
}

void hit_draw(const MapSheet& sheet, const HitMark& hit) {
    const auto s = float(sheet.scale);
    // The share of the mark's time that has passed. The ring widens from 2 to 9 units as it fades;
    // halfway it is at 5.5 and half as strong.
    const float age = clamp((sheet.clock - hit.time) / HIT_MARK_TIME, 0, 1);
    const Vec2 pixel = map_pixel(sheet, hit.pos);
    canvas_draw_ring(place_at(sheet, pixel), (7 * age + 2) * s, 0.9f * s, HIT_COLOUR, 1 - age);
    if (const auto edge = edge_of(sheet, pixel))
        canvas_draw_edge_arrow(place_at(sheet, edge->point), edge->angle, 2.6f * s, HIT_COLOUR,
                               1 - age);
}

// --- The goal

void goal_icon_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    // Needs a goal; map_marks_draw does not come this way without one.
    switch (sheet.goal->kind) {
        case MapGoalKind::fuse:
            return canvas_draw_diamond(at, 1.6f * s, GOAL_COLOUR);
        case MapGoalKind::blast_door:
            return canvas_draw_square(at, 1.4f * s, 0xFF5040);
        case MapGoalKind::warden:
        case MapGoalKind::boss:
            return canvas_draw_boss_icon(at, 1.6f * s);
        case MapGoalKind::valve:
            return canvas_draw_cross(at, 1.6f * s, 0x70E040);
        case MapGoalKind::energy_pylon:
            return canvas_draw_diamond(at, 1.6f * s, 0x60D0FF);
        case MapGoalKind::exit:
            return canvas_draw_disc(at, 1.4f * s, 0x60A0FF);
    }
}

// Beside the arrow, along the edge: the way there stays free, where machines may stand.
void distance_draw(const MapSheet& sheet, const MapEdgePoint& edge) {
    // The straight distance, not the length of the route, and it needs a marine. 320 units of the
    // level read as "10M".
    const float way = length(sheet.goal->pos - ground(sheet.marine->pos));
    const std::string text = fmt::format("{}M", round_to<int>(way / 32));
    const int s = sheet.scale;
    const int width = text_width(text, 1);
    const ClipRect& clip = sheet.clip;
    const float right = edge.point.x - float(clip.x0 + clip.x1) / 2;
    const float down = edge.point.z - float(clip.y0 + clip.y1) / 2;
    // Tells which edge the arrow stands on: the left or right one if it is farther from the middle
    // across than down.
    const bool is_at_side = std::abs(right) > std::abs(down);
    const int across = is_at_side ? 0 : s * (6 + width / 2), along = is_at_side ? 9 * s : 0;
    // Moves the text along the edge toward the middle: on the right edge, below the middle, it
    // goes 9 units up. Along the top or bottom it has to clear half its own width as well.
    const int middle = int(edge.point.x) + (right > 0 ? -across : across);
    int line = int(edge.point.z) + (down > 0 ? -along : along);
    const Vec2 own = own_pixel(sheet) - Vec2{float(middle), float(line)};
    // If the text would cover the own marine, it goes 9 units above or below him instead, on the
    // side toward the middle.
    if (std::abs(own.x) < float(s * (width / 2 + 5)) && std::abs(own.z) < float(8 * s)) {
        const bool is_low = own_pixel(sheet).z > float(clip.y0 + clip.y1) / 2;
        line = int(own_pixel(sheet).z) + (is_low ? -9 : 9) * s;
    }
    // Clamped in pixels so that the text stays inside the clip, then turned back into layout units
    // for drawing.
    const int x = clamp(middle - s * width / 2, clip.x0 + s, clip.x1 - (width + 1) * s) / s;
    const int highest = clip.y0 + (sheet.full ? 1 : 5) * s;  // below the N of the radar
    const int y = clamp(line - 2 * s, highest, clip.y1 - 6 * s) / s;
    canvas_draw_text(sheet.canvas, x + 1, y, text, 0x040404, 1);
    canvas_draw_text(sheet.canvas, x, y, text, GOAL_COLOUR, 1);
}

void goal_draw(const MapSheet& sheet) {
    const auto s = float(sheet.scale);
    // The goal is shown whether or not its cell has been explored.
    const Vec2 pixel = map_pixel(sheet, sheet.goal->pos);
    if (const auto edge = edge_of(sheet, pixel)) {
        canvas_draw_edge_arrow(place_at(sheet, edge->point), edge->angle,
                               (map_pulse(sheet, 6) * 0.8f + 3.6f) * s, GOAL_COLOUR);
        if (sheet.marine) distance_draw(sheet, *edge);
        return;
    }
    const ShapePlace at = place_at(sheet, pixel);
    // Runs from 0 to 1 and starts over: the outer ring widens from 3 to 11 units and fades out,
    // again and again.
    const float wave = fraction(0.9f * sheet.clock);
    canvas_draw_ring(at, (8 * wave + 3) * s, 0.8f * s, GOAL_COLOUR, (1 - wave) * 0.7f);
    canvas_draw_ring(at, (map_pulse(sheet, 5) * 0.8f + 3) * s, 0.9f * s, GOAL_COLOUR);
    goal_icon_draw(sheet, at);
}

// --- Marines

void mate_name_draw(const MapSheet& sheet, const Player& mate, Vec2 pixel, uint32_t colour) {
    const auto& roster = sheet.game.crew.roster;
    const auto entry = std::ranges::find(roster, mate.id, &RosterEntry::id);
    // A mate without a roster entry is drawn without a name.
    if (entry == roster.end()) return;
    const std::string name = entry->name.substr(0, 12);
    // Back to layout units, a little right of the mark so that the name does not cover it.
    const int x = int(pixel.x) / sheet.scale + 4;
    const int y = int(pixel.z) / sheet.scale - 2;
    canvas_draw_text(sheet.canvas, x + 1, y + 1, name, 0x040404, 1);
    canvas_draw_text(sheet.canvas, x, y, name, colour, 1);
}

void fallen_mate_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    const float wave = fraction(1.2f * sheet.clock);
    canvas_draw_ring(at, (7 * wave + 2) * s, 0.8f * s, DOWN_COLOUR, 1 - wave);
    canvas_draw_disc(at, 2.4f * s, 0x200808, 0.9f);
    // Switches between two colours instead of fading, so that it flashes.
    canvas_draw_cross(at, 1.8f * s, map_pulse(sheet, 8) > 0.5f ? 0xFFF0E0 : DOWN_COLOUR);
}

void standing_mate_draw(const MapSheet& sheet, const ShapePlace& at, float yaw, uint32_t colour) {
    const auto s = float(sheet.scale);
    canvas_draw_disc(at, 3.4f * s, 0x040806, 0.7f);
    canvas_draw_ring(at, 3.4f * s, 0.7f * s, 0xE8F0F0, 0.9f);
    canvas_draw_arrow(at, yaw, 3.6f * s, colour);
}

void mate_draw(const MapSheet& sheet, const Player& mate) {
    // A living mate who is still on the way down has no place on the map yet. A dead one is drawn
    // regardless.
    if (mate.alive && marine_arrives(mate) && marine_since_landing(mate) < 0) return;
    const auto s = float(sheet.scale);
    const bool stands = mate.alive && !marine_is_downed(mate);
    // The colours repeat after four: id 5 has the colour of id 1.
    const uint32_t colour = stands ? MARINE_COLOURS[mate.id & 3] : DOWN_COLOUR;
    const Vec2 pixel = map_pixel(sheet, ground(mate.pos));
    if (const auto edge = edge_of(sheet, pixel)) {
        // A fallen mate's arrow blinks between 0.6 and 1; a standing one's is steady.
        const float opacity = stands ? 0.95f : 0.4f * map_pulse(sheet, 8) + 0.6f;
        return canvas_draw_edge_arrow(place_at(sheet, edge->point), edge->angle,
                                      (stands ? 3 : 3.2f) * s, colour, opacity);
    }
    const ShapePlace at = place_at(sheet, pixel);
    if (stands)
        standing_mate_draw(sheet, at, mate.yaw, colour);
    else
        fallen_mate_draw(sheet, at);
    if (sheet.full) mate_name_draw(sheet, mate, pixel, colour);
}

void own_marine_draw(const MapSheet& sheet) {
    const auto s = float(sheet.scale);
    const ShapePlace at = place_at(sheet, own_pixel(sheet));
    // A dead marine has no direction to show, so the cone and the arrow are left out.
    if (!sheet.marine->alive) return canvas_draw_cross(at, 2 * s, 0x707070);
    const float yaw = sheet.marine->yaw;
    // The cone of view goes under the arrow.
    canvas_draw_cone(at, yaw, 0.6f, 16 * s, OWN_COLOUR, 0.32f);
    canvas_draw_arrow(at, yaw, 4.2f * s, 0x020802, 0.95f, s);
    canvas_draw_arrow(at, yaw, 4.2f * s, OWN_COLOUR);
}

}  // namespace

std::optional<MapEdgePoint> map_edge_point(const ClipRect& rect, Vec2 origin, Vec2 target) {
    const Vec2 low{float(rect.x0), float(rect.y0)};
    const Vec2 high{float(rect.x1), float(rect.y1)};
    // A target inside, or right on the border, needs no arrow.
    if (target.x >= low.x && target.x <= high.x && target.z >= low.z && target.z <= high.z)
        return {};
    static constexpr float FAR = std::numeric_limits<float>::max();
    // How many times the way fits until it meets the border on one axis. An axis with hardly any
    // movement gives FAR, so the other one decides, and there is no division by 0.
    const auto share = [](float way, float from, float lowest, float highest) {
        if (way > 0.0001f) return std::min((highest - from) / way, FAR);
        if (way < -0.0001f) return std::min((lowest - from) / way, FAR);
        return FAR;
    };
    const Vec2 way = target - origin;
    // The nearer border wins. In a square from 0 to 100, from 50, 50 to 250, 100, the shares are
    // 0.25 and 1, so the arrow stands at 100, 62.5.
    const float t =
        std::min(share(way.x, origin.x, low.x, high.x), share(way.z, origin.z, low.z, high.z));
    // The target is outside but in no clear direction: no arrow. Written with a negation so that a
    // NaN is turned down as well.
    if (!(t < FAR)) return {};
    // The origin can itself lie outside the rect, as a marine in the border strip does, and the
    // share may then be negative. The arrow then starts from the origin and is clamped onto the
    // rect.
    const Vec2 point = origin + way * std::max(t, 0.0f);
    return MapEdgePoint{
        {clamp(point.x, low.x, high.x), clamp(point.z, low.z, high.z)},
        arc_tangent(way.z, way.x)
    };
}

void map_pickup_draw(const MapSheet& sheet, const ShapePlace& at, PickupKind kind) {
    const auto s = float(sheet.scale);
    switch (kind) {
        case PickupKind::health:
            return canvas_draw_cross(at, 1.4f * s, 0x70D070, 0.95f);
        case PickupKind::armour:
            return canvas_draw_disc(at, 1.1f * s, 0x6090E0, 0.95f);
        case PickupKind::fuse:
            // A dark ground under the fuse, which sets off its pulsing diamond.
            canvas_draw_disc(at, 2.2f * s, 0x201808, 0.8f);
            return canvas_draw_diamond(at, (map_pulse(sheet, 6) * 0.6f + 1.6f) * s, GOAL_COLOUR);
        case PickupKind::map:
            return canvas_draw_square(at, (map_pulse(sheet, 5) * 0.5f + 1.6f) * s, MAP_COLOUR);
        case PickupKind::shells:
        case PickupKind::nails:
        case PickupKind::rockets:
        case PickupKind::cells:
        case PickupKind::slugs:
            return canvas_draw_square(at, 0.9f * s, 0xC89050);
    }
}

void map_relay_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    // The opacity swings between 0.6 and 1 while the size stays the same.
    canvas_draw_ring(at, 2 * s, 0.9f * s, 0xFF9A30, map_pulse(sheet, 5) * 0.4f + 0.6f);
}

void map_portal_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    canvas_draw_ring(at, 2.4f * s, s, 0x60A0FF, 0.9f);
    // After the ring, as its core; the core pulses and the ring does not.
    canvas_draw_disc(at, s, 0xC0E0FF, map_pulse(sheet, 3) * 0.4f + 0.6f);
}

void map_marks_draw(const MapSheet& sheet) {
    route_draw(sheet);
    things_draw(sheet);
    for (const RadarContact& contact : sheet.radar.contacts) contact_draw(sheet, contact);
    for (const HitMark& hit : sheet.radar.hits) hit_draw(sheet, hit);
    if (sheet.goal) goal_draw(sheet);
    for (const Player& mate : sheet.game.players)
        if (&mate != sheet.marine) mate_draw(sheet, mate);
    if (sheet.marine) own_marine_draw(sheet);
}
