#include <fmt/format.h>

#include <csignal>
#include <exception>
#include <string_view>

#include "base/text.h"
#include "lobby_server/lobby_server.h"

// lobby [PORT [CERTIFICATE KEY]]: where games started with --lobby find each other.
int main(int count, char** words) {
    LobbyOptions options{.port = 27780, .loopback = false};
    if (count > 1) options.port = text_number<uint16_t>(words[1]).value_or(options.port);
    if (count > 3) {
        options.certificate = words[2];
        options.key = words[3];
    }
    // Before the server's thread begins, or that one would end the program in its own way.
    sigset_t end;
    sigemptyset(&end);
    sigaddset(&end, SIGINT);
    sigaddset(&end, SIGTERM);
    sigprocmask(SIG_BLOCK, &end, nullptr);
    try {
        const LobbyServer server(options);
        const std::string_view scheme = options.certificate.empty() ? "http" : "https";
        fmt::print("lobby on port {0}; ./play --lobby {1}://THIS_MACHINE:{0}\n", server.port(),
                   scheme);
        std::fflush(stdout);
        int signal = 0;
        sigwait(&end, &signal);
    } catch (const std::exception& fault) {  // the port is taken, or a file cannot be read
        fmt::print(stderr, "lobby: {}\n", fault.what());
        return 1;
    }
    return 0;
}
