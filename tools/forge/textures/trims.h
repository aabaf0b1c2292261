#pragma once

#include <string>

// Small pieces of geometry that break the straight edges of a level: lips on drops, feet of walls,
// posts on corners, torn rims of pits, edges of steps. Each is a profile of
// assets/textures/trims.txt drawn along an edge, with chance between its ends; the ends of a kind
// and material are all alike, so that every piece joins every other. Returns the pack as the game
// reads it.
std::string trims_pack(const std::string& path);
