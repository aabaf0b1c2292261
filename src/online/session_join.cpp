/*
 * Brings the marine from a lobby entry into another host's game. join_start sets session.target
 * and asks the lobby, joined_take turns the answer into a pipe and a client, and joining_step
 * polls that client until it is welcomed and has a snapshot. An own game that is open stays open
 * until join_complete closes it and swaps in the host's world. Failed attempts end in join_fail,
 * which drops the target and chooses the state to go on from.
 */
#include <fmt/format.h>

#include <algorithm>

#include "game/fog.h"
#include "game/game_messages.h"
#include "levels/levels_texts.h"
#include "net/net_client.h"
#include "net/pipe_link.h"
#include "net/predict.h"
#include "online/session_steps.h"
#include "platform/system.h"

// The way into another marine's game.

namespace {

constexpr double JOIN_LIMIT = 15;    // seconds, for all of it
constexpr size_t MOST_FAILURES = 4;  // then the own game is opened

// Needs session.target to be set. Its name and start time are read before the reset, which also
// destroys the client and its link.
void join_fail(SessionWork& work, std::string_view reason) {
    Session& session = work.session;
    console_line(fmt::format("online: joining {} failed: {}", session.target->entry.name, reason));
    session.skipped.push_back(session.target->entry.id);
    const Instant since = session.target->since;
    notice_show(work, fmt::format("NO WAY INTO THE GAME OF {}", session.target->entry.name));
    session.target.reset();
    if (session.state == SessionState::offline) return;  // guests of before may still be here
    if (session.open) {
        session.state = SessionState::hosting;
    } else if (session.lost) {
        session.state = SessionState::rejoining;
        // The candidate's start moves on by the length of the attempt: begun at 14 and failed at
        // 20, it turns 10 into 16, so 4 seconds are used up, just as when the attempt began.
        session.lost->candidate_since += work.now - since;  // the attempt does not count
    } else if (session.skipped.size() >= MOST_FAILURES) {
        register_start(work);
    } else {
        session.state = SessionState::looking;
        list_start(session, ListPurpose::look);
    }
}

void other_version_tell(SessionWork& work) {
    game_set_hud_text(work.game,
                      fmt::format("{} PLAYS ANOTHER VERSION", work.session.target->entry.name), 4);
}

// The own game is over; those who played in it are told.
void own_game_close(SessionWork& work) {
    if (NetHost* host = net_host(work.net)) host_broadcast_end(*host);
    if (const auto open = std::exchange(work.session.open, {}))
        lobby_delete(work.session.lobby, open->registration);
}

// The host's world takes the place of the own one.
void game_enter(SessionWork& work, const Snapshot& snapshot, uint8_t seat) {
    Game& game = work.game;
    Game entered = game_new(seat);
    entered.pace = game.pace;
    entered.crew.entry_wait = game.crew.entry_wait;
    entered.ready_up.enabled = game.ready_up.enabled;
    entered.is_predicted = true;
    entered.predict.has_state = false;
    game = std::move(entered);
    game.local_id = seat;
    predict_apply_snapshot(game, snapshot);
    fog_apply_chunk(game, snapshot.fog_chunk);
    // Looked up only now, since applying the snapshot may change the player list. Without the own
    // seat in it the index falls back to 0, which may be another's marine; return_log checks for
    // that.
    const auto own = std::ranges::find(game.players, seat, &Player::id);
    game.local_index = own == game.players.end() ? 0 : size_t(own - game.players.begin());
}

// Whoever left the run that was played here may come back to it in the other game: that goes on
// with the own one, or both belong to the same lost game.
bool goes_on_here(const Session& session, const LobbyEntry& other) {
    // The test for empty below keeps a session without a previous game from matching an entry
    // whose `after` is empty as well.
    const std::string& lost = session.previous_game;
    return (session.open && other.after == session.open->registration.id) ||
           (!lost.empty() && (other.id == lost || other.after == lost));
}

void arrival_log(const SessionWork& work, const JoinTarget& target, uint32_t sector) {
    const double arrived = seconds_between(target.since, work.now);
    // The pipe begins to open with the answer.
    console_line(fmt::format(
        "online: JOINED {} {:.2f} s after the start (lobby list took {:.2f} s; from the join "
        "request: answer {:.2f} s, pipe {:.2f} s, welcome {:.2f} s, first snapshot {:.2f} s); "
        "sector {}, id {}, path: {}",
        target.entry.name, seconds_between(work.session.started, work.now),
        work.session.list_seconds, target.answered, target.answered,
        target.welcomed.value_or(arrived), arrived, sector, target.client->seat,
        target.client->link->status(target.client->host)));
}

void return_log(const Game& game, const std::string& host) {
    const Player* marine = local_marine(game);
    if (!marine || marine->id != game.local_id) return;
    console_line(fmt::format(
        "online: back in the game, now {}'s, as marine {}: health {}, armour {}, weapons {:#010b}",
        host, marine->id, marine->health, marine->armour, marine->gear.owned));
}

void join_complete(SessionWork& work, Snapshot snapshot) {
    Session& session = work.session;
    // Moved out whole, because the client must outlive the reset and becomes the net role below.
    JoinTarget target = std::move(*session.target);
    session.target.reset();
    const uint8_t seat = target.client->seat;
    arrival_log(work, target, snapshot.sector);
    const bool is_back = session.lost.has_value();
    // Asked before own_game_close and the clearing of previous_game, as goes_on_here reads both
    // the open game and that id. Marines kept for a game unrelated to this one are forgotten.
    if (!is_back && !goes_on_here(session, target.entry)) work.net.departed.clear();
    // Comes before the role changes, or there would be no host left to tell its guests.
    own_game_close(work);
    session.lost.reset();
    game_enter(work, snapshot, seat);
    if (is_back) return_log(work.game, target.entry.name);
    cycle_banner_step(work.game);  // or it would soon cover the next one
    work.game.hud.banner = {
        fmt::format("{} {}", is_back ? "PLAYING ON WITH" : "JOINED", target.entry.name),
        fmt::format("SECTOR {} - {}", snapshot.sector, sector_display_name(work.game.level)), 3.5f};
    // Moved only after the world and the banner have read it. host_lose and host_take_over build
    // on the stored snapshot when the host goes.
    work.net.last_snapshot = std::move(snapshot);
    work.net.role = std::move(*target.client);
    session.current = target.entry;
    session.previous_game.clear();
    session.state = SessionState::client;
}

}  // namespace

void join_start(SessionWork& work, const LobbyEntry& entry) {
    Session& session = work.session;
    console_line(fmt::format("online: joining {} ({}, {} players, {})", entry.name, entry.id,
                             entry.players, entry.map));
    if (!session.open) session.state = SessionState::joining;
    session.target = JoinTarget{.entry = entry, .since = work.now};
    lobby_join(session.lobby, entry, session.name, session.build);
}

void joined_take(SessionWork& work, const Joined& answer) {
    auto& target = work.session.target;
    // An answer may come after its attempt has timed out or given way to another; then it is
    // dropped.
    if (!target || target->entry.id != answer.entry.id) return;
    if (!answer.result) {
        // Told first, because join_fail resets the target that the text takes its name from.
        if (answer.result.error().reason == "version") other_version_tell(work);
        join_fail(work, lobby_error_text(answer.result.error()));
        // Friends seem to have no room until their host misses the marine that was lost.
        if (work.session.lost && answer.result.error().reason == "full")
            work.session.skipped.pop_back();
        return;
    }
    const JoinTicket& ticket = *answer.result;
    auto link = std::make_unique<PipeLink>(PipeLink::Side::guest);
    link->open(ticket.peer, ticket.guest_url);
    target->answered = seconds_between(target->since, work.now);
    target->client =
        net_client_new(std::move(link), PipeId{ticket.peer}, work.session.name, work.session.build);
}

bool joining_step(SessionWork& work) {
    auto& target = work.session.target;
    if (!target) return false;
    // One limit covers all phases: if the lobby answers after 9 seconds, 6 are left for the pipe,
    // the welcome and the snapshot.
    const bool is_over = seconds_between(target->since, work.now) > JOIN_LIMIT;
    if (!target->client) {
        if (is_over) join_fail(work, "the lobby did not answer");
        return false;
    }
    NetClient& client = *target->client;
    client_send_inputs(client,
                       {
                           PlayerInput{.weapon = 1, .present = true}
    },
                       work.now);
    auto snapshot = client_receive(client, work.now);
    if (client.welcomed && !target->welcomed)
        target->welcomed = seconds_between(target->since, work.now);
    if (client.notice) {
        if (client.notice->code == NoticeCode::no_seat) {
            join_fail(work, "full");
        } else {
            other_version_tell(work);
            // The text is built from the client's notice before the call, so it outlives the
            // client that join_fail destroys.
            join_fail(work, fmt::format("another version ({})", client.notice->build));
        }
    } else if (snapshot && client.welcomed) {
        // A snapshot before the welcome is passed over. One that comes after the limit still
        // counts, since this is tested before is_over.
        join_complete(work, std::move(*snapshot));
        return true;
    } else if (is_over) {
        join_fail(work,
                  fmt::format("no answer from the host ({})", client.link->status(client.host)));
    }
    return false;
}
