/*
 * Tests the lobby on two levels. Most tests call the book of games and pipes directly with a clock
 * of their own, so that minutes pass without waiting and any address can be claimed. The last two
 * start a real server and talk to it over sockets, since they are about slow readers and open
 * connections. A game is created by a post, kept alive by beats with its key, and joined through a
 * ticket that holds the address of a pipe.
 */
#include "lobby_server/lobby_book.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <thread>

#include "base/json.h"
#include "base/text.h"
#include "lobby_server/lobby_server.h"
#include "online/lobby.h"
#include "platform/http.h"
#include "platform/websocket.h"

namespace {

struct TestLobby {
    // The book has to stay above the clock: members are initialised in order, and the clock starts
    // from the book's own beginning.
    LobbyBook book{};
    Instant now = book.begun;

    void wait(double seconds) { now = instant_after(now, seconds); }
    // An empty path opens a new game; the other paths name a game and what to do with it. The
    // address tells callers apart, so tests that should not run into limits for one caller have to
    // vary it.
    LobbyAnswer post(const std::string& path, const std::string& key = "",
                     const std::string& body = R"({"name":"ANNA","netver":"v"})",
                     const std::string& address = "home") {
        return lobby_answer(book,
                            {.method = "POST",
                             .target = "/api/lobbies" + path,
                             .key = key,
                             .address = address,
                             .body = body},
                            now);
    }
    std::string list() {
        return lobby_answer(book, {.method = "GET", .target = "/api/lobbies?game=vantrell"}, now)
            .body;
    }
    bool enters(const std::string& address) { return pipe_enter(book, address, now).has_value(); }
};

// The answer must be JSON with a text of that name, as nothing is checked before it is taken.
std::string member(const LobbyAnswer& answer, std::string_view name) {
    return *json_text(*json_read(answer.body), name);
}

}  // namespace

TEST(Lobby, WhoseHostIsSilentIsSoonNoGameToJoin) {
    TestLobby lobby;
    const LobbyAnswer game = lobby.post("");
    const std::string beat = "/" + member(game, "id") + "/beat";
    // After 14 seconds the game is still listed, but as silent. A beat with a wrong key is refused
    // and must not wake it, which the next line confirms.
    lobby.wait(14);
    EXPECT_EQ(lobby.post(beat, "0123456789abcdef").status, 403);
    EXPECT_NE(lobby.list().find(R"("state":"silent")"), std::string::npos);
    EXPECT_EQ(lobby.post(beat, member(game, "key")).status, 200);
    EXPECT_NE(lobby.list().find(R"("state":"open")"), std::string::npos);
    // Counted from the last good beat, 16 seconds are enough for the game to be forgotten, so even
    // the right key finds nothing.
    lobby.wait(16);
    EXPECT_EQ(lobby.list(), "[]");
    EXPECT_EQ(lobby.post(beat, member(game, "key")).status, 404);
}

TEST(Lobby, PipesOpenForThoseWhoWereGivenThem) {
    TestLobby lobby;
    const std::string game = "/" + member(lobby.post(""), "id");
    // With empty prefixes the ticket's addresses are bare paths, which is the form pipe_enter
    // expects.
    const auto ticket = join_ticket_read(*json_read(lobby.post(game + "/join").body), "", "");
    ASSERT_TRUE(ticket);
    const std::string address = ticket->guest_url;  // "/pipe/{16}?side=joiner&t={16}"
    EXPECT_TRUE(lobby.enters(address));
    const auto changed = [&](size_t place, char letter) {
        std::string other = address;
        // If the letter is already there a 0 is put instead, so the address differs in every case.
        other[place] = other[place] == letter ? '0' : letter;
        return other;
    };
    for (const std::string& wrong :
         {changed(address.size() - 1, 'f'), changed(address.size() - 1, 'F'), changed(1, 'P'),
          ticket->host_url, address + "&t=", address.substr(0, 30), std::string("/pipe/")})
        EXPECT_FALSE(lobby.enters(wrong)) << wrong;
}

TEST(Lobby, OneThatStartsAnewTakesUpThePipesOfItsGames) {
    // Pipe and token are written as 16 hexadecimal digits with leading zeros, the form in which
    // tickets carry them.
    const auto address = [](int pipe, std::string_view side, int token) {
        return fmt::format("/pipe/{:016x}?side={}&t={:016x}", pipe, side, token);
    };
    TestLobby lobby;
    // A new book knows no pipes, so at first it believes whoever comes. The first token seen on a
    // side is then the one that counts: 7 may return as host, 9 may not.
    EXPECT_TRUE(lobby.enters(address(1, "host", 7)));
    EXPECT_TRUE(lobby.enters(address(1, "joiner", 8)));
    EXPECT_TRUE(lobby.enters(address(1, "host", 7))) << "the line had failed once more";
    EXPECT_FALSE(lobby.enters(address(1, "host", 9)));

    int taken = 0;
    for (int stranger = 2; stranger < 10000; ++stranger)
        taken += lobby.enters(address(stranger, "host", stranger));
    // Nearly ten thousand unknown pipes ask for entry, and the book must stop well before it has
    // taken them all.
    EXPECT_LT(taken, 1000);
    lobby.wait(61);
    // A minute later the time of belief is over. The pipe has also been dropped by then, so its
    // old token no longer helps.
    EXPECT_FALSE(lobby.enters(address(1, "host", 7)));
    EXPECT_TRUE(lobby.book.pipes.empty());
}

TEST(Lobby, OneThatStartsAnewKnowsAGameByItsKey) {
    TestLobby before;
    TestLobby anew;
    const LobbyAnswer game = before.post("");
    const std::string id = member(game, "id");
    // If the public id worked as a key, anyone could take over a game after a restart.
    EXPECT_NE(member(anew.post("", id.substr(1)), "id"), id) << "everybody knows the id";
    // The two books share nothing, so the same id can only have come from the key.
    EXPECT_EQ(member(anew.post("", member(game, "key")), "id"), id);
}

TEST(Lobby, StrangersFillItInVain) {
    TestLobby lobby;
    // These are an escaped quote, an escaped control character, a byte that is not valid UTF-8,
    // and a letter of two bytes. Cutting a long text could split the last one, and writing the
    // first two out again makes them longer than they are in memory.
    for (const std::string_view letter : {"\\\"", "\\u0001", "\xff", "Ж"}) {
        std::string text;
        while (text.size() < 5000) text += letter;
        const std::string body = fmt::format(
            R"({{"name":"{0}","netver":"{0}","map":"{0}","phase":"{0}","options":{{"after":"{0}"}}}})",
            text);
        for (int stranger = 0; stranger < 2000; ++stranger)
            lobby.post("", "", body, std::to_string(stranger));
        EXPECT_TRUE(text_is_utf8(lobby.list())) << letter;
        // The limit is 1,048,576 bytes for the whole list, though 2000 callers each sent several
        // texts of 5000 bytes.
        EXPECT_LT(lobby.list().size(), 1u << 20) << "more than games read";
        // The games of this round lapse before the next letter is tried.
        lobby.wait(16);
    }
    const std::string game = "/" + member(lobby.post(""), "id");
    for (int i = 0; i < 2000; ++i) {
        lobby.post("", "", "{}", "stranger");
        lobby.post(game + "/join", "", R"({"netver":"v"})", "stranger");
    }
    // Now the games belong to a hundred different addresses, but one stranger asks for all 800
    // joins, so a limit per game alone would not hold him.
    for (int host = 0; host < 100; ++host) {
        const std::string other =
            "/" + member(lobby.post("", "", "{}", std::to_string(host)), "id");
        for (int i = 0; i < 8; ++i) lobby.post(other + "/join", "", "{}", "stranger");
    }
    EXPECT_LT(lobby.book.pipes.size(), 100u) << "each may hold a megabyte";
    // Whatever the strangers did, somebody else can still open a game and join one.
    EXPECT_EQ(lobby.post("").status, 201);
    EXPECT_EQ(lobby.post(game + "/join").status, 200);
}

// It may be a goodbye, which nobody repeats.
TEST(Lobby, WhoCannotKeepUpStillHearsTheLastWord) {
    const LobbyServer lobby({});
    const auto enter = [&](std::string_view side) {
        // The first four letters of the address, http, are replaced by ws. The length of the
        // side's name serves as token, 4 for the host and 6 for the joiner, so the two differ. No
        // ticket is needed, as the server has just started.
        return websocket_open(fmt::format("ws{}/pipe/{:016x}?side={}&t={:016x}",
                                          lobby.address().substr(4), 1, side, side.size()));
    };
    const auto host = enter("host");
    const auto guest = enter("joiner");
    ASSERT_TRUE(host && guest);
    const auto say = [&](const std::vector<uint8_t>& message) {
        // A write may leave a part unsent; it has to be flushed before the next message begins.
        for (bool is_out = *(*guest)->write(message); !is_out; is_out = *(*guest)->flush())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    // This makes 60 megabytes while the host reads nothing, more than the server is meant to keep
    // for one pipe.
    for (int i = 0; i < 1000; ++i) say(std::vector<uint8_t>(60000, 1));
    say({2});
    std::vector<uint8_t> heard;
    const Instant start = instant_now();
    // Messages of 60000 bytes are skipped until the one of a single byte arrives. The five seconds
    // keep a lost message from hanging the test.
    while (heard.size() != 1 && seconds_between(start, instant_now()) < 5)
        (void)(*host)->read(heard);
    EXPECT_EQ(heard.size(), 1u);
}

TEST(Lobby, OneAddressCannotTakeAllItsConnections) {
    const LobbyServer lobby({});
    // The loopback constants are in the machine's byte order, so address and port are both
    // converted here.
    const auto place = [](in_addr_t address, uint16_t port) {
        return sockaddr_in{.sin_family = AF_INET,
                           .sin_port = htons(port),
                           .sin_addr = {htonl(address)},
                           .sin_zero = {}};
    };
    // Another loopback address plays the stranger, so its connections are counted apart from those
    // of the request below. Port 0 lets the system choose a free port for each.
    const sockaddr_in stranger = place(INADDR_LOOPBACK + 1, 0);
    const sockaddr_in server = place(INADDR_LOOPBACK, lobby.port());
    std::vector<int> idle(300);
    for (int& line : idle) {
        line = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        bind(line, reinterpret_cast<const sockaddr*>(&stranger), sizeof stranger);
        connect(line, reinterpret_cast<const sockaddr*>(&server), sizeof server);
    }
    const auto list = http_request({.url = lobby.address() + "/api/lobbies?game=vantrell"});
    EXPECT_EQ(list->body, "[]");
    const auto is_turned_away = [](int line) {
        char byte = 0;
        // A result of 0 means that the server has closed the line. One that is open and idle gives
        // -1, because the call does not wait.
        return recv(line, &byte, 1, MSG_DONTWAIT) == 0;
    };
    // More than half of the 300 must have been closed, while the request from the usual address
    // was answered.
    EXPECT_GT(std::ranges::count_if(idle, is_turned_away), 150);
    for (const int line : idle) close(line);
}
