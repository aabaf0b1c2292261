#include <gtest/gtest.h>

#include <thread>

#include "base/json.h"
#include "game/sectors.h"
#include "lobby_server.h"
#include "net/net.h"
#include "net/predict.h"
#include "online/choose.h"
#include "online/session.h"

namespace {

// A marine's whole program, but for its window.
struct Online {
    Net net{};
    Game game = game_new(0);

    Online(const LobbyServer& lobby, const std::string& name) {
        net.name = name;
        net.build = "29-test";
        net.session = online_session_new({lobby.address()}, name, net.build, true);
    }
    SessionState state() const { return net.session->state; }

    void frame() {
        const Instant now = instant_now();
        net_tick(net, game, now, TICK);
        PlayerInput input{.weapon = 1, .present = true};
        if (net_is_guest(net)) {
            input = predict_step(game, {});
        } else {
            std::vector<TaggedInput> inputs;
            if (NetHost* host = net_host(net)) inputs = host_take_tick_inputs(host->peers);
            game_step(game, {}, inputs);
        }
        net_send_step(net, game, input, now);
    }
};

// Lets them play until it is so, in real time.
template <class Done>
bool play_until(std::initializer_list<Online*> all, double seconds, Done done) {
    const Instant end = instant_after(instant_now(), seconds);
    while (instant_now() < end) {
        for (Online* one : all) one->frame();
        if (done()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(16));
    }
    return false;
}

}  // namespace

TEST(Online, GamesFindEachOtherAndGoOnWithoutTheirHost) {
    const LobbyServer lobby({});
    auto first = std::make_unique<Online>(lobby, "ANNA");
    ASSERT_TRUE(
        play_until({first.get()}, 10, [&] { return first->state() == SessionState::hosting; }));
    Online second(lobby, "BERT");
    Online third(lobby, "CARL");
    ASSERT_TRUE(play_until({first.get(), &second, &third}, 20, [&] {
        return second.state() == SessionState::client && third.state() == SessionState::client &&
               second.game.players.size() == 3 && third.game.players.size() == 3;
    }));
    EXPECT_EQ(first->game.players.size(), 3u);

    // The second marine has found something, the third machine is half broken.
    first->game.players[1].gear.ammo[SHELLS] = 77;
    first->game.machines[2].health = 5;
    play_until({first.get(), &second, &third}, 0.5, [] { return false; });
    const uint8_t seat_of_second = second.game.local_id;
    const uint8_t seat_of_third = third.game.local_id;

    first.reset();  // without a goodbye
    Online& heir = seat_of_second < seat_of_third ? second : third;
    Online& follower = seat_of_second < seat_of_third ? third : second;
    ASSERT_TRUE(play_until({&second, &third}, 40, [&] {
        return heir.state() == SessionState::hosting && follower.state() == SessionState::client &&
               heir.game.players.size() == 2;
    }));
    EXPECT_TRUE(net_host(heir.net));
    EXPECT_EQ(heir.game.machines[2].health, 5) << "no machine is healed";
    EXPECT_EQ(second.game.local_id, seat_of_second);
    EXPECT_EQ(third.game.local_id, seat_of_third);
    const auto own = std::ranges::find(second.game.players, seat_of_second, &Player::id);
    ASSERT_NE(own, second.game.players.end());
    EXPECT_EQ(own->gear.ammo[SHELLS], 77) << "everybody has their marine back";
}

TEST(Online, BadAnswersOfTheLobbyLeaveTheGamePlayable) {
    LobbyServer lobby({});
    lobby.answer_next(200, "[[[");
    Online alone(lobby, "ANNA");
    ASSERT_TRUE(
        play_until({&alone}, 10, [&] { return alone.state() == SessionState::out_of_reach; }));
    EXPECT_EQ(alone.game.players.size(), 1u);
    alone.net.session->retry_at = instant_now();
    lobby.answer_next(200, "[]");
    lobby.answer_next(409, R"({"reason":"version","error":"old"})");
    ASSERT_TRUE(play_until({&alone}, 10, [&] { return alone.state() == SessionState::offline; }));
}

// id, version, players, age, the game that it goes on with, seat
TEST(Online, TheRightGameIsChosen) {
    const auto entry = [](std::string id, uint32_t players, uint64_t age, std::string after = "",
                          uint8_t seat = 255, std::string version = "v") {
        return LobbyEntry{.id = std::move(id),
                          .version = std::move(version),
                          .after = std::move(after),
                          .seat = seat,
                          .age = age,
                          .players = players,
                          .most = 4,
                          .open = true};
    };
    const Chooser chooser{"v", {"bad"}};
    const std::vector list{entry("a", 2, 100), entry("b", 3, 50),
                           entry("c", 3, 20),  entry("full", 4, 5),
                           entry("bad", 3, 1), entry("old", 3, 1, "", 255, "u")};
    EXPECT_EQ(best_game_to_join(list, chooser)->id, "c") << "the fullest, then the newest";
    EXPECT_EQ(count_other_versions(list, "v"), 1u);
    EXPECT_EQ(older_game_to_move_to(list, "c", chooser)->id, "b");

    const std::vector heirs{entry("a", 1, 90), entry("x", 1, 40, "a", 2), entry("y", 1, 40, "a", 1),
                            entry("z", 1, 90, "a", 1)};
    EXPECT_EQ(lobby_find_successor(heirs, "a", 2, chooser)->id, "z");
    EXPECT_FALSE(lobby_find_successor(heirs, "a", 0, chooser));
    EXPECT_NE(best_game_to_join(heirs, chooser)->id, "a") << "it goes on elsewhere";
}

TEST(Online, TicketsMustNotLeadElsewhere) {
    const auto ticket = [](std::string_view pipe, std::string_view token) {
        const auto json = json_read(std::string(R"({"jid":"00000000000000ff","relay":{"pipe":)") +
                                    json_quoted(pipe) + R"(,"token":)" + json_quoted(token) + "}}");
        return join_ticket_read(*json, "https://lobby/", "ANNA");
    };
    ASSERT_TRUE(ticket("/p", "t"));
    EXPECT_EQ(ticket("/p", "t")->peer, 255u);
    EXPECT_EQ(ticket("/p", "t")->guest_url, "wss://lobby/p?side=joiner&t=t");
    EXPECT_FALSE(ticket(".evil/p", "t"));
    EXPECT_FALSE(ticket("/p", "t&side=host"));
    EXPECT_FALSE(ticket("/p\r\nX: y", "t"));
}

TEST(Json, IsReadOrRefusedWithItsPlace) {
    const auto json =
        json_read(R"( {"a": [1, -2.5e3, "x\u00e9\n"], "b": {"c": 18446744073709551615}} )");
    ASSERT_TRUE(json);
    EXPECT_EQ(std::get<std::string>((*json_list(*json_member(*json, "a")))[2].value), "x\u00e9\n");
    EXPECT_EQ(json_whole(*json_member(*json, "b"), "c"), UINT64_MAX);
    for (const std::string_view wrong :
         {"", "{", "[1,]", "[1 2]", "{\"a\"}", "\"a", "tru", "1 2", "[\"\\x\"]", "nan"})
        EXPECT_FALSE(json_read(wrong)) << wrong;
    EXPECT_EQ(json_read("[1,\n  ?]").error(), "line 2, column 3: a value is missing");
    EXPECT_FALSE(json_read(std::string(100000, '[')));
}
