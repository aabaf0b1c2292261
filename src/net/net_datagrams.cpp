/*
 * Turns records into datagrams and back. Each record has one layout function that serves both
 * ways: given a Writer it puts the fields out, given a Reader it fills them in and checks them.
 * The order of calls in a layout is therefore the format itself, and changing it changes what both
 * sides must speak.
 */
#include "net/net_datagrams.h"

#include <cmath>
#include <concepts>
#include <type_traits>

#include "base/bytes.h"
#include "game/player.h"

namespace {

constexpr size_t LONGEST_TEXT = 64;
constexpr float FARTHEST_TURN = 1e6f;  // radians; nobody has turned that often

// Const when it is written.
template <class T, class Record>
concept Either = std::same_as<std::remove_const_t<T>, Record>;

// When writing, the check compares the value with itself. When reading, `found` is overwritten by
// what arrived, and anything else than the value spoils the datagram.
void constant(auto& bytes, auto value) {
    auto found = value;
    bytes.uint8(found);
    bytes.expect(found == value);
}

// The texts are not judged here: the host compares the build and cleans the name.
void layout(auto& bytes, Either<JoinRequest> auto& join) {
    constant(bytes, DatagramKind::join);
    constant(bytes, NET_PROTOCOL);
    bytes.text(join.build, LONGEST_TEXT);
    bytes.text(join.name, LONGEST_TEXT);
}

void layout(auto& bytes, Either<Welcome> auto& welcome) {
    constant(bytes, DatagramKind::welcome);
    constant(bytes, NET_PROTOCOL);
    bytes.uint8(welcome.seat);
    bytes.expect(welcome.seat < SEATS);
}

// Number and `present` do not travel with each input; the layout of GuestInputs restores them.
void input_layout(auto& bytes, auto& input) {
    bytes.float32(input.yaw);
    // Also false for NaN and infinity, so neither gets through.
    bytes.expect(std::abs(input.yaw) < FARTHEST_TURN);
    bytes.float32(input.pitch);
    bytes.snorm8(input.forward);
    bytes.snorm8(input.strafe);
    bytes.flags(input.fire, input.second, input.restart, input.use, input.shoulder);
    bytes.uint8(input.weapon, WEAPONS - 1);
}

template <class Bytes>
void layout(Bytes& bytes, Either<GuestInputs> auto& sent) {
    constant(bytes, DatagramKind::inputs);
    // Only the first number is sent, and the reader counts on from it: 41 with three inputs gives
    // 41, 42, 43. The writer must therefore hand over inputs without gaps. With 0 there is nothing
    // to count from, so the list may hold just one.
    uint32_t number = sent.inputs.empty() ? 0 : sent.inputs.front().sequence;
    bytes.uint32(number);
    const size_t most = number == 0 ? 1 : MOST_INPUTS;
    bytes.list(sent.inputs, most, [&](auto& input) { input_layout(bytes, input); });
    // Left out when writing, where the record is const.
    if constexpr (Bytes::READS) {
        for (PlayerInput& input : sent.inputs) {
            input.present = true;
            input.sequence = number == 0 ? 0 : number++;
        }
    }
}

template <class Bytes>
void layout(Bytes& bytes, Either<Roster> auto& roster) {
    constant(bytes, DatagramKind::roster);
    bytes.list(roster.entries, SEATS, [&](auto& entry) {
        bytes.uint8(entry.id);
        bytes.text(entry.name, LONGEST_TEXT);
    });
    if constexpr (Bytes::READS) {
        // A seat that does not exist costs only its own entry, whereas in a Welcome it spoils the
        // whole datagram.
        std::erase_if(roster.entries, [](const RosterEntry& entry) { return entry.id >= SEATS; });
        for (RosterEntry& entry : roster.entries) entry.name = player_name_clean(entry.name);
    }
}

template <class Bytes>
void layout(Bytes& bytes, Either<HostNotice> auto& notice) {
    constant(bytes, DatagramKind::notice);
    bytes.uint8(notice.code);
    bytes.text(notice.build, LONGEST_TEXT);
    if constexpr (Bytes::READS) {
        // Unknown codes become other_build, so readers meet just two.
        if (notice.code != NoticeCode::no_seat) notice.code = NoticeCode::other_build;
    }
}

}  // namespace

template <class Record>
Datagram datagram_write(const Record& record) {
    Datagram datagram;
    Writer bytes(datagram);
    layout(bytes, record);
    return datagram;
}

template <class Record>
std::optional<Record> datagram_read(std::span<const uint8_t> datagram) {
    Record record;
    Reader bytes(datagram);
    layout(bytes, record);
    // Asked once, after the whole layout, so a half-filled record never leaves.
    if (!bytes.ok()) return {};
    return record;
}

// The templates are defined only in here, so a new record needs its lines below or callers will
// not link.
template Datagram datagram_write(const JoinRequest&);
template Datagram datagram_write(const Welcome&);
template Datagram datagram_write(const GuestInputs&);
template Datagram datagram_write(const Roster&);
template Datagram datagram_write(const HostNotice&);
template std::optional<JoinRequest> datagram_read(std::span<const uint8_t>);
template std::optional<Welcome> datagram_read(std::span<const uint8_t>);
template std::optional<GuestInputs> datagram_read(std::span<const uint8_t>);
template std::optional<Roster> datagram_read(std::span<const uint8_t>);
template std::optional<HostNotice> datagram_read(std::span<const uint8_t>);
