/*
 * Plays a host and its guests against each other over an imitated network and checks each guest's
 * world against the snapshots it hears. Whoever has the earliest picture due goes next, and the
 * clock jumps to that moment. Within a picture a member first takes in datagrams, then is
 * compared, plays the ticks that have come due and sends. The members' links share one `NetLine`,
 * which holds the datagrams under way, the time and the random state. The host must be set up
 * first, since guests look for it at port 1.
 */
#include "net_party.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <utility>

#include "base/random.h"
#include "game/game_snapshot.h"
#include "game/snapshot_diff.h"
#include "net/codec.h"
#include "net/predict.h"

struct NetLine {
    struct Datagram {
        Instant due{};
        SocketAddress from{};
        SocketAddress to{};
        std::vector<uint8_t> bytes{};
    };
    LineQuality quality{};
    std::deque<Datagram> datagrams{};
    // Moved on by `net_party_frame` alone; the links measure delays and arrivals by it, not by a
    // real clock.
    Instant now{};
    uint16_t last_port = 0;
    // One sequence for the losses and delays of all links, with a fixed start, so the same sends
    // in the same order meet the same fate.
    uint32_t random = 1;
};

namespace {

// There and back through the wire format, so that the guest's values are rounded as the heard ones
// were and rounding does not pass for a difference.
Snapshot sent_on(const Snapshot& snap) {
    std::vector<uint8_t> bytes;
    snapshot_encode(snap, bytes);
    return *snapshot_decode(bytes);
}

// What glides there counts as heard while it is near.
void near_take(Vec3& own, Vec3 heard) {
    // At 160 or more the own place stays, so that the comparison shows the gap.
    if (length(own - heard) < 160) own = heard;
}
void near_take(float& own, float heard) {
    if (std::abs(own - heard) < 0.06f) own = heard;
}

// What the guest would tell if it were the host. It runs ahead with its own marine and all that
// moves this one or is moved by it, moves machines softly, and keeps no log.
Snapshot told_on(const Game& guest, const Snapshot& heard) {
    // Starts from the guest's own world. Only what is taken over from `heard` below is excused;
    // all else stays as the guest has it and can show as a difference.
    Snapshot snap = sent_on(snapshot_build(guest));
    snap.number = heard.number;
    snap.host_seat = heard.host_seat;
    snap.door_states = heard.door_states;
    snap.floor_states = heard.floor_states;
    snap.projectiles = heard.projectiles;
    snap.events = heard.events;
    snap.beams = heard.beams;
    snap.messages = heard.messages;
    snap.stats_block = heard.stats_block;
    snap.fog_chunk = heard.fog_chunk;
    // Only when both have an ending, so that one missing on either side still shows. A block that
    // is not empty must hold at least these 3 bytes.
    if (!snap.ending_block.empty() && !heard.ending_block.empty())
        std::copy_n(heard.ending_block.begin(), 3, snap.ending_block.begin());  // its clocks
    const bool has_storm = heard.world_block[0] & 1;
    if (has_storm && snap.world_block.size() == heard.world_block.size())
        std::copy_n(heard.world_block.begin() + 1, 2, snap.world_block.begin() + 1);  // its clock
    // Lists are paired by index over their common part. Where their lengths differ, they are left
    // so for the comparison to find.
    for (size_t i = 0; i < std::min(snap.eye_states.size(), heard.eye_states.size()); ++i) {
        const auto& eye = heard.eye_states[i];
        const bool has_turned_once = eye[2] == 255 && eye[3] == 255;  // as good as not at all
        if (has_turned_once) std::copy_n(eye.begin() + 2, 2, snap.eye_states[i].begin() + 2);
    }
    // Zero on one side only is a real difference and is kept.
    if (snap.ready_time != 0 && heard.ready_time != 0) snap.ready_time = heard.ready_time;
    for (size_t i = 0; i < std::min(snap.marines.size(), heard.marines.size()); ++i) {
        const SnapMarine& marine = heard.marines[i];
        // The guest's own marine is taken over whole, because it runs ahead of what the host has
        // told.
        if (marine.id == guest.local_id) snap.marines[i] = marine;
        near_take(snap.marines[i].pos, marine.pos);
        snap.marines[i].state_time = marine.state_time;
        snap.marines[i].shoulder_time = marine.shoulder_time;  // is rounded up once more
        snap.marines[i].hover_left = marine.hover_left;        // like this
    }
    for (size_t i = 0; i < std::min(snap.machines.size(), heard.machines.size()); ++i) {
        const SnapMachine& machine = heard.machines[i];
        near_take(snap.machines[i].pos, machine.pos);
        snap.machines[i].move_yaw = machine.move_yaw;
        snap.machines[i].look_yaw = machine.look_yaw;
        snap.machines[i].head_yaw = machine.head_yaw;
        snap.machines[i].pitch = machine.pitch;
        // Some states last shorter than usual there.
        const bool acts = machine.alive && guest.machines[i].state_length > 0;
        // The guest's own progress is put to the test only for a machine that lives and whose
        // state has a length. This relies on the snapshot listing machines in the order of
        // `guest.machines`.
        if (!acts) snap.machines[i].progress = machine.progress;
    }
    for (size_t i = 0; i < std::min(snap.titans.size(), heard.titans.size()); ++i) {
        SnapTitan& titan = snap.titans[i];
        near_take(titan.pos, heard.titans[i].pos);
        for (const auto clock : {&SnapTitan::phase_time, &SnapTitan::walk_time,
                                 &SnapTitan::volley_clock, &SnapTitan::ring_time})
            near_take(titan.*clock, heard.titans[i].*clock);
    }
    for (size_t i = 0; i < std::min(snap.serpent_bodies.size(), heard.serpent_bodies.size()); ++i)
        snap.serpent_bodies[i].joints = heard.serpent_bodies[i].joints;  // they glide there
    for (size_t i = 0; i < std::min(snap.drops.size(), heard.drops.size()); ++i)
        snap.drops[i].life = heard.drops[i].life;
    return snap;
}

class PartyLink : public Link {
public:
    explicit PartyLink(std::shared_ptr<NetLine> wire) : line(std::move(wire)) {
        // Counted up before use, so the first link on a line gets port 1.
        address.port = ++line->last_port;
    }

    PeerAddr recv(std::vector<uint8_t>& buffer) override {
        auto& datagrams = line->datagrams;
        // The first in order of sending that is for this address and has arrived; those for others
        // or still under way are passed over and stay.
        const auto next = std::ranges::find_if(datagrams, [&](const NetLine::Datagram& datagram) {
            return datagram.to == address && datagram.due <= line->now;
        });
        if (next == datagrams.end()) return NOBODY;
        buffer = std::move(next->bytes);
        // Copied before `erase`, which makes `next` invalid.
        const PeerAddr from = next->from;
        datagrams.erase(next);
        return from;
    }
    void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) override {
        const auto& [delay, losses, jitter] = line->quality;
        // With losses of 50, draws from 0 to 49 are lost, one datagram in twenty; 0 loses none and
        // 1000 all.
        if (random_bits(line->random) % 1000 < losses) return;
        const double late = jitter > 0 ? jitter * double(random_unit(line->random)) : 0;
        // A delay of 2 ticks makes a datagram due after 1.999, so rounding cannot push it past a
        // picture exactly 2 ticks later.
        const double ticks = delay + late - 0.001;  // whoever looks after whole ticks finds it
        // Never earlier than the one sent before. If that one is due at tick 14, a datagram that
        // would arrive at 12 waits until 14 as well.
        last_due = std::max(last_due, instant_after(line->now, ticks * double(TICK)));
        // Only socket addresses can be reached; for another kind of peer `std::get` throws.
        line->datagrams.push_back({last_due, address, std::get<SocketAddress>(to), bytes});
    }

private:
    Instant last_due{};
    std::shared_ptr<NetLine> line;
    SocketAddress address{};
};

// The host plays with what its peers have sent. A guest predicts and keeps its input, which
// `net_send_step` passes on at the end of the picture.
void tick_play(PartyMember& member, const LocalInput& keys) {
    if (NetHost* host = net_host(member.net))
        game_step(member.game, keys, host_take_tick_inputs(host->peers));
    else
        member.last_input = predict_step(member.game, keys);
}

void member_compare(PartyMember& member) {
    if (!member.net.last_snapshot) return;
    // Taken out of the member, so that each snapshot is compared once.
    const Snapshot heard = *std::exchange(member.net.last_snapshot, {});
    const std::string difference = guest_difference(member.game, heard);
    // Only the first difference is kept, as later ones may merely follow from it.
    if (member.difference.empty() && !difference.empty())
        member.difference = fmt::format("picture {}: {}", member.pictures, difference);
}

void member_frame(PartyMember& member, Instant now, const PartyKeys& keys) {
    // The lengths are used in turn and start over, so `frames` must not be empty. Pictures count
    // from 1 in the reported text, because the number goes up here.
    const double seconds = member.frames[member.pictures++ % member.frames.size()];
    member.next_picture = instant_after(now, seconds);
    net_tick(member.net, member.game, now, std::max(float(seconds), TICK));
    // Must come after `net_tick`, which brings the snapshot, and before the ticks below, which
    // move the guest's world on from it.
    member_compare(member);
    member.to_play += seconds;
    // What is left over waits for the next picture. Pictures of 1.5 ticks play 1 tick and leave a
    // blend of 0.5, then play 2 and leave 0.
    for (; member.to_play >= double(TICK); member.to_play -= double(TICK))
        tick_play(member, keys(member));
    member.tick_blend = float(member.to_play / double(TICK));
    net_send_step(member.net, member.game, member.last_input, now);
}

PartyMember& member_add(NetParty& party, std::string_view name) {
    // Members are held by pointer, so the returned reference stays good when the list grows.
    PartyMember& member = *party.members.emplace_back(std::make_unique<PartyMember>());
    member.net.name = name;
    member.net.build = "29-same";
    member.net.started = party.now;
    member.next_picture = instant_after(party.now, double(TICK));
    return member;
}

}  // namespace

std::string guest_difference(const Game& guest, const Snapshot& heard) {
    return snapshot_difference(heard, told_on(guest, heard));
}

NetParty net_party_new(Game game, const LineQuality& quality) {
    NetParty party{.line = std::make_shared<NetLine>(NetLine{.quality = quality})};
    PartyMember& member = member_add(party, "HOST");
    member.game = std::move(game);
    NetHost host = net_host_new(member.net.name, member.net.build);
    // The first link on a new line, which gives the host port 1.
    host.links.push_back(std::make_unique<PartyLink>(party.line));
    member.net.role = std::move(host);
    return party;
}

PartyMember& net_party_join(NetParty& party, std::string_view name) {
    PartyMember& member = member_add(party, name);
    member.game = game_new(0);
    member.game.is_predicted = true;
    member.game.predict.has_state = false;
    // Port 1 is the host's, whose link was made before any guest's.
    NetClient client = net_client_new(std::make_unique<PartyLink>(party.line),
                                      SocketAddress{.port = 1}, name, member.net.build);
    client.join_sent_at = client.heard_at = client.received_at =
        party.now - std::chrono::seconds(1);
    member.net.role = std::move(client);
    return member;
}

void net_party_change_line(NetParty& party, const LineQuality& quality) {
    // Datagrams under way keep their due time. After a change to a shorter delay, new ones still
    // wait behind the last old one of the same sender.
    party.line->quality = quality;
}

void net_party_crash(NetParty& party, std::string_view name) {
    // References to the member end here. What it has sent still arrives, and what is sent to it
    // stays on the line unread.
    std::erase_if(party.members, [&](const auto& member) { return member->net.name == name; });
}

PartyMember& net_party_frame(NetParty& party, const PartyKeys& keys) {
    // There must be a member. When several are due at the same moment the first in the list goes,
    // so the host comes before its guests.
    PartyMember& member = **std::ranges::min_element(
        party.members, {}, [](const auto& each) { return each->next_picture; });
    party.now = party.line->now = member.next_picture;
    member_frame(member, party.now, keys);
    return member;
}

// With `frames` of half a tick a member gets two pictures in a step, with two ticks one in every
// other step. Each length must be above zero, or the loop would not end.
void net_party_step(NetParty& party, const PartyKeys& keys) {
    const Instant end = instant_after(party.now, double(TICK));
    const auto is_due = [&](const auto& member) { return member->next_picture <= end; };
    while (std::ranges::any_of(party.members, is_due)) net_party_frame(party, keys);
    // The last picture may have come earlier than the end, and the next step must start from a
    // whole tick.
    party.now = end;
}
