/*
 * Plays a host against its guests over real sockets on one machine, and checks who gets which
 * seat, what is kept for those who leave, and how repeated, late or foreign datagrams are taken.
 * Hosting owns the host's Net and Game and the guests, and frames moves them on together: guests
 * send, the host ticks and sends, guests receive. Its time is the now field, which moves only by
 * what frames is told, so long silences cost no waiting. The Links test runs on the real clock
 * instead.
 */
#include <gtest/gtest.h>

#include <limits>
#include <set>

#include "base/random.h"
#include "game/fog.h"
#include "game/scores.h"
#include "game/sectors.h"
#include "net/net.h"
#include "net/net_client.h"
#include "net/net_datagrams.h"

namespace {

constexpr PlayerInput IDLE{.sequence = 1, .weapon = 1, .present = true};

// A host on a real socket, with the clock in our hand.
struct Hosting {
    Net net{.build = "29-same"};
    Game game = game_new(0);
    Instant now = instant_now();
    SocketAddress address{};
    // Joining and leaving can move the guests in memory, so a reference from join lasts only until
    // the next of either.
    std::vector<NetClient> guests{};

    Hosting() {
        // Port 0 lets the system pick a free port, which then goes into the address the guests
        // send to.
        auto bound = udp_socket_bind(0, IpFamily::v4).value();
        address = address_parse("127.0.0.1", bound.port).value();
        NetHost host = net_host_new("boss", net.build);
        host.links.push_back(std::move(bound.link));
        net.role = std::move(host);
        net.started = now;
    }

    NetHost& host() { return *net_host(net); }
    // Two frames let the request reach the host and the answer come back. Namesakes may need
    // longer, so their test plays on before it looks.
    NetClient& join(std::string_view name, std::string_view build = "29-same") {
        guests.push_back(
            net_client_new(udp_socket_bind(0, IpFamily::v4).value().link, address, name, build));
        frames(2);
        return guests.back();
    }
    // The client holds its name in capitals, so who joined as ann leaves as ANN, and a guest of
    // that name must be there. The goodbye goes out before the guest and its link are destroyed.
    void leave(std::string_view name) {
        const auto guest = std::ranges::find(guests, name, &NetClient::name);
        client_leave(*guest);
        guests.erase(guest);
        frames(1);
    }

    // Everybody plays on. The last guest's newest snapshot is handed out.
    std::optional<Snapshot> frames(int count, double seconds = 1.0 / 60) {
        // Each receive writes this anew, so the result is what the last guest got in the last
        // frame: empty if that brought nothing, or if there are no guests.
        std::optional<Snapshot> newest;
        for (; count > 0; --count) {
            now = instant_after(now, seconds);
            // The clock is rounded down to whole ticks, so frames shorter than a tick leave it
            // standing until a full one has gathered.
            game.clock = float(int(seconds_between(net.started, now) / double(TICK))) * TICK;
            for (NetClient& guest : guests) client_send_inputs(guest, {IDLE}, now);
            net_tick(net, game, now, float(seconds));
            net_send_step(net, game, IDLE, now);
            for (NetClient& guest : guests) newest = client_receive(guest, now);
        }
        return newest;
    }

    // Null when nobody has the seat. The pointer goes into game.players and does not outlast a
    // change of that list.
    Player* marine(uint8_t seat) {
        const auto found = std::ranges::find(game.players, seat, &Player::id);
        return found == game.players.end() ? nullptr : &*found;
    }
};

}  // namespace

TEST(Hosting, GivesSeatsUntilTheGameIsFull) {
    Hosting play;
    for (const uint8_t seat : {1, 2, 3}) {
        const NetClient& guest = play.join(std::string(3, char('a' + seat)));
        EXPECT_TRUE(guest.welcomed);
        EXPECT_EQ(guest.seat, seat);
        EXPECT_TRUE(play.marine(seat));
    }
    const auto snapshot = play.frames(1);
    ASSERT_TRUE(snapshot);
    EXPECT_EQ(snapshot->marines.size(), 4u);
    EXPECT_EQ(play.guests[0].roster.size(), 4u);
    EXPECT_EQ(play.guests[0].roster[3].name, "DDD");

    EXPECT_EQ(play.join("late").notice->code, NoticeCode::no_seat);
    // The game is full for this one too, but the other build is the reason that must be given.
    const NetClient& stranger = play.join("old", "28-other");
    EXPECT_EQ(stranger.notice->code, NoticeCode::other_build);
    EXPECT_EQ(stranger.notice->build, "29-same");
    EXPECT_EQ(play.game.players.size(), 4u);
}

// Ann leaves with a goodbye or in silence, and the sector ends meanwhile or not. Health and
// weapons come back in all four cases, her place only within the same sector.
TEST(Hosting, WhoeverComesBackHasTheirMarineAgain) {
    for (const bool says_goodbye : {true, false}) {
        for (const bool sector_ends : {false, true}) {
            Hosting play;
            play.join("bob");
            play.join("ann");
            Player& marine = *play.marine(2);
            marine.health = 40;
            marine.pos.x += 50;
            marine.gear.owned |= weapon_bit(RAILGUN);
            const Vec3 left_at = marine.pos;

            if (says_goodbye) {
                play.leave("ANN");
            } else {
                play.guests.pop_back();  // the program is gone, and nobody tells
                // After 19 silent seconds the marine must still be there, and after 22 it must be
                // gone, so the host gives up in between.
                play.frames(19, 1);
                EXPECT_TRUE(play.marine(2));
                play.frames(3, 1);
            }
            EXPECT_FALSE(play.marine(2));
            EXPECT_TRUE(play.marine(1));
            play.leave("BOB");
            EXPECT_EQ(play.join("eve").seat, 3) << "the others may come back to theirs";
            if (sector_ends) sector_advance(play.game);

            EXPECT_EQ(play.join("ann").seat, 2);
            const Player* back = play.marine(2);
            ASSERT_TRUE(back);
            EXPECT_EQ(back->health, 40);
            EXPECT_TRUE(marine_owns(*back, RAILGUN));
            EXPECT_EQ(back->pos == left_at, !sector_ends);
        }
    }
}

// The host cannot know yet that the old program is gone.
TEST(Hosting, WhoStartsACrashedGameAgainIsTheSameMarine) {
    // Even the longest case, 8 silent seconds and about 6 after the return, stays below the 19 for
    // which a silent guest keeps its marine. So the seat must pass straight to the new connection
    // and cannot have come free by waiting.
    for (const double seconds : {1, 4, 8}) {
        Hosting play;
        for (const char* name : {"bob", "eve", "ann"}) play.join(name);
        play.marine(3)->health = 40;
        play.guests.pop_back();
        play.frames(int(60 * seconds));
        play.join("ann");
        play.frames(360);
        const NetClient& back = play.guests.back();
        EXPECT_TRUE(back.welcomed && !back.notice) << seconds;
        EXPECT_EQ(back.seat, 3);
        EXPECT_EQ(play.marine(3)->health, 40);
        EXPECT_EQ(play.game.players.size(), 4u);
    }
}

// What the old connection held back arrives just before the new request, and the goodbye after it.
TEST(Hosting, WhoseLineFailedIsNoNamesake) {
    for (const bool is_heard_again : {true, false}) {
        Hosting play;
        for (const char* name : {"ann", "bob"}) play.join(name);
        play.marine(1)->health = 40;
        // Taken out of guests, the old client is no longer driven by frames and falls silent.
        NetClient old = std::move(play.guests.front());
        play.guests.erase(play.guests.begin());
        play.frames(9 * 60);
        if (is_heard_again) client_send_inputs(old, {{.sequence = 2}}, play.now);
        // Added by hand, because join would play two frames and the old input would not arrive
        // right before the request.
        play.guests.push_back(net_client_new(udp_socket_bind(0, IpFamily::v4).value().link,
                                             play.address, "ann", old.build));
        NetClient& back = play.guests.back();
        for (int i = 0; i < 3; ++i)  // so were these
            back.link->send(back.host, datagram_write(JoinRequest{back.build, back.name}));
        play.frames(30);
        // The seat has passed on by now, so this goodbye must not take the marine from the new
        // connection.
        client_leave(old);
        play.frames(30);
        ASSERT_EQ(back.seat, 1);
        EXPECT_EQ(play.marine(1)->health, 40);
        EXPECT_EQ(play.game.players.size(), 3u);
    }
}

TEST(Hosting, NamesakesAreMarinesOfTheirOwn) {
    Hosting play;
    const auto healths = [&] {
        // The guests share one name, so either marine may go to either of those who return. Only
        // the healths as a whole can be compared.
        std::multiset<int> all;
        for (const Player& marine : play.game.players) all.insert(marine.health);
        return all;
    };
    for (const int health : {40, 50, 60}) {
        const NetClient& guest = play.join("user");
        play.frames(150);
        ASSERT_TRUE(guest.welcomed) << "soon";
        play.marine(guest.seat)->health = health;
    }
    const auto before = healths();
    for (int i = 0; i < 2; ++i) play.leave("USER");
    for (int i = 0; i < 2; ++i) {
        play.join("user");
        play.frames(150);
    }
    EXPECT_EQ(healths(), before);
}

// Somebody else has sat in the seat meanwhile.
TEST(Hosting, ScoresAndWeaponsBelongToMarinesNotToSeats) {
    // Bob starts in seat 1 and ann in seat 2. When both have left, eve gets 3 and joe 1, so bob
    // comes back to 2, and ann to 1 once joe has gone. With the two swapped, whatever stayed with
    // the seat would show up at the wrong marine.
    for (const bool cycle_ends : {false, true}) {
        Hosting play;
        play.join("bob");
        play.join("ann");
        Stats& stats = play.game.stats;
        stats.sector = stats.run = {
            MarineStats{.id = 1, .counters = {11}},
            MarineStats{.id = 2, .counters = {22}}
        };
        play.game.crew.loadout = {
            {1, weapon_bit(NAILGUN)},
            {2, weapon_bit(RAILGUN)}
        };
        play.leave("ANN");
        play.leave("BOB");
        play.join("eve");
        play.join("joe");
        EXPECT_EQ(play.join("bob").seat, 2);
        EXPECT_EQ(stats.run.size(), 1u);
        play.leave("JOE");
        if (cycle_ends) game_start_next_cycle(play.game);
        const uint8_t seat = play.join("ann").seat;
        EXPECT_EQ(seat, 1);
        const auto kills = [&](uint8_t who) {
            const auto row = std::ranges::find(stats.run, who, &MarineStats::id);
            return row == stats.run.end() ? 0 : kills_of(*row);
        };
        // The kills have moved with their owners, 22 to seat 1 and 11 to seat 2. A new cycle
        // clears them, even for ann, who was away when it began.
        EXPECT_EQ(kills(seat), cycle_ends ? 0u : 22u);
        EXPECT_EQ(kills(2), cycle_ends ? 0u : 11u);
        sector_restart(play.game);
        EXPECT_TRUE(marine_owns(*play.marine(seat), RAILGUN));
        EXPECT_EQ(marine_owns(*play.marine(seat), NAILGUN), cycle_ends);
        EXPECT_FALSE(marine_owns(*play.marine(2), RAILGUN));
    }
}

// While the world stands, nobody could finish an arrival.
TEST(Hosting, WhoJoinsWhileAllAreDownCanStartAgain) {
    Hosting play;
    play.game.crew.entry_wait = true;
    play.game.end_state = EndState::all_down;
    play.join("ann");
    EXPECT_EQ(play.marine(1)->state, IN_PLAY);
}

TEST(Hosting, InputsArePlayedOnceAndInOrder) {
    Hosting play;
    NetClient& guest = play.join("ann");
    Peer& peer = play.host().peers[0];
    // Takes out what joining has left waiting, so that the counts below start from nothing.
    host_take_tick_inputs(play.host().peers);
    const auto send = [&](uint32_t first, uint32_t count, float last_yaw = 0) {
        GuestInputs sent;
        for (uint32_t i = 0; i < count; ++i) sent.inputs.push_back({.sequence = first + i});
        sent.inputs.back().yaw = last_yaw;
        guest.link->send(guest.host, datagram_write(sent));
        net_tick(play.net, play.game, play.now, TICK);
    };
    send(2, 8);
    send(6, 8);  // four of them again
    // The first datagram brought 2 to 9 and the second 6 to 13, of which only 10 to 13 are new: 8
    // + 4.
    EXPECT_EQ(peer.inputs.size(), 12u);
    send(14, 3, std::numeric_limits<float>::quiet_NaN());
    send(14, 3, 1e30f);
    EXPECT_EQ(peer.inputs.size(), 12u) << "one bad view spoils them all";
    // Five datagrams of 20 would make 112 with the 12 waiting, but the queue stops at 60.
    for (uint32_t first = 14; first < 100; first += 20) send(first, 20);
    EXPECT_EQ(peer.inputs.size(), 60u);

    // Nine waiting are a backlog, of which 7 are played at once and 2 stay. With five, only one is
    // played. With none, the last input is played again, so that case expects the sequence 1 left
    // by the case before it.
    const std::pair<size_t, size_t> cases[] = {
        {9, 7},
        {5, 1},
        {2, 1},
        {0, 1}
    };  // waiting, played
    for (const auto& [waiting, played] : cases) {
        peer.inputs.resize(waiting);
        for (size_t i = 0; i < waiting; ++i) peer.inputs[i].sequence = uint32_t(i) + 1;
        const auto taken = host_take_tick_inputs(play.host().peers);
        ASSERT_EQ(taken.size(), played);
        EXPECT_EQ(taken.back().input.sequence, waiting ? played : 1);
        EXPECT_EQ(taken.back().seat, 1);
    }

    // One input comes in each tick, so playing one each time would keep the 6 waiting forever. The
    // host has to play more now and then.
    peer.inputs.resize(6);
    for (int tick = 0; tick < 120; ++tick) {
        peer.inputs.push_back({});
        host_take_tick_inputs(play.host().peers);
    }
    EXPECT_LT(peer.inputs.size(), 3u) << "what is always left over makes the marine late";
}

TEST(Hosting, OfACrowdOfMachinesTheNearLivingOnesAreSent) {
    Hosting play;
    play.join("ann");
    play.game.machines.clear();
    // The distance grows with the id, and the first 20 are dead. The nearest 64 of the living are
    // therefore 21 to 84.
    for (uint8_t id = 1; id <= 100; ++id) {
        Machine machine =
            machine_new(MachineKind::grey, ground(play.game.players[0].pos), play.game);
        machine.id = id;
        machine.pos.x += 10 * float(id);
        machine.alive = id > 20;
        play.game.machines.push_back(std::move(machine));
    }
    const auto sent = play.frames(1)->machines;
    ASSERT_EQ(sent.size(), 64u);
    EXPECT_EQ(sent.front().id, 21);
    EXPECT_EQ(sent.back().id, 84);
}

// Each snapshot has room for a piece of the map. Who joins later gets all of it, and a fast host
// sends no more of them than it plays ticks.
TEST(Hosting, GuestsLearnWhatIsExplored) {
    Hosting play;
    fog_step(play.game);
    std::vector<uint8_t>& explored = play.game.fog.explored;
    for (const std::string_view name : {"ann", "late"}) {
        // The gaps differ by name: 1000, 1001, 1005, 1006 for ann, but 1000, 1001, 1006, 1011 for
        // late. The second round adds to the first, and late must learn both.
        for (size_t i = 1000; i < 2900; i += 1 + i % 5 * name.size()) explored[i] = true;
        play.join(name);
        Game guest = game_new(0);
        size_t heard = 0;
        // These are 5 seconds in steps of 1/300. At about 60 snapshots a second, 300 arrive, and
        // the frames between bring none.
        for (int frame = 0; frame < 1500; ++frame) {
            const auto snapshot = play.frames(1, 1.0 / 300);
            if (!snapshot) continue;
            fog_apply_chunk(guest, snapshot->fog_chunk);
            ++heard;
        }
        EXPECT_EQ(guest.fog.explored, explored);
        EXPECT_NEAR(heard, 300, 10);
    }
}

// Snapshots only tell what breaks, not what stands again.
TEST(Hosting, TheNextGameOfAHostBeginsWithAWholeSector) {
    Hosting play;
    Net guest{.build = "29-same"};
    guest.role = net_client_new(udp_socket_bind(0, IpFamily::v4).value().link, play.address, "ann",
                                guest.build);
    Game copy = game_new(0);
    copy.is_predicted = true;
    // This guest is not in play.guests, so it is driven here in the same order: it sends, the host
    // plays a frame, and it receives.
    const auto frames = [&](int count) {
        for (; count > 0; --count) {
            net_send_step(guest, copy, IDLE, play.now);
            play.frames(1);
            net_tick(guest, copy, play.now, TICK);
        }
    };
    play.game.level.props[0].standing = false;
    frames(10);
    EXPECT_FALSE(copy.level.props[0].standing);

    host_broadcast_end(play.host());
    play.game = game_new(0);
    frames(60);
    EXPECT_TRUE(play.marine(1));
    EXPECT_TRUE(copy.level.props[0].standing);
}

// They ask for seats, leave at once, and send noise. Whoever plays notices nothing.
TEST(Hosting, ACrowdOfStrangersKeepsNobodyFromPlaying) {
    Hosting play;
    play.join("ann");
    std::vector<std::unique_ptr<Link>> strangers;
    for (int i = 0; i < 20; ++i) strangers.push_back(udp_socket_bind(0, IpFamily::v4).value().link);
    uint32_t random = 1;
    for (int frame = 0; frame < 200; ++frame) {
        for (const auto& stranger : strangers) {
            const std::string name = std::to_string(random_bits(random));
            stranger->send(play.address, datagram_write(JoinRequest{"29-same", name}));
            stranger->send(play.address, datagram_write(JoinRequest{"29-other", name}));
            stranger->send(play.address, datagram_write(GuestInputs{{IDLE}}));
            stranger->send(play.address, {uint8_t(random_bits(random)), 1, 2, 3});
            stranger->send(play.address, GOODBYE);
        }
        ASSERT_TRUE(play.frames(1)) << "no snapshot in frame " << frame;
    }
    EXPECT_TRUE(play.marine(1));
    EXPECT_LE(play.net.departed.size(), 16u);
    EXPECT_EQ(play.join("bob").seat, 2) << "there is room for friends";
}

TEST(Links, ASlowOneKeepsItsDelayAndTheOrder) {
    auto far = udp_socket_bind(0, IpFamily::v4).value();
    const PeerAddr address = address_parse("127.0.0.1", far.port).value();
    // The round trip of 40 is split over both ways, so a datagram waits at least 20 milliseconds
    // each way. The jitter comes on top.
    auto slow =
        link_delay(udp_socket_bind(0, IpFamily::v4).value().link, {.round_trip = 40, .jitter = 20});
    EXPECT_EQ(slow->rtt(address), 60);

    // There and back: each datagram waits twice.
    constexpr uint8_t COUNT = 20;
    std::vector<uint8_t> bytes;
    const Instant start = instant_now();
    for (uint8_t i = 0; i < COUNT; ++i) slow->send(address, {i});
    // i goes up only in the last check, when a byte has come back. So the loop ends after 20
    // echoes, and each must carry the next number.
    for (uint8_t i = 0; i < COUNT;) {
        slow->pump();
        if (const PeerAddr from = far.link->recv(bytes); from != NOBODY) {
            EXPECT_GE(seconds_between(start, instant_now()), 0.02);
            far.link->send(from, bytes);
        }
        if (slow->recv(bytes) == NOBODY) continue;
        EXPECT_GE(seconds_between(start, instant_now()), 0.04);
        EXPECT_EQ(bytes, std::vector{i++});
    }
    EXPECT_LT(seconds_between(start, instant_now()), 5);
}
