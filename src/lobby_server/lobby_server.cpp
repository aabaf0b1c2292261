/*
 * Serves the lobby over HTTP or HTTPS and carries messages between the two ends of a pipe.
 * visitors_take accepts connections one after another and gives each to a Visitor, which reads a
 * single request; it is answered from the book, or, if it asks for a websocket, the stream moves
 * on into a Relay. All of this runs on one thread, so the book needs no lock. Calls from other
 * threads post their work to it, or read what is atomic, under the mutex or fixed before the
 * thread starts. Pending handlers keep visitors and relays alive.
 */
#include "lobby_server/lobby_server.h"

#include <fmt/format.h>

#include <algorithm>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "lobby_server/lobby_book.h"

namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
using asio::ip::tcp;
using boost::system::error_code;
using Request = http::request<http::string_body>;
using Response = http::response<http::string_body>;

constexpr auto REQUEST_LIMIT = std::chrono::seconds(10);  // for a request to arrive
constexpr auto ANSWER_LIMIT = std::chrono::seconds(30);
constexpr long MOST_CONNECTIONS = 100;     // from one address, where many may play
constexpr size_t LONGEST_BODY = 1 << 18;   // bytes
constexpr size_t LONGEST_MESSAGE = 65536;  // through a pipe
constexpr size_t MOST_WAITING = 128;       // of them, for an end that is slow
// Looked at before a message is added, so one more of the longest may come on top: 524288 + 65536
// bytes.
constexpr size_t MOST_BYTES_WAITING = 1 << 19;
constexpr size_t MOST_REPORTS = 16;

// Where connections come from. Each of them holds it, so that its owners are their number.
using Origin = std::shared_ptr<const std::string>;

}  // namespace

// The context goes last, and whatever still waits in it goes with it.
struct LobbyServer::State {
    // Run by a single thread, so handlers do not overlap, and origins, book and answers may be
    // used in them without a lock.
    asio::io_context context{1};
    tcp::acceptor acceptor{context};
    asio::steady_timer pause{context};  // of the acceptor
    std::optional<asio::ssl::context> tls{};
    // Weak, so that an address is forgotten once its last connection has gone.
    std::map<std::string, std::weak_ptr<const std::string>> origins{};
    LobbyBook book{};
    std::deque<LobbyAnswer> answers{};  // in place of the true ones
    // Written by the server's thread and read by games() from others.
    std::atomic<size_t> game_count = 0;
    std::mutex reports_mutex{};
    std::vector<std::string> reports{};
    uint16_t port = 0;
};

namespace {

using State = LobbyServer::State;

std::string_view view(beast::string_view text) {
    return {text.data(), text.size()};
}

void report_take(State& server, const std::string& report) {
    const std::lock_guard lock(server.reports_mutex);
    // Makes room by dropping the oldest report.
    if (server.reports.size() == MOST_REPORTS) server.reports.erase(server.reports.begin());
    server.reports.push_back(report);
}

// None when too many connections come from there: they would leave none for the others.
Origin origin_of(State& server, const tcp::socket& socket) {
    error_code is_gone;
    const tcp::endpoint other = socket.remote_endpoint(is_gone);
    if (is_gone) return {};
    // Clears out addresses without connections, or the map would grow with each new visitor.
    std::erase_if(server.origins, [](const auto& origin) { return origin.second.expired(); });
    std::string address = other.address().to_string();
    auto& known = server.origins[address];
    Origin origin = known.lock();
    // The map has copied the address as its key by now, so the text may be moved.
    if (!origin) known = origin = std::make_shared<const std::string>(std::move(address));
    // The count includes the origin made here: with 100 connections open, the next one makes 101
    // and is refused.
    return origin.use_count() > MOST_CONNECTIONS ? nullptr : origin;
}

LobbyAnswer answer_find(State& server, const Request& request, const std::string& address) {
    const std::string_view target = view(request.target());
    if (target == "/__qz/e") {
        report_take(server, request.body());
        return {200, ""};
    }
    // The request holds only views into the message, and the book copies what it keeps.
    LobbyAnswer answer = lobby_answer(server.book,
                                      {.method = view(request.method_string()),
                                       .target = target,
                                       .key = view(request["X-Lobby-Key"]),
                                       .address = address,
                                       .body = request.body()},
                                      instant_now());
    // Kept beside the book because other threads must not look into that.
    server.game_count = server.book.games.size();
    if (server.answers.empty()) return answer;
    // The true answer is dropped, but what the request did to the book stays.
    answer = std::move(server.answers.front());
    server.answers.pop_front();
    return answer;
}

// A marine's end of a pipe. What comes while the other end is away is lost. One that cannot keep up
// loses what waits for it, but not the latest: that may be somebody's goodbye.
template <class Stream>
class Relay : public PipeEnd, public std::enable_shared_from_this<Relay<Stream>> {
public:
    Relay(Stream stream, State& of, Origin from, PipeSide side)
        : socket(std::move(stream)), server(of), origin(std::move(from)), place(std::move(side)) {}

    void start(const Request& request) {
        socket.binary(true);
        socket.auto_fragment(false);
        socket.read_message_max(LONGEST_MESSAGE);
        // Whoever vanishes without a word is missed after some minutes.
        beast::get_lowest_layer(socket).expires_never();
        // These settings bring their own limits for the handshake and for silence. The limit that
        // Visitor set on the stream had to go before, as it would cut the pipe after seconds.
        socket.set_option(
            beast::websocket::stream_base::timeout::suggested(beast::role_type::server));
        // The handlers own the relay, since the book holds it weakly. Once none is pending, it is
        // destroyed, its socket closes and its side of the pipe is free.
        socket.async_accept(request, [self = this->shared_from_this()](error_code error) {
            if (error) return;
            self->is_open = true;
            self->read();
        });
    }
    void send(std::string message) override {
        if (!is_open) return;
        // The first message stays in any case, because the running write reads from its memory. A
        // deque leaves it in place when others are added or removed behind it.
        if (leaving.size() == MOST_WAITING || bytes_leaving > MOST_BYTES_WAITING) {
            leaving.resize(1);  // is being sent
            bytes_leaving = leaving.front().size();
        }
        bytes_leaving += message.size();
        leaving.push_back(std::move(message));
        // A websocket allows one write at a time. With more than one message here a write is under
        // way, and its handler goes on to the next.
        if (leaving.size() == 1) write();
    }
    // Closes without a goodbye. Pending reads and writes then fail, and their handlers let go of
    // the relay.
    void cut() override { beast::get_lowest_layer(socket).close(); }

private:
    // Looked up anew for each message, since the other end may come, go or be replaced at any
    // time.
    std::shared_ptr<PipeEnd> other_end() const {
        const auto pipe = server.book.pipes.find(place.jid);
        return pipe == server.book.pipes.end() ? nullptr : pipe->second.ends[1 - place.side].lock();
    }
    void read() {
        socket.async_read(buffer, [self = this->shared_from_this()](error_code error, size_t) {
            if (error) return;
            if (const auto other = self->other_end())
                other->send(beast::buffers_to_string(self->buffer.data()));
            // Without this the next message would be appended to the one just passed on.
            self->buffer.consume(self->buffer.size());
            self->read();
        });
    }
    void write() {
        socket.async_write(asio::buffer(leaving.front()),
                           [self = this->shared_from_this()](error_code error, size_t) {
                               if (error) return self->cut();
                               // Must come before the message is popped, while its size can still
                               // be read.
                               self->bytes_leaving -= self->leaving.front().size();
                               self->leaving.pop_front();
                               if (!self->leaving.empty()) self->write();
                           });
    }

    // The false leaves out compression of messages.
    beast::websocket::stream<Stream, false> socket;
    State& server;
    // Never read here: holding it counts this connection for its address.
    Origin origin;
    PipeSide place;
    bool is_open = false;
    beast::flat_buffer buffer{};
    std::deque<std::string> leaving{};
    size_t bytes_leaving = 0;
};

// One request, and its answer.
template <class Stream>
class Visitor : public std::enable_shared_from_this<Visitor<Stream>> {
public:
    Visitor(Stream connection, State& of, Origin from)
        : stream(std::move(connection)), server(of), origin(std::move(from)) {}

    void start() {
        // Set once for handshake and request together, so a slow handshake leaves less time for
        // the rest.
        beast::get_lowest_layer(stream).expires_after(REQUEST_LIMIT);
        // Only a TLS stream has a handshake, so the choice must be made while compiling.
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
        // A longer body makes the read fail, and the connection closes without an answer.
        parser.body_limit(LONGEST_BODY);
        http::async_read(stream, buffer, parser,
                         [self = this->shared_from_this()](error_code error, size_t) {
                             if (error) return;
                             self->request = self->parser.release();
                             // Goes by the headers alone: a request for a websocket is taken for a
                             // pipe whatever its path, and does not reach answer_find.
                             if (beast::websocket::is_upgrade(self->request)) return self->relay();
                             self->answer(answer_find(self->server, self->request, *self->origin));
                         });
    }

    void answer(LobbyAnswer answer) {
        beast::get_lowest_layer(stream).expires_after(ANSWER_LIMIT);
        response.result(unsigned(answer.status));
        response.set(http::field::content_type, "application/json");
        response.keep_alive(false);
        response.body() = std::move(answer.body);
        // Needs the finished body, as it sets the length in the header.
        response.prepare_payload();
        // The response is a member because it must last until the write is done. Sending is then
        // shut down, which tells the client that the answer is complete, and the visitor ends.
        http::async_write(stream, response, [self = this->shared_from_this()](error_code, size_t) {
            error_code ignored;
            beast::get_lowest_layer(self->stream)
                .socket()
                .shutdown(tcp::socket::shutdown_send, ignored);
        });
    }

    void relay() {
        const auto place = pipe_enter(server.book, view(request.target()), instant_now());
        // The stream must still be here for this answer, so the check comes before it is moved
        // into the relay.
        if (!place) return answer({403, "{}"});
        const auto end = std::make_shared<Relay<Stream>>(std::move(stream), server, origin, *place);
        auto& taken = server.book.pipes[place->jid].ends[place->side];
        // The newcomer wins: somebody who reconnects need not wait until the old connection is
        // missed. The old relay does not touch the book when it ends, so it cannot clear the new
        // entry.
        if (const auto old = taken.lock()) old->cut();
        taken = end;
        end->start(request);
    }

    Stream stream;
    State& server;
    Origin origin;
    beast::flat_buffer buffer{};
    http::request_parser<http::string_body> parser{};
    Request request{};
    Response response{};
};

template <class Stream>
void visitor_start(Stream stream, State& server, Origin origin) {
    // Needs a shared owner from the start, as start() hands out further ones to its handlers.
    std::make_shared<Visitor<Stream>>(std::move(stream), server, std::move(origin))->start();
}

void visitors_take(State& server) {
    server.acceptor.async_accept([&server](error_code error, tcp::socket socket) {
        if (error == asio::error::operation_aborted) return;
        if (error) {  // this one was gone again, or there are too many at the moment
            // Without the pause a lasting error, such as too many open sockets, would keep the
            // thread spinning.
            server.pause.expires_after(std::chrono::milliseconds(50));
            return server.pause.async_wait([&server](error_code) { visitors_take(server); });
        }
        // Comes before this connection is dealt with, so that a refusal further down does not stop
        // the accepting.
        visitors_take(server);
        const Origin origin = origin_of(server, socket);
        // Leaving closes the socket, without an answer.
        if (!origin) return;
        // Small messages go out at once instead of waiting to be joined. A failure lands in error
        // and changes nothing.
        socket.set_option(tcp::no_delay(true), error);
        beast::tcp_stream stream(std::move(socket));
        if (!server.tls) return visitor_start(std::move(stream), server, origin);
        visitor_start(beast::ssl_stream<beast::tcp_stream>(std::move(stream), *server.tls), server,
                      origin);
    });
}

}  // namespace

// Throws when the certificate cannot be read or the port is taken. The thread starts last, so
// nothing has to be stopped then.
LobbyServer::LobbyServer(const LobbyOptions& options) : state(std::make_unique<State>()) {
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
    // Asked of the socket, because for port 0 the system picks one.
    state->port = state->acceptor.local_endpoint().port();
    // Must come before run(), which returns as soon as nothing is pending.
    visitors_take(*state);
    thread = std::thread([this] { state->context.run(); });
}

LobbyServer::~LobbyServer() {
    // Running handlers finish, waiting ones are not called any more. The thread must be joined
    // before the state goes, as it still works on it.
    state->context.stop();
    thread.join();
}

uint16_t LobbyServer::port() const {
    return state->port;
}

std::string LobbyServer::address() const {
    return fmt::format("{}:{}", state->tls ? "https://localhost" : "http://127.0.0.1", port());
}

// Takes effect once the server's thread gets to it. Each answer serves one request, in the order
// given; reports and pipes use up none.
void LobbyServer::answer_next(int status, std::string body) {
    asio::post(state->context, [this, status, text = std::move(body)] {
        state->answers.push_back({status, text});
    });
}

void LobbyServer::forget_games() {
    asio::post(state->context, [this] {
        state->book.games.clear();
        // Otherwise games() would tell the old number until the next request. Pipes stay, so games
        // that are under way play on.
        state->game_count = 0;
    });
}

std::vector<std::string> LobbyServer::reports() const {
    const std::lock_guard lock(state->reports_mutex);
    // Copied while the lock is held, so the caller's list does not change afterwards.
    return state->reports;
}

// The number after the latest request or forget_games(). A game whose heartbeats have stopped
// still counts until another request comes.
size_t LobbyServer::games() const {
    return state->game_count;
}
