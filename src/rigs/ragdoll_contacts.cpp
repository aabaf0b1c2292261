#include <algorithm>
#include <cmath>
#include <optional>

#include "levels/world.h"
#include "rigs/ragdoll_solve.h"

namespace {

constexpr float STEP = 14;  // a floor that much above a point is a wall to it
constexpr float LONGEST_PUSH = 1.2f;
constexpr float GRIP = 0.75f;  // of floors and walls

// Where a point has to go to be in the open again.
struct Contact {
    Vec3 normal{};
    float depth = 0;
};

bool is_free(const Level& level, Cell cell, float y) {
    return world_cell_is_free(level, cell) && world_floor_at(level, cell) <= y + STEP;
}

// Out of a wall by the nearest side that leads into the open; none deep within rock.
std::optional<Contact> wall_contact(const Level& level, Cell cell, Vec3 point) {
    const float x = point.x - float(cell.x) * CELL_SIZE, z = point.z - float(cell.z) * CELL_SIZE;
    struct Side {
        Cell way;
        float distance;
    };
    std::optional<Contact> nearest;
    for (const auto& [way, distance] : {
             Side{{-1, 0}, x            },
             Side{{1, 0},  CELL_SIZE - x},
             Side{{0, -1}, z            },
             Side{{0, 1},  CELL_SIZE - z}
    }) {
        if (nearest && distance >= nearest->depth) continue;
        if (is_free(level, {cell.x + way.x, cell.z + way.z}, point.y))
            nearest = {
                {float(way.x), 0, float(way.z)},
                distance
            };
    }
    return nearest;
}

std::optional<Contact> contact_at(const Level& level, Vec3 point) {
    const Cell cell = world_cell_at(ground(point));
    const float floor = world_floor_at(level, cell);
    if (floor > point.y + STEP || !world_cell_is_free(level, cell))
        return wall_contact(level, cell, point);
    if (point.y < floor)
        return Contact{
            {0, 1, 0},
            floor - point.y
        };
    const float ceiling = world_ceiling_at(level, cell);
    if (point.y > ceiling)
        return Contact{
            {0, -1, 0},
            point.y - ceiling
        };
    return {};
}

bool lies_within(const Clearing& clearing, const RagdollBody& body) {
    const Vec3 way = body.position - clearing.centre;
    return std::abs(way.x) <= clearing.slack && std::abs(way.z) <= clearing.slack;
}

// Looks at all cells that the body reaches, and a little farther, so that it serves for a while.
Clearing clearing_round(const Level& level, const RagdollBody& body) {
    constexpr float SLACK = 8;
    const float reach = body.probe_reach + SLACK + 1;  // and 1 for rounding
    Clearing out{.centre = body.position, .slack = SLACK};
    const Cell first = world_cell_at({body.position.x - reach, body.position.z - reach});
    const Cell last = world_cell_at({body.position.x + reach, body.position.z + reach});
    for (int z = first.z; z <= last.z; ++z)
        for (int x = first.x; x <= last.x; ++x) {
            if (!world_cell_is_free(level, {x, z})) return {.centre = out.centre, .slack = SLACK};
            out.floor = std::max(out.floor, world_floor_at(level, {x, z}));
            out.ceiling = std::min(out.ceiling, world_ceiling_at(level, {x, z}));
        }
    out.is_open = true;
    return out;
}

// How far the point has come in this substep.
Lanes way_of(const RagdollBody& body, Vec3 point) {
    const Lanes place = lanes_of(point);
    return lanes_of(body.position) + turned(lanes_of(body.orientation), place) -
           (lanes_of(body.substep_position) + turned(lanes_of(body.substep_orientation), place));
}

// Moves the body's start along with a push that shall give it no speed.
void start_push(RagdollBody& body, Lanes offset, Lanes push) {
    body.substep_position += vec3_of(push * body.inverse_mass);
    body.substep_orientation =
        rotate_by_vector(body.substep_orientation, twist_response(body, cross(offset, push)));
}

// Takes back what the point has slid along the surface, as far as its grip goes.
void slide_stop(RagdollBody& body, Vec3 point, Lanes normal, float push) {
    const Lanes way = way_of(body, point);
    const Lanes slide = way - normal * dot(way, normal);
    const float distance = length(slide);
    if (distance <= 1e-5f) return;
    const Lanes offset = offset_of(body, point), direction = slide * (1 / distance);
    const float stop = distance / std::max(push_response(body, offset, direction), 1e-9f);
    correct_at_point(body, offset, direction * -std::min(stop, GRIP * push));
}

// Only heavy bodies are heard, and not all their bounces.
void impact_note(Ragdoll& ragdoll, const RagdollBody& body, Vec3 point, float speed) {
    constexpr float HARD = 130;
    if (speed <= HARD || ragdoll.impact_cooldown > 0 || body.inverse_mass >= 0.8f) return;
    ragdoll.impact_flag = 1;
    ragdoll.impact_point = body.position + body.orientation * point;
    ragdoll.impact_strength = std::min((speed - 80) / 320, 1.0f);
    ragdoll.impact_cooldown = 0.22f;
}

// Whether it had to be pushed.
bool probe_point_push_out(Ragdoll& ragdoll, const Level& level, RagdollBody& body, Vec3 point) {
    const Lanes offset = offset_of(body, point);
    const auto contact = contact_at(level, body.position + vec3_of(offset));
    if (!contact) return false;
    const Lanes normal = lanes_of(contact->normal);
    const float depth = contact->depth;
    const float speed = -dot(normal, lanes_of(body.velocity) + cross(lanes_of(body.spin), offset));

    const float out = std::min(depth, LONGEST_PUSH);
    const float came_in = -dot(normal, way_of(body, point));
    const float push = 1 / std::max(push_response(body, offset, normal), 1e-9f);
    correct_at_point(body, offset, normal * (push * out));
    // What was in the ground before, at the edge of a step or over a lift, is not flung out of it.
    const float was_in = out - std::max(came_in, 0.0f);
    if (was_in > 0) start_push(body, offset, normal * (push * was_in));
    slide_stop(body, point, normal, push * out);
    impact_note(ragdoll, body, point, speed);
    return true;
}

// The heights over the body's centre, as it lies now, between which its points touch nothing.
struct FreeHeights {
    Vec3 up{};  // as the body sees it
    float lowest = INFINITY;
    float highest = -INFINITY;
};
FreeHeights free_heights(const Level& level, RagdollBody& body) {
    constexpr float ROUNDING = 0.05f;  // more than its up vector can be wrong
    if (!lies_within(body.clearing, body)) body.clearing = clearing_round(level, body);
    if (!body.clearing.is_open) return {};
    return {
        inverse(body.orientation) * Vec3{0, 1, 0},
          body.clearing.floor - body.position.y + ROUNDING,
        body.clearing.ceiling - body.position.y - ROUNDING
    };
}

}  // namespace

// Millions of points a second, of which hardly any touches something: a single product tells.
void solve_probe_points(Ragdoll& ragdoll, const Level& level, RagdollBody& body) {
    FreeHeights free = free_heights(level, body);
    for (const Vec3& point : body.probe_points) {
        const float height = dot(free.up, point);
        if (height >= free.lowest && height <= free.highest) continue;
        if (probe_point_push_out(ragdoll, level, body, point)) free = free_heights(level, body);
    }
}
