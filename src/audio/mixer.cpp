/*
 * Renders sound in chunks of 10 ms, each as two pieces of 5 ms. A chunk first brings the music,
 * the space, the room and the voices in line with what is heard now. Each piece then adds the
 * voices to buses, ducks and joins these, adds the room, dulls the result after blasts, lays the
 * music over it and limits the whole. Gains, filter states and the clock live in the Mixer and
 * carry on from piece to piece, so pieces must be rendered in order.
 */
#include "audio/mixer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/mixer_voices.h"
#include "base/lists.h"

namespace {

constexpr float LOUDEST = 0.9f;  // that the limiter lets through
constexpr float KNEE = 0.85f;    // above it peaks are bent

// The sounds of 5 ms, by what happens to them.
struct Buses {
    StereoBus foreground{};
    StereoBus punch{};  // loud shots and blasts: the others duck
    StereoBus background{};
    MonoBus send{};  // to the room
};

constexpr auto PUNCHES = std::to_array<Sound>({
    Sound::shotgun_fire,
    Sound::rocket_fire,
    Sound::rail_fire,
    Sound::imploder_fire,
    Sound::explosion_near,
    Sound::explosion_small,
    Sound::imploder_blast,
    Sound::break_barrel,
    Sound::boss_slam,
    Sound::death_boss,
    Sound::erupt,
    Sound::land_heavy,
});

StereoBus& one_shot_bus(Buses& buses, const Voice& voice, float drive) {
    // Without drive nothing goes to the punch bus, so nothing ducks either. The gain test keeps
    // faint, distant blasts from pushing the rest down.
    if (drive > 0 && voice.heard.gain > 0.5f && list_has(PUNCHES, voice.sound)) return buses.punch;
    const bool is_step = voice.category == SoundCategory::step;
    const bool is_minor = SOUND_TABLE[size_t(voice.sound)].priority < 3;
    return is_step && is_minor ? buses.background : buses.foreground;
}

StereoBus& loop_bus(Buses& buses, const Voice& voice) {
    const bool is_minor = SOUND_TABLE[size_t(voice.sound)].priority < 3;
    return is_minor || voice.sound == Sound::low_health ? buses.background : buses.foreground;
}

void voices_render(Mixer& mixer, Buses& buses, float drive) {
    for (Voice& voice : mixer.one_shots)
        if (voice.active) voice_render(voice, one_shot_bus(buses, voice, drive), buses.send);
    for (Voice& voice : mixer.loops)
        if (voice.active) voice_render(voice, loop_bus(buses, voice), buses.send);
}

// Under a loud shot everything else steps back within 6 ms, and returns in a third of a second.
Ramp duck_step(Mixer& mixer, float punch) {
    const float old_duck = mixer.duck;
    // Up to a loudness of 0.06 nothing ducks; 0.16 gives 1 - 0.42 * 0.5 = 0.79, and from 0.26 on
    // the gain stays at 0.58.
    const float goal = 1 - 0.42f * clamp((punch - 0.06f) / 0.2f, 0, 1);
    const float frames = goal < old_duck ? 288 : 15840;
    // Each piece covers a share of the way that is left, 240 / 288 going down and 240 / 15840
    // going up, so the return slows as it nears the goal.
    mixer.duck = mix(old_duck, goal, std::min(float(BUS_FRAMES) / frames, 1.0f));
    return {old_duck, mixer.duck};
}

// Makes quiet parts louder and leaves full scale where it is.
float saturated(float value, float drive) {
    // With a drive of 1, 0.1 becomes 0.25 / 1.15 = 0.22 while 1 stays 1. With a drive of 0 the
    // value passes unchanged.
    const float strength = 1.5f * drive;
    return (1 + strength) * value / (1 + strength * std::abs(value));
}

StereoBus buses_join(const Buses& buses, Ramp duck, float drive) {
    StereoBus mix;
    const auto join = [&](auto side) {
        for (size_t i = 0; i < BUS_FRAMES; ++i) {
            const float others = (buses.foreground.*side)[i] + (buses.background.*side)[i];
            (mix.*side)[i] = duck[i] * others + saturated((buses.punch.*side)[i], drive);
        }
    };
    join(&StereoBus::left);
    join(&StereoBus::right);
    return mix;
}

// After a blast the ears hear dully for a while.
void deafen(Mixer& mixer, StereoBus& mix) {
    if (mixer.deafness <= 0.004f) {
        mixer.deafness = 0;
        mixer.deaf_gain = 1;
        // The filter states follow the last sample while hearing is clear, so the filter starts
        // without a jump at the next blast.
        mixer.deaf_left = mix.left.back();
        mixer.deaf_right = mix.right.back();
        return;
    }
    // The cutoff falls from 16000 Hz to 880 Hz at full deafness, by way of some 3750 Hz at half.
    const float share = lowpass_share(16000 * std::pow(0.055f, mixer.deafness));
    const float old_gain = std::exchange(mixer.deaf_gain, 1 - 0.3f * mixer.deafness);
    const Ramp gain(old_gain, mixer.deaf_gain);
    for (size_t i = 0; i < BUS_FRAMES; ++i) {
        mix.left[i] = gain[i] * lowpass(mixer.deaf_left, mix.left[i], share);
        mix.right[i] = gain[i] * lowpass(mixer.deaf_right, mix.right[i], share);
    }
    // Fades with a time constant of 0.55 s, so full deafness takes about 3 s to drop below the
    // 0.004 that ends it.
    mixer.deafness *= std::exp(-float(BUS_FRAMES) / 26400);
}

void bus_scale(StereoBus& bus, float gain) {
    for (float& value : bus.left) value *= gain;
    for (float& value : bus.right) value *= gain;
}

float peak(const StereoBus& bus) {
    float highest = 0;
    for (const float value : bus.left) highest = std::max(highest, std::abs(value));
    for (const float value : bus.right) highest = std::max(highest, std::abs(value));
    return highest;
}

// Down at once, up again within 180 ms.
Ramp limiter_step(Mixer& mixer, float loudest) {
    const float old_gain = mixer.limiter;
    const float goal = loudest > LOUDEST ? LOUDEST / loudest : 1;
    // A peak of 1.8 asks for a gain of 0.5 and gets it within this piece. The way up takes 1/36 of
    // the remaining distance in each piece.
    mixer.limiter = goal < old_gain ? goal : mix(old_gain, goal, float(BUS_FRAMES) / 8640);
    return {old_gain, mixer.limiter};
}

int16_t sample_of(float value) {
    const float size = std::abs(value);
    if (size > KNEE) {
        // The bend starts at the slope of a straight line and nears 1 without reaching it, so the
        // integer cannot overflow: 1.0 comes out as 0.85 + 0.15 * 0.5 = 0.925.
        const float above = (size - KNEE) / (1 - KNEE);
        value = std::copysign(KNEE + (1 - KNEE) * above / (above + 1), value);
    }
    return truncate_to<int16_t>(value * 32767);
}

void bus_write(const StereoBus& bus, Ramp gain, std::span<SoundFrame> out) {
    for (size_t i = 0; i < BUS_FRAMES; ++i)
        out[i] = {sample_of(bus.left[i] * gain[i]), sample_of(bus.right[i] * gain[i])};
}

// 5 ms, half a chunk.
void piece_render(Mixer& mixer, std::span<SoundFrame> out) {
    const AudioSettings& settings = mixer.settings;
    Buses buses;
    voices_render(mixer, buses, settings.drive);
    const float punch = loudness(buses.punch);
    // Background sounds are left out, so minor steps and minor loops do not count as effects
    // against the music.
    const float effects = std::max(loudness(buses.foreground), punch);
    StereoBus mix = buses_join(buses, duck_step(mixer, punch), settings.drive);
    room_render(mixer.room, buses.send, settings.room, mix);
    deafen(mixer, mix);
    bus_scale(mix, settings.effects);
    // The music joins after deafen and the effects gain, so neither touches it; only the volume
    // and the limiter do.
    decks_render(mixer.decks, settings.music, effects, mix);
    bus_scale(mix, settings.volume);
    bus_write(mix, limiter_step(mixer, peak(mix)), out);
    mixer.clock += BUS_FRAMES;
}

}  // namespace

void mixer_render_chunk(Mixer& mixer, const HeardNow& heard,
                        std::span<SoundFrame, SOUND_CHUNK> out) {
    decks_follow(mixer.decks, mixer.tracks, heard.music, heard.sting);
    // Set before any voice is placed or started, as loops_follow and one_shots_start read it too.
    mixer.space = {.listener = heard.listener, .width = mixer.settings.width};
    for (Voice& voice : mixer.one_shots)
        if (voice.active && voice.heard.placed) voice_place(voice, voice.heard, mixer.space);
    room_follow(mixer.room, heard.room);
    // A weaker blast does not shorten the deafness of a stronger one.
    mixer.deafness = std::max(mixer.deafness, clamp(heard.deafen, 0, 1));
    loops_follow(mixer, heard.loops);
    one_shots_start(mixer, heard.one_shots);
    piece_render(mixer, out.first(BUS_FRAMES));
    piece_render(mixer, out.last(BUS_FRAMES));
}

void heard_begun(HeardNow& heard) {
    // Loops, listener, room and music stay, for they tell what goes on. Emptying the loops here
    // would make the mixer fade them out.
    heard.one_shots.clear();
    heard.deafen = 0;
    heard.sting.reset();
}

std::vector<SoundFrame> mixer_render_ticks(Mixer& mixer, std::span<const HeardNow> ticks) {
    // Three ticks last as long as five chunks. A rest too short for a chunk is dropped: 4 ticks
    // give 6 chunks.
    const size_t chunks = ticks.size() * 5 / 3;
    std::vector<SoundFrame> sound(chunks * SOUND_CHUNK);
    size_t begun = 0;  // ticks
    for (size_t chunk = 0; chunk < chunks; ++chunk) {
        // Chunks 0 to 4 take ticks 0, 0, 1, 1 and 2. No tick is skipped, so no one-shot is lost,
        // and only the first chunk of a tick starts its one-shots.
        const size_t tick = chunk * 3 / 5;
        HeardNow heard = ticks[tick];
        if (tick < begun) heard_begun(heard);
        begun = tick + 1;
        const auto out = std::span(sound).subspan(chunk * SOUND_CHUNK);
        mixer_render_chunk(mixer, heard, out.first<SOUND_CHUNK>());
    }
    return sound;
}

// Voices that are fading out still count.
uint32_t mixer_voices(const Mixer& mixer) {
    const auto active = [](const auto& voices) {
        return std::ranges::count(voices, true, &Voice::active);
    };
    return uint32_t(active(mixer.one_shots) + active(mixer.loops));
}
