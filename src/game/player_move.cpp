#include <algorithm>
#include <cmath>
#include <optional>

#include "base/trig.h"
#include "enemies/brain.h"
#include "game/game.h"
#include "game/player.h"
#include "game/player_move.h"
#include "levels/world.h"

// Units, seconds and units a second, unless a name says otherwise.

namespace {

constexpr float FRICTION = 6;      // shares a second
constexpr float GROUND_GRIP = 12;  // top speeds gained a second
constexpr float AIR_GRIP = 1.1f;
constexpr float HOVER_GRIP = 2.75f;
constexpr float JUMP_SPEED = 272;
constexpr float JUMP_BUFFER = 0.15f;  // a jump pressed so early before the landing still counts
constexpr float HOVER_TIME = 1.1f;    // after a jump pad
constexpr float HOVER_SPEED = 6;      // upwards
constexpr float PROP_STEP = 24.5f;    // the highest prop that a marine steps onto
constexpr float STORM_WIND = 62;
constexpr float STEP_SPEED = 24;  // slower feet make no steps

void velocity_set(Player& marine, Vec2 velocity) {
    marine.velocity.x = velocity.x;
    marine.velocity.z = velocity.z;
}

// Where the controls want to go, and how fast.
struct Wish {
    Vec2 direction{};
    float speed = 0;
};

Wish wish_of(float yaw, float forward, float strafe, float pace) {
    const Vec2 ahead = heading_direction(yaw);
    const Vec2 wanted = ahead * forward + Vec2{-ahead.z, ahead.x} * strafe;
    const float amount = length(wanted);
    if (amount <= 0.001f) return {};
    return {wanted * (1 / amount), std::min(amount, 1.0f) * RUN_SPEED * pace};
}

// Gains speed the wished way, never more than is wished.
void accelerate(Player& marine, const Wish& wish, float grip) {
    const float missing = wish.speed - dot(ground(marine.velocity), wish.direction);
    if (wish.speed <= 0 || missing <= 0) return;
    const float gain = std::min(grip * wish.speed * TICK, missing);
    velocity_set(marine, ground(marine.velocity) + wish.direction * gain);
}

void pull_end(Player& marine) {
    marine.pull.active = 0;
    velocity_set(marine, {});
}

// A rope that holds the marine drags it over level ground, until it would fall or get wet.
void pull_step(const Level& level, Player& marine) {
    MarinePull& pull = marine.pull;
    marine.jump_buffer = 0;
    pull.left -= TICK;
    if (pull.left <= 0) return pull_end(marine);
    const Vec2 here = ground(marine.pos);
    const Vec2 rope = pull.target - here;
    const float distance = length(rope);
    if (distance <= pull.stop) return velocity_set(marine, {});

    const Vec2 direction = rope * (1 / distance);
    const float speed = std::min(pull.speed, (distance - pull.stop) / TICK);
    const Vec2 ahead = here + direction * (speed * TICK + MARINE_RADIUS);
    const Cell cell = world_cell_at(ahead);
    const float drop = level_floor_at(level, here) - world_floor_at(level, cell);
    if (world_cell_is_wet(level, cell) || drop > STEP_HEIGHT) return pull_end(marine);
    velocity_set(marine, direction * speed);
}

void run_step(Player& marine, const Wish& wish) {
    if (length(ground(marine.velocity)) > 0.001f)
        velocity_set(marine, ground(marine.velocity) * (1 - FRICTION * TICK));
    accelerate(marine, wish, GROUND_GRIP);
    if (marine.jump_buffer <= 0) return;
    marine.velocity.y = JUMP_SPEED;
    marine.on_ground = false;
    marine.jump_buffer = 0;
}

void drift_step(Player& marine, const Wish& wish) {
    accelerate(marine, wish, AIR_GRIP);
    marine.jump_buffer = std::max(marine.jump_buffer - TICK, 0.0f);
}

// The floor, or a prop low enough to stand on.
float ground_height(const Level& level, const Player& marine) {
    float height = level_floor_at(level, ground(marine.pos));
    const float reachable = marine.pos.y - EYE_HEIGHT + PROP_STEP;
    for (const Prop& prop : level.props) {
        if (!prop.standing || prop.radius <= 0) continue;
        const float reach = 0.8f * prop.radius + MARINE_RADIUS;
        if (length(ground(marine.pos) - prop.pos) >= reach) continue;
        const float top = level_floor_at(level, prop.pos) + prop.height;
        if (top > height && top <= reachable) height = top;
    }
    return height;
}

void rise_and_fall(Player& marine, const Wish& wish, bool jump) {
    const bool hovers =
        jump && !marine.on_ground && marine.hover_left > 0 && marine.velocity.y < 90;
    if (hovers) {
        marine.hover_left = std::max(marine.hover_left - TICK, 0.0f);
        marine.velocity.y += (HOVER_SPEED - marine.velocity.y) * 0.15f;
        accelerate(marine, wish, HOVER_GRIP);
    } else {
        marine.velocity.y -= MARINE_GRAVITY * TICK;
    }
    marine.pos.y += marine.velocity.y * TICK;
}

void jump_pad_launch(Player& marine, const Pad& pad) {
    marine.velocity.y = std::sqrt(std::max(pad.power, 8.0f) * 2 * MARINE_GRAVITY);
    marine.on_ground = false;
    marine.jump_buffer = 0;
    marine.hover_left = HOVER_TIME;
}

void land(const Level& level, Player& marine, float floor) {
    marine.on_ground = floor + EYE_HEIGHT >= marine.pos.y;
    if (!marine.on_ground) return;
    marine.pos.y = floor + EYE_HEIGHT;
    marine.velocity.y = 0;
    marine.hover_left = 0;
    const auto carries = [&](const Pad& pad) {
        return length(ground(marine.pos - pad.pos)) < 30 && std::abs(pad.pos.y - floor) < 6;
    };
    const auto pad = std::ranges::find_if(level.pads, carries);
    if (pad != level.pads.end()) jump_pad_launch(marine, *pad);
}

void stay_below_ceiling(const Level& level, Player& marine) {
    const float ceiling = world_ceiling_at(level, world_cell_at(ground(marine.pos)));
    if (marine.pos.y <= ceiling) return;
    marine.pos.y = ceiling;
    marine.velocity.y = std::min(marine.velocity.y, 0.0f);
}

bool all_cells_open(const Level& level, Vec2 from, Vec2 way, float distance) {
    for (float far = 0; far <= distance; far += 16)
        if (!world_cell_is_open(level, world_cell_at(from + way * far))) return false;
    return true;
}

bool is_by_wreck(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    if (!world_has_cell(level, cell) || level.obstacle_cells.empty()) return false;
    return !level.obstacle_cells[world_index(level, cell)].empty();
}

// Whether a marine stands there, and gets away: between the parts of a wreck there are holes that
// only a fall leads into.
bool stands_free(const Level& level, Vec2 at, float feet, bool through_doors) {
    constexpr float FREE_WAY = 40;
    const auto fits = [&](Vec2 spot) {
        return world_circle_fits(level, spot, MARINE_RADIUS, feet, through_doors);
    };
    if (!fits(at)) return false;
    if (!is_by_wreck(level, at)) return true;
    for (int i = 0; i < 16; ++i) {
        const Vec2 way = heading_direction(float(i) * TAU / 16);
        float far = 8;
        while (far <= FREE_WAY && fits(at + way * far)) far += 8;
        if (far > FREE_WAY) return true;
    }
    return false;
}

// Whoever falls into the middle of a wreck is pushed out of it, but never through a wall.
Vec2 way_out_of_wreck(const Level& level, const Player& marine) {
    constexpr float PUSH = 5, NEAR = 24, LARGEST = 160;
    const Vec2 at = ground(marine.pos);
    for (float distance = 2; distance <= LARGEST; distance += distance < NEAR ? 2 : 8) {
        for (int i = 0; i < 16; ++i) {
            const Vec2 way = heading_direction(float(i) * TAU / 16);
            if (all_cells_open(level, at, way, distance) &&
                stands_free(level, at + way * distance, marine.pos.y - EYE_HEIGHT,
                            marine.door_pass))
                return at + way * std::min(distance, PUSH);
        }
    }
    return at;
}

void leave_walls(const Level& level, Player& marine) {
    if (!marine.on_ground) return;  // who jumps may touch a roof with the head
    const Vec2 at = ground(marine.pos);
    const float feet = marine.pos.y - EYE_HEIGHT;
    if (stands_free(level, at, feet, marine.door_pass)) return;
    std::optional<Vec2> spot;
    if (!is_by_wreck(level, at))
        spot = find_free_spot_around(level, at, MARINE_RADIUS, feet, marine.door_pass);
    marine.pos = at_height(spot ? *spot : way_out_of_wreck(level, marine), marine.pos.y);
}

Vec2 wind_at(const Level& level, const Player& marine) {
    const float exposure = world_storm_exposure_at(level, ground(marine.pos)).exposure;
    if (exposure == 0) return {};
    return heading_direction(level.storm->heading) * (exposure * STORM_WIND);
}

bool has_room_at(const Level& level, const Player& marine, Vec2 at) {
    const float feet = marine.pos.y - EYE_HEIGHT;
    return world_circle_fits(level, at, MARINE_RADIUS, feet, marine.door_pass);
}

// Is there a pool ahead, or on the side to which the marine gives way? It is carried on a little
// when it comes free.
bool leads_into_pool(const Level& level, Vec2 at, Vec2 ahead, Vec2 way) {
    constexpr float REACH = 128, MARGIN = 56;
    Vec2 aside{-ahead.z, ahead.x};
    if (dot(aside, way) < 0) aside = aside * -1;
    for (float far = 0; far <= REACH; far += 16)
        for (const float off : {0.0f, MARGIN})
            if (world_cell_is_wet(level, world_cell_at(at + ahead * far + aside * off)))
                return true;
    return false;
}

// The side on which the marine passes a body: the nearer one. Who meets the middle takes the other
// if that one alone is open.
Vec2 side_to_pass(const Level& level, const Player& marine, Vec2 body, Vec2 ahead) {
    constexpr float MIDDLE = 10, GAP = 1;
    const Vec2 at = ground(marine.pos);
    const Vec2 right{-ahead.z, ahead.x};
    const float off = dot(at - body, right);
    const Vec2 nearer = off < 0 ? right * -1 : right;
    const auto is_open = [&](Vec2 side) {
        return has_room_at(level, marine, body + side * (length(at - body) + GAP)) &&
               !leads_into_pool(level, body, ahead, side);
    };
    const bool turns = std::abs(off) < MIDDLE && !is_open(nearer) && is_open(nearer * -1);
    return turns ? nearer * -1 : nearer;
}

// Along the sides of the props and the machinery in the way. Between two of them the marine stands
// still.
Vec2 way_round_bodies(const Level& level, const Player& marine, Vec2 way, Vec2 ahead) {
    constexpr float SLOWEST = 1;  // nobody hangs before the very middle
    constexpr float BACK = 30;    // toward the farther side
    const Vec2 at = ground(marine.pos);
    const float feet = marine.pos.y - EYE_HEIGHT;
    for (int i = 0; i < 3; ++i) {
        const auto body = world_round_body_at(level, at + way * TICK, MARINE_RADIUS, feet);
        if (!body) return way;
        const Vec2 outside = way_to(*body, at);
        const Vec2 side = side_to_pass(level, marine, *body, ahead);
        Vec2 aside{-outside.z, outside.x};
        if (dot(aside, side) < 0) aside = aside * -1;
        way = aside * std::max(dot(way, aside), dot(outside, side) < 0 ? BACK : SLOWEST);
    }
    return {};
}

// Props and machinery are round: at an angle both axes end there. In the air they still stop
// marines, who may want to land on top, and before a pool too, so that nobody slides in.
bool walk_round(const Level& level, Player& marine, const Wish& wish, Vec2 wind) {
    if (wish.speed <= 0 || !marine.on_ground || marine.pull.active) return false;
    const Vec2 at = ground(marine.pos);
    const Vec2 way =
        way_round_bodies(level, marine, wind + ground(marine.velocity), wish.direction);
    if (!has_room_at(level, marine, at + way * TICK)) return false;
    if (leads_into_pool(level, at, wish.direction, way)) return false;
    marine.pos = at_height(at + way * TICK, marine.pos.y);
    const Vec2 course = way_to({}, way);
    velocity_set(marine, way - course * dot(wind, course));  // the wind comes again
    return true;
}

// One axis after the other, so that walls let marines slide along them.
void walk_along_axes(const Level& level, Player& marine, Vec2 wind) {
    const float x = marine.pos.x + (wind.x + marine.velocity.x) * TICK;
    const bool x_free = has_room_at(level, marine, {x, marine.pos.z});
    if (x_free) marine.pos.x = x;
    const float z = marine.pos.z + (wind.z + marine.velocity.z) * TICK;
    const bool z_free = has_room_at(level, marine, {marine.pos.x, z});
    if (z_free) marine.pos.z = z;

    const bool stopped = (!x_free && marine.velocity.x != 0) || (!z_free && marine.velocity.z != 0);
    if (!x_free) marine.velocity.x = 0;
    if (!z_free) marine.velocity.z = 0;
    if (stopped && marine.pull.active) pull_end(marine);
}

void walk(const Level& level, Player& marine, const Wish& wish) {
    const Vec2 wind = wind_at(level, marine);
    const Vec2 ahead = ground(marine.pos) + (wind + ground(marine.velocity)) * TICK;
    if (has_room_at(level, marine, ahead)) {
        marine.pos = at_height(ahead, marine.pos.y);
    } else if (!walk_round(level, marine, wish, wind)) {
        walk_along_axes(level, marine, wind);
    }
}

bool sinks_in(Liquid liquid, float eye) {
    switch (liquid.kind) {
        case LiquidKind::chasm:
            return liquid.surface + 2 > eye - EYE_HEIGHT;
        case LiquidKind::acid:
        case LiquidKind::melt:
            return liquid.surface + 6 > eye;
        case LiquidKind::abyss:
            return liquid.surface > eye;
        case LiquidKind::none:
            break;
    }
    return false;
}

void meet_liquids(const Game& game, Player& marine) {
    const Level& level = game.level;
    const Liquid liquid = world_liquid_at(level, ground(marine.pos));
    if (liquid.kind == LiquidKind::none && marine.on_ground) {
        marine.safe.x = marine.pos.x;
        marine.safe.z = marine.pos.z;
    }
    if (!sinks_in(liquid, marine.pos.y)) return;
    if (!marine.no_harm && !game.ending) {
        marine.health = 0;
        marine.alive = false;
        return;
    }
    marine.pos = at_height(marine.safe, marine.pos.y);
    marine.pos.y = level_floor_at(level, ground(marine.pos)) + EYE_HEIGHT;
    marine.velocity.y = 0;
    velocity_set(marine, {});
}

// A press counts for a while, so that it may come a little before the landing.
void note_jump(Player& marine, bool jump) {
    if (jump && !marine.jump_held) marine.jump_buffer = JUMP_BUFFER;
    marine.jump_held = jump;
}

}  // namespace

void marine_footsteps(Player& marine) {
    const float speed = length(ground(marine.velocity));
    if (speed > STEP_SPEED && marine.on_ground) marine.step_phase += (speed * 0.025f + 6) * TICK;
}

void player_move(Game& game, Player& marine, float forward, float strafe, bool jump) {
    const Level& level = game.level;
    const bool downed = marine_is_downed(marine);
    note_jump(marine, jump && !downed);
    if (!marine.alive) {
        marine.jump_buffer = 0;
        return;
    }
    if (marine.state != IN_PLAY) {
        velocity_set(marine, {});
        marine.jump_buffer = 0;
    }
    const bool acts = marine.state == IN_PLAY && !downed;
    const Wish wish = acts ? wish_of(marine.yaw, forward, strafe, game.pace) : Wish{};

    if (marine.pull.active) {
        pull_step(level, marine);
    } else if (marine.on_ground) {
        run_step(marine, wish);
    } else {
        drift_step(marine, wish);
    }
    const float floor = ground_height(level, marine);
    rise_and_fall(marine, wish, marine.jump_held);
    land(level, marine, floor);
    stay_below_ceiling(level, marine);
    leave_walls(level, marine);
    walk(level, marine, wish);
    marine_footsteps(marine);
    meet_liquids(game, marine);
}
