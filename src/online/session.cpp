#include "online/session.h"

#include <array>

#include "net/net.h"
#include "net/net_client.h"

std::string_view session_state_name(SessionState state) {
    constexpr auto NAMES =
        std::to_array<std::string_view>({"looking", "lobby out of reach", "joining", "registering",
                                         "hosting", "client", "rejoining", "offline"});
    return NAMES[size_t(state)];
}

Session online_session_new(const std::vector<std::string>&, std::string_view name,
                           std::string_view build, bool join_others) {
    return {.state = SessionState::offline,
            .name = std::string(name),
            .build = std::string(build),
            .join_others = join_others};
}

void session_leave(Net& net) {
    if (NetHost* host = net_host(net)) host_broadcast_end(*host);
    if (NetClient* client = net_client(net)) client_leave(*client);
}
