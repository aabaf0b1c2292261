/*
 * Decides what covers the picture in a frame and in which order it is painted. The top choice is
 * exclusive: an open menu wins over the card between sectors, that over the ending screen, and the
 * play HUD comes last. The play HUD splits again, on whether another camera has the picture or the
 * marine's own eyes. Later calls paint over earlier ones, so the order of calls is the order of
 * layers. The game is read here without being changed, while the view keeps the sector card from
 * one frame to the next.
 */
#include "hud/hud_page.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "enemies/kinds.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "game/game_ready.h"
#include "game/shoulder.h"
#include "gfx/gfx_goal.h"
#include "hud/ending_screen.h"
#include "hud/hud.h"
#include "hud/hud_labels.h"
#include "hud/hud_panels.h"
#include "hud/hud_status.h"
#include "hud/map.h"
#include "hud/menu_page.h"
#include "hud/profiler_panel.h"
#include "hud/sector_card.h"
#include "hud/voice_panel.h"
#include "levels/levels_texts.h"

namespace {

// The radar stays below the map while that is open.
void draw_maps(Canvas& page, View& view, const Game& game) {
    // The route is worked out once, with the map open or closed, and lent to radar and map as a
    // pointer into this local. Null tells them that there is no goal.
    const std::optional<MapGoal> goal = map_goal_route(view.map_radar, game);
    hud_draw_radar(page, view, game, goal ? &*goal : nullptr);
    if (view.map_open) hud_draw_sector_map(page, view, game, goal ? &*goal : nullptr);
}

// Large machines count for the game only when they have fallen apart, for marines at once.
int kills_shown(const Game& game) {
    // A machine that is dead but still within its dying time is added to the game's own count.
    // With 7 kills and two machines still falling apart, 9 are shown.
    const auto falling = std::ranges::count_if(game.machines, [](const Machine& machine) {
        return !machine.alive && machine.death_time < dying_time(machine.kind);
    });
    return int(game.kills) + int(falling);
}

// Whoever fights has to see the middle of the picture.
bool is_fought(const Game& game, const Player& marine) {
    constexpr float REACH = 1200;
    // One machine is enough, but it must be alive, awake, unsealed and nearer than 1200.
    return std::ranges::any_of(game.machines, [&](const Machine& machine) {
        return machine.alive && machine.awake && !machine.sealed &&
               length(machine.pos - marine.pos) < REACH;
    });
}

// How the local marine and its fight stand.
void draw_fight(Canvas& page, View& view, const Game& game, const Player& marine) {
    // Labels and tags go first, so that the panels and the open map paint over them.
    hud_draw_world_labels(page, hud_collect_world_labels(page, view, game));
    hud_draw_immune_tags(page, hud_collect_immune_tags(page, view, game));
    hud_draw_fps(page);
    // A dead marine loses crosshair, hit marker and arrows but keeps the status corner.
    if (marine.alive) {
        hud_draw_crosshair(page);
        hud_draw_hit_marker(page, hud_hit_marker_strength(game));
        hud_draw_hurt_arrows(page, marine, view.map_radar.hits, game.clock);
    }
    hud_draw_status_corner(page, marine, kills_shown(game), game.machines_spawned,
                           objective_progress_lines(game), int(game.cycle));
    if (shoulder_kind(game) && marine.alive)
        hud_draw_shoulder_weapon_status(page, shoulder_weapon_name(game.cycle),
                                        marine.gear.shoulder_charge, marine.gear.shoulder_time > 0,
                                        game.clock);
    if (game.players.size() > 1) hud_draw_squad_panel(page, game.players, game.local_index);
    hud_draw_voice_panel(page, view.voice, game);
    // The bar stays opaque until its hold falls below 0.5 and then fades evenly: a hold of 0.25
    // gives half the opacity.
    if (const auto& bar = game.hud.boss_bar)
        hud_draw_boss_bar(page, bar->name, bar->target, bar->shown, boss_bar_blow(*bar),
                          std::min(2 * bar->hold, 1.0f));
    draw_maps(page, view, game);  // an open map covers the rest
}

// Whether the marine and its mates stand, are down or dead.
void draw_fates(Canvas& page, const View& view, const Game& game, const Player* marine) {
    // The first state that fits wins. A sector that has ended hides the countdown, and a dead
    // marine sees no markers of downed mates. Without a local marine, the markers are what
    // remains.
    const std::string_view fate = game.hud.fate;
    if (game.end_state == EndState::cleared) return hud_draw_sector_end_overlay(page, true);
    if (game.end_state == EndState::all_down) return hud_draw_sector_end_overlay(page, false, fate);
    if (marine && !marine->alive)
        return hud_draw_respawn_countdown(page, fate, RESPAWN_TIME - game.crew.local_dead_time);
    hud_draw_downed_mate_markers(
        page, hud_collect_downed_mate_markers(page, view, game, game.local_index), game.clock);
    if (marine && marine->bleed_out > 0)
        hud_draw_bleedout_panel(page, fate, marine->bleed_out, marine->revive, game.clock);
}

// The camera flies into the eyes of a marine that arrives, and the bars close.
void draw_arrival(Canvas& page, const Game& game, const Player& marine) {
    // The state also picks the row of ARRIVALS, so the caller checks marine_arrives first.
    const bool is_new_sector = marine.state == ARRIVING_LONG;
    const Arrival& times = ARRIVALS[marine.state];
    // Runs from 0 at view_start to 1 when view_length has passed. The bars get 1 minus its square,
    // so they shrink slowly at first: halfway through they still have 0.75 of their height.
    const float closed =
        std::clamp((marine.state_time - times.view_start) / times.view_length, 0.0f, 1.0f);
    const std::string_view name = sector_display_name(game.level);
    hud_draw_skip_prompt(page, 1 - closed * closed, is_new_sector ? name : "", marine.state_time);
}

// Only sectors that people have drawn still have a name then.
std::string cleared_title(uint32_t sector) {
    const auto name = level_name_by_index(sector);
    if (!name) return fmt::format("SECTOR {} CLEARED", sector);
    return fmt::format("SECTOR {} CLEARED - {}", sector, *name);
}

// How it went, and what comes next. Goes with the flight, at its end.
void draw_between_sectors(Canvas& page, View& view, const Game& game) {
    // A reference into the view, so the card built here outlasts the frame. It is built again when
    // its sector is not the one being entered.
    std::optional<SectorCard>& card = view.sector_card;
    if (!card || card->sector != game.visit.entry) card = sector_card_build(game);
    const ReadyUp& ready = game.ready_up;
    const std::optional<LastSector>& last = game.stats.last_sector;
    std::optional<ResultsTable> results;
    // Results need a last sector with a lower index than the present one. Entering the same sector
    // again shows no table, nor does an ending.
    if (last && last->index < game.level.index && !game.ending) {
        std::vector<uint8_t> ids;
        for (const Player& marine : game.players) ids.push_back(marine.id);
        results = results_table_build(cleared_title(last->index), last->list, game.stats.run,
                                      {ids, game.crew.roster, game.local_id});
    }
    // Opacity is 1 while the countdown is 0, one half at a fifth of READY_COUNTDOWN, and zero or
    // less from two fifths on. The local marine's bit in the ready mask is chosen by the low three
    // bits of its id.
    hud_draw_between_sectors(
        page, {.card = *card,
               .results = results ? &*results : nullptr,
               .tip = sector_tip(game.level.index, ready.timer),
               .time = ready.timer,
               .opacity = 1 - 2.5f * std::clamp(ready.countdown / READY_COUNTDOWN, 0.0f, 1.0f),
               .waiting = (ready.ready_mask >> (game.local_id & 7) & 1) != 0});
}

void draw_play(Canvas& page, View& view, const Game& game) {
    // May be null, so each use below has to check it.
    const Player* marine = local_marine(game);
    const bool is_connected = game.predict.has_state;
    // Another camera than the marine's eyes has the picture for itself.
    if (const auto& other = view.camera_override; other && is_connected) {
        if (marine && marine_arrives(*marine))
            draw_arrival(page, game, *marine);
        else
            hud_draw_letterbox_title(page, other->title, other->subtitle, other->fade);
        // Leaving here keeps messages, banners and fates off the other camera's picture. The tags
        // are painted after the bars and so lie over them.
        return hud_draw_immune_tags(page, hud_collect_immune_tags(page, view, game));
    }
    if (is_connected && marine) draw_fight(page, view, game, *marine);
    // A text from the game takes precedence over the connecting notice, even without a connection.
    const bool still_asks = !is_connected && game.hud.text.empty();
    // An open map names the goal where messages stand otherwise.
    hud_draw_message(page, still_asks ? "CONNECTING TO HOST..." : game.hud.text, view.map_open);
    // In a fight the title is held to size 1. Otherwise, and without a local marine, it may grow
    // to 3.
    if (const Banner& banner = game.hud.banner; banner.time > 0 && !view.map_open)
        hud_draw_center_banner(page, banner.title, banner.subtitle, banner.time,
                               marine && is_fought(game, *marine) ? 1 : 3);
    // Has to come last, because the overlay at a sector's end darkens the pixels painted so far.
    draw_fates(page, view, game, marine);
}

}  // namespace

void hud_draw_page(Canvas& page, View& view, const Game& game) {
    if (view.menu_view) return menu_draw(page, *view.menu_view);
    if (game.ready_up.state == 1) return draw_between_sectors(page, view, game);
    // Both are needed: an ending whose sector is not yet cleared still shows the play HUD,
    // darkened below.
    if (game.end_state == EndState::cleared && game.ending)
        return hud_draw_ending(page, view.camera, game);
    draw_play(page, view, game);
    // The profiler follows the darkening and so stays readable through it.
    if (game.ending) hud_darken_before_ending(page, *game.ending);
    profiler_overlay_draw(page, view.profiler);
}
