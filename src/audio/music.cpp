/*
 * Turns the state of the game into one request for a track and, at moments, a sting. request_now
 * takes the first situation that holds: the ending, the break between sectors, then the sector
 * itself, where a near boss outranks darkness and darkness outranks exploring. MusicState carries
 * what must outlast a tick, such as the tracks drawn, the progress last seen and the bosses that
 * have woken, so a drawn track stays until something resets it. In a new sector sector_begin must
 * run before progress_follow, or the new level would be compared with the old one. The shared
 * audio state is written under its lock, once the choice is made.
 */
#include "audio/music.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <initializer_list>
#include <string_view>
#include <utility>
#include <vector>

#include "audio/device.h"
#include "base/lists.h"
#include "base/random.h"
#include "enemies/kinds.h"
#include "game/ending.h"
#include "game/hazards.h"
#include "levels/world.h"

namespace {

constexpr float BOSS_REACH = 1800;
constexpr float TITAN_REACH = 2700;
constexpr float LAMPS_DIE = 1.2f;    // seconds after the power is cut
constexpr float SHORTEST_STAY = 75;  // seconds of a track, before another room changes it
constexpr uint32_t MOST_LOOKS = 8;   // that may have tracks of their own
constexpr size_t ENOUGH_FUSES = 3;   // for the portal

// What a sector begins with, by its number.
constexpr std::array<std::string_view, 7> FIRST_TRACKS = {
    "drone0", "explore_static", "drone1", "explore_buzz", "drone2", "explore_drone8", "drone3"};

using Track = std::optional<size_t>;

// Built anew for each choice. It holds references and a view, so it must not outlive the call.
struct Listened {
    MusicState& music;
    const Game& game;
    std::span<const MusicTrack> tracks;
    Vec2 place;  // of the marine
};

// --- Tracks by name

// The first of these names that there is.
Track track_find(std::span<const MusicTrack> tracks,
                 std::initializer_list<std::string_view> names) {
    for (const std::string_view name : names) {
        const auto track = std::ranges::find(tracks, name, &MusicTrack::name);
        // The state and the requests keep this index, so it is valid only for a listing in the
        // same order.
        if (track != tracks.end()) return size_t(track - tracks.begin());
    }
    return {};
}

std::vector<size_t> tracks_with_prefix(std::span<const MusicTrack> tracks,
                                       std::string_view prefix) {
    std::vector<size_t> found;
    for (size_t i = 0; i < tracks.size(); ++i)
        if (tracks[i].name.starts_with(prefix)) found.push_back(i);
    return found;
}

uint32_t seed_of_clock() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    // The lowest bit is set because zero means unseeded in track_draw.
    return uint32_t(std::chrono::nanoseconds(now).count()) | 1;
}

// Any but `avoided`, if there are others.
Track track_draw(uint32_t& rng, std::vector<size_t> tracks, Track avoided = {}) {
    // With tracks 4 and 7, avoiding 4 leaves 7; with 4 alone it stays and is drawn again, since a
    // repeat is better than silence.
    if (avoided && std::ranges::count(tracks, *avoided) < std::ssize(tracks))
        std::erase(tracks, *avoided);
    if (tracks.empty()) return {};
    if (rng == 0) rng = seed_of_clock();
    return tracks[random_bits(rng) % tracks.size()];
}

// --- Moments

bool guards_door(const Level& level, const Machine& machine) {
    return std::ranges::any_of(level.doors, [&](const Door& door) {
        return door.locked && list_has(door.wardens, machine.id);
    });
}

bool is_boss_here(const Listened& l, const Machine& machine) {
    // Being awake is left to the callers, because boss_near also accepts a sleeping machine that
    // the boss bar shows.
    return machine.alive && !machine.sealed &&
           length(ground(machine.pos) - l.place) <= BOSS_REACH &&
           (is_boss_kind(machine.kind) || guards_door(l.game.level, machine));
}

MusicProgress progress_of(const Game& game) {
    const Level& level = game.level;
    MusicProgress progress{
        .power_cuts = game.power_cuts.size(),
        .fuses = game.fuses,
        .boss_down = game.boss_down,
    };
    for (const Vault& vault : level.vaults) progress.vaults.push_back(vault.state);
    progress.sealed_doors = size_t(std::ranges::count_if(level.doors, [](const Door& door) {
        // Only doors held by wardens or a gate count, so unlocking another one gives no sting.
        return door.locked && (!door.wardens.empty() || door.gate != 0);
    }));
    progress.pylons = size_t(std::ranges::count_if(
        level.pylons, [&](uint64_t pylon) { return level.props[pylon].standing; }));
    return progress;
}

bool vault_opens(const MusicProgress& was, const MusicProgress& now) {
    // Vaults are compared by index, and only as many as both snapshots have.
    for (size_t i = 0; i < std::min(was.vaults.size(), now.vaults.size()); ++i)
        if (now.vaults[i] == VaultState::opening && was.vaults[i] != VaultState::opening)
            return true;
    return false;
}

// Each wakes once.
bool boss_wakes(const Listened& l) {
    std::vector<uint8_t>& woken = l.music.woken;
    // The growth of the list is the answer, so two bosses waking in one tick give one sting. An id
    // stays listed when its boss goes out of reach, and coming back is silent.
    const size_t before = woken.size();
    for (const Machine& machine : l.game.machines)
        if (machine.awake && is_boss_here(l, machine) && !list_has(woken, machine.id))
            woken.push_back(machine.id);
    return woken.size() > before;
}

// After what marines have reached, another track accompanies them.
void progress_follow(const Listened& l) {
    const MusicProgress now = progress_of(l.game);
    // The new snapshot replaces the old one at once, so a difference shows in one tick only.
    const MusicProgress was = std::exchange(l.music.progress, now);
    const bool door_opens = now.sealed_doors < was.sealed_doors;
    // True for the step from 2 fuses to 3, but not from 3 to 4.
    const bool has_fuses = now.fuses >= ENOUGH_FUSES && was.fuses < ENOUGH_FUSES;
    std::string_view sting;  // the last one holds
    if (door_opens) sting = "sting_power";
    if (vault_opens(was, now)) sting = "sting_vault";
    if (now.power_cuts > was.power_cuts) sting = "sting_power";
    if (boss_wakes(l)) sting = "sting_boss_wake";
    if (now.boss_down && !was.boss_down) sting = "sting_boss_down";
    // A waking boss leaves the exploring track alone. Its sting may have overwritten that of a
    // door in the same tick, which is why door_opens is asked again below.
    const bool is_reached = !sting.empty() && sting != "sting_boss_wake";
    if (is_reached || door_opens || has_fuses || now.pylons < was.pylons)
        l.music.explore_track.reset();
    l.music.sting = track_find(l.tracks, {sting});
}

// --- Calm

uint32_t look_of(const Level& level) {
    // Without a look the index serves, and high ones share the last look: index 9 gives 7.
    return std::min(level.look.value_or(level.index), MOST_LOOKS - 1);
}

// A track that is made for the look of this sector, or for all.
Track track_for_look(const Listened& l, std::string_view name) {
    // The formatted string lives until the end of this statement, long enough for the view of it.
    return track_find(l.tracks, {fmt::format("s{}_{}", look_of(l.game.level), name), name});
}

Track big_room_at(const Level& level, Cell cell) {
    for (size_t i = 0; i < level.zones.size(); ++i) {
        const Zone& zone = level.zones[i];
        // Both edges belong to the zone: x from 2 to 6 is 5 wide. A zone of 5 by 7 is still too
        // small, one of 6 by 6 is big.
        const int width = zone.x1 - zone.x0 + 1, depth = zone.z1 - zone.z0 + 1;
        if (rect_has(zone, cell) && width >= 5 && depth >= 5 && width * depth > 35) return i;
    }
    return {};
}

Track explore_track_draw(const Listened& l) {
    MusicState& music = l.music;
    std::vector<size_t> tracks = tracks_with_prefix(l.tracks, "explore_");
    for (const std::string_view drone : {"drone0", "drone1", "drone2", "drone3"})
        if (const Track track = track_find(l.tracks, {drone})) tracks.push_back(*track);
    // After progress_follow has reset the exploring track, the one last requested is avoided
    // instead, so that the change can be heard.
    return track_draw(music.rng, tracks,
                      music.explore_track ? music.explore_track : music.request.track);
}

// Big rooms that are entered after a while have tracks of their own.
void explore_track_choose(const Listened& l) {
    MusicState& music = l.music;
    music.explore_time += TICK;
    // A track for the look, or one for all looks, ends the matter: nothing is drawn and rooms
    // change nothing.
    if (const Track track = track_for_look(l, "explore")) {
        music.explore_track = track;
        return;
    }
    const Track room = big_room_at(l.game.level, world_cell_at(l.place));
    const bool may_change = room && room != music.room && music.explore_time >= SHORTEST_STAY;
    if (!music.explore_track || may_change) {
        music.explore_track = explore_track_draw(l);
        music.explore_time = 0;
    }
    // Remembered even when the track stays. A room entered after 40 seconds therefore does not
    // change the track at 75 while the marine is still in it.
    if (room) music.room = room;
}

// --- Situations

std::optional<MachineKind> boss_near(const Listened& l) {
    const std::optional<BossBar>& bar = l.game.hud.boss_bar;
    // The first match in the list decides, not the nearest.
    for (const Machine& machine : l.game.machines)
        if ((machine.awake || (bar && bar->id == machine.id)) && is_boss_here(l, machine))
            return machine.kind;
    // Titans have a list of their own. They count after the machines and borrow the arsenal's
    // kind, and so its track.
    const bool titan_is_near = std::ranges::any_of(l.game.titan.list, [&](const Titan& titan) {
        return titan.alive && titan.awake && length(ground(titan.pos) - l.place) <= TITAN_REACH;
    });
    return titan_is_near ? std::optional(MachineKind::arsenal) : std::nullopt;
}

MusicRequest boss_request(const Listened& l, MachineKind kind) {
    // A reference into the state: the track holds until sector_request finds no boss near, even if
    // another boss takes over meanwhile.
    Track& track = l.music.boss_track;
    if (!track) {
        std::string_view name = MACHINE_STATS[size_t(kind)].id;
        // The prefix is put back below, so an id with it does not become boss_boss_.
        if (name.starts_with("boss_")) name.remove_prefix(5);
        track = track_find(l.tracks, {fmt::format("boss_{}", name), "boss"});
    }
    if (!track) track = track_draw(l.music.rng, tracks_with_prefix(l.tracks, "boss_room_"));
    if (track) return {.track = track, .fade = 0.8f, .gain = 1.1f};
    // The listing has nothing for bosses, so the first drone plays slower and louder.
    return {.track = track_find(l.tracks, {"drone0"}), .fade = 0.8f, .speed = 0.93f, .gain = 1.22f};
}

MusicRequest dark_request(const Listened& l) {
    if (const Track track = track_for_look(l, "dark")) return {.track = track, .fade = 3};
    return {
        .track = l.music.explore_track, .fade = 3, .speed = 0.82f, .muffle = 0.78f, .gain = 0.9f};
}

MusicRequest sector_request(const Listened& l) {
    // Comes before the boss check, so that the time of the track runs on during a fight and
    // dark_request has a track to bend.
    explore_track_choose(l);
    if (const auto boss = boss_near(l)) return boss_request(l, *boss);
    l.music.boss_track.reset();
    const bool is_dark = std::ranges::any_of(l.game.power_cuts, [&](const PowerCut& cut) {
        return cut.age > LAMPS_DIE && power_cut_reaches(cut, l.place);
    });
    if (is_dark) return dark_request(l);
    return {.track = l.music.explore_track, .fade = 4};
}

// Bosses that are awake already, as for a marine who joins, have no sting any more.
void sector_begin(const Listened& l) {
    MusicState& music = l.music;
    // The names repeat after seven: index 9 begins with drone1. If the track is missing,
    // explore_track_choose draws one.
    music.explore_track = track_find(l.tracks, {FIRST_TRACKS[l.game.level.index % 7]});
    music.explore_time = 0;
    music.room.reset();
    music.progress = progress_of(l.game);
    music.woken.clear();
    // Reach is not asked here, so a boss awake far off has no sting when the marine gets there.
    for (const Machine& machine : l.game.machines)
        if (is_boss_kind(machine.kind) && machine.awake && !machine.sealed)
            music.woken.push_back(machine.id);
}

// Between sectors and at the end. It begins anew each time.
MusicRequest interlude_request(const Listened& l, Track& chosen, Track own, float fade) {
    if (!chosen) {
        // The count goes out as the id, which tells two interludes with the same track apart.
        ++l.music.picks;
        const auto others = tracks_with_prefix(l.tracks, "between_");
        chosen = own ? own : track_draw(l.music.rng, others);
    }
    return {.track = chosen, .fade = fade, .id = l.music.picks};
}

MusicRequest request_now(const Listened& l) {
    MusicState& music = l.music;
    if (ending_is_shown(l.game))
        return interlude_request(l, music.ending_track, track_find(l.tracks, {"ending"}), 1.5f);
    if (l.game.ready_up.state == 1) {
        music.ending_track.reset();
        return interlude_request(l, music.between_track, {}, 0.4f);
    }
    music.between_track.reset();
    if (sector_is_new(music.sector, l.game)) sector_begin(l);
    progress_follow(l);
    return sector_request(l);
}

}  // namespace

void music_choose(MusicState& music, const Game& game, std::span<const MusicTrack> tracks) {
    // Cleared before the marine is looked up, so a sting never outlasts its tick. Without a marine
    // the last request stands.
    music.sting.reset();
    const Player* marine = local_marine(game);
    if (!marine) return;
    music.request = request_now({music, game, tracks, ground(marine->pos)});
}

void music_step(MusicState& music, const Game& game) {
    if (!AUDIO_LIVE) return;
    music_choose(music, game, music_bank_tracks());
    const std::lock_guard lock(AUDIO_SHARED.mutex);
    AUDIO_SHARED.heard.music = music.request;
    // An empty sting is not written, as it would erase one left from an earlier tick.
    if (music.sting) AUDIO_SHARED.heard.sting = music.sting;
}
