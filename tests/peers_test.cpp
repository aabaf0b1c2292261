/*
 * Checks the cleaning of player names, the seats a host keeps for named players, and the notice
 * its peers get when the game ends. The first two work on plain values, while the last sends a
 * real datagram over the loopback address between two UDP sockets.
 */
#include "net/peers.h"

#include <gtest/gtest.h>

TEST(Peers, NamesAreCleaned) {
    const std::pair<const char*, const char*> cases[] = {
        {"  ann-marie o'neil 2", "ANN-MARIEONE"},
        {"J\u00f6rg",            "JRG"         },
        {"!!!",                  "MARINE"      },
        {"a.b.c",                "A.B.C"       },
    };
    for (auto [text, name] : cases) EXPECT_EQ(player_name_clean(text), name);
}

TEST(Peers, ANameAndASeatAreReservedOnce) {
    NetHost host = net_host_new("host", "");
    host_reserve_seat(host, "bob", 2);
    host_reserve_seat(host, "ann", 3);
    // This call gives up ann's seat 3 and takes seat 2 from bob, so one entry is left. The ids 0
    // and 4 are then turned down.
    host_reserve_seat(host, "ann", 2);
    host_reserve_seat(host, "eve", 0);
    host_reserve_seat(host, "eve", 4);
    ASSERT_EQ(host.reserved_seats.size(), 1u);
    EXPECT_EQ(host.reserved_seats[0].name, "ANN");
    EXPECT_EQ(host.reserved_seats[0].id, 2);
}

TEST(Peers, AreToldThatTheGameHasEnded) {
    NetHost host = net_host_new("host", "");
    auto host_end = udp_socket_bind(0, IpFamily::v4).value();
    auto peer_end = udp_socket_bind(0, IpFamily::v4).value();
    host.links.push_back(std::move(host_end.link));
    Peer peer;
    peer.address = address_parse("127.0.0.1", peer_end.port).value();
    host.peers.push_back(std::move(peer));

    host_broadcast_end(host);
    EXPECT_TRUE(host.peers.empty());
    std::vector<uint8_t> bytes;
    EXPECT_EQ(peer_end.link->recv(bytes),
              PeerAddr(address_parse("127.0.0.1", host_end.port).value()));
    EXPECT_EQ(bytes, std::vector<uint8_t>{5});
    EXPECT_EQ(peer_end.link->recv(bytes), NOBODY);
}
