/*
 * Runs the meteor shower: rings appear on the ground, count up through their warning, strike once
 * and leave a scorched mark. meteor_shower_step first lets storm_step advance the rings and marks
 * and hand back copies of those that strike, then rings_appear adds new ones near marines, in
 * danger zones and far off, and last the strikes do their damage. The MeteorField holds the rings,
 * marks, timers and clock that these steps share. A ring's id links it to its mark, and a mark
 * with that id means that the rock has already struck.
 */
#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/hazards.h"
#include "levels/world.h"

// The meteor shower: a ring on the ground warns of each rock.

namespace {

// A ring asked for beyond this is dropped without notice, so the opening line and the three later
// sources compete for the same places.
constexpr size_t MOST_RINGS = 16;
constexpr size_t MOST_IMPACTS = 28;
// Must not be shorter than METEOR_WARNING, or rings would be erased before their rocks strike.
constexpr float RING_LIFE = 7.8f;
constexpr float OPENING_TIME = 5;  // before it nothing falls
constexpr float MERCY_TIME = 26;   // until then rocks keep their distance from marines

bool has_struck(const MeteorField& meteors, uint16_t id) {
    return std::ranges::find(meteors.impacts, id, &StormImpact::id) != meteors.impacts.end();
}

void ring_add(const Level& level, MeteorField& meteors, Vec2 at, float size, float turn) {
    if (meteors.rings.size() >= MOST_RINGS) return;
    // When the counter wraps it skips 0, so no ring ever has the id 0.
    if (++meteors.ring_counter == 0) ++meteors.ring_counter;
    meteors.rings.push_back({.pos = at_height(at, level_floor_at(level, at)),
                             .size = size,
                             .turn = turn,
                             .id = meteors.ring_counter});
}

// Open ground without anything near, as meteors want it.
bool ground_spot_is_open(const Game& game, Vec2 at) {
    const Level& level = game.level;
    const Cell middle = world_cell_at(at);
    const float floor = world_floor_at(level, middle);
    // Counts open cells in a square of 5 by 5. The inner nine must all be open and within 30 of
    // the middle's floor; of the 16 around them at most four may fail, since the count has to be
    // above 20.
    int open = 0;
    for (int x = -2; x <= 2; ++x) {
        for (int z = -2; z <= 2; ++z) {
            const Cell cell = middle + Cell{x, z};
            const bool is_open = world_cell_is_under_sky(level, cell) &&
                                 !world_cell_is_wet(level, cell) &&
                                 level.kind[world_index(level, cell)] == CellKind::open;
            open += is_open;
            const bool is_near = std::abs(x) < 2 && std::abs(z) < 2;
            if (is_near && (!is_open || std::abs(world_floor_at(level, cell) - floor) > 30))
                return false;
        }
    }
    const auto is_near = [&](Vec2 place) { return length(place - at) < 160; };
    // Besides open ground it needs distance: 416 from the start, 160 from relays and doors, 192
    // from the exit if there is one.
    return open > 20 && length(at - level.start) >= 416 &&
           std::ranges::none_of(
               level.breakers,
               [&](const PropLink& relay) { return is_near(level.props[relay.prop].pos); }) &&
           std::ranges::none_of(level.doors,
                                [&](const Door& door) { return is_near(door_centre(door)); }) &&
           !(level.exit && length(ground(*level.exit) - at) < 192);
}

// Clear ground, and no other ring near.
bool ring_fits(const Game& game, const MeteorField& meteors, Vec2 at) {
    return ground_spot_is_open(game, at) &&
           std::ranges::none_of(meteors.rings, [&](const StormRing& ring) {
               // The gap grows with the ring already there: 118 * 1.6 = 188.8 for size 1, about
               // 283 for size 1.5. The size of the new rock is not known yet and does not count.
               return length(ground(ring.pos) - at) < METEOR_BLAST * 1.6f * ring.size;
           });
}

// The first place that fits, of so many that are drawn.
std::optional<Vec2> first_place(int tries, auto draw, auto fits) {
    // Every try uses up random numbers. With no fit it gives nothing, and the callers then go
    // without a ring.
    for (int i = 0; i < tries; ++i) {
        const Vec2 at = draw();
        if (fits(at)) return at;
    }
    return {};
}

// A line of large rocks before the marines' start.
void opening_line(const Game& game, MeteorField& meteors) {
    const Level& level = game.level;
    const Vec2 ahead = heading_direction(level.start_yaw);
    for (int i = 0; i < 24; ++i) {
        // Runs from 9.5 to 21 cells ahead in steps of half a cell.
        const Vec2 at = level.start + ahead * (CELL_SIZE * (9.5f + 0.5f * float(i)));
        // Distance to other rings is not asked for here, so the rocks of the line may lie close
        // together.
        if (ground_spot_is_open(game, at))
            ring_add(level, meteors, at, 1.6f, level.start_yaw + 2.2f);
    }
    // Set even if no place was open, so the line is tried only once.
    meteors.opening_done = true;
}

// How deep the place lies in one of the shower's zones, 0 to 1.
float danger_at(const MeteorField& meteors, Vec2 at) {
    float danger = 0;
    // Danger rises over the 260 units inside a zone's rim: 130 inside gives 0.5 before smoothing.
    // Where zones overlap the deepest counts; they do not add up.
    for (const DangerPoint& zone : meteors.points)
        danger = std::max(danger, smooth(clamp((zone.radius - length(at - zone.pos)) / 260, 0, 1)));
    return danger;
}

std::vector<const Player*> marines_under_sky(const Game& game) {
    std::vector<const Player*> marines;
    for (const Player& marine : game.players)
        if (marine.alive && marine.state == IN_PLAY &&
            world_cell_is_under_sky(game.level, world_cell_at(ground(marine.pos))))
            marines.push_back(&marine);
    return marines;
}

// At first beside the marine, later where it will be.
Vec2 near_spot(const MeteorField& meteors, const Player& marine, uint32_t& rng) {
    const float angle = TAU * random_unit(rng);
    const bool is_early = meteors.clock < MERCY_TIME;
    // Early rocks land 224 to 352 from where the marine stands. Later ones land 40 to 250 from
    // where its present velocity would take it in 0.55 to 1.05 of the warning time, so standing
    // still or running straight on no longer helps.
    const float reach = is_early ? 224 + 128 * random_unit(rng) : 40 + 210 * random_unit(rng);
    const float lead = is_early ? 0 : 0.55f + 0.5f * random_unit(rng);
    return ground(marine.pos) + ground(marine.velocity) * (lead * METEOR_WARNING) +
           heading_direction(angle) * reach;
}

void near_ring_step(const Game& game, MeteorField& meteors, uint32_t& rng) {
    meteors.near_timer -= TICK;
    if (meteors.near_timer > 0) return;
    const auto marines = marines_under_sky(game);
    float danger = 0;
    // The choice below takes a remainder by the number of marines, so an empty list must not get
    // there.
    if (!marines.empty()) {
        const Player& marine = *marines[random_bits(rng) % marines.size()];
        danger = danger_at(meteors, ground(marine.pos));
        const auto spot = first_place(
            12, [&] { return near_spot(meteors, marine, rng); },
            [&](Vec2 at) { return ring_fits(game, meteors, at); });
        if (spot) {
            // The chance of a big rock is 0.25 outside the zones and 0.55 deep in one. Big ones
            // have sizes from 1.35 to 1.75, others from 0.85 to 1.2.
            const bool is_big = random_unit(rng) < 0.3f * danger + 0.25f;
            const float draw = random_unit(rng);
            const float size = is_big ? 1.35f + 0.4f * draw : 0.85f + 0.35f * draw;
            ring_add(game.level, meteors, *spot, size, TAU * random_unit(rng));
        }
    }
    // Set anew even if no ring was placed. Without danger the next try comes after 2.8 to 3.4
    // seconds, at full danger after 0.95 to 1.55.
    meteors.near_timer = 2.8f - 1.85f * danger + 0.6f * random_unit(rng);
}

bool marine_within(const Game& game, Vec2 at, float radius) {
    return std::ranges::any_of(game.players, [&](const Player& marine) {
        // Asks only whether the marine is alive, not whether it is in play as marines_under_sky
        // does.
        return marine.alive && length(ground(marine.pos) - at) < radius;
    });
}

void zone_ring_step(const Game& game, MeteorField& meteors, uint32_t& rng) {
    meteors.zone_timer -= TICK;
    if (meteors.zone_timer > 0) return;
    meteors.zone_timer = 0.7f + 0.5f * random_unit(rng);
    std::vector<DangerPoint> zones;
    // A zone becomes active while a marine is still up to 384 outside its rim, so rocks are
    // already falling on arrival.
    for (const DangerPoint& zone : meteors.points)
        if (marine_within(game, zone.pos, zone.radius + 384)) zones.push_back(zone);
    if (zones.empty()) return;

    const DangerPoint zone = zones[random_bits(rng) % zones.size()];
    // No ring is placed this near to a living marine; the distance shrinks from 192 to 70 when the
    // mercy time ends.
    const float mercy = meteors.clock < MERCY_TIME ? 192 : 70;
    const auto draw = [&] {
        const float angle = TAU * random_unit(rng);
        // The root spreads rocks evenly over the disc: a draw of 0.25 gives half the radius, and
        // that inner circle holds a quarter of the area.
        return zone.pos + heading_direction(angle) * (std::sqrt(random_unit(rng)) * zone.radius);
    };
    const auto spot = first_place(12, draw, [&](Vec2 at) {
        return !marine_within(game, at, mercy) && ring_fits(game, meteors, at);
    });
    if (!spot) return;
    const float size = 0.9f + 0.6f * random_unit(rng);
    ring_add(game.level, meteors, *spot, size, TAU * random_unit(rng));
}

// For the view alone.
void distant_ring_step(const Game& game, MeteorField& meteors, uint32_t& rng) {
    meteors.distant_timer -= TICK;
    if (meteors.distant_timer > 0) return;
    meteors.distant_timer = 1.3f + 0.8f * random_unit(rng);
    // Any player will do, alive or not, but the list must not be empty. The rings lie 1500 to 4100
    // away.
    const Player& marine = game.players[random_bits(rng) % game.players.size()];
    const auto draw = [&] {
        const float angle = TAU * random_unit(rng);
        return ground(marine.pos) + heading_direction(angle) * (1500 + 2600 * random_unit(rng));
    };
    const auto spot = first_place(8, draw, [&](Vec2 at) { return ground_spot_is_open(game, at); });
    if (!spot) return;
    const float size = 1 + 0.8f * random_unit(rng);
    ring_add(game.level, meteors, *spot, size, TAU * random_unit(rng));
}

// Drawn afresh in each tick from the shower itself.
uint32_t shower_rng(const MeteorField& meteors) {
    // Scaled up so that moments well under a second apart give different seeds.
    const uint32_t time = truncate_to<uint32_t>(meteors.clock * 997);
    // The low bit is cleared and then set by the odd constant, so the seed is always odd and never
    // zero.
    return ((meteors.ring_counter * 7919u ^ time) & ~1u) ^ 0x4D455445;
}

void rings_appear(const Game& game, MeteorField& meteors) {
    // The timers of the other sources stand still until the opening line has been laid; from then
    // on they run, beginning in the same tick.
    if (!meteors.opening_done) {
        if (meteors.clock < OPENING_TIME) return;
        opening_line(game, meteors);
    }
    uint32_t rng = shower_rng(meteors);
    // The three steps draw from one generator in turn, so changing their order changes where rocks
    // fall.
    near_ring_step(game, meteors, rng);
    zone_ring_step(game, meteors, rng);
    distant_ring_step(game, meteors, rng);
}

void meteor_strike(Game& game, const StormRing& ring) {
    const Acting acting(game, {.thing = "METEOR"});
    const Vec3 centre = raised(ring.pos, 8);
    explosion_apply_damage(game, centre,
                           {
                               .amount = truncate_to<int>(70 * ring.size),
                               .marine_amount = truncate_to<int>(38 * ring.size),
                               .radius = METEOR_BLAST * ring.size,
                               .gain = 1.1f * ring.size,
                               .event_kind = EventKind::explosion
    },
                           ImpactPoint{centre, {0, 1, 0}});
    meteor_debris(game, ring);
}

}  // namespace

Vec3 meteor_rock(const StormRing& ring) {
    const float left = METEOR_WARNING - ring.time;
    // Half a second before the strike the rock is 2600 * 0.25 = 650 up, plus 12, and 455 to the
    // side. The square would lift it again after the strike, so this holds only until then.
    const float up = 2600 * left * left;
    return {ring.pos.x - 0.7f * up * cosine(ring.turn), ring.pos.y + up + 12,
            ring.pos.z - 0.7f * up * sine(ring.turn)};
}

void meteor_debris(Game& game, const StormRing& ring) {
    const float size = ring.size;
    particles_burst(game, raised(ring.pos, 10), size_t(10 * size), 0xFF8A28, 320, 2.6f * size);
    particles_burst(game, raised(ring.pos, 6), size_t(8 * size), 0x302826, 260, 4 * size);
    particles_burst(game, raised(ring.pos, 4), 10, 0x6A5A4C, 180, 2);
}

bool meteor_leave_mark(MeteorField& meteors, const StormRing& ring) {
    // A second report of the same rock leaves no second mark and is no news.
    if (has_struck(meteors, ring.id)) return false;
    // Marks are added at the end, so the first is the oldest and makes room.
    if (meteors.impacts.size() >= MOST_IMPACTS) meteors.impacts.erase(meteors.impacts.begin());
    // The age starts with the time by which the ring has passed its warning, so a mark made late
    // is as old as it should look.
    meteors.impacts.push_back({ring.pos, ring.size, ring.time - METEOR_WARNING, ring.id});
    return true;
}

void meteor_shower_step(Game& game) {
    if (!game.level.meteors) return;
    MeteorField& meteors = *game.level.meteors;
    // These are copies, so rings added next cannot disturb them, and new rings are not advanced
    // before the following tick.
    const std::vector<StormRing> strikes = storm_step(meteors);
    rings_appear(game, meteors);
    for (const StormRing& ring : strikes) meteor_strike(game, ring);
}

std::vector<StormRing> storm_step(MeteorField& meteors) {
    meteors.clock += TICK;
    std::vector<StormRing> strikes;
    for (StormRing& ring : meteors.rings) {
        const bool warned = ring.time < METEOR_WARNING;
        ring.time += TICK;
        // True only in the tick that crosses the warning, and not for a rock that already has its
        // mark.
        if (warned && ring.time >= METEOR_WARNING && !has_struck(meteors, ring.id))
            strikes.push_back(ring);
    }
    std::erase_if(meteors.rings, [](const StormRing& ring) { return ring.time >= RING_LIFE; });

    for (const StormRing& ring : strikes) meteor_leave_mark(meteors, ring);
    for (StormImpact& impact : meteors.impacts) impact.age += TICK;
    std::erase_if(meteors.impacts,
                  [](const StormImpact& impact) { return impact.age >= METEOR_MARK_LIFE; });
    return strikes;
}
