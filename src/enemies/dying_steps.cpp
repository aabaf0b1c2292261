/*
 * Handles what machines do to marines by touch and how large machines come apart.
 * machines_contact_step hurts living marines pressed against chain bodies, then lets coils wake
 * each other, ages the surfacing records and stirs dust. machines_dying_step sets off timed blasts
 * until dying_time is reached and closes with one last blast, and machines_remove_dead drops a
 * wreck once wreck_time has passed. The dying steps go by machine.death_time, which they read but
 * do not advance, and they count on it growing by one TICK from call to call.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/zones.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/game_tick.h"
#include "game/hazards.h"
#include "levels/world.h"

namespace {

// A marine pressed against a coil or serpent is hurt at once, and then again and again.
void body_contact_step(Game& game, size_t marine) {
    constexpr float INTERVAL = 0.3f;
    const BodyContact contact = player_collide_serpent_bodies(game, marine);
    for (size_t i = 0; i < game.machines.size(); ++i) {
        Machine& machine = game.machines[i];
        if (!machine.body) continue;
        // The index is capped at 3, so a higher marine index cannot run past the last clock used
        // here.
        float& clock = machine.body->contact_clocks[std::min<size_t>(marine, 3)];
        const float before = clock;
        const bool touches = contact.blocked && contact.machine == i;
        // Losing touch sets the clock to 0, so the next touch hurts at once. While touch lasts,
        // harm comes when the clock crosses a multiple of 0.3: going from 0.29 to 0.31, the floor
        // goes from 0 to 1. Bodies that are not touched are visited too, because their clocks have
        // to be reset.
        clock = touches ? clock + TICK : 0;
        const bool hurts =
            before == 0 || std::floor(clock / INTERVAL) != std::floor(before / INTERVAL);
        // An untouched body can have a clock of 0 as well, which makes `hurts` true, so `touches`
        // has to be tested too.
        if (!touches || !hurts) continue;
        // Lives until the end of this loop pass, so it covers the damage call below.
        const Acting acting(game, {.machine = machine.kind});
        player_take_damage(game, marine, 6);
        if (marine == game.local_index) game_set_hud_text(game, "CRUSHED", 0.6f);
    }
}

// A coil that sees somebody wakes the whole nest.
void coil_alarm_step(Game& game) {
    struct Alarm {
        Vec2 from;
        Vec2 seen;
    };
    // Alarms are gathered before any coil is woken. A coil woken in this tick therefore cannot
    // pass the alarm on within the same tick, and the order of the machines does not change who
    // wakes.
    std::vector<Alarm> alarms;
    for (const Machine& coil : game.machines) {
        const MachineSight& sight = coil.sight;
        if (coil.kind == MachineKind::coil && coil.alive && coil.awake && sight.last_seen &&
            sight.unseen_time < 0.5f)
            alarms.push_back({ground(coil.pos), *sight.last_seen});
    }
    for (Machine& coil : game.machines) {
        if (coil.kind != MachineKind::coil || !coil.alive || coil.awake) continue;
        // Measured on the ground from the coil that raised the alarm, not from the place where the
        // target was seen.
        const auto hears = [&](const Alarm& alarm) {
            return length(alarm.from - ground(coil.pos)) < 620;
        };
        // Takes the first alarm within hearing in machine order, not the nearest. The sleeper is
        // sent toward what that coil saw, not toward the coil.
        const auto alarm = std::ranges::find_if(alarms, hears);
        if (alarm != alarms.end()) machine_alert_toward(coil, alarm->seen);
    }
}

void surfacings_age(Game& game) {
    for (Machine& machine : game.machines) {
        if (!machine.body) continue;
        auto& surfacings = machine.body->recent_surfacings;
        for (Surfacing& surfacing : surfacings) surfacing.age += TICK;
        // Without this the list would grow with each surfacing for as long as the machine exists.
        std::erase_if(surfacings, [](const Surfacing& s) { return s.age >= 30; });
    }
}

// The ground stirs before a serpent breaks through.
void burrow_dust_step(Game& game) {
    for (const Machine& machine : game.machines) {
        const bool comes = machine.body && machine.alive && machine.body->surface_point &&
                           machine.state == MachineState::deploy;
        if (!comes) continue;
        const float progress = machine_progress(machine);
        // The chance in each tick rises from 25% at the start of the state to 85% at its end.
        if (random_unit(game.rng) >= 0.25f + 0.6f * progress) continue;
        const float angle = random_unit(game.rng) * TAU;
        // The ring widens from 40 units at the start to 110 at the end. The radius is scaled
        // directly, so the dust lies thicker toward the middle.
        const float radius = random_unit(game.rng) * (70 * progress + 40);
        const Vec2 spot = ground(*machine.body->surface_point) + heading_direction(angle) * radius;
        // The floor is looked up at the spot itself, so on uneven ground the dust starts from the
        // floor there and not from the height of the surface point.
        const float floor = level_floor_at(game.level, spot);
        particles_burst(game, at_height(spot, floor + 2), 2, 0x584838, 160 * progress + 70,
                        3 * progress + 2.5f);
    }
}

// --- The slow death of large machines

void shots_of_kind_vanish(Game& game, MachineKind kind) {
    // Goes by kind, not by the single machine, so shots of another machine of the same kind vanish
    // too.
    const auto is_its = [&](const Projectile& shot) {
        return !shot.from_marine && shot.source_kind == kind;
    };
    // The sparks need the positions of the shots, so they come before the erasing.
    for (const Projectile& shot : game.projectiles)
        if (is_its(shot)) game_push_sound_event(game, shot.pos, {0, 1, 0}, EventKind::spark_burst);
    std::erase_if(game.projectiles, is_its);
}

// Needs a count above 0, since count - 1 would wrap around; both callers return early on an empty
// list. With 5 entries a draw of 0.99 gives 4.95 and so index 4, and the cap keeps a draw that
// rounds up to 5 inside the list.
size_t random_index(Game& game, size_t count) {
    return std::min(truncate_to<size_t>(random_unit(game.rng) * float(count)), count - 1);
}

// Gives nothing when no segment is above the floor, and blast_point then falls back to the aim
// point.
std::optional<Vec3> chain_blast_point(Game& game, const ChainBody& body) {
    std::vector<size_t> segments;
    for (size_t i = 0; i < body.segment_kinds.size(); ++i)
        if (spine_segment_above_floor(body.spine, i, game.level)) segments.push_back(i);
    if (segments.empty()) return {};
    const size_t segment = segments[random_index(game, segments.size())];
    // Segment i lies between joints i and i + 1, so the spine must hold one joint more than there
    // are segments.
    const Vec3 middle = (body.spine.joints[segment] + body.spine.joints[segment + 1]) * 0.5f;
    return middle + Vec3{0, 0.4f * segment_radius(body.kind, body.segment_kinds[segment]), 0};
}

// Some part of the rig, which shakes ever more.
std::optional<Vec3> rig_blast_point(Game& game, const Machine& machine, const Rig& rig) {
    const std::vector<uint8_t> hidden = machine_hidden_parts(rig, machine);
    std::vector<size_t> parts;
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        const std::string& name = rig.parts[i].name;
        if (!hidden[i] && name != "root" && name != "chassis" && !name.starts_with("muzzle"))
            parts.push_back(i);
    }
    if (parts.empty()) return {};
    const size_t part = parts[random_index(game, parts.size())];
    const Vec3 point = machine_part_points(rig, machine, std::array{part})[0];
    const float time = machine.death_time;
    const float length = dying_time(machine.kind);
    // After the dying time the point is returned without any shake.
    if (time >= length) return point;
    const float size = machine_scale(machine) * stats_of(machine.kind).radius / 30;
    // Grows from 0.6 to 3 times the size over the dying time; halfway it is 1.8. A machine of
    // scale 1 and radius 30 has size 1.
    const float shake = (0.6f + 2.4f * time / length) * size;
    return point +
           Vec3{sine(71 * time), std::abs(sine(53 * time)) * 0.5f, sine(89 * time + 1.3f)} * shake;
}

// Chain bodies are tried first, then a loaded rig. Either may find no fitting part, and then the
// aim point serves.
Vec3 blast_point(Game& game, const Machine& machine) {
    std::optional<Vec3> point;
    if (machine.body)
        point = chain_blast_point(game, *machine.body);
    else if (const Rig* const rig = machine_rig(game, machine))
        point = rig_blast_point(game, machine, *rig);
    return point.value_or(machine_aim_point(machine));
}

void marine_blow(Player& marine, const Machine& machine) {
    const float reach = machine_scale(machine) * stats_of(machine.kind).radius + 110;
    const Vec2 offset = ground(marine.pos - machine.pos);
    // At least 1, so the division below is sound for a marine standing right on the centre. Such a
    // marine has a zero offset and is only thrown upward.
    const float distance = std::max(length(offset), 1.0f);
    if (!marine.alive || marine.state != IN_PLAY || distance >= reach) return;
    // Runs from 1 at the centre to 0 at the edge. With a reach of 150 and a distance of 75 it is
    // 0.5, which gives a push of 130 sideways and 70 upward.
    const float near = 1 - distance / reach;
    const Vec2 push = offset * (260 * near / distance);
    marine.velocity.x += push.x;
    marine.velocity.z += push.z;
    marine.velocity.y += 140 * near;
    // A marine who now moves upward has to leave the ground; one whose fall outweighs the lift
    // keeps the flag as it was.
    marine.on_ground = marine.on_ground && marine.velocity.y <= 0;
}

void last_blast(Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const Vec3 point = machine_aim_point(machine);
    game_append_event(game, EventClass::blast, EventKind::explosion, point, {0, 1, 0},
                      is_boss_kind(machine.kind) ? 1 : 0.7f, 0.6f);
    for (Player& marine : game.players) marine_blow(marine, machine);
    debris_blow(game, point, 220, 320, 160);
    machine_kill(game, index,
                 {
                     point, {0, 60, 0}
    });
}

// Blasts that follow each other ever faster.
void machine_fall_apart(Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const float length = dying_time(machine.kind);
    const float now = machine.death_time;
    const int blasts = is_boss_kind(machine.kind) ? 11 : 6;
    // Repeated in each tick of the dying, so shots of this kind that appear meanwhile vanish too.
    if (is_boss_kind(machine.kind)) shots_of_kind_vanish(game, machine.kind);
    for (int blast = 1; blast <= blasts; ++blast) {
        const float share = float(blast) / float(blasts);
        // The exponent below 1 makes the gaps shrink. With 6 blasts they come at about 0.33, 0.51,
        // 0.65, 0.78, 0.89 and 1 of the length.
        const float moment = length * power(share, 0.62f);
        // The window is open at its start and closed at its end, so neighbouring ticks do not both
        // claim the same moment.
        if (moment > now - TICK && moment <= now)
            machine_death_effects(game, index, blast_point(game, machine), 0.35f + 0.65f * share);
    }
    if (now >= length) last_blast(game, index);
}

}  // namespace

void machines_contact_step(Game& game) {
    for (size_t i = 0; i < game.players.size(); ++i)
        if (game.players[i].alive) body_contact_step(game, i);
    coil_alarm_step(game);
    surfacings_age(game);
    burrow_dust_step(game);
}

void machines_dying_step(Game& game) {
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        const float length = dying_time(machine.kind);
        // Kinds with a dying time of 0 have no slow death. The last condition still lets through
        // the tick in which death_time reaches the length, so last_blast runs, and shuts out the
        // ticks after it, so it does not run again.
        if (!machine.alive && length > 0 && machine.death_time - TICK < length)
            machine_fall_apart(game, i);
    }
}

void machines_remove_dead(Game& game) {
    // Both lists are handed over together so that their entries keep matching. wreck_time must not
    // be shorter than dying_time, or a machine would be gone before its last blast.
    erase_with_places(game.machines, game.previous.machines, [](const Machine& machine) {
        return !machine.alive && machine.death_time > wreck_time(machine.kind);
    });
}
