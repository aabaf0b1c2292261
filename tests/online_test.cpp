#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/json.h"
#include "lobby_server/lobby_server.h"
#include "online/choose.h"
#include "online_party.h"
#include "report/bench.h"
#include "report/watch.h"
#include "temporary_folder.h"

TEST(Online, AGameGoesOnWithoutItsHost) {
    EXPECT_EQ(online_lost_host_check(3, 0.5), "");
}

// The answers come one after the other: list, join or registration. Later ones are good.
TEST(Online, BadAnswersOfTheLobbyLeaveTheGamePlayable) {
    using enum SessionState;
    const auto one_game = std::pair(
        200, R"([{"id":"x","name":"Bert","netver":"test","players":1,"max":4,"state":"open"}])");
    struct Case {
        std::vector<std::pair<int, const char*>> answers{};
        SessionState ends = hosting;
        std::string_view says{};
    };
    const Case cases[] = {
        {{{200, "[[["}},                                    out_of_reach, "NO WAY TO THE LOBBY"           },
        {{{200, "{}"}},                                     out_of_reach, "NO WAY TO THE LOBBY"           },
        {{{503, "\xff"}},                                   out_of_reach, "NO WAY TO THE LOBBY"           },
        {{{200, R"([1, {"id":""}, {"id":"x","max":-1}])"}}, hosting,      "OTHERS CAN JOIN"               },
        {{{200, "[]"}, {201, R"({"id":"x"})"}},             out_of_reach, "NO WAY TO THE LOBBY"           },
        {{{200, "[]"}, {409, R"({"retry_after":9e9})"}},    offline,      "LOBBY REFUSES"                 },
        {{{200, "[]"}, {409, R"({"retry_after":9})"}},      out_of_reach, "NO WAY TO THE LOBBY"           },
        {{{200, "[]"}, {409, R"({"reason":"version"})"}},   offline,      "THE ONLINE SERVICE CHANGED"    },
        {{one_game, {409, R"({"reason":"version"})"}},      hosting,      "BERT PLAYS ANOTHER VERSION"    },
        {{one_game, {404, ""}},                             hosting,      "GAME OF BERT - OTHERS CAN JOIN"},
        {{one_game, {200, R"({"jid":"1","relay":{}})"}},    hosting,      "GAME OF BERT - OTHERS CAN JOIN"},
    };
    for (const auto& [answers, ends, says] : cases) {
        SCOPED_TRACE(fmt::format("{} {}", answers.back().first, answers.back().second));
        LobbyServer lobby({});
        for (const auto& [status, text] : answers) lobby.answer_next(status, text);
        OnlineParty party;
        party.push_back(std::make_unique<OnlineMarine>(lobby, "ANNA"));
        const Game& game = party[0]->game;
        Session& session = *party[0]->net.session;
        std::string said;
        const auto reaches = [&](SessionState state) {
            return online_play_until(party, 10, [&] {
                said += session_status_text(session, instant_now()) + "|" + game.hud.text + "|";
                return session.state == state;
            });
        };
        EXPECT_TRUE(reaches(ends)) << session_state_name(session.state);
        lobby.forget_games();  // it may have taken the game all the same
        session.retry_at = {};
        EXPECT_TRUE(ends == offline || reaches(hosting)) << "the lobby is back";
        EXPECT_NE(said.find(says), said.npos) << said;
        EXPECT_EQ(game.players.size(), 1u);
    }
}

TEST(Online, LateAnswersOfTheLobbyChangeNothing) {
    const LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 2);
    ASSERT_EQ(party.size(), 2u);
    for (const auto& marine : party) {
        LobbyClient& answers = *marine->net.session->lobby;
        const std::lock_guard lock(answers.mutex);
        for (const int status : {0, 400, 404, 409, 503}) {
            const auto refused = std::unexpected(LobbyError{.status = status});
            if (net_is_guest(marine->net)) answers.messages.push_back(Registered{refused});
            if (status != 404) answers.messages.push_back(Beaten{refused});
            answers.messages.push_back(Joined{{.id = "left"}, refused});
            for (const auto purpose : {ListPurpose::look, ListPurpose::alone, ListPurpose::rejoin})
                answers.messages.push_back(Listed{refused, purpose});
        }
        answers.messages.push_back(Joined{{.id = "left"}, JoinTicket{.peer = 1}});
    }
    online_play_until(party, 0.5, [] { return false; });
    EXPECT_EQ(party[0]->state(), SessionState::hosting);
    EXPECT_EQ(party[1]->state(), SessionState::client);
    EXPECT_EQ(party[0]->game.players.size(), 2u);
}

TEST(Online, TheGameOutlivesACutRelayAndAForgetfulLobby) {
    LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 2);
    ASSERT_EQ(party.size(), 2u);
    const auto heard = [&] { return net_client(party[1]->net)->snapshot_number; };
    const uint32_t before = heard();
    lobby.cut_pipes();
    lobby.forget_games();
    EXPECT_TRUE(
        online_play_until(party, 10, [&] { return heard() > before + 30 && lobby.games() == 1; }));
    EXPECT_EQ(party[1]->state(), SessionState::client);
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

// Certificates are checked: nobody reports to a server that only claims the name.
TEST(Reports, BenchFiguresOfAPhase) {
    BenchAccumulator phase{.sector = 3, .start = {.timed_frames = 1}};
    for (const double ms : {10, 20, 30, 40})
        bench_add_frame(phase, {.frame = ms, .game = 1}, StageTimes{.timed_frames = 4});
    PulsePayload report = bench_build_report(phase);
    for (const auto& [key, value] : std::initializer_list<std::pair<std::string, std::string>>{
             {"phase",       "\"s3_full\""},
             {"ms",          "25.0"       },
             {"fps",         "40.0"       },
             {"p50",         "30.0"       },
             {"p90",         "40.0"       },
             {"low1_fps",    "25.0"       },
             {"game_ms",     "1.0"        },
             {"gpu_samples", "3"          }
    })
        EXPECT_EQ(report[key], value) << key;
    bench_add_frame(phase, {}, StageTimes{.timed_frames = 3});
    EXPECT_EQ(bench_build_report(phase)["gpu_samples"], "3") << "of the renderer made anew";
    report = bench_build_report({});
    EXPECT_EQ(report["ms"], "null");
    EXPECT_EQ(report["low1_fps"], "100000.0");
}

TEST(Reports, AMinuteOfPlayGivesOneSample) {
    PerfSample sample;
    int reports = 0;
    for (int frame = 0; frame < 700; ++frame)  // two minutes and a half
        reports += perf_detail_sample(sample, 2, false, {.frame = 2000}, {}).has_value();
    EXPECT_EQ(reports, 2) << "a long frame counts as a quarter of a second";
    sample.clock = 60;
    perf_detail_sample(sample, 2, false, {.frame = 10}, {});
    ASSERT_TRUE(sample.phase);
    EXPECT_FALSE(perf_detail_sample(sample, 3, false, {.frame = 10}, {}));
    EXPECT_FALSE(sample.phase) << "it ends with its sector";
}

TEST(Reports, GoToTheNamedServerAlone) {
    const TemporaryFolder folder;
    const auto file = [&](std::string_view name) { return (folder.path / name).string(); };
    const std::string make = fmt::format(
        "openssl req -x509 -newkey rsa:2048 -nodes -days 2 -subj /CN=localhost "
        "-addext subjectAltName=DNS:localhost -keyout {} -out {} 2>/dev/null",
        file("key"), file("cert"));
    ASSERT_EQ(std::system(make.c_str()), 0);
    const LobbyServer server({.certificate = file("cert"), .key = file("key")});
    const ReportSwitches switches{.host = fmt::format("localhost:{}", server.port())};

    const auto report = [&] {
        Reporter reporter;
        pulse_start(reporter, switches, true);
        WatchState watch;
        Game game = game_new(0);
        pulse_watch_game(watch, reporter, game, TICK);
        game.players[0].alive = false;
        pulse_watch_game(watch, reporter, game, TICK);
        pulse_send_quit(watch, reporter);
        pulse_stop(reporter);
    };
    report();
    EXPECT_TRUE(server.reports().empty()) << "nobody vouches for the server";
    setenv("SSL_CERT_FILE", file("cert").c_str(), 1);
    report();
    unsetenv("SSL_CERT_FILE");
    ASSERT_EQ(server.reports().size(), 1u);
    const auto batch = json_read(server.reports()[0]);
    ASSERT_TRUE(batch);
    std::string names;
    for (const Json& event : *json_list(*json_member(*batch, "ev")))
        names += *json_text(event, "n") + " ";
    EXPECT_EQ(names, "sector_start death sector_end quit ");
}
