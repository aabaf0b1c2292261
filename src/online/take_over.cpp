#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "game/game_messages.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "net/pipe_link.h"
#include "net/predict.h"
#include "online/session_steps.h"
#include "platform/system.h"

// A guest becomes the host of the game that it was in.

namespace {

constexpr float GRACE = 20;  // seconds in which the others may come back before the game is lost

// What a host knows of a machine and does not tell. It stands where it stood, and thinks anew.
void machine_wake(Machine& machine) {
    for (size_t plate = 0; plate < machine.parts.plate_health.size(); ++plate)
        if (machine.parts.plates_lost >> plate & 1) machine.parts.plate_health[plate] = 0;
    for (size_t zone = 0; zone < machine.parts.zone_health.size(); ++zone)
        if (machine.parts.broken_zones >> zone & 1) machine.parts.zone_health[zone] = 0;
    if (!machine.alive) return;
    machine.attack.held_marine = 255;
    machine.attack.lash_state = LashState::idle;
    machine_enter_state(machine, MachineState::ready, 0);
}

// Machines that fight in a shut hall hold its doors.
void hall_find_machines(const Game& game, Section& section) {
    if (section.state != SectionState::active) return;
    section.spawned = section.wave.size();
    for (const Machine& machine : game.machines) {
        const Cell cell = world_cell_at(ground(machine.pos));
        const bool is_inside = std::ranges::any_of(
            section.halls, [&](const CellRect& hall) { return rect_has(hall, cell); });
        if (machine.alive && is_inside) section.machine_ids.push_back(machine.id);
    }
}

// The world of the last snapshot, as a host's.
Game world_from(const Snapshot& snapshot, uint8_t own_seat) {
    Game game = game_new(own_seat);
    game.local_id = own_seat;
    game.is_predicted = true;
    predict_apply_snapshot(game, snapshot, TICK);
    game.is_predicted = false;
    game.predict = {};
    const auto marines = uint8_t(clamp(game.players.size(), 1, 8));
    for (Machine& machine : game.machines) {
        machine_wake(machine);
        machine.marines_counted = marines;
    }
    for (Section& section : game.level.sections) hall_find_machines(game, section);
    return game;
}

// The others' marines wait for them; gives what is told of each.
std::vector<std::string> marines_keep(SessionWork& work, NetHost& host, const LostHost& lost,
                                      Game& game) {
    std::vector<std::string> kept;
    game.crew.loadout.clear();
    for (const Player& marine : game.players) {
        game.crew.loadout.push_back({marine.id, marine.gear.owned});
        if (marine.id == game.local_id) continue;
        const auto known = std::ranges::find(lost.marines, marine.id, &RosterEntry::id);
        std::string name =
            known == lost.marines.end() ? fmt::format("MARINE {}", marine.id) : known->name;
        if (marine.id == lost.seat) name = lost.name;
        kept.push_back(fmt::format("{} (marine {}, health {}, armour {}, weapons {:#010b})", name,
                                   marine.id, marine.health, marine.armour, marine.gear.owned));
        host_reserve_seat(host, name, marine.id);
        host_keep_departed_marine(work.net.departed, {name, marine, game.sector_entry});
        if (marine.alive) game.all_down_grace = GRACE;
    }
    std::erase_if(game.players, [&](const Player& marine) { return marine.id != game.local_id; });
    if (game.players.empty()) game.players.push_back(player_reset_spawn(game, game.local_id));
    game.local_index = 0;
    return kept;
}

size_t living(const Game& game) {
    return size_t(std::ranges::count(game.machines, true, &Machine::alive));
}

void game_continue(SessionWork& work, NetHost& host, const LostHost& lost,
                   const Snapshot& snapshot) {
    Game seen = std::exchange(work.game, world_from(snapshot, host.seat));
    choices_keep(work.game, seen);
    if (work.game.level.index == seen.level.index) work.game.fog = std::move(seen.fog);
    const auto kept = marines_keep(work, host, lost, work.game);
    Player& marine = work.game.players.front();
    const Player* own = local_marine(seen);
    if (own && own->alive && marine.alive) {  // where the player sees itself
        marine.pos = own->pos;
        marine.velocity = own->velocity;
        marine.yaw = own->yaw;
        marine.pitch = own->pitch;
    }
    console_line(fmt::format(
        "online: took over the game of {}: sector {}, {} machines, {} alive; kept for their "
        "players: {}",
        lost.name, work.game.level.index, work.game.machines.size(), living(work.game),
        kept.empty() ? "nobody" : fmt::format("{}", fmt::join(kept, ", "))));
}

// Nothing is known of the sector but its number.
void sector_begin_again(SessionWork& work, const NetHost& host, const LostHost& lost) {
    const Game seen = std::exchange(work.game, game_new(host.seat));
    Game& game = work.game;
    game.local_id = host.seat;
    choices_keep(game, seen);
    if (seen.level.index != 0) sector_enter(game, level_build(seen.level.index), false);
    Player& marine = game.players.front();
    marine.id = host.seat;
    if (const Player* own = local_marine(seen); own && own->alive) {
        marine.health = own->health;
        marine.armour = own->armour;
        marine.gear = own->gear;
    }
    console_line(fmt::format(
        "online: took over the game of {} with no snapshot: the sector from its start", lost.name));
}

}  // namespace

void host_take_over(SessionWork& work) {
    Session& session = work.session;
    const LostHost lost = std::move(*session.lost);
    session.lost.reset();
    NetHost host = net_host_new(session.name, session.build);
    host.seat = std::min<uint8_t>(work.game.local_id, SEATS - 1);
    if (const auto snapshot = std::exchange(work.net.last_snapshot, {}))
        game_continue(work, host, lost, *snapshot);
    else
        sector_begin_again(work, host, lost);

    game_set_hud_text(work.game, "HOST LEFT - YOU ARE THE HOST NOW", 5);
    work.game.hud.banner = {fmt::format("{} LEFT", lost.name), "YOU ARE THE HOST NOW", 4};
    host.links.push_back(std::make_unique<PipeLink>(PipeLink::Side::host));
    work.net.role = std::move(host);
    session.previous_game = lost.game;
    session.previous_seat = net_host(work.net)->seat;
    console_line("online: hosting the game for the others");
    register_start(work);
}
