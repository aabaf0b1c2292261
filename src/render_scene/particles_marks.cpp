/*
 * Leaves a lasting mark where an event struck. The point of the event is tried first against the
 * standing props, and then, along the event's direction, against the floors, ceilings and walls of
 * the level. The place that is found also carries its support, so a mark can be tied to a prop or
 * a door. A mark of the same kind close by is made young again; otherwise a new one joins the
 * particles in the state, and a scorch brings a hole with it.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "game/event_kinds.h"
#include "levels/world.h"
#include "render_scene/particles.h"
#include "scene/scene.h"

namespace {

// The hole has a life of its own, whatever the fade of the scorch around it.
constexpr float HOLE_LIFE = 9;

struct MarkPlace {
    Vec3 pos{};
    Vec3 normal{};
    FxSupport support{};
};

// --- On props ---

bool is_on_prop(const Level& level, const Prop& prop, Vec3 point) {
    // Distance is measured flat, with 5 units to spare sideways, 2 below and 4 above. A prop of
    // radius 20 and height 50 on floor 0 takes points less than 25 from its axis with y between -2
    // and 54.
    const float away = length(prop.pos - ground(point));
    const float floor = level_floor_at(level, prop.pos);
    return prop.standing && away < prop.radius + 5 && point.y > floor - 2 &&
           point.y < floor + prop.height + 4;
}

// The first prop in the level's order that takes the point wins, and the support keeps its index
// in level.props.
std::optional<MarkPlace> place_on_prop(const Level& level, Vec3 point) {
    for (size_t i = 0; i < level.props.size(); ++i) {
        const Prop& prop = level.props[i];
        if (!is_on_prop(level, prop, point)) continue;
        const Vec2 centre{prop.pos.x, prop.pos.z}, out = ground(point) - centre;
        // The lower limit keeps the division below finite for a point on the prop's axis.
        const float away = std::max(length(out), 0.01f);
        const Vec2 way = out * (1 / away);
        // Pulls the mark in to 0.92 of the radius but never pushes it outward: with radius 20, a
        // hit 23 from the centre moves to 18.4 and one at 10 stays.
        const Vec2 spot = centre + way * std::min(0.92f * prop.radius, away);
        return MarkPlace{
            .pos = at_height(spot, point.y),
            .normal = at_height(way, 0),
            .support = {.kind = FxSupport::prop, .index = i}
        };
    }
    return {};
}

// --- On floors, ceilings and walls ---

bool is_solid(const Level& level, Vec3 point) {
    return world_point_blocked(level, ground(point)) ||
           level_floor_at(level, ground(point)) >= point.y ||
           point.y >= world_ceiling_at(level, world_cell_at(ground(point)));
}

// From a wall's flat face out to its broken rock, which is displaced every 32 units along the wall.
Vec3 rough_shift(const Level& level, Vec3 point, Vec3 normal) {
    // A wall that faces along z runs along x, and the other way round.
    const bool along_x = std::abs(normal.x) < 0.5f;
    const float along = along_x ? point.x : point.z;
    // The point may lie a little off the wall, so the offset is read on the nearest grid line
    // instead.
    const float line = std::round((along_x ? point.z : point.x) / CELL_SIZE) * CELL_SIZE;
    const float before = std::floor(along / 32) * 32;
    const auto offset = [&](float at) {
        return world_rough_offset_at(level, {along_x ? at : line, point.y, along_x ? line : at});
    };
    // Blends the offsets of the two neighbouring steps: at 40 along the wall these are 32 and 64,
    // with a weight of 0.25 for the second.
    const Vec3 shift = mix(offset(before), offset(before + 32), (along - before) / 32);
    // Keeps just the part along the normal, so the mark moves straight out of the wall and not
    // sideways.
    return normal * (shift.x * normal.x + shift.z * normal.z);
}

FxSupport door_support(const Level& level, Vec3 point) {
    const Door* door = world_door_at(level, world_cell_at(ground(point)));
    if (!door) return {};
    // The index is counted from the start of level.doors, and the openness is that of the moment
    // of the hit.
    return {.kind = FxSupport::door,
            .index = size_t(door - level.doors.data()),
            .openness = door->openness};
}

std::optional<MarkPlace> place_on_surface(const Level& level, Vec3 point, Vec3 normal) {
    constexpr float STEP = 0.5f;
    const float main = std::max({std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)});
    // A slanting direction such as {0.7, 0.7, 0} is refused, and so is a zero one.
    if (main < 0.99f) return {};  // it hit something else
    for (int i = 0; i < 32; ++i) {
        // Walks into the surface by half units, at most 15.5 deep, until a point is solid; the
        // face is one step back. For a wall at x = 100 that looks to +x and a hit at 101.2, 99.7
        // is the first solid point and 100.2 the face.
        const Vec3 inside = point - normal * (STEP * float(i));
        if (!is_solid(level, inside)) continue;
        const Vec3 face = inside + normal * STEP;
        if (std::abs(normal.y) >= 0.5f) return MarkPlace{face, normal};
        // The door is looked up from the solid point, because the face already lies in the open
        // cell before it.
        return MarkPlace{face + rough_shift(level, face, normal), normal,
                         door_support(level, inside)};
    }
    return {};
}

// A mark of the same kind that is near enough to count as this one.
FxParticle* mark_near(FxState& state, FxKind kind, const MarkPlace& place, const EventLook& look) {
    // Near means within about 0.55 of the look's mark size, so 5.5 units for a size of 10. The
    // pointer given back holds only until the next particle is pushed.
    const auto is_same = [&](const FxParticle& mark) {
        const Vec3 away = mark.pos - place.pos;
        return mark.kind == kind && mark.colour == look.colour && mark.normal == place.normal &&
               dot(away, away) < 0.3f * look.mark_size * look.mark_size;
    };
    const auto found = std::ranges::find_if(state.particles, is_same);
    return found == state.particles.end() ? nullptr : &*found;
}

}  // namespace

void fx_mark(FxState& state, const Level& level, const GameEvent& event) {
    const EventLook& look = event_look(event.kind);
    if (look.mark_look == Stain::none) return;
    auto place = place_on_prop(level, event.pos);
    if (!place) place = place_on_surface(level, event.pos, event.dir);
    if (!place) return;

    const FxKind kind = look.mark_look == Stain::splash ? FxKind::puddle : FxKind::scorch;
    if (FxParticle* mark = mark_near(state, kind, *place, look)) {
        // A mark with a fade of 20 and an age of 12 goes back to 2, while one aged 1 stays as it
        // is. Returning here keeps repeated hits from piling up particles.
        mark->age = std::min(mark->age, 0.1f * look.mark_fade);
        return;
    }
    FxParticle mark{.kind = kind,
                    .support = place->support,
                    .pos = place->pos,
                    .size = event.gain * look.mark_size,
                    .colour = look.colour,
                    .life = look.mark_fade,
                    .normal = place->normal};
    state.particles.push_back(mark);
    if (kind != FxKind::scorch) return;
    // The scorch was copied into the list, so the same variable can now become the hole, with its
    // support, colour and normal unchanged.
    mark.kind = FxKind::hole;
    // Slightly deeper than the scorch, so that the two do not lie in one plane.
    mark.pos -= 0.05f * place->normal;
    mark.size = std::max(0.7f * mark.size, 1.6f);
    mark.life = HOLE_LIFE;
    state.particles.push_back(mark);
}
