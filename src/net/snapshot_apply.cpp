/*
 * Carries the sector, counters, messages, ending and pickups of a snapshot over into the guest's
 * game. The sector comes first, since entering it replaces the level and decides which messages
 * count as already heard. Counters set the end state and the ending, which snapshot_tell_end reads
 * afterwards. Clocks keep their own value while it is close to the told one, and lists are matched
 * by number so that known entries keep their local state.
 */
#include "net/snapshot_apply.h"

#include <fmt/format.h>

#include <utility>

#include "base/bytes.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "game/game_ready.h"
#include "game/sectors.h"
#include "game/snapshot_blocks.h"
#include "levels/levels_texts.h"

namespace {

constexpr size_t SHORTEST_ENDING = 28;  // bytes
constexpr float DROP_PHASE = 1.3f;

// What sector_enter has said about the sector comes after its name.
void sector_title_show(Game& game) {
    std::string title =
        fmt::format("SECTOR {} - {}", game.level.index, sector_display_name(game.level));
    if (game.cycle >= 2) title += fmt::format(" - CYCLE {}", game.cycle);
    HudState& hud = game.hud;
    // The text now on the screen is queued before the title replaces it; the other way round, the
    // title would queue itself and the task would be lost.
    hud.next_message = {.text = hud.text, .seconds = hud.seconds, .target = game.local_id};
    game_set_hud_text(game, title, 3);
}

// The log holds the latest ones. All other numbers are new: another host counts from the beginning,
// and one that plays for days begins anew.
bool is_heard(const MessageLogEntry& message, uint16_t last) {
    // The difference wraps in 16 bits. With 1 heard last, number 65535 gives 2 and is old, while
    // number 2 gives 65535 and is new.
    return uint16_t(last - message.sequence) < 2 * MAX_MESSAGES;
}

// Who comes into a sector reads its name and its task. After a restart the host alone knows what is
// left of the task.
void entry_messages_choose(HudState& hud, const Snapshot& snap, bool is_restart) {
    if (snap.messages.empty()) return;
    if (!is_restart) {
        // All messages in this snapshot now count as heard, so snapshot_apply_messages does not
        // show them over the sector's own text. On a restart the number stays, and they do get
        // through.
        hud.message_seq = snap.messages.back().sequence;
        return;
    }
    hud.text.clear();
    hud.seconds = 0;
}

void alerts_apply(Squad& squad, const Snapshot& snap) {
    // The old list is kept aside only to tell which alerts are new: one whose number was there
    // already is not fresh again.
    const std::vector<SquadAlert> before = std::exchange(squad.alerts, {});
    for (SquadAlert alert : snap.squad_alerts) {
        if (alert.age >= ALERT_LIFE) continue;
        alert.fresh = std::ranges::find(before, alert.seq, &SquadAlert::seq) == before.end();
        squad.alerts.push_back(alert);
    }
}

void ready_up_apply(ReadyUp& ready, const Snapshot& snap) {
    if (snap.ready_time == 0) {
        ready.state = 0;
        return;
    }
    // Only the first snapshot of a pause resets the state. Doing it each time would set the timer
    // back to its start and lose what has been pressed here.
    if (ready.state != 1) ready = {.state = 1, .pressed_mask = 255, .enabled = ready.enabled};
    ready.timer = clock_follow(ready.timer, float(snap.ready_time) / 5, 0.4f);
    // 0 means that no countdown runs, and becomes -1. From 1 to 255 it spans nothing to the full
    // length: 128 gives 127/254, half of READY_COUNTDOWN.
    ready.countdown =
        snap.ready_countdown ? float(snap.ready_countdown - 1) / 254 * READY_COUNTDOWN : -1;
    ready.ready_mask = snap.ready_mask;
}

void ending_apply(Game& game, const Snapshot& snap) {
    if (snap.ending_block.size() < SHORTEST_ENDING) return game.ending.reset();
    Ending ending = game.ending.value_or(Ending{});
    // Saved before the block is read into the ending, because clock_follow needs the guest's own
    // time to compare.
    const float timer = ending.timer;
    Reader bytes(snap.ending_block);
    ending_bytes(bytes, ending);
    ending.timer = clock_follow(timer, ending.timer, 0.4f);
    game.ending = std::move(ending);
}

void scores_apply(Game& game, const Snapshot& snap) {
    Stats stats;
    // Both are read into fresh objects, so a failed read leaves the game's scores as they were.
    // The previous count is carried over by hand, or the new totals would drop it.
    RunTotals run{.previous_alive = game.run.previous_alive};
    Reader bytes(snap.stats_block);
    stats_bytes(bytes, stats, run);
    if (!bytes.ok()) return;  // most snapshots have none
    game.stats = std::move(stats);
    game.run = std::move(run);
}

Pickup drop_of(const SnapDrop& told, const std::vector<Pickup>& before) {
    Pickup drop{.pos = told.pos, .drop_id = told.drop_id, .kind = told.kind};
    const auto old = std::ranges::find(before, told.drop_id, &Pickup::drop_id);
    // A new drop gets its phase from its number, so number 3 starts at 3.9 and neighbours do not
    // move in step. A known one goes on from its own phase.
    drop.phase = old == before.end() ? DROP_PHASE * float(told.drop_id) : old->phase;
    drop.life = old == before.end() ? told.life : clock_follow(old->life, told.life, 1.5f);
    return drop;
}

}  // namespace

bool snapshot_apply_sector(Game& game, const Snapshot& snap) {
    game.cycle = std::max<uint32_t>(snap.cycle, 1);
    const bool is_other = snap.sector != game.level.index;
    const bool was_here = game.predict.level_from_snapshot && !is_other;
    // The same sector is entered again if it did not come from a snapshot, or if the entry number
    // has changed, which is a restart.
    if (was_here && snap.sector_entry == game.sector_entry) return false;
    sector_enter(game, level_build(snap.sector), true);
    game.sector_entry = snap.sector_entry;
    game.own_sound_notes.clear();  // their clock has begun anew
    game.predict.impact_notes.clear();
    game.predict.level_from_snapshot = true;
    game.predict.own_position = false;
    entry_messages_choose(game.hud, snap, was_here);
    if (is_other) sector_title_show(game);
    return true;
}

void snapshot_apply_counters(Game& game, const Snapshot& snap) {
    game.kills = snap.kills;
    game.machines_spawned = snap.spawned;
    game.fuses = snap.fuses;
    game.boss_down = snap.boss_down;
    game.machine_hits = snap.machine_hits;
    game.burning_pools = snap.burning_pools;
    alerts_apply(game.squad, snap);
    ready_up_apply(game.ready_up, snap);
    ending_apply(game, snap);
    scores_apply(game, snap);
    // Checked as a number before the cast, so a value beyond the last known state becomes running.
    const bool exists = snap.end_state <= uint8_t(EndState::cleared);
    game.end_state = exists ? EndState(snap.end_state) : EndState::running;
}

void snapshot_apply_messages(Game& game, const Snapshot& snap) {
    for (const MessageLogEntry& message : snap.messages) {
        if (is_heard(message, game.hud.message_seq)) continue;
        // Moved on before the target is checked, so messages for other marines count as heard too.
        game.hud.message_seq = message.sequence;
        if (message.target != EVERYBODY && message.target != game.local_id) continue;
        game_set_hud_text(game, message.text, message.seconds);
        if (tells_fate(message.text)) game.hud.fate = message.text;
    }
}

void snapshot_tell_end(Game& game) {
    if (game.end_state == EndState::all_down)
        game_post_next_hud_message(game, game.local_id, "ALL MARINES DOWN - PRESS R", 999);
    if (game.end_state == EndState::cleared && !game.ending)
        game_set_hud_text(game, "SECTOR CLEARED - PRESS R", 999);
}

void snapshot_apply_pickups(Game& game, const Snapshot& snap) {
    const std::vector<Pickup> before = game.pickups;
    // The sector's own pickups come first in the list and keep their places; the drops behind them
    // are cut off and built anew. The minimum keeps the list from growing here.
    game.pickups.resize(std::min(game.level_pickup_count, game.pickups.size()));
    const std::vector<uint8_t>& taken = snap.pickups_taken;
    // One bit for each pickup, lowest first: pickup 10 is bit 2 of byte 1. Pickups beyond a short
    // mask keep their state.
    for (size_t i = 0; i < std::min(game.pickups.size(), 8 * taken.size()); ++i)
        game.pickups[i].taken = taken[i / 8] >> i % 8 & 1;
    for (const SnapDrop& told : snap.drops) game.pickups.push_back(drop_of(told, before));
}
