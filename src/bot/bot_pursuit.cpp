/*
 * Carries a bot toward its goal when no fight has the upper hand. bot_pursue_goal starts from a
 * blank BotSteer, keeps or renews the goal, and then either acts on the spot or walks the route
 * and looks around. Goal, route, glance and progress live in BotState between calls, and their
 * timers advance by one TICK a call, so it should run at most once per game step. Movement, gaze,
 * threats and the check for being stuck follow in that order, each able to change what the earlier
 * ones wrote.
 */
#include "bot/bot_pursuit.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "bot/bot_candidates.h"
#include "bot/bot_goals.h"
#include "bot/bot_move.h"
#include "bot/bot_sight.h"
#include "bot/bot_threats.h"
#include "levels/world.h"

namespace {

// --- Where to

void choose_goal(BotState& bot, const Game& game, const Player& marine) {
    bot.replan_timer -= TICK;
    // A goal that has become invalid is replaced at once; a valid one is still weighed against
    // others every 1.5 seconds.
    if (bot.replan_timer > 0 && bot_goal_still_valid(bot, game, marine, bot.goal)) return;
    bot.replan_timer = 1.5f;
    // One search serves both the scoring of the goals and the route to the winner.
    const DistanceField field = bot_distance_field(bot.avoid_cells, game, ground(marine.pos));
    bot.goal = bot_choose_goal(bot, game, marine, field);
    bot.route.clear();
    if (bot.goal.kind != GoalKind::none) bot.route = bot_route_from_field(field, bot.goal.pos);
    constexpr int ISLAND = 40;  // cells
    const auto reached = std::ranges::count_if(field.dist, [](float d) { return d < INFINITY; });
    // Fewer than 40 reachable cells count as an island, which lets the marine leap across liquid
    // once it finds no goal.
    bot.stranded = reached < ISLAND;
}

// --- What to do there

// Standing to shoot is no delay.
void stand(BotState& bot, const Player& marine) {
    // Marks this place as fresh progress, or bot_unstick_step would later count the time spent
    // here as being stuck.
    bot.progress_pos = ground(marine.pos);
    bot.progress_time = 0;
}

void shoot_at(BotState& bot, const Player& marine, Vec3 point, float radius, float distance,
              BotSteer& steer) {
    // The cone follows the apparent size of the target: radius 20 at distance 200 gives about 0.09
    // radians. The added 0.02 keeps a far target from demanding a perfect aim.
    const float cone = arc_tangent(radius / std::max(distance, 1.0f)) * 0.7f + 0.02f;
    steer.aim = point;
    steer.fighting = true;
    steer.fire = bot_aims_at(marine, point, cone);
    stand(bot, marine);
}

bool shoots_valve(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    // For a valve the goal's index counts pools, and the pool names the prop; in shoots_prop the
    // index is the prop itself.
    const Prop& valve = game.level.props[game.level.pools[bot.goal.index].valve];
    const float distance = length(valve.pos - ground(marine.pos));
    const Vec3 point = at_height(valve.pos, level_floor_at(game.level, valve.pos) + 36);
    // False makes the marine walk on, until it is in range with a clear line.
    if (distance <= 110 || distance >= 560 || !world_line_clear(game.level, marine.pos, point))
        return false;
    shoot_at(bot, marine, point, valve.radius, distance, steer);
    return true;
}

bool shoots_prop(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    const Prop& prop = game.level.props[bot.goal.index];
    const Vec2 at = ground(marine.pos);
    const float floor = level_floor_at(game.level, prop.pos);
    const Vec3 point = at_height(prop.pos, floor + prop.height / 2);
    const bool is_switch = bot_is_switch(game.level, bot.goal.index);
    const float to_goal = length(bot.goal.pos - at), to_prop = length(prop.pos - at);
    // Ordinary props are judged by the distance to the goal's place, switches also by that to the
    // prop itself, which allows a shot from as far as 760.
    const bool is_near =
        (to_goal > 90 && to_goal < 420) || (is_switch && to_prop > 100 && to_prop < 760);
    if (!is_near || !bot_ray_reaches(game.level, marine.pos, point)) return false;
    shoot_at(bot, marine, point, prop.radius, is_switch ? to_prop : to_goal, steer);
    return true;
}

// Its doors open while somebody stands before them.
bool waits_at_vault(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    if (length(bot.goal.pos - ground(marine.pos)) >= 130) return false;
    // Any vault that is opening will do, as the goal doesn't say which one it is.
    const auto opening = std::ranges::find(game.level.vaults, VaultState::opening, &Vault::state);
    if (opening == game.level.vaults.end()) return false;
    steer.aim = raised(opening->pos, 50);
    stand(bot, marine);
    return true;
}

bool acts_in_place(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    // Comes before the gun check because waiting needs no weapon.
    if (bot.goal.kind == GoalKind::vault) return waits_at_vault(bot, game, marine, steer);
    if (!bot_has_gun(marine)) return false;
    if (bot.goal.kind == GoalKind::valve) return shoots_valve(bot, game, marine, steer);
    if (bot.goal.kind == GoalKind::prop) return shoots_prop(bot, game, marine, steer);
    return false;
}

Vec2 way_on(BotState& bot, const Game& game, const Player& marine) {
    const Vec2 at = ground(marine.pos);
    // bot_follow_route ends within about 20 units of the last cell's middle, so the rest is walked
    // straight to the goal.
    if (const auto way = bot_follow_route(bot, game, at)) return *way;
    const Vec2 rest = bot.goal.pos - at;
    const float distance = length(rest);
    // Slows down over the last 40 units: 20 away gives half speed, and within 6 it stops.
    return distance > 6 ? rest * (std::min(distance / 40, 1.0f) / distance) : Vec2{};
}

// --- Where to look

// The farthest of the next points of the way that it sees.
Vec2 look_target(const BotState& bot, const Game& game, const Player& marine) {
    const Vec2 at = ground(marine.pos);
    Vec2 target = bot.goal.pos;
    for (size_t i = 0; i < std::min<size_t>(bot.route.size(), 7); ++i) {
        const Vec2 point = bot.route[i];
        const Vec3 head = at_height(point, level_floor_at(game.level, point) + 40);
        // Later points overwrite earlier ones, so the last visible one wins. If none qualifies the
        // goal's own place remains, seen or not.
        if (length(point - at) > 60 && world_line_clear(game.level, marine.pos, head))
            target = point;
    }
    // A target almost underfoot would swing the view about, so the present heading is kept.
    return length(target - at) < 50 ? at + heading_direction(marine.yaw) * 200 : target;
}

int open_cells_around(const Level& level, Vec2 at) {
    const Cell middle = world_cell_at(at);
    int open = 0;
    for (int z = middle.z - 2; z <= middle.z + 2; ++z)
        for (int x = middle.x - 2; x <= middle.x + 2; ++x)
            open += world_has_cell(level, {x, z}) &&
                    level.kind[world_index(level, {x, z})] == CellKind::open;
    return open;
}

// How far it sees over the ground, at most `range`.
float free_view(const Game& game, const Player& marine, float heading, float range) {
    const Vec3 direction = at_height(heading_direction(heading), 0);
    return world_ray_march(game.level, marine.pos, direction, range).distance;
}

// It looks round where a hall opens, and into side passages. The angle off its way.
float glance_step(BotState& bot, const Game& game, const Player& marine, float heading) {
    constexpr int CRAMPED = 16;  // open cells of 25
    const int open = open_cells_around(game.level, ground(marine.pos));
    bot.glance_timer -= TICK;
    // The hall test needs 7 more open cells than the running average, and 2 seconds since the last
    // glance ended.
    if (bot.glance_timer < -2 && float(open) - bot.open_cells > 7) {
        bot.glance = random_unit(bot.rng) < 0.5f ? 1.0f : -1.0f;
        bot.glance_timer = 1.1f;
    }
    // Moves 2.5% of the way per call, so the average lags behind and a sudden widening stands out.
    bot.open_cells += (float(open) - bot.open_cells) * 0.025f;
    if (bot.glance_timer < -1.2f && open < CRAMPED) {
        for (const float side : {0.8f, -0.8f}) {
            // The free view is measured at a right angle, but the head turns only 0.8 that way.
            const float across = heading + std::copysign(PI / 2, side);
            if (free_view(game, marine, across, 400) <= 230) continue;
            bot.glance = side;
            bot.glance_timer = 0.4f;
            break;
        }
    }
    // A hall glance lasts 1.1 seconds: one side for the first half, then the other at 0.9 of the
    // angle. A side passage gets 0.4 seconds, so it goes straight to the line below, which keeps
    // its side in cramped places.
    if (bot.glance_timer > 0.55f) return bot.glance;
    if (bot.glance_timer > 0) return bot.glance * (open < CRAMPED ? 1.0f : -0.9f);
    return 0;
}

// Not at a wall before its nose: the nearest heading that sees something.
float free_heading(const Game& game, const Player& marine, float heading) {
    constexpr float RANGE = 170;
    // 110 units are enough to keep the heading, but a turn must win 160, so it is not made for a
    // view hardly better.
    if (free_view(game, marine, heading, RANGE) >= 110) return heading;
    // Small turns come first and both sides are tried for each, so the view strays as little as it
    // can.
    for (const float turn : {0.4f, 0.8f, 1.2f, 1.7f, 2.3f})
        for (const float way : {turn, -turn})
            if (free_view(game, marine, heading + way, RANGE) >= 160) return heading + way;
    return heading;
}

Vec3 gaze(BotState& bot, const Game& game, const Player& marine) {
    const Vec2 target = look_target(bot, game, marine);
    const float ahead = heading_of(target - ground(marine.pos));
    const float glance = glance_step(bot, game, marine, ahead);
    // A slow sway of 0.12 radians at most is laid over the heading, along with the glance.
    const float heading =
        free_heading(game, marine, ahead + 0.12f * sine(1.1f * bot.clock) + glance);
    const float rise = level_floor_at(game.level, target) + EYE_HEIGHT - marine.pos.y;
    // On level ground this looks slightly down, by 8 in 260. A target 100 higher is clamped to 60
    // and gives 0.7 * 60 - 8 = 34 up.
    return marine.pos +
           at_height(heading_direction(heading) * 260, 0.7f * clamp(rise, -60, 60) - 8);
}

// A machine that it is about to notice.
const ThreatEntry* shape_in_view(const BotState& bot) {
    const auto threat = std::ranges::find_if(bot.threats, [](const ThreatEntry& entry) {
        // In view right now, and for more than 0.1 seconds, but not yet noticed.
        return !entry.noticed && entry.unseen_time == 0 && entry.seen_time > 0.1f;
    });
    return threat == bot.threats.end() ? nullptr : &*threat;
}

}  // namespace

void bot_pursue_goal(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    steer = {.aim = marine.pos};
    choose_goal(bot, game, marine);
    if (bot.goal.kind == GoalKind::none) {
        // The aim is set off from the current yaw on each call, so the marine keeps turning and
        // looks around while it has no goal.
        steer.aim = marine.pos + at_height(heading_direction(marine.yaw + 0.8f) * 200, 0);
        if (bot.stranded) bot_leap_ashore(game.level, marine, steer);
        return;
    }
    // Acting on the spot skips the rest: no move is wanted, and stand has already reset the
    // progress.
    if (acts_in_place(bot, game, marine, steer)) return;
    // Has to come before gaze, which reads the route that this call trims.
    steer.move = way_on(bot, game, marine);
    steer.aim = gaze(bot, game, marine);
    if (const ThreatEntry* threat = shape_in_view(bot)) steer.aim = threat->pos;
    bot_read_threats(bot, game, marine, steer);
    // Comes last because it judges the final move and may replace it with a side step.
    bot_unstick_step(bot, game, ground(marine.pos), steer);
}
