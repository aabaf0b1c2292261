#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/instants.h"
#include "game/game.h"
#include "game/inputs.h"
#include "net/link.h"

// What a host and a client remember of each other.

constexpr uint8_t SEATS = 4;

// A marine on another machine, as its host sees it.
struct Peer {
    std::string name{};
    uint8_t seat = 0;
    size_t link = 0;  // position in the host's list
    PeerAddr address{};
    std::deque<PlayerInput> inputs{};  // not played yet, at most 60
    PlayerInput last_input{.weapon = 1, .present = true};
    uint32_t last_queued = 0;  // sequence
    int missed = 0;            // ticks in a row for which no input was there
    size_t least_waiting = 0;  // inputs, in the ticks that were watched so far
    int watched = 0;
    Instant heard_at{};
    Instant heard_since{};  // without a pause
};

struct VoicePiece {
    uint8_t seat = 0;
    std::vector<uint8_t> packet{};
};

// Of a host with its peers.
struct Traffic {
    uint64_t sent = 0;      // bytes
    uint64_t received = 0;  // bytes
    double seconds = 0;     // of play, all peers together
};

struct NetHost {
    std::vector<std::unique_ptr<Link>> links{};
    std::vector<Peer> peers{};
    std::string name{};
    std::string build{};
    uint8_t seat = 0;
    std::vector<RosterEntry> reserved_seats{};  // of marines who may come back
    std::vector<uint8_t> receive_buffer{};
    std::vector<uint8_t> send_buffer{};
    std::vector<VoicePiece> voice_queue{};
    std::optional<Instant> roster_sent_at{};
    uint32_t snapshot_number = 0;
    Traffic traffic{};
};

// Why a host refused.
enum class NoticeCode : uint8_t { other_build = 1, no_seat };
struct HostNotice {
    NoticeCode code = NoticeCode::other_build;
    std::string build{};  // of the host
};

struct NetClient {
    std::string name{};
    std::string build{};
    std::unique_ptr<Link> link{};
    PeerAddr host{};
    std::vector<RosterEntry> roster{};
    bool welcomed = false;
    uint8_t seat = 0;
    bool host_gone = false;
    bool ended = false;
    std::optional<HostNotice> notice{};
    std::vector<uint8_t> receive_buffer{};
    std::vector<uint8_t> send_buffer{};
    std::vector<VoicePiece> voice_queue{};
    Instant join_sent_at{};
    Instant heard_at{};
    Instant received_at{};
    std::optional<Instant> inputs_sent_at{};
    uint32_t snapshot_number = 0;
    uint32_t input_sequence = 0;
};

// A marine who left, kept for its return.
struct DepartedMarine {
    std::string name{};
    Player player{};
    uint64_t visit = 0;  // of the sector that it left
    uint32_t cycle = 1;
    WeaponSet brought = 0;  // into the sector: what it has there after a restart
    std::optional<MarineStats> sector_scores{};
    std::optional<MarineStats> last_sector_scores{};
    std::optional<MarineStats> run_scores{};
};

// At most 12 of A-Z, 0-9, "-" and "."; small letters become large ones, all else is left out.
// MARINE when nothing remains.
std::string player_name_clean(std::string_view text);

// Adds a letter to a name, as far as it may stand there.
void player_name_type(std::string& name, char c);

NetHost net_host_new(std::string_view name, std::string_view build);

// Delays the link's traffic when VANTRELL_NET_LAG asks for it.
NetClient net_client_new(std::unique_ptr<Link> link, const PeerAddr& host, std::string_view name,
                         std::string_view build);

// The host first, then its peers.
std::vector<RosterEntry> host_roster(const NetHost& host);

// Whoever joins under that name gets the seat, as long as another one is free for the others.
void host_reserve_seat(NetHost& host, std::string_view name, uint8_t seat);

// The latest 16 are kept, the newest first: the same marine may have left several seats.
void host_keep_departed_marine(std::vector<DepartedMarine>& departed, DepartedMarine marine);

void host_send(NetHost& host, const Peer& peer, const std::vector<uint8_t>& bytes);

// Tells every peer that the game is over, and forgets them.
void host_broadcast_end(NetHost& host);
