#pragma once

#include <string>
#include <vector>

// Play over the network in a small yard with machines. The bytes are datagrams, each with a number
// that stands for its sender; the game goes on after each of them. Harm ends the program.

// A host among up to eight others, strangers among them. Whether it let anybody in.
std::vector<std::string> host_examples();
bool host_try(const std::string& bytes);

// A guest and what its host sends. Whether it has seen the host's world.
std::vector<std::string> guest_examples();
bool guest_try(const std::string& bytes);
