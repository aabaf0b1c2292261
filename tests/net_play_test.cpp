/*
 * Plays a host and a guest in one process and checks that the guest's copy of the game keeps up
 * with the host's, with and without a delay. A test shapes a Game, moves it into net_pair_new and
 * then steps the pair with keys for both sides. What a test changes in pair.host after that has to
 * reach the guest through the snapshots. The checks compare the two games directly, or read
 * pair.difference and the guest's PredictState, which tells how often and how far its own marine
 * had to be put right.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <string_view>
#include <utility>

#include "audio/ears.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/titan_fight.h"
#include "game/acting.h"
#include "game/downed.h"
#include "game/drains.h"
#include "game/ending.h"
#include "game/game_messages.h"
#include "game/game_ready.h"
#include "game/hazards.h"
#include "game/loot.h"
#include "game/sectors.h"
#include "gfx/gfx_between.h"
#include "levels/world.h"
#include "net/codec.h"
#include "net/predict.h"
#include "net_pair.h"
#include "pilot.h"

namespace {

constexpr std::array<size_t, 2> DELAYS{0, 5};  // ticks each way: none, and 167 ms there and back

// Two marines with everything in their hands, and nobody who pushes them.
Game quiet_game(uint32_t sector, uint32_t cycle = 1) {
    // The host plays players[0]; the marine pushed below becomes players[1] with id 1 and belongs
    // to the guest. Tests rely on both the index and the id.
    Game game = game_new(0);
    game.cycle = cycle;
    sector_enter(game, level_build(sector), false);
    game.players.push_back(player_reset_spawn(game, 1));
    for (Player& marine : game.players) {
        marine.gear.owned = ALL_WEAPONS;
        marine.gear.ammo = AMMO_CAP;
    }
    // This has to follow sector_enter, which puts the sector's machines and wardens in place;
    // cleared any earlier, they would be back.
    game.machines.clear();
    for (Door& door : game.level.doors) door.wardens.clear();  // nobody has won a gate
    return game;
}

// Enters the same sector a second time with a newly built level, because quiet_game has emptied
// the first one of its machines and wardens. The cheat keeps the marines alive through a long
// fight.
Game fight_new(uint32_t sector) {
    Game game = quiet_game(sector);
    sector_enter(game, level_build(sector), true);
    game.cheat.no_harm = true;
    return game;
}

// Moves the guest's marine. A marine's position is that of its eyes, so EYE_HEIGHT goes on top of
// the floor of the cell. Call it before net_pair_new takes the game, so that both sides start from
// the new place.
void marine_put(Game& game, Cell cell, float yaw) {
    Player& marine = game.players[1];
    marine.pos = at_height(cell_centre(cell), world_floor_at(game.level, cell) + EYE_HEIGHT);
    marine.yaw = yaw;
}

// Searches by id, not by index, and takes it for granted that the marine is there: in the guest's
// game that holds once the first state has arrived. The reference lasts as long as the list of
// players is left alone.
const Player& guest_marine(const Game& game) {
    return *std::ranges::find(game.players, 1, &Player::id);
}

// `keys` gives the guest's for each tick.
void play(NetPair& pair, uint32_t ticks, auto keys) {
    // The count starts at 0 in each call. Until the guest has a state, `keys` is not called at
    // all, so a key meant for the very first ticks after joining may never be pressed, and a
    // lambda may look at the guest's marine without asking whether it exists. It runs before the
    // step of its tick and so sees the result of the tick before.
    for (uint32_t tick = 0; tick < ticks; ++tick)
        net_pair_step(pair, {}, pair.guest.predict.has_state ? keys(tick) : LocalInput{});
}

// The strict check, for tests in which the guest can work out its marine's way exactly: one snap
// to take its place on joining, and from then on no difference between what it predicted and what
// the host answers.
void expect_no_correction(const NetPair& pair) {
    const PredictState& predict = pair.guest.predict;
    EXPECT_EQ(pair.difference, "");
    EXPECT_EQ(predict.snaps, 1u) << "only as it joins";
    EXPECT_EQ(predict.corrections, 0u) << "the largest " << predict.largest_correction;
}

}  // namespace

TEST(NetPlay, AGuestWalksThroughADoorAsOnItsHost) {
    for (const size_t delay : DELAYS) {
        Game game = quiet_game(0);
        marine_put(game, {10, 26}, 0);
        NetPair pair = net_pair_new(std::move(game), delay);
        play(pair, 400, [](uint32_t tick) {
            // Of each 200 ticks 90 go forward and 110 back, so the marine passes the door in both
            // directions. From tick 350 it stands still: the 50 ticks left are five round trips at
            // the longer delay, enough for the host to catch up before the two positions are
            // compared.
            const float way = tick % 200 < 90 ? 1 : -1;
            return LocalInput{.forward = tick < 350 ? way : 0,
                              .second = tick % 70 == 0 && tick < 300};
        });
        expect_no_correction(pair);
        EXPECT_LT(length(guest_marine(pair.guest).pos - guest_marine(pair.host).pos), 0.5f);
    }
}

TEST(NetPlay, AGuestRidesALiftAsOnItsHost) {
    for (const size_t delay : DELAYS) {
        Game game = quiet_game(6);
        // A copy, because the game is moved into the pair below while the lift's ends are still
        // needed for the last check.
        const MovingFloor lift = game.level.lifts[0];
        marine_put(game, {lift.cx, lift.cz}, 0);
        NetPair pair = net_pair_new(std::move(game), delay);
        float highest = 0;
        play(pair, 600, [&](uint32_t tick) {
            // Keeps the highest point the guest saw itself at. Without it the test would also pass
            // if the lift had stayed down on both sides.
            highest = std::max(highest, guest_marine(pair.guest).pos.y);
            return LocalInput{.second = tick == 100, .use = tick == 300};
        });
        EXPECT_EQ(pair.difference, "");
        EXPECT_EQ(pair.guest.predict.snaps, 1u);
        EXPECT_LT(pair.guest.predict.largest_correction, 0.5f) << "a step of the lift's byte";
        // Either end of the lift may be the upper one. The marine's eyes must come within one unit
        // of standing at that end.
        EXPECT_GT(highest, std::max(lift.from, lift.to) + EYE_HEIGHT - 1);
    }
}

// News come in every other tick, late: a few shots that meet a machine here meet the wall there.
// On the host somebody listens in the guest's place.
TEST(NetPlay, AGuestHearsWhatTheHostWouldInItsPlace) {
    NetPair pair = net_pair_new(fight_new(4), 5);
    const Vec2 goal = ground(pair.host.level.exit.value_or(Vec3{}));
    Pilot host, guest{.skill = {.habit = 1}};
    std::array<EarsState, 2> ears;
    std::map<std::string_view, std::array<int, 2>> sounds;
    for (int tick = 0; tick < 2400; ++tick) {
        const bool is_in = pair.guest.predict.has_state;
        net_pair_step(pair, pilot_input(host, pair.host, goal),
                      is_in ? pilot_input(guest, pair.guest, goal) : LocalInput{});
        // Takes the newest snapshot out of the queue on odd ticks, before a later step can deliver
        // it.
        if (tick % 2) pair.snapshots.pop_back();
        // ears_build listens from the marine at local_index. The index is lent to the guest's
        // marine for this one call and must be back at 0 before the next step, in which the host
        // plays its own marine.
        pair.host.local_index = 1;
        ears_build(ears[0], pair.host);
        pair.host.local_index = 0;
        ears_build(ears[1], pair.guest);
        // The ears are built during these ticks too, since they carry state from one call to the
        // next; what they hear while the guest is joining is just not counted.
        if (tick < 60) continue;
        for (size_t who : {0, 1})
            for (const HeardSound& heard : ears[who].one_shots)
                ++sounds[SOUND_TABLE[size_t(heard.sound)].name][who];
    }
    // Makes sure that the loop below has something to compare.
    EXPECT_GT(sounds.size(), 20u);
    // The tolerance grows with the count: for 30 on the host and 18 on the guest the gap of 12 is
    // within 3 + 30 / 3 = 13, while 30 and 16 would fail.
    for (const auto& [name, count] : sounds)
        EXPECT_LE(std::abs(count[0] - count[1]), 3 + std::max(count[0], count[1]) / 3)
            << name << ": " << count[0] << " and " << count[1];
}

TEST(NetPlay, AGuestHearsItsShotStrikeArmourOnce) {
    Game game = quiet_game(90);
    const Player& marine = game.players[1];
    const Vec2 place = ground(marine.pos) + heading_direction(marine.yaw) * 150;
    game.machines.push_back(machine_new(MachineKind::brute, place, game));
    game.machines[0].id = 1;
    // Far more health than the few shots can take, so the machine stays there to be struck.
    game.machines[0].health = game.machines[0].max_health = 9000;
    const Vec3 stand = game.machines[0].pos;
    NetPair pair = net_pair_new(std::move(game), 5);
    EarsState ears;
    int clangs = 0;
    play(pair, 160, [&](uint32_t tick) {
        // Put back before each step, or the machine would walk out of the line of fire.
        pair.host.machines[0].pos = stand;
        ears_build(ears, pair.guest);
        clangs += int(std::ranges::count(ears.one_shots, Sound::hit_armor, &HeardSound::sound));
        // The trigger is held for five ticks, 101 to 105. The host's word of the hit comes a round
        // trip of ten ticks later and must not sound a second time; the run goes on to tick 160 to
        // leave room for that.
        return LocalInput{.weapon = SHOTGUN, .fire = tick > 100 && tick < 106};
    });
    EXPECT_EQ(clangs, 1);
}

// In three cycles, for the weapons on the shoulder.
TEST(NetPlay, ShotsOfAGuestAreSeenAndHeardOnce) {
    for (const size_t delay : DELAYS) {
        for (uint32_t cycle = 2; cycle < 5; ++cycle) {
            NetPair pair = net_pair_new(quiet_game(90, cycle), delay);
            // Sets, because an event can still be in the list on the next tick and must count
            // once. If the guest showed one event twice under two numbers, its set would be larger
            // than the host's.
            std::map<EventKind, std::set<uint16_t>> heard, told;  // their numbers
            const auto count = [](const Game& game, auto& numbers) {
                for (const GameEvent& event : game.events)
                    if (event.source == 1) numbers[event.kind].insert(event.seq);
            };
            play(pair, 1200, [&](uint32_t tick) {
                count(pair.host, told);
                count(pair.guest, heard);
                // A new weapon every 120 ticks, with the trigger held from the 41st to the 109th
                // of them: tick 250 only changes to weapon 2, and tick 290 fires it. The last tick
                // with the trigger held is 949, so the rest of the 1200 ticks let late events
                // arrive.
                return LocalInput{.pitch_rate = tick < 20 ? -0.5f : 0,
                                  .weapon = int(tick / 120 % WEAPONS),
                                  .fire = tick < 1000 && tick % 120 > 40 && tick % 120 < 110,
                                  .shoulder = tick < 1000};
            });
            expect_no_correction(pair);
            // Has to come before the loop, where heard[kind] would add an empty set for a missing
            // kind. It also finds kinds that the guest alone has heard.
            EXPECT_EQ(heard.size(), told.size());
            for (const auto& [kind, numbers] : told)
                EXPECT_EQ(heard[kind].size(), numbers.size())
                    << "event " << int(kind) << " in cycle " << cycle << ", delay " << delay;
            EXPECT_EQ(guest_marine(pair.guest).gear.ammo, guest_marine(pair.host).gear.ammo);
        }
    }
}

TEST(NetPlay, AGuestFindsWhatItsHostGivesIt) {
    for (const size_t delay : DELAYS) {
        Game game = quiet_game(0);
        marine_put(game, {6, 18}, 0);
        // Replaces the full gear from quiet_game, so that whatever is picked up makes a difference
        // that can be seen.
        MarineGear& gear = game.players[1].gear;
        gear.owned = weapon_bit(FIST) | weapon_bit(SHOTGUN);
        gear.ammo = {9, 0, 0, 0, 0};
        const Vec3 here = game.players[1].pos;
        loot_spawn_pickup(game, PickupKind::shells, ground(here) + Vec2{60, 0});
        // The gun lies on the floor, hence the height of the eyes taken off. It is on the same
        // line as the shells but farther on, and the marine walks over both in its first 100
        // ticks.
        game.level.guns = {
            {.weapon = RAILGUN, .pos = here + Vec3{200, -EYE_HEIGHT, 0}}
        };
        NetPair pair = net_pair_new(std::move(game), delay);
        play(pair, 200, [](uint32_t tick) {
            return LocalInput{.forward = tick < 100 ? 1.0f : 0, .fire = tick % 20 == 0};
        });
        expect_no_correction(pair);
        const MarineGear& got = guest_marine(pair.guest).gear;
        const MarineGear& given = guest_marine(pair.host).gear;
        EXPECT_EQ(got.ammo, given.ammo);
        // Equal ammunition would also be found if neither side had picked up anything. The slugs,
        // the weapon in hand and the banner show that the gun was taken.
        EXPECT_GT(got.ammo[SLUGS], 0);
        EXPECT_EQ(got.weapon, size_t(RAILGUN));
        EXPECT_EQ(pair.guest.hud.banner.title, "RAILGUN ARMED");
    }
}

TEST(NetPlay, AGuestFallsAndComesBack) {
    for (const size_t delay : DELAYS) {
        NetPair pair = net_pair_new(quiet_game(0), delay);
        // Forty ticks forward and forty back keep the marine close to its mate, who has to be near
        // to help it up.
        const auto walk = [](uint32_t tick) {
            return LocalInput{.forward = tick % 80 < 40 ? 1.0f : -1.0f};
        };
        play(pair, 60, [](uint32_t) { return LocalInput{}; });
        // The reference is used again after several steps, so it depends on the host's list of
        // players staying where it is.
        Player& fallen = pair.host.players[1];
        fallen.bleed_out = BLEED_OUT_TIME;  // its mate stands beside it
        play(pair, 60, walk);
        EXPECT_TRUE(marine_is_downed(pair.guest.players[1]));
        play(pair, 180, walk);
        EXPECT_FALSE(marine_is_downed(pair.guest.players[1]));

        // Kills the marine on the host alone, without a blow; the guest has to learn it from the
        // snapshots.
        fallen.alive = false;
        fallen.health = 0;
        play(pair, 30, walk);
        EXPECT_FALSE(pair.guest.players[1].alive);
        play(pair, uint32_t(RESPAWN_TIME * 60),
             [](uint32_t) { return LocalInput{.restart = true}; });
        EXPECT_TRUE(pair.guest.players[1].alive);
        play(pair, 60, walk);
        EXPECT_EQ(pair.difference, "");
        // One snap for joining and one for coming back to life. Being downed and helped up must do
        // without one.
        EXPECT_EQ(pair.guest.predict.snaps, 2u);
        EXPECT_LT(pair.guest.predict.largest_correction, 40) << "the first steps after the help";
    }
}

TEST(NetPlay, AGuestStartsAgainWithItsEyesOnTheWayOn) {
    for (const bool is_gate_won : {false, true}) {
        Game game = quiet_game(2);
        // Entering once more brings back the wardens that quiet_game took from the doors, so the
        // gates are really closed when the test begins.
        sector_enter(game, level_build(2), false);
        NetPair pair = net_pair_new(std::move(game), DELAYS[1]);
        // Turns the view by up to 60 * 0.05 = 3 radians, so that it cannot match the direction
        // after the restart by chance.
        play(pair, 60, [](uint32_t) { return LocalInput{.yaw_change = 0.05f}; });
        // With a won gate each door is unlocked; otherwise each keeps the lock it has.
        for (Door& door : pair.host.level.doors) door.locked &= !is_gate_won;
        sector_restart(pair.host);
        // Taken straight after the restart. Keys that the guest sent before it are still on their
        // way for five ticks, and they must not turn the marine from its new direction on either
        // side.
        const float yaw = guest_marine(pair.host).yaw;
        play(pair, 60, [](uint32_t) { return LocalInput{}; });
        EXPECT_EQ(guest_marine(pair.guest).yaw, yaw);
        EXPECT_EQ(guest_marine(pair.host).yaw, yaw);
    }
}

TEST(NetPlay, AGuestFollowsIntoTheNextSector) {
    const std::pair<uint32_t, size_t> cases[] = {
        {0,  DELAYS[0]},
        {0,  DELAYS[1]},
        {11, DELAYS[1]}, // a generated one
    };
    for (const auto& [sector, delay] : cases) {
        Game game = quiet_game(sector);
        // Both switches are set before the pair is made, so the change of sector below goes
        // through the waiting and the ready-up as well.
        game.ready_up.enabled = true;
        game.crew.entry_wait = true;
        NetPair pair = net_pair_new(std::move(game), delay);
        const auto walk = [](uint32_t tick) {
            return LocalInput{.forward = 0.5f, .fire = tick % 100 == 50};
        };
        play(pair, 60, walk);
        sector_advance(pair.host);
        ready_up_begin(pair.host);
        // The host presses nothing, so the waiting has to end by itself within these 3200 ticks,
        // some 53 seconds.
        play(pair, 3200, walk);
        EXPECT_EQ(pair.guest.level.index, sector + 1);
        EXPECT_EQ(pair.guest.level.name, pair.host.level.name);
        EXPECT_EQ(pair.guest.players[1].state, IN_PLAY);
        EXPECT_EQ(pair.difference, "");
        // Joining is the first snap and the new sector the second; walking and firing through the
        // change may not add another.
        EXPECT_EQ(pair.guest.predict.snaps, 2u);
    }
}

TEST(NetPlay, AGuestSeesTheEndOfACycleAndTheNextOne) {
    Game game = fight_new(10);
    game.ready_up.enabled = true;
    game.crew.entry_wait = true;
    NetPair pair = net_pair_new(std::move(game), DELAYS.back());
    // Only the host's `use` can be pressed here. The guest runs and fires throughout, also while
    // the ending is shown, and must still end up where the host is.
    const auto step = [&](int ticks, bool presses) {
        for (; ticks > 0; --ticks)
            net_pair_step(pair, {.use = presses}, {.forward = 1, .fire = ticks % 100 < 5});
    };
    step(60, false);
    ending_silence_machines(pair.host, pair.host.players[0].pos);
    step(1400, false);  // the results are up
    // Stops the test here if there is no ending, since the next lines read from it.
    ASSERT_TRUE(pair.guest.ending);
    EXPECT_GT(pair.guest.ending->timer, 0);
    EXPECT_EQ(pair.guest.ending->results.size(), 2u);
    EXPECT_EQ(pair.guest.players[1].pos, pair.host.players[1].pos);
    step(500, false);
    // Ten ticks of `use` on the host lead on from the results to sector 0 of the second cycle, and
    // the guest has to follow without a key of its own.
    step(10, true);
    step(400, false);
    EXPECT_EQ(pair.guest.cycle, 2u);
    EXPECT_EQ(pair.guest.level.index, 0u);
    EXPECT_FALSE(pair.guest.ending);
    EXPECT_EQ(pair.difference, "");
}

// Four pictures a tick, and news from the host between the second and the third.
TEST(NetPlay, AMateRunsSmoothlyInEveryPicture) {
    NetPair pair = net_pair_new(quiet_game(0), 0);
    Vec3 last{};
    for (int tick = 0; tick < 60; ++tick) {
        net_pair_step(pair, {.forward = 1}, {});
        for (const float blend : {0.0f, 0.25f, 0.5f, 0.75f}) {
            if (blend == 0.5f) {
                // Delivers the snapshot by hand in the middle of a tick, as a real connection
                // might. It is then taken from the queue so that the next step does not deliver it
                // again.
                predict_apply_snapshot(pair.guest, *snapshot_decode(pair.snapshots.back()));
                pair.snapshots.pop_back();
            }
            Vec3 seen;
            game_shown_between(pair.guest, blend,
                               [&](const Game& shown) { seen = shown.players[0].pos; });
            // `last` is renewed in the skipped ticks too, so the first step that is checked starts
            // from the picture before it and not from the origin.
            const float step = length(seen - std::exchange(last, seen));
            if (tick < 40) continue;
            // From 0.75 to the 0 of the next tick is a quarter of a tick as well, so each pair of
            // pictures in a row must lie the same distance apart.
            EXPECT_NEAR(step, RUN_SPEED * USUAL_PACE * TICK / 4, 0.1f) << blend;
        }
    }
}

// Each time the list of machines is another one, and as long as before.
TEST(NetPlay, MachinesStandStillWhileOthersComeAndGo) {
    NetPair pair = net_pair_new(quiet_game(0), 0);
    std::vector<Machine>& machines = pair.host.machines;
    // The place follows from the id alone, 40 units from one to the next. If the guest matched
    // machines by their index in the list, they would appear to slide by that distance.
    const auto place = [](uint8_t id) { return cell_centre({20, 8}) + Vec2{40.0f * id, 0}; };
    const auto come = [&](uint8_t id) {
        machines.push_back(machine_new(MachineKind::grey, place(id), pair.host));
        machines.back().id = id;
        machines.back().waits = true;
    };
    for (const uint8_t id : {1, 2, 3}) come(id);
    for (uint8_t tick = 0; tick < 20; ++tick) {
        net_pair_step(pair, {}, {});
        if (tick < 4) continue;  // the guest has only just come
        // Ticks 7, 11, 15 and 19 swap the first machine for a new one: at tick 7 the list 1, 2, 3
        // becomes 2, 3, 4, since 7 / 4 + 3 = 4. The guest hears of it in the step after.
        if (tick % 4 == 3) {
            machines.erase(machines.begin());
            come(tick / 4 + 3);
        }
        for (const float blend : {0.25f, 0.75f})
            game_shown_between(pair.guest, blend, [&](const Game& shown) {
                for (const Machine& machine : shown.machines)
                    EXPECT_LT(length(ground(machine.pos) - place(machine.id)), 0.1f) << int(tick);
            });
    }
}

// Whatever a host tells, the guest's program lives on.
TEST(NetPlay, ASpoiltSnapshotDoesNoHarm) {
    NetPair pair = net_pair_new(fight_new(6), 0);
    uint32_t random = 1;
    int applied = 0;
    for (int i = 0; i < 400; ++i) {
        net_pair_step(pair, {.forward = 1, .fire = true}, {.forward = 1, .fire = true});
        // A copy, so the snapshot in the queue stays whole and the pair goes on as usual beside
        // the spoilt one.
        std::vector<uint8_t> bytes = pair.snapshots.back();
        // Overwrites up to six bytes behind the first nine, which stay as they are. The snapshot
        // must be longer than nine bytes, or the remainder would be taken by zero. The fixed seed
        // makes each run the same.
        for (int n = 0; n < 6; ++n)
            bytes[9 + random_bits(random) % (bytes.size() - 9)] = uint8_t(random_bits(random));
        const auto snapshot = snapshot_decode(bytes);
        if (!snapshot) continue;
        ++applied;
        predict_apply_snapshot(pair.guest, *snapshot);
        // Predicting on top of the spoilt state matters as much as taking it in: a bad value may
        // do its harm only when the game is stepped.
        predict_step(pair.guest, {.fire = true});
    }
    // If the decoder turned nearly everything down, the steps after it would hardly be tested.
    EXPECT_GT(applied, 100);
}

// Valves open, props break, and all that hangs on them comes down at once.
void everything_breaks(Game& game) {
    for (Pool& pool : game.level.pools) pool_valve_open(game, pool);
    for (size_t i = 0; i < game.level.props.size(); ++i) prop_take_hit(game, i, 10000);
    for (DropLoad& load : game.level.loads) load.state = LoadState::shaking;
    if (game.level.storm) game.level.storm->front = -1;
}

TEST(NetPlay, AGuestSeesWhatBecomesOfASector) {
    for (const uint32_t sector : {1, 5, 7, 8, 9, 10}) {
        NetPair pair = net_pair_new(fight_new(sector), DELAYS.back());
        play(pair, 30, [](uint32_t) { return LocalInput{}; });
        everything_breaks(pair.host);
        for (int tick = 0; tick < 900; ++tick) {
            // Keeps the marines alive under all that comes down, since the host's game is to go on
            // until the sector has come to rest.
            for (Player& marine : pair.host.players) marine.no_harm = true;
            net_pair_step(pair, {}, {});
        }
        EXPECT_EQ(pair.difference, "") << "sector " << sector;
        const Level& seen = pair.guest.level;
        const Level& real = pair.host.level;
        // EXPECT_TRUE around the comparison keeps whole grids out of the message when they differ.
        EXPECT_TRUE(seen.floor == real.floor) << "sector " << sector;
        EXPECT_TRUE(seen.kind == real.kind) << "sector " << sector;
        EXPECT_TRUE(seen.liquid == real.liquid) << "sector " << sector;
        EXPECT_TRUE(seen.style == real.style) << "sector " << sector;
    }
}

// Both fight their way toward the portal.
TEST(NetPlay, AGuestSeesTheFightOfItsHost) {
    for (const uint32_t sector : {1, 4, 10}) {
        for (const size_t delay : DELAYS) {
            NetPair pair = net_pair_new(fight_new(sector), delay);
            // A sector without an exit sends both pilots toward the origin.
            const Vec2 goal = ground(pair.host.level.exit.value_or(Vec3{}));
            Pilot host, guest{.skill = {.habit = 1}};
            for (int tick = 0; tick < 700; ++tick) {
                for (Game* game : {&pair.host, &pair.guest})
                    for (Player& marine : game->players) marine.no_harm = true;
                const bool is_in = pair.guest.predict.has_state;
                net_pair_step(pair, pilot_input(host, pair.host, goal),
                              is_in ? pilot_input(guest, pair.guest, goal) : LocalInput{});
            }
            const PredictState& predict = pair.guest.predict;
            EXPECT_EQ(pair.difference, "") << "sector " << sector << ", delay " << delay;
            EXPECT_EQ(predict.snaps, 1u);
            // Machines get in the way here, so some corrections are allowed, but they must stay
            // below one unit on average. If nothing had been reconciled, 0 / 0 would give a NaN
            // and fail the check.
            EXPECT_LT(predict.correction_sum / float(predict.reconciled), 1);
            EXPECT_GT(pair.guest.kills, 0);
        }
    }
}

// Every line that stands on their screens from now on. The guest's news come two ticks later.
std::array<std::vector<std::string>, 2> lines_read(NetPair& pair, uint32_t ticks) {
    std::array<std::vector<std::string>, 2> read;
    for (int tick = 0; tick < 2; ++tick) net_pair_step(pair, {}, {});
    for (; ticks > 0; --ticks) {
        net_pair_step(pair, {}, {});
        for (size_t who : {0, 1}) {
            const std::string& text = (who ? pair.guest : pair.host).hud.text;
            // Notes a line when it differs from the one before: A, A, B, A is kept as A, B, A. So
            // it does not matter for how many ticks each side shows a line, but one that comes
            // back is found.
            if (read[who].empty() || read[who].back() != text) read[who].push_back(text);
        }
    }
    return read;
}

TEST(NetPlay, AGuestReadsWhatIsLeftToDoAfterARestart) {
    for (const uint32_t sector : {2, 10}) {  // one of two gates, everything
        Game game = fight_new(sector);
        // Set before the pair is made, so the guest meets a high count from its first snapshot on.
        game.hud.message_seq = 40000;  // it runs for days
        NetPair pair = net_pair_new(std::move(game), 0);
        play(pair, 30, [](uint32_t) { return LocalInput{}; });
        for (Door& door : pair.host.level.doors) {
            // Ordinary doors, with neither wardens nor a gate, are not part of the task. In sector
            // 2 the loop stops after the first gate and leaves the other to be done.
            if (door.wardens.empty() && !door.gate) continue;
            door.locked = false;
            if (sector == 2) break;
        }
        for (const PropLink& relay : pair.host.level.breakers)
            pair.host.level.props[relay.prop].standing = false;
        sector_restart(pair.host);
        const auto [host, guest] = lines_read(pair, 720);
        EXPECT_EQ(guest, host) << sector;
    }
}

TEST(NetPlay, AGuestsTaskDoesNotComeBackOnceAPartOfItIsDone) {
    NetPair pair = net_pair_new(quiet_game(4), 0);
    play(pair, 700, [](uint32_t) { return LocalInput{}; });
    // Puts the task on both screens again, after 700 ticks in which the opening lines have had
    // their time. The hit on the pylon then changes what is shown, and a task that came back on
    // the guest would be an extra entry in its lines.
    game_post_hud_message(pair.host, EVERYBODY, pair.host.level.brief, 6);
    play(pair, 60, [](uint32_t) { return LocalInput{}; });
    prop_take_hit(pair.host, pair.host.level.pylons[0], 500);
    const auto [host, guest] = lines_read(pair, 300);
    EXPECT_EQ(guest, host);
}

TEST(NetPlay, AGuestReadsWhatHasKilledIt) {
    NetPair pair = net_pair_new(quiet_game(1), 0);
    play(pair, 400, [](uint32_t) { return LocalInput{}; });
    const Vec2 acid = cell_centre(pair.host.level.pools[0].cells[0]);
    // Both marines go into the pool, since the line about all marines needs nobody left standing.
    // They are set 200 units lower to be down in the acid.
    for (Player& marine : pair.host.players) marine.pos = at_height(acid, marine.pos.y - 200);
    const auto [host, guest] = lines_read(pair, 300);
    EXPECT_EQ(guest, host);
    EXPECT_EQ(guest.back(), "ALL MARINES DOWN - PRESS R");
    EXPECT_EQ(pair.guest.hud.fate, "DISSOLVED IN ACID");
}

TEST(NetPlay, AGuestReadsWhoHasFelledIt) {
    NetPair pair = net_pair_new(quiet_game(1), 5);
    play(pair, 400, [](uint32_t) { return LocalInput{}; });
    {
        // Names the brute as the one who acts for as long as this object lives. The damage must be
        // dealt inside the block, and the steps after it are no longer the brute's doing.
        const Acting acting(pair.host, {.machine = MachineKind::brute});
        player_take_damage(pair.host, 1, 500);
    }
    play(pair, 60, [](uint32_t) { return LocalInput{}; });
    EXPECT_EQ(pair.guest.hud.fate, "BRUTE GOT YOU");
    EXPECT_EQ(pair.host.hud.fate, "");
}

TEST(NetPlay, AGuestSeesRocksBurst) {
    NetPair pair = net_pair_new(quiet_game(10), 0);
    size_t splinters = 0;
    play(pair, 500, [&](uint32_t) {
        // Splinters fade, so the largest number seen at one time is kept.
        splinters = std::max(splinters, pair.guest.particles.size());
        return LocalInput{};
    });
    EXPECT_GT(splinters, 20u);
}

TEST(NetPlay, AGuestSeesGiantsWhereTheHostHasThem) {
    for (const uint32_t sector : {2, 92, 95}) {
        Game game = quiet_game(sector);
        // Sector 2 gets a serpent placed by hand. The other two have titans, which are in a list
        // of their own and are still there after quiet_game has cleared the machines.
        Vec2 middle = sector == 2 ? cell_centre({44, 48}) : ground(game.titan.list[0].pos);
        if (sector == 2) game.machines.push_back(machine_new(MachineKind::serpent, middle, game));
        for (Player& marine : game.players) marine.no_harm = true;
        marine_put(game, world_cell_at(middle + Vec2{-500, 0}), 0);
        NetPair pair = net_pair_new(std::move(game), 0);
        float farthest = 0;
        for (int tick = 0; tick < 2400; ++tick) {
            net_pair_step(pair, {}, {});
            if (tick < 60) continue;
            for (size_t i = 0; i < pair.host.machines.size(); ++i) {
                const auto& own = pair.host.machines[i].body->spine.joints;
                // Pairs the two sides by index, so the guest must hold the same machines in the
                // same order as the host. The first 60 ticks are left out, while it may not have
                // them yet.
                const auto& seen = pair.guest.machines[i].body->spine.joints;
                for (size_t joint = 0; joint < own.size(); ++joint)
                    if (own[joint].y > 0)  // what digs is not seen
                        farthest = std::max(farthest, length(own[joint] - seen[joint]));
            }
            for (size_t i = 0; i < pair.host.titan.list.size(); ++i)
                farthest = std::max(farthest, length(titan_emitter_point_of(pair.host, i) -
                                                     titan_emitter_point_of(pair.guest, i)));
        }
        EXPECT_EQ(pair.difference, "") << sector;
        EXPECT_LT(farthest, 120) << sector;
    }
}

// Its marine must be able to step aside.
TEST(NetPlay, AGuestSeesAMachinesBeamWhereItWillHurt) {
    constexpr float SPEED = 6;  // units a tick
    constexpr size_t DELAY = 2;
    const auto reach = [](uint32_t tick) { return 500 + SPEED * float(tick); };
    NetPair pair = net_pair_new(quiet_game(1), DELAY);
    for (uint32_t tick = 0; tick < 120; ++tick) {
        // Set anew before each step with its full time left, so the beam sweeps on evenly and does
        // not run out.
        pair.host.beams = {
            {.end = {reach(tick), 50, 500}, .time_left = 1, .duration = 1, .hostile = true}
        };
        net_pair_step(pair, {}, {});
        if (tick < 60) continue;
        ASSERT_EQ(pair.guest.beams.size(), 1u);
        // At tick 100 the host's beam ends at 1100, but the guest must show it near 1112, where it
        // will be at tick 102. That is when a key pressed now reaches the host, so a beam drawn
        // where the news put it would hurt a marine that seemed to stand clear.
        EXPECT_NEAR(pair.guest.beams[0].end.x, reach(tick + DELAY), SPEED) << tick;
    }
}
