/*
 * Gives the projectiles in flight their sounds by matching each one, tick after tick, with a
 * record kept in the ears' state. flights_heard moves the records ahead to where their shots
 * should be by now, lets flight_heard claim or begin one for each projectile, and then drops those
 * that were not claimed, after noting their type and place as ended flights. flight_heard works
 * out how fast the shot nears the listener and leaves the sound to the voice its type has in the
 * table. Timers and flags in the record keep single sounds from repeating.
 */
#include <array>
#include <utility>
#include <vector>

#include "audio/ears.h"
#include "audio/hits.h"
#include "base/numbers.h"
#include "game/shots.h"
#include "levels/world.h"

namespace {

// Flight emitters count up from here, so the first is 0x4000001. The mixer knows a running loop by
// its emitter and sound, so two missiles need different numbers to keep a loop each.
constexpr uint32_t FIRST_FLIGHT_EMITTER = 0x4000000;
constexpr float FIRST_TIMER = 0.8f;

// What a shot sounds like on its way.
enum class FlightVoice : uint8_t {
    whizz,    // once, when it has passed by near the ear
    missile,  // a drive that hums
    orb,
    ticks,
    shell,  // comes down from the sky
    none,
};
struct FlightSound {
    ProjectileType type;
    FlightVoice voice;
    // Used by missiles and falling shells only; the other voices do not read it.
    float pitch;
};
constexpr auto FLIGHT_SOUNDS = [] {
    using enum ProjectileType;
    using enum FlightVoice;
    return std::to_array<FlightSound>({
        {bolt,            whizz,   1    },
        {nail,            whizz,   1    },
        {rocket,          missile, 0.88f},
        {acid,            whizz,   1    },
        {void_orb,        whizz,   1    },
        {seeker,          missile, 1    },
        {mine,            ticks,   1    },
        {rivet,           whizz,   1    },
        {thrown_load,     whizz,   1    },
        {implosion,       orb,     1    },
        {implosion_field, none,    1    },
        {plasma,          whizz,   1    },
        {bullet,          whizz,   1    },
        {siege_shell,     missile, 0.72f},
        {pod,             missile, 1.25f},
        {splitter,        missile, 0.94f},
        {fragment,        none,    1    },
        {falling_shell,   shell,   1    },
        {falling_acid,    shell,   1.15f},
        {machine_rocket,  missile, 1.1f },
        {hook,            whizz,   1    },
        {breath,          whizz,   1    },
    });
}();
static_assert(table_is_complete(FLIGHT_SOUNDS, &FlightSound::type));

float listener_distance(const EarsState& ears, Vec3 point) {
    return length(point - ears.listener.pos);
}

// The one that must be about here by now. Two that cross keep their sounds apart.
FlightRecord* flight_find(std::vector<FlightRecord>& flights, const Projectile& shot) {
    // The reach grows with speed: at 1200 units a second and 60 ticks a second it is 1.5 * 20 + 26
    // = 56 units. It then shrinks to each closer match, so the nearest record wins.
    float nearest = 1.5f * projectile_speed(shot) * TICK + 26;
    FlightRecord* found = nullptr;
    for (FlightRecord& flight : flights) {
        if (flight.matched || flight.type != shot.type || flight.from_marine != shot.from_marine)
            continue;
        const float distance = length(flight.pos - shot.pos);
        if (distance >= nearest) continue;
        nearest = distance;
        found = &flight;
    }
    return found;
}

FlightRecord& flight_begin(EarsState& ears, const Game& game, const Projectile& shot) {
    if (shot.type == ProjectileType::mine) ears_emit(ears, game, Sound::mine_arm, shot.pos);
    // Position and velocity are filled in by flight_heard right after. The distance is the present
    // one, so the first approach comes out as 0. Shots of the marine begin as done and so never
    // whizz or whistle.
    return ears.flights.emplace_back(FlightRecord{
        .emitter = FIRST_FLIGHT_EMITTER + ++ears.flight_counter,
        .distance = listener_distance(ears, shot.pos),
        .timer = FIRST_TIMER,
        .type = shot.type,
        .from_marine = shot.from_marine,
        .done = shot.from_marine,
    });
}

// Higher as it comes, lower as it goes. `approach` in units a second.
void missile_heard(EarsState& ears, const Game& game, const FlightRecord& flight, float approach) {
    const float gain = flight.from_marine ? 0.55f : flight.type == ProjectileType::pod ? 0.6f : 1;
    const float pitch = FLIGHT_SOUNDS[size_t(flight.type)].pitch;
    // The clamp keeps the shift within a tenth: a rocket coming at 450 units a second plays at
    // 0.88 * 1.05 = 0.924.
    ears_loop_candidate(ears, game, flight.emitter, Sound::missile_fly, flight.pos, gain,
                        pitch * (1 + clamp(approach, -900, 900) / 9000));
}

void whizz_heard(EarsState& ears, const Game& game, FlightRecord& flight, float approach) {
    // A negative approach means the shot is going away, so the sound falls just after the closest
    // point. A shot that passes farther off stays open and may still sound later.
    if (flight.done || approach >= 0 || flight.distance >= 110) return;
    flight.done = true;
    ears_emit(ears, game, Sound::bolt_by, flight.pos);
}

// Faster when somebody is near.
void mine_heard(EarsState& ears, const Game& game, FlightRecord& mine) {
    mine.timer -= TICK;
    if (mine.timer > 0) return;
    const bool is_near = mine.distance < 170;
    // Being near is looked at only when a tick sounds, so somebody who comes close may wait out
    // the rest of 0.95 s first.
    mine.timer = is_near ? 0.32f : 0.95f;
    ears_emit(ears, game, Sound::mine_tick, mine.pos, {.pitch = is_near ? 1.12f : 1});
}

// A warning where it will strike, then the whistle of its fall.
void shell_heard(EarsState& ears, const Game& game, FlightRecord& flight, const Projectile& shot) {
    const float floor = level_floor_at(game.level, ground(shot.pos));
    // Shells never count this timer down, so the untouched start value marks a new record and the
    // exact comparison holds. Setting it to 0 keeps the warning from coming twice.
    if (flight.timer == FIRST_TIMER) {
        flight.timer = 0;
        ears_emit(ears, game, Sound::swarm_locked, at_height(shot.pos, floor + 10),
                  {.gain = 1.2f, .pitch = 0.8f});
    }
    const float to_go = SKY_SHOT_WARNING * (1 - sky_shot_closeness(shot, floor));
    if (flight.done || to_go >= 0.95f) return;
    flight.done = true;
    ears_emit(ears, game, Sound::shell_whistle, at_height(shot.pos, floor + 60),
              {.pitch = FLIGHT_SOUNDS[size_t(shot.type)].pitch});
}

void flight_heard(EarsState& ears, const Game& game, const Projectile& shot) {
    FlightRecord* known = flight_find(ears.flights, shot);
    FlightRecord& flight = known ? *known : flight_begin(ears, game, shot);
    const float distance = listener_distance(ears, shot.pos);
    // The exchange returns the distance of the last tick: from 300 down to 290 in 1/60 s is an
    // approach of 600. Movement of the listener counts as well.
    const float approach = (std::exchange(flight.distance, distance) - distance) / TICK;
    flight.pos = shot.pos;
    flight.vel = shot.dir * projectile_speed(shot);
    flight.matched = true;
    switch (FLIGHT_SOUNDS[size_t(shot.type)].voice) {
        case FlightVoice::whizz:
            return whizz_heard(ears, game, flight, approach);
        case FlightVoice::missile:
            return missile_heard(ears, game, flight, approach);
        case FlightVoice::orb:
            return ears_loop_candidate(ears, game, flight.emitter, Sound::orb_hum, flight.pos);
        case FlightVoice::ticks:
            return mine_heard(ears, game, flight);
        case FlightVoice::shell:
            return shell_heard(ears, game, flight, shot);
        case FlightVoice::none:
            return;
    }
}

}  // namespace

void flights_heard(EarsState& ears, const Game& game) {
    for (FlightRecord& flight : ears.flights) {
        flight.matched = false;
        // The guess flight_find compares with. It adds one tick of movement, so this must run once
        // a tick and before the matching.
        flight.pos += flight.vel * TICK;
    }
    for (const Projectile& shot : game.projectiles) flight_heard(ears, game, shot);
    for (const FlightRecord& flight : ears.flights)
        if (!flight.matched) ears.ended_flights.push_back({flight.type, flight.pos});
    std::erase_if(ears.flights, [](const FlightRecord& flight) { return !flight.matched; });
}
