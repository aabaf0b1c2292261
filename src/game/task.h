#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/game.h"

// What a sector asks for before its boss: things that can be counted, each at its place.
struct SectorTask {
    std::string_view verb{};
    std::string thing{};  // "FUSE"
    size_t all = 0;
    std::vector<Vec2> left{};  // where the others are
};

// What it hides or locks away; only where there is nothing of that the wardens are.
SectorTask sector_task(const Game& game);
SectorTask pylon_task(const Game& game);
SectorTask warden_task(const Game& game);

// "BREAK 2 MORE ENERGY PYLONS: FURNACES / ARMOURY".
std::string task_left_text(const Game& game, const SectorTask& task);

// As the sector words it, or what is left of it once a part is done; empty when nothing is.
std::string sector_task_text(const Game& game);

// Tells everybody once the line that stands there has been read.
void sector_task_tell(Game& game);

// What the door still wants that fuses open.
std::string fuse_door_text(const Game& game);

// The names of the places, each once: "FURNACES / ARMOURY".
std::string place_names(const Game& game, std::span<const Vec2> places);
