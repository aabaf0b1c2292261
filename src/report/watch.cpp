/*
 * Watches the game once a frame and reports what has changed since the frame before. WatchState
 * holds the last known values; each follower compares them with the game, sends an event for a
 * difference and then stores the new value. The check for a new sector comes first, because it
 * closes the old one with the values still held and resets them for the rest. Nothing is followed
 * while the reporter is off.
 */
#include "report/watch.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "base/json.h"
#include "base/lists.h"
#include "enemies/enemies.h"
#include "levels/levels_texts.h"

namespace {

constexpr double PERFORMANCE_PAUSE = 60;  // seconds
// Too few frames would make the slow tenth meaningless, even after a full pause.
constexpr size_t FEWEST_FRAMES = 31;

std::string whole(auto value) {
    return std::to_string(value);
}

// The fields that several events share: the sector and the whole seconds spent in it.
PulsePayload in_sector(const WatchState& watch) {
    PulsePayload payload;
    payload["stage"] = whole(watch.sector);
    payload["s"] = pulse_number(std::round(watch.sector_seconds));
    return payload;
}

// Uses only what the watch holds, since the game may already be in another sector.
void sector_end_send(const WatchState& watch, Reporter& reporter, std::string_view result) {
    PulsePayload payload = in_sector(watch);
    payload["kills"] = whole(watch.kills);
    payload["total"] = whole(watch.machines);
    payload["deaths"] = whole(watch.deaths);
    payload["secrets"] = whole(watch.secrets);
    payload["of"] = whole(watch.all_secrets);
    // Counts the owned slots: a mask of 1011 gives 3.
    payload["weapons"] = whole(std::popcount(watch.weapons));
    payload["result"] = json_quoted(result);
    pulse_send_event(reporter, "sector_end", payload);
}

bool is_awake_boss(const Machine& machine) {
    return is_boss_kind(machine.kind) && machine.alive && !machine.sealed && machine.awake;
}

void sector_begin(WatchState& watch, Reporter& reporter, const Game& game) {
    const double total = watch.total_seconds;
    // The new value is built completely from the old one before it is assigned. Total time and
    // frame times carry over between sectors; members not named here return to their defaults.
    watch = {.started = true,
             .sector = game.level.index,
             .total_seconds = total,
             .frame_times = std::move(watch.frame_times),
             .frames_seconds = watch.frames_seconds,
             .clock = game.clock,
             .cleared = game.end_state == EndState::cleared};
    // What the marine already owns is noted without an event, so that only later finds are
    // reported. The same goes for bosses awake at the start.
    if (const Player* marine = local_marine(game)) {
        watch.alive = marine->alive;
        watch.weapons = marine->gear.owned;
    }
    for (const Machine& machine : game.machines)
        if (is_awake_boss(machine)) watch.bosses.push_back(machine.id);
    PulsePayload payload;
    payload["stage"] = whole(watch.sector);
    payload["title"] = json_quoted(sector_display_name(game.level));
    payload["players"] = whole(game.players.size());
    pulse_send_event(reporter, "sector_start", payload);
}

void sector_follow(WatchState& watch, Reporter& reporter, const Game& game) {
    if (watch.started) {
        const bool is_other = watch.sector != game.level.index;
        // The same sector goes on unless its clock fell by more than a second: from 100 to 99.5 is
        // no restart, from 100 to 3 is one.
        if (!is_other && game.clock >= watch.clock - 1) return;
        // `watch.cleared` is from the last frame of the old sector, so it tells a finished sector
        // from one that was left.
        sector_end_send(watch, reporter,
                        !is_other       ? "restart"
                        : watch.cleared ? "cleared"
                                        : "left");
    }
    sector_begin(watch, reporter, game);
}

// Time in flight is kept apart from the sector's seconds. The event goes out on the first frame
// after the flight.
void flight_follow(WatchState& watch, Reporter& reporter, const Game& game, double seconds) {
    const bool flies = game.ready_up.state == 1;
    if (flies) {
        // The first frame of a flight sets the time to 0, which drops the length of an earlier
        // one.
        watch.warp_seconds = watch.warps ? watch.warp_seconds + seconds : 0;
    } else {
        watch.sector_seconds += seconds;
        if (watch.warps) {
            PulsePayload payload;
            payload["stage"] = whole(watch.sector);
            payload["s"] = pulse_number(std::round(watch.warp_seconds * 10) / 10);
            pulse_send_event(reporter, "warp", payload);
        }
    }
    watch.warps = flies;
}

void marine_follow(WatchState& watch, Reporter& reporter, const Game& game) {
    const Player* marine = local_marine(game);
    if (!marine) return;
    // Only the change from alive to dead counts, so a marine who stays dead is not counted again.
    if (watch.alive && !marine->alive) {
        ++watch.deaths;
        PulsePayload payload = in_sector(watch);
        // Read from the game, since `watch.kills` is still that of the last frame here.
        payload["kills"] = whole(game.kills);
        pulse_send_event(reporter, "death", payload);
    }
    watch.alive = marine->alive;
    for (size_t slot = 0; slot < WEAPONS; ++slot) {
        // Skips slots that are not owned and those already in the old mask.
        if (!marine_owns(*marine, slot) || watch.weapons & weapon_bit(slot)) continue;
        PulsePayload payload = in_sector(watch);
        payload["w"] = json_quoted(WEAPON_AMMO_TABLE[slot].name);
        pulse_send_event(reporter, "weapon", payload);
    }
    // Replaces the mask, so a weapon that is lost and found again is reported again.
    watch.weapons = marine->gear.owned;
}

void bosses_follow(WatchState& watch, Reporter& reporter, const Game& game) {
    for (const Machine& machine : game.machines) {
        // The list of ids makes each boss report its waking once in a sector, even if it sleeps
        // and wakes again.
        if (!is_awake_boss(machine) || list_has(watch.bosses, machine.id)) continue;
        watch.bosses.push_back(machine.id);
        PulsePayload payload = in_sector(watch);
        payload["kind"] = json_quoted(machine_display_name(machine));
        payload["result"] = json_quoted("woke");
        pulse_send_event(reporter, "boss", payload);
    }
    const bool cleared = game.end_state == EndState::cleared;
    // Sent when the game turns to cleared, not when a certain machine dies.
    if (cleared && !watch.cleared) {
        PulsePayload payload = in_sector(watch);
        payload["result"] = json_quoted("beat");
        payload["deaths"] = whole(watch.deaths);
        pulse_send_event(reporter, "boss", payload);
    }
    watch.cleared = cleared;
}

// A secret door counts as found once it is not locked. Two opened in the same frame give one event
// with the new count.
void secrets_follow(WatchState& watch, Reporter& reporter, const Game& game) {
    const auto is_found = [](const Door& door) { return door.secret && !door.locked; };
    const auto found = size_t(std::ranges::count_if(game.level.doors, is_found));
    watch.all_secrets = size_t(std::ranges::count(game.level.doors, true, &Door::secret));
    if (found > watch.secrets) {
        PulsePayload payload;
        payload["stage"] = whole(watch.sector);
        payload["n"] = whole(found);
        payload["of"] = whole(watch.all_secrets);
        pulse_send_event(reporter, "secret", payload);
    }
    watch.secrets = found;
}

// Gathers frame times until both a minute and the fewest frames are reached, then reports and
// starts again.
void performance_follow(WatchState& watch, Reporter& reporter, double seconds) {
    std::vector<float>& times = watch.frame_times;
    times.push_back(float(seconds));
    watch.frames_seconds += seconds;
    if (watch.frames_seconds < PERFORMANCE_PAUSE || times.size() < FEWEST_FRAMES) return;
    float sum = 0;
    for (const float time : times) sum += time;
    std::ranges::sort(times, std::greater{});
    // Sorted from the longest down: of 600 frames this is the one at index 60, so a tenth of them
    // took at least as long. 0.025 s there is reported as 40 frames a second.
    const float slow = times[times.size() / 10];
    PulsePayload payload;
    payload["stage"] = whole(watch.sector);
    payload["fps"] = pulse_number(std::round(float(times.size()) / std::max(sum, 0.001f)));
    payload["p10"] = pulse_number(std::round(1 / std::max(slow, 0.001f)));
    pulse_send_event(reporter, "perf", payload);
    times.clear();
    watch.frames_seconds = 0;
}

}  // namespace

void pulse_watch_game(WatchState& watch, Reporter& reporter, const Game& game, double seconds) {
    if (!reporter.is_on()) return;
    watch.total_seconds += seconds;
    sector_follow(watch, reporter, game);
    // Only after `sector_follow`, which needs the old clock to notice a restart.
    watch.clock = game.clock;
    // Before the followers that send `sector_seconds`, so that they include this frame.
    flight_follow(watch, reporter, game, seconds);
    marine_follow(watch, reporter, game);
    bosses_follow(watch, reporter, game);
    secrets_follow(watch, reporter, game);
    performance_follow(watch, reporter, seconds);
    // Stored last: when the next frame finds a new sector, these are still the final figures of
    // the old one.
    watch.kills = game.kills;
    watch.machines = game.machines_spawned;
}

// Has to come before `pulse_stop`, after which the reporter is off and nothing would be sent.
void pulse_send_quit(const WatchState& watch, Reporter& reporter) {
    if (!reporter.is_on()) return;
    sector_end_send(watch, reporter, "quit");
    PulsePayload payload;
    payload["s"] = pulse_number(std::round(watch.total_seconds));
    pulse_send_event(reporter, "quit", payload);
}
