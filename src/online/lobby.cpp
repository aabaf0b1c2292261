/*
 * Talks to the lobby servers over HTTP, with each request on a thread of its own so that the
 * caller goes on. The threads put a LobbyMessage into the client's queue, also on failure, and
 * lobby_take empties it; deletions alone report nothing. Most requests go through ask, which tries
 * the addresses one by one, while a list is asked of all at once and settled in a ListRace. The
 * address that answered travels on in registrations and tickets, so that later calls and pipes
 * lead to the same lobby.
 */
#include "online/lobby.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <future>

#include "base/instants.h"
#include "base/lists.h"
#include "base/text.h"
#include "net/peers.h"
#include "platform/http.h"
#include "platform/system.h"

namespace {

constexpr std::string_view GAME = "vantrell";
constexpr double LIST_LIMIT = 5;          // seconds for all addresses together
constexpr double LIST_GRACE = 1.5;        // for better ones after the first good answer
constexpr uint32_t LONGEST_WAIT = 86400;  // that a lobby may ask for
// The longest that lobby_delete_and_wait holds up its caller.
constexpr auto LEAVE_LIMIT = std::chrono::milliseconds(1500);

// Sets no status, as no lobby has refused anything; lobby_error_text words a status of 0 as a
// network fault.
LobbyError out_of_reach(std::string text) {
    return {.text = std::move(text)};
}

// Called from the request threads while lobby_take may be emptying the same list, hence the lock.
void message_post(LobbyClient& lobby, LobbyMessage message) {
    const std::lock_guard lock(lobby.mutex);
    lobby.messages.push_back(std::move(message));
}

// Runs a call on a thread of its own; `failed` answers in its place when there is no thread.
void call_begin(const Lobby& lobby, std::function<LobbyMessage()> call,
                const std::function<LobbyMessage(LobbyError)>& failed) {
    // The thread is detached, so it holds its own copy of the shared lobby pointer, which keeps
    // the client alive until the message is posted. Without a thread the failure is posted right
    // here, so a caller who waits for a message still gets one.
    std::thread thread = thread_start("lobby", [lobby, call] { message_post(*lobby, call()); });
    if (thread.joinable())
        thread.detach();
    else
        message_post(*lobby, failed(out_of_reach("no thread to ask the lobby with")));
}

// The preferred address comes first, then the one that answered last, then the rest as listed,
// each once. With A, B and C, B the last to answer and none preferred, the order is B, A, C.
std::vector<std::string> bases_in_order(const LobbyClient& lobby, const std::string& preferred) {
    std::vector<std::string> order;
    const auto add = [&](const std::string& base) {
        if (!base.empty() && !list_has(order, base)) order.push_back(base);
    };
    add(preferred);
    add(lobby.bases[std::min(lobby.last.load(), lobby.bases.size() - 1)]);
    for (const std::string& base : lobby.bases) add(base);
    return order;
}

// An address that is not in the list, such as one kept in an older registration, leaves the memory
// as it is.
void base_remember(LobbyClient& lobby, const std::string& base) {
    const auto place = std::ranges::find(lobby.bases, base);
    if (place != lobby.bases.end()) lobby.last = size_t(place - lobby.bases.begin());
}

struct Request {
    std::string method = "POST";
    std::string path{};
    std::string key{};
    // A POST without one sends an empty object.
    std::optional<std::string> body{};
    std::string preferred{};  // address that is asked first
};

struct Answer {
    std::string text{};
    // Kept because ids, keys and pipes mean something only to the lobby that gave them.
    std::string base{};
};

LobbyError refusal_read(int status, std::string_view text) {
    // Begins with the bare status as reason, so that a body that is no JSON, say an error page,
    // still gives a usable error. What the lobby does say then replaces it.
    LobbyError error{.status = status, .reason = fmt::format("{}", status)};
    const auto json = json_read(text);
    if (!json) return error;
    if (const auto* reason = json_text(*json, "reason")) error.reason = *reason;
    if (const auto* what = json_text(*json, "error")) error.text = *what;
    // Capped while still 64 bits wide; narrowing first could turn a huge wait into a short one.
    if (const auto wait = json_whole(*json, "retry_after"))
        error.retry_after = uint32_t(std::min<uint64_t>(*wait, LONGEST_WAIT));
    return error;
}

// Asks one address after the other until one answers.
LobbyResult<Answer> ask(LobbyClient& lobby, const Request& request) {
    // Stays the answer when there is no address to go through. Otherwise the fault of the last
    // address asked is told.
    std::string fault = "no lobby address";
    for (const std::string& base : bases_in_order(lobby, request.preferred)) {
        HttpRequest http{.method = request.method,
                         .url = base + request.path,
                         .headers = {{"X-Lobby-Key", request.key}}};
        if (request.method == "POST") {
            http.headers.emplace_back("Content-Type", "application/json");
            http.body = request.body.value_or("{}");
        }
        const auto answer = http_request(http);
        // Only a request without any answer moves on to the next address. A refusal is an answer
        // and ends the search, so a game is not registered elsewhere after one lobby has said no.
        if (!answer) {
            fault = fmt::format("{}: {}", base, answer.error());
            continue;
        }
        // Remembered before the status is looked at: a lobby that refuses is still one that can be
        // reached.
        base_remember(lobby, base);
        if (answer->status < 200 || answer->status > 299)
            return std::unexpected(refusal_read(answer->status, answer->body));
        return Answer{answer->body, base};
    }
    return std::unexpected(out_of_reach(fault));
}

// As one step of a path. Ids come from the lobby.
std::expected<std::string, LobbyError> path_of(const std::string& id, std::string_view end = "") {
    // Both consist of plain characters and would pass the loop below unchanged, but as a step of a
    // path they mean this or the upper directory.
    if (id == "." || id == "..") return std::unexpected(out_of_reach("a game with an odd id"));
    std::string path = "/api/lobbies/";
    // Everything that is not plain is written as a percent sign and two hex digits, so \"a/b\"
    // becomes \"a%2Fb\" and stays one step. The cast to uint8_t matters, since isalnum must not be
    // given a negative value.
    for (const char c : id) {
        const bool is_plain =
            std::isalnum(uint8_t(c)) || std::string_view("-._~").find(c) != std::string_view::npos;
        path += is_plain ? std::string(1, c) : fmt::format("%{:02X}", uint8_t(c));
    }
    return path.append(end);
}

constexpr std::string_view LINK = R"({"lan":[],"nat":"unknown","pub":[],"upnp":null})";

std::string registration_body(const GameSummary& game) {
    const std::string options =
        game.after.empty()
            ? "{}"
            : fmt::format(R"({{"after":{},"seat":{}}})", json_quoted(game.after), game.seat);
    // The build is what follows the first dash of the version. Without a dash, find gives npos,
    // adding 1 wraps to 0, and the whole version is sent. Doubled braces stand for single ones in
    // the text.
    return fmt::format(
        R"({{"build":{},"game":"{}","link":{},"map":{},"max":{},"mode":"coop","name":{},)"
        R"("netver":{},"options":{},"phase":"{}","players":{},"port":27777,"proto":1,"skill":0}})",
        json_quoted(game.version.substr(game.version.find('-') + 1)), GAME, LINK,
        json_quoted(game.map), SEATS, json_quoted(game.name), json_quoted(game.version), options,
        game.phase, game.players);
}

LobbyResult<Registration> registration_read(const Answer& answer) {
    const auto json = json_read(answer.text);
    if (!json) return std::unexpected(out_of_reach(json.error()));
    const auto* id = json_text(*json, "id");
    const auto* key = json_text(*json, "key");
    if (!id || !key) return std::unexpected(out_of_reach("no id / key in the answer"));
    // Takes the answering address along, so that beats and the deletion ask that lobby first.
    return Registration{*id, *key, answer.base};
}

LobbyResult<std::vector<JoinTicket>> joins_read(const Answer& answer) {
    const auto json = json_read(answer.text);
    if (!json) return std::unexpected(out_of_reach(json.error()));
    const Json* member = json_member(*json, "joins");
    const JsonList* joins = member ? json_list(*member) : nullptr;
    if (!joins) return std::unexpected(out_of_reach("no joins in the answer"));
    // A ticket that cannot be read is left out and the others still count, while an answer without
    // the list fails as a whole.
    std::vector<JoinTicket> tickets;
    for (const Json& join : *joins)
        if (auto ticket = join_ticket_read(join, answer.base, ""))
            tickets.push_back(std::move(*ticket));
    return tickets;
}

std::optional<LobbyEntry> entry_read(const Json& json) {
    const auto text = [&](std::string_view name) {
        const auto* member = json_text(json, name);
        return member ? *member : std::string();
    };
    LobbyEntry entry{.id = text("id")};
    // The id is the one thing an entry cannot do without. Other missing texts become empty and
    // missing numbers 0, so an entry without \"max\" has no room and is not chosen.
    if (entry.id.empty()) return {};
    entry.name = player_name_clean(text("name"));
    entry.map = text("map");
    entry.phase = text("phase");
    entry.version = text("netver");
    entry.open = text("state") == "open";
    entry.age = json_whole(json, "age_s").value_or(0);
    entry.players = uint32_t(json_whole(json, "players").value_or(0));
    entry.most = uint32_t(json_whole(json, "max").value_or(0));
    if (const Json* options = json_member(json, "options")) {
        if (const auto* after = json_text(*options, "after")) entry.after = *after;
        // Read only for a game that continues another. A missing or too large seat becomes 255,
        // which puts the entry behind the lower seats that lobby_find_successor prefers.
        if (!entry.after.empty())
            entry.seat =
                uint8_t(std::min<uint64_t>(json_whole(*options, "seat").value_or(255), 255));
    }
    return entry;
}

// All addresses are asked at once.
using Entries = std::vector<LobbyEntry>;
// Shared between list_everywhere and its threads, and kept alive by whoever is last: a late thread
// still writes its outcome here after the caller has gone on. The mutex guards the outcomes and
// first_good. An outcome without a value means that the address has not answered yet.
struct ListRace {
    std::mutex mutex{};
    std::condition_variable changed{};
    std::vector<std::optional<std::expected<Entries, std::string>>> outcomes{};
    std::optional<Instant> first_good{};
};

std::expected<std::vector<LobbyEntry>, std::string> lobby_list_read(std::string_view text) {
    const auto json = json_read(text);
    if (!json) return std::unexpected("bad list: " + json.error());
    const JsonList* list = json_list(*json);
    if (!list) return std::unexpected("the list is not an array");
    // An element without an id is passed over, and an empty list is a good answer, not a fault.
    std::vector<LobbyEntry> entries;
    for (const Json& element : *list)
        if (auto entry = entry_read(element)) entries.push_back(std::move(*entry));
    return entries;
}

std::expected<Entries, std::string> list_ask(const std::string& base) {
    const auto answer = http_request({.url = fmt::format("{}/api/lobbies?game={}", base, GAME)});
    if (!answer) return std::unexpected(answer.error());
    if (answer->status != 200)
        return std::unexpected(
            fmt::format("{} {}", answer->status, text_repair(text_cut(answer->body, 80))));
    return lobby_list_read(answer->body);
}

void race_start(const std::shared_ptr<ListRace>& race, const std::vector<std::string>& order) {
    // Sized before the first thread starts, as each writes into its own place and a later resize
    // would move them all.
    race->outcomes.resize(order.size());
    for (size_t i = 0; i < order.size(); ++i) {
        const auto settle = [race, i](std::expected<Entries, std::string> outcome) {
            // Taken here even when the thread could not be started and this runs on the caller's
            // own thread, so race_start must not be called with the mutex held.
            const std::lock_guard lock(race->mutex);
            if (outcome && !race->first_good) race->first_good = instant_now();
            race->outcomes[i] = std::move(outcome);
            race->changed.notify_all();
        };
        std::thread thread =
            thread_start("lobby-list", [settle, base = order[i]] { settle(list_ask(base)); });
        if (thread.joinable())
            thread.detach();
        else
            settle(std::unexpected("no thread to ask with"));
    }
}

// The address that comes first has the last word, as long as it may still answer.
bool is_decided(const ListRace& race) {
    // Goes from the best address down. A failure followed by a good answer is decided; an open
    // place before a good answer is not, and the wait goes on. When all have failed there is
    // nothing left to wait for.
    for (const auto& outcome : race.outcomes) {
        if (!outcome) return false;
        if (*outcome) return true;
    }
    return true;
}

LobbyResult<Entries> list_everywhere(LobbyClient& lobby) {
    const std::vector<std::string> order = bases_in_order(lobby, "");
    const auto race = std::make_shared<ListRace>();
    race_start(race, order);
    const Instant end = instant_after(instant_now(), LIST_LIMIT);
    std::unique_lock lock(race->mutex);
    while (!is_decided(*race)) {
        // Worked out anew after each wake, as the first good answer shortens the wait: one that
        // comes after 1 second leaves until 2.5, one after 4.5 seconds only until 5.
        Instant limit = end;
        if (race->first_good) limit = std::min(limit, instant_after(*race->first_good, LIST_GRACE));
        if (race->changed.wait_until(lock, limit) == std::cv_status::timeout) break;
    }
    std::string faults;
    // After a timeout an earlier address may still be silent, so the first good answer in order is
    // taken. The lock is still held, which keeps late threads from changing the outcomes while one
    // is copied.
    for (size_t i = 0; i < order.size(); ++i) {
        const auto& outcome = race->outcomes[i];
        if (outcome && *outcome) {
            base_remember(lobby, order[i]);
            return **outcome;
        }
        faults += fmt::format("{}{}: {}", faults.empty() ? "" : "; ", order[i],
                              outcome ? outcome->error() : "no answer");
    }
    return std::unexpected(out_of_reach(faults));
}

LobbyResult<Answer> delete_ask(LobbyClient& lobby, const Registration& registration) {
    const auto path = path_of(registration.id);
    if (!path) return std::unexpected(path.error());
    return ask(lobby, {.method = "DELETE",
                       .path = *path,
                       .key = registration.key,
                       .preferred = registration.base});
}

// "https://host" as it begins the address of a pipe.
std::string pipe_base(std::string base) {
    while (base.ends_with('/')) base.pop_back();
    // Only the scheme changes, from https to wss and from http to ws; the rest of the address
    // stays, and one with another scheme is passed through.
    if (base.starts_with("https://")) return "wss://" + base.substr(8);
    if (base.starts_with("http://")) return "ws://" + base.substr(7);
    return base;
}

// Refuses spaces, control characters and those the caller names. The cast keeps bytes above 127
// from counting as negative, and so they pass.
bool is_pipe_part(std::string_view text, std::string_view forbidden) {
    return std::ranges::none_of(text, [&](char c) {
        return uint8_t(c) <= ' ' || c == 0x7F || forbidden.find(c) != forbidden.npos;
    });
}

}  // namespace

std::string lobby_error_text(const LobbyError& error) {
    if (error.status == 0) return "network: " + error.text;
    return fmt::format("{} {}: {}", error.status, error.reason, error.text);
}

Lobby lobby_open(std::vector<std::string> bases) {
    auto lobby = std::make_shared<LobbyClient>();
    lobby->bases = std::move(bases);
    for (std::string& base : lobby->bases) {
        // Brings the addresses into one form: with a scheme, and without a slash at the end, since
        // each path added later begins with one. base_remember compares them as whole strings, so
        // they must not change afterwards.
        if (!base.contains("://")) base.insert(0, "http://");
        while (base.ends_with('/')) base.pop_back();
    }
    return lobby;
}

std::vector<LobbyMessage> lobby_take(LobbyClient& lobby) {
    const std::lock_guard lock(lobby.mutex);
    // Hands over the messages in the order they were posted and leaves the queue empty in the same
    // locked step.
    return std::exchange(lobby.messages, {});
}

void lobby_list(const Lobby& lobby, ListPurpose purpose) {
    const auto call = [lobby, purpose]() -> LobbyMessage {
        const Instant start = instant_now();
        auto result = list_everywhere(*lobby);
        // The time covers the whole race with its waiting, not the trip to one address.
        return Listed{std::move(result), purpose, float(seconds_between(start, instant_now()))};
    };
    call_begin(lobby, call, [purpose](LobbyError error) -> LobbyMessage {
        return Listed{std::unexpected(error), purpose};
    });
}

void lobby_register(const Lobby& lobby, const GameSummary& game, const std::string& key) {
    // Copies the arguments rather than holding references, as the thread may run on after the
    // caller's own are gone.
    const auto call = [=]() -> LobbyMessage {
        const auto answer =
            ask(*lobby, {.path = "/api/lobbies", .key = key, .body = registration_body(game)});
        if (!answer) return Registered{std::unexpected(answer.error())};
        return Registered{registration_read(*answer)};
    };
    call_begin(lobby, call,
               [](LobbyError error) -> LobbyMessage { return Registered{std::unexpected(error)}; });
}

void lobby_beat(const Lobby& lobby, const Registration& registration, const GameSummary& game) {
    const auto call = [lobby, registration, game]() -> LobbyMessage {
        const auto path = path_of(registration.id, "/beat");
        if (!path) return Beaten{std::unexpected(path.error())};
        const auto answer = ask(
            *lobby, {.path = *path,
                     .key = registration.key,
                     .body = fmt::format(R"({{"map":{},"max":{},"phase":"{}","players":{}}})",
                                         json_quoted(game.map), SEATS, game.phase, game.players),
                     .preferred = registration.base});
        if (!answer) return Beaten{std::unexpected(answer.error())};
        // The answer to a beat carries the tickets of those who want to join, so a host learns of
        // them only as often as it beats.
        return Beaten{joins_read(*answer)};
    };
    call_begin(lobby, call,
               [](LobbyError error) -> LobbyMessage { return Beaten{std::unexpected(error)}; });
}

void lobby_join(const Lobby& lobby, const LobbyEntry& entry, const std::string& name,
                const std::string& version) {
    // Gathers each way to fail into one result, so the message below always carries the entry it
    // was asked for, also when no ticket came.
    const auto ticket = [=]() -> LobbyResult<JoinTicket> {
        const auto path = path_of(entry.id, "/join");
        if (!path) return std::unexpected(path.error());
        const auto answer =
            ask(*lobby, {.path = *path,
                         .body = fmt::format(R"({{"link":{},"name":{},"netver":{},"proto":1}})",
                                             LINK, json_quoted(name), json_quoted(version))});
        if (!answer) return std::unexpected(answer.error());
        const auto json = json_read(answer->text);
        if (!json) return std::unexpected(out_of_reach(json.error()));
        auto read = join_ticket_read(*json, answer->base, entry.name);
        if (!read) return std::unexpected(out_of_reach("no jid / relay in the answer"));
        // The name from the list replaces the one that the ticket may bring itself.
        read->name = entry.name;
        return *read;
    };
    call_begin(
        lobby,
        [=]() -> LobbyMessage {
            return Joined{entry, ticket()};
        },
        [entry](LobbyError error) -> LobbyMessage {
            return Joined{entry, std::unexpected(error)};
        });
}

void lobby_delete(const Lobby& lobby, const Registration& registration) {
    // Nobody hears how it went: the result is dropped, and without a thread the lobby is not
    // asked.
    std::thread thread = thread_start(
        "lobby-delete", [lobby, registration] { (void)delete_ask(*lobby, registration); });
    if (thread.joinable()) thread.detach();
}

void lobby_delete_and_wait(const Lobby& lobby, const Registration& registration) {
    // Shared with the thread, which may set it after the wait below has given up. A future from a
    // promise does not block when it is destroyed, so the caller is free once the limit is over.
    const auto done = std::make_shared<std::promise<void>>();
    const auto waits = done->get_future();
    std::thread thread = thread_start("lobby-delete", [lobby, registration, done] {
        (void)delete_ask(*lobby, registration);
        done->set_value();
    });
    if (!thread.joinable()) return;
    thread.detach();
    waits.wait_for(LEAVE_LIMIT);
}

std::optional<JoinTicket> join_ticket_read(const Json& json, std::string_view base,
                                           std::string_view name) {
    const auto* jid = json_text(json, "jid");
    const Json* relay = json_member(json, "relay");
    const auto* token = relay ? json_text(*relay, "token") : nullptr;
    const auto* pipe = relay ? json_text(*relay, "pipe") : nullptr;
    // Sixteen hex digits fill the 64 bits of the peer number exactly.
    if (!jid || jid->size() != 16 || !token || !pipe) return {};
    const auto peer = text_number<uint64_t>(*jid, 16);
    // A pipe must not lead to another host: the token would go there.
    if (!peer || !pipe->starts_with('/') || !is_pipe_part(*pipe, "#") ||
        !is_pipe_part(*token, "#&"))
        return {};
    const auto* own_name = json_text(json, "name");
    // A \"#\" in the pipe or token would cut the address short, and a \"&\" in the token would
    // begin another parameter, which is why both were checked above.
    const auto url = [&](std::string_view side) {
        return fmt::format("{}{}?side={}&t={}", pipe_base(std::string(base)), *pipe, side, *token);
    };
    return JoinTicket{.peer = *peer,
                      .jid = *jid,
                      .name = player_name_clean(own_name ? *own_name : name),
                      .host_url = url("host"),
                      .guest_url = url("joiner")};
}
