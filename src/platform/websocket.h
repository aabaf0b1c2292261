#pragma once

#include <cstdint>
#include <expected>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A connection that carries whole messages, "ws://" or with TLS "wss://". Opening one waits and may
// happen on any thread; afterwards nothing waits, and one thread has it at a time.

class WebSocket {
public:
    virtual ~WebSocket() = default;  // the other side sees it end

    // Puts the next message into the buffer; false when none waits. A text when the connection is
    // broken or was closed. Messages that are not binary come as empty ones.
    virtual std::expected<bool, std::string> read(std::vector<uint8_t>& message) = 0;

    // Sends one binary message. False when it could not go out as a whole yet; until it has, no
    // other one is taken.
    virtual std::expected<bool, std::string> write(std::span<const uint8_t> message) = 0;

    // Goes on with a message that did not go out as a whole. True when nothing is left.
    virtual std::expected<bool, std::string> flush() = 0;

    // Sends one last message and says that no other will come. Waits at most 300 ms.
    virtual void close(std::span<const uint8_t> last) = 0;
};

// Waits some seconds at most for each address of the host. Certificates are always checked.
std::expected<std::unique_ptr<WebSocket>, std::string> websocket_open(const std::string& url);
