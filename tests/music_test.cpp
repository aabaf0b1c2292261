/*
 * Checks which track the music asks for as the state of the game changes. A deed changes one thing
 * in a small game, and the chooser is called before and after it, so what is compared is its
 * answer to that change. The chooser keeps its memory in the music state, which makes the order of
 * calls matter in the tests of rooms and of stings. Tracks are found by name, so the same deeds
 * are tried with the bank's list and with one made here.
 */
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "audio/music.h"
#include "small_game.h"

namespace {

using Deed = void (*)(Game& game);
void nothing(Game&) {}

// The marine stands in a big room, a machine beside it.
Game game_in_room() {
    Game game = game_from_map("M.g");
    // Two rooms far apart. An x of 32 lies in the first, 6500 in the second and 1000 in neither.
    game.level.zones = {
        {.x1 = 6,    .z1 = 6},
        { .x0 = 100, .x1 = 106, .z1 = 6}
    };
    // Asleep, so that a deed decides when it starts to count.
    game.machines[0].awake = false;
    return game;
}

// Its name, and whether it is heard as from behind a wall.
std::string track_after(Deed deed, std::vector<MusicTrack> tracks = music_bank_tracks()) {
    Game game = game_in_room();
    // The fixed seed makes repeated calls with the same deed draw the same track.
    MusicState music{.rng = 1};
    // Settles the music on the quiet game first, so that the second call has to leave a track
    // already chosen.
    music_choose(music, game, tracks);
    deed(game);
    music_choose(music, game, tracks);
    if (!music.request.track) return "none";
    return (music.request.muffle > 0 ? "dull " : "") + tracks[*music.request.track].name;
}

void machine_wakes(Game& game) {
    game.machines[0].awake = true;
}

void boss_wakes(Game& game) {
    machine_wakes(game);
    game.machines[0].kind = MachineKind::boss_overlord;
}

void distant_boss_wakes(Game& game) {
    boss_wakes(game);
    // Far enough that even a boss awake leaves the music as it was.
    game.machines[0].pos.x += 1800;
}

void guard_wakes(Game& game) {
    machine_wakes(game);
    // The machine keeps its ordinary kind. Awake it changes nothing, but as warden of a locked
    // door, by its id 1, it counts as a boss.
    game.level.doors.push_back({.wardens = {1}, .locked = true});
}

void titan_wakes(Game& game) {
    // Further off than the distant boss above, and still it brings on the boss music.
    game.titan.list.push_back({.pos = {2600}, .awake = true});
}

void power_fails(Game& game) {
    game.power_cuts.push_back({.pos = ground(game.players[0].pos), .age = 2});
}

void marines_get_ready(Game& game) {
    game.ready_up.state = 1;
}

void all_is_won(Game& game) {
    game.ending = Ending{.timer = 0};
}

}  // namespace

TEST(Music, FollowsTheGame) {
    struct Case {
        Deed deed;
        std::string_view track;  // how its name begins
        std::string_view own;    // where there are tracks for everything
    };
    // A more exact name wins: the overlord has a track of its own, while guard and titan fall back
    // on "boss". A power cut muffles the current track if the list has none for the dark.
    const Case cases[] = {
        {nothing,            "drone0",     "s0_explore"   },
        {machine_wakes,      "drone0",     "s0_explore"   },
        {boss_wakes,         "boss_room_", "boss_overlord"},
        {distant_boss_wakes, "drone0",     "s0_explore"   },
        {guard_wakes,        "boss_room_", "boss"         },
        {titan_wakes,        "boss_room_", "boss"         },
        {power_fails,        "dull ",      "dark"         },
        {marines_get_ready,  "between_",   "between_1"    },
        {all_is_won,         "between_",   "ending"       },
    };
    // "drone0", "explore" and "s1_explore" are there to be passed over in favour of "s0_explore".
    std::vector<MusicTrack> own;
    for (const char* name : {"drone0", "boss", "boss_overlord", "between_1", "ending", "explore",
                             "s0_explore", "s1_explore", "dark"})
        own.push_back({.name = name});
    for (const auto& [deed, track, own_track] : cases) {
        EXPECT_TRUE(track_after(deed).starts_with(track)) << track_after(deed);
        EXPECT_EQ(track_after(deed, own), own_track);
    }
}

TEST(Music, ChangesInOtherBigRoomsAfterAWhile) {
    Game game = game_in_room();
    MusicState music{.rng = 1};
    // Puts the marine at x and lists the tracks asked for, adding one when it differs from the
    // last. The music state lives on between calls, so each call continues where the one before it
    // stopped.
    const auto tracks_of = [&](float x, int seconds) {
        game.players[0].pos.x = x;
        std::vector<size_t> tracks;
        for (int i = 0; i < seconds * 60; ++i) {
            music_choose(music, game, music_bank_tracks());
            if (tracks.empty() || tracks.back() != music.request.track)
                tracks.push_back(*music.request.track);
        }
        return tracks;
    };
    const auto first = tracks_of(32, 60);
    // A minute in one room does not change the track by itself.
    EXPECT_EQ(first.size(), 1u);
    EXPECT_EQ(tracks_of(6500, 10), first);  // too early
    EXPECT_EQ(tracks_of(6500, 20), first);  // and then it is known
    EXPECT_EQ(tracks_of(1000, 10), first);  // no room
    // A change takes both a newly entered room and a track that has played long enough. The second
    // room was entered after 60 seconds, which was too soon; this return comes after 100, and the
    // new track is there from the first call.
    const auto second = tracks_of(32, 60);
    EXPECT_EQ(second.size(), 1u);
    EXPECT_NE(second, first);
}

TEST(Music, CutsInAtGreatMoments) {
    const std::vector<MusicTrack> tracks = {{.name = "sting_vault"}, {.name = "sting_boss_wake"}};
    Game game = game_in_room();
    game.level.vaults.resize(1);
    MusicState music;
    const auto sting = [&] {
        music_choose(music, game, tracks);
        return music.sting ? tracks[*music.sting].name : "";
    };
    // Nothing has happened yet. After this, each moment is reported by one call: the vault is
    // still opening when the boss wakes, but does not sting again.
    EXPECT_EQ(sting(), "");
    game.level.vaults[0].state = VaultState::opening;
    EXPECT_EQ(sting(), "sting_vault");
    boss_wakes(game);
    EXPECT_EQ(sting(), "sting_boss_wake");
    EXPECT_EQ(sting(), "");
}
