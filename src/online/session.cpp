/*
 * Runs the online side of a game from one call a frame. session_tick first takes the lobby's
 * answers and hands each to the handler of its kind, then lets the timed steps act on the state
 * that those handlers left. Requests to the lobby return at once and are answered in a later tick,
 * so the flags, times and state in Session tell what is still on its way. A SessionWork carries
 * net, session, game and time through the handlers.
 */
#include "online/session.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/text.h"
#include "game/game_messages.h"
#include "levels/levels_texts.h"
#include "net/net_client.h"
#include "online/session_steps.h"
#include "platform/system.h"

namespace {

constexpr double NOTICE_TIME = 10;  // seconds, longer than a marine takes to arrive

// Only the first failure reaches console and player; later ones just move retry_at, so that a long
// outage doesn't repeat the notice. retry_step takes over from the state set here.
void look_fail(SessionWork& work, const LobbyError& error) {
    Session& session = work.session;
    if (!session.told_unreachable) {
        console_line(
            fmt::format("online: lobby out of reach ({}); playing solo, asking again every 30 s",
                        lobby_error_text(error)));
        notice_show(work, "NO WAY TO THE LOBBY - PLAYING ALONE");
    }
    session.told_unreachable = true;
    session.state = SessionState::out_of_reach;
    session.retry_at = instant_after(work.now, retry_time(session));
}

// Whoever goes on with a lost game opens it to the others, unless they are elsewhere already.
void lost_game_open(SessionWork& work, const std::vector<LobbyEntry>& list) {
    const Session& session = work.session;
    const auto friends = lobby_find_friends(list, session.previous_game, 255, chooser_of(session));
    // An entry with our own seat that follows the same lost game is our earlier registration. With
    // seat 2 and lost game "a", an entry after "a" from seat 2 would mean joining ourselves, so we
    // register instead.
    const bool is_own = friends && friends->after == session.previous_game &&
                        friends->seat == session.previous_seat;  // of an earlier attempt
    if (!friends || is_own) return register_start(work);
    friends_join(work, *friends);
}

// Tries in order: the friends of a lost game, the best game to join, an own game. An answer that
// finds the session in another state is dropped, since it would start a second join or
// registration.
void look_take(SessionWork& work, const Listed& answer) {
    Session& session = work.session;
    if (session.state != SessionState::looking) return;
    if (!answer.result) return look_fail(work, answer.result.error());
    const auto& list = *answer.result;
    console_line(
        fmt::format("online: lobby answered in {:.2f} s: {} game(s)", answer.seconds, list.size()));
    // Comes before the test of join_others, so a lost game is gone on with even by a marine who
    // otherwise waits for others.
    if (!session.previous_game.empty()) return lost_game_open(work, list);
    if (!session.join_others) return register_start(work);
    if (const auto best = best_game_to_join(list, chooser_of(session)))
        return join_start(work, *best);
    if (count_other_versions(list, session.build) > 0)
        game_set_hud_text(work.game, "OTHERS PLAY ANOTHER VERSION - UPDATE TO JOIN THEM", 4);
    register_start(work);
}

// The flag falls before any handler runs and also on failure; left set, it would hold up
// retry_step and look_about for good. Failed lists for the other two purposes are dropped here,
// while look_take deals with its own.
void listed_take(SessionWork& work, const Listed& answer) {
    work.session.lists = false;
    work.session.list_seconds = answer.seconds;
    if (answer.purpose == ListPurpose::look) return look_take(work, answer);
    if (!answer.result) return;
    if (answer.purpose == ListPurpose::alone)
        alone_list_take(work, *answer.result);
    else
        rejoin_list_take(work, *answer.result);
}

// A variant holds one alternative at a time, so just one of these tests succeeds.
void message_take(SessionWork& work, const LobbyMessage& message) {
    if (const auto* listed = std::get_if<Listed>(&message)) listed_take(work, *listed);
    if (const auto* registered = std::get_if<Registered>(&message))
        registered_take(work, *registered);
    if (const auto* beaten = std::get_if<Beaten>(&message)) beaten_take(work, *beaten);
    if (const auto* joined = std::get_if<Joined>(&message)) joined_take(work, *joined);
}

void retry_step(SessionWork& work) {
    Session& session = work.session;
    if (session.state != SessionState::out_of_reach || work.now < session.retry_at || session.lists)
        return;
    // Must be looking again before the answer comes, or look_take would throw it away.
    session.state = SessionState::looking;
    list_start(session, ListPurpose::look);
}

}  // namespace

std::string_view session_state_name(SessionState state) {
    // Indexed by the value of the state, so the order has to follow the enum: hosting is 4 and
    // finds "hosting". The assertion notices a missing name, not two that are swapped.
    constexpr auto NAMES =
        std::to_array<std::string_view>({"looking", "lobby out of reach", "joining", "registering",
                                         "hosting", "client", "rejoining", "offline"});
    static_assert(NAMES.size() == ENUM_SIZE<SessionState>);
    return NAMES[size_t(state)];
}

// In seconds. Short while going on with a lost game, whose other marines want to find it; also the
// wait after a failed registration when the lobby names none.
double retry_time(const Session& session) {
    return session.previous_game.empty() ? 30 : 3;
}

Chooser chooser_of(const Session& session) {
    return {session.build, session.skipped};
}

void list_start(Session& session, ListPurpose purpose) {
    session.lists = true;
    lobby_list(session.lobby, purpose);
}

void notice_show(SessionWork& work, std::string text) {
    work.session.notice = std::move(text);
    work.session.notice_until = instant_after(work.now, NOTICE_TIME);
}

// The caller counts the players: register_start passes 1, a heartbeat the marines present. PHASES
// is indexed by EndState and has to keep its order.
GameSummary summary_of(const SessionWork& work, size_t players) {
    constexpr auto PHASES = std::to_array<std::string_view>({"playing", "down", "won"});
    static_assert(PHASES.size() == ENUM_SIZE<EndState>);
    constexpr size_t LONGEST_MAP = 24;
    const Level& level = work.game.level;
    const std::string map = fmt::format("{} {}", level.index, sector_display_name(level));
    return {.name = work.session.name,
            .version = work.session.build,
            .map = std::string(text_cut(map, LONGEST_MAP)),
            .phase = std::string(PHASES[size_t(work.game.end_state)]),
            .after = work.session.previous_game,
            .seat = work.session.previous_seat,
            .players = players};
}

Session online_session_new(const std::vector<std::string>& lobbies, std::string_view name,
                           std::string_view build, bool join_others) {
    Session session{.name = std::string(name),
                    .build = std::string(build),
                    .join_others = join_others,
                    .lobby = lobby_open(lobbies),
                    .started = instant_now()};
    console_line(fmt::format("online: {} looks for games (netver {})", name, build));
    // The session starts out as looking, which is what look_take expects when this first answer
    // arrives in a tick.
    list_start(session, ListPurpose::look);
    return session;
}

bool session_tick(Net& net, Game& game, Instant now, float seconds) {
    if (!net.session) return false;
    SessionWork work{net, *net.session, game, now, seconds};
    // The answers are taken as one batch; what a handler asks for here is answered in a later
    // tick.
    for (const LobbyMessage& message : lobby_take(*work.session.lobby)) message_take(work, message);
    retry_step(work);
    hosting_step(work);
    // Both results are kept in variables, and host_watch stands first in the return, so that all
    // three run in each tick. Joined directly by ||, a true from one would skip those after it.
    const bool has_arrived = joining_step(work);
    const bool goes_on = rejoining_step(work);
    return host_watch(work) || goes_on || has_arrived;
}

// Progress of a search or join goes before the notice. States that break out of the switch show
// the notice until its time is over, then an empty line.
std::string session_status_text(const Session& session, Instant now) {
    switch (session.state) {
        case SessionState::looking:
            if (!session.previous_game.empty()) break;  // the own game goes on
            return "LOOKING FOR GAMES ONLINE...";
        case SessionState::joining:
            return fmt::format("{} {}...", session.lost ? "RECONNECTING TO" : "JOINING",
                               session.target ? session.target->entry.name : "");
        case SessionState::rejoining:
            if (!session.lost) return {};
            return fmt::format("RECONNECTING TO {}...",
                               marine_name(*session.lost, session.lost->candidate));
        case SessionState::out_of_reach:
        case SessionState::registering:
        case SessionState::hosting:
        case SessionState::client:
        case SessionState::offline:
            break;
    }
    return now < session.notice_until ? session.notice : "";
}

// The marines connected to us are told before the lobby call, which may hold up the program for a
// while. Works without a session too, for play that doesn't go through the lobby.
void session_leave(Net& net) {
    if (NetHost* host = net_host(net)) host_broadcast_end(*host);
    if (NetClient* client = net_client(net)) client_leave(*client);
    if (!net.session) return;
    Session& session = *net.session;
    // A join under way has a client of its own, apart from the one that net_client finds, and has
    // to say goodbye separately.
    if (session.target && session.target->client) client_leave(*session.target->client);
    // Emptied as it is read, so a second call doesn't delete the game again.
    if (const auto open = std::exchange(session.open, {}))
        lobby_delete_and_wait(session.lobby, open->registration);
}
