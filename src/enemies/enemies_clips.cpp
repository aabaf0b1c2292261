/*
 * Picks one animation clip and phase for a machine and keeps the record needed to blend from clip
 * to clip. machine_pick_clip looks at death first, then at whether the machine has a body, and
 * hands over to the matching helper, which goes by state. A choice without a phase is a loop that
 * machine_clip_step runs by the machine's own clock. That step moves time on by one TICK per call
 * and compares clip names, so a change of state that keeps the name starts no new blend.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/enemies_states.h"

// Which clip shows what a machine does.

namespace {

using enum MachineState;

// An attack with one clip for all of it shows the first part as its wind-up.
constexpr float SHARED_WINDUP = 0.4f;
// Lies in the attack's share of the clip: with the wind-up ending at 0.4, it is reached at (0.58 -
// 0.4) / 0.6 = 0.3 of the attack.
constexpr float SHARED_EVENTS[] = {0.58f};

float part_of_turn(float value) {
    return remainder_of(value, 1.0f);
}

bool shares_clip(const MachineAttack& chosen) {
    return chosen.shared_clip || chosen.windup_clip == chosen.attack_clip;
}

ClipChoice ready_clip(const Machine& machine) {
    // Movement is tested first, so a closed or crouched machine still shows its steps while it
    // walks.
    if (machine.walk.moved || machine.walk.stepping) {
        const bool runs = machine.kind == MachineKind::lasher && machine.awake;
        // The walk's phase is in radians: half of TAU gives 0.5 of the clip.
        return {.phase = part_of_turn(machine.walk.phase / TAU), .name = runs ? "run" : "walk"};
    }
    if (machine.closed) return {.name = "closed"};
    // Phase 1 holds the last pose of the clip that the crouch state plays through, so the change
    // to ready shows no jump.
    if (machine.crouched) return {.phase = 1, .name = "crouch"};
    return {.name = "idle"};
}

ClipChoice windup_clip(const Machine& machine, float progress, float blend) {
    const MachineAttack& chosen = machine_current_attack(machine);
    // Spinning loops every 0.6 s of state time instead of stretching over the wind-up: at 1.5 s it
    // has made 2.5 turns and the phase is 0.5.
    if (chosen.windup_clip == "spin")
        return {.phase = part_of_turn(machine.state_time / 0.6f), .name = "spin"};
    if (shares_clip(chosen))
        return {.phase = SHARED_WINDUP * progress,
                .name = chosen.windup_clip,
                .events = SHARED_EVENTS,
                .blend = blend};
    return {.phase = progress, .name = chosen.windup_clip, .blend = blend};
}

ClipChoice attack_clip(const Machine& machine, float progress, float blend) {
    const MachineAttack& chosen = machine_current_attack(machine);
    // Goes on from where windup_clip stopped, at 0.4, and reaches 1 as the attack ends.
    if (shares_clip(chosen))
        return {.phase = mix(SHARED_WINDUP, 1, progress),
                .name = chosen.attack_clip,
                .events = SHARED_EVENTS};
    return {
        .phase = progress,
        .name = chosen.attack_clip,
        .events = {chosen.event_times.begin(), chosen.event_times.size()},
        .blend = blend
    };
}

ClipChoice living_clip(const Machine& machine) {
    const float progress = machine_progress(machine);
    // machine_clip_step caps this at 0.12 s, so it matters only for states shorter than 0.4 s.
    const float blend = 0.3f * machine.state_length;
    switch (machine.state) {
        case ready:
            return ready_clip(machine);
        case alert:
            return {.phase = progress, .name = "alert"};
        case windup:
            return windup_clip(machine, progress, blend);
        case attack:
            return attack_clip(machine, progress, blend);
        case recover:
            return {.phase = progress, .name = machine_current_attack(machine).recover_clip};
        case deploy:
            return {.phase = progress, .name = "deploy"};
        case hold:
            // Just the lasher pulls while holding, in loops of 0.8 s; other kinds give no phase
            // and loop by the clock.
            if (machine.kind != MachineKind::lasher) return {.name = "hold"};
            return {.phase = part_of_turn(machine.state_time / 0.8f), .name = "pull"};
        case aim:
            return {.phase = progress, .name = "aim"};
        case beam:
            return {.phase = progress, .name = "beam"};
        case undeploy:
            return {.phase = progress, .name = "undeploy"};
        case roll:
            return {.phase = progress, .name = "roll", .blend = blend};
        case crouch:
            return {.phase = progress, .name = "crouch"};
        case leap:
            return {.phase = progress, .name = "leap", .blend = blend};
        case land:
            return {.phase = progress, .name = "land", .blend = blend};
        case dash:
            return {.phase = progress, .name = "dash", .blend = blend};
        case charge:
            return {.phase = part_of_turn(machine.walk.phase / TAU), .name = "run"};
    }
    return {};
}

ClipChoice coil_clip(const Machine& machine) {
    const float progress = machine_progress(machine);
    if (machine.state == windup) return {.phase = progress, .name = "rear"};
    if (machine.state == attack) return {.phase = progress, .name = "bite"};
    const bool slithers = machine.state == ready && machine.walk.moved;
    return {.name = slithers ? "slither" : "idle"};
}

// Goes by the attack's place in the list: 0 is the breath and 1 the drill, so reordering that list
// changes what is shown. Any other index idles through wind-up and attack.
ClipChoice serpent_clip(const Machine& machine) {
    const float progress = machine_progress(machine);
    const bool breath = machine.attack.index == 0;
    const bool drill = machine.attack.index == 1;
    switch (machine.state) {
        case windup:
            if (breath) return {.phase = progress, .name = "open"};
            return {.name = drill ? "drill" : "idle"};
        case attack:
            return {.name = breath ? "breathe" : drill ? "drill" : "idle"};
        case recover:
            if (breath) return {.phase = progress, .name = "close"};
            return {.name = "idle"};
        case deploy:
        case hold:
        case undeploy:
        case leap:
            return {.name = "drill"};
        default:
            return {.name = "idle"};
    }
}

// Large machines shake, faster and faster, before they fall.
ClipChoice death_clip(const Machine& machine) {
    const float shakes = dying_time(machine.kind);
    const float length = timings_of(machine.kind).death_length;
    const float time = machine.death_time;
    // With a body, one clip covers both the shaking and the fall, then stays on its last pose.
    if (machine.body) return {.phase = std::min(time / (shakes + length), 1.0f), .name = "die"};
    // Returning here when shakes is 0 also keeps the division below from being reached.
    if (time >= shakes) return {.phase = std::min((time - shakes) / length, 1.0f), .name = "death"};
    // The rate climbs from 2.5 turns a second to 8.5 as time nears shakes, since the squared term
    // adds 6 * time / shakes to it.
    const float turns = time * (2.5f + 3 * time / shakes);
    // The absolute sine peaks twice a turn and keeps the phase between 0.15 and 0.65.
    return {.phase = std::abs(sine(turns * TAU)) * 0.5f + 0.15f, .name = "hurt", .blend = 0.05f};
}

}  // namespace

ClipChoice machine_pick_clip(const Machine& machine) {
    if (!machine.alive) return death_clip(machine);
    if (!machine.body) return living_clip(machine);
    // Any body that isn't a coil gets the serpent's clips, so a new kind with a body needs its own
    // case here.
    return machine.body->kind == MachineKind::coil ? coil_clip(machine) : serpent_clip(machine);
}

void machine_flinch(Machine& machine) {
    // A hit during a running flinch leaves it alone, so rapid fire can't keep setting it back to
    // its start.
    if (machine.hurt.time < 0.03f) machine.hurt.time = FLINCH_TIME;
}

void machine_clip_step(Machine& machine) {
    const ClipChoice choice = machine_pick_clip(machine);
    ActionClips& anim = machine.anim;
    // The wrap at 1000 s is a whole number of both the 1 s and 2 s loops below, so they don't jump
    // there.
    anim.anim_clock = std::fmod(anim.anim_clock + TICK, 1000.0f);
    if (choice.name == anim.clip.action) {
        anim.clip_time += TICK;
    } else {
        // A clip that has hardly begun to show is left out, else the pose would jump to it.
        if (anim.clip_time >= anim.clip_blend / 2) anim.prev_clip = anim.clip;
        anim.clip_time = 0;
        anim.clip_blend = std::min(choice.blend, 0.12f);
    }
    const float seconds = choice.name == "idle" ? 2 : 1;  // of a loop by its own clock
    // Must come after prev_clip has been saved, as it overwrites the old clip. Without a phase of
    // its own, at clock 3.5 an idle is at 0.75 and another loop at 0.5.
    anim.clip = {.action = choice.name,
                 .marks = choice.events,
                 .phase = choice.phase.value_or(part_of_turn(anim.anim_clock / seconds))};
}
