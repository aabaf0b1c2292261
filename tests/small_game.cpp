/*
 * Builds a game from a map drawn in letters: a new game is emptied, given the drawn level, and
 * filled letter by letter. Each letter is looked up in a table of machines and then goes through a
 * switch for the rest; one known to neither places nothing. List positions decide the ids, so the
 * order of letters in the map matters.
 */
#include "small_game.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace {

struct MachineLetter {
    char letter;
    MachineKind kind;
};
constexpr auto MACHINE_LETTERS = std::to_array<MachineLetter>({
    {'g', MachineKind::grey   },
    {'w', MachineKind::warrior},
    {'s', MachineKind::spitter},
    {'b', MachineKind::brute  },
    {'t', MachineKind::turret },
    {'o', MachineKind::obelisk},
    {'l', MachineKind::lasher },
});

// The id is taken before the push and equals the index in game.players, so the first 'M' read
// becomes player 0.
void marine_place(Game& game, Vec2 at, float floor) {
    const auto id = uint8_t(game.players.size());
    Player marine = player_reset_spawn(game, id);
    marine.id = id;
    marine.pos.x = marine.safe.x = at.x;
    marine.pos.z = marine.safe.z = at.z;
    marine.pos.y = floor + EYE_HEIGHT;
    marine.yaw = 0;
    game.players.push_back(marine);
}

void machine_place(Game& game, MachineKind kind, Vec2 at, float floor) {
    Machine machine = machine_new(kind, at, game);
    machine.kind = kind;
    machine.pos = at_height(at, machine.pos.y);
    machine.pos.y = floor;
    // Index plus one, so the first machine gets 1. The byte has room for 255 of them.
    machine.id = uint8_t(game.machines.size() + 1);
    machine.awake = true;
    game.machines.push_back(std::move(machine));
}

void thing_place(Game& game, char letter, Vec2 at, float floor) {
    const auto machine = std::ranges::find(MACHINE_LETTERS, letter, &MachineLetter::letter);
    if (machine != MACHINE_LETTERS.end()) machine_place(game, machine->kind, at, floor);
    switch (letter) {
        case 'M':
            marine_place(game, at, floor);
            break;
        case 'V':
            game.level.vaults.push_back({.weapon = SHOTGUN, .pos = at_height(at, floor)});
            break;
        case 'F':
            game.pickups.push_back({.pos = at, .kind = PickupKind::fuse});
            game.level_pickup_count = game.pickups.size();
            break;
        case 'P':
            game.level.pads.push_back({.pos = at_height(at, floor), .power = 100});
            break;
        case 'B':
            game.level.props.push_back(
                {.pos = at, .radius = 14, .height = 36, .hp = 20, .kind = PropKind::barrel});
            break;
        default:
            break;
    }
}

}  // namespace

Game game_from_map(std::string_view map) {
    Game game = game_new(0);
    // Has to come before the letters are placed: vaults, pads and props are pushed into this
    // level, and floor heights are read from it.
    game.level = level_from_map(map);
    // Nothing of the first sector is left.
    game.players.clear();
    game.machines.clear();
    game.pickups.clear();
    game.level_pickup_count = 0;
    game.respawn_pickups.clear();
    game.titan = {};
    game.squad = {};
    game.hud = {};
    const auto rows = text_split(map, '/');
    for (int z = 0; z < int(rows.size()); ++z)
        for (int x = 0; x < int(rows[size_t(z)].size()); ++x)
            thing_place(game, rows[size_t(z)][size_t(x)], cell_centre({x, z}),
                        world_floor_at(game.level, {x, z}));
    return game;
}

// Gives MACHINE_KINDS + 6 entries: each kind with form 0, then five forms of the warrior and one
// of the overlord.
std::vector<Fighter> fighters() {
    std::vector<Fighter> all;
    for (size_t kind = 0; kind < MACHINE_KINDS; ++kind) all.push_back({MachineKind(kind)});
    for (const uint8_t form : {1, 2, 4, 5, 6}) all.push_back({MachineKind::warrior, form});
    all.push_back({MachineKind::boss_overlord, 3});
    return all;
}
