/*
 * Turns the sounds that are heard into voices and renders them, block by block, into a stereo bus
 * and a mono send. voice_start picks the recording, corrects its loudness and sets the place at
 * once. Later calls of voice_place move only the goal, and voice_render glides towards it. In a
 * block, voice_render works out level and place before and after, reads and filters the sound
 * once, then mixes it for each ear with its own gain, delay and shadow. Filter states and the last
 * EAR_DELAY frames stay in the Voice, so blocks join without a seam and have to be rendered in
 * order.
 */
#include "audio/voice.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "audio/loudness.h"

namespace {

constexpr float GLIDE_FRAMES = 1440;   // 30 ms
// Frames from full level to silence, since voice_start makes one 576th of it the release for a
// frame.
constexpr float RELEASE_FRAMES = 576;  // of a voice that makes room for another
constexpr float NO_DIRECTION = 70;     // nearer sounds are all around
constexpr float FULL_DIRECTION = 620;  // distance
// Has to stay below EAR_DELAY. Rounded it is 29, and a gliding delay reads one frame further back,
// so 30 of the 32 kept frames are in use at most.
constexpr float EAR_DISTANCE = 28.8f;  // frames that sound takes from ear to ear
constexpr float INAUDIBLE = 0.000001f;

// For a pan from -1, left, to 1.
void ears_place(VoicePlace& place, float pan) {
    // Straight ahead, both ears get the cosine of 45 degrees and keep a delay of 0 and a shadow of
    // 1, with which ear_mix leaves out its filter.
    if (pan == 0) {
        place.left = place.right = {.gain = 0.70710677f};
        return;
    }
    // The 0.88 keeps the far ear from falling silent. A pan of 1 gives 84.6 degrees, so the left
    // gain is still about 0.09 and the right one nearly 1.
    const float angle = (clamp(pan, -1, 1) * 0.88f + 1) * PI / 4;
    const auto ear = [](float gain, float away) {
        // `away` is 0 for the ear that faces the sound and up to 1 for the other, whose cutoff
        // falls from 16000 to 1900. The delay is rounded so that it comes to rest on whole frames,
        // where ear_frames need not interpolate.
        return EarPlace{.gain = gain,
                        .delay = std::round(away * EAR_DISTANCE),
                        .shadow = lowpass_share(16000 * std::pow(0.11875f, away))};
    };
    place.left = ear(std::cos(angle), clamp(pan, 0, 1));
    place.right = ear(std::sin(angle), clamp(-pan, 0, 1));
}

// What is behind the listener sounds duller.
VoicePlace place_of(const HeardSound& heard, float correction, const VoiceSpace& space) {
    // Gain and send take the same correction, so a recording's own loudness doesn't shift the
    // balance between direct sound and room.
    VoicePlace place{.gain = heard.gain * correction, .send = heard.reverb * correction};
    float pan = heard.pan;
    float darkening = 0;
    if (heard.placed) {
        const Vec2 way = ground(heard.pos) - ground(space.listener.pos);
        const Vec2 right = space.listener.right;
        // At least 1, because the direction is divided by it and a sound may be right where the
        // listener stands.
        const float distance = std::max(length(way), 1.0f);
        const float nearer = (distance - NO_DIRECTION) / (FULL_DIRECTION - NO_DIRECTION);
        const float width = space.width * smooth(clamp(nearer, 0, 1));
        // The part of the way that points backwards. With `right` at x 1, z 0, a sound at z +300
        // gives 1 and one at z -300 gives -1, which the max below turns into no darkening.
        const float behind = (way.z * right.x - way.x * right.z) / distance;
        pan = dot(way, right) / distance * width;
        // Fully behind at full width this is 0.62, so a cutoff of 16000 drops to 6080. Near sounds
        // have little width and so are hardly darkened.
        darkening = std::max(behind, 0.0f) * width * 0.62f;
    }
    ears_place(place, pan);
    place.lowpass = lowpass_share(heard.cutoff * (1 - darkening));
    return place;
}

// Covers a share of what is left, not a fixed step: 144 frames close a tenth of the gap, and 1440
// or more close it entirely.
void place_glide(VoicePlace& place, const VoicePlace& goal, size_t frames) {
    const float share = std::min(float(frames) / GLIDE_FRAMES, 1.0f);
    const auto glide = [&](float& value, float to) {
        value = mix(value, to, share);
        // Shares of a gap alone might never close it. Landing exactly on the goal matters, as the
        // shortcuts in source_filter, ear_frames and ear_mix compare with ==.
        if (std::abs(to - value) < 0.0001f) value = to;
    };
    const auto glide_ear = [&](EarPlace& ear, const EarPlace& to) {
        glide(ear.gain, to.gain);
        glide(ear.delay, to.delay);
        glide(ear.shadow, to.shadow);
    };
    glide_ear(place.left, goal.left);
    glide_ear(place.right, goal.right);
    glide(place.gain, goal.gain);
    glide(place.send, goal.send);
    glide(place.lowpass, goal.lowpass);
}

void level_step(Voice& voice, size_t frames) {
    const float change = voice.releasing ? -voice.release : voice.attack;
    voice.level = clamp(voice.level + change * float(frames), 0, 1);
}

// Two filters one after the other.
void source_filter(Voice& voice, std::span<float> sound, float from, float to) {
    // These are copies, which spares the loop from going through the voice. They have to be stored
    // back at the end.
    auto [first, second] = voice.lowpass;
    if (from == 1 && to == 1) {
        // Nothing is filtered, but the states follow the sound, so that a filter that sets in with
        // the next block starts from the current value. `sound` must not be empty, which
        // voice_render ensures by returning early at 0 frames.
        first = second = sound.back();
    } else {
        const Ramp share(from, to, sound.size());
        for (size_t i = 0; i < sound.size(); ++i)
            sound[i] = lowpass(second, lowpass(first, sound[i], share[i]), share[i]);
    }
    voice.lowpass = {first, second};
}

// What arrives at one ear: `sound` with its past in front.
struct EarSound {
    // EAR_DELAY frames of the past, then the frames of this block.
    std::span<const float> sound;
    EarPlace from{};
    EarPlace to{};
    Ramp gain;
};

// Calls `hear` with each frame as it arrives after its delay.
template <class Hear>
void ear_frames(const EarSound& ear, size_t frames, Hear hear) {
    // The first new frame. A delay reaches back from here into the past.
    const float* now = ear.sound.data() + EAR_DELAY;
    if (ear.from.delay == ear.to.delay) {
        now -= size_t(ear.to.delay);
        for (size_t i = 0; i < frames; ++i) hear(i, now[i]);
        return;
    }
    const Ramp delay(ear.from.delay, ear.to.delay, frames);
    for (size_t i = 0; i < frames; ++i) {
        const size_t whole = size_t(delay[i]);
        // A delay of 2.25 takes three quarters of the frame 2 back and one quarter of the frame 3
        // back, so that the sound slides instead of jumping by whole frames.
        const float* const place = now + i - whole;
        hear(i, mix(place[0], place[-1], delay[i] - float(whole)));
    }
}

// Adds to the bus and never clears it, since voices share it. `shadow` is this ear's filter state
// and lasts from block to block.
void ear_mix(const EarSound& ear, float& shadow, std::span<float> bus) {
    if (ear.from.shadow == 1 && ear.to.shadow == 1) {
        ear_frames(ear, bus.size(), [&](size_t i, float x) { bus[i] += x * ear.gain[i]; });
        shadow = ear.sound.back();
        return;
    }
    const Ramp share(ear.from.shadow, ear.to.shadow, bus.size());
    float state = shadow;
    ear_frames(ear, bus.size(),
               [&](size_t i, float x) { bus[i] += lowpass(state, x, share[i]) * ear.gain[i]; });
    shadow = state;
}

}  // namespace

// Correction and natural speed have to be set before the calls of voice_set_pitch and voice_place
// below, which multiply by them. A recording 6 decibels below its sound's gain gets a correction
// of about 2.
Voice voice_start(const BankSound& recording, const HeardSound& heard, VoiceStart how,
                  const VoiceSpace& space) {
    const SoundSpec& spec = SOUND_TABLE[size_t(heard.sound)];
    Voice voice{.active = true,
                .sound = heard.sound,
                .category = spec.category,
                .playback = {.source = variant_decoder(recording, how.variant)},
                .natural_speed = recording.rate / float(SOUND_RATE),
                .correction = factor_of_decibels(spec.gain - recording.level),
                .release = 1 / RELEASE_FRAMES};
    BlockDecoder& source = voice.playback.source;
    const auto blocks = float(source.total / BLOCK_SAMPLES);
    // Rounded down to the start of a block: of 100 blocks, a `from` of 0.505 begins at block 50.
    // The cap of 0.999 keeps the start in front of the end.
    source.position = uint32_t(blocks * clamp(how.from, 0, 0.999f)) * uint32_t(BLOCK_SAMPLES);
    const float frames = float(source.total) / (voice.natural_speed * how.pitch);
    // For the whole recording, even when its beginning is left out. The 1 keeps the length from
    // being 0.
    voice.length = truncate_to<uint32_t>(frames) + 1;
    voice_set_pitch(voice, how.pitch);
    voice_place(voice, heard, space);
    // Without this the voice would glide in from an empty place with a gain of 0.
    voice.place = voice.goal;
    return voice;
}

void voice_place(Voice& voice, const HeardSound& heard, const VoiceSpace& space) {
    voice.heard = heard;
    voice.goal = place_of(heard, voice.correction, space);
}

void voice_set_pitch(Voice& voice, float pitch) {
    voice.speed = playback_speed(voice.natural_speed * pitch);
}

void voice_render(Voice& voice, StereoBus& bus, MonoBus& send) {
    // A voice may begin within a block: with a delay of 100, the first 100 frames of the buses
    // stay untouched and it starts at the next.
    const size_t quiet = std::min<size_t>(voice.delay, BUS_FRAMES);
    const size_t frames = BUS_FRAMES - quiet;
    voice.delay -= uint32_t(quiet);
    if (frames == 0) return;

    // A copy, because place_glide changes the original. The ramps below run from this state to the
    // new one, which keeps gains from jumping between blocks.
    const VoicePlace from = voice.place;
    const float old_level = voice.level;
    voice.elapsed += uint32_t(frames);
    level_step(voice, frames);
    place_glide(voice.place, voice.goal, frames);
    const VoicePlace& to = voice.place;

    // Looks at the level before this block, so the block in which the level reaches 0 is still
    // played as a ramp into silence. The voice ends with the next one.
    const bool faded = voice.releasing && old_level == 0;
    // A voice with an emitter doesn't end with its recording, only by being released.
    const bool ended = voice.heard.emitter == 0 && playback_ended(voice.playback);
    voice.active = !faded && !ended;
    if (!voice.active) return;
    // Both ends of the block count, so that a voice which fades in or out within it is still
    // rendered.
    const float loudest = std::max({from.gain * old_level, from.send * old_level,
                                    to.gain * voice.level, to.send * voice.level});
    if (loudest < INAUDIBLE && !voice.releasing) return;

    std::array<float, EAR_DELAY + BUS_FRAMES> heard;  // filled as far as it is read
    std::ranges::copy(voice.past, heard.begin());
    const auto with_past = std::span(heard).first(EAR_DELAY + frames);
    const auto sound = with_past.subspan(EAR_DELAY);
    playback_read(voice.playback, voice.speed, sound);
    source_filter(voice, sound, from.lowpass, to.lowpass);
    // Comes after the filter, as the ears read filtered sound. With only 10 new frames, the past
    // keeps 22 of its old ones in front of them.
    std::ranges::copy(with_past.last(EAR_DELAY), voice.past.begin());

    // The room gets the sound without the ears' delay and shadow.
    const Ramp send_gain(from.send * old_level, to.send * voice.level, frames);
    for (size_t i = 0; i < frames; ++i) send[quiet + i] += sound[i] * send_gain[i];
    const auto ear = [&](const EarPlace& before, const EarPlace& after) {
        return EarSound{.sound = with_past,
                        .from = before,
                        .to = after,
                        .gain = Ramp(before.gain * from.gain * old_level,
                                     after.gain * to.gain * voice.level, frames)};
    };
    ear_mix(ear(from.left, to.left), voice.shadow_left, std::span(bus.left).subspan(quiet));
    ear_mix(ear(from.right, to.right), voice.shadow_right, std::span(bus.right).subspan(quiet));
}
