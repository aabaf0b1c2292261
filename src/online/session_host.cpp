/*
 * Keeps the own game listed in the lobby, lets others in and looks for company while nobody is
 * there. register_start asks for a place, and registered_take sets up the host and session.open,
 * without which hosting_step does nothing. From then on hosting_step sends heartbeats, whose
 * answers bring the joiners to beaten_take, and look_about asks for lists that alone_list_take may
 * answer by moving to another game. The flags beats and registers in OpenGame hold back a further
 * call until the earlier one is answered.
 */
#include <fmt/format.h>

#include <algorithm>

#include "base/lists.h"
#include "game/game_messages.h"
#include "net/net_host.h"
#include "net/pipe_link.h"
#include "online/session_steps.h"
#include "platform/system.h"

// The own game, open to others.

namespace {

constexpr double BEAT_PAUSE = 3;  // seconds, like the rest
constexpr double FAST_BEAT_PAUSE = 1;
constexpr double FAST_BEATS = 20;
constexpr double FIRST_LOOK = 6;
constexpr double LONGEST_LOOK_PAUSE = 30;  // a full game of friends may have room again

// Through which the others come.
PipeLink* pipes_of(NetHost& host) {
    // The links can be of several kinds, hence the cast. The pointer belongs to the host and is
    // null when no pipe link has been added.
    for (const auto& link : host.links)
        if (auto* pipes = dynamic_cast<PipeLink*>(link.get())) return pipes;
    return nullptr;
}

// Final only without a waiting time: a 409 with retry_after 5 is tried again after 5 s, a 409
// without it ends the attempts. Status 0, where no lobby answered, is no refusal.
bool is_refusal(const LobbyError& error) {
    return (error.status == 400 || error.status == 409) && !error.retry_after;
}

// Ends in one of three ways: offline after a refusal, a later registration for a game that is
// already open, or out_of_reach for one that never was.
void registration_fail(SessionWork& work, const LobbyError& error) {
    Session& session = work.session;
    if (is_refusal(error)) {
        console_line(fmt::format("online: the lobby refuses this game ({}); solo for this run",
                                 lobby_error_text(error)));
        if (error.reason == "version")
            game_set_hud_text(work.game, "THE ONLINE SERVICE CHANGED - UPDATE THE GAME", 5);
        else
            notice_show(work, "THE LOBBY REFUSES THIS GAME");
        // Drops only the entry in the lobby. The NetHost remains in net.role with its peers, while
        // hosting_step stops because open is empty.
        session.open.reset();  // who is here already stays
        session.state = SessionState::offline;
        return;
    }
    const double wait = error.retry_after ? double(*error.retry_after) : retry_time(session);
    console_line(fmt::format("online: cannot register our game ({}); {}again in {} s",
                             lobby_error_text(error), session.open ? "" : "solo, ", wait));
    // The guests are still connected, so the state stays as it is. Heartbeats resume once
    // registers is false, and a 404 after next_registering leads to the next attempt.
    if (session.open) {
        session.open->registers = false;
        session.open->next_registering = instant_after(work.now, wait);
        return;
    }
    notice_show(work, "NO WAY TO THE LOBBY - PLAYING ALONE");
    session.state = SessionState::out_of_reach;
    // retry_step then asks for a list rather than registering at once, so a game that has opened
    // meanwhile can still be joined.
    session.retry_at = instant_after(work.now, wait);
}

void host_begin(SessionWork& work) {
    Net& net = work.net;
    // An existing host is kept along with its peers, and the pipe link is added only once.
    // registered_take has turned guests away before this, since the assignment replaces the
    // present role.
    if (!net_host(net)) net.role = net_host_new(work.session.name, work.session.build);
    NetHost& host = *net_host(net);
    if (!pipes_of(host)) host.links.push_back(std::make_unique<PipeLink>(PipeLink::Side::host));
}

void beat_send(SessionWork& work, const NetHost& host) {
    OpenGame& open = *work.session.open;
    open.beats = true;
    // Counted from the sending, not from the answer. With fast_until at 20 s, a beat at 5 s sets
    // the next to 6 s, one at 20 s to 23 s.
    open.next_beat =
        instant_after(work.now, work.now < open.fast_until ? FAST_BEAT_PAUSE : BEAT_PAUSE);
    lobby_beat(work.session.lobby, open.registration,
               summary_of(work, host_marines_present(host, work.now)));
}

// Looks less and less often, and soon again when the last guest has left.
void look_about(SessionWork& work, const NetHost& host) {
    Session& session = work.session;
    OpenGame& open = *session.open;
    // Has to run before the returns below: the old count is what shows that the last guest has
    // just left. It includes the own marine, so 1 means alone.
    const size_t before = std::exchange(open.players, host.peers.size() + 1);
    if (!host.peers.empty() || !session.join_others) return;
    if (before > 1) {
        open.next_look = instant_after(work.now, 2);
        open.look_pause = FIRST_LOOK;
    }
    if (session.target || session.lists || work.now < open.next_look) return;
    // The pause doubles before it is used. With the first look 6 s after registering, the next
    // ones follow after 12, 24 and then 30 s, that is at about 6, 18, 42 and 72 s.
    open.look_pause = std::min(2 * open.look_pause, LONGEST_LOOK_PAUSE);
    open.next_look = instant_after(work.now, open.look_pause);
    list_start(session, ListPurpose::alone);
}

}  // namespace

// For a new game and for one that the lobby has lost. The latter hands over its old key and keeps
// its state, as its guests play on.
void register_start(SessionWork& work) {
    const auto& open = work.session.open;
    if (!open) work.session.state = SessionState::registering;
    lobby_register(work.session.lobby, summary_of(work, 1), open ? open->registration.key : "");
}

void registered_take(SessionWork& work, const Registered& answer) {
    Session& session = work.session;
    if (net_is_guest(work.net)) {  // meanwhile the marine has gone to another game
        // The lobby has just listed a game that we no longer host; without this, others would try
        // to join it.
        if (answer.result) lobby_delete(session.lobby, *answer.result);
        return;
    }
    if (!answer.result) return registration_fail(work, answer.result.error());
    const Registration& registration = *answer.result;
    const bool goes_on = !session.previous_game.empty();
    console_line(fmt::format("online: our game {} is in the lobby ({}){}", registration.id,
                             registration.base,
                             goes_on ? fmt::format(", going on from {} (seat {})",
                                                   session.previous_game, session.previous_seat)
                                     : ""));
    if (session.open) {
        session.open->registration = registration;
        // Joiners noted under the old registration may be announced again under the new one, and
        // beaten_take would pass over a jid that is still in the list.
        session.open->seen.clear();
        session.open->registers = false;
        return;
    }
    host_begin(work);
    session.open =
        OpenGame{.registration = registration,
                 .next_beat = instant_after(work.now, goes_on ? FAST_BEAT_PAUSE : BEAT_PAUSE),
                 .fast_until = instant_after(work.now, goes_on ? FAST_BEATS : 0),
                 .next_look = instant_after(work.now, FIRST_LOOK)};
    // A join may have begun while the registration was on its way; joining_step still has to
    // finish it.
    if (session.state != SessionState::joining) session.state = SessionState::hosting;
    if (goes_on) return;
    // Why one is not in the game that one saw in the lobby has to be read too.
    const bool was_turned_away = !session.skipped.empty() && work.now < session.notice_until;
    notice_show(
        work, fmt::format("{} - OTHERS CAN JOIN YOU", was_turned_away ? session.notice : "ONLINE"));
}

void beaten_take(SessionWork& work, const Beaten& answer) {
    Session& session = work.session;
    if (!session.open) return;
    OpenGame& open = *session.open;
    // Cleared on failure as well, or hosting_step would not send another beat.
    open.beats = false;
    if (!answer.result) {
        const bool is_lost = answer.result.error().status == 404;
        // Errors other than 404 are left to the next heartbeat. A 404 too soon after a failed
        // registration is passed over until next_registering.
        if (!is_lost || open.registers || work.now < open.next_registering) return;
        console_line("online: the lobby lost our game; registering it again");
        open.registers = true;
        return register_start(work);
    }
    NetHost* host = net_host(work.net);
    PipeLink* pipes = host ? pipes_of(*host) : nullptr;
    for (const JoinTicket& ticket : *answer.result) {
        if (list_has(open.seen, ticket.jid)) continue;  // the lobby says it several times
        open.seen.push_back(ticket.jid);
        console_line(fmt::format("online: {} is joining (pipe {})", ticket.name, ticket.jid));
        if (pipes) pipes->open(ticket.peer, ticket.host_url);
    }
}

void hosting_step(SessionWork& work) {
    const NetHost* host = net_host(work.net);
    if (!host || !work.session.open) return;
    const OpenGame& open = *work.session.open;
    // Not under an id that the lobby has forgotten: it would say so once more.
    if (!open.beats && !open.registers && work.now >= open.next_beat) beat_send(work, *host);
    look_about(work, *host);
}

// Takes the first that fits: a game that goes on with ours, another heir of the same lost game,
// the lost host, then an older game or one with company.
void alone_list_take(SessionWork& work, const std::vector<LobbyEntry>& list) {
    Session& session = work.session;
    const NetHost* host = net_host(work.net);
    // The list was asked for in an earlier tick; since then a guest may have come or a join begun,
    // and moving away would leave that guest behind.
    if (!session.open || !host || !host->peers.empty() || session.target) return;
    const std::string& own = session.open->registration.id;
    const Chooser chooser = chooser_of(session);

    auto heir = lobby_find_successor(list, own, 255, chooser);
    if (!heir)  // another marine of the same lost game
        heir =
            lobby_find_successor(list, session.previous_game, session.previous_seat - 1, chooser);
    if (heir) {
        console_line(fmt::format("online: alone, and the game of {} goes on with ours: moving over",
                                 heir->name));
        return join_start(work, *heir);
    }
    // A lost host who is alone as well comes here, unless it only waits.
    const auto lost = lobby_find_game(list, session.previous_game, chooser);
    if (lost && stays(*lost)) return friends_join(work, *lost);
    // Whoever goes on with a lost game waits for its marines; those who play alone come here.
    const auto is_better = [&](const std::optional<LobbyEntry>& game) {
        // With a previous game set, a new game with one player is passed over, while one with two
        // players, or one that itself goes on from another, is taken. Without a previous game
        // whatever was found will do.
        return game && (session.previous_game.empty() || game->players > 1 || !game->after.empty());
    };
    // Both searches are done before the loop starts; their order decides, so the older game wins
    // when both fit.
    for (const auto& game :
         {older_game_to_move_to(list, own, chooser), company_to_move_to(list, own, chooser)}) {
        if (!is_better(game)) continue;
        console_line(fmt::format("online: still alone, moving over to the game of {}", game->name));
        return join_start(work, *game);
    }
    // A game that was full, or out of reach, may have room at the next look.
    session.skipped.clear();
}
