/*
 * Runs whole games of up to four players over simulated lines that delay and lose what is sent,
 * and checks that the worlds of host and guests stay together. The tests let members join, crash
 * or change their line, step the party with a function that gives each member its input, and then
 * compare states. Member 0 is the host, whose game is the one to agree with. Guests predict, so
 * their counts of snaps and corrections tell how often the host surprised them.
 */
#include "net_party.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <map>
#include <set>

#include "bot/bot_move.h"
#include "evenness.h"
#include "game/sectors.h"
#include "net/net_status.h"
#include "pilot.h"

namespace {

// Delay is in ticks each way and losses are out of 1000, so one in twenty is lost here.
constexpr LineQuality BAD_LINE{.delay = 5, .losses = 50};  // 167 ms there and back

Game dock_new() {
    Game game = game_new(0);
    game.crew.entry_wait = true;
    return game;
}

// Null if nobody has the seat. The pointer goes into the list of players, so look it up again
// after somebody has joined or left.
Player* marine_of(Game& game, uint8_t seat) {
    const auto marine = std::ranges::find(game.players, seat, &Player::id);
    return marine == game.players.end() ? nullptr : &*marine;
}

// Marines who go for the machine with the shortest way to it, and press a button now and then to
// begin.
struct Fighters {
    std::array<Pilot, 4> pilots{};
    int tick = 0;

    LocalInput operator()(const PartyMember& member) {
        const Game& game = member.game;
        const Player& marine = game.players[game.local_index];
        // The count runs over the calls for all members, not over ticks. Nine calls in a row out
        // of 97 are taps, so four members who take turns get two or three of them each.
        const bool taps = ++tick % 97 < 9;
        if (!marine.alive || marine.state != IN_PLAY) return {.fire = taps, .restart = taps};
        Vec2 goal = ground(marine.pos);
        // Measured once from the marine's own place, then read for each machine. It has to come
        // before the goal moves; with no machine left alive the goal stays where the marine
        // stands.
        const DistanceField field = bot_distance_field({}, game, goal);
        float nearest = std::numeric_limits<float>::max();
        for (const Machine& machine : game.machines) {
            const float distance = bot_field_distance(field, ground(machine.pos));
            if (!machine.alive || distance > nearest) continue;
            nearest = distance;
            goal = ground(machine.pos);
        }
        return pilot_input(pilots[game.local_id], game, goal);
    }
};

// What all of them agree on as soon as nothing new happens.
std::string state_of(const PartyMember& member) {
    const std::string line = net_status_line(member.net, member.game);
    std::string state =
        fmt::format("kills={} messages={}", member.game.kills, member.game.hud.message_seq);
    for (const std::string_view key :
         {" sector=", " enemies=", " sig=", " players=", " names=", " scores="}) {
        // The space in front of a key keeps it from matching the end of a longer one. The key has
        // to be in the line, or substr throws.
        const size_t start = line.find(key);
        // For the last field no further space is found, and the huge length that results is cut to
        // the rest of the line.
        state += line.substr(start, line.find(' ', start + 1) - start);
    }
    return state;
}

bool knows_map_of(const Game& guest, const Game& host) {
    // A guest may have explored more than its host, but not less.
    return std::ranges::equal(guest.fog.explored, host.fog.explored, std::greater_equal{});
}

bool agree(const NetParty& party) {
    const PartyMember& host = *party.members[0];
    return std::ranges::all_of(party.members, [&](const auto& member) {
        return state_of(*member) == state_of(host) && knows_map_of(member->game, host.game);
    });
}

}  // namespace

TEST(NetParty, FourPlayOneGameOverABadLine) {
    NetParty party = net_party_new(dock_new(), BAD_LINE);
    Fighters fighters;
    const auto play = [&](int ticks) {
        // Passed by reference, so that pilots and count go on from tick to tick instead of
        // starting from a copy.
        for (; ticks > 0; --ticks) net_party_step(party, std::ref(fighters));
    };
    // The party holds its members by pointer, so this stays valid as others join.
    const PartyMember& host = *party.members[0];
    net_party_join(party, "ANN");
    play(400);
    net_party_join(party, "BOB");
    play(100);
    net_party_join(party, "EVE");
    play(200);
    // The seats are full now. The next one to join is told so within a second.
    EXPECT_EQ(host.game.players.size(), 4u);
    const PartyMember& late = net_party_join(party, "LATE");
    play(60);
    ASSERT_TRUE(net_client(late.net)->notice);
    EXPECT_EQ(net_client(late.net)->notice->code, NoticeCode::no_seat);
    // Has to go before the checks below, which look at each member and expect it to have played.
    net_party_crash(party, "LATE");
    play(600);
    for (const auto& member : party.members) {
        const PredictState& predict = member->game.predict;
        EXPECT_EQ(member->difference, "") << member->net.name;
        if (member == party.members[0]) continue;
        EXPECT_EQ(predict.snaps, 1u) << "only as it joins";
        EXPECT_LT(predict.corrections, 5u) << "only blows come as a surprise";
    }
    EXPECT_GT(host.game.kills, 0);
    // Everybody lets go of the keys, and up to ten seconds are given for what is still on its way.
    // The checks are then made one by one, so that a failure shows which member differs and where.
    for (int tick = 0; tick < 600 && !agree(party); ++tick)
        net_party_step(party, [](const PartyMember&) { return LocalInput{}; });
    for (const auto& member : party.members) {
        EXPECT_EQ(state_of(*member), state_of(host));
        EXPECT_TRUE(knows_map_of(member->game, host.game)) << member->net.name;
    }
}

TEST(NetParty, WhoseProgramBreaksDownFindsTheSameMarineAgain) {
    NetParty party = net_party_new(dock_new(), BAD_LINE);
    float turn = 0.02f;
    const auto play = [&](int ticks) {
        // The turn is read in each tick, so setting it to 0 later stops everybody.
        for (; ticks > 0; --ticks)
            net_party_step(party,
                           [&](const PartyMember&) { return LocalInput{.yaw_change = turn}; });
    };
    Game& game = party.members[0]->game;
    net_party_join(party, "ANN");
    net_party_join(party, "BOB");
    play(400);
    // Kept as a number, as it still names the marine when the player is gone. Host and ANN come
    // before BOB in the list.
    const uint8_t seat = net_client(party.members[2]->net)->seat;
    // Changed in the host's game alone; a marine made afresh on return would not have these.
    marine_of(game, seat)->health = 40;
    marine_of(game, seat)->gear.owned |= weapon_bit(RAILGUN);
    net_party_crash(party, "BOB");
    turn = 0;
    play(6 * 60);
    // Read after six seconds, when the last inputs sent before the crash have long arrived. The
    // marine is still in the game although its player is not.
    const float yaw = marine_of(game, seat)->yaw;
    const Game& guest = net_party_join(party, "BOB").game;
    play(120);
    // Three and not four: the returning player got the old marine.
    ASSERT_EQ(game.players.size(), 3u);
    EXPECT_EQ(marine_of(game, seat)->health, 40);
    // 400 ticks of 0.02 have turned it, so the comparison below is not just one of zeros.
    EXPECT_GT(yaw, 0.5f);
    EXPECT_EQ(marine_of(game, seat)->yaw, yaw);
    EXPECT_EQ(guest.players[guest.local_index].yaw, yaw);
    sector_restart(game);
    EXPECT_FALSE(marine_owns(*marine_of(game, seat), RAILGUN)) << "found after the sector began";
}

TEST(NetParty, GuestsReadThatTheirHostIsGone) {
    NetParty party = net_party_new(dock_new(), {});
    const Game& guest = net_party_join(party, "ANN").game;
    const auto play = [&](int seconds) {
        for (int ticks = 60 * seconds; ticks > 0; --ticks)
            net_party_step(party, [](const PartyMember&) { return LocalInput{}; });
    };
    play(2);
    net_party_crash(party, "HOST");
    // After 13 seconds the message must be there, and 60 seconds later it must not have run out.
    for (const int seconds : {13, 60}) {
        play(seconds);
        EXPECT_EQ(guest.hud.text, "HOST LEFT THE GAME");
    }
}

// More machines than a snapshot holds.
TEST(NetParty, AGuestKnowsWhoHoldsTheGatesOfACrowdedSector) {
    Game game = dock_new();
    sector_enter(game, level_build(39), false);
    ASSERT_GT(game.machines.size(), 80u);
    // The machine that a choice of the nearest would be the first to leave out.
    const uint8_t farthest =
        std::ranges::max_element(game.machines, {}, [&](const Machine& machine) {
            return length(machine.pos - game.players[0].pos);
        })->id;
    // Set before the game is moved into the party.
    game.level.doors[0].locked = true;
    game.level.doors[0].wardens = {farthest};
    NetParty party = net_party_new(std::move(game), {});
    const Game& guest = net_party_join(party, "ANN").game;
    for (int tick = 0; tick < 30; ++tick)
        net_party_step(party, [](const PartyMember&) { return LocalInput{}; });
    const auto knows = [&](uint8_t id) {
        // Exactly once, so a machine listed twice fails as well.
        return std::ranges::count(guest.machines, id, &Machine::id) == 1;
    };
    EXPECT_TRUE(knows(farthest));
    // Ordinary machines may be missing from the guest's world, but bosses may not.
    for (const Machine& machine : party.members[0]->game.machines)
        EXPECT_TRUE(knows(machine.id) || !is_boss_kind(machine.kind)) << int(machine.id);
}

// Their player has not seen the marine yet whom they would move.
TEST(NetParty, KeysCountFromTheFirstPictureOn) {
    for (const double delay : {0, 5}) {
        NetParty party = net_party_new(dock_new(), {.delay = delay});
        const Game& guest = net_party_join(party, "ANN").game;
        int ticks = 0;
        while (ticks < 300)
            net_party_step(party, [&](const PartyMember&) {
                // The keys are held from the very first call, before the guest has a marine to
                // move. The count goes up with each call, so it runs faster than the ticks of the
                // game. Fire is let go and pressed again every 16 calls.
                return LocalInput{.forward = 1, .fire = ++ticks % 16 < 6};
            });
        EXPECT_EQ(guest.players[guest.local_index].state, IN_PLAY);
        // Had the early keys moved the guest's marine but not the host's, the first pictures would
        // have had to correct it.
        EXPECT_EQ(guest.predict.corrections, 0u) << guest.predict.largest_correction;
    }
}

// A tick that the host played twice would put it ahead with the guest's weapon.
TEST(NetParty, ShotsOverABadLineAreHeardOnce) {
    Game arena = game_new(0);
    sector_enter(arena, level_build(90), false);
    // With no machines left there are no blows to disturb the guest's prediction.
    arena.machines.clear();
    NetParty party = net_party_new(std::move(arena), BAD_LINE);
    Game& host = party.members[0]->game;
    const Game& guest = net_party_join(party, "ANN").game;
    // The host has no marine for the guest until its request has come through the line.
    while (!marine_of(host, 1))
        net_party_step(party, [](const PartyMember&) { return LocalInput{}; });
    marine_of(host, 1)->gear.owned = ALL_WEAPONS;

    // An event stays in the list for several ticks; a set of numbers counts it once however often
    // it is seen.
    std::map<EventKind, std::set<uint16_t>> heard, told;  // their numbers
    const auto note = [](const Game& game, auto& numbers) {
        for (const GameEvent& event : game.events)
            if (event.source == 1) numbers[event.kind].insert(event.seq);
    };
    for (int tick = 0; tick < 3600; ++tick) {
        if (tick % 100 == 0) marine_of(host, 1)->gear.ammo = AMMO_CAP;
        // Fire is held from tick 41 to 179 of each 200, so the weapon changes while the trigger is
        // free. The last 100 ticks are quiet, which leaves time for the final events to arrive.
        const bool fires = tick < 3500 && tick % 200 > 40 && tick % 200 < 180;
        net_party_step(party, [&](const PartyMember& member) {
            if (&member.game == &host) return LocalInput{};
            return LocalInput{.pitch_rate = tick < 100 ? -0.1f : 0,
                              .weapon = int(tick / 200 % WEAPONS),
                              .fire = fires};
        });
        note(host, told);
        note(guest, heard);
    }
    // Enough kinds were fired for the comparison to mean something.
    EXPECT_GE(told.size(), 8u);
    // The number of events is compared, not their numbering. A kind the guest did not hear gives
    // an empty set, and so a count of 0.
    for (const auto& [kind, numbers] : told)
        EXPECT_EQ(heard[kind].size(), numbers.size()) << "event " << int(kind);
}

TEST(NetParty, EverybodySeesTheOthersMoveEvenly) {
    for (const LineQuality& line : {LAN, PIPE})
        for (const NamedFrames& host : USUAL_FRAMES)
            for (const NamedFrames& guest : {USUAL_FRAMES[0], USUAL_FRAMES[2], USUAL_FRAMES[4]}) {
                const PartyEvenness party = party_evenness({host.seconds, guest.seconds}, line);
                // What the host sees, what the guest sees, and machines and shots are judged
                // separately, as one can stutter while the others run evenly.
                for (const Evenness& seen :
                     {party.host, party.machines, party.shots, party.guest}) {
                    // Too few pictures would make the two shares below meaningless.
                    EXPECT_GT(seen.pictures, 30);
                    EXPECT_LT(still_share(seen), 0.03);
                    EXPECT_LT(wobble(seen), 0.1)
                        << "host " << host.name << ", guest " << guest.name;
                }
            }
}

TEST(NetParty, ASilenceOfTheLineEndsWithOneJump) {
    NetParty party = net_party_new(dock_new(), BAD_LINE);
    const Game& guest = net_party_join(party, "ANN").game;
    const auto walk = [&](int ticks) {
        for (int tick = 0; tick < ticks; ++tick)
            net_party_step(party, [&](const PartyMember&) {
                // The last 60 ticks of each walk are spent standing, so that both sides come to
                // rest before they are compared.
                return LocalInput{.forward = tick < ticks - 60 ? 1.0f : 0, .fire = tick % 90 < 5};
            });
    };
    walk(200);
    // Nothing gets through for 200 ticks, and the guest walks on by its own prediction.
    net_party_change_line(party, {.losses = 1000});
    walk(200);
    net_party_change_line(party, BAD_LINE);
    walk(200);
    // One jump puts right all that went apart in the silence.
    EXPECT_EQ(guest.predict.snaps, 2u) << "the first one as it joined";
    EXPECT_LT(length(guest.players[1].pos - marine_of(party.members[0]->game, 1)->pos), 1);
    EXPECT_EQ(party.members[1]->difference, "");
}
