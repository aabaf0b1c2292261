#include "net/net.h"

#include <fmt/format.h>

#include "base/build_id.h"

std::string net_build_label() {
    return fmt::format("{}-{}", NET_PROTOCOL, build_id());
}

void net_tick(Net&, Game&, Instant, float) {
    // not written yet
}

std::vector<TaggedInput> host_take_tick_inputs(std::span<Peer>) {
    // not written yet
    return {};
}

void net_send_step(Net&, Game&, const PlayerInput&, Instant) {
    // not written yet
}
