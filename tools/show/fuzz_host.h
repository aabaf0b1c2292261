#pragma once

#include <string>
#include <vector>

// A host in a small yard with machines, and what others send it: up to eight of them, strangers
// among them. The game goes on after each datagram.

std::vector<std::string> host_examples();

// Whether anybody was let in. Ends the program when the game has come to harm.
bool host_try(const std::string& bytes);
