#include "lobby_server/lobby_server.h"

#include <fmt/format.h>

#include <algorithm>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <random>

#include "base/json.h"

namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
using asio::ip::tcp;
using boost::system::error_code;
using Clock = std::chrono::steady_clock;
using Request = http::request<http::string_body>;
using Response = http::response<http::string_body>;

constexpr auto GAME_LIFE = std::chrono::seconds(15);  // without a heartbeat
constexpr auto JOIN_LIFE = std::chrono::seconds(10);
constexpr auto PIPE_LIFE = std::chrono::seconds(60);      // without an end that is there
constexpr auto REQUEST_LIMIT = std::chrono::seconds(30);  // for a request and its answer
constexpr size_t LONGEST_MESSAGE = 65536;                 // through a pipe
constexpr size_t MOST_WAITING = 128;                      // of them, for an end that is slow
constexpr size_t MOST_JOINS = 16;                         // at a time
constexpr size_t MOST_REPORTS = 16;

std::string random_hex() {
    static std::random_device device;
    return fmt::format("{:08x}{:08x}", device(), device());
}

struct Join {
    std::string jid{};
    std::string name{};
    std::string token{};  // of the host's side
    Clock::time_point since{};
};

struct OpenGame {
    std::string key{};
    Json body{};  // as it was registered
    uint64_t players = 1;
    std::string map{};
    std::string phase{};
    Clock::time_point since{};
    Clock::time_point beat{};
    std::vector<Join> joins{};
};

// One end of a pipe, whatever it runs over.
class PipeEnd {
public:
    virtual ~PipeEnd() = default;
    virtual void send(std::string message) = 0;
    virtual void cut() = 0;
};

struct Pipe {
    std::string tokens[2]{};  // host, joiner
    Clock::time_point used{};
    std::weak_ptr<PipeEnd> ends[2]{};
};

std::string text_of(const Json& json, std::string_view name) {
    const auto* text = json_text(json, name);
    return text ? *text : std::string();
}

}  // namespace

struct LobbyServer::State {
    asio::io_context context{1};
    tcp::acceptor acceptor{context};
    std::optional<asio::ssl::context> tls{};
    std::map<std::string, OpenGame> games{};
    std::map<std::string, Pipe> pipes{};
    std::deque<std::pair<int, std::string>> answers{};
    std::atomic<size_t> game_count = 0;
    std::mutex reports_mutex{};
    std::vector<std::string> reports{};
    uint64_t last_id = 0;
    uint16_t port = 0;

    std::pair<int, std::string> answer(const Request& request);
    void forget_old();
    std::string list();
    std::pair<int, std::string> game_answer(const std::string& id, std::string_view what,
                                            const Request& request);
    std::pair<int, std::string> join(OpenGame& game, const Request& request);
    std::string beat(OpenGame& game, const Request& request);
};

namespace {

std::string ticket_text(const Join& join, std::string_view token) {
    return fmt::format(R"({{"jid":"{}","name":{},"relay":{{"pipe":"/pipe/{}","token":"{}"}}}})",
                       join.jid, json_quoted(join.name), join.jid, token);
}

}  // namespace

std::string LobbyServer::State::list() {
    std::string text;
    for (const auto& [id, game] : games) {
        const auto age =
            std::chrono::duration_cast<std::chrono::seconds>(Clock::now() - game.since).count();
        const Json* options = json_member(game.body, "options");
        const std::string after = options ? text_of(*options, "after") : "";
        const uint64_t seat = options ? json_whole(*options, "seat").value_or(0) : 0;
        text += fmt::format(
            R"({}{{"id":"{}","name":{},"map":{},"phase":{},"netver":{},"players":{},"max":{},)"
            R"("state":"open","age_s":{},"options":{}}})",
            text.empty() ? "" : ",", id, json_quoted(text_of(game.body, "name")),
            json_quoted(game.map), json_quoted(game.phase),
            json_quoted(text_of(game.body, "netver")), game.players,
            json_whole(game.body, "max").value_or(4), age,
            after.empty() ? "{}"
                          : fmt::format(R"({{"after":{},"seat":{}}})", json_quoted(after), seat));
    }
    return "[" + text + "]";
}

std::string LobbyServer::State::beat(OpenGame& game, const Request& request) {
    game.beat = Clock::now();
    if (const auto body = json_read(request.body())) {
        game.players = json_whole(*body, "players").value_or(game.players);
        game.map = text_of(*body, "map");
        game.phase = text_of(*body, "phase");
    }
    std::erase_if(game.joins,
                  [](const Join& join) { return Clock::now() - join.since > JOIN_LIFE; });
    std::string joins;
    for (const Join& join : game.joins)
        joins += (joins.empty() ? "" : ",") + ticket_text(join, join.token);
    return fmt::format(R"({{"joins":[{}]}})", joins);
}

std::pair<int, std::string> LobbyServer::State::join(OpenGame& game, const Request& request) {
    const auto body = json_read(request.body());
    if (!body) return {400, "{}"};
    if (text_of(*body, "netver") != text_of(game.body, "netver"))
        return {409, R"({"reason":"version","error":"another version"})"};
    if (game.players >= json_whole(game.body, "max").value_or(4))
        return {409, R"({"reason":"full","error":"no seat is free"})"};
    if (game.joins.size() >= MOST_JOINS)
        return {503, R"({"reason":"busy","error":"too many ask for this game"})"};
    const Join join{random_hex(), text_of(*body, "name"), random_hex(), Clock::now()};
    const std::string own_token = random_hex();
    pipes[join.jid] = {
        .tokens = {join.token, own_token},
          .used = join.since
    };
    game.joins.push_back(join);
    return {200, ticket_text(join, own_token)};
}

std::pair<int, std::string> LobbyServer::State::game_answer(const std::string& id,
                                                            std::string_view what,
                                                            const Request& request) {
    const auto game = games.find(id);
    if (game == games.end()) return {404, R"({"error":"no such game"})"};
    if (what == "join") return join(game->second, request);
    if (request["X-Lobby-Key"] != game->second.key) return {403, R"({"error":"wrong key"})"};
    if (what == "beat") return {200, beat(game->second, request)};
    if (request.method() != http::verb::delete_) return {405, "{}"};
    games.erase(game);
    return {204, ""};
}

void LobbyServer::State::forget_old() {
    const auto now = Clock::now();
    std::erase_if(games, [&](const auto& game) { return now - game.second.beat > GAME_LIFE; });
    for (auto& [jid, pipe] : pipes)
        if (!pipe.ends[0].expired() || !pipe.ends[1].expired()) pipe.used = now;
    std::erase_if(pipes, [&](const auto& pipe) { return now - pipe.second.used > PIPE_LIFE; });
}

std::pair<int, std::string> LobbyServer::State::answer(const Request& request) {
    forget_old();
    const std::string_view target(request.target().data(), request.target().size());
    constexpr std::string_view PATH = "/api/lobbies";
    std::pair<int, std::string> result{404, "{}"};
    if (target == "/__qz/e") {
        const std::lock_guard lock(reports_mutex);
        if (reports.size() == MOST_REPORTS) reports.erase(reports.begin());
        reports.push_back(request.body());
        result = {200, ""};
    }
    if (target.starts_with("/api/lobbies?") && request.method() == http::verb::get) {
        result = {200, list()};
    } else if (target == PATH && request.method() == http::verb::post) {
        const auto body = json_read(request.body());
        const std::string id = "g" + random_hex();
        const std::string key = random_hex();
        if (body)
            games[id] = {.key = key,
                         .body = *body,
                         .map = text_of(*body, "map"),
                         .phase = text_of(*body, "phase"),
                         .since = Clock::now(),
                         .beat = Clock::now()};
        result = {body ? 201 : 400, fmt::format(R"({{"id":"{}","key":"{}"}})", id, key)};
    } else if (target.starts_with("/api/lobbies/")) {
        const std::string_view rest = target.substr(PATH.size() + 1);
        const size_t slash = std::min(rest.find('/'), rest.size());
        result = game_answer(std::string(rest.substr(0, slash)),
                             rest.substr(std::min(slash + 1, rest.size())), request);
    }
    game_count = games.size();
    if (answers.empty()) return result;
    result = answers.front();
    answers.pop_front();
    return result;
}

namespace {

// A marine's end of a pipe. What comes while the other end is away or cannot keep up is lost.
template <class Stream, class Server>
class Relay : public PipeEnd, public std::enable_shared_from_this<Relay<Stream, Server>> {
public:
    Relay(Stream stream, std::shared_ptr<Server> of, std::string pipe, size_t side)
        : socket(std::move(stream)), server(std::move(of)), jid(std::move(pipe)), own(side) {}

    void start(const Request& request) {
        socket.binary(true);
        socket.auto_fragment(false);
        socket.read_message_max(LONGEST_MESSAGE);
        // Whoever vanishes without a word is missed after some minutes.
        beast::get_lowest_layer(socket).expires_never();
        socket.set_option(
            beast::websocket::stream_base::timeout::suggested(beast::role_type::server));
        socket.async_accept(request, [self = this->shared_from_this()](error_code error) {
            if (error) return;
            self->is_open = true;
            self->read();
        });
    }
    void send(std::string message) override {
        if (!is_open || leaving.size() == MOST_WAITING) return;
        leaving.push_back(std::move(message));
        if (leaving.size() == 1) write();
    }
    void cut() override { beast::get_lowest_layer(socket).close(); }

private:
    void read() {
        socket.async_read(buffer, [self = this->shared_from_this()](error_code error, size_t) {
            if (error) return;
            const auto pipe = self->server->pipes.find(self->jid);
            const auto other = pipe == self->server->pipes.end()
                                   ? nullptr
                                   : pipe->second.ends[1 - self->own].lock();
            if (other) other->send(beast::buffers_to_string(self->buffer.data()));
            self->buffer.consume(self->buffer.size());
            self->read();
        });
    }
    void write() {
        socket.async_write(asio::buffer(leaving.front()),
                           [self = this->shared_from_this()](error_code error, size_t) {
                               if (error) return self->leaving.clear();
                               self->leaving.pop_front();
                               if (!self->leaving.empty()) self->write();
                           });
    }

    beast::websocket::stream<Stream, false> socket;
    std::shared_ptr<Server> server;
    std::string jid;
    size_t own;
    bool is_open = false;
    beast::flat_buffer buffer{};
    std::deque<std::string> leaving{};
};

// One request, and its answer.
template <class Stream, class Server>
class Visitor : public std::enable_shared_from_this<Visitor<Stream, Server>> {
public:
    Visitor(Stream connection, std::shared_ptr<Server> of)
        : stream(std::move(connection)), server(std::move(of)) {}

    void start() {
        beast::get_lowest_layer(stream).expires_after(REQUEST_LIMIT);
        if constexpr (std::is_same_v<Stream, beast::tcp_stream>)
            read();
        else
            stream.async_handshake(asio::ssl::stream_base::server,
                                   [self = this->shared_from_this()](error_code error) {
                                       if (!error) self->read();
                                   });
    }

private:
    void read() {
        http::async_read(stream, buffer, request,
                         [self = this->shared_from_this()](error_code error, size_t) {
                             if (error) return;
                             if (beast::websocket::is_upgrade(self->request)) return self->relay();
                             auto [status, body] = self->server->answer(self->request);
                             self->answer(status, std::move(body));
                         });
    }

    void answer(int status, std::string body) {
        response.result(unsigned(status));
        response.set(http::field::content_type, "application/json");
        response.keep_alive(false);
        response.body() = std::move(body);
        response.prepare_payload();
        http::async_write(stream, response, [self = this->shared_from_this()](error_code, size_t) {
            error_code ignored;
            beast::get_lowest_layer(self->stream)
                .socket()
                .shutdown(tcp::socket::shutdown_send, ignored);
        });
    }

    // "/pipe/{jid}?side=host&t={token}"
    void relay() {
        const std::string target(request.target());
        for (size_t side = 0; side < 2; ++side)
            for (auto& [jid, pipe] : server->pipes)
                if (target == fmt::format("/pipe/{}?side={}&t={}", jid,
                                          side == 0 ? "host" : "joiner", pipe.tokens[side])) {
                    auto end = std::make_shared<Relay<Stream, Server>>(std::move(stream), server,
                                                                       jid, side);
                    pipe.ends[side] = end;
                    return end->start(request);
                }
        // A lobby that has begun anew knows none of the pipes that its games still hold.
        const size_t ask = target.find("?side="), token = target.find("&t=");
        if (target.starts_with("/pipe/") && ask == 6 + 16 && token != target.npos) {
            const std::string jid = target.substr(6, 16);
            const size_t side = target.substr(ask + 6, token - ask - 6) == "host" ? 0 : 1;
            auto& pipe = server->pipes[jid];
            if (pipe.tokens[side].empty()) {
                pipe.tokens[side] = target.substr(token + 3);
                pipe.used = Clock::now();
                auto end =
                    std::make_shared<Relay<Stream, Server>>(std::move(stream), server, jid, side);
                pipe.ends[side] = end;
                return end->start(request);
            }
        }
        answer(403, "{}");
    }

    Stream stream;
    std::shared_ptr<Server> server;
    beast::flat_buffer buffer{};
    Request request{};
    Response response{};
};

template <class Server>
void visitors_take(const std::shared_ptr<Server>& server) {
    server->acceptor.async_accept([server](error_code error, tcp::socket socket) {
        if (error == asio::error::operation_aborted) return;
        visitors_take(server);
        if (error) return;  // this one was gone again, or there are too many at the moment
        socket.set_option(tcp::no_delay(true), error);
        beast::tcp_stream stream(std::move(socket));
        if (server->tls)
            std::make_shared<Visitor<beast::ssl_stream<beast::tcp_stream>, Server>>(
                beast::ssl_stream<beast::tcp_stream>(std::move(stream), *server->tls), server)
                ->start();
        else
            std::make_shared<Visitor<beast::tcp_stream, Server>>(std::move(stream), server)
                ->start();
    });
}

}  // namespace

LobbyServer::LobbyServer(const LobbyOptions& options) : state(std::make_shared<State>()) {
    if (!options.certificate.empty()) {
        state->tls.emplace(asio::ssl::context::tls_server);
        state->tls->use_certificate_chain_file(options.certificate);
        state->tls->use_private_key_file(options.key, asio::ssl::context::pem);
    }
    const tcp::endpoint place(options.loopback ? asio::ip::address(asio::ip::address_v4::loopback())
                                               : asio::ip::address(asio::ip::address_v4::any()),
                              options.port);
    state->acceptor.open(place.protocol());
    state->acceptor.set_option(tcp::acceptor::reuse_address(true));
    state->acceptor.bind(place);
    state->acceptor.listen();
    state->port = state->acceptor.local_endpoint().port();
    visitors_take(state);
    thread = std::thread([server = state] { server->context.run(); });
}

LobbyServer::~LobbyServer() {
    state->context.stop();
    thread.join();
}

uint16_t LobbyServer::port() const {
    return state->port;
}

std::string LobbyServer::address() const {
    return fmt::format("{}:{}", state->tls ? "https://localhost" : "http://127.0.0.1", port());
}

void LobbyServer::answer_next(int status, std::string body) {
    asio::post(state->context, [server = state, status, text = std::move(body)] {
        server->answers.emplace_back(status, text);
    });
}

void LobbyServer::forget_games() {
    asio::post(state->context, [server = state] {
        server->games.clear();
        server->game_count = 0;
    });
}

void LobbyServer::cut_pipes() {
    asio::post(state->context, [server = state] {
        for (auto& [jid, pipe] : server->pipes)
            for (auto& end : pipe.ends)
                if (const auto open = end.lock()) open->cut();
    });
}

std::vector<std::string> LobbyServer::reports() const {
    const std::lock_guard lock(state->reports_mutex);
    return state->reports;
}

size_t LobbyServer::games() const {
    return state->game_count;
}
