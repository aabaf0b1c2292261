/*
 * Notices that the host has gone and finds the way to whoever hosts next. host_watch tests the
 * running client, and host_lose stores the marines, their names and the heir in session.lost while
 * the client can still be read. If the heir is this marine, host_take_over follows; otherwise
 * rejoining_step asks for lobby lists and passes the turn on when an heir takes too long.
 * rejoin_list_take joins the game found in such a list, and session.lost stays set until the
 * arrival, so that a failed attempt can resume the wait.
 */
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <ranges>

#include "base/lists.h"
#include "game/game_messages.h"
#include "online/session_steps.h"
#include "platform/system.h"

// The host has gone. Each of its guests works out for itself who goes on with the game: the lowest
// seat that is left. The others wait until they find that game in the lobby.

namespace {

constexpr double LONGEST_SILENCE = 8;   // seconds
// Time spent in a failed join attempt is not counted, see join_fail.
constexpr double CANDIDATE_LIMIT = 12;  // to open the game
constexpr double HEIR_TIME = 3;         // that this takes at most, mostly
constexpr double LIST_PAUSE = 1;

// The own seat when nobody else is left.
uint8_t candidate_choose(const LostHost& lost, uint8_t own_seat) {
    std::optional<uint8_t> lowest;
    // With marines 0, 1, 2 and 4, the lost seat 0 and seat 1 failed, this gives 2. Guests with the
    // same lists arrive at the same heir without asking each other.
    for (const RosterEntry& marine : lost.marines)
        if (marine.id != lost.seat && !list_has(lost.failed, marine.id) &&
            (!lowest || marine.id < *lowest))
            lowest = marine.id;
    return lowest.value_or(own_seat);
}

// Those of the last snapshot, by the names that the host has told.
std::vector<RosterEntry> marines_left(const SessionWork& work, const NetClient& client) {
    std::vector<RosterEntry> marines;
    const auto add = [&](uint8_t seat) {
        // The own seat is added last whether or not the snapshot had it, so doubles are dropped
        // here.
        if (std::ranges::count(marines, seat, &RosterEntry::id) > 0) return;
        const auto known = std::ranges::find(client.roster, seat, &RosterEntry::id);
        std::string name =
            known == client.roster.end() ? fmt::format("MARINE {}", seat) : known->name;
        if (seat == work.game.local_id) name = work.session.name;
        marines.push_back({seat, std::move(name)});
    };
    for (const SnapMarine& marine : work.net.last_snapshot->marines) add(marine.id);
    add(work.game.local_id);
    return marines;
}

void host_left_tell(SessionWork& work, const std::string& name) {
    game_set_hud_text(work.game, fmt::format("HOST LEFT - {} IS THE HOST NOW", name), 5);
    work.game.hud.banner = {"HOST LEFT", fmt::format("{} IS THE HOST NOW", name), 4};
}

void host_lose(SessionWork& work, const NetClient& client, bool has_left) {
    Session& session = work.session;
    console_line(fmt::format("online: host {} {} {:.2f} s after the start", session.current.name,
                             has_left ? "left" : "stopped answering",
                             seconds_between(session.started, work.now)));
    // A host that just fell silent is not skipped: its game may still be listed, and then
    // rejoin_list_take can go back to it.
    if (has_left) session.skipped.push_back(session.current.id);
    LostHost lost{.game = session.current.id,
                  .name = session.current.name,
                  .seat = work.net.last_snapshot->host_seat,
                  .marines = marines_left(work, client),
                  .candidate_since = work.now,
                  .next_list = work.now};
    lost.candidate = candidate_choose(lost, work.game.local_id);
    session.current = {};
    session.lost = std::move(lost);
    // The client belongs to the role replaced here and must not be read from this point on.
    work.net.role = Between{};  // closes the way to the host
    const std::string heir = marine_name(*session.lost, session.lost->candidate);
    // A view that reads the marines in place, so it is printed before host_take_over moves
    // session.lost away.
    const auto seats = session.lost->marines | std::views::transform(&RosterEntry::id);
    console_line(fmt::format("online: {} takes the game over (marines [{}], the old host's id {})",
                             heir, fmt::join(seats, ", "), session.lost->seat));
    if (session.lost->candidate == work.game.local_id) return host_take_over(work);
    session.state = SessionState::rejoining;
    host_left_tell(work, heir);
}

}  // namespace

std::string marine_name(const LostHost& lost, uint8_t seat) {
    const auto marine = std::ranges::find(lost.marines, seat, &RosterEntry::id);
    return marine == lost.marines.end() ? fmt::format("MARINE {}", seat) : marine->name;
}

bool host_watch(SessionWork& work) {
    const NetClient* client = net_client(work.net);
    if (!client || work.session.state != SessionState::client) return false;
    // A welcomed client waits out the 8 seconds even if host_gone is set; before the welcome
    // host_gone is enough.
    const bool is_silent = seconds_between(client->heard_at, work.now) >= LONGEST_SILENCE ||
                           (client->host_gone && !client->welcomed);
    if (!client->ended && !is_silent) return false;
    host_lose(work, *client, client->ended);
    return true;
}

// Gives true when this marine has become the host itself.
bool rejoining_step(SessionWork& work) {
    Session& session = work.session;
    if (session.state != SessionState::rejoining || !session.lost) return false;
    LostHost& lost = *session.lost;
    if (seconds_between(lost.candidate_since, work.now) > CANDIDATE_LIMIT) {
        const std::string before = marine_name(lost, lost.candidate);
        // Listed before the choice, or the same seat would win again. With the old host at 0 and
        // the own seat 3, seats 1 and 2 get some 12 seconds each, then it is this marine's turn.
        lost.failed.push_back(lost.candidate);
        lost.candidate = candidate_choose(lost, work.game.local_id);
        lost.candidate_since = work.now;
        const std::string next = marine_name(lost, lost.candidate);
        console_line(
            fmt::format("online: {} did not open the game in time; next: {}", before, next));
        if (lost.candidate == work.game.local_id) {
            // This empties session.lost, which `lost` refers to, hence the return right after it.
            host_take_over(work);
            return true;
        }
        game_set_hud_text(work.game, fmt::format("{} IS THE HOST NOW", next), 4);
    }
    // One request at a time, and none while a join is under way.
    if (!session.lists && !session.target && work.now >= lost.next_list) {
        lost.next_list = instant_after(work.now, LIST_PAUSE);
        list_start(session, ListPurpose::rejoin);
    }
    return false;
}

void rejoin_list_take(SessionWork& work, const std::vector<LobbyEntry>& list) {
    Session& session = work.session;
    // The list was asked for earlier; by now a join may be under way or the wait may be over.
    if (!session.lost || session.state != SessionState::rejoining || session.target) return;
    const LostHost& lost = *session.lost;
    const auto game = lobby_find_friends(list, lost.game, lost.candidate, chooser_of(session));
    if (!game) return;
    if (game->id == lost.game) {
        // Who goes on with it may be about to open it, and then all go there.
        if (seconds_between(lost.candidate_since, work.now) < HEIR_TIME) return;
        return friends_join(work, *game);
    }
    console_line(fmt::format("online: {} has the game of {} now ({}): joining", game->name,
                             lost.name, game->id));
    join_start(work, *game);
}

void friends_join(SessionWork& work, const LobbyEntry& game) {
    console_line(fmt::format("online: the game of {} still goes on: back to it", game.name));
    join_start(work, game);
}
