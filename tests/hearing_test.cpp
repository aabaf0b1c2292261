/*
 * Checks how sounds reach the marine: through doors, round corners, in rooms of different size and
 * from things that fly past. Single sounds are emitted by hand through heard_from, while sounds_of
 * runs the real game with given keys and lists what begins. PassingShot moves one projectile past
 * the ears without stepping the game. In all cases an EarsState is built once before the sounds of
 * interest, since it compares the game with what it saw last.
 */
#include <gtest/gtest.h>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <functional>
#include <map>
#include <ranges>
#include <set>
#include <string>

#include "audio/ears.h"
#include "game/sectors.h"
#include "game/shots.h"
#include "small_game.h"

namespace {

// A sound of gain 1 as it arrives at the marine.
HeardSound heard_from(const Game& game, Vec2 source) {
    EarsState ears;
    ears_build(ears, game);
    // The first build gives the ears their picture of the level; what it may have begun itself is
    // thrown away, so that just the emitted sound is left.
    ears.one_shots.clear();
    ears_emit(ears, game, Sound::hit_metal, at_height(source, 30));
    // A sound that does not arrive leaves no entry, which is reported as gain 0.
    return ears.one_shots.empty() ? HeardSound{.gain = 0} : ears.one_shots.front();
}

// All that begins to be heard while the game runs, in its order, each sound once.
std::string sounds_of(Game& game, const std::function<LocalInput(int)>& input, float seconds) {
    std::map<float, std::string_view> order;
    std::set<std::string_view> known;
    EarsState ears;
    ears_build(ears, game);
    for (int tick = 0; float(tick) < seconds * 60; ++tick) {
        const LocalInput keys = input(tick);
        game_step(game, keys, {});
        // The ears get the trigger separately, as ears_build takes no keys.
        ears.fire = keys.fire;
        ears_build(ears, game);
        for (const auto* list : {&ears.one_shots, &ears.loops})
            for (const HeardSound& heard : *list) {
                const SoundSpec& spec = SOUND_TABLE[size_t(heard.sound)];
                // Whatever comes from a side or belongs to the distant background is left out, so
                // the sounds of the marine and the shots straight ahead remain.
                const bool is_bed = heard.pan != 0 || spec.category == SoundCategory::distant;
                if (is_bed || !known.insert(spec.name).second) continue;
                // Sorted by when a sound is heard, not by when it was ordered: the third new one,
                // in tick 10 with a delay of 0.5 s, gets 10 + 30 + 0.003. The small share keeps
                // sounds of the same moment apart, as the map would drop an equal key.
                order.emplace(float(tick) + heard.delay * 60 + 0.001f * float(known.size()),
                              spec.name);
            }
    }
    return fmt::format("{}", fmt::join(order | std::views::values, " "));
}

}  // namespace

TEST(Hearing, AShutDoorMakesASoundDullAndQuiet) {
    const char* const MAP = "#########/#M..+.B.#/#########";
    Game game = game_from_map(MAP);
    game.level.doors[0].openness = 1;
    const HeardSound open = heard_from(game, map_spot(MAP, 'B'));
    game.level.doors[0].openness = 0;
    const HeardSound shut = heard_from(game, map_spot(MAP, 'B'));
    EXPECT_GT(shut.gain, 0);
    EXPECT_LT(shut.gain, 0.5f * open.gain);
    EXPECT_LT(shut.cutoff, 0.2f * open.cutoff);
}

// Where nobody sees the source, the corner before it sounds.
TEST(Hearing, ASoundComesRoundTheCorner) {
    const char* const MAP = "#######/#M....#/#####.#/#####.#/#####B#/#######";
    const Game game = game_from_map(MAP);
    const Vec2 source = map_spot(MAP, 'B');
    const HeardSound heard = heard_from(game, source);
    const Vec3 ear = game.players[0].pos;
    EXPECT_GT(heard.gain, 0);
    // The source lies four cells along x and three along z, a slope of 0.75. Below 0.4 the sound
    // comes more from along the corridor, where the corner is.
    EXPECT_LT(std::abs(heard.pos.z - ear.z), 0.4f * (heard.pos.x - ear.x));
    EXPECT_GT(length(heard.pos - ear), length(ground(ear) - source)) << "a detour";
}

TEST(Hearing, AHallRingsAndAClosetDoesNot) {
    Game closet = game_from_map("###/#M#/###");
    Game hall = game_from_map(
        "##############/#............#/#............#/#............#/#.....M......#/"
        "#............#/#............#/#............#/##############");
    EarsState small, large;
    ears_build(small, closet);
    ears_build(large, hall);
    EXPECT_GT(large.room.decay, 2 * small.room.decay);
    EXPECT_GT(large.room.late_size, 2 * small.room.late_size);
    EXPECT_GT(large.room.taps[0].delay, 4 * small.room.taps[0].delay);
}

TEST(Hearing, EachWeaponHasItsSoundsInOrder) {
    // Indexed by weapon slot, so the rows must stay in the order of the slots.
    const std::string_view cases[] = {
        "fist_swing",
        "shotgun_fire hit_metal shotgun_pump casing_drop ricochet",
        "nailgun_fire hit_metal ricochet nailgun_spin",
        "rocket_fire missile_fly rocket_load explosion_near debris",
        "lightning_start hit_metal lightning_loop hum_lightning ricochet lightning_end",
        "rail_charge hum_rail lock_click rail_fire hit_metal rail_vent",
        "swarm_fire missile_fly explosion_small debris swarm_close",
        "imploder_charge imploder_fire orb_hum rail_vent lock_click orb_collapse imploder_blast "
        "debris",
    };
    for (size_t slot = FIST; slot < WEAPONS; ++slot) {
        Game game = game_from_map("##########/#M.......#/##########");
        MarineGear& gear = game.players[0].gear;
        gear.owned = ALL_WEAPONS;
        gear.ammo = AMMO_CAP;
        // Both are set, so that no change of weapon comes before the first shot.
        gear.weapon = gear.weapon_wanted = slot;
        // The trigger is held for 70 of 180 ticks; the rest is left for what follows its release.
        const auto keys = [](int tick) { return LocalInput{.fire = tick < 70}; };
        EXPECT_EQ(sounds_of(game, keys, 3), cases[slot]);
    }
}

TEST(Hearing, StepsSoundLikeTheFloor) {
    const std::pair<uint8_t, std::string_view> cases[] = {
        {0, "foot_plate"   },
        {1, "foot_grate"   },
        {5, "foot_concrete"},
        {7, "foot_rock"    },
        {8, "foot_dirt"    },
    };
    for (const auto& [style, step] : cases) {
        Game game = game_from_map("##########/#M.......#/##########");
        std::ranges::fill(game.level.style, style);
        // Many steps fall into the second, but sounds_of names each sound once, so a single word
        // is expected.
        EXPECT_EQ(sounds_of(
                      game, [](int) { return LocalInput{.forward = 1}; }, 1),
                  step);
        EXPECT_EQ(sounds_of(
                      game, [](int) { return LocalInput{}; }, 1),
                  "")
            << "stands";
    }
}

namespace {

// A shot that flies past the marine, so far to its side.
struct PassingShot {
    Game game = game_from_map(
        "####################/#..................#/#..................#/"
        "#.........M........#/####################");
    EarsState ears{};

    PassingShot(ProjectileType type, float aside) {
        const Vec3 ear = game.players[0].pos;
        game.projectiles.push_back({
            .pos = ear + Vec3{-400, 0, -aside},
                .dir = {1,    0, 0     },
                .type = type
        });
        // This makes the shot known to the ears before it moves, so that fly() brings just the
        // sounds of its flight.
        ears_build(ears, game);
    }
    void fly() {
        Projectile& shot = game.projectiles[0];
        // The shot is moved directly and not by a game step, so it hits nothing and the marine
        // stays where it is.
        shot.pos += shot.dir * (projectile_speed(shot) * TICK);
        ears_build(ears, game);
    }
};

}  // namespace

TEST(Hearing, AMissileIsHigherAsItComesThanAsItGoes) {
    PassingShot missile(ProjectileType::machine_rocket, 60);
    std::vector<float> pitches;
    std::set<uint32_t> emitters;
    for (int tick = 0; tick < 140; ++tick) {
        missile.fly();
        for (const HeardSound& loop : missile.ears.loops) {
            if (loop.sound != Sound::missile_fly) continue;
            pitches.push_back(loop.pitch);
            emitters.insert(loop.emitter);
        }
    }
    // One loop in each of the 140 ticks: neither a gap nor a second missile sound.
    ASSERT_EQ(pitches.size(), 140);
    EXPECT_GT(pitches.front(), 1.05f * pitches.back());
    EXPECT_EQ(emitters.size(), 1) << "one sound all the way";
}

TEST(Hearing, ABoltWhizzesOnceWhenItHasPassedNearTheEar) {
    for (const auto& [aside, times] : {
             // One distance lies within earshot of the whizz and the other beyond it.
             std::pair{60.0f,  1},
             std::pair{120.0f, 0}
    }) {
        PassingShot bolt(ProjectileType::bolt, aside);
        int heard = 0;
        for (int tick = 0; tick < 140; ++tick) {
            bolt.fly();
            // The count runs over the whole flight, so a whizz that came again after the passing
            // would fail as well.
            heard +=
                int(std::ranges::count(bolt.ears.one_shots, Sound::bolt_by, &HeardSound::sound));
        }
        EXPECT_EQ(heard, times) << aside;
    }
}

// Only who comes from elsewhere hears the way in.
TEST(Hearing, ASectorBeginsWithItsOwnSound) {
    Game game = game_new(0);
    EarsState ears;
    const auto first_sound = [&]() -> std::string_view {
        ears_build(ears, game);
        // Checked right after the first build in a new sector: the room must be complete at once,
        // not probed bit by bit over later ticks.
        EXPECT_TRUE(ears.room.valid && ears.all_probed) << "the room is that of the new sector";
        return ears.one_shots.empty() ? "" : SOUND_TABLE[size_t(ears.one_shots[0].sound)].name;
    };
    EXPECT_EQ(first_sound(), "");
    sector_restart(game);
    EXPECT_EQ(first_sound(), "respawn");
    // The same ears are used throughout, so the second build after a restart finds nothing new and
    // has to be silent.
    EXPECT_EQ(first_sound(), "");
    sector_enter(game, level_build(1), true);
    EXPECT_EQ(first_sound(), "portal_enter");
}
