/*
 * Keeps the book of open games and of the pipes between hosts and guests, and answers requests
 * about them. A host registers and gets an id and a key; a guest's join books a pipe with a token
 * for either side, and the host learns of it in the answer to its next heartbeat. Both then come
 * to pipe_enter with their tokens. The time is handed in and nothing here locks, so calls on one
 * book must come one after another. Both public functions first drop whatever is too old, as no
 * timer does it.
 */
#include "lobby_server/lobby_book.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <openssl/sha.h>

#include <algorithm>
#include <random>
#include <span>

#include "base/json.h"
#include "base/text.h"

namespace {

constexpr double GAME_LIFE = 15;    // seconds without a heartbeat, which comes every 3 s
constexpr double GAME_SILENCE = 7;  // after that nobody is sent there; guests wait for 8 s
constexpr double JOIN_LIFE = 10;
constexpr double PIPE_LIFE = 60;    // without an end that is there
constexpr double RETURN_TIME = 60;  // of pipes from before the lobby's start
constexpr size_t MOST_GAMES = 1000;
constexpr size_t MOST_JOINS = 16;    // at a time, for one game
constexpr long MOST_OWN_GAMES = 30;  // from one address: nobody takes all the room
// Counted within one game, whereas the limits for games and pipes count over the whole book.
constexpr long MOST_OWN_JOINS = 8;
constexpr long MOST_OWN_PIPES = 60;  // each may hold a megabyte that nobody fetches
constexpr size_t MOST_PIPES = 4000;
constexpr size_t MOST_RETURNING = 400;
constexpr size_t LONGEST_TEXT = 48;
constexpr size_t SECRET_LENGTH = 16;

// Two numbers of 32 bits, padded to 8 digits each, give the 16 that is_hex demands of keys, jids
// and tokens.
std::string random_hex() {
    static std::random_device device;
    return fmt::format("{:08x}{:08x}", device(), device());
}

// Capital letters do not pass: a key written with them is replaced by a new one in game_register.
bool is_hex(std::string_view text) {
    return text.size() == SECRET_LENGTH && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// Whoever still has the key gets the game's id again, also from a lobby that has begun anew: by
// that its guests know it. Nobody finds the key by the id.
std::string id_of(const std::string& key) {
    std::array<uint8_t, SHA256_DIGEST_LENGTH> hash{};
    SHA256(reinterpret_cast<const uint8_t*>(key.data()), key.size(), hash.data());
    // The first 8 bytes of the hash become 16 digits, so an id has 17 characters and needs no
    // quoting in JSON or in a path.
    return fmt::format("g{:02x}", fmt::join(std::span(hash).first(SECRET_LENGTH / 2), ""));
}

// Takes as long for a wrong secret as for the right one, so that nobody finds it letter by letter.
bool is_secret(std::string_view given, std::string_view secret) {
    // An empty secret matches no token of 16 digits. pipe_enter relies on that for a side whose
    // token is not known yet.
    if (given.size() != secret.size()) return false;
    int differences = 0;
    for (size_t i = 0; i < secret.size(); ++i) differences |= given[i] ^ secret[i];
    return differences == 0;
}

// Games only send plain letters. One strange text would make the whole list unreadable for all.
std::string text_of(const Json& json, std::string_view name) {
    const auto is_plain = [](char c) { return c >= ' ' && c <= '~'; };
    const auto* text = json_text(json, name);
    // One character outside of the plain range empties the whole text. A cut after 48 bytes cannot
    // split a character, since only ASCII gets that far.
    return text && std::ranges::all_of(*text, is_plain) ? text->substr(0, LONGEST_TEXT) : "";
}

void old_forget(LobbyBook& book, Instant now) {
    std::erase_if(book.games, [&](const auto& game) {
        return seconds_between(game.second.heard_at, now) > GAME_LIFE;
    });
    // Must come before pipes are erased: after a minute without requests even a pipe in use has an
    // old used_at. The 60 s of an abandoned pipe therefore run from the last call that still found
    // an end.
    for (auto& [jid, pipe] : book.pipes)
        if (!pipe.ends[0].expired() || !pipe.ends[1].expired()) pipe.used_at = now;
    std::erase_if(book.pipes, [&](const auto& pipe) {
        return seconds_between(pipe.second.used_at, now) > PIPE_LIFE;
    });
}

// --- What games ask ---

std::string entry_text(const std::string& id, const BookedGame& game, Instant now) {
    const std::string options =
        game.after.empty()
            ? "{}"
            : fmt::format(R"({{"after":{},"seat":{}}})", json_quoted(game.after), game.seat);
    // A game last heard of 9 s ago is listed as silent; after more than 15 s old_forget has
    // removed it. The age counts from registration, not from the last heartbeat.
    return fmt::format(
        R"({{"id":"{}","name":{},"map":{},"phase":{},"netver":{},"players":{},"max":{},)"
        R"("state":"{}","age_s":{},"options":{}}})",
        id, json_quoted(game.name), json_quoted(game.map), json_quoted(game.phase),
        json_quoted(game.version), game.players, game.most,
        seconds_between(game.heard_at, now) > GAME_SILENCE ? "silent" : "open",
        int64_t(seconds_between(game.since, now)), options);
}

LobbyAnswer games_list(const LobbyBook& book, Instant now) {
    std::string text;
    for (const auto& [id, game] : book.games)
        text += (text.empty() ? "" : ",") + entry_text(id, game, now);
    return {200, "[" + text + "]"};
}

LobbyAnswer game_register(LobbyBook& book, const LobbyRequest& request, Instant now) {
    const auto json = json_read(request.body);
    if (!json) return {400, "{}"};
    const auto own = std::ranges::count_if(
        book.games, [&](const auto& game) { return game.second.address == request.address; });
    // Equality is enough, because a registration adds one game at most and is refused once a limit
    // is reached.
    if (own == MOST_OWN_GAMES || book.games.size() == MOST_GAMES)
        return {503, R"({"reason":"busy","error":"too many games are open"})"};
    BookedGame game{.key = is_hex(request.key) ? std::string(request.key) : random_hex(),
                    .address = std::string(request.address),
                    .name = text_of(*json, "name"),
                    .version = text_of(*json, "netver"),
                    .map = text_of(*json, "map"),
                    .phase = text_of(*json, "phase"),
                    .most = json_whole(*json, "max").value_or(4),
                    .since = now,
                    .heard_at = now};
    if (const Json* options = json_member(*json, "options")) {
        game.after = text_of(*options, "after");
        game.seat = json_whole(*options, "seat").value_or(0);
    }
    const std::string id = id_of(game.key);
    // Written before the game is moved into the book, since the move takes the key along.
    LobbyAnswer answer{201, fmt::format(R"({{"id":"{}","key":"{}"}})", id, game.key)};
    // A host that registers again with its key replaces its old entry, along with the joins that
    // waited there.
    book.games[id] = std::move(game);
    return answer;
}

// Host and guest get the same jid but different tokens, each that of its own side.
std::string ticket_text(const BookedJoin& join, std::string_view token) {
    return fmt::format(R"({{"jid":"{}","name":{},"relay":{{"pipe":"/pipe/{}","token":"{}"}}}})",
                       join.jid, json_quoted(join.name), join.jid, token);
}

// Nothing is booked until all checks have passed. Joins that are too old still count here until
// the host's next heartbeat clears them out.
LobbyAnswer game_join(LobbyBook& book, BookedGame& game, const LobbyRequest& request, Instant now) {
    const auto json = json_read(request.body);
    if (!json) return {400, "{}"};
    if (text_of(*json, "netver") != game.version)
        return {409, R"({"reason":"version","error":"another version"})"};
    if (game.players >= game.most) return {409, R"({"reason":"full","error":"no seat is free"})"};
    const auto own = std::ranges::count(game.joins, request.address, &BookedJoin::address);
    const auto own_pipes = std::ranges::count_if(
        book.pipes, [&](const auto& pipe) { return pipe.second.address == request.address; });
    if (own == MOST_OWN_JOINS || own_pipes >= MOST_OWN_PIPES || game.joins.size() == MOST_JOINS ||
        book.pipes.size() >= MOST_PIPES)
        return {503, R"({"reason":"busy","error":"too many ask for this game"})"};
    const BookedJoin join{random_hex(), text_of(*json, "name"), random_hex(),
                          std::string(request.address), now};
    const std::string own_token = random_hex();
    // The order of the tokens is that of the sides in pipe_address_read: 0 is the host, 1 the
    // joiner. From now on either has 60 s to turn up, although the host is told of the join for 10
    // s only.
    book.pipes[join.jid] = {
        .tokens = {join.token, own_token},
          .address = join.address, .used_at = now
    };
    game.joins.push_back(join);
    return {200, ticket_text(join, own_token)};
}

// Each join is told several times, in case that an answer gets lost.
LobbyAnswer game_beat(BookedGame& game, std::string_view body, Instant now) {
    // Even a body that cannot be read counts as a sign of life. In one that can, a missing number
    // of players keeps the old one, but a missing map or phase becomes empty.
    game.heard_at = now;
    if (const auto json = json_read(body)) {
        game.players = json_whole(*json, "players").value_or(game.players);
        game.map = text_of(*json, "map");
        game.phase = text_of(*json, "phase");
    }
    std::erase_if(game.joins, [&](const BookedJoin& join) {
        return seconds_between(join.since, now) > JOIN_LIFE;
    });
    std::string joins;
    // With a heartbeat every 3 s, a join is told about three times before its 10 s are over. The
    // host knows repeats by their jid.
    for (const BookedJoin& join : game.joins)
        joins += (joins.empty() ? "" : ",") + ticket_text(join, join.token);
    return {200, fmt::format(R"({{"joins":[{}]}})", joins)};
}

// `path` is "{id}", "{id}/join" or "{id}/beat".
LobbyAnswer game_answer(LobbyBook& book, std::string_view path, const LobbyRequest& request,
                        Instant now) {
    const auto pieces = text_split(path, '/', 2);
    const std::string_view what = pieces.size() > 1 ? pieces[1] : "";
    const auto found = book.games.find(std::string(pieces[0]));
    if (found == book.games.end()) return {404, R"({"error":"no such game"})"};
    BookedGame& game = found->second;
    // Guests have no key, so joining comes before the check; whatever follows it is for the host
    // alone.
    if (what == "join") return game_join(book, game, request, now);
    if (!is_secret(request.key, game.key)) return {403, R"({"error":"wrong key"})"};
    if (what == "beat") return game_beat(game, request.body, now);
    if (request.method != "DELETE") return {405, "{}"};
    // Ends the life of game as well, which refers into the entry.
    book.games.erase(found);
    return {204, ""};
}

// --- Pipes ---

struct PipeAddress {
    std::string jid{};
    size_t side = 0;
    std::string token{};
};

// "/pipe/{jid}?side=host&t={token}" or "side=joiner", to the letter.
std::optional<PipeAddress> pipe_address_read(std::string_view target) {
    constexpr std::string_view START = "/pipe/";
    // Shorter targets must go first: the token is cut from the end, and its start would otherwise
    // overlap the jid or fall below zero.
    if (target.size() < START.size() + 2 * SECRET_LENGTH) return {};
    const std::string jid(target.substr(START.size(), SECRET_LENGTH));
    const std::string token(target.substr(target.size() - SECRET_LENGTH));
    if (!is_hex(jid) || !is_hex(token)) return {};
    // Builds the one right spelling for either side and compares the whole, so nothing may be
    // added, left out or reordered. A host's target has 51 characters, a joiner's 53.
    for (const size_t side : {0, 1})
        if (target ==
            fmt::format("{}{}?side={}&t={}", START, jid, side == 0 ? "host" : "joiner", token))
            return PipeAddress{jid, side, token};
    return {};
}

// A lobby that has begun anew knows none of the pipes through which its games still play. Whoever
// comes first with a side's token is believed: nobody else has heard of the pipe.
bool pipe_return(LobbyBook& book, const PipeAddress& address, Instant now) {
    if (seconds_between(book.begun, now) > RETURN_TIME) return false;
    // The limit looks at all pipes in the book, but only when this one would be new. The second
    // side of a pipe that has already returned still gets in.
    if (!book.pipes.contains(address.jid) && book.pipes.size() >= MOST_RETURNING) return false;
    BookedPipe& pipe = book.pipes[address.jid];
    // A token that is set is not replaced. Pipes booked by game_join have both, so a wrong token
    // for them ends here.
    if (!pipe.tokens[address.side].empty()) return false;
    pipe.tokens[address.side] = address.token;
    pipe.used_at = now;
    return true;
}

}  // namespace

LobbyAnswer lobby_answer(LobbyBook& book, const LobbyRequest& request, Instant now) {
    constexpr std::string_view PATH = "/api/lobbies";
    old_forget(book, now);
    if (!request.target.starts_with(PATH)) return {};
    const std::string_view rest = request.target.substr(PATH.size());
    // The list needs a question mark, whatever follows it; a GET without one gets the 404 of an
    // empty answer.
    if (rest.starts_with('?') && request.method == "GET") return games_list(book, now);
    if (rest.empty() && request.method == "POST") return game_register(book, request, now);
    if (rest.starts_with('/')) return game_answer(book, rest.substr(1), request, now);
    return {};
}

// On success the pipe is in the book, found or newly returned, but its end is not set: that is
// left to the caller. A side that is already taken is no obstacle.
std::optional<PipeSide> pipe_enter(LobbyBook& book, std::string_view target, Instant now) {
    old_forget(book, now);
    const auto address = pipe_address_read(target);
    if (!address) return {};
    const auto pipe = book.pipes.find(address->jid);
    const bool is_known =
        pipe != book.pipes.end() && is_secret(address->token, pipe->second.tokens[address->side]);
    if (!is_known && !pipe_return(book, *address, now)) return {};
    return PipeSide{address->jid, address->side};
}
