/*
 * Makes the two sound banks: it reads the listing, finds or records each track and sound on
 * several threads, then packs and writes the results. Each job fills only its own slot in vectors
 * that were sized beforehand, so they need no lock. The banks are built after the jobs, when the
 * slots are filled.
 */
#include <fmt/format.h>

#include <atomic>

#include "banks.h"
#include "base/parallel.h"
#include "content_out.h"
#include "kept.h"

namespace {

// The compiler works beside it.
constexpr size_t MOST_THREADS = 4;

// One after the other, but several at a time.
void jobs_run(size_t count, const std::function<void(size_t)>& job) {
    std::atomic<size_t> next = 0;
    parallel_for(MOST_THREADS, [&](size_t) {
        // Each index goes to one thread alone. A thread stops at its first index past the end, so
        // next may finish above count.
        for (size_t i = next++; i < count; i = next++) job(i);
    });
}

// Becomes part of the key of the kept recording, so a change to one of these settings records the
// sound again.
std::string sound_source(const ListedSound& sound, const Recipe& recipe) {
    return fmt::format("{} {} {} {} {}\n{}", sound.category, sound.variants, sound.seconds,
                       sound.rate, sound.is_loop, recipe.text);
}

std::string track_source(const ListedTrack& track, const Recipe& recipe) {
    return fmt::format("{} {}\n{}", track.samples, track.is_loop, recipe.text);
}

}  // namespace

// forge_sounds OUT ASSETS
int main(int, char** words) {
    const std::string out = words[1];
    const SoundListing listing = sound_listing_read(words[2] + std::string("/sounds"));
    const auto& [families, sounds, tracks] = listing;
    const KeptRecordings kept = kept_recordings(out + "/recordings");

    std::vector<Recording> effects(sounds.size());
    std::vector<Recording> music(tracks.size());
    const auto record_track = [&](size_t i) {
        const Recipe recipe = recipe_read(tracks[i].name, tracks[i].recipe, families);
        // The prefix keeps a track and a sound of the same name in separate files.
        music[i] = kept.find("track " + tracks[i].name, track_source(tracks[i], recipe),
                             [&] { return track_record(tracks[i], recipe); });
    };
    const auto record_sound = [&](size_t i) {
        const Recipe recipe = recipe_read(sounds[i].name, sounds[i].recipe, families);
        effects[i] = kept.find(sounds[i].name, sound_source(sounds[i], recipe),
                               [&] { return sound_record(sounds[i], recipe); });
    };
    // Tracks take longest, so none of them may be the last to begin.
    jobs_run(tracks.size() + sounds.size(), [&](size_t job) {
        // With 5 tracks, job 7 is sound 2.
        if (job < tracks.size())
            record_track(job);
        else
            record_sound(job - tracks.size());
    });

    content_write(out, "sounds",
                  {
                      {"effects.bin", effect_bank(sounds, effects)},
                      {"music.bin",   music_bank(tracks,  music)  }
    });
}
