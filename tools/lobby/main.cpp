#include <fmt/format.h>

#include <csignal>
#include <string>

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
    const LobbyServer server(options);
    fmt::print("lobby on port {}; ./play --lobby http://THIS_MACHINE:{}\n", server.port(),
               server.port());
    std::fflush(stdout);
    sigset_t end;
    sigemptyset(&end);
    sigaddset(&end, SIGINT);
    sigaddset(&end, SIGTERM);
    int signal = 0;
    sigprocmask(SIG_BLOCK, &end, nullptr);
    sigwait(&end, &signal);
    return 0;
}
