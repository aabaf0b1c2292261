/*
 * Opens a client WebSocket over plain TCP or TLS and then serves it by polling. websocket_open
 * takes the url apart, resolves the host and tries its addresses in turn; connecting and the
 * handshakes each run under a time limit, on an io_context that belongs to this one connection.
 * The finished stream moves into a Connection, which has at most one read and one write under way
 * and runs the context only for what is ready. Handlers leave their results in members, and the
 * first error stays in fault.
 */
#include "platform/websocket.h"

#include <fmt/format.h>

#include <algorithm>
#include <boost/asio/connect.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/ssl/host_name_verification.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <optional>

namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::ip::tcp;
using boost::system::error_code;
// Whoever holds a stream, even an empty one, holds this too.
using Context = std::shared_ptr<asio::io_context>;
using TlsStream = beast::ssl_stream<beast::tcp_stream>;

constexpr auto STEP_LIMIT = std::chrono::seconds(4);
constexpr auto CLOSE_LIMIT = std::chrono::milliseconds(300);
// 1,048,576 bytes. A longer incoming message fails the read, and with it the connection.
constexpr size_t LONGEST_MESSAGE = 1 << 20;

struct Url {
    bool tls = false;
    std::string authority{};  // host and port as they are written
    std::string host{};
    std::string port{};
    std::string target = "/";
};

std::expected<Url, std::string> url_read(std::string_view text) {
    const auto is_odd = [](char c) { return uint8_t(c) <= ' ' || c == 0x7F; };
    if (std::ranges::any_of(text, is_odd)) return std::unexpected("a blank in the url");
    Url url;
    if (text.starts_with("wss://"))
        url.tls = true;
    else if (!text.starts_with("ws://"))
        return std::unexpected("the url has another scheme");
    text.remove_prefix(url.tls ? 6 : 5);
    const size_t end = std::min(text.find_first_of("/?"), text.size());
    std::string_view place = text.substr(0, end);
    url.authority = place;
    if (end < text.size()) url.target = text.substr(end);
    if (url.target.front() == '?') url.target.insert(0, "/");

    // An IPv6 address has colons of its own, so the one before the port is looked for only behind
    // the bracket.
    const size_t bracket = place.rfind(']');
    const size_t colon = place.find(':', bracket == place.npos ? 0 : bracket);
    url.port = colon == place.npos ? (url.tls ? "443" : "80") : place.substr(colon + 1);
    place = place.substr(0, colon);
    if (place.starts_with('[') && place.ends_with(']')) place = place.substr(1, place.size() - 2);
    url.host = place;
    if (url.host.empty()) return std::unexpected("no host in the url");
    return url;
}

// Runs one step of opening a connection, for a while. One that was given up answers while the next
// one runs: each has a result of its own.
template <class Start>
error_code step_run(asio::io_context& context, Start start) {
    // The handler shares the result, because it may run long after this function returned; a local
    // variable would be gone by then.
    const auto done = std::make_shared<std::optional<error_code>>();
    start([done](error_code error, auto&&...) { *done = error; });
    // A context that ran out of work counts as stopped, and without this run_for would return at
    // once.
    context.restart();
    context.run_for(STEP_LIMIT);
    // run_for returns early when no work is left, so a quick step does not cost the whole limit.
    // An empty result means that the handler has not run.
    if (*done) return **done;
    return asio::error::timed_out;
}

template <class Stream>
class Connection : public WebSocket {
public:
    template <class... Arguments>
    explicit Connection(Context io, Arguments&&... arguments)
        : context(std::move(io)), socket(std::forward<Arguments>(arguments)...) {
        socket.read_message_max(LONGEST_MESSAGE);
        socket.auto_fragment(false);
        socket.binary(true);
    }

    error_code shake_hands(const Url& url) {
        const error_code error = step_run(
            *context, [&](auto done) { socket.async_handshake(url.authority, url.target, done); });
        if (error) return error;
        // From here on a quiet connection may last, so the TCP layer must have no deadline.
        beast::get_lowest_layer(socket).expires_never();
        return {};
    }

    std::expected<bool, std::string> read(std::vector<uint8_t>& message) override {
        // Beast allows one read at a time. The next begins only after the last message was taken,
        // so no more than one is kept here.
        if (!arrived && !is_reading && fault.empty()) read_begin();
        go_on();
        // Looked at before the fault, so that a message which came in whole is still handed over
        // when a write has failed since.
        if (arrived) {
            message = *std::exchange(arrived, {});
            return true;
        }
        if (!fault.empty()) return std::unexpected(fault);
        return false;
    }

    std::expected<bool, std::string> write(std::span<const uint8_t> message) override {
        // While an earlier message is still leaving, the new one is turned away before it is
        // copied.
        const auto ready = flush();
        if (!ready || !*ready) return ready;
        // The operation reads from this buffer until its handler runs, so the bytes are copied out
        // of the caller's span and must not change while is_writing is set.
        leaving.assign(message.begin(), message.end());
        is_writing = true;
        socket.async_write(asio::buffer(leaving), [this](error_code error, size_t) {
            is_writing = false;
            if (error) fault_take(error);
        });
        return flush();
    }

    std::expected<bool, std::string> flush() override {
        go_on();
        if (!fault.empty()) return std::unexpected(fault);
        return !is_writing;
    }

    void close(std::span<const uint8_t> last) override {
        // One deadline for both waits: what the earlier message uses up is missing for the last
        // one.
        const auto end = std::chrono::steady_clock::now() + CLOSE_LIMIT;
        // write() counts as failed here only on an error. A message that is merely not out yet
        // gives a value, false, and the second is_through waits for it.
        if (!is_through(end) || !write(last) || !is_through(end)) return;
        socket.async_close(beast::websocket::close_code::none, [](error_code) {});
        go_on();  // the answer is not waited for
    }

private:
    // Whatever can be done without waiting.
    void go_on() {
        // Reads and writes advance only inside calls like this one, so the owner has to keep
        // calling read or flush.
        context->restart();
        context->poll();
    }

    // Waits until nothing is being sent.
    bool is_through(std::chrono::steady_clock::time_point end) {
        context->restart();
        // Handlers of a read may run here too, hence the loop. Zero means that the time is up or
        // no work is left.
        while (is_writing && fault.empty())
            if (context->run_one_until(end) == 0) return false;
        return fault.empty();
    }

    void fault_take(error_code error) {
        // Later errors mostly follow from the first, which is kept. An empty fault stands for a
        // working connection, so its text must not be empty.
        if (fault.empty())
            fault =
                error == beast::websocket::error::closed ? "closed by the lobby" : error.message();
    }

    // The next message alone: what is not taken yet waits on its way, not in the memory.
    void read_begin() {
        is_reading = true;
        socket.async_read(incoming, [this](error_code error, size_t) {
            is_reading = false;
            if (error) return fault_take(error);
            const auto bytes = incoming.cdata();
            const auto* first = static_cast<const uint8_t*>(bytes.data());
            // A text message gives an empty range, but arrived is set all the same and read()
            // reports a message.
            arrived.emplace(first, first + (socket.got_binary() ? bytes.size() : 0));
            // Without this the next message would be appended to this one.
            incoming.consume(incoming.size());
        });
    }

    // Declared before the socket and so destroyed after it, as the stream needs its context to the
    // end. The handlers hold a bare this, so nothing may run the context once the connection is
    // gone.
    Context context;
    beast::websocket::stream<Stream, false> socket;
    beast::flat_buffer incoming{};
    std::optional<std::vector<uint8_t>> arrived{};
    bool is_reading = false;
    std::vector<uint8_t> leaving{};
    bool is_writing = false;
    std::string fault{};
};

asio::ssl::context& authorities() {
    // Made on first use and shared by all TLS connections; the language lets only one thread
    // initialise it.
    static asio::ssl::context context = [] {
        asio::ssl::context made(asio::ssl::context::tls_client);
        error_code ignored;
        if (const char* file = std::getenv("SSL_CERT_FILE"))
            made.load_verify_file(file, ignored);
        else
            made.set_default_verify_paths(ignored);
        // Errors of loading are dropped above, but with no authority loaded the check of the peer
        // fails the handshake.
        made.set_verify_mode(asio::ssl::verify_peer);
        return made;
    }();
    return context;
}

using Opened = std::expected<std::unique_ptr<WebSocket>, std::string>;

template <class Stream>
Opened hands_shaken(std::unique_ptr<Connection<Stream>> connection, const Url& url) {
    if (const error_code error = connection->shake_hands(url))
        return std::unexpected(error.message());
    return connection;
}

Opened tls_open(const Context& context, beast::tcp_stream stream, const Url& url) {
    TlsStream tls(std::move(stream), authorities());
    // Both this and the name for the server, which may choose its certificate by it, have to be
    // set before the handshake.
    tls.set_verify_callback(asio::ssl::host_name_verification(url.host));
    SSL_set_tlsext_host_name(tls.native_handle(), url.host.c_str());
    const error_code error = step_run(
        *context, [&](auto done) { tls.async_handshake(asio::ssl::stream_base::client, done); });
    if (error) return std::unexpected(error.message());
    return hands_shaken(std::make_unique<Connection<TlsStream>>(context, std::move(tls)), url);
}

}  // namespace

std::expected<std::unique_ptr<WebSocket>, std::string> websocket_open(const std::string& text) {
    const auto url = url_read(text);
    if (!url) return std::unexpected(url.error());
    auto context = std::make_shared<asio::io_context>(1);
    tcp::resolver resolver(*context);
    error_code error;
    const auto addresses = resolver.resolve(url->host, url->port, error);
    if (error) return std::unexpected(fmt::format("{}: {}", url->host, error.message()));

    std::string fault = fmt::format("{}: no address", url->host);
    // Only a failed connect leads to the next address; after a failed handshake the error is
    // returned. When no address answers, the text is that of the last one.
    for (const auto& address : addresses) {
        beast::tcp_stream stream(*context);
        error =
            step_run(*context, [&](auto done) { stream.async_connect(address.endpoint(), done); });
        if (error) {
            fault = fmt::format("{}: {}", url->host, error.message());
            continue;
        }
        // Small messages go out at once instead of being gathered. Failing to set this is no
        // reason to give up.
        stream.socket().set_option(tcp::no_delay(true), error);
        if (url->tls) return tls_open(context, std::move(stream), *url);
        return hands_shaken(
            std::make_unique<Connection<beast::tcp_stream>>(context, std::move(stream)), *url);
    }
    return std::unexpected(fault);
}
