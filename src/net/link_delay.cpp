/*
 * Wraps another link and holds datagrams back in two queues, one for each way, until their time
 * has come. `pump` empties the inner link into `incoming` and sends what is due from `outgoing`;
 * `recv` then hands out only what is due. Without regular calls of `pump` nothing new comes in,
 * and what was sent waits until the next `send`.
 */
#include <fmt/format.h>

#include <algorithm>
#include <deque>
#include <utility>

#include "base/instants.h"
#include "base/random.h"
#include "net/link.h"

namespace {

struct Held {
    Instant due{};
    PeerAddr peer{};
    std::vector<uint8_t> bytes{};
};

class DelayedLink : public Link {
public:
    DelayedLink(std::unique_ptr<Link> wrapped, const NetLag& wanted)
        : inner(std::move(wrapped)), lag(wanted) {}

    void pump() override {
        inner->pump();
        std::vector<uint8_t> bytes;
        while (true) {
            const PeerAddr sender = inner->recv(bytes);
            if (sender == NOBODY) break;
            hold(incoming, sender, bytes);
        }
        send_due();
    }

    PeerAddr recv(std::vector<uint8_t>& buffer) override {
        if (!is_due(incoming)) return NOBODY;
        const Held datagram = take(incoming);
        buffer = datagram.bytes;
        return datagram.peer;
    }

    void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) override {
        hold(outgoing, to, bytes);
        send_due();
    }

    std::vector<PeerAddr> take_closed() override { return inner->take_closed(); }
    void close(const PeerAddr& peer) override { inner->close(peer); }

    std::optional<float> rtt(const PeerAddr& peer) const override {
        // Each way adds half the round trip and on average half the jitter, so both ways together
        // add one of each.
        return lag.round_trip + lag.jitter + inner->rtt(peer).value_or(0);
    }
    std::string status(const PeerAddr& peer) const override {
        return fmt::format("{} (lag +{:.0f} ms)", inner->status(peer), lag.round_trip);
    }

private:
    using Queue = std::deque<Held>;

    std::unique_ptr<Link> inner;
    NetLag lag;
    Queue outgoing{};
    Queue incoming{};
    uint32_t random = 0x2545F491;

    void hold(Queue& queue, const PeerAddr& peer, const std::vector<uint8_t>& bytes) {
        // With a round trip of 100 and a jitter of 20, a datagram waits 50 to 70 milliseconds.
        const float milliseconds = lag.round_trip / 2 + lag.jitter * random_unit(random);
        Instant due = instant_after(instant_now(), double(milliseconds) / 1000);
        // Nothing falls due before its predecessor, even with less jitter. This keeps the order,
        // and lets `is_due` look at the front alone.
        if (!queue.empty()) due = std::max(due, queue.back().due);
        queue.push_back({due, peer, bytes});
    }

    static bool is_due(const Queue& queue) {
        return !queue.empty() && queue.front().due <= instant_now();
    }

    static Held take(Queue& queue) {
        Held first = std::move(queue.front());
        queue.pop_front();
        return first;
    }

    void send_due() {
        while (is_due(outgoing)) {
            const Held datagram = take(outgoing);
            inner->send(datagram.peer, datagram.bytes);
        }
    }
};

}  // namespace

std::unique_ptr<Link> link_delay(std::unique_ptr<Link> link, const NetLag& lag) {
    return std::make_unique<DelayedLink>(std::move(link), lag);
}
