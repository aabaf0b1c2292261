/*
 * Checks how online sessions find, keep and regain a game when lobby, host or lines fail. Tests
 * with a server give a party of marines one LobbyServer, and online_play_until steps them until
 * its condition holds or the given seconds have passed. Prepared answers come in two ways: queued
 * in the server, so that they pass through the real client, or pushed into the client's message
 * list under its mutex. The tests of choosing and of tickets call the functions directly and need
 * no server.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "base/json.h"
#include "lobby_server/lobby_server.h"
#include "net/net_status.h"
#include "online/choose.h"
#include "online_party.h"

TEST(Online, AGameGoesOnWithoutItsHost) {
    // Compared as text, not as a truth value, so that a failure prints whatever the check
    // returned.
    EXPECT_EQ(online_lost_host_check(3, 0.5), "");
}

// The answers come one after the other: list, join or registration. Later ones are good.
TEST(Online, BadAnswersOfTheLobbyLeaveTheGamePlayable) {
    using enum SessionState;
    // A good list with one game to join. After it the next answer goes to the attempt to join;
    // after an empty list it goes to the registration of the marine's own game.
    const auto one_game = std::pair(
        200, R"([{"id":"x","name":"Bert","netver":"test","players":1,"max":4,"state":"open"}])");
    struct Case {
        std::vector<std::pair<int, const char*>> answers{};
        // The state that must be reached while the prepared answers are being used up, before the
        // lobby is put right.
        SessionState ends = hosting;
        std::string_view says{};
    };
    // The same status weighs differently by what was asked. A 409 on registration ends offline if
    // the reason is the version or the wait is 9e9, but a wait of 9 only leaves the lobby out of
    // reach. On joining, the version spoils just that one game, and the marine hosts its own. A
    // list with unusable entries still counts as a list, while text that cannot be read, or an
    // object in place of the list, does not.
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
        // A new server for each case, so that answers left in the queue of one cannot reach the
        // next.
        LobbyServer lobby({});
        // Queued before the marine is made, as its session may ask for the list from then on.
        for (const auto& [status, text] : answers) lobby.answer_next(status, text);
        OnlineParty party;
        party.push_back(std::make_unique<OnlineMarine>(lobby.port(), "ANNA"));
        const Game& game = party[0]->game;
        Session& session = *party[0]->net.session;
        std::string said;
        // Collects the texts of each look at the session, as a message may be gone again by the
        // time the state is reached. They are added before the state is compared, so the text of
        // the final state is included, and the bars keep a match from running across two texts.
        const auto reaches = [&](SessionState state) {
            return online_play_until(party, 10, [&] {
                said += session_status_text(session, instant_now()) + "|" + game.hud.text + "|";
                return session.state == state;
            });
        };
        EXPECT_TRUE(reaches(ends)) << session_state_name(session.state);
        lobby.forget_games();  // it may have taken the game all the same
        // Ends the pause before the next attempt, which could otherwise outlast the ten seconds
        // allowed.
        session.retry_at = {};
        // Offline is an end: such a session is not expected to come back, so nothing more is
        // played for it. The others must be hosting within ten more seconds.
        EXPECT_TRUE(ends == offline || reaches(hosting)) << "the lobby is back";
        // Looked for only now, so the text may have come before or after the lobby was back.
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
        // Held for this marine's messages only. It has to be free again before the party is
        // stepped below, since the sessions take their messages from the same list.
        const std::lock_guard lock(answers.mutex);
        for (const int status : {0, 400, 404, 409, 503}) {
            const auto refused = std::unexpected(LobbyError{.status = status});
            // Two answers are held back: a refused registration goes to the guest alone, and a
            // Beaten with 404 to neither. The rest goes to host and guest alike, with each of the
            // five statuses.
            if (net_is_guest(marine->net)) answers.messages.push_back(Registered{refused});
            if (status != 404) answers.messages.push_back(Beaten{refused});
            answers.messages.push_back(Joined{{.id = "left"}, refused});
            for (const auto purpose : {ListPurpose::look, ListPurpose::alone, ListPurpose::rejoin})
                answers.messages.push_back(Listed{refused, purpose});
        }
        // A good ticket, but for a game that neither of them is trying to join. Following it would
        // tear the party apart.
        answers.messages.push_back(Joined{{.id = "left"}, JoinTicket{.peer = 1}});
    }
    // The condition never holds, so the whole half second is played and a wrong reaction has time
    // to show.
    online_play_until(party, 0.5, [] { return false; });
    EXPECT_EQ(party[0]->state(), SessionState::hosting);
    EXPECT_EQ(party[1]->state(), SessionState::client);
    EXPECT_EQ(party[0]->game.players.size(), 2u);
}

TEST(Online, TheGameOutlivesALobbyThatStartsAnew) {
    // Optional, so that the server can be destroyed and made again in the middle of the test.
    std::optional<LobbyServer> lobby(std::in_place, LobbyOptions{});
    const uint16_t port = lobby->port();
    const OnlineParty party = online_party_new(*lobby, 2);
    ASSERT_EQ(party.size(), 2u);
    // The snapshot number rises only while the guest still hears its host, which shows that the
    // game itself goes on.
    const auto heard = [&] { return net_client(party[1]->net)->snapshot_number; };
    const uint32_t before = heard();
    // A reference, not a copy: the comparison at the end reads the id that the host holds by then,
    // including one given by the new server. It stays valid only as long as the host's open game
    // is not reset.
    const std::string& id = party[0]->net.session->open->registration.id;
    lobby.reset();
    // The port must be the old one, since that is where the marines go on looking for the lobby.
    lobby.emplace(LobbyOptions{.port = port});
    // Both halves are needed: more than 30 further snapshots show that the guest was not cut off,
    // and the count of one shows that the new server, which began empty, was told of the game.
    EXPECT_TRUE(
        online_play_until(party, 10, [&] { return heard() > before + 30 && lobby->games() == 1; }));
    // The server can count the game before its answer has reached the host, so the ids are
    // compared only after the registration is over.
    online_play_until(party, 5, [&] { return !party[0]->net.session->open->registers; });
    EXPECT_EQ(id, party[1]->net.session->current.id) << "by that they will find each other again";
    EXPECT_EQ(party[1]->state(), SessionState::client);
}

// One of them would go on with the game if its host were lost, the other would wait for that.
TEST(Online, FriendsWhoseLinesFailComeBack) {
    const LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 4);
    ASSERT_EQ(party.size(), 4u);
    // Finds a marine by its seat, as the order in the party need not be that of the seats. The
    // result is dereferenced unchecked, so the seat must be taken.
    const auto marine = [&](uint8_t seat) -> OnlineMarine& {
        return **std::ranges::find(party, seat, [](const auto& own) { return own->game.local_id; });
    };
    OnlineMarine& heir = marine(1);
    OnlineMarine& other = marine(2);
    heir.line.fail();
    other.line.fail();
    // Plays the full nine seconds, long enough for seat 1 to give up on the host and go on by
    // itself, while seat 2 still shows a notice.
    online_play_until(party, 9, [] { return false; });
    EXPECT_TRUE(net_host(heir.net)) << "plays on alone meanwhile";
    EXPECT_NE(net_notice_text(other.net, instant_now()), "");
    heir.line.mend(true);
    other.line.mend(false);
    EXPECT_TRUE(online_play_until(party, 30, [&] { return online_is_one_game(party); }));
    EXPECT_EQ(party[0]->state(), SessionState::hosting);
}

// The old game is listed again when only its host's line had failed; by then all may follow the
// heir.
TEST(Online, WhoLostTheHostWaitsAMomentForTheHeir) {
    const LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 1);
    ASSERT_EQ(party.size(), 1u);
    party[0]->line.fail();  // nobody answers but this test
    Session& session = *party[0]->net.session;
    // The heir's entry is a copy of this one that names it as the game it goes on from, with seat
    // 1 as the one that took over.
    const LobbyEntry old{.id = "old", .version = "test", .players = 2, .most = 4, .open = true};
    LobbyEntry heir = old;
    heir.id = "heir";
    heir.after = "old";
    heir.seat = 1;
    // Puts the session by hand where it would be some seconds after it began to wait for the heir,
    // hands it one list and returns the id of the game it then heads for, or nothing. Target and
    // open game are cleared first, so that calls do not influence each other.
    const auto goes_to = [&](double since, std::vector<LobbyEntry> list) {
        const Instant now = instant_now();
        session.open.reset();
        session.target.reset();
        session.state = SessionState::rejoining;
        // Seat 1 is the heir waited for, matching the entry above. The next list of its own is put
        // off by a minute, so that only the pushed one counts.
        session.lost = {.game = "old",
                        .candidate = 1,
                        .candidate_since = instant_after(now, -since),
                        .next_list = instant_after(now, 60)};
        {
            const std::lock_guard lock(session.lobby->mutex);
            session.lobby->messages.push_back(Listed{std::move(list), ListPurpose::rejoin});
        }
        // The condition holds at once, so the party is stepped no longer than it takes to read the
        // message.
        online_play_until(party, 1, [] { return true; });
        return session.target ? session.target->entry.id : "";
    };
    // After one second the old game alone is not enough, but the heir's is taken at once. After
    // five seconds without an heir the old one will do.
    EXPECT_EQ(goes_to(1, {old}), "");
    EXPECT_EQ(goes_to(1, {old, heir}), "heir");
    EXPECT_EQ(goes_to(5, {old}), "old");
}

// The heir has never hosted it.
TEST(Online, WhoIsAwayWhileTheHostLeavesHasItsMarineAgain) {
    const LobbyServer lobby({});
    OnlineParty party = online_party_new(lobby, 3);
    ASSERT_EQ(party.size(), 3u);
    online_run_begin(party);
    const std::string name = party[2]->net.name;
    // Takes a marine out and plays on until the others have noticed. Erasing moves the later ones
    // down by one, and the condition runs after that, so it must use the new places.
    const auto leave = [&](size_t who, const std::function<bool()>& is_missed) {
        session_leave(party[who]->net);
        party.erase(party.begin() + long(who));
        return online_play_until(party, 20, is_missed);
    };
    // The last one goes first, while the host is still there. Then the host goes, and the former
    // second marine, now at place 0, has to take over.
    ASSERT_TRUE(leave(2, [&] { return party[1]->game.players.size() == 2; }));
    ASSERT_TRUE(leave(0, [&] { return party[0]->state() == SessionState::hosting; }));
    // The same name is what ties the newcomer to the marine that was left behind.
    party.push_back(std::make_unique<OnlineMarine>(lobby.port(), name));
    EXPECT_TRUE(online_play_until(party, 20, [&] { return online_is_one_game(party); }));
    EXPECT_EQ(online_run_loss(*party[1]), "");
}

// They may come back to the run that they left, not to one of strangers.
TEST(Online, AbsentMarinesAreRememberedInTheGameOfFriendsAlone) {
    const LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 2);
    ASSERT_EQ(party.size(), 2u);
    for (const bool are_friends : {true, false}) {
        OnlineParty alone;
        alone.push_back(std::make_unique<OnlineMarine>(lobby.port(), "EVE"));
        Net& net = alone[0]->net;
        // Either the game of the party, or one that has nothing to do with it.
        net.session->previous_game =
            are_friends ? party[0]->net.session->open->registration.id : "other";
        net.departed = {{.name = "FRED"}};
        const auto arrives = [&] {
            // The outer call steps only the lone marine, so the party it is to join has to be
            // stepped from within the condition.
            online_play_until(party, 1, [] { return true; });
            // Lets the lone host look for company now instead of at its next regular time.
            if (net.session->open) net.session->open->next_look = {};
            return alone[0]->state() == SessionState::client;
        };
        ASSERT_TRUE(online_play_until(alone, 20, arrives));
        // FRED is kept on moving to the game that the own one came from, and forgotten on moving
        // to any other.
        EXPECT_EQ(net.departed.size(), are_friends ? 1u : 0u);
        session_leave(net);
    }
}

TEST(Online, TheRightGameIsChosen) {
    // Makes an open game with room for four. Seat 255 with an empty predecessor stands for a game
    // that follows no other.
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
    // Three of the six drop out: one is full, one is on the chooser's list of games to avoid and
    // one has another version. Of b and c, both with three players, c is newer with 20 against 50.
    const std::vector list{entry("a", 2, 100), entry("b", 3, 50),
                           entry("c", 3, 20),  entry("full", 4, 5),
                           entry("bad", 3, 1), entry("old", 3, 1, "", 255, "u")};
    EXPECT_EQ(best_game_to_join(list, chooser)->id, "c") << "the fullest, then the newest";
    EXPECT_EQ(count_other_versions(list, "v"), 1u);
    // Both a and b are older than c, but b has three players and a only two.
    EXPECT_EQ(older_game_to_move_to(list, "c", chooser)->id, "b");
    const std::vector lonely{entry("own", 1, 90), entry("new", 1, 5), entry("waits", 1, 50)};
    // With 90 the own game is the oldest here, so there is no older one to go to.
    EXPECT_FALSE(older_game_to_move_to(lonely, "own", chooser));
    EXPECT_EQ(company_to_move_to(lonely, "own", chooser)->id, "waits") << "it does not come here";

    const std::vector heirs{entry("a", 1, 90), entry("x", 1, 40, "a", 2), entry("y", 1, 40, "a", 1),
                            entry("z", 1, 90, "a", 1)};
    // Seat 1 goes before seat 2, which rules out x, and of the two at seat 1 the older z with 90
    // beats y with 40.
    EXPECT_EQ(lobby_find_successor(heirs, "a", 2, chooser)->id, "z");
    EXPECT_FALSE(lobby_find_successor(heirs, "a", 0, chooser));
    EXPECT_NE(best_game_to_join(heirs, chooser)->id, "a") << "it goes on elsewhere";
    EXPECT_EQ(lobby_find_friends(heirs, "a", 0, chooser)->id, "a") << "it still goes on";
    EXPECT_EQ(lobby_find_friends(heirs, "a", 1, chooser)->id, "z");
    // The claim comes from seat 0 and does not take the older game out of the choice, as those
    // from seats 1 and 2 did above.
    const std::vector claimed{entry("a", 2, 90), entry("claims", 1, 5, "a", 0)};
    EXPECT_EQ(best_game_to_join(claimed, chooser)->id, "a") << "whatever a stranger says";
}

// Where several have met there is company. Who waits for lost friends leaves for nothing less.
TEST(Online, WhoIsAloneFindsCompanyAndLosesNoFriends) {
    const LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 1);
    ASSERT_EQ(party.size(), 1u);
    party[0]->line.fail();  // nobody answers but this test
    Session& session = *party[0]->net.session;
    const LobbyEntry own{.id = session.open->registration.id, .age = 30, .players = 1};
    // Hands the session a list of its own game and one other and returns where it then wants to
    // go. The fields that are the same in all cases are filled in here, which keeps the table
    // short.
    const auto goes_to = [&](std::string previous, LobbyEntry other) {
        session.previous_game = std::move(previous);
        session.target.reset();
        other.version = "test";
        other.most = 4;
        other.open = true;
        {
            const std::lock_guard lock(session.lobby->mutex);
            session.lobby->messages.push_back(Listed{
                std::vector{own, other},
                ListPurpose::alone
            });
        }
        online_play_until(party, 1, [] { return true; });
        return session.target ? session.target->entry.id : "";
    };
    struct Case {
        std::string previous{};  // game that the own one goes on with
        LobbyEntry other{};
        bool goes = false;
    };
    // The own game has one player and an age of 30. With no previous game an older one wins, so 90
    // draws the marine over and 5 does not. With a previous game a lone stranger is no reason to
    // go, but two players are, and so is a game that follows another or the lost game itself, even
    // with one player.
    const Case cases[] = {
        {"",     {.id = "older", .age = 90, .players = 1},              true },
        {"",     {.id = "newer", .age = 5, .players = 1},               false},
        {"lost", {.id = "older", .age = 90, .players = 1},              false},
        {"lost", {.id = "squad", .age = 5, .players = 2},               true },
        {"lost", {.id = "heir", .after = "x", .age = 90, .players = 1}, true },
        {"lost", {.id = "lost", .age = 90, .players = 1},               true },
        {"lost", {.id = "lost", .age = 90, .players = 3},               true },
    };
    for (const auto& [previous, other, goes] : cases)
        EXPECT_EQ(goes_to(previous, other), goes ? other.id : "")
            << previous << " " << other.id << " " << other.players;

    session.skipped = {"full"};
    const LobbyEntry full{.id = "full", .age = 90, .players = 3};
    // The same list is sent twice: a game that was skipped is passed over once, then it may be
    // tried again.
    EXPECT_EQ(goes_to("", full), "") << "it had no room a moment ago";
    EXPECT_EQ(goes_to("", full), "full");
}

// The host still counts the marine that was lost.
TEST(Online, AFullGameOfFriendsIsAskedAgain) {
    const LobbyServer lobby({});
    const OnlineParty party = online_party_new(lobby, 1);
    ASSERT_EQ(party.size(), 1u);
    Session& session = *party[0]->net.session;
    // The friends must come first: the second round adds the game to the skipped ones, which
    // nothing here takes out again.
    for (const bool are_friends : {true, false}) {
        if (are_friends) session.lost = LostHost{.game = "theirs"};
        // The target has the same id as the answer below, so the refusal counts as the one being
        // waited for and not as a late one.
        session.target = JoinTarget{.entry = {.id = "theirs"}, .since = instant_now()};
        {
            const std::lock_guard lock(session.lobby->mutex);
            const LobbyError full{.status = 409, .reason = "full"};
            session.lobby->messages.push_back(Joined{{.id = "theirs"}, std::unexpected(full)});
        }
        online_play_until(party, 1, [&] { return !session.target; });
        EXPECT_EQ(std::ranges::count(session.skipped, "theirs"), are_friends ? 0 : 1);
        session.lost.reset();
    }
}

TEST(Online, TicketsMustNotLeadElsewhere) {
    // Quotes both values as JSON, so that odd characters arrive whole and it is join_ticket_read
    // that has to turn them down.
    const auto ticket = [](std::string_view pipe, std::string_view token) {
        const auto json = json_read(std::string(R"({"jid":"00000000000000ff","relay":{"pipe":)") +
                                    json_quoted(pipe) + R"(,"token":)" + json_quoted(token) + "}}");
        return join_ticket_read(*json, "https://lobby/", "ANNA");
    };
    ASSERT_TRUE(ticket("/p", "t"));
    // The jid is hexadecimal: ff gives peer 255.
    EXPECT_EQ(ticket("/p", "t")->peer, 255u);
    EXPECT_EQ(ticket("/p", "t")->guest_url, "wss://lobby/p?side=joiner&t=t");
    // Put straight behind the name of the lobby, this path would turn it into lobby.evil. The next
    // token would add a second side to the address, and the last path would break the line.
    EXPECT_FALSE(ticket(".evil/p", "t"));
    EXPECT_FALSE(ticket("/p", "t&side=host"));
    EXPECT_FALSE(ticket("/p\r\nX: y", "t"));
}
