/*
 * Lets a pilot steer a marine through a sector and tells what is to be heard on the way: tracks as
 * they begin, then a table of sounds. In each tick the game steps first, then the music is chosen
 * and the ears are built from the new state, and the result is counted. If a path is given, each
 * tick is also kept, and the mixer turns them all into a stereo WAV at the end.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "audio/ears.h"
#include "audio/mixer.h"
#include "audio/music.h"
#include "base/text.h"
#include "game/sectors.h"
#include "pilot.h"
#include "show.h"
#include "sound_file.h"

namespace {

struct SoundCount {
    size_t one_shots = 0;
    size_t loops = 0;       // that began
    size_t loop_ticks = 0;  // in which any of them sounded
    float loudest = 0;
};
using SoundCounts = std::array<SoundCount, SOUND_TABLE.size()>;

// Adds one tick to the counts. emitters holds the sources of loops from the tick before and is
// replaced at the end, so a loop that pauses for a tick and returns counts as begun again.
void tick_count(SoundCounts& counts, const EarsState& ears, std::set<uint32_t>& emitters) {
    for (const HeardSound& heard : ears.one_shots) {
        SoundCount& count = counts[size_t(heard.sound)];
        ++count.one_shots;
        count.loudest = std::max(count.loudest, heard.gain);
    }
    std::set<uint32_t> now;
    std::set<Sound> sounds;
    for (const HeardSound& heard : ears.loops) {
        SoundCount& count = counts[size_t(heard.sound)];
        if (!emitters.contains(heard.emitter)) ++count.loops;
        // Once for each sound in a tick, however many emitters make it: two emitters of one sound
        // over 60 ticks give 2 loops but 60 loop ticks.
        if (sounds.insert(heard.sound).second) ++count.loop_ticks;
        count.loudest = std::max(count.loudest, heard.gain);
        now.insert(heard.emitter);
    }
    emitters = std::move(now);
}

void counts_print(const SoundCounts& counts) {
    fmt::print("{:<20} {:>6} {:>6} {:>8} {:>6}\n", "sound", "shots", "loops", "seconds", "gain");
    for (size_t i = 0; i < counts.size(); ++i) {
        const auto& [one_shots, loops, loop_ticks, loudest] = counts[i];
        // Sounds that were never heard get no row.
        if (one_shots + loops == 0) continue;
        fmt::print("{:<20} {:6} {:6} {:8.1f} {:6.2f}\n", SOUND_TABLE[i].name, one_shots, loops,
                   float(loop_ticks) * TICK, loudest);
    }
}

// When another track begins.
void track_print(float time, const MusicRequest& now, const MusicRequest& last) {
    // Silence prints nothing. The same track under a new id counts as a new beginning and is
    // printed again.
    if (!now.track || (now.track == last.track && now.id == last.id)) return;
    fmt::print("{:6.1f} s  {}\n", time, music_bank_tracks()[*now.track].name);
}

// The ears are built anew in each tick, so what they hold has to be put aside for mixing after the
// walk.
HeardNow heard_now(const EarsState& ears, const MusicState& music) {
    return {.one_shots = ears.one_shots,
            .loops = ears.loops,
            .listener = ears.listener,
            .room = ears.room,
            .deafen = ears.deafen,
            .music = music.request,
            .sting = music.sting};
}

void mix_save(const std::string& path, std::span<const HeardNow> ticks) {
    Mixer mixer{.bank = effect_bank_read(), .tracks = music_bank_tracks()};
    std::vector<float> samples;
    for (const SoundFrame& frame : mixer_render_ticks(mixer, ticks)) {
        // Left and right by turns, as wav_write wants two channels, and scaled from 16 bits to -1
        // to 1: 16384 becomes 0.5.
        samples.push_back(float(frame.left) / 32768);
        samples.push_back(float(frame.right) / 32768);
    }
    wav_write(path, samples, SOUND_RATE, 2);
}

int sound_hear_show(Words words) {
    if (words.size() < 2) return 1;
    const auto sector = text_number<uint32_t>(words[0]);
    const auto seconds = text_number<float>(words[1]);
    if (!sector || !seconds) return 1;

    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    game.cheat.no_harm = true;
    // A level without an exit sends the pilot towards the origin.
    const Vec2 goal = ground(game.level.exit.value_or(Vec3{}));
    Pilot pilot;
    EarsState ears;
    // A fixed seed, so the choice of tracks starts from the same state in each run.
    MusicState music{.rng = 1};
    SoundCounts counts{};
    std::set<uint32_t> emitters;
    std::vector<HeardNow> ticks;
    // With 0 seconds no tick is played and only the head of the table is printed.
    for (int tick = 0; float(tick) * TICK < *seconds; ++tick) {
        const LocalInput input = pilot_input(pilot, game, goal);
        game_step(game, input, {});
        // Set before ears_build, which takes the ears and the game but not the input.
        ears.fire = input.fire;
        // A copy, taken before music_choose can change the request; track_print needs both.
        const MusicRequest last = music.request;
        music_choose(music, game, music_bank_tracks());
        track_print(float(tick) * TICK, music.request, last);
        ears_build(ears, game);
        tick_count(counts, ears, emitters);
        if (words.size() > 2) ticks.push_back(heard_now(ears, music));
    }
    counts_print(counts);
    if (words.size() > 2) mix_save(words[2], ticks);
    return 0;
}

const bool added =
    show_add({"sound hear", "SECTOR SECONDS [WAV]",
              "what a marine hears on its way to the portal: tracks, sounds by name and count",
              sound_hear_show});

}  // namespace
