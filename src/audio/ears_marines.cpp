/*
 * Finds the sounds of each marine by holding its present state against a record kept from the tick
 * before. For every marine the weapon, arrival, life, movement and wounds are heard in turn, and
 * only then is the record renewed, since all of them read the old values. Stride, time in the air
 * and cooldowns also live in the record but are run by the functions that use them. All sounds but
 * the heartbeat leave through marine_emit and marine_loop, which choose between the listener's ear
 * and a place in the world.
 */
#include <algorithm>
#include <array>

#include "audio/ears_marines.h"
#include "audio/place.h"
#include "levels/world.h"

// Marines as they move, are hurt, go down and come back. Nothing of it is an event: each is
// compared with what it was a tick ago.

namespace {

constexpr float OTHERS_GAIN = 0.8f;
constexpr uint32_t FIRST_MARINE_EMITTER = 0x1000000;
// Takes number 9 of the block that marine_loop would give to id 0, so no loop of a marine may use
// that number.
constexpr uint32_t LOW_HEALTH_EMITTER = FIRST_MARINE_EMITTER + 9;

// Copies only what is compared with the next tick. Timers, stride and highest point are left
// alone, as they must run on.
void record_renew(MarineEarRecord& record, const Player& marine) {
    record.weapon = marine.gear.weapon;
    record.pos = marine.pos;
    record.health = marine.health;
    record.armour = marine.armour;
    record.action = marine.gear.hands;
    record.action_time = marine.gear.hands_time;
    record.lock_progress = marine.gear.lock;
    record.shoulder_time = marine.gear.shoulder_time;
    record.shoulder_charge = marine.gear.shoulder_charge;
    // -1 lies before every moment of an arrival, so that even one at 0 seconds is crossed in the
    // first tick.
    record.arrival_time = marine.state == IN_PLAY ? -1 : marine.state_time;
    record.alive = marine.alive;
    record.downed = marine_is_downed(marine);
    record.grounded = marine.on_ground;
    record.not_in_play = marine.state != IN_PLAY;
}

// A little above the ground.
Vec3 feet_of(const HeardMarine& m) {
    return raised(m.now.pos, -39);
}

// --- Coming into the sector, going down and coming back

// Seconds of an arrival at which the marine steps out and takes up its weapon; beam and landing
// stand in ARRIVALS.
struct ArrivalMoments {
    uint8_t state;
    float step;
    float arming;
    float pitch;
};
// The state is the index here, as it is for ARRIVALS, so the rows keep the order of the arriving
// states.
constexpr auto ARRIVAL_MOMENTS = std::to_array<ArrivalMoments>({
    {ARRIVING_SHORT, 1.0469f, 1.3228f, 1.15f},
    {ARRIVING_LONG,  2.32f,   2.72f,   1    },
});

void landing_heard(const HeardMarine& m, Vec3 place, float pitch) {
    marine_emit(m, Sound::beam_start, place);
    marine_emit(m, Sound::rail_fire, place, {.gain = 0.85f, .pitch = 0.9f});
    marine_emit(m, Sound::land_heavy, place, {.gain = 0.9f, .delay = 0.03f});
    // The delays shrink with the higher pitch of the short arrival: the last spark comes after
    // 0.74 seconds instead of 0.85.
    marine_emit(m, Sound::spark, place, {.gain = 0.9f, .delay = 0.22f / pitch});
    marine_emit(m, Sound::spark, place, {.gain = 0.7f, .delay = 0.5f / pitch});
    marine_emit(m, Sound::spark, place, {.gain = 0.5f, .delay = 0.85f / pitch});
}

void arrival_heard(const HeardMarine& m) {
    if (!marine_arrives(m.now)) return;
    const Arrival& times = ARRIVALS[m.now.state];
    const ArrivalMoments& moments = ARRIVAL_MOMENTS[m.now.state];
    const float now = m.now.state_time;
    // One that was missed for long is not made up for.
    const auto is_now = [&](float moment) {
        // Each moment is crossed in one tick only: as the time goes from 1.31 to 1.33, 1.3228
        // counts, and in the next tick the old time is already past it.
        return m.was.arrival_time < moment && moment <= now && now - moment < 0.25f;
    };
    const Vec3 place = raised(m.now.pos, -20);
    if (is_now(times.beam_start))
        marine_emit(m, Sound::rail_charge, place, {.gain = 0.8f, .pitch = 1.25f * moments.pitch});
    if (is_now(times.landing)) landing_heard(m, place, moments.pitch);
    if (is_now(moments.step)) marine_emit(m, Sound::step_boot, feet_of(m));
    if (is_now(moments.arming)) marine_emit(m, weapon_arming_sound(m.now.gear.weapon), place);
}

void life_heard(const HeardMarine& m) {
    const bool downed = marine_is_downed(m.now);
    // A marine that is downed and then dies is heard twice, since a downed one may still be alive
    // in the record.
    const bool falls = m.was.alive && (!m.now.alive || (downed && !m.was.downed));
    const bool rises = m.now.alive && (!m.was.alive || (m.was.downed && !downed));
    if (falls) marine_emit(m, Sound::player_death, m.now.pos);
    if (rises) marine_emit(m, Sound::respawn, m.now.pos);
}

// --- Feet

constexpr auto FOOTSTEPS = std::to_array<Sound>({
    Sound::foot_plate,
    Sound::foot_grate,
    Sound::foot_concrete,
    Sound::foot_rock,
    Sound::foot_dirt,
});
// The surface is the index and none stands for the count, so a new surface needs its row here.
static_assert(FOOTSTEPS.size() == size_t(Surface::none));

Sound footstep(const HeardMarine& m) {
    return FOOTSTEPS[size_t(footstep_surface(m.game.level, m.now))];
}

void landing_on_feet_heard(const HeardMarine& m) {
    const float drop = std::max(m.was.highest_y - m.now.pos.y, 0.0f);
    // A drop of 65 gives 0.95, and from about 110 on the gain stays at 1.3. The footstep below it
    // is held at 1.3 as well.
    const float gain = std::min(drop / 130 + 0.45f, 1.3f);
    const Vec3 feet = feet_of(m);
    marine_emit(m, footstep(m), feet, {.gain = 1.3f * std::min(gain, 1.0f), .pitch = 0.9f});
    marine_emit(m, Sound::land, feet,
                {.gain = gain, .pitch = 1.06f - 0.0008f * std::min(drop, 200.0f)});
}

void steps_heard(const HeardMarine& m, float way, float speed) {
    // Steps grow longer with speed: 58 units at rest would be 93 at a speed of 320. What is walked
    // beyond a step is carried over, so that the pace does not depend on the ticks.
    const float stride = 58 + 0.11f * speed;
    if (speed > 36) {
        m.was.stride += way;
        if (m.was.stride >= stride) {
            const float gain = 0.5f + 0.5f * std::min(speed / RUN_SPEED, 1.0f);
            marine_emit(m, footstep(m), feet_of(m), {.gain = gain, .reverb = 0.62f * gain});
            m.was.stride -= stride;
        }
    }
    // Shorter hops, as over an edge or a stair, make no landing.
    if (m.was.airborne_time > 0.2f) {
        landing_on_feet_heard(m);
        // The landing already had its footstep, so the next one is a whole stride away.
        m.was.stride = 0;
    }
    m.was.airborne_time = 0;
    // Renewed in every tick on the ground, so that a fall is measured from where the feet left it.
    m.was.highest_y = m.now.pos.y;
}

void jump_heard(const HeardMarine& m) {
    const Vec3 feet = feet_of(m);
    marine_emit(m, Sound::jump, feet);
    const bool is_thrown = m.now.velocity.y > 408;  // by a jump pad
    if (!is_thrown) return;
    marine_emit(m, Sound::leap_spring, feet, {.gain = 1.3f, .pitch = 0.8f});
    marine_emit(m, Sound::vent_cool, feet, {.gain = 0.9f, .pitch = 1.25f, .delay = 0.03f});
}

void flight_heard(const HeardMarine& m) {
    // A guest whom a blast has thrown is lifted to where the host has it, and did not jump.
    const bool rises = m.now.pos.y > m.was.pos.y + 1.5f && m.now.velocity.y > 60;
    // The record still says grounded in the first tick of a flight alone, so a jump is heard once.
    if (m.was.grounded && rises) jump_heard(m);
    m.was.airborne_time += TICK;
    m.was.highest_y = std::max(m.was.highest_y, m.now.pos.y);
    // The loop lasts only while it is offered: it ends when the key is let go or the hover is used
    // up, and does not start during a fast rise.
    const bool hovers = m.now.jump_held && m.now.hover_left > 0 && m.now.velocity.y < 90;
    if (!hovers) return;
    const float gain = m.is_own ? 0.7f : 1;
    marine_loop(m, 12, Sound::hover_wraith, raised(m.now.pos, -30), {.gain = gain, .pitch = 1.4f});
}

void movement_heard(const HeardMarine& m) {
    const float way = length(ground(m.now.pos - m.was.pos));
    // So long a way in one tick is no walking. The speed of 0 keeps the feet silent and sets the
    // stride back.
    const bool is_teleport = way >= 120;
    // A guest's mates move whenever news of them comes.
    const bool is_told = m.game.is_predicted && !m.is_own;
    // Positions that come in jumps would give a speed of 0 in one tick and far too much in the
    // next, so the velocity is used.
    const float fast = is_told ? length(ground(m.now.velocity)) : way / TICK;
    const float speed = is_teleport ? 0 : std::min(fast, 384.0f);
    // The first step after standing comes early.
    if (speed < 12) m.was.stride = 0.6f * (58 + 0.11f * speed);
    if (m.now.on_ground)
        steps_heard(m, way, speed);
    else
        flight_heard(m);
}

// --- Wounds

void wounds_heard(const HeardMarine& m) {
    m.was.hurt_cooldown -= TICK;
    const int lost = m.was.health - m.now.health;
    const bool hits_armour = m.now.armour < m.was.armour;
    // Losses of one or two points stay silent unless armour is hit too. What is lost during the
    // cooldown is not made up for, as the record moves on in every tick.
    if (m.was.hurt_cooldown > 0 || (lost <= 2 && !hits_armour)) return;
    m.was.hurt_cooldown = 0.28f;
    if (hits_armour) marine_emit(m, Sound::hurt_armor, m.now.pos);
    if (lost <= 2) return;
    // A loss of 10 gives 0.85; from 22 on it stays at 1.15. After a hit on armour the cry waits
    // 0.05 seconds, so that the two can be told apart.
    const float gain = std::min(float(lost) / 40 + 0.6f, 1.15f);
    marine_emit(m, Sound::hurt, m.now.pos,
                {.gain = gain, .delay = hits_armour ? 0.05f : 0, .reverb = 0.62f * gain});
}

// The own heart, the faster the worse it gets.
void low_health_heard(const HeardMarine& m) {
    if (!m.is_own || !m.now.alive || m.now.health >= 26) return;
    // From 0 at a health of 25 towards 1 at none. A health of 5 gives 0.8, hence a gain of 0.92
    // and a pitch of 1.14.
    const float need = 1 - float(m.now.health) / 25;
    ears_loop_offer(m.ears, {.gain = 0.6f + 0.4f * need,
                             .pitch = 1 + 0.18f * need,
                             .emitter = LOW_HEALTH_EMITTER,
                             .sound = Sound::low_health});
}

void marine_heard(const HeardMarine& m) {
    weapon_heard(m);
    arrival_heard(m);
    shoulder_weapon_heard(m);
    life_heard(m);
    movement_heard(m);
    wounds_heard(m);
    low_health_heard(m);
    record_renew(m.was, m.now);
}

}  // namespace

void marine_emit(const HeardMarine& m, Sound sound, Vec3 place, Playing how) {
    if (m.is_own) return ears_emit_own(m.ears, sound, how);
    how.gain *= OTHERS_GAIN;
    ears_emit(m.ears, m.game, sound, place, how);
}

void marine_loop(const HeardMarine& m, uint32_t number, Sound sound, Vec3 place, Playing how) {
    // Each id has a block of 256 numbers: loop 12 of id 2 becomes 0x100020C. Numbers from 256 on
    // would run into the next marine's block.
    const uint32_t emitter = FIRST_MARINE_EMITTER + 256u * m.now.id + number;
    if (!m.is_own)
        return ears_loop_candidate(m.ears, m.game, emitter, sound, place, OTHERS_GAIN * how.gain,
                                   how.pitch);
    ears_loop_offer(m.ears, {.gain = how.gain,
                             .reverb = how.reverb,
                             .pitch = how.pitch,
                             .emitter = emitter,
                             .sound = sound});
}

void marines_heard(EarsState& ears, const Game& game) {
    // Records of those who left go first, so an id that comes back later starts afresh.
    std::erase_if(ears.marines, [&](const MarineEarRecord& record) {
        return std::ranges::find(game.players, record.id, &Player::id) == game.players.end();
    });
    for (const Player& marine : game.players) {
        const auto record = std::ranges::find(ears.marines, marine.id, &MarineEarRecord::id);
        if (record != ears.marines.end()) {
            // The record is handed on by reference, so nothing that hears a marine may add to or
            // remove from ears.marines.
            marine_heard({ears, game, marine, *record, &marine == local_marine(game)});
            continue;
        }
        // Whoever joins is heard from the next tick on.
        record_renew(ears.marines.emplace_back(MarineEarRecord{.stride = 30, .id = marine.id}),
                     marine);
    }
}
