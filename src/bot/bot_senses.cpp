/*
 * Keeps the bot's memory of machines and of the cells it has looked at. Each machine near enough
 * to matter is classed as seen, felt or lost, and its threat entry gathers or loses time
 * accordingly. An entry becomes noticed once its unbroken time of contact exceeds a random
 * reaction time, and it is dropped after long absence or death. Cells are marked on a slower timer
 * and stay marked.
 */
#include "bot/bot_senses.h"

#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "bot/bot_sight.h"
#include "enemies/enemies.h"
#include "enemies/snakes.h"
#include "enemies/spine.h"
#include "game/wardens.h"
#include "levels/world.h"

namespace {

constexpr float VIEW = 0.95f;     // half the angle that it sees
constexpr float MEMORY = 20;      // seconds
constexpr float FARTHEST = 1300;  // that it makes out a machine

// --- Machines

// It stands under a load that can still be shot down: the load is the better target.
bool is_under_load(const Level& level, Vec2 at) {
    // The offset is split into a part along the load and one across it. With the load's direction
    // (1, 0), a machine at offset (80, 40) is under it, as 80 < 85 and 40 < 52; one at (80, 60) is
    // not.
    return std::ranges::any_of(level.loads, [&](const DropLoad& load) {
        if (load.supports == 0 || load.state == LoadState::down) return false;
        const Vec2 off = at - ground(load.pos);
        const float across = off.x * load.dir.z - off.z * load.dir.x;
        return std::abs(dot(off, load.dir)) < 85 && std::abs(across) < 52;
    });
}

bool can_be_noticed(const Level& level, const Machine& machine) {
    return machine_can_be_hit(machine) && (!machine.closed || machine.awake) &&
           !is_under_load(level, ground(machine.pos));
}

// Of a long body the part that the marine sees.
Vec3 visible_point(const Game& game, size_t index, Vec3 eye) {
    const Machine& machine = game.machines[index];
    if (!machine.body) return machine_aim_point(machine);
    // Target points come first; the middles of the segments above the floor serve when none of
    // them is in sight.
    for (const TargetPoint& target : snake_target_points(game, index))
        if (world_line_clear_of_props(game.level, eye, target.point)) return target.point;
    const Spine& spine = machine.body->spine;
    for (size_t i = 0; i + 1 < spine.joints.size(); ++i) {
        const Vec3 middle = (spine.joints[i] + spine.joints[i + 1]) * 0.5f;
        if (spine_segment_above_floor(spine, i, game.level) &&
            world_line_clear_of_props(game.level, eye, middle))
            return middle;
    }
    // Nothing was in sight, so this point may be hidden. The caller tests the line to it again.
    return machine_aim_point(machine);
}

bool is_shot_at_by(const Game& game, const Machine& machine, Vec2 at) {
    return std::ranges::any_of(game.beams, [&](const Beam& beam) {
        return beam.hostile && beam.owner == machine.id && length(ground(beam.end) - at) < 140;
    });
}

void threat_seen(ThreatEntry& threat, Vec3 point) {
    constexpr float SMOOTHING = 2.0f / 15;
    // Without contact in the tick before, the old position is stale and would give a false speed.
    if (threat.seen_time > 0) {
        const Vec2 velocity = ground(point - threat.pos) * (1 / TICK);
        // Each tick takes 2/15 of the difference: from 0, a measured 150 gives 20. This evens out
        // jumps between aim points.
        threat.velocity += (velocity - threat.velocity) * SMOOTHING;
    }
    threat.seen_time += TICK;
    threat.unseen_time = 0;
    threat.pos = point;
}

void threat_felt(ThreatEntry& threat, Vec3 point) {
    threat.seen_time += TICK;
    // The cap keeps a felt machine below the 3 seconds at which the search for cover ignores it,
    // and far below the limit of memory. One lost for 10 seconds comes back to 1.
    threat.unseen_time = std::min(threat.unseen_time + TICK, 1.0f);
    threat.pos = point;
}

void threat_lost(ThreatEntry& threat) {
    // The run of contact starts again from zero, but position, velocity and the noticed mark
    // remain.
    threat.seen_time = 0;
    threat.unseen_time += TICK;
}

void track_machine(BotState& bot, const Game& game, const Player& marine, size_t index) {
    const Machine& machine = game.machines[index];
    if (!can_be_noticed(game.level, machine)) return;
    const Vec3 point = visible_point(game, index, marine.pos);
    const Vec2 at = ground(marine.pos);
    const float distance = length(ground(point) - at);
    // A machine that shuts the marine in counts at any distance and without a line of sight.
    const bool shuts_in = machine_shuts_in(game, machine, marine);
    if (distance > FARTHEST && !shuts_in) return;
    const bool is_visible = world_line_clear_of_props(game.level, marine.pos, point);
    const bool is_in_view = is_visible && bot_angle_off(marine, ground(point)) < VIEW;
    // Apart from that, it must be awake and have a beam end near the marine, stand within 260 even
    // behind a wall, or be visible within 900 just after the marine was hurt.
    const bool is_felt =
        shuts_in || (machine.awake && (is_shot_at_by(game, machine, at) || distance < 260 ||
                                       (is_visible && bot.since_hurt < 0.3f && distance < 900)));

    auto threat = std::ranges::find(bot.threats, machine.id, &ThreatEntry::machine_id);
    if (threat == bot.threats.end()) {
        if (!is_in_view && !is_felt) return;
        // A draw of 0.5 gives 0.275 seconds.
        const float reaction = 0.2f + 0.15f * random_unit(bot.rng);
        bot.threats.push_back(
            {.pos = point, .reaction_time = reaction, .unseen_time = 1, .machine_id = machine.id});
        // Adding an entry may move the whole vector, which makes the old iterator invalid.
        threat = bot.threats.end() - 1;
    }
    if (is_in_view)
        threat_seen(*threat, point);
    else if (is_felt)
        threat_felt(*threat, point);
    else
        threat_lost(*threat);
    // Once set, the mark holds for as long as the entry lives, even when contact is lost.
    threat->noticed |= threat->seen_time > threat->reaction_time;
}

bool is_forgotten(const Game& game, const ThreatEntry& threat) {
    return threat.unseen_time >= MEMORY ||
           std::ranges::none_of(game.machines, [&](const Machine& machine) {
               return machine.id == threat.machine_id && machine.alive;
           });
}

// --- Cells

bool is_seen(const Level& level, const Player& marine, Cell cell) {
    const Cell own = world_cell_at(ground(marine.pos));
    // The marine's own cell and the eight around it need neither view angle nor sight line.
    if (std::abs(cell.x - own.x) < 2 && std::abs(cell.z - own.z) < 2) return true;
    const Vec2 middle = cell_centre(cell);
    return bot_angle_off(marine, middle) < VIEW &&
           world_line_clear(level, marine.pos, at_height(middle, world_floor_at(level, cell) + 40));
}

}  // namespace

void bot_track_machines(BotState& bot, const Game& game, const Player& marine) {
    for (size_t i = 0; i < game.machines.size(); ++i) track_machine(bot, game, marine, i);
    std::erase_if(bot.threats,
                  [&](const ThreatEntry& threat) { return is_forgotten(game, threat); });
    // Machines that cannot be hit were skipped by the tracking above, so their entries age here,
    // once per tick.
    for (ThreatEntry& threat : bot.threats)
        if (!bot_machine(game, threat.machine_id)) threat_lost(threat);
}

void bot_see_cells(BotState& bot, const Level& level, const Player& marine) {
    constexpr int REACH = 11;  // cells
    bot.look_timer -= TICK;
    if (bot.look_timer > 0) return;
    bot.look_timer = 0.15f;
    const Cell own = world_cell_at(ground(marine.pos));
    // The window is 23 cells square and may reach past the level, hence the check before the index
    // is taken.
    for (int z = own.z - REACH; z <= own.z + REACH; ++z) {
        for (int x = own.x - REACH; x <= own.x + REACH; ++x) {
            const Cell cell{x, z};
            if (!world_has_cell(level, cell)) continue;
            const size_t index = world_index(level, cell);
            // Cells already seen cost no further ray, and those that are not open are never
            // marked.
            if (bot.seen_cells[index] || level.kind[index] != CellKind::open) continue;
            bot.seen_cells[index] = is_seen(level, marine, cell);
        }
    }
}
