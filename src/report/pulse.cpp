/*
 * Sends small JSON events to a server from a thread of its own. The game's side turns each event
 * into text and puts it in a locked queue; the thread takes the queue over, posts batches and
 * keeps what failed for another try. Whether reporting is on depends solely on the queue pointer,
 * which is set once the thread runs and cleared when it has ended. Urgent events and fatal errors
 * go round the queue and are posted directly by the caller.
 */
#include "report/pulse.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <random>

#include "base/build_id.h"
#include "base/fatal.h"
#include "base/instants.h"
#include "base/json.h"
#include "base/text.h"
#include "platform/files.h"
#include "platform/http.h"
#include "platform/system.h"

namespace {

constexpr double PAUSE = 20;          // seconds between two batches
constexpr size_t FULL_BATCH = 150;    // events that leave at once
// Above this, unsent events are thrown away, so memory does not grow without end.
constexpr size_t MOST_PENDING = 400;  // of a server that does not answer
constexpr int POST_LIMIT = 8000;      // ms
constexpr int LAST_POST_LIMIT = 3000;

// The kind letter and then blocks of 8 hex digits: the length goes 1, 9, 17, 25 and is cut to 24.
std::string id_new(char kind) {
    std::random_device random;
    std::string id(1, kind);
    while (id.size() < 24) id += fmt::format("{:08x}", random());
    return id.substr(0, 24);
}

bool is_id(std::string_view text) {
    // The cast matters: std::isalnum is undefined for negative values, which a plain char can
    // have.
    const auto is_plain = [](char c) { return std::isalnum(uint8_t(c)) != 0; };
    return text.size() >= 6 && text.size() <= 40 && std::ranges::all_of(text, is_plain);
}

// Reuses the saved id if it is well formed. Otherwise it makes one and tries to save it; if that
// fails, the id holds for this run only.
std::string install_id() {
    const auto folder = data_folder_path();
    if (!folder) return id_new('w');
    const auto saved = file_read(*folder / "id.txt");
    if (saved && is_id(text_trim(*saved))) return std::string(text_trim(*saved));
    const std::string id = id_new('w');
    (void)file_write(*folder / "id.txt", id);
    return id;
}

uint64_t milliseconds_since_1970() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return uint64_t(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

std::string event_text(const std::string& session_id, std::string_view number,
                       std::string_view name, const PulsePayload& payload) {
    // The event's id is 11 characters of the session id, without its kind letter, and then the
    // number. The first counted event ends in 00001.
    return fmt::format(R"({{"i":"{}{}","n":{},"p":{},"t":{}}})", session_id.substr(1, 11), number,
                       json_quoted(name), pulse_object(payload), milliseconds_since_1970());
}

std::string event_next(Reporter& reporter, std::string_view name, const PulsePayload& payload) {
    return event_text(reporter.session_id, fmt::format("{:05x}", ++reporter.events), name, payload);
}

// Who sends, and where to.
struct Sender {
    std::string address{};
    std::string install_id{};
    std::string session_id{};
    bool from_a_maker = false;
};
// A copy, so that the thread and the failure hook never read the Reporter itself.
Sender sender_of(const Reporter& reporter) {
    return {reporter.address, reporter.install_id, reporter.session_id, reporter.from_a_maker};
}

// The ids go into the JSON without escaping, which works because they consist of letters and
// digits. No answer, or a status from 300 up, counts as failed.
bool batch_post(const Sender& sender, const std::vector<std::string>& events, int limit) {
    const auto answer = http_request(
        {.method = "POST",
         .url = sender.address,
         .headers = {{"Content-Type", "text/plain"}},
         .body = fmt::format(
             R"({{"env":{{}},"ev":[{}],"me":{},"s":"{}","site":"vantrell@linux","v":"{}"}})",
             fmt::join(events, ","), sender.from_a_maker, sender.session_id, sender.install_id),
         .agent = fmt::format("Vantrell/{} (Linux; x86_64)", build_id()),
         .connect_limit = limit,
         .whole_limit = limit});
    return answer && answer->status < 300;
}

// Gathers events and sends them together, until the queue is closed.
void sender_run(const Sender& sender, PulseQueue& queue) {
    std::vector<std::string> pending;
    Instant flushed = instant_now();
    for (bool is_last = false; !is_last;) {
        {
            // Held only while events change hands. Posting happens after the block, so a slow
            // server does not hold up those who add events.
            std::unique_lock lock(queue.mutex);
            // Wakes after the pause, on closing, or for a full batch. The full batch needs at
            // least one new event: without that condition, 150 events left over from a failed post
            // would make the loop retry without rest.
            queue.changed.wait_until(lock, instant_after(flushed, PAUSE), [&] {
                const size_t all = pending.size() + queue.events.size();
                return queue.closed || (!queue.events.empty() && all >= FULL_BATCH);
            });
            pending.insert(pending.end(), queue.events.begin(), queue.events.end());
            queue.events.clear();
            is_last = queue.closed;
        }
        // Nothing to send counts as arrived. The last post has the shorter limit because
        // `pulse_stop` waits for it.
        const bool arrived =
            pending.empty() || batch_post(sender, pending, is_last ? LAST_POST_LIMIT : POST_LIMIT);
        // After a failure up to 400 events stay for the next round; with 401 the whole list goes.
        if (arrived || pending.size() > MOST_PENDING) pending.clear();
        // Taken after the post, so the pause runs from the end of an attempt, not from its start.
        flushed = instant_now();
    }
}

}  // namespace

std::string pulse_number(double value) {
    if (!std::isfinite(value)) return "null";
    const std::string text = fmt::format("{}", value);
    // 3 is printed as "3" and becomes "3.0"; 0.25 and 1e+20 stay as they are.
    return text.find_first_of(".e") == text.npos ? text + ".0" : text;
}

// Values are inserted as they are and must be valid JSON already. The map gives the members sorted
// by key.
std::string pulse_object(const PulsePayload& payload) {
    std::vector<std::string> members;
    for (const auto& [key, value] : payload)
        members.push_back(fmt::format("{}:{}", json_quoted(key), value));
    return fmt::format("{{{}}}", fmt::join(members, ","));
}

// The session id and the maker flag are set even when reporting stays off.
void pulse_start(Reporter& reporter, const ReportSwitches& switches, bool wanted) {
    reporter.session_id = id_new('s');
    const auto folder = program_folder();
    std::error_code ignored;
    reporter.from_a_maker = switches.from_a_maker ||
                            (folder && std::filesystem::exists(*folder / "pulse_me.txt", ignored));
    if (!wanted || !switches.allowed || switches.host.empty()) return;
    reporter.address = fmt::format("https://{}/__qz/e", switches.host);
    reporter.install_id = install_id();
    auto queue = std::make_shared<PulseQueue>();
    // The thread shares ownership of the queue, so the queue lives as long as either side uses it.
    reporter.sender = thread_start(
        "reports", [sender = sender_of(reporter), queue] { sender_run(sender, *queue); });
    // If no thread could be started, the queue stays unset and reporting is off.
    if (reporter.sender.joinable()) reporter.queue = std::move(queue);
}

void pulse_send_event(Reporter& reporter, std::string_view name, const PulsePayload& payload) {
    if (!reporter.is_on()) return;
    // Built before the lock is taken, to hold it briefly. The event counter has no lock, so events
    // must be sent from one thread.
    std::string event = event_next(reporter, name, payload);
    const std::lock_guard lock(reporter.queue->mutex);
    reporter.queue->events.push_back(std::move(event));
    reporter.queue->changed.notify_one();
}

void pulse_send_now(Reporter& reporter, std::string_view name, const PulsePayload& payload,
                    int limit) {
    if (!reporter.is_on()) return;
    // May overtake events that still wait in the queue. Whether it arrived is not told.
    batch_post(sender_of(reporter), {event_next(reporter, name, payload)}, limit);
}

void pulse_report_failures(const Reporter& reporter) {
    if (!reporter.is_on()) return;
    // The hook keeps its own copy of the sender, so this has to be called after `pulse_start`. The
    // id ends in "err" instead of a number, which leaves the Reporter's counter alone.
    fatal_add_hook([sender = sender_of(reporter)](const Failure& failure) {
        constexpr size_t LONGEST = 300;
        PulsePayload payload;
        // Repaired after the cut, so that a character split by it is covered too.
        payload["msg"] = json_quoted(text_repair(text_cut(failure.message, LONGEST)));
        payload["where"] = json_quoted(failure.where);
        payload["build"] = json_quoted(build_id());
        batch_post(sender, {event_text(sender.session_id, "err", "error", payload)}, 2000);
    });
}

// Must run before a Reporter with a running thread is destroyed, since destroying a joinable
// std::thread ends the program. The wait can cover a post under way and then the last one.
void pulse_stop(Reporter& reporter) {
    if (!reporter.is_on()) return;
    {
        const std::lock_guard lock(reporter.queue->mutex);
        reporter.queue->closed = true;
        reporter.queue->changed.notify_one();
    }
    reporter.sender.join();
    // From here on `is_on` is false, so later calls do nothing.
    reporter.queue.reset();
}
