/*
 * Decides which sounds get a voice in the mixer and which voices must give way. A one-shot has to
 * be loud enough, far enough in time from the last start of its sound, and strong enough to find
 * room in its category and among all one-shots. Loops are compared with the list of each chunk:
 * those still listed are moved and retuned, those missing fade out, and new ones fade in. Both
 * kinds draw their recordings from shuffled bags and share the mixer's random numbers. The mixer's
 * space and clock must be up to date before either is called.
 */
#include "audio/mixer_voices.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/loudness.h"
#include "base/random.h"

namespace {

// Fading voices are not counted against this, which leaves 28 of the 64 for them.
constexpr size_t MOST_ONE_SHOTS = 36;  // the other voices have room to fade
constexpr float TOO_QUIET = 0.001f;

// How many single sounds of a category are heard at once.
struct CategoryLimit {
    SoundCategory category{};
    size_t voices = 0;
};
constexpr auto CATEGORY_LIMITS = std::to_array<CategoryLimit>({
    {SoundCategory::own_weapon,     8},
    {SoundCategory::machine_weapon, 6},
    {SoundCategory::impact,         7},
    {SoundCategory::blast,          5},
    {SoundCategory::step,           6},
    {SoundCategory::machinery,      6},
    {SoundCategory::machine_voice,  5},
    {SoundCategory::marine,         6},
    {SoundCategory::works,          6},
    {SoundCategory::distant,        4},
    {SoundCategory::continuous,     0},
});
static_assert(table_is_complete(CATEGORY_LIMITS, &CategoryLimit::category));

// Sounds that follow each other in the listing.
struct SoundRange {
    // Both ends belong to the range. It follows the order of the enum, so a sound inserted between
    // them gets the same value.
    Sound first{};
    Sound last{};
};

// The value of the first row that holds the sound.
template <class Value, size_t N>
Value range_value(const std::array<std::pair<SoundRange, Value>, N>& rows, Sound sound,
                  Value otherwise) {
    for (const auto& [range, value] : rows)
        if (sound >= range.first && sound <= range.last) return value;
    return otherwise;
}

// Seconds from one start of a sound to the next: closer together they would only be louder.
constexpr auto GAPS = std::to_array<std::pair<SoundRange, float>>({
    {{Sound::nailgun_fire, Sound::nailgun_fire},       0.05f},
    {{Sound::hit_weak, Sound::hit_weak},               0.05f},
    {{Sound::explosion_near, Sound::explosion_far},    0.07f},
    {{Sound::explosion_small, Sound::explosion_small}, 0.07f},
    {{Sound::debris, Sound::debris},                   0.07f},
    {{Sound::shot_far, Sound::shot_far},               0.12f},
    {{Sound::step_claw, Sound::step_claw},             0.03f},
    {{Sound::step_patter, Sound::step_patter},         0.03f},
    {{Sound::hurt, Sound::hurt_armor},                 0.2f },
});
constexpr float USUAL_GAP = 0.035f;

// Seconds.
struct LoopFades {
    // These values hold for loops without a row in FADES.
    float in = 0.08f;
    float out = 0.15f;
};
constexpr auto FADES = std::to_array<std::pair<SoundRange, LoopFades>>({
    {{Sound::lightning_loop, Sound::lightning_loop},   {0.03f, 0.07f} },
    {{Sound::beam_siege, Sound::beam_void},            {0.03f, 0.07f} },
    {{Sound::beam_burn, Sound::beam_burn},             {0.03f, 0.07f} },
    {{Sound::rail_charge, Sound::rail_charge},         {0.003f, 0.05f}},
    {{Sound::swarm_lock, Sound::swarm_lock},           {0.003f, 0.05f}},
    {{Sound::imploder_charge, Sound::imploder_charge}, {0.003f, 0.05f}},
    {{Sound::aim_rise, Sound::aim_rise},               {0.003f, 0.05f}},
    {{Sound::arm_fist, Sound::arm_imploder},           {0.001f, 0.06f}},
    {{Sound::engine_overlord, Sound::engine_arsenal},  {0.8f, 0.6f}   },
    {{Sound::amb_dock, Sound::amb_citadel},            {1.5f, 1.2f}   },
});

int64_t frames_of(float seconds) {
    return truncate_to<int64_t>(seconds * float(SOUND_RATE));
}

Voice* free_voice(std::span<Voice> voices) {
    const auto voice = std::ranges::find(voices, false, &Voice::active);
    return voice == voices.end() ? nullptr : &*voice;
}

// A sound that is nearly over gives way sooner.
float score_now(const Voice& voice) {
    // The discount grows with the part already played, up to 14 points or two steps of priority. A
    // voice with a score of 20 counts as 13 halfway through.
    return voice.score - 14 * std::min(float(voice.elapsed) / float(voice.length), 1.0f);
}

// Where `most` of the voices that count sound already, the weakest of them gives way, unless the
// new sound is weaker still: then the answer is false.
bool voice_make_room(Mixer& mixer, size_t most, float score, auto counts) {
    size_t count = 0;
    Voice* weakest = nullptr;
    for (Voice& voice : mixer.one_shots) {
        // A voice that is already giving way has left its place and must not be chosen again.
        if (!voice.active || voice.releasing || !counts(voice)) continue;
        ++count;
        if (!weakest || score_now(voice) < score_now(*weakest)) weakest = &voice;
    }
    if (count < most) return true;
    // With equal scores the new sound wins. No weakest voice at this point means that the limit is
    // 0.
    if (!weakest || score < score_now(*weakest)) return false;
    // The voice only begins to fade and keeps its slot meanwhile, so the caller still has to look
    // for a free one.
    weakest->releasing = true;
    return true;
}

// The weapon of somebody else is no own weapon.
SoundCategory counted_category(const HeardSound& heard, const SoundSpec& spec) {
    const bool others = spec.category == SoundCategory::own_weapon && heard.placed;
    return others ? SoundCategory::machine_weapon : spec.category;
}

// Each time a little different.
Voice one_shot_voice(Mixer& mixer, HeardSound heard) {
    const size_t variant = mixer_next_variant(mixer, heard.sound);
    const float jitter = SOUND_TABLE[size_t(heard.sound)].jitter;
    // A jitter of 0.05 gives between 0.95 and 1.05 times the pitch asked for.
    const float pitch = (1 + jitter * (2 * random_unit(mixer.rng) - 1)) * heard.pitch;
    // Up to 1.2 dB either way, a factor of about 0.87 to 1.15. The reverb gets the same factor, so
    // the balance between the sound and its room stays.
    const float louder = factor_of_decibels(1.2f * (2 * random_unit(mixer.rng) - 1));
    heard.gain *= louder;
    heard.reverb *= louder;
    return voice_start(mixer.bank[size_t(heard.sound)], heard, {.variant = variant, .pitch = pitch},
                       mixer.space);
}

void one_shot_start(Mixer& mixer, const HeardSound& heard) {
    // Beyond saving voices, the limit keeps a gain of 0 away from the logarithm in the score.
    if (mixer.bank[size_t(heard.sound)].count == 0 || heard.gain < TOO_QUIET) return;
    const int64_t delay = frames_of(std::max(heard.delay, 0.0f));
    const int64_t start = mixer.clock + delay;
    LastStarts& last_starts = heard.placed ? mixer.placed_starts : mixer.own_starts;
    std::optional<int64_t>& last_start = last_starts[size_t(heard.sound)];
    const int64_t gap = std::lround(range_value(GAPS, heard.sound, USUAL_GAP) * float(SOUND_RATE));
    // Delays can put this start before the last one noted, hence the absolute value. The usual gap
    // is 0.035 * 48000 = 1680 frames.
    if (last_start && std::abs(start - *last_start) < gap) return;

    const SoundSpec& spec = SOUND_TABLE[size_t(heard.sound)];
    // One step of priority weighs 7 dB, a little more than a halving of the gain, which costs 6.
    const float score = decibels_of(heard.gain) + spec.gain + 7 * float(spec.priority);
    const SoundCategory category = counted_category(heard, spec);
    const auto is_alike = [&](const Voice& voice) { return voice.category == category; };
    const auto is_any = [](const Voice&) { return true; };
    const size_t most = CATEGORY_LIMITS[size_t(category)].voices;
    // The category comes first: a voice it releases no longer counts in the second call, so one
    // new sound does not push out two.
    if (!voice_make_room(mixer, most, score, is_alike)) return;
    if (!voice_make_room(mixer, MOST_ONE_SHOTS, score, is_any)) return;
    Voice* voice = free_voice(mixer.one_shots);
    if (!voice) return;

    // Noted only once a voice is found, so a sound that was turned away does not block the next
    // one. It writes through the reference into the chosen table.
    last_start = start;
    *voice = one_shot_voice(mixer, heard);
    // These fields are set after the whole voice has been replaced, or they would be overwritten.
    voice->delay = uint32_t(delay);
    voice->score = score;
    // The counted category, not the one in the sound table, because voice_make_room compares this
    // field for later sounds.
    voice->category = category;
}

// The result refers to `heard` and must not outlive it.
auto same_loop(const HeardSound& heard) {
    return [&](const Voice& voice) {
        return voice.active && voice.heard.emitter == heard.emitter && voice.sound == heard.sound;
    };
}

void loop_follow(Mixer& mixer, Voice& voice, std::span<const HeardSound> sounds) {
    const auto heard = std::ranges::find_if(
        sounds, [&](const HeardSound& sound) { return same_loop(sound)(voice); });
    // Set anew for each chunk, so a loop that comes back while it fades rises again in the same
    // voice instead of starting over.
    voice.releasing = heard == sounds.end();
    if (voice.releasing) return;
    voice_set_pitch(voice, heard->pitch);
    voice_place(voice, *heard, mixer.space);
}

// Loops that have no beginning start anywhere, so that no two of them go in step.
void loop_start(Mixer& mixer, Voice& voice, const HeardSound& heard) {
    const BankSound& recording = mixer.bank[size_t(heard.sound)];
    if (recording.count == 0) return;
    // A place within the recording as a share from 0 to 1. Recordings not marked as loops play
    // from their start.
    const float from = recording.loop ? random_unit(mixer.rng) : 0;
    const size_t variant = mixer_next_variant(mixer, heard.sound);
    voice = voice_start(recording, heard, {.variant = variant, .pitch = heard.pitch, .from = from},
                        mixer.space);
    const LoopFades fades = range_value(FADES, heard.sound, LoopFades{});
    voice.level = 0;
    // Level gained per frame: 0.08 s at 48000 Hz makes 1 / 3840. The level starts at 0 so that the
    // loop fades in.
    voice.attack = 1 / (fades.in * float(SOUND_RATE));
    voice.release = 1 / (fades.out * float(SOUND_RATE));
}

}  // namespace

size_t mixer_next_variant(Mixer& mixer, Sound sound) {
    const size_t count = mixer.bank[size_t(sound)].count;
    if (count < 2) return 0;
    ShuffleBag& bag = mixer.bags[size_t(sound)];
    const auto draw = [&](size_t most) { return size_t(float(most) * random_unit(mixer.rng)); };
    // A new bag stands at MOST_VARIANTS, so the first call shuffles before it takes anything.
    if (bag.position >= count) {
        // Only the first `count` entries trade places, so they remain the numbers 0 to count - 1,
        // each once.
        for (size_t i = count - 1; i > 0; --i) std::swap(bag.order[i], bag.order[draw(i + 1)]);
        // Keeps the last recording of one round from opening the next. With three recordings the
        // first entry trades with entry 1 or 2; with two they simply alternate.
        if (bag.order[0] == bag.last) std::swap(bag.order[0], bag.order[draw(count - 1) + 1]);
        bag.position = 0;
    }
    bag.last = bag.order[bag.position++];
    return *bag.last;
}

void one_shots_start(Mixer& mixer, std::span<const HeardSound> sounds) {
    for (const HeardSound& heard : sounds) one_shot_start(mixer, heard);
}

void loops_follow(Mixer& mixer, std::span<const HeardSound> sounds) {
    // Running loops are matched before new ones start, so a voice started below is not placed
    // twice in one chunk.
    for (Voice& voice : mixer.loops)
        if (voice.active) loop_follow(mixer, voice, sounds);
    for (const HeardSound& heard : sounds) {
        // Fading loops match as well, since loop_follow has just revived them.
        if (std::ranges::any_of(mixer.loops, same_loop(heard))) continue;
        Voice* voice = free_voice(mixer.loops);
        // With no slot left the remaining sounds cannot start either. They get another chance in
        // the next chunk if they are still listed.
        if (!voice) return;
        loop_start(mixer, *voice, heard);
    }
}
