#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "game/game_messages.h"
#include "game/hides.h"
#include "game/wardens.h"
#include "levels/world.h"
#include "net/net_marines.h"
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
    if (machine.deployed)
        machine_enter_state(machine, MachineState::hold, timings_of(machine.kind).hold_length);
    else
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

// Which ambushes have sprung, and where marines start by now, is not told; the doors show it.
void doors_recall(Game& game) {
    game.crew.respawn_point = won_gate_spot(game);
    for (const Door& door : game.level.doors) {
        for (Closet& closet : game.level.closets)
            closet.fired |= closet.number == door.closet && door.locked == door.rise;
    }
    closets_disarm(game);
}

// The world of the last snapshot, as a host's. Its sector is entered anew, with all that hosts
// never tell; what the player has seen and won in it stays.
void world_take(Game& game, const Snapshot& snapshot) {
    const bool marines_arrive = std::exchange(game.crew.entry_wait, false);
    Stats stats = game.stats;
    std::vector<Ragdoll> ragdolls = std::move(game.ragdolls);
    std::vector<Particle> particles = std::move(game.particles);
    game.predict = {};
    predict_apply_snapshot(game, snapshot);
    game.predict = {};
    game.is_predicted = false;
    game.crew.entry_wait = marines_arrive;
    if (snapshot.stats_block.empty()) game.stats = std::move(stats);
    game.ragdolls = std::move(ragdolls);
    game.particles = std::move(particles);

    const auto marines = uint8_t(clamp(game.players.size(), 1, 8));
    for (Machine& machine : game.machines) {
        machine_wake(machine);
        machine.marines_counted = marines;
    }
    for (Section& section : game.level.sections) hall_find_machines(game, section);
    doors_recall(game);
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
        host_keep_departed_marine(work.net.departed, marine_remember(game, name, marine));
        if (marine.alive) game.all_down_grace = GRACE;
    }
    std::erase_if(game.players, [&](const Player& marine) { return marine.id != game.local_id; });
    if (game.players.empty()) game.players.push_back(player_reset_spawn(game, game.local_id));
    game.local_index = 0;
    return kept;
}

// Those of a game or of a snapshot.
std::string machines_text(const auto& machines) {
    size_t alive = 0;
    int64_t health = 0;
    for (const auto& machine : machines) {
        if (!machine.alive) continue;
        ++alive;
        health += machine.health;
    }
    return fmt::format("{} ({} alive, health {})", machines.size(), alive, health);
}

void game_continue(SessionWork& work, NetHost& host, const LostHost& lost,
                   const Snapshot& snapshot) {
    Game& game = work.game;
    const auto own = std::ranges::find(game.players, game.local_id, &Player::id);
    const auto seen = own == game.players.end() ? std::nullopt : std::optional(*own);
    world_take(game, snapshot);
    const auto kept = marines_keep(work, host, lost, game);
    Player& marine = game.players.front();
    if (seen && seen->alive && marine.alive) {  // where the player sees itself
        marine.pos = seen->pos;
        marine.velocity = seen->velocity;
        marine.yaw = seen->yaw;
        marine.pitch = seen->pitch;
    }
    console_line(fmt::format(
        "online: took over the game of {}: sector {}, machines {} -> {}; kept for their players: "
        "{}",
        lost.name, game.level.index, machines_text(snapshot.machines), machines_text(game.machines),
        kept.empty() ? "nobody" : fmt::format("{}", fmt::join(kept, ", "))));
}

}  // namespace

void host_take_over(SessionWork& work) {
    Session& session = work.session;
    const LostHost lost = std::move(*session.lost);
    session.lost.reset();
    NetHost host = net_host_new(session.name, session.build);
    host.seat = std::min<uint8_t>(work.game.local_id, SEATS - 1);
    const Snapshot snapshot = *std::exchange(work.net.last_snapshot, {});
    game_continue(work, host, lost, snapshot);

    work.game.hud.seconds = 0;  // the sector's task is known
    game_set_hud_text(work.game, "HOST LEFT - YOU ARE THE HOST NOW", 5);
    work.game.hud.banner = {fmt::format("{} LEFT", lost.name), "YOU ARE THE HOST NOW", 4};
    host.links.push_back(std::make_unique<PipeLink>(PipeLink::Side::host));
    work.net.role = std::move(host);
    session.previous_game = lost.game;
    session.previous_seat = net_host(work.net)->seat;
    console_line("online: hosting the game for the others");
    // It is opened to the others when the lobby knows no better.
    session.state = SessionState::looking;
    list_start(session, ListPurpose::look);
}
